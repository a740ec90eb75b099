/*
 * Appends straight, curved or path-following segments to a spline builder, and works out tangents
 * for single segments. The building functions continue from the builder's last point, so the
 * builder must have been started. Where they return false, they have added nothing. An end normal
 * points against the direction of travel, which is why it is negated to get an arrive tangent; a
 * zero normal leaves the end's direction open.
 */
#include "Hologram/KRSplineUtils.h"

#include "Components/SplineComponent.h"
#include "GameFramework/Actor.h"
#include "Hologram/KRHologramPathingGrid.h"
#include "Hologram/KRRouteGeometry.h"

bool FSplineUtils::BuildStraightSpline2D( FSplineBuilder& builder, const FVector& endPos, const FVector& endNormal, float minDot )
{
	const FVector StartPos = KRRouteGeometry::GetRouteHead( builder ).Location;
	const FVector StartTangent = builder.SplineData.Last().LeaveTangent;
	const FVector Line = ( endPos - StartPos ).GetSafeNormal2D();

	// The dot product is the cosine of the angle to the line. With a minDot of 0.9, a start 20
	// degrees off (0.94) fits and one 30 degrees off (0.87) does not. The end normal faces back,
	// hence the negative limit.
	const bool StartFits = StartTangent.IsZero() || ( StartTangent.GetSafeNormal2D() | Line ) >= minDot;
	const bool EndFits = endNormal.IsZero() || ( endNormal.GetSafeNormal2D() | Line ) <= -minDot;
	if( !StartFits || !EndFits )
	{
		return false;
	}
	builder.AddSegment( endPos, FVector( Line.X, Line.Y, endNormal.Z ).GetSafeNormal() * CalcStraightTangentMagnitude( StartPos, endPos ) );
	return true;
}

bool FSplineUtils::BuildStraightSpline3D( FSplineBuilder& builder, const FVector& endPos, const FVector& endNormal, float minDot )
{
	const KRRouteGeometry::FRouteHead Start = KRRouteGeometry::GetRouteHead( builder );
	const FVector Line = ( endPos - Start.Location ).GetSafeNormal();

	// Unlike in the 2D version, a start without a direction is refused here.
	const bool StartFits = !builder.SplineData.Last().LeaveTangent.IsZero() && ( Start.Direction | Line ) >= minDot;
	const bool EndFits = endNormal.IsZero() || ( endNormal.GetSafeNormal() | Line ) <= -minDot;
	if( !StartFits || !EndFits )
	{
		return false;
	}
	builder.AddSegment( endPos, ( endNormal.IsZero() ? Line : -endNormal ) * CalcStraightTangentMagnitude( Start.Location, endPos ) );
	return true;
}

bool FSplineUtils::BuildCurveSpline( FSplineBuilder& builder, float ignored, const FVector& endPos, FVector endNormal )
{
	constexpr float TangentLength = 500.f;

	const KRRouteGeometry::FRouteHead Start = KRRouteGeometry::GetRouteHead( builder );
	if( endNormal.IsZero() )
	{
		// Mirroring at the chord makes the curve symmetrical. Heading along +X to an end at 45
		// degrees, the normal becomes (0, -1, 0), so the route arrives along +Y.
		endNormal = Start.Direction.MirrorByVector( ( endPos - Start.Location ).GetSafeNormal() );
	}
	builder.AddSegment( endPos, endNormal * -TangentLength );
	return true;
}

bool FSplineUtils::BuildTangentBasedSpline3D(
	FSplineBuilder& builder, const FVector& endPos, const FVector& endNormal, float tangentLength, UWorld* world, FVector debugOffset )
{
	const FVector StartPos = KRRouteGeometry::GetRouteHead( builder ).Location;
	const FVector StartTangent = builder.SplineData.Last().LeaveTangent;
	if( StartTangent.IsZero() )
	{
		return false;
	}

	if( endNormal.IsZero() )
	{
		// Without an arrive tangent only the start shapes the curve. The leave tangent still tells where the route is heading.
		const FVector Ahead = StartPos + StartTangent * tangentLength * 0.25;
		builder.AddSegment( endPos, ( endPos - Ahead ).GetSafeNormal() * tangentLength );
		// The arrive tangent is cleared only afterwards, because AddSegment has by then scaled the
		// start's leave tangent to tangentLength. Passing zero in would have wiped out that
		// tangent too.
		builder.SplineData.Last().ArriveTangent = FVector::ZeroVector;
	}
	else
	{
		builder.AddSegment( endPos, endNormal * -tangentLength );
	}
	return true;
}

