#pragma once

#include "Hologram/KRFactoryBuildingHologram.h"

#include "KRCornerWallHologram.generated.h"

class AKRBuildableCornerWall;
class AKRBuildableRamp;

/** The preview of a corner wall. It is placed one piece at a time. */
UCLASS()
class TESSELLARIS_API AKRCornerWallHologram : public AKRFactoryBuildingHologram
{
	GENERATED_BODY()

public:
	void BeginPlay() override;
	bool TrySnapToActor( const FHitResult& hitResult ) override;

protected:
	bool HasUsableSize() const override { return mCornerWallSize > 0.f && mCornerWallHeight > 0.f; }

private:
	// The rules for each kind of target. Each sets mSnappedBuilding, on which the rotation step depends. A rule that refuses returns nothing.
	TOptional<FKRArchitectureSnap> FindSnap( const FHitResult& hitResult );
	FKRArchitectureSnap FindSnapToRamp( AKRBuildableRamp& ramp, const FVector& aim );
	TOptional<FKRArchitectureSnap> FindSnapToFoundation( AKRBuildableFoundation& foundation, const FHitResult& hitResult );
	FKRArchitectureSnap FindSnapToWall( AKRBuildableWall& wall, const FHitResult& hitResult );
	FKRArchitectureSnap FindSnapToCornerWall( AKRBuildableCornerWall& corner, const FVector& aim );
	FKRArchitectureSnap FindSnapToDesigner( AKRBuildableBlueprintDesigner& designer, const FVector& aim );

	// These are copied from the build class in BeginPlay.
	float mCornerWallSize = 0.f;
	float mCornerWallHeight = 0.f;
};
