#include "Hologram/KRRouteGeometry.h"
#include "Hologram/KRSplineUtils.h"

namespace
{
	/** One end of a route, for choosing the side of its bend. */
	struct FBendingEnd
	{
		FVector Location;
		FVector Normal;
		FVector Side;
		float Radius;
		bool IsFree;

		bool HasOnItsRight( const FBendingEnd& other ) const { return ( ( other.Location - Location ) | Side ) > 0.0; }

		/** Returns whether this end's circle on the given side reaches across the line on which the other end travels. */
		bool CircleCrossesLineOf( const FBendingEnd& other, bool bendRight ) const
		{
			const FVector Centre = Location + Side * ( bendRight ? Radius : -Radius );
			return static_cast<float>( FMath::PointDistToLine( Centre, other.Normal, other.Location ) ) < Radius;
		}
	};

	/** Bends the leading end towards the other. The other bends towards the leading one too, unless the leading circle is in its way. */
	void ChooseSidesLedBy( const FBendingEnd& leading, const FBendingEnd& other, bool& out_leadingRight, bool& out_otherRight )
	{
		out_leadingRight = leading.HasOnItsRight( other );
		out_otherRight = leading.CircleCrossesLineOf( other, out_leadingRight ) ? out_leadingRight : other.HasOnItsRight( leading );
	}

	void ChooseBendSides( const FBendingEnd& start, const FBendingEnd& end, bool& out_startRight, bool& out_endRight )
	{
		if( start.IsFree && end.IsFree )
		{
			out_startRight = out_endRight = false;
		}
		else if( end.IsFree )
		{
			out_startRight = start.HasOnItsRight( end );
			out_endRight = !out_startRight;
		}
		else if( start.IsFree )
		{
			out_endRight = end.HasOnItsRight( start );
			out_startRight = !out_endRight;
		}
		else if( end.CircleCrossesLineOf( start, true ) || end.CircleCrossesLineOf( start, false ) )
		{
			ChooseSidesLedBy( end, start, out_endRight, out_startRight );
		}
		else
		{
			ChooseSidesLedBy( start, end, out_startRight, out_endRight );
		}
	}

	/** Converts to degrees from 0 to 360. An arc of almost a full turn is what rounding makes of no arc, so it becomes 0. */
	float ToBendDegrees( double radians )
	{
		constexpr float DegreesPerRadian = 57.2957763671875f;
		constexpr float AlmostFullTurn = 357.51f;

		const float Remainder = FMath::Fmod( static_cast<float>( radians ) * DegreesPerRadian, 360.f );
		const float Degrees = Remainder < 0.f ? Remainder + 360.f : Remainder;
		return Degrees < AlmostFullTurn ? Degrees : 0.f;
	}

	/** Returns the angle between the line through two circles' centres and their common tangent. Where there is no such tangent, it is a right angle. */
	float GetCommonTangentSlant( float startRadius, float endRadius, float distance, bool isInnerTangent )
	{
		const auto AngleOf = []( float opposite, float hypotenuse ) { return FMath::Asin( opposite < hypotenuse ? opposite / hypotenuse : 1.f ); };
		if( !isInnerTangent )
		{
			return AngleOf( FMath::Abs( endRadius - startRadius ), distance );
		}

		// An inner tangent crosses the line where that is divided in the ratio of the radii.
		const float DistanceToCrossing = startRadius > 0.f ? startRadius / ( startRadius + endRadius ) * distance : 0.f;
		return AngleOf( startRadius, DistanceToCrossing );
	}

	/** One of the two circles of a route, for measuring its arc. */
	struct FBendCircle
	{
		FVector Normal;
		float Radius;
		bool BendsRight;
	};

