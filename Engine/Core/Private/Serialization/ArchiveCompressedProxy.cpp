/*
 * Compresses what is written into a byte array, and expands such an array while it is read. Both
 * proxies let the compression code of FArchive work on the proxy itself, so Serialize is entered
 * again for the compressed bytes. The flag bSerializingCompressedBytes tells these two levels
 * apart. The saver collects plain bytes in Pending and writes a block whenever a chunk is full or
 * Flush is called. The loader expands one block at a time into Expanded and serves reads from
 * there.
 */
#include "CoreGlobals.h"
#include "Misc/Compression.h"
#include "Serialization/ArchiveLoadCompressedProxy.h"
#include "Serialization/ArchiveSaveCompressedProxy.h"

#include <cstring>

FArchiveSaveCompressedProxy::FArchiveSaveCompressedProxy(TArray<uint8>& InCompressedData, FName InCompressionFormat, ECompressionFlags InCompressionFlags)
	: CompressedData(InCompressedData)
	, CompressionFormat(InCompressionFormat)
	, CompressionFlags(InCompressionFlags)
{
	SetIsSaving(true);
	SetIsPersistent(true);
	SetWantBinaryPropertySerialization(true);
	Pending.Reserve(GSavingCompressionChunkSize);
}

// The last chunk is usually not full and reaches CompressedData here, so the array is complete
// after Flush or after the destruction of the proxy.
FArchiveSaveCompressedProxy::~FArchiveSaveCompressedProxy() { FArchiveSaveCompressedProxy::Flush(); }

void FArchiveSaveCompressedProxy::Serialize(void* Data, int64 Count)
{
	if (Count <= 0 || IsError())
	{
		return;
	}
	const uint8* Bytes = static_cast<const uint8*>(Data);
	if (bSerializingCompressedBytes)
	{
		// The array counts its elements with an int32, so a larger result becomes an error.
		if (CurrentIndex + Count > INT32_MAX)
		{
			SetError();
			return;
		}
		// The bytes may lie inside the array when the sizes of a block are written a second time.
		// With CurrentIndex 16, Count 16 and 100 bytes present, Missing is -68 and nothing is
		// added.
		const int64 Missing = CurrentIndex + Count - CompressedData.Num();
		if (Missing > 0)
		{
			CompressedData.AddUninitialized(int32(Missing));
		}
		std::memcpy(CompressedData.GetData() + CurrentIndex, Bytes, SIZE_T(Count));
		CurrentIndex += Count;
		return;
	}
	while (Count > 0)
	{
		// Room is above zero on each pass, because a full Pending is flushed at once, which
		// empties it.
		const int64 Room = GSavingCompressionChunkSize - Pending.Num();
		const int32 Num = int32(Count < Room ? Count : Room);
		Pending.Append(Bytes, Num);
		Bytes += Num;
		Count -= Num;
		UncompressedPosition += Num;
		if (Pending.Num() == GSavingCompressionChunkSize)
		{
			Flush();
		}
	}
}

void FArchiveSaveCompressedProxy::Flush()
{
	if (Pending.Num() > 0 && !bSerializingCompressedBytes)
	{
		// The call below comes back to Serialize and Seek of this object. The flag sends those
		// bytes to CompressedData instead of Pending.
		bSerializingCompressedBytes = true;
		SerializeCompressed(Pending.GetData(), Pending.Num(), CompressionFormat, CompressionFlags);
		bSerializingCompressedBytes = false;
		Pending.Reset();
	}
}

void FArchiveSaveCompressedProxy::Seek(int64 InPosition)
{
	// WriteCompressed needs to go back to its table of sizes. Plain data cannot be changed that
	// way, because earlier chunks are already compressed.
	if (!bSerializingCompressedBytes)
	{
		UE_LOG(LogSerialization, Error, TEXT("The position cannot be changed while compressed data is written"));
		SetError();
		return;
	}
	CurrentIndex = InPosition;
}

FArchiveLoadCompressedProxy::FArchiveLoadCompressedProxy(const TArray<uint8>& InCompressedData, FName InCompressionFormat, ECompressionFlags InCompressionFlags)
	: CompressedData(InCompressedData)
	, CompressionFormat(InCompressionFormat)
	, CompressionFlags(InCompressionFlags)
{
	SetIsLoading(true);
	SetIsPersistent(true);
	SetWantBinaryPropertySerialization(true);
}

// Expands the next block and returns false at the end of the data or after an error. In both cases
// Expanded is left empty.
bool FArchiveLoadCompressedProxy::DecompressMoreData()
{
	int64 NumRead = 0;
	Expanded.SetNumUninitialized(LOADING_COMPRESSION_CHUNK_SIZE);
	if (!IsError() && CurrentIndex < CompressedData.Num())
	{
		bSerializingCompressedBytes = true;
		// Passing NumRead permits a block that is shorter than the buffer, as the last one written
		// by the saver often is.
		SerializeCompressedNew(Expanded.GetData(), Expanded.Num(), CompressionFormat, CompressionFormat, CompressionFlags, false, &NumRead);
		bSerializingCompressedBytes = false;
	}
	Expanded.SetNumUninitialized(int32(NumRead));
	ExpandedPosition = 0;
	return NumRead > 0;
}

void FArchiveLoadCompressedProxy::Serialize(void* Data, int64 Count)
{
	if (Count <= 0)
	{
		return;
	}
	uint8* Bytes = static_cast<uint8*>(Data); // null skips the bytes
	if (bSerializingCompressedBytes)
	{
		if (IsError() || Count > CompressedData.Num() - CurrentIndex)
		{
			SetError();
			// After an error the caller gets zeros rather than uninitialized memory.
			std::memset(Bytes, 0, SIZE_T(Count));
			return;
		}
		std::memcpy(Bytes, CompressedData.GetData() + CurrentIndex, SIZE_T(Count));
		CurrentIndex += Count;
		return;
	}
	while (Count > 0)
	{
		// Another block is expanded when the present one is used up. If 10 bytes are left and 30
		// are wanted, the first pass copies 10 and the second expands more.
		if (IsError() || (ExpandedPosition == Expanded.Num() && !DecompressMoreData()))
		{
			SetError();
			if (Bytes)
			{
				std::memset(Bytes, 0, SIZE_T(Count));
			}
			return;
		}
		const int64 Left = Expanded.Num() - ExpandedPosition;
		const int64 Num = Count < Left ? Count : Left;
		if (Bytes)
		{
			std::memcpy(Bytes, Expanded.GetData() + ExpandedPosition, SIZE_T(Num));
			Bytes += Num;
		}
		ExpandedPosition += Num;
		UncompressedPosition += Num;
		Count -= Num;
	}
}

void FArchiveLoadCompressedProxy::Seek(int64 InPosition)
{
	if (bSerializingCompressedBytes || InPosition < UncompressedPosition)
	{
		SetError(); // the expanded data before this position is no longer in memory
		return;
	}
	// Moving forward reads the bytes and drops them, so the cost grows with the distance.
	Serialize(nullptr, InPosition - UncompressedPosition);
}
