#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "PhysicalMaterial.generated.h"

/** What a surface is made of. */
UCLASS(BlueprintType, Blueprintable, CollapseCategories, HideCategories=Object)
class ENGINE_API UPhysicalMaterial : public UObject
{
	GENERATED_BODY()
};
