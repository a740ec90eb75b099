/*
 * Keeps a length of time as one signed 64-bit count of ticks and converts between that count and
 * calendar-like units. The constructors add up whole units in integer arithmetic, while the named
 * factories and the scaling operators go through FromTicks, which rounds and clamps. The getters
 * derive their results from the count each time, so no separate parts can get out of step.
 * Addition, subtraction and remainder work on the integers directly and do not clamp.
 */
#pragma once

#include "CoreTypes.h"

#include <compare>

class FArchive;
class FString;

namespace ETimespan
{
	// Nanoseconds are finer than a tick, so this constant divides where the others multiply.
	inline constexpr int64 NanosecondsPerTick = 100;
	inline constexpr int64 TicksPerMicrosecond = 10;
	inline constexpr int64 TicksPerMillisecond = 10'000;
	inline constexpr int64 TicksPerSecond = 10'000'000;
	// The chain stays in 64 bits, which it needs: a day is 864'000'000'000 ticks, far more than an
	// int32 holds.
	inline constexpr int64 TicksPerMinute = 60 * TicksPerSecond;
	inline constexpr int64 TicksPerHour = 60 * TicksPerMinute;
	inline constexpr int64 TicksPerDay = 24 * TicksPerHour;
	// Written as a subtraction because the positive number 2^63 does not fit in an int64.
	inline constexpr int64 MinTicks = -0x7fffffffffffffffll - 1;
	inline constexpr int64 MaxTicks = 0x7fffffffffffffffll;
}

/** A length of time in steps of 100 ns. It may be negative. */
struct CORE_API FTimespan
{
	constexpr FTimespan() = default;
	// Explicit, so that a bare integer is not silently taken as ticks.
	constexpr explicit FTimespan(int64 InTicks)
		: Ticks(InTicks)
	{}
	// With three numbers the first is hours, with four or five it is days: (1, 2, 3) is about an
	// hour, (1, 2, 3, 4) more than a day.
	constexpr FTimespan(int32 Hours, int32 Minutes, int32 Seconds)
		: FTimespan(0, Hours, Minutes, Seconds, 0)
	{}
	constexpr FTimespan(int32 Days, int32 Hours, int32 Minutes, int32 Seconds)
		: FTimespan(Days, Hours, Minutes, Seconds, 0)
	{}
	// Parts may exceed their usual range or be negative, since they are just summed: 90 minutes
	// equals 1 hour and 30 minutes. The constants widen each product to 64 bits. The sum must fit
	// too, which limits it to about 10.6 million days. FractionNano is cut to whole ticks, so 250
	// gives 2.
	constexpr FTimespan(int32 Days, int32 Hours, int32 Minutes, int32 Seconds, int32 FractionNano)
		: Ticks(Days * ETimespan::TicksPerDay + Hours * ETimespan::TicksPerHour + Minutes * ETimespan::TicksPerMinute + Seconds * ETimespan::TicksPerSecond
			  + FractionNano / ETimespan::NanosecondsPerTick)
	{}

	static constexpr FTimespan FromDays(double Days) { return FromTicks(Days, ETimespan::TicksPerDay); }
	static constexpr FTimespan FromHours(double Hours) { return FromTicks(Hours, ETimespan::TicksPerHour); }
	static constexpr FTimespan FromMinutes(double Minutes) { return FromTicks(Minutes, ETimespan::TicksPerMinute); }
	static constexpr FTimespan FromSeconds(double Seconds) { return FromTicks(Seconds, ETimespan::TicksPerSecond); }
	static constexpr FTimespan FromMilliseconds(double Milliseconds) { return FromTicks(Milliseconds, ETimespan::TicksPerMillisecond); }
	static constexpr FTimespan FromMicroseconds(double Microseconds) { return FromTicks(Microseconds, ETimespan::TicksPerMicrosecond); }
	static constexpr FTimespan MinValue() { return FTimespan(ETimespan::MinTicks); }
	static constexpr FTimespan MaxValue() { return FTimespan(ETimespan::MaxTicks); }
	static constexpr FTimespan Zero() { return FTimespan(); }
	/** Returns A / B, or 0 if B is zero. */
	static constexpr double Ratio(FTimespan A, FTimespan B) { return B.Ticks ? double(A.Ticks) / double(B.Ticks) : 0.0; }

	constexpr int64 GetTicks() const { return Ticks; }

	// These functions return the parts as a clock shows them. If the time is negative, all parts are.
	constexpr int32 GetDays() const { return int32(Ticks / ETimespan::TicksPerDay); }
	// Division truncates toward zero and the remainder keeps the sign of the ticks, so -90 minutes
	// gives -1 here and -30 from GetMinutes.
	constexpr int32 GetHours() const { return int32(Ticks / ETimespan::TicksPerHour % 24); }
	constexpr int32 GetMinutes() const { return int32(Ticks / ETimespan::TicksPerMinute % 60); }
	constexpr int32 GetSeconds() const { return int32(Ticks / ETimespan::TicksPerSecond % 60); }
	// Each fraction getter returns the whole part below one second in its own unit, not what the
	// coarser one leaves over. For 1.2345678 s they give 234, 234567, 234567800 and 2345678.
	constexpr int32 GetFractionMilli() const { return int32(Ticks % ETimespan::TicksPerSecond / ETimespan::TicksPerMillisecond); }
	constexpr int32 GetFractionMicro() const { return int32(Ticks % ETimespan::TicksPerSecond / ETimespan::TicksPerMicrosecond); }
	constexpr int32 GetFractionNano() const { return int32(Ticks % ETimespan::TicksPerSecond * ETimespan::NanosecondsPerTick); }
	constexpr int32 GetFractionTicks() const { return int32(Ticks % ETimespan::TicksPerSecond); }

