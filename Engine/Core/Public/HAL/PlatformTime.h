#pragma once

#include "HAL/TimeSource.h"

/** The time of the process, as the current time source tells it. */
struct CORE_API FPlatformTime
{
	static double InitTiming() { return Seconds(); }
	static double Seconds() { return ITimeSource::Get().GetSeconds(); }

	/** Microseconds, of which the narrow form keeps the low half. */
	static uint32 Cycles() { return uint32(Cycles64()); }
	static uint64 Cycles64() { return uint64(Seconds() * 1'000'000.0); }
	static constexpr double GetSecondsPerCycle() { return 1e-6; }
	static constexpr double GetSecondsPerCycle64() { return 1e-6; }
	static constexpr float ToMilliseconds(uint32 Cycles) { return float(double(Cycles) * 1e-3); }
	static constexpr double ToMilliseconds64(uint64 Cycles) { return double(Cycles) * 1e-3; }
	static constexpr float ToSeconds(uint32 Cycles) { return float(double(Cycles) * 1e-6); }
	static constexpr double ToSeconds64(uint64 Cycles) { return double(Cycles) * 1e-6; }

	/** Ticks of 100 ns since the year 1. */
	static int64 UtcTicks() { return ITimeSource::Get().GetUtcTicks(); }
	static int64 LocalTicks();

	static void SystemTime(int32& Year, int32& Month, int32& DayOfWeek, int32& Day, int32& Hour, int32& Min, int32& Sec, int32& MSec);
	static void UtcTime(int32& Year, int32& Month, int32& DayOfWeek, int32& Day, int32& Hour, int32& Min, int32& Sec, int32& MSec);
};
