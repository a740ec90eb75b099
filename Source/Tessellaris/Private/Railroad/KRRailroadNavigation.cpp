/*
 * Finds the way of a locomotive to a station with the engine's A* search over the track
 * connections. A node is the end at which a train leaves a track, so a step crosses the joint
 * there and goes on to the far end of the next track. The filter decides what a step costs and
 * whether signals permit it. The search runs within the call, and its nodes are then turned into a
 * path whose distances fall to zero at the goal.
 */
#include "Railroad/KRRailroadNavigation.h"

#include "Buildables/KRBuildableRailroadSignal.h"
#include "Buildables/KRBuildableRailroadStation.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "GraphAStar.h"
#include "KRLogCategories.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRTrain.h"
#include "Railroad/KRTrainConstants.h"
#include "Railroad/KRTrainStationIdentifier.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRRailroadNavigation )

int32 FRailroadGraphAStarHelper::GetNeighbourCount( const FNodeRef& point ) const { return point.Connection ? point.Connection->GetNumConnections() : 0; }

FRailroadGraphAStarPathPoint FRailroadGraphAStarHelper::GetNeighbour( const FNodeRef& point, int32 index ) const
{
	// The joined connection is the near end of the next track. Its opposite is where a train would
	// leave that track, which makes it the next node. Without a track the result is a node with no
	// connection.
	const UKRRailroadTrackConnectionComponent* const Joined = point.Connection ? point.Connection->GetConnection( index ) : nullptr;
	return Joined && Joined->GetTrack() ? Joined->GetOpposite() : nullptr;
}

float FRailroadGraphAStarFilter::GetHeuristicCost( const FRailroadGraphAStarPathPoint& from, const FRailroadGraphAStarPathPoint& to ) const
{
	// A straight line is never longer than the rails between the same two points, so the estimate
	// exceeds their length by no more than the added 1.
	return static_cast<float>( FVector::Dist( from.Connection->GetComponentLocation(), to.Connection->GetComponentLocation() ) + 1.0 );
}

float FRailroadGraphAStarFilter::GetTraversalCost( const FRailroadGraphAStarPathPoint& from, const FRailroadGraphAStarPathPoint& to ) const
{
	// A track with a station costs as much as 100 m more rail. If it is 1200 long it counts as
	// 11200, so a way round it is taken when that costs less.
	constexpr float StationPenalty = 10000.f;
	return to.Connection ? to.Connection->GetTrack()->GetLength() + ( to.Connection->GetStation() ? StationPenalty : 0.f ) : 0.f;
}

bool FRailroadGraphAStarFilter::IsTraversalAllowed( const FRailroadGraphAStarPathPoint& from, const FRailroadGraphAStarPathPoint& to ) const
{
	// A track may be left past a facing signal or where there is no signal at all. A trailing
	// signal alone marks a one-way track against the direction of travel; with signals for both
	// directions, both are open.
	return bIgnoreSignalDirection || from.Connection->GetFacingSignal() || !from.Connection->GetTrailingSignal();
}

/** Returns whether the locomotive has run past the place where it would stop for the end of its track. Then it must come round again to dock there. */
static bool HasRunPastStop( const FRailroadTrackPosition& position )
{
	// The tolerance is three quarters of the docking distance. If, say, the stop offset were 800
	// and the docking distance 400, a train with less than 500 left would be past its stop.
	return position.GetReverseOffset() < TrainConstants::DOCK_STOP_OFFSET - 0.75f * TrainConstants::DOCK_DISTANCE;
}

/** Turns the nodes of a search into a path, and sums up the distances from its end. */
static TSharedPtr<FRailroadPath> MakeRailroadPath( AKRBuildableRailroadStation* station, const TArray<FRailroadGraphAStarPathPoint>& nodes )
{
	const TSharedPtr<FRailroadPath> Path = MakeShared<FRailroadPath>();
	Path->Station = station;
	Path->PathPoints.SetNum( nodes.Num() );
	float Distance = 0.f;
	// Runs backwards, because each distance is the sum of the tracks behind that point. Tracks of
	// 1000, 2000 and 3000 give 5000, 3000 and 0; the length of the first one is not part of any
	// distance.
	for( int32 Index = nodes.Num() - 1; Index >= 0; --Index )
	{
		Path->PathPoints[ Index ] = { nodes[ Index ].Connection, Distance };
		Distance += nodes[ Index ].Connection->GetTrack()->GetLength();
	}
	return Path;
}

