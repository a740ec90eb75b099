#pragma once

#include "Containers/Array.h"
#include "Containers/ArrayView.h"
#include "Serialization/MemoryArchive.h"

/** Reads bytes that somebody else owns. A read beyond the end sets the error flag and returns zeros. */
class CORE_API FMemoryReaderView : public FMemoryArchive
{
public:
	FMemoryReaderView(const void* InData, int64 InSize, bool bIsPersistent = false);
	explicit FMemoryReaderView(TArrayView<const uint8> InBytes, bool bIsPersistent = false)
		: FMemoryReaderView(InBytes.GetData(), InBytes.Num(), bIsPersistent)
	{}

	FString GetArchiveName() const override { return TEXT("FMemoryReader"); }
	int64 TotalSize() override { return Size; }
	void Seek(int64 Position) override;
	void Serialize(void* V, int64 Length) override;
	const uint8* GetBytesAhead(int64& OutNum) override;

protected:
	const uint8* Data;
	int64 Size;
};

/** Reads a byte array. The array must outlive the reader and keep its size. */
class FMemoryReader : public FMemoryReaderView
{
public:
	explicit FMemoryReader(const TArray<uint8>& InBytes, bool bIsPersistent = false)
		: FMemoryReaderView(InBytes.GetData(), InBytes.Num(), bIsPersistent)
	{}
};

class FMemoryReader64 : public FMemoryReaderView
{
public:
	explicit FMemoryReader64(const TArray64<uint8>& InBytes, bool bIsPersistent = false)
		: FMemoryReaderView(InBytes.GetData(), InBytes.Num(), bIsPersistent)
	{}
};
