/*
 * Finds track ends by location, either to pair an end with another one on the same spot or to pick
 * the end closest to a given point. Both searches take their candidates from
 * FindTrackConnectionsNear, which leaves out buildings that are being dismantled or are
 * dissolving, and both compare squared distances.
 */
#include "Railroad/KRRailroadTrackConnectionComponent.h"

#include "Buildables/KRBuildableRailroadTrack.h"
#include "Buildables/KRConnectionSearch.h"

/** Returns the track connections of all standing buildings that touch a sphere. */
static TArray<UKRRailroadTrackConnectionComponent*> FindTrackConnectionsNear( const UWorld* world, const FVector& location, float radius )
{
	// Where a track bends, the last of its collision boxes ends short of it.
	constexpr float Margin = 100.f;
	TArray<UKRRailroadTrackConnectionComponent*> Connections = KRConnectionSearch::GetOverlappedConnections<UKRRailroadTrackConnectionComponent>(
		KRConnectionSearch::FindOverlaps( world, location, radius, Margin ), false );
	Connections.RemoveAll(
		[]( const UKRRailroadTrackConnectionComponent* connection )
		{
			// The cast requires a building as the owner, so connections on other actors must not
			// turn up here.
			const AKRBuildable* const Building = CastChecked<AKRBuildable>( connection->GetOwner() );
			return Building->GetIsDismantled() || Building->IsDissolving();
		} );
	return Connections;
}

UKRRailroadTrackConnectionComponent* UKRRailroadTrackConnectionComponent::FindProbableClientConnection( const UKRRailroadTrackConnectionComponent* connection )
{
	if( !connection )
	{
		return nullptr;
	}
	constexpr float SearchRadius = 25.f;
	const FVector Location = connection->GetComponentLocation();
	KRConnectionSearch::TNearest<UKRRailroadTrackConnectionComponent> Nearest;
	// This is squared like the distances offered below and stands for one unit, far less than the
	// search radius.
	Nearest.DistanceSquared = 1.f;
	for( UKRRailroadTrackConnectionComponent* const Candidate : FindTrackConnectionsNear( connection->GetWorld(), Location, SearchRadius ) )
	{
		// At distance zero from itself, the given end would beat the others.
		if( Candidate != connection )
		{
			Nearest.Offer( Candidate, static_cast<float>( FVector::DistSquared( Candidate->GetComponentLocation(), Location ) ) );
		}
	}
	return Nearest.Connection;
}

static bool IsTrackConnectionOfPlatform( const UKRRailroadTrackConnectionComponent* connection )
{
	// Null is accepted because a candidate may have no connection at its switch position.
	const AKRBuildableRailroadTrack* const Track = connection ? connection->GetTrack() : nullptr;
	return Track && Track->IsOwnedByPlatform();
}

UKRRailroadTrackConnectionComponent* UKRRailroadTrackConnectionComponent::FindOverlappingConnections(
	const UKRRailroadTrackConnectionComponent* contextConnection, const FVector& location, float radius, bool includePlatformConnections,
	TArray<UKRRailroadTrackConnectionComponent*>* out_connections )
{
	TArray<UKRRailroadTrackConnectionComponent*> Companions;
	UKRRailroadTrackConnectionComponent* Nearest = nullptr;
	if( contextConnection )
	{
		// The point in front of an end tells the two ends of a short track apart.
		constexpr float TestDistance = 5.f;
		constexpr float Tolerance = 1.f;
		float BestDistance = FMath::Square( radius );
		for( UKRRailroadTrackConnectionComponent* const Candidate : FindTrackConnectionsNear( contextConnection->GetWorld(), location, radius ) )
		{
			// A platform's own end counts only once it is joined, so a free one is found even
			// without includePlatformConnections. An ordinary end counts when its switch leads to
			// a platform.
			const bool IsBesidePlatform = IsTrackConnectionOfPlatform( Candidate ) ? Candidate->IsConnected()
																				   : IsTrackConnectionOfPlatform( Candidate->GetConnectionAtSwitchPosition() );
			if( IsBesidePlatform && !includePlatformConnections )
			{
				continue;
			}
			const FVector TestPoint = Candidate->GetComponentLocation() + Candidate->GetForwardVector() * TestDistance;
			const float Distance = static_cast<float>( FVector::DistSquared( TestPoint, location ) );
			// With the location exactly on a joint, two ends facing each other both measure 25,
			// and the second becomes a companion. One unit along the track they measure 16 and 36,
			// and the closer one wins alone.
			if( FMath::Abs( Distance - BestDistance ) <= Tolerance )
			{
				Companions.Add( Candidate );
			}
			else if( Distance < BestDistance )
			{
				Nearest = Candidate;
				BestDistance = Distance;
				// These were level with the end that has just been beaten.
				Companions.Reset();
			}
		}
	}
	// The list does not contain the returned end, and it is emptied when there is no context
	// connection.
	if( out_connections )
	{
		*out_connections = MoveTemp( Companions );
	}
	return Nearest;
}
