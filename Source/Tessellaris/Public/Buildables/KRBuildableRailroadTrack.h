#pragma once

#include "Buildables/KRBuildable.h"

#include "KRBuildableRailroadTrack.generated.h"

/** A piece of railroad track. */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableRailroadTrack : public AKRBuildable
{
	GENERATED_BODY()

	// TODO(Railroad): the spline, the two connections, the signal block, and saving them.
};
