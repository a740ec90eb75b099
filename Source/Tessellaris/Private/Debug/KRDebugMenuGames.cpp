/*
 * Connects the debug menu with the game: it loads saves, moves them to a QA session, hands out
 * items and describes input triggers as text. The work goes through the first player controller to
 * its cheat manager or console command manager, and is skipped where these are missing. Loading
 * and migrating share LastLoadedSaveName, which decides what a repeated migration writes over. The
 * graph at the end attaches itself to the menu's draw event when it is constructed.
 */
#include "Debug/KRCheatManager.h"
#include "Debug/KRConsoleCommandManager.h"
#include "Debug/KRDebugFPSGraph.h"
#include "Debug/KRDebugMenu.h"
#include "Engine/LocalPlayer.h"
#include "Engine/World.h"
#include "EnhancedInputSubsystems.h"
#include "InputAction.h"
#include "InputTriggers.h"
#include "KRGameMode.h"
#include "LoadContentClasses.h"
#include "Player/KRPlayerController.h"
#include "Resources/KRItemDescriptor.h"
#include "Save/KRSaveSystem.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRDebugFPSGraph )

// Gives null without a world, and also if the first controller is of another class.
AKRPlayerController* UDebugMenu::GetPlayerController() const
{
	const UWorld* const World = GetWorld();
	return World ? World->GetFirstPlayerController<AKRPlayerController>() : nullptr;
}

UKRCheatManager* UDebugMenu::GetCheatManager( const AKRPlayerController* Controller ) { return Controller ? Controller->GetReplicatedCheatManager() : nullptr; }

void UDebugMenu::LoadGameByName( const FString& SaveName )
{
	UKRSaveSystem* const SaveSystem = UKRSaveSystem::Get( GetWorld() );
	AKRPlayerController* const Controller = GetPlayerController();

	// The name of a save that is not loaded must not be remembered, or MigrateToQASession would write over it. LoadSaveGameHeaderSync returns true for any
	// file that exists, but leaves the header empty if the file is no save.
	FSaveHeader Header;
	FLoadSaveFileParameters Parameters;
	Parameters.bEnableAdvancedGameSettings = false;
	if( SaveSystem && SaveSystem->LoadSaveGameHeaderSync( SaveName, Header ) && !Header.SaveName.IsEmpty()
		&& SaveSystem->LoadSaveFile( Header, Parameters, Controller ) )
	{
		// Reached only if the header was readable and the load was accepted, so a failed attempt
		// leaves the earlier name in place.
		LastLoadedSaveName = SaveName;
		UE_LOG( LogDebugMenu, Log, TEXT( "LastLoadedSaveName '%s'" ), *LastLoadedSaveName );
	}

	if( UKRCheatManager* const CheatManager = GetCheatManager( Controller ) )
	{
		CheatManager->SetTimeSpeedMultiplier( 0.f );
	}
	// The menu closes, and the time speed above is set to zero, whether or not the save was
	// loaded.
	bOpen = false;
}

// Saves the running game under the session name "QA". A session "Foo" is saved as "Foo". If the
// session is already "QA" and "Base1" was loaded last, "Base1" is written again, and if nothing
// was loaded, nothing is saved.
void UDebugMenu::MigrateToQASession()
{
	const TCHAR* const QASessionName = TEXT( "QA" );
	const AKRPlayerController* const Controller = GetPlayerController();
	const AKRGameMode* const GameMode = Controller ? GetWorld()->GetAuthGameMode<AKRGameMode>() : nullptr;
	if( !GameMode )
	{
		return;
	}
	const FString SessionName = GameMode->GetSaveSessionName();
	if( UKRCheatManager* const CheatManager = GetCheatManager( Controller ) )
	{
		// Noon is set before the save is requested. It is also set when the method then finds
		// nothing to save.
		CheatManager->SetTimeOfDay( 12, 0 );
	}
	UE_LOG( LogDebugMenu, Log, TEXT( "SaveSessionName '%s'" ), *SessionName );
	UE_LOG( LogDebugMenu, Log, TEXT( "LastLoadedSaveName '%s'" ), *LastLoadedSaveName );

	FString SaveName = SessionName;
	// The comparison respects case, so a session named "qa" still counts as one to be migrated.
	if( !SessionName.Equals( QASessionName, ESearchCase::CaseSensitive ) )
	{
		UE_LOG( LogDebugMenu, Log, TEXT( "Migrating game to QA session: '%s'" ), *SessionName );
	}
	else if( LastLoadedSaveName.IsEmpty() )
	{
		UE_LOG( LogDebugMenu, Warning, TEXT( "Already a QA game: '%s'" ), *SessionName );
		return;
	}
	else
	{
		UE_LOG( LogDebugMenu, Log, TEXT( "Re-Saving QA game: '%s'" ), *SessionName );
		SaveName = LastLoadedSaveName;
	}
	if( UKRConsoleCommandManager* const Commands = Controller->GetConsoleCommandManager() )
	{
		Commands->SaveWithNewSessionName( SaveName, QASessionName );
	}
}

