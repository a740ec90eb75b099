#pragma once

#include "AkComponent.h"
#include "KRSoundSplineComponent.generated.h"

/**
 * Plays one sound from many points along the spline component that it is attached to.
 *
 * The points are placed when the component is activated. They stay where they are when the component or its spline moves.
 */
UCLASS( ClassGroup = Audio, meta = ( BlueprintSpawnableComponent ) )
class TESSELLARIS_API UKRSoundSplineComponent : public UAkComponent
{
	GENERATED_BODY()

public:
	UKRSoundSplineComponent();

	void Activate( bool bReset = false ) override;
	void SetAutoActivate( bool bNewAutoActivate ) override;
	void UpdateGameObjectPosition() override {}

	/** Sets the distance between two emitters. While the component is active, it only logs a warning. */
	UFUNCTION( BlueprintCallable, Category = "Audio" )
	void SetEmitterInterval( float newEmitterInterval );

	/** Returns the distance between two emitters. The argument has no effect. */
	UFUNCTION( BlueprintPure, Category = "Audio" )
	float GetEmitterInterval( float newEmitterInterval ) const { return mEmitterInterval; }

private:
	/** The wanted distance between two emitters. With 0, there is one at each end of the spline. */
	UPROPERTY( EditAnywhere, Category = "Audio" )
	float mEmitterInterval = 200.f;
};
