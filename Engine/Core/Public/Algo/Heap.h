/*
 * Builds a heap in a contiguous range, or sorts the range in place through one, with the functions
 * of Sorting.h. After Heapify the least element is first; HeapSort does not keep the order of
 * equal elements.
 */
#pragma once

#include "Algo/Range.h"
#include "Algo/Sorting.h"

namespace Algo
{
	template<typename RangeType, typename PredicateType> void Heapify(RangeType&& Range, PredicateType Predicate)
	{
		/* This needs a name, because the heap functions take the comparator by non-const
		   reference, which a temporary cannot bind to. */
		auto IsLess = [&Predicate](const auto& A, const auto& B) { return Invoke(Predicate, A, B); };
		if (const int64 Num = Private::GetNum(Range))
			UE::Core::Private::HeapifyRange(Private::GetData(Range), Num, IsLess);
	}
	template<typename RangeType> void Heapify(RangeType&& Range) { Heapify(Range, TLess<>()); }
	template<typename RangeType, typename PredicateType> void HeapSort(RangeType&& Range, PredicateType Predicate)
	{
		auto IsLess = [&Predicate](const auto& A, const auto& B) { return Invoke(Predicate, A, B); };
		if (const int64 Num = Private::GetNum(Range))
			UE::Core::Private::HeapSortRange(Private::GetData(Range), Num, IsLess);
	}
	template<typename RangeType> void HeapSort(RangeType&& Range) { HeapSort(Range, TLess<>()); }
}
