#pragma once

#include "Containers/StringView.h"

/**
 * A text that is converted to another encoding. Its buffer lies on the stack, unless the text is long.
 *
 * Characters that the target encoding lacks become '?'. Broken UTF-8 and single surrogates become the replacement character.
 */
template<typename ToType> class CORE_API TStringConversion
{
public:
	TStringConversion(const TStringConversion&) = delete;
	TStringConversion& operator=(const TStringConversion&) = delete;
	TStringConversion(TStringConversion&& Other);
	~TStringConversion();

	/** Returns the text with its terminator, or null if the source was null. */
	const ToType* Get() const { return Text; }
	int32 Length() const { return Size; }

protected:
	TStringConversion() = default;
	/** Makes room for the characters and their terminator. */
	ToType* Allocate(int32 Length);

	ToType* Text = nullptr;
	int32 Size = 0;
	ToType Inline[128 / sizeof(ToType)];
};

extern template class TStringConversion<ANSICHAR>;
extern template class TStringConversion<TCHAR>;
extern template class TStringConversion<wchar_t>;

class CORE_API FTCHARToUTF8 : public TStringConversion<ANSICHAR>
{
public:
	FTCHARToUTF8(const TCHAR* Source)
		: FTCHARToUTF8(Source, FStringView(Source).Len())
	{}
	FTCHARToUTF8(const TCHAR* Source, int32 SourceLength);
	explicit FTCHARToUTF8(FStringView Source)
		: FTCHARToUTF8(Source.GetData(), Source.Len())
	{}
};

class CORE_API FUTF8ToTCHAR : public TStringConversion<TCHAR>
{
public:
	FUTF8ToTCHAR(const ANSICHAR* Source)
		: FUTF8ToTCHAR(Source, FAnsiStringView(Source).Len())
	{}
	FUTF8ToTCHAR(const UTF8CHAR* Source)
		: FUTF8ToTCHAR(reinterpret_cast<const ANSICHAR*>(Source))
	{}
	FUTF8ToTCHAR(const ANSICHAR* Source, int32 SourceLength);
	explicit FUTF8ToTCHAR(FAnsiStringView Source)
		: FUTF8ToTCHAR(Source.GetData(), Source.Len())
	{}
};

class CORE_API FTCHARToANSI : public TStringConversion<ANSICHAR>
{
public:
	FTCHARToANSI(const TCHAR* Source)
		: FTCHARToANSI(Source, FStringView(Source).Len())
	{}
	FTCHARToANSI(const TCHAR* Source, int32 SourceLength);
};

class CORE_API FANSIToTCHAR : public TStringConversion<TCHAR>
{
public:
	FANSIToTCHAR(const ANSICHAR* Source)
		: FANSIToTCHAR(Source, FAnsiStringView(Source).Len())
	{}
	FANSIToTCHAR(const ANSICHAR* Source, int32 SourceLength);
};

// The result is destroyed at the end of the full expression, so pass it on and never keep the pointer.
#define TCHAR_TO_UTF8(Text) (FTCHARToUTF8(static_cast<const TCHAR*>(Text)).Get())
#define UTF8_TO_TCHAR(Text) (FUTF8ToTCHAR(Text).Get())
#define TCHAR_TO_ANSI(Text) (FTCHARToANSI(static_cast<const TCHAR*>(Text)).Get())
#define ANSI_TO_TCHAR(Text) (FANSIToTCHAR(static_cast<const ANSICHAR*>(Text)).Get())
