/*
 * Converts dates and time spans between a count of ticks and their parts, and to and from text. A
 * date counts from 1 January of year 1: the constructor turns a calendar date into ticks, and
 * GetDate with three outputs does the reverse for ToString and the year, month and day getters.
 * Parsing runs a scanner over the whole text, checks the ranges and writes the output only after
 * success. The property functions build on these text forms, while archives get the bare ticks.
 */
#include "Misc/DateTime.h"

#include "Containers/UnrealString.h"
#include "HAL/PlatformTime.h"
#include "Misc/AssertionMacros.h"
#include "Serialization/Archive.h"

namespace
{
	// Counts for a year without a leap day; users add that day themselves for months after
	// February. The 13th entry lets DaysInMonth subtract neighbours for December too: 365 - 334 =
	// 31.
	constexpr int32 DaysBeforeMonth[] = { 0, 31, 59, 90, 120, 151, 181, 212, 243, 273, 304, 334, 365 };
	const TCHAR* const MonthNames[] = { TEXT("Jan"), TEXT("Feb"), TEXT("Mar"), TEXT("Apr"), TEXT("May"), TEXT("Jun"), TEXT("Jul"), TEXT("Aug"), TEXT("Sep"),
		TEXT("Oct"), TEXT("Nov"), TEXT("Dec") };
	// Indexed by the value of GetDayOfWeek, so the order here must follow that enum.
	const TCHAR* const DayNames[] = { TEXT("Mon"), TEXT("Tue"), TEXT("Wed"), TEXT("Thu"), TEXT("Fri"), TEXT("Sat"), TEXT("Sun") };

	/** Reads values from the start of a text. After the first error, all further reads fail. */
	class FTextScanner
	{
	public:
		explicit FTextScanner(FStringView InText)
			: Text(InText)
		{}

		bool IsGood() const { return bGood; }
		bool IsAtEnd() const { return Text.IsEmpty(); }
		FStringView Rest() const { return Text; }

		/** Reads a number with MinDigits to MaxDigits digits. */
		int32 Number(int32 MinDigits, int32 MaxDigits)
		{
			// Stops after MaxDigits and leaves further digits for the next read. Too few digits
			// clear bGood, but a value is still returned, so callers can read on and ask IsGood
			// once at the end. With the limit of 8 digits used here the value cannot overflow.
			int32 Value = 0;
			int32 Count = 0;
			for (; Count < MaxDigits && !Text.IsEmpty() && FChar::IsDigit(Text[0]); ++Count, Text.RemovePrefix(1))
			{
				Value = Value * 10 + FChar::ConvertCharDigitToInt(Text[0]);
			}
			bGood &= Count >= MinDigits;
			return Value;
		}

		/** Reads the digits behind a decimal point as a part of Unit. Ignores all digits after the ninth. */
		int64 Fraction(int64 Unit)
		{
			int64 Value = 0;
			bGood &= !Text.IsEmpty() && FChar::IsDigit(Text[0]);
			// Scale is the worth of the current digit. With Unit 1000 the text "25" gives 2 * 100
			// + 5 * 10 = 250. Once Scale has dropped to 0, further digits are still consumed but
			// add nothing, so the value is cut off and not rounded.
			int64 Scale = Unit;
			for (; !Text.IsEmpty() && FChar::IsDigit(Text[0]); Text.RemovePrefix(1))
			{
				Scale /= 10;
				Value += FChar::ConvertCharDigitToInt(Text[0]) * Scale;
			}
			return Value;
		}

		// Removes Char if it comes next. A miss consumes nothing and leaves bGood alone, which
		// suits optional parts; Expect is the strict form.
		bool Try(TCHAR Char)
		{
			const bool bFound = Text.StartsWith(Char);
			Text.RemovePrefix(bFound);
			return bFound;
		}

		void Expect(TCHAR Char) { bGood &= Try(Char); }

	private:
		FStringView Text;
		bool bGood = true;
	};
}

