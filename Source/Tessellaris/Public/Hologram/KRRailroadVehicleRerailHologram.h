#pragma once

#include "GameFramework/Actor.h"
#include "KRRailroadVehicleRerailHologram.generated.h"

class AKRRailroadVehicle;
class UStaticMesh;

/** Marks the place on the track to which a derailed vehicle will be put back. */
UCLASS()
class TESSELLARIS_API AKRRailroadVehicleRerailHologram : public AActor
{
	GENERATED_BODY()

public:
	// TODO(Hologram): showing the mesh, handing its use on to the vehicle, and going when the vehicle is back on the track.
	AKRRailroadVehicleRerailHologram();

	/** Called once, after the spawn. The mesh may be null. */
	void Setup( AKRRailroadVehicle* vehicle, UStaticMesh* mesh );

private:
	TWeakObjectPtr<AKRRailroadVehicle> mVehicle;
};
