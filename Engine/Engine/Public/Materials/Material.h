#pragma once

#include "Materials/MaterialInterface.h"
#include "Material.generated.h"

/** A material that is not derived from another. A shell. */
UCLASS(BlueprintType)
class ENGINE_API UMaterial : public UMaterialInterface
{
	GENERATED_BODY()
};
