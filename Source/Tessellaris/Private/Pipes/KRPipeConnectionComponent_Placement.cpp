#include "Pipes/KRPipeConnectionComponent.h"

#include "Buildables/KRConnectionSearch.h"
#include "Net/Core/PushModel/PushModel.h"

/** How far from a connector a client searches for the partner that it has not received. */
static constexpr float ClientPipePairingRadius = 80.f;

static bool IsPipeSnapPoint( const UKRPipeConnectionComponentBase& connection )
{
	return connection.GetPipeConnectionType() == EPipeConnectionType::PCT_SNAP_ONLY;
}

/** Returns whether a real connector of any class lies at the snap point. */
static bool IsPipeSnapPointBlocked( const UKRPipeConnectionComponentBase& snapPoint, const TArray<UKRPipeConnectionComponentBase*>& connections )
{
	const FVector Location = snapPoint.GetConnectorLocation( true );
	return connections.ContainsByPredicate(
		[ &Location ]( const UKRPipeConnectionComponentBase* connection )
		{
			return !IsPipeSnapPoint( *connection )
				&& FVector::DistSquared( Location, connection->GetConnectorLocation( true ) ) < KRConnectionSearch::SnapPointBlockingDistanceSquared;
		} );
}

UKRPipeConnectionComponentBase* UKRPipeConnectionComponentBase::FindOverlappingConnection(
	const UKRPipeConnectionComponentBase* component, const FVector& location, const AActor* actor, float radius )
{
	const TArray<UKRPipeConnectionComponentBase*> Candidates = KRConnectionSearch::GetOverlappedConnections<UKRPipeConnectionComponentBase>(
		KRConnectionSearch::FindOverlaps( component->GetWorld(), location, radius ), true );

	KRConnectionSearch::TNearest<UKRPipeConnectionComponentBase> NearestFree, NearestSnapPoint;
	for( UKRPipeConnectionComponentBase* const Candidate : Candidates )
	{
		const float DistanceSquared = static_cast<float>( FVector::DistSquared( location, Candidate->GetConnectorLocation( true ) ) );
		if( !component->CanSnapTo( Candidate ) || ( DistanceSquared >= FMath::Square( radius ) && Candidate->GetOwner() != actor ) )
		{
			continue;
		}
		if( IsPipeSnapPoint( *Candidate ) )
		{
			NearestSnapPoint.Offer( Candidate, DistanceSquared );
		}
		else if( !Candidate->IsConnected() )
		{
			NearestFree.Offer( Candidate, DistanceSquared );
		}
	}

	const bool IsSnapPointCloser = NearestSnapPoint.DistanceSquared < NearestFree.DistanceSquared;
	return IsSnapPointCloser && !IsPipeSnapPointBlocked( *NearestSnapPoint.Connection, Candidates ) ? NearestSnapPoint.Connection : NearestFree.Connection;
}

UKRPipeConnectionComponentBase* UKRPipeConnectionComponentBase::FindCompatibleOverlappingConnection(
	const UKRPipeConnectionComponentBase* component, const FVector& location, const AActor* actor, float radius )
{
	return component ? FindOverlappingConnection( component, location, actor, radius ) : nullptr;
}

void UKRPipeConnectionComponentBase::UpdateClientCachedConnection()
{
	if( IsConnected() )
	{
		return;
	}
	const FVector Location = GetComponentLocation();
	const TArray<FOverlapResult> Overlaps = KRConnectionSearch::FindOverlaps( GetWorld(), Location, ClientPipePairingRadius, 0.f );

	KRConnectionSearch::TNearest<UKRPipeConnectionComponentBase> Nearest{ nullptr, FMath::Square( ClientPipePairingRadius ) };
	for( UKRPipeConnectionComponentBase* const Candidate : KRConnectionSearch::GetOverlappedConnections<UKRPipeConnectionComponentBase>( Overlaps, false ) )
	{
		if( Candidate != this && CanSnapTo( Candidate ) && !IsPipeSnapPoint( *Candidate ) && Candidate->IsConnected() )
		{
			Nearest.Offer( Candidate, static_cast<float>( FVector::DistSquared( Location, Candidate->GetComponentLocation() ) ) );
		}
	}
	mConnectedComponent = Nearest.Connection;
	MARK_PROPERTY_DIRTY_FROM_NAME( UKRPipeConnectionComponentBase, mConnectedComponent, this );
}
