#pragma once

#include "Containers/Array.h"
#include "Serialization/BitArchive.h"

class FBitWriter;

/** Reads bits. A read beyond the end returns zeros and sets the error flag, and nothing can be read after that. */
class CORE_API FBitReader : public FBitArchive
{
	friend struct FBitReaderMark;

public:
	explicit FBitReader(const uint8* Src = nullptr, int64 CountBits = 0);

	void SetData(const uint8* Src, int64 CountBits);
	void SetData(TArray<uint8>&& Src, int64 CountBits);
	/** Takes the next bits of another reader. If it has too few, both readers fail. */
	void SetData(FBitReader& Src, int64 CountBits);

	void Serialize(void* Dest, int64 LengthBytes) override;
	void SerializeBits(void* Dest, int64 LengthBits) override;
	void SerializeInt(uint32& OutValue, uint32 ValueMax) override;

	uint32 ReadInt(uint32 Max)
	{
		uint32 Value = 0;
		SerializeInt(Value, Max);
		return Value;
	}
	uint8 ReadBit()
	{
		uint8 Bit = 0;
		SerializeBits(&Bit, 1);
		return Bit;
	}

	int64 GetNumBytes() const { return (NumBits + 7) >> 3; }
	int64 GetNumBits() const { return NumBits; }
	int64 GetPosBits() const { return Position; }
	int64 GetBitsLeft() const { return NumBits - Position; }
	int64 GetBytesLeft() const { return (GetBitsLeft() + 7) >> 3; }
	bool AtEnd() override { return IsError() || Position == NumBits; }
	int64 TotalSize() override { return GetNumBytes(); }
	int64 Tell() override { return (Position + 7) >> 3; }
	FString GetArchiveName() const override { return TEXT("FBitReader"); }
	const uint8* GetData() const { return Buffer.GetData(); }

	void SetOverflowed(int64 LengthBits);
	bool IsOverflowed() const { return IsError(); }

protected:
	TArray<uint8> Buffer;
	int64 NumBits = 0;
	int64 Position = 0;
};

/** Remembers a position in a reader. */
struct FBitReaderMark
{
	FBitReaderMark() = default;
	explicit FBitReaderMark(const FBitReader& Reader)
		: Position(Reader.GetPosBits())
	{}

	int64 GetPos() const { return Position; }
	CORE_API void Pop(FBitReader& Reader) const;
	/** Copies the bits that were read since then. */
	CORE_API void Copy(const FBitReader& Reader, TArray<uint8>& OutBuffer) const;

private:
	int64 Position = 0;
};
