/*
 * Divides the railroad into track graphs, sets of tracks that are joined or cross each other, each
 * with an ID and a third rail of its own. Adding a track merges graphs at once, but removing one
 * only sets NeedsFullRebuild, and the next TickTrackGraphs finds out whether the graph has fallen
 * apart. HasChanged is the second stage: after the rebuilds, the tick uses it to renew signal
 * blocks and platform power, then trains, reservations and stations. The list in a graph and the
 * ID stored in each of its tracks have to agree, so methods that move tracks change both.
 */
#include "Railroad/KRRailroadSubsystem.h"

#include "Buildables/KRBuildableRailroadStation.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "HAL/IConsoleManager.h"
#include "KRLogCategories.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRTrainStationIdentifier.h"

namespace TrackGraphOptions
{
	static TAutoConsoleVariable<float> RebuildInterval(
		TEXT( "Trains.DebugRebuildGraphInterval" ), 0.f, TEXT( "How often (seconds) to force a rebuild of the railroad graph, disabled by default (0).\n" ) );
	static TAutoConsoleVariable<float> RebuildIntervalRandomness( TEXT( "Trains.DebugRebuildGraphIntervalRandomness" ), 0.f,
		TEXT(
			"How much to vary the interval (seconds) of a forced rebuild of the railroad graph, a value in the range [-N, N] is applied to the interval.\n" ) );
}

/** Returns the ID that follows another one. It never is -1. */
static int32 GetNextTrackGraphID( int32 id )
{
	// The sum is unsigned because signed overflow is undefined: 2147483647 is followed by
	// -2147483648, and the count goes up from there. After -2 would come -1, which means "no
	// graph", so 0 is returned instead.
	const int32 Next = static_cast<int32>( static_cast<uint32>( id ) + 1u );
	return Next == INDEX_NONE ? 0 : Next;
}

int32 AKRRailroadSubsystem::GenerateUniqueTrackGraphID()
{
	// The counter is only a starting point, and IDs still in use are skipped. It then moves past
	// the ID handed out, so the ID of a removed graph does not come back until the counter has
	// gone all the way round.
	int32 ID = mTrackGraphIDCounter;
	while( mTrackGraphs.Contains( ID ) )
	{
		ID = GetNextTrackGraphID( ID );
	}
	check( ID != INDEX_NONE );
	mTrackGraphIDCounter = GetNextTrackGraphID( ID );
	return ID;
}

int32 AKRRailroadSubsystem::CreateTrackGraph()
{
	UKRPowerConnectionComponent* const ThirdRail = NewObject<UKRPowerConnectionComponent>( this );
	ThirdRail->SetIsReplicated( false );
	ThirdRail->SetIsHidden( true );
	ThirdRail->RegisterComponent();

	const int32 ID = GenerateUniqueTrackGraphID();
	// Adding an entry can move the whole map in memory. Pointers and references to graphs that
	// were taken before this call must not be used after it.
	mTrackGraphs.Add( ID ).ThirdRail = ThirdRail;
	return ID;
}

void AKRRailroadSubsystem::RemoveTrackGraph( int32 graphID )
{
	FTrackGraph* const Graph = mTrackGraphs.Find( graphID );
	if( !Graph )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "RemoveTrackGraph failed, no graphs found, id was '%i'." ), graphID );
		return;
	}
	// The map entry holds the rail that CreateTrackGraph made for it, so the component is
	// destroyed before the entry is dropped.
	if( IsValid( Graph->ThirdRail ) )
	{
		Graph->ThirdRail->DestroyComponent();
	}
	mTrackGraphs.Remove( graphID );
	UE_LOG( LogRailroad, Log, TEXT( "RemoveTrackGraph, removed graph '%i'." ), graphID );
}

