/*
 * Keeps the list of event actors in the world, resets finished events and triggers inactive ones
 * at random intervals. Actors are added and removed with authority, and the list is replicated. A
 * registration starts a one-shot timer if none is running; its callback tries to trigger an event
 * and then arms the timer again. Tick, also with authority, resets finished events once they are
 * far from players and drops actors that are no longer valid.
 */
#include "World/KRWorldEventSubsystem.h"

#include "Engine/World.h"
#include "HAL/IConsoleManager.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Net/UnrealNetwork.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWorldEventSubsystem )

static TAutoConsoleVariable<int32> CVarWorldEventDebug( TEXT( "KRWorldEvent.Debug" ), 0, TEXT( "Enable / Disable world event debug information\n" ) );

AKRWorldEventSubsystem::AKRWorldEventSubsystem() { PrimaryActorTick.bCanEverTick = true; }

AKRWorldEventSubsystem* AKRWorldEventSubsystem::Get( UWorld* world ) { return AKRGameState::FindSubsystem( world, &AKRGameState::mWorldEventSubsystem ); }

AKRWorldEventSubsystem* AKRWorldEventSubsystem::Get( const UObject* worldContext )
{
	return AKRGameState::FindSubsystem( worldContext, &AKRGameState::mWorldEventSubsystem );
}

void AKRWorldEventSubsystem::GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const
{
	Super::GetLifetimeReplicatedProps( OutLifetimeProps );
	DOREPLIFETIME( AKRWorldEventSubsystem, mWorldEventActors );
}

// ---------------------------------------------------------------------------------------------------------------------
// The events of the world

void AKRWorldEventSubsystem::RegisterWorldEventActor( AKRWorldEventActor* worldEventActor )
{
	if( !HasAuthority() || !IsValid( worldEventActor ) || mWorldEventActors.Contains( worldEventActor ) )
	{
		return;
	}
	mWorldEventActors.Add( worldEventActor );
	worldEventActor->mOnWorldEventTriggered.AddUniqueDynamic( this, &AKRWorldEventSubsystem::OnAnyWorldEventTriggered );
	worldEventActor->mOnWorldEventReset.AddUniqueDynamic( this, &AKRWorldEventSubsystem::OnAnyWorldEventReset );
	worldEventActor->mOnWorldEventFinished.AddUniqueDynamic( this, &AKRWorldEventSubsystem::OnAnyWorldEventFinished );
	// False keeps a countdown that is already running. Otherwise a series of registrations would
	// push the next automatic event back each time.
	StartAutomaticWorldEventTimer( false );
}

void AKRWorldEventSubsystem::UnregisterWorldEventActor( AKRWorldEventActor* worldEventActor )
{
	// Remove does the membership test and the removal in one step, and a count of 0 means the
	// actor was not registered. The test is for null rather than IsValid, so an actor that is
	// being destroyed can still be taken off the list.
	if( !HasAuthority() || !worldEventActor || mWorldEventActors.Remove( worldEventActor ) == 0 )
	{
		return;
	}
	worldEventActor->mOnWorldEventTriggered.RemoveDynamic( this, &AKRWorldEventSubsystem::OnAnyWorldEventTriggered );
	worldEventActor->mOnWorldEventReset.RemoveDynamic( this, &AKRWorldEventSubsystem::OnAnyWorldEventReset );
	worldEventActor->mOnWorldEventFinished.RemoveDynamic( this, &AKRWorldEventSubsystem::OnAnyWorldEventFinished );
	if( mWorldEventActors.IsEmpty() )
	{
		StopAutomaticWorldEventTimer();
	}
}

void AKRWorldEventSubsystem::Tick( float deltaTime )
{
	Super::Tick( deltaTime );
	if( HasAuthority() )
	{
		ManageWorldEventActors();
	}
}

void AKRWorldEventSubsystem::ManageWorldEventActors()
{
	bool IsAnyGone = false;
	for( int32 Index = 0; Index < mWorldEventActors.Num(); ++Index ) // A reset may register another event.
	{
		AKRWorldEventActor* const Event = mWorldEventActors[ Index ];
		if( IsValid( Event ) )
		{
			UpdateWorldEventActor( Event );
		}
		else
		{
			IsAnyGone = true;
		}
	}
	if( IsAnyGone )
	{
		// Removal waits until the loop is over, because taking entries out during it would shift
		// the indices and skip actors.
		mWorldEventActors.RemoveAll( []( const AKRWorldEventActor* event ) { return !IsValid( event ); } );
	}
}