FDateTime::FDateTime(int32 Year, int32 Month, int32 Day, int32 Hour, int32 Minute, int32 Second, int32 Millisecond)
{
	// The check must come first, because Month is used as an index below. For an impossible date
	// the constructor returns without computing Ticks.
	if (!ensureMsgf(Validate(Year, Month, Day, Hour, Minute, Second, Millisecond), TEXT("This date does not exist: %d-%d-%d %d:%d:%d.%d"), Year, Month, Day,
			Hour, Minute, Second, Millisecond))
	{
		return;
	}
	const int64 Past = Year - 1;
	// Whole years before this one with their leap days, then the days before the month, then the
	// days before today. 1 March 2024 gives 738395 + 505 - 20 + 5 + 59 + 1 + 1 - 1 = 738945.
	const int64 Days = Past * 365 + Past / 4 - Past / 100 + Past / 400 + DaysBeforeMonth[Month - 1] + (Month > 2 && IsLeapYear(Year)) + Day - 1;
	Ticks = Days * ETimespan::TicksPerDay + Hour * ETimespan::TicksPerHour + Minute * ETimespan::TicksPerMinute + Second * ETimespan::TicksPerSecond
		+ Millisecond * ETimespan::TicksPerMillisecond;
}

FDateTime FDateTime::Now() { return FDateTime(FPlatformTime::LocalTicks()); }

FDateTime FDateTime::UtcNow() { return FDateTime(FPlatformTime::UtcTicks()); }

// Reverses the constructor with integer arithmetic alone. For 1 March 2024, day 738945, Days is
// 739251, Era 5, DayOfEra 8766, YearOfEra 24 and DayOfYear 0, which gives day 1, month 3 and year
// 24 + 2000.
void FDateTime::GetDate(int32& OutYear, int32& OutMonth, int32& OutDay) const
{
	// The calculation uses years that start in March, so that the leap day is their last day.
	const int64 Days = GetDate().Ticks / ETimespan::TicksPerDay + 306;
	// An era is 400 years, or 146097 days, after which the leap years repeat. Division rounds
	// towards zero, so negative days are first moved down to keep DayOfEra from 0 to 146096.
	const int64 Era = (Days >= 0 ? Days : Days - 146096) / 146097;
	const int64 DayOfEra = Days - Era * 146097;
	// Takes out the leap days passed so far, so that a division by 365 finds the year even on the
	// last day of a leap year.
	const int64 YearOfEra = (DayOfEra - DayOfEra / 1460 + DayOfEra / 36524 - DayOfEra / 146096) / 365;
	const int64 DayOfYear = DayOfEra - (365 * YearOfEra + YearOfEra / 4 - YearOfEra / 100);
	// From March on, month lengths repeat in groups of five months with 153 days, so a linear
	// formula replaces a table. The next line uses its inverse to find the first day of the month.
	const int64 MonthFromMarch = (5 * DayOfYear + 2) / 153;
	OutDay = static_cast<int32>(DayOfYear - (153 * MonthFromMarch + 2) / 5 + 1);
	OutMonth = static_cast<int32>(MonthFromMarch < 10 ? MonthFromMarch + 3 : MonthFromMarch - 9);
	// January and February end a year that began in the March before, so they belong to the next
	// calendar year.
	OutYear = static_cast<int32>(YearOfEra + Era * 400 + (OutMonth <= 2));
}

int32 FDateTime::GetYear() const
{
	int32 Year, Month, Day;
	GetDate(Year, Month, Day);
	return Year;
}

int32 FDateTime::GetMonth() const
{
	int32 Year, Month, Day;
	GetDate(Year, Month, Day);
	return Month;
}

int32 FDateTime::GetDay() const
{
	int32 Year, Month, Day;
	GetDate(Year, Month, Day);
	return Day;
}

int32 FDateTime::GetDayOfYear() const
{
	int32 Year, Month, Day;
	GetDate(Year, Month, Day);
	// Counts from 1: for 1 March 2024 it is 59 + 1 + 1 = 61.
	return DaysBeforeMonth[Month - 1] + (Month > 2 && IsLeapYear(Year)) + Day;
}

// Gives 0 for a month outside 1 to 12. Validate relies on this, since no day can then be in range
// and it needs no check of the month itself.
int32 FDateTime::DaysInMonth(int32 Year, int32 Month)
{
	return Month < 1 || Month > 12 ? 0 : DaysBeforeMonth[Month] - DaysBeforeMonth[Month - 1] + (Month == 2 && IsLeapYear(Year));
}

