#pragma once

#include "HAL/TimeSource.h"

/** The time of the process. It comes from the current ITimeSource. */
struct CORE_API FPlatformTime
{
	static double Seconds() { return ITimeSource::Get().GetSeconds(); }

	/** Returns microseconds. This form has only the lower 32 bits of Cycles64. */
	static uint32 Cycles() { return uint32(Cycles64()); }
	static uint64 Cycles64() { return uint64(Seconds() * 1'000'000.0); }
	static constexpr float ToSeconds(uint32 Cycles) { return float(double(Cycles) * 1e-6); }

	/** Returns universal time in ticks of 100 ns since the year 1. */
	static int64 UtcTicks() { return ITimeSource::Get().GetUtcTicks(); }
	static int64 LocalTicks();
};
