#pragma once

#include "Hologram/KRSplineHologram.h"
#include "RoutedHologram.generated.h"

/** A spline hologram without meshes or clearance, so that what is measured is the update of the spline itself. */
UCLASS()
class ARoutedHologram : public AKRSplineHologram
{
	GENERATED_BODY()

public:
	using AKRSplineHologram::mSplineData;
	using AKRSplineHologram::UpdateSplineComponent;
};
