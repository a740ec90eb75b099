#pragma once

#include "Containers/UnrealString.h"

enum class EBase64Mode : uint8
{
	Standard,
	UrlSafe, // '-' and '_' in place of '+' and '/'
};

/** Bytes as 64 printable characters, padded with '='. */
struct CORE_API FBase64
{
	static FString Encode(const uint8* Source, uint32 Length, EBase64Mode Mode = EBase64Mode::Standard);
	static FString Encode(const TArray<uint8>& Source, EBase64Mode Mode = EBase64Mode::Standard) { return Encode(Source.GetData(), Source.Num(), Mode); }
	/** The UTF-8 form of the text. */
	static FString Encode(const FString& Source, EBase64Mode Mode = EBase64Mode::Standard);

	/** Padding may be missing; anything else that does not belong there fails and leaves the output empty. */
	static bool Decode(const FString& Source, TArray<uint8>& OutDest, EBase64Mode Mode = EBase64Mode::Standard);
	static bool Decode(const FString& Source, FString& OutDest, EBase64Mode Mode = EBase64Mode::Standard);
	static uint32 GetDecodedDataSize(const FString& Source);
};
