/*
 * Implements string measuring, comparing, searching, copying and number parsing once for narrow
 * and wide characters. Integer parsing runs through ReadMagnitude, which the signed functions then
 * limit to their type, and real numbers run through ReadReal. Searches return a pointer into the
 * caller's text, or null when nothing matches. Functions without a length need terminated strings.
 */
#include "Misc/CString.h"

#include "Containers/UnrealString.h"

#include <charconv>
#include <cstring>
#include <limits>
#include <string_view>

namespace
{
	template<typename CharType> int32 Difference(CharType A, CharType B)
	{
		// Comparing as unsigned puts narrow characters from 0x80 upward after ASCII, also where
		// char is signed.
		return static_cast<int32>(TChar<CharType>::ToUnsigned(A)) - static_cast<int32>(TChar<CharType>::ToUnsigned(B));
	}

	template<typename CharType> int32 LowerDifference(CharType A, CharType B)
	{
		return A == B ? 0 : Difference(TChar<CharType>::ToLower(A), TChar<CharType>::ToLower(B));
	}

	template<typename CharType> const CharType* SkipWhitespace(const CharType* Text)
	{
		while (TChar<CharType>::IsWhitespace(*Text))
		{
			++Text;
		}
		return Text;
	}

	/** Reads digits. A number that is too large gives the largest value, and does not wrap around. */
	template<typename CharType> uint64 ReadMagnitude(const CharType*& Text, int32 Base, bool& bNegative, bool& bAny)
	{
		using FCharOf = TChar<CharType>;
		const CharType* At = SkipWhitespace(Text);
		bNegative = *At == '-';
		At += *At == '-' || *At == '+';
		// The prefix only counts when a hex digit follows, so "0xg" reads as 0 and stops at the x.
		// The tests run in order and stop at the terminator, so nothing behind it is read.
		if ((Base == 0 || Base == 16) && At[0] == '0' && (At[1] | 0x20) == 'x' && FCharOf::IsHexDigit(At[2]))
		{
			At += 2;
			Base = 16;
		}
		else if (Base == 0)
		{
			// Base 0 picks the base from the text: "010" is 8 and "10" is ten.
			Base = *At == '0' ? 8 : 10;
		}

		uint64 Result = 0;
		bAny = false;
		for (;; ++At)
		{
			// A character that is neither digit nor letter gets the value Base, which ends the
			// loop just like a digit too large for the base.
			const int32 Digit = FCharOf::IsDigit(*At) ? *At - '0' : FCharOf::IsAlpha(*At) ? (*At | 0x20) - 'a' + 10 : Base;
			if (Digit >= Base)
			{
				break;
			}
			bAny = true;
			if (__builtin_mul_overflow(Result, static_cast<uint64>(Base), &Result) || __builtin_add_overflow(Result, static_cast<uint64>(Digit), &Result))
			{
				// The builtins store the wrapped value, so it must be replaced. From the maximum,
				// each further digit overflows again, which keeps the result there while the rest
				// of the digits are consumed.
				Result = std::numeric_limits<uint64>::max();
			}
		}
		// Without digits Text stays where it was, before any whitespace or sign, so callers can
		// see that nothing was read.
		if (bAny)
		{
			Text = At;
		}
		return Result;
	}

	/** Copies the characters that can belong to a number, because the standard library can only read narrow characters. */
	template<typename NumberType, typename CharType> NumberType ReadReal(const CharType* Text)
	{
		Text = SkipWhitespace(Text);
		// from_chars does not accept a plus sign, so it is skipped here. In "+-5" it stays, so
		// that the text fails and gives 0 instead of -5.
		Text += *Text == '+' && Text[1] != '-';
		char Buffer[512];
		int32 Length = 0;
		// Accepts 0x21 to 0x7E. For smaller values, the terminator among them, the unsigned
		// subtraction wraps to a large number and ends the loop.
		while (Length < static_cast<int32>(sizeof(Buffer)) && TChar<CharType>::ToUnsigned(Text[Length]) - 0x21u < 0x5eu)
		{
			Buffer[Length] = static_cast<char>(Text[Length]);
			++Length;
		}

		// Text that is not a number leaves this value untouched, so it reads as 0.
		NumberType Result = 0;
		const std::from_chars_result Read = std::from_chars(Buffer, Buffer + Length, Result);
		if (Read.ec == std::errc::result_out_of_range)
		{
			// The number is too small or too large for the type. The sign of its exponent, or the digits before its point, show which it is.
			const bool bNegative = Buffer[0] == '-';
			const std::string_view Number(Buffer, Read.ptr - Buffer);
			const size_t Exponent = Number.find_first_of("eE");
			// "1e-400" has a minus after its exponent and becomes 0, while "1e400" becomes
			// infinity. Without an exponent, a first nonzero digit behind the point means too
			// small.
			const bool bTiny = Exponent != std::string_view::npos ? Number.find('-', Exponent) != std::string_view::npos
																  : Number.find_first_of("123456789") > Number.find('.');
			Result = bTiny ? 0 : std::numeric_limits<NumberType>::infinity();
			Result = bNegative ? -Result : Result;
		}
		return Result;
	}
}

