#pragma once

#include "CoreTypes.h"

class FName;
class FString;
class FText;
struct FGuid;

/** Reads command lines and console lines: switches, Key=Value pairs, commands and words. */
struct CORE_API FParse
{
	/**
	 * Finds Match ("Key=") where no letter or digit stands before it, and reads what follows: a text in quotes, or up to white
	 * space. Unless told otherwise, ',' and ')' end a text without quotes too. What is not found leaves Value alone.
	 */
	static bool Value(const TCHAR* Stream, const TCHAR* Match, FString& Value, bool bShouldStopOnSeparator = true, const TCHAR** OptStreamGotTo = nullptr);
	static bool Value(
		const TCHAR* Stream, const TCHAR* Match, TCHAR* Value, int32 MaxLen, bool bShouldStopOnSeparator = true, const TCHAR** OptStreamGotTo = nullptr);
	static bool Value(const TCHAR* Stream, const TCHAR* Match, FName& Value);
	static bool Value(const TCHAR* Stream, const TCHAR* Match, FText& Value, const TCHAR* Namespace = nullptr);
	static bool Value(const TCHAR* Stream, const TCHAR* Match, FGuid& Value);
	static bool Value(const TCHAR* Stream, const TCHAR* Match, uint8& Value);
	static bool Value(const TCHAR* Stream, const TCHAR* Match, int8& Value);
	static bool Value(const TCHAR* Stream, const TCHAR* Match, uint16& Value);
	static bool Value(const TCHAR* Stream, const TCHAR* Match, int16& Value);
	static bool Value(const TCHAR* Stream, const TCHAR* Match, uint32& Value);
	static bool Value(const TCHAR* Stream, const TCHAR* Match, int32& Value);
	static bool Value(const TCHAR* Stream, const TCHAR* Match, uint64& Value);
	static bool Value(const TCHAR* Stream, const TCHAR* Match, int64& Value);
	static bool Value(const TCHAR* Stream, const TCHAR* Match, float& Value);
	static bool Value(const TCHAR* Stream, const TCHAR* Match, double& Value);
	static bool Bool(const TCHAR* Stream, const TCHAR* Match, bool& OnOff);

	/** Whether "-Param" (or "/Param") stands in the line as a word of its own. */
	static bool Param(const TCHAR* Stream, const TCHAR* Param);

	/** If the stream starts with the word, moves behind it and the white space that follows. */
	static bool Command(const TCHAR** Stream, const TCHAR* Match, bool bParseMightTriggerExecution = true);

	/**
	 * Takes the next word. Quotes around it are removed; inside a word (Key="a b") they stay and hold it together. With escapes
	 * a backslash takes the meaning from a quote.
	 */
	static bool Token(const TCHAR*& Stream, FString& Arg, bool bUseEscape);
	static bool Token(const TCHAR*& Stream, TCHAR* Result, int32 MaxLen, bool bUseEscape);
	static FString Token(const TCHAR*& Stream, bool bUseEscape);

	/** Takes the next line. Unless exact, '|' ends it too and "//" starts a comment; both count only outside quotes. */
	static bool Line(const TCHAR** Stream, FString& Result, bool bExact = false);
	static bool Line(const TCHAR** Stream, TCHAR* Result, int32 MaxLen, bool bExact = false);

	/** Skips white space. */
	static void Next(const TCHAR** Stream);

	/** Reads a text in quotes with its escapes. */
	static bool QuotedString(const TCHAR* Stream, FString& Value, int32* OutNumCharsRead = nullptr);

	/** "1280x720", with an optional 'w' or 'f' behind it. */
	static bool Resolution(const TCHAR* Text, uint32& OutX, uint32& OutY);
};
