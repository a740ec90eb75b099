#pragma once

#include "Hologram/KRBuildableHologram.h"

#include "KRFloodlightHologram.generated.h"

UENUM( BlueprintType )
enum class EFloodlightHologramMountingType : uint8
{
	FHMT_Ground,
	FHMT_Wall, // On walls and on the sides of foundations.
};

UENUM( BlueprintType )
enum class EFloodlightHologramBuildStep : uint8
{
	FHBS_PlacementAndRotation,
	FHBS_AdjustAngle,
};

/** The preview of a floodlight. The first step places it; in the second it stays where it is, and scrolling tilts its fixture. */
UCLASS()
class TESSELLARIS_API AKRFloodlightHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

public:
	AKRFloodlightHologram() { mUseGradualFoundationRotations = true; }

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	bool IsValidHitResult( const FHitResult& hitResult ) const override { return IsAdjustingAngle() || Super::IsValidHitResult( hitResult ); }
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	void ScrollRotate( int32 delta, int32 step ) override;
	ENudgeFailReason NudgeHologram( const FVector& nudgeInput, const FHitResult& hitResult ) override;
	int32 GetRotationStep() const override;

protected:
	void LimitConstructMessageValues() override;
	void CheckValidPlacement() override;
	void ConfigureActor( AKRBuildable* inBuildable ) const override;

private:
	/** Tilts the fixture of the preview. The machine that changes the angle calls it too. */
	UFUNCTION()
	void OnRep_FixtureAngle();

	bool IsAdjustingAngle() const { return mBuildStep == EFloodlightHologramBuildStep::FHBS_AdjustAngle; }
	bool IsWallMounted() const { return mMountingType == EFloodlightHologramMountingType::FHMT_Wall; }

	UPROPERTY( EditDefaultsOnly, Category = "Floodlight" )
	EFloodlightHologramMountingType mMountingType = EFloodlightHologramMountingType::FHMT_Ground;

	EFloodlightHologramBuildStep mBuildStep = EFloodlightHologramBuildStep::FHBS_PlacementAndRotation;

	/** The pitch of the fixture, from 0 to 60 degrees. */
	UPROPERTY( ReplicatedUsing = OnRep_FixtureAngle, CustomSerialization )
	int32 mFixtureAngle = 0;

	/** Null unless the building's fixture is a mesh, because a hologram copies no plain scene components. */
	UPROPERTY()
	TObjectPtr<USceneComponent> mLightFixtureComponent;
};
