/*
 * Gives the cells of a conveyor grid a replication period in frames, which grows with the distance
 * and depends on where the viewer looks. Static actors put into the node go into a frequency grid
 * that is made with the first of them and shared by the connections. On each gather the cells are
 * given periods, sorted by the frames they have left, and visited until one is not due. Each
 * connection has its own ranking of when cells were last visited, and its entries point into the
 * grid.
 */
#include "Replication/KRConveyorSpatialFrequencyNode.h"

#include "DrawDebugHelpers.h"
#include "Engine/NetConnection.h"
#include "KRLogCategories.h"
#include "Replication/KRReplicationGraph.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRConveyorSpatialFrequencyNode )

namespace
{
	/** The frame rate that turns LowPriorityRate into a period. */
	constexpr float NominalReplicationRate = 30.f;
	/** The periods at the maximum are spread over this many frames below it, so that the far cells are not all due together. */
	constexpr int32 MaxPeriodSpread = 8;
	/** A forced cell ranks as if it were overdue by this many frames more. */
	constexpr int32 ForcedCellHeadStart = 9;

	// The list must not be empty; of viewers equally far away, the first wins.
	const FNetViewer& FindNearestViewer( const FNetViewerArray& viewers, const FVector& location )
	{
		check( !viewers.IsEmpty() );
		const FNetViewer* Nearest = &viewers[ 0 ];
		for( int32 Index = 1; Index < viewers.Num(); ++Index )
		{
			if( FVector::DistSquared( viewers[ Index ].ViewLocation, location ) < FVector::DistSquared( Nearest->ViewLocation, location ) )
			{
				Nearest = &viewers[ Index ];
			}
		}
		return *Nearest;
	}

	/** Updates the schedule of a sorted cell for this frame. */
	void ScheduleSortedCell( FConveyorFrequency_SortedCell& sorted, int32 period, int32 frame )
	{
		// The force is remembered for the connection until VisitDueCells clears it, because the
		// mark on the shared cell can be gone before this connection has had its turn.
		sorted.IsForced |= sorted.Cell->IsForced;
		sorted.SetPeriod( period, frame );
		if( sorted.IsForced )
		{
			sorted.Period = 1;
			// A cell last visited in frame 100 gets -12 in frame 103: 3 frames waited and 9 of
			// head start. This replaces what SetPeriod worked out, even for a cell out of range.
			sorted.FramesTillReplicate = sorted.LastFrame - frame - ForcedCellHeadStart;
		}
	}

	void RebuildBucketRanges( FConveyorFrequency_SortedCell& sorted )
	{
		using FBucketRange = FConveyorFrequency_SortedCell::FBucketRange;
		sorted.BucketRanges.Reset();
		for( int32 Index = 0; Index < sorted.Cell->ZBuckets.Num(); ++Index )
		{
			const FConveyorFrequency_ZBucketNode& Bucket = sorted.Cell->ZBuckets[ Index ];
			if( Bucket.NumActors() > 0 && ( sorted.IsForced || Bucket.IsDue() ) )
			{
				sorted.BucketRanges.Add( { Bucket.StartIndex, Bucket.EndIndex, Bucket.Period, Index } );
			}
		}
		// Periods below 1 rank last: buckets with the periods 4, 0 and 2 are visited in the order
		// 2, 4, 0.
		const auto GetRank = []( const FBucketRange& range ) { return range.Period >= 1 ? range.Period : MAX_int32; };
		sorted.BucketRanges.Sort( [ &GetRank ]( const FBucketRange& a, const FBucketRange& b ) { return GetRank( a ) < GetRank( b ); } );
	}
}

