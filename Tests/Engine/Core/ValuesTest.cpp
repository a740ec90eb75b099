/*
 * Checks the small value types and text readers of the core against known results: dates, GUIDs,
 * checksums, Base64, command lines, expressions, variants, versions, frame times and string
 * builders. Where a type has a text form, the usual path is to write it, compare it with a fixed
 * string, read it back and compare the values. Malformed input must be refused through the return
 * value. Two tests change state of the whole process, the time source and the project version, and
 * put it back before they end.
 */
#include "CoreMinimal.h"

#include "Containers/StringConv.h"
#include "HAL/TimeSource.h"
#include "Math/BasicMathExpressionEvaluator.h"
#include "Misc/Base64.h"
#include "Misc/Crc.h"
#include "Misc/DateTime.h"
#include "Misc/DefaultValueHelper.h"
#include "Misc/EngineVersion.h"
#include "Misc/FrameRate.h"
#include "Misc/Guid.h"
#include "Misc/NetworkVersion.h"
#include "Misc/Parse.h"
#include "Misc/SecureHash.h"
#include "Misc/StringBuilder.h"
#include "Misc/StringFormatArg.h"
#include "Misc/Variant.h"

#include <gtest/gtest.h>

#include <chrono>

TEST(DateTime, AgreesWithTheCalendar)
{
	// Every day of a thousand years, against the standard library.
	const std::chrono::sys_days First = std::chrono::year(1600) / 1 / 1;
	FDateTime Date(1600, 1, 1);
	// From 1600 to 2599 there are 250 years divisible by four, less the seven centuries not
	// divisible by 400, so 243 leap days and 365,243 days in all. Date moves by adding a day each
	// time, which tests the addition along with the conversion.
	for (int32 Index = 0; Index < 365243; ++Index, Date += FTimespan(1, 0, 0, 0))
	{
		const std::chrono::year_month_day Expected(First + std::chrono::days(Index));
		int32 Year, Month, Day;
		Date.GetDate(Year, Month, Day);
		// ASSERT ends the test at the first wrong day; EXPECT could report hundreds of thousands
		// of failures.
		ASSERT_EQ(Year, int32(Expected.year()));
		ASSERT_EQ(Month, int32(unsigned(Expected.month())));
		ASSERT_EQ(Day, int32(unsigned(Expected.day())));
		ASSERT_EQ(FDateTime(Year, Month, Day), Date);
		// The ISO encoding counts Monday as 1 and Sunday as 7, while GetDayOfWeek starts with
		// Monday as 0.
		ASSERT_EQ(static_cast<int32>(Date.GetDayOfWeek()), int32(std::chrono::weekday(First + std::chrono::days(Index)).iso_encoding()) - 1);
	}
	// Ticks count from the first day of year 1, Unix timestamps from 1970.
	EXPECT_EQ(FDateTime(1, 1, 1).GetTicks(), 0);
	EXPECT_EQ(FDateTime(1970, 1, 1).ToUnixTimestamp(), 0);
	EXPECT_EQ(FDateTime::FromUnixTimestamp(1700000000), FDateTime(2023, 11, 14, 22, 13, 20));
	EXPECT_EQ(FDateTime(2024, 12, 31).GetDayOfYear(), 366);
	EXPECT_EQ(FDateTime::MaxValue().GetYear(), 9999);
	EXPECT_FALSE(FDateTime::Validate(2023, 2, 29, 0, 0, 0, 0));
}

