#pragma once

#include "Hologram/KRBuildableHologram.h"

#include "KRBeamHologram.generated.h"

class AKRBuildableBeam;
class AKRBuildablePillar;

UENUM( BlueprintType )
enum class EBeamHologramBuildStep : uint8
{
	BHBS_Placement, // The player chooses the start.
	BHBS_Zoop, // The player aims at the far end.
};

/**
 * The preview of a beam. It stands at the beam's start, and the beam grows along its X axis.
 *
 * The build mode says where the far end may lie: along an axis of the start (the default mode), on the grid of an upright plane through the start
 * (diagonal), or on the grid of whatever the player aims at (free form).
 */
UCLASS()
class TESSELLARIS_API AKRBeamHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

public:
	AKRBeamHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	void GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const override;
	bool IsValidHitResult( const FHitResult& hitResult ) const override;
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	bool CanBeZooped() const override { return true; }
	/** Charges mCostMultiplier for each default length that is begun. */
	int32 GetBaseCostMultiplier() const override;
	/** In the second step, scrolling rolls the beam about its own axis. */
	int32 GetRotationStep() const override;
	/** A beam that is sent is in its second step. */
	void PostConstructMessageDeserialization() override;

	float GetCurrentLength() const { return mCurrentLength; }

protected:
	// AKRHologram
	void LimitConstructMessageValues() override;
	void CheckValidPlacement() override;
	/** Returns true for a beam that runs the same way from the same start, or the opposite way to it. The lengths are not compared. */
	bool IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const override;
	bool CanIntersectWithDesigner( AKRBuildableBlueprintDesigner* designer ) const override;

	// AKRBuildableHologram
	void ConfigureActor( AKRBuildable* inBuildable ) const override;
	/** The beam runs straight up or down from a point that faces that way, and level from any other. */
	void CreateAttachmentPointTransform( FTransform& out_transform, const FHitResult& hitResult, AKRBuildable* buildable, const FKRAttachmentPoint& targetPoint,
		const FKRAttachmentPoint& ownPoint ) override;

private:
	/** Fits the mesh and the clearance to the length, and tells the build gun. The machine that changes the length calls it too. */
	UFUNCTION()
	void OnRep_CurrentLength();

	/** Sets the length, up to the maximum. A change of a millimetre or less is ignored. */
	void SetCurrentLength( float newLength );

	void BeginDrawing();
	bool IsDrawing() const { return mBuildStep == EBeamHologramBuildStep::BHBS_Zoop; }
	FVector GetEndLocation() const { return GetActorLocation() + GetActorForwardVector() * mCurrentLength; }

	/** These place the start, and set mSnappedBuilding if they have snapped. */
	void TrySnapStartToFoundation( AKRBuildableFoundation& foundation, const FHitResult& hitResult );
	void SnapStartToWall( AKRBuildableWall& wall, const FHitResult& hitResult );
	void SnapStartToBeam( AKRBuildableBeam& beam, const FHitResult& hitResult );
	void SnapStartToPillar( AKRBuildablePillar& pillar, const FHitResult& hitResult );

	/** These find the far end for an aim, in the default or the diagonal mode and in the free-form mode. */
	void CreateVerticalBeam( const FHitResult& hitResult, bool isDiagonal );
	void CreateFreeformBeam( const FHitResult& hitResult );

	/** Turns and stretches the beam towards a point. */
	void DrawTo( const FVector& end );
	/** Returns the start's forward axis, or its up axis if the start is vertical. */
	FVector GetReferenceAxis() const;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Build Mode" )
	TSubclassOf<UKRBuildGunModeDescriptor> mBuildModeDiagonal;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Build Mode" )
	TSubclassOf<UKRBuildGunModeDescriptor> mBuildModeFreeForm;

	UPROPERTY( EditDefaultsOnly, Category = "Beam" )
	float mCostMultiplier = 1.f;

	/** It is stretched along its own Z axis. */
	UPROPERTY()
	TObjectPtr<UStaticMeshComponent> mBeamMesh;

	// These three are copied from the beam's class.
	float mSize = 0.f;
	float mDefaultLength = 0.f;
	float mMaxLength = 0.f;

	UPROPERTY( ReplicatedUsing = OnRep_CurrentLength, CustomSerialization )
	float mCurrentLength = 0.f;

	/** Where the hologram stood when the second step began. */
	FVector mStartLocation = FVector::ZeroVector;
	FRotator mStartRotation = FRotator::ZeroRotator;

	UPROPERTY( Replicated )
	EBeamHologramBuildStep mBuildStep = EBeamHologramBuildStep::BHBS_Placement;
};
