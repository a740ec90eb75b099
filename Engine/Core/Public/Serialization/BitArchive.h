#pragma once

#include "Containers/UnrealString.h"
#include "Serialization/Archive.h"

/** An archive that counts in bits; its positions and sizes in bytes are rounded up. */
class CORE_API FBitArchive : public FArchive
{
protected:
	FBitArchive();
};

/** Copies bits between any two places. The memory must not overlap. */
CORE_API void appBitsCpy(uint8* Dest, int32 DestBit, const uint8* Src, int32 SrcBit, int32 BitCount);
