#pragma once

#include "Hologram/KRGenericBuildableHologram.h"
#include "Math/Interval.h"

#include "KRBuildableSnowCannonHologram.generated.h"

UENUM( BlueprintType )
enum class ESnowCannonHologramBuildStep : uint8
{
	PlacementAndRotation,
	AdjustAngle,
};

/**
 * The preview of a snow cannon. The first step places it; in the second it stays where it is, and scrolling tilts its head. From then on, the scroll
 * rotation is the elevation, which so reaches the server.
 */
UCLASS()
class TESSELLARIS_API AKRBuildableSnowCannonHologram : public AKRGenericBuildableHologram
{
	GENERATED_BODY()

public:
	AKRBuildableSnowCannonHologram();

	// AActor
	void BeginPlay() override;

	// AKRHologram
	bool IsValidHitResult( const FHitResult& hitResult ) const override { return IsAdjustingAngle() || Super::IsValidHitResult( hitResult ); }
	bool TrySnapToActor( const FHitResult& hitResult ) override { return !IsAdjustingAngle() && Super::TrySnapToActor( hitResult ); }
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	void ScrollRotate( int32 delta, int32 step ) override;
	int32 GetRotationStep() const override;

protected:
	void ConfigureActor( AKRBuildable* inBuildable ) const override;

	/** Called when scrolling has changed the elevation. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Snow Cannon" )
	void OnCannonAngleAdjusted();

private:
	bool IsAdjustingAngle() const { return mBuildStep == ESnowCannonHologramBuildStep::AdjustAngle; }

	UPROPERTY()
	TObjectPtr<UStaticMeshComponent> mCannonHeadMeshComponent;

	/** The elevations that the building allows. */
	FInt32Interval mAngleLimit;

	/** The pitch of the head at an elevation of 0, in degrees. */
	float mAngleOffset = 0.f;

	ESnowCannonHologramBuildStep mBuildStep = ESnowCannonHologramBuildStep::PlacementAndRotation;
};
