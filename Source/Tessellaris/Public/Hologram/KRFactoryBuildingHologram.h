#pragma once

#include "Buildables/KRFoundationSide.h"
#include "Hologram/KRBuildableHologram.h"
#include "Hologram/KRZoopLayout.h"

#include "KRFactoryBuildingHologram.generated.h"

UENUM( BlueprintType )
enum class EFactoryBuildingPlacementRequirements : uint8
{
	FBPR_None,
	FBPR_MustSnap,
};

UENUM( BlueprintType )
enum class EFactoryBuildingHologramBuildStep : uint8
{
	FBHBS_PlacementAndRotation,
	FBHBS_Zoop,
};

/** The bits of a mask of directions, in the hologram's space. */
UENUM( BlueprintType, meta=(Bitflags) )
enum class EHologramZoopDirections : uint8
{
	HZD_None = 0,
	HZD_Forward = 1,
	HZD_Backward = 2,
	HZD_Left = 4,
	HZD_Right = 8,
	HZD_Up = 16,
	HZD_Down = 32,
};

/** Where a snap puts an architecture piece. */
struct FKRArchitectureSnap
{
	FVector Location = FVector::ZeroVector;
	FQuat Rotation = FQuat::Identity;

	/** The direction from the target to the piece, against which the piece cannot zoop. Zero blocks nothing. */
	FVector Direction = FVector::ZeroVector;
};

/**
 * The base of the holograms of architecture pieces, which can zoop: build a row or a rectangle of copies in one placement.
 *
 * The first click fixes the hologram, the aim then sets mDesiredZoop, and the second click builds. A subclass reads the zoop from the aim,
 * and says in GetZoopLayout where the copies lie.
 */
UCLASS()
class TESSELLARIS_API AKRFactoryBuildingHologram : public AKRBuildableHologram
{
	GENERATED_BODY()

public:
	AKRFactoryBuildingHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	void GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const override;
	bool IsValidHitResult( const FHitResult& hitResult ) const override;
	/** In the zoop step, the hologram stays where it is and the aim sets the zoop. */
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	/** The first click starts the zoop, unless the build gun is in the default build mode. */
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	/** Returning to the default build mode cancels the zoop. */
	void OnBuildModeChanged( TSubclassOf<UKRHologramBuildModeDescriptor> buildMode ) override;
	bool CanBeZooped() const override { return mMaxZoopAmount > 0; }
	/** Appends the copies to out_children, and leaves the hologram at the last of them. The zoop does not change. */
	AActor* Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID ) override;
	/** Returns the number of pieces that Construct builds. */
	int32 GetBaseCostMultiplier() const override;

	const FIntVector& GetDesiredZoop() const { return mDesiredZoop; }

	/** Clamps the zoop and stores it. The preview is refilled only if that changes it. */
	void SetZoopAmount( const FIntVector& zoop );

	/** Limits each axis to mMaxZoopAmount, and to 0 in a blocked direction. */
	void ApplyMaxZoopClamp( FIntVector& zoop ) const { ClampZoop( zoop, mBlockedZoopDirections ); }

	/** Blocks the direction of the hologram that is most nearly opposite to a world direction. A zero direction blocks nothing. */
	void BlockZoopDirectionsBasedOnSnapDirection( const FVector& snapDirection );

	/** Returns the horizontal direction from a floor's centre to its edge nearest to the hit, passing over excluded sides; zero if all four are. */
	static FVector GetFloorEdgeDirection(
		const FVector& floorLocation, const FRotator& floorRotation, const FVector& hitLocation, FFoundationSideSelectionFlags excludedSides );

	/** Returns how far along that edge a piece slides towards the hit, in steps of half its size and without passing the floor's corners. */
	static FVector GetFloorEdgeOffset( const FVector& floorLocation, const FRotator& floorRotation, float floorSize, const FVector& hitLocation,
		float pieceSize, FFoundationSideSelectionFlags excludedSides );

	/** Returns the normal of the wall's side on which a location lies; zero for a location on the plane through the middle of its depth. */
	static FVector GetWallEdgeDirection( const AKRBuildableWall* wall, const FVector& hitLocation );

