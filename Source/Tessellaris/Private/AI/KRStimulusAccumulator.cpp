/*
 * Decides whether a stimulus counts for a creature and how much it adds. The base class checks the
 * state of the creature and the strength, distance and source of the stimulus. The noise and sense
 * variants run these checks first and then narrow the choice by noise class or by sense.
 * GetAccumulation repeats none of the checks.
 */
#include "AI/KRStimulusAccumulator.h"

#include "AI/KRNoise.h"
#include "Creature/KRCreatureController.h"
#include "Creature/KRCreatureSubsystem.h"
#include "KRLogCategories.h"
#include "Perception/AISense_Hearing.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRStimulusAccumulator )

// The world is that of the outer object, so the noise variant finds its subsystem only if the
// accumulator was created inside an object that has a world.
UWorld* UKRStimulusAccumulator::GetWorld() const { return !HasAnyFlags( RF_ClassDefaultObject ) && GetOuter() ? GetOuter()->GetWorld() : nullptr; }

bool UKRStimulusAccumulator::ShouldAccumulateForStimulus_Implementation(
	const AKRCreatureController* controller, const FAIStimulus& stimulus, const AActor* sourceActor ) const
{
	if( !IsValid( controller ) )
	{
		UE_LOG( LogGame, Error, TEXT( "UKRStimulusAccumulator::ShouldAccumulateForStimulus - Failed: Invalid controller passed as argument." ) );
		return false;
	}
	if( stimulus.IsExpired() || !stimulus.IsValid() || FMath::IsNearlyZero( stimulus.Strength, SMALL_NUMBER )
		|| controller->CheckCurrentState( mBlockedStates ) )
	{
		return false;
	}

	// The maximum counts only if it is above the minimum. A range of 0.2 to 0.8 rejects a strength
	// of 0.9, but 0.2 to 0 means 0.2 or more without an upper limit.
	if( mStimulusStrengthRange.Min > stimulus.Strength
		|| ( mStimulusStrengthRange.Max > mStimulusStrengthRange.Min && stimulus.Strength > mStimulusStrengthRange.Max ) )
	{
		return false;
	}
	// Both locations are stored in the stimulus, so later movement of the actors does not change
	// this distance.
	const float Distance = static_cast<float>( FVector::Dist( stimulus.StimulusLocation, stimulus.ReceiverLocation ) );
	if( ( mStimulusDistanceRange.Min > 0.f && mStimulusDistanceRange.Min > Distance )
		|| ( mStimulusDistanceRange.Max > mStimulusDistanceRange.Min && Distance > mStimulusDistanceRange.Max ) )
	{
		return false;
	}
	// An empty list accepts any source, even a missing one. Null entries match nothing, so a list
	// of only null entries rejects every source.
	return mSourceActorFilter.IsEmpty()
		|| ( sourceActor && mSourceActorFilter.ContainsByPredicate( [ sourceActor ]( const auto& filter ) { return filter && sourceActor->IsA( filter ); } ) );
}

float UKRStimulusAccumulator::GetAccumulation_Implementation( const FAIStimulus& stimulus, const AActor* sourceActor ) const
{
	// A strength of 0.5 with a multiplier of 10 and a base of 2 gives 7.
	return stimulus.Strength * mStimulusStrengthMultiplierGain + mBaseGain;
}

bool UKRStimulusAccumulatorNoise::ShouldAccumulateForStimulus_Implementation(
	const AKRCreatureController* controller, const FAIStimulus& stimulus, const AActor* sourceActor ) const
{
	if( !Super::ShouldAccumulateForStimulus_Implementation( controller, stimulus, sourceActor ) || stimulus.Type != UAISense::GetSenseID<UAISense_Hearing>() )
	{
		return false;
	}
	const AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get( GetWorld() );
	const TSubclassOf<UKRNoise> Noise = Subsystem ? Subsystem->GetNoiseClassFromStimulus( stimulus ) : nullptr;
	// A noise whose class cannot be found is rejected even if mNoiseTypes is empty.
	return Noise && ( mNoiseTypes.IsEmpty() || mNoiseTypes.ContainsByPredicate( [ Noise ]( const auto& type ) { return type && Noise->IsChildOf( type ); } ) );
}

bool UKRStimulusAccumulatorSense::ShouldAccumulateForStimulus_Implementation(
	const AKRCreatureController* controller, const FAIStimulus& stimulus, const AActor* sourceActor ) const
{
	return Super::ShouldAccumulateForStimulus_Implementation( controller, stimulus, sourceActor )
		&& ( mSenseTypes.IsEmpty()
			|| mSenseTypes.ContainsByPredicate(
				[ &stimulus ]( const TSubclassOf<UAISense>& type ) { return type && UAISense::GetSenseID( type ) == stimulus.Type; } ) );
}
