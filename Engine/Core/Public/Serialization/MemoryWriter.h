#pragma once

#include "Containers/Array.h"
#include "Serialization/MemoryArchive.h"

/** Writes into a byte array, which grows as needed and must outlive the writer. */
template<typename ArrayType>
class TMemoryWriterBase : public FMemoryArchive
{
public:
	explicit TMemoryWriterBase(ArrayType& InBytes, bool bIsPersistent = false, bool bSetOffset = false, const FName InArchiveName = FName())
		: Bytes(InBytes)
		, ArchiveName(InArchiveName)
	{
		SetIsSaving(true);
		SetIsPersistent(bIsPersistent);
		if (bSetOffset)
		{
			Offset = InBytes.Num();
		}
	}

	void Serialize(void* Data, int64 Num) override
	{
		if (Num <= 0 || IsError())
		{
			return;
		}
		using SizeType = typename ArrayType::SizeType;
		if (Offset < 0 || Num > int64(TNumericMax<SizeType>()) - Offset)
		{
			SetError();	// the array cannot count so far
			return;
		}
		const int64 Missing = Offset + Num - Bytes.Num();
		if (Missing > 0)
		{
			const SizeType OldNum = Bytes.Num();
			Bytes.AddUninitialized(SizeType(Missing));
			if (Offset > OldNum)
			{
				std::memset(Bytes.GetData() + OldNum, 0, SIZE_T(Offset - OldNum));	// sought beyond the end
			}
		}
		CopyBytes(Bytes.GetData() + Offset, Data, Num);
		Offset += Num;
	}

	int64 TotalSize() override { return Bytes.Num(); }
	FString GetArchiveName() const override { return ArchiveName.IsNone() ? FString(TEXT("FMemoryWriter")) : ArchiveName.ToString(); }

protected:
	ArrayType& Bytes;
	const FName ArchiveName;

private:
	template<typename SizeType>
	static constexpr SizeType TNumericMax() { return SizeType(~(SizeType(1) << (sizeof(SizeType) * 8 - 1))); }
};

using FMemoryWriter = TMemoryWriterBase<TArray<uint8>>;
using FMemoryWriter64 = TMemoryWriterBase<TArray64<uint8>>;
