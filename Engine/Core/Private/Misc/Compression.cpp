/*
 * Compresses and expands whole buffers in one call through zlib, in zlib or gzip format. The
 * format name becomes a window-bits number, where 0 stands for an unsupported format. Both
 * directions set up a stream, run it once over the whole buffers and release it, so no state
 * outlives a call.
 */
#include "Misc/Compression.h"

#include <zlib.h>

namespace
{
	// Returns the number by which zlib knows the format. Both formats hold the same data, with a different header.
	int32 GetWindowBits(FName Format) { return Format == NAME_Zlib ? MAX_WBITS : Format == NAME_Gzip ? MAX_WBITS + 16 : 0; }

	// Speed wins if both flags are set.
	int32 GetLevel(ECompressionFlags Flags)
	{
		return (Flags & COMPRESS_BiasSpeed) ? Z_BEST_SPEED : (Flags & COMPRESS_BiasSize) ? Z_BEST_COMPRESSION : Z_DEFAULT_COMPRESSION;
	}

	// With Z_FINISH, Z_STREAM_END comes back only if the whole stream was finished in this one
	// call. An output buffer that is too small therefore gives false.
	template<typename Function> bool RunWhole(z_stream& Stream, void* Out, int32 OutSize, const void* In, int32 InSize, Function Run)
	{
		Stream.next_in = static_cast<Bytef*>(const_cast<void*>(In));
		Stream.avail_in = uInt(InSize);
		Stream.next_out = static_cast<Bytef*>(Out);
		Stream.avail_out = uInt(OutSize);
		return Run(&Stream, Z_FINISH) == Z_STREAM_END;
	}
}

bool FCompression::IsFormatValid(FName FormatName) { return GetWindowBits(FormatName) != 0; }

int32 FCompression::CompressMemoryBound(FName FormatName, int32 UncompressedSize, ECompressionFlags Flags, int32 CompressionData)
{
	if (!IsFormatValid(FormatName) || UncompressedSize < 0)
	{
		return 0;
	}
	// A gzip wrapper takes 10 bytes in front and 8 behind the data.
	constexpr int64 GzipHeader = 18;
	const int64 Bound = int64(compressBound(uLong(UncompressedSize))) + GzipHeader;
	return Bound <= INT32_MAX ? int32(Bound) : 0;
}

// CompressedSize is the capacity on entry and the number of bytes written on return, or 0 if
// deflate does not finish.
bool FCompression::CompressMemory(FName FormatName, void* CompressedBuffer, int32& CompressedSize, const void* UncompressedBuffer, int32 UncompressedSize,
	ECompressionFlags Flags, int32 CompressionData)
{
	z_stream Stream = {};
	constexpr int32 MemoryLevel = 8;
	if (!IsFormatValid(FormatName) || CompressedSize < 0 || UncompressedSize < 0
		|| deflateInit2(&Stream, GetLevel(Flags), Z_DEFLATED, GetWindowBits(FormatName), MemoryLevel, Z_DEFAULT_STRATEGY) != Z_OK)
	{
		return false;
	}
	const bool bDone = RunWhole(Stream, CompressedBuffer, CompressedSize, UncompressedBuffer, UncompressedSize, &deflate);
	CompressedSize = bDone ? int32(Stream.total_out) : 0;
	deflateEnd(&Stream);
	return bDone;
}

bool FCompression::UncompressMemory(FName FormatName, void* UncompressedBuffer, int32 UncompressedSize, const void* CompressedBuffer, int32 CompressedSize,
	ECompressionFlags Flags, int32 CompressionData)
{
	z_stream Stream = {};
	if (!IsFormatValid(FormatName) || CompressedSize < 0 || UncompressedSize < 0 || inflateInit2(&Stream, GetWindowBits(FormatName)) != Z_OK)
	{
		return false;
	}
	const bool bDone = RunWhole(Stream, UncompressedBuffer, UncompressedSize, CompressedBuffer, CompressedSize, &inflate);
	// A stream that expands to fewer bytes than expected counts as a failure too.
	const bool bWhole = bDone && Stream.total_out == uLong(UncompressedSize);
	inflateEnd(&Stream);
	return bWhole;
}

FName FCompression::GetCompressionFormatFromDeprecatedFlags(ECompressionFlags DeprecatedFlags)
{
	switch (uint32(DeprecatedFlags) & COMPRESS_DeprecatedFormatFlagsMask)
	{
	case COMPRESS_ZLIB: return NAME_Zlib;
	case COMPRESS_GZIP: return NAME_Gzip;
	default: return NAME_None;
	}
}
