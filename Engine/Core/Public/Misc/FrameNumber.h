/*
 * Wraps an int32 frame index in its own type, with arithmetic, ordering, a hash and serialization.
 * Negative frames are valid. Results must stay within int32, since signed overflow is undefined in
 * C++.
 */
#pragma once

#include "CoreTypes.h"

#include <compare>

/** The number of a frame in a sequence. */
struct FFrameNumber
{
	constexpr FFrameNumber() = default;
	/* Not explicit, so that a plain int32 can join the arithmetic, as Whole does in the sums of
	   FFrameTime. */
	constexpr FFrameNumber(int32 InValue)
		: Value(InValue)
	{}

	friend constexpr auto operator<=>(FFrameNumber, FFrameNumber) = default;
	friend constexpr FFrameNumber operator+(FFrameNumber A, FFrameNumber B) { return FFrameNumber(A.Value + B.Value); }
	friend constexpr FFrameNumber operator-(FFrameNumber A, FFrameNumber B) { return FFrameNumber(A.Value - B.Value); }
	constexpr FFrameNumber operator-() const { return FFrameNumber(-Value); }
	constexpr FFrameNumber& operator+=(FFrameNumber Other)
	{
		Value += Other.Value;
		return *this;
	}
	constexpr FFrameNumber& operator-=(FFrameNumber Other)
	{
		Value -= Other.Value;
		return *this;
	}
	constexpr FFrameNumber& operator++()
	{
		++Value;
		return *this;
	}
	constexpr FFrameNumber& operator--()
	{
		--Value;
		return *this;
	}

	/* Frame is not const, so that an archive that loads can write into it. */
	template<typename ArchiveType> friend ArchiveType& operator<<(ArchiveType& Ar, FFrameNumber& Frame)
	{
		Ar << Frame.Value;
		return Ar;
	}
	friend constexpr uint32 GetTypeHash(FFrameNumber Frame) { return static_cast<uint32>(Frame.Value); }

	int32 Value = 0;
};
