/*
 * Cuts the tracks of a graph into signal blocks, and carries block IDs and train reservations over
 * from the blocks before. A rebuild drops the old blocks, floods the tracks from each connected
 * signal that has no block yet, numbers the blocks so that neighbours differ in colour if they
 * can, and only then tells the listeners. Reservations of dropped blocks wait in a shared list
 * until RestoreReservations matches them with the new blocks, so it has to run after the rebuild.
 * Adding or removing a signal just marks its graph as changed.
 */
#include "Buildables/KRBuildableRailroadSignal.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "KRLogCategories.h"
#include "Railroad/KRRailroadPath.h"
#include "Railroad/KRRailroadSignalBlock.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRTrain.h"

static TArray<AKRBuildableRailroadSignal*> FindSignalsOfGraph( const FTrackGraph& graph )
{
	// A set, because the same signal can turn up at several connections.
	TSet<AKRBuildableRailroadSignal*> Signals;
	for( const AKRBuildableRailroadTrack* const Track : graph.Tracks )
	{
		for( const int32 End : { 0, 1 } )
		{
			const UKRRailroadTrackConnectionComponent& Connection = *Track->GetConnection( End );
			for( AKRBuildableRailroadSignal* const Signal : { Connection.GetFacingSignal(), Connection.GetTrailingSignal() } )
			{
				if( Signal )
				{
					Signals.Add( Signal );
				}
			}
		}
	}
	return Signals.Array();
}

/** Returns the colours, as remainders of the block IDs, of the blocks that border on the one with these tracks. */
static TSet<int32> FindColorsOfNeighbours( const TArray<AKRBuildableRailroadTrack*>& tracks, int32 numColors )
{
	TSet<int32> Colors;
	for( const AKRBuildableRailroadTrack* const Track : tracks )
	{
		for( const int32 End : { 0, 1 } )
		{
			for( const UKRRailroadTrackConnectionComponent* const Joined : Track->GetConnection( End )->GetConnections() )
			{
				const TSharedPtr<FKRRailroadSignalBlock> Block = IsValid( Joined ) ? Joined->GetSignalBlock().Pin() : nullptr;
				// A neighbour that has no ID yet is skipped. It will avoid this block's colour
				// when its own turn comes.
				if( Block && Block != Track->GetSignalBlock().Pin() && Block->GetBlockID() != INDEX_NONE )
				{
					Colors.Add( Block->GetBlockID() % numColors );
				}
			}
		}
	}
	return Colors;
}

void AKRRailroadSubsystem::RebuildSignalBlocks( int32 graphID )
{
	FTrackGraph& Graph = mTrackGraphs.FindChecked( graphID );
	UE_LOG( LogRailroad, Log, TEXT( "RebuildSignalBlocks, rebuilding signal blocks in graph '%i' with %i tracks and %i blocks." ), graphID, Graph.Tracks.Num(),
		Graph.SignalBlocks.Num() );

	// This has to come first. BuildSignalBlock takes a track with a valid block as visited, so old
	// blocks that were still alive would end each flood at once.
	DropSignalBlocks( Graph );
	const TArray<AKRBuildableRailroadSignal*> Signals = FindSignalsOfGraph( Graph );
	for( AKRBuildableRailroadSignal* const Signal : Signals )
	{
		// All signals are refreshed before the first flood, because a flood also reads the
		// connections of the signals that it meets on its way.
		Signal->UpdateConnections();
	}
	TSet<int32> UsedIDs;
	for( AKRBuildableRailroadSignal* const Signal : Signals )
	{
		if( !Signal->IsConnected() )
		{
			Signal->SetObservedBlock( nullptr );
			Signal->OnBlockChanged();
		}
		else if( !Signal->HasObservedBlock() )
		{
			// A block keeps the ID of the one before it. Otherwise, its tracks would have to be sent again.
			const AKRBuildableRailroadTrack* const Track = Signal->mObservedConnections[ 0 ]->GetTrack();
			const int32 OldID = Track ? Track->GetSignalBlockID() : INDEX_NONE;
			const TSharedRef<FKRRailroadSignalBlock> Block = MakeShared<FKRRailroadSignalBlock>();
			// If a signal splits block 5, the part that is built first stays 5. The other finds 5
			// in UsedIDs and has INDEX_NONE until NumberNewSignalBlocks gives it an ID.
			Block->mBlockID = UsedIDs.Contains( OldID ) ? INDEX_NONE : OldID;
			UsedIDs.Add( OldID );
			Graph.SignalBlocks.Add( Block );
			BuildSignalBlock( Block, *Signal );
		}
	}
	// Colours depend on the blocks next door, so numbering waits until the floods are done.
	NumberNewSignalBlocks( Graph, UsedIDs );
	for( const TSharedPtr<FKRRailroadSignalBlock>& Block : Graph.SignalBlocks )
	{
		Block->mOnBlockChangedDelegate.Broadcast();
	}
}

