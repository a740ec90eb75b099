/*
 * Declares a forward-only archive that reads a compressed byte array as if it were plain data.
 * Tell reports one of two counters, depending on whether compressed bytes are being serialized at
 * that moment.
 */
#pragma once

#include "Containers/Array.h"
#include "Serialization/Archive.h"
#include "UObject/NameTypes.h"

/** Reads what FArchiveSaveCompressedProxy has written. Its position can only move forwards. */
class CORE_API FArchiveLoadCompressedProxy : public FArchive
{
public:
	FArchiveLoadCompressedProxy(const TArray<uint8>& InCompressedData, FName InCompressionFormat, ECompressionFlags InCompressionFlags = COMPRESS_None);

	void Serialize(void* Data, int64 Count) override;
	void Seek(int64 InPosition) override;
	int64 Tell() override { return bSerializingCompressedBytes ? CurrentIndex : UncompressedPosition; }

private:
	bool DecompressMoreData();

	/* Held by reference, so the caller's array must outlive this archive. */
	const TArray<uint8>& CompressedData;
	TArray<uint8> Expanded;
	const FName CompressionFormat;
	const ECompressionFlags CompressionFlags;
	int64 ExpandedPosition = 0;
	int64 CurrentIndex = 0;
	int64 UncompressedPosition = 0;
	bool bSerializingCompressedBytes = false;
};
