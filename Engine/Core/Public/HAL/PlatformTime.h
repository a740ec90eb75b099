#pragma once

#include "HAL/TimeSource.h"

/** The time of the process, as the current time source tells it. */
struct CORE_API FPlatformTime
{
	static double Seconds() { return ITimeSource::Get().GetSeconds(); }

	/** Microseconds, of which the narrow form keeps the low half. */
	static uint32 Cycles() { return uint32(Cycles64()); }
	static uint64 Cycles64() { return uint64(Seconds() * 1'000'000.0); }
	static constexpr float ToSeconds(uint32 Cycles) { return float(double(Cycles) * 1e-6); }

	/** Ticks of 100 ns since the year 1. */
	static int64 UtcTicks() { return ITimeSource::Get().GetUtcTicks(); }
	static int64 LocalTicks();
};
