/*
 * Reads and writes values bit by bit, without padding between them. Bits are numbered from the
 * lowest bit of the first byte, and CopyBits moves ranges of them between arbitrary positions. The
 * reader owns its bytes and checks the bits left; the writer checks or enlarges its room in
 * AllowAppend before it changes the buffer. Their integer encodings depend on the maximum, so both
 * sides must pass the same one. Marks remember a position, to return to it or to copy what
 * followed.
 */
#include "CoreGlobals.h"
#include "Serialization/BitReader.h"
#include "Serialization/BitWriter.h"

#include <bit>
#include <cstring>

namespace
{
	/** Returns the largest number of bits that SerializeInt uses for values below Max. */
	int64 GetMaxIntBits(uint32 Max) { return Max > 1 ? std::bit_width(Max - 1) : 0; }

	bool GetBit(const uint8* Bits, int64 Index) { return (Bits[Index >> 3] >> (Index & 7)) & 1; }

	/** Copies bits as appBitsCpy does, but with positions of 64 bits. */
	void CopyBits(uint8* Dest, int64 DestBit, const uint8* Src, int64 SrcBit, int64 BitCount)
	{
		// If both positions begin at a byte, whole bytes are copied at once, and at most seven
		// bits remain for the loop.
		if (((DestBit | SrcBit) & 7) == 0)
		{
			const int64 WholeBytes = BitCount >> 3;
			if (WholeBytes > 0)
			{
				std::memcpy(Dest + (DestBit >> 3), Src + (SrcBit >> 3), SIZE_T(WholeBytes));
				DestBit += WholeBytes * 8;
				SrcBit += WholeBytes * 8;
				BitCount &= 7;
			}
		}
		// A pass fills the destination up to the end of one byte. For 10 bits from position 3 to
		// position 6 the first pass copies 2 bits and the second copies 8.
		while (BitCount > 0)
		{
			const int32 DestShift = int32(DestBit & 7);
			const int32 SrcShift = int32(SrcBit & 7);
			const int32 Room = 8 - DestShift;
			const int32 Num = int32(BitCount < Room ? BitCount : Room);
			const uint8* From = Src + (SrcBit >> 3);
			uint32 Bits = From[0] >> SrcShift;
			// The next byte is read if the bits reach into it, and not otherwise, so nothing
			// behind the end of the source is touched. In the second pass above the source shift
			// is 5, and 5 + 8 is more than 8.
			if (SrcShift + Num > 8)
			{
				Bits |= uint32(From[1]) << (8 - SrcShift);
			}
			// Protects the neighbouring bits in the destination. Two bits at shift 6 give the mask
			// 0xC0.
			const uint32 Mask = ((1u << Num) - 1) << DestShift;
			uint8& To = Dest[DestBit >> 3];
			To = uint8((To & ~Mask) | ((Bits << DestShift) & Mask));
			DestBit += Num;
			SrcBit += Num;
			BitCount -= Num;
		}
	}
}

void appBitsCpy(uint8* Dest, int32 DestBit, const uint8* Src, int32 SrcBit, int32 BitCount) { CopyBits(Dest, DestBit, Src, SrcBit, BitCount); }

FBitArchive::FBitArchive()
{
	SetIsPersistent(true);
	ArIsNetArchive = true;
}

// Reader

FBitReader::FBitReader(const uint8* Src, int64 CountBits)
{
	SetIsLoading(true);
	if (Src)
	{
		SetData(Src, CountBits);
	}
}

void FBitReader::SetData(const uint8* Src, int64 CountBits)
{
	TArray<uint8> Bytes;
	if (CountBits > 0)
	{
		Bytes.Append(Src, int32((CountBits + 7) >> 3));
	}
	SetData(MoveTemp(Bytes), CountBits);
}

void FBitReader::SetData(TArray<uint8>&& Src, int64 CountBits)
{
	Buffer = MoveTemp(Src);
	NumBits = CountBits;
	Position = 0;
	// Removes the error of earlier data, so it must come before the check of the new length.
	ClearError();
	if (CountBits < 0 || CountBits > int64(Buffer.Num()) * 8)
	{
		NumBits = 0;
		SetError();
	}
	else if (CountBits & 7)
	{
		// Clears the bits behind the end. For 13 bits the second byte keeps its lower five.
		Buffer[int32(CountBits >> 3)] &= uint8((1 << (CountBits & 7)) - 1);
	}
}

