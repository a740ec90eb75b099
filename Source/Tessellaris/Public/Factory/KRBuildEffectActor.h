#pragma once

#include "CoreGlobals.h"
#include "GameFramework/Actor.h"
#include "KRBuildEffectActor.generated.h"

/** Materialises the buildings that were placed in one frame. Get one from AKRBuildableSubsystem::RequestBuildEffectActor. */
UCLASS()
class TESSELLARIS_API AKRBuildEffectActor : public AActor
{
	GENERATED_BODY()

public:
	// TODO(Factory): the effect itself.

	/** Returns whether the actor was spawned in the current frame, so that more buildings can still join it. */
	bool IsSpawnedThisFrame() const { return mSpawnedFrame == GFrameCounter; }

private:
	uint64 mSpawnedFrame = GFrameCounter;
};
