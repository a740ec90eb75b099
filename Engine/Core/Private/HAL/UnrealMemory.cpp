/*
 * Supplies the less common memory operations: size queries, swapping, resizing and the report of a
 * failed allocation.
 */
#include "HAL/UnrealMemory.h"

#include "Misc/AssertionMacros.h"

#include <algorithm>
#include <cstdio>
#include <malloc.h>

SIZE_T FMemory::GetAllocSize(void* Original) { return Original ? malloc_usable_size(Original) : 0; }

void FMemory::Memswap(void* Ptr1, void* Ptr2, SIZE_T Size)
{
	if (Ptr1 != Ptr2)
	{
		std::swap_ranges(static_cast<uint8*>(Ptr1), static_cast<uint8*>(Ptr1) + Size, static_cast<uint8*>(Ptr2));
	}
}

void* FMemory::OutOfMemory(SIZE_T Count)
{
	// A fixed buffer on the stack avoids asking for more memory when there is none.
	char Text[80];
	std::snprintf(Text, sizeof(Text), "out of memory: %zu bytes asked for", Count);
	FDebug::CheckFailed(Text, __FILE__, __LINE__);
}

void* FMemory::ReallocAligned(void* Original, SIZE_T Count, uint32 Alignment)
{
	void* Result = Count ? Malloc(Count, Alignment) : nullptr;
	if (Original && Result)
	{
		// Copies the smaller size: shrinking a block from 100 to 40 bytes copies 40. The usable
		// size may exceed what was first asked for. A count of 0 just frees the block and returns
		// null.
		Memcpy(Result, Original, std::min(Count, GetAllocSize(Original)));
	}
	Free(Original);
	return Result;
}
