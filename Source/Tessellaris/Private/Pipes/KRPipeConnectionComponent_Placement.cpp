#include "Pipes/KRPipeConnectionComponent.h"

#include "Buildables/KRConnectionSearch.h"
#include "Net/Core/PushModel/PushModel.h"

/** How far from a connector a client searches for the partner that it has not received. */
static constexpr float ClientPipePairingRadius = 80.f;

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
		if( Candidate != this && CanSnapTo( Candidate ) && !KRConnectionSearch::IsSnapOnly( Candidate ) && Candidate->IsConnected() )
		{
			Nearest.Offer( Candidate, static_cast<float>( FVector::DistSquared( Location, Candidate->GetComponentLocation() ) ) );
		}
	}
	mConnectedComponent = Nearest.Connection;
	MARK_PROPERTY_DIRTY_FROM_NAME( UKRPipeConnectionComponentBase, mConnectedComponent, this );
}