TEST(DateTime, ReadsWhatItWrites)
{
	const FDateTime Date(1994, 11, 6, 8, 49, 37, 5);
	FDateTime Read;
	EXPECT_EQ(Date.ToString(), TEXT("1994.11.06-08.49.37"));
	EXPECT_TRUE(FDateTime::Parse(Date.ToString(), Read));
	// ToString has no milliseconds, so the five that were lost are added before comparing. The ISO
	// form below keeps them.
	EXPECT_EQ(Read + FTimespan::FromMilliseconds(5), Date);
	EXPECT_EQ(Date.ToIso8601(), TEXT("1994-11-06T08:49:37.005Z"));
	EXPECT_TRUE(FDateTime::ParseIso8601(*Date.ToIso8601(), Read));
	EXPECT_EQ(Read, Date);
	// An offset is taken off to get UTC: 10:49 at +02:00 is 08:49.
	EXPECT_TRUE(FDateTime::ParseIso8601(TEXT("1994-11-06T10:49:37.005+02:00"), Read));
	EXPECT_EQ(Read, Date);
	// Fields out of range, a day the month does not have and trailing characters are refused, not
	// corrected. The ISO reader must also refuse the dotted forms.
	for (const TCHAR* Bad : { TEXT(""), TEXT("1994"), TEXT("1994.13.06-08.49.37"), TEXT("1994.11.06-08.49.37x"), TEXT("1994.02.30-08.49.37") })
	{
		EXPECT_FALSE(FDateTime::Parse(Bad, Read)) << FTCHARToUTF8(Bad).Get();
		EXPECT_FALSE(FDateTime::ParseIso8601(Bad, Read));
	}

	// Three arguments are hours, minutes and seconds; four begin with days. Days are left out of
	// the text when there are none, and a single sign in front applies to all parts.
	struct
	{
		FTimespan Span;
		const TCHAR* Text;
	} const Spans[] = {
		{ FTimespan(1, 2, 3), TEXT("+01:02:03.000") },
		{ -(FTimespan(2, 1, 2, 3) + FTimespan::FromSeconds(0.25)), TEXT("-2.01:02:03.250") },
	};
	for (const auto& Case : Spans)
	{
		EXPECT_EQ(Case.Span.ToString(), Case.Text);
		FTimespan Span;
		EXPECT_TRUE(FTimespan::Parse(Case.Text, Span));
		EXPECT_EQ(Span, Case.Span);
	}
}

TEST(DateTime, ComesFromTheTimeSource)
{
	// The second argument is the distance of local time from UTC, so Now is one hour ahead of
	// UtcNow.
	FManualTimeSource Time(FDateTime(2001, 1, 1).GetTicks(), ETimespan::TicksPerHour);
	ITimeSource::Set(&Time);
	EXPECT_EQ(FDateTime::UtcNow(), FDateTime(2001, 1, 1));
	EXPECT_EQ(FDateTime::Now(), FDateTime(2001, 1, 1, 1));
	// Time lives on the stack, so it must be taken out before the test returns, or later calls
	// would use a dead object.
	ITimeSource::Set(nullptr);
	EXPECT_NE(FDateTime::UtcNow().GetYear(), 2001);
}

TEST(Guid, ReadsEveryFormItWrites)
{
	const FGuid Guid(0x01234567, 0x89abcdef, 0xfedcba98, 0x76543210);
	struct
	{
		EGuidFormats Format;
		const TCHAR* Text;
	} const Cases[] = {
		{ EGuidFormats::Digits, TEXT("0123456789ABCDEFFEDCBA9876543210") },
		{ EGuidFormats::DigitsLower, TEXT("0123456789abcdeffedcba9876543210") },
		{ EGuidFormats::DigitsWithHyphens, TEXT("01234567-89AB-CDEF-FEDC-BA9876543210") },
		{ EGuidFormats::DigitsWithHyphensLower, TEXT("01234567-89ab-cdef-fedc-ba9876543210") },
		{ EGuidFormats::DigitsWithHyphensInBraces, TEXT("{01234567-89AB-CDEF-FEDC-BA9876543210}") },
		{ EGuidFormats::DigitsWithHyphensInParentheses, TEXT("(01234567-89AB-CDEF-FEDC-BA9876543210)") },
		{ EGuidFormats::HexValuesInBraces, TEXT("{0x01234567,0x89AB,0xCDEF,{0xFE,0xDC,0xBA,0x98,0x76,0x54,0x32,0x10}}") },
		{ EGuidFormats::UniqueObjectGuid, TEXT("01234567-89ABCDEF-FEDCBA98-76543210") },
		{ EGuidFormats::Short, TEXT("ASNFZ4mrze_-3LqYdlQyEA") },
		{ EGuidFormats::Base36Encoded, TEXT("02LIJM8FO2JHPAIDGHPQRDNDS") },
	};
	for (const auto& Case : Cases)
	{
		const FString Text = Guid.ToString(Case.Format);
		// Equals respects case, which is all that separates Digits from DigitsLower. The Base36
		// form is checked by its length and by reading it back; 25 digits are needed, as 36^24 is
		// less than 2^128.
		EXPECT_TRUE(Case.Format == EGuidFormats::Base36Encoded ? Text.Len() == 25 : Text.Equals(Case.Text)) << FTCHARToUTF8(*Text).Get();
		FGuid Read;
		EXPECT_TRUE(FGuid::Parse(Text, Read));
		EXPECT_EQ(Read, Guid);

		// Inside a list, the reader has to find the end of the GUID by itself and move At to the
		// comma, whichever form it meets.
		const FString List = Text + TEXT(",X=1)");
		const TCHAR* At = *List;
		EXPECT_TRUE(Read.ImportTextItem(At, 0, nullptr, nullptr));
		EXPECT_EQ(FString(At), TEXT(",X=1)"));
	}
	// Among these are a digit beyond F and the short form with a slash where its alphabet has an
	// underscore. Read has to stay invalid after a failure.
	for (const TCHAR* Bad : { TEXT(""), TEXT("0123456789ABCDEFFEDCBA987654321G"), TEXT("ZZZZZZZZZZZZZZZZZZZZZZZZZ"), TEXT("ASNFZ4mrze/-3LqYdlQyEA") })
	{
		FGuid Read;
		EXPECT_FALSE(FGuid::Parse(Bad, Read));
		EXPECT_FALSE(Read.IsValid());
	}
	EXPECT_NE(FGuid::NewGuid(), FGuid::NewGuid());
}

