#pragma once

#include "Hologram/KRFactoryBuildingHologram.h"

#include "KRFoundationHologram.generated.h"

class AKRBuildableCornerWall;
class AKRBuildableStair;
class AKRBuildableWalkway;

/** The preview of a foundation. It snaps beside, onto and under other pieces, and zoops along one axis. */
UCLASS()
class TESSELLARIS_API AKRFoundationHologram : public AKRFactoryBuildingHologram
{
	GENERATED_BODY()

public:
	AKRFoundationHologram();

	// AActor
	void BeginPlay() override;

	// AKRHologram
	void GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const override;
	/** Snaps to the piece that is hit, or else to the nearest foundation around the aim. It makes at most one overlap query. */
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	/** While it snaps to guidelines, a free foundation goes onto the world grid. */
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	int32 GetRotationStep() const override;

	/** Returns whether the sides of both pieces allow the hologram above the target, or for a direction that is not positive below it. */
	bool CanSnapVertically( const AKRBuildableFoundation* target, float direction ) const;

protected:
	// AKRHologram
	/** Also asks for the same outline and kind. The heights may differ. */
	bool IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const override;

	// AKRFactoryBuildingHologram
	bool HasUsableSize() const override { return mFoundationWidth > 0.f && mFoundationDepth > 0.f && mFoundationHeight > 0.f; }
	FKRZoopLayout GetZoopLayout() const override;
	FKRZoopLayout GetZoopClearanceLayout() const override;
	void SetZoopFromHitresult( const FHitResult& hitResult ) override;
	FVector ConvertZoopToWorldLocation( const FIntVector& zoop ) const override;

	void CreateVerticalFoundationZoop( const FHitResult& hitResult );
	void CreateDefaultFoundationZoop( const FHitResult& hitResult );

	/** The rotation step on or under another foundation while the hologram snaps to guidelines, in degrees. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Foundation" )
	int32 mFineTuneRotationStep = 5;

	/** A hit on a side face stacks the hologram if it lies at least this share of the target's height above or below the target's centre. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Foundation" )
	float mSnapVerticalHitZoneRatio = 0.25f;

	/** Whether a ramp keeps only the longer of its two rows. Other foundations always do. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Zoop" )
	bool mOnlyAllowLineZoop = false;

	/** A setting for content. The hologram does not read it. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Foundation" )
	bool mAllowCornerRotationMode = false;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Build Mode" )
	TSubclassOf<UKRHologramBuildModeDescriptor> mBuildModeVerticalZoop;

	// These are copied from the build class in BeginPlay. The depth lies along X and the width along Y.
	float mFoundationWidth = 0.f;
	float mFoundationDepth = 0.f;
	float mFoundationHeight = 0.f;
	float mFoundationElevation = 0.f;
	bool mFoundationIsFrame = false;
	FFoundationSideSelectionFlags mFoundationDisableSnapOn;

	/** Whether the last snap put the hologram on or under a foundation. */
	bool mIsVerticallySnapped = false;

private:
	/** Returns whether the class offers the vertical zoop mode, which it does only if its foundations can lie on each other. */
	bool CanZoopVertically() const;

	// The steps of CreateDefaultFoundationZoop. All locations are in the world.
	FVector FindHorizontalZoopAim( const FHitResult& hitResult ) const;
	TOptional<FVector> FindZoopAimOnSidePlane( const FVector& eye, const FVector& end, int32 sideAxis ) const;
	TOptional<FVector> ProjectOntoFreeZoopAxis( const TOptional<FVector>& point, int32 axis ) const;

	// The rules for each kind of target. Each sets mSnappedBuilding, on which the rotation step depends. A rule that refuses returns nothing.
	TOptional<FKRArchitectureSnap> FindSnap( const FHitResult& hitResult );
	TOptional<FKRArchitectureSnap> FindSnapToFoundation( AKRBuildableFoundation& target, const FHitResult& hitResult, bool wasFoundBySearch );
	FKRArchitectureSnap FindSnapToWall( AKRBuildableWall& wall, const FHitResult& hitResult );
	TOptional<FKRArchitectureSnap> FindSnapToWalkway( AKRBuildableWalkway& walkway, const FVector& aim );
	FKRArchitectureSnap FindSnapToBeamOrPillar( AKRBuildable& target, const FVector& aim );
	TOptional<FKRArchitectureSnap> FindSnapToStair( AKRBuildableStair& stair, const FVector& aim );
	FKRArchitectureSnap FindSnapToCornerWall( AKRBuildableCornerWall& corner, const FVector& aim );
	FKRArchitectureSnap FindSnapToDesigner( AKRBuildableBlueprintDesigner& designer, const FVector& aim );

	// The steps of the rule for foundations. The edge is the direction from the target to the side at which the hologram would lie.
	AKRBuildableFoundation* FindNearbyFoundation( const FVector& aim ) const;
	bool ShouldStackOn( const AKRBuildableFoundation& target, const FHitResult& hitResult, const FVector& edge ) const;
	FKRArchitectureSnap StackOn( const AKRBuildableFoundation& target, const FHitResult& hitResult ) const;
	FKRArchitectureSnap PlaceBeside( const AKRBuildableFoundation& target, const FVector& aim, const FVector& edge, bool wasFoundBySearch ) const;

	/** Raises a sloped hologram that slopes down towards its target, so that its low end meets the target. */
	void RaiseIfSlopingTowardsTarget( FKRArchitectureSnap& snap ) const;
};
