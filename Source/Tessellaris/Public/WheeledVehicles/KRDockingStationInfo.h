#pragma once

#include "GameFramework/Info.h"
#include "WheeledVehicles/KRVehicleStatus.h"
#include "KRDockingStationInfo.generated.h"

class AKRBuildable;

/** Stands in for a docking station on every machine, however far away the station is. */
// TODO(WheeledVehicles): the station's data, saving, replication, and the answers for its record.
UCLASS()
class TESSELLARIS_API AKRDockingStationInfo : public AInfo
{
	GENERATED_BODY()

public:
	EDockingStationStatus GetStationStatus() const { return mStatus; }

private:
	UPROPERTY( SaveGame )
	EDockingStationStatus mStatus = EDockingStationStatus::DSS_Operational;

	UPROPERTY( SaveGame )
	TObjectPtr<AKRBuildable> mStation;

	/** The station's name on the map. */
	UPROPERTY( SaveGame )
	FString mBuildingTag = TEXT( "DockingStation" );
};
