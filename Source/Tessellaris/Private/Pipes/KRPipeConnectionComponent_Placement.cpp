/*
 * Searches the world around a point for a pipe connection to snap to or to treat as the partner.
 * The two static methods look for the nearest target that the given component can snap to, with
 * the overlap search and the choice left to KRConnectionSearch. UpdateClientCachedConnection
 * instead looks around the component itself, and fills in the link where the owner has no
 * authority.
 */
#include "Pipes/KRPipeConnectionComponent.h"

#include "Buildables/KRConnectionSearch.h"

UKRPipeConnectionComponentBase* UKRPipeConnectionComponentBase::FindOverlappingConnection(
	const UKRPipeConnectionComponentBase* component, const FVector& location, const AActor* actor, float radius )
{
	const TArray<UKRPipeConnectionComponentBase*> Candidates = KRConnectionSearch::GetOverlappedConnections<UKRPipeConnectionComponentBase>(
		KRConnectionSearch::FindOverlaps( component->GetWorld(), location, radius ), true );
	return KRConnectionSearch::FindNearestTarget(
		Candidates, location, radius, actor, [ component ]( const UKRPipeConnectionComponentBase& candidate ) { return component->CanSnapTo( &candidate ); } );
}

UKRPipeConnectionComponentBase* UKRPipeConnectionComponentBase::FindCompatibleOverlappingConnection(
	const UKRPipeConnectionComponentBase* component, const FVector& location, const AActor* actor, float radius )
{
	return component ? FindOverlappingConnection( component, location, actor, radius ) : nullptr;
}

UKRPipeConnectionComponentBase* UKRPipeConnectionComponentBase::UpdateClientCachedConnection()
{
	if( IsConnected() )
	{
		return mConnectedComponent;
	}
	constexpr float MaxGap = 80.f;
	const FVector Location = GetComponentLocation();
	const TArray<FOverlapResult> Overlaps = KRConnectionSearch::FindOverlaps( GetWorld(), Location, MaxGap, 0.f );

	// The limit is squared because the offered distances are: 80 becomes 6400, and a candidate 60
	// units away offers 3600.
	KRConnectionSearch::TNearest<UKRPipeConnectionComponentBase> Nearest{ nullptr, FMath::Square( MaxGap ) };
	for( UKRPipeConnectionComponentBase* const Candidate : KRConnectionSearch::GetOverlappedConnections<UKRPipeConnectionComponentBase>( Overlaps, false ) )
	{
		// A candidate must already have a link of its own, so a free connection nearby is not
		// taken for the partner.
		if( Candidate != this && CanSnapTo( Candidate ) && !KRConnectionSearch::IsSnapOnly( Candidate ) && Candidate->IsConnected() )
		{
			Nearest.Offer( Candidate, static_cast<float>( FVector::DistSquared( Location, Candidate->GetComponentLocation() ) ) );
		}
	}
	if( !OwnerHasAuthority() )
	{
		// With authority the result is returned but not stored, as links are made there in pairs
		// by SetConnection.
		mConnectedComponent = Nearest.Connection;
	}
	return Nearest.Connection;
}
