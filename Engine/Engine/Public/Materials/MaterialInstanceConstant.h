#pragma once

#include "Materials/MaterialInstance.h"
#include "MaterialInstanceConstant.generated.h"

/** A material instance that is an asset. Its parameters do not change while the game runs. */
UCLASS(BlueprintType)
class ENGINE_API UMaterialInstanceConstant : public UMaterialInstance
{
	GENERATED_BODY()
};
