#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "KRRainOcclusionTypes.generated.h"

/** The shape with which a building keeps off rain. */
UENUM( BlueprintType )
enum class EKRRainOcclusionShape : uint8
{
	ROCS_Box,
	ROCS_Box_Special,
	ROCS_Ramp,
	ROCS_Triangle,
	ROCS_CornerRamp,
	ROCS_CustomMesh,
};

/** The part of an occluder that stays in place when it is scaled. */
UENUM( BlueprintType )
enum class EKRRainOcclusionShapeScaling : uint8
{
	ROCSS_Center,
	ROCSS_Top,
	ROCSS_Bot,
};
