/*
 * Governs how the game leaves a world and when it restarts its own session.
 * RecalculateSessionRestartTime sets mNextSessionRestartTime, and TickSessionRebootTimer compares
 * it with the clock: before that time it announces the restart, afterwards it calls RebootSession.
 * That saves at the end of the frame and travels to a URL that loads the new save. This travel has
 * to pass CanServerTravel like any other, which refuses a save that cannot be read and lets a
 * dedicated server save unsaved play first.
 */
#include "KRGameMode.h"

#include "Engine/Engine.h"
#include "Engine/World.h"
#include "HAL/IConsoleManager.h"
#include "KRConstants.h"
#include "KRGameInstance.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Player/KRPlayerController.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"
#include "Server/KRDedicatedServerInterface.h"
#include "Server/KRNotificationSettings.h"
#include "Settings/KRGameUserSettings.h"

// Both limits are read in RecalculateSessionRestartTime, so a new value has no effect on the
// restart time before the next calculation.
static TAutoConsoleVariable<float> CVarMinimumDedicatedServerUptimeBeforeRestart( TEXT( "KRGameMode.MinimumDedicatedServerUptimeBeforeRestart" ), 30.f,
	TEXT( "Minimum uptime the current save game should have before it can be automatically restarted, in minutes. This value is for Dedicated Servers." ) );

static TAutoConsoleVariable<float> CVarMinimumGameUptimeBeforeRestart( TEXT( "KRGameMode.MinimumGameUptimeBeforeRestart" ), 720.f,
	TEXT(
		"Minimum uptime the current save game should have before it can be automatically restarted, in minutes. This value is for Single Player/Listen Server." ) );

static const TCHAR* const RestartSaveSuffix = TEXT( "_continue" );
static const TCHAR* const LeftWorldSuffix = TEXT( "_left" );

/** Lets a dedicated server warn if content files have changed since it read them, and returns whether they have. */
static bool WarnOfChangedContent( const UWorld* world )
{
	const UKRGameInstance* const GameInstance = world->GetGameInstance<UKRGameInstance>();
	const IKRDedicatedServerInterface* const Server = GameInstance ? GameInstance->GetDedicatedServerInterface() : nullptr;
	return Server && Server->WarnOfChangedContent();
}

// ---------------------------------------------------------------------------------------------------------------------
// Travel

void AKRGameMode::WarnOfIgnoredRules( const FURL& typedAddress )
{
	UE_CLOG( typedAddress.HasOption( *LoadGameOption ) && typedAddress.HasOption( *AdvancedGameSettingsOption ), LogGame, Warning,
		TEXT( "'%s' is ignored, because a loaded game keeps its own rules" ), *AdvancedGameSettingsOption );
}

bool AKRGameMode::CanServerTravel( const FString& URL, bool bAbsolute )
{
	const bool IsServer = GetNetMode() == NM_DedicatedServer;
	if( IsServer && !bAbsolute ) // Somebody has typed the URL.
	{
		WarnOfIgnoredRules( FURL( nullptr, *URL, TRAVEL_Absolute ) );
	}
	WarnOfChangedContent( GetWorld() );
	// The order matters: the save before leaving is written last, so a travel that is refused for
	// another reason leaves no extra file behind. Changed content only causes a warning here and
	// does not stop the travel.
	return Super::CanServerTravel( URL, bAbsolute ) && CanLoadSaveOf( URL ) && ( !IsServer || SaveBeforeLeaving( !bAbsolute ) );
}

void AKRGameMode::OnTravelFailure( UWorld* world, ETravelFailure::Type failure, const FString& error )
{
	if( world == GetWorld() && failure == ETravelFailure::ServerTravelFailure && GetMatchState() == MatchState::LeavingMap )
	{
		UE_LOG( LogGame, Display, TEXT( "The game goes on in %s" ), *world->GetMapName() );
		// In the state LeavingMap, OnRestartSaveComplete would refuse to travel, so a failed
		// travel must not leave the match in it.
		SetMatchState( MatchState::InProgress );
		for( FConstPlayerControllerIterator It = world->GetPlayerControllerIterator(); It; ++It )
		{
			if( AKRPlayerController* const Player = Cast<AKRPlayerController>( It->Get() ) )
			{
				Player->StartMapAreaTimer(); // The host's controller has prepared itself for the next world.
			}
		}
	}
}