void AKRRailroadSubsystem::NumberNewSignalBlocks( const FTrackGraph& graph, TSet<int32>& usedIDs )
{
	// Tracks that no flood has reached gather under the null key, which is not looked up below.
	TMap<const FKRRailroadSignalBlock*, TArray<AKRBuildableRailroadTrack*>> TracksOfBlocks;
	for( AKRBuildableRailroadTrack* const Track : graph.Tracks )
	{
		TracksOfBlocks.FindOrAdd( Track->GetSignalBlock().Pin().Get() ).Add( Track );
	}

	// At least 1, because the IDs are divided by it.
	const int32 NumColors = FMath::Max( mBlockVisualizationColors.Num(), 1 );
	int32 FirstFreeID = 0;
	for( const TSharedPtr<FKRRailroadSignalBlock>& Block : graph.SignalBlocks )
	{
		const TArray<AKRBuildableRailroadTrack*>& Tracks = TracksOfBlocks.FindOrAdd( Block.Get() );
		TSet<int32> ColorsOfNeighbours = FindColorsOfNeighbours( Tracks, NumColors );
		if( ColorsOfNeighbours.Num() >= NumColors )
		{
			ColorsOfNeighbours.Reset(); // No colour is left that would set the block apart.
		}
		// An ID that was carried over is given up if its colour clashes. With 4 colours, a block
		// with ID 6 next to one with ID 2 is renumbered, as both leave 2.
		if( Block->mBlockID != INDEX_NONE && !ColorsOfNeighbours.Contains( Block->mBlockID % NumColors ) )
		{
			continue;
		}

		// IDs are only added to the set, so the search can go on from where it ended for the last
		// block.
		while( usedIDs.Contains( FirstFreeID ) )
		{
			++FirstFreeID;
		}
		int32 NewID = FirstFreeID;
		// With 4 colours, IDs 0 to 2 in use and neighbours of colours 3 and 0, this passes 3 and 4
		// and takes 5. ID 3 stays free for a later block. The loop ends because at least one
		// colour is not in the set.
		while( usedIDs.Contains( NewID ) || ColorsOfNeighbours.Contains( NewID % NumColors ) )
		{
			++NewID;
		}
		usedIDs.Add( NewID );
		Block->mBlockID = NewID;
		for( AKRBuildableRailroadTrack* const Track : Tracks )
		{
			// The flood gave the tracks this block while it had another ID or none, so they are
			// given it again.
			Track->SetSignalBlock( Block );
		}
	}
}

void AKRRailroadSubsystem::DropSignalBlocks( FTrackGraph& graph )
{
	for( const TSharedPtr<FKRRailroadSignalBlock>& Block : graph.SignalBlocks )
	{
		mReservationsOfDroppedBlocks.Append( Block->mApprovedReservations );
		mReservationsOfDroppedBlocks.Append( Block->mQueuedReservations );
	}
	graph.SignalBlocks.Empty(); // This expires what tracks, signals and trains know of the old blocks.
}

