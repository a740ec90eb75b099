/*
 * Folds a range into one value from front to back, starting with Init, which is also the result
 * for an empty range.
 */
#pragma once

#include "Algo/Range.h"

namespace Algo
{
	template<typename T, typename RangeType, typename OpType> T Accumulate(const RangeType& Range, T Init, OpType Op)
	{
		for (const auto& Element : Range)
			Init = Invoke(Op, MoveTemp(Init), Element);
		return Init;
	}
	/* T comes from Init, and each sum is converted to it: adding 0.5 twice to an int 0 gives 0,
	   not 1. */
	template<typename T, typename RangeType> T Accumulate(const RangeType& Range, T Init)
	{
		for (const auto& Element : Range)
			Init = MoveTemp(Init) + Element;
		return Init;
	}
	/* Op takes the running value first and the mapped element second. */
	template<typename T, typename RangeType, typename MapType, typename OpType> T TransformAccumulate(const RangeType& Range, MapType MapOp, T Init, OpType Op)
	{
		for (const auto& Element : Range)
			Init = Invoke(Op, MoveTemp(Init), Invoke(MapOp, Element));
		return Init;
	}
	template<typename T, typename RangeType, typename MapType> T TransformAccumulate(const RangeType& Range, MapType MapOp, T Init)
	{
		for (const auto& Element : Range)
			Init = MoveTemp(Init) + Invoke(MapOp, Element);
		return Init;
	}
}
