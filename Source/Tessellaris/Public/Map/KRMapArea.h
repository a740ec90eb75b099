#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRMapArea.generated.h"

/** A named region of the world. Each area is a subclass. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRMapArea : public UObject
{
	GENERATED_BODY()
};
