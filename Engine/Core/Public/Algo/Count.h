/*
 * Counts the elements that equal a value or satisfy a predicate, in a full pass with no early
 * exit. An empty range gives 0.
 */
#pragma once

#include "Algo/Range.h"

namespace Algo
{
	template<typename RangeType, typename ValueType> SIZE_T Count(const RangeType& Range, const ValueType& Value)
	{
		SIZE_T Result = 0;
		for (const auto& Element : Range)
			Result += Element == Value ? 1 : 0;
		return Result;
	}
	template<typename RangeType, typename PredicateType> SIZE_T CountIf(const RangeType& Range, PredicateType Predicate)
	{
		SIZE_T Result = 0;
		for (const auto& Element : Range)
			Result += Invoke(Predicate, Element) ? 1 : 0;
		return Result;
	}
}
