#pragma once

#include "CoreTypes.h"

/** Hints for the compression. Old files also name their format by one of these flags. */
enum ECompressionFlags : uint32
{
	COMPRESS_None = 0x00,
	COMPRESS_ZLIB = 0x01, // old files name their format by this flag
	COMPRESS_GZIP = 0x02,
	COMPRESS_Custom = 0x04,
	COMPRESS_DeprecatedFormatFlagsMask = 0x0F,
	COMPRESS_NoFlags = 0x00,
	COMPRESS_BiasMemory = 0x10,
	COMPRESS_BiasSize = COMPRESS_BiasMemory,
	COMPRESS_BiasSpeed = 0x20,
	COMPRESS_SourceIsPadded = 0x80,
	COMPRESS_OptionsFlagsMask = 0xF0
};

constexpr ECompressionFlags operator|(ECompressionFlags A, ECompressionFlags B) { return ECompressionFlags(uint32(A) | uint32(B)); }
constexpr ECompressionFlags operator&(ECompressionFlags A, ECompressionFlags B) { return ECompressionFlags(uint32(A) & uint32(B)); }
