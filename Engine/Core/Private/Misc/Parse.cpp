/*
 * Reads values, switches, tokens and lines out of plain text such as a command line. The typed
 * Value overloads let the FString overload find the key and cut out the text behind it, and then
 * convert that text; the FText overload searches for itself first, because a localized text has a
 * syntax of its own. Token, Line, Command and Next instead move the caller's pointer forward, so
 * that repeated calls walk through a text.
 */
#include "Misc/Parse.h"

#include "Internationalization/Text.h"
#include "Misc/Guid.h"

// Match has to include its own equals sign, because the value is read from the character directly
// behind it. If the key is missing, Value keeps what it had, so callers can set a default first.
bool FParse::Value(const TCHAR* Stream, const TCHAR* Match, FString& Value, bool bShouldStopOnSeparator, const TCHAR** OptStreamGotTo)
{
	if (OptStreamGotTo)
	{
		*OptStreamGotTo = nullptr;
	}
	if (!Stream)
	{
		return false;
	}
	const TCHAR* At = FCString::Strifind(Stream, Match, true);
	if (!At)
	{
		return false;
	}
	At += FCString::Strlen(Match);

	if (*At == u'"')
	{
		// The text between the quotes is taken as it stands, with spaces, commas and backslashes.
		// If the closing quote is missing, the value reaches to the end of the stream.
		const TCHAR* Begin = ++At;
		while (*At && *At != u'"')
		{
			++At;
		}
		Value = FString(static_cast<int32>(At - Begin), Begin);
		// This steps over the closing quote, but not over the terminating zero if there is no such
		// quote.
		At += *At == u'"';
	}
	else
	{
		const TCHAR* Begin = At;
		// For "name=A,B C" the value is "A" if separators stop it, and "A,B" otherwise.
		while (*At && !FChar::IsWhitespace(*At) && !(bShouldStopOnSeparator && (*At == u',' || *At == u')')))
		{
			++At;
		}
		Value = FString(static_cast<int32>(At - Begin), Begin);
	}
	if (OptStreamGotTo)
	{
		*OptStreamGotTo = At;
	}
	return true;
}

bool FParse::Value(const TCHAR* Stream, const TCHAR* Match, TCHAR* Value, int32 MaxLen, bool bShouldStopOnSeparator, const TCHAR** OptStreamGotTo)
{
	FString Text;
	if (!FParse::Value(Stream, Match, Text, bShouldStopOnSeparator, OptStreamGotTo))
	{
		return false;
	}
	// MaxLen counts the terminating zero too, so a longer text is cut to fit.
	FCString::Strncpy(Value, *Text, MaxLen);
	return true;
}

bool FParse::Value(const TCHAR* Stream, const TCHAR* Match, FName& Value)
{
	FString Text;
	const bool bFound = FParse::Value(Stream, Match, Text);
	if (bFound)
	{
		Value = FName(Text);
	}
	return bFound;
}

bool FParse::Value(const TCHAR* Stream, const TCHAR* Match, FText& Value, const TCHAR* Namespace)
{
	const TCHAR* At = Stream ? FCString::Strifind(Stream, Match, true) : nullptr;
	if (!At)
	{
		return false;
	}
	At += FCString::Strlen(Match);
	// Quoted texts and localization macros go to the text reader, which gets the namespace. A bare
	// word is read like a string and becomes a text without a key.
	if (*At == u'"' || FTextStringHelper::IsComplexText(At))
	{
		return FTextStringHelper::ReadFromBuffer(At, Value, Namespace) != nullptr;
	}
	FString Text;
	FParse::Value(Stream, Match, Text);
	Value = FText::FromString(Text);
	return true;
}

bool FParse::Value(const TCHAR* Stream, const TCHAR* Match, FGuid& Value)
{
	FString Text;
	return FParse::Value(Stream, Match, Text) && FGuid::Parse(Text, Value);
}

namespace
{
	// The result tells whether the key was found, not whether a number stood behind it: an integer
	// read from "abc" is 0 and still returns true.
	template<typename T> bool ReadNumber(const TCHAR* Stream, const TCHAR* Match, T& Value)
	{
		FString Text;
		if (!FParse::Value(Stream, Match, Text))
		{
			return false;
		}
		if constexpr (std::is_floating_point_v<T>)
		{
			LexFromString(Value, *Text);
		}
		else
		{
			// A leading zero does not make a number octal.
			const int32 Base = Text.StartsWith(TEXT("0x")) || Text.StartsWith(TEXT("-0x")) ? 16 : 10;
			// Unsigned types have a reader of their own, because the upper half of uint64 does not
			// fit into int64; the casts there and back keep the bits. Smaller types keep the low
			// bits, so 300 read into a uint8 gives 44.
			Value = static_cast<T>(
				std::is_signed_v<T> ? FCString::Strtoi64(*Text, nullptr, Base) : static_cast<int64>(FCString::Strtoui64(*Text, nullptr, Base)));
		}
		return true;
	}
}

