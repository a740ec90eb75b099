/*
 * Converts between bytes or strings and Base64 text, in a standard and a URL-safe alphabet.
 * Strings pass through UTF-8 on the way in and out, and the string overloads build on those for
 * bytes. Decoding accepts text with or without padding and leaves the output empty on failure.
 */
#include "Misc/Base64.h"

#include "Containers/StringConv.h"

namespace
{
	constexpr char Alphabet[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

	TCHAR Digit(uint32 Value, EBase64Mode Mode)
	{
		// The mask lets Encode pass a shifted group without cutting it to six bits first.
		Value &= 63;
		return Mode == EBase64Mode::UrlSafe && Value >= 62 ? (Value == 62 ? u'-' : u'_') : static_cast<TCHAR>(Alphabet[Value]);
	}

	int32 ValueOf(TCHAR Char, EBase64Mode Mode)
	{
		if (FChar::IsUpper(Char))
		{
			return Char - u'A';
		}
		if (FChar::IsLower(Char))
		{
			return Char - u'a' + 26;
		}
		if (FChar::IsDigit(Char))
		{
			return Char - u'0' + 52;
		}
		return Char == (Mode == EBase64Mode::UrlSafe ? u'-' : u'+') ? 62 : Char == (Mode == EBase64Mode::UrlSafe ? u'_' : u'/') ? 63 : -1;
	}

	FStringView WithoutPadding(FStringView Source)
	{
		// Padding only counts when it completes a group of four. "TQ==" shrinks from 4 to 3 to 2
		// digits, while "TQ=" keeps its sign and then fails to decode.
		for (int32 Count = 0; Count < 2 && Source.Len() % 4 == (4 - Count) % 4 && Source.EndsWith(u'='); ++Count)
		{
			Source.RemoveSuffix(1);
		}
		return Source;
	}
}

FString FBase64::Encode(const uint8* Source, uint32 Length, EBase64Mode Mode)
{
	FString Result;
	Result.Reserve((Length + 2) / 3 * 4);
	for (uint32 Index = 0; Index < Length; Index += 3)
	{
		const uint32 Left = Length - Index;
		const uint32 Three = Source[Index] << 16 | (Left > 1 ? Source[Index + 1] << 8 : 0) | (Left > 2 ? Source[Index + 2] : 0);
		// Missing bytes count as zero bits, and their digits become padding: the single byte 0x4D
		// gives "TQ==".
		const TCHAR Four[] = { Digit(Three >> 18, Mode), Digit(Three >> 12, Mode), Left > 1 ? Digit(Three >> 6, Mode) : u'=',
			Left > 2 ? Digit(Three, Mode) : u'=' };
		Result.Append(Four, 4);
	}
	return Result;
}

FString FBase64::Encode(const FString& Source, EBase64Mode Mode)
{
	const FTCHARToUTF8 Utf8{ FStringView(Source) };
	return Encode(reinterpret_cast<const uint8*>(Utf8.Get()), Utf8.Length(), Mode);
}

bool FBase64::Decode(const FString& Source, TArray<uint8>& OutDest, EBase64Mode Mode)
{
	OutDest.Reset();
	const FStringView Digits = WithoutPadding(Source);
	// One leftover digit carries six bits, too few for a byte.
	if (Digits.Len() % 4 == 1)
	{
		return false;
	}
	OutDest.Reserve(GetDecodedDataSize(Source));
	uint32 Bits = 0;
	int32 NumBits = 0;
	for (const TCHAR Char : Digits)
	{
		const int32 Value = ValueOf(Char, Mode);
		if (Value < 0)
		{
			OutDest.Reset();
			return false;
		}
		Bits = Bits << 6 | Value;
		NumBits += 6;
		// At most one byte is complete after each digit. The two or four bits left at the end are
		// filler and are dropped.
		if (NumBits >= 8)
		{
			NumBits -= 8;
			OutDest.Add(static_cast<uint8>(Bits >> NumBits));
		}
	}
	return true;
}

bool FBase64::Decode(const FString& Source, FString& OutDest, EBase64Mode Mode)
{
	TArray<uint8> Bytes;
	if (!Decode(Source, Bytes, Mode))
	{
		OutDest.Reset();
		return false;
	}
	// The length is passed along because the decoded bytes have no terminator.
	const FUTF8ToTCHAR Text(reinterpret_cast<const ANSICHAR*>(Bytes.GetData()), Bytes.Num());
	OutDest = FString(Text.Length(), Text.Get());
	return true;
}

// Two digits give 2 * 3 / 4 = 1 byte, and three give 2.
uint32 FBase64::GetDecodedDataSize(const FString& Source) { return static_cast<uint32>(WithoutPadding(Source).Len()) * 3 / 4; }
