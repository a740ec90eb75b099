#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "KRQuickSwitchGroup.generated.h"

/** Kinds of items that a player switches between with one key. Told apart by class. */
UCLASS( Abstract, Blueprintable )
class TESSELLARIS_API UKRQuickSwitchGroup : public UObject
{
	GENERATED_BODY()
};