FRailroadPathFindingResult FRailroadNavigation::FindPathSync(
	AKRLocomotive* locomotive, AKRBuildableRailroadStation* station, FRailroadGraphAStarFilter filter )
{
	// Keeps its default state for bad input, an infinite loop or a failed search. Only an
	// unreachable goal is told apart from these.
	FRailroadPathFindingResult Result;
	const AKRTrain* const Train = locomotive ? locomotive->GetTrain() : nullptr;
	const AKRTrainStationIdentifier* const Identifier = station ? station->GetStationIdentifier() : nullptr;
	const FString TrainName = Train ? Train->GetTrainName().ToString() : TEXT( "Invalid Train" );
	const FString StationName = Identifier ? Identifier->GetStationName().ToString() : TEXT( "Invalid Station" );
	if( !IsValid( locomotive ) || !IsValid( station ) )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "FindPathSync, no valid locomotive '%s' or station '%s'." ), *TrainName, *StationName );
		return Result;
	}
	UE_LOG( LogRailroad, Verbose, TEXT( "FindPathSync, '%s' is finding a path to station '%s'." ), *TrainName, *StationName );

	const FRailroadTrackPosition Position = locomotive->GetTrackPosition();
	UKRRailroadTrackConnectionComponent* const Start = Position.GetForwardConnection();
	UKRRailroadTrackConnectionComponent* const Goal = station->GetTrackPosition().GetForwardConnection();
	if( !IsValid( Start ) || !IsValid( Goal ) )
	{
		UE_LOG( LogRailroad, Warning, TEXT( "FindPathSync, no valid start '%s' or end '%s'." ), *GetNameSafe( Start ), *GetNameSafe( Goal ) );
		return Result;
	}

	TArray<FRailroadGraphAStarPathPoint> Nodes;
	// The second value of the start node marks a train that is on the goal track already but past
	// its stop, so that it is sent round instead of counting as arrived.
	switch( FindPathSyncInternal( { Start, Start == Goal && HasRunPastStop( Position ) }, Goal, filter, Nodes ) )
	{
	case SearchSuccess:
		UE_LOG( LogRailroad, Verbose, TEXT( "FindPathSync, Search success." ) );
		Result = { locomotive, Goal, MakeRailroadPath( station, Nodes ), ERailroadPathFindingResult::RPFR_Success };
		UE_LOG( LogRailroad, Verbose, TEXT( "FindPathSync, Points: %i, Distance: %.1f m." ), Nodes.Num(), Result.Path->PathPoints[ 0 ].Distance / 100.f );
		break;
	case GoalUnreachable:
		UE_LOG( LogRailroad, Verbose, TEXT( "FindPathSync, Goal unreachable." ) );
		Result.Result = ERailroadPathFindingResult::RPFR_Unreachable;
		break;
	case InfiniteLoop: UE_LOG( LogRailroad, Verbose, TEXT( "FindPathSync, Infinite loop." ) ); break;
	default: UE_LOG( LogRailroad, Verbose, TEXT( "FindPathSync, Search fail." ) ); break;
	}
	return Result;
}

int32 FRailroadNavigation::FindPathSyncInternal( const FRailroadGraphAStarPathPoint& start, const FRailroadGraphAStarPathPoint& goal,
	const FRailroadGraphAStarFilter& filter, TArray<FRailroadGraphAStarPathPoint>& out_points )
{
	const FRailroadGraphAStarHelper Graph;
	const EGraphAStarResult Result = FGraphAStar<FRailroadGraphAStarHelper>( Graph ).FindPath( start, goal, filter, out_points );
	if( Result == SearchSuccess )
	{
		// The engine leaves the start out of its result. With it in front, a successful path has
		// at least one point, even if start and goal are the same, and FindPathSync may read the
		// first one.
		out_points.Insert( start, 0 );
	}
	return Result;
}