bool FSplineUtils::BuildPathDataDefinedSpline( FSplineBuilder& builder, const TArray<FHologramAStarNode>& path, float tangentLength,
	const FVector& startDirection, const FVector& endDirection, const AActor* actor )
{
	if( path.Num() < 2 )
	{
		return false;
	}

	const auto GetLocation = [ &path ]( int32 index ) { return path[ index ].mPathingPoint->mWorldLocation; };
	const auto GetStepTo = [ &GetLocation ]( int32 index ) { return ( GetLocation( index ) - GetLocation( index - 1 ) ).GetSafeNormal(); };
	const auto IsTurn = []( const FVector& from, const FVector& to )
	{
		constexpr double CosineOf45Degrees = 0.707;
		// The absolute value means that a step straight back does not count as a turn, only one
		// that leaves the axis by more than about 45 degrees.
		return FMath::Abs( from | to ) < CosineOf45Degrees;
	};

	// A zero start direction gives a dot product of 0, which counts as a turn, so the first step
	// then sets the heading.
	FVector Heading = IsTurn( startDirection, GetStepTo( 1 ) ) ? GetStepTo( 1 ) : startDirection;
	FVector LastCorner = GetLocation( 0 );
	for( int32 Index = 2; Index < path.Num(); ++Index )
	{
		const FVector Step = GetStepTo( Index );
		// Nodes are skipped until the heading turns. The last index closes the stretch at the node
		// before it, so a path of two nodes adds no segment and still returns true.
		if( Index == path.Num() - 1 || IsTurn( Heading, Step ) )
		{
			const FVector Corner = GetLocation( Index - 1 );
			const FVector Tangent = ( Corner - LastCorner ).GetSafeNormal() * tangentLength;
			// Each straight stretch stops short of its corners, and the segment joining it to the
			// next one rounds the corner. With corners 1000 apart and a tangentLength of 200, it
			// runs from 200 to 800.
			builder.AddSegment( actor->GetActorTransform().InverseTransformPosition( LastCorner ) + Tangent, Tangent );
			builder.AddSegment( actor->GetActorTransform().InverseTransformPosition( Corner ) - Tangent, Tangent );
			LastCorner = Corner;
			Heading = Step;
		}
	}
	return true;
}

// Joins two points by a horizontal circular arc that leaves along the start's tangent. The angle
// between that tangent and the chord is half the arc. Heading along +X to (100, 100), it is 45
// degrees, so the radius is 100, both tangents are about 166 long and the route arrives along +Y.
void FSplineUtils::CalcAutoCurveSpline( FSplinePointData& start, FSplinePointData& end )
{
	constexpr float MinArc = 0.1f;
	constexpr float MinSine = 0.000001f;

	const FVector StartDirection = start.LeaveTangent.GetSafeNormal2D();
	const FVector Chord = ( end.Location - start.Location ).GetSafeNormal2D();
	const float Distance = static_cast<float>( FVector::Dist2D( start.Location, end.Location ) );
	const float Cosine = static_cast<float>( StartDirection | Chord );
	const float HalfArc = FMath::Acos( FMath::Clamp( Cosine, -1.f, 1.f ) );

	// Below 0.1 radians the arc is almost straight, so the distance itself serves as the length
	// and no division by a tiny sine is needed.
	float Length = Distance;
	if( 2.f * HalfArc > MinArc )
	{
		// For an end exactly behind the start, rounding makes the sine negative, which would turn both tangents round.
		const float Radius = Distance * 0.5f / FMath::Max( FMath::Sin( HalfArc ), MinSine );
		Length = KRRouteGeometry::GetArcTangentLength( 2.f * HalfArc, Radius );
	}
	start.ArriveTangent = start.LeaveTangent = StartDirection * Length;
	end.ArriveTangent = end.LeaveTangent = ( Chord * ( 2.f * Cosine ) - StartDirection ) * Length;
}

float FSplineUtils::CalcStraightTangentMagnitude( const FVector& fromPos, const FVector& toPos, float scale )
{
	constexpr double MinMagnitude = 50.0;
	constexpr double MaxMagnitude = 600.0;
	// Half the distance, so 800 gives 400, while at scale 1 a distance of 3000 gives 600 and one
	// of 60 gives 50. The minimum is applied last and wins even where a small scale puts the
	// maximum below it.
	return static_cast<float>( FMath::Max( FMath::Min( FVector::Dist( fromPos, toPos ) * 0.5, scale * MaxMagnitude ), MinMagnitude ) );
}

float FSplineUtils::CalcTangentRatioAtSplit( const USplineComponent* spline, float distance )
{
	const int32 Point = spline->GetSplinePointAtDistanceAlongSpline( distance );
	if( Point >= spline->GetNumberOfSplinePoints() - 1 )
	{
		return 1.f;
	}
	// The ratio is measured in input key, not in length: a key of 2.25 on the segment from point 2
	// gives 0.25, wherever that lies by distance.
	return spline->GetInputKeyAtDistanceAlongSpline( distance ) - spline->GetInputKeyValueAtSplinePoint( Point );
}