TEST(Digests, GiveTheKnownSums)
{
	EXPECT_TRUE(FMD5::HashAnsiString(TEXT("abc")).Equals(TEXT("900150983cd24fb0d6963f7d28e17f72")));
	EXPECT_EQ(FCrc::MemCrc32("123456789", 9), 0xcbf43926u);
	// The sum of the first part is passed in as the start for the second, so data can be summed in
	// pieces with the same result as in one go.
	EXPECT_EQ(FCrc::MemCrc32("6789", 4, FCrc::MemCrc32("12345", 5)), 0xcbf43926u);
	EXPECT_EQ(FCrc::MemCrc_DEPRECATED("123456789", 9), 0xfc891918u);
	// Narrow and wide characters must give the same sum. The older hash below also ignores case.
	EXPECT_EQ(FCrc::StrCrc32("Name"), FCrc::StrCrc32(TEXT("Name")));
	EXPECT_EQ(FCrc::Strihash_DEPRECATED(TEXT("Name")), FCrc::Strihash_DEPRECATED(TEXT("nAME")));

	// One, two and three bytes cover each case of padding. "ö" takes two bytes in UTF-8, so the
	// last text has four bytes and ends in "==".
	struct
	{
		const TCHAR* Plain;
		const TCHAR* Encoded;
	} const Cases[] = { { TEXT(""), TEXT("") }, { TEXT("f"), TEXT("Zg==") }, { TEXT("fo"), TEXT("Zm8=") }, { TEXT("foo"), TEXT("Zm9v") },
		{ TEXT("ö?>"), TEXT("w7Y/Pg==") } };
	for (const auto& Case : Cases)
	{
		FString Decoded;
		EXPECT_TRUE(FBase64::Encode(FString(Case.Plain)).Equals(Case.Encoded));
		EXPECT_TRUE(FBase64::Decode(Case.Encoded, Decoded));
		EXPECT_EQ(Decoded, Case.Plain);
	}
	TArray<uint8> Bytes;
	// Padding may be left out at the end, but a lone character carries only six bits and cannot
	// make a byte.
	EXPECT_TRUE(FBase64::Decode(TEXT("Zg"), Bytes));
	for (const TCHAR* Bad : { TEXT("Z"), TEXT("Zg=a"), TEXT("Z==="), TEXT("Zm9 v") })
	{
		EXPECT_FALSE(FBase64::Decode(Bad, Bytes));
	}
}

