// Reads and writes compressed blocks in an archive. A block consists of a tag, the chunk size, the kind of compression, the
// compressed and uncompressed size of the whole, those of each chunk, and the chunks. The older format lacks the kind of compression.

#include "Serialization/Archive.h"

#include "Containers/Array.h"
#include "CoreGlobals.h"
#include "Misc/Compression.h"

namespace
{
	constexpr int64 OldTag = 0x9E2A83C1;
	// Differs from OldTag in the upper half, so one int64 tells the reader which format follows.
	constexpr int64 Tag = OldTag | (int64(0x22222222) << 32);
	// Limits a size that comes from the data, so a damaged header cannot demand huge buffers. It
	// also keeps the size within an int32.
	constexpr int64 MaxChunkSize = 16 * 1024 * 1024;

	// The numbers are part of the stored data, so the order of these entries must not change.
	enum class EStoredFormat : uint8
	{
		Custom, // the name of the compression follows
		None,
		Oodle,
		Zlib,
		Gzip,
		LZ4
	};

	// One pair of sizes, 16 bytes in the archive. The same pair describes the whole block and a
	// single chunk.
	struct FChunkSizes
	{
		int64 Compressed = 0;
		int64 Uncompressed = 0;

		friend FArchive& operator<<(FArchive& Ar, FChunkSizes& Sizes) { return Ar << Sizes.Compressed << Sizes.Uncompressed; }
	};

	// Logs the first failure alone, because later ones usually follow from it.
	void Fail(FArchive& Ar, const TCHAR* Reason)
	{
		if (!Ar.IsError())
		{
			UE_LOG(LogSerialization, Error, TEXT("%s: %s"), *Ar.GetArchiveName(), Reason);
		}
		Ar.SetError();
	}

	// Works in both directions. When saving, Stored is derived from Format; when loading, the
	// archive replaces Stored, and Format is set from it.
	void SerializeFormat(FArchive& Ar, FName& Format)
	{
		EStoredFormat Stored = Format == NAME_Zlib ? EStoredFormat::Zlib : Format == NAME_Gzip ? EStoredFormat::Gzip : EStoredFormat::Custom;
		Ar << Stored;
		switch (Stored)
		{
		case EStoredFormat::Zlib: Format = NAME_Zlib; break;
		case EStoredFormat::Gzip: Format = NAME_Gzip; break;
		case EStoredFormat::Custom:
		{
			FString Name = Format.ToString();
			Ar << Name;
			// FNAME_Find adds no names to the name table, so an unknown name from damaged data
			// becomes NAME_None.
			Format = FName(*Name, FNAME_Find);
			break;
		}
		// Leaves the other stored kinds to the check of the bound in ReadCompressed.
		default: Format = NAME_None; break;
		}
	}

	/** The source or the destination of the uncompressed bytes. It is a block of memory, or another archive. */
	class FPlainSide
	{
	public:
		FPlainSide(void* V, bool bIsArchive)
			: Memory(bIsArchive ? nullptr : static_cast<uint8*>(V))
			, Archive(bIsArchive ? static_cast<FArchive*>(V) : nullptr)
		{}

		/** Returns the next bytes to compress. */
		const uint8* Take(int64 Num)
		{
			uint8* Bytes = Room(Num);
			if (Archive)
			{
				Archive->Serialize(Bytes, Num);
			}
			return Bytes;
		}

		/** Returns where the next expanded bytes belong. The caller then calls Given. */
		uint8* Room(int64 Num)
		{
			if (Archive)
			{
				// The buffer is used again for the next chunk, so the returned pointer is valid
				// until the next call.
				Buffer.SetNumUninitialized(int32(Num));
				return Buffer.GetData();
			}
			uint8* Bytes = Memory;
			Memory += Num;
			return Bytes;
		}
		// Memory needs no further step, because the bytes were expanded in place. For an archive
		// this passes them on.
		void Given(int64 Num)
		{
			if (Archive)
			{
				Archive->Serialize(Buffer.GetData(), Num);
			}
		}

