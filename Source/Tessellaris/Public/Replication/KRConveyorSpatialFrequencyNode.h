#pragma once

#include "Math/RandomStream.h"
#include "Replication/KRFrequencyGrid.h"
#include "ReplicationGraph.h"
#include "KRConveyorSpatialFrequencyNode.generated.h"

/** How the period of a frequency cell grows with its distance, for one range of view angles. */
struct FConveyorFrequencyZone
{
	float MaxDot = 1.f; // The zone takes the cells whose direction, dotted with the view direction, is at most this.
	float MinDistPct = 0.f; // The shares of the maximum distance between which the period grows.
	float MaxDistPct = 1.f;
	int32 MinPeriod = 1; // In frames.
	int32 MaxPeriod = 1;
};

/** The state of one frequency cell for one connection. */
struct FConveyorFrequency_SortedCell : FConveyorFrequency_Schedule
{
	/** The actors of one bucket that is due. */
	struct FBucketRange
	{
		int32 StartIndex = 0;
		int32 EndIndex = 0;
		int32 Period = 0;
		int32 BucketIndex = 0;
	};

	FFrequencyGrid2D_Cell* Cell = nullptr; // Null until the cell is first ranked.
	TArray<FBucketRange> BucketRanges; // As of the last visit, the shortest period first.
	bool IsForced = false; // Set for a cell that is new or has changed, until it is visited.
};

/** The frequency cells of one node, ranked for one connection. A cell joins the ranking once it has an actor or the viewer stands in it. */
struct FConveyorFrequency_Ranking
{
	TArray<FConveyorFrequency_SortedCell> ByCellIndex; // Sized once, so that pointers into it stay valid.
	TArray<FConveyorFrequency_SortedCell*> SortedCells; // The most overdue first, and those without a period last.
};

/**
 * One cell of the replication graph's grid of pipelines. A gather hands on all actors of the cell, dormant or not.
 *
 * The node also sorts its actors into a finer frequency grid, and ranks those cells for each connection by a period that follows from the viewer's
 * distance and view direction. The ranking is kept for logs and debug labels; it does not change what is sent.
 */
UCLASS()
class TESSELLARIS_API UKRReplicationGraphNode_ConveyorSpatialFrequency : public UReplicationGraphNode_GridCell
{
	GENERATED_BODY()

public:
	struct FSettings
	{
		TArray<FConveyorFrequencyZone> Zones; // A cell belongs to the first zone that takes it.
		int32 CellsPerSide = 31;
		float MaxDistance = 35000.f; // Cells that are farther from the viewer have no period; 0 for no limit.
		float LowPriorityRate = 2.f; // The short pieces of a cell that is due less often than this in a second have low priority.
		int32 MaxPeriod = 120; // In frames.
	};
	static const FSettings mDefaultSettings;
	/** The node's own settings, or null for mDefaultSettings. */
	const FSettings* mSettings = nullptr;

	void TearDown() override;
	void GatherActorListsForConnection( const FConnectionGatherActorListParameters& params ) override;

	/** Creates the frequency grid. The first actor that is put into the node does so by itself; a second call only logs a warning. */
	void InitializeFrequencyGrid( const FVector2D& center, const FVector2D& size, int32 cellsPerSide );
	/** Returns the frequency grid, or null before it is created. */
	FFrequencyGrid2D* GetFrequencyGrid() const { return mFrequencyGrid.Get(); }

	/** Returns the period of a cell for the nearest of the viewers, in frames, and spreads it over the cell's buckets. 0 means that it is never due. */
	int32 CalcFrequencyForCell( FFrequencyGrid2D_Cell& cell, const FNetViewerArray& viewers, int32 frame, bool isViewerCell ) const;

	/** Returns the ranking of the connection's last gather, or null if it has never gathered this node. */
	const FConveyorFrequency_Ranking* FindRanking( const UNetConnection* connection ) const { return mSortedCellsByConnection.Find( connection ); }
	/** Forgets the ranking of a connection that has closed. */
	void RemoveConnection( const UNetConnection* connection ) { mSortedCellsByConnection.Remove( connection ); }

	/** Labels the buckets of the connection's ranking in the world. */
	void DrawDebug( const UNetConnection* connection ) const;

protected:
	void OnStaticActorPutIntoCell( const FNewReplicatedActorInfo& actorInfo ) override;
	void OnStaticActorRemovedFromCell( const FNewReplicatedActorInfo& actorInfo ) override;

private:
	const FSettings& GetSettings() const { return mSettings ? *mSettings : mDefaultSettings; }
	int32 GetGraphFrame() const;

	/** Returns the period that the zone gives to a cell at this horizontal distance. */
	int32 CalcPeriodInZone( const FConveyorFrequencyZone& zone, double distance ) const;
	void GatherAndRankCellsForViewer( FConveyorFrequency_Ranking& ranking, const FNetViewerArray& viewers, int32 frame );
	/** Visits the cells at the head of the ranking that are due. Returns how many short pieces of low priority they have, if that is logged. */
	int32 VisitDueCells( FConveyorFrequency_Ranking& ranking, UNetReplicationGraphConnection& connectionManager, int32 frame ) const;

	TUniquePtr<FFrequencyGrid2D> mFrequencyGrid;
	TMap<const UNetConnection*, FConveyorFrequency_Ranking> mSortedCellsByConnection;
	/** The replication frame in which the cells' force flags were last cleared. */
	uint32 mLastForceResetFrame = 0;
	/** Spreads the longest periods. The node has a stream of its own, so that the game's random numbers do not depend on where players stand. */
	FRandomStream mRandom{ 0 };
};
