#pragma once

#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Hologram/KRSplineHologram.h"

#include "KRConveyorBeltHologram.generated.h"

class AKRBuildableConveyorBelt;
class AKRConveyorPoleHologram;
class AKRWallAttachmentHologram;

/**
 * The preview of a conveyor belt. One click fixes its start and another its end; aimed at a belt of another class, one click replaces that belt.
 *
 * Each end either snaps to a connection, or rests on a pole: on the ground, on a wall or under a ceiling. A pole exists only if its recipe is unlocked. The
 * hologram stands unrotated at the start. Its arrays are indexed by StartEnd and FarEnd. Items flow from the far end to the start if the player starts at an
 * input.
 */
UCLASS()
class TESSELLARIS_API AKRConveyorBeltHologram : public AKRSplineHologram
{
	GENERATED_BODY()

public:
	AKRConveyorBeltHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	void SpawnChildren( AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator ) override;
	/** Goes on with the placement of another belt: its step, its poles, its snaps and its directions. */
	void ReplaceHologram( AKRHologram* hologram, bool snapTransform ) override;
	void OnInvalidHitResult() override;
	bool TryUpgrade( const FHitResult& hitResult ) override;
	/** Snaps the end that is being placed to a connection, or else one of its poles to the hit actor. */
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	/** Places the ground pole of the end that is being placed. */
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	/** Routes the belt: a short stub while the start is placed, and then from the start to the far end. */
	void PostHologramPlacement( const FHitResult& hitResult ) override;
	void AdjustForGround( FVector& out_location, FRotator& out_rotation ) override;
	float GetHologramHoverHeight() const override { return 100.f; }
	AActor* GetUpgradedActor() const override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	void GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const override;
	/** Turns the poles of the end that is being placed, and flips the side from which the belt meets a wall pole. */
	void Scroll( int32 delta ) override;
	int32 GetBaseCostMultiplier() const override;
	void GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const override;
	/** The build step is not sent, and a belt that is to be built counts as having both ends placed. */
	void PostConstructMessageDeserialization() override;

	// AKRSplineHologram
	bool IsConnectionSnapped( bool lastConnection ) const override { return IsValid( mSnappedConnectionComponents[ lastConnection ? FarEnd : StartEnd ] ); }

	/** Returns the direction of the connection at which the start has been fixed; FCD_ANY if there is none. */
	EFactoryConnectionDirection GetActiveConnectionDirection() const;
	/** Returns the buildings that the ends are snapped to, the start's first. It is empty until the start has been fixed. */
	TArray<AKRBuildable*> GetAnyConnectedBuildables() const;

	/** Gives the two connections the directions that follow from what the start is snapped to. */
	void SetupSnappedConnectionDirections();

	/** Returns whether the straight lines between the points of the spline add up to more than half a mesh. */
	bool ValidateMinLength() const;
	/** Returns whether none of those lines climbs or drops more steeply than mMaxIncline. */
	bool ValidateIncline() const;

protected:
	// AKRHologram
	TSubclassOf<AKRHologram> GetAllowedChildClass( FName childName ) const override;
	void LimitConstructMessageValues() override;
	bool TakeUpgradeTargetFromMessage( AActor* target ) override;
	void CheckValidPlacement() override;

	// AKRBuildableHologram
	void CheckValidFloor() override {}
	void CheckBlueprintCommingling() override;
	void ConfigureActor( AKRBuildable* inBuildable ) const override;
	void ConfigureComponents( AKRBuildable* inBuildable ) const override;
	TArray<UKRFactoryConnectionComponent*> GetRelevantFactoryConnectionsForGuidelines() const override;

	// AKRSplineHologram
	FEndPoles GetPoles( int32 end ) const override;
	void UpdateSplineComponent() override;
	void UpdateClearanceData() override;

	/**
	 * Routes mSplineData between two ends in world space, and adds UKRCDConveyorInvalidShape if it cannot. Both normals point into the belt.
	 * With a zero endNormal, the belt may arrive in any direction.
	 */
	void AutoRouteSpline( const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal );

	UFUNCTION()
	void OnRep_ConnectionArrowComponentDirection();

	UPROPERTY( Replicated )
	TObjectPtr<AKRConveyorPoleHologram> mChildPoleHologram[ 2 ];

	UPROPERTY( Replicated )
	TObjectPtr<AKRWallAttachmentHologram> mChildWallPoleHologram[ 2 ];

	UPROPERTY( Replicated )
	TObjectPtr<AKRWallAttachmentHologram> mChildCeilingPoleHologram[ 2 ];

	/** Where the belt meets the wall poles and the ceiling poles. */
	UPROPERTY()
	TObjectPtr<UKRFactoryConnectionComponent> mChildWallPoleSnapConnection[ 2 ];