bool AKRGameMode::CanLoadSaveOf( const FString& url ) const
{
	const FURL Address( nullptr, *url, TRAVEL_Absolute );
	const FString SaveName = Address.GetOption( *LoadGameOption, TEXT( "" ) );
	const UKRSaveSystem* const SaveSystem = UKRSaveSystem::Get( GetWorld() );
	// Without a save to load there is nothing to check. An address that names a session also
	// passes unchecked.
	if( !SaveSystem || !Address.HasOption( *LoadGameOption ) || Address.HasOption( *SessionNameOption ) )
	{
		return true;
	}
	// The check below must see the finished save, so a pending one of the same name is completed
	// first. Pending saves of other names are not waited for.
	if( mSaveSession && !SaveName.IsEmpty() && SaveName == mSaveSession->GetPendingSaveName() )
	{
		mSaveSession->FinishPendingSave(); // If it fails, the players must not be left in an empty world.
	}
	FString Error;
	const bool CanRead = SaveSystem->CanReadSave( SaveName, Error );
	UE_CLOG( !CanRead, LogGame, Error, TEXT( "%s" ), *Error );
	return CanRead;
}

// Returns whether the world may be left: nothing is unsaved, the save succeeded, or the save
// session allows leaving without it. It is asked for that only after a failed save.
bool AKRGameMode::SaveBeforeLeaving( bool isTyped )
{
	if( !mSaveSession || mSaveSession->GetUnsavedSeconds() <= 0.0 )
	{
		return true;
	}
	const FString BaseName = mSaveSession->MakeOwnSaveName( mSaveSessionName + LeftWorldSuffix );
	FString Name = BaseName;
	// An existing save is not overwritten: if "A_left" and "A_left-2" exist, the name becomes
	// "A_left-3".
	for( int32 Number = 2; UKRSaveSystem::Get( GetWorld() )->SaveGameExistsSync( Name ); ++Number )
	{
		Name = FString::Printf( TEXT( "%s-%d" ), *BaseName, Number );
	}
	return mSaveSession->SaveAndWait( Name ) || mSaveSession->MayLeaveUnsaved( isTyped ? TEXT( "servertravel" ) : TEXT( "" ) );
}

// ---------------------------------------------------------------------------------------------------------------------
// The scheduled restart

/** Converts minutes that an operator has set. They are limited to a year, so that the date cannot overflow. */
static FTimespan FromMinutes( double Minutes )
{
	// The limit is 527,040 minutes, about 3.2e14 ticks, which fits easily into an int64. Clamping
	// has to come before the multiplication; adding 0.5 before the floor rounds to the nearest
	// tick.
	constexpr double Year = 366 * 24 * 60;
	return FTimespan( int64( FMath::FloorToDouble( FMath::Clamp( Minutes, -Year, Year ) * ETimespan::TicksPerMinute + 0.5 ) ) );
}

void AKRGameMode::RecalculateSessionRestartTime()
{
	const float MinimumUptime = mDedicatedServerInterface ? CVarMinimumDedicatedServerUptimeBeforeRestart.GetValueOnGameThread()
														  : CVarMinimumGameUptimeBeforeRestart.GetValueOnGameThread();
	// A session that started at 10:00 with a minimum of 30 minutes cannot restart before 10:30.
	// Once that has passed, the current time is the limit.
	const FDateTime Earliest = FMath::Max( FDateTime::Now(), mSessionStartTime + FromMinutes( MinimumUptime ) );

	const FTimespan Day( ETimespan::TicksPerDay );
	const UKRGameUserSettings* const UserSettings = UKRGameUserSettings::GetKRGameUserSettings();
	const FTimespan Slot = UserSettings ? FromMinutes( UserSettings->GetFloatOptionValue( KRServerRestartTimeSlotKey ) ) : Day;

	// The restart is at the first occurrence of the slot after the earliest time.
	mNextSessionRestartTime = Earliest.GetDate() + Slot;
	if( mNextSessionRestartTime <= Earliest )
	{
		// If the earliest time is 10:00 and the slot 04:00, the difference is 6 hours, so NumDays
		// is 0 and one day is added: 04:00 tomorrow. A slot equal to the earliest time also moves
		// on by a day. The division covers negative slots, which can lie several days back.
		const int64 NumDays = ( Earliest - mNextSessionRestartTime ).GetTicks() / Day.GetTicks();
		mNextSessionRestartTime += FTimespan( ( NumDays + 1 ) * Day.GetTicks() );
	}
}

void AKRGameMode::OnSessionRestartTimeSlotUpdated( FString CVar, FVariant Value ) { RecalculateSessionRestartTime(); }

void AKRGameMode::TickSessionRebootTimer()
{
	const FTimespan Remaining = mNextSessionRestartTime - FDateTime::Now();
	if( Remaining.GetTicks() >= 0 )
	{
		WarnOfRestart( Remaining );
		return;
	}
	// The save session refuses a second save while one is running, so the restart waits for a later tick.
	if( mIsRebootingSession || ( mSaveSession && mSaveSession->IsSaving() ) )
	{
		return;
	}
	// Asked again at the last moment, because content may have changed since the last
	// announcement, or no announcements may be set.
	if( PostponeRestartIfContentChanged() )
	{
		return;
	}
	mIsRebootingSession = true;
	UE_LOG( LogGame, Display, TEXT( "Session Restart Timer elapsed, rebooting the session to maintain clock stability/game performance." ) );
	RebootSession();
}

