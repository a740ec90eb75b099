/*
 * Cuts a gap out of a pipe and leaves two new pipes in its place. Splice divides the spline points
 * at both sides of the gap, spawns a piece for each half, moves what was attached at the outer
 * ends, lets the pieces begin play and finally dismantles the old pipe. All checks come before the
 * first spawn, so a refused cut leaves the pipe untouched. MoveOuterEnds takes the first and last
 * old pipe separately, so the old ends may also belong to two different pipes.
 */
#include "Buildables/KRBuildablePipeBase.h"

#include "Buildables/KRBuildablePassthrough.h"
#include "Buildables/KRSplineReplacement.h"
#include "Hologram/KRSplineUtils.h"
#include "KRLogCategories.h"
#include "Pipes/KRPipeConnectionComponent.h"

namespace PipeSplice
{
	/** A spline point within this distance of a cut is used in place of a new one. */
	constexpr float ReuseDistance = 10.f;

	// Collects the points up to the cut, ending in a reused point or a new one. With points at 0,
	// 500 and 1000 and a cut at 400, finding the point at 500 keeps only the first and adds a new
	// one at 400. A cut at 495 reuses the point at 500, which makes the piece 5 longer.
	static KRSplineShape::FPoints GetPointsBefore( const USplineComponent& spline, const KRSplineShape::FPoints& points, float cut, const FVector& direction )
	{
		const int32 Index = spline.GetSplinePointAtDistanceAlongSpline( cut );
		const float Distance = spline.GetDistanceAlongSplineAtSplinePoint( Index );
		const bool IsReused = FMath::Abs( Distance - cut ) <= ReuseDistance;

		KRSplineShape::FPoints Before( points.GetData(), IsReused || Distance <= cut ? Index + 1 : Index );
		if( !IsReused )
		{
			Before.Emplace( spline.GetLocationAtDistanceAlongSpline( cut, ESplineCoordinateSpace::Local ), direction );
		}
		return Before;
	}

	static KRSplineShape::FPoints GetPointsAfter( const USplineComponent& spline, const KRSplineShape::FPoints& points, float cut, const FVector& direction )
	{
		const int32 Index = spline.GetSplinePointAtDistanceAlongSpline( cut );
		const float Distance = spline.GetDistanceAlongSplineAtSplinePoint( Index );
		const bool IsReused = FMath::Abs( Distance - cut ) <= ReuseDistance;

		KRSplineShape::FPoints After;
		if( !IsReused )
		{
			After.Emplace( spline.GetLocationAtDistanceAlongSpline( cut, ESplineCoordinateSpace::Local ), direction );
		}
		// Mirrors GetPointsBefore: a found point that lies before the cut is left out unless it is
		// reused. With points at 0, 500 and 1000 and a cut at 600, finding the point at 500 gives
		// a new point at 600 followed by the one at 1000.
		const int32 First = IsReused || Distance >= cut ? Index : Index + 1;
		After.Append( points.GetData() + First, points.Num() - First );
		return After;
	}

	/** Scales the tangents between two points by the angle that the segment turns through. */
	static void FitTangents( FSplinePointData& start, FSplinePointData& end )
	{
		const FVector Leave = start.LeaveTangent.GetSafeNormal();
		const FVector Arrive = end.ArriveTangent.GetSafeNormal();
		const double Angle = FMath::Acos( FMath::Clamp( Leave | Arrive, -1.0, 1.0 ) );
		// A quarter turn over a distance of 1000 gives 4 * tan(22.5 degrees) * 1000, about 1657.
		// No turn at all gives 0.
		double Magnitude = 4.0 * FMath::Tan( Angle / 4.0 ) * FVector::Dist( start.Location, end.Location );
		if( Magnitude < 1.0 )
		{
			// A straight segment would lose its tangents, and with them the direction in which its connection faces.
			Magnitude = FSplineUtils::CalcStraightTangentMagnitude( start.Location, end.Location );
		}
		start.LeaveTangent = Leave * Magnitude;
		end.ArriveTangent = Arrive * Magnitude;
	}
}

