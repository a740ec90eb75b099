#pragma once

#include "Buildables/KRBuildable.h"
#include "Engine/OverlapResult.h"

/** The steps that item ports and pipe connectors share when they search for a connection near a location. */
namespace KRConnectionSearch
{
	/** A real connection within this squared distance of a snap point blocks it. */
	inline constexpr double SnapPointBlockingDistanceSquared = 1000.0;

	/**
	 * Exchanges the snap point at which a client has aimed for the connection that has reached it since, if there is one that faces the own connection. On a
	 * slow line, a player goes on at a support before he has received what ends there.
	 */
	template<class ConnectionType>
	void TakeNewNeighbour( const ConnectionType& own, TObjectPtr<ConnectionType>& snapPoint,
		ConnectionType* ( *findConnection )(const ConnectionType*, const FVector&, const AActor*, float))
	{
		constexpr double FacingDot = -0.99;
		ConnectionType* const Other = findConnection( &own, own.GetComponentLocation(), nullptr, FMath::Sqrt( SnapPointBlockingDistanceSquared ) );
		if( Other && ( Other->GetForwardVector() | own.GetForwardVector() ) < FacingDot )
		{
			snapPoint = Other;
		}
	}

	/** The nearest of the connections that were offered; the earlier one wins a tie. */
	template<class ConnectionType> struct TNearest
	{
		ConnectionType* Connection = nullptr;
		float DistanceSquared = MAX_flt;

		void Offer( ConnectionType* connection, float distanceSquared )
		{
			if( distanceSquared < DistanceSquared )
			{
				Connection = connection;
				DistanceSquared = distanceSquared;
			}
		}
	};

	/** Returns what overlaps a sphere that is larger than the radius by the margin. */
	TArray<FOverlapResult> FindOverlaps( const UWorld* world, const FVector& location, float radius, float margin = 10.f );

	/** Returns the overlapped live buildables, each once. An instanced mesh stands for its building if resolveInstances is set. */
	TArray<const AKRBuildable*> GetOverlappedBuildables( const TArray<FOverlapResult>& overlaps, bool resolveInstances );

	/** Returns the connections of those buildables, in the order of the overlaps and then of the components. */
	template<class ConnectionType> TArray<ConnectionType*> GetOverlappedConnections( const TArray<FOverlapResult>& overlaps, bool resolveInstances )
	{
		TArray<ConnectionType*> Connections;
		for( const AKRBuildable* Buildable : GetOverlappedBuildables( overlaps, resolveInstances ) )
		{
			Connections.Append( TInlineComponentArray<ConnectionType*>( Buildable ) );
		}
		return Connections;
	}
}
