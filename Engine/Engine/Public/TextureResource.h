#pragma once

#include "Containers/Array.h"

enum ELockFlags
{
	LOCK_READ_ONLY = 1,
	LOCK_READ_WRITE = 2,
};

/** Bytes that are read and written under a lock. The memory is allocated by the first lock, so that a shell that nobody writes to stays small. */
class FByteBulkData
{
public:
	void SetBulkDataSize(int64 InSize) { Size = InSize; }

	void* Lock(uint32 LockFlags)
	{
		check(!bIsLocked);
		bIsLocked = true;
		Bytes.SetNumZeroed(int32(Size));
		return Bytes.GetData();
	}
	void Unlock() const { bIsLocked = false; }
	bool IsLocked() const { return bIsLocked; }
	const void* LockReadOnly() const
	{
		check(!bIsLocked);
		bIsLocked = true;
		return Bytes.GetData();
	}

private:
	TArray<uint8> Bytes;
	int64 Size = 0;
	mutable bool bIsLocked = false;
};

/** One level of detail of a texture. */
struct FTexture2DMipMap
{
	int32 SizeX = 0;
	int32 SizeY = 0;
	FByteBulkData BulkData;
};

/** The pixels of a texture. */
struct FTexturePlatformData
{
	TArray<FTexture2DMipMap> Mips;
};
