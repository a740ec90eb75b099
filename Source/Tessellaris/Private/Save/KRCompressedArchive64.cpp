/*
 * Compresses and expands the body of a save in blocks, and reads plain bytes from memory. The
 * saving proxy collects bytes in a buffer and turns it into a block when it is full or flushed, so
 * the output is complete only after a flush or its destruction. The loading proxy expands long
 * reads straight into their destination on the workers, and the rest through its buffer. Both hand
 * themselves to the compression of the engine, which calls their Serialize again for the
 * compressed bytes, and bSerializingCompressedBytes tells these inner calls from those of the
 * user.
 */
#include "Save/KRCompressedArchive64.h"

#include "Async/ParallelFor.h"
#include "CoreGlobals.h"
#include "HAL/UnrealMemory.h"
#include "Save/KRCustomVersions.h"

namespace
{
	// The most that one block may hold. The reader refuses longer blocks, so a smaller value would
	// make existing saves unreadable.
	constexpr int64 BufferSize = 131072;

	/** How much of a body is asked for at once. */
	constexpr int64 GrowthStep = 16 * 1024 * 1024;
}

// ---------------------------------------------------------------------------------------------------------------------
// Writing

FArchiveSaveCompressedProxy64::FArchiveSaveCompressedProxy64( TArray64<uint8>& compressedData, FName compressionFormat, ECompressionFlags compressionFlags )
	: CompressedData( compressedData )
	, TempBufferStart( static_cast<uint8*>( FMemory::Malloc( BufferSize ) ) )
	, TempBufferEnd( TempBufferStart + BufferSize )
	, TempBufferPos( TempBufferStart )
	, CompressionFormat( compressionFormat )
	, CompressionFlags( compressionFlags )
{
	SetIsSaving( true );
	SetIsPersistent( true );
	SetWantBinaryPropertySerialization( true );
}

FArchiveSaveCompressedProxy64::~FArchiveSaveCompressedProxy64()
{
	// What is left in the buffer becomes the last block, so CompressedData has to outlive the
	// proxy.
	FArchiveSaveCompressedProxy64::Flush();
	FMemory::Free( TempBufferStart );
}

void FArchiveSaveCompressedProxy64::Serialize( void* data, int64 length )
{
	const uint8* Source = static_cast<const uint8*>( data );
	if( bSerializingCompressedBytes )
	{
		// The engine seeks back to fill in the sizes of a block, so a write may overlap existing
		// bytes. With 100 bytes present, 30 bytes written at 90 add only 20.
		if( const int64 Missing = CurrentIndex + length - CompressedData.Num(); Missing > 0 )
		{
			CompressedData.AddUninitialized( Missing );
		}
		FMemory::Memcpy( CompressedData.GetData() + CurrentIndex, Source, length );
		CurrentIndex += length;
		return;
	}
	while( length > 0 )
	{
		const int64 Num = FMath::Min<int64>( length, TempBufferEnd - TempBufferPos );
		// The buffer is full, and is empty again after the flush. From an empty buffer, 300000
		// bytes make two blocks of 131072, and 37856 bytes stay in the buffer.
		if( Num == 0 )
		{
			Flush();
			continue;
		}
		FMemory::Memcpy( TempBufferPos, Source, Num );
		TempBufferPos += Num;
		Source += Num;
		UncompressedPosition += Num;
		length -= Num;
	}
}

void FArchiveSaveCompressedProxy64::Flush()
{
	if( TempBufferPos > TempBufferStart )
	{
		// Without the flag the compressed bytes would go into the very buffer that is being
		// compressed.
		bSerializingCompressedBytes = true;
		SerializeCompressed( TempBufferStart, TempBufferPos - TempBufferStart, CompressionFormat, CompressionFlags );
		bSerializingCompressedBytes = false;
		TempBufferPos = TempBufferStart;
	}
}

void FArchiveSaveCompressedProxy64::Seek( int64 position )
{
	if( !bSerializingCompressedBytes )
	{
		UE_LOG( LogSerialization, Fatal, TEXT( "Seeking not supported with FArchiveSaveCompressedProxy" ) );
	}
	CurrentIndex = position;
}

// Inside a block the engine needs the position in the compressed bytes, while others get the
// number of bytes they have written.
int64 FArchiveSaveCompressedProxy64::Tell() { return bSerializingCompressedBytes ? CurrentIndex : UncompressedPosition; }

// ---------------------------------------------------------------------------------------------------------------------
// Reading

FArchiveLoadCompressedProxy64::FArchiveLoadCompressedProxy64(
	const TArray64<uint8>& compressedData, FName compressionFormat, ECompressionFlags compressionFlags )
	: CompressedData( compressedData )
	, TempBufferStart( static_cast<uint8*>( FMemory::Malloc( BufferSize ) ) )
	, TempBufferEnd( TempBufferStart + BufferSize )
	, TempBufferPos( TempBufferEnd )
	, CompressionFormat( compressionFormat )
	, CompressionFlags( compressionFlags )
{
	SetIsLoading( true );
	SetIsPersistent( true );
	SetWantBinaryPropertySerialization( true );
}

