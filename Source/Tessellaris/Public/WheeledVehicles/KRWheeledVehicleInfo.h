#pragma once

#include "GameFramework/Actor.h"
#include "Resources/KRItemDescriptor.h"
#include "WheeledVehicles/KRVehicleStatus.h"
#include "KRWheeledVehicleInfo.generated.h"

class AKRWheeledVehicle;

/** Stands in for a wheeled vehicle on every machine, however far away the vehicle is. */
// TODO(WheeledVehicles): the base ASkeletalMeshActor, the simulated movement, saving, replication, and the answers for its record.
UCLASS()
class TESSELLARIS_API AKRWheeledVehicleInfo : public AActor
{
	GENERATED_BODY()

public:
	AKRWheeledVehicle* GetVehicleOnClient_MayReturnNull() const { return mVehicle; }
	EVehicleStatus GetVehicleStatus() const { return mStatus; }

private:
	UPROPERTY( SaveGame )
	TObjectPtr<AKRWheeledVehicle> mVehicle;

	UPROPERTY()
	EVehicleStatus mStatus = EVehicleStatus::VS_Operational;

	/** The current target point on the vehicle's path. */
	UPROPERTY( SaveGame )
	TObjectPtr<AActor> mTarget;

	UPROPERTY( SaveGame )
	TSubclassOf<UKRItemDescriptor> mCurrentFuelClass;
};
