#pragma once

#include "Algo/Range.h"

namespace Algo
{
	/** Brings the elements that satisfy the predicate to the front; answers how many there are. */
	template<typename RangeType, typename PredicateType> int32 Partition(RangeType&& Range, PredicateType Predicate)
	{
		const int64 Num = Private::GetNum(Range);
		auto* Data = Num ? Private::GetData(Range) : nullptr;
		int64 First = 0;
		for (int64 Index = 0; Index < Num; ++Index)
		{
			if (Invoke(Predicate, Data[Index]))
			{
				if (Index != First)
					Swap(Data[First], Data[Index]);
				++First;
			}
		}
		return int32(First);
	}
}
