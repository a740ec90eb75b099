/*
 * Expands text patterns: placeholders such as {Name} are replaced by arguments, and a modifier
 * behind one can choose a word by gender or plural form. FormatTextPattern walks through the
 * pattern and tries an escape, then a placeholder that Find knows, then a modifier, and otherwise
 * copies the character. A chosen form is expanded by a recursive call with the same arguments.
 * Nothing is reported as an error: what cannot be read stays in the result as plain text.
 */
#include "Formatters.h"
#include "Internationalization/Culture.h"
#include "Internationalization/Internationalization.h"
#include "TextData.h"

namespace
{
	/** The forms of a modifier may contain patterns again. The depth is limited, because anybody can edit the tables that patterns come from. */
	constexpr int32 MaxDepth = 8;

	bool IsEscape(FStringView Pattern, int32 At)
	{
		return Pattern[At] == u'`' && At + 1 < Pattern.Len()
			&& (Pattern[At + 1] == u'{' || Pattern[At + 1] == u'}' || Pattern[At + 1] == u'`' || Pattern[At + 1] == u'|');
	}

	/** Reads a placeholder such as "{Name}". */
	bool ReadPlace(FStringView Pattern, int32 At, FStringView& OutName, int32& OutEnd)
	{
		int32 Close;
		if (Pattern[At] != u'{' || !Pattern.RightChop(At).FindChar(u'}', Close))
		{
			return false;
		}
		// Close counts from At. In "a{ Name }b", At is 1 and Close is 7, so the six characters
		// between the braces are trimmed to "Name" and OutEnd is 9, the position of "b".
		OutName = Pattern.Mid(At + 1, Close - 1).TrimStartAndEnd();
		OutEnd = At + Close + 1;
		int32 Inner;
		// In "{a{b}" the first brace is refused here and copied as text, so "{b}" can still be
		// read.
		return !OutName.IsEmpty() && !OutName.FindChar(u'{', Inner);
	}

	/** Reads a modifier such as "|name(arguments)" behind a placeholder. */
	bool ReadModifier(FStringView Pattern, int32 At, FStringView& OutName, FStringView& OutArguments, int32& OutEnd)
	{
		if (At >= Pattern.Len() || Pattern[At] != u'|')
		{
			return false;
		}
		int32 Open = At + 1;
		while (Open < Pattern.Len() && FChar::IsAlpha(Pattern[Open]))
		{
			++Open;
		}
		if (Open == At + 1 || Open >= Pattern.Len() || Pattern[Open] != u'(')
		{
			return false;
		}
		int32 Depth = 0;
		bool bQuoted = false;
		for (int32 Index = Open; Index < Pattern.Len(); ++Index)
		{
			bQuoted ^= Pattern[Index] == u'"';
			// Parentheses in quotes do not count, so the one in other="a)" does not close the
			// list.
			Depth += bQuoted ? 0 : (Pattern[Index] == u'(') - (Pattern[Index] == u')');
			if (!bQuoted && Depth == 0)
			{
				OutName = Pattern.Mid(At + 1, Open - At - 1);
				OutArguments = Pattern.Mid(Open + 1, Index - Open - 1);
				OutEnd = Index + 1;
				return true;
			}
		}
		return false;
	}

	/** Removes the first argument from a list that is separated by commas, and returns it without its quotes. */
	bool TakeArgument(FStringView& List, FStringView& OutArgument)
	{
		if (List.IsEmpty())
		{
			return false;
		}
		int32 End = 0;
		bool bQuoted = false;
		int32 Depth = 0;
		for (; End < List.Len() && (bQuoted || Depth > 0 || List[End] != u','); ++End)
		{
			bQuoted ^= List[End] == u'"';
			Depth += bQuoted ? 0 : (List[End] == u'(') - (List[End] == u')');
		}
		// The quotes stay on the argument, because in one="a, b" they begin only after the equals
		// sign. ChooseForm removes them from the form it picks.
		OutArgument = List.Left(End).TrimStartAndEnd();
		List.RemovePrefix(End + 1);
		return true;
	}

