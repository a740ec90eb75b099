#pragma once

#include "Buildables/KRBuildable.h"
#include "Engine/OverlapResult.h"

/** The steps that item ports and pipe connectors share when they search for a connection near a location. */
namespace KRConnectionSearch
{
	/** A real connection within this squared distance of a snap point blocks it. */
	inline constexpr double SnapPointBlockingDistanceSquared = 1000.0;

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
