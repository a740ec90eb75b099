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

	/**
	 * On the server, looks again at the snap point of a support at which a client has aimed. On a slow line, a player goes on at a support before he has
	 * received what ends there. If a free connection that faces the own one has reached the support, it takes the place of the snap point. So does one in the
	 * place of a connection that is gone or dissolves, because what it belonged to has been replaced. Returns false if another connection blocks the snap point.
	 */
	template<class ConnectionType>
	bool TakeNewNeighbour( const ConnectionType& own, TObjectPtr<ConnectionType>& snapped, bool ( *isSnapPoint )( const ConnectionType* ),
		ConnectionType* ( *findCompatible )(const ConnectionType*, const FVector&, const AActor*, float))
	{
		constexpr double FacingDot = -0.99;
		const AKRBuildable* const Building = snapped ? Cast<AKRBuildable>( snapped->GetOwner() ) : nullptr;
		const bool IsGone = !snapped || ( Building && Building->GetIsDismantled() );
		if( !IsGone && !isSnapPoint( snapped ) )
		{
			return true;
		}
		const FVector Location = snapped ? snapped->GetConnectorLocation( true ) : own.GetComponentLocation();
		const float Radius = FMath::Sqrt( SnapPointBlockingDistanceSquared );
		ConnectionType* const Partner = findCompatible( &own, Location, nullptr, Radius );
		if( Partner && !isSnapPoint( Partner ) && ( Partner->GetForwardVector() | own.GetForwardVector() ) < FacingDot )
		{
			snapped = Partner;
			return true;
		}
		if( IsGone )
		{
			return true;
		}
		const auto IsObstacle = [ & ]( const ConnectionType* connection )
		{
			return !isSnapPoint( connection ) && !CastChecked<AKRBuildable>( connection->GetOwner() )->GetIsDismantled()
				&& FVector::DistSquared( Location, connection->GetConnectorLocation( true ) ) < SnapPointBlockingDistanceSquared;
		};
		return !GetOverlappedConnections<ConnectionType>( FindOverlaps( own.GetWorld(), Location, Radius ), true ).ContainsByPredicate( IsObstacle );
	}
}
