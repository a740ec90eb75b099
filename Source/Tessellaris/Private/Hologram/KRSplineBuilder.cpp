/*
 * Builds a route point by point, keeping each leave tangent as long as the arrive tangent of the
 * point after it. The last point has no successor, so its leave tangent only gives a direction.
 * Start must run before the other methods, and each later edit refits the tangents next to the
 * changed point.
 */
#include "Hologram/KRSplineBuilder.h"

void FSplineBuilder::Start( const FVector& pos, const FVector& tan )
{
	check( !pos.ContainsNaN() && !tan.ContainsNaN() );

	// The arguments may refer to a point of the old route.
	const FSplinePointData First( pos, tan.GetSafeNormal() );
	SplineData.Reset();
	SplineData.Add( First );
}

void FSplineBuilder::AddSegment( const FVector& pos, const FVector& tan )
{
	check( SplineData.Num() > 0 );
	InsertSegmentAfterIndex( pos, tan, SplineData.Num() - 1 );
}

void FSplineBuilder::InsertSegmentAfterIndex( const FVector& pos, const FVector& tan, int32 index )
{
	check( SplineData.Num() > index );
	check( !pos.ContainsNaN() && !tan.ContainsNaN() );

	const float Length = static_cast<float>( tan.Size() );
	// Dividing by the length keeps the direction of a very short tangent, which GetSafeNormal
	// would turn into zero. Only an exact zero needs its own case.
	SplineData.Insert( FSplinePointData( pos, tan, Length > 0.f ? tan / Length : FVector::ZeroVector ), index + 1 );
	FitTangentsAround( index + 1 );
}

void FSplineBuilder::ModifySegment( const FVector& pos, const FVector& tan )
{
	check( SplineData.Num() > 1 );
	ModifySegment( pos, tan, SplineData.Num() - 1 );
}

void FSplineBuilder::ModifySegment( const FVector& pos, const FVector& tan, int32 index )
{
	check( SplineData.Num() > 1 && index > 0 );
	check( !pos.ContainsNaN() && !tan.ContainsNaN() );

	SplineData[ index ] = FSplinePointData( pos, tan, tan.GetSafeNormal() );
	FitTangentsAround( index );
}

void FSplineBuilder::RemoveSegment( int32 index )
{
	check( index > 0 && index < SplineData.Num() );

	SplineData.RemoveAt( index, EAllowShrinking::No );
	// After the removal, this index names the point that followed, if there was one. Its
	// predecessor then has to match a different arrive tangent.
	if( IsValidIndex( index ) )
	{
		FitLeaveTangent( index - 1 );
	}
	else
	{
		SplineData.Last().LeaveTangent.Normalize();
	}
}

void FSplineBuilder::FitTangentsAround( int32 index )
{
	FitLeaveTangent( index - 1 );
	if( IsValidIndex( index + 1 ) )
	{
		FitLeaveTangent( index );
	}
}

void FSplineBuilder::FitLeaveTangent( int32 index )
{
	// Only the length changes: a leave tangent of (100, 0, 0) before an arrive tangent of length
	// 300 becomes (300, 0, 0). A zero tangent stays zero.
	FVector& LeaveTangent = SplineData[ index ].LeaveTangent;
	LeaveTangent = LeaveTangent.GetSafeNormal() * static_cast<float>( SplineData[ index + 1 ].ArriveTangent.Size() );
}
