#pragma once

#include "Hologram/KRSplineHologram.h"
#include "RouteTypes.generated.h"

/** A spline hologram that shows whatever points it is given, to every client. */
UCLASS()
class ATestSplineHologram : public AKRSplineHologram
{
	GENERATED_BODY()

public:
	static ATestSplineHologram* Spawn(UWorld* World);

	virtual bool IsNetRelevantFor(const AActor* RealViewer, const AActor* ViewTarget, const FVector& SrcLocation) const override { return true; }
	virtual void UpdateClearanceData() override;
	void Show(const TArray<FSplinePointData>& Points);

	using AKRSplineHologram::mBuildStep;
	using AKRSplineHologram::mSplineComponent;
	using AKRSplineHologram::mSplineData;

	/** The length of the spline component at each update of the clearance. */
	TArray<float> ClearanceLengths;
};
