#pragma once

#include "Containers/Array.h"
#include "Serialization/BitArchive.h"

/** Writes bits. What does not fit is not written and sets the error flag, unless the writer may grow. */
class CORE_API FBitWriter : public FBitArchive
{
	friend struct FBitWriterMark;

public:
	FBitWriter();
	explicit FBitWriter(int64 InMaxBits, bool bInAllowResize = false);

	void Reset() override;

	void Serialize(void* Src, int64 LengthBytes) override;
	void SerializeBits(void* Src, int64 LengthBits) override;
	/** Values that are too large are an error of the caller: the largest possible one is written. */
	void SerializeInt(uint32& Value, uint32 Max) override;
	/** Like SerializeInt, but a value that is too large wraps around. */
	void WriteIntWrapped(uint32 Value, uint32 Max);
	void WriteBit(uint8 In);
	/** Appends another writer's bits as they are. */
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
	bool bAllowOverflow = false; // overflowing is expected and not worth a line in the log
};

/** Remembers a place in a writer, to go back to it or to write over what stands there. */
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

	/** Takes back what was written since, and the errors too. */
	void Pop(FBitWriter& Writer) const;
	/** Copies what was written since. */
	void Copy(const FBitWriter& Writer, TArray<uint8>& OutBuffer) const;
	/** Puts bits over those that follow the mark; they must have been written before. */
	void Patch(FBitWriter& Writer, const void* Bits, int64 LengthBits) const;

private:
	bool bOverflowed = false;
	int64 Num = 0;
};
