#pragma once

#include "WheeledVehicles/KRVehicle.h"
#include "KRRailroadVehicle.generated.h"

/** The base of the vehicles that stand on a track. They reach clients with the replication actor of their train. */
// TODO(Railroad): the track position, couplers, derailing and saving.
UCLASS( Abstract )
class TESSELLARIS_API AKRRailroadVehicle : public AKRVehicle
{
	GENERATED_BODY()
};
