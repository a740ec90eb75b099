/*
 * Negates AnyOf, so it stops at the first true element; an empty range gives true.
 */
#pragma once

#include "Algo/AnyOf.h"

namespace Algo
{
	template<typename RangeType> bool NoneOf(const RangeType& Range) { return !AnyOf(Range); }
	template<typename RangeType, typename ProjectionType> bool NoneOf(const RangeType& Range, ProjectionType Projection)
	{
		return !AnyOf(Range, MoveTemp(Projection));
	}
}