void FBitReader::SetData(FBitReader& Src, int64 CountBits)
{
	if (CountBits < 0 || CountBits > Src.GetBitsLeft())
	{
		// Both readers get an error, because the data of Src cannot be trusted either once a
		// length does not fit.
		Src.SetOverflowed(CountBits);
		SetData(TArray<uint8>(), 0);
		SetError();
		return;
	}
	TArray<uint8> Bytes;
	Bytes.SetNumZeroed(int32((CountBits + 7) >> 3));
	Src.SerializeBits(Bytes.GetData(), CountBits);
	SetData(MoveTemp(Bytes), CountBits);
}

void FBitReader::SetOverflowed(int64 LengthBits)
{
	if (!IsError())
	{
		UE_LOG(LogSerialization, Verbose, TEXT("%s: cannot read %lld bits, because only %lld are left"), *GetArchiveName(), LengthBits, GetBitsLeft());
		SetError();
	}
}

void FBitReader::SerializeBits(void* Dest, int64 LengthBits)
{
	if (LengthBits <= 0)
	{
		return;
	}
	const int64 LengthBytes = (LengthBits + 7) >> 3;
	// A failed read gives zeros and does not move the position.
	if (IsError() || LengthBits > GetBitsLeft())
	{
		SetOverflowed(LengthBits);
		std::memset(Dest, 0, SIZE_T(LengthBytes));
		return;
	}
	uint8* Bytes = static_cast<uint8*>(Dest);
	Bytes[LengthBytes - 1] = 0; // clears the unused bits of the last byte
	CopyBits(Bytes, 0, Buffer.GetData(), Position, LengthBits);
	Position += LengthBits;
}

void FBitReader::Serialize(void* Dest, int64 LengthBytes) { SerializeBits(Dest, LengthBytes * 8); }

void FBitReader::SerializeInt(uint32& OutValue, uint32 ValueMax)
{
	// The writer leaves out a bit if setting it would make the value too large.
	uint32 Value = 0;
	// With a maximum of 5, the value 4 takes three bits. The value 3 takes two, because 3 is not
	// below 5 - 4 and the loop ends. The test for zero ends it when the mask is shifted out of 32
	// bits.
	for (uint32 Mask = 1; Mask != 0 && Mask < ValueMax && Value < ValueMax - Mask; Mask <<= 1)
	{
		if (IsError() || Position >= NumBits)
		{
			SetOverflowed(GetMaxIntBits(ValueMax));
			OutValue = 0;
			return;
		}
		if (GetBit(Buffer.GetData(), Position))
		{
			Value |= Mask;
		}
		++Position;
	}
	OutValue = Value;
}

void FBitReaderMark::Pop(FBitReader& Reader) const
{
	// A mark leads back, not forward. An error of the reader stays set.
	check(Position <= Reader.Position);
	Reader.Position = Position;
}

void FBitReaderMark::Copy(const FBitReader& Reader, TArray<uint8>& OutBuffer) const
{
	const int64 Num = Reader.GetPosBits() - Position;
	OutBuffer.Reset();
	if (Num > 0)
	{
		OutBuffer.SetNumZeroed(int32((Num + 7) >> 3));
		// The bits move to the start of the buffer, even if the mark lies inside a byte.
		CopyBits(OutBuffer.GetData(), 0, Reader.GetData(), Position, Num);
	}
}

// Writer

FBitWriter::FBitWriter() { SetIsSaving(true); }

FBitWriter::FBitWriter(int64 InMaxBits, bool bInAllowResize)
	: MaxBits(InMaxBits)
	, bAllowResize(bInAllowResize)
{
	SetIsSaving(true);
	// The buffer must be zero behind NumBits, because WriteIntWrapped sets bits but does not clear
	// them.
	Buffer.SetNumZeroed(int32((InMaxBits + 7) >> 3));
}

void FBitWriter::Reset()
{
	// The reset of the base state clears the flags, so they are set again below. The size of the
	// buffer and MaxBits stay.
	FBitArchive::Reset();
	NumBits = 0;
	if (Buffer.Num() > 0)
	{
		std::memset(Buffer.GetData(), 0, SIZE_T(Buffer.Num()));
	}
	SetIsSaving(true);
	SetIsPersistent(true);
	ArIsNetArchive = true;
}

void FBitWriter::SetOverflowed(int64 LengthBits)
{
	// Allowing overflow silences the message, but the error is still set.
	if (!bAllowOverflow && !IsError())
	{
		UE_LOG(LogSerialization, Error, TEXT("%s: cannot write %lld more bits, because it already has %lld of at most %lld"), *GetArchiveName(), LengthBits,
			NumBits, MaxBits);
	}
	SetError();
}

