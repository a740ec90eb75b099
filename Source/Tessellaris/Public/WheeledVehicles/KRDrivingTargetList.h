#pragma once

#include "GameFramework/Actor.h"
#include "KRDrivingTargetList.generated.h"

/** A recorded path: a chain of target points that is driven as a loop. */
// TODO(WheeledVehicles): the points, the spline, the fuel of a lap and saving. Until then nothing spawns one.
UCLASS()
class TESSELLARIS_API AKRDrivingTargetList : public AActor
{
	GENERATED_BODY()
};
