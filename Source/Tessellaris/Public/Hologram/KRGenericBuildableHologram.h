#pragma once

#include "Hologram/KRBuildableHologram.h"

#include "KRGenericBuildableHologram.generated.h"

class AKRBuildableBeam;
class AKRBuildablePillar;

UENUM( BlueprintType )
enum class EBeamSnappingMode : uint8
{
	BSM_None,
	BSM_Center, // On the beam's centre line.
	BSM_KeepUpright, // Only on faces that keep the hologram upright.
	BSM_AllSides,
};

UENUM( BlueprintType )
enum class EPillarSnappingMode : uint8
{
	PSM_None,
	PSM_KeepUpright, // Only on the vertical faces.
	PSM_Underneath, // Only on the face that looks down.
	PSM_AllSides,
};

/** A hologram whose content class says which faces of walls, foundations, beams and pillars it snaps to. Its snap axis points out of the face. */
UCLASS()
class TESSELLARIS_API AKRGenericBuildableHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

public:
	AKRGenericBuildableHologram();

	void BeginPlay() override;
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void UpdateRotationValuesFromTransform() override;
	/** On a wall, the input's X moves the hologram up the face and its Y along it. */
	ENudgeFailReason NudgeHologram( const FVector& nudgeInput, const FHitResult& hitResult ) override;
	int32 GetRotationStep() const override;

protected:
	/** Also asks that the two snap axes point the same way. */
	bool IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const override;

	/** Whether scrolling turns the hologram on a wall, a foundation side, a beam or a pillar. On a top or an underside it always does. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Snapping" )
	bool mIsWallRotationAllowed = true;

	/** Whether the hologram turns in steps of 10 degrees while it snaps to guidelines. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Snapping" )
	bool mAllowGranularRotation = false;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Snapping" )
	bool mCanSnapToFoundationFloor = true;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Snapping" )
	bool mCanSnapToFoundationCeiling = false;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Snapping" )
	bool mCanSnapToFoundationSide = false;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Snapping" )
	bool mCanSnapToWalls = false;

	/** Whether mCanSnapToWalls also holds for walls that lean. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Snapping" )
	bool mCanSnapToAngularWalls = true;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Snapping" )
	EBeamSnappingMode mBeamSnappingMode = EBeamSnappingMode::BSM_None;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Snapping" )
	EPillarSnappingMode mPillarSnappingMode = EPillarSnappingMode::PSM_None;

	/** The step on a building, in degrees. With 0 the scroll input's own step applies, and the hologram does not turn on walls. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Snapping" )
	int32 mRotationStep = 0;

	/** The offset from a wall's centre plane: X out of the face, Y along the wall and Z up the face. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Snapping" )
	FVector mWallSnapOffset = FVector::ZeroVector;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Snapping" )
	TEnumAsByte<EAxis::Type> mSnapAxis = EAxis::Z;

	/** How far the hologram sinks into the face of a foundation, a beam or a pillar. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Snapping" )
	float mFoundationSnappingInset = 0.f;

private:
	/** These place the hologram and set mSnappedBuilding, if the class allows the face that was hit. */
	void TrySnapToWall( AKRBuildableWall& wall, const FHitResult& hitResult );
	void TrySnapToFoundation( AKRBuildableFoundation& foundation, const FHitResult& hitResult );
	void SnapToBeam( AKRBuildableBeam& beam, const FHitResult& hitResult );
	bool TrySnapToPillar( AKRBuildablePillar& pillar, const FHitResult& hitResult );

	/** Returns the direction of the beam's face that the hologram snaps to; zero for the centre line. The aim and the result are in the beam's space. */
	FVector ChooseBeamFace( const FQuat& beamRotation, const FVector& aim ) const;

	/** Returns a turn about the hologram's own snap axis, in degrees. */
	FQuat GetTurnAboutSnapAxis( float angle ) const;
};
