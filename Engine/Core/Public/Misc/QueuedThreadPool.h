#pragma once

#include "HAL/PlatformAffinity.h"
#include "Misc/IQueuedWork.h"

/** Threads that take queued work, the most urgent first, in the order of arrival otherwise. */
class CORE_API FQueuedThreadPool
{
public:
	virtual ~FQueuedThreadPool() = default;

	virtual bool Create(
		uint32 NumQueuedThreads, uint32 StackSize = 32 * 1024, EThreadPriority ThreadPriority = TPri_Normal, const TCHAR* Name = TEXT("Pool")) = 0;
	/** Abandons what is queued and waits for what is running. */
	virtual void Destroy() = 0;
	virtual void AddQueuedWork(IQueuedWork* Work, EQueuedWorkPriority Priority = EQueuedWorkPriority::Normal) = 0;
	/** @return true when the work was still queued; it is then the caller's again. */
	virtual bool RetractQueuedWork(IQueuedWork* Work) = 0;

	static FQueuedThreadPool* Allocate();
};

/** The process's pool for work that may block, such as files. Its threads start with the first piece of work. */
extern CORE_API FQueuedThreadPool* const GThreadPool;
