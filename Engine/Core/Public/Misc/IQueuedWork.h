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

/** A piece of work for a thread pool. The pool calls exactly one of the two functions, which may delete the object. */
class CORE_API IQueuedWork
{
public:
	virtual ~IQueuedWork() = default;
	virtual void DoThreadedWork() = 0;
	/** Is called if the pool ends before the work has begun. */
	virtual void Abandon() = 0;
};
