/*
 * Represents a text as a pointer and a length, so that passing it on or cutting it copies no
 * characters. The memory must outlive each view of it. Methods that return a part build a new view
 * into the same memory, and their Inline forms assign that part back to the view. Comparisons and
 * searches for texts pass pointer and length on to functions in UE::Core::Private. The named
 * methods compare exactly by default, except Contains, while the operators and the hash ignore
 * case.
 */
#pragma once

#include "Containers/StringFwd.h"
#include "Misc/Char.h"

#include <compare>
#include <type_traits>

namespace UE::Core::Private
{
	// These functions compare four characters at a time. The texts need not be terminated.
	CORE_API int32 CompareText(const TCHAR* A, int32 LengthA, const TCHAR* B, int32 LengthB, ESearchCase::Type Case);
	CORE_API int32 CompareText(const ANSICHAR* A, int32 LengthA, const ANSICHAR* B, int32 LengthB, ESearchCase::Type Case);
	CORE_API int32 CompareText(const UTF8CHAR* A, int32 LengthA, const UTF8CHAR* B, int32 LengthB, ESearchCase::Type Case);
	// Takes one Length for both texts, so callers must compare the lengths first.
	CORE_API bool EqualsIgnoringCase(const TCHAR* A, const TCHAR* B, int32 Length);
	CORE_API uint32 HashIgnoringCase(const TCHAR* Text, int32 Length);
	CORE_API int32 FindText(const TCHAR* Text, int32 Length, const TCHAR* Find, int32 FindLength, ESearchCase::Type Case);
	CORE_API int32 FindLastText(const TCHAR* Text, int32 Length, const TCHAR* Find, int32 FindLength, ESearchCase::Type Case);
}

