/*
 * Sorts a contiguous range with the merge sort of Sorting.h, so that equal elements keep their
 * order. StableSortBy projects both elements anew for each comparison, so an expensive projection
 * is paid for many times.
 */
#pragma once

#include "Algo/Range.h"
#include "Algo/Sorting.h"

namespace Algo
{
	template<typename RangeType, typename PredicateType> void StableSort(RangeType&& Range, PredicateType Pred)
	{
		/* An empty range is skipped before its data is taken. Elements that are pointers reach
		   Pred as pointers. */
		if (const int64 Num = Private::GetNum(Range))
			UE::Core::Private::StableSort(Private::GetData(Range), Num, [&Pred](const auto& A, const auto& B) { return Invoke(Pred, A, B); });
	}
	template<typename RangeType> void StableSort(RangeType&& Range) { StableSort(Range, TLess<>()); }
	template<typename RangeType, typename ProjectionType, typename PredicateType> void StableSortBy(RangeType&& Range, ProjectionType Proj, PredicateType Pred)
	{
		StableSort(Range, [&](const auto& A, const auto& B) { return Invoke(Pred, Invoke(Proj, A), Invoke(Proj, B)); });
	}
	template<typename RangeType, typename ProjectionType> void StableSortBy(RangeType&& Range, ProjectionType Proj) { StableSortBy(Range, Proj, TLess<>()); }
}
