/*
 * Runs the shortcuts on the player's hotbars and changes what the hotbars hold. A pressed shortcut
 * key is first offered to the UI and the equipment, and only if neither takes it does the slot of
 * the active hotbar run. The hotbars and the active index live in the player state and are looked
 * up anew on each call, so a missing player state leads to null or zero results. The methods that
 * bind or remove shortcuts change a hotbar only with authority; a client sends the request to the
 * server, which calls the same method again.
 */
#include "Player/KRPlayerController.h"

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Character/KRCharacterPlayer.h"
#include "Equipment/KREquipment.h"
#include "Factory/KRCustomizationRecipe.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "Factory/KRFactorySettings.h"
#include "GameFramework/PlayerInput.h"
#include "Player/KREmote.h"
#include "Player/KRFactoryCustomizationShortcut.h"
#include "Player/KRPlayerHotbar.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeShortcut.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "UI/KRInteractWidget.h"

void AKRPlayerController::ExecuteShortcut( int32 shortcutIndex )
{
	// This gate comes before the key is offered to anyone, so a disabled hotbar also keeps
	// shortcut keys from the UI, the interact widget and the equipment.
	if( mDisabledInputGate.mHotbar )
	{
		UE_LOG(
			LogInput, VeryVerbose, TEXT( "AKRPlayerController::ExecuteShortcut(%i) - Failed because hotbar is disabled through input gate." ), shortcutIndex );
		return;
	}
	if( OfferShortcutKey( shortcutIndex ) )
	{
		return;
	}

	const UKRPlayerHotbar* const Hotbar = GetActiveHotbar();
	UKRHotbarShortcut* const Shortcut = Hotbar ? Hotbar->GetShortcutAtIndex( shortcutIndex ) : nullptr;
	// An empty slot ends here without a log entry, as does a missing hotbar.
	if( !IsValid( Shortcut ) )
	{
		return;
	}
	if( !Shortcut->IsValidShortcut( this ) )
	{
		UE_LOG( LogInput, VeryVerbose, TEXT( "AKRPlayerController::ExecuteShortcut(%i) - Failed because \"IsValidShortcut\" returned false." ), shortcutIndex );
		return;
	}
	Shortcut->Execute( this );
	// Runs after Execute, so it works with the state that the shortcut has left behind.
	Shortcut->UpdateActiveShortcut( this );
	UE_LOG( LogInput, VeryVerbose, TEXT( "AKRPlayerController::ExecuteShortcut(%i) - Executed hotbar shortcut." ), shortcutIndex );
}

// Asks the game UI, then an interact widget, then the equipment in the arms slot, and stops at the
// first that takes the key. True tells ExecuteShortcut not to run the hotbar slot as well. A
// missing HUD or character skips just its own step.
bool AKRPlayerController::OfferShortcutKey( int32 shortcutIndex )
{
	const AKRHUD* const HUD = GetHUD<AKRHUD>();
	if( UKRGameUI* const GameUI = HUD ? HUD->GetGameUI() : nullptr )
	{
		if( GameUI->OnShortcutPressed( shortcutIndex ) )
		{
			UE_LOG( LogInput, VeryVerbose, TEXT( "AKRPlayerController::ExecuteShortcut(%i) - Handled by KRGameUI." ), shortcutIndex );
			return true;
		}
		UKRInteractWidget* const Widget = GameUI->GetInteractWidgetOfClass( UKRInteractWidget::StaticClass() );
		if( Widget && Widget->OnShortcutPressed( shortcutIndex ) )
		{
			UE_LOG( LogInput, VeryVerbose, TEXT( "AKRPlayerController::ExecuteShortcut(%i) - Handled by Interact Widget \"%s\"." ), shortcutIndex,
				*Widget->GetName() );
			return true;
		}
	}

	const AKRCharacterPlayer* const PlayerCharacter = GetControlledPlayerCharacter();
	AKREquipment* const Equipment = PlayerCharacter ? PlayerCharacter->GetEquipmentInSlot( EEquipmentSlot::ES_ARMS ) : nullptr;
	if( Equipment && Equipment->OnShortcutPressed( shortcutIndex ) )
	{
		UE_LOG(
			LogInput, VeryVerbose, TEXT( "AKRPlayerController::ExecuteShortcut(%i) - Handled by Equipment \"%s\"." ), shortcutIndex, *Equipment->GetName() );
		return true;
	}
	return false;
}

