#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "NavigationInvokerPriority.generated.h"

/** Tiles around an invoker of a higher priority are built first. */
UENUM(BlueprintType)
enum class ENavigationInvokerPriority : uint8
{
	VeryLow,
	Low,
	Default,
	High,
	VeryHigh,
	MAX UMETA(Hidden),
};
