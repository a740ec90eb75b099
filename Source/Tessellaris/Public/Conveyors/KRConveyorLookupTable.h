#pragma once

#include "CoreMinimal.h"
#include "RenderTransform.h"

class USplineComponent;

/** A chain's spline, sampled at even distances in world space. Placing an item with it costs much less than evaluating the spline. */
struct TESSELLARIS_API FConveyorLookupTable
{
	/** The distance between two samples. The first lies at the start of the spline; the end itself is not a sample. */
	static constexpr float Spacing = 30.f;

	/** Samples a spline. The table of a spline without length is empty. */
	static FConveyorLookupTable Sample( const USplineComponent& spline );

	/** Returns the transform at a distance along the spline, or that of the nearest sample beyond the ends. The table must not be empty. */
	FRenderTransform GetTransformAt( float offset ) const;

	bool IsEmpty() const { return Locations.IsEmpty(); }

	TArray<FVector3f> Locations;
	TArray<FQuat4f> Rotations;
};
