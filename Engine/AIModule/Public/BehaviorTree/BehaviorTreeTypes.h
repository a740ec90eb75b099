/*
 * States how a behaviour tree task ended, or that it still runs.
 */
#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "BehaviorTreeTypes.generated.h"

UENUM(BlueprintType)
namespace EBTNodeResult
{
	enum Type : int
	{
		Succeeded,
		Failed,
		Aborted,
		InProgress,
	};
}
