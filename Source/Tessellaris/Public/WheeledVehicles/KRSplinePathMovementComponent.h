#pragma once

#include "Components/ActorComponent.h"
#include "KRSplinePathMovementComponent.generated.h"

/** Moves the info of a simulated vehicle along its path. */
// TODO(WheeledVehicles): the path clock, targets, claims and replication. Until then the movement stands still.
UCLASS()
class TESSELLARIS_API UKRSplinePathMovementComponent : public UActorComponent
{
	GENERATED_BODY()

public:
	void SetPaused( bool isPaused ) { mIsPaused = isPaused; }
	bool IsPaused() const { return mIsPaused; }

private:
	bool mIsPaused = false;
};