	UPROPERTY()
	TObjectPtr<UKRFactoryConnectionComponent> mChildCeilingPoleSnapConnection[ 2 ];

	/** The hologram's own connections, which face away from the belt. */
	UPROPERTY()
	TObjectPtr<UKRFactoryConnectionComponent> mConnectionComponents[ 2 ];

	/** The connections of other buildings that the ends are snapped to. */
	UPROPERTY( Replicated, CustomSerialization )
	TObjectPtr<UKRFactoryConnectionComponent> mSnappedConnectionComponents[ 2 ];

	UPROPERTY( Replicated, CustomSerialization )
	TObjectPtr<AKRBuildableConveyorBelt> mUpgradedConveyorBelt;

	/** The recipes of the children. */
	UPROPERTY( EditDefaultsOnly, Category = "Conveyor Belt" )
	TSubclassOf<UKRRecipe> mDefaultConveyorPoleRecipe;

	UPROPERTY( EditDefaultsOnly, Category = "Conveyor Belt" )
	TSubclassOf<UKRRecipe> mDefaultConveyorWallPoleRecipe;

	UPROPERTY( EditDefaultsOnly, Category = "Conveyor Belt" )
	TSubclassOf<UKRRecipe> mDefaultConveyorCeilingPoleRecipe;

	UPROPERTY( EditDefaultsOnly, Category = "Conveyor Belt" )
	float mBendRadius = 199.f;

	/** The longest belt, measured along its curve. What lies beyond gets neither meshes nor clearance. */
	UPROPERTY( EditDefaultsOnly, Category = "Conveyor Belt" )
	float mMaxSplineLength = 5600.1f;

	/** The steepest stretch of belt, and the steepest connection that it snaps to, in degrees. */
	UPROPERTY( EditDefaultsOnly, Category = "Conveyor Belt" )
	float mMaxIncline = 35.f;

	/** The mode in which the belt is routed with right angles. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Build Mode" )
	TSubclassOf<UKRHologramBuildModeDescriptor> mBuildModeStraight;

	/** What the arrow at the far end shows. */
	UPROPERTY( ReplicatedUsing = OnRep_ConnectionArrowComponentDirection )
	EFactoryConnectionDirection mConnectionArrowComponentDirection = EFactoryConnectionDirection::FCD_ANY;

	UPROPERTY()
	TObjectPtr<UStaticMeshComponent> mConnectionArrowComponent;

	UPROPERTY()
	TArray<TObjectPtr<USplineMeshComponent>> mSplineMeshes;

	/** The mesh of the belt's class, and its length. */
	UPROPERTY()
	TObjectPtr<UStaticMesh> mMesh;

	float mBeltMeshLength = 0.f;

	/** Whether the player has turned the far end's pole, which then no longer turns with the belt. */
	bool mEndPoleScrolled = false;

	/** Whether the belt meets a wall pole from the other side. */
	bool mFlipWallPoleDirection = false;

private:
	friend class FBeltRouting;

	bool IsInStraightMode() const { return IsCurrentBuildMode( mBuildModeStraight ); }
	/** Returns whether the belt is routed against the flow, from an input. */
	bool IsRoutedBackwards() const { return mConnectionComponents[ StartEnd ]->GetDirection() == EFactoryConnectionDirection::FCD_OUTPUT; }

	/** Returns the snap connection of the end's usable pole, or null. */
	UKRFactoryConnectionComponent* FindPoleSnapConnection( int32 end ) const;
	void CachePoleSnapConnections();

	// The clicks of DoMultiStepPlacement. Those with a result return whether the belt is complete.
	void FixStart( bool isInputFromARelease );
	bool FixFarEnd( bool isInputFromARelease );
	bool FixFarPole( bool isInputFromARelease );
	void ShowFlowDirection();

	// Snapping and routing, in KRConveyorBeltHologram_Routing.cpp.
	bool TrySnapToConnection( int32 end, const FHitResult& hitResult );
	/** Moves the far end's ceiling pole onto the end of the belt, and derives its scroll rotation from that. */
	void AlignCeilingPoleToBelt();
	/** Returns how far the belt runs straight out of what the end rests on. */
	float GetConnectorClearance( int32 end ) const;
	bool IsTooSteep( const FVector& direction ) const;

	// Upgrading, in KRConveyorBeltHologram_Construct.cpp.
	/** Makes the actor the upgrade target and takes its shape. Returns false, and leaves no target, unless it is a standing belt of another class. */
	bool BeginUpgrade( AActor* target );
	/** Snaps the ends to what the upgraded belt is linked to. */
	void TakeUpgradedLinks();
};
