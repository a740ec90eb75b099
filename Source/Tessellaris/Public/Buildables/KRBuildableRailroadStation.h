#pragma once

#include "Buildables/KRBuildableTrainPlatform.h"
#include "KRBuildableRailroadStation.generated.h"

/** The platform at which the locomotive of a docking train stops. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableRailroadStation : public AKRBuildableTrainPlatform
{
	GENERATED_BODY()

	// TODO(Railroad): the station's identifier, and docking trains.
};
