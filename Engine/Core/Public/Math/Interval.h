/*
 * Collects a range by including values one by one, or holds given limits. An inverted range means
 * empty, and Contains, Include, Expand and Interpolate test for this first.
 */
#pragma once

#include "Math/UnrealMathUtility.h"

/** A range of numbers that includes both ends. It is empty if Min is greater than Max. */
template<typename ElementType> struct TInterval
{
	ElementType Min;
	ElementType Max;

	/* Starts inverted, hence empty. Lowest is needed because Min of a floating-point type is
	   positive. */
	TInterval()
		: Min(TNumericLimits<ElementType>::Max())
		, Max(TNumericLimits<ElementType>::Lowest())
	{}
	TInterval(const ElementType& InMin, const ElementType& InMax)
		: Min(InMin)
		, Max(InMax)
	{}
	bool IsValid() const { return Min <= Max; }
	bool Contains(const ElementType& E) const { return IsValid() && E >= Min && E <= Max; }
	void Include(const ElementType& E)
	{
		/* An empty range takes E alone, as its old limits must not count: (5, 3) including 10
		   becomes (10, 10). */
		if (!IsValid())
		{
			Min = Max = E;
		}
		else
		{
			Min = FMath::Min(Min, E);
			Max = FMath::Max(Max, E);
		}
	}
	void Expand(const ElementType& Amount)
	{
		if (IsValid())
		{
			Min -= Amount;
			Max += Amount;
		}
	}
	ElementType Size() const { return Max - Min; }
	/* Alpha is not clamped, and whole-number types lose the fraction: 0 to 5 at 0.5 gives 2. */
	ElementType Interpolate(float Alpha) const { return IsValid() ? Min + ElementType(Alpha * Size()) : ElementType(); }
	ElementType Clamp(const ElementType& E) const { return FMath::Clamp(E, Min, Max); }
	friend bool operator==(const TInterval& A, const TInterval& B) { return A.Min == B.Min && A.Max == B.Max; }
	friend FArchive& operator<<(FArchive& Ar, TInterval& I) { return Ar << I.Min << I.Max; }
};

using FFloatInterval = TInterval<float>;
using FInt32Interval = TInterval<int32>;
