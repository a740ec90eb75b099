#pragma once

#include "Buildables/KRBuildable.h"
#include "Buildables/KRSplineBuildableInterface.h"
#include "Railroad/KRRailroadTrackPosition.h"

#include "KRBuildableRailroadTrack.generated.h"

class AKRRailroadVehicle;
class UKRPowerConnectionComponent;
class UKRRailroadTrackConnectionComponent;
class USplineMeshComponent;
struct FKRRailroadSignalBlock;

/**
 * A piece of railroad track, from its connection 0 at the first spline point to its connection 1 at the last.
 *
 * A track stands unrotated. Set its spline points before it begins play; its shape never changes afterwards, and Split replaces the actor.
 * Tracks that cross without being joined are recorded as overlapping; they belong to one track graph and share a signal block.
 */
UCLASS( Abstract )
class TESSELLARIS_API AKRBuildableRailroadTrack : public AKRBuildable, public IKRSplineBuildableInterface
{
	GENERATED_BODY()

public:
	AKRBuildableRailroadTrack();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void BeginPlay() override;
	void Destroyed() override;

	// AKRBuildable
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void PostSerializedFromBlueprint( bool isBlueprintWorld = false ) override;
	bool CanDismantle_Implementation() const override;
	bool SupportsDismantleDisqualifiers_Implementation() const override { return true; }
	void GetDismantleDependencies_Implementation( TArray<AActor*>& out_dismantleDependencies ) const override;
	void GetDismantleDisqualifiers_Implementation(
		TArray<TSubclassOf<UKRConstructDisqualifier>>& out_dismantleDisqualifiers, const TArray<AActor*>& allSelectedActors ) const override;
	void Dismantle_Implementation() override;
	int32 GetDismantleRefundReturnsMultiplier() const override { return GetCostMultiplierForLength( mLength, mMeshLength ); }
	void GetClearanceData_Implementation( TArray<FKRClearanceData>& out_data ) const override;
	bool ShouldBlockGuidelinePathForHologram( const AKRHologram* hologram ) const override { return false; }
	bool DoesContainLightweightInstances_Native() const override { return mMesh != nullptr; }
	TArray<FInstanceData> GetActorLightweightInstanceData_Implementation() const override;

	// IKRSplineBuildableInterface
	UKRConnectionComponent* GetSplineConnection0() const override;
	UKRConnectionComponent* GetSplineConnection1() const override;
	const TArray<FSplinePointData>& GetSplinePointData() const override { return mSplineData; }
	TArray<FSplinePointData>* GetMutableSplinePointData() override { return &mSplineData; }
	float GetMeshLength() const override { return mMeshLength; }
	UStaticMesh* GetSplineMesh() const override { return mMesh; }
	USplineComponent* GetSplineComponent() const override { return mSplineComponent; }

	// --- Shape ---

	/** Returns the length of the spline, once the track has begun play. */
	UFUNCTION( BlueprintPure, Category = "Track" )
	float GetLength() const { return mLength; }

	/** Returns the connection at the start of the spline for 0, and the one at its end for 1. */
	UKRRailroadTrackConnectionComponent* GetConnection( int32 index ) const { return mConnections[ index ]; }

	/** Returns whether the track is a part of a train platform, which says so on each machine. */
	bool IsOwnedByPlatform() const { return mIsOwnedByPlatform; }
	void SetIsOwnedByPlatform( bool isOwned ) { mIsOwnedByPlatform = isOwned; }

	/**
	 * Builds the spline from its points, and places and registers the connections at its ends, facing out of the track.
	 * BeginPlay does this too; a track that must be joined before it begins play needs it earlier.
	 */
	void SetupConnections();
	/** Moves the actor's rotation into the spline points. */
	void UnrotateForBlueprintPlaced();

	/** Returns the position on this track that is nearest to a location. It faces towards the end of the spline. */
	FRailroadTrackPosition FindTrackPositionClosestToWorldLocation( const FVector& worldLocation );
	/** Gives the world location and the unit direction of the spline at a distance. */
	void GetWorldLocationAndDirectionAtDistance( float distance, FVector& out_location, FVector& out_direction ) const;
	/** Does the same for a position, whose facing it applies. The position is evaluated on this track, whatever track it names; both are zero if it names none. */
	void GetWorldLocationAndDirectionAtPosition( const FRailroadTrackPosition& position, FVector& out_location, FVector& out_direction ) const;

	/**
	 * Replaces a track by two new ones that meet at the offset. Joints, levers, signals and vehicles move to the new tracks, and the old one is dismantled.
	 * Returns nothing and changes nothing if the offset does not lie on the track, or at its very start, or if the track is a platform's. Server only.
	 */
	static TArray<AKRBuildableRailroadTrack*> Split( AKRBuildableRailroadTrack* track, float offset, bool connectNewTracks );

	/** Appends a soft clearance box for each straight stretch up to maxDistance. A negative maxDistance means the whole spline. */
	static void CreateClearanceData( const USplineComponent* splineComponent, const TArray<FSplinePointData>& splinePoints, const FTransform& transform,
		TArray<FKRClearanceData>& out_clearanceData, float maxDistance = -1.f );

	// --- The track's graph and the tracks that cross it. Server only. ---