/** Returns the new block that a path crosses in the same way as the old one of its reservation, or null. */
static TSharedPtr<FKRRailroadSignalBlock> FindBlockOnPath( const FKRRailroadBlockReservation& reservation, const FTrainAtcData& atc )
{
	const TArray<FRailroadPathPoint>& Points = atc.Path->PathPoints;
	const auto GetBlock = [ &Points ]( int32 segment )
	{
		const UKRRailroadTrackConnectionComponent* const Connection = Points.IsValidIndex( segment ) ? Points[ segment ].TrackConnection.Get() : nullptr;
		return Connection ? Connection->GetSignalBlock().Pin() : nullptr;
	};
	const TSharedPtr<FKRRailroadSignalBlock> Block = GetBlock( reservation.ExitSegment );
	// Without an entry segment, the check starts where the train is now. With entry segment 3 and
	// exit segment 6, it covers 4, 5 and 6.
	const int32 First = reservation.EntrySegment != INDEX_NONE ? reservation.EntrySegment + 1 : atc.CurrentPathSegment;
	for( int32 Segment = First; Block && Segment <= reservation.ExitSegment; ++Segment )
	{
		const AKRBuildableRailroadSignal* const ExpectedSignal = Segment == reservation.ExitSegment ? reservation.ExitSignal.Get() : nullptr;
		// A signal that faces the train before the exit would cut its way in two, so none is
		// expected there. The block is compared first, which also makes sure that the point has a
		// connection.
		if( GetBlock( Segment ) != Block || Points[ Segment ].TrackConnection->GetFacingSignal() != ExpectedSignal )
		{
			return nullptr;
		}
	}
	return Block;
}

/** Returns the new block in which a reservation still holds, or null if something has changed on the way of its train. */
static TSharedPtr<FKRRailroadSignalBlock> FindRebuiltBlock( const FKRRailroadBlockReservation& reservation )
{
	const AKRTrain* const Train = reservation.Train.Get();
	if( !Train || !Train->GetAtcData().HasPath() )
	{
		return nullptr;
	}
	const AKRBuildableRailroadSignal* const EntrySignal = reservation.EntrySignal.Get();
	const TSharedPtr<FKRRailroadSignalBlock> EnteredBlock = EntrySignal ? EntrySignal->GetObservedBlock().Pin() : nullptr;
	// A path reservation is looked up along the train's path, any other by the signal at its
	// entry.
	const TSharedPtr<FKRRailroadSignalBlock> Block = reservation.IsPathReservation ? FindBlockOnPath( reservation, Train->GetAtcData() ) : EnteredBlock;
	const bool IsSame = Block && Block->IsPathBlock() == reservation.IsPathReservation && Block->GetBlockValidation() == ERailroadBlockValidation::RBV_Valid
		&& ( reservation.EntrySegment == INDEX_NONE || EnteredBlock == Block );
	return IsSame ? Block : nullptr;
}

void AKRRailroadSubsystem::RestoreReservations()
{
	TArray<TSharedPtr<FKRRailroadSignalBlock>> Blocks;
	TSet<TWeakObjectPtr<AKRTrain>> ChangedTrains;
	for( const TSharedPtr<FKRRailroadBlockReservation>& Reservation : mReservationsOfDroppedBlocks )
	{
		// Null is added too, so that both lists keep the same indices for the second loop.
		if( !Blocks.Add_GetRef( FindRebuiltBlock( *Reservation ) ) )
		{
			ChangedTrains.Add( Reservation->Train );
		}
	}
	for( int32 Index = 0; Index < Blocks.Num(); ++Index )
	{
		// A train must not enter a path block that it may not be able to leave, so it keeps all of its reservations or none.
		const TSharedPtr<FKRRailroadBlockReservation>& Reservation = mReservationsOfDroppedBlocks[ Index ];
		// Trains that pass have found a block for each reservation, so the entry is not null.
		if( !ChangedTrains.Contains( Reservation->Train ) )
		{
			Blocks[ Index ]->TakeOverReservation( Reservation );
		}
	}
	mReservationsOfDroppedBlocks.Empty();
}

