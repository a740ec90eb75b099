/*
 * Swaps elements from both ends inward; a middle element stays put, and an empty range does
 * nothing.
 */
#pragma once

#include "Algo/Range.h"

namespace Algo
{
	template<typename RangeType> void Reverse(RangeType&& Range)
	{
		auto* Data = Private::GetNum(Range) ? Private::GetData(Range) : nullptr;
		for (int64 A = 0, B = Private::GetNum(Range) - 1; A < B; ++A, --B)
			Swap(Data[A], Data[B]);
	}
}
