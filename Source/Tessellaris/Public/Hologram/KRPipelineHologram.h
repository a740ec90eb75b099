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
 * The player places the start and then the end. Each is snapped to a free connection or into a floor hole, or gets a support or a wall support, which is
 * a child hologram. Between them the pipe is routed in the build gun's mode. Aimed at a pipeline of another class, the hologram replaces that in one click.
 *
 * In all arrays of two, 0 is the start and 1 the end. The direction of an end points into the pipe, and is zero for an end that may arrive in any direction.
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
	bool IsValidHitResult( const FHitResult& hitResult ) const override;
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
	bool CanTakeNextBuildStep() const override;
	/** Scrolling turns the supports of the current end, never the pipe itself. */
	void Scroll( int32 delta ) override;
	void SetSnapToGuideLines( bool isEnabled ) override;
	AKRHologram* GetNudgeHologramTarget() override;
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

	// --- Routing. These take world space and write mSplineData; one that cannot build its shape leaves a placeholder and adds a disqualifier. ---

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
	/** One end of a route, in world space. */
	struct FRouteEnd
	{
		FVector Location;
		FVector Direction;
	};

	// --- Steps and children ---

	/** Returns the end that the player is placing. */
	int32 GetCurrentEnd() const { return mBuildStep >= ESplineHologramBuildStep::SHBS_PlacePoleOrSnapEnding ? 1 : 0; }
	/** Returns whether the player is setting the length or the tilt of a support whose foot is fixed. */
	bool IsAdjustingSupport() const;
	/** Returns whether the start is fixed. A pipe that has arrived in a construct message counts as in its last step. */
	bool IsPastFirstStep() const { return mIsPlacedByMessage || mBuildStep != ESplineHologramBuildStep::SHBS_FindStart; }
	bool DoStartStep( bool isInputFromARelease );
	bool DoEndStep( bool isInputFromARelease );
	bool DoAdjustEndSupportStep( bool isInputFromARelease );

	/** Return the child of an end if it is enabled, or null. */
	AKRPipelineSupportHologram* GetUsableSupport( int32 end ) const;
	AKRWallAttachmentHologram* GetUsableWallSupport( int32 end ) const;
	/** Returns the snap point of the enabled child of an end, or null. */
	UKRPipeConnectionComponentBase* GetSupportConnection( int32 end ) const;

	/** Calls a function for each child of an end that exists. */
	void ForEachSupport( int32 end, TFunctionRef<void( AKRHologram& )> function ) const;
	/** Calls it for the children that the player's input is meant for in the current step. */
	void ForEachSupportBeingPlaced( TFunctionRef<void( AKRHologram& )> function ) const;
	/**
	 * Enables one child of an end, or none, and disables the other. Every way of placing an end finishes with this. The child that stays in use is
	 * never hidden in between, because the build gun would then destroy and create the markers around it in every frame.
	 */
	void UseOnlySupport( int32 end, const AKRHologram* support );
	/** Fills the properties that name the children from the list of children. */
	void FindSupportChildren();

	// --- Snapping ---

	AKRBuildablePassthrough* GetSnappedPassthrough( int32 end ) const;
	void ClearSnappedEnd( int32 end );
	bool TrySnapToPassthrough( int32 end, const FHitResult& hitResult );
	bool TrySnapToConnection( int32 end, const FHitResult& hitResult );
	/** Uses this child of the end, which may be null, if it snaps to the hit. */
	bool TrySnapSupport( int32 end, AKRHologram* support, const FHitResult& hitResult );
	void ShareSnapSettingsWith( AKRHologram& support ) const;

	// --- Choosing the ends ---

	/** Routes a short stub that shows where the pipe leaves the start. */
	void RouteStartStub( const FHitResult& hitResult );
	void RouteToEnd( const FHitResult& hitResult );
	FRouteEnd ChooseStart( const FHitResult& hitResult ) const;
	/** Returns false if the end has neither a support nor anything that it is snapped to. */
	bool ChooseEnd( const FRouteEnd& start, const FHitResult& hitResult, FRouteEnd& out_end );
	FRouteEnd ChooseEndOnSupport( const AKRPipelineSupportHologram& support, const FRouteEnd& start, const FHitResult& hitResult ) const;
	FRouteEnd ChooseEndOnWallSupport( const FRouteEnd& start ) const;
	FRouteEnd ChooseEndInPassthrough( const AKRBuildablePassthrough& passthrough, const FHitResult& hitResult ) const;
	/** Gives the direction against the axis of the start connection along which the aim lies. Leaves it as it is for an aim close to the first bend. */
	void SnapEndDirectionToAxis( const FVector& start, const FVector& aim, FVector& direction ) const;
	/** Returns the way from the end to the point two bend radii ahead of the start, at which a free end aims. */
	FVector GetWayToGuidePoint( const FRouteEnd& start, const FVector& end ) const { return start.Location + start.Direction * ( 2.0 * mBendRadius ) - end; }
	/** Returns whether the player has fixed the way in which the end's support faces, by scrolling or by locking. */
	bool IsEndSupportFixed() const { return mEndSupportScrolled || IsHologramLocked(); }
	/** Returns whether the end's support keeps its tilt, instead of being levelled for this hit. */
	bool KeepsSupportTilt( const FHitResult& hitResult ) const;
	/** Returns whether the build gun is in another mode than at the last call. */
	bool ConsumeBuildModeChange();

	// --- Routing and preview ---

	/** Starts a route in the hologram's space. An end's lead is the clearance of the connection that it is snapped to, and at least minLead. */
	FPipeRoute BeginRoute( const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal, float minLead );
	/** Returns the bend radius for a route over this distance. */
	float GetBendRadiusFor( double distance ) const;
	void RepairNoodleBends( FPipeRoute& route, float noodleRadius );
	void PlaceConnectionAtSplineEnd( int32 end );

	// --- Checks and upgrades ---

	void CheckEnds();
	void CheckShape();
	/** Returns whether an end lies above the floor hole that it is snapped into. */
	bool IsOnTopOfPassthrough( int32 end ) const;
	bool CanEnterPassthrough( int32 end ) const;

	bool CanUpgrade( const AActor* actor ) const;
	/** Takes the place, the shape, the floor holes and the partners of a pipeline. */
	void BeginUpgrade( AKRBuildablePipeline& pipeline );
	void TakeEndsOfUpgradedPipeline();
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