void AKRRailroadSubsystem::AddTrackToGraph( AKRBuildableRailroadTrack* track, int32 graphID )
{
	check( track && graphID != INDEX_NONE );
	const int32 FormerID = track->GetTrackGraphID();
	if( FormerID == graphID )
	{
		return;
	}
	// A track that already has a graph connects the two: if it is in graph 4 and is added to graph
	// 7, both are merged. The larger one survives, so the track does not necessarily end up with
	// the ID that was asked for.
	if( FormerID != INDEX_NONE )
	{
		MergeTrackGraphs( FormerID, graphID );
		return;
	}
	FTrackGraph* const Graph = mTrackGraphs.Find( graphID );
	check( Graph );
	UE_LOG( LogRailroad, Log, TEXT( "AddTrackToGraph, add '%s' to graph '%i'." ), *track->GetName(), graphID );
	Graph->Tracks.Add( track );
	// A new track cannot split a graph, so no full rebuild is needed.
	Graph->HasChanged = true;
	track->SetTrackGraphID( graphID );
}

void AKRRailroadSubsystem::RemoveTrackFromGraph( AKRBuildableRailroadTrack* track )
{
	check( track );
	const int32 GraphID = track->GetTrackGraphID();
	if( GraphID == INDEX_NONE )
	{
		return;
	}
	// The ID is cleared before the lookup, so the track counts as being outside the graphs even if
	// its graph is not found.
	track->SetTrackGraphID( INDEX_NONE );
	FTrackGraph* const Graph = mTrackGraphs.Find( GraphID );
	if( !Graph )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "RemoveTrackFromGraph failed to remove '%s' from graph '%i', graph not found." ), *track->GetName(), GraphID );
		return;
	}
	UE_LOG( LogRailroad, Log, TEXT( "RemoveTrackFromGraph, remove '%s' from graph '%i'." ), *track->GetName(), GraphID );
	Graph->Tracks.RemoveSingle( track );
	// The track may have been the only link between two parts, or the last one in the graph. The
	// rebuild in the next tick splits or removes the graph accordingly.
	Graph->NeedsFullRebuild = true;
}

void AKRRailroadSubsystem::MergeTrackGraphs( int32 first, int32 second )
{
	check( first != INDEX_NONE && second != INDEX_NONE && first != second );
	FTrackGraph* Surviving = mTrackGraphs.Find( first );
	FTrackGraph* Absorbed = mTrackGraphs.Find( second );
	if( !Surviving || !Absorbed )
	{
		const auto Describe = []( const FTrackGraph* graph, int32 id ) { return graph ? FString::FromInt( id ) : FString( TEXT( "nullptr" ) ); };
		UE_LOG( LogRailroad, Warning, TEXT( "MergeTrackGraphs failed, the target graph is %s and the source graph is %s." ), *Describe( Surviving, first ),
			*Describe( Absorbed, second ) );
		return;
	}
	// The smaller graph is absorbed, so that fewer tracks need a new ID. If graph 3 has 10 tracks
	// and graph 8 has 200, the two are swapped and the 10 tracks move to graph 8. With equal sizes
	// the first one survives.
	if( Absorbed->Tracks.Num() > Surviving->Tracks.Num() )
	{
		Swap( Surviving, Absorbed );
		Swap( first, second );
	}
	UE_LOG( LogRailroad, Log, TEXT( "MergeTrackGraphs, moving %i tracks from graph '%i' to graph '%i'." ), Absorbed->Tracks.Num(), second, first );
	for( AKRBuildableRailroadTrack* const Track : Absorbed->Tracks )
	{
		Track->SetTrackGraphID( first );
	}
	Surviving->Tracks.Append( Absorbed->Tracks );
	Surviving->HasChanged = true;
	Absorbed->Tracks.Empty();
	DropSignalBlocks( *Absorbed ); // A track that still has a block would not get one in its new graph.
	Absorbed->NeedsFullRebuild = true; // The rebuild removes the empty graph.
}

// ---------------------------------------------------------------------------------------------------------------------
// Marks

