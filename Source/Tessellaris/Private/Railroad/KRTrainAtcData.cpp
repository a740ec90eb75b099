/*
 * Looks ahead along the track for automatic train control and picks out the next stop, signal and
 * switch. AdvanceTargetPoints collects the points of interest whenever the train enters another
 * track, along the path if there is one and otherwise along the line ahead.
 * RefreshTargetPointsDistanceAndAspect then brings their distances and aspects up to date, and the
 * three UpdateNext functions search that list. They rely on its order from near to far and on a
 * refresh that returned true.
 */
#include "Railroad/KRTrainAtcData.h"

#include "Buildables/KRBuildableRailroadSignal.h"
#include "Buildables/KRBuildableRailroadStation.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "KRLogCategories.h"
#include "Railroad/KRRailroadNavigation.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRTrainConstants.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRTrainAtcData )

bool FTrainAtcData::SetPath( const FRailroadPathFindingResult& result )
{
	// The old path goes first, so a failed search leaves the train without a path instead of with
	// an outdated one.
	ClearPath();
	if( result.IsSuccess() && !result.Path->PathPoints.IsEmpty() )
	{
		Path = result.Path;
		CurrentPathSegment = 0;
	}
	return HasPath();
}

void FTrainAtcData::ClearPath()
{
	Path.Reset();
	CurrentPathSegment = INDEX_NONE;
	CurrentConnection.Reset();
	CurrentConnectionDistance = 0.f;
	TargetPoints.Reset();
	TargetSpeed = 0.f;
	NextRestrictiveSignal = {};
	NextSignal = {};
	NextSwitch = {};
}

bool FTrainAtcData::IsRelevantForATC( const UKRRailroadTrackConnectionComponent* connection )
{
	return connection && ( connection->IsFacingSwitch() || connection->GetStation() || connection->GetFacingSignal() );
}

// Searches only forward from the current segment, so a connection the train has already passed is
// not found. After a complete miss the index stands past the end, and further searches fail until
// a new path is set.
bool FTrainAtcData::AdvanceCurrentPathSegment( const UKRRailroadTrackConnectionComponent* connection )
{
	for( ; Path->PathPoints.IsValidIndex( CurrentPathSegment ); ++CurrentPathSegment )
	{
		const UKRRailroadTrackConnectionComponent* const Point = Path->PathPoints[ CurrentPathSegment ].TrackConnection.Get();
		if( !Point )
		{
			UE_LOG( LogRailroad, Warning, TEXT( "UpdatePathSegment, path point '%i' was invalid, aborting." ), CurrentPathSegment );
			return false;
		}
		if( Point == connection )
		{
			return true;
		}
		UE_LOG( LogRailroad, Verbose, TEXT( "UpdatePathSegment, incrementing our location along the path." ) );
	}
	UE_LOG( LogRailroad, Warning, TEXT( "UpdatePathSegment, failed to find our location along the path, aborting." ) );
	return false;
}

// Returns the index of the first point that can no longer be reached, or the number of points if
// the path is whole. The current point has no predecessor, so it is only tested for existence.
int32 FTrainAtcData::FindGapInPath() const
{
	const UKRRailroadTrackConnectionComponent* Previous = nullptr;
	int32 Segment = CurrentPathSegment;
	for( ; Segment < Path->PathPoints.Num(); ++Segment )
	{
		// A track that was split or dismantled stands for a moment longer, but nothing leads onto it any more.
		const UKRRailroadTrackConnectionComponent* const Point = Path->PathPoints[ Segment ].TrackConnection.Get();
		if( !Point || ( Previous && Previous->GetSwitchPositionForTrack( Point->GetTrack() ) == INDEX_NONE ) )
		{
			break;
		}
		Previous = Point;
	}
	return Segment;
}

void FTrainAtcData::OnTrackGraphChanged()
{
	CurrentConnection.Reset();
	if( !HasPath() )
	{
		return;
	}
	const int32 Gap = FindGapInPath();
	// With the current segment at 2, a gap at 2 leaves nothing to drive on and clears the path,
	// while a gap at 4 keeps points 0 to 3.
	if( Gap == CurrentPathSegment )
	{
		ClearPath();
	}
	else if( Gap < Path->PathPoints.Num() )
	{
		// The train may be too fast to stop before the next signal, so it keeps the way up to the gap until it can.
		Path->PathPoints.SetNum( Gap );
		// The shortened path no longer leads to the station.
		Path->Station.Reset();
	}
}

