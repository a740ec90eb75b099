/*
 * Writes the route between two ends, given in world space, into mSplineData.
 * RouteSelectedSplineMode picks the method for the build mode, and BeginRoute converts the ends
 * into the actor's space, so the actor has to stand in its place beforehand. The modes try a
 * straight pipe where they can, then put leads at the ends and bends between them. Failure shows
 * as a disqualifier and not as a return value, so callers carry on with whatever spline results.
 * The noodle is also measured and repaired after it is built.
 */
#include "Hologram/KRPipelineHologram.h"

#include "Hologram/KRHologramBuildModeDescriptor.h"
#include "Hologram/KRPipeDisqualifiers.h"
#include "Hologram/KRPipeRoute.h"
#include "Hologram/KRRouteGeometry.h"
#include "Pipes/KRPipeConnectionComponent.h"

namespace
{
	/** The least lead of the modes that bend in space, and of the noodle. */
	constexpr float MinPipeLead = 100.f;
	constexpr float MinNoodleLead = 70.f;

	/** One half of a noodle, seen from its own end of the route. The end's half is looked at against the direction of travel. */
	struct FNoodleSide
	{
		FVector LeadPoint;
		FVector Direction;
		FVector OtherLeadPoint;

		/** 1 if the distance along the spline grows away from this end, else -1. */
		float Sense;
	};

	/** An arc that leaves a lead point on the circle of the tightest bend that is safely allowed. */
	struct FNoodleArc
	{
		FVector Exit;
		FVector ExitDirection;
		float TangentLength;
	};

	/** Returns the distance at which the noodle, between a fault and its middle, comes closest to the lead point. What lies behind that point counts as closer. */
	float FindNoodleReturn( const USplineComponent& spline, const FNoodleSide& side, float fault )
	{
		constexpr float SkippedAfterFault = 30.f;
		constexpr float SampleStep = 10.f;

		const float Middle = 0.5f * spline.GetSplineLength();
		const auto GetOffset = [ & ]( float distance )
		{ return spline.GetLocationAtDistanceAlongSpline( distance, ESplineCoordinateSpace::Local ) - side.LeadPoint; };

		// The search begins 30 past the fault, towards the middle, so that the faulty bend itself
		// is not picked.
		float Distance = fault + side.Sense * SkippedAfterFault;
		float Best = Distance;
		double BestScore = GetOffset( Distance ).SizeSquared();
		// One condition serves both halves: from the start it runs while the distance is below the
		// middle, from the end while it is not. A search that begins beyond the middle takes no
		// samples and returns its first distance.
		while( ( Distance < Middle ) == ( side.Sense > 0.f ) )
		{
			Distance += side.Sense * SampleStep;
			const FVector Offset = GetOffset( Distance );
			const double Ahead = side.Direction | Offset;
			// A sample 50 or more ahead of the lead point keeps its full distance, one 20 ahead
			// counts 0.7 of it, and one 100 behind counts 0.34, so 100 away becomes 34.
			const double Weight = Ahead != 0.0 ? FMath::Clamp( ( Ahead + 50.0 ) / 100.0, 0.34, 1.0 ) : 1.0;
			if( const double Score = ( Offset * Weight ).SizeSquared(); Score < BestScore )
			{
				Best = Distance;
				BestScore = Score;
			}
		}
		return Best;
	}

	/** Returns the unit vector, at a right angle to the lead, towards which the arc bends to get to the target. */
	FVector ChooseNoodleBendSide( const FNoodleSide& side, const FVector& target )
	{
		const FVector ToTarget = FVector::VectorPlaneProject( target - side.LeadPoint, side.Direction ).GetSafeNormal();
		// A target straight ahead of the lead has no sideways part and gives zero, so the other
		// end of the route decides the side.
		if( !ToTarget.IsZero() )
		{
			return ToTarget;
		}
		const FVector ToOtherEnd = FVector::VectorPlaneProject( side.OtherLeadPoint - side.LeadPoint, side.Direction );
		if( !ToOtherEnd.IsNearlyZero( 0.1 ) )
		{
			return ToOtherEnd.GetSafeNormal();
		}
		return ( side.Direction ^ ( FMath::Abs( side.Direction.Y ) < 0.99 ? FVector::UpVector : FVector::ForwardVector ) ).GetSafeNormal();
	}

