#pragma once

#include "CoreMinimal.h"
#include "UObject/Class.h"
#include "LanternState.generated.h"

/** The item state of a lantern, kept while it is not equipped. */
USTRUCT( BlueprintType )
struct FLanternState
{
	GENERATED_BODY()

	/** The remaining charge, from 0 to 1. */
	UPROPERTY( SaveGame )
	float Charge = 1.f;
};
