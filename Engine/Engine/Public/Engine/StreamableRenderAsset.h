#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "StreamableRenderAsset.generated.h"

/** Something that is drawn and could be loaded bit by bit. */
UCLASS(Abstract, MinimalAPI)
class ENGINE_API UStreamableRenderAsset : public UObject
{
	GENERATED_BODY()
};
