/*
 * Checks and reads whole numbers in decimal or hexadecimal text, with an optional sign and spaces
 * around them.
 */
#include "Misc/DefaultValueHelper.h"

namespace
{
	bool IsHexadecimal(FStringView Text) { return Text.StartsWith(TEXT("0x"), ESearchCase::IgnoreCase); }
}

bool FDefaultValueHelper::IsStringValidInteger(const FString& Source)
{
	FStringView Text = FStringView(Source).TrimStartAndEnd();
	Text.RemovePrefix(Text.StartsWith(u'-') || Text.StartsWith(u'+'));
	const bool bHexadecimal = IsHexadecimal(Text);
	Text.RemovePrefix(bHexadecimal ? 2 : 0);
	for (const TCHAR Char : Text)
	{
		if (bHexadecimal ? !FChar::IsHexDigit(Char) : !FChar::IsDigit(Char))
		{
			return false;
		}
	}
	// Refuses an empty text, a lone sign and a bare "0x".
	return !Text.IsEmpty();
}

bool FDefaultValueHelper::ParseInt64(const FString& Source, int64& OutValue)
{
	if (!IsStringValidInteger(Source))
	{
		return false;
	}
	const FString Text = Source.TrimStartAndEnd();
	// The second test looks behind a sign, so "-0x10" is read with base 16 and gives -16.
	const bool bHexadecimal = IsHexadecimal(Text) || IsHexadecimal(FStringView(Text).RightChop(1));
	OutValue = FCString::Strtoi64(*Text, nullptr, bHexadecimal ? 16 : 10);
	return true;
}

bool FDefaultValueHelper::ParseInt(const FString& Source, int32& OutValue)
{
	int64 Value;
	if (!ParseInt64(Source, Value))
	{
		return false;
	}
	// Clamps instead of cutting off high bits: 3000000000 becomes 2147483647.
	OutValue = static_cast<int32>(Value < -0x80000000ll ? -0x80000000ll : Value > 0x7fffffff ? 0x7fffffff : Value);
	return true;
}
