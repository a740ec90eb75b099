#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "KROutlineColor.generated.h"

/** The colours of the outline post-process. The value is written to the custom depth stencil. */
UENUM( BlueprintType )
enum class EOutlineColor : uint8
{
	OC_NONE,
	OC_INPUTOUTPUT,
	OC_HOLOGRAMLINE,
	OC_SOFTCLEARANCE,
	OC_USABLE,
	OC_HOLOGRAM,
	OC_INVALIDHOLOGRAM,
	OC_RED,
	OC_DISMANTLE,
	OC_SOFTCLEARANCEOVERLAP,
};
