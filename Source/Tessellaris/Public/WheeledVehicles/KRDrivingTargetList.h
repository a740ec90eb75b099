#pragma once

#include "GameFramework/Info.h"
#include "WheeledVehicles/KRTargetPoint.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "KRDrivingTargetList.generated.h"

/** A recorded path: a chain of target points that is driven as a loop. */
// TODO(WheeledVehicles): editing the chain, the spline, replication and the save interface. Until then nothing spawns one.
UCLASS()
class TESSELLARIS_API AKRDrivingTargetList : public AInfo
{
	GENERATED_BODY()

public:
	UPROPERTY( SaveGame )
	TObjectPtr<AKRTargetPoint> mFirst;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRTargetPoint> mLast;

	/** Only older saves hold it. The vehicle moves it to its info after loading. */
	UPROPERTY( SaveGame )
	TObjectPtr<AKRTargetPoint> mCurrentTarget;

	/** The kind of vehicle that the path was recorded with. */
	UPROPERTY( SaveGame )
	TSubclassOf<AKRWheeledVehicle> mVehicleType;

	UPROPERTY( SaveGame )
	bool mIsPathVisible = true;

	/** The energy that one lap costs. */
	UPROPERTY( SaveGame )
	float mPathFuelConsumption = 0.f;
};
