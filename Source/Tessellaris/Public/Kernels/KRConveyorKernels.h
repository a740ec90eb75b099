#pragma once

#include "Kernels/KRInstructionSet.h"
#include "Math/InterpCurvePoint.h"

// These kernels serve the drawing of conveyor items. They touch only the first Count elements of their arrays, and are safe on any thread.

struct FConveyorItemData;

/** An item on a spline. The points of both curves must be in ascending order of their keys. */
struct FPrepEntry
{
	float Distance = 0.f;
	/** The curve from distance to input key. It is read as straight pieces. */
	const FInterpCurvePoint<float>* ReparamPoints = nullptr;
	/** The curve from input key to location. Its keys are expected to be 0, 1, 2 and so on. */
	const FInterpCurvePoint<FVector>* PositionPoints = nullptr;
	int32 NumReparamPoints = 0;
	int32 NumPositionPoints = 0;
};

/** Finds the spline segment that each item is on, and writes its ends, its tangents and the item's fraction of it. An item with an empty curve gets zeros. */
KR_DECLARE_KERNEL( CalculuatePrepData, const FPrepEntry* Entries, FVector3f* StartPositions, FVector3f* StartTangents, FVector3f* EndPositions,
	FVector3f* EndTangents, float* Alphas, int32 Count );

/**
 * Turns the results of CalculuatePrepData into a matrix for each item: X follows the curve, Y lies level, and the origin is the item's point on the curve.
 * The spline's transform moves only the origin; it does not turn the axes.
 */
KR_DECLARE_KERNEL( ComputeTransforms, FMatrix* OutTransforms, const FVector3f* StartPositions, const FVector3f* StartTangents, const FVector3f* EndPositions,
	const FVector3f* EndTangents, const FTransform3f* SplineTransforms, const float* Alphas, int32 Count );

/** Has no effect. It is exported for callers outside the module that still link against it. */
KR_DECLARE_KERNEL( ComputeItemsRenderTransforms, FConveyorItemData* Items, int32 Count, float Unused );
