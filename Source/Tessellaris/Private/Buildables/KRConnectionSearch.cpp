/*
 * Finds connections near a location by physics overlap. FindOverlaps gathers the raw hits,
 * GetOverlappedBuildables reduces them to buildings, and FindPartner uses both to infer which item
 * port another one is linked to when the link itself is not known.
 */
#include "Buildables/KRConnectionSearch.h"

#include "AbstractInstanceManager.h"
#include "Buildables/KRBuildableConveyorAttachment.h"
#include "CollisionShape.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Engine/World.h"
#include "Pipes/KRPipeConnectionComponent.h"

bool KRConnectionSearch::IsSnapOnly( const UKRFactoryConnectionComponent* port )
{
	return port && port->GetDirection() == EFactoryConnectionDirection::FCD_SNAP_ONLY;
}

bool KRConnectionSearch::IsSnapOnly( const UKRPipeConnectionComponentBase* connector )
{
	return connector && connector->GetPipeConnectionType() == EPipeConnectionType::PCT_SNAP_ONLY;
}

TArray<FOverlapResult> KRConnectionSearch::FindOverlaps( const UWorld* world, const FVector& location, float radius, float margin )
{
	TArray<FOverlapResult> Overlaps;
	if( world )
	{
		world->OverlapMultiByChannel( Overlaps, location, FQuat::Identity, ECC_WorldDynamic, FCollisionShape::MakeSphere( radius + margin ) );
	}
	return Overlaps;
}

TArray<AKRBuildable*> KRConnectionSearch::GetOverlappedBuildables( const TArray<FOverlapResult>& overlaps, bool resolveInstances )
{
	TArray<AKRBuildable*> Buildables;
	for( const FOverlapResult& Overlap : overlaps )
	{
		AActor* Actor = Overlap.GetActor();
		if( resolveInstances && Cast<AAbstractInstanceManager>( Actor ) )
		{
			FInstanceHandle Instance;
			// An instanced mesh reports the manager as its actor, so the building has to be taken
			// from the instance handle. If that fails, the null actor is dropped by the cast
			// below.
			Actor = AAbstractInstanceManager::ResolveOverlap( Overlap, Instance ) ? Instance.GetOwner() : nullptr;
		}
		if( AKRBuildable* const Buildable = Cast<AKRBuildable>( Actor ); IsValid( Buildable ) )
		{
			// A building can be hit through several of its components, and must still appear once,
			// at the place of its first hit.
			Buildables.AddUnique( Buildable );
		}
	}
	return Buildables;
}

const UKRFactoryConnectionComponent* KRConnectionSearch::FindPartner( const UKRFactoryConnectionComponent& port )
{
	// Only a port that counts as connected but has no known partner goes on to the search. An
	// unconnected one returns null here.
	if( port.GetConnection() || !port.IsConnected() )
	{
		return port.GetConnection();
	}
	constexpr float MaxGapAtAttachment = 50.f;
	const auto IsAtAttachment = []( const UKRFactoryConnectionComponent& each ) { return each.GetOwner()->IsA<AKRBuildableConveyorAttachment>(); };
	const UKRFactoryConnectionComponent* Partner = nullptr;
	double LeastGap = 1.0;
	const TArray<FOverlapResult> Overlaps = FindOverlaps( port.GetWorld(), port.GetComponentLocation(), MaxGapAtAttachment );
	for( const UKRFactoryConnectionComponent* const Other : GetOverlappedConnections<UKRFactoryConnectionComponent>( Overlaps, true ) )
	{
		// If exactly one of the two ports is on an attachment, 50 units of distance are forgiven;
		// otherwise the ports must be less than 1 unit apart. An attachment port 30 units from a
		// belt end has a gap of -20, and so wins over another belt end right at the spot, whose
		// gap is 0.
		const double Room = IsAtAttachment( *Other ) != IsAtAttachment( port ) ? MaxGapAtAttachment : 0.0;
		const double Gap = FVector::Dist( Other->GetComponentLocation(), port.GetComponentLocation() ) - Room;
		// The dot product below -0.9 demands that the ports face each other to within about 26
		// degrees.
		if( Gap < LeastGap && Other->GetOwner() != port.GetOwner() && Other->IsConnected() && port.CanConnectTo( Other )
			&& ( Other->GetForwardVector() | port.GetForwardVector() ) < -0.9 )
		{
			Partner = Other;
			LeastGap = Gap;
		}
	}
	return Partner;
}
