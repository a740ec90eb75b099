#pragma once

#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Hologram/KRBuildableHologram.h"

#include "KRConveyorLiftHologram.generated.h"

class AKRBuildableConveyorLift;
class AKRBuildablePassthrough;
class UStaticMesh;

/**
 * The preview of a conveyor lift. One click fixes its bottom and another its top; aimed at a lift of another class, one click replaces that lift.
 *
 * The bottom is the end that is placed first and at which the hologram stands, even if the top lies lower. Each end is free, snapped to a connection,
 * or in a floor hole. The arrays are indexed by BottomEnd and TopEnd, and so are the two build steps.
 */
UCLASS()
class TESSELLARIS_API AKRConveyorLiftHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

public:
	static constexpr int32 BottomEnd = 0;
	static constexpr int32 TopEnd = 1;

	AKRConveyorLiftHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	void GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const override;
	/** The build step is not sent, and a lift that is to be built counts as having both ends placed. An end in a hole is taken from that hole. */
	void PostConstructMessageDeserialization() override;
	bool IsValidHitResult( const FHitResult& hitResult ) const override { return mPlacementStep == TopEnd || Super::IsValidHitResult( hitResult ); }
	bool TryUpgrade( const FHitResult& hitResult ) override;
	/** Snaps the end that is being placed into the hit floor hole. */
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	/** Places that end in front of a connection, or else freely. */
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	/** Goes on with the placement of another lift. */
	void ReplaceHologram( AKRHologram* hologram, bool snapTransform ) override;
	AActor* GetUpgradedActor() const override;
	int32 GetBaseCostMultiplier() const override;
	void GetClearanceData( TArray<const FKRClearanceData*>& out_clearanceData ) const override;
	void GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const override;
	float GetHologramHoverHeight() const override { return 100.f; }
	bool CanNudgeHologram() const override;
	int32 GetRotationStep() const override;

	const FTransform& GetTopTransform() const { return mTopTransform; }

protected:
	// AKRHologram
	bool AreConstructMessageValuesValid() const override;
	/** Keeps only the yaw and a limited height of the sent top. */
	void LimitConstructMessageValues() override;
	bool TakeUpgradeTargetFromMessage( AActor* target ) override;
	void CheckValidPlacement() override;

	// AKRBuildableHologram
	void CheckValidFloor() override;
	void CheckBlueprintCommingling() override;
	void ConfigureActor( AKRBuildable* inBuildable ) const override;
	void ConfigureComponents( AKRBuildable* inBuildable ) const override;

	/** Sets mTopTransform to the rotation and to the aimed height, rounded to the grid and brought into its limits. */
	void UpdateTopTransform( const FHitResult& hitResult, const FRotator& rotation );

	/** Derives the directions of both connections and of the arrow from what the bottom is snapped to, or else from the build mode. */
	void UpdateConnectionDirections();

	/** Returns whether the other connection, which may be null, faces one of the hologram's from straight ahead, at a height that the lift can reach. */
	bool CanConnectToConnection( const UKRFactoryConnectionComponent* from, const UKRFactoryConnectionComponent* to ) const;

	/** Fits the clearance box to the height. */
	void UpdateClearance();

	/** Moves the top connection to mTopTransform, and fits the segments and the clearance box to it. */
	UFUNCTION()
	void OnRep_TopTransform();

	UFUNCTION()
	void OnRep_SnappedPassthroughs() { OnRep_TopTransform(); }

	UFUNCTION()
	void OnRep_ArrowDirection();

	/** Straight up or straight down: the way in which the lift leaves the hole that its bottom is in. Zero without such a hole. */
	FVector mBottomPassthroughDirection = FVector::ZeroVector;

	FKRClearanceData mLiftClearanceData;

	UPROPERTY()
	TObjectPtr<UKRFactoryConnectionComponent> mConnectionComponents[ 2 ];

	/** The connections that the ends are snapped to. For an end in a hole, that is the one in the hole's other face. */
	UPROPERTY( Replicated, CustomSerialization )
	TObjectPtr<UKRFactoryConnectionComponent> mSnappedConnectionComponents[ 2 ];

	UPROPERTY( Replicated, CustomSerialization )
	TObjectPtr<AKRBuildableConveyorLift> mUpgradedConveyorLift;

	/** The top, relative to the bottom: a yaw, and a height that is negative for a lift that runs down. */
	UPROPERTY( ReplicatedUsing = OnRep_TopTransform, CustomSerialization )
	FTransform mTopTransform;

	/** The grid and the limits of an aimed height. A snapped top ignores the minimum, and a top in a hole also the maximum. */
	float mHeightStep = 0.f;
	float mMinHeight = 0.f;
	float mMaxHeight = 0.f;
	/** The minimum of a lift whose bottom is in a hole. */
	float mPassthroughMinHeight = 0.f;

	/** The height of one segment. It and the five meshes are copied from the lift's default object. */
	float mLiftMeshHeight = 0.f;

	UPROPERTY()
	TObjectPtr<UStaticMesh> mBottomMesh;

	UPROPERTY()
	TObjectPtr<UStaticMesh> mMidMesh;

	UPROPERTY()
	TObjectPtr<UStaticMesh> mHalfMidMesh;

	UPROPERTY()
	TObjectPtr<UStaticMesh> mTopMesh;

	UPROPERTY()
	TObjectPtr<UStaticMesh> mJointMesh;

	/** The meshes of an end in a hole, for content to use. The hologram itself does not show them. */
	UPROPERTY( EditDefaultsOnly, Category = "Conveyor Lift" )
	TObjectPtr<UStaticMesh> mPassthroughBottomMesh;

	UPROPERTY( EditDefaultsOnly, Category = "Conveyor Lift" )
	TObjectPtr<UStaticMesh> mPassthroughTopMesh;

	/** Whether the middle segments are mirrored when items travel downward. */
	bool mFlipOnReverse = false;

	/** Whether the bottom is snapped to an input, so that items enter at the top. Only the preview depends on it. */
	bool mIsReversed = false;

	UPROPERTY()
	TArray<TObjectPtr<UStaticMeshComponent>> mSegmentMeshComponents;

	/** The floor holes that the ends are in. It has exactly two entries from BeginPlay on. */
	UPROPERTY( ReplicatedUsing = OnRep_SnappedPassthroughs, CustomSerialization )
	TArray<TObjectPtr<AKRBuildablePassthrough>> mSnappedPassthroughs;

	/** The direction of the top connection, which the arrow shows. */
	UPROPERTY( ReplicatedUsing = OnRep_ArrowDirection )
	EFactoryConnectionDirection mArrowDirection = EFactoryConnectionDirection::FCD_ANY;

	UPROPERTY()
	TObjectPtr<UStaticMeshComponent> mArrowComponent;

	/** The mode in which a lift whose bottom is not snapped carries items from its top to its bottom. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Build Mode" )
	TSubclassOf<UKRHologramBuildModeDescriptor> mBuildModeReverse;

	/** The relative yaw from which the top turns in steps, in degrees. It lines the top up with the hole that the bottom is in. */
	float mFirstStepYaw = 0.f;

	/** The end that is being placed. */
	int32 mPlacementStep = BottomEnd;