TArray<AKRBuildablePipeBase*> AKRBuildablePipeBase::Splice( AKRBuildablePipeBase* pipe, float offset, float length, AActor* instigator )
{
	check( pipe );
	const USplineComponent& Spline = *pipe->mSplineComponent;
	// Point indices found on the spline component are used on mSplineData, so the two must match
	// one to one.
	check( pipe->mSplineData.Num() == Spline.GetNumberOfSplinePoints() );

	const float GapStart = offset - 0.5f * length;
	const float GapEnd = offset + 0.5f * length;
	KRSplineShape::FPoints FirstPoints, SecondPoints;
	// The gap has to lie wholly on the pipe. On a length of 1000, offset 500 with length 200 cuts
	// from 400 to 600, while offset 50 would start at -50 and is refused. The point lists then
	// stay empty and fail the next test.
	if( GapStart >= 0.f && GapStart <= GapEnd && GapEnd <= pipe->mLength )
	{
		// Both new ends take the direction at the middle of the gap, so they face each other along
		// the same axis even where the pipe is curved.
		const FVector Direction = Spline.GetDirectionAtDistanceAlongSpline( offset, ESplineCoordinateSpace::Local );
		FirstPoints = PipeSplice::GetPointsBefore( Spline, pipe->mSplineData, GapStart, Direction );
		SecondPoints = PipeSplice::GetPointsAfter( Spline, pipe->mSplineData, GapEnd, Direction );
	}
	// Also catches a cut so close to an outer end that its piece would consist of a single point.
	if( FirstPoints.Num() < 2 || SecondPoints.Num() < 2 )
	{
		UE_LOG( LogGame, Warning, TEXT( "AKRBuildablePipeBase::Splice, failed to splice '%s'." ), *pipe->GetName() );
		return {};
	}

	// The second piece gets an origin of its own. The offset is added without being rotated and
	// the new transform has no rotation, so the old pipe must be unrotated too.
	const FVector SecondOrigin = pipe->GetActorLocation() + KRSplineShape::MoveToOrigin( SecondPoints );
	// Only the two segments that were cut get new tangent lengths. New points carry a mere unit
	// direction until then.
	PipeSplice::FitTangents( FirstPoints.Last( 1 ), FirstPoints.Last() );
	PipeSplice::FitTangents( SecondPoints[ 0 ], SecondPoints[ 1 ] );

	const TArray<AKRBuildablePipeBase*> Pieces = { KRSplineReplacement::SpawnReplacement( *pipe, pipe->GetActorTransform(), MoveTemp( FirstPoints ) ),
		KRSplineReplacement::SpawnReplacement( *pipe, FTransform( SecondOrigin ), MoveTemp( SecondPoints ) ) };
	// Has to happen before the pieces begin play, when their connections are placed by their
	// passthroughs, and before the old pipe is dismantled, which would otherwise notify those
	// passthroughs.
	MoveOuterEnds( *pipe, *pipe, *Pieces[ 0 ], *Pieces[ 1 ], TEXT( "AKRBuildablePipeBase::Splice" ) );
	for( AKRBuildablePipeBase* const Piece : Pieces )
	{
		Piece->PlayBuildEffectActor( instigator );
		Piece->DeferredBeginPlay();
	}
	pipe->DismantleWithChildren();
	return Pieces;
}

void AKRBuildablePipeBase::MoveOuterEnds(
	AKRBuildablePipeBase& oldFirst, AKRBuildablePipeBase& oldLast, AKRBuildablePipeBase& newFirst, AKRBuildablePipeBase& newLast, const TCHAR* operation )
{
	oldFirst.MovePassthroughTo( newFirst, 0, operation );
	oldLast.MovePassthroughTo( newLast, 1, operation );

	KRSplineReplacement::MoveOuterLinks( oldFirst, oldLast, newFirst, newLast );
}

void AKRBuildablePipeBase::MovePassthroughTo( AKRBuildablePipeBase& newPipe, int32 end, const TCHAR* operation )
{
	AKRBuildablePassthrough* const Passthrough = GetSnappedPassthrough( end );
	if( !Passthrough )
	{
		return;
	}
	newPipe.SetSnappedPassthrough( end, Passthrough );
	// A mismatch is only logged; the new pipe keeps the passthrough either way.
	if( !Passthrough->ReplaceSnappedConnection( GetConnectionAt( end ), newPipe.GetConnectionAt( end ) ) )
	{
		UE_LOG( LogGame, Warning, TEXT( "%s - Index of snapped passthrough did not match index of original connection." ), operation );
	}
	SetSnappedPassthrough( end, nullptr );
}

void AKRBuildablePipeBase::DismantleWithChildren()
{
	// The children are gathered while the pipe is still intact, and they go before it.
	TArray<AActor*> Children;
	IKRDismantleInterface::Execute_GetChildDismantleActors( this, Children );
	for( AActor* const Child : Children )
	{
		IKRDismantleInterface::Execute_Dismantle( Child );
	}
	IKRDismantleInterface::Execute_Dismantle( this );
}
