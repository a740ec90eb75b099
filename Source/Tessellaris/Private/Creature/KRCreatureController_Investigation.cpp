/*
 * Decides which stimuli deserve a closer look and where the creature should go for them. A
 * stimulus is first traced to the pawn or character behind it; sight then depends on aggro, the
 * other senses on hostility or on the creature's list of noises. The two location methods search
 * the memory of the perception component for the latest fitting stimulus. They return false and
 * leave the output untouched if there is none.
 */
#include "Character/KRCharacterPlayer.h"
#include "Creature/KRCreatureController.h"
#include "Creature/KRCreatureSubsystem.h"
#include "Equipment/KREquipment.h"
#include "Perception/AIPerceptionComponent.h"
#include "Perception/AISense_Damage.h"
#include "Perception/AISense_Hearing.h"
#include "Perception/AISense_Sight.h"

/** Returns whether a value lies in an interval. An end of the interval only counts if it is set: the lower one above 0, the upper one above the lower one. */
static bool IsInSetInterval( const FFloatInterval& interval, double value )
{
	// With 200 and 500, only values from 200 to 500 pass. With 200 and 0 there is no upper end,
	// and with 0 and 0 every value passes.
	return ( interval.Min <= 0.f || value >= interval.Min ) && ( interval.Max <= interval.Min || value <= interval.Max );
}

// A controller stands for its pawn and equipment for the character using it, so the result can be
// null even if the actor is not.
AActor* AKRCreatureController::GetActualPerceivedActor( AActor* actor ) const
{
	if( const AController* const Controller = Cast<AController>( actor ) )
	{
		return Controller->GetPawn();
	}
	const AKREquipment* const Equipment = Cast<AKREquipment>( actor );
	return Equipment ? Equipment->GetInstigatorCharacter() : actor;
}

bool AKRCreatureController::ShouldInvestigateStimulus( AActor* actor, const FAIStimulus& stimulus ) const
{
	AActor* const Perceived = GetActualPerceivedActor( actor );
	// The creature does not investigate what it causes itself.
	if( !IsValid( Perceived ) || !IsValid( mControlledCreature ) || Perceived == mControlledCreature )
	{
		return false;
	}
	if( stimulus.IsExpired() || !stimulus.IsValid() || FMath::IsNearlyZero( stimulus.Strength ) )
	{
		return false;
	}
	const AKRCharacterPlayer* const Player = Cast<AKRCharacterPlayer>( actor );
	if( Player && !CanBeHostileAgainstPlayer( Player ) )
	{
		return false;
	}
	if( stimulus.Type != UAISense::GetSenseID<UAISense_Sight>() )
	{
		return CanBeHostileTowards( Perceived ) || ShouldInvestigateNoise( Perceived, stimulus );
	}
	// Aggro has to be above the threshold; a target exactly at it is not investigated on sight.
	return mControlledCreature->IsCreatureStateEnabled( ECreatureState::CS_Fight )
		&& GetAggroForTarget( Perceived ) > mControlledCreature->GetAggroFightThreshold();
}

