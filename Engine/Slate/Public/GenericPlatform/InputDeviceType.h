#pragma once

#include "UObject/ObjectMacros.h"
#include "InputDeviceType.generated.h"

/** What the player has touched last. */
UENUM(BlueprintType)
enum class EInputDeviceType : uint8
{
	MouseAndKeyboard = 0,
	Gamepad = 1,
};
