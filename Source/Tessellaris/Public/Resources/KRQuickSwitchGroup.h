#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRQuickSwitchGroup.generated.h"

/** A group of item classes that a player cycles through with one key. Each group is a subclass. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRQuickSwitchGroup : public UObject
{
	GENERATED_BODY()
};