	/** Returns the arc that turns from the lead into the direction that the noodle has behind its fault. */
	FNoodleArc MakeNoodleArc( const USplineComponent& spline, const FNoodleSide& side, float fault, float radius )
	{
		const float Distance = FindNoodleReturn( spline, side, fault ) + side.Sense * 5.f;
		// At the far end Sense is -1, which turns the spline's direction against the travel. Both
		// halves can then use the same formulas.
		const FVector Heading = spline.GetDirectionAtDistanceAlongSpline( Distance, ESplineCoordinateSpace::Local ) * side.Sense;
		const FVector Inward = ChooseNoodleBendSide( side, spline.GetLocationAtDistanceAlongSpline( Distance, ESplineCoordinateSpace::Local ) );

		float Angle = KRRouteGeometry::GetAngleTowards<float>( Heading, side.Direction, Inward );
		// An angle of -90 degrees stands for a turn of 270. The radius then grows by 1.571 * 0.06,
		// about 9 percent, and the arc ends after 180 degrees.
		if( Angle < 0.f )
		{
			// The noodle turns by more than half a circle, so the arc takes half of one that is a little wider.
			radius += ( Angle + UE_PI ) * 0.06f * radius;
			Angle = UE_PI;
		}

		const FVector ExitDirection = side.Direction * FMath::Cos( Angle ) + Inward * FMath::Sin( Angle );
		const float Turn = static_cast<float>( FMath::Acos( FMath::Clamp( side.Direction | ExitDirection, -1.0, 1.0 ) ) );
		// The exit lies on a circle that touches the lead at its point. For 90 degrees and a
		// radius of 200 it is 200 ahead and 200 inward, and the pipe leaves it in the inward
		// direction.
		return { side.LeadPoint + ( side.Direction * FMath::Sin( Angle ) + Inward * ( 1.f - FMath::Cos( Angle ) ) ) * radius, ExitDirection,
			KRRouteGeometry::GetArcTangentLength( Turn, radius ) };
	}

	/** Inserts a point behind the one at the index, and gives the point after it a tangent of a new length. */
	void InsertNoodlePoint( FSplineBuilder& builder, int32 index, const FVector& location, const FVector& tangent, float nextTangentLength )
	{
		builder.InsertSegmentAfterIndex( location, tangent, index );
		if( builder.IsValidIndex( index + 2 ) )
		{
			// A copy, because ModifySegment rewrites this very entry. Location and direction are
			// kept, and only the length of the tangent changes.
			const FSplinePointData Next = builder.SplineData[ index + 2 ];
			builder.ModifySegment( Next.Location, Next.LeaveTangent.GetSafeNormal() * nextTangentLength, index + 2 );
		}
	}
}

FPipeRoute AKRPipelineHologram::BeginRoute(
	const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal, float minLead )
{
	// A snapped connection may demand a longer lead than the mode does; the larger of the two
	// applies.
	const auto GetLead = [ this, minLead ]( int32 end )
	{ return mSnappedConnectionComponents[ end ] ? FMath::Max( mSnappedConnectionComponents[ end ]->GetConnectorClearance(), minLead ) : minLead; };

	const FTransform& Space = GetActorTransform();
	// The builder works directly on mSplineData, so the points that a route adds are there at
	// once.
	FPipeRoute Route{ FSplineBuilder( mSplineData ), Space.InverseTransformPosition( startPos ), Space.InverseTransformVector( startNormal ),
		Space.InverseTransformPosition( endPos ), Space.InverseTransformVector( endNormal ), GetLead( StartEnd ), GetLead( FarEnd ) };
	Route.Restart();
	return Route;
}

