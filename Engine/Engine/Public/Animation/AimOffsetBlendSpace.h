#pragma once

#include "UObject/Object.h"
#include "AimOffsetBlendSpace.generated.h"

/** The poses between which an animation blends to aim in a direction. This is a shell without poses. */
UCLASS(BlueprintType)
class ENGINE_API UAimOffsetBlendSpace : public UObject
{
	GENERATED_BODY()
};
