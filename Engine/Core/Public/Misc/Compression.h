#pragma once

#include "Misc/CompressionFlags.h"
#include "UObject/NameTypes.h"

/** The largest number of uncompressed bytes in a chunk. It is part of the file format, because readers allocate as much for each chunk. */
inline constexpr int32 GSavingCompressionChunkSize = 128 * 1024;
/** The chunk size that is written in data of the older format. */
inline constexpr int32 LOADING_COMPRESSION_CHUNK_SIZE = 128 * 1024;

/** Compresses blocks of memory. The formats are NAME_Zlib and NAME_Gzip. */
struct CORE_API FCompression
{
	static bool IsFormatValid(FName FormatName);
	/** Returns the largest size that the compressed data can have, or 0 if the format is unknown or the size is impossible. */
	static int32 CompressMemoryBound(FName FormatName, int32 UncompressedSize, ECompressionFlags Flags = COMPRESS_NoFlags, int32 CompressionData = 0);
	/** Compresses a block. CompressedSize is the size of the buffer, and then that of the compressed data. */
	static bool CompressMemory(FName FormatName, void* CompressedBuffer, int32& CompressedSize, const void* UncompressedBuffer, int32 UncompressedSize,
		ECompressionFlags Flags = COMPRESS_NoFlags, int32 CompressionData = 0);
	/** Expands a block. Returns false if the data is damaged, or if it does not give exactly UncompressedSize bytes. */
	static bool UncompressMemory(FName FormatName, void* UncompressedBuffer, int32 UncompressedSize, const void* CompressedBuffer, int32 CompressedSize,
		ECompressionFlags Flags = COMPRESS_NoFlags, int32 CompressionData = 0);

	static FName GetCompressionFormatFromDeprecatedFlags(ECompressionFlags DeprecatedFlags);
};
