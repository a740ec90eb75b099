/*
 * Enters tracks into the railroad and takes them out, and moves a position along the rails.
 * AddTrack gathers the graphs of all tracks that the new one touches and hands them to
 * AddTrackToGraph, which joins them into one; RemoveTrack leaves any split to the next tick. Both
 * keep the list of tracks on clients too, but only the authority maintains graphs.
 */
#include "Railroad/KRRailroadSubsystem.h"

#include "Buildables/KRBuildableRailroadTrack.h"
#include "KRLogCategories.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"

void AKRRailroadSubsystem::AddTrack( AKRBuildableRailroadTrack* track )
{
	check( track );
	mTracks.Add( track );
	if( !HasAuthority() )
	{
		return;
	}

	TSet<int32> GraphIDs;
	if( track->UpdateOverlappingTracks() )
	{
		for( const AKRBuildableRailroadTrack* const Overlapping : track->GetOverlappingTracks() )
		{
			GraphIDs.Add( Overlapping->GetTrackGraphID() );
		}
	}
	for( const int32 End : { 0, 1 } )
	{
		for( const UKRRailroadTrackConnectionComponent* const Joined : track->GetConnection( End )->GetConnections() )
		{
			const AKRBuildableRailroadTrack* const Neighbour = Joined ? Joined->GetTrack() : nullptr;
			if( Neighbour )
			{
				GraphIDs.Add( Neighbour->GetTrackGraphID() );
			}
		}
	}
	GraphIDs.Remove( INDEX_NONE ); // Those tracks have not begun play yet.

	for( const int32 GraphID : GraphIDs )
	{
		// The first ID adds the track and each further one merges: a track that closes the gap
		// between graphs 2 and 5 enters one of them, and the second call unites both.
		AddTrackToGraph( track, GraphID );
	}
	if( track->GetTrackGraphID() == INDEX_NONE )
	{
		AddTrackToGraph( track, CreateTrackGraph() );
	}
}

void AKRRailroadSubsystem::RemoveTrack( AKRBuildableRailroadTrack* track )
{
	check( track );
	// Two weak pointers to dead objects count as equal with ==, which would remove other stale
	// entries as well. Index and serial number identify just this track.
	const TWeakObjectPtr<AKRBuildableRailroadTrack> Reference( track );
	mTracks.RemoveAll( [ &Reference ]( const TWeakObjectPtr<AKRBuildableRailroadTrack>& other ) { return other.HasSameIndexAndSerialNumber( Reference ); } );
	if( HasAuthority() )
	{
		UE_LOG( LogRailroad, Log, TEXT( "RemoveTrack, remove '%s', currently part of graph '%i'." ), *track->GetName(), track->GetTrackGraphID() );
		RemoveTrackFromGraph( track );
	}
}

bool AKRRailroadSubsystem::MoveTrackPosition( FRailroadTrackPosition& position, float distance, float& out_moved, float endStop )
{
	out_moved = 0.f;
	if( !position.IsValid() )
	{
		return false;
	}

	constexpr float NegligibleDistance = 0.0001f;
	constexpr float NegligibleLength = 1.e-8f;
	constexpr int32 MaxShortTracks = 8;
	float Remaining = distance;
	int32 NumShortTracks = 0;
	while( FMath::Abs( Remaining ) > NegligibleDistance )
	{
		const AKRBuildableRailroadTrack* const Track = position.GetTrack();
		const float Length = Track->GetLength();
		const float Step = position.Forward * Remaining;
		// Offsets grow towards connection 1, whichever way the position faces. With Forward at -1,
		// an offset of 3 and a distance of 5, the target is -2: the position leaves through
		// connection 0 with 2 still to go.
		const float Target = position.Offset + Step;

		const UKRRailroadTrackConnectionComponent* const Ahead = Track->GetConnection( Step > 0.f ? 1 : 0 );
		const UKRRailroadTrackConnectionComponent* Next = Ahead->GetConnectionAtSwitchPosition();
		if( !IsValid( Next ) && Track->GetNetMode() == NM_Client )
		{
			Next = UKRRailroadTrackConnectionComponent::FindProbableClientConnection( Ahead );
		}

		if( !IsValid( Next ) || !Next->GetTrack() )
		{
			if( Length <= NegligibleLength )
			{
				break;
			}
			// Where the rails end, the position stops short by endStop: on a track of length 100
			// with an endStop of 5, it is held at 95 or at 5. The limits stay on the track even if
			// it is shorter than endStop.
			const float UpperLimit = FMath::Max( Length - endStop, 0.f );
			const float LowerLimit = FMath::Min( endStop, Length );
			if( Step > 0.f ? Target > UpperLimit : Target < LowerLimit )
			{
				position.Offset = Step > 0.f ? UpperLimit : LowerLimit;
				out_moved = distance - Remaining;
				return false;
			}
		}
		else if( Target > Length || Target < 0.f )
		{
			const bool IsPastEnd = Target > Length;
			const float Beyond = ( IsPastEnd ? Target - Length : Target ) * position.Forward;
			if( FMath::Abs( Beyond ) >= FMath::Abs( Remaining ) && ++NumShortTracks > MaxShortTracks )
			{
				break; // These tracks are too short to count against the distance, and a ring of them would never use it up.
			}
			Remaining = Beyond;

			const FRailroadTrackPosition Entry = Next->GetTrackPosition();
			// The direction is turned to suit the next track, so that the rest of the distance,
			// forwards or backwards, leads into it and not back out.
			position = FRailroadTrackPosition( Entry.GetTrack(), Entry.Offset, position.Forward * ( IsPastEnd ? Entry.Forward : -Entry.Forward ) );
			continue;
		}
		position.Offset = Target;
		Remaining = 0.f;
	}
	out_moved = distance;
	return true;
}
