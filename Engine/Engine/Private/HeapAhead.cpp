#include "HeapAhead.h"

#include "Async/Async.h"
#include "HAL/PlatformProcess.h"

#include <algorithm>
#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

namespace
{
	constexpr int32 HeapStep = 64 * 1024 * 1024;
	constexpr int32 UsualHeapStep = 128 * 1024;
	constexpr intptr_t PageSize = 4096;

	intptr_t GetEndOfHeap() { return reinterpret_cast<intptr_t>(sbrk(0)); }
}

FHeapAhead::FHeapAhead()
{
	// The first of these calls stops the allocator from adjusting its limits, so they get the values that a large load would lead to.
	mallopt(M_TOP_PAD, HeapStep);
	mallopt(M_MMAP_THRESHOLD, 32 * 1024 * 1024);
	mallopt(M_TRIM_THRESHOLD, 64 * 1024 * 1024);
	Toucher = Async(EAsyncExecution::Thread, [this] { TouchHeap(); });
}

FHeapAhead::~FHeapAhead()
{
	bIsLoading = false;
	Toucher.Wait();
	mallopt(M_TOP_PAD, UsualHeapStep);
}

void FHeapAhead::TouchHeap() const
{
	constexpr intptr_t TouchedAtOnce = 2 * 1024 * 1024; // the heap cannot grow meanwhile
	intptr_t Touched = GetEndOfHeap() & ~(PageSize - 1);
	while (bIsLoading)
	{
		const intptr_t End = GetEndOfHeap() & ~(PageSize - 1);
		if (Touched >= End)
		{
			Touched = End;
			FPlatformProcess::Sleep(0.001f);
			continue;
		}
		const intptr_t Next = std::min((Touched / TouchedAtOnce + 1) * TouchedAtOnce, End);
		// Large pages are cleared faster. Only the heap of a load gets them, because a frame that touches a new one later would wait for all of it.
		madvise(reinterpret_cast<void*>(Touched), size_t(Next - Touched), MADV_HUGEPAGE);
		// Old kernels do not know the next flag. The pages are then cleared when the loading thread first writes to them.
		madvise(reinterpret_cast<void*>(Touched), size_t(Next - Touched), MADV_POPULATE_WRITE);
		Touched = Next;
	}
}
