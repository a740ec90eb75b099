#pragma once

#include "GameFramework/Actor.h"
#include "KRStartingPod.generated.h"

/** The pod in which the first player of a new world lands. */
// TODO(Progression): the landing, dismantling, saving and replication.
UCLASS()
class TESSELLARIS_API AKRStartingPod : public AActor
{
	GENERATED_BODY()
};
