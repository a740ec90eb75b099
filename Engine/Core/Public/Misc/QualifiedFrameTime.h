#pragma once

#include "Misc/FrameRate.h"

/** A time in frames, with the frame rate. */
struct FQualifiedFrameTime
{
	FFrameTime Time;
	FFrameRate Rate;

	constexpr FQualifiedFrameTime() = default;
	constexpr FQualifiedFrameTime(const FFrameTime& InTime, const FFrameRate& InRate)
		: Time(InTime)
		, Rate(InRate)
	{}

	constexpr double AsSeconds() const { return Rate.AsSeconds(Time); }
};