	/** Returns the ID of the track's graph, or -1. */
	int32 GetTrackGraphID() const { return mTrackGraphID; }
	/** Called only by the railroad subsystem. */
	void SetTrackGraphID( int32 id ) { mTrackGraphID = id; }
	/** The place in the list of the graph's tracks. It is right only while the railroad subsystem rebuilds the graph. */
	int32 GetIndexInGraph() const { return mIndexInGraph; }
	void SetIndexInGraph( int32 index ) { mIndexInGraph = index; }
	/** Returns the third rail of the track's graph; null on a client. */
	UKRPowerConnectionComponent* GetThirdRail() const;

	/** Finds the tracks that touch this one without being joined to it, and lists them on both sides. Returns whether there are any. */
	bool UpdateOverlappingTracks();
	void AddOverlappingTrack( AKRBuildableRailroadTrack* track );
	TArray<AKRBuildableRailroadTrack*> GetOverlappingTracks();

	// --- Vehicles ---

	/** Called by a vehicle when it comes onto this track, and when it leaves it for another. */
	void OnVehicleEntered( AKRRailroadVehicle* vehicle );
	void OnVehicleExited( AKRRailroadVehicle* vehicle );
	/** Returns the vehicles whose track position lies on this track. */
	const TSet<TObjectPtr<AKRRailroadVehicle>>& GetVehicles() const { return mVehicles; }
	/** Returns whether a vehicle keeps the track from being dismantled. One that is being dismantled itself no longer does, though it takes a moment to go. */
	bool HasStandingVehicles() const;
	/** Returns whether the centre of a vehicle on this track is nearer than the distance to one of the track's own ends. */
	bool IsConnectionOccupied( const UKRRailroadTrackConnectionComponent* connection, float distance ) const;

	// --- The signal block, in KRBuildableRailroadTrack_SignalBlock.cpp ---

	/** Moves the track with its vehicles into another block. Called only by the railroad subsystem. */
	void SetSignalBlock( const TWeakPtr<FKRRailroadSignalBlock>& block );
	/** Returns the block to which the server has assigned the track; empty if there is none. */
	const TWeakPtr<FKRRailroadSignalBlock>& GetSignalBlock() const { return mSignalBlock; }
	/** Returns the ID of that block, also on clients. */
	int32 GetSignalBlockID() const { return mSignalBlockID; }

	/** Lay a row of meshes in the colour of the block along the track, and remove them. The railroad subsystem decides which tracks show it. */
	void ShowBlockVisualization();
	void StopBlockVisualization();
	bool IsBlockVisualizationShown() const { return !mBlockVisualizationComponents.IsEmpty(); }

protected:
	FBox CalculateBounds() const override { return GetComponentsBoundingBox( false, false ); }

	UFUNCTION()
	void OnRep_SignalBlockID();

	/** The rail mesh that is repeated along the spline. */
	UPROPERTY( EditDefaultsOnly, Category = "Track" )
	TObjectPtr<UStaticMesh> mMesh;

	/** The length of one piece of the mesh. A track costs its recipe once for each such length. */
	UPROPERTY( EditDefaultsOnly, Category = "Track" )
	float mMeshLength = 0.f;

	UPROPERTY( VisibleAnywhere, Category = "Track" )
	TObjectPtr<USplineComponent> mSplineComponent;

	/** The points of the spline, in the actor's space. */
	UPROPERTY( SaveGame, Replicated )
	TArray<FSplinePointData> mSplineData;

	UPROPERTY( VisibleAnywhere, Category = "Track" )
	TObjectPtr<UKRRailroadTrackConnectionComponent> mConnections[ 2 ];

	UPROPERTY( EditDefaultsOnly, Category = "Track" )
	bool mIsOwnedByPlatform = false;

	/** The mesh that is stretched along the track to show its signal block. */
	UPROPERTY( EditDefaultsOnly, Category = "Block Visualization" )
	TObjectPtr<UStaticMesh> mBlockVisualizationMesh;

	/** The first of the three custom primitive data floats that receive the colour of the block. */
	UPROPERTY( EditDefaultsOnly, Category = "Block Visualization" )
	int32 mBlockVisualizationColorDataStartIndex = 0;

private:
	/** Drops the overlapping tracks that have been destroyed since. */
	void RemoveStaleOverlappingTracks();
	/** Takes the track off the signals at its ends, so that they neither save nor show a track that has been dismantled. Does nothing on a client. */
	void LeaveSignals();
	void AddBlockVisualizationSegment( float start, float length );
	void UpdateBlockVisualizationColor();

	int32 mTrackGraphID = INDEX_NONE;
	int32 mIndexInGraph = INDEX_NONE;
	float mLength = 0.f;

	UPROPERTY()
	TArray<TObjectPtr<AKRBuildableRailroadTrack>> mOverlappingTracks;

	UPROPERTY()
	TSet<TObjectPtr<AKRRailroadVehicle>> mVehicles;

	TWeakPtr<FKRRailroadSignalBlock> mSignalBlock;

	UPROPERTY( ReplicatedUsing=OnRep_SignalBlockID )
	int32 mSignalBlockID = 0;

	/** The meshes that show the block now; empty while it is not shown. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<USplineMeshComponent>> mBlockVisualizationComponents;

	/** Generated when it is first asked for. */
	mutable TArray<FKRClearanceData> mCachedClearanceData;
};
