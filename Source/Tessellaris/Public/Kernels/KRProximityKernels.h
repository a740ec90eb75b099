#pragma once

#include "Kernels/KRInstructionSet.h"
#include "UObject/Class.h"
#include "KRProximityKernels.generated.h"

/** A building that counts towards a base. The kernels read an entry as four floats. */
USTRUCT()
struct TESSELLARIS_API FProximityEntry
{
	GENERATED_BODY()

	FVector3f Position = FVector3f( 0.f );
	float Weight = 0.f;
};

/**
 * Sums the weights of the entries from StartIndex up to, but not including, EndIndex whose squared distance from Location is less than
 * RangeSquared. An empty or inverted range gives 0, and a NaN is out of range. Safe on any thread.
 */
KR_DECLARE_KERNEL(
	ComputeIsNearBase, const FVector3f& Location, float RangeSquared, const FProximityEntry* Entries, int32 StartIndex, int32 EndIndex, float& OutWeight );

/** Like ComputeIsNearBase, but counts the entries. */
KR_DECLARE_KERNEL( ComputeIsNearBaseNoWeight, const FVector3f& Location, float RangeSquared, const FProximityEntry* Entries, int32 StartIndex, int32 EndIndex,
	int32& OutCount );