template<typename CharType> int32 TCString<CharType>::Strlen(const CharType* Text)
{
	const CharType* End = Text;
	while (*End)
	{
		++End;
	}
	return static_cast<int32>(End - Text);
}

template<typename CharType> int32 TCString<CharType>::Strnlen(const CharType* Text, SIZE_T MaxLength)
{
	SIZE_T Length = 0;
	// The length is tested first, so a text without a terminator is not read beyond MaxLength.
	while (Length < MaxLength && Text[Length])
	{
		++Length;
	}
	return static_cast<int32>(Length);
}

template<typename CharType> bool TCString<CharType>::IsPureAnsi(const CharType* Text) { return IsPureAnsi(Text, Strlen(Text)); }

template<typename CharType> bool TCString<CharType>::IsPureAnsi(const CharType* Text, SIZE_T Length)
{
	uint32 All = 0;
	for (SIZE_T Index = 0; Index < Length; ++Index)
	{
		// Combining the bits of all characters allows a single test at the end: one bit from 0x80
		// upward is enough to fail it.
		All |= TChar<CharType>::ToUnsigned(Text[Index]);
	}
	return All < 0x80;
}

// Accepts one sign, one point and at least one digit. "-1.5", ".5" and "5." pass, while "-", "."
// and "1.2.3" do not.
template<typename CharType> bool TCString<CharType>::IsNumeric(const CharType* Text)
{
	Text += *Text == '-' || *Text == '+';
	bool bHasPoint = false;
	bool bHasDigit = false;
	for (; *Text; ++Text)
	{
		if (*Text == '.' && !bHasPoint)
		{
			bHasPoint = true;
		}
		else if (TChar<CharType>::IsDigit(*Text))
		{
			bHasDigit = true;
		}
		else
		{
			return false;
		}
	}
	return bHasDigit;
}

template<typename CharType> int32 TCString<CharType>::Strncmp(const CharType* A, const CharType* B, SIZE_T Count)
{
	for (; Count; --Count, ++A, ++B)
	{
		// Equal characters only end the loop at the terminator, where the difference is 0.
		if (*A != *B || !*A)
		{
			return Difference(*A, *B);
		}
	}
	return 0;
}

template<typename CharType> int32 TCString<CharType>::Stricmp(const CharType* A, const CharType* B)
{
	for (;; ++A, ++B)
	{
		const int32 Result = LowerDifference(*A, *B);
		if (Result || !*A)
		{
			return Result;
		}
	}
}

template<typename CharType> int32 TCString<CharType>::Strnicmp(const CharType* A, const CharType* B, SIZE_T Count)
{
	for (; Count; --Count, ++A, ++B)
	{
		const int32 Result = LowerDifference(*A, *B);
		if (Result || !*A)
		{
			return Result;
		}
	}
	return 0;
}

template<typename CharType> CharType* TCString<CharType>::Strncpy(CharType* Dest, const CharType* Source, SIZE_T Size)
{
	if (Size)
	{
		// Size counts the terminator, so at most Size - 1 characters are copied and longer text is
		// cut. A Size of 0 writes nothing.
		const int32 Length = Strnlen(Source, Size - 1);
		// Unlike memcpy, memmove allows Source and Dest to overlap.
		std::memmove(Dest, Source, Length * sizeof(CharType));
		Dest[Length] = 0;
	}
	return Dest;
}

template<typename CharType> const CharType* TCString<CharType>::Strstr(const CharType* Text, const CharType* Find)
{
	return Strnstr(Text, Strlen(Text), Find, Strlen(Find));
}

template<typename CharType> const CharType* TCString<CharType>::Strnstr(const CharType* Text, SIZE_T Length, const CharType* Find, SIZE_T FindLength)
{
	// Length is what remains of the text, so no comparison reads past its end. An empty Find
	// matches at once, which also keeps the unsigned Length from dropping below zero.
	for (; Length >= FindLength; ++Text, --Length)
	{
		if (std::memcmp(Text, Find, FindLength * sizeof(CharType)) == 0)
		{
			return Text;
		}
	}
	return nullptr;
}

template<typename CharType> const CharType* TCString<CharType>::Stristr(const CharType* Text, const CharType* Find)
{
	const int32 FindLength = Strlen(Find);
	for (int32 Length = Strlen(Text); Length >= FindLength; ++Text, --Length)
	{
		if (Strnicmp(Text, Find, FindLength) == 0)
		{
			return Text;
		}
	}
	return nullptr;
}

