#pragma once

#include "Async/ParallelFor.h"

/** The console variables of the factory tick, as they stand at the start of a sub-step. */
struct FFactoryTickOptions
{
	static FFactoryTickOptions Read();

	EParallelForFlags ParallelFlags = EParallelForFlags::None;
	/** The number of worker groups into which a pass is divided; at least 1. */
	int32 NumGroups = 1;
	/** Whether conveyor runs are dealt out to the worker groups, rather than being a task each. */
	bool GroupsConveyors = true;
	/** Whether a run goes to the worker group with the fewest conveyors, rather than to the groups in turn. */
	bool BalancesConveyorLoad = true;
};
