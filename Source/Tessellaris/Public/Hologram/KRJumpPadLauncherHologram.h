#pragma once

#include "Hologram/KRJumpPadHologram.h"
#include "KRJumpPadLauncherHologram.generated.h"

class USplineComponent;
class USplineMeshComponent;

UENUM( BlueprintType )
enum class EJumpPadHologramBuildStep : uint8
{
	JPHBS_PlacementAndRotation,
	JPHBS_AdjustAngle,
};

/** The preview of a jump pad and of its arc. The player places it, also on a wall or on the side of a foundation, and then scrolls to set its angle. */
UCLASS()
class TESSELLARIS_API AKRJumpPadLauncherHologram : public AKRJumpPadHologram
{
	GENERATED_BODY()

public:
	AKRJumpPadLauncherHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	bool IsValidHitResult( const FHitResult& hitResult ) const override { return IsAdjustingAngle() || Super::IsValidHitResult( hitResult ); }
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	void ScrollRotate( int32 delta, int32 step ) override;
	int32 GetRotationStep() const override;

	int32 GetLaunchAngle() const { return mLaunchAngle; }

protected:
	void LimitConstructMessageValues() override;
	void ConfigureActor( AKRBuildable* inBuildable ) const override;

	UFUNCTION( BlueprintImplementableEvent, Category = "Hologram|Jump Pad" )
	void OnLaunchAngleAdjusted();

	EJumpPadHologramBuildStep mBuildStep = EJumpPadHologramBuildStep::JPHBS_PlacementAndRotation;

	/** In degrees above the right axis, from 0 to 90. */
	UPROPERTY( EditDefaultsOnly, ReplicatedUsing = OnRep_LaunchAngle, CustomSerialization, Category = "Hologram|Jump Pad" )
	int32 mLaunchAngle = 45;

	UPROPERTY( VisibleAnywhere, Category = "Hologram|Jump Pad" )
	TObjectPtr<UStaticMeshComponent> mLauncherMeshComponent;

	UPROPERTY( VisibleAnywhere, Category = "Hologram|Jump Pad" )
	TObjectPtr<USplineComponent> mSplineComponent;

	/** The arrows. They are not attached, and take world coordinates. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<USplineMeshComponent>> mTrajectorySplineMeshComponents;

	/** The scale of the mesh that marks the landing location. It is copied from the jump pad. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Jump Pad" )
	FVector mTrajectoryMeshScale = FVector::OneVector;

	UPROPERTY( VisibleAnywhere, Category = "Hologram|Jump Pad" )
	TObjectPtr<UStaticMeshComponent> mDestinationMeshComponent;

	/** The height of that mesh above the landing location, and the gap below the first arrow of a vertical launch. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Jump Pad" )
	float mDestinationMeshHeightOffset = 200.f;

	/** Added to the hologram's rotation for that mesh. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Jump Pad" )
	FRotator mDestinationMeshRotation = FRotator::ZeroRotator;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Jump Pad" )
	int32 mNumArrows = 5;

private:
	bool IsAdjustingAngle() const { return mBuildStep == EJumpPadHologramBuildStep::JPHBS_AdjustAngle; }

	/** Tilts the launcher mesh. */
	UFUNCTION()
	void OnRep_LaunchAngle();

	/** Rounds the scroll rotation to the rotation step, a negative one towards zero, and returns it as an angle. */
	float RoundScrollRotation();
	/** These place the hologram and set mSnappedBuilding, if the face that was hit takes a jump pad. */
	void SnapToWallFace( AKRBuildableWall& wall, const FHitResult& hitResult );
	void TrySnapToFoundationFace( AKRBuildableFoundation& foundation, const FHitResult& hitResult );

	/** Shows the arc of the present placement and angle. */
	void SimulateTrajectory();
	void CreateArrows( UStaticMesh* mesh );
};
