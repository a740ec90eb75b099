/*
 * Creates ids of 128 bits and converts them to and from several text forms. Conversions go through
 * one wide integer with A in the highest bits, so digits run from A to D. Most formats are
 * described by a pattern that AppendString fills and ParseExact matches, while Short and
 * Base36Encoded have code of their own. Parse tries the formats in turn, and the constructor from
 * text and the property import rely on it.
 */
#include "Misc/Guid.h"

#include "Containers/UnrealString.h"
#include "Misc/Base64.h"
#include "Serialization/Archive.h"
#include "Templates/TypeHash.h"

#include <cstdlib>
#include <sys/random.h>

namespace
{
	using FWide = unsigned __int128;

	FWide ToWide(const FGuid& Guid) { return static_cast<FWide>(Guid.A) << 96 | static_cast<FWide>(Guid.B) << 64 | static_cast<FWide>(Guid.C) << 32 | Guid.D; }

	FGuid FromWide(FWide Wide)
	{
		return FGuid(static_cast<uint32>(Wide >> 96), static_cast<uint32>(Wide >> 64), static_cast<uint32>(Wide >> 32), static_cast<uint32>(Wide));
	}

	/** Returns the pattern of a format, in which '0' stands for a digit. */
	const TCHAR* PatternOf(EGuidFormats Format)
	{
		switch (Format)
		{
		case EGuidFormats::Digits:
		case EGuidFormats::DigitsLower: return TEXT("00000000000000000000000000000000");
		case EGuidFormats::DigitsWithHyphens:
		case EGuidFormats::DigitsWithHyphensLower: return TEXT("00000000-0000-0000-0000-000000000000");
		case EGuidFormats::DigitsWithHyphensInBraces: return TEXT("{00000000-0000-0000-0000-000000000000}");
		case EGuidFormats::DigitsWithHyphensInParentheses: return TEXT("(00000000-0000-0000-0000-000000000000)");
		case EGuidFormats::HexValuesInBraces: return TEXT("{0x00000000,0x0000,0x0000,{0x00,0x00,0x00,0x00,0x00,0x00,0x00,0x00}}");
		case EGuidFormats::UniqueObjectGuid: return TEXT("00000000-00000000-00000000-00000000");
		// Short and Base36Encoded end up here, so callers must deal with them before they use the
		// pattern.
		default: return nullptr;
		}
	}

	// The zero of "0x" is fixed text and not a place for a digit.
	bool IsPrefixZero(const TCHAR* At) { return At[0] == u'0' && At[1] == u'x'; }
}

// A text that is no id leaves the members at their defaults. Call Parse to learn whether it was
// one.
FGuid::FGuid(const FString& Text) { Parse(Text, *this); }

FGuid FGuid::NewGuid()
{
	FGuid Result;
	if (getrandom(&Result, sizeof(Result), 0) != static_cast<ssize_t>(sizeof(Result)))
	{
		std::abort(); // this never happens for so few bytes, and an id from another source might not be unique
	}
	// Marks the id as a random one, as RFC 4122 asks: version 4, variant 1.
	Result.B = (Result.B & 0xffff0fff) | 0x00004000;
	// In the text with hyphens the third group now begins with 4 and the fourth with 8, 9, A or B.
	Result.C = (Result.C & 0x3fffffff) | 0x80000000;
	return Result;
}

// The same two ids give the same result. Unlike NewGuid, it does not set the version and variant
// bits.
FGuid FGuid::Combine(const FGuid& First, const FGuid& Second)
{
	return FGuid(HashCombine(First.A, Second.A), HashCombine(First.B, Second.B), HashCombine(First.C, Second.C), HashCombine(First.D, Second.D));
}

FString FGuid::ToString(EGuidFormats Format) const
{
	FString Result;
	AppendString(Result, Format);
	return Result;
}

void FGuid::AppendString(FString& Out, EGuidFormats Format) const
{
	FWide Wide = ToWide(*this);
	if (Format == EGuidFormats::Short)
	{
		uint8 Bytes[16];
		for (int32 Index = 0; Index < 16; ++Index)
		{
			// Highest byte first: the shift runs from 120 down to 0, and ParseExact puts the bytes
			// together in the same order.
			Bytes[Index] = static_cast<uint8>(Wide >> (120 - Index * 8));
		}
		// 128 bits need 22 characters of 6 bits; what Base64 adds behind them is padding.
		Out += FBase64::Encode(Bytes, 16, EBase64Mode::UrlSafe).Left(22);
		return;
	}
	if (Format == EGuidFormats::Base36Encoded)
	{
		TCHAR Digits[25];
		// Remainders yield the lowest digit first, so the buffer is filled from its end. 25 digits
		// are enough for 128 bits, and leading zeros keep the fixed length that ParseExact
		// demands.
		for (int32 Index = 24; Index >= 0; --Index, Wide /= 36)
		{
			Digits[Index] = TEXT("0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ")[static_cast<uint32>(Wide % 36)];
		}
		Out.Append(Digits, 25);
		return;
	}

	const bool bLower = Format == EGuidFormats::DigitsLower || Format == EGuidFormats::DigitsWithHyphensLower;
	const TCHAR* Digits = bLower ? TEXT("0123456789abcdef") : TEXT("0123456789ABCDEF");
	// Falls by 4 before each digit, from 124 for the first to 0 for the last. This works because
	// each pattern has exactly 32 places for digits.
	int32 Shift = 128;
	for (const TCHAR* At = PatternOf(Format); *At; ++At)
	{
		if (*At == u'0' && !IsPrefixZero(At))
		{
			Shift -= 4;
			Out.AppendChar(Digits[static_cast<uint32>(Wide >> Shift) & 15]);
		}
		else
		{
			Out.AppendChar(*At);
		}
	}
}