namespace
{
	template<typename CharType, typename CompareType>
	const CharType* FindWord(const CharType* Text, const CharType* Find, bool bSkipQuoted, CompareType Compare)
	{
		const int32 Length = TCString<CharType>::Strlen(Find);
		bool bQuoted = false;
		bool bWordBefore = false;
		for (; *Text; ++Text)
		{
			// Only the start of a match must be at a word boundary: "cat" is found in "category"
			// but not in "concat".
			if (!bQuoted && !bWordBefore && Compare(Text, Find, Length) == 0)
			{
				return Text;
			}
			// Each quotation mark toggles the state, but only when bSkipQuoted is set.
			bQuoted ^= bSkipQuoted && *Text == '"';
			bWordBefore = TChar<CharType>::IsAlnum(*Text);
		}
		return nullptr;
	}
}

template<typename CharType> const CharType* TCString<CharType>::Strifind(const CharType* Text, const CharType* Find, bool bSkipQuoted)
{
	return FindWord(Text, Find, bSkipQuoted, &TCString::Strnicmp);
}

template<typename CharType> const CharType* TCString<CharType>::Strchr(const CharType* Text, CharType Char)
{
	for (;; ++Text)
	{
		// Tested before the terminator, so a search for 0 returns the end of the text.
		if (*Text == Char)
		{
			return Text;
		}
		if (!*Text)
		{
			return nullptr;
		}
	}
}

template<typename CharType> int32 TCString<CharType>::Atoi(const CharType* Text) { return Strtoi(Text, nullptr, 10); }

template<typename CharType> int64 TCString<CharType>::Atoi64(const CharType* Text) { return Strtoi64(Text, nullptr, 10); }

template<typename CharType> float TCString<CharType>::Atof(const CharType* Text) { return ReadReal<float>(Text); }

template<typename CharType> double TCString<CharType>::Atod(const CharType* Text) { return ReadReal<double>(Text); }

template<typename CharType> int32 TCString<CharType>::Strtoi(const CharType* Text, CharType** End, int32 Base)
{
	const int64 Value = Strtoi64(Text, End, Base);
	constexpr int64 Lowest = std::numeric_limits<int32>::min();
	constexpr int64 Highest = std::numeric_limits<int32>::max();
	// Limits the value instead of cutting off its high bits, so "3000000000" gives 2147483647.
	return static_cast<int32>(Value < Lowest ? Lowest : Value > Highest ? Highest : Value);
}

template<typename CharType> int64 TCString<CharType>::Strtoi64(const CharType* Text, CharType** End, int32 Base)
{
	bool bNegative, bAny;
	const uint64 Magnitude = ReadMagnitude(Text, Base, bNegative, bAny);
	// ReadMagnitude has moved Text behind the last digit, or left it at the start if there was
	// none.
	if (End)
	{
		*End = const_cast<CharType*>(Text);
	}
	constexpr uint64 Highest = std::numeric_limits<int64>::max();
	if (bNegative)
	{
		// The lowest value has no positive counterpart, so its magnitude takes the first branch
		// and is never negated.
		return Magnitude > Highest ? std::numeric_limits<int64>::min() : -static_cast<int64>(Magnitude);
	}
	return static_cast<int64>(Magnitude > Highest ? Highest : Magnitude);
}

template<typename CharType> uint64 TCString<CharType>::Strtoui64(const CharType* Text, CharType** End, int32 Base)
{
	bool bNegative, bAny;
	const uint64 Magnitude = ReadMagnitude(Text, Base, bNegative, bAny);
	if (End)
	{
		*End = const_cast<CharType*>(Text);
	}
	return bNegative ? 0 - Magnitude : Magnitude;
}

template<typename CharType> bool TCString<CharType>::ToBool(const CharType* Text)
{
	const auto Is = [Text](const char* Word)
	{
		const CharType* At = Text;
		for (; *Word; ++Word, ++At)
		{
			// A text shorter than Word fails at its terminator, so the loop does not run past its
			// end.
			if (TChar<CharType>::ToLower(*At) != static_cast<CharType>(*Word))
			{
				return false;
			}
		}
		return !*At;
	};
	// Other text counts by its leading integer, so "2" is true while "0.5" and "false" are not.
	return Is("true") || Is("yes") || Is("on") || Atoi(Text) != 0;
}

namespace
{
	template<typename CharType, char Char> const CharType* Filler(int32 Count)
	{
		static const auto Text = []
		{
			struct
			{
				CharType Characters[256];
			} Result;
			for (CharType& Each : Result.Characters)
			{
				Each = Char;
			}
			Result.Characters[255] = 0;
			return Result;
		}();
		// Points into one shared buffer, so that Count characters remain before its terminator: a
		// Count of 3 starts at index 252. Callers must not free it, and counts are limited to 0 to
		// 255.
		return Text.Characters + 255 - (Count < 0 ? 0 : Count > 255 ? 255 : Count);
	}
}

template<typename CharType> const CharType* TCString<CharType>::Tab(int32 Count) { return Filler<CharType, '\t'>(Count); }

// The template bodies are in this source file, so the character types used elsewhere must be
// instantiated here.
template struct TCString<ANSICHAR>;
template struct TCString<TCHAR>;
