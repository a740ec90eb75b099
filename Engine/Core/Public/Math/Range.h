/*
 * Describes intervals by two bounds, each of which carries its own kind and value. TRange reads
 * both parts together to decide whether it is empty and which values it contains. It needs just <
 * and == from the element type for this, and subtraction for Size.
 */
#pragma once

#include "Math/UnrealMathUtility.h"

namespace ERangeBoundTypes
{
	enum Type
	{
		Exclusive,
		Inclusive,
		Open
	};
}

/** One end of a range. It includes its value, excludes it, or is unlimited. */
template<typename ElementType> struct TRangeBound
{
	/* While the bound is open, Value has no meaning. */
	ERangeBoundTypes::Type Type = ERangeBoundTypes::Open;
	ElementType Value{};

	TRangeBound() = default;
	/* Not explicit, so a plain value passed as a bound becomes an inclusive one. */
	TRangeBound(const ElementType& InValue)
		: Type(ERangeBoundTypes::Inclusive)
		, Value(InValue)
	{}
	static TRangeBound Exclusive(const ElementType& V)
	{
		TRangeBound B(V);
		B.Type = ERangeBoundTypes::Exclusive;
		return B;
	}
	static TRangeBound Inclusive(const ElementType& V) { return TRangeBound(V); }
	static TRangeBound Open() { return TRangeBound(); }
	const ElementType& GetValue() const { return Value; }
	bool IsOpen() const { return Type == ERangeBoundTypes::Open; }
	bool IsClosed() const { return !IsOpen(); }
	bool IsInclusive() const { return Type == ERangeBoundTypes::Inclusive; }
	/* The kinds are equal when the second part runs, so two open bounds match whatever values they
	   hold. */
	bool operator==(const TRangeBound& B) const { return Type == B.Type && (IsOpen() || Value == B.Value); }
};

/** A range of values. Unless its bounds say otherwise, it includes the lower end and excludes the upper one. */
template<typename ElementType> struct TRange
{
	using BoundsType = TRangeBound<ElementType>;

	BoundsType LowerBound;
	BoundsType UpperBound;

	/* Both ends are the same value and the upper one is excluded, so a default range is empty, not
	   unlimited. */
	TRange()
		: TRange(ElementType(), ElementType())
	{}
	/* Both ends are inclusive, so the range contains exactly this value. */
	explicit TRange(const ElementType& A)
		: LowerBound(A)
		, UpperBound(A)
	{}
	TRange(const ElementType& A, const ElementType& B)
		: LowerBound(BoundsType::Inclusive(A))
		, UpperBound(BoundsType::Exclusive(B))
	{}
	TRange(const BoundsType& InLower, const BoundsType& InUpper)
		: LowerBound(InLower)
		, UpperBound(InUpper)
	{}
	static TRange All() { return TRange(BoundsType::Open(), BoundsType::Open()); }
	static TRange Empty() { return TRange(); }
	const ElementType& GetLowerBoundValue() const { return LowerBound.Value; }
	const ElementType& GetUpperBoundValue() const { return UpperBound.Value; }
	bool HasLowerBound() const { return LowerBound.IsClosed(); }
	bool HasUpperBound() const { return UpperBound.IsClosed(); }
	bool IsEmpty() const
	{
		/* A range with an open end is never empty. With equal ends, [5,5] holds one value, but
		   [5,5) and (5,5) hold none. Gaps between whole numbers are not considered, so (3,4) of
		   integers does not count as empty. */
		return HasLowerBound() && HasUpperBound()
			&& (UpperBound.Value < LowerBound.Value || (UpperBound.Value == LowerBound.Value && !(LowerBound.IsInclusive() && UpperBound.IsInclusive())));
	}
	bool Contains(const ElementType& E) const
	{
		return (LowerBound.IsOpen() || LowerBound.Value < E || (LowerBound.IsInclusive() && LowerBound.Value == E))
			&& (UpperBound.IsOpen() || E < UpperBound.Value || (UpperBound.IsInclusive() && UpperBound.Value == E));
	}
	/* All empty ranges are equal, such as [3,3) and [7,7). */
	bool operator==(const TRange& R) const { return (IsEmpty() && R.IsEmpty()) || (LowerBound == R.LowerBound && UpperBound == R.UpperBound); }
	/* Needs two closed bounds. Their kinds are ignored: [2,5) and [2,5] both give 3. */
	template<typename T = ElementType> T Size() const { return UpperBound.Value - LowerBound.Value; }
};

using FInt32Range = TRange<int32>;
