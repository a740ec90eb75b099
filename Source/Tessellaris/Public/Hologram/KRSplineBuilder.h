#pragma once

#include "Components/SplineComponent.h"
#include "CoreMinimal.h"

/**
 * Writes a route into an array of spline points that the caller owns. A builder lives on the stack for one routing call.
 *
 * After every operation both tangents of each segment have the same length, and the last point's leave tangent is the unit direction in which
 * the route goes on. A zero tangent stays zero. A vector that is not finite, or an index out of range, fails a check.
 */
struct TESSELLARIS_API FSplineBuilder
{
	explicit FSplineBuilder( TArray<FSplinePointData>& splineData )
		: SplineData( splineData )
	{}

	/** Replaces the route by a single point that heads along tan. The array keeps its memory. Call this before anything else. */
	void Start( const FVector& pos, const FVector& tan );

	/** Appends a segment that arrives at pos with the tangent tan. */
	void AddSegment( const FVector& pos, const FVector& tan );

	/** Inserts a point behind the one at index. */
	void InsertSegmentAfterIndex( const FVector& pos, const FVector& tan, int32 index );

	/** Replaces the last point, which must not be the first. */
	void ModifySegment( const FVector& pos, const FVector& tan );

	/** Replaces the point at index, which must not be the first. */
	void ModifySegment( const FVector& pos, const FVector& tan, int32 index );

	/** Removes the point at index, which must not be the first. */
	void RemoveSegment( int32 index );

	bool IsValidIndex( int32 index ) const { return SplineData.IsValidIndex( index ); }

	TArray<FSplinePointData>& SplineData;

private:
	/** Fits the leave tangents of the segments on both sides of a point that has just been written. */
	void FitTangentsAround( int32 index );

	/** Gives the point's leave tangent the length of the next point's arrive tangent. */
	void FitLeaveTangent( int32 index );
};