void AKRRailroadSubsystem::BuildSignalBlock( const TSharedRef<FKRRailroadSignalBlock>& block, AKRBuildableRailroadSignal& firstSignal )
{
	TArray<AKRBuildableRailroadTrack*> TracksToVisit;
	const auto VisitBehind = [ &TracksToVisit ]( const AKRBuildableRailroadSignal& signal )
	{
		for( const UKRRailroadTrackConnectionComponent* const Observed : signal.mObservedConnections )
		{
			TracksToVisit.Add( Observed->GetTrack() );
		}
	};

	firstSignal.SetObservedBlock( block );
	VisitBehind( firstSignal );
	while( !TracksToVisit.IsEmpty() )
	{
		AKRBuildableRailroadTrack* const Track = TracksToVisit.Pop( EAllowShrinking::No );
		// The valid block marks a track as visited, by this flood or an earlier one. This is what
		// ends the flood on a circular line.
		if( !Track || Track->GetIsDismantled() || Track->GetSignalBlock().IsValid() )
		{
			continue;
		}
		Track->SetSignalBlock( block );
		for( const int32 End : { 0, 1 } )
		{
			const UKRRailroadTrackConnectionComponent& Connection = *Track->GetConnection( End );
			block->mContainsStation |= Connection.GetStation() != nullptr;
			const AKRBuildableRailroadSignal* const ExitSignal = Connection.GetFacingSignal();
			block->mHasNoExitSignals &= !ExitSignal;

			for( const UKRRailroadTrackConnectionComponent* const Joined : Connection.GetConnections() )
			{
				if( !IsValid( Joined ) )
				{
					continue;
				}
				AKRBuildableRailroadSignal* const EntrySignal = Joined->GetFacingSignal();
				// The block goes on only if neither side of the joint has a signal.
				if( !ExitSignal && !EntrySignal )
				{
					TracksToVisit.Add( Joined->GetTrack() );
				}
				else if( EntrySignal && EntrySignal->IsConnected() )
				{
					// The signals into a block should agree in kind, and the first one sets the
					// measure.
					block->mContainsMixedEntrySignals |= EntrySignal->IsPathSignal() != firstSignal.IsPathSignal();
					EntrySignal->SetObservedBlock( block );
					block->mContainsLoop |= EntrySignal->GuardsTrackOf( *block );
					// A signal can observe several connections, as at a switch, and the tracks
					// behind all of them belong to the block.
					VisitBehind( *EntrySignal );
				}
				// A train that passes this exit signal would come straight back into the block
				// that it leaves.
				block->mContainsLoop |= ExitSignal && ExitSignal->GetObservedBlock() == block;
			}
		}
		// Overlapping tracks join the block without being connected, and no signal keeps them out,
		// so trains that cross share one block.
		TracksToVisit.Append( Track->GetOverlappingTracks() );
	}
}

void AKRRailroadSubsystem::AddSignal( AKRBuildableRailroadSignal* signal )
{
	check( signal );
	if( const int32 GraphID = signal->FindTrackGraphID(); GraphID != INDEX_NONE )
	{
		UE_LOG( LogRailroad, Log, TEXT( "AddSignal, added '%s', currently part of graph '%i'." ), *signal->GetName(), GraphID );
		MarkGraphAsChanged( GraphID );
	}
}

void AKRRailroadSubsystem::RemoveSignal( AKRBuildableRailroadSignal* signal )
{
	check( signal );
	// The graph is found through the signal, so this must be called while the signal can still
	// tell it. Otherwise nothing is marked.
	if( const int32 GraphID = signal->FindTrackGraphID(); GraphID != INDEX_NONE )
	{
		UE_LOG( LogRailroad, Log, TEXT( "RemoveSignal, removed '%s', currently part of graph '%i'." ), *signal->GetName(), GraphID );
		MarkGraphAsChanged( GraphID );
	}
}
