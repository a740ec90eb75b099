#pragma once

#include "Hologram/KRSplineHologram.h"

#include "KRRailroadTrackHologram.generated.h"

class AKRRailroadSwitchControlHologram;
class UKRRailroadTrackConnectionComponent;
class UKRTrainPlatformConnection;

/** Track connections that lie at one place and face the same way. They are not reflected, so a construct message carries none of them. */
USTRUCT()
struct TESSELLARIS_API FConnectionComponentArrayWrapper
{
	GENERATED_BODY()

	TArray<TWeakObjectPtr<UKRRailroadTrackConnectionComponent>> Connections;
};

/**
 * The preview of a railroad track.
 *
 * The first click fixes its start and the second its end. An end near the end of another track continues that one, and makes it a switch if it is joined
 * already. A new switch gets a lever, which is a child hologram. The hologram stands at the start and is never rotated.
 *
 * The track of a train platform is a child of the platform's hologram, which lays it. It has no limits and gets no levers.
 *
 * In all arrays of two, 0 is the start and 1 the end.
 */
UCLASS()
class TESSELLARIS_API AKRRailroadTrackHologram : public AKRSplineHologram
{
	GENERATED_BODY()

public:
	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;

	// AKRHologram
	void SpawnChildren( AActor* hologramOwner, FVector spawnLocation, APawn* hologramInstigator ) override;
	void PreHologramPlacement( const FHitResult& hitResult ) override;
	void SetHologramLocationAndRotation( const FHitResult& hitResult ) override;
	bool DoMultiStepPlacement( bool isInputFromARelease ) override;
	int32 GetBaseCostMultiplier() const override;
	void GetIgnoredClearanceActors( TArray<AActor*>& out_ignoredActors ) const override;
	/** Also snaps the ends to what lies there on the server, whatever the message says. */
	void PostConstructMessageDeserialization() override;

	/** Returns the connections of other tracks that the ends are snapped to. */
	TArray<UKRRailroadTrackConnectionComponent*> GetSnappedConnectionComponents() const;

	/** Lays the track of a platform from its first connection to its second, both of which face into the platform. */
	void SetLocationAndRotationFromPlatformConnections( const UKRTrainPlatformConnection* first, const UKRTrainPlatformConnection* second );

	/** Returns whether the track, seen from above, bends nowhere too tightly. */
	bool ValidateCurvature() const;
	/** Returns whether the track is not too steep at its start, its middle and its end. */
	bool ValidateGrade() const;

	/** Routes the spline between two points in the world. No step of the placement uses it. */
	void AutoRouteSpline( const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal );

protected:
	// AKRHologram
	TSubclassOf<AKRHologram> GetAllowedChildClass( FName childName ) const override;
	void LimitConstructMessageValues() override;
	void CheckValidPlacement() override;
	USceneComponent* SetupComponent(
		USceneComponent* attachParent, UActorComponent* componentTemplate, const FName& componentName, const FName& attachSocketName ) override;

	// AKRBuildableHologram
	void CheckValidFloor() override {}
	void CheckBlueprintCommingling() override;
	/** Before the first click, the hologram only shows where a track would begin. A short track that begins at the same joint may look just like that. */
	bool IsAlreadyBuilt() const override { return IsPastFirstStep() && Super::IsAlreadyBuilt(); }
	void ConfigureActor( AKRBuildable* inBuildable ) const override;
	/** Joins the track to the snapped connections, before it begins play. */
	void ConfigureComponents( AKRBuildable* inBuildable ) const override;

	// AKRSplineHologram
	void UpdateSplineComponent() override;
	void UpdateClearanceData() override;

	/** The recipe of the levers. Without one, switches get none. */
	UPROPERTY( EditDefaultsOnly, Category = "Track" )
	TSubclassOf<UKRRecipe> mDefaultSwitchControlRecipe;

	/** The length of the track's mesh takes the place of this when the hologram begins play. */
	UPROPERTY( EditDefaultsOnly, Category = "Track" )
	float mMinLength = 0.f;

