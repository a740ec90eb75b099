#pragma once

#include "GameFramework/Actor.h"
#include "KRDestructibleActor.generated.h"

/** The base of the objects of a level that can be broken. */
// TODO(World): the mesh, the destruction and saving.
UCLASS()
class TESSELLARIS_API AKRDestructibleActor : public AActor
{
	GENERATED_BODY()

public:
	AKRDestructibleActor();
};
