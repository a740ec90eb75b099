#pragma once

#include "Hologram/KRBuildableHologram.h"

#include "KRSplineHologram.generated.h"

/** The base of the holograms whose building follows a spline. */
UCLASS( Abstract )
class TESSELLARIS_API AKRSplineHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

public:
	// TODO(Hologram): the spline, its build steps and its clearance.

	/** Never takes over the transform, because a spline starts where the player first clicks. */
	void ReplaceHologram( AKRHologram* hologram, bool snapTransform ) override { Super::ReplaceHologram( hologram, false ); }
};
