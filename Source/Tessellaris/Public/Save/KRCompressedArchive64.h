#pragma once

#include "CoreMinimal.h"
#include "Misc/CompressionFlags.h"
#include "Serialization/MemoryArchive.h"

/**
 * An archive that compresses what is written to it into a byte array, which may grow beyond 2 GiB.
 * 
 * The output is a sequence of blocks, each of at most 131,072 bytes before compression. A block consists of, in this order: int64 tag
 * (0x222222229E2A83C1); int64 maximum chunk size (131,072); uint8 format (3: zlib); int64 compressed and int64 uncompressed size of the whole block;
 * the same two sizes for its single chunk; the chunk as a zlib stream. All numbers are little-endian. Blocks written by the engine's previous
 * generation have another tag (0x9E2A83C1) and no format byte.
 */
class TESSELLARIS_API FArchiveSaveCompressedProxy64 : public FArchive
{
public:
	FArchiveSaveCompressedProxy64( TArray64<uint8>& compressedData, FName compressionFormat, ECompressionFlags compressionFlags = COMPRESS_NoFlags );
	~FArchiveSaveCompressedProxy64() override;
	FArchiveSaveCompressedProxy64( const FArchiveSaveCompressedProxy64& ) = delete;
	FArchiveSaveCompressedProxy64& operator=( const FArchiveSaveCompressedProxy64& ) = delete;

	using FArchive::operator<<;
	void Serialize( void* data, int64 length ) override;
	/** Compresses the bytes that are still buffered. Call it before using the compressed data. */
	void Flush() override;
	void Seek( int64 position ) override;
	int64 Tell() override;
	FString GetArchiveName() const override { return TEXT( "FArchiveSaveCompressedProxy64" ); }

private:
	TArray64<uint8>& CompressedData;
	int64 CurrentIndex = 0;
	uint8* TempBufferStart;
	uint8* TempBufferEnd;
	uint8* TempBufferPos;
	bool bSerializingCompressedBytes = false; // True while the engine writes a compressed block through this archive.
	int64 UncompressedPosition = 0;
	FName CompressionFormat;
	ECompressionFlags CompressionFlags;
};

/** Decompresses the output of FArchiveSaveCompressedProxy64, block by block. It reads forward only and stops at the first error. */
class TESSELLARIS_API FArchiveLoadCompressedProxy64 : public FArchive
{
public:
	FArchiveLoadCompressedProxy64( const TArray64<uint8>& compressedData, FName compressionFormat, ECompressionFlags compressionFlags = COMPRESS_NoFlags );
	~FArchiveLoadCompressedProxy64() override;
	FArchiveLoadCompressedProxy64( const FArchiveLoadCompressedProxy64& ) = delete;
	FArchiveLoadCompressedProxy64& operator=( const FArchiveLoadCompressedProxy64& ) = delete;

	using FArchive::operator<<;
	/** Reads length bytes into data, or skips them if data is null. */
	void Serialize( void* data, int64 length ) override;
	void Seek( int64 position ) override;
	int64 Tell() override { return UncompressedPosition; }
	FString GetArchiveName() const override { return TEXT( "FArchiveLoadCompressedProxy64" ); }

private:
	/**
	 * Decompresses the next blocks on all cores, as far as they certainly fit into length bytes.
	 *
	 * @return how many bytes were read; 0 if the next block must be read by itself.
	 */
	int64 DecompressWholeBlocks( uint8* destination, int64 length );
	void DecompressMoreData();

	const TArray64<uint8>& CompressedData;
	int64 CurrentIndex = 0;
	uint8* TempBufferStart;
	uint8* TempBufferEnd;
	uint8* TempBufferPos;
	bool bSerializingCompressedBytes = false;
	int64 UncompressedPosition = 0;
	FName CompressionFormat;
	ECompressionFlags CompressionFlags;
};

/** Reads a byte array that may be longer than 2 GiB. */
class TESSELLARIS_API FKRMemoryReader64 : public FMemoryArchive
{
public:
	explicit FKRMemoryReader64( const TArray64<uint8>& bytes );

	using FMemoryArchive::operator<<;
	void Serialize( void* data, int64 length ) override;
	int64 TotalSize() override { return FMath::Min( mBytes.Num(), mLimitSize ); }
	FString GetArchiveName() const override { return TEXT( "FKRMemoryReader64" ); }

private:
	const TArray64<uint8>& mBytes;
	int64 mLimitSize = INT64_MAX;
};

/** Compresses the body of a save into the form that it has in the file: its length followed by its bytes, both compressed. */
TESSELLARIS_API void CompressSaveBody( const TArray64<uint8>& body, TArray64<uint8>& out_compressed );

/**
 * Reverses CompressSaveBody. The output grows only with the data actually read, so a forged length allocates no memory.
 * 
 * @param saveVersion up to version 40, the length is stored in 32 bits.
 * @param maxLength a longer body is not unpacked, because a small file can hold a very long one.
 * @return false when the data is truncated, damaged or too long.
 */
TESSELLARIS_API bool UncompressSaveBody( const TArray64<uint8>& compressed, int32 saveVersion, TArray64<uint8>& out_body, int64 maxLength = MAX_int64 );
