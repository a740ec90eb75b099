/*
 * Compares, hashes and searches spans of characters that are given as a pointer and a length, so
 * no terminating zero is needed. For TCHAR, equality and hashing work on four characters at once
 * as one uint64, and what is left over is handled separately. An ordered comparison first asks
 * whether the texts are equal, then skips equal blocks, and only then looks for the character that
 * decides. Both searches test a position through the same helper.
 */
#include "Containers/StringView.h"

#include <cstring>

namespace
{
	uint64 LoadFour(const TCHAR* Text)
	{
		uint64 Result;
		// memcpy is used because Text need not be aligned to eight bytes. Four characters must be
		// readable.
		std::memcpy(&Result, Text, sizeof(Result));
		return Result;
	}

	/** Converts four characters at a time to lower case. Only ASCII letters change. */
	uint64 LowerFour(uint64 Four)
	{
		constexpr uint64 Top = 0x8000800080008000ull;
		constexpr uint64 Each = 0x0001000100010001ull;
		// Without the top bits, the sums below cannot carry into the next character. They set the
		// top bit from 'A' on and from behind 'Z' on. For 'A' (0x41) they are 0x8000 and 0x7FE6,
		// so only the first has it, and that bit moved down by 10 is 0x20, which gives 0x61, 'a'.
		// ~Four leaves out characters that had the top bit themselves.
		const uint64 Low = Four & ~Top;
		const uint64 FromA = Low + (0x8000 - 'A') * Each;
		const uint64 BehindZ = Low + (0x8000 - 'Z' - 1) * Each;
		return Four | ((FromA & ~BehindZ & ~Four & Top) >> 10);
	}

	template<typename CharType> int32 CompareSpans(const CharType* A, int32 LengthA, const CharType* B, int32 LengthB, ESearchCase::Type Case)
	{
		const int32 Common = LengthA < LengthB ? LengthA : LengthB;
		for (int32 Index = 0; Index < Common; ++Index)
		{
			if (A[Index] != B[Index])
			{
				const CharType CharA = Case == ESearchCase::IgnoreCase ? TChar<CharType>::ToLower(A[Index]) : A[Index];
				const CharType CharB = Case == ESearchCase::IgnoreCase ? TChar<CharType>::ToLower(B[Index]) : B[Index];
				if (CharA != CharB)
				{
					// If the character type is signed, characters from 0x80 on would otherwise
					// sort before the ASCII ones.
					return TChar<CharType>::ToUnsigned(CharA) < TChar<CharType>::ToUnsigned(CharB) ? -1 : 1;
				}
			}
		}
		return LengthA == LengthB ? 0 : LengthA < LengthB ? -1 : 1;
	}

	bool IsAt(const TCHAR* Text, const TCHAR* Find, int32 FindLength, ESearchCase::Type Case)
	{
		return Case == ESearchCase::CaseSensitive ? std::memcmp(Text, Find, FindLength * sizeof(TCHAR)) == 0
												  : UE::Core::Private::EqualsIgnoringCase(Text, Find, FindLength);
	}
}

namespace UE::Core::Private
{
	int32 CompareText(const TCHAR* A, int32 LengthA, const TCHAR* B, int32 LengthB, ESearchCase::Type Case)
	{
		// An empty text may have a null pointer, which memcmp must not get.
		if (LengthA == LengthB
			&& (Case == ESearchCase::CaseSensitive ? LengthA == 0 || std::memcmp(A, B, LengthA * sizeof(TCHAR)) == 0 : EqualsIgnoringCase(A, B, LengthA)))
		{
			return 0;
		}
		// Texts that are sorted together often begin with the same characters, which are skipped quickly here.
		const int32 Common = LengthA < LengthB ? LengthA : LengthB;
		int32 Same = 0;
		while (Same + 4 <= Common && LoadFour(A + Same) == LoadFour(B + Same))
		{
			Same += 4;
		}
		return CompareSpans(A + Same, LengthA - Same, B + Same, LengthB - Same, Case);
	}

	int32 CompareText(const ANSICHAR* A, int32 LengthA, const ANSICHAR* B, int32 LengthB, ESearchCase::Type Case)
	{
		return CompareSpans(A, LengthA, B, LengthB, Case);
	}

	int32 CompareText(const UTF8CHAR* A, int32 LengthA, const UTF8CHAR* B, int32 LengthB, ESearchCase::Type Case)
	{
		return CompareSpans(A, LengthA, B, LengthB, Case);
	}

	bool EqualsIgnoringCase(const TCHAR* A, const TCHAR* B, int32 Length)
	{
		for (; Length >= 4; A += 4, B += 4, Length -= 4)
		{
			const uint64 FourA = LoadFour(A);
			const uint64 FourB = LoadFour(B);
			if (FourA != FourB && LowerFour(FourA) != LowerFour(FourB))
			{
				return false;
			}
		}
		for (; Length > 0; ++A, ++B, --Length)
		{
			if (FChar::ToLower(*A) != FChar::ToLower(*B))
			{
				return false;
			}
		}
		return true;
	}

	uint32 HashIgnoringCase(const TCHAR* Text, int32 Length)
	{
		constexpr uint64 Multiplier = 0x9e3779b97f4a7c15ull;
		// The length is part of the hash, because a rest of fewer than four characters is filled
		// up with zeros.
		uint64 Hash = static_cast<uint64>(Length) * Multiplier;
		const auto Mix = [&Hash](uint64 Four)
		{
			const unsigned __int128 Product = static_cast<unsigned __int128>(Hash ^ Four) * Multiplier;
			Hash = static_cast<uint64>(Product) ^ static_cast<uint64>(Product >> 64);
		};
		for (; Length >= 4; Text += 4, Length -= 4)
		{
			Mix(LowerFour(LoadFour(Text)));
		}
		if (Length > 0)
		{
			uint64 Rest = 0;
			for (int32 Index = 0; Index < Length; ++Index)
			{
				Rest = Rest << 16 | Text[Index];
			}
			Mix(LowerFour(Rest));
		}
		return static_cast<uint32>(Hash ^ (Hash >> 32));
	}

	int32 FindText(const TCHAR* Text, int32 Length, const TCHAR* Find, int32 FindLength, ESearchCase::Type Case)
	{
		if (FindLength == 0)
		{
			return 0;
		}
		const TCHAR First = Find[0];
		const TCHAR OtherFirst = Case == ESearchCase::CaseSensitive ? First : FChar::IsUpper(First) ? FChar::ToLower(First) : FChar::ToUpper(First);
		// If Find is longer than Text, the limit is negative and nothing is found.
		for (int32 Index = 0; Index <= Length - FindLength; ++Index)
		{
			if ((Text[Index] == First || Text[Index] == OtherFirst) && IsAt(Text + Index, Find, FindLength, Case))
			{
				return Index;
			}
		}
		return INDEX_NONE;
	}

	int32 FindLastText(const TCHAR* Text, int32 Length, const TCHAR* Find, int32 FindLength, ESearchCase::Type Case)
	{
		// An empty Find matches at Length here, but at 0 in FindText.
		for (int32 Index = Length - FindLength; Index >= 0; --Index)
		{
			if (IsAt(Text + Index, Find, FindLength, Case))
			{
				return Index;
			}
		}
		return INDEX_NONE;
	}
}
