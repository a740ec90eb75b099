#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "LanternState.generated.h"

/** What a lantern remembers while nobody holds it. */
USTRUCT( BlueprintType )
struct FLanternState
{
	GENERATED_BODY()

	/** From 0 to 1. */
	UPROPERTY( SaveGame )
	float Charge = 1.f;
};
