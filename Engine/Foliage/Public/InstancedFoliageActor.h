#pragma once

#include "GameFramework/Actor.h"
#include "InstancedFoliageActor.generated.h"

/** Holds the painted foliage of a level, in one instanced mesh component for each kind. */
UCLASS(NotPlaceable, hidecategories=Object, NotBlueprintable)
class FOLIAGE_API AInstancedFoliageActor : public AActor
{
	GENERATED_BODY()
};
