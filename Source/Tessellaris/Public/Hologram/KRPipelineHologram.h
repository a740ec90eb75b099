#pragma once

#include "Hologram/KRBuildableHologram.h"
#include "KRPipelineHologram.generated.h"

/** The preview of a pipeline. */
UCLASS()
class TESSELLARIS_API AKRPipelineHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

	// TODO(Hologram): the placement, and the base classes that it shares with other holograms.
};
