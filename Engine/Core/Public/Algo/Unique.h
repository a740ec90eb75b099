#pragma once

#include "Algo/Range.h"

namespace Algo
{
	/** Keeps the first of equal neighbours in front, in order; answers how many remain. What lies behind may be cut off. */
	template<typename RangeType, typename PredicateType> int32 Unique(RangeType&& Range, PredicateType Predicate)
	{
		const int64 Num = Private::GetNum(Range);
		auto* Data = Num ? Private::GetData(Range) : nullptr;
		int64 Last = 0;
		for (int64 Index = 1; Index < Num; ++Index)
		{
			if (!Invoke(Predicate, Data[Last], Data[Index]) && ++Last != Index)
				Data[Last] = MoveTemp(Data[Index]);
		}
		return int32(Num ? Last + 1 : 0);
	}
	template<typename RangeType> int32 Unique(RangeType&& Range)
	{
		return Unique(Range, [](const auto& A, const auto& B) { return A == B; });
	}
}
