#pragma once

#include "CoreTypes.h"

#include <atomic>

/** The clock of the process. Everything that asks for a time or a date uses the one current time source. */
class CORE_API ITimeSource
{
public:
	virtual ~ITimeSource() = default;

	/** Returns the seconds since a fixed moment. They never decrease. */
	virtual double GetSeconds() = 0;
	/** Returns universal time in ticks of 100 ns since the first of January of the year 1. */
	virtual int64 GetUtcTicks() = 0;
	/** Returns how far local time was ahead of universal time at that moment. */
	virtual int64 GetLocalOffsetTicks(int64 UtcTicks) = 0;

	static ITimeSource& Get();
	/** Replaces the current time source; null brings back the clock of the machine. The caller keeps the source alive until then. */
	static void Set(ITimeSource* Source);
	static ITimeSource& GetMachine();
};

/** A clock that stands still until it is moved. */
class CORE_API FManualTimeSource : public ITimeSource
{
public:
	static constexpr int64 TicksPerSecond = 10'000'000;

	explicit FManualTimeSource(int64 InUtcTicks, int64 InLocalOffsetTicks = 0)
		: Start(InUtcTicks)
		, LocalOffset(InLocalOffsetTicks)
	{}

	void Advance(double Seconds) { Passed += int64(Seconds * TicksPerSecond + 0.5); }

	double GetSeconds() override { return double(Passed.load()) / TicksPerSecond; }
	int64 GetUtcTicks() override { return Start + Passed; }
	int64 GetLocalOffsetTicks(int64 UtcTicks) override { return LocalOffset; }

private:
	const int64 Start;
	const int64 LocalOffset;
	std::atomic<int64> Passed = 0;
};
