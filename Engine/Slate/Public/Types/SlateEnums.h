#pragma once

#include "CoreMinimal.h"

/** What a key does to the widget that has the focus. */
enum class EUINavigationAction : uint8
{
	Accept,
	Back,
	Num,
	Invalid
};