private:
	/** Returns the height of the top above the bottom. */
	double GetSignedHeight() const { return mTopTransform.GetTranslation().Z; }

	// The steps of SetHologramLocationAndRotation.
	void PlaceBottom( const FHitResult& hitResult );
	UKRFactoryConnectionComponent* FindConnectionForBottom( const FHitResult& hitResult ) const;
	void PlaceTop( const FHitResult& hitResult );

	// Floor holes.
	AKRBuildablePassthrough* GetHole( int32 end ) const;
	/** Returns whether the hole, which may be null, stands and is one for lifts. */
	bool FitsIntoHole( const AKRBuildablePassthrough* hole ) const;
	/** Returns whether the hole lies straight above or below the bottom, and not absurdly far away. The tolerance is an angle, not a distance. */
	bool IsOnAxis( const AKRBuildablePassthrough& hole ) const;
	/** Returns whether an end takes the upper face of its hole, because the rest of the lift lies above it. */
	bool TakesUpperFace( int32 end ) const { return end == BottomEnd ? GetSignedHeight() >= 0.0 : GetSignedHeight() <= 0.0; }
	/** Returns whether the end is free, or can still take the face of its hole. */
	bool IsHoleUsable( int32 end ) const;
	void SnapBottomIntoHole( AKRBuildablePassthrough& hole, const FHitResult& hitResult );
	void SnapTopIntoHole( AKRBuildablePassthrough& hole );
	void MoveTopInto( const AKRBuildablePassthrough& hole );
	/** Returns the port of the conveyor in the upper or the lower face of a hole, or null. */
	static UKRFactoryConnectionComponent* GetPortInFace( const AKRBuildablePassthrough& hole, bool upperFace );

	// Upgrading.
	/** Makes the actor the upgrade target and takes its shape. Returns false, and leaves no target, unless it is a standing lift of another class. */
	bool BeginUpgradeOf( AActor* target );
	void TakeLinksOfUpgradedLift();
};
