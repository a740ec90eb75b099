#pragma once

#include "CoreMinimal.h"
#include "UObject/ObjectMacros.h"
#include "SlateWrapperTypes.generated.h"

/** A widget's answer to an input event. */
USTRUCT(BlueprintType)
struct UMG_API FEventReply
{
	GENERATED_BODY()

	FEventReply(bool bInIsHandled = false)
		: bIsHandled(bInIsHandled)
	{}

	bool bIsHandled;
};
