#pragma once

#include "GameFramework/Actor.h"
#include "KRTargetPoint.generated.h"

/** One point of a recorded path. */
// TODO(WheeledVehicles): the point's data, its claims and saving. Until then nothing spawns one.
UCLASS()
class TESSELLARIS_API AKRTargetPoint : public AActor
{
	GENERATED_BODY()
};