// ---------------------------------------------------------------------------------------------------------------------
// Pages

UKRPlayerHotbar* AKRPlayerController::GetActiveHotbar() const { return GetHotbarAtIndex( GetCurrentHotbarIndex() ); }

UKRPlayerHotbar* AKRPlayerController::GetHotbarAtIndex( int32 hotbarIndex ) const
{
	const AKRPlayerState* const State = GetPlayerState<AKRPlayerState>();
	return State ? State->GetHotbarAtIndex( hotbarIndex ) : nullptr;
}

// INDEX_NONE stands for the active hotbar. The callers resolve it only with authority and clients
// send it on unchanged, so it means the hotbar that is active on the server when the request
// arrives.
UKRPlayerHotbar* AKRPlayerController::GetRequestedHotbar( int32 onHotbarIndex ) const
{
	return onHotbarIndex == INDEX_NONE ? GetActiveHotbar() : GetHotbarAtIndex( onHotbarIndex );
}

void AKRPlayerController::GetAllHotbars( TArray<UKRPlayerHotbar*>& out_hotbars ) const
{
	if( const AKRPlayerState* const State = GetPlayerState<AKRPlayerState>() )
	{
		State->GetAllHotbars( out_hotbars );
	}
}

// Falls back to 0 and not to INDEX_NONE. The index still leads to no hotbar then, because
// GetHotbarAtIndex needs the same player state.
int32 AKRPlayerController::GetCurrentHotbarIndex() const
{
	const AKRPlayerState* const State = GetPlayerState<AKRPlayerState>();
	return State ? State->GetActiveHotbarIndex() : 0;
}

int32 AKRPlayerController::GetNumHotbars() const
{
	const AKRPlayerState* const State = GetPlayerState<AKRPlayerState>();
	return State ? State->GetNumHotbars() : 0;
}

void AKRPlayerController::SetHotbarIndex( int32 index )
{
	if( index == GetCurrentHotbarIndex() )
	{
		return;
	}
	// There is no return after the request: a client also switches its own player state below, so
	// the page changes without waiting for the server.
	if( !HasAuthority() )
	{
		Server_SetHotbarIndex( index );
	}
	if( AKRPlayerState* const State = GetPlayerState<AKRPlayerState>() )
	{
		State->SetHotbarIndex( index );
	}
}

void AKRPlayerController::Server_SetHotbarIndex_Implementation( int32 index )
{
	// The index comes from a client, so it must belong to an existing hotbar before it can become
	// the active one. SetHotbarIndex leaves this test to its callers.
	if( GetHotbarAtIndex( index ) )
	{
		SetHotbarIndex( index );
	}
}

void AKRPlayerController::CycleToNextHotbar()
{
	const int32 Current = GetCurrentHotbarIndex();
	// With three hotbars, 0 leads to 1, 1 to 2, and 2 back to 0. Without a player state the result
	// is 0, which equals the current index, so SetHotbarIndex returns at once.
	SetHotbarIndex( Current < GetNumHotbars() - 1 ? Current + 1 : 0 );
}

void AKRPlayerController::CycleToPreviousHotbar()
{
	const int32 Current = GetCurrentHotbarIndex();
	// With three hotbars, 2 leads to 1, 1 to 0, and 0 wraps around to 2.
	SetHotbarIndex( Current > 0 ? Current - 1 : GetNumHotbars() - 1 );
}

// ---------------------------------------------------------------------------------------------------------------------
// Slots

void AKRPlayerController::GetCurrentShortcuts( TArray<UKRHotbarShortcut*>& out_shortcuts ) const
{
	// Without an active hotbar the caller's array stays as it was passed in, so callers should
	// start with an empty one.
	if( const UKRPlayerHotbar* const Hotbar = GetActiveHotbar() )
	{
		Hotbar->GetAllShortcuts( out_shortcuts );
	}
}

void AKRPlayerController::GetCurrentShortcutsInSlots( TArray<UKRHotbarShortcut*>& out_shortcuts ) const
{
	if( const UKRPlayerHotbar* const Hotbar = GetActiveHotbar() )
	{
		// The caller gets an array of its own and can reorder or shorten it without touching the
		// hotbar's slots.
		out_shortcuts = TArray<UKRHotbarShortcut*>( Hotbar->GetShortcutsInSlots() );
	}
}

