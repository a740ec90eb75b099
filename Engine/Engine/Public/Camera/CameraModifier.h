#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "CameraModifier.generated.h"

/** Changes what a player's camera shows. It lives in a camera manager. */
UCLASS(BlueprintType, Blueprintable)
class ENGINE_API UCameraModifier : public UObject
{
	GENERATED_BODY()
};
