#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "CameraShakeBase.generated.h"

/** The space in which a shake moves the camera. */
UENUM(BlueprintType)
enum class ECameraShakePlaySpace : uint8
{
	CameraLocal,
	World,
	UserDefined,
};
