#pragma once

#include "HAL/PlatformTime.h"

/** Adds the seconds between Start and Stop to a sum. */
class FDurationTimer
{
public:
	explicit FDurationTimer(double& InAccumulator)
		: StartTime(FPlatformTime::Seconds())
		, Accumulator(InAccumulator)
	{}

	double Start() { return StartTime = FPlatformTime::Seconds(); }
	double Stop()
	{
		const double Passed = FPlatformTime::Seconds() - StartTime;
		Accumulator += Passed;
		StartTime = FPlatformTime::Seconds();
		return Passed;
	}

private:
	double StartTime;
	double& Accumulator;
};

/** Adds the seconds of its life to a sum. */
class FScopedDurationTimer
{
public:
	explicit FScopedDurationTimer(double& InAccumulator)
		: Timer(InAccumulator)
	{}
	~FScopedDurationTimer() { Timer.Stop(); }

private:
	FDurationTimer Timer;
};
