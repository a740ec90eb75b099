#pragma once

#include "Engine/DataAsset.h"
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
