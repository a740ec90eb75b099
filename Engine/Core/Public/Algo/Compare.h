/*
 * Compares two contiguous ranges element by element, with == or a predicate. Different lengths
 * give false before an element is looked at, and two empty ranges are equal.
 */
#pragma once

#include "Algo/Range.h"

namespace Algo
{
	template<typename RangeAType, typename RangeBType, typename PredicateType>
	bool CompareByPredicate(const RangeAType& A, const RangeBType& B, PredicateType Predicate)
	{
		const int64 Num = Private::GetNum(A);
		if (Num != Private::GetNum(B))
			return false;
		/* Empty ranges are not asked for their data; the loop then never reads the null pointers. */
		const auto* DataA = Num ? Private::GetData(A) : nullptr;
		const auto* DataB = Num ? Private::GetData(B) : nullptr;
		for (int64 Index = 0; Index < Num; ++Index)
		{
			if (!Invoke(Predicate, DataA[Index], DataB[Index]))
				return false;
		}
		return true;
	}
	template<typename RangeAType, typename RangeBType> bool Compare(const RangeAType& A, const RangeBType& B)
	{
		return CompareByPredicate(A, B, [](const auto& ElementA, const auto& ElementB) { return ElementA == ElementB; });
	}
}
