#pragma once

#include "Hologram/KRSplineHologram.h"

#include "KRRailroadBridgeHologram.generated.h"

class AKRBuildableFoundation;

/** The preview of a railroad bridge. It remembers the foundation under each of its two clicks, but keeps its place and its spline. */
UCLASS()
class TESSELLARIS_API AKRRailroadBridgeHologram : public AKRSplineHologram
{
	GENERATED_BODY()

public:
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;

protected:
	/** Keeps the spline of a fresh hologram, because no client can have another. */
	void LimitConstructMessageValues() override;
	void ConfigureActor( AKRBuildable* inBuildable ) const override;

private:
	/** The foundation that each click has hit, or null. */
	UPROPERTY()
	TObjectPtr<AKRBuildableFoundation> mSnappedFoundation[ 2 ];

	/** The click that is being placed: 0, then 1. */
	int32 mCurrentFoundationIndex = 0;
};