bool FGuid::Parse(const FString& Text, FGuid& OutGuid)
{
	// The two lower-case formats are not listed, because hexadecimal digits are accepted in either
	// case. The order does not matter, as the formats differ in length or in their brackets.
	for (const EGuidFormats Format :
		{ EGuidFormats::Digits, EGuidFormats::DigitsWithHyphens, EGuidFormats::DigitsWithHyphensInBraces, EGuidFormats::DigitsWithHyphensInParentheses,
			EGuidFormats::HexValuesInBraces, EGuidFormats::UniqueObjectGuid, EGuidFormats::Short, EGuidFormats::Base36Encoded })
	{
		if (ParseExact(Text, Format, OutGuid))
		{
			return true;
		}
	}
	return false;
}

// OutGuid is written only after the whole text has matched, and import relies on that.
bool FGuid::ParseExact(const FString& Text, EGuidFormats Format, FGuid& OutGuid)
{
	FWide Wide = 0;
	if (Format == EGuidFormats::Short)
	{
		TArray<uint8> Bytes;
		if (Text.Len() != 22 || !FBase64::Decode(Text, Bytes, EBase64Mode::UrlSafe))
		{
			return false;
		}
		for (const uint8 Byte : Bytes)
		{
			Wide = Wide << 8 | Byte;
		}
		OutGuid = FromWide(Wide);
		return true;
	}
	if (Format == EGuidFormats::Base36Encoded)
	{
		if (Text.Len() != 25)
		{
			return false;
		}
		for (const TCHAR Char : Text)
		{
			// Setting bit 0x20 turns capitals into small letters, so "Z" and "z" both give 25 + 10
			// = 35.
			const int32 Digit = FChar::IsDigit(Char) ? Char - u'0' : FChar::IsAlpha(Char) ? (Char | 0x20) - u'a' + 10 : -1;
			// 25 digits can express more than 128 bits, so this tests that Wide * 36 + Digit still
			// fits before it is computed.
			if (Digit < 0 || Wide > (~FWide(0) - Digit) / 36)
			{
				return false;
			}
			Wide = Wide * 36 + Digit;
		}
		OutGuid = FromWide(Wide);
		return true;
	}

	const TCHAR* Pattern = PatternOf(Format);
	// Equal lengths let one index run through both texts below.
	if (Text.Len() != FCString::Strlen(Pattern))
	{
		return false;
	}
	for (int32 Index = 0; Index < Text.Len(); ++Index)
	{
		if (Pattern[Index] == u'0' && !IsPrefixZero(Pattern + Index))
		{
			if (!FChar::IsHexDigit(Text[Index]))
			{
				return false;
			}
			Wide = Wide << 4 | TCharToNibble(Text[Index]);
		}
		else if (FChar::ToLower(Text[Index]) != Pattern[Index])
		{
			return false;
		}
	}
	OutGuid = FromWide(Wide);
	return true;
}

bool FGuid::ExportTextItem(FString& ValueStr, FGuid const& DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	AppendString(ValueStr);
	return true;
}

bool FGuid::ImportTextItem(const TCHAR*& Buffer, int32 PortFlags, UObject* Parent, FOutputDevice* ErrorText)
{
	// Take all characters that an id can have. Commas only belong to the format in braces.
	const TCHAR* At = Buffer;
	// Skips an opening quote. Begin then differs from Buffer, which later decides whether a
	// closing quote is skipped as well.
	const TCHAR* Begin = At + (*At == u'"');
	At = Begin;
	const bool bInBraces = *At == u'{' || *At == u'(';
	while (FChar::IsAlnum(*At) || *At == u'-' || *At == u'_' || (bInBraces && (*At == u'{' || *At == u'}' || *At == u',' || *At == u'(' || *At == u')')))
	{
		// Stops at the bracket that closes the id, so that one belonging to the surrounding text
		// is not taken. The first of two closing braces is not the last, because the format with
		// hexadecimal values ends in "}}".
		const bool bLast = *At == u')' || (*At == u'}' && At[1] != u'}');
		++At;
		if (bLast)
		{
			break;
		}
	}
	// A failed Parse leaves this id unchanged, and Buffer has not been moved yet.
	if (!Parse(FString(static_cast<int32>(At - Begin), Begin), *this))
	{
		return false;
	}
	Buffer = At + (Begin != Buffer && *At == u'"');
	return true;
}

bool FGuid::Serialize(FArchive& Ar)
{
	Ar << *this;
	return true;
}

// The order of the four members is the stored format and must stay as it is.
FArchive& operator<<(FArchive& Ar, FGuid& Guid) { return Ar << Guid.A << Guid.B << Guid.C << Guid.D; }

FString LexToString(const FGuid& Guid) { return Guid.ToString(); }

void LexFromString(FGuid& Out, const TCHAR* Text) { Out = FGuid(FString(Text)); }
