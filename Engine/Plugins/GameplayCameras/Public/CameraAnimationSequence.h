#pragma once

#include "UObject/Object.h"
#include "CameraAnimationSequence.generated.h"

/** A movement of the camera. This is a shell without keys. */
UCLASS(BlueprintType)
class GAMEPLAYCAMERAS_API UCameraAnimationSequence : public UObject
{
	GENERATED_BODY()
};
