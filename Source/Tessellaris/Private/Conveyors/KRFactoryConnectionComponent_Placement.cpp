/*
 * Finds factory ports around a point and decides which two ports may connect or snap to each
 * other. Each search runs an overlap query, turns the buildables it hits into ports with the
 * wanted connector, and then filters those by direction and distance. GetCompatibleSnapDirection
 * is the root of the pairing rules: CanConnectTo, CanSnapTo and
 * FindCompatibleOverlappingConnections all build on it.
 */
#include "Conveyors/KRFactoryConnectionComponent.h"

#include "Algo/StableSort.h"
#include "Buildables/KRBuildable.h"
#include "Buildables/KRConnectionSearch.h"

namespace
{
	/**
	 * Returns the ports with the connector on the overlapped live buildables, each once.
	 * An instanced mesh stands for its building if resolveInstances is set.
	 */
	TArray<UKRFactoryConnectionComponent*> GetOverlappedPorts(
		const TArray<FOverlapResult>& overlaps, EFactoryConnectionConnector connector, bool resolveInstances )
	{
		TArray<UKRFactoryConnectionComponent*> Ports = KRConnectionSearch::GetOverlappedConnections<UKRFactoryConnectionComponent>(
			overlaps, resolveInstances );
		Ports.RemoveAll( [ connector ]( const UKRFactoryConnectionComponent* port ) { return port->GetConnector() != connector; } );
		return Ports;
	}

	float GetDistanceSquaredToPort( const FVector& location, const UKRFactoryConnectionComponent& port )
	{
		return static_cast<float>( FVector::DistSquared( location, port.GetConnectorLocation( true ) ) );
	}

	// FCD_ANY is a wildcard only as the wanted direction. A port whose own direction is FCD_ANY
	// does not answer a request for FCD_INPUT.
	bool PortHasDirection( const UKRFactoryConnectionComponent& port, EFactoryConnectionDirection direction )
	{
		return direction == EFactoryConnectionDirection::FCD_ANY || direction == port.GetDirection();
	}

	/** Returns the number at the end of the port's name, or -1. */
	int64 GetNumberInPortName( const UKRFactoryConnectionComponent* port )
	{
		const FString Name = port->GetName();
		int32 Start = Name.Len();
		// Walks back over the trailing digits. "Input12" stops at Start 5 and gives 12; "Input"
		// leaves Start at the end and gives -1.
		while( Start > 0 && FChar::IsDigit( Name[ Start - 1 ] ) )
		{
			--Start;
		}
		return Start < Name.Len() ? FCString::Atoi64( *Name + Start ) : -1;
	}
}

EFactoryConnectionDirection UKRFactoryConnectionComponent::GetCompatibleSnapDirection() const
{
	switch( mDirection )
	{
	case EFactoryConnectionDirection::FCD_INPUT: return EFactoryConnectionDirection::FCD_OUTPUT;
	case EFactoryConnectionDirection::FCD_OUTPUT: return EFactoryConnectionDirection::FCD_INPUT;
	case EFactoryConnectionDirection::FCD_ANY:
	case EFactoryConnectionDirection::FCD_SNAP_ONLY: return EFactoryConnectionDirection::FCD_ANY;
	default: return EFactoryConnectionDirection::FCD_MAX;
	}
}

bool UKRFactoryConnectionComponent::CanConnectTo( const UKRFactoryConnectionComponent* other ) const
{
	// Without IsInputOrOutput, two FCD_ANY ports would pass, since FCD_ANY is its own counterpart.
	// Both ports must also have the same blueprint designer, or both have none.
	return other && GetOuterBlueprintDesigner() == other->GetOuterBlueprintDesigner() && IsInputOrOutput() && other->mDirection == GetCompatibleSnapDirection();
}

bool UKRFactoryConnectionComponent::CanSnapTo( const UKRFactoryConnectionComponent* other ) const
{
	if( !other || GetOuterBlueprintDesigner() != other->GetOuterBlueprintDesigner() )
	{
		return false;
	}
	// Wider than CanConnectTo: one FCD_ANY or FCD_SNAP_ONLY port on either side is enough. An
	// input may therefore snap to a snap-only port, though it cannot connect to it.
	return GetCompatibleSnapDirection() == EFactoryConnectionDirection::FCD_ANY || other->GetCompatibleSnapDirection() == EFactoryConnectionDirection::FCD_ANY
		|| CanConnectTo( other );
}

