/*
 * Converts between seconds and positions in frames. The fraction keeps rates such as 30000/1001
 * exact.
 */
#pragma once

#include "Misc/FrameTime.h"

/** Frames per second, as a fraction. */
struct FFrameRate
{
	constexpr FFrameRate() = default;
	constexpr FFrameRate(uint32 InNumerator, uint32 InDenominator)
		: Numerator(static_cast<int32>(InNumerator))
		, Denominator(static_cast<int32>(InDenominator))
	{}

	constexpr bool IsValid() const { return Denominator > 0; }
	constexpr double AsDecimal() const { return static_cast<double>(Numerator) / Denominator; }
	/* Divides by the numerator, which must not be 0. At 30000/1001, frame 30 lies at 30 * 1001 /
	   30000 = 1.001 seconds. */
	constexpr double AsSeconds(FFrameTime Time) const { return Time.AsDecimal() * Denominator / Numerator; }
	constexpr FFrameTime AsFrameTime(double Seconds) const { return FFrameTime::FromDecimal(Seconds * Numerator / Denominator); }

	/* Compares the parts unreduced, so 30/1 and 60/2 differ. */
	friend constexpr bool operator==(FFrameRate, FFrameRate) = default;

	int32 Numerator = 60000;
	int32 Denominator = 1;
};