bool FBitWriter::AllowAppend(int64 LengthBits)
{
	if (LengthBits < 0 || IsError())
	{
		SetOverflowed(LengthBits);
		return false;
	}
	if (NumBits + LengthBits <= MaxBits)
	{
		return true;
	}
	// The buffer counts its bytes with an int32, which limits the number of bits.
	constexpr int64 MaxPossibleBits = int64(INT32_MAX) * 8;
	if (!bAllowResize || NumBits + LengthBits > MaxPossibleBits)
	{
		SetOverflowed(LengthBits);
		return false;
	}
	const int64 Wanted = NumBits + LengthBits;
	// At least doubles the room, so that many small writes cause few enlargements. With 100 bits
	// of room and 90 used, 20 more lead to 200, but 200 more lead to 290.
	MaxBits = Wanted > MaxBits * 2 ? Wanted : (MaxBits * 2 < MaxPossibleBits ? MaxBits * 2 : MaxPossibleBits);
	Buffer.SetNumZeroed(int32((MaxBits + 7) >> 3));
	return true;
}

void FBitWriter::SerializeBits(void* Src, int64 LengthBits)
{
	// A negative length is passed on, so that AllowAppend turns it into an error.
	if (LengthBits != 0 && AllowAppend(LengthBits))
	{
		CopyBits(Buffer.GetData(), NumBits, static_cast<const uint8*>(Src), 0, LengthBits);
		NumBits += LengthBits;
	}
}

void FBitWriter::Serialize(void* Src, int64 LengthBytes) { SerializeBits(Src, LengthBytes * 8); }

void FBitWriter::SerializeInt(uint32& Value, uint32 Max)
{
	uint32 Written = Value;
	if (Written >= Max && Max > 0)
	{
		UE_LOG(LogSerialization, Error, TEXT("%s: the value %u is too large, because it must be below %u"), *GetArchiveName(), Value, Max);
		// Without this the upper bits would be cut off, and the reader would get an unrelated
		// value.
		Written = Max - 1;
	}
	WriteIntWrapped(Written, Max);
}

void FBitWriter::WriteIntWrapped(uint32 Value, uint32 Max)
{
	// Asks for the largest number of bits that Max can need, although the loop may use fewer.
	if (!AllowAppend(GetMaxIntBits(Max)))
	{
		return;
	}
	uint32 Written = 0;
	// This must match the loop in FBitReader::SerializeInt, because the number of bits depends on
	// those already written.
	for (uint32 Mask = 1; Mask != 0 && Mask < Max && Written < Max - Mask; Mask <<= 1)
	{
		if (Value & Mask)
		{
			Buffer[int32(NumBits >> 3)] |= uint8(1 << (NumBits & 7));
			Written |= Mask;
		}
		++NumBits;
	}
}

void FBitWriter::WriteBit(uint8 In)
{
	uint8 Bit = In ? 1 : 0;
	SerializeBits(&Bit, 1);
}

void FBitWriter::Append(const FBitWriter& Other) { SerializeBits(const_cast<uint8*>(Other.GetData()), Other.GetNumBits()); }

void FBitWriterMark::Pop(FBitWriter& Writer) const
{
	check(Num <= Writer.NumBits);
	if (Num < Writer.NumBits)
	{
		const int32 FirstByte = int32(Num >> 3);
		uint8* Bytes = Writer.Buffer.GetData();
		// Clears what was written after the mark, as later writes rely on zeros. With the mark at
		// 10 and 30 bits written, byte 1 keeps two bits and bytes 2 and 3 become zero.
		Bytes[FirstByte] &= uint8((1 << (Num & 7)) - 1);
		std::memset(Bytes + FirstByte + 1, 0, SIZE_T(((Writer.NumBits + 7) >> 3) - FirstByte - 1));
		Writer.NumBits = Num;
	}
	// An error that existed when the mark was made is kept. A later one came from the writes that
	// are now undone.
	if (!bOverflowed)
	{
		Writer.ClearError();
	}
}

void FBitWriterMark::Copy(const FBitWriter& Writer, TArray<uint8>& OutBuffer) const
{
	check(Num <= Writer.NumBits);
	const int64 Written = Writer.NumBits - Num;
	OutBuffer.Reset();
	if (Written > 0)
	{
		OutBuffer.SetNumZeroed(int32((Written + 7) >> 3));
		CopyBits(OutBuffer.GetData(), 0, Writer.GetData(), Num, Written);
	}
}

void FBitWriterMark::Patch(FBitWriter& Writer, const void* Bits, int64 LengthBits) const
{
	// Replaces bits that are already written, so the range must lie before the end. NumBits stays
	// the same.
	check(Num + LengthBits <= Writer.NumBits);
	CopyBits(Writer.GetData(), Num, static_cast<const uint8*>(Bits), 0, LengthBits);
}
