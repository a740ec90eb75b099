#pragma once

#include "HAL/PlatformAffinity.h"
#include "Misc/IQueuedWork.h"

/** Threads that run queued work. The most urgent work comes first, and work of the same priority in the order in which it was added. */
class CORE_API FQueuedThreadPool
{
public:
	virtual ~FQueuedThreadPool() = default;

	virtual bool Create(
		uint32 NumQueuedThreads, uint32 StackSize = 32 * 1024, EThreadPriority ThreadPriority = TPri_Normal, const TCHAR* Name = TEXT("Pool")) = 0;
	/** Abandons the queued work, and waits for the work that is running. */
	virtual void Destroy() = 0;
	virtual void AddQueuedWork(IQueuedWork* Work, EQueuedWorkPriority Priority = EQueuedWorkPriority::Normal) = 0;
	/** @return true if the work had not begun; the caller owns it again then */
	virtual bool RetractQueuedWork(IQueuedWork* Work) = 0;

	static FQueuedThreadPool* Allocate();
};

/** The thread pool of the process for work that may block, such as reading files. Its threads start when the first work is added. */
extern CORE_API FQueuedThreadPool* const GThreadPool;