TEST(Parse, ReadsCommandLines)
{
	// The order matters: "-ServerQueryPort=" comes before "-Port=", so a search that accepts the
	// end of a longer word would find the wrong number.
	const TCHAR* Line = TEXT("/Game/Map?listen -Server -ServerQueryPort=15777 -MultiHome=\"10.0.0.1, b\" -log Ratio=0.5,Next=x -Port=0x10 -Empty=");
	FString Text;
	int32 Number = 7;
	float Ratio = 0;
	EXPECT_TRUE(FParse::Value(Line, TEXT("port="), Number));
	EXPECT_EQ(Number, 16); // not that of "ServerQueryPort"
	EXPECT_TRUE(FParse::Value(Line, TEXT("MultiHome="), Text));
	EXPECT_EQ(Text, TEXT("10.0.0.1, b"));
	EXPECT_TRUE(FParse::Value(Line, TEXT("Ratio="), Ratio));
	EXPECT_EQ(Ratio, 0.5f);
	// With false as the last argument a comma no longer ends the value, which then runs on to the
	// next space.
	EXPECT_TRUE(FParse::Value(Line, TEXT("Ratio="), Text, false));
	EXPECT_EQ(Text, TEXT("0.5,Next=x"));
	// A key with nothing behind it counts as found and gives an empty string. A missing key
	// returns false and leaves the old value alone.
	EXPECT_TRUE(FParse::Value(Line, TEXT("Empty="), Text));
	EXPECT_TRUE(Text.IsEmpty());
	EXPECT_FALSE(FParse::Value(Line, TEXT("Missing="), Number));
	EXPECT_EQ(Number, 16);
	// Leading zeros do not make the number octal.
	EXPECT_TRUE(FParse::Value(TEXT("-Code=-0099"), TEXT("Code="), Number));
	EXPECT_EQ(Number, -99);
	EXPECT_TRUE(FParse::Param(Line, TEXT("server")));
	EXPECT_TRUE(FParse::Param(Line, TEXT("log")));
	// A switch has to match as a whole word, so the beginning of "ServerQueryPort" does not count.
	// "Ratio" fails as well, having no dash in front.
	EXPECT_FALSE(FParse::Param(Line, TEXT("ServerQuery")));
	EXPECT_FALSE(FParse::Param(Line, TEXT("Ratio")));

	const TCHAR* Words = TEXT("  stat \"a b\" key=\"c d\"  e\\\"f ");
	// "sta" is only the beginning of the word, so Words must not move. The calls after this depend
	// on one another, since each success moves Words on.
	EXPECT_FALSE(FParse::Command(&Words, TEXT("sta")));
	EXPECT_TRUE(FParse::Command(&Words, TEXT("STAT")));
	EXPECT_EQ(FParse::Token(Words, false), TEXT("a b"));
	// Quotes around a whole token are removed, but those that begin inside a word stay and only
	// protect the space.
	EXPECT_EQ(FParse::Token(Words, false), TEXT("key=\"c d\""));
	EXPECT_EQ(FParse::Token(Words, true), TEXT("e\\\"f"));
	EXPECT_FALSE(FParse::Token(Words, Text, false));

	// A bar separates lines except within quotes. The comment is dropped up to the line end
	// together with the bar in it, while the space before it stays.
	const TCHAR* Lines = TEXT("one|\"two|2\" // not|this\r\nthree");
	TArray<FString> Read;
	while (FParse::Line(&Lines, Text))
	{
		Read.Add(Text);
	}
	EXPECT_EQ(FString::Join(Read, TEXT("#")), TEXT("one#\"two|2\" #three"));

	EXPECT_TRUE(FDefaultValueHelper::ParseInt(TEXT(" -12 "), Number));
	EXPECT_EQ(Number, -12);
	EXPECT_FALSE(FDefaultValueHelper::ParseInt(TEXT("12a"), Number));
	EXPECT_FALSE(FDefaultValueHelper::ParseInt(TEXT(""), Number));
}

TEST(Parse, WorksOutExpressions)
{
	// Powers group from the right, so 2^3^2 is 2^9, and bind tighter than the sign, so -2^2 is -4.
	// The backtick is a square root: `16+1 is 4+1. "*=3" applies to the current value 10 passed
	// below and gives 30.
	struct
	{
		const TCHAR* Expression;
		double Expected;
	} const Good[] = {
		{ TEXT("2+3*4"), 14 },
		{ TEXT("(2+3)*-4"), -20 },
		{ TEXT(" 10 - 4 - 3 "), 3 },
		{ TEXT("2^3^2"), 512 },
		{ TEXT("-2^2"), -4 },
		{ TEXT("`16+1"), 5 },
		{ TEXT("7%4"), 3 },
		{ TEXT("*=3"), 30 },
		{ TEXT(".5"), 0.5 },
	};
	for (const auto& Case : Good)
	{
		const auto Result = FBasicMathExpressionEvaluator().Evaluate(Case.Expression, 10);
		ASSERT_TRUE(Result.IsValid()) << FTCHARToUTF8(Case.Expression).Get();
		EXPECT_EQ(Result.GetValue(), Case.Expected);
	}
	// Division by zero counts as an error, not as infinity. The million open parentheses must be
	// refused without exhausting the stack.
	for (const FString& Bad : { FString(TEXT("2+")), FString(TEXT("")), FString(TEXT("(1")), FString(TEXT("1)")), FString(TEXT("1/0")), FString(TEXT("x")),
			 FString(TEXT("1 2")), FString::ChrN(1000000, u'(') })
	{
		EXPECT_FALSE(FBasicMathExpressionEvaluator().Evaluate(*Bad).IsValid());
	}
}