	private:
		uint8* Memory;
		FArchive* Archive;
		TArray<uint8> Buffer;
	};

	void WriteCompressed(FArchive& Ar, FPlainSide Plain, int64 Length, FName Format, ECompressionFlags Flags)
	{
		// The largest size that a full chunk can have after compression. Zero means that the
		// format is not available.
		const int32 Bound = FCompression::CompressMemoryBound(Format, GSavingCompressionChunkSize, Flags);
		if (Length < 0 || Bound == 0)
		{
			Fail(Ar, TEXT("there is no such compression format"));
			return;
		}

		int64 StoredTag = Tag;
		int64 ChunkSize = GSavingCompressionChunkSize;
		Ar << StoredTag << ChunkSize;
		SerializeFormat(Ar, Format);

		// The sizes are only known after the compression, so they are written over this placeholder later.
		const int64 SizesAt = Ar.Tell();
		TArray<FChunkSizes> Sizes;
		// The first entry is for the whole, the others for the chunks, rounded up. With a chunk
		// size of 100 and a length of 250 this makes 1 + 349 / 100 = 4 entries; a length of 0
		// makes one.
		Sizes.SetNum(int32(1 + (Length + ChunkSize - 1) / ChunkSize));
		for (FChunkSizes& Entry : Sizes)
		{
			Ar << Entry;
		}

		TArray<uint8> Compressed;
		Compressed.SetNumUninitialized(Bound);
		for (int32 Index = 1; Index < Sizes.Num(); ++Index)
		{
			// The entry of the whole also counts the progress. In the same example the chunks get
			// 100, 100 and 50 bytes.
			const int64 Left = Length - Sizes[0].Uncompressed;
			const int32 Num = int32(Left < ChunkSize ? Left : ChunkSize);
			// Goes in as the room in the buffer and comes back as the number of bytes used.
			int32 CompressedNum = Bound;
			if (!FCompression::CompressMemory(Format, Compressed.GetData(), CompressedNum, Plain.Take(Num), Num, Flags))
			{
				Fail(Ar, TEXT("a chunk cannot be compressed"));
				return;
			}
			Ar.Serialize(Compressed.GetData(), CompressedNum);
			Sizes[Index].Compressed = CompressedNum;
			Sizes[Index].Uncompressed = Num;
			Sizes[0].Compressed += CompressedNum;
			Sizes[0].Uncompressed += Num;
		}

		const int64 End = Ar.Tell();
		// The table has the same length as the placeholder, so the chunks behind it stay intact.
		// The archive must support Seek, and the return to End lets later data follow the block.
		Ar.Seek(SizesAt);
		for (FChunkSizes& Entry : Sizes)
		{
			Ar << Entry;
		}
		Ar.Seek(End);
	}

