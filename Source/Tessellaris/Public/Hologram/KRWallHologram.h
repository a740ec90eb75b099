#pragma once

#include "Buildables/KRBuildableWall.h"
#include "Hologram/KRFactoryBuildingHologram.h"

#include "KRWallHologram.generated.h"

class AKRBuildableCornerWall;
class AKRBuildablePillar;
class AKRBuildableRamp;

/**
 * The preview of a wall. It must snap or replace another wall, and zoops along its width and its height.
 * On the side of a ramp it becomes the sloped variant of that elevation, so its build class changes with the aim.
 */
UCLASS()
class TESSELLARIS_API AKRWallHologram : public AKRFactoryBuildingHologram
{
	GENERATED_BODY()

public:
	AKRWallHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	/** Shows a watching player the variant that the replicated build class names. */
	void PostNetReceive() override;

	// AKRHologram
	/** Replaces a wall of another class, but only while the hologram snaps to guidelines. */
	bool TryUpgrade( const FHitResult& hitResult ) override;
	AActor* GetUpgradedActor() const override { return mUpgradeTarget; }
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	/** A replacement is complete with the press, and never zoops. */
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	/** Also cycles through the variants of one elevation. */
	void ScrollRotate( int32 delta, int32 step ) override;
	int32 GetRotationStep() const override;
	/** Also chooses the variant that belongs to the sent placement. */
	void PostConstructMessageDeserialization() override;

protected:
	// AKRHologram
	bool TakeUpgradeTargetFromMessage( AActor* target ) override;
	bool IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const override;

	// AKRBuildableHologram
	/** A replacing wall takes over the paint of the old one, but neither its pattern nor its material. */
	void ConfigureActor( AKRBuildable* inBuildable ) const override;

	// AKRFactoryBuildingHologram
	bool HasUsableSize() const override { return mCachedWidth > 0.f && mCachedHeight > 0.f; }
	FKRZoopLayout GetZoopLayout() const override;
	void SetZoopFromHitresult( const FHitResult& hitResult ) override;
	FVector ConvertZoopToWorldLocation( const FIntVector& zoop ) const override;

	/** Places the wall on the nearest edge of the grid cell under the hit. The location is at the height of the floor's origin. */
	void ApplyFoundationFloorSnapping( const FTransform& floorTransform, const FHitResult& hitResult, const FVector& floorSize, const FVector& cellSize,
		FVector& out_location, FQuat& out_rotation ) const;

	/** Makes the hologram the variant of this elevation, or the original wall for 0 and for an elevation without a variant. */
	void SelectWallVariantForElevation( float elevation );

	// These are copied from the current variant.
	float mCachedWidth = 0.f;
	float mCachedHeight = 0.f;
	float mCachedElevation = 0.f;
	float mCachedAngularDepth = 0.f;
	EBuildableWallType mCachedWallType = EBuildableWallType::BWT_Normal;

	/** The way from the wall's base to its top, where the next wall of a column stands. */
	FVector mLocalSnapOffset = FVector::ZeroVector;

	/** The share of a target wall's width, at each end, in which a hit joins the walls end to end instead of stacking them. */
	float mEndSnapFraction = 0.2f;

	/** Whether the last snap attempt succeeded. */
	bool mIsSnapped = false;

	/** Which of several variants of one elevation is used. It is sent, so that the server builds the variant that the builder sees. */
	UPROPERTY( CustomSerialization )
	int32 mVariantIndex = 0;

	/** The wall that the player has chosen, whatever variant is shown. Null if the build class is no wall. */
	UPROPERTY()
	TSubclassOf<AKRBuildableWall> mOriginalBuildClass;

	UPROPERTY( Replicated )
	TObjectPtr<AKRBuildableWall> mUpgradeTarget;

	/** Whether a zoop keeps only the longer of its row and its column. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Zoop" )
	bool mOnlyAllowLineZoop = false;

	/** Whether the class snaps to the sides of ramps, where it becomes a sloped variant. A subclass sets it in its constructor. */
	bool mFollowsRampSides = true;

private:
	void CacheWallDefaults( const AKRBuildableWall& defaults );
	void ShowVariant( TSubclassOf<AKRBuildableWall> variant );
	void ReplaceVariantMeshes();

	/** Makes the actor the upgrade target if it is a wall of another class, and else clears the target. Returns whether there is one. */
	bool SetUpgradeTarget( AActor* actor );
	/** Moves the hologram to its upgrade target, turned about that wall's up axis by an angle in degrees. */
	void MoveToUpgradeTarget( float angle );

	// The rules for each kind of target. Each sets mSnappedBuilding, on which the rotation step depends. A rule that refuses returns nothing.
	TOptional<FKRArchitectureSnap> FindSnap( const FHitResult& hitResult, float& out_elevation );
	FKRArchitectureSnap FindSnapToRamp( AKRBuildableRamp& ramp, const FVector& aim, float& out_elevation );
	FKRArchitectureSnap FindSnapToFoundation( AKRBuildableFoundation& foundation, const FHitResult& hitResult );
	FKRArchitectureSnap FindSnapToDesigner( AKRBuildableBlueprintDesigner& designer, const FHitResult& hitResult );
	TOptional<FKRArchitectureSnap> FindSnapToPillar( AKRBuildablePillar& pillar, const FVector& aim );
	FKRArchitectureSnap FindSnapToWall( AKRBuildableWall& wall, const FVector& aim );
	FKRArchitectureSnap FindSnapToCornerWall( AKRBuildableCornerWall& corner, const FVector& aim );

	/** The variant whose meshes and sizes the hologram has. On a watching client, the build class changes before it does. */
	UPROPERTY()
	TSubclassOf<AKRBuildableWall> mShownVariant;
};
