#pragma once

#include "Algo/Range.h"

namespace Algo
{
	/** Brings the elements to keep to the front, in order; answers how many there are. */
	template<typename RangeType, typename PredicateType> int32 StableRemoveIf(RangeType&& Range, PredicateType Predicate)
	{
		const int64 Num = Private::GetNum(Range);
		auto* Data = Num ? Private::GetData(Range) : nullptr;
		int64 Kept = 0;
		for (int64 Index = 0; Index < Num; ++Index)
		{
			if (!Invoke(Predicate, Data[Index]))
			{
				if (Kept != Index)
					Data[Kept] = MoveTemp(Data[Index]);
				++Kept;
			}
		}
		return int32(Kept);
	}
	template<typename RangeType, typename PredicateType> int32 RemoveIf(RangeType&& Range, PredicateType Predicate) { return StableRemoveIf(Range, Predicate); }
}
