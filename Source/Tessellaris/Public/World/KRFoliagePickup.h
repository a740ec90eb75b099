#pragma once

#include "GameFramework/Actor.h"
#include "KRFoliagePickup.generated.h"

/** Stands in for the plant that a player looks at, so that the plant can be used. Each player character has one. */
// TODO(World): finding the plant and picking it up.
UCLASS()
class TESSELLARIS_API AKRFoliagePickup : public AActor
{
	GENERATED_BODY()

public:
	AKRFoliagePickup();
};
