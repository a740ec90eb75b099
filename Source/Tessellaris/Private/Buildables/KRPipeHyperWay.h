#pragma once

#include "Components/SplineComponent.h"
#include "Pipes/KRPipeHyperInterface.h"

/** A way along a spline between two connections: a whole hypertube, a booster, or one path of a junction. It answers the questions of a traveller. */
struct FPipeHyperWay
{
	const USplineComponent& Spline;
	UKRPipeConnectionComponentBase* Connection0;
	UKRPipeConnectionComponentBase* Connection1;

	/** Returns the connection that is passed at a distance on a way of this length; null between the ends. */
	static UKRPipeConnectionComponentBase* GetEndAt(
		float distance, float length, UKRPipeConnectionComponentBase* connection0, UKRPipeConnectionComponentBase* connection1 )
	{
		if( distance <= 0.f )
		{
			return connection0;
		}
		return distance >= length ? connection1 : nullptr;
	}

	UKRPipeConnectionComponentBase* GetEndAt( float distance ) const { return GetEndAt( distance, Spline.GetSplineLength(), Connection0, Connection1 ); }

	/** Returns the other end with the length of the way, or nothing if the entry is no end of it. */
	IKRPipeHyperInterface::FExits GetExits( const UKRPipeConnectionComponentBase* entry ) const
	{
		IKRPipeHyperInterface::FExits Exits;
		if( entry == Connection0 || entry == Connection1 )
		{
			Exits.Emplace( entry == Connection0 ? Connection1 : Connection0, Spline.GetSplineLength() );
		}
		return Exits;
	}

	void GetLocationAndDirection( float distance, FVector& out_location, FVector& out_direction ) const
	{
		const float Distance = FMath::Clamp( distance, 0.f, Spline.GetSplineLength() );
		out_location = Spline.GetWorldLocationAtDistanceAlongSpline( Distance );
		out_direction = Spline.GetWorldDirectionAtDistanceAlongSpline( Distance );
	}
};
