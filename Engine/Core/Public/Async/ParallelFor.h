#pragma once

#include "Templates/Function.h"

enum class EParallelForFlags
{
	None = 0,
	ForceSingleThread = 1, // runs the body only on the calling thread, in ascending order
	Unbalanced = 2, // hands out the items one by one, because they take very different times
	PumpRenderingThread = 4,
	BackgroundPriority = 8,
};

constexpr EParallelForFlags operator|(EParallelForFlags A, EParallelForFlags B) { return static_cast<EParallelForFlags>(int32(A) | int32(B)); }
constexpr bool operator&(EParallelForFlags A, EParallelForFlags B) { return (int32(A) & int32(B)) != 0; }

namespace ParallelForImpl
{
	CORE_API void Run(int32 Num, int32 MinBatchSize, TFunctionRef<void(int32 Begin, int32 End)> Body, EParallelForFlags Flags);
}

/**
 * Calls the body for 0 to Num - 1, on the calling thread and on free workers, and returns when all calls are
 * done. While the caller waits, it runs nothing else, in particular no task that was posted to the game thread.
 *
 * The body must not change a world, not even on the calling thread. Tasks that it posts to the game thread are
 * held until the loop ends and then queued in the order of the indices, so the body must not wait for them.
 */
inline void ParallelFor(
	const TCHAR* DebugName, int32 Num, int32 MinBatchSize, TFunctionRef<void(int32)> Body, EParallelForFlags Flags = EParallelForFlags::None)
{
	ParallelForImpl::Run(
		Num, MinBatchSize,
		[&Body](int32 Begin, int32 End)
		{
			for (int32 Index = Begin; Index < End; ++Index)
			{
				Body(Index);
			}
		},
		Flags);
}

inline void ParallelFor(int32 Num, TFunctionRef<void(int32)> Body, EParallelForFlags Flags = EParallelForFlags::None)
{
	ParallelFor(TEXT("ParallelFor Task"), Num, 1, Body, Flags);
}

inline void ParallelFor(int32 Num, TFunctionRef<void(int32)> Body, bool bForceSingleThread, bool bPumpRenderingThread = false)
{
	ParallelFor(Num, Body, bForceSingleThread ? EParallelForFlags::ForceSingleThread : EParallelForFlags::None);
}
