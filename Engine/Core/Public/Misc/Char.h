/*
 * Classifies characters by arithmetic on their unsigned codes, which the case conversions use to
 * change letters only.
 */
#pragma once

#include "CoreTypes.h"

/** Tests and converts single characters. Only ASCII letters and digits count, so no result depends on a locale. */
template<typename CharType> struct TChar
{
	/* A signed char of -23 must become 233, because a direct conversion to uint32 would give
	   4294967273. */
	static constexpr uint32 ToUnsigned(CharType Char) { return sizeof(CharType) == 1 ? static_cast<uint8>(Char) : static_cast<uint32>(Char); }

	static constexpr CharType ToUpper(CharType Char) { return static_cast<CharType>(IsLower(Char) ? Char - 32 : Char); }
	static constexpr CharType ToLower(CharType Char) { return static_cast<CharType>(IsUpper(Char) ? Char + 32 : Char); }

	/* One comparison tests both ends: codes below 'A' wrap around to huge numbers, so '@' fails
	   like '['. */
	static constexpr bool IsUpper(CharType Char) { return ToUnsigned(Char) - 'A' < 26u; }
	static constexpr bool IsLower(CharType Char) { return ToUnsigned(Char) - 'a' < 26u; }
	/* Setting bit 0x20 maps 'A' to 'a', so one range covers both cases. */
	static constexpr bool IsAlpha(CharType Char) { return (ToUnsigned(Char) | 0x20) - 'a' < 26u; }
	static constexpr bool IsDigit(CharType Char) { return ToUnsigned(Char) - '0' < 10u; }
	static constexpr bool IsHexDigit(CharType Char) { return IsDigit(Char) || (ToUnsigned(Char) | 0x20) - 'a' < 6u; }
	static constexpr bool IsAlnum(CharType Char) { return IsAlpha(Char) || IsDigit(Char); }
	/* The range holds the codes 9 to 13, from tab to carriage return. */
	static constexpr bool IsWhitespace(CharType Char) { return Char == ' ' || ToUnsigned(Char) - '\t' < 5u; }
	static constexpr bool IsControl(CharType Char) { return ToUnsigned(Char) < 0x20u || ToUnsigned(Char) == 0x7f; }
	static constexpr bool IsUnderscore(CharType Char) { return Char == '_'; }
	static constexpr bool IsIdentifier(CharType Char) { return IsAlnum(Char) || IsUnderscore(Char); }

	/* Valid for '0' to '9' only: 'A' gives 17, not 10. */
	static constexpr int32 ConvertCharDigitToInt(CharType Char) { return static_cast<int32>(Char) - '0'; }
};

using FChar = TChar<TCHAR>;
