/*
 * Finds the least element in one pass and returns a pointer into the range. The shorter overloads
 * supply TLess or the identity projection and end in the MinElementBy that takes a comparator.
 */
#pragma once

#include "Algo/Range.h"
#include "Templates/IdentityFunctor.h"

namespace Algo
{
	/** Returns the least element, or null for an empty range. Among equal elements, the first one wins. */
	template<typename RangeType, typename ProjectionType, typename ComparatorType>
	auto* MinElementBy(RangeType&& Range, ProjectionType Proj, ComparatorType Comp)
	{
		decltype(&*Range.begin()) Result = nullptr;
		for (auto& Element : Range)
		{
			/* The null test must come first, since *Result cannot be read before an element is
			   taken. In 4, 1, 1 the second 1 is not less, so the first stays. */
			if (!Result || Invoke(Comp, Invoke(Proj, Element), Invoke(Proj, *Result)))
				Result = &Element;
		}
		return Result;
	}
	template<typename RangeType, typename ProjectionType> auto* MinElementBy(RangeType&& Range, ProjectionType Proj)
	{
		return MinElementBy(Range, MoveTemp(Proj), TLess<>());
	}
	template<typename RangeType, typename ComparatorType> auto* MinElement(RangeType&& Range, ComparatorType Comp)
	{
		return MinElementBy(Range, FIdentityFunctor(), MoveTemp(Comp));
	}
	template<typename RangeType> auto* MinElement(RangeType&& Range) { return MinElement(Range, TLess<>()); }
}
