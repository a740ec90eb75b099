/*
 * Stores a position as a whole frame plus a fraction that counts forward from it, also before
 * frame 0: -1.25 is frame -2 with 0.75. Sums and differences treat the two parts separately and
 * carry a whole frame between them, while scaling goes through a double and FromDecimal. Code that
 * sets SubFrame directly bypasses the clamp of the constructor and must keep the range itself.
 */
#pragma once

#include "Misc/FrameNumber.h"

/** A frame, and how much of the time until the next one has passed: at least 0 and below 1. */
struct FFrameTime
{
	/* The largest float below 1. */
	static constexpr float MaxSubframe = 0.99999994f;

	constexpr FFrameTime() = default;
	constexpr FFrameTime(int32 InFrameNumber)
		: FrameNumber(InFrameNumber)
	{}
	constexpr FFrameTime(FFrameNumber InFrameNumber)
		: FrameNumber(InFrameNumber)
	{}
	constexpr FFrameTime(FFrameNumber InFrameNumber, float InSubFrame)
		: FrameNumber(InFrameNumber)
		, SubFrame(Clamp(InSubFrame))
	{}

	static constexpr FFrameTime FromDecimal(double Frames)
	{
		const int32 Frame = Floor(Frames);
		/* A fraction just below 1 can round up to 1 as a float; the constructor then clamps it to
		   MaxSubframe. */
		return FFrameTime(Frame, static_cast<float>(Frames - Frame));
	}

	constexpr FFrameNumber GetFrame() const { return FrameNumber; }
	constexpr double AsDecimal() const { return static_cast<double>(FrameNumber.Value) + SubFrame; }

	friend constexpr bool operator==(FFrameTime A, FFrameTime B) { return A.FrameNumber == B.FrameNumber && A.SubFrame == B.SubFrame; }
	friend constexpr std::partial_ordering operator<=>(FFrameTime A, FFrameTime B)
	{
		return A.FrameNumber != B.FrameNumber ? std::partial_ordering(A.FrameNumber <=> B.FrameNumber) : A.SubFrame <=> B.SubFrame;
	}
	friend constexpr FFrameTime operator+(FFrameTime A, FFrameTime B)
	{
		const float Sub = A.SubFrame + B.SubFrame;
		/* Carries a full frame: 1.75 + 2.5 gives Sub 1.25 and Whole 1, so frame 4 with 0.25. */
		const int32 Whole = Floor(Sub);
		return FFrameTime(A.FrameNumber + B.FrameNumber + Whole, Sub - static_cast<float>(Whole));
	}
	friend constexpr FFrameTime operator-(FFrameTime A, FFrameTime B)
	{
		const float Sub = A.SubFrame - B.SubFrame;
		/* Whole is -1 when a frame must be borrowed: 2.25 - 1.75 gives Sub -0.5, so frame 2 - 1 -
		   1 = 0 with 0.5. */
		const int32 Whole = Floor(Sub);
		return FFrameTime(A.FrameNumber - B.FrameNumber + Whole, Sub - static_cast<float>(Whole));
	}
	friend constexpr FFrameTime operator*(FFrameTime A, double Scalar) { return FromDecimal(A.AsDecimal() * Scalar); }
	friend constexpr FFrameTime operator/(FFrameTime A, double Scalar) { return FromDecimal(A.AsDecimal() / Scalar); }
	constexpr FFrameTime operator-() const { return FFrameTime() - *this; }
	constexpr FFrameTime& operator+=(FFrameTime Other) { return *this = *this + Other; }
	constexpr FFrameTime& operator-=(FFrameTime Other) { return *this = *this - Other; }

	template<typename ArchiveType> friend ArchiveType& operator<<(ArchiveType& Ar, FFrameTime& Time)
	{
		Ar << Time.FrameNumber;
		Ar << Time.SubFrame;
		return Ar;
	}
	/* SubFrame is below 1, so the product fits. Fractions closer than 1/65536 may share a hash,
	   though they compare as different. */
	friend constexpr uint32 GetTypeHash(FFrameTime Time) { return GetTypeHash(Time.FrameNumber) * 31 + static_cast<uint32>(Time.SubFrame * 65536.f); }

	FFrameNumber FrameNumber;
	float SubFrame = 0.f;

private:
	/* NaN fails the first comparison and becomes 0. */
	static constexpr float Clamp(float Value) { return Value >= 0.f ? (Value < 1.f ? Value : MaxSubframe) : 0.f; }
	static constexpr int32 Floor(double Value)
	{
		const int32 Cut = Value >= 2147483647.0 ? 2147483647 : Value <= -2147483648.0 ? -2147483647 - 1 : static_cast<int32>(Value);
		/* The cast cuts toward zero, so a negative fraction needs one step down: -1.25 is cut to
		   -1 and becomes -2. */
		return Cut > Value ? Cut - 1 : Cut;
	}
};
