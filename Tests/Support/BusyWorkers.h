#pragma once

#include "Async/Async.h"
#include "Async/TaskGraphInterfaces.h"

#include <latch>

/** Calls a function while no worker is free, so that its parallel loops run on the calling thread alone. */
inline void WhileAllWorkersAreBusy(TFunctionRef<void()> Function)
{
	const int32 NumWorkers = FTaskGraphInterface::Get().GetNumWorkerThreads();
	std::latch Busy(NumWorkers), Done(1);
	for (int32 Worker = 0; Worker < NumWorkers; ++Worker)
	{
		AsyncTask(ENamedThreads::AnyThread,
			[&]
			{
				Busy.count_down();
				Done.wait();
			});
	}
	Busy.wait();
	Function();
	Done.count_down();
	FTaskGraphInterface::Get().WaitUntilWorkersAreIdle();
}
