#pragma once

#include "CoreTypes.h"

enum class EQueuedWorkPriority : uint8
{
	Blocking,
	Highest,
	High,
	Normal,
	Low,
	Lowest,
	Count,
};

/** A piece of work for a thread pool. It ends by one of the two calls, and may delete itself there. */
class CORE_API IQueuedWork
{
public:
	virtual ~IQueuedWork() = default;
	virtual void DoThreadedWork() = 0;
	/** The pool ends before the work was begun. */
	virtual void Abandon() = 0;
};
