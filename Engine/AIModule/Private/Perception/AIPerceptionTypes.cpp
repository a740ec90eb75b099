/*
 * Records what was sensed, where, and how long ago. A stimulus starts at age 0 and grows older up
 * to NeverHappenedAge, an age that the search for the latest location no longer accepts.
 */
#include "Perception/AIPerceptionTypes.h"

#include "Perception/AISense.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(AIPerceptionTypes)

FAIStimulus::FAIStimulus(
	const UAISense& Sense, float StimulusStrength, const FVector& InStimulusLocation, const FVector& InReceiverLocation, FResult Result, FName InStimulusTag)
	: Age(0.f)
	, Strength(Result == SensingSucceeded ? StimulusStrength : -1.f)
	, StimulusLocation(InStimulusLocation)
	, ReceiverLocation(InReceiverLocation)
	, Tag(InStimulusTag)
	, Type(Sense.GetSenseID())
	, bSuccessfullySensed(Result == SensingSucceeded)
{}

// Returns false only if a positive ExpirationAge is reached while bExpired is not set: with a
// limit of 5, an age of 4.9 plus 0.3 gives 5.2 and false.
bool FAIStimulus::AgeStimulus(float ConstPerceptionAgingRate)
{
	Age = FMath::Min(Age + ConstPerceptionAgingRate, NeverHappenedAge);
	return ExpirationAge <= 0.f || bExpired || Age < ExpirationAge;
}

bool FActorPerceptionInfo::HasAnyKnownStimulus() const
{
	return LastSensedStimuli.ContainsByPredicate([](const FAIStimulus& Stimulus) { return Stimulus.IsValid() && !Stimulus.IsExpired(); });
}

// The youngest stimulus wins, even if its sensing failed, and the first one wins a tie. Without a
// candidate, the result is InvalidLocation with the age NeverHappenedAge.
FVector FActorPerceptionInfo::GetLastStimulusLocation(float* OptionalAge) const
{
	FVector Location = FAISystem::InvalidLocation;
	float BestAge = FAIStimulus::NeverHappenedAge;
	for (const FAIStimulus& Stimulus : LastSensedStimuli)
	{
		if (Stimulus.GetAge() < BestAge)
		{
			BestAge = Stimulus.GetAge();
			Location = Stimulus.StimulusLocation;
		}
	}
	if (OptionalAge)
	{
		*OptionalAge = BestAge;
	}
	return Location;
}
