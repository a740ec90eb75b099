#pragma once

#include "Hologram/KRBuildableHologram.h"

#include "KRLadderHologram.generated.h"

class AKRBuildableLadder;

UENUM( BlueprintType )
enum class ELadderHologramBuildStep : uint8
{
	LHBS_SnapToActor,
	LHBS_AdjustHeight,
};

/**
 * The preview of a ladder. The first click fixes one segment, the aim then drags out more, and the second click builds.
 * The segments always stack upwards from the hologram, so a drag downwards moves the hologram.
 */
UCLASS()
class TESSELLARIS_API AKRLadderHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

public:
	AKRLadderHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	bool IsValidHitResult( const FHitResult& hitResult ) const override { return IsAdjustingHeight() || Super::IsValidHitResult( hitResult ); }
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	int32 GetBaseCostMultiplier() const override { return GetNumSegments(); }
	void GetClearanceData( TArray<const FKRClearanceData*>& out_clearanceData ) const override;
	/** A sent ladder counts as in its height step, where it needs no floor. */
	void PostConstructMessageDeserialization() override;

	int32 GetNumSegments() const { return FMath::Abs( mTargetSegmentHeight ) + 1; }

protected:
	// AKRHologram
	void LimitConstructMessageValues() override;
	void CheckValidPlacement() override;

	// AKRBuildableHologram
	void CheckValidFloor() override;
	void ConfigureActor( AKRBuildable* inBuildable ) const override;

	/** Rebuilds the segments and the clearance box. */
	UFUNCTION()
	void OnRep_TargetSegmentHeight();
	void UpdateClearance();

	FKRClearanceData mLadderClearanceData;

	/** A hit on another ladder below this share of its height snaps the hologram under it, and any other on top of it. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Ladder" )
	float mLadderBottomSnapThreshold = 0.4f;

	// These are copied from the build class in BeginPlay.
	float mWidth = 0.f;
	float mMeshHeight = 0.f;
	int32 mMaxSegmentCount = 0;

	/** The foot of the segment that the first click has fixed. */
	FVector mPlacementPosition = FVector::ZeroVector;

	/** The number of further segments above that one; negative for segments below it. */
	UPROPERTY( ReplicatedUsing = OnRep_TargetSegmentHeight, CustomSerialization )
	int32 mTargetSegmentHeight = 0;

	bool mCanDragDown = true;
	bool mCanDragUp = true;

	/** Draws the segments. */
	UPROPERTY()
	TObjectPtr<UInstancedStaticMeshComponent> mInstancedMeshComponent;

	UPROPERTY( Replicated )
	ELadderHologramBuildStep mBuildStep = ELadderHologramBuildStep::LHBS_SnapToActor;

private:
	bool IsAdjustingHeight() const { return mBuildStep == ELadderHologramBuildStep::LHBS_AdjustHeight; }
	int32 GetMaxExtraSegments() const { return FMath::Max( mMaxSegmentCount, 1 ) - 1; }

	/** Returns how far a drag downwards has moved the hologram from mPlacementPosition. */
	FVector GetDragOffset() const { return FVector::UpVector * ( FMath::Min( mTargetSegmentHeight, 0 ) * mMeshHeight ); }

	// These place the hologram and set mSnappedBuilding, unless the face that was hit refuses ladders.
	void TrySnapToWall( AKRBuildableWall& wall, const FHitResult& hitResult );
	void SnapToLadder( AKRBuildableLadder& ladder, const FVector& aim );
	void TrySnapToFoundation( AKRBuildableFoundation& foundation, const FHitResult& hitResult );
};
