#pragma once

#include "AkComponent.h"
#include "KRSoundSplineComponent.generated.h"

/** Plays one sound from many points along the spline that it is attached to. */
// TODO(Audio): placing the emitters along the spline when the component is activated.
UCLASS( ClassGroup = Audio, meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRSoundSplineComponent : public UAkComponent
{
	GENERATED_BODY()

public:
	/** Sets the distance between two emitters. Does nothing while the component is active. */
	UFUNCTION( BlueprintCallable, Category = "Audio" )
	void SetEmitterInterval( float newEmitterInterval );

private:
	UPROPERTY( EditAnywhere, Category = "Audio" )
	float mEmitterInterval = 200.f;
};
