#pragma once

#include "GameFramework/Actor.h"
#include "KRFlyingBabyCrab.generated.h"

/** A small creature that flies in a swarm. It has no controller: the creature subsystem steers all of them. */
// TODO(Creature): its movement component, the choice of a target, and what happens on contact.
UCLASS( Abstract )
class TESSELLARIS_API AKRFlyingBabyCrab : public AActor
{
	GENERATED_BODY()

public:
	/** Steers the crab for one frame. Runs on a worker, and may only change this crab. */
	void TickMovement( float deltaTime ) {}

	UFUNCTION( BlueprintPure, Category = "Crab" )
	float GetSwarmViewDistance() const { return mSwarmViewDistance; }

	/** The other crabs within mSwarmViewDistance. The creature subsystem finds them anew before each call of TickMovement. */
	UPROPERTY( Transient, BlueprintReadOnly, Category = "Crab" )
	TArray<TObjectPtr<AKRFlyingBabyCrab>> mNearbyBabyCrabs;

protected:
	UPROPERTY( EditDefaultsOnly, Category = "Crab" )
	float mSwarmViewDistance = 1000.f;
};
