// The world saves itself.

#include "Save/KRSaveSession.h"

#include "Engine/World.h"
#include "KRGameMode.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Misc/CommandLine.h"
#include "Misc/Parse.h"
#include "Server/KRNotificationSettings.h"
#include "Settings/KRGameUserSettings.h"
#include "Settings/KRLocalDevSettings.h"
#include "TimerManager.h"

static const TCHAR* const NoAutosaveSwitch = TEXT( "NoAutoSave" );

// Starts a single countdown, replacing one that runs, or stops both timers if autosaves are off,
// the interval is not positive or the world is of a kind that is not saved.
void UKRSaveSession::SetupAutosave()
{
	if( FParse::Param( FCommandLine::Get(), NoAutosaveSwitch ) )
	{
		UE_LOG( LogSave, Log, TEXT( "Autosave are disabled by flag: %s" ), NoAutosaveSwitch );
		return;
	}
	const EWorldType::Type WorldType = GetWorld()->WorldType;
	const bool IsWorldSaved = WorldType == EWorldType::Game || ( WorldType == EWorldType::PIE && GetDefault<UKRLocalDevSettings>()->mEnableAutoSaveInPIE );
	FTimerManager& Timers = GetWorld()->GetTimerManager();
	if( mAutosaveEnabled && mAutosaveInterval > 0.f && IsWorldSaved )
	{
		Timers.SetTimer( mAutosaveTimerHandle, this, &UKRSaveSession::Autosave, mAutosaveInterval );
		// Back to the whole interval, so that the warnings of the last countdown can come again.
		mNextAutosaveNotificationTime = mAutosaveInterval;
		CheckAutoSaveNotificationTimer();
	}
	else
	{
		Timers.ClearTimer( mAutosaveTimerHandle );
		Timers.ClearTimer( mAutosaveNotificationTimerHandle );
		UE_LOG( LogSave, Log, TEXT( "Autosave disabled" ) );
	}
}

void UKRSaveSession::CheckAutoSaveNotificationTimer()
{
	FTimerManager& Timers = GetWorld()->GetTimerManager();
	const float Remaining = Timers.GetTimerRemaining( mAutosaveTimerHandle );
	// A timer is never exact: no warning comes twice.
	const float Limit = FMath::Min( Remaining, mNextAutosaveNotificationTime );
	float Next = 0.f;
	for( const float Time : GetDefault<UKRNotificationSettings>()->mAutoSaveNotificationTimings )
	{
		// Picks the longest timing that is still ahead. With an interval of 600 and timings of
		// 300, 60 and 10, the first pass finds 300; once that is sent the limit is 300, and the
		// strict comparison leaves 60.
		Next = Time < Limit ? FMath::Max( Next, Time ) : Next;
	}
	if( Next > 0.f )
	{
		mNextAutosaveNotificationTime = Next;
		// The delay is positive, because Next is below the limit and so below the remaining time.
		Timers.SetTimer( mAutosaveNotificationTimerHandle, this, &UKRSaveSession::OnAutosaveNotificationDue, Remaining - Next );
	}
	else
	{
		Timers.ClearTimer( mAutosaveNotificationTimerHandle );
	}
}

void UKRSaveSession::OnAutosaveNotificationDue()
{
	if( const AKRGameState* const GameState = GetWorld()->GetGameState<AKRGameState>() )
	{
		// Tells the planned time, not the measured one, so players see 60 and not 59.98.
		GameState->BroadcastAutoSaveTimeNotification( mNextAutosaveNotificationTime );
	}
	CheckAutoSaveNotificationTimer();
}

FString UKRSaveSession::GenerateAutosaveName( int32& out_id, const FString& sessionName ) const
{
	if( AKRGameMode* const GameMode = GetWorld()->GetAuthGameMode<AKRGameMode>() )
	{
		// Without a game mode the id stays as the caller has set it. Session "Alpha" with id 3
		// gives "Alpha_autosave_3".
		out_id = GameMode->GenerateNextAutoSaveId();
	}
	return FString::Printf( TEXT( "%s_autosave_%d" ), *sessionName, out_id );
}

void UKRSaveSession::Autosave()
{
	const AKRGameMode* const GameMode = GetWorld()->GetAuthGameMode<AKRGameMode>();
	if( !GameMode )
	{
		return;
	}
	if( mIsSaving )
	{
		UE_LOG( LogSave, Log, TEXT( "No autosave: the world is being saved" ) );
	}
	else
	{
		int32 Id = 0;
		const FString Name = MakeOwnSaveName( GenerateAutosaveName( Id, GameMode->GetSaveSessionName() ) );
		// The weak lambda is not run once the session is gone, so its use of this is sound.
		SaveGame( Name,
			FOnSaveWorldComplete::CreateWeakLambda( this,
				[ this ]( bool success, const FText&, void* )
				{
					const AKRGameState* const GameState = GetWorld()->GetGameState<AKRGameState>();
					if( success && GameState )
					{
						GameState->BroadcastAutoSaveFinishedNotification();
					}
				} ),
			nullptr );
		// Set only if a save is still under way when SaveGame returns.
		mIsAutosaving = mIsSaving;
	}
	// The timer does not loop: the next countdown starts here, even if this autosave was skipped.
	SetupAutosave();
}

void UKRSaveSession::OnAutosaveIntervalUpdated( FString cvar )
{
	if( const UKRGameUserSettings* const UserSettings = UKRGameUserSettings::GetKRGameUserSettings() )
	{
		// The fraction is cut off: 90.5 becomes 90.
		SetAutosaveInterval( int32( UserSettings->GetFloatOptionValue( cvar ) ) );
	}
}

void UKRSaveSession::SetAutosaveInterval( int32 newInterval )
{
	if( float( newInterval ) == mAutosaveInterval )
	{
		return;
	}
	// While autosaves were off no countdown ran that could pick up the new interval, so one must
	// start now.
	const bool WasOff = mAutosaveInterval < SMALL_NUMBER;
	mAutosaveInterval = float( newInterval );
	// Without a warning on its way the present countdown goes on, and the next one takes the new interval.
	if( WasOff || GetWorld()->GetTimerManager().IsTimerActive( mAutosaveNotificationTimerHandle ) )
	{
		SetupAutosave();
	}
}

void UKRSaveSession::SetAutoSaveEnabled( bool enabled )
{
	// Setting the same value again must not restart the countdown.
	if( enabled != mAutosaveEnabled )
	{
		mAutosaveEnabled = enabled;
		SetupAutosave();
	}
}