bool FDateTime::Validate(int32 Year, int32 Month, int32 Day, int32 Hour, int32 Minute, int32 Second, int32 Millisecond)
{
	return Year >= 1 && Year <= 9999 && Day >= 1 && Day <= DaysInMonth(Year, Month) && Hour >= 0 && Hour <= 23 && Minute >= 0 && Minute <= 59 && Second >= 0
		&& Second <= 59 && Millisecond >= 0 && Millisecond <= 999;
}

FString FDateTime::ToString() const { return ToString(TEXT("%Y.%m.%d-%H.%M.%S")); }

FString FDateTime::ToString(const TCHAR* Format) const
{
	int32 Year, Month, Day;
	GetDate(Year, Month, Day);
	FString Result;
	for (; *Format; ++Format)
	{
		// A percent sign at the very end is copied as text. Otherwise the switch would step onto
		// the terminator and the loop would run past it.
		if (*Format != u'%' || !Format[1])
		{
			Result.AppendChar(*Format);
			continue;
		}
		switch (*++Format)
		{
		case u'a': Result += IsMorning() ? TEXT("am") : TEXT("pm"); break;
		case u'A': Result += IsMorning() ? TEXT("AM") : TEXT("PM"); break;
		case u'b': Result += MonthNames[Month - 1]; break;
		case u'd': Result.Appendf(TEXT("%02i"), Day); break;
		case u'D': Result.Appendf(TEXT("%03i"), GetDayOfYear()); break;
		case u'm': Result.Appendf(TEXT("%02i"), Month); break;
		case u'y': Result.Appendf(TEXT("%02i"), Year % 100); break;
		case u'Y': Result.Appendf(TEXT("%04i"), Year); break;
		case u'h': Result.Appendf(TEXT("%02i"), GetHour12()); break;
		case u'H': Result.Appendf(TEXT("%02i"), GetHour()); break;
		case u'M': Result.Appendf(TEXT("%02i"), GetMinute()); break;
		case u'S': Result.Appendf(TEXT("%02i"), GetSecond()); break;
		case u's': Result.Appendf(TEXT("%03i"), GetMillisecond()); break;
		case u'x': Result += DayNames[static_cast<int32>(GetDayOfWeek())]; break;
		// An unknown code is written without its percent sign, so "%%" gives a single one.
		default: Result.AppendChar(*Format);
		}
	}
	return Result;
}

// The "Z" is added without any conversion, so the result is right for a value that is already in
// UTC.
FString FDateTime::ToIso8601() const { return ToString(TEXT("%Y-%m-%dT%H:%M:%S.%sZ")); }

// Reads the form that ToString writes by default, with an optional fraction of a second.
// OutDateTime keeps its value on failure.
bool FDateTime::Parse(const FString& Text, FDateTime& OutDateTime)
{
	FTextScanner Scanner{ FStringView(Text) };
	const int32 Year = Scanner.Number(4, 4);
	Scanner.Expect(u'.');
	const int32 Month = Scanner.Number(1, 2);
	Scanner.Expect(u'.');
	const int32 Day = Scanner.Number(1, 2);
	Scanner.Expect(u'-');
	const int32 Hour = Scanner.Number(1, 2);
	Scanner.Expect(u'.');
	const int32 Minute = Scanner.Number(1, 2);
	Scanner.Expect(u'.');
	const int32 Second = Scanner.Number(1, 2);
	// Digits beyond milliseconds are cut off: ".1239" gives 123.
	const int32 Millisecond = Scanner.Try(u'.') ? static_cast<int32>(Scanner.Fraction(1000)) : 0;
	if (!Scanner.IsGood() || !Scanner.IsAtEnd() || !Validate(Year, Month, Day, Hour, Minute, Second, Millisecond))
	{
		return false;
	}
	OutDateTime = FDateTime(Year, Month, Day, Hour, Minute, Second, Millisecond);
	return true;
}

