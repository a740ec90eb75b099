#pragma once

#include "Containers/Array.h"
#include "Serialization/MemoryArchive.h"

/** Writes into a byte array, which grows and must outlive the writer. */
template<typename ArrayType> class TMemoryWriterBase : public FMemoryArchive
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
		if (uint8* const Place = Num > 0 ? TMemoryWriterBase::AddBytes(Num) : nullptr)
		{
			CopyBytes(Place, Data, Num);
		}
	}

	uint8* AddBytes(int64 Num) override
	{
		using SizeType = typename ArrayType::SizeType;
		if (LIKELY(Offset == Bytes.Num() && Num <= Bytes.GetSlack() && !IsError()))
		{
			Offset += Num; // bytes are mostly appended, and there is often room for them
			Bytes.SetNumUnsafeInternal(SizeType(Offset));
			return Bytes.GetData() + (Offset - Num);
		}
		if (IsError())
		{
			return nullptr;
		}
		if (Offset < 0 || Num > int64(TNumericMax<SizeType>()) - Offset)
		{
			SetError(); // an array cannot have so many bytes
			return nullptr;
		}
		const int64 Missing = Offset + Num - Bytes.Num();
		if (Missing > 0)
		{
			const SizeType OldNum = Bytes.Num();
			Bytes.AddUninitialized(SizeType(Missing));
			if (Offset > OldNum)
			{
				std::memset(Bytes.GetData() + OldNum, 0, SIZE_T(Offset - OldNum)); // the position was moved beyond the end, so the bytes between are cleared
			}
		}
		Offset += Num;
		return Bytes.GetData() + (Offset - Num);
	}

	int64 TotalSize() override { return Bytes.Num(); }
	FString GetArchiveName() const override { return ArchiveName.IsNone() ? FString(TEXT("FMemoryWriter")) : ArchiveName.ToString(); }

protected:
	ArrayType& Bytes;
	const FName ArchiveName;

private:
	template<typename SizeType> static constexpr SizeType TNumericMax() { return SizeType(~(SizeType(1) << (sizeof(SizeType) * 8 - 1))); }
};

using FMemoryWriter = TMemoryWriterBase<TArray<uint8>>;
using FMemoryWriter64 = TMemoryWriterBase<TArray64<uint8>>;
