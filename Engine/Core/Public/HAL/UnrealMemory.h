/*
 * Builds on the C heap functions and adds alignment, a check for failed allocations and block
 * operations that accept a count of zero. Requests up to the natural alignment go straight to
 * malloc, calloc or realloc, while larger ones take the aligned paths. A failed request ends in
 * OutOfMemory, which does not return, so callers need no null check unless they ask for zero
 * bytes.
 */
#pragma once

#include "CoreTypes.h"

#include <cstdlib>
#include <cstring>

enum
{
	DEFAULT_ALIGNMENT = 0
};

/** Allocates memory from the heap of the process. One library may free what another has allocated, and sanitizers check all of it. */
struct FMemory
{
	/** The alignment that malloc guarantees for any block. */
	static constexpr uint32 NaturalAlignment = alignof(std::max_align_t);

	static void* Malloc(SIZE_T Count, uint32 Alignment = DEFAULT_ALIGNMENT)
	{
		/* The size is rounded up to a multiple of the alignment, as aligned_alloc traditionally
		   requires: 100 bytes at 64 become 163 / 64 * 64 = 128. An alignment of 0 takes the malloc
		   branch and never reaches the division. */
		void* Result = Alignment <= NaturalAlignment ? std::malloc(Count) : std::aligned_alloc(Alignment, (Count + Alignment - 1) / Alignment * Alignment);
		return LIKELY(Result != nullptr || Count == 0) ? Result : OutOfMemory(Count);
	}

	static void* MallocZeroed(SIZE_T Count, uint32 Alignment = DEFAULT_ALIGNMENT)
	{
		if (Alignment > NaturalAlignment)
		{
			return Memzero(Malloc(Count, Alignment), Count);
		}
		void* Result = std::calloc(Count, 1);
		return LIKELY(Result != nullptr || Count == 0) ? Result : OutOfMemory(Count);
	}

	/* Pass a large alignment again on each call, because std::realloc may move the block and keeps
	   only the natural one. */
	static void* Realloc(void* Original, SIZE_T Count, uint32 Alignment = DEFAULT_ALIGNMENT)
	{
		if (UNLIKELY(Alignment > NaturalAlignment))
		{
			return ReallocAligned(Original, Count, Alignment);
		}
		/* C libraries differ on realloc with size zero, so the block is freed explicitly. */
		if (UNLIKELY(Count == 0))
		{
			std::free(Original);
			return nullptr;
		}
		void* Result = std::realloc(Original, Count);
		return LIKELY(Result != nullptr) ? Result : OutOfMemory(Count);
	}

	static void Free(void* Original) { std::free(Original); }
	static CORE_API SIZE_T GetAllocSize(void* Original);

	/* The C functions require valid pointers even for zero bytes, so the check lets empty ranges
	   pass null. */
	static void* Memmove(void* Dest, const void* Src, SIZE_T Count) { return Count ? std::memmove(Dest, Src, Count) : Dest; }
	static void* Memcpy(void* Dest, const void* Src, SIZE_T Count) { return Count ? std::memcpy(Dest, Src, Count) : Dest; }
	static void* Memset(void* Dest, uint8 Char, SIZE_T Count) { return Count ? std::memset(Dest, Char, Count) : Dest; }
	static void* Memzero(void* Dest, SIZE_T Count) { return Count ? std::memset(Dest, 0, Count) : Dest; }
	static int32 Memcmp(const void* Buf1, const void* Buf2, SIZE_T Count) { return Count ? std::memcmp(Buf1, Buf2, Count) : 0; }

	template<typename T> static void Memset(T& Src, uint8 ValueToSet) { Memset(&Src, ValueToSet, sizeof(T)); }
	template<typename T> static void Memzero(T& Src) { Memset(&Src, 0, sizeof(T)); }
	template<typename T> static void Memcpy(T& Dest, const T& Src) { Memcpy(&Dest, &Src, sizeof(T)); }

	/** Exchanges two blocks that do not overlap. */
	static CORE_API void Memswap(void* Ptr1, void* Ptr2, SIZE_T Size);

private:
	[[noreturn]] static CORE_API void* OutOfMemory(SIZE_T Count);
	static CORE_API void* ReallocAligned(void* Original, SIZE_T Count, uint32 Alignment);
};