FArchiveLoadCompressedProxy64::~FArchiveLoadCompressedProxy64() { FMemory::Free( TempBufferStart ); }

// Takes what the buffer still holds, then whole blocks directly, and then one block through the
// buffer for the remainder. A null destination skips the bytes, which is how Seek moves forward.
void FArchiveLoadCompressedProxy64::Serialize( void* data, int64 length )
{
	uint8* Destination = static_cast<uint8*>( data );
	if( bSerializingCompressedBytes )
	{
		// The length is compared with what is left, because a sum with a huge length could
		// overflow.
		if( length < 0 || length > CompressedData.Num() - CurrentIndex )
		{
			SetError();
			return;
		}
		FMemory::Memcpy( Destination, CompressedData.GetData() + CurrentIndex, length );
		CurrentIndex += length;
		return;
	}
	while( length > 0 )
	{
		const int64 Num = FMath::Min<int64>( length, TempBufferEnd - TempBufferPos );
		if( Num > 0 )
		{
			if( Destination )
			{
				FMemory::Memcpy( Destination, TempBufferPos, Num );
				Destination += Num;
			}
			TempBufferPos += Num;
			UncompressedPosition += Num;
			length -= Num;
			continue;
		}
		// The buffer is empty here, so the next byte wanted is the first of a block.
		if( const int64 NumWhole = Destination ? DecompressWholeBlocks( Destination, length ) : 0 )
		{
			Destination += NumWhole;
			UncompressedPosition += NumWhole;
			length -= NumWhole;
			continue;
		}
		DecompressMoreData();
		// Still nothing means the end of the data or a damaged block. Without the error this loop
		// would never end.
		if( TempBufferPos == TempBufferEnd )
		{
			SetError();
			return;
		}
	}
}

namespace
{
	/** Where a block lies in the compressed data, and where its content belongs. */
	struct FBlockPlace
	{
		int64 Begin = 0;
		int64 End = 0;
		int64 Offset = 0;
		int64 Length = 0;
		// Each worker sets this for its own block, so no lock is needed.
		bool IsRead = false;
	};

	/** Finds the end of the block that begins here. Returns false if it is none that FArchiveSaveCompressedProxy64 writes. */
	bool FindBlock( const TArray64<uint8>& compressed, int64 begin, FBlockPlace& out_place )
	{
		constexpr int64 BlockTag = 0x222222229E2A83C1;
		int64 Tag = 0, ChunkSize = 0, CompressedSize = 0, CompressedChunkSize = 0, ChunkLength = 0;
		uint8 Format = 0;
		FKRMemoryReader64 Reader( compressed );
		Reader.Seek( begin );
		Reader << Tag << ChunkSize << Format << CompressedSize << out_place.Length << CompressedChunkSize << ChunkLength;
		// If the sizes of the first chunk equal the totals, there is only one, and its bytes
		// directly follow the header. The end is then known without expanding anything.
		const bool HasOneChunk = CompressedChunkSize == CompressedSize && ChunkLength == out_place.Length;
		if( Reader.IsError() || Tag != BlockTag || !HasOneChunk || CompressedSize <= 0 || CompressedSize > compressed.Num() - Reader.Tell()
			|| out_place.Length <= 0 || out_place.Length > BufferSize )
		{
			return false;
		}
		out_place.Begin = begin;
		out_place.End = Reader.Tell() + CompressedSize;
		return true;
	}
}

int64 FArchiveLoadCompressedProxy64::DecompressWholeBlocks( uint8* destination, int64 length )
{
	TArray<FBlockPlace> Blocks;
	FBlockPlace Next;
	// A block is added only while at least BufferSize bytes are wanted, so none can write past the
	// destination. Of 300000 bytes, two full blocks go to 0 and 131072, and the remaining 37856
	// are left to the buffer.
	for( int64 Begin = CurrentIndex; !IsError() && length - Next.Offset >= BufferSize && FindBlock( CompressedData, Begin, Next ); Begin = Next.End )
	{
		Blocks.Add( Next );
		Next.Offset += Next.Length;
	}
	ParallelFor( Blocks.Num(),
		[ & ]( int32 index )
		{
			FBlockPlace& Block = Blocks[ index ];
			// Each worker has a reader of its own, because a reader keeps its position.
			FKRMemoryReader64 Reader( CompressedData );
			Reader.Seek( Block.Begin );
			Reader.SerializeCompressedNew( destination + Block.Offset, Block.Length, CompressionFormat, CompressionFormat, CompressionFlags );
			Block.IsRead = !Reader.IsError() && Reader.Tell() == Block.End;
		} );
	int64 NumBytes = 0;
	for( const FBlockPlace& Block : Blocks )
	{
		// Only blocks before the first failure count, as the result must have no gap. Serialize
		// then tries the failed block again through the buffer, which reports the error.
		if( !Block.IsRead )
		{
			break;
		}
		CurrentIndex = Block.End;
		NumBytes = Block.Offset + Block.Length;
	}
	return NumBytes;
}

