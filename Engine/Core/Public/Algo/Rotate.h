/*
 * Rotates a contiguous range in place by three reversals.
 */
#pragma once

#include "Algo/Range.h"

namespace Algo
{
	/** Moves the first elements to the end. */
	template<typename RangeType> void Rotate(RangeType&& Range, int32 Amount)
	{
		const int64 Num = Private::GetNum(Range);
		if (Amount <= 0 || Amount >= Num)
			return;
		auto* Data = Private::GetData(Range);
		auto ReverseSpan = [Data](int64 A, int64 B)
		{
			for (--B; A < B; ++A, --B)
				Swap(Data[A], Data[B]);
		};
		/* With Amount 2, 1 2 3 4 5 becomes 2 1 3 4 5, then 2 1 5 4 3, then 3 4 5 1 2. */
		ReverseSpan(0, Amount);
		ReverseSpan(Amount, Num);
		ReverseSpan(0, Num);
	}
}
