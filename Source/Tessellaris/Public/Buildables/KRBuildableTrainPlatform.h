#pragma once

#include "Buildables/KRBuildableFactory.h"
#include "KRBuildableTrainPlatform.generated.h"

/** A building beside a track of its own, at which a railroad vehicle docks. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableTrainPlatform : public AKRBuildableFactory
{
	GENERATED_BODY()

	// TODO(Railroad): the track, the connections to the neighbours, and docking. All of them are saved.
};