bool FTrainAtcData::AdvanceTargetPoints( UKRRailroadTrackConnectionComponent* connection, float range )
{
	check( connection );
	CurrentConnection = connection;
	TargetPoints.Reset();

	// The train may stand anywhere on its current track, so the length of that track is added.
	// With a track of 1200 and a range of 5000 the search goes on to 6200, which covers the range
	// even from the far end.
	const float MaxDistance = connection->GetTrack()->GetLength() + range;
	int32 NumPassed = 0;
	float PassedDistance = 0.f;
	float MeanGrade = 0.f;
	const auto PassTrackTo = [ & ]( UKRRailroadTrackConnectionComponent* end, int32 pathSegment )
	{
		const float Length = end->GetTrack()->GetLength();
		// The opposite connection is where the train enters the track, so a positive grade means
		// downhill. A fall of 100 over a length of 2000 gives 0.05.
		const double Descent = end->GetOpposite()->GetComponentLocation().Z - end->GetComponentLocation().Z;
		const float Grade = Length > 0.f ? static_cast<float>( Descent / Length ) : 0.f;
		PassedDistance += Length;
		// This is a running mean over tracks, not weighted by their length: grades of 0.02 and
		// then 0 give 0.02 and 0.01.
		MeanGrade += ( Grade - MeanGrade ) / ++NumPassed;
		if( IsRelevantForATC( end ) )
		{
			TargetPoints.Add( { .TrackConnection = end, .PathSegment = pathSegment, .PathDistance = PassedDistance, .Grade = MeanGrade } );
		}
	};

	if( !HasPath() )
	{
		// The limit also ends the walk on a closed loop, where GetNext would never run out.
		constexpr int32 MaxNumTracks = 25;
		for( UKRRailroadTrackConnectionComponent* End = connection; End && NumPassed < MaxNumTracks; End = End->GetNext() )
		{
			PassTrackTo( End, INDEX_NONE );
		}
		return true;
	}

	if( !AdvanceCurrentPathSegment( connection ) )
	{
		return false;
	}
	int32 Segment = CurrentPathSegment;
	for( ; Segment < Path->PathPoints.Num() && PassedDistance < MaxDistance; ++Segment )
	{
		UKRRailroadTrackConnectionComponent* const End = Path->PathPoints[ Segment ].TrackConnection.Get();
		if( !End )
		{
			return false;
		}
		PassTrackTo( End, Segment );
	}
	// Only a walk that reached the last path point may mark an end; one cut short by the distance
	// limit may not.
	if( Segment == Path->PathPoints.Num() && !TargetPoints.IsEmpty() )
	{
		TargetPoints.Last().IsPathEnd = true;
	}
	return true;
}

bool FTrainAtcData::RefreshTargetPointsDistanceAndAspect( float travelled )
{
	for( FTrainAtcPoint& Point : TargetPoints )
	{
		const UKRRailroadTrackConnectionComponent* const Connection = Point.TrackConnection.Get();
		if( !Connection )
		{
			return false;
		}
		const AKRBuildableRailroadSignal* const Signal = Connection->GetFacingSignal();
		// PathDistance counts from the start of the current track, so the travelled distance has
		// to be measured from there too.
		Point.Distance = Point.PathDistance - travelled;
		// The end of the path overrides a signal at the same place, so the train docks there
		// whatever the signal shows.
		Point.SignalAspect = Point.IsPathEnd ? ERailroadSignalAspect::RSA_Dock : Signal ? Signal->GetAspect() : ERailroadSignalAspect::RSA_None;
	}
	return true;
}

void FTrainAtcData::UpdateNextRestrictiveSignal( float range )
{
	NextRestrictiveSignal = {};
	for( const FTrainAtcPoint& Point : TargetPoints )
	{
		// The points are sorted by distance, so the first one out of range ends the search.
		if( Point.Distance >= range )
		{
			return;
		}
		if( Point.MustStop() )
		{
			NextRestrictiveSignal = { .Connection = Point.TrackConnection,
				.Distance = Point.Distance,
				.Grade = Point.Grade,
				.Aspect = Point.SignalAspect,
				.StopOffset = Point.SignalAspect == ERailroadSignalAspect::RSA_Dock ? TrainConstants::DOCK_STOP_OFFSET : TrainConstants::SIGNAL_STOP_OFFSET };
			return;
		}
	}
}

void FTrainAtcData::UpdateNextSignal( float range )
{
	NextSignal = {};
	for( const FTrainAtcPoint& Point : TargetPoints )
	{
		if( Point.Distance >= range )
		{
			return;
		}
		if( Point.SignalAspect != ERailroadSignalAspect::RSA_None )
		{
			NextSignal = { Point.TrackConnection, Point.PathSegment, Point.Distance, Point.SignalAspect };
			return;
		}
	}
}

void FTrainAtcData::UpdateNextSwitch( float range )
{
	NextSwitch = {};
	for( const FTrainAtcPoint& Point : TargetPoints )
	{
		if( Point.Distance > range )
		{
			return;
		}
		// The connection is used without a null check, which holds only after a refresh that
		// returned true.
		if( Point.TrackConnection->IsFacingSwitch() )
		{
			NextSwitch = { Point.TrackConnection, Point.Distance };
			return;
		}
	}
}
