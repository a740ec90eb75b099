#pragma once

#include "HAL/TimeSource.h"
#include "Misc/DateTime.h"

#include <atomic>

/** The time of a test program: it moves with the frames, and the calendar can be set. */
class FTestClock final : public ITimeSource
{
public:
	static FTestClock& Get();

	void Advance(double Seconds) { Passed += static_cast<int64>(Seconds * ETimespan::TicksPerSecond + 0.5); }
	void SetDate(const FDateTime& UtcNow) { Offset = UtcNow.GetTicks() - Passed; }

	virtual double GetSeconds() override { return static_cast<double>(Passed) / ETimespan::TicksPerSecond; }
	virtual int64 GetUtcTicks() override { return Offset + Passed; }
	virtual int64 GetLocalOffsetTicks(int64 UtcTicks) override { return 0; }

private:
	std::atomic<int64> Passed{ 0 };
	std::atomic<int64> Offset{ 0 };
};