	// Returns the number of expanded bytes, which is 0 after a failure and also for an empty
	// block. The header is checked completely before chunks are expanded, because the sizes in it
	// decide how much is written to the destination.
	int64 ReadCompressed(FArchive& Ar, FPlainSide Plain, int64 Length, FName Format, ECompressionFlags Flags, bool bMayBeLess)
	{
		int64 StoredTag = 0;
		int64 ChunkSize = 0;
		Ar << StoredTag << ChunkSize;
		if (Ar.IsError())
		{
			return 0;
		}
		// Data with the old tag does not name its compression, so the format from the caller is
		// used.
		if (StoredTag == Tag)
		{
			SerializeFormat(Ar, Format);
		}
		else if (StoredTag != OldTag)
		{
			Fail(Ar, TEXT("there is no compressed block where one should begin"));
			return 0;
		}
		if (ChunkSize == OldTag)
		{
			ChunkSize = LOADING_COMPRESSION_CHUNK_SIZE; // some old files have the tag again in place of the chunk size
		}

		FChunkSizes Whole;
		Ar << Whole;
		if (Ar.IsError())
		{
			return 0;
		}
		const int32 Bound = ChunkSize > 0 && ChunkSize <= MaxChunkSize ? FCompression::CompressMemoryBound(Format, int32(ChunkSize), Flags) : 0;
		if (Bound == 0)
		{
			Fail(Ar, TEXT("a compressed block has an unknown format or an impossible chunk size"));
			return 0;
		}
		// Length is the room that the caller has, so a longer block would write past its end. A
		// shorter one is accepted if the caller can learn the real length.
		if (Whole.Uncompressed < 0 || Whole.Uncompressed > Length || (!bMayBeLess && Whole.Uncompressed != Length))
		{
			Fail(Ar, TEXT("a compressed block is not as long as expected"));
			return 0;
		}
		const int64 NumChunks = (Whole.Uncompressed + ChunkSize - 1) / ChunkSize;
		// The table must fit into the rest of the archive before memory is reserved for it.
		if (!Ar.CheckCount(NumChunks, sizeof(FChunkSizes)) || NumChunks > INT32_MAX)
		{
			Fail(Ar, TEXT("a compressed block ends early"));
			return 0;
		}

		TArray<FChunkSizes> Sizes;
		Sizes.SetNum(int32(NumChunks));
		int64 Sum = 0;
		for (FChunkSizes& Entry : Sizes)
		{
			Ar << Entry;
			// The writer gives the compressor no more than Bound bytes, so a larger chunk must be
			// damaged.
			if (Entry.Compressed <= 0 || Entry.Compressed > Bound || Entry.Uncompressed <= 0 || Entry.Uncompressed > ChunkSize)
			{
				Fail(Ar, TEXT("a compressed block has a chunk of an impossible size"));
				return 0;
			}
			Sum += Entry.Uncompressed;
		}
		// The chunks are placed one behind the other, so a wrong sum would overrun the destination
		// or leave a gap.
		if (Sum != Whole.Uncompressed)
		{
			Fail(Ar, TEXT("the chunks of a compressed block do not make up the whole"));
			return 0;
		}

		TArray<uint8> Compressed;
		for (const FChunkSizes& Entry : Sizes)
		{
			Compressed.SetNumUninitialized(int32(Entry.Compressed));
			Ar.Serialize(Compressed.GetData(), Entry.Compressed);
			uint8* Room = Plain.Room(Entry.Uncompressed);
			// The error must be checked first, because a failed read leaves nothing useful to
			// expand.
			if (Ar.IsError() || !FCompression::UncompressMemory(Format, Room, int32(Entry.Uncompressed), Compressed.GetData(), int32(Entry.Compressed), Flags))
			{
				Fail(Ar, TEXT("a compressed chunk is damaged"));
				return 0;
			}
			// Follows the successful expansion, so a damaged chunk is not passed on. Chunks before
			// it may already have been.
			Plain.Given(Entry.Uncompressed);
		}
		return Whole.Uncompressed;
	}
}

void FArchive::SerializeCompressed(void* V, int64 Length, FName CompressionFormat, ECompressionFlags Flags, bool bTreatBufferAsFileReader)
{
	SerializeCompressedNew(V, Length, CompressionFormat, CompressionFormat, Flags, bTreatBufferAsFileReader);
}

void FArchive::SerializeCompressedNew(
	void* V, int64 Length, FName CompressionFormat, FName OldFormat, ECompressionFlags Flags, bool bTreatBufferAsFileReader, int64* OutPartialReadLength)
{
	const FPlainSide Plain(V, bTreatBufferAsFileReader);
	if (IsLoading())
	{
		// The block may be shorter than Length if the caller passes OutPartialReadLength.
		// OldFormat matters for data with the old tag, and CompressionFormat is used for saving
		// alone.
		const int64 NumRead = ReadCompressed(*this, Plain, Length, OldFormat, Flags, OutPartialReadLength != nullptr);
		if (OutPartialReadLength)
		{
			*OutPartialReadLength = NumRead;
		}
	}
	else
	{
		WriteCompressed(*this, Plain, Length, CompressionFormat, Flags);
	}
}
