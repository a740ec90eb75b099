/*
 * Lets a range-based for loop visit the values of an enumeration. A macro specializes the traits
 * with a count, Num, and a function, Get, that turns a position into a value. The iterator counts
 * positions from 0 up to Num and calls Get when it is dereferenced.
 */
#pragma once

#include "Templates/UnrealTypeTraits.h"

/** What TEnumRange walks: filled in by the ENUM_RANGE macros. */
template<typename EnumType> struct NEnumRangeTraits;

/** All values of an enumeration, for a loop. */
template<typename EnumType> class TEnumRange
{
	using FTraits = NEnumRangeTraits<EnumType>;

public:
	class FIterator
	{
	public:
		explicit FIterator(int64 InIndex)
			: Index(InIndex)
		{}
		EnumType operator*() const { return FTraits::Get(Index); }
		FIterator& operator++()
		{
			++Index;
			return *this;
		}
		bool operator==(const FIterator& Other) const = default;

	private:
		int64 Index;
	};
	FIterator begin() const { return FIterator(0); }
	FIterator end() const { return FIterator(FTraits::Num); }
};

/* Both ends are included: values 2 to 5 give Num = 5 - 2 + 1 = 4, and Get(3) = 5. Numbers between
   them without an enumerator are visited too. */
#define ENUM_RANGE_BY_FIRST_AND_LAST(EnumType, FirstValue, LastValue) \
	template<> struct NEnumRangeTraits<EnumType> \
	{ \
		static constexpr int64 Num = int64(LastValue) - int64(FirstValue) + 1; \
		static constexpr EnumType Get(int64 Index) { return EnumType(int64(FirstValue) + Index); } \
	};
/* Starts at 0 and leaves out CountValue itself. */
#define ENUM_RANGE_BY_COUNT(EnumType, CountValue) \
	template<> struct NEnumRangeTraits<EnumType> \
	{ \
		static constexpr int64 Num = int64(CountValue); \
		static constexpr EnumType Get(int64 Index) { return EnumType(Index); } \
	};
/* Keeps the listed order, so this form suits enumerations with gaps. */
#define ENUM_RANGE_BY_VALUES(EnumType, ...) \
	template<> struct NEnumRangeTraits<EnumType> \
	{ \
		static constexpr EnumType Values[] = { __VA_ARGS__ }; \
		static constexpr int64 Num = sizeof(Values) / sizeof(Values[0]); \
		static constexpr EnumType Get(int64 Index) { return Values[Index]; } \
	};
