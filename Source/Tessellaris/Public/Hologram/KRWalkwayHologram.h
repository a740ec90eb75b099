#pragma once

#include "Hologram/KRFactoryBuildingHologram.h"

#include "KRWalkwayHologram.generated.h"

/** The preview of a flat or a rising walkway. It must snap, and zoops a row along its length and a row to its side. */
UCLASS()
class TESSELLARIS_API AKRWalkwayHologram : public AKRFactoryBuildingHologram
{
	GENERATED_BODY()

public:
	AKRWalkwayHologram();

	void BeginPlay() override;
	/** Snaps beside foundations and walls, and onto a designer's floor. Walkways join each other through attachment points. */
	bool TrySnapToActor( const FHitResult& hitResult ) override;

protected:
	bool HasUsableSize() const override { return mSize > 0.f; }
	FKRZoopLayout GetZoopLayout() const override;
	void SetZoopFromHitresult( const FHitResult& hitResult ) override { SetZoopFromAimOnSlope( hitResult ); }
	FVector ConvertZoopToWorldLocation( const FIntVector& zoop ) const override;

	/** Whether a zoop keeps only the longer of its two rows. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Zoop" )
	bool mOnlyAllowLineZoop = false;

private:
	// The rules for each kind of target. They give the target's own rotation, without the scroll rotation.
	TOptional<FKRArchitectureSnap> FindSnap( const AActor* target, const FHitResult& hitResult ) const;
	FKRArchitectureSnap FindSnapToFoundation( const AKRBuildableFoundation& foundation, const FVector& aim ) const;
	FKRArchitectureSnap FindSnapToWall( const AKRBuildableWall& wall, const FHitResult& hitResult ) const;

	// These are copied from the build class in BeginPlay.
	float mSize = 0.f;
	float mElevation = 0.f;
};
