#pragma once

#include "Containers/Array.h"
#include "Serialization/Archive.h"
#include "UObject/NameTypes.h"

/** Compresses everything that is written to it into a byte array, in chunks. Flush or the destructor writes the last chunk. */
class CORE_API FArchiveSaveCompressedProxy : public FArchive
{
public:
	FArchiveSaveCompressedProxy(TArray<uint8>& InCompressedData, FName InCompressionFormat, ECompressionFlags InCompressionFlags = COMPRESS_None);
	~FArchiveSaveCompressedProxy() override;

	void Serialize(void* Data, int64 Count) override;
	void Seek(int64 InPosition) override;
	int64 Tell() override { return bSerializingCompressedBytes ? CurrentIndex : UncompressedPosition; }
	void Flush() override;

private:
	TArray<uint8>& CompressedData;
	TArray<uint8> Pending;
	const FName CompressionFormat;
	const ECompressionFlags CompressionFlags;
	int64 CurrentIndex = 0;
	int64 UncompressedPosition = 0;
	bool bSerializingCompressedBytes = false;
};
