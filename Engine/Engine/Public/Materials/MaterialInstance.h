#pragma once

#include "Materials/MaterialInterface.h"
#include "MaterialInstance.generated.h"

/** A material with parameters of its own. */
UCLASS(abstract, BlueprintType, MinimalAPI)
class ENGINE_API UMaterialInstance : public UMaterialInterface
{
	GENERATED_BODY()
};
