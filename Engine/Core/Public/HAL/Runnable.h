#pragma once

#include "CoreTypes.h"

/** What a thread of its own does. */
class CORE_API FRunnable
{
public:
	virtual ~FRunnable() = default;

	/** Runs on the new thread. When it fails, Run and Exit are not called. */
	virtual bool Init() { return true; }
	virtual uint32 Run() = 0;
	/** Asks Run to return soon; called from another thread. */
	virtual void Stop() {}
	virtual void Exit() {}
};
