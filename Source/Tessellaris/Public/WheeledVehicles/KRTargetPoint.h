#pragma once

#include "GameFramework/Actor.h"
#include "KRTargetPoint.generated.h"

/** One point of a recorded path. */
// TODO(WheeledVehicles): the point's claims, its station, replication and the save interface. Until then nothing spawns one.
UCLASS()
class TESSELLARIS_API AKRTargetPoint : public AActor
{
	GENERATED_BODY()

public:
	/** Null on the last point. */
	UPROPERTY( SaveGame )
	TObjectPtr<AKRTargetPoint> mNext;

	/** The seconds that a vehicle waits here if the point is a stop. */
	UPROPERTY( SaveGame )
	float mWaitTime = 3.f;

	/** The speed towards the point, in km/h. Below 2, the point is a stop. */
	UPROPERTY( SaveGame )
	int32 mTargetSpeed = -1;
};
