#pragma once

#include "Hologram/KRSplineHologram.h"
#include "KRPipelineHologram.generated.h"

/** The preview of a pipeline. */
UCLASS()
class TESSELLARIS_API AKRPipelineHologram : public AKRSplineHologram
{
	GENERATED_BODY()

	// TODO(Hologram): the placement and the construction of pipelines.
};
