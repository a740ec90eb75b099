#pragma once

#include "Serialization/MemoryWriter.h"

/** A byte array that is also an archive which writes to it. */
template<typename ArrayType> class TBufferArchive : public ArrayType, public TMemoryWriterBase<ArrayType>
{
public:
	explicit TBufferArchive(bool bIsPersistent = false, const FName InArchiveName = FName())
		: TMemoryWriterBase<ArrayType>(static_cast<ArrayType&>(*this), bIsPersistent, false, InArchiveName)
	{}

	// A copy would still write to the array of the original.
	TBufferArchive(const TBufferArchive&) = delete;
	TBufferArchive& operator=(const TBufferArchive&) = delete;
};

using FBufferArchive = TBufferArchive<TArray<uint8>>;
using FBufferArchive64 = TBufferArchive<TArray64<uint8>>;
