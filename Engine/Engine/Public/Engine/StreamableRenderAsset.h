#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "StreamableRenderAsset.generated.h"

/** The base class of rendered assets whose data could be streamed in. */
UCLASS(Abstract, MinimalAPI)
class ENGINE_API UStreamableRenderAsset : public UObject
{
	GENERATED_BODY()
};
