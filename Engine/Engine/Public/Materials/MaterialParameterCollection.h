#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "MaterialParameterCollection.generated.h"

/** Named numbers and colours that many materials share. */
UCLASS(hidecategories=Object, MinimalAPI)
class ENGINE_API UMaterialParameterCollection : public UObject
{
	GENERATED_BODY()
};