// The zones must stand in rising order of MaxDot, because the first whose limit is not exceeded is
// taken: a dot product of 0.2 falls to the side, and exactly 0 behind. The last limit of 1 catches
// the rest, as the product is clamped.
const UKRReplicationGraphNode_ConveyorSpatialFrequency::FSettings UKRReplicationGraphNode_ConveyorSpatialFrequency::mDefaultSettings = {
	.Zones = {
		{ 0.f, 0.15f, 0.35f, 30, 150 }, // Behind the viewer.
		{ 0.3f, 0.2f, 0.5f, 15, 150 }, // To the side.
		{ 1.f, 0.2f, 0.75f, 6, 150 }, // Ahead.
	},
};

// ---------------------------------------------------------------------------------------------------------------------
// The grid and its actors

void UKRReplicationGraphNode_ConveyorSpatialFrequency::InitializeFrequencyGrid( const FVector2D& center, const FVector2D& size, int32 cellsPerSide )
{
	if( mFrequencyGrid )
	{
		UE_LOG( LogConveyorFrequencyNodes, Warning, TEXT( "ConveyorSpatialFrequency Node attempted to double initialize frequency grid." ) );
		return;
	}
	check( GraphGlobals.IsValid() );
	mFrequencyGrid = MakeUnique<FFrequencyGrid2D>( cellsPerSide, center, size );
}

void UKRReplicationGraphNode_ConveyorSpatialFrequency::TearDown()
{
	Super::TearDown();
	if( !mFrequencyGrid )
	{
		UE_LOG( LogGame, Log, TEXT( "ConveyorSpatialFrequency::TearDown. Skipping Fequency CleanUp NO GRID CREATED" ) );
		return;
	}
	UE_LOG( LogGame, Log, TEXT( "ConveyorSpatialFrequency::TearDown. Num Fequency Cells: %i" ), mFrequencyGrid->FrequencyCells.Num() );
	// The rankings go first, as their entries point to cells of the grid.
	mSortedCellsByConnection.Empty();
	mFrequencyGrid.Reset();
}

int32 UKRReplicationGraphNode_ConveyorSpatialFrequency::GetGraphFrame() const { return int32( GraphGlobals->ReplicationGraph->GetReplicationGraphFrame() ); }

void UKRReplicationGraphNode_ConveyorSpatialFrequency::OnStaticActorPutIntoCell( const FNewReplicatedActorInfo& actorInfo )
{
	if( !mFrequencyGrid )
	{
		// The node also holds the actors around its cell that can be seen from within, so the frequency grid is twice as wide.
		const UReplicationGraphNode_GridSpatialization2D* const Grid = CastChecked<UKRReplicationGraph>( GetOuter() )->mConveyorFrequencyNode;
		const double GridCellSize = Grid->CellSize;
		// The middle of the node's own cell: with a cell size of 1000, no bias and the coordinates
		// ( 2, 3 ) this is ( 2500, 3500 ).
		const FVector2D Center = FVector2D( Coordinates.X + 0.5, Coordinates.Y + 0.5 ) * GridCellSize + Grid->SpatialBias;
		InitializeFrequencyGrid( Center, FVector2D( 2.0 * GridCellSize, 2.0 * GridCellSize ), GetSettings().CellsPerSide );
	}
	mFrequencyGrid->AddActor( actorInfo.Actor, GetGraphFrame() );
}