bool FDateTime::ParseIso8601(const TCHAR* Text, FDateTime& OutDateTime)
{
	FTextScanner Scanner{ FStringView(Text) };
	const int32 Year = Scanner.Number(4, 4);
	Scanner.Expect(u'-');
	const int32 Month = Scanner.Number(2, 2);
	Scanner.Expect(u'-');
	const int32 Day = Scanner.Number(2, 2);

	int32 Hour = 0, Minute = 0, Second = 0;
	int64 Fraction = 0;
	int32 ZoneMinutes = 0;
	// A date with no time means midnight. If a time follows, its seconds, fraction and zone may
	// each be left out.
	if (Scanner.Try(u'T') || Scanner.Try(u' '))
	{
		Hour = Scanner.Number(2, 2);
		Scanner.Expect(u':');
		Minute = Scanner.Number(2, 2);
		if (Scanner.Try(u':'))
		{
			Second = Scanner.Number(2, 2);
			Fraction = Scanner.Try(u'.') ? Scanner.Fraction(ETimespan::TicksPerSecond) : 0;
		}
		// With neither "Z" nor an offset the time is taken as UTC, because ZoneMinutes stays 0.
		if (!Scanner.Try(u'Z') && !Scanner.IsAtEnd())
		{
			const bool bWest = Scanner.Try(u'-');
			if (!bWest)
			{
				Scanner.Expect(u'+');
			}
			ZoneMinutes = Scanner.Number(2, 2) * 60;
			// The colon is optional, so "+05:30" and "+0530" both give 330 minutes.
			Scanner.Try(u':');
			ZoneMinutes += Scanner.Number(2, 2);
			ZoneMinutes = bWest ? -ZoneMinutes : ZoneMinutes;
		}
	}
	if (!Scanner.IsGood() || !Scanner.IsAtEnd() || !Validate(Year, Month, Day, Hour, Minute, Second, 0))
	{
		return false;
	}
	// The offset is subtracted to reach UTC: 12:00+02:00 becomes 10:00. The fraction is added as
	// ticks, because the constructor takes nothing finer than milliseconds.
	OutDateTime = FDateTime(Year, Month, Day, Hour, Minute, Second) + FTimespan(Fraction) - FTimespan(ZoneMinutes * ETimespan::TicksPerMinute);
	return true;
}

namespace
{
	/** Removes the characters of one value from the start of a property's text. The value may be in quotes. */
	FString TakeToken(const TCHAR*& Buffer)
	{
		const TCHAR* At = Buffer;
		const bool bQuoted = *At == u'"';
		At += bQuoted;
		const TCHAR* Begin = At;
		// Without quotes a value ends at a comma, a closing parenthesis or a line break. These
		// stay in Buffer for the caller, while a closing quote is skipped below.
		while (*At && (bQuoted ? *At != u'"' : *At != u',' && *At != u')' && *At != u'\r' && *At != u'\n'))
		{
			++At;
		}
		const FString Token(static_cast<int32>(At - Begin), Begin);
		Buffer = At + (bQuoted && *At == u'"');
		return Token.TrimStartAndEnd();
	}
}

bool FDateTime::ExportTextItem(FString& ValueStr, FDateTime const& DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	// The readable form has only milliseconds, so a more precise value is written as ticks.
	if (Ticks % ETimespan::TicksPerMillisecond)
	{
		// ImportTextItem recognises this form as a whole number with no point.
		ValueStr += LexToString(Ticks);
	}
	else
	{
		ValueStr += ToString(GetMillisecond() ? TEXT("%Y.%m.%d-%H.%M.%S.%s") : TEXT("%Y.%m.%d-%H.%M.%S"));
	}
	return true;
}

// Works on a copy of the position and on a separate Value, so a failed import changes neither
// Buffer nor this date.
bool FDateTime::ImportTextItem(const TCHAR*& Buffer, int32 PortFlags, UObject* Parent, FOutputDevice* ErrorText)
{
	const TCHAR* At = Buffer;
	const FString Token = TakeToken(At);
	FDateTime Value;
	// A text with a point is left to the parsers, as it may be a date.
	if (Token.IsNumeric() && !Token.Contains(TEXT(".")))
	{
		Value.Ticks = FCString::Atoi64(*Token);
	}
	else if (!Parse(Token, Value) && !ParseIso8601(*Token, Value))
	{
		return false;
	}
	*this = Value;
	Buffer = At;
	return true;
}

bool FDateTime::Serialize(FArchive& Ar)
{
	Ar << *this;
	return true;
}

FArchive& operator<<(FArchive& Ar, FDateTime& DateTime) { return Ar << DateTime.Ticks; }