	// The totals express the entire length in one unit. A double holds each tick exactly only up
	// to 2^53, about 28 years.
	constexpr double GetTotalDays() const { return double(Ticks) / ETimespan::TicksPerDay; }
	constexpr double GetTotalHours() const { return double(Ticks) / ETimespan::TicksPerHour; }
	constexpr double GetTotalMinutes() const { return double(Ticks) / ETimespan::TicksPerMinute; }
	constexpr double GetTotalSeconds() const { return double(Ticks) / ETimespan::TicksPerSecond; }
	constexpr double GetTotalMilliseconds() const { return double(Ticks) / ETimespan::TicksPerMillisecond; }
	constexpr double GetTotalMicroseconds() const { return double(Ticks) / ETimespan::TicksPerMicrosecond; }

	constexpr FTimespan GetDuration() const { return FTimespan(Ticks < 0 ? -Ticks : Ticks); }
	constexpr bool IsZero() const { return Ticks == 0; }

	/** Returns "+hh:mm:ss.fff", with "d." before the hours if there are days. */
	FString ToString() const;
	/** Replaces these codes: %d days, %D days in eight digits, %h hours, %m minutes, %s seconds, %f milliseconds, %u microseconds, %t ticks, %n nanoseconds */
	FString ToString(const TCHAR* Format) const;
	/** Reads [+-][d.]hh:mm:ss[.fraction]. */
	static bool Parse(const FString& Text, FTimespan& OutTimespan);

	bool ExportTextItem(FString& ValueStr, FTimespan const& DefaultValue, class UObject* Parent, int32 PortFlags, class UObject* ExportRootScope) const;
	bool ImportTextItem(const TCHAR*& Buffer, int32 PortFlags, class UObject* Parent, class FOutputDevice* ErrorText);
	bool Serialize(FArchive& Ar);

	friend constexpr auto operator<=>(FTimespan, FTimespan) = default;
	friend constexpr FTimespan operator+(FTimespan A, FTimespan B) { return FTimespan(A.Ticks + B.Ticks); }
	friend constexpr FTimespan operator-(FTimespan A, FTimespan B) { return FTimespan(A.Ticks - B.Ticks); }
	// Goes through double, so very long times lose single ticks. The result is rounded and
	// clamped: 3 ticks * 0.5 is 1.5 and becomes 2.
	friend constexpr FTimespan operator*(FTimespan A, double Scalar) { return FromTicks(double(A.Ticks) * Scalar, 1); }
	friend constexpr FTimespan operator*(double Scalar, FTimespan A) { return A * Scalar; }
	friend constexpr FTimespan operator/(FTimespan A, double Scalar) { return FromTicks(double(A.Ticks) / Scalar, 1); }
	// The result takes the sign of A. B must not be zero, because this is an integer remainder.
	friend constexpr FTimespan operator%(FTimespan A, FTimespan B) { return FTimespan(A.Ticks % B.Ticks); }
	constexpr FTimespan operator-() const { return FTimespan(-Ticks); }
	constexpr FTimespan& operator+=(FTimespan Other) { return *this = *this + Other; }
	constexpr FTimespan& operator-=(FTimespan Other) { return *this = *this - Other; }
	constexpr FTimespan& operator*=(double Scalar) { return *this = *this * Scalar; }
	constexpr FTimespan& operator/=(double Scalar) { return *this = *this / Scalar; }
	constexpr FTimespan& operator%=(FTimespan Other) { return *this = *this % Other; }

	friend CORE_API FArchive& operator<<(FArchive& Ar, FTimespan& Timespan);
	// Mixes in the upper half, so that times differing only there get different hashes: 2^32 + 5
	// ticks gives 5 + 23 = 28.
	friend constexpr uint32 GetTypeHash(FTimespan Timespan) { return uint32(Timespan.Ticks) + uint32(Timespan.Ticks >> 32) * 23; }

private:
	static constexpr FTimespan FromTicks(double Count, int64 TicksEach)
	{
		const double Result = Count * double(TicksEach);
		// The cast below truncates, so adding half a tick away from zero first rounds to the
		// nearest: 2.5 becomes 3 and -2.5 becomes -3.
		const double Rounded = Result + (Result < 0 ? -0.5 : 0.5);
		// The limits are tested before the cast, as converting a double outside the int64 range is
		// undefined. The upper literal is rounded to 2^63 as a double, which is already too large,
		// hence >= and not >.
		return FTimespan(Rounded >= 9223372036854775807.0 ? ETimespan::MaxTicks : Rounded <= -9223372036854775808.0 ? ETimespan::MinTicks : int64(Rounded));
	}

	int64 Ticks = 0;
};
