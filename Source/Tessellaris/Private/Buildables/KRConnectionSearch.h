#pragma once

#include "Buildables/KRBuildable.h"
#include "Engine/OverlapResult.h"

class UKRFactoryConnectionComponent;
class UKRPipeConnectionComponentBase;

/** The steps that item ports and pipe connectors share when they search for a connection near a location. */
namespace KRConnectionSearch
{
	/** A real connection within this squared distance of a snap point blocks it. */
	inline constexpr double SnapPointBlockingDistanceSquared = 1000.0;

	/** Returns whether a connection is only a point that holograms snap to. Returns false for null. */
	bool IsSnapOnly( const UKRFactoryConnectionComponent* port );
	bool IsSnapOnly( const UKRPipeConnectionComponentBase* connector );

	/** Returns the direction in which a belt or pipe leaves a connection. It can leave a snap point both ways, and takes the side of the aim. */
	template<class ConnectionType> FVector GetLeaveDirection( const ConnectionType& connection, const FVector& aim )
	{
		const FVector Forward = connection.GetForwardVector();
		return IsSnapOnly( &connection ) && ( ( aim - connection.GetConnectorLocation() ) | Forward ) < 0.0 ? -Forward : Forward;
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
	TArray<AKRBuildable*> GetOverlappedBuildables( const TArray<FOverlapResult>& overlaps, bool resolveInstances );

	/** Returns the connections of those buildables, in the order of the overlaps and then of the components. */
	template<class ConnectionType> TArray<ConnectionType*> GetOverlappedConnections( const TArray<FOverlapResult>& overlaps, bool resolveInstances )
	{
		TArray<ConnectionType*> Connections;
		for( const AKRBuildable* const Buildable : GetOverlappedBuildables( overlaps, resolveInstances ) )
		{
			Connections.Append( TInlineComponentArray<ConnectionType*>( Buildable ) );
		}
		return Connections;
	}

	/** Returns the real connection that lies at a snap point, so that nothing can be joined there; null if there is none. */
	template<class ConnectionType> ConnectionType* FindObstacle( const FVector& snapPoint, const TArray<ConnectionType*>& connections )
	{
		const auto IsObstacle = [ &snapPoint ]( const ConnectionType* connection )
		{ return !IsSnapOnly( connection ) && FVector::DistSquared( snapPoint, connection->GetConnectorLocation( true ) ) < SnapPointBlockingDistanceSquared; };
		ConnectionType* const* const Obstacle = connections.FindByPredicate( IsObstacle );
		return Obstacle ? *Obstacle : nullptr;
	}

	/**
	 * Returns the nearest free connection, or the nearest snap point if that is closer and has no obstacle; null if there is neither. The connections of the
	 * preferred actor count beyond the radius.
	 */
	template<class ConnectionType, class PredicateType>
	ConnectionType* FindNearestTarget(
		const TArray<ConnectionType*>& connections, const FVector& location, float radius, const AActor* preferredActor, PredicateType isAllowed )
	{
		TNearest<ConnectionType> NearestFree, NearestSnapPoint;
		for( ConnectionType* const Connection : connections )
		{
			const float DistanceSquared = static_cast<float>( FVector::DistSquared( location, Connection->GetConnectorLocation( true ) ) );
			const bool IsNear = DistanceSquared < FMath::Square( radius ) || Connection->GetOwner() == preferredActor;
			if( IsNear && !Connection->IsConnected() && isAllowed( *Connection ) )
			{
				( IsSnapOnly( Connection ) ? NearestSnapPoint : NearestFree ).Offer( Connection, DistanceSquared );
			}
		}
		const bool IsSnapPointCloser = NearestSnapPoint.DistanceSquared < NearestFree.DistanceSquared;
		const bool IsSnapPointUsable = IsSnapPointCloser && !FindObstacle( NearestSnapPoint.Connection->GetConnectorLocation( true ), connections );
		return IsSnapPointUsable ? NearestSnapPoint.Connection : NearestFree.Connection;
	}

	/** Returns the belt or pipe of a class whose middle runs nearest to a location, within the distance; null if there is none. */
	template<class LineType>
	LineType* FindLineThrough( const UWorld* world, const FVector& location, float maxDistance, const UClass* lineClass = LineType::StaticClass() )
	{
		LineType* Nearest = nullptr;
		double NearestDistance = maxDistance;
		for( AKRBuildable* const Building : GetOverlappedBuildables( FindOverlaps( world, location, maxDistance ), true ) )
		{
			if( LineType* const Line = lineClass && Building->IsA( lineClass ) ? CastChecked<LineType>( Building ) : nullptr )
			{
				FVector Closest, Direction;
				Line->GetLocationAndDirectionAtOffset( Line->FindOffsetClosestToLocation( location ), Closest, Direction );
				const double Distance = FVector::Dist( Closest, location );
				Nearest = Distance < NearestDistance ? Line : Nearest;
				NearestDistance = FMath::Min( Distance, NearestDistance );
			}
		}
		return Nearest;
	}

	/**
	 * Returns the item port to which this one is linked, or null. A client does not know the link, and looks for the port that touches and faces this one, or for
	 * the attachment that stands in the joint of two belts. That lies up to half a metre from their ends.
	 */
	const UKRFactoryConnectionComponent* FindPartner( const UKRFactoryConnectionComponent& port );

	/**
	 * Returns how far an attachment must move along its line to where one of its side connections meets what was left there; 0 if there is nothing near. A
	 * player puts an attachment back by eye, and otherwise it would only look joined. findOther gets a side connection and how far it may move forwards or
	 * backwards, and returns what it would meet there, or null.
	 */
	template<class ConnectionType, class FinderType>
	double FindShiftToSide( const TArray<ConnectionType>& connections, const FVector& direction, FinderType findOther )
	{
		constexpr double MaxShift = 30.0;
		double Nearest = MAX_flt;
		for( const auto& Own : connections )
		{
			const bool IsAtSide = FMath::IsNearlyZero( Own->GetForwardVector() | direction, 0.01 );
			if( const auto* const Other = IsAtSide ? findOther( *Own, direction * MaxShift ) : nullptr )
			{
				const double Shift = ( Other->GetComponentLocation() - Own->GetComponentLocation() ) | direction;
				Nearest = FMath::Abs( Shift ) < FMath::Abs( Nearest ) ? Shift : Nearest;
			}
		}
		return Nearest < MAX_flt ? Nearest : 0.0;
	}

	/**
	 * On the server, looks again at the snap point of a support at which a client has aimed. On a slow line, a player goes on at a support before he has
	 * received what ends there. If a free connection that faces the own one has reached the support, it takes the place of the snap point. So does one in the
	 * place of a connection that is gone or dissolves, because what it belonged to has been replaced. Returns false if another connection blocks the snap point.
	 */
	template<class ConnectionType>
	bool TakeNewNeighbour( const ConnectionType& own, TObjectPtr<ConnectionType>& snapped,
		ConnectionType* ( *findCompatible )(const ConnectionType*, const FVector&, const AActor*, float))
	{
		constexpr double FacingDot = -0.99;
		const AKRBuildable* const Building = snapped ? Cast<AKRBuildable>( snapped->GetOwner() ) : nullptr;
		const bool IsGone = !snapped || ( Building && Building->GetIsDismantled() );
		if( !IsGone && !IsSnapOnly( snapped ) )
		{
			return true;
		}
		const FVector Location = snapped ? snapped->GetConnectorLocation( true ) : own.GetComponentLocation();
		const float Radius = FMath::Sqrt( SnapPointBlockingDistanceSquared );
		ConnectionType* const Partner = findCompatible( &own, Location, nullptr, Radius );
		if( Partner && !IsSnapOnly( Partner ) && ( Partner->GetForwardVector() | own.GetForwardVector() ) < FacingDot )
		{
			snapped = Partner;
			return true;
		}
		if( IsGone )
		{
			return true;
		}
		TArray<ConnectionType*> Connections = GetOverlappedConnections<ConnectionType>( FindOverlaps( own.GetWorld(), Location, Radius ), true );
		Connections.RemoveAll( []( const ConnectionType* each ) { return CastChecked<AKRBuildable>( each->GetOwner() )->GetIsDismantled(); } );
		return !FindObstacle( Location, Connections );
	}
}
