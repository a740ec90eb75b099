#pragma once

#include "GameFramework/Actor.h"
#include "KRWeatherReaction.generated.h"

class AKRSkySphere;

/** Shows one weather state. Every machine's sky spawns its own. The native class times the fades, and content answers their events. */
UCLASS( Blueprintable )
class TESSELLARIS_API AKRWeatherReaction : public AActor
{
	GENERATED_BODY()

public:
	AKRWeatherReaction();

	void Tick( float deltaSeconds ) override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;

	/** Fades the weather in from the start. An actor that was fading out is still destroyed when that fade would have ended. */
	UFUNCTION( BlueprintNativeEvent, Category = "Weather" )
	void StartWeatherState( AKRSkySphere* skySphere );

	/** Fades the weather out, and then destroys the actor. */
	UFUNCTION( BlueprintNativeEvent, Category = "Weather" )
	void EndWeatherState( AKRSkySphere* skySphere );

	UFUNCTION( BlueprintPure, Category = "Weather" )
	AKRSkySphere* GetSkySphere() const { return mSkySphere; }

protected:
	// These two are called in every tick of their fade, with a percentage that runs from 0 towards 1.
	UFUNCTION( BlueprintImplementableEvent, Category = "Weather" )
	void TransitionBeginWeatherState( float dt, float percentage );
	UFUNCTION( BlueprintImplementableEvent, Category = "Weather" )
	void TransitionEndWeatherState( float dt, float percentage );

	/** Called with false when the weather has faded in, and with true when the actor ends play, unless the application quits. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Weather" )
	void OnTransitionFinished( bool eventFinished );

	/** The seconds that each fade takes. With 0 or less, the weather starts and ends at once. */
	UPROPERTY( EditDefaultsOnly, Category = "Weather" )
	float TransitionTime = 30.f;

private:
	void FinishFadingIn();

	/** The world time at which the weather began to fade in. */
	double mTransitionStartTime = 0.0;

	UPROPERTY()
	TObjectPtr<AKRSkySphere> mSkySphere;

	bool mIsEnding = false;
};
