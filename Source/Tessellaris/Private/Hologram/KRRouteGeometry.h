#pragma once

#include "Hologram/KRSplineBuilder.h"

/** The small pieces of geometry that the routes of FSplineUtils share. */
namespace KRRouteGeometry
{
	/** Where a route currently is, and its unit direction there, which may be zero. */
	struct FRouteHead
	{
		FVector Location;
		FVector Direction;
	};

	inline FRouteHead GetRouteHead( const FSplineBuilder& builder )
	{
		checkf( builder.SplineData.Num() > 0, TEXT( "Uninitialized spline builder used." ) );
		return { builder.SplineData.Last().Location, builder.SplineData.Last().LeaveTangent.GetSafeNormal() };
	}

	/** Returns the horizontal unit vector to the right of a direction; zero for a vertical one. */
	inline FVector GetSideVector( const FVector& direction ) { return ( FVector::UpVector ^ direction ).GetSafeNormal(); }

	/** Returns the angle in radians from forward to a direction, positive towards side. It is 0 where the direction has no part along either. */
	template<class FloatType> FloatType GetAngleTowards( const FVector& direction, const FVector& forward, const FVector& side )
	{
		const FloatType Across = static_cast<FloatType>( direction | side );
		const FloatType Along = static_cast<FloatType>( direction | forward );
		return Across == 0 && Along == 0 ? 0 : FMath::Atan2( Across, Along );
	}

	/** Returns the heading of a direction, laid onto a surface. It is as much shorter than 1 as the direction is steep. */
	inline FVector LayOnSurface( const FVector& direction, const FVector& surfaceNormal )
	{
		return ( FVector::UpVector ^ direction.GetSafeNormal() ) ^ surfaceNormal;
	}

	inline void SetTangents( FSplinePointData& point, const FVector& tangent ) { point.ArriveTangent = point.LeaveTangent = tangent; }

	/** Returns the tangent length with which one cubic segment follows a circular arc. Angles beyond 198 degrees, which it cannot follow, count as 198. */
	inline float GetArcTangentLength( float radians, float radius )
	{
		constexpr float MaxArc = 3.4557521f;
		return 4.f * FMath::Tan( FMath::Clamp( radians, 0.f, MaxArc ) * 0.25f ) * radius;
	}
}
