/*
 * Splits the text of a content file into sections, each with a heading and the lines below it.
 * Parse joins continued lines and hands each result to ParseHeading or ParseLine. Values stay
 * plain text here, and whoever applies them has to interpret them. A mistake is noted with its
 * line number and parsing goes on, so one pass finds the mistakes of the whole file.
 */
#include "UObject/ContentFile.h"

#include "Misc/Char.h"
#include "UObject/PropertyText.h"

#include <algorithm>
#include <iterator>

// Gives an empty string both for a word that is absent and for one without a value, so callers
// cannot tell these apart.
FString FContentSection::FindWord(const TCHAR* Word) const
{
	const FName Name(Word);
	for (const TPair<FName, FString>& Pair : Words)
	{
		if (Pair.Key == Name)
		{
			return Pair.Value;
		}
	}
	return FString();
}

void FContentFile::Parse(const FString& Text, TArray<FMistake>& OutMistakes)
{
	const TCHAR* At = *Text;
	int32 Number = 0;
	while (*At)
	{
		// Joins a line with those that continue it.
		const int32 First = ++Number;
		FString Line;
		for (;;)
		{
			const TCHAR* const Begin = At;
			while (*At && *At != '\n')
			{
				++At;
			}
			const TCHAR* End = At;
			// Blanks at the end go first, so a backslash still continues the line if spaces or a
			// carriage return follow it.
			while (End > Begin && FChar::IsWhitespace(End[-1]))
			{
				--End;
			}
			At += *At == '\n';
			// A backslash at the very end of the text has nothing to continue, so it stays part of
			// the line.
			const bool bContinues = End > Begin && End[-1] == '\\' && *At;
			Line.AppendChars(Begin, int32(End - Begin) - bContinues);
			if (!bContinues)
			{
				break;
			}
			++Number;
		}
		Line.TrimStartInline();
		if (Line.IsEmpty() || Line[0] == ';')
		{
			continue;
		}

		FString Mistake;
		if (Line[0] == '[')
		{
			FContentSection Section;
			Section.Line = First;
			if (!ParseHeading(Line, Section, Mistake))
			{
				OutMistakes.Add({ First, Mistake });
			}
			// A faulty section is kept too, so that its lines are not added to the section before.
			Sections.Add(MoveTemp(Section));
			continue;
		}
		FContentLine Parsed;
		Parsed.Number = First;
		if (Sections.Num() == 0)
		{
			OutMistakes.Add({ First, TEXT("expected a heading like [Class /Script/Module.Parent] before the first value") });
		}
		else if (!ParseLine(Line, Parsed, Mistake))
		{
			OutMistakes.Add({ First, Mistake });
		}
		else
		{
			Sections.Last().Lines.Add(MoveTemp(Parsed));
		}
	}
}

bool FContentFile::ParseHeading(const FString& Line, FContentSection& Out, FString& OutMistake)
{
	if (!Line.EndsWith(TEXT("]")))
	{
		OutMistake = TEXT("expected ] at the end of the heading");
		return false;
	}
	const FString Inside = Line.Mid(1, Line.Len() - 2);
	const TCHAR* At = FPropertyTextReader::SkipSpace(*Inside);
	const auto ReadWord = [&At]
	{
		const TCHAR* const Begin = At;
		while (*At && *At != '=' && !FChar::IsWhitespace(*At))
		{
			++At;
		}
		const FString Word(int32(At - Begin), Begin);
		At = FPropertyTextReader::SkipSpace(At);
		return Word;
	};
	const FString Kind = ReadWord();
	const TCHAR* const Kinds[] = { TEXT("Class"), TEXT("Component"), TEXT("Event"), TEXT("Object"), TEXT("World"), TEXT("Level"), TEXT("Grid"), TEXT("Actor") };
	const bool bKnown = std::find(std::begin(Kinds), std::end(Kinds), Kind) != std::end(Kinds);
	// A name with spaces is written in quotes.
	if (const TCHAR* const ClosingQuote = *At == '"' ? FCString::Strchr(At + 1, '"') : nullptr)
	{
		Out.Name = FString(int32(ClosingQuote - At - 1), At + 1);
		At = FPropertyTextReader::SkipSpace(ClosingQuote + 1);
	}
	else
	{
		Out.Name = ReadWord();
	}
	if (!bKnown || Out.Name.IsEmpty())
	{
		OutMistake = FString::Printf(
			TEXT(
				"expected [Class Parent], [Component Name], [Event Name] or [Object Name], or in a map [World Settings], [Level Package], [Grid Name] or [Actor Name], found '%s'"),
			*Line);
		return false;
	}
	// Set only once the start of the heading is accepted. A section refused above keeps an empty
	// Kind, by which ReadFile knows not to report it again. A mistake in the words below leaves
	// the Kind in place.
	Out.Kind = Kind;
	while (*At)
	{
		const FString Word = ReadWord();
		if (*At != '=')
		{
			OutMistake = FString::Printf(TEXT("expected = after '%s'"), *Word);
			return false;
		}
		At = FPropertyTextReader::SkipSpace(At + 1);
		FString Value;
		if (*At == '"')
		{
			const TCHAR* const End = FPropertyTextReader::ReadText(At, Value);
			if (!End)
			{
				OutMistake = TEXT("expected a closing quote");
				return false;
			}
			At = FPropertyTextReader::SkipSpace(End);
		}
		else
		{
			Value = ReadWord();
		}
		Out.Words.Emplace(FName(*Word), MoveTemp(Value));
	}
	return true;
}

bool FContentFile::ParseLine(const FString& Line, FContentLine& Out, FString& OutMistake)
{
	const TCHAR* At = *Line;
	const bool bSign = *At == '+' || *At == '.' || *At == '-' || *At == '!';
	Out.Sign = bSign ? *At : TCHAR('=');
	At = FPropertyTextReader::SkipSpace(FPropertyTextReader::ReadIdentifier(At + bSign, Out.Key));
	Out.Index = 0;
	if (*At == '[')
	{
		// The limit keeps the number from overflowing: [1234567] stops after 123456, and as the
		// next sign is 7 and not ], the line is refused.
		for (++At; FChar::IsDigit(*At) && Out.Index < 100000; ++At)
		{
			Out.Index = Out.Index * 10 + (*At - '0');
		}
		// The question mark is neither = nor the end of the text, so a faulty index fails the
		// check below.
		At = *At == ']' ? FPropertyTextReader::SkipSpace(At + 1) : TEXT("?");
	}
	// A line with ! may end after the key, because clearing needs no value. The other signs need
	// the =.
	if (Out.Key.IsEmpty() || (*At != '=' && !(Out.Sign == '!' && !*At)))
	{
		OutMistake = FString::Printf(TEXT("expected Property=Value, found '%s'"), *Line.Left(60));
		return false;
	}
	Out.Value = *At ? FString(FPropertyTextReader::SkipSpace(At + 1)) : FString();
	return true;
}
