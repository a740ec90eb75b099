#pragma once

#include "CoreTypes.h"

/**
 * The time in which a frame runs. A frame that follows one with much parallel work wakes all workers at its begin, and they stay awake between its loops.
 * Otherwise they sleep whenever there is nothing to do.
 */
class CORE_API FWorkersAwake
{
public:
	FWorkersAwake();
	~FWorkersAwake();
	FWorkersAwake(const FWorkersAwake&) = delete;
	FWorkersAwake& operator=(const FWorkersAwake&) = delete;
};
