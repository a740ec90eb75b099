#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "KRCameraMode.generated.h"

/** From where a player sees the character. */
UENUM( BlueprintType )
enum class ECameraMode : uint8
{
	ECM_None,
	ECM_FirstPerson,
	ECM_ThirdPerson,
};