	FStringView Unquote(FStringView Text) { return Text.Len() >= 2 && Text.StartsWith(u'"') && Text.EndsWith(u'"') ? Text.Mid(1, Text.Len() - 2) : Text; }

	/** Chooses the word that fits the argument. Returns false if the modifier is unknown or has no such word. */
	bool ChooseForm(FStringView Modifier, FStringView Arguments, const FFormatArgumentValue& Value, FStringView& OutForm)
	{
		FStringView Argument;
		if (Modifier == TEXT("gender") && Value.GetType() == FFormatArgumentValue::EType::Gender)
		{
			for (int32 Index = 0; TakeArgument(Arguments, Argument); ++Index)
			{
				if (Index == static_cast<int32>(Value.GetGenderValue()))
				{
					OutForm = Unquote(Argument);
					return true;
				}
			}
			return false;
		}

		const bool bOrdinal = Modifier == TEXT("ordinal");
		if ((!bOrdinal && Modifier != TEXT("plural")) || Value.GetType() > FFormatArgumentValue::EType::Double)
		{
			return false;
		}
		const double Number = Value.GetType() == FFormatArgumentValue::EType::Int ? static_cast<double>(Value.GetIntValue())
			: Value.GetType() == FFormatArgumentValue::EType::UInt                ? static_cast<double>(Value.GetUIntValue())
																				  : Value.GetDoubleValue();
		const FString Wanted = FInternationalization::Get().GetCurrentCulture()->GetFormatters().PluralForm(Number, bOrdinal);
		bool bFound = false;
		while (TakeArgument(Arguments, Argument))
		{
			int32 Equals;
			if (!Argument.FindChar(u'=', Equals))
			{
				continue;
			}
			const FStringView Name = Argument.Left(Equals).TrimEnd();
			// An exact match wins wherever it stands, and "other" is only the fallback. If "few"
			// is wanted, "one=a,other=b,few=c" first takes b, then replaces it by c and stops.
			// Without the last form it stays b.
			if (Name == Wanted || (!bFound && Name == TEXT("other")))
			{
				OutForm = Unquote(Argument.RightChop(Equals + 1).TrimStart());
				bFound = true;
				if (Name == Wanted)
				{
					break;
				}
			}
		}
		return bFound;
	}
}

FString FormatTextPattern(FStringView Pattern, const TFunctionRef<const FFormatArgumentValue*(FStringView Name)>& Find, bool bSource, int32 Depth)
{
	FString Result;
	for (int32 At = 0; At < Pattern.Len();)
	{
		if (IsEscape(Pattern, At))
		{
			Result.AppendChar(Pattern[At + 1]);
			At += 2;
			continue;
		}
		FStringView Name;
		int32 End;
		const FFormatArgumentValue* Value = ReadPlace(Pattern, At, Name, End) ? Find(Name) : nullptr;
		if (!Value)
		{
			Result.AppendChar(Pattern[At++]);
			continue;
		}

		FStringView Modifier, Arguments, Form;
		int32 ModifierEnd;
		// At the depth limit modifiers are no longer read: the value is written, and the modifier
		// is copied as text.
		if (Depth < MaxDepth && ReadModifier(Pattern, End, Modifier, Arguments, ModifierEnd) && ChooseForm(Modifier, Arguments, *Value, Form))
		{
			// The form replaces the argument as well as the modifier. In English, "{0}
			// {0}|plural(one=cat,other=cats)" gives "1 cat" for 1, where only the first {0} prints
			// the number.
			Result += FormatTextPattern(Form, Find, bSource, Depth + 1);
			At = ModifierEnd;
		}
		else
		{
			// The inserted string is not scanned again, so braces in an argument stay as they are.
			Result += Value->ToFormattedString(bSource);
			At = End;
		}
	}
	return Result;
}