void UDebugMenu::GiveItemsByName( TSubclassOf<UObject> BaseClass, const TArray<FString>& Names, int32 Count )
{
	UKRCheatManager* const CheatManager = GetCheatManager( GetPlayerController() );
	if( !CheatManager )
	{
		return;
	}
	for( UClass* const Class : LoadContentClasses( BaseClass ) )
	{
		for( const FString& Name : Names )
		{
			// Blueprint classes have names ending in "_C", and only the end is compared. "Plate"
			// therefore fits "Desc_Plate_C" but also "Desc_BigPlate_C", and the player gets both.
			if( !Class->GetName().EndsWith( Name + TEXT( "_C" ) ) )
			{
				continue;
			}
			// Count also selects the kind of gift: -1 unlocks a tape, 0 gives a single item, and
			// other values are a number of stacks.
			switch( Count )
			{
			case -1: CheatManager->UnlockSpecificTape( Class ); break;
			case 0: CheatManager->GiveItemsSingle( Class, 1 ); break;
			default: CheatManager->GiveItemStacks( Class, Count ); break;
			}
		}
	}
}

UEnhancedInputLocalPlayerSubsystem* UDebugMenu::GetEnhancedInputSubsystem() const
{
	const UWorld* const World = GetWorld();
	const bool IsPlayed = World && !World->bIsTearingDown && World->IsGameWorld();
	// GetSubsystem accepts a null player and then returns null, so a world that is being torn down
	// or is no game world needs no branch of its own.
	return ULocalPlayer::GetSubsystem<UEnhancedInputLocalPlayerSubsystem>( IsPlayed ? World->GetFirstLocalPlayerFromController() : nullptr );
}

FString UDebugMenu::DescribeTriggers( const TArray<UInputTrigger*>& Triggers ) const
{
	FString Text;
	for( const UInputTrigger* const Trigger : Triggers )
	{
		if( const UInputTriggerChordAction* const Chord = Cast<UInputTriggerChordAction>( Trigger ) )
		{
			Text += GetNameSafe( Chord->ChordAction ) + TEXT( " " );
		}
		else if( Trigger )
		{
			// "InputTriggerPressed_3" is shown as "Pressed".
			FString Kind = Trigger->GetName();
			// Split leaves Kind unchanged if the name has no underscore, and then only the prefix
			// is removed.
			Kind.Split( TEXT( "_" ), &Kind, nullptr );
			Kind.RemoveFromStart( TEXT( "InputTrigger" ) );
			Text += Kind + TEXT( " " );
		}
	}
	return Text;
}

FString UDebugMenu::DescribeTriggerStates( const TArray<UInputTrigger*>& Triggers ) const
{
	TArray<FString> States;
	for( const UInputTrigger* const Trigger : Triggers )
	{
		const FString State = Trigger ? Trigger->GetDebugState() : FString();
		if( !State.IsEmpty() )
		{
			States.Add( State );
		}
	}
	// The text is empty if no trigger reports a state, so the heading never stands alone.
	return States.IsEmpty() ? FString() : TEXT( "  Triggers: " ) + FString::Join( States, TEXT( ", " ) );
}

// ---------------------------------------------------------------------------------------------------------------------

UDebugFPSGraph::UDebugFPSGraph()
{
	// Default objects and archetypes are only templates and must not draw, so they are not bound
	// to the event.
	if( !HasAnyFlags( RF_ClassDefaultObject | RF_ArchetypeObject ) )
	{
		if( UDebugMenu* const Menu = UDebugMenu::Get( GetWorld() ) )
		{
			// AddUObject holds the graph weakly, so the binding neither keeps it alive nor calls
			// it after its destruction.
			Menu->OnDrawDebug.AddUObject( this, &UDebugFPSGraph::DrawDebug );
		}
	}
	// One starting value keeps Samples from being empty before the first real sample arrives.
	Samples.Add( 60.f );
}
