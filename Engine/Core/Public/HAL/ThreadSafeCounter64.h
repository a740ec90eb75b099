/*
 * Gives the thread-safe counter a signed 64-bit form, constructors included.
 */
#pragma once

#include "HAL/ThreadSafeCounter.h"

class FThreadSafeCounter64 : public TThreadSafeCounter<int64>
{
public:
	using TThreadSafeCounter::TThreadSafeCounter;
};
