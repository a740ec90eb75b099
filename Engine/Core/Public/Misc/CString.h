#pragma once

#include "Misc/Char.h"
#include "Misc/FormatString.h"

/** Functions on zero-terminated texts. Cases are folded for ASCII letters only; numbers are read and written without a locale. */
template<typename CharType> struct CORE_API TCString
{
	static int32 Strlen(const CharType* Text);
	static int32 Strnlen(const CharType* Text, SIZE_T MaxLength);
	static bool IsPureAnsi(const CharType* Text);
	static bool IsPureAnsi(const CharType* Text, SIZE_T Length);
	/** A sign, digits and at most one point. */
	static bool IsNumeric(const CharType* Text);

	static int32 Strcmp(const CharType* A, const CharType* B);
	static int32 Strncmp(const CharType* A, const CharType* B, SIZE_T Count);
	static int32 Stricmp(const CharType* A, const CharType* B);
	static int32 Strnicmp(const CharType* A, const CharType* B, SIZE_T Count);

	/** @param Size of Dest in characters; the result is always terminated */
	static CharType* Strncpy(CharType* Dest, const CharType* Source, SIZE_T Size);
	static CharType* Strncat(CharType* Dest, const CharType* Source, SIZE_T Size);
	static CharType* Strcpy(CharType* Dest, const CharType* Source);
	static CharType* Strcat(CharType* Dest, const CharType* Source);
	template<SIZE_T Size> static CharType* Strcpy(CharType (&Dest)[Size], const CharType* Source) { return Strncpy(Dest, Source, Size); }
	template<SIZE_T Size> static CharType* Strcat(CharType (&Dest)[Size], const CharType* Source) { return Strncat(Dest, Source, Size); }
	static CharType* Strupr(CharType* Text);
	static CharType* Strlwr(CharType* Text);

	static const CharType* Strstr(const CharType* Text, const CharType* Find);
	static const CharType* Stristr(const CharType* Text, const CharType* Find);
	static const CharType* Strnstr(const CharType* Text, SIZE_T Length, const CharType* Find, SIZE_T FindLength);
	/** Finds only where no letter or digit stands before it. */
	static const CharType* Strfind(const CharType* Text, const CharType* Find, bool bSkipQuoted = false);
	static const CharType* Strifind(const CharType* Text, const CharType* Find, bool bSkipQuoted = false);
	static const CharType* Strchr(const CharType* Text, CharType Char);
	static const CharType* Strrchr(const CharType* Text, CharType Char);
	static CharType* Strstr(CharType* Text, const CharType* Find) { return const_cast<CharType*>(Strstr(const_cast<const CharType*>(Text), Find)); }
	static CharType* Stristr(CharType* Text, const CharType* Find) { return const_cast<CharType*>(Stristr(const_cast<const CharType*>(Text), Find)); }
	static CharType* Strchr(CharType* Text, CharType Char) { return const_cast<CharType*>(Strchr(const_cast<const CharType*>(Text), Char)); }
	static CharType* Strrchr(CharType* Text, CharType Char) { return const_cast<CharType*>(Strrchr(const_cast<const CharType*>(Text), Char)); }
	static int32 Strspn(const CharType* Text, const CharType* Mask);
	static int32 Strcspn(const CharType* Text, const CharType* Mask);

	/** Leading white space is skipped, and what follows the number is ignored; a text without a number gives 0. */
	static int32 Atoi(const CharType* Text);
	static int64 Atoi64(const CharType* Text);
	static float Atof(const CharType* Text);
	static double Atod(const CharType* Text);
	/** Values out of range give the nearest one. Base 0 reads "0x" as hexadecimal. */
	static int32 Strtoi(const CharType* Text, CharType** End, int32 Base);
	static int64 Strtoi64(const CharType* Text, CharType** End, int32 Base);
	static uint64 Strtoui64(const CharType* Text, CharType** End, int32 Base);
	/** "True", "Yes", "On" and every number but 0. */
	static bool ToBool(const CharType* Text);

	/** A terminated text of up to 255 spaces or tabs. */
	static const CharType* Spc(int32 Count);
	static const CharType* Tab(int32 Count);

	/** @return the length written, or -1 if the text was cut to Size - 1 characters */
	template<typename... Types> static int32 Snprintf(TCHAR* Dest, SIZE_T Size, TFormatString<std::type_identity_t<Types>...> Format, Types... Args)
	{
		const FPrintfArgument Arguments[] = { Args..., FPrintfArgument() };
		return SnprintfImpl(Dest, Size, Format.Text, Arguments, sizeof...(Types));
	}

	template<typename... Types> static int32 Snprintf(ANSICHAR* Dest, SIZE_T Size, const ANSICHAR* Format, Types... Args)
	{
		const int32 Length = __builtin_snprintf(Dest, Size, Format, Args...);
		return Length < static_cast<int32>(Size) ? Length : -1;
	}

	template<SIZE_T Size, typename... Types> static int32 Sprintf(CharType (&Dest)[Size], TFormatString<std::type_identity_t<Types>...> Format, Types... Args)
	{
		return Snprintf<Types...>(Dest, Size, Format, Args...);
	}

private:
	static int32 SnprintfImpl(TCHAR* Dest, SIZE_T Size, const TCHAR* Format, const FPrintfArgument* Args, int32 NumArgs);
};

extern template struct TCString<ANSICHAR>;
extern template struct TCString<TCHAR>;

using FCString = TCString<TCHAR>;
using FCStringWide = TCString<WIDECHAR>;
using FCStringAnsi = TCString<ANSICHAR>;
using FPlatformString = TCString<TCHAR>;