void AKRRailroadSubsystem::MarkGraphAsChanged( int32 graphID )
{
	UE_LOG( LogRailroad, Log, TEXT( "MarkGraphAsChanged, marking graph '%i' as changed." ), graphID );
	// An ID without a graph is ignored. This mark is enough while the tracks still hang together;
	// if a connection may be gone, MarkGraphForFullRebuild is needed, and the rebuild sets
	// HasChanged itself.
	if( FTrackGraph* const Graph = mTrackGraphs.Find( graphID ) )
	{
		Graph->HasChanged = true;
	}
}

void AKRRailroadSubsystem::MarkGraphForFullRebuild( int32 graphID )
{
	UE_LOG( LogRailroad, Log, TEXT( "MarkGraphForFullRebuild, marking graph '%i' for full rebuild." ), graphID );
	if( FTrackGraph* const Graph = mTrackGraphs.Find( graphID ) )
	{
		Graph->NeedsFullRebuild = true;
	}
}

void AKRRailroadSubsystem::Debug_MarkAllGraphsAsChanged()
{
	UE_LOG( LogRailroad, Warning, TEXT( "Debug: All track graphs marked as changed." ) );
	for( TPair<int32, FTrackGraph>& Graph : mTrackGraphs )
	{
		Graph.Value.HasChanged = true;
	}
}

