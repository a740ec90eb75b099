/*
 * Reduces a membership test to a linear Find or FindBy, which stops at the first match; an empty
 * range contains nothing.
 */
#pragma once

#include "Algo/Find.h"

namespace Algo
{
	template<typename RangeType, typename ValueType> bool Contains(const RangeType& Range, const ValueType& Value) { return Find(Range, Value) != nullptr; }
	template<typename RangeType, typename ValueType, typename ProjectionType>
	bool ContainsBy(const RangeType& Range, const ValueType& Value, ProjectionType Proj)
	{
		return FindBy(Range, Value, MoveTemp(Proj)) != nullptr;
	}
}
