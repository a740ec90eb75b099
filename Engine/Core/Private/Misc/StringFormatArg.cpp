/*
 * Expands placeholders in a format string. Both overloads share one scanner and differ in the
 * lookup that they hand to it, by name or by index.
 */
#include "Misc/StringFormatArg.h"

namespace
{
	/** Replaces each "{Name}" for which Find returns an argument. Leaves the rest unchanged. */
	template<typename FindType> FString FormatBraces(FStringView Format, FindType Find)
	{
		FString Result;
		for (int32 At = 0; At < Format.Len();)
		{
			int32 Length;
			// A backtick escapes a brace or another backtick, so "`{0}" gives "{0}" without a
			// lookup.
			if (Format[At] == u'`' && At + 1 < Format.Len() && (Format[At + 1] == u'{' || Format[At + 1] == u'`'))
			{
				Result.AppendChar(Format[At + 1]);
				At += 2;
			}
			else if (const FStringFormatArg* Arg = Format[At] == u'{' && Format.RightChop(At).FindChar(u'}', Length)
					? Find(Format.Mid(At + 1, Length - 1).TrimStartAndEnd())
					: nullptr)
			{
				// Length is the distance between the braces. For "{ab}" it is 3, the name is the 2
				// characters between them, and At moves on by 4. The inserted text is not scanned
				// again.
				Result += Arg->Text;
				At += Length + 1;
			}
			else
			{
				Result.AppendChar(Format[At++]);
			}
		}
		return Result;
	}
}

FString FString::Format(const TCHAR* Format, const FStringFormatNamedArguments& NamedArguments)
{
	return FormatBraces(FStringView(Format), [&](FStringView Name) { return NamedArguments.Find(FString(Name)); });
}

FString FString::Format(const TCHAR* Format, const FStringFormatOrderedArguments& OrderedArguments)
{
	return FormatBraces(FStringView(Format),
		[&](FStringView Name) -> const FStringFormatArg*
		{
			const FString Digits(Name);
			// A name that is not a number becomes INDEX_NONE, which is no valid index, so the
			// placeholder stays in the text.
			const int32 Index = Digits.IsNumeric() ? FCString::Atoi(*Digits) : INDEX_NONE;
			return OrderedArguments.IsValidIndex(Index) ? &OrderedArguments[Index] : nullptr;
		});
}
