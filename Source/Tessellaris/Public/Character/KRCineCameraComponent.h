#pragma once

#include "Camera/CameraComponent.h"
#include "Engine/TimerHandle.h"
#include "KRCineCameraComponent.generated.h"

/** The camera of the advanced photo mode. */
// TODO(Character): derive from the engine's cine camera, and add focus and aperture.
UCLASS()
class TESSELLARIS_API UKRCineCameraComponent : public UCameraComponent
{
	GENERATED_BODY()

public:
	/** Destroys the component in ten seconds, unless that has been asked for already. */
	void StartDelayedDestruction();
	void StopDelayedDestruction();

private:
	FTimerHandle mDestructionTimerHandle;
};
