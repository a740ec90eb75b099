#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "KRProductionStatus.generated.h"

/** What the production indicator of a factory shows. */
UENUM( BlueprintType )
enum class EProductionStatus : uint8
{
	IS_NONE,
	IS_PRODUCING,
	IS_PRODUCING_WITH_CRYSTAL, // Producing while overclocked.
	IS_STANDBY,
	IS_ERROR, // Without power, or not configured.
	IS_MAX UMETA( Hidden ) // The number of statuses.
};
