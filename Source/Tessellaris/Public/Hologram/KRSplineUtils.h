#pragma once

#include "CoreMinimal.h"

class USplineComponent;

/** Calculations on the splines of belts, pipes and tracks. */
// TODO(Hologram): the builders that route a spline between two connections.
struct TESSELLARIS_API FSplineUtils
{
	/** Returns the tangent length for a straight segment: half its length, at most scale * 600 and, before all, at least 50. */
	static float CalcStraightTangentMagnitude( const FVector& fromPos, const FVector& toPos, float scale = 1.f );

	/** Returns how far into its spline segment a distance lies, from 0 to 1. At or beyond the last point the result is 1. */
	static float CalcTangentRatioAtSplit( const USplineComponent* spline, float distance );
};
