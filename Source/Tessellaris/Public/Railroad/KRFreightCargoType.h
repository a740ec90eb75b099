#pragma once

#include "UObject/ObjectMacros.h"
#include "KRFreightCargoType.generated.h"

/** What a freight wagon carries, and what a cargo platform moves. */
UENUM( BlueprintType )
enum class EFreightCargoType : uint8
{
	FCT_NONE,
	FCT_Standard, // Solid items.
	FCT_Liquid, // Fluids and gases.
	FCT_MAX
};
