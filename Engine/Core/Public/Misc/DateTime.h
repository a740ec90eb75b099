#pragma once

#include "Misc/Timespan.h"

enum class EDayOfWeek
{
	Monday,
	Tuesday,
	Wednesday,
	Thursday,
	Friday,
	Saturday,
	Sunday
};

/** A date with its time, in steps of 100 ns since the start of the year 1. It has no time zone. */
struct CORE_API FDateTime
{
	constexpr FDateTime() = default;
	constexpr explicit FDateTime(int64 InTicks)
		: Ticks(InTicks)
	{}
	/** Takes a date that exists; Validate checks that. */
	FDateTime(int32 Year, int32 Month, int32 Day, int32 Hour = 0, int32 Minute = 0, int32 Second = 0, int32 Millisecond = 0);

	/** Returns the local time of the current ITimeSource. */
	static FDateTime Now();
	static FDateTime UtcNow();
	static FDateTime Today() { return Now().GetDate(); }

	static constexpr FDateTime MinValue() { return FDateTime(0); }
	static constexpr FDateTime MaxValue() { return FDateTime(3652059 * ETimespan::TicksPerDay - 1); }
	static constexpr FDateTime FromUnixTimestamp(int64 UnixTime) { return FDateTime(UnixEpochTicks + UnixTime * ETimespan::TicksPerSecond); }
	constexpr int64 ToUnixTimestamp() const { return (Ticks - UnixEpochTicks) / ETimespan::TicksPerSecond; }

	constexpr int64 GetTicks() const { return Ticks; }
	constexpr FDateTime GetDate() const { return *this - GetTimeOfDay(); }
	void GetDate(int32& OutYear, int32& OutMonth, int32& OutDay) const;
	/** Returns the time since midnight. It is never negative, even if a calculation has led to a date before the year 1. */
	constexpr FTimespan GetTimeOfDay() const { return FTimespan((Ticks % ETimespan::TicksPerDay + ETimespan::TicksPerDay) % ETimespan::TicksPerDay); }
	int32 GetYear() const;
	int32 GetMonth() const;
	int32 GetDay() const;
	int32 GetDayOfYear() const;
	constexpr EDayOfWeek GetDayOfWeek() const { return static_cast<EDayOfWeek>((GetDate().Ticks / ETimespan::TicksPerDay % 7 + 7) % 7); }
	constexpr int32 GetHour() const { return GetTimeOfDay().GetHours(); }
	constexpr int32 GetHour12() const { return GetHour() % 12 ? GetHour() % 12 : 12; }
	constexpr int32 GetMinute() const { return GetTimeOfDay().GetMinutes(); }
	constexpr int32 GetSecond() const { return GetTimeOfDay().GetSeconds(); }
	constexpr int32 GetMillisecond() const { return GetTimeOfDay().GetFractionMilli(); }
	constexpr bool IsMorning() const { return GetHour() < 12; }

	static constexpr bool IsLeapYear(int32 Year) { return Year % 4 == 0 && (Year % 100 != 0 || Year % 400 == 0); }
	static int32 DaysInMonth(int32 Year, int32 Month);
	static bool Validate(int32 Year, int32 Month, int32 Day, int32 Hour, int32 Minute, int32 Second, int32 Millisecond);

	/** Returns "yyyy.mm.dd-hh.mm.ss". */
	FString ToString() const;
	/**
	 * Replaces these codes: %Y %y year, %m month, %d day, %D day of the year, %H %h hour of 24 or 12, %M minute, %S second, %s
	 * millisecond, %a am or pm, %A AM or PM, %b "Jan", %x "Mon"
	 */
	FString ToString(const TCHAR* Format) const;
	/** Returns "yyyy-mm-ddThh:mm:ss.fffZ". */
	FString ToIso8601() const;

	/** Reads a text that ToString has written. It may also have milliseconds. */
	static bool Parse(const FString& Text, FDateTime& OutDateTime);
	/** Reads an ISO 8601 date. Converts it to UTC if the text has a time zone. */
	static bool ParseIso8601(const TCHAR* Text, FDateTime& OutDateTime);

	bool ExportTextItem(FString& ValueStr, FDateTime const& DefaultValue, class UObject* Parent, int32 PortFlags, class UObject* ExportRootScope) const;
	bool ImportTextItem(const TCHAR*& Buffer, int32 PortFlags, class UObject* Parent, class FOutputDevice* ErrorText);
	bool Serialize(FArchive& Ar);

	friend constexpr auto operator<=>(FDateTime, FDateTime) = default;
	friend constexpr FDateTime operator+(FDateTime A, FTimespan B) { return FDateTime(A.Ticks + B.GetTicks()); }
	friend constexpr FDateTime operator-(FDateTime A, FTimespan B) { return FDateTime(A.Ticks - B.GetTicks()); }
	friend constexpr FTimespan operator-(FDateTime A, FDateTime B) { return FTimespan(A.Ticks - B.Ticks); }
	constexpr FDateTime& operator+=(FTimespan Other) { return *this = *this + Other; }
	constexpr FDateTime& operator-=(FTimespan Other) { return *this = *this - Other; }

	friend CORE_API FArchive& operator<<(FArchive& Ar, FDateTime& DateTime);
	friend constexpr uint32 GetTypeHash(FDateTime DateTime) { return uint32(DateTime.Ticks) + uint32(DateTime.Ticks >> 32) * 23; }

private:
	static constexpr int64 UnixEpochTicks = 719162 * ETimespan::TicksPerDay;

	int64 Ticks = 0;
};