// The days appear only if there are any. The fraction has three digits, so finer ticks are lost
// here.
FString FTimespan::ToString() const { return GetDays() ? ToString(TEXT("%d.%h:%m:%s.%f")) : ToString(TEXT("%h:%m:%s.%f")); }

FString FTimespan::ToString(const TCHAR* Format) const
{
	// The sign is written once in front, and zero gets a plus. The parts therefore drop their own
	// signs.
	const auto Magnitude = [](int32 Part) { return Part < 0 ? -Part : Part; };
	FString Result(Ticks < 0 ? TEXT("-") : TEXT("+"));
	for (; *Format; ++Format)
	{
		if (*Format != u'%' || !Format[1])
		{
			Result.AppendChar(*Format);
			continue;
		}
		switch (*++Format)
		{
		case u'd': Result.Appendf(TEXT("%i"), Magnitude(GetDays())); break;
		case u'D': Result.Appendf(TEXT("%08i"), Magnitude(GetDays())); break;
		case u'h': Result.Appendf(TEXT("%02i"), Magnitude(GetHours())); break;
		case u'm': Result.Appendf(TEXT("%02i"), Magnitude(GetMinutes())); break;
		case u's': Result.Appendf(TEXT("%02i"), Magnitude(GetSeconds())); break;
		case u'f': Result.Appendf(TEXT("%03i"), Magnitude(GetFractionMilli())); break;
		case u'u': Result.Appendf(TEXT("%06i"), Magnitude(GetFractionMicro())); break;
		case u't': Result.Appendf(TEXT("%07i"), Magnitude(GetFractionTicks())); break;
		case u'n': Result.Appendf(TEXT("%09i"), Magnitude(GetFractionNano())); break;
		default: Result.AppendChar(*Format);
		}
	}
	return Result;
}

bool FTimespan::Parse(const FString& Text, FTimespan& OutTimespan)
{
	FTextScanner Scanner{ FStringView(Text) };
	const bool bNegative = Scanner.Try(u'-');
	if (!bNegative)
	{
		Scanner.Try(u'+');
	}
	int32 Days = 0;
	// The first number may be hours or days; the character behind it decides. In "1.02:03:04" a
	// point follows, so 1 moves to Days and 2 becomes Hours. That is why up to 8 digits are read
	// here and the limit of 23 hours is checked later.
	int32 Hours = Scanner.Number(1, 8);
	if (Scanner.Try(u'.'))
	{
		Days = Hours;
		Hours = Scanner.Number(1, 2);
	}
	Scanner.Expect(u':');
	const int32 Minutes = Scanner.Number(1, 2);
	Scanner.Expect(u':');
	const int32 Seconds = Scanner.Number(1, 2);
	const int64 Fraction = Scanner.Try(u'.') ? Scanner.Fraction(ETimespan::TicksPerSecond) : 0;
	if (!Scanner.IsGood() || !Scanner.IsAtEnd() || Days > 10675199 || Hours > 23 || Minutes > 59 || Seconds > 59)
	{
		return false;
	}
	const FTimespan Magnitude = FTimespan(Days, Hours, Minutes, Seconds) + FTimespan(Fraction);
	OutTimespan = bNegative ? -Magnitude : Magnitude;
	return true;
}

bool FTimespan::ExportTextItem(FString& ValueStr, FTimespan const& DefaultValue, UObject* Parent, int32 PortFlags, UObject* ExportRootScope) const
{
	// Seven digits of fraction keep single ticks, which ToString without a format would drop.
	ValueStr += ToString(GetDays() ? TEXT("%d.%h:%m:%s.%t") : TEXT("%h:%m:%s.%t"));
	return true;
}

bool FTimespan::ImportTextItem(const TCHAR*& Buffer, int32 PortFlags, UObject* Parent, FOutputDevice* ErrorText)
{
	const TCHAR* At = Buffer;
	// Parse writes to this span only when it succeeds, so a failure leaves both the value and
	// Buffer as they were.
	if (!Parse(TakeToken(At), *this))
	{
		return false;
	}
	Buffer = At;
	return true;
}

bool FTimespan::Serialize(FArchive& Ar)
{
	Ar << *this;
	return true;
}

FArchive& operator<<(FArchive& Ar, FTimespan& Timespan) { return Ar << Timespan.Ticks; }