/** A text that belongs to somebody else, and that need not be terminated. Comparisons ignore case, unless told otherwise. */
template<typename CharType> class TStringView
{
public:
	using ElementType = CharType;

	constexpr TStringView() = default;
	constexpr TStringView(std::nullptr_t) {}

	// T is deduced, so only real pointers match. Classes that merely convert to a pointer do not.
	template<typename T>
		requires(std::is_same_v<T, const CharType*> || std::is_same_v<T, CharType*>)
	constexpr TStringView(T Text)
		: Data(Text)
	{
		// A null pointer leaves Size at 0. Otherwise the loop walks to the terminator, which must
		// exist.
		while (Text && Text[Size])
		{
			++Size;
		}
	}

	constexpr TStringView(const CharType* Text, int32 Length)
		: Data(Text)
		, Size(Length)
	{}

	constexpr const CharType* GetData() const { return Data; }
	constexpr int32 Len() const { return Size; }
	constexpr int32 NumBytes() const { return Size * static_cast<int32>(sizeof(CharType)); }
	constexpr bool IsEmpty() const { return Size == 0; }
	constexpr bool IsValidIndex(int32 Index) const { return Index >= 0 && Index < Size; }
	constexpr const CharType& operator[](int32 Index) const { return Data[Index]; }
	constexpr void Reset() { *this = TStringView(); }

	constexpr const CharType* begin() const { return Data; }
	constexpr const CharType* end() const { return Data + Size; }

	// These functions return parts of the text. Counts beyond its ends are clamped.
	constexpr TStringView Left(int32 Count) const { return TStringView(Data, Clamp(Count)); }
	constexpr TStringView LeftChop(int32 Count) const { return TStringView(Data, Size - Clamp(Count)); }
	constexpr TStringView Right(int32 Count) const { return TStringView(Data + Size - Clamp(Count), Clamp(Count)); }
	constexpr TStringView RightChop(int32 Count) const { return TStringView(Data + Clamp(Count), Size - Clamp(Count)); }
	// With "abcdef", Mid(2, 3) first drops "ab" and then keeps "cde". A negative Position counts
	// as 0 and does not shorten Count, so Mid(-2, 3) yields "abc".
	constexpr TStringView Mid(int32 Position, int32 Count = 0x7fffffff) const { return RightChop(Position).Left(Count); }
	constexpr void LeftInline(int32 Count) { *this = Left(Count); }
	constexpr void RightInline(int32 Count) { *this = Right(Count); }
	constexpr void LeftChopInline(int32 Count) { *this = LeftChop(Count); }
	constexpr void RightChopInline(int32 Count) { *this = RightChop(Count); }
	constexpr void MidInline(int32 Position, int32 Count = 0x7fffffff) { *this = Mid(Position, Count); }
	constexpr void RemovePrefix(int32 Count) { RightChopInline(Count); }
	constexpr void RemoveSuffix(int32 Count) { LeftChopInline(Count); }

	constexpr TStringView TrimStart() const
	{
		TStringView Result = *this;
		// Size is tested first, so a text of whitespace alone ends up empty without a read past
		// its end.
		while (Result.Size && TChar<CharType>::IsWhitespace(Result.Data[0]))
		{
			Result.RemovePrefix(1);
		}
		return Result;
	}

	constexpr TStringView TrimEnd() const
	{
		TStringView Result = *this;
		while (Result.Size && TChar<CharType>::IsWhitespace(Result.Data[Result.Size - 1]))
		{
			--Result.Size;
		}
		return Result;
	}

	constexpr TStringView TrimStartAndEnd() const { return TrimStart().TrimEnd(); }
	constexpr void TrimStartInline() { *this = TrimStart(); }
	constexpr void TrimEndInline() { *this = TrimEnd(); }
	constexpr void TrimStartAndEndInline() { *this = TrimStartAndEnd(); }

	int32 Compare(TStringView Other, ESearchCase::Type Case = ESearchCase::CaseSensitive) const
	{
		return UE::Core::Private::CompareText(Data, Size, Other.Data, Other.Size, Case);
	}

	// Texts of different lengths are unequal without a look at their characters, even if case is
	// ignored.
	bool Equals(TStringView Other, ESearchCase::Type Case = ESearchCase::CaseSensitive) const { return Size == Other.Size && Compare(Other, Case) == 0; }

	bool StartsWith(TStringView Prefix, ESearchCase::Type Case = ESearchCase::CaseSensitive) const
	{
		return Prefix.Size <= Size && Left(Prefix.Size).Equals(Prefix, Case);
	}
	bool StartsWith(CharType Prefix) const { return Size > 0 && Data[0] == Prefix; }

	bool EndsWith(TStringView Suffix, ESearchCase::Type Case = ESearchCase::CaseSensitive) const
	{
		return Suffix.Size <= Size && Right(Suffix.Size).Equals(Suffix, Case);
	}
	bool EndsWith(CharType Suffix) const { return Size > 0 && Data[Size - 1] == Suffix; }

	/** @return the index of the match, or INDEX_NONE if the text does not occur from StartPosition on */
	int32 Find(TStringView Text, int32 StartPosition = 0, ESearchCase::Type Case = ESearchCase::CaseSensitive) const
	{
		const int32 Start = Clamp(StartPosition);
		const int32 Index = UE::Core::Private::FindText(Data + Start, Size - Start, Text.Data, Text.Size, Case);
		// FindText counts from Start. In "abcabc", a search for "c" from 3 gets 2 back and returns
		// 3 + 2 = 5. INDEX_NONE must not be shifted like that.
		return Index == INDEX_NONE ? INDEX_NONE : Start + Index;
	}

	bool Contains(TStringView Text, ESearchCase::Type Case = ESearchCase::IgnoreCase) const { return Find(Text, 0, Case) != INDEX_NONE; }

	constexpr bool FindChar(CharType Char, int32& OutIndex) const
	{
		for (OutIndex = 0; OutIndex < Size; ++OutIndex)
		{
			if (Data[OutIndex] == Char)
			{
				return true;
			}
		}
		// After a miss the counter equals Size, which callers must not take for a match.
		OutIndex = INDEX_NONE;
		return false;
	}

	constexpr bool FindLastChar(CharType Char, int32& OutIndex) const
	{
		// The loop runs down to -1, the value of INDEX_NONE, if nothing matches or the text is
		// empty.
		for (OutIndex = Size - 1; OutIndex >= 0 && Data[OutIndex] != Char; --OutIndex)
		{
		}
		return OutIndex >= 0;
	}

	friend bool operator==(TStringView A, TStringView B) { return A.Equals(B, ESearchCase::IgnoreCase); }
	// The order is weak because texts such as "a" and "A" are equivalent but not identical.
	friend std::weak_ordering operator<=>(TStringView A, TStringView B) { return A.Compare(B, ESearchCase::IgnoreCase) <=> 0; }
	// Ignores case like operator==, so that equal views get equal hashes, as hash containers
	// require.
	friend uint32 GetTypeHash(TStringView View)
		requires std::is_same_v<CharType, TCHAR>
	{
		return UE::Core::Private::HashIgnoringCase(View.Data, View.Size);
	}

private:
	// Keeps a count within 0 and Size, so that no part reaches outside the text. With Size 5, -1
	// becomes 0 and 9 becomes 5.
	constexpr int32 Clamp(int32 Count) const { return Count < 0 ? 0 : Count > Size ? Size : Count; }

	const CharType* Data = nullptr;
	int32 Size = 0;
};

// The compiler supplies the length, so nothing is scanned and zeros inside the literal count as
// characters.
constexpr FStringView operator""_SV(const TCHAR* Text, SIZE_T Length) { return FStringView(Text, static_cast<int32>(Length)); }
constexpr FAnsiStringView operator""_ASV(const ANSICHAR* Text, SIZE_T Length) { return FAnsiStringView(Text, static_cast<int32>(Length)); }
