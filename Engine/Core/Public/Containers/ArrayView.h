/*
 * Describes a run of elements by a pointer and a count without owning or copying them, so their
 * owner must keep the memory alive and in place while a view is in use. Constructors and
 * MakeArrayView build views from pointers, C arrays, lists and containers; the slicing methods
 * return further views of the same memory. Indexing and Slice end in OnInvalidIndex on a bad
 * range, whereas Left, Right and their relatives clamp. Methods are const because they leave
 * pointer and count alone; the elements can still be changed through them.
 */
#pragma once

#include "Containers/Array.h"

/** A range of elements that belong to somebody else and lie next to each other in memory. */
template<typename InElementType, typename InSizeType> class TArrayView
{
	template<typename RangeType>
	static constexpr bool TIsCompatible = requires(RangeType& Range) {
		// Comparing pointers to arrays lets a view add const to its elements, but rejects derived
		// objects for a view of their base, because stepping by the size of the base could miss
		// the later elements.
		requires std::is_convertible_v<std::remove_pointer_t<decltype(Range.GetData())>(*)[], InElementType(*)[]>;
		Range.Num();
	};

public:
	using ElementType = InElementType;
	using SizeType = InSizeType;

	TArrayView() = default;
	template<typename CountType>
		requires std::is_integral_v<CountType>
	TArrayView(ElementType* InData, CountType InCount)
		: DataPtr(InData)
		, ArrayNum(SizeType(InCount))
	{}
	template<SIZE_T N>
	TArrayView(ElementType (&Array)[N])
		: DataPtr(Array)
		, ArrayNum(SizeType(N))
	{}
	// TArrayView itself is excluded so that a plain copy uses the implicit copy constructor. A
	// view of mutable elements still converts to a view of const ones here.
	template<typename RangeType>
		requires(!std::is_same_v<std::remove_cvref_t<RangeType>, TArrayView> && TIsCompatible<std::remove_reference_t<RangeType>>)
	TArrayView(RangeType&& Range)
		: DataPtr(Range.GetData())
		, ArrayNum(SizeType(Range.Num()))
	{}
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Winit-list-lifetime"
	/** The view is valid only until the end of the call that it is passed to. */
	TArrayView(std::initializer_list<std::remove_const_t<ElementType>> List)
		requires std::is_const_v<ElementType>
		: DataPtr(List.begin())
		, ArrayNum(SizeType(List.size()))
	{}
#pragma GCC diagnostic pop

	FORCEINLINE ElementType* GetData() const { return DataPtr; }
	FORCEINLINE SizeType Num() const { return ArrayNum; }
	SIZE_T NumBytes() const { return SIZE_T(ArrayNum) * sizeof(ElementType); }
	bool IsEmpty() const { return ArrayNum == 0; }
	bool IsValidIndex(SizeType Index) const { return Index >= 0 && Index < ArrayNum; }
	FORCEINLINE ElementType& operator[](SizeType Index) const
	{
		if (UNLIKELY(!IsValidIndex(Index)))
			UE::Core::Private::OnInvalidIndex(Index, ArrayNum);
		return DataPtr[Index];
	}
	ElementType& Last(SizeType IndexFromTheEnd = 0) const { return (*this)[ArrayNum - IndexFromTheEnd - 1]; }

	TArrayView Slice(SizeType Index, SizeType InNum) const
	{
		// The earlier tests keep Index between 0 and ArrayNum, so the subtraction cannot overflow,
		// as Index + InNum could. Index may equal ArrayNum, which allows an empty slice at the
		// end.
		if (UNLIKELY(Index < 0 || InNum < 0 || Index > ArrayNum || InNum > ArrayNum - Index))
			UE::Core::Private::OnInvalidIndex(int64(Index) + InNum, ArrayNum);
		return TArrayView(DataPtr + Index, InNum);
	}
	// These functions return parts of the view. Counts beyond its ends are clamped.
	TArrayView Left(SizeType Count) const { return TArrayView(DataPtr, Clamp(Count)); }
	// Of 5 elements, LeftChop(2) keeps the first 3, and LeftChop(9) clamps -4 to 0 and returns an
	// empty view.
	TArrayView LeftChop(SizeType Count) const { return TArrayView(DataPtr, Clamp(ArrayNum - Count)); }
	TArrayView Right(SizeType Count) const
	{
		Count = Clamp(Count);
		return TArrayView(DataPtr + ArrayNum - Count, Count);
	}
	TArrayView RightChop(SizeType Count) const
	{
		Count = Clamp(Count);
		return TArrayView(DataPtr + Count, ArrayNum - Count);
	}
	// With 10 elements, Mid(7, 5) first drops 7 and then clamps 5 to the 3 that are left. A
	// negative Index acts as 0 and does not shorten Count.
	TArrayView Mid(SizeType Index, SizeType Count = SizeType(0x7fffffff)) const { return RightChop(Index).Left(Count); }

	template<typename ComparisonType> SizeType Find(const ComparisonType& Item) const { return IndexOfByKey(Item); }
	template<typename KeyType> SizeType IndexOfByKey(const KeyType& Key) const
	{
		return IndexOfByPredicate([&Key](const ElementType& Element) { return Element == Key; });
	}
	template<typename Predicate> SizeType IndexOfByPredicate(Predicate Pred) const
	{
		for (SizeType Index = 0; Index < ArrayNum; ++Index)
		{
			if (Pred(DataPtr[Index]))
				return Index;
		}
		return INDEX_NONE;
	}
	// Returns a pointer to the owner's element, not to a copy, or null if none matches.
	template<typename KeyType> ElementType* FindByKey(const KeyType& Key) const
	{
		const SizeType Index = IndexOfByKey(Key);
		return Index == INDEX_NONE ? nullptr : DataPtr + Index;
	}
	template<typename Predicate> ElementType* FindByPredicate(Predicate Pred) const
	{
		const SizeType Index = IndexOfByPredicate(Pred);
		return Index == INDEX_NONE ? nullptr : DataPtr + Index;
	}
	template<typename Predicate> TArray<std::remove_const_t<ElementType>> FilterByPredicate(Predicate Pred) const
	{
		TArray<std::remove_const_t<ElementType>> Result;
		for (const ElementType& Element : *this)
		{
			if (Pred(Element))
				Result.Add(Element);
		}
		return Result;
	}
	template<typename ComparisonType> bool Contains(const ComparisonType& Item) const { return IndexOfByKey(Item) != INDEX_NONE; }
	template<typename Predicate> bool ContainsByPredicate(Predicate Pred) const { return IndexOfByPredicate(Pred) != INDEX_NONE; }

	void Sort() const { Sort(TLess<>()); }
	// Reorders the owner's memory in place and may swap equal elements; StableSort keeps their
	// order.
	template<typename Predicate> void Sort(const Predicate& Pred) const
	{
		UE::Core::Private::UnstableSort(DataPtr, ArrayNum, UE::Core::Private::TSortPredicate<ElementType, Predicate>{ Pred });
	}
	void StableSort() const { StableSort(TLess<>()); }
	template<typename Predicate> void StableSort(const Predicate& Pred) const
	{
		UE::Core::Private::StableSort(DataPtr, ArrayNum, UE::Core::Private::TSortPredicate<ElementType, Predicate>{ Pred });
	}

	FORCEINLINE ElementType* begin() const { return DataPtr; }
	FORCEINLINE ElementType* end() const { return DataPtr + ArrayNum; }

private:
	SizeType Clamp(SizeType Count) const { return Count < 0 ? 0 : Count > ArrayNum ? ArrayNum : Count; }

	ElementType* DataPtr = nullptr;
	SizeType ArrayNum = 0;
};

template<typename ElementType> TArrayView<ElementType> MakeArrayView(ElementType* Pointer, int32 Size) { return TArrayView<ElementType>(Pointer, Size); }
template<typename RangeType>
	requires requires(RangeType& Range) {
		Range.GetData();
		Range.Num();
	}
auto MakeArrayView(RangeType&& Range)
{
	return TArrayView<std::remove_pointer_t<decltype(Range.GetData())>>(Range.GetData(), Range.Num());
}
template<typename ElementType, SIZE_T N> TArrayView<ElementType> MakeArrayView(ElementType (&Array)[N]) { return TArrayView<ElementType>(Array, N); }
// The array behind a braced list lives only until the end of the full expression with the call, so
// hand the result straight on instead of storing it.
template<typename ElementType> TArrayView<const ElementType> MakeArrayView(std::initializer_list<ElementType> List)
{
	return TArrayView<const ElementType>(List.begin(), int32(List.size()));
}
