#pragma once

#include "Templates/Function.h"

#include <vector>

using FPostedTasks = std::vector<TUniqueFunction<void()>>;

/**
 * Marks this thread as running a range of a parallel loop's indices, for as long as it lives.
 *
 * Tasks that the body posts to the game thread are held here. The loop passes them on when it ends, in the order of its indices.
 */
class FParallelBatch
{
public:
	FParallelBatch();
	~FParallelBatch();
	FParallelBatch(const FParallelBatch&) = delete;
	FParallelBatch& operator=(const FParallelBatch&) = delete;

	/** Returns the innermost batch of this thread, or null outside of a loop's body. */
	static FParallelBatch* GetCurrent();

	FPostedTasks GameThreadTasks;

private:
	FParallelBatch* const Outer;
};