bool AKRPlayerController::DoesHotbarContainMaterialCustomization() const
{
	TArray<UKRHotbarShortcut*> Shortcuts;
	GetCurrentShortcuts( Shortcuts );
	for( const UKRHotbarShortcut* const Shortcut : Shortcuts )
	{
		const UKRFactoryCustomizationShortcut* const Customization = Cast<UKRFactoryCustomizationShortcut>( Shortcut );
		// Cast gives null for an empty entry and for any other kind of shortcut, so both end up
		// with a null descriptor and are passed over.
		const UClass* const Descriptor = Customization ? UKRCustomizationRecipe::GetCustomizationDescriptor( Customization->GetCustomizationRecipe() ).Get()
													   : nullptr;
		// IsChildOf also accepts the material descriptor class itself, not just classes derived
		// from it.
		if( Descriptor && Descriptor->IsChildOf<UKRFactoryCustomizationDescriptor_Material>() )
		{
			return true;
		}
	}
	return false;
}

int32 AKRPlayerController::GetRecipeShortcutIndex( TSubclassOf<UKRRecipe> recipe ) const
{
	TArray<UKRHotbarShortcut*> Shortcuts;
	GetCurrentShortcuts( Shortcuts );
	// The result is a position in the array filled by GetCurrentShortcuts, or INDEX_NONE. The
	// first of several matches wins, and the classes must be identical: a shortcut to a class
	// derived from the recipe does not count.
	return Shortcuts.IndexOfByPredicate(
		[ recipe ]( const UKRHotbarShortcut* shortcut )
		{
			const UKRRecipeShortcut* const RecipeShortcut = Cast<UKRRecipeShortcut>( shortcut );
			return RecipeShortcut && RecipeShortcut->GetRecipe().Get() == recipe.Get();
		} );
}

// Works in two steps: it collects the actions mapped to this key, then looks for them in the
// shortcut map of the factory settings. The position in that map is the shortcut index.
int32 AKRPlayerController::GetShortcutIndexFromKey( const FKeyEvent& key ) const
{
	if( !PlayerInput )
	{
		return INDEX_NONE;
	}
	const FModifierKeysState& Modifiers = key.GetModifierKeys();
	TArray<FName> Actions;
	for( const FInputActionKeyMapping& Mapping : PlayerInput->ActionMappings )
	{
		// All four modifiers must match exactly, so pressing Shift and 1 does not find an action
		// that is mapped to 1 alone.
		if( Mapping.Key == key.GetKey() && Mapping.bShift == Modifiers.IsShiftDown() && Mapping.bCtrl == Modifiers.IsControlDown()
			&& Mapping.bAlt == Modifiers.IsAltDown() && Mapping.bCmd == Modifiers.IsCommandDown() )
		{
			Actions.Add( Mapping.ActionName );
		}
	}
	// The order of mShortcutMap decides, not that of the mappings: if the key belongs to the
	// entries 2 and 5, the result is 2. Without a match it is INDEX_NONE.
	return UKRFactorySettings::Get()->mShortcutMap.IndexOfByPredicate( [ &Actions ]( FName action ) { return Actions.Contains( action ); } );
}

// ---------------------------------------------------------------------------------------------------------------------
// Binding

void AKRPlayerController::RemoveShortcutAtIndex( int32 onIndex, int32 onHotbarIndex )
{
	if( !HasAuthority() )
	{
		Server_RemoveShortcutOnIndex( onIndex, onHotbarIndex );
	}
	else if( UKRPlayerHotbar* const Hotbar = GetRequestedHotbar( onHotbarIndex ) )
	{
		Hotbar->RemoveShortcutAtIndex( onIndex );
	}
}

void AKRPlayerController::SetRecipeShortcutOnIndex( TSubclassOf<UKRRecipe> recipe, int32 onIndex, int32 onHotbarIndex )
{
	// Tested before the split by authority, so a client sends no request for a null class, and the
	// server repeats the test on what it receives.
	if( !IsValid( recipe.Get() ) )
	{
		return;
	}
	if( !HasAuthority() )
	{
		Server_SetRecipeShortcutOnIndex( recipe, onIndex, onHotbarIndex );
	}
	else if( UKRPlayerHotbar* const Hotbar = GetRequestedHotbar( onHotbarIndex ) )
	{
		Hotbar->SetRecipeShortcutAtIndex( onIndex, recipe );
	}
}