void FArchiveLoadCompressedProxy64::DecompressMoreData()
{
	int64 Length = 0;
	if( !IsError() && CurrentIndex < CompressedData.Num() )
	{
		bSerializingCompressedBytes = true;
		// The block reports its real length, since the last one is often shorter than the buffer.
		SerializeCompressedNew( TempBufferStart, BufferSize, CompressionFormat, CompressionFormat, CompressionFlags, false, &Length );
		bSerializingCompressedBytes = false;
		if( IsError() || Length > BufferSize )
		{
			SetError();
			Length = 0;
		}
	}
	// After a failure or at the end of the data, both pointers are equal, which Serialize takes as
	// an error.
	TempBufferPos = TempBufferStart;
	TempBufferEnd = TempBufferStart + Length;
}

void FArchiveLoadCompressedProxy64::Seek( int64 position )
{
	// Expanded bytes are not kept, so there is no way back.
	if( bSerializingCompressedBytes || position < UncompressedPosition )
	{
		SetError();
		TempBufferPos = TempBufferEnd; // nothing more is read
		return;
	}
	// The bytes between are expanded and dropped, so a long seek costs about as much as reading.
	Serialize( nullptr, position - UncompressedPosition );
}

// ---------------------------------------------------------------------------------------------------------------------

/** Copies a long array on all cores, because most of the time goes into memory that is touched for the first time. */
static void CopyOnAllCores( uint8* destination, const uint8* source, int64 length )
{
	constexpr int64 PartSize = 2 * 1024 * 1024;
	if( length <= PartSize )
	{
		FMemory::Memcpy( destination, source, length );
		return;
	}
	ParallelFor( int32( FMath::DivideAndRoundUp( length, PartSize ) ),
		[ & ]( int32 part )
		{
			// A copy of 5 MiB makes three parts, and the last one has 1 MiB.
			const int64 Begin = part * PartSize;
			FMemory::Memcpy( destination + Begin, source + Begin, FMath::Min( PartSize, length - Begin ) );
		} );
}

FKRMemoryReader64::FKRMemoryReader64( const TArray64<uint8>& bytes )
	: mBytes( bytes )
{
	SetIsLoading( true );
	SetIsPersistent( true );
}

void FKRMemoryReader64::Serialize( void* data, int64 length )
{
	// After an error nothing is copied and the destination keeps its content, so callers have to
	// check IsError.
	if( length <= 0 || IsError() )
	{
		return;
	}
	if( Offset < 0 || Offset > TotalSize() || length > TotalSize() - Offset )
	{
		SetError();
		return;
	}
	CopyOnAllCores( static_cast<uint8*>( data ), mBytes.GetData() + Offset, length );
	Offset += length;
}

// ---------------------------------------------------------------------------------------------------------------------
// Whole bodies

void CompressSaveBody( const TArray64<uint8>& body, TArray64<uint8>& out_compressed )
{
	FArchiveSaveCompressedProxy64 Compressor( out_compressed, NAME_Zlib );
	int64 Length = body.Num();
	// The length is part of the compressed stream, where UncompressSaveBody expects it first.
	Compressor << Length;
	Compressor.Serialize( const_cast<uint8*>( body.GetData() ), Length );
	Compressor.Flush();
}

bool UncompressSaveBody( const TArray64<uint8>& compressed, int32 saveVersion, TArray64<uint8>& out_body, int64 maxLength )
{
	out_body.Reset();
	FArchiveLoadCompressedProxy64 Expander( compressed, NAME_Zlib );
	int64 Length = 0;
	if( saveVersion >= FSaveCustomVersion::LongCounts )
	{
		Expander << Length;
	}
	else
	{
		int32 ShortLength = 0;
		Expander << ShortLength;
		Length = ShortLength;
	}
	// This is checked before memory is reserved for the body.
	if( Length < 0 || Length > maxLength )
	{
		return false;
	}
	// The body grows only as far as the data bears out, so a damaged length does not reserve all
	// of it at once. A body of 40 MiB is read in steps of 16, 16 and 8.
	while( !Expander.IsError() && out_body.Num() < Length )
	{
		const int64 Start = out_body.Num();
		const int64 Num = FMath::Min( Length - Start, GrowthStep );
		out_body.AddUninitialized( Num );
		Expander.Serialize( out_body.GetData() + Start, Num );
	}
	if( Expander.IsError() )
	{
		out_body.Empty();
		return false;
	}
	return true;
}
