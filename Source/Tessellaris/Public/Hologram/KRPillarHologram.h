#pragma once

#include "Hologram/KRBuildableHologram.h"

#include "KRPillarHologram.generated.h"

class AKRBuildableRailroadTrack;

UENUM( BlueprintType )
enum class EPillarHologramBuildStep : uint8
{
	PHBS_Placement,
	PHBS_Zoop,
};

/**
 * The preview of a pillar, whose origin is its centre. It grows out of a foundation's face or a wall, hangs under a track, or joins other pillars
 * through attachment points. In the zoop build mode, the first click fixes it and the aim then drags out copies along its axis.
 */
UCLASS()
class TESSELLARIS_API AKRPillarHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

public:
	AKRPillarHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	bool IsValidHitResult( const FHitResult& hitResult ) const override { return IsZooping() || Super::IsValidHitResult( hitResult ); }
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	void AdjustForGround( FVector& out_location, FRotator& out_rotation ) override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	/** Leaving the zoop build mode cancels the zoop. */
	void OnBuildModeChanged( TSubclassOf<UKRHologramBuildModeDescriptor> buildMode ) override;
	bool CanBeZooped() const override { return mMaxZoop > 0; }
	void GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const override;
	int32 GetBaseCostMultiplier() const override { return FMath::Abs( mCurrentZoop ) + 1; }
	/** Appends the copies to out_children, and leaves the hologram at the last of them. The zoop does not change. */
	AActor* Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID ) override;

	// AKRBuildableHologram
	/** Near an end of another pillar, keeps only its end points. While the hologram snaps to guidelines, keeps those of the face that is hit. */
	void FilterAttachmentPoints( TArray<const FKRAttachmentPoint*>& points, AKRBuildable* buildable, const FHitResult& hitResult ) const override;

protected:
	// AKRHologram
	void LimitConstructMessageValues() override;
	void CheckValidPlacement() override;
	bool CanIntersectWithDesigner( AKRBuildableBlueprintDesigner* designer ) const override;
	/** Also asks that the two pillars differ by no more than half turns. */
	bool IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const override;

	// AKRBuildableHologram
	/** While the hologram snaps to guidelines, it slides along the side of another pillar with the aim. */
	void CreateAttachmentPointTransform( FTransform& out_transform, const FHitResult& hitResult, AKRBuildable* buildable, const FKRAttachmentPoint& targetPoint,
		const FKRAttachmentPoint& ownPoint ) override;

	UFUNCTION()
	void OnRep_CurrentZoop();

	/** The mesh of the pillar, and the one that draws its copies. */
	UPROPERTY()
	TObjectPtr<UStaticMeshComponent> mMeshComponent;

	UPROPERTY()
	TObjectPtr<UInstancedStaticMeshComponent> mInstancedMeshComponent;

	/** An aim at another pillar counts as one at its side within this share of the way from its centre to its ends. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Pillar" )
	float mForceVerticalSnapThreshold = 0.5f;

	/** The most copies; 0 for a pillar that cannot zoop. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Zoop" )
	int32 mMaxZoop = 0;

	/** The number of copies above the hologram; negative for copies below it. */
	UPROPERTY( ReplicatedUsing = OnRep_CurrentZoop, CustomSerialization )
	int32 mCurrentZoop = 0;

	/** Copied from the build class in BeginPlay. */
	FVector mPillarSize = FVector::ZeroVector;

	FVector mZoopStartLocation = FVector::ZeroVector;

	/** A pillar on a foundation or a wall zoops only away from it, and one under a track only downwards. */
	bool mIsSnappedToSurface = false;
	bool mIsSnappedToTrack = false;

	UPROPERTY( Replicated )
	EPillarHologramBuildStep mBuildStep = EPillarHologramBuildStep::PHBS_Placement;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Build Mode" )
	TSubclassOf<UKRHologramBuildModeDescriptor> mBuildModeZoop;

private:
	bool IsZooping() const { return mBuildStep == EPillarHologramBuildStep::PHBS_Zoop; }
	void SetupZoopMesh();
	void SetCurrentZoop( int32 zoop );
	/** Returns how many pillar heights above mZoopStartLocation the player aims. */
	double FindAimedZoop( const FHitResult& hitResult ) const;
	/** Returns the way to the point that lies a number of pillar heights along the hologram's axis. */
	FVector GetOffsetAlongAxis( double numHeights ) const { return GetActorUpVector() * ( mPillarSize.Z * numHeights ); }

	bool TrySnapToFoundation( AKRBuildableFoundation& foundation, const FHitResult& hitResult );
	void SnapOutOfWall( AKRBuildableWall& wall, const FHitResult& hitResult );
	void SnapUnderTrack( AKRBuildableRailroadTrack& track, const FVector& aim );
	void StandOn( const FVector& foot, const FQuat& rotation );
};
