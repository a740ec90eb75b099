#pragma once

#include "AITypes.h"
#include "AIPerceptionTypes.generated.h"

class UAISense;

/** Identifies a sense. Its classes get their numbers in the order in which they are first used. */
struct FAISenseID
{
	static constexpr uint8 InvalidIndex = 0xff;

	FAISenseID() = default;
	explicit FAISenseID(uint8 InIndex)
		: Index(InIndex)
	{}

	bool IsValid() const { return Index != InvalidIndex; }
	operator uint8() const { return Index; }

	uint8 Index = InvalidIndex;
};

/** What a listener has last perceived of one actor by one sense. */
USTRUCT(BlueprintType)
struct AIMODULE_API FAIStimulus
{
	GENERATED_BODY()

	static constexpr float NeverHappenedAge = MAX_flt;

	enum FResult
	{
		SensingSucceeded,
		SensingFailed,
	};

	FAIStimulus() = default;
	FAIStimulus(const UAISense& Sense, float StimulusStrength, const FVector& InStimulusLocation, const FVector& InReceiverLocation,
		FResult Result = SensingSucceeded, FName InStimulusTag = NAME_None);

protected:
	UPROPERTY(BlueprintReadWrite, Category="AI|Perception")
	float Age = NeverHappenedAge;

	/** The age in seconds at which the stimulus is forgotten; 0 for never. */
	UPROPERTY(BlueprintReadWrite, Category="AI|Perception")
	float ExpirationAge = 0.f;

public:
	UPROPERTY(BlueprintReadWrite, Category="AI|Perception")
	float Strength = -1.f;

	UPROPERTY(BlueprintReadWrite, Category="AI|Perception")
	FVector StimulusLocation = FAISystem::InvalidLocation;

	/** Where the listener was. */
	UPROPERTY(BlueprintReadWrite, Category="AI|Perception")
	FVector ReceiverLocation = FAISystem::InvalidLocation;

	UPROPERTY(BlueprintReadWrite, Category="AI|Perception")
	FName Tag;

	/** The sense. */
	FAISenseID Type;

protected:
	UPROPERTY(BlueprintReadWrite, Category="AI|Perception")
	bool bSuccessfullySensed = false;

	UPROPERTY()
	bool bExpired = false;

public:
	/** Returns the seconds since the actor was last sensed, or NeverHappenedAge. */
	float GetAge() const { return Strength > 0.f ? Age : NeverHappenedAge; }
	/** Adds to the age. Returns false if the stimulus has just passed its expiration age. */
	bool AgeStimulus(float ConstPerceptionAgingRate);
	/** Returns false if the sense has lost the actor. The stimulus then describes the last moment before that. */
	bool WasSuccessfullySensed() const { return bSuccessfullySensed; }
	bool IsExpired() const { return bExpired; }
	/** Returns whether the actor was sensed and the memory of it still counts. */
	bool IsActive() const { return bSuccessfullySensed && !bExpired; }
	bool IsValid() const { return Type.IsValid(); }
	void MarkNoLongerSensed() { bSuccessfullySensed = false; }
	void MarkExpired() { bExpired = true; }
	void SetStimulusAge(float StimulusAge) { Age = StimulusAge; }
	void SetExpirationAge(float InExpirationAge) { ExpirationAge = InExpirationAge; }
};

/** What a perception component remembers of one actor. */
USTRUCT(BlueprintType)
struct AIMODULE_API FActorPerceptionInfo
{
	GENERATED_BODY()

	UPROPERTY()
	TWeakObjectPtr<AActor> Target;

	/** The last stimulus of each sense, by the number of the sense. A sense that never noticed the actor has an invalid one. */
	TArray<FAIStimulus> LastSensedStimuli;

	/** Returns whether the memory of the actor still counts for any sense. */
	bool HasAnyKnownStimulus() const;
	/** Returns the location of the most recent stimulus. */
	FVector GetLastStimulusLocation(float* OptionalAge = nullptr) const;
	bool IsSenseRegistered(FAISenseID Sense) const { return LastSensedStimuli.IsValidIndex(Sense) && LastSensedStimuli[Sense].IsValid(); }
	/** Returns whether the sense perceives the actor at the moment. */
	bool IsSenseActive(FAISenseID Sense) const { return IsSenseRegistered(Sense) && LastSensedStimuli[Sense].IsActive(); }
};
