#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "MaterialInterface.generated.h"

/** How a surface looks. */
UCLASS(abstract, BlueprintType, MinimalAPI, HideCategories=(Thumbnail))
class ENGINE_API UMaterialInterface : public UObject
{
	GENERATED_BODY()
};
