#pragma once

#include "Animation/SkeletalMeshActor.h"
#include "KRSimulatedWheeledVehicle.generated.h"

/** The look of a wheeled vehicle without any function, for content to place. */
UCLASS()
class TESSELLARIS_API AKRSimulatedWheeledVehicle : public ASkeletalMeshActor
{
	GENERATED_BODY()

public:
	AKRSimulatedWheeledVehicle()
	{
		bReplicateMovement = false;
		SetActorEnableCollision( false );
	}
};
