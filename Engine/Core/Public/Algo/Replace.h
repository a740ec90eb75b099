/*
 * Overwrites matching elements in place, in a full pass.
 */
#pragma once

#include "Algo/Range.h"

namespace Algo
{
	template<typename RangeType, typename ValueType> void Replace(RangeType&& Range, const ValueType& OldValue, const ValueType& NewValue)
	{
		for (auto& Element : Range)
		{
			/* OldValue must not refer to an element of the range: once that element is replaced,
			   later ones would be compared with NewValue. */
			if (Element == OldValue)
				Element = NewValue;
		}
	}
	template<typename RangeType, typename ValueType, typename PredicateType> void ReplaceIf(RangeType&& Range, PredicateType Pred, const ValueType& NewValue)
	{
		for (auto& Element : Range)
		{
			if (Invoke(Pred, Element))
				Element = NewValue;
		}
	}
}