	/** This also limits the tangents, so that no aim makes the preview grow without end. */
	UPROPERTY( EditDefaultsOnly, Category = "Track" )
	float mMaxLength = 10000.f;

	/** The hologram is stricter than these two by 100 units and by one degree. */
	UPROPERTY( EditDefaultsOnly, Category = "Track" )
	float mMinBendRadius = 3000.f;

	UPROPERTY( EditDefaultsOnly, Category = "Track" )
	float mMaxGrade = 25.f;

	/** How far an end may lie from the connection of another track to snap to it. */
	UPROPERTY( EditDefaultsOnly, Category = "Track" )
	float mSnapDistance = 500.f;

	/** The hologram's own connections. */
	UPROPERTY()
	TObjectPtr<UKRRailroadTrackConnectionComponent> mConnectionComponents[ 2 ];

	/** The connection that each end is snapped to. */
	UPROPERTY( CustomSerialization )
	TObjectPtr<UKRRailroadTrackConnectionComponent> mSnappedConnectionComponents[ 2 ];

	/** The further connections at the place of the snapped one. */
	UPROPERTY( CustomSerialization )
	FConnectionComponentArrayWrapper mSnappedAdditionalConnectionComponents[ 2 ];

	UPROPERTY()
	TArray<TObjectPtr<USplineMeshComponent>> mSplineMeshes;

	UPROPERTY()
	TObjectPtr<UStaticMesh> mMesh;

	/** The levers of the two ends. One is enabled while its end forms a switch that has none yet. */
	UPROPERTY( Replicated )
	TObjectPtr<AKRRailroadSwitchControlHologram> mSwitchControls[ 2 ];

private:
	/** A place for an end of the track, in the world. The direction points away from the track that the end continues, and into this one. */
	struct FAimedEnd
	{
		FVector Location;
		FVector Direction;
		FVector SurfaceNormal;
	};

	/** Returns whether the hologram of a platform lays the track. No other hologram has a track as its child. */
	bool IsPartOfPlatform() const { return GetParentHologram() != nullptr; }
	/** Returns whether the start is fixed. A track that has arrived in a construct message is complete. */
	bool IsPastFirstStep() const { return mIsPlacedByMessage || mBuildStep != ESplineHologramBuildStep::SHBS_FindStart; }

	/** Returns the connection that an end is snapped to, if its track still stands; otherwise null. */
	UKRRailroadTrackConnectionComponent* GetSnappedConnection( int32 end ) const;

	/** Snaps an end to the connections near its place, and moves it there. Forgets the previous ones if there are none. */
	void TryFindAndSnapToOverlappingConnection( int32 end, FVector& location, FVector& direction );
	/** Snaps an end whose place is fixed to the connections that face in a direction there. Others may have built or dismantled since it was placed. */
	void SnapFixedEnd( int32 end, const FVector& direction );
	/** Stores the connections that an end is snapped to. The first may be null. */
	void SetSnappedConnections( int32 end, UKRRailroadTrackConnectionComponent* snapped, const TArray<UKRRailroadTrackConnectionComponent*>& others );
	/** Refuses an end that is snapped to connections without room for another branch. */
	void CheckRoomForBranch( int32 end );
	/** Enables the lever of an end where that forms a new switch. */
	void TryPlaceSwitchControl( int32 end );
	void FindSwitchControls();

	void PlaceStart( FAimedEnd aim );
	void PlaceEnd( FAimedEnd aim );
	// The three shapes of a track whose end is being placed. All vectors are in the hologram's space.
	void ShapeFromSnappedStart( const FVector& startDirection, FVector end, const TOptional<FVector>& endDirection, const FVector& surfaceNormal );
	void ShapeToSnappedEnd( const FVector& end, const FVector& endDirection );
	void ShapeFreely( const FVector& end, const FVector& surfaceNormal );

	float mMeshLength = 0.f;

	/** The normal of the ground under the start, in the hologram's space. */
	FVector mStartSurfaceNormal = FVector::UpVector;

	/** Whether the placement is that of a construct message. The next aim ends this. */
	bool mIsPlacedByMessage = false;
};