bool FParse::Value(const TCHAR* Stream, const TCHAR* Match, uint8& Value) { return ReadNumber(Stream, Match, Value); }
bool FParse::Value(const TCHAR* Stream, const TCHAR* Match, int8& Value) { return ReadNumber(Stream, Match, Value); }
bool FParse::Value(const TCHAR* Stream, const TCHAR* Match, uint16& Value) { return ReadNumber(Stream, Match, Value); }
bool FParse::Value(const TCHAR* Stream, const TCHAR* Match, int16& Value) { return ReadNumber(Stream, Match, Value); }
bool FParse::Value(const TCHAR* Stream, const TCHAR* Match, uint32& Value) { return ReadNumber(Stream, Match, Value); }
bool FParse::Value(const TCHAR* Stream, const TCHAR* Match, int32& Value) { return ReadNumber(Stream, Match, Value); }
bool FParse::Value(const TCHAR* Stream, const TCHAR* Match, uint64& Value) { return ReadNumber(Stream, Match, Value); }
bool FParse::Value(const TCHAR* Stream, const TCHAR* Match, int64& Value) { return ReadNumber(Stream, Match, Value); }
bool FParse::Value(const TCHAR* Stream, const TCHAR* Match, float& Value) { return ReadNumber(Stream, Match, Value); }
bool FParse::Value(const TCHAR* Stream, const TCHAR* Match, double& Value) { return ReadNumber(Stream, Match, Value); }

bool FParse::Bool(const TCHAR* Stream, const TCHAR* Match, bool& OnOff)
{
	FString Text;
	const bool bFound = Value(Stream, Match, Text);
	if (bFound)
	{
		OnOff = Text.ToBool();
	}
	return bFound;
}

// A switch has to be a word of its own behind a dash or slash: "log" is found in "game -log", but
// not in "-logfile" or "a-log".
bool FParse::Param(const TCHAR* Stream, const TCHAR* Param)
{
	if (!Stream || !*Stream)
	{
		return false;
	}
	const int32 Length = FCString::Strlen(Param);
	for (const TCHAR* At = Stream; (At = FCString::Strifind(At, Param, true)) != nullptr; At += Length)
	{
		// The order of these tests matters: the character before the match, and the one before
		// that, are read after it is known that they belong to the stream.
		const bool bIsSwitch = At > Stream && (At[-1] == u'-' || At[-1] == u'/') && (At - 1 == Stream || FChar::IsWhitespace(At[-2]));
		if (bIsSwitch && (!At[Length] || FChar::IsWhitespace(At[Length])))
		{
			return true;
		}
		// An empty name would not move the search forward, and the loop would not end.
		if (!Length)
		{
			return false;
		}
	}
	return false;
}

// Matches a whole word regardless of case: "stat" accepts "STAT fps" and leaves the stream at
// "fps", but refuses "status". After a refusal the stream is unchanged, so the caller can try the
// next command on it.
bool FParse::Command(const TCHAR** Stream, const TCHAR* Match, bool bParseMightTriggerExecution)
{
	const TCHAR* At = *Stream;
	Next(&At);
	const int32 Length = FCString::Strlen(Match);
	if (FCString::Strnicmp(At, Match, Length) != 0 || FChar::IsIdentifier(At[Length]))
	{
		return false;
	}
	At += Length;
	Next(&At);
	*Stream = At;
	return true;
}

