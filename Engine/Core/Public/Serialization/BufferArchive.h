#pragma once

#include "Serialization/MemoryWriter.h"

/** A byte array that one can write to as an archive. */
template<typename ArrayType> class TBufferArchive : public ArrayType, public TMemoryWriterBase<ArrayType>
{
public:
	explicit TBufferArchive(bool bIsPersistent = false, const FName InArchiveName = FName())
		: TMemoryWriterBase<ArrayType>(static_cast<ArrayType&>(*this), bIsPersistent, false, InArchiveName)
	{}

	// The archive keeps a reference to its own array.
	TBufferArchive(const TBufferArchive&) = delete;
	TBufferArchive& operator=(const TBufferArchive&) = delete;
};

using FBufferArchive = TBufferArchive<TArray<uint8>>;
using FBufferArchive64 = TBufferArchive<TArray64<uint8>>;
