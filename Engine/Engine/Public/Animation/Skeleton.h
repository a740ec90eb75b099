#pragma once

#include "UObject/Object.h"
#include "Skeleton.generated.h"

/** Tells which animations fit which meshes: those that name the same skeleton. The bones are kept by the meshes. */
UCLASS(BlueprintType)
class ENGINE_API USkeleton : public UObject
{
	GENERATED_BODY()
};
