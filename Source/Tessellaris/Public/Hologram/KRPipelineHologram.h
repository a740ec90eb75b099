#pragma once

#include "Hologram/KRSplineHologram.h"
#include "KRPipelineHologram.generated.h"

class AKRBuildablePassthrough;
class AKRBuildablePipeline;
class AKRPipelineSupportHologram;
class AKRWallAttachmentHologram;
struct FHologramAStarNode;
struct FPipeRoute;

/**
 * The preview of a pipeline or a hypertube.
 *
 * The player places the start and then the far end. Each is snapped to a free connection or into a floor hole, or rests on a pole: a support on the ground,
 * or a support on a wall. Between them the pipe is routed in the build gun's mode. Aimed at a pipeline of another class, the hologram replaces that in one
 * click.
 *
 * All arrays of two are indexed by StartEnd and FarEnd.
 */
UCLASS()
class TESSELLARIS_API AKRPipelineHologram : public AKRSplineHologram
{
	GENERATED_BODY()

public:
	AKRPipelineHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	void SpawnChildren( AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator ) override;
	/** Takes over the build step and both ends of a hologram for the same kind of pipe. */
	void ReplaceHologram( AKRHologram* hologram, bool snapTransform ) override;
	void GetSupportedBuildModes_Implementation( TArray<TSubclassOf<UKRBuildGunModeDescriptor>>& out_buildModes ) const override;
	void OnInvalidHitResult() override;
	void PreHologramPlacement( const FHitResult& hitResult ) override;
	bool TryUpgrade( const FHitResult& hitResult ) override;
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	/** Chooses the location and the direction of both ends, and routes the pipe between them. */
	void PostHologramPlacement( const FHitResult& hitResult ) override;
	void AdjustForGround( FVector& out_location, FRotator& out_rotation ) override;
	float GetHologramHoverHeight() const override { return 175.f; }
	AActor* GetUpgradedActor() const override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	/** Scrolling turns the supports of the current end, never the pipe itself. */
	void Scroll( int32 delta ) override;
	void SetSnapToGuideLines( bool isEnabled ) override;
	int32 GetBaseCostMultiplier() const override;
	void GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const override;
	void PostConstructMessageDeserialization() override;

	// AKRSplineHologram
	bool IsConnectionSnapped( bool lastConnection ) const override;
	void ResetBuildSteps() override;

	float GetSplineLength() const { return mSplineComponent->GetSplineLength(); }

	/** Returns whether the straight distances between the spline's points add up to more than half a piece of the mesh. */
	bool ValidateMinLength() const;
	/** Returns false if the two ends are snapped to connections that carry different fluids. */
	bool ValidateFluidRequirements() const;
	/** Returns the distance along the spline of the first bend that is too tight, or -1. The work grows with the spline's length. */
	float ValidateCurvatureAndReturnFaultyPosition() const;

	// --- Routing, in KRPipelineHologram_Routing.cpp ---
	// These take world space and write mSplineData. One that cannot build its shape leaves a placeholder and adds a disqualifier.

	/** Routes in the build gun's current mode. */
	void RouteSelectedSplineMode( const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal );
	/** Routes with a bend, a straight run and another bend. */
	void AutoRouteSpline( const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal );
	/** Routes like AutoRouteSpline, but bends only horizontally. */
	void Auto2DRouteSpline( const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal );
	/** Routes along a free curve, and widens the bends that are too tight. */
	void AutoRouteNoodleSpline( const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal );
	/** Routes along horizontal runs that are joined by a vertical riser. The first argument has no effect. */
	void HorizontalAndVerticalRouteSplineNew(
		bool horizontalFirst, const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal );

	/** No build mode selects these two. The second follows a path that a pathing grid has found. */
	void HorizontalAndVerticalRouteSpline(
		bool horizontalFirst, const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal );
	void PathFindingRouteSpline(
		const TArray<FHologramAStarNode>& path, const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal );

protected:
	// AKRHologram
	TSubclassOf<AKRHologram> GetAllowedChildClass( FName childName ) const override;
	bool AreConstructMessageValuesValid() const override;
	void LimitConstructMessageValues() override;
	bool TakeUpgradeTargetFromMessage( AActor* target ) override;
	void CheckValidPlacement() override;

