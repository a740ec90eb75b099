/*
 * Checks neighbouring pairs of a contiguous range and stops at the first one out of order. Fewer
 * than two elements count as sorted.
 */
#pragma once

#include "Algo/Range.h"

namespace Algo
{
	template<typename RangeType, typename PredicateType> bool IsSorted(const RangeType& Range, PredicateType Pred)
	{
		const int64 Num = Private::GetNum(Range);
		const auto* Data = Num ? Private::GetData(Range) : nullptr;
		for (int64 Index = 1; Index < Num; ++Index)
		{
			/* Asks whether the later element belongs before the earlier one, so equal neighbours
			   pass, as in 1, 2, 2. */
			if (Invoke(Pred, Data[Index], Data[Index - 1]))
				return false;
		}
		return true;
	}
	template<typename RangeType> bool IsSorted(const RangeType& Range) { return IsSorted(Range, TLess<>()); }
	template<typename RangeType, typename ProjectionType> bool IsSortedBy(const RangeType& Range, ProjectionType Proj)
	{
		return IsSorted(Range, [&Proj](const auto& A, const auto& B) { return Invoke(Proj, A) < Invoke(Proj, B); });
	}
}
