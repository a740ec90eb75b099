#pragma once

#include "Engine/DataAsset.h"
#include "Math/Interval.h"
#include "Math/Vector.h"
#include "Templates/SubclassOf.h"
#include "KRNoise.generated.h"

class AActor;
class UKRNoise;

DECLARE_MULTICAST_DELEGATE_ThreeParams( FOnNoiseMade, TSubclassOf<UKRNoise> /*noiseClass*/, AActor* /*instigator*/, const FVector& /*location*/ );

/** A kind of noise that creatures can hear. The class names the kind. */
// TODO(AI): loudness and range, and reporting the noise to the hearing of creatures.
UCLASS( Blueprintable )
class TESSELLARIS_API UKRNoise : public UPrimaryDataAsset
{
	GENERATED_BODY()

public:
	/** Makes a noise on behalf of an actor. Without an actor or a class, it only logs a warning. */
	static void MakeNoiseOfType( TSubclassOf<UKRNoise> noiseClass, AActor* instigator, const FVector& location );

	/** Broadcast for the noises of all worlds. */
	static FOnNoiseMade OnNoiseMade;
};

/** A kind of noise that a creature goes to look for. Of each range, the upper end only counts if it is greater than the lower one. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FNoiseToInvestigate
{
	GENERATED_BODY()

	/** Null for all noises. */
	UPROPERTY( EditAnywhere, Category = "Noise" )
	TSubclassOf<UKRNoise> NoiseType;

	/** Only these actors count; empty for all. */
	UPROPERTY( EditAnywhere, Category = "Noise" )
	TArray<TSubclassOf<AActor>> SourceActorFilter;

	/** How far away the noise may be. */
	UPROPERTY( EditAnywhere, Category = "Noise" )
	FFloatInterval MinMaxRange = FFloatInterval( 0.f, 0.f );

	UPROPERTY( EditAnywhere, Category = "Noise" )
	FFloatInterval MinMaxLoudness = FFloatInterval( 0.f, 0.f );
};
