#pragma once

#include "GameFramework/Actor.h"

#include "KRRiver.generated.h"

/** Flowing water along a spline. */
UCLASS()
class TESSELLARIS_API AKRRiver : public AActor
{
	GENERATED_BODY()

	// TODO(World): the spline with its meshes and boxes, the current that carries swimmers, and significance.
};
