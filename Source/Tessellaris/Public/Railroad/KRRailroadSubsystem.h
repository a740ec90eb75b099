#pragma once

#include "KRSubsystem.h"
#include "Railroad/KRTrackGraph.h"
#include "Railroad/KRTrainSimulation.h"
#include "Save/KRSaveInterface.h"
#include "Templates/SubclassOf.h"
#include "KRRailroadSubsystem.generated.h"

class AKRBuildableRailroadSignal;
class AKRBuildableRailroadStation;
class AKRBuildableRailroadSwitchControl;
class AKRBuildableTrainPlatform;
class AKRRailroadVehicle;
class AKRTrain;
class AKRTrainScheduler;
class AKRTrainStationIdentifier;
class FDebugDisplayInfo;
class UCanvas;
struct FKRRailroadBlockReservation;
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
	void BeginPlay() override;
	void EndPlay( const EEndPlayReason::Type endPlayReason ) override;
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

	/** Draws the categories Stations, Trains, Tracks, TrainSignals, TrainScheduler and TrainReservations that are switched on. */
	void DisplayDebug( UCanvas* canvas, const FDebugDisplayInfo& debugDisplay, float& YL, float& YPos ) override;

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

	/** Replaces all signal blocks of a graph. The trains have no reservations there until RestoreReservations is called. */
	void RebuildSignalBlocks( int32 graphID );

	// --- KRRailroadSubsystem_ThirdRail.cpp. Server only. ---

	/** Return the hidden power connection of a graph, or null. */
	UKRPowerConnectionComponent* GetThirdRailForTrackGraph( int32 graphID ) const;
	UKRPowerConnectionComponent* GetThirdRailForTrack( const AKRBuildableRailroadTrack* track ) const;
	/** Joins a platform to the third rail of its track, and parts it from any other. Does nothing while the track belongs to no graph. */
	void UpdatePlatformPowerConnection( const AKRBuildableTrainPlatform& platform );
	/** Does so for all platforms on a graph. */
	void UpdatePlatformPowerConnections( const FTrackGraph& graph );

	// --- KRRailroadSubsystem_Stations.cpp. Server only, but for the queries. ---

	/** Gives a station that begins play a name, or finds the one that it was saved with. */
	void AddTrainStation( AKRBuildableRailroadStation* station );
	/** Takes over the graph of the station's track. */
	void UpdateTrainStation( AKRBuildableRailroadStation* station );
	/** Forgets a station, and removes it from all time tables. */
	void RemoveTrainStation( AKRBuildableRailroadStation* station );

	/** Appends the stations on a track graph. */
	UFUNCTION( BlueprintCallable, Category = "Train Stations" )
	void GetTrainStations( int32 trackID, TArray<AKRTrainStationIdentifier*>& out_stations ) const;
	UFUNCTION( BlueprintCallable, Category = "Train Stations" )
	void GetAllTrainStations( TArray<AKRTrainStationIdentifier*>& out_stations ) const { out_stations = mTrainStationIdentifiers; }

	/** Returns whether no station has the name yet, whatever its case. */
	bool IsStationNameAvailable( const FString& name ) const;
	/** Returns a name for a new station. The first station of a world always gets the same one. */
	FText GenerateStationName() const;

	// --- KRRailroadSubsystem_BlockVisualization.cpp: the colours in which the local player sees the signal blocks around him ---

	/** Show the blocks for as long as a requester exists that has not disabled them again. */
	void EnableBlockVisualization( UObject* requester );
	void DisableBlockVisualization( UObject* requester );
	/** Shows the blocks also without a requester. */
	void ToggleBlockVisualizationAlways( bool enabled );
	bool IsBlockVisualizationWanted() const { return mBlockVisualizationAlways || !mBlockVisualizationRequesters.IsEmpty(); }
	void TickBlockVisualization();
	FLinearColor GetBlockVisualizationColor( int32 blockID ) const;

	// --- KRRailroadSubsystem_Trains.cpp: the registry of trains. Server only, but for the queries. ---

	/** Gives a vehicle that begins play a train, together with those that are coupled to it. If it has one, updates that. */
	void AddRailroadVehicle( AKRRailroadVehicle* vehicle );
	/** Takes a vehicle out of its train. The parts in front of it and behind it drive on as trains of their own. */
	void RemoveRailroadVehicle( AKRRailroadVehicle* vehicle );
	/** Spawns a train for a vehicle without one, and for those that are coupled to it. The caller lists the train. */
	AKRTrain* CreateTrain( AKRRailroadVehicle* vehicle ) const;
	void RemoveTrain( AKRTrain* train );

	/** Appends the trains on a track graph. */
	UFUNCTION( BlueprintCallable, Category = "Trains" )
	void GetTrains( int32 trackID, TArray<AKRTrain*>& out_trains ) const;
	/** Returns all trains. A client that is joining leaves out those that have not arrived yet. */
	UFUNCTION( BlueprintCallable, Category = "Trains" )
	void GetAllTrains( TArray<AKRTrain*>& out_trains ) const;
	/** Sorts trains by name, whatever its case. */
	UFUNCTION( BlueprintCallable, Category = "Trains" )
	void SortTrains( UPARAM( ref ) TArray<AKRTrain*>& trains ) const;

	/** Removes the stops at stations that are gone. */
	void PurgeInvalidStationsFromTimeTables();

	/** Couples two vehicles where they face each other, and makes the other's whole train a part of the parent's. If it cannot, logs why. */
	void CoupleTrains( AKRRailroadVehicle* parent, AKRRailroadVehicle* other );
	/** Cuts a train between two neighbours, of which the first is nearer to the train's first vehicle. If it cannot, logs why. */
	void DecoupleTrains( AKRRailroadVehicle* first, AKRRailroadVehicle* second, EDecouplingPolicy policy );

	// --- KRRailroadSubsystem_Collisions.cpp ---

	/**
	 * Returns whether a new vehicle of this length would touch no other one, neither on its own track nor on one beside it. Trains that touch cannot leave. It may
	 * touch the neighbour, to which it will be coupled. The neighbour may be null.
	 */
	bool HasRoomForVehicle( const FRailroadTrackPosition& position, float length, const AKRRailroadVehicle* neighbour ) const;

	// --- KRRailroadSubsystem_Movement.cpp. Clients run the same simulation, and steer it towards the server's. ---

	/** Lists what there is to move, and moves the inputs of all locomotives on. Called once in each frame. */
	void PreTickTrainMovement( float deltaTime );
	/** Moves all trains by one step, which must be longer than 0. */
	void TickTrainMovement( float deltaTime );
	/** Resolves collisions, and hands the clients their snapshots. Server only. */
	void PostTickTrainMovement();
	void UpdateSimulationData( AKRTrain* train );

	// --- KRRailroadSubsystem_Collisions.cpp ---

	/**
	 * Sweeps a vehicle along the track against another one. Returns the fraction of the move at which they touch: 0 if they touch from the start, and 1
	 * if they never do. Extents are half the length and the radius; the direction is 1 for a move forwards, and -1 for one backwards.
	 */
	static float SweepRailroadPositions( const FVector2f& extents, const FRailroadTrackPosition& start, float direction, const FRailroadTrackPosition& end,
		const FVector2f& otherExtents, const FRailroadTrackPosition& otherPosition );
	/** Returns the first vehicle of another train that a moving vehicle touches, and the fraction of the move at which it does; null and 1 if there is none. */
	AKRRailroadVehicle* SolveVehicleCollisions( const AKRTrain& train, const AKRRailroadVehicle& vehicle, const FRailroadTrackPosition& from,
		const FRailroadTrackPosition& to, float distance, float& out_fraction ) const;
	/** Stops two trains that have run into each other. Above a closing speed, they will derail. */
	void OnVehiclesTouched( AKRTrain& train, AKRRailroadVehicle& vehicle, AKRRailroadVehicle& hitVehicle, float fraction );
	/** Derails the trains that have collided, as soon as the world around them is there. Server only. */
	void TickPendingCollisions();

	/** Called on the server when two trains have collided so hard that they will derail. */
	UFUNCTION( BlueprintImplementableEvent, Category = "Trains" )
	void OnTrainsCollided( AKRTrain* first, AKRTrain* second );

