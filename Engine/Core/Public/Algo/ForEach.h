/*
 * Calls a function for the elements in range order, or just for those that a predicate accepts.
 * Elements are passed as lvalues, so the callable can change them in place.
 */
#pragma once

#include "Algo/Range.h"

namespace Algo
{
	template<typename RangeType, typename CallableType> void ForEach(RangeType&& Range, CallableType Callable)
	{
		for (auto&& Element : Range)
			Invoke(Callable, Element);
	}
	template<typename RangeType, typename PredicateType, typename CallableType>
	void ForEachIf(RangeType&& Range, PredicateType Predicate, CallableType Callable)
	{
		for (auto&& Element : Range)
		{
			if (Invoke(Predicate, Element))
				Invoke(Callable, Element);
		}
	}
}
