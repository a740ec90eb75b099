/*
 * Finds the greatest element in one pass and returns a pointer into the range. The shorter
 * overloads supply TLess or the identity projection and end in the MaxElementBy that takes a
 * comparator.
 */
#pragma once

#include "Algo/Range.h"
#include "Templates/IdentityFunctor.h"

namespace Algo
{
	/** The first of the greatest elements, or null for an empty range. */
	template<typename RangeType, typename ProjectionType, typename ComparatorType>
	auto* MaxElementBy(RangeType&& Range, ProjectionType Proj, ComparatorType Comp)
	{
		decltype(&*Range.begin()) Result = nullptr;
		for (auto& Element : Range)
		{
			/* Only a strictly greater element replaces the result, so in 2, 5, 5 the first 5
			   stays. */
			if (!Result || Invoke(Comp, Invoke(Proj, *Result), Invoke(Proj, Element)))
				Result = &Element;
		}
		return Result;
	}
	template<typename RangeType, typename ProjectionType> auto* MaxElementBy(RangeType&& Range, ProjectionType Proj)
	{
		return MaxElementBy(Range, MoveTemp(Proj), TLess<>());
	}
	template<typename RangeType, typename ComparatorType> auto* MaxElement(RangeType&& Range, ComparatorType Comp)
	{
		return MaxElementBy(Range, FIdentityFunctor(), MoveTemp(Comp));
	}
	template<typename RangeType> auto* MaxElement(RangeType&& Range) { return MaxElement(Range, TLess<>()); }
}
