/*
 * Linear searches that end in FindByPredicate. The result is the address of the first match inside
 * the range, so it is valid only while that element stays in place.
 */
#pragma once

#include "Algo/Range.h"

namespace Algo
{
	// These answer a pointer to the element, or null.

	template<typename RangeType, typename PredicateType> auto* FindByPredicate(RangeType&& Range, PredicateType Pred)
	{
		for (auto& Element : Range)
		{
			if (Invoke(Pred, Element))
				return &Element;
		}
		// The return type is deduced, so null must have the same pointer type as &Element.
		return static_cast<decltype(&*Range.begin())>(nullptr);
	}
	template<typename RangeType, typename ValueType> auto* Find(RangeType&& Range, const ValueType& Value)
	{
		return FindByPredicate(Range, [&Value](const auto& Element) { return Element == Value; });
	}
	template<typename RangeType, typename ValueType, typename ProjectionType> auto* FindBy(RangeType&& Range, const ValueType& Value, ProjectionType Proj)
	{
		return FindByPredicate(Range, [&Value, &Proj](const auto& Element) { return Invoke(Proj, Element) == Value; });
	}
}