bool FParse::Token(const TCHAR*& Stream, FString& Arg, bool bUseEscape)
{
	Arg.Reset();
	Next(&Stream);
	if (!*Stream)
	{
		return false;
	}
	// A token that begins with a quote ends at the next one and loses both. In a token such as
	// -name="two words" the quotes stay, and they merely keep the space from ending it.
	const bool bWholeQuoted = *Stream == u'"';
	Stream += bWholeQuoted;
	bool bQuoted = bWholeQuoted;
	while (*Stream && (bQuoted || !FChar::IsWhitespace(*Stream)))
	{
		if (bUseEscape && *Stream == u'\\' && Stream[1])
		{
			// Quotes inside of a word stay, and so do their backslashes. The code that reads the value removes both.
			if (!bWholeQuoted)
			{
				Arg.AppendChar(*Stream);
			}
			Arg.AppendChar(Stream[1]);
			Stream += 2;
			continue;
		}
		if (*Stream == u'"')
		{
			if (bWholeQuoted)
			{
				++Stream;
				break;
			}
			bQuoted = !bQuoted;
		}
		Arg.AppendChar(*Stream++);
	}
	return true;
}

// Without a token, Result becomes an empty string; it does not keep its old content as the buffer
// of Value does.
bool FParse::Token(const TCHAR*& Stream, TCHAR* Result, int32 MaxLen, bool bUseEscape)
{
	FString Text;
	const bool bFound = Token(Stream, Text, bUseEscape);
	FCString::Strncpy(Result, *Text, MaxLen);
	return bFound;
}

FString FParse::Token(const TCHAR*& Stream, bool bUseEscape)
{
	FString Result;
	Token(Stream, Result, bUseEscape);
	return Result;
}

// Without bExact, a bar also ends a line and two slashes begin a comment, unless they are in
// quotes. "open a|stat // x|y" gives "open a" and then "stat ", because a bar inside the comment
// does not count.
bool FParse::Line(const TCHAR** Stream, FString& Result, bool bExact)
{
	Result.Reset();
	const TCHAR* At = *Stream;
	if (!*At)
	{
		return false;
	}
	bool bQuoted = false;
	bool bComment = false;
	const TCHAR* Begin = At;
	const TCHAR* End = nullptr;
	for (; *At && *At != u'\n' && *At != u'\r' && (bExact || bQuoted || bComment || *At != u'|'); ++At)
	{
		if (!bExact && !bQuoted && !bComment && At[0] == u'/' && At[1] == u'/')
		{
			bComment = true;
			End = At;
		}
		bQuoted ^= *At == u'"' && !bComment;
	}
	Result.Append(Begin, static_cast<int32>((End ? End : At) - Begin));
	// Both characters are one line end; otherwise the next call would return an empty line.
	if (*At == u'\r' && At[1] == u'\n')
	{
		++At;
	}
	*Stream = At + (*At != 0);
	return true;
}

bool FParse::Line(const TCHAR** Stream, TCHAR* Result, int32 MaxLen, bool bExact)
{
	FString Text;
	const bool bFound = Line(Stream, Text, bExact);
	FCString::Strncpy(Result, *Text, MaxLen);
	return bFound;
}

void FParse::Next(const TCHAR** Stream)
{
	while (FChar::IsWhitespace(**Stream))
	{
		++*Stream;
	}
}

bool FParse::QuotedString(const TCHAR* Stream, FString& Value, int32* OutNumCharsRead)
{
	const TCHAR* At = Stream;
	if (*At++ != u'"')
	{
		return false;
	}
	const TCHAR* Begin = At;
	for (; *At != u'"'; ++At)
	{
		// This skips the backslash, and the loop then skips the character behind it, so an escaped
		// quote does not end the string.
		At += *At == u'\\' && At[1];
		if (!*At || *At == u'\n' || *At == u'\r')
		{
			return false;
		}
	}
	Value = FString(static_cast<int32>(At - Begin), Begin).ReplaceEscapedCharWithChar();
	// The count includes both quotes: it is 4 for "ab" in quotes.
	if (OutNumCharsRead)
	{
		*OutNumCharsRead = static_cast<int32>(At + 1 - Stream);
	}
	return true;
}

// Accepts forms such as "1280x720", "1280x720w" and "1280X720f". The letter behind the height is
// allowed but not reported, and both outputs stay unchanged on failure.
bool FParse::Resolution(const TCHAR* Text, uint32& OutX, uint32& OutY)
{
	TCHAR* End;
	const int32 X = FCString::Strtoi(Text, &End, 10);
	if (X <= 0 || FChar::ToLower(*End) != u'x')
	{
		return false;
	}
	const int32 Y = FCString::Strtoi(End + 1, &End, 10);
	const TCHAR Suffix = FChar::ToLower(*End);
	if (Y <= 0 || (Suffix && Suffix != u'w' && Suffix != u'f'))
	{
		return false;
	}
	OutX = static_cast<uint32>(X);
	OutY = static_cast<uint32>(Y);
	return true;
}
