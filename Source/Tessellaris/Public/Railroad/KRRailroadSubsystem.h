#pragma once

#include "KRSubsystem.h"
#include "Railroad/KRTrackGraph.h"
#include "Save/KRSaveInterface.h"
#include "Templates/SubclassOf.h"
#include "KRRailroadSubsystem.generated.h"

class AKRBuildableRailroadSignal;
class AKRBuildableRailroadSwitchControl;
class AKRTrain;
class AKRTrainScheduler;
struct FRailroadTrackPosition;

/**
 * Owns the railroad of a world: the tracks with their graphs, the stations, the trains and their scheduler. It moves the trains in its tick.
 *
 * Graphs exist on the server only, and are built anew in every session. A client knows the tracks, the trains and the stations.
 */
UCLASS()
class TESSELLARIS_API AKRRailroadSubsystem : public AKRSubsystem, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	AKRRailroadSubsystem();

	static AKRRailroadSubsystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Subsystem", meta=(WorldContext="worldContext") )
	static AKRRailroadSubsystem* Get( const UObject* worldContext );

	/** Initialises the subsystem. Called once, before play begins. */
	void Init();

	// AActor
	void GetLifetimeReplicatedProps( TArray<FLifetimeProperty>& OutLifetimeProps ) const override;
	void Serialize( FArchive& ar ) override;
	void Tick( float deltaTime ) override;

	// IKRSaveInterface
	void PreSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostSaveGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PreLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override {}
	void PostLoadGame_Implementation( int32 saveVersion, int32 gameVersion ) override;
	void GatherDependencies_Implementation( TArray<UObject*>& out_dependentObjects ) override {}
	bool NeedTransform_Implementation() override { return false; }
	bool ShouldSave_Implementation() const override { return true; }

	AKRTrainScheduler* GetTrainScheduler() const { return mTrainScheduler; }

	// --- KRRailroadSubsystem_Tracks.cpp: the registry of tracks, and moving along them ---

	/** Registers a track that begins play. The server also puts it into a graph, and merges the graphs that it connects. */
	void AddTrack( AKRBuildableRailroadTrack* track );
	void RemoveTrack( AKRBuildableRailroadTrack* track );
	/** Returns all tracks in the order in which they began play. */
	const TArray<TWeakObjectPtr<AKRBuildableRailroadTrack>>& GetTracks() const { return mTracks; }

	/**
	 * Moves a position over the joints and switches of the tracks. A negative distance moves it backwards, and it keeps its facing.
	 * Returns false if the line ends first: the position then stops endStop before that end, and out_moved counts only the tracks that it has left.
	 */
	static bool MoveTrackPosition( FRailroadTrackPosition& position, float distance, float& out_moved, float endStop );

	// --- KRRailroadSubsystem_TrackGraphs.cpp. Server only. Graph IDs are never -1, which stands for none. ---

	/** Rebuilds the graphs that may have fallen apart, and updates what depends on the graphs that have changed. The first step of each frame. */
	void TickTrackGraphs( float deltaTime );

	/** Creates an empty graph with its third rail, and returns its ID. */
	int32 CreateTrackGraph();
	/** Adds a track to a graph, or merges the two graphs if the track already belongs to another one. */
	void AddTrackToGraph( AKRBuildableRailroadTrack* track, int32 graphID );
	void RemoveTrackFromGraph( AKRBuildableRailroadTrack* track );
	/** Moves all tracks of the smaller graph to the larger one. */
	void MergeTrackGraphs( int32 first, int32 second );
	void RemoveTrackGraph( int32 graphID );
	/** Moves each part of the graph that is no longer connected with the others into a new graph. The last part keeps the ID. */
	void RebuildTrackGraph( int32 graphID );

	/** Mark a graph for the next call of TickTrackGraphs. They do nothing if it does not exist. */
	void MarkGraphAsChanged( int32 graphID );
	void MarkGraphForFullRebuild( int32 graphID );
	void Debug_MarkAllGraphsAsChanged();
	void Debug_MarkAllGraphsForFullRebuild();

	/** Returns a graph, or null. The pointer is valid until a graph is added or removed. */
	const FTrackGraph* FindTrackGraph( int32 graphID ) const { return mTrackGraphs.Find( graphID ); }
	const TMap<int32, FTrackGraph>& GetTrackGraphs() const { return mTrackGraphs; }

	// --- KRRailroadSubsystem_SignalBlocks.cpp. Server only. ---

	/** Called by each signal when it begins play and when it is removed. The next call of TickTrackGraphs rebuilds the blocks around it. */
	void AddSignal( AKRBuildableRailroadSignal* signal );
	void RemoveSignal( AKRBuildableRailroadSignal* signal );

	/** Replaces all signal blocks of a graph, which drops their reservations. */
	void RebuildSignalBlocks( int32 graphID );

	// --- KRRailroadSubsystem_ThirdRail.cpp. Server only. ---

	/** Return the hidden power connection of a graph, or null. */
	UKRPowerConnectionComponent* GetThirdRailForTrackGraph( int32 graphID ) const;
	UKRPowerConnectionComponent* GetThirdRailForTrack( const AKRBuildableRailroadTrack* track ) const;

	// --- KRRailroadSubsystem_BlockVisualization.cpp: the colours in which the local player sees the signal blocks around him ---

	/** Show the blocks for as long as a requester exists that has not disabled them again. */
	void EnableBlockVisualization( UObject* requester );
	void DisableBlockVisualization( UObject* requester );
	/** Shows the blocks also without a requester. */
	void ToggleBlockVisualizationAlways( bool enabled );
	bool IsBlockVisualizationWanted() const { return mBlockVisualizationAlways || !mBlockVisualizationRequesters.IsEmpty(); }
	void TickBlockVisualization();
	FLinearColor GetBlockVisualizationColor( int32 blockID ) const;