protected:
	// AKRHologram
	/** Keeps only a zoop that the class's own aim can give. The directions that a snap has blocked are not applied: they stem from this machine's aim. */
	void LimitConstructMessageValues() override;
	void CheckValidPlacement() override;
	/** Also refuses a copy that lies on the other side of a blueprint designer's bounds. */
	void CheckClearance( const FVector& locationOffset ) override;
	void CheckValidFloor() override {}
	USceneComponent* SetupComponent(
		USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName ) override;

	/** Returns false if the build class is of the wrong kind or has no size, which refuses every placement. */
	virtual bool HasUsableSize() const { return true; }

	// --- Zoop ---

	/** Returns where the copies lie. The base has none. */
	virtual FKRZoopLayout GetZoopLayout() const { return FKRZoopLayout(); }
	/** Returns the layout whose rows are tested for clearance. Copies off the rows are not tested. */
	virtual FKRZoopLayout GetZoopClearanceLayout() const { return GetZoopLayout(); }

	/** Turns the aim of the zoop step into the zoop. */
	virtual void SetZoopFromHitresult( const FHitResult& hitResult ) {}

	/** Refills the preview. */
	virtual void UpdateZoop();
	virtual void ConstructZoop( TArray<AActor*>& out_children );
	/** Returns the place at which the build gun shows the number of copies. */
	virtual FVector ConvertZoopToWorldLocation( const FIntVector& zoop ) const { return GetActorLocation(); }

	UFUNCTION()
	void OnRep_DesiredZoop();

	bool IsZooping() const { return mBuildStep == EFactoryBuildingHologramBuildStep::FBHBS_Zoop; }
	bool IsZoopBlocked( EHologramZoopDirections direction ) const { return ( mBlockedZoopDirections & static_cast<uint8>( direction ) ) != 0; }

	/** Lifts the block of a snap whose target is gone. */
	void UnblockZoopUnlessSnapped();

	/** Sets the zoop to the cell that the player aims at, as far as the limits and the layout allow. */
	void SetAimedZoop( FIntVector cell );

	/** Sets the zoop from where the aim meets the plane of the layout's X and Y steps. */
	void SetZoopFromAimOnSlope( const FHitResult& hitResult );

	/**
	 * Returns, in the hologram's space, the point on a plane through the hologram that the player aims at.
	 * That is the crossing, or else the end of the trace; a surface that is hit before it stops the aim.
	 */
	FVector FindAimOnPlane( const FHitResult& hitResult, const FVector& planeNormal, const TOptional<FVector>& crossing ) const;

	/** Adds one preview instance of each of the hologram's meshes. The transform is relative to the hologram. */
	void GenerateZoopInstance( const FTransform& instanceTransform );
	void ClearZoopInstances();

	// --- Snapping, in KRFactoryBuildingHologram_Snapping.cpp ---

	/** Forgets the snap of the last frame, and the direction that it blocked. */
	void BeginSnapAttempt();
	/** Moves the hologram, and blocks the zoop back into the target. */
	void ApplySnap( const FKRArchitectureSnap& snap );

	/** Returns the rotation with the scroll rotation added to its yaw, in whole steps. */
	FQuat AddScrollToYaw( const FQuat& rotation ) const;
	/** Returns the direction turned about an axis by the scroll rotation, in whole steps. */
	FVector TurnByScroll( const FVector& direction, const FVector& axis ) const { return direction.RotateAngleAxis( ApplyScrollRotationTo( 0.f ), axis ); }

	/**
	 * Returns the world location on a designer's floor for a piece of this size, measured along the designer's axes, raised by height.
	 * The piece follows the aim in fine steps, or in cells of cellSize while it snaps to guidelines, and stays on the floor.
	 */
	FVector FindPlaceInDesigner(
		const AKRBuildableBlueprintDesigner& designer, const FVector& aim, const FVector2D& pieceSize, double cellSize, double height ) const;

	/** For each static mesh of the hologram, the instanced twin that draws its copies. */
	UPROPERTY()
	TMap<TObjectPtr<UStaticMeshComponent>, TObjectPtr<UInstancedStaticMeshComponent>> mInstancedMeshComponents;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram" )
	EFactoryBuildingPlacementRequirements mPlacementRequirements = EFactoryBuildingPlacementRequirements::FBPR_None;

	/** The signed number of copies along each of the hologram's axes. */
	UPROPERTY( ReplicatedUsing = OnRep_DesiredZoop, CustomSerialization )
	FIntVector mDesiredZoop = FIntVector( 0, 0, 0 );

	/** The most copies along one axis; 0 for a piece that cannot zoop. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Zoop" )
	int32 mMaxZoopAmount = 0;

	/** The directions in which the class never zoops, and those in which this placement does not. Both are masks of EHologramZoopDirections. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Zoop" )
	uint8 mDefaultBlockedZoopDirections = 0;

	uint8 mBlockedZoopDirections = 0;

	/** Up and down, as such a mask. */
	static constexpr uint8 VerticalZoopDirections = uint8( EHologramZoopDirections::HZD_Up ) | uint8( EHologramZoopDirections::HZD_Down );

	UPROPERTY( Replicated )
	EFactoryBuildingHologramBuildStep mBuildStep = EFactoryBuildingHologramBuildStep::FBHBS_PlacementAndRotation;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Build Mode" )
	TSubclassOf<UKRHologramBuildModeDescriptor> mBuildModeZoop;

private:
	void ClampZoop( FIntVector& zoop, uint8 blockedDirections ) const;
	void CreateInstancedTwin( UStaticMeshComponent& source );
};
