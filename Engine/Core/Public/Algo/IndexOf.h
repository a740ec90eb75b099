/*
 * Linear searches that return the position of the first match, or INDEX_NONE. IndexOf and
 * IndexOfBy wrap their comparison in a lambda for IndexOfByPredicate, which counts positions while
 * it iterates, so the range needs only begin and end.
 */
#pragma once

#include "Algo/Range.h"

namespace Algo
{
	template<typename RangeType, typename PredicateType> int32 IndexOfByPredicate(const RangeType& Range, PredicateType Pred)
	{
		int32 Index = 0;
		for (const auto& Element : Range)
		{
			if (Invoke(Pred, Element))
				return Index;
			++Index;
		}
		return INDEX_NONE;
	}
	template<typename RangeType, typename ValueType> int32 IndexOf(const RangeType& Range, const ValueType& Value)
	{
		return IndexOfByPredicate(Range, [&Value](const auto& Element) { return Element == Value; });
	}
	template<typename RangeType, typename ValueType, typename ProjectionType>
	int32 IndexOfBy(const RangeType& Range, const ValueType& Value, ProjectionType Proj)
	{
		return IndexOfByPredicate(Range, [&Value, &Proj](const auto& Element) { return Invoke(Proj, Element) == Value; });
	}
}
