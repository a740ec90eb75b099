#pragma once

#include "Misc/CompressionFlags.h"
#include "UObject/NameTypes.h"

/** Largest number of uncompressed bytes in a chunk. Part of the file form: readers give a chunk as much room. */
inline constexpr int32 GSavingCompressionChunkSize = 128 * 1024;
/** The chunk size that the older form of the data states. */
inline constexpr int32 LOADING_COMPRESSION_CHUNK_SIZE = 128 * 1024;

/** Compresses blocks of memory. Formats: NAME_Zlib and NAME_Gzip. */
struct CORE_API FCompression
{
	static bool IsFormatValid(FName FormatName);
	/** The room that the compressed form needs at most; 0 for an unknown format or an impossible size. */
	static int32 CompressMemoryBound(FName FormatName, int32 UncompressedSize, ECompressionFlags Flags = COMPRESS_NoFlags, int32 CompressionData = 0);
	/** CompressedSize is the room, and then what was taken of it. */
	static bool CompressMemory(FName FormatName, void* CompressedBuffer, int32& CompressedSize, const void* UncompressedBuffer, int32 UncompressedSize,
		ECompressionFlags Flags = COMPRESS_NoFlags, int32 CompressionData = 0);
	/** False unless the data is whole and gives exactly UncompressedSize bytes. */
	static bool UncompressMemory(FName FormatName, void* UncompressedBuffer, int32 UncompressedSize, const void* CompressedBuffer, int32 CompressedSize,
		ECompressionFlags Flags = COMPRESS_NoFlags, int32 CompressionData = 0);

	static FName GetCompressionFormatFromDeprecatedFlags(ECompressionFlags DeprecatedFlags);
};