void AKRWorldEventSubsystem::UpdateWorldEventActor( AKRWorldEventActor* worldEventActor )
{
	// All three conditions must hold, so a finished event near a player stays finished and is
	// asked again on the next tick.
	if( worldEventActor->GetState() == EWorldEventState::Finished && worldEventActor->CanAutomaticallyReset() && worldEventActor->IsFarFromPlayers() )
	{
		worldEventActor->ResetWorldEvent();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Triggering

void AKRWorldEventSubsystem::SetAutomaticWorldEventsEnabled( bool enabled )
{
	if( enabled == mAllowAutomaticWorldEvents )
	{
		return;
	}
	mAllowAutomaticWorldEvents = enabled;
	if( !enabled )
	{
		StopAutomaticWorldEventTimer();
	}
	else if( !mWorldEventActors.IsEmpty() )
	{
		// With an empty list no timer is needed yet; the next registration starts it.
		StartAutomaticWorldEventTimer( false );
	}
}

void AKRWorldEventSubsystem::StartAutomaticWorldEventTimer( bool forceRestart )
{
	if( !mAllowAutomaticWorldEvents || !GetWorld() )
	{
		return;
	}
	FTimerManager& Timers = GetWorldTimerManager();
	// A paused timer counts as not running, so it is replaced by a new one with a fresh random
	// delay.
	const bool IsRunning = Timers.TimerExists( mAutomaticWorldEventTimerHandle ) && !Timers.IsTimerPaused( mAutomaticWorldEventTimerHandle );
	if( forceRestart || !IsRunning )
	{
		const float Delay = FMath::FRandRange( mWorldEventInterval.Min, mWorldEventInterval.Max );
		// SetTimer clears the handle instead of arming it when the delay is 0 or less, so the
		// interval must be positive for automatic events to go on.
		Timers.SetTimer( mAutomaticWorldEventTimerHandle, this, &AKRWorldEventSubsystem::AutomaticallyTriggerWorldEvent, Delay );
	}
}

void AKRWorldEventSubsystem::StopAutomaticWorldEventTimer() { GetWorldTimerManager().ClearTimer( mAutomaticWorldEventTimerHandle ); }

void AKRWorldEventSubsystem::AutomaticallyTriggerWorldEvent()
{
	// Returning without arming the timer ends the chain. This matters when Tick has removed the
	// last actor, since that path does not stop the timer. The next registration starts it again.
	if( mWorldEventActors.IsEmpty() )
	{
		return;
	}
	int32 NumActive = 0;
	for( const AKRWorldEventActor* const Event : mWorldEventActors )
	{
		NumActive += IsValid( Event ) && Event->GetState() == EWorldEventState::Active;
	}
	// A limit of 0 or less means no limit. With a limit of 2 and two active events this round is
	// skipped, but the timer is still armed for the next one.
	if( mAutomaticWorldEventActiveLimit <= 0 || NumActive < mAutomaticWorldEventActiveLimit )
	{
		TriggerRandomWorldEvent( false );
	}
	// The restart is forced because the timer still exists while its own callback runs, so without
	// it the timer would count as running and not be armed again.
	StartAutomaticWorldEventTimer( true );
}

AKRWorldEventActor* AKRWorldEventSubsystem::TriggerRandomWorldEvent( bool bIncludeManual )
{
	TArray<AKRWorldEventActor*> Candidates = GetAllWorldEventActors().FilterByPredicate(
		[ bIncludeManual ]( AKRWorldEventActor* event )
		{
			return IsValid( event ) && event->GetState() == EWorldEventState::Inactive && ( bIncludeManual || event->CanAutomaticallyTrigger() )
				&& event->CanTrigger() && event->IsFarFromPlayers();
		} );
	if( Candidates.IsEmpty() )
	{
		UE_LOG( LogWorldEvent, Warning, TEXT( "AKRWorldEventSubsystem::TriggerRandomWorldEvent - Found no valid world event to trigger." ) );
		return nullptr;
	}
	// Events that finished longest ago come first, which favours them in the draw below.
	Candidates.Sort( []( const AKRWorldEventActor& a, const AKRWorldEventActor& b ) { return a.GetLastFinishTimestamp() < b.GetLastFinishTimestamp(); } );
	for( AKRWorldEventActor* const Candidate : Candidates )
	{
		// Each candidate in turn gets an even chance. If three candidates can all be triggered,
		// the first wins in 1/2 of the draws, the second in 1/4 and the third in 1/8. The
		// remaining 1/8 falls to the first again below, which brings it to 5/8.
		if( FMath::FRand() > 0.5f && Candidate->TriggerWorldEvent() )
		{
			return Candidate;
		}
	}
	// Reached when every draw failed or the drawn candidates refused to trigger. The result is
	// null if the first candidate refuses here too.
	return Candidates[ 0 ]->TriggerWorldEvent() ? Candidates[ 0 ] : nullptr;
}
