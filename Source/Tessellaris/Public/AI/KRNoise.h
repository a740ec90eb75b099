#pragma once

#include "Engine/DataAsset.h"
#include "Math/Interval.h"
#include "Math/Vector.h"
#include "Templates/SubclassOf.h"
#include "KRNoise.generated.h"

class AActor;

/** A kind of noise that creatures can hear. The class names the kind, and its default object holds the settings. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRNoise : public UPrimaryDataAsset
{
	GENERATED_BODY()

public:
	/** Makes a noise on behalf of an actor. Without an actor or a class, it only logs a warning. */
	UFUNCTION( BlueprintCallable, Category = "Noise" )
	static void MakeNoiseOfType( TSubclassOf<UKRNoise> noiseType, AActor* actor, const FVector& location );
	/** Reports this noise to the hearing of all creatures. Only the server's creatures hear anything. */
	UFUNCTION( BlueprintCallable, Category = "Noise" )
	void MakeNoiseForActor( AActor* actor, const FVector& location ) const;

protected:
	/** The distance beyond which nobody hears the noise. */
	UPROPERTY( EditDefaultsOnly, Category = "Noise" )
	float mMaxRange = 0.f;

	UPROPERTY( EditDefaultsOnly, Category = "Noise" )
	float mLoudness = 1.f;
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
