#pragma once

#include "Algo/Range.h"

namespace Algo
{
	template<typename RangeType> bool AllOf(const RangeType& Range)
	{
		for (const auto& Element : Range)
			if (!Element)
				return false;
		return true;
	}
	/** Returns whether the predicate holds for all elements. For an empty range, that is true. */
	template<typename RangeType, typename ProjectionType> bool AllOf(const RangeType& Range, ProjectionType Projection)
	{
		for (const auto& Element : Range)
			if (!Invoke(Projection, Element))
				return false;
		return true;
	}
}