void UKRReplicationGraphNode_ConveyorSpatialFrequency::OnStaticActorRemovedFromCell( const FNewReplicatedActorInfo& actorInfo )
{
	if( mFrequencyGrid )
	{
		mFrequencyGrid->RemoveActor( actorInfo.Actor, GetGraphFrame() );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Periods

int32 UKRReplicationGraphNode_ConveyorSpatialFrequency::CalcFrequencyForCell(
	FFrequencyGrid2D_Cell& cell, const FNetViewerArray& viewers, int32 frame, bool isViewerCell ) const
{
	// The buckets get no new periods here; RebuildBucketRanges takes those of a forced cell
	// whether they are due or not.
	if( cell.IsForced )
	{
		return 1;
	}
	const FSettings& Settings = GetSettings();
	const FNetViewer& Viewer = FindNearestViewer( viewers, cell.Location );
	const FVector ToCell( cell.Location.X - Viewer.ViewLocation.X, cell.Location.Y - Viewer.ViewLocation.Y, 0.0 );
	const double Distance = ToCell.Size();
	// A MaxDistance of 0 switches the limit off; otherwise a cell beyond it gets 0 instead of a
	// period.
	if( Settings.MaxDistance != 0.f && Distance > Settings.MaxDistance )
	{
		return 0;
	}

	// At the viewer's own position there is no direction to normalize, and the tiny vector gives a
	// product near 0 instead of a division by zero.
	const FVector Direction = Distance > UE_SMALL_NUMBER ? ToCell / Distance : ToCell;
	const double Dot = FMath::Clamp( FVector::DotProduct( Direction, Viewer.ViewDir ), -1.0, 1.0 );
	const FConveyorFrequencyZone* const Zone = Settings.Zones.FindByPredicate( [ Dot ]( const FConveyorFrequencyZone& zone ) { return Dot <= zone.MaxDot; } );
	if( !Zone )
	{
		UE_LOG( LogConveyorFrequencyNodes, Warning,
			TEXT( "UKRReplicationGraphNode_ConveyorFrequencyNode::CalcFrequencyForCell: a cell was not placed in any valid zone. Viewer: %s DotP: %.2f " ),
			Viewer.Connection ? *Viewer.Connection->GetName() : TEXT( "INVALID" ), Dot );
		return 0;
	}
	const int32 Period = CalcPeriodInZone( *Zone, Distance );

	// In a cell that the viewer looks towards, the height that matters is the one at which the view ray passes it.
	const double Rise = !isViewerCell && Dot > 0.0 ? Viewer.ViewDir.Z * Distance / Dot : 0.0;
	// With the view direction ( 0.8, 0, -0.6 ) and a cell 4000 ahead, Dot is 0.8 and Rise is -0.6
	// * 4000 / 0.8 = -3000. A viewer at height 5000 thus looks at 2000 there, and the buckets get
	// their periods around that height.
	cell.SetBucketPeriods( Period, Viewer.ViewLocation.Z + Rise, Settings.MaxPeriod, frame );
	return Period;
}

// The period runs from MinPeriod at MinDistPct to MaxPeriod at MaxDistPct, rounded up. In the zone
// ahead, half of MaxDistance gives a share of 0.3 / 0.55, about 0.545, and so 6 + 79 = 85 frames
// before the cap.
int32 UKRReplicationGraphNode_ConveyorSpatialFrequency::CalcPeriodInZone( const FConveyorFrequencyZone& zone, double distance ) const
{
	const FSettings& Settings = GetSettings();
	const double DistancePct = distance / FMath::Max( Settings.MaxDistance, UE_SMALL_NUMBER );
	const double Share = FMath::Clamp( ( DistancePct - zone.MinDistPct ) / FMath::Max( zone.MaxDistPct - zone.MinDistPct, UE_SMALL_NUMBER ), 0.0, 1.0 );
	const int32 Period = FMath::Max( zone.MinPeriod + FMath::CeilToInt32( ( zone.MaxPeriod - zone.MinPeriod ) * Share ), 0 );
	// A MaxPeriod of 150 gives 142 to 150. The number is drawn on each call, so the period of a
	// far cell can change from one gather to the next.
	return Period < Settings.MaxPeriod ? Period : Settings.MaxPeriod - MaxPeriodSpread + mRandom.RandRange( 0, MaxPeriodSpread );
}

// ---------------------------------------------------------------------------------------------------------------------
// Gathering

void UKRReplicationGraphNode_ConveyorSpatialFrequency::GatherActorListsForConnection( const FConnectionGatherActorListParameters& params )
{
	if( !mFrequencyGrid )
	{
		return;
	}
	const UNetConnection* const Connection = params.ConnectionManager.NetConnection;
	UE_LOG( LogFactoryReplicationGraph, VeryVerbose, TEXT( "--- Start: QueuedBits == %i, SendBuffer.NumBits == %i" ), int32( Connection->QueuedBits ),
		int32( Connection->SendBuffer.GetNumBits() ) );

	const int32 Frame = int32( params.ReplicationFrameNum );
	// The connections share the grid, so the first gather of a frame does the clearing and the
	// others skip it.
	if( params.ReplicationFrameNum > mLastForceResetFrame )
	{
		mFrequencyGrid->ClearForcedBefore( Frame - 1 );
		mLastForceResetFrame = params.ReplicationFrameNum;
	}

	FConveyorFrequency_Ranking& Ranking = mSortedCellsByConnection.FindOrAdd( Connection );
	GatherAndRankCellsForViewer( Ranking, params.Viewers, Frame );
	mFrequencyGrid->PreReplication();
	const int32 NumLowPriority = VisitDueCells( Ranking, params.ConnectionManager, Frame );

	if( ReplicationActorList.Num() > 0 )
	{
		params.OutGatheredReplicationLists.AddReplicationActorList( ReplicationActorList );
	}
	StreamingLevelCollection.Gather( params );
	UE_LOG( LogFactoryReplicationGraph, Verbose, TEXT( "Cell Rep Complete. NumLowPrioritySkipped == %i || NumSkippedWaitingForAck == %i" ), NumLowPriority, 0 );
}

void UKRReplicationGraphNode_ConveyorSpatialFrequency::GatherAndRankCellsForViewer(
	FConveyorFrequency_Ranking& ranking, const FNetViewerArray& viewers, int32 frame )
{
	// Without a viewer there is nothing to measure from, and the ranking stays as it was.
	if( viewers.IsEmpty() )
	{
		return;
	}
	// SortedCells holds pointers into this array, so the number of cells must not change once a
	// ranking exists: a resize could move the entries.
	ranking.ByCellIndex.SetNum( mFrequencyGrid->FrequencyCells.Num() );
	const int32 ViewerCellIndex = mFrequencyGrid->GetCellIndexForLocation( viewers[ 0 ].ViewLocation );
	for( int32 Index = 0; Index < ranking.ByCellIndex.Num(); ++Index )
	{
		FFrequencyGrid2D_Cell& Cell = mFrequencyGrid->FrequencyCells[ Index ];
		FConveyorFrequency_SortedCell& Sorted = ranking.ByCellIndex[ Index ];
		const bool IsViewerCell = Index == ViewerCellIndex;
		// A cell joins when it first has actors or holds the first viewer, and stays even if it is
		// emptied later. It starts forced, so that its first visit takes in all buckets with
		// actors.
		if( !Sorted.Cell )
		{
			if( Cell.Actors.IsEmpty() && !IsViewerCell )
			{
				continue;
			}
			Sorted.Cell = &Cell;
			Sorted.IsForced = true;
			Sorted.Period = 1;
			Sorted.LastFrame = frame;
			ranking.SortedCells.Add( &Sorted );
		}
		if( Cell.IsChanged )
		{
			Cell.RebuildShortPieces();
		}
		const int32 Period = CalcFrequencyForCell( Cell, viewers, frame, IsViewerCell );
		ScheduleSortedCell( Sorted, IsViewerCell ? 1 : Period, frame );
	}

	// Cells with a period come first, the most overdue ahead, which lets VisitDueCells stop at the
	// first cell that is not due.
	ranking.SortedCells.Sort( []( const FConveyorFrequency_SortedCell& a, const FConveyorFrequency_SortedCell& b )
		{ return a.HasPeriod() != b.HasPeriod() ? a.HasPeriod() : a.FramesTillReplicate < b.FramesTillReplicate; } );
}

int32 UKRReplicationGraphNode_ConveyorSpatialFrequency::VisitDueCells(
	FConveyorFrequency_Ranking& ranking, UNetReplicationGraphConnection& connectionManager, int32 frame ) const
{
	const bool ShouldCount = UE_LOG_ACTIVE( LogFactoryReplicationGraph, Verbose );
	// A LowPriorityRate of 2 gives 15 frames: a cell with a period of 16 counts as low priority,
	// one with 15 does not.
	const float LowPriorityPeriod = NominalReplicationRate / GetSettings().LowPriorityRate;
	int32 NumLowPriority = 0;
	for( FConveyorFrequency_SortedCell* Sorted : ranking.SortedCells )
	{
		if( !Sorted->IsDue() )
		{
			UE_LOG( LogFactoryReplicationGraph, Verbose, TEXT( "Breaking out of Cell Replication. NumCells Replicated == %i" ), 0 );
			break;
		}
		RebuildBucketRanges( *Sorted );
		const bool CountsShortPieces = ShouldCount && float( Sorted->Period ) > LowPriorityPeriod;
		for( const FConveyorFrequency_SortedCell::FBucketRange& Range : Sorted->BucketRanges )
		{
			// EndIndex is exclusive: a range from 3 to 5 covers the actors 3 and 4.
			for( int32 Index = Range.StartIndex; Index < Range.EndIndex; ++Index )
			{
				AActor* const Actor = Sorted->Cell->Actors[ Index ];
				connectionManager.ActorInfoMap.FindOrAdd( Actor );
				NumLowPriority += CountsShortPieces && Sorted->Cell->ShortPieces.Contains( Actor ) ? 1 : 0;
			}
		}
		// The cell has had its turn, and waits for its period again.
		Sorted->IsForced = false;
		Sorted->LastFrame = frame;
	}
	return NumLowPriority;
}

void UKRReplicationGraphNode_ConveyorSpatialFrequency::DrawDebug( const UNetConnection* connection ) const
{
	const FConveyorFrequency_Ranking* const Ranking = FindRanking( connection );
	if( !Ranking )
	{
		return;
	}
	UE_LOG( LogConveyorFrequencyNodes, Log, TEXT( "Num Sorted Cells to Draw: %i" ), Ranking->SortedCells.Num() );

	// The colours go from the shortest period to the longest.
	const FColor Palette[] = { FColor::Green, FColor::Emerald, FColor::Blue, FColor::Yellow, FColor::Orange, FColor::Red, FColor::Purple, FColor::Black };
	const int32 LastColor = int32( UE_ARRAY_COUNT( Palette ) ) - 1;
	const int32 MaxPeriod = GetSettings().MaxPeriod;
	for( const FConveyorFrequency_SortedCell* Sorted : Ranking->SortedCells )
	{
		if( !Sorted->HasPeriod() || Sorted->Period > MaxPeriod )
		{
			continue;
		}
		const FFrequencyGrid2D_Cell& Cell = *Sorted->Cell;
		for( int32 Index = 0; Index < Cell.ZBuckets.Num(); ++Index )
		{
			const FConveyorFrequency_ZBucketNode& Bucket = Cell.ZBuckets[ Index ];
			if( Bucket.NumActors() == 0 )
			{
				continue;
			}
			const FString Label = FString::Printf( TEXT( "-- ZBucket[%i] --\n-Num: %i\n-Force?= %d | %d\n-Period: %i\n-FramesTill: %i" ), Index,
				Bucket.NumActors(), int32( Sorted->IsForced ), int32( Cell.IsForced ), Bucket.Period, Bucket.FramesTillReplicate );
			// Empty buckets were skipped above, so StartIndex is valid; the first actor gives the
			// height of the label.
			const FVector Location( Cell.Location.X, Cell.Location.Y, Cell.Actors[ Bucket.StartIndex ]->GetActorLocation().Z );
			DrawDebugString( GetWorld(), Location, Label );
			// With a MaxPeriod of 150, a period of 6 gives index 0, 75 gives 3 and 150 gives 7.
			// Min keeps a longer bucket period within the palette.
			DrawDebugSphere( GetWorld(), Location, 100.f, 8, Palette[ FMath::Min( Bucket.Period * LastColor / MaxPeriod, LastColor ) ] );
		}
	}
}
