#pragma once

#include "Misc/Char.h"
#include "Misc/FormatString.h"

/** Functions for zero-terminated texts. They change and ignore the case of ASCII letters only, and the system's locale does not affect numbers. */
template<typename CharType> struct CORE_API TCString
{
	static int32 Strlen(const CharType* Text);
	static int32 Strnlen(const CharType* Text, SIZE_T MaxLength);
	static bool IsPureAnsi(const CharType* Text);
	static bool IsPureAnsi(const CharType* Text, SIZE_T Length);
	/** Returns whether the text consists of an optional sign, digits and at most one point. */
	static bool IsNumeric(const CharType* Text);

	static int32 Strncmp(const CharType* A, const CharType* B, SIZE_T Count);
	static int32 Stricmp(const CharType* A, const CharType* B);
	static int32 Strnicmp(const CharType* A, const CharType* B, SIZE_T Count);

	/** Copies a text, and cuts it if it is too long. @param Size the size of Dest in characters, including the terminator, which is always written */
	static CharType* Strncpy(CharType* Dest, const CharType* Source, SIZE_T Size);

	static const CharType* Strstr(const CharType* Text, const CharType* Find);
	static const CharType* Stristr(const CharType* Text, const CharType* Find);
	static const CharType* Strnstr(const CharType* Text, SIZE_T Length, const CharType* Find, SIZE_T FindLength);
	/** Finds a text, ignoring case. Skips places that have a letter or digit before them. */
	static const CharType* Strifind(const CharType* Text, const CharType* Find, bool bSkipQuoted = false);
	static const CharType* Strchr(const CharType* Text, CharType Char);
	static CharType* Strstr(CharType* Text, const CharType* Find) { return const_cast<CharType*>(Strstr(const_cast<const CharType*>(Text), Find)); }
	static CharType* Stristr(CharType* Text, const CharType* Find) { return const_cast<CharType*>(Stristr(const_cast<const CharType*>(Text), Find)); }
	static CharType* Strchr(CharType* Text, CharType Char) { return const_cast<CharType*>(Strchr(const_cast<const CharType*>(Text), Char)); }

	/** Reads a number. Skips white space before it, and ignores what follows. A text without a number gives 0. */
	static int32 Atoi(const CharType* Text);
	static int64 Atoi64(const CharType* Text);
	static float Atof(const CharType* Text);
	static double Atod(const CharType* Text);
	/** Reads a number. One that is out of range gives the nearest possible value. With base 0, "0x" starts a hexadecimal number. */
	static int32 Strtoi(const CharType* Text, CharType** End, int32 Base);
	static int64 Strtoi64(const CharType* Text, CharType** End, int32 Base);
	static uint64 Strtoui64(const CharType* Text, CharType** End, int32 Base);
	/** Returns true for "True", "Yes", "On" and every number but 0. */
	static bool ToBool(const CharType* Text);

	/** Returns a text of up to 255 tabs. */
	static const CharType* Tab(int32 Count);
};

extern template struct TCString<ANSICHAR>;
extern template struct TCString<TCHAR>;

using FCString = TCString<TCHAR>;
using FCStringAnsi = TCString<ANSICHAR>;
