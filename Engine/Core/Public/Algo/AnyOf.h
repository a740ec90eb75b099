/*
 * Tests whether at least one element, or its projection, converts to true, and stops at the first
 * hit. An empty range gives false.
 */
#pragma once

#include "Algo/Range.h"

namespace Algo
{
	template<typename RangeType> bool AnyOf(const RangeType& Range)
	{
		for (const auto& Element : Range)
			if (Element)
				return true;
		return false;
	}
	template<typename RangeType, typename ProjectionType> bool AnyOf(const RangeType& Range, ProjectionType Projection)
	{
		for (const auto& Element : Range)
			if (Invoke(Projection, Element))
				return true;
		return false;
	}
}
