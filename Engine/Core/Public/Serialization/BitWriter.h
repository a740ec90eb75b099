#pragma once

#include "Containers/Array.h"
#include "Serialization/BitArchive.h"

/** Writes bits. If they do not fit, and the writer may not grow, it writes nothing and sets the error flag. */
class CORE_API FBitWriter : public FBitArchive
{
	friend struct FBitWriterMark;

public:
	FBitWriter();
	explicit FBitWriter(int64 InMaxBits, bool bInAllowResize = false);

	void Reset() override;

	void Serialize(void* Src, int64 LengthBytes) override;
	void SerializeBits(void* Src, int64 LengthBits) override;
	/** Writes a value below Max. A larger one is an error of the caller; Max - 1 is written then. */
	void SerializeInt(uint32& Value, uint32 Max) override;
	/** Does the same as SerializeInt, but a value that is too large wraps around. */
	void WriteIntWrapped(uint32 Value, uint32 Max);
	void WriteBit(uint8 In);
	/** Appends the bits of another writer. */
	void Append(const FBitWriter& Other);

	uint8* GetData() { return Buffer.GetData(); }
	const uint8* GetData() const { return Buffer.GetData(); }
	int64 GetNumBytes() const { return (NumBits + 7) >> 3; }
	int64 GetNumBits() const { return NumBits; }
	int64 GetMaxBits() const { return MaxBits; }
	int64 TotalSize() override { return GetNumBytes(); }
	int64 Tell() override { return GetNumBytes(); }
	FString GetArchiveName() const override { return TEXT("FBitWriter"); }

	void SetOverflowed(int64 LengthBits);
	bool IsOverflowed() const { return IsError(); }
	void SetAllowOverflow(bool bInAllow) { bAllowOverflow = bInAllow; }
	bool AllowAppend(int64 LengthBits);
	void SetAllowResize(bool bNewResize) { bAllowResize = bNewResize; }

private:
	TArray<uint8> Buffer;
	int64 NumBits = 0;
	int64 MaxBits = 0;
	bool bAllowResize = false;
	bool bAllowOverflow = false; // the caller expects that the writer may become full, so that is not logged
};

/** Remembers a position in a writer, to return to it or to overwrite the bits behind it. */
struct CORE_API FBitWriterMark
{
	FBitWriterMark() = default;
	explicit FBitWriterMark(const FBitWriter& Writer) { Init(Writer); }

	void Init(const FBitWriter& Writer)
	{
		bOverflowed = Writer.IsError();
		Num = Writer.NumBits;
	}
	void Reset() { *this = FBitWriterMark(); }
	int64 GetNumBits() const { return Num; }

	/** Removes what was written since then, and restores the error flag. */
	void Pop(FBitWriter& Writer) const;
	/** Copies the bits that were written since then. */
	void Copy(const FBitWriter& Writer, TArray<uint8>& OutBuffer) const;
	/** Overwrites the bits behind the mark. They must have been written already. */
	void Patch(FBitWriter& Writer, const void* Bits, int64 LengthBits) const;

private:
	bool bOverflowed = false;
	int64 Num = 0;
};
