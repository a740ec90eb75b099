#pragma once

#include "Buildables/KRAttachmentPoint.h"
#include "Factory/KRFactoryCustomization.h"
#include "Factory/KRLightweightBuildableInstanceRef.h"
#include "Hologram/KRHologram.h"
#include "Hologram/KRHologramGuideline.h"
#include "Math/Axis.h"

#include "KRBuildableHologram.generated.h"

class AKRBuildableFoundation;
class AKRBuildableWall;
class UInstancedStaticMeshComponent;
class UKRConnectionComponent;
class UKRFactoryConnectionComponent;
class UKRFactoryCustomizationDescriptor_Swatch;
class UKRFactoryLegsComponent;
class UKRPipeConnectionComponent;
class UKRPipeConnectionComponentBase;
class UKRPowerConnectionComponent;
struct FRuntimeFloatCurve;

/** The preview of a buildable. It stands on floors and on its legs, snaps to attachment points and beside other buildings, and shows guidelines. */
UCLASS( Blueprintable )
class TESSELLARIS_API AKRBuildableHologram : public AKRHologram
{
	GENERATED_BODY()

public:
	AKRBuildableHologram();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	void PreConstructMessageSerialization() override;
	/** Appends the direction of every factory connection to the payload. */
	void SerializeConstructMessage( FArchive& ar, FNetConstructionID id ) override;
	/** Also traces the feet at the new place, without moving or refusing the hologram. */
	void PostConstructMessageDeserialization() override;
	bool IsValidHitResult( const FHitResult& hitResult ) const override;
	/** Raises a hologram with legs onto its highest foot, and disqualifies it if another foot cannot reach the ground. */
	void AdjustForGround( FVector& out_location, FRotator& out_rotation ) override;
	/** Snaps one of the hologram's attachment points onto the nearest fitting point of the hit building. */
	bool TrySnapToActor( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	void PreHologramPlacement( const FHitResult& hitResult ) override;
	void PostHologramPlacement( const FHitResult& hitResult ) override;
	/** On an attachment point, scrolling chooses among the hologram's own points instead, unless the hologram snaps to guidelines. */
	void ScrollRotate( int32 delta, int32 step ) override;
	/** The building is configured, finished, linked and given its ID before it begins play. The children are built after it. */
	AActor* Construct( TArray<AActor*>& out_children, FNetConstructionID constructionID ) override;
	void GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const override;
	/** A building that replaces another stands in its place, so its hologram stays there too. */
	bool CanNudgeHologram() const override { return !mSnappedAttachmentPoint && !GetUpgradedActor() && Super::CanNudgeHologram(); }
	ENudgeFailReason NudgeTowardsWorldDirection( const FVector& direction ) override;
	int32 GetRotationStep() const override;

	/** Returns the default object of the build class. Logs and returns null if that is no T. */
	template<class T> T* GetDefaultBuildable() const { return static_cast<T*>( FindDefaultBuildable( T::StaticClass() ) ); }

	/** Returns the building that the hologram is snapped onto, or null. */
	AKRBuildable* GetSnappedBuilding() const { return mSnappedBuilding; }
	void SetSnappedBuilding( AKRBuildable* building ) { mSnappedBuilding = building; }

	/** Return the hologram's own connections. Hypertube connections are not among those of pipes. */
	UFUNCTION( BlueprintPure, Category = "Hologram" )
	TArray<UKRFactoryConnectionComponent*> GetCachedFactoryConnectionComponents() const { return mCachedFactoryConnectionComponents; }

	UFUNCTION( BlueprintPure, Category = "Hologram" )
	TArray<UKRPipeConnectionComponent*> GetCachedPipeConnectionComponents() const { return mCachedPipeConnectionComponents; }

	UFUNCTION( BlueprintPure, Category = "Hologram" )
	TArray<UKRPowerConnectionComponent*> GetCachedPowerConnectionComponents() const { return mCachedPowerConnectionComponents; }

	void SetNeedsValidFloor( bool needsValidFloor ) { mNeedsValidFloor = needsValidFloor; }
	void SetSkipBuildEffect( bool skip ) { mSkipBuildEffect = skip; }
	void SetDisableGuidelines( bool disable ) { mDisableGuidelines = disable; }

	/** Removes the points of a building to which none of the hologram's fits, and those that are too far from the hit. */
	virtual void FilterAttachmentPoints( TArray<const FKRAttachmentPoint*>& points, AKRBuildable* buildable, const FHitResult& hitResult ) const;

	/**
	 * Appends the guidelines for the hologram if it stood at the location, in the order of the nearby buildings. The work is spread over the workers.
	 * The hologram may be distanceThreshold to the side of a line; with a curve, as far as that says for the distance to the line's start.
	 */
	void GatherNearbyGuidelines( const FVector& location, TArray<FKRHologramGuidelineData>& out_guidelines, float distanceThreshold, float angleThreshold,
		const FRuntimeFloatCurve* distanceThresholdCurve = nullptr ) const;

	virtual bool ShouldActorBeConsideredForGuidelines( AActor* actor ) const;

	void ClearGuidelineVisuals();

	/** Returns the numbers of the copies in a row of a signed length: 1 up to count, or -1 down to count. */
	static TArray<int32> GetZoopSteps( int32 count );

	/** The tags of the meshes that mark connections. */
	static const FName mInputConnectionMeshTag;
	static const FName mOutputConnectionMeshTag;
	static const FName mNeutralConnectionMeshTag;
	static const FName mPowerConnectionMeshTag;

protected:
	// AKRHologram
	/** Returns true for a building of the same native class within ten centimetres, however it is turned. */
	bool IsHologramIdenticalToActor( AActor* actor, const FVector& hologramLocationOffset ) const override;
	void CheckValidPlacement() override;
	bool IsAlreadyBuilt() const override;
	/** Returns whether a building of the build class has the shape that the hologram would build. It stands at the same place, and is turned the same way. */
	virtual bool HasShapeOf( AActor& building ) const;
	/** Also finds an identical lightweight building that no converter has given a temporary. */
	void CheckClearance( const FVector& locationOffset ) override;
	USceneComponent* SetupComponent(
		USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName ) override;
	FTransform GetNudgeSpaceTransform() const override;

	/** Nudges once within the face of mSnappedWall, which must be set. The input's X moves the hologram up the face and its Y along it. */
	ENudgeFailReason NudgeOnSnappedWall( const FVector& nudgeInput, const FHitResult& hitResult );

	/** Returns whether the actor is standing and is not of the build class, which every upgrade asks of its target. */
	bool CanReplace( const AActor* actor ) const;

	// --- Checks ---

	/** Adds UKRCDInvalidFloor if the hologram needs a floor, is snapped to nothing, and has no floor or too steep a one. */
	virtual void CheckValidFloor();
	/** Adds UKRCDDesignerWorldCommingling if the building that the hologram is snapped to is not in the same designer. */
	virtual void CheckBlueprintCommingling();

	/** Adds UKRCDDesignerWorldCommingling if the connection that the hologram is snapped to belongs to another designer. It may be null. */
	void CheckSnappedEndForCommingling( const UKRConnectionComponent* snappedConnection );

	/**
	 * Adds UKRCDDesignerWorldCommingling for a hologram with two ends, if a connection that an end is snapped to belongs to another designer than
	 * the hologram. With testOwnEnds, the two ends must also lie in the same designer or both in the open world. Any connection may be null.
	 */
	template<class TOwn, class TSnapped> void CheckEndsForCommingling( const TOwn& ownConnections, const TSnapped& snappedConnections, bool testOwnEnds )
	{
		if( testOwnEnds )
		{
			CheckOwnEndsForCommingling( ownConnections[ 0 ], ownConnections[ 1 ] );
		}
		CheckSnappedEndForCommingling( snappedConnections[ 0 ] );
		CheckSnappedEndForCommingling( snappedConnections[ 1 ] );
	}

	// --- Construction, in KRBuildableHologram_Construct.cpp. These stand in the order in which they are called. ---

	/** These two configure the building before its spawn is finished. */
	virtual void PreConfigureActor( AKRBuildable* inBuildable ) {}
	virtual void ConfigureActor( AKRBuildable* inBuildable ) const;

	UFUNCTION( BlueprintImplementableEvent, Category = "Hologram" )
	void ReceiveConfigureActor( AKRBuildable* inBuildable ) const;

	void ConfigureBuildEffect( AKRBuildable* inBuildable );

	/** Hands the finished building its feet and the belts and wires of the building that it upgrades, before it begins play. */
	virtual void ConfigureComponents( AKRBuildable* inBuildable ) const;

	UFUNCTION( BlueprintImplementableEvent, Category = "Hologram" )
	void ReceiveConfigureComponents( AKRBuildable* inBuildable ) const;

	/** Builds the enabled children, and appends what they have built. */
	void ConstructChildren( TArray<AActor*>& out_children, FNetConstructionID constructionID );

	/** Builds the hologram's own building where the hologram stands, without its children. */
	AKRBuildable* ConstructBuildable( FNetConstructionID constructionID );

	/** Moves the hologram to a location and builds a further copy there, under a new construction ID. The copy is appended to out_children. */
	void ConstructCopyAt( const FVector& location, TArray<AActor*>& out_children );

	/** Builds the building and its children where the hologram stands, without the copies that a subclass adds in Construct. */
	AActor* ConstructInstance( TArray<AActor*>& out_children, FNetConstructionID constructionID )
	{
		return AKRBuildableHologram::Construct( out_children, constructionID );
	}

	// --- Looks ---

	/** Create the markers of a free connection. They are its children, or with attachParent its siblings below that parent. */
	void SetupFactoryConnectionMesh( UKRFactoryConnectionComponent* connection, bool useFrameMesh, bool useArrowMesh, USceneComponent* attachParent = nullptr );
	void SetupPipeConnectionMesh( UKRPipeConnectionComponentBase* connection, bool useFrameMesh, bool useArrowMesh, USceneComponent* attachParent = nullptr );
	void SetupPowerConnectionMesh( UKRPowerConnectionComponent* connection, USceneComponent* attachParent = nullptr );
	/** Creates the markers of a building's free connections below a component that stands for the building, as the building's own hologram shows them. */
	void SetupConnectionMeshesOf( const AKRBuildable& buildable, USceneComponent& attachParent );

	/** Paints all meshes of the hologram. */
	void ApplyMeshPrimitiveData( const FFactoryCustomizationData& customizationData );
	void DelayApplyPrimitiveData() { ApplyMeshPrimitiveData( mCustomizationData ); }

	// --- Snapping to surfaces, in KRBuildableHologram_Snapping.cpp. The axis is the hologram's own that points out of the surface. ---

	/** Forgets all that the hologram was snapped to in the last frame. */
	void ClearSnapTargets();

	/** Returns whether holograms that are placed freely stand on the grid on top of this actor. */
	static bool IsFloor( const AActor* actor );

	/** Moves a location onto the grid on top of a floor, and turns the hologram by whole steps from the floor's yaw. */
	void SnapToFloor( AKRBuildable* floor, FVector& location, FRotator& rotation );

	/** Moves a location onto the grid within one face of a foundation. localNormal is a unit vector in the foundation's space. */
	void SnapToFoundationSide(
		AKRBuildableFoundation* foundation, const FVector& localNormal, EAxis::Type snapAxis, FVector& location, FRotator& out_rotation );

	/**
	 * Finds the grid point on the side of a wall that hitNormal chooses, and turns the hologram about the wall's normal by angle degrees.
	 * The X of localOffset points out of the face, its Y along the wall and its Z up the face.
	 */
	void SnapToWall( AKRBuildableWall* wall, const FVector& hitNormal, const FVector& hitLocation, EAxis::Type snapAxis, const FVector& localOffset,
		float angle, FVector& out_location, FRotator& out_rotation );

	/** Returns the rotation whose snap axis points along the normal. Its Z axis, or for the snap axis Z its X axis, comes as near to up as it can. */
	static FQuat MakeRotationOnFace( EAxis::Type snapAxis, const FVector& normal, const FVector& up );

	/** Returns the yaw that lies a whole number of rotation steps from baseYaw, and nearest to the scroll rotation. */
	FRotator GetScrollRotationAround( float baseYaw ) const;

	// --- Attachment points, in KRBuildableHologram_Snapping.cpp ---

	/** Chooses one of the hologram's own points that fit the target. Scrolling cycles through them. */
	virtual const FKRAttachmentPoint* SelectCandidateForAttachment(
		const TArray<const FKRAttachmentPoint*>& candidates, AKRBuildable* buildable, const FKRAttachmentPoint& targetPoint, const FHitResult& hitResult );

	/** Finds the transform at which the hologram's own point lies on the target and faces it. */
	virtual void CreateAttachmentPointTransform( FTransform& out_transform, const FHitResult& hitResult, AKRBuildable* buildable,
		const FKRAttachmentPoint& targetPoint, const FKRAttachmentPoint& ownPoint );

	// --- Snapping to clearance boxes, in KRBuildableHologram_ClearanceSnapping.cpp ---

	/** Moves a proposed placement beside the building that the player aims at or stands the hologram against, if there is one. */
	void HandleClearanceSnapping( FVector& location, FRotator& rotation, const FHitResult& hitResult );

	/** Moves a proposed placement against the side of the target's clearance that is nearest to snapPoint. Both need a clearance box. */
	void SnapToClearanceBox( AActor* target, const FVector& snapPoint, FVector& location, FRotator& rotation );

	// --- Guidelines, in KRBuildableHologram_Guidelines.cpp ---

	virtual TArray<UKRFactoryConnectionComponent*> GetRelevantFactoryConnectionsForGuidelines() const { return mCachedFactoryConnectionComponents; }
	virtual TArray<UKRPipeConnectionComponent*> GetRelevantPipeConnectionsForGuidelines() const { return mCachedPipeConnectionComponents; }

	/** Returns whether one of the hologram's connections, moved by the offset, faces another connection along one line. Safe on a worker. */
	bool AreConnectionsAlignedForGuidelines( const UKRConnectionComponent* ownConnection, const UKRConnectionComponent* otherConnection, const FVector& offset,
		float distanceThreshold, float angleThreshold ) const;

	/** Returns whether no building that blocks guidelines stands between two points. Safe on a worker. */
	bool IsClearPathForGuidelines( const FVector& start, const FVector& end, const TArray<AActor*>& ignoredActors ) const;

	/** Chooses the best guideline for a location. */
	FKRHologramGuidelineSnapResult SnapLocationToGuidelines( const FVector& location ) const;
	/** Moves the hologram onto the best guideline, if there is one, and turns it by whole steps from that line. */
	void SnapHologramToGuidelines();
	/** Draws the nearest guideline of each of the hologram's connections, and the nearest centre line. */
	void UpdateGuidelineVisuals( const TArray<FKRHologramGuidelineData>& guidelines );

	/** The steepest floor on which the building may stand, in degrees. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram" )
	float mMaxPlacementFloorAngle = 35.f;

	UPROPERTY()
	TObjectPtr<UKRFactoryLegsComponent> mLegs;

	/** Whether the hologram turns in steps of 45 degrees on a building, and not of 90. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram" )
	bool mUseGradualFoundationRotations = false;

	/** The grid on floors, foundation sides and walls. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram" )
	float mGridSnapSize = 100.f;

	UPROPERTY()
	TObjectPtr<UInstancedStaticMeshComponent> mInstancedGuidelineMeshComponent;

	UPROPERTY()
	FKRHologramGuidelineSnapResult mGuidelineSnapResult;

	UPROPERTY( Replicated, CustomSerialization )
	TObjectPtr<AKRBuildable> mSnappedBuilding;

	/** The building on whose top or under whose bottom the hologram is snapped. */
	UPROPERTY()
	TObjectPtr<AKRBuildable> mSnappedFloor;

	/** The building against whose side the hologram is snapped. */
	UPROPERTY()
	TObjectPtr<AKRBuildable> mSnappedWall;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram" )
	bool mNeedsValidFloor = true;

	/** Whether an aim is valid only where a building has a fitting attachment point. */
	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Attachment Points" )
	bool mMustSnapToAttachmentPoint = false;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Attachment Points" )
	bool mCanSnapWithAttachmentPoints = true;

	UPROPERTY( EditDefaultsOnly, Category = "Hologram|Attachment Points" )
	float mAttachmentPointSnapDistanceThreshold = 500.f;

	UPROPERTY()
	FFactoryCustomizationData mCustomizationData;

	UPROPERTY()
	TSubclassOf<UKRFactoryCustomizationDescriptor_Swatch> mDefaultSwatch;

	// Which markers the free connections get. A subclass sets these in its constructor.
	uint8 mUseConveyorConnectionFrameMesh : 1 = true;
	uint8 mUseConveyorConnectionArrowMesh : 1 = true;
	uint8 mUsePipeConnectionFrameMesh : 1 = true;
	uint8 mUsePipeConnectionArrowMesh : 1 = true;

	uint8 mSkipBuildEffect : 1 = false;

	// The actor's list of components keeps these alive.
	TArray<UKRFactoryConnectionComponent*> mCachedFactoryConnectionComponents;
	TArray<UKRPowerConnectionComponent*> mCachedPowerConnectionComponents;
	TArray<UKRPipeConnectionComponent*> mCachedPipeConnectionComponents;

	/** The normal of the foundation side that the hologram is snapped to, or the direction into the wall. */
	FVector mSnappedDirection = FVector::ZeroVector;

	bool mIsSnappedToClearanceBox = false;

	/** The hologram's own attachment points. */
	TArray<FKRAttachmentPoint> mAttachmentPoints;

	/** The building's point of this frame and of the one before. The building may be gone by the next frame, so they may then only be compared. */
	const FKRAttachmentPoint* mSnappedAttachmentPoint = nullptr;
	const FKRAttachmentPoint* mPreviousSnappedAttachmentPoint = nullptr;

	/** The hologram's own point that lies on mSnappedAttachmentPoint. */
	const FKRAttachmentPoint* mSnappingAttachmentPoint = nullptr;

	bool mDisableGuidelines = false;

	/** Which of the hologram's fitting points is used. */
	int32 mAttachmentCandidateIndex = 0;

private:
	struct FGuidelineSearch;

	AActor* FindDefaultBuildable( const UClass* buildableClass ) const;
	void CreateGuidelineMeshComponent();
	void ShowNearbyGuidelines();

	void CheckOwnEndsForCommingling( const UKRConnectionComponent* start, const UKRConnectionComponent* end );

	bool UsesAttachmentPoints() const { return mCanSnapWithAttachmentPoints && !mAttachmentPoints.IsEmpty(); }
	TArray<const FKRAttachmentPoint*> GetUsableAttachmentPoints( AKRBuildable& buildable, const FHitResult& hitResult ) const;
	TArray<const FKRAttachmentPoint*> GetOwnPointsFitting( const FKRAttachmentPoint& targetPoint ) const;
	bool SnapToAttachmentPoint( AKRBuildable& buildable, const FHitResult& hitResult );

	/** Returns the box around the hologram's clearance boxes, in its own space. */
	FBox GetCombinedClearance( bool skipExcludedForSnapping ) const;
	AKRBuildable* FindAimedClearanceBox( const FHitResult& hitResult, const TArray<AActor*>& ignoredActors, FVector& out_snapPoint ) const;
	AKRBuildable* FindBuildingStoodAgainst( const FVector& location, const FRotator& rotation, const TArray<AActor*>& ignoredActors ) const;

	/** Remembers the lightweight of mSnappedBuilding if that is a temporary. */
	void RememberSnappedLightweight();
	/** Points the snap targets at the present temporary of mSnappedLightweight, if the hologram is locked or past its first step and so may not snap anew. */
	void FindSnappedTemporaryAgain();

	/** The lightweight that the hologram is snapped to. Its temporary may be culled, and then stand in for another one. */
	UPROPERTY()
	FLightweightBuildableInstanceRef mSnappedLightweight;
};