TEST(Variant, GivesADefaultForTheWrongType)
{
	const FVariant Number(42);
	// The types are compared as bare numbers, so this fails if the enumeration is ever renumbered.
	EXPECT_EQ(static_cast<int32>(Number.GetType()), 14);
	EXPECT_EQ(Number.GetValue<int32>(), 42);
	// The stored integer is not converted: another type gives its default, 0, and not 42.
	EXPECT_EQ(Number.GetValue<float>(), 0.f);
	EXPECT_EQ(FVariant().GetValue<int32>(), 0);
	EXPECT_TRUE(FVariant().IsEmpty());
	EXPECT_EQ(static_cast<int32>(FVariant(true).GetType()), 2);
	EXPECT_EQ(static_cast<int32>(FVariant(1.f).GetType()), 10);
	EXPECT_EQ(FVariant(TEXT("text")).GetValue<FString>(), TEXT("text"));
	EXPECT_EQ(FVariant(FName(TEXT("A_1"))).GetValue<FName>(), FName(TEXT("A_1")));
	EXPECT_EQ(FVariant(FVector(1, 2, 3)).GetValue<FVector>(), FVector(1, 2, 3));
	EXPECT_TRUE(Number == FVariant(42));
	// The type takes part in the comparison, so a signed and an unsigned 42 differ.
	EXPECT_FALSE(Number == FVariant(42u));
	EXPECT_FALSE(Number == FVariant(43));
}

TEST(Versions, CompareAndRead)
{
	FEngineVersion Version;
	EXPECT_TRUE(FEngineVersion::Parse(TEXT("5.3.2-111022+++Game+Release"), Version));
	EXPECT_EQ(Version.GetChangelist(), 111022u);
	EXPECT_EQ(Version.ToString(), TEXT("5.3.2-111022+++Game+Release"));
	EVersionComponent Component;
	// Components are compared from the largest down: 5 equals 5, then 3 is less than 4, so Minor
	// decides and the patch number 2 is not reached.
	EXPECT_EQ(FEngineVersionBase::GetNewest(Version, FEngineVersionBase(5, 4), &Component), EVersionComparison::Second);
	EXPECT_EQ(Component, EVersionComponent::Minor);
	EXPECT_FALSE(FEngineVersion::Parse(TEXT("5.3"), Version));

	// Old is a copy, as the project version is replaced below and has to be put back for the rest
	// of the process.
	const FString Old = FNetworkVersion::GetProjectVersion();
	const uint32 Local = FNetworkVersion::GetLocalNetworkVersion();
	FNetworkVersion::SetProjectVersion(TEXT("other"));
	EXPECT_FALSE(FNetworkVersion::IsNetworkCompatible(Local, FNetworkVersion::GetLocalNetworkVersion()));
	FNetworkVersion::SetProjectVersion(*Old);
	EXPECT_TRUE(FNetworkVersion::IsNetworkCompatible(Local, FNetworkVersion::GetLocalNetworkVersion()));
}

// The fraction stays at or above zero and below one, and the frame number takes the carry: 10.75 +
// 0.5 is frame 11 and 0.25, while -0.25 is frame -1 and 0.75. These fractions are exact in binary,
// so they can be compared with ==.
TEST(FrameTime, CarriesItsParts)
{
	const FFrameTime Time(FFrameNumber(10), 0.75f);
	EXPECT_EQ(Time + FFrameTime(FFrameNumber(0), 0.5f), FFrameTime(FFrameNumber(11), 0.25f));
	EXPECT_EQ(FFrameTime(0) - FFrameTime(FFrameNumber(0), 0.25f), FFrameTime(FFrameNumber(-1), 0.75f));
	EXPECT_EQ(FFrameTime::FromDecimal(-0.25), FFrameTime(FFrameNumber(-1), 0.75f));
	EXPECT_LT(FFrameTime(10), Time);
	EXPECT_EQ(FFrameRate(30, 1).AsSeconds(FFrameTime(45)), 1.5);
}

TEST(StringBuilder, MovesToTheHeapWhenFull)
{
	// There is room for 8 characters inside. The first round writes five, "0,N_5", and the second
	// goes past the limit, so the move happens with text already in the builder.
	TStringBuilder<8> Builder;
	FString Expected;
	for (int32 Index = 0; Index < 100; ++Index)
	{
		Builder << Index << TEXT(",") << FName(TEXT("N_5"));
		Expected += FString::Printf(TEXT("%d,N_5"), Index);
	}
	EXPECT_EQ(FString(Builder.ToView()), Expected);
	// As in text patterns, a backtick keeps a placeholder literal, and those without an argument
	// stay as written.
	EXPECT_EQ(FString::Format(TEXT("{0} {1} `{0} {2} {a}"), { 1, TEXT("x") }), TEXT("1 x {0} {2} {a}"));
}
