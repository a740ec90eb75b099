#pragma once

#include "GameFramework/Actor.h"
#include "KRWorldEventActor.generated.h"

/** An event that runs in the world for a time, for all players alike. */
// TODO(World): its state, its behaviours, saving and replication.
UCLASS()
class TESSELLARIS_API AKRWorldEventActor : public AActor
{
	GENERATED_BODY()
};
