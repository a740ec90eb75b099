/*
 * Shuffles a contiguous range in place by swaps.
 */
#pragma once

#include "Algo/Range.h"
#include "Math/UnrealMathUtility.h"

namespace Algo
{
	/** Brings the elements into a random order. */
	template<typename RangeType> void RandomShuffle(RangeType&& Range)
	{
		auto* const Data = Private::GetData(Range);
		const int32 Num = static_cast<int32>(Private::GetNum(Range));
		for (int32 Index = 0; Index < Num - 1; ++Index)
		{
			/* The draw includes Index itself, so an element may stay where it is. Positions before
			   Index are final. */
			const int32 Other = FMath::RandRange(Index, Num - 1);
			if (Other != Index)
			{
				Swap(Data[Index], Data[Other]);
			}
		}
	}
}
