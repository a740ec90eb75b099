#pragma once

#include "Containers/UnrealString.h"

enum class EBase64Mode : uint8
{
	Standard,
	UrlSafe, // uses '-' and '_' in place of '+' and '/'
};

/** Writes bytes as text with 64 different characters, padded with '='. */
struct CORE_API FBase64
{
	static FString Encode(const uint8* Source, uint32 Length, EBase64Mode Mode = EBase64Mode::Standard);
	static FString Encode(const TArray<uint8>& Source, EBase64Mode Mode = EBase64Mode::Standard) { return Encode(Source.GetData(), Source.Num(), Mode); }
	/** Encodes the UTF-8 form of the text. */
	static FString Encode(const FString& Source, EBase64Mode Mode = EBase64Mode::Standard);

	/** Decodes a text. The padding may be missing. Any other error returns false and an empty output. */
	static bool Decode(const FString& Source, TArray<uint8>& OutDest, EBase64Mode Mode = EBase64Mode::Standard);
	static bool Decode(const FString& Source, FString& OutDest, EBase64Mode Mode = EBase64Mode::Standard);
	static uint32 GetDecodedDataSize(const FString& Source);
};
