#pragma once

#include "Templates/Invoke.h"
#include "Templates/Less.h"

// The algorithms take any range: arrays, views, built-in arrays and whatever has begin and end. Algorithms that change
// the order need the elements to lie next to each other in memory. Predicates and projections may be pointers to members.

namespace Algo::Private
{
	template<typename RangeType>
	concept CHasData = requires(RangeType& Range) {
		Range.GetData();
		Range.Num();
	};

	template<typename RangeType> auto GetData(RangeType&& Range)
	{
		if constexpr (CHasData<std::remove_reference_t<RangeType>>)
			return Range.GetData();
		else
			return &Range[0];
	}
	template<typename RangeType> int64 GetNum(const RangeType& Range)
	{
		if constexpr (CHasData<const RangeType>)
			return int64(Range.Num());
		else
			return int64(sizeof(RangeType) / sizeof(Range[0]));
	}
	template<typename RangeType> using TElement = std::remove_cvref_t<decltype(*GetData(std::declval<RangeType&>()))>;
}
