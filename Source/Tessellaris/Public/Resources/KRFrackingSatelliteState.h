#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "KRFrackingSatelliteState.generated.h"

/** Whether a fracking activator keeps a satellite under pressure. */
UENUM( BlueprintType )
enum class EFrackingSatelliteState : uint8
{
	FSS_Untouched, // Never activated.
	FSS_Active,
	FSS_Inactive,
};
