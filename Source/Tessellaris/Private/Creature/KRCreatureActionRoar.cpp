/*
 * Makes noise at intervals while the creature roars. The roar starts at the first notify, or ahead
 * of the base action if no notifies are set, and ends with the action montage or in the cleanup.
 * mIsRoaring keeps start and end paired, and the server's timer repeats the noise in between.
 */
#include "Creature/KRCreatureActionRoar.h"

#include "AI/KRNoise.h"
#include "Engine/World.h"
#include "TimerManager.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRCreatureActionRoar )

// The repeats come from a timer, so the action needs no tick.
UKRCreatureActionRoar::UKRCreatureActionRoar() { mIsActionTickable = false; }

void UKRCreatureActionRoar::PerformAction_Implementation()
{
	// Without a montage, the action ends at once, and the roar must end with it.
	if( HasAuthority() && mAnimNotifyTriggers.IsEmpty() )
	{
		BeginRoar();
	}
	Super::PerformAction_Implementation();
}

void UKRCreatureActionRoar::OnAnimNotify_Implementation( const UKRAnimNotify* notify )
{
	// Further notifies of the same montage must not begin the roar again.
	if( HasAuthority() && !mIsRoaring )
	{
		BeginRoar();
	}
}

void UKRCreatureActionRoar::BeginRoar_Implementation()
{
	mIsRoaring = true;
	if( HasAuthority() )
	{
		// The first noise comes at once, and the timer adds the others: with 0.5, they follow at
		// 0.5 s, 1 s and so on. At zero or below, this one is all there is.
		MakeRoarNoise();
		FTimerManager& Timers = GetWorld()->GetTimerManager();
		if( mRoarNoiseTickrate > 0.f && !Timers.IsTimerActive( mRoarNoiseTimerHandle ) )
		{
			Timers.SetTimer( mRoarNoiseTimerHandle, this, &UKRCreatureActionRoar::MakeRoarNoise, mRoarNoiseTickrate, true );
		}
	}
	OnBeginRoar();
}

void UKRCreatureActionRoar::MakeRoarNoise()
{
	if( mNoiseClass && mCreature.IsValid() )
	{
		// The class's default object does the work, so no noise object is created.
		mNoiseClass.GetDefaultObject()->MakeNoiseForActor( mCreature.Get(), mCreature->GetActorLocation() );
	}
}

void UKRCreatureActionRoar::OnAnimationFinished_Implementation( UAnimMontage* montage, bool wasInterrupted )
{
	Super::OnAnimationFinished_Implementation( montage, wasInterrupted );
	if( HasAuthority() && montage == mActionMontage && mIsRoaring )
	{
		EndRoar();
	}
}

void UKRCreatureActionRoar::EndRoar_Implementation()
{
	mIsRoaring = false;
	StopNoiseTimer();
	OnEndRoar();
}

void UKRCreatureActionRoar::StopNoiseTimer()
{
	if( HasAuthority() && GetWorld() )
	{
		GetWorld()->GetTimerManager().ClearTimer( mRoarNoiseTimerHandle );
	}
}

void UKRCreatureActionRoar::InternalActionCleanup( bool success )
{
	Super::InternalActionCleanup( success );
	if( HasAuthority() )
	{
		// This path stops the noise directly and does not go through EndRoar, so OnEndRoar is not
		// called here.
		mIsRoaring = false;
		StopNoiseTimer();
	}
}

void UKRCreatureActionRoar::OnBeginRoar_Implementation() {}

void UKRCreatureActionRoar::OnEndRoar_Implementation() {}
