/*
 * Finds the mapping contexts and actions that players can rebind, and changes or resets their
 * keys. A rebind checks the modifiers, takes the keys away from actions in hard conflict, saves
 * the choice in the user settings, applies it to the input subsystem and then broadcasts
 * mOnInputActionRemapped. A reset clears the settings and the subsystem in the same order before
 * it broadcasts. The settings and the subsystem hold separate records of the player's keys, so a
 * change has to reach both.
 */
#include "Input/KRInputLibrary.h"

#include "Engine/World.h"
#include "Input/KRInputMappingContext.h"
#include "Input/KRInputSubsystem.h"
#include "Input/KRPlayerInput.h"
#include "KRGameMode.h"
#include "KRLogCategories.h"
#include "LoadAssets.h"
#include "Player/KRPlayerController.h"
#include "Settings/KRGameUserSettings.h"

void UKRInputLibrary::GetPlayerRebindableMappingContexts( TArray<UKRInputMappingContext*>& out_MappingContexts )
{
	for( UKRInputMappingContext* const Context : LoadAssetsOfClass<UKRInputMappingContext>() )
	{
		// One mapping that the player may change is enough for the whole context to be listed.
		if( Context->GetMappings().ContainsByPredicate( []( const FEnhancedActionKeyMapping& mapping ) { return mapping.IsPlayerMappable(); } ) )
		{
			out_MappingContexts.Add( Context );
		}
	}
	// Lower priorities come first. The whole array is sorted, including entries the caller had
	// already put in.
	out_MappingContexts.Sort( []( const UKRInputMappingContext& a, const UKRInputMappingContext& b ) { return a.mMenuPriority < b.mMenuPriority; } );
}

void UKRInputLibrary::FindAllChildMappingContexts( TMultiMap<TSoftObjectPtr<UKRInputMappingContext>, TSoftObjectPtr<UKRInputMappingContext>>& out_children )
{
	for( UKRInputMappingContext* const Context : LoadAssetsOfClass<UKRInputMappingContext>() )
	{
		// The result is keyed by the parent, which may have several children. Contexts without a
		// valid parent are left out.
		if( IsValid( Context->mParentContext.Get() ) )
		{
			out_children.Add( Context->mParentContext, TSoftObjectPtr<UKRInputMappingContext>( Context ) );
		}
	}
}

TSoftObjectPtr<UInputAction> UKRInputLibrary::FindInputActionByMappingName( APlayerController* playerController, FName mappingName )
{
	if( !IsValid( playerController ) )
	{
		UE_LOG( LogGame, Error, TEXT( "UKRInputLibrary::FindInputActionByMappingName - Needs valid player controller." ) );
		return nullptr;
	}
	const UKRPlayerInput* const Input = UKRPlayerInput::Get( playerController );
	if( !Input )
	{
		return nullptr;
	}

	const UInputAction* Action = Input->FindActionByMappableActionName( mappingName );
	if( !Action )
	{
		// The name may not be known as that of a mappable action, so the current mappings are
		// searched for it as well.
		TArray<FEnhancedActionKeyMapping> Mappings;
		Input->Native_GetActionMappings( Mappings );
		const FEnhancedActionKeyMapping* const Named = Mappings.FindByPredicate(
			[ mappingName ]( const FEnhancedActionKeyMapping& mapping ) { return mapping.IsPlayerMappable() && mapping.GetMappingName() == mappingName; } );
		Action = Named ? Named->Action.Get() : nullptr;
	}
	// The soft pointer takes a non-const object, hence the cast. If both searches fail, it is
	// null.
	return TSoftObjectPtr<UInputAction>( const_cast<UInputAction*>( Action ) );
}

bool UKRInputLibrary::GetOverlappingEnhancedKeyMappings( APlayerController* playerController, const FName& inActionName, const FKey& primaryKey,
	const TArray<FKey>& modifierKeys, TArray<FEnhancedActionKeyMapping>& out_HardConflicts, TArray<FEnhancedActionKeyMapping>& out_SoftConflicts )
{
	const UKRPlayerInput* const Input = UKRPlayerInput::Get( playerController );
	// False can also mean that there is no player input, in which case neither array is touched.
	return Input && Input->GetOverlappingEnhancedKeyMappings( inActionName, primaryKey, modifierKeys, out_HardConflicts, out_SoftConflicts );
}

