/*
 * Turns the state changes of a world event into overridable reactions, with a timer variant that
 * can end the event. NotifyStateChanged picks the hook for the new state. The timer variant passes
 * its expiry to OnTimerTriggered, which FinishAfterDuration overrides to finish the event.
 * Starting and stopping the timer needs authority and a valid event actor.
 */
#include "World/KRWorldEventBehavior.h"

#include "Engine/World.h"
#include "TimerManager.h"
#include "World/KRWorldEventActor.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRWorldEventBehavior )

bool UKRWorldEventBehavior::HasAuthority() const { return mWorldEventActor && mWorldEventActor->HasAuthority(); }

void UKRWorldEventBehavior::NotifyStateChanged( EWorldEventState newState )
{
	switch( newState )
	{
	case EWorldEventState::Finished: OnWorldEventFinished(); break;
	case EWorldEventState::Active: OnWorldEventTriggered(); break;
	// Inactive lands here, as does any state without a case of its own.
	default: OnWorldEventReset(); break;
	}
}

void UKRWorldEventBehavior::Initialize_Implementation() {}
void UKRWorldEventBehavior::OnWorldEventTriggered_Implementation() {}
void UKRWorldEventBehavior::OnWorldEventReset_Implementation() {}
void UKRWorldEventBehavior::OnWorldEventFinished_Implementation() {}

void UKRWorldEventBehavior_Timer::Initialize_Implementation()
{
	if( HasAuthority() && GetWorldEventActor()->GetState() == EWorldEventState::Active )
	{
		StartTimer();
	}
}

void UKRWorldEventBehavior_Timer::StartTimer()
{
	if( HasAuthority() && IsValid( GetWorldEventActor() ) && mDuration > 0.f )
	{
		// Reusing mTimerHandle replaces a timer that is still running, so a second call begins the
		// full duration again. No loop is requested, so it fires once.
		GetWorldEventActor()->GetWorldTimerManager().SetTimer( mTimerHandle, this, &UKRWorldEventBehavior_Timer::OnTimerTriggered, mDuration );
	}
}

void UKRWorldEventBehavior_Timer::StopTimer()
{
	if( HasAuthority() && IsValid( GetWorldEventActor() ) )
	{
		GetWorldEventActor()->GetWorldTimerManager().ClearTimer( mTimerHandle );
	}
}

void UKRWorldEventBehavior_Timer::OnTimerTriggered_Implementation() {}

void UKRWorldEventBehavior_FinishAfterDuration::OnTimerTriggered_Implementation()
{
	if( IsValid( GetWorldEventActor() ) )
	{
		GetWorldEventActor()->FinishWorldEvent();
	}
}