void AKRRailroadSubsystem::Debug_MarkAllGraphsForFullRebuild()
{
	UE_LOG( LogRailroad, Warning, TEXT( "Debug: All track graphs marked for full rebuild." ) );
	for( TPair<int32, FTrackGraph>& Graph : mTrackGraphs )
	{
		Graph.Value.NeedsFullRebuild = true;
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Rebuilding

/** Calls the function for each track that is joined to this one or crosses it. */
static void ForEachConnectedTrack( AKRBuildableRailroadTrack& track, TFunctionRef<void( AKRBuildableRailroadTrack& )> function )
{
	for( const int32 End : { 0, 1 } )
	{
		const UKRRailroadTrackConnectionComponent* const Connection = track.GetConnection( End );
		// A switch has several connections at one end. The same neighbour can be passed more than
		// once, for instance when it is joined at both ends, so the function has to tolerate
		// repeats.
		for( int32 Index = 0; Index < Connection->GetNumConnections(); ++Index )
		{
			const UKRRailroadTrackConnectionComponent* const Joined = Connection->GetConnection( Index );
			if( AKRBuildableRailroadTrack* const Neighbour = Joined ? Joined->GetTrack() : nullptr )
			{
				function( *Neighbour );
				continue;
			}
			UE_LOG( LogRailroad, Warning,
				TEXT(
					"Tick, found invalid child connection on '%s' while rebuilding graph '%i', ignoring connection here but this might cause other issues later." ),
				*track.GetName(), track.GetTrackGraphID() );
		}
	}
	for( AKRBuildableRailroadTrack* const Overlapping : track.GetOverlappingTracks() )
	{
		function( *Overlapping );
	}
}

/** Sets of indices that can be united. Each set is known by its lowest index. */
class FTrackSets
{
public:
	explicit FTrackSets( int32 num )
	{
		for( int32 Index = 0; Index < num; ++Index )
		{
			mParents.Add( Index );
		}
	}

	int32 Find( int32 index )
	{
		while( mParents[ index ] != index )
		{
			mParents[ index ] = mParents[ mParents[ index ] ]; // This shortens the way for the next call.
			index = mParents[ index ];
		}
		return index;
	}

	void Unite( int32 first, int32 second )
	{
		// The higher root is hung below the lower one, which keeps the lowest index as the name of
		// the set. After Unite( 1, 2 ) the root of 2 is 1; Unite( 0, 2 ) then makes 0 the parent
		// of 1, and Find( 2 ) returns 0. Uniting two members of the same set changes nothing.
		first = Find( first );
		second = Find( second );
		mParents[ FMath::Max( first, second ) ] = FMath::Min( first, second );
	}

private:
	TArray<int32> mParents;
};

void AKRRailroadSubsystem::RebuildTrackGraph( int32 graphID )
{
	FTrackGraph* const Graph = mTrackGraphs.Find( graphID );
	checkf( Graph, TEXT( "Rebuilding invalid graph %i" ), graphID );
	UE_LOG( LogRailroad, Log, TEXT( "Tick, rebuilding graph '%i' with %i tracks." ), graphID, Graph->Tracks.Num() );
	Graph->NeedsFullRebuild = false;
	Graph->HasChanged = true;
	if( Graph->Tracks.IsEmpty() )
	{
		RemoveTrackGraph( graphID );
		return;
	}

	// The tracks are visited in the order of the list, and not from neighbour to neighbour: in a large graph, that would wait for the memory at each step.
	for( int32 Index = 0; Index < Graph->Tracks.Num(); ++Index )
	{
		// All indices are set before the first union, because a track may be joined to one that
		// comes later in the list.
		Graph->Tracks[ Index ]->SetIndexInGraph( Index );
	}
	FTrackSets Parts( Graph->Tracks.Num() );
	TArray<TPair<AKRBuildableRailroadTrack*, AKRBuildableRailroadTrack*>> LinksToOtherGraphs;
	for( AKRBuildableRailroadTrack* const Track : Graph->Tracks )
	{
		ForEachConnectedTrack( *Track,
			[ & ]( AKRBuildableRailroadTrack& neighbour )
			{
				if( neighbour.GetTrackGraphID() == graphID )
				{
					Parts.Unite( Track->GetIndexInGraph(), neighbour.GetIndexInGraph() );
				}
				else if( neighbour.GetTrackGraphID() != INDEX_NONE )
				{
					// Merging here would change the track list during the loop and make the
					// indices in Parts wrong, so the links are kept for later. Neighbours without
					// a graph are left out.
					LinksToOtherGraphs.Emplace( Track, &neighbour );
				}
			} );
	}

	BreakOutParts( graphID, [ &Parts ]( int32 index ) { return Parts.Find( index ); } );
	// Graph may be dangling from here on, as BreakOutParts can add graphs to the map. The IDs are
	// read from the tracks again, since the split and earlier merges may have changed them.
	for( const TPair<AKRBuildableRailroadTrack*, AKRBuildableRailroadTrack*>& Link : LinksToOtherGraphs )
	{
		AddTrackToGraph( Link.Key, Link.Value->GetTrackGraphID() ); // This merges the two graphs, unless an earlier link has done so.
	}
}

void AKRRailroadSubsystem::BreakOutParts( int32 graphID, TFunctionRef<int32( int32 )> findFirstOfPart )
{
	const TArray<TObjectPtr<AKRBuildableRailroadTrack>> Tracks = MoveTemp( mTrackGraphs.FindChecked( graphID ).Tracks );
	int32 LastPart = 0;
	for( int32 Index = 0; Index < Tracks.Num(); ++Index )
	{
		// Parts are known by their lowest index, and the one with the highest such index keeps the
		// graph and its ID. If tracks 0 and 2 form one part and 1, 3 and 4 another, part 1 stays
		// and part 0 gets a new graph. A graph in one piece has only part 0, which stays.
		LastPart = FMath::Max( LastPart, findFirstOfPart( Index ) );
	}

	TMap<int32, TArray<TObjectPtr<AKRBuildableRailroadTrack>>> TracksOfPart;
	for( int32 Index = 0; Index < Tracks.Num(); ++Index )
	{
		TracksOfPart.FindOrAdd( findFirstOfPart( Index ) ).Add( Tracks[ Index ] );
	}
	for( TPair<int32, TArray<TObjectPtr<AKRBuildableRailroadTrack>>>& Part : TracksOfPart )
	{
		int32 PartID = graphID;
		if( Part.Key != LastPart )
		{
			PartID = CreateTrackGraph();
			DropSignalBlocks( mTrackGraphs.FindChecked( graphID ) ); // A track that still has a block would not get one in its new graph.
			UE_LOG( LogRailroad, Log, TEXT( "Tick, break out %i tracks to a new graph '%i'." ), Part.Value.Num(), PartID );
			for( AKRBuildableRailroadTrack* const Track : Part.Value )
			{
				Track->SetTrackGraphID( PartID );
			}
		}
		// The lookup comes after CreateTrackGraph, which may have moved the entries of the map.
		FTrackGraph& Graph = mTrackGraphs.FindChecked( PartID );
		Graph.Tracks = MoveTemp( Part.Value );
		// The part is known to be connected and needs no rebuild of its own. The change mark makes
		// the tick build its signal blocks and join its platforms to its rail.
		Graph.NeedsFullRebuild = false;
		Graph.HasChanged = true;
	}
	UE_LOG( LogRailroad, Log, TEXT( "Tick, graph '%i' rebuilt, now contains %i tracks." ), graphID, mTrackGraphs.FindChecked( graphID ).Tracks.Num() );
}

void AKRRailroadSubsystem::TickTrackGraphs( float deltaTime )
{
	ForceTrackGraphRebuild( deltaTime );

	// The IDs are gathered first because a rebuild adds and removes map entries, which must not
	// happen while the map is iterated.
	TArray<int32> OutdatedGraphs;
	for( const TPair<int32, FTrackGraph>& Graph : mTrackGraphs )
	{
		if( Graph.Value.NeedsFullRebuild )
		{
			OutdatedGraphs.Add( Graph.Key );
		}
	}
	if( !OutdatedGraphs.IsEmpty() )
	{
		UE_LOG( LogRailroad, Log, TEXT( "Tick, rebuilding %i track graphs." ), OutdatedGraphs.Num() );
		while( !OutdatedGraphs.IsEmpty() )
		{
			RebuildTrackGraph( OutdatedGraphs.Pop() );
		}
	}

	bool HasAnyChanged = false;
	for( TPair<int32, FTrackGraph>& Graph : mTrackGraphs )
	{
		if( Graph.Value.HasChanged )
		{
			// The mark is cleared before the work, so that a mark set during it lasts until the
			// next tick. Neither call may add or remove graphs, since the loop runs over the map.
			Graph.Value.HasChanged = false;
			HasAnyChanged = true;
			RebuildSignalBlocks( Graph.Key );
			UpdatePlatformPowerConnections( Graph.Value );
		}
	}
	if( HasAnyChanged )
	{
		UE_LOG( LogRailroad, Log, TEXT( "Tick, track graphs have changed." ) );
		// Trains and stations copy their graph ID from elsewhere, so they follow once no graph is
		// split or merged any more in this tick. The reservations come after the new signal
		// blocks.
		UpdateGraphsOfTrains();
		RestoreReservations();
		for( const AKRTrainStationIdentifier* const Identifier : mTrainStationIdentifiers )
		{
			if( IsValid( Identifier ) && IsValid( Identifier->GetStation() ) )
			{
				UpdateTrainStation( Identifier->GetStation() );
			}
		}
	}
	// These rails go after the platforms of the changed graphs have been joined to their own
	// rails. The list is empty afterwards, so later ticks skip this.
	while( !mLoadedThirdRails.IsEmpty() )
	{
		mLoadedThirdRails.Pop()->DestroyComponent();
	}
}

void AKRRailroadSubsystem::ForceTrackGraphRebuild( float deltaTime )
{
	const float Interval = TrackGraphOptions::RebuildInterval.GetValueOnGameThread();
	if( Interval <= UE_KINDA_SMALL_NUMBER )
	{
		return;
	}
	mTimeToForcedRebuild -= deltaTime;
	if( mTimeToForcedRebuild < 0.f )
	{
		Debug_MarkAllGraphsForFullRebuild();
		const float Randomness = TrackGraphOptions::RebuildIntervalRandomness.GetValueOnGameThread();
		// An interval of 10 with a randomness of 2 gives 8 to 12 seconds. If the randomness
		// exceeds the interval, the result can be negative, which forces a rebuild in the next
		// tick.
		mTimeToForcedRebuild = Interval + FMath::FRandRange( -Randomness, Randomness );
	}
}
