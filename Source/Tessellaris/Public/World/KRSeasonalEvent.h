/*
 * Gives C++ and Blueprints one-byte values for events.
 */
#pragma once

#include "CoreMinimal.h"
#include "KRSeasonalEvent.generated.h"

/** The seasonal events. */
UENUM( BlueprintType )
enum class EEvents : uint8
{
	EV_None,
	EV_Christmas,
	EV_Birthday,
	EV_QVTBirthday,
	EV_FirstOfApril,
	/* Equals 5, the number of entries above. */
	EV_MAX,
};
