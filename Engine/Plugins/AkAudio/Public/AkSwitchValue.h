#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "AkSwitchValue.generated.h"

/** One position of a switch that selects among the variants of a sound. This is a shell: it only identifies the position. */
UCLASS(BlueprintType)
class AKAUDIO_API UAkSwitchValue : public UObject
{
	GENERATED_BODY()
};
