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
	 * Finds Match, such as "Key=", where no letter or digit stands before it, and reads the value behind it. The value may be in quotes; otherwise it
	 * ends at white space and, unless the caller says otherwise, also at ',' and ')'. Returns false and leaves Value unchanged if Match is not found.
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

	/** Returns whether the line contains "-Param" or "/Param" as a separate word. */
	static bool Param(const TCHAR* Stream, const TCHAR* Param);

	/** If the stream starts with the word, moves to the next word and returns true. */
	static bool Command(const TCHAR** Stream, const TCHAR* Match, bool bParseMightTriggerExecution = true);

	/**
	 * Reads the next word. Quotes around the whole word are removed. Quotes inside of it, as in Key="a b",
	 * stay and keep it together. With bUseEscape, a backslash before a quote makes it a normal character.
	 */
	static bool Token(const TCHAR*& Stream, FString& Arg, bool bUseEscape);
	static bool Token(const TCHAR*& Stream, TCHAR* Result, int32 MaxLen, bool bUseEscape);
	static FString Token(const TCHAR*& Stream, bool bUseEscape);

	/** Reads the next line. Unless bExact is set, a '|' ends the line too, and "//" starts a comment; both only count outside of quotes. */
	static bool Line(const TCHAR** Stream, FString& Result, bool bExact = false);
	static bool Line(const TCHAR** Stream, TCHAR* Result, int32 MaxLen, bool bExact = false);

	/** Skips white space. */
	static void Next(const TCHAR** Stream);

	/** Reads a text in quotes, and replaces its escape sequences. */
	static bool QuotedString(const TCHAR* Stream, FString& Value, int32* OutNumCharsRead = nullptr);

	/** Reads a resolution such as "1280x720". It may end with 'w' or 'f'. */
	static bool Resolution(const TCHAR* Text, uint32& OutX, uint32& OutY);
};