// Unlike recipes, customizations cannot be bound to a chosen page; they go to the hotbar that is
// active on the server.
void AKRPlayerController::SetCustomizationShortcutOnIndex( TSubclassOf<UKRCustomizationRecipe> customizationRecipe, int32 onIndex )
{
	if( !IsValid( customizationRecipe.Get() ) )
	{
		return;
	}
	if( !HasAuthority() )
	{
		Server_SetCustomizationShortcutOnIndex( customizationRecipe, onIndex );
	}
	else if( UKRPlayerHotbar* const Hotbar = GetActiveHotbar() )
	{
		Hotbar->SetFactoryCustomizationShortcutAtIndex( onIndex, customizationRecipe );
	}
}

void AKRPlayerController::SetEmoteShortcutOnIndex( TSubclassOf<UKREmote> emote, int32 onIndex )
{
	if( !IsValid( emote.Get() ) )
	{
		return;
	}
	if( !HasAuthority() )
	{
		Server_SetEmoteShortcutOnIndex( emote, onIndex );
	}
	else if( UKRPlayerHotbar* const Hotbar = GetActiveHotbar() )
	{
		Hotbar->SetEmoteAtIndex( onIndex, emote );
	}
}

void AKRPlayerController::SetBlueprintShortcutOnIndex( const FString& blueprintName, int32 onIndex )
{
	// Blueprints are bound by name, so this text travels to the server. A name of exactly
	// MaxNameLength characters is still accepted, and the server applies the same limit when it
	// runs this method again.
	if( blueprintName.IsEmpty() || blueprintName.Len() > UKRBlueprintDescriptor::MaxNameLength )
	{
		return;
	}
	if( !HasAuthority() )
	{
		Server_SetBlueprintShortcutOnIndex( blueprintName, onIndex );
	}
	else if( UKRPlayerHotbar* const Hotbar = GetActiveHotbar() )
	{
		Hotbar->SetBlueprintAtIndex( onIndex, blueprintName );
	}
}

// Binds the first of customization, recipe and blueprint that is given, so a recipe wins over a
// blueprint passed along with it. If both are null, the slot keeps its content.
void AKRPlayerController::SetShortcut( int32 ShortcutIndex, TSubclassOf<UKRRecipe> Recipe, UKRBlueprintDescriptor* Blueprint )
{
	// TSubclassOf reads as null when its class is not of the wanted type, which makes this a type
	// test. It must stay ahead of the plain recipe test, which a customization recipe would pass
	// as well.
	if( const TSubclassOf<UKRCustomizationRecipe> Customization = Recipe.Get() )
	{
		SetCustomizationShortcutOnIndex( Customization, ShortcutIndex );
	}
	else if( Recipe )
	{
		SetRecipeShortcutOnIndex( Recipe, ShortcutIndex );
	}
	else if( Blueprint )
	{
		// Only the name is handed on, not the descriptor object.
		SetBlueprintShortcutOnIndex( Blueprint->GetItemNameFromInstance().ToString(), ShortcutIndex );
	}
}

void AKRPlayerController::Server_RemoveShortcutOnIndex_Implementation( int32 onIndex, int32 onHotbarIndex ) { RemoveShortcutAtIndex( onIndex, onHotbarIndex ); }

void AKRPlayerController::Server_SetRecipeShortcutOnIndex_Implementation( TSubclassOf<UKRRecipe> recipe, int32 onIndex, int32 onHotbarIndex )
{
	SetRecipeShortcutOnIndex( recipe, onIndex, onHotbarIndex );
}

void AKRPlayerController::Server_SetCustomizationShortcutOnIndex_Implementation( TSubclassOf<UKRCustomizationRecipe> customizationRecipe, int32 onIndex )
{
	SetCustomizationShortcutOnIndex( customizationRecipe, onIndex );
}

void AKRPlayerController::Server_SetEmoteShortcutOnIndex_Implementation( TSubclassOf<UKREmote> emote, int32 onIndex )
{
	SetEmoteShortcutOnIndex( emote, onIndex );
}

void AKRPlayerController::Server_SetBlueprintShortcutOnIndex_Implementation( const FString& blueprintName, int32 onIndex )
{
	SetBlueprintShortcutOnIndex( blueprintName, onIndex );
}
