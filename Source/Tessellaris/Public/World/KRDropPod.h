#pragma once

#include "GameFramework/Actor.h"
#include "KRDropPod.generated.h"

/** A crashed pod with loot around it. It owns the drops that it scatters. */
UCLASS( Abstract )
class TESSELLARIS_API AKRDropPod : public AActor
{
	GENERATED_BODY()

	// TODO(World): the pod's loot, cost and saved state.
};
