#pragma once

#include "Math/Interval.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRStimulusAccumulator.generated.h"

class AActor;
class AKRCreatureController;
class UAISense;
class UKRNoise;
struct FAIStimulus;

/** Turns something that a creature perceives into stress. Of each range, the upper end only counts if it is greater than the lower one. */
UCLASS( Blueprintable, EditInlineNew, DefaultToInstanced )
class TESSELLARIS_API UKRStimulusAccumulator : public UObject
{
	GENERATED_BODY()

public:
	UWorld* GetWorld() const override;

	/** Returns whether the stimulus causes stress. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Stress" )
	bool ShouldAccumulateForStimulus( const AKRCreatureController* controller, const FAIStimulus& stimulus, const AActor* sourceActor ) const;
	/** Returns the stress that the stimulus causes. */
	UFUNCTION( BlueprintNativeEvent, BlueprintCallable, Category = "Stress" )
	float GetAccumulation( const FAIStimulus& stimulus, const AActor* sourceActor ) const;

protected:
	/** Only these actors cause stress; empty for all. */
	UPROPERTY( EditAnywhere, Category = "Stress" )
	TArray<TSubclassOf<AActor>> mSourceActorFilter;

	/** The states in which nothing causes stress, as bits of ECreatureState. */
	UPROPERTY( EditAnywhere, Category = "Stress", meta = ( Bitmask, BitmaskEnum = "/Script/Tessellaris.ECreatureState" ) )
	uint8 mBlockedStates = 0;

	UPROPERTY( EditAnywhere, Category = "Stress" )
	float mBaseGain = 0.f;

	/** Multiplied by the strength of the stimulus. */
	UPROPERTY( EditAnywhere, Category = "Stress" )
	float mStimulusStrengthMultiplierGain = 0.f;

	UPROPERTY( EditAnywhere, Category = "Stress" )
	FFloatInterval mStimulusStrengthRange = FFloatInterval( 0.f, 0.f );

	UPROPERTY( EditAnywhere, Category = "Stress" )
	FFloatInterval mStimulusDistanceRange = FFloatInterval( 0.f, 0.f );
};

/** Turns noises into stress. */
UCLASS()
class TESSELLARIS_API UKRStimulusAccumulatorNoise : public UKRStimulusAccumulator
{
	GENERATED_BODY()

public:
	bool ShouldAccumulateForStimulus_Implementation(
		const AKRCreatureController* controller, const FAIStimulus& stimulus, const AActor* sourceActor ) const override;

protected:
	/** Empty for all noises. */
	UPROPERTY( EditAnywhere, Category = "Stress" )
	TArray<TSubclassOf<UKRNoise>> mNoiseTypes;
};

/** Turns what some of the senses perceive into stress. */
UCLASS()
class TESSELLARIS_API UKRStimulusAccumulatorSense : public UKRStimulusAccumulator
{
	GENERATED_BODY()

public:
	bool ShouldAccumulateForStimulus_Implementation(
		const AKRCreatureController* controller, const FAIStimulus& stimulus, const AActor* sourceActor ) const override;

protected:
	/** Empty for all senses. */
	UPROPERTY( EditAnywhere, Category = "Stress" )
	TArray<TSubclassOf<UAISense>> mSenseTypes;
};