	/** Measures both arcs. The line is the unit direction from the start's centre to the end's, which lie the given distance apart. */
	void MeasureBends( const FBendCircle& start, const FBendCircle& end, const FVector& line, float distance, float& out_startAngle, float& out_endAngle )
	{
		using namespace KRRouteGeometry;

		const bool IsInnerTangent = start.BendsRight == end.BendsRight;
		const float Slant = GetCommonTangentSlant( start.Radius, end.Radius, distance, IsInnerTangent );
		const FVector Outward = start.BendsRight ? -GetSideVector( line ) : GetSideVector( line );
		const double StartHeading = GetAngleTowards<double>( start.Normal, line, Outward );
		const double EndHeading = GetAngleTowards<double>( end.Normal, line, Outward );

		out_startAngle = start.Radius > 0.f ? ToBendDegrees( StartHeading + Slant ) : 0.f;
		out_endAngle = end.Radius > 0.f ? ToBendDegrees( UE_PI + ( IsInnerTangent ? EndHeading : -EndHeading ) + Slant ) : 0.f;
	}
}

void FSplineUtils::CalcBendDirections2D( const FVector& startPos, const FVector& startNormal, float startRadius, const FVector& endPos,
	const FVector& endNormal, float endRadius, bool& out_startBendRight, bool& out_endBendRight )
{
	const auto Flatten = []( const FVector& pos, const FVector& normal, float radius )
	{
		const FVector FlatNormal = normal.GetSafeNormal2D();
		return FBendingEnd{ FVector( pos.X, pos.Y, 0.0 ), FlatNormal, KRRouteGeometry::GetSideVector( FlatNormal ), radius, normal.IsZero() };
	};
	ChooseBendSides( Flatten( startPos, startNormal, startRadius ), Flatten( endPos, endNormal, endRadius ), out_startBendRight, out_endBendRight );
}

void FSplineUtils::CalcBendDirections3D( const FVector& startPos, const FVector& startNormal, float startRadius, const FVector& endPos,
	const FVector& endNormal, float endRadius, bool& out_startBendRight, bool& out_endBendRight )
{
	FVector Chord;
	float Distance;
	( endPos - startPos ).ToDirectionAndLength( Chord, Distance );
	const FVector PlaneNormal = ( Chord ^ KRRouteGeometry::GetSideVector( Chord ) ).GetSafeNormal();
	const FVector PlaneUp = PlaneNormal.Z < 0.0 ? -PlaneNormal : PlaneNormal;

	const auto InPlane = [ &PlaneUp ]( const FVector& pos, const FVector& normal, float radius )
	{ return FBendingEnd{ pos, normal, ( PlaneUp ^ normal ).GetSafeNormal(), radius, normal.IsZero() }; };
	ChooseBendSides( InPlane( startPos, startNormal, startRadius ), InPlane( endPos, endNormal, endRadius ), out_startBendRight, out_endBendRight );
}

void FSplineUtils::CalcBendAngles2D( const FVector& startCentre, const FVector& startNormal, float startRadius, bool startBendRight, const FVector& endCentre,
	const FVector& endNormal, float endRadius, bool endBendRight, float& out_startAngle, float& out_endAngle )
{
	const FVector Offset = endCentre - startCentre;
	MeasureBends( { startNormal.GetSafeNormal2D(), startNormal.IsZero() ? 0.f : startRadius, startBendRight },
		{ endNormal.GetSafeNormal2D(), endNormal.IsZero() ? 0.f : endRadius, endBendRight }, Offset.GetSafeNormal2D(), static_cast<float>( Offset.Size2D() ),
		out_startAngle, out_endAngle );
}

void FSplineUtils::CalcBendAngles3D( const FVector& startCentre, const FVector& startNormal, float startRadius, bool startBendRight, const FVector& endCentre,
	const FVector& endNormal, float endRadius, bool endBendRight, float& out_startAngle, float& out_endAngle )
{
	FVector Line;
	float Distance;
	( endCentre - startCentre ).ToDirectionAndLength( Line, Distance );
	MeasureBends( { startNormal, startNormal.IsZero() ? 0.f : startRadius, startBendRight }, { endNormal, endNormal.IsZero() ? 0.f : endRadius, endBendRight },
		Line, Distance, out_startAngle, out_endAngle );
}