float AKRPipelineHologram::GetBendRadiusFor( double distance ) const
{
	constexpr float RadiiPerDistance = 1.1f;
	const float Fitting = static_cast<float>( distance ) / RadiiPerDistance;
	// With radii of 200 and at least 150, a distance of 180 fits about 164, which is used. A
	// distance of 110 fits 100 and is raised to 150, and from 220 on the full 200 applies.
	return Fitting < mBendRadius ? FMath::Max( Fitting, mMinBendRadius ) : mBendRadius;
}

void AKRPipelineHologram::RouteSelectedSplineMode( const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal )
{
	if( IsCurrentBuildMode( mBuildModeAuto2D ) )
	{
		Auto2DRouteSpline( startPos, startNormal, endPos, endNormal );
	}
	else if( IsCurrentBuildMode( mBuildModeNoodle ) )
	{
		AutoRouteNoodleSpline( startPos, startNormal, endPos, endNormal );
	}
	else if( IsCurrentBuildMode( mBuildModeHorzToVert ) )
	{
		// Modes not named here, and no mode at all, fall through to the automatic route below.
		HorizontalAndVerticalRouteSplineNew( false, startPos, startNormal, endPos, endNormal );
	}
	else
	{
		AutoRouteSpline( startPos, startNormal, endPos, endNormal );
	}
}

void AKRPipelineHologram::AutoRouteSpline( const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal )
{
	FPipeRoute Route = BeginRoute( startPos, startNormal, endPos, endNormal, MinPipeLead );
	if( Route.AddStraight( Route.End, Route.EndDirection ) )
	{
		return;
	}

	Route.AddLeadOut( 0.5f );
	const FVector Target = Route.GetEndLeadPoint();
	const float Radius = GetBendRadiusFor( FVector::Dist( Route.Start, Route.End ) );
	// Bends are tried only if no straight piece fits between the leads. The lead-in is added even
	// after a failure.
	if( !Route.AddStraight( Target, Route.EndDirection ) && !Route.AddBends( Radius, Target, Route.EndDirection ) )
	{
		AddConstructDisqualifier( UKRCDPipeInvalidShape::StaticClass() );
	}
	Route.AddLeadIn( 0.5f );
}

void AKRPipelineHologram::Auto2DRouteSpline( const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal )
{
	constexpr float StraightCosine = 0.999f;
	constexpr double LevelTolerance = 5.0;

	// No least lead is asked for here, so only the clearance of a snapped connection gives one.
	FPipeRoute Route = BeginRoute( startPos, startNormal, endPos, endNormal, 0.f );
	const auto Refuse = [ & ]
	{
		Route.AddPlaceholder();
		AddConstructDisqualifier( UKRCDPipeInvalidShape::StaticClass() );
	};
	// A start that points straight up or down has no horizontal heading to begin a flat route
	// with.
	if( FMath::IsNearlyEqual( FMath::Abs( Route.StartDirection.GetSafeNormal().Z ), 1.0, UE_DOUBLE_SMALL_NUMBER ) )
	{
		Refuse();
		return;
	}
	// One straight piece without leads is allowed only if the ends differ by less than 5 in
	// height.
	if( FMath::Abs( Route.End.Z - Route.Start.Z ) < LevelTolerance
		&& FSplineUtils::BuildStraightSpline2D( Route.Builder, Route.End, Route.EndDirection, StraightCosine ) )
	{
		return;
	}

	Route.AddLeadOut( 0.5f );
	const FVector Target = Route.GetEndLeadPoint();
	if( !FSplineUtils::BuildStraightSpline2D( Route.Builder, Target, Route.EndDirection, StraightCosine )
		&& !FSplineUtils::BuildBendStraightBendSpline2D( Route.Builder, mBendRadius2D, mBendRadius2D, Target, Route.EndDirection ) )
	{
		Refuse();
	}
	Route.AddLeadIn( 0.5f );

	// A route to a free end leaves out what has no room, which may be all of it.
	if( mSplineData.Num() < 2 )
	{
		// ValidateMinLength insists on two points, so a shorter route must not be left behind.
		Refuse();
	}
}