	// AKRBuildableHologram
	void CheckValidFloor() override {}
	void CheckBlueprintCommingling() override;
	void ConfigureActor( AKRBuildable* inBuildable ) const override;
	void ConfigureComponents( AKRBuildable* inBuildable ) const override;
	TArray<UKRPipeConnectionComponent*> GetRelevantPipeConnectionsForGuidelines() const override;

	// AKRSplineHologram
	FEndPoles GetPoles( int32 end ) const override;
	void OnRep_SplineData() override;
	void UpdateSplineComponent() override;
	void UpdateClearanceData() override;

	/** Places the hologram's connections at the ends of the spline, facing out of the pipe. One in a floor hole stays where it is. */
	void UpdateConnectionComponentsFromSplineData();

	/** The children under the two ends. Any of them may be missing, and at most one of an end is enabled. */
	UPROPERTY( Replicated )
	TObjectPtr<AKRPipelineSupportHologram> mChildPoleHologram[ 2 ];

	UPROPERTY( Replicated )
	TObjectPtr<AKRWallAttachmentHologram> mChildWallPoleHologram[ 2 ];

	/** The snap point of each wall support. */
	UPROPERTY()
	TObjectPtr<UKRPipeConnectionComponentBase> mChildWallPoleConnection[ 2 ];

	/** The hologram's own connections. */
	UPROPERTY()
	TObjectPtr<UKRPipeConnectionComponentBase> mConnectionComponents[ 2 ];

	/** The connection that each end is snapped to. For an end in a floor hole, it is that of the pipe on the hole's other side. */
	UPROPERTY( Replicated, CustomSerialization )
	TObjectPtr<UKRPipeConnectionComponentBase> mSnappedConnectionComponents[ 2 ];

	UPROPERTY( Replicated, CustomSerialization )
	TObjectPtr<AKRBuildablePipeline> mUpgradedPipeline;

	UPROPERTY( EditDefaultsOnly, Category = "Pipeline" )
	TSubclassOf<UKRRecipe> mDefaultPipelineSupportRecipe;

	/** The pipe brings wall supports only once this recipe is available. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipeline" )
	TSubclassOf<UKRRecipe> mDefaultPipelineWallSupportRecipe;

	/** The radius of the bends in the modes that bend in space, and in the one that bends horizontally. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipeline" )
	float mBendRadius = 199.f;

	UPROPERTY( EditDefaultsOnly, Category = "Pipeline" )
	float mBendRadius2D = 199.f;

	/** The radius to which short routes may shrink their bends. A bend must be five percent wider than this to be accepted. */
	UPROPERTY( EditDefaultsOnly, Category = "Pipeline" )
	float mMinBendRadius = 75.f;

	UPROPERTY( EditDefaultsOnly, Category = "Pipeline" )
	float mMaxSplineLength = 5600.1f;

	UPROPERTY()
	TArray<TObjectPtr<USplineMeshComponent>> mSplineMeshes;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Build Mode" )
	TSubclassOf<UKRHologramBuildModeDescriptor> mBuildModeAuto;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Build Mode" )
	TSubclassOf<UKRHologramBuildModeDescriptor> mBuildModeAuto2D;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Build Mode" )
	TSubclassOf<UKRHologramBuildModeDescriptor> mBuildModeNoodle;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Build Mode" )
	TSubclassOf<UKRHologramBuildModeDescriptor> mBuildModeHorzToVert;

	/** The floor hole that each end is snapped into. It has exactly two entries. */
	UPROPERTY( Replicated, CustomSerialization )
	TArray<TObjectPtr<AKRBuildablePassthrough>> mSnappedPassthroughs;

