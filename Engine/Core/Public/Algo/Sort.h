#pragma once

#include "Algo/Range.h"
#include "Algo/Sorting.h"

namespace Algo
{
	/** Sorts a range. Pointers are compared by their address, unlike in TArray::Sort, which compares what they point to. */
	template<typename RangeType, typename PredicateType> void Sort(RangeType&& Range, PredicateType Pred)
	{
		if (const int64 Num = Private::GetNum(Range))
			UE::Core::Private::UnstableSort(Private::GetData(Range), Num, [&Pred](const auto& A, const auto& B) { return Invoke(Pred, A, B); });
	}
	template<typename RangeType> void Sort(RangeType&& Range) { Sort(Range, TLess<>()); }
	template<typename RangeType, typename ProjectionType, typename PredicateType> void SortBy(RangeType&& Range, ProjectionType Proj, PredicateType Pred)
	{
		Sort(Range, [&](const auto& A, const auto& B) { return Invoke(Pred, Invoke(Proj, A), Invoke(Proj, B)); });
	}
	template<typename RangeType, typename ProjectionType> void SortBy(RangeType&& Range, ProjectionType Proj) { SortBy(Range, Proj, TLess<>()); }
}
