/*
 * Binary searches over contiguous sorted ranges. The shorter overloads fill in TLess or the
 * identity projection and end in the LowerBoundBy that takes a predicate, which holds the loop;
 * UpperBoundBy reuses it with a changed predicate. The result lies between 0 and the number of
 * elements, so it may be one past the end and must be checked before it is used as an index.
 */
#pragma once

#include "Algo/Range.h"
#include "Templates/IdentityFunctor.h"

namespace Algo
{
	// These functions need a range that is sorted by the same projection and predicate.

	/** Returns the index of the first element that is not less than the value. */
	template<typename RangeType, typename ValueType, typename ProjectionType, typename PredicateType>
	int32 LowerBoundBy(const RangeType& Range, const ValueType& Value, ProjectionType Projection, PredicateType SortPredicate)
	{
		int64 First = 0;
		const auto* Data = Private::GetData(Range);
		for (int64 Num = Private::GetNum(Range); Num > 0;)
		{
			// The answer stays between First and First + Num. For the value 3 in 1, 3, 3, 5,
			// Data[2] and then Data[1] are not less, so Num goes from 4 to 2 to 1; Data[0] is
			// less, so First ends at 1.
			const int64 Half = Num / 2;
			if (Invoke(SortPredicate, Invoke(Projection, Data[First + Half]), Value))
			{
				// The probed element is ruled out too, hence the + 1. Without it, a single
				// remaining element has Half = 0 and the loop would not end.
				First += Half + 1;
				Num -= Half + 1;
			}
			else
				Num = Half;
		}
		return int32(First);
	}
	template<typename RangeType, typename ValueType, typename ProjectionType>
	int32 LowerBoundBy(const RangeType& Range, const ValueType& Value, ProjectionType Projection)
	{
		return LowerBoundBy(Range, Value, Projection, TLess<>());
	}
	template<typename RangeType, typename ValueType, typename PredicateType>
	int32 LowerBound(const RangeType& Range, const ValueType& Value, PredicateType SortPredicate)
	{
		return LowerBoundBy(Range, Value, FIdentityFunctor(), SortPredicate);
	}
	template<typename RangeType, typename ValueType> int32 LowerBound(const RangeType& Range, const ValueType& Value)
	{
		return LowerBound(Range, Value, TLess<>());
	}

	/** Returns the index of the first element that is greater than the value. */
	template<typename RangeType, typename ValueType, typename ProjectionType, typename PredicateType>
	int32 UpperBoundBy(const RangeType& Range, const ValueType& Value, ProjectionType Projection, PredicateType SortPredicate)
	{
		// This predicate holds for elements less than or equal to the value, so its lower bound is
		// the first greater element: 3 in 1, 3, 3, 5 gives index 3.
		return LowerBoundBy(
			Range, Value, Projection, [&SortPredicate](const auto& Element, const auto& InValue) { return !Invoke(SortPredicate, InValue, Element); });
	}
	template<typename RangeType, typename ValueType, typename ProjectionType>
	int32 UpperBoundBy(const RangeType& Range, const ValueType& Value, ProjectionType Projection)
	{
		return UpperBoundBy(Range, Value, Projection, TLess<>());
	}
	template<typename RangeType, typename ValueType, typename PredicateType>
	int32 UpperBound(const RangeType& Range, const ValueType& Value, PredicateType SortPredicate)
	{
		return UpperBoundBy(Range, Value, FIdentityFunctor(), SortPredicate);
	}
	template<typename RangeType, typename ValueType> int32 UpperBound(const RangeType& Range, const ValueType& Value)
	{
		return UpperBound(Range, Value, TLess<>());
	}
}
