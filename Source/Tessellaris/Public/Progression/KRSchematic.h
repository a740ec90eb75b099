#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRSchematic.generated.h"

/** A set of unlocks that the players buy together for one cost. Each schematic is a subclass. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRSchematic : public UObject
{
	GENERATED_BODY()
};
