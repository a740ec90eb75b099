#include "Buildables/KRBuildableRailroadSignal.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "KRLogCategories.h"
#include "Railroad/KRRailroadSignalBlock.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"

static TArray<AKRBuildableRailroadSignal*> FindSignalsOfGraph( const FTrackGraph& graph )
{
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

void AKRRailroadSubsystem::RebuildSignalBlocks( int32 graphID )
{
	FTrackGraph& Graph = mTrackGraphs.FindChecked( graphID );
	UE_LOG( LogRailroad, Log, TEXT( "RebuildSignalBlocks, rebuilding signal blocks in graph '%i' with %i tracks and %i blocks." ), graphID, Graph.Tracks.Num(),
		Graph.SignalBlocks.Num() );

	// This expires what tracks, signals and trains know of the old blocks.
	Graph.SignalBlocks.Empty();

	const TArray<AKRBuildableRailroadSignal*> Signals = FindSignalsOfGraph( Graph );
	for( AKRBuildableRailroadSignal* const Signal : Signals )
	{
		Signal->UpdateConnections();
	}
	for( AKRBuildableRailroadSignal* const Signal : Signals )
	{
		if( !Signal->IsConnected() )
		{
			Signal->SetObservedBlock( nullptr );
			Signal->OnBlockChanged();
		}
		else if( !Signal->HasObservedBlock() )
		{
			const TSharedRef<FKRRailroadSignalBlock> Block = MakeShared<FKRRailroadSignalBlock>();
			Block->mBlockID = Graph.SignalBlocks.Add( Block );
			BuildSignalBlock( Block, *Signal );
		}
	}
	for( const TSharedPtr<FKRRailroadSignalBlock>& Block : Graph.SignalBlocks )
	{
		Block->mOnBlockChangedDelegate.Broadcast();
	}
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
				if( !ExitSignal && !EntrySignal )
				{
					TracksToVisit.Add( Joined->GetTrack() );
				}
				else if( EntrySignal && EntrySignal->IsConnected() )
				{
					block->mContainsMixedEntrySignals |= EntrySignal->IsPathSignal() != firstSignal.IsPathSignal();
					EntrySignal->SetObservedBlock( block );
					block->mContainsLoop |= EntrySignal->GuardsTrackOf( *block );
					VisitBehind( *EntrySignal );
				}
				block->mContainsLoop |= ExitSignal && ExitSignal->GetObservedBlock() == block;
			}
		}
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
	if( const int32 GraphID = signal->FindTrackGraphID(); GraphID != INDEX_NONE )
	{
		UE_LOG( LogRailroad, Log, TEXT( "RemoveSignal, removed '%s', currently part of graph '%i'." ), *signal->GetName(), GraphID );
		MarkGraphAsChanged( GraphID );
	}
}

void AKRRailroadSubsystem::UpdateSignalsWithoutTrack( const AKRBuildableRailroadTrack& removedTrack )
{
	for( const int32 End : { 0, 1 } )
	{
		const UKRRailroadTrackConnectionComponent& Connection = *removedTrack.GetConnection( End );
		for( AKRBuildableRailroadSignal* const Signal : { Connection.GetFacingSignal(), Connection.GetTrailingSignal() } )
		{
			if( Signal )
			{
				Signal->OnTrackRemoved( removedTrack );
			}
		}
	}
}
