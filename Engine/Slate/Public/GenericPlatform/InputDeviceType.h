#pragma once

#include "UObject/ObjectMacros.h"
#include "InputDeviceType.generated.h"

/** The kind of device that the player has used last. */
UENUM(BlueprintType)
enum class EInputDeviceType : uint8
{
	MouseAndKeyboard = 0,
	Gamepad = 1,
};