bool AKRCreatureController::ShouldInvestigateNoise( AActor* actor, const FAIStimulus& stimulus ) const
{
	const AKRCharacterPlayer* const Player = Cast<AKRCharacterPlayer>( actor );
	const AKRCreatureSubsystem* const Creatures = AKRCreatureSubsystem::Get( GetWorld() );
	const TSubclassOf<UKRNoise> Noise = Creatures ? Creatures->GetNoiseClassFromStimulus( stimulus ) : nullptr;
	if( ( Player && !CanBeHostileAgainstPlayer( Player ) ) || !Noise || !IsValid( mControlledCreature ) )
	{
		return false;
	}

	// Only the first entry for this kind of noise counts, even if it refuses the noise and a later one would not.
	const FNoiseToInvestigate* const Entry = mControlledCreature->GetNoiseTypesToInvestigate().FindByPredicate(
		[ & ]( const FNoiseToInvestigate& entry ) { return !entry.NoiseType || Noise->IsChildOf( entry.NoiseType ); } );
	// The strength of the stimulus serves as loudness, and the range runs from the noise to the
	// place where it was heard.
	if( !Entry || !IsInSetInterval( Entry->MinMaxLoudness, stimulus.Strength )
		|| !IsInSetInterval( Entry->MinMaxRange, FVector::Dist( stimulus.StimulusLocation, stimulus.ReceiverLocation ) ) )
	{
		return false;
	}
	// An empty filter lets every source pass; otherwise one matching class is enough, and empty
	// entries match nothing.
	return Entry->SourceActorFilter.IsEmpty()
		|| Entry->SourceActorFilter.ContainsByPredicate( [ & ]( const TSubclassOf<AActor>& source ) { return source && actor && actor->IsA( source ); } );
}

bool AKRCreatureController::GetStimulusLocationToInvestigate( FVector& out_location ) const
{
	if( !IsValid( PerceptionComponent ) )
	{
		return false;
	}
	const FAISenseID DamageSense = UAISense::GetSenseID<UAISense_Damage>();
	const FAIStimulus* Latest = nullptr;
	for( const auto& Memory : PerceptionComponent->GetPerceptualData() )
	{
		for( const FAIStimulus& Stimulus : Memory.Value.LastSensedStimuli )
		{
			// Of two stimuli of the same age, the later one in the loop wins.
			const bool IsLatest = !Latest || Stimulus.GetAge() <= Latest->GetAge();
			if( IsLatest && Stimulus.Type != DamageSense && ShouldInvestigateStimulus( Memory.Value.Target.Get(), Stimulus ) )
			{
				Latest = &Stimulus;
			}
		}
	}
	if( !Latest )
	{
		// Damage is only a fallback, used if no other stimulus is worth a look. It skips
		// ShouldInvestigateStimulus, so a hit counts whoever dealt it, as long as it has not
		// expired.
		const FActorPerceptionInfo* const Trace = PerceptionComponent->GetFreshestTrace( DamageSense );
		Latest = Trace ? &Trace->LastSensedStimuli[ DamageSense ] : nullptr;
		if( !Latest || Latest->IsExpired() )
		{
			return false;
		}
	}
	if( !FAISystem::IsValidLocation( Latest->StimulusLocation ) )
	{
		return false;
	}
	out_location = Latest->StimulusLocation;
	return true;
}

bool AKRCreatureController::GetNearestAlertLocation( FVector& out_location ) const
{
	if( !IsValid( PerceptionComponent ) || !IsValid( mControlledCreature ) )
	{
		return false;
	}
	const FAISenseID HearingSense = UAISense::GetSenseID<UAISense_Hearing>();
	const FAIStimulus* Latest = nullptr;
	for( const auto& Memory : PerceptionComponent->GetPerceptualData() )
	{
		// Without this check, the index below could point to a sense that the record does not
		// hold.
		if( !Memory.Value.IsSenseRegistered( HearingSense ) )
		{
			continue;
		}
		const FAIStimulus& Stimulus = Memory.Value.LastSensedStimuli[ HearingSense ];
		const bool IsLatest = !Latest || Stimulus.GetAge() < Latest->GetAge();
		if( IsLatest && !Stimulus.IsExpired() && !FMath::IsNearlyZero( Stimulus.Strength )
			&& CanBeAlertedByTarget( GetActualPerceivedActor( Memory.Value.Target.Get() ) ) )
		{
			Latest = &Stimulus;
		}
	}
	// The distance is only tested for the latest noise. If that one is too far away, the result is
	// false, even if an older one was nearer.
	if( !Latest || FVector::Dist( mControlledCreature->GetActorLocation(), Latest->StimulusLocation ) > mNoiseAlertDistance )
	{
		return false;
	}
	out_location = Latest->StimulusLocation;
	return true;
}