private:
	void DrawDebugSignalBlocks() const;
	void DrawDebugReservations() const;

	void InitializeStationNames();

	AKRTrain* SpawnTrain() const;
	/** Joins the trains whose track belongs to another graph now to the third rail of that. */
	void UpdateGraphsOfTrains();
	void DriveTrains( float deltaTime );
	void SumForces( FTrainSimulationData& data, float deltaTime ) const;
	/** Applies the forces to the train, and returns the velocity at which its vehicles move in this step. */
	float MoveTrainBody( AKRTrain& train, float deltaTime ) const;
	/** Blends a client's train towards the server's. Returns the velocity that corrects its place. */
	float SteerTowardsServer( AKRTrain& train, float deltaTime ) const;
	bool IsWorldStreamedIn( const FVector& location ) const;

	void RepairStationsAfterLoad();
	/** Destroys the identifiers that neither the registry nor a time table names. In older saves, a station that was copied from a blueprint has two. */
	void DestroySurplusIdentifiers();
	/** Removes the couplers that the partner does not confirm, and opens trains that are coupled to their own tail. */
	void RepairCouplersAfterLoad();
	/** Removes trains without vehicles and second trains for the same vehicles, and gives all vehicles their trains. */
	void RepairTrainsAfterLoad();
	void ReplaceTrainsOfOldClass();

	int32 GenerateUniqueTrackGraphID();
	/** Moves each part of a graph but the last into a new graph. The function returns the index of the first track in a track's part. */
	void BreakOutParts( int32 graphID, TFunctionRef<int32( int32 )> findFirstOfPart );
	/** Spreads a new block over the tracks and signals around it, and finds out what is wrong with it. */
	void BuildSignalBlock( const TSharedRef<FKRRailroadSignalBlock>& block, AKRBuildableRailroadSignal& firstSignal );
	/** Drops the signal blocks of a graph, but keeps their reservations for RestoreReservations. */
	void DropSignalBlocks( FTrackGraph& graph );
	/** Gives new IDs to the blocks that have none, and to those that would have the colour of a neighbour. A player must see where a block ends. */
	void NumberNewSignalBlocks( const FTrackGraph& graph, TSet<int32>& usedIDs );
	/** Hands the reservations of dropped blocks over to those that have taken their place, so that no signal closes in front of a train that can pass it. */
	void RestoreReservations();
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

	/** The distance from the server's place beyond which a client's train jumps there. */
	UPROPERTY( EditDefaultsOnly, Category = "Train" )
	float mClientSimulationResetDistance = 3000.f;

	/** How fast a client's train takes over the server's velocity and place, for each second. */
	static constexpr float mClientVelocityBlendRate = 0.5f;
	static constexpr float mClientPositionCorrectionGain = 0.8f;

	/** Where the search for the next free graph ID begins. */
	int32 mTrackGraphIDCounter = 0;

	/** The seconds until all graphs are rebuilt for a test. */
	float mTimeToForcedRebuild = 0.f;

	/** The names that new stations get first. */
	TArray<FString> mStationNames;

	TArray<TWeakObjectPtr<AKRBuildableRailroadTrack>> mTracks;

	UPROPERTY()
	TMap<int32, FTrackGraph> mTrackGraphs;

	TArray<TSharedPtr<FKRRailroadBlockReservation>> mReservationsOfDroppedBlocks;

	/** The third rails of the save. They go as soon as the trains and stations have joined those of the new graphs. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UKRPowerConnectionComponent>> mLoadedThirdRails;

	UPROPERTY( SaveGame, Replicated )
	TArray<TObjectPtr<AKRTrainStationIdentifier>> mTrainStationIdentifiers;

	UPROPERTY( SaveGame, Replicated )
	TArray<TObjectPtr<AKRTrain>> mTrains;

	TArray<FPendingTrainCollisionEvent> mPendingCollisions;

	UPROPERTY()
	TObjectPtr<AKRTrainScheduler> mTrainScheduler;

	TArray<TWeakObjectPtr<UObject>> mBlockVisualizationRequesters;
	bool mBlockVisualizationAlways = false;
};
