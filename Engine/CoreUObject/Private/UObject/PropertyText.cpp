/*
 * Helpers for reading and writing property values as text. The Skip and Read methods take a
 * position in the text and return the position behind what they consumed, so a caller chains them
 * by passing each result on. Null stands for a failed read: ReadText returns it by itself, while
 * Fail also counts the mistake and passes a message to Warn, which puts the path of the current
 * member in front.
 */
#include "UObject/PropertyText.h"

#include "Logging/LogMacros.h"
#include "Misc/Char.h"
#include "Misc/OutputDevice.h"
#include "UObject/PropertyPortFlags.h"

DEFINE_LOG_CATEGORY_STATIC(LogProperty, Log, All);

FString FPropertyTextReader::GetPath() const
{
	FString Result;
	for (const FPathPart& Part : Path)
	{
		// An index follows its member without a dot, so the parts Items, 3, Name become
		// Items[3].Name.
		if (Part.Element != INDEX_NONE)
		{
			Result += FString::Printf(TEXT("[%d]"), Part.Element);
		}
		else
		{
			if (!Result.IsEmpty())
			{
				Result += TEXT(".");
			}
			Result += Part.Member.ToString();
		}
	}
	return Result;
}

const TCHAR* FPropertyTextReader::Fail(const TCHAR* Where, const FString& Expected)
{
	constexpr int32 MaxExcerpt = 60;

	// The excerpt ends where the faulty value ends, so the message does not quote the values after
	// it. Trailing whitespace is dropped before the length is compared with the limit.
	const TCHAR* End = SkipValue(Where);
	int32 Length = int32(End - Where);
	while (Length > 0 && FChar::IsWhitespace(Where[Length - 1]))
	{
		--Length;
	}
	FString Found = Length > 0 ? FString::Printf(TEXT("'%s'"), *FString(Length < MaxExcerpt ? Length : MaxExcerpt, Where)) : FString(TEXT("nothing"));
	if (Length > MaxExcerpt)
	{
		Found += TEXT("…");
	}
	++NumMistakes;
	Warn(FString::Printf(TEXT("expected %s, found %s"), *Expected, *Found));
	return nullptr;
}

void FPropertyTextReader::Warn(const FString& Message)
{
	const FString Text = GetPath() + TEXT(": ") + Message;
	if (Errors)
	{
		Errors->Serialize(*Text, ELogVerbosity::Warning, TEXT("LogProperty"));
	}
	else
	{
		UE_LOG(LogProperty, Warning, TEXT("%s"), *Text);
	}
}

bool FPropertyTextReader::IsWholeValue() const { return NumBrackets == 0 && !(PortFlags & PPF_Delimited); }

const TCHAR* FPropertyTextReader::SkipSpace(const TCHAR* Buffer)
{
	while (*Buffer && FChar::IsWhitespace(*Buffer))
	{
		++Buffer;
	}
	return Buffer;
}

// Finds the comma or closing bracket that ends a value, or the end of the text. Those inside
// nested brackets or quotes do not count: in (1,2),3 the first comma is at depth 1, so the result
// points to the second.
const TCHAR* FPropertyTextReader::SkipValue(const TCHAR* Buffer)
{
	int32 Depth = 0;
	bool bQuoted = false;
	for (; *Buffer; ++Buffer)
	{
		const TCHAR Char = *Buffer;
		if (bQuoted)
		{
			// Steps over the escaped character, so that \" does not end the quoted part. A
			// backslash right before the terminator is not skipped, or the loop would run past the
			// end.
			if (Char == '\\' && Buffer[1])
			{
				++Buffer;
			}
			else if (Char == '"')
			{
				bQuoted = false;
			}
		}
		else if (Char == '"')
		{
			bQuoted = true;
		}
		else if (Char == '(')
		{
			++Depth;
		}
		else if (Char == ')')
		{
			// Tests the depth before decrementing it: at 0 this bracket belongs to the surrounding
			// value and is left for the caller.
			if (Depth-- == 0)
			{
				break;
			}
		}
		else if (Char == ',' && Depth == 0)
		{
			break;
		}
	}
	return Buffer;
}

const TCHAR* FPropertyTextReader::ReadText(const TCHAR* Buffer, FString& Out)
{
	Out.Reset();
	Buffer = SkipSpace(Buffer);
	if (*Buffer != '"')
	{
		const TCHAR* End = Buffer;
		while (*End && *End != ',' && *End != ')' && *End != '(' && *End != '"')
		{
			++End;
		}
		const TCHAR* Last = End;
		while (Last > Buffer && FChar::IsWhitespace(Last[-1]))
		{
			--Last;
		}
		Out = FString(int32(Last - Buffer), Buffer);
		return End;
	}

	// Copies runs of plain characters at once and stops for escapes. The increment in the loop
	// header steps over the escaped character, while the break keeps Buffer on the closing quote
	// for the return below. Text that ends before that quote gives null.
	for (++Buffer; *Buffer != '"'; ++Buffer)
	{
		const TCHAR* Run = Buffer;
		while (*Buffer && *Buffer != '"' && *Buffer != '\\')
		{
			++Buffer;
		}
		Out.AppendChars(Run, int32(Buffer - Run));
		if (*Buffer == '"')
		{
			break;
		}
		if (!*Buffer || !Buffer[1])
		{
			return nullptr;
		}
		++Buffer;
		switch (*Buffer)
		{
		case 'n': Out.AppendChar('\n'); break;
		case 'r': Out.AppendChar('\r'); break;
		case 't': Out.AppendChar('\t'); break;
		case '\\':
		case '"':
		case '\'': Out.AppendChar(*Buffer); break;
		// An unknown escape keeps its backslash, so \d stays two characters.
		default: Out.AppendChar('\\'); Out.AppendChar(*Buffer);
		}
	}
	return Buffer + 1;
}

// Without a leading identifier character, Out is empty and the result equals Buffer.
const TCHAR* FPropertyTextReader::ReadIdentifier(const TCHAR* Buffer, FString& Out)
{
	const TCHAR* End = Buffer;
	while (FChar::IsAlnum(*End) || *End == '_')
	{
		++End;
	}
	Out = FString(int32(End - Buffer), Buffer);
	return End;
}

// Writes the escapes that ReadText resolves, so a quoted text reads back unchanged.
FString FPropertyTextReader::Quote(const FString& Text)
{
	FString Result;
	Result.Reserve(Text.Len() + 2);
	Result.AppendChar('"');
	for (const TCHAR Char : Text)
	{
		switch (Char)
		{
		case 0: break; // the terminator, which the character array of a string contains
		case '\n': Result += TEXT("\\n"); break;
		case '\r': Result += TEXT("\\r"); break;
		case '\t': Result += TEXT("\\t"); break;
		case '\\': Result += TEXT("\\\\"); break;
		case '"': Result += TEXT("\\\""); break;
		default: Result.AppendChar(Char);
		}
	}
	Result.AppendChar('"');
	return Result;
}
