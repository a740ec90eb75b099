#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "KRBuildableDockingStation.generated.h"

/** A station that loads, unloads and refuels trucks. */
// TODO(WheeledVehicles): docking, transferring and refuelling, with the saved fields. Until then no station can be built.
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableDockingStation : public AKRBuildableFactory
{
	GENERATED_BODY()
};