void AKRPipelineHologram::AutoRouteNoodleSpline( const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal )
{
	FPipeRoute Route = BeginRoute( startPos, startNormal, endPos, endNormal, MinNoodleLead );
	if( Route.AddStraight( Route.End, Route.EndDirection ) )
	{
		return;
	}

	const float FullRadius = 2.9f * mBendRadius;
	const float Fitting = static_cast<float>( FVector::Dist( Route.Start, Route.End ) ) / 1.5f;
	// With mBendRadius 200 the full radius is 580. A distance of 600 fits 400, and half of that,
	// 200, is used; 0.3 * mMinBendRadius is the floor. From a distance of 870 on the full radius
	// applies.
	const float Radius = Fitting < FullRadius ? FMath::Max( 0.3f * mMinBendRadius, 0.5f * Fitting ) : FullRadius;

	Route.AddLeadOut( 0.1f );
	if( !FSplineUtils::BuildTangentBasedSpline3D( Route.Builder, Route.GetEndLeadPoint(), Route.EndDirection, 2.1f * Radius ) )
	{
		// EndDirection points into the pipe, while a tangent follows the travel, hence the minus
		// sign.
		Route.Builder.AddSegment( Route.End, Route.EndDirection * ( Route.EndLead * -0.5f ) );
		AddConstructDisqualifier( UKRCDPipeInvalidShape::StaticClass() );
		return;
	}
	Route.AddLeadIn( 0.1f );
	// Runs last because the repair finds its points by counting from both ends of the finished
	// route.
	RepairNoodleBends( Route, Radius );
}

void AKRPipelineHologram::RepairNoodleBends( FPipeRoute& route, float noodleRadius )
{
	constexpr int32 MaxRepairs = 6;

	const FNoodleSide StartSide{ route.GetStartLeadPoint(), route.StartDirection, route.GetEndLeadPoint(), 1.f };
	const FNoodleSide EndSide{ route.GetEndLeadPoint(), route.EndDirection, route.GetStartLeadPoint(), -1.f };
	const float CurveTangentLength = 1.5f * noodleRadius;
	const int32 StartLeadIndex = route.HasLeadOut() ? 1 : 0;
	// With both leads and 4 points this is 4 - 3 = 1, and a repair goes in behind it as point 2.
	// There are then 5 points and the result is 2, the repair point itself, which is how a later
	// repair finds it for removal.
	const auto GetIndexBeforeEndLead = [ & ] { return mSplineData.Num() - ( route.HasLeadIn() ? 3 : 2 ); };

	// Each side has at most one repair point, which a later repair of that side replaces.
	bool HasStartRepair = false;
	bool HasEndRepair = false;
	for( int32 Repair = 0; Repair < MaxRepairs; ++Repair )
	{
		// The curvature is read from the spline component, which does not yet know the points
		// changed in mSplineData.
		Super::UpdateSplineComponent();
		const float Fault = ValidateCurvatureAndReturnFaultyPosition();
		// After the last permitted repair the route is not measured again here; CheckShape still
		// refuses one that bends too tightly.
		if( Fault <= 0.f )
		{
			return;
		}

		const bool IsAtStart = Fault < 0.5f * GetSplineLength();
		// The arc is built at 1.2 times the least radius, which leaves a margin over the 1.05 that
		// the curvature test demands.
		const FNoodleArc Arc = MakeNoodleArc( *mSplineComponent, IsAtStart ? StartSide : EndSide, Fault, 1.2f * mMinBendRadius );
		bool& HasRepair = IsAtStart ? HasStartRepair : HasEndRepair;
		if( HasRepair )
		{
			route.Builder.RemoveSegment( IsAtStart ? StartLeadIndex + 1 : GetIndexBeforeEndLead() );
		}
		HasRepair = true;

		if( IsAtStart )
		{
			// At the start the arc runs from the lead point to the new point, so the new point
			// gets the arc's tangent and the one after it the wider curve's.
			InsertNoodlePoint( route.Builder, StartLeadIndex, Arc.Exit, Arc.ExitDirection * Arc.TangentLength, CurveTangentLength );
		}
		else
		{
			// At the far end the arc runs from the new point to the lead point, so the two tangent
			// lengths change places. The minus sign turns ExitDirection back into the direction of
			// travel.
			InsertNoodlePoint( route.Builder, GetIndexBeforeEndLead(), Arc.Exit, Arc.ExitDirection * -CurveTangentLength, Arc.TangentLength );
		}
	}
}