bool AKRGameMode::PostponeRestartIfContentChanged()
{
	if( !WarnOfChangedContent( GetWorld() ) )
	{
		return false;
	}
	UE_LOG( LogGame, Warning, TEXT( "The daily restart is left out, because the session could lose what the new content does not have" ) );
	mNextSessionRestartTime += FTimespan( ETimespan::TicksPerDay );
	// WarnOfRestart cuts this down to the last index, so the announcements start over for the new
	// date.
	mNextRestartNotificationIndex = MAX_int32;
	return true;
}

void AKRGameMode::WarnOfRestart( FTimespan remaining )
{
	const TArray<float>& Timings = GetDefault<UKRNotificationSettings>()->mServerRestartNotificationTimings;
	if( Timings.IsEmpty() || mNextRestartNotificationIndex < 0 )
	{
		return;
	}
	// The list is worked through from its last entry to its first, so it must be in ascending
	// order. With 60, 300 and 900 seconds, 900 is announced first, then 300, then 60; the index is
	// then -1 and nothing more is announced.
	mNextRestartNotificationIndex = FMath::Min( mNextRestartNotificationIndex, Timings.Num() - 1 );
	const float Timing = Timings[ mNextRestartNotificationIndex ];
	if( Timing >= remaining.GetTotalSeconds() && !PostponeRestartIfContentChanged() )
	{
		--mNextRestartNotificationIndex;
		if( const AKRGameState* const State = GetGameState<AKRGameState>() )
		{
			State->BroadcastServerRestartTimeNotification( Timing );
		}
	}
}

void AKRGameMode::RebootSession()
{
	if( !mSaveSession )
	{
		return;
	}
	// The frame ends with the save, and the world with the frame. Whatever was played while the file is written would be lost.
	const TSharedRef<FDelegateHandle> Handle = MakeShared<FDelegateHandle>();
	*Handle = FWorldDelegates::OnWorldPostActorTick.AddWeakLambda( this,
		[ this, Handle ]( UWorld* world, ELevelTick, float )
		{
			// The delegate reports the ticks of all worlds, and only this one is to be saved.
			if( world == GetWorld() )
			{
				FString SaveName;
				GetRestartSessionSaveName( SaveName );
				const bool IsSaved = mSaveSession->SaveAndWait( SaveName );
				OnRestartSaveComplete(
					IsSaved, FText::FromStringTable( TEXT( "Menus_UI" ), TEXT( "Games/Savegames/Warnings/Save/CantWriteFileToDisk" ) ), this, SaveName );
				FWorldDelegates::OnWorldPostActorTick.Remove( *Handle ); // This destroys the function with all that it has captured, so it comes last.
			}
		} );
}

void AKRGameMode::OnRestartSaveComplete( bool success, const FText& error, void* userData, FString saveName )
{
	if( !success )
	{
		UE_LOG( LogGame, Warning, TEXT( "Failed to auto save the game to reboot the session: %s" ), *error.ToString() );
		return;
	}
	// Another travel may already have begun, and a second one must not be started on top of it.
	if( GetMatchState() != MatchState::LeavingMap && HasActorBegunPlay() )
	{
		FString URL;
		BuildRestartSessionURL( saveName, URL );
		GetWorld()->ServerTravel( URL, true, false );
	}
}

void AKRGameMode::GetRestartSessionSaveName( FString& out_name ) const
{
	out_name = mShouldLoadSave ? mSaveGameToLoad : mSaveSessionName;
	// A loaded "Base_continue" keeps its name, so the suffix does not grow with each restart,
	// while a loaded "Base" becomes "Base_continue". The save session may still change the result
	// below.
	if( !mShouldLoadSave || !out_name.EndsWith( RestartSaveSuffix ) )
	{
		out_name += RestartSaveSuffix;
	}
	if( mSaveSession )
	{
		out_name = mSaveSession->MakeOwnSaveName( out_name );
	}
}

void AKRGameMode::BuildRestartSessionURL( const FString& saveName, FString& out_url ) const
{
	const FString Option = FString::Printf( TEXT( "?%s=%s" ), *LoadGameOption, *saveName );
	// Relative to the last URL, the map and the other options are kept, and only the save to load
	// is replaced or added.
	out_url = FURL( &GEngine->LastURLFromWorld( GetWorld() ), *Option, TRAVEL_Relative ).ToString();
}
