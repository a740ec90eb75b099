#pragma once

#include "CoreTypes.h"

/** The work of a thread. */
class CORE_API FRunnable
{
public:
	virtual ~FRunnable() = default;

	/** Prepares the work, on the new thread. If it returns false, Run and Exit are not called. */
	virtual bool Init() { return true; }
	virtual uint32 Run() = 0;
	/** Asks Run to return soon. Another thread calls it. */
	virtual void Stop() {}
	virtual void Exit() {}
};
