#pragma once

#include "CoreTypes.h"

/**
 * Marks the time in which a frame runs. If the frame before had much parallel work, all workers wake up when
 * this frame begins, and stay awake between its loops. Otherwise they sleep whenever there is nothing to do.
 */
class CORE_API FWorkersAwake
{
public:
	FWorkersAwake();
	~FWorkersAwake();
	FWorkersAwake(const FWorkersAwake&) = delete;
	FWorkersAwake& operator=(const FWorkersAwake&) = delete;
};