void AKRPipelineHologram::HorizontalAndVerticalRouteSplineNew(
	bool horizontalFirst, const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal )
{
	constexpr double TouchingLeadsDistance = 20.0;

	FPipeRoute Route = BeginRoute( startPos, startNormal, endPos, endNormal, MinPipeLead );
	if( Route.AddStraight( Route.End, Route.EndDirection ) )
	{
		return;
	}
	const double Distance = FVector::Dist( Route.GetStartLeadPoint(), Route.GetEndLeadPoint() );
	// Lead points within 20 of each other leave no room for a riser, so one segment goes straight
	// to the end.
	if( Distance <= TouchingLeadsDistance )
	{
		Route.Builder.AddSegment( Route.End, Route.EndDirection * -100.0 );
		return;
	}

	// If the riser fails, the route still gets its lead-in and is marked as invalid.
	if( !Route.AddLeadOutAndRiser( GetBendRadiusFor( Distance ) ) )
	{
		AddConstructDisqualifier( UKRCDPipeInvalidShape::StaticClass() );
	}
	Route.AddLeadIn( 0.5f );
}

void AKRPipelineHologram::HorizontalAndVerticalRouteSpline(
	bool horizontalFirst, const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal )
{
	FPipeRoute Route = BeginRoute( startPos, startNormal, endPos, endNormal, 0.f );
	// A short piece of 10 fixes the direction in which the pipe leaves before the first bend
	// begins.
	Route.Builder.AddSegment( Route.Start + Route.StartDirection * 10.0, Route.StartDirection * 100.0 );
	if( !FSplineUtils::BuildBendHorizontalBendVerticalBendDefinedSpline(
			Route.Builder, mBendRadius, 0.5f * mBendRadius, mBendRadius, Route.End, Route.EndDirection, horizontalFirst, nullptr ) )
	{
		Route.AddPlaceholder();
		AddConstructDisqualifier( UKRCDPipeInvalidShape::StaticClass() );
	}
	// Added after a failure too, so the spline still finishes at the requested end.
	Route.Builder.AddSegment( Route.End, -Route.EndDirection );
}

void AKRPipelineHologram::PathFindingRouteSpline(
	const TArray<FHologramAStarNode>& path, const FVector& startPos, const FVector& startNormal, const FVector& endPos, const FVector& endNormal )
{
	FPipeRoute Route = BeginRoute( startPos, startNormal, endPos, endNormal, 0.f );
	// Bends along a found path use half of mBendRadius. A failure is reported as a missing path,
	// not as an invalid shape.
	if( !FSplineUtils::BuildPathDataDefinedSpline( Route.Builder, path, 0.5f * mBendRadius, Route.End, Route.EndDirection, this ) )
	{
		Route.AddPlaceholder();
		AddConstructDisqualifier( UKRCDPipeNoPathFound::StaticClass() );
	}
	Route.Builder.AddSegment( Route.End, -Route.EndDirection );
}