UKRFactoryConnectionComponent* UKRFactoryConnectionComponent::FindOverlappingConnections( UWorld* world, const FVector& location, const AActor* preferredActor,
	float radius, EFactoryConnectionConnector connector, EFactoryConnectionDirection direction, const TArray<TSubclassOf<AKRBuildable>>& allowedClasses )
{
	const auto IsAllowed = [ & ]( const UKRFactoryConnectionComponent& port )
	{
		// A null entry matches no owner, so a list that holds only nulls rejects every port, while
		// an empty list accepts every owner.
		const auto IsClassOfOwner = [ &port ]( const TSubclassOf<AKRBuildable>& allowed ) { return allowed && port.GetOwner()->IsA( allowed ); };
		// Snap-only ports pass whatever direction is asked for.
		return ( KRConnectionSearch::IsSnapOnly( &port ) || PortHasDirection( port, direction ) )
			&& ( allowedClasses.IsEmpty() || allowedClasses.ContainsByPredicate( IsClassOfOwner ) );
	};
	const TArray<FOverlapResult> Overlaps = KRConnectionSearch::FindOverlaps( world, location, radius );
	return KRConnectionSearch::FindNearestTarget( GetOverlappedPorts( Overlaps, connector, true ), location, radius, preferredActor, IsAllowed );
}

UKRFactoryConnectionComponent* UKRFactoryConnectionComponent::FindCompatibleOverlappingConnections(
	const UKRFactoryConnectionComponent* component, const FVector& location, const AActor* preferredActor, float radius )
{
	if( !component )
	{
		return nullptr;
	}
	// Searches for the counterpart direction: an input looks for outputs, and a snap-only port
	// accepts ports of any direction.
	return FindOverlappingConnections(
		component->GetWorld(), location, preferredActor, radius, component->mConnector, component->GetCompatibleSnapDirection() );
}

int32 UKRFactoryConnectionComponent::FindAllOverlappingConnections( TArray<UKRFactoryConnectionComponent*>& out_connections, UWorld* world,
	const FVector& location, float radius, EFactoryConnectionConnector connector, EFactoryConnectionDirection direction )
{
	const TArray<FOverlapResult> Overlaps = KRConnectionSearch::FindOverlaps( world, location, radius );
	// Instances are not resolved here, unlike in the search for obstacles below.
	for( UKRFactoryConnectionComponent* const Port : GetOverlappedPorts( Overlaps, connector, false ) )
	{
		// A building can touch the sphere while its port lies outside, so the port itself is
		// measured. The limit is exclusive: at radius 100, a port exactly 100 away is left out. If
		// FCD_ANY is wanted, snap-only ports pass the direction test and the obstacle check is
		// skipped.
		if( GetDistanceSquaredToPort( location, *Port ) < FMath::Square( radius )
			&& ( PortHasDirection( *Port, direction )
				|| ( KRConnectionSearch::IsSnapOnly( Port ) && !CheckIfSnapOnlyIsBlockedByOtherConnection( Port, Overlaps ) ) ) )
		{
			// Ports are appended to what the caller's array already holds, and the returned count
			// covers both.
			out_connections.Add( Port );
		}
	}
	return out_connections.Num();
}

UKRFactoryConnectionComponent* UKRFactoryConnectionComponent::CheckIfSnapOnlyIsBlockedByOtherConnection(
	const UKRFactoryConnectionComponent* snapPoint, const TArray<FOverlapResult>& overlaps )
{
	// Returns the blocking port, or null if the snap point is free. Only ports from the given
	// overlaps are considered, so the caller's search sphere limits what can block.
	return KRConnectionSearch::FindObstacle( snapPoint->GetConnectorLocation( true ), GetOverlappedPorts( overlaps, snapPoint->mConnector, true ) );
}

void UKRFactoryConnectionComponent::SortComponentList( TInlineComponentArray<UKRFactoryConnectionComponent*>& components )
{
	// Sorts by value, so port 2 comes before port 10. Ports without a number count as -1 and come
	// first, and ports with equal numbers keep their order.
	Algo::StableSortBy( components, &GetNumberInPortName );
}