	/** Where the pipe starts in a floor hole, and the direction in which it leaves the hole. */
	UPROPERTY()
	FVector mPassthroughOverrideStartLocation = FVector::ZeroVector;

	UPROPERTY()
	FVector mPassthroughSnapDirection = FVector::ZeroVector;

	/** These three are copied from the build class. */
	UPROPERTY()
	TObjectPtr<UStaticMesh> mMesh;

	UPROPERTY()
	TObjectPtr<UMaterialInterface> mMeshMaterial;

	float mPipeMeshLength = 0.f;

private:
	friend class FPipelineRouting;

	// --- Steps and poles, in KRPipelineHologram.cpp ---

	/** Returns whether the start is fixed. A pipe that has arrived in a construct message counts as in its last step. */
	bool IsPastFirstStep() const { return mIsPlacedByMessage || mBuildStep != ESplineHologramBuildStep::SHBS_FindStart; }
	// The clicks of DoMultiStepPlacement. Those with a result return whether the pipe is complete.
	void FixStart( bool isInputFromARelease );
	bool FixFarEnd( bool isInputFromARelease );
	bool FixFarPole( bool isInputFromARelease );

	/** Return the pole of an end if it is enabled, or null. */
	AKRPipelineSupportHologram* GetUsableSupport( int32 end ) const;
	AKRWallAttachmentHologram* GetUsableWallPole( int32 end ) const;
	/** Returns the snap connection of the end's usable pole, or null. */
	UKRPipeConnectionComponentBase* FindPoleSnapConnection( int32 end ) const;
	/** Fills the properties that name the poles from the list of children. */
	void FindPoles();
	void PlaceConnectionAtSplineEnd( int32 end );

	// --- Snapping, in KRPipelineHologram_Placement.cpp ---

	AKRBuildablePassthrough* GetSnappedPassthrough( int32 end ) const;
	void ClearSnappedEnd( int32 end );
	bool TrySnapToPassthrough( int32 end, const FHitResult& hitResult );
	bool TrySnapToConnection( int32 end, const FHitResult& hitResult );
	/** Returns whether the far end's support keeps its tilt, instead of being levelled for this hit. */
	bool KeepsSupportTilt( const FHitResult& hitResult ) const;

	// --- The build modes, in KRPipelineHologram_Routing.cpp ---

	/** Starts a route in the hologram's space. An end's lead is the clearance of the connection that it is snapped to, and at least minLead. */
	FPipeRoute BeginRoute( const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal, float minLead );
	/** Returns the bend radius for a route over this distance. */
	float GetBendRadiusFor( double distance ) const;
	void RepairNoodleBends( FPipeRoute& route, float noodleRadius );

	// --- Checks and upgrades, in KRPipelineHologram_Construct.cpp ---

	void CheckEnds();
	void CheckShape();
	/** Returns whether an end lies above the floor hole that it is snapped into. */
	bool IsOnTopOfPassthrough( int32 end ) const;
	bool CanEnterPassthrough( int32 end ) const;

	bool CanUpgrade( const AActor* actor ) const;
	/** Takes the place, the shape, the floor holes and the partners of a pipeline. */
	void BeginUpgrade( AKRBuildablePipeline& pipeline );
	/** Snaps the ends to what the upgraded pipeline is linked to. */
	void TakeUpgradedLinks();
	void EndUpgrade();

	/** Whether the player has scrolled in the end step. From then on the pipe follows the end's support, and not the other way round. */
	bool mEndSupportScrolled = false;

	/** Whether the player's options ask for the end's support to keep its tilt anywhere but on foundations. */
	bool mKeepSupportTiltOffFoundations = false;

	/** Whether the placement is that of a construct message. The next aim ends this. */
	bool mIsPlacedByMessage = false;

	UPROPERTY()
	TSubclassOf<UKRBuildGunModeDescriptor> mLastBuildGunMode;

	/** The direction in which the pipe leaves the connection that its start is snapped to; zero for any other start. */
	FVector mStartDirection = FVector::ZeroVector;
};