private:
	int32 GenerateUniqueTrackGraphID();
	/** Spreads a new block over the tracks and signals around it, and finds out what is wrong with it. */
	void BuildSignalBlock( const TSharedRef<FKRRailroadSignalBlock>& block, AKRBuildableRailroadSignal& firstSignal );
	/** Updates the signals at the ends of a removed track that no graph knows any more. */
	void UpdateSignalsWithoutTrack( const AKRBuildableRailroadTrack& removedTrack );
	/** Marks all graphs for a rebuild when the interval of the console variable Trains.DebugRebuildGraphInterval has passed. */
	void ForceTrackGraphRebuild( float deltaTime );

	/** How far track ends may lie apart to be joined, for holograms. */
	UPROPERTY( EditDefaultsOnly, Category = "Track" )
	float mConnectDistance = 200.f;

	UPROPERTY( EditDefaultsOnly, Category = "Track" )
	TSubclassOf<AKRBuildableRailroadSwitchControl> mSwitchControlClass;

	/** The class of all trains that the subsystem spawns. */
	UPROPERTY( EditDefaultsOnly, Category = "Train" )
	TSubclassOf<AKRTrain> mTrainClass;

	/** A track whose middle is farther away from the viewer does not show its block. */
	UPROPERTY( EditDefaultsOnly, Category = "Block Visualization" )
	float mBlockVisualizationDistance = 30000.f;

	/** The block with ID 0 has the first colour. */
	UPROPERTY( EditDefaultsOnly, Category = "Block Visualization" )
	TArray<FLinearColor> mBlockVisualizationColors;

	/** Where the search for the next free graph ID begins. */
	int32 mTrackGraphIDCounter = 0;

	/** The seconds until all graphs are rebuilt for a test. */
	float mTimeToForcedRebuild = 0.f;

	TArray<TWeakObjectPtr<AKRBuildableRailroadTrack>> mTracks;

	UPROPERTY()
	TMap<int32, FTrackGraph> mTrackGraphs;

	// TODO(Railroad): mTrainStationIdentifiers, which is saved and replicated.

	UPROPERTY( SaveGame, Replicated )
	TArray<TObjectPtr<AKRTrain>> mTrains;

	UPROPERTY()
	TObjectPtr<AKRTrainScheduler> mTrainScheduler;

	TArray<TWeakObjectPtr<UObject>> mBlockVisualizationRequesters;
	bool mBlockVisualizationAlways = false;
};
