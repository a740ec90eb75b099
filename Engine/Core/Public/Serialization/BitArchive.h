#pragma once

#include "Containers/UnrealString.h"
#include "Serialization/Archive.h"

/** An archive that stores single bits. Its positions and sizes in bytes are rounded up. */
class CORE_API FBitArchive : public FArchive
{
protected:
	FBitArchive();
};

/** Copies bits from any bit position to any other. The two ranges must not overlap. */
CORE_API void appBitsCpy(uint8* Dest, int32 DestBit, const uint8* Src, int32 SrcBit, int32 BitCount);