bool UKRInputLibrary::GetCurrentMappingForAction(
	APlayerController* playerController, const FName& inActionName, FKey& out_primaryKey, TArray<FKey>& out_modifierKeys )
{
	const UKRPlayerInput* const Input = UKRPlayerInput::Get( playerController );
	return Input && Input->GetCurrentMappingForAction( inActionName, out_primaryKey, out_modifierKeys );
}

static bool IsControllerInMainMenu( const APlayerController& controller )
{
	const UWorld* const World = controller.GetWorld();
	// Only the server has a game mode, so on a client this is null and the answer is false.
	const AKRGameMode* const GameMode = World ? World->GetAuthGameMode<AKRGameMode>() : nullptr;
	return GameMode && GameMode->IsMainMenuGameMode();
}

void UKRInputLibrary::RebindEnhancedKeyMapping(
	APlayerController* playerController, const FName& inActionName, const FKey& primaryKey, const TArray<FKey>& modifierKeys )
{
	if( !playerController || inActionName.IsNone() )
	{
		return;
	}

	// The modifiers are checked first, so that a chord that can never be pressed costs no other action its keys.
	AKRPlayerController* const Controller = Cast<AKRPlayerController>( playerController );
	// Without chords for the mapping contexts, the modifiers are not checked and the subsystem is
	// left alone, but the choice is still saved.
	const bool HasChordContext = Controller && Controller->GetMappingContextChords();
	TArray<TWeakObjectPtr<const UInputAction>> ChordActions;
	if( HasChordContext && !Controller->FindChordActions( modifierKeys, ChordActions ) )
	{
		UE_LOG( LogInput, Warning, TEXT( "%s is not rebound, because one of its modifier keys cannot be part of a chord." ), *inActionName.ToString() );
		return;
	}

	// An invalid primary key unbinds the action, and so cannot conflict with another one.
	if( primaryKey.IsValid() )
	{
		TArray<FEnhancedActionKeyMapping> HardConflicts;
		TArray<FEnhancedActionKeyMapping> SoftConflicts;
		GetOverlappingEnhancedKeyMappings( playerController, inActionName, primaryKey, modifierKeys, HardConflicts, SoftConflicts );
		for( const FEnhancedActionKeyMapping& Conflict : HardConflicts )
		{
			// The invalid key makes the inner call skip this block, so the recursion goes one
			// level deep. Each inner call saves and broadcasts for its own action. Soft conflicts
			// keep their keys.
			RebindEnhancedKeyMapping( playerController, Conflict.GetMappingName(), EKeys::Invalid, {} );
		}
	}

	if( UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		// This does not depend on the subsystem, so a choice made in the main menu is kept
		// although it is not applied there.
		Settings->AddPlayerMappedKey( FKRCustomInputActionMapping{ inActionName, primaryKey, modifierKeys } );
		Settings->SaveSettings();
	}

	UEnhancedInputLocalPlayerSubsystem* const Subsystem = FindInputSubsystem( playerController );
	if( Subsystem && HasChordContext && !IsControllerInMainMenu( *playerController ) )
	{
		// The chord actions go in before the key, so that they are in place when the key is added.
		Subsystem->QVT_AddPlayerMappedChordedActions( inActionName, ChordActions );
		Subsystem->AddPlayerMappedKey( inActionName, primaryKey, MakeImmediateContextOptions() );
	}

	if( Controller )
	{
		// Comes last, so that listeners who look up the keys find the new state.
		Controller->mOnInputActionRemapped.Broadcast( inActionName );
	}
}

void UKRInputLibrary::ResetAllEnhancedKeyBindings( APlayerController* playerController )
{
	TArray<FKRCustomInputActionMapping> Removed;
	if( UKRGameUserSettings* const Settings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		// Copied before the removal, because the names are needed for the broadcasts at the end.
		Removed = Settings->GetPlayerMappedKeys();
		Settings->RemoveAllPlayerMappedKeys();
		Settings->SaveSettings();
	}

	if( UEnhancedInputLocalPlayerSubsystem* const Subsystem = FindInputSubsystem( playerController ) )
	{
		Subsystem->QVT_RemoveAllPlayerMappedChordedActions();
		Subsystem->RemoveAllPlayerMappedKeys( MakeImmediateContextOptions() );
	}

	if( AKRPlayerController* const Controller = Cast<AKRPlayerController>( playerController ) )
	{
		// Only actions that had a key of the player's own are announced, as the others do not
		// change.
		for( const FKRCustomInputActionMapping& Mapping : Removed )
		{
			Controller->mOnInputActionRemapped.Broadcast( Mapping.ActionName );
		}
	}
}
