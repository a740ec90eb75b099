/*
 * Checks log filtering, assertions and the clock by their visible effects. A capture device hooked
 * into GLog turns each line of two categories into text that the tests compare, and a counter
 * shows whether log arguments were evaluated at all. Verbosity and the time source belong to the
 * whole process, so the tests that change them put them back before they end.
 */
#include "CoreMinimal.h"

#include "CoreGlobals.h"
#include "HAL/PlatformTime.h"
#include "Logging/LogSuppressionInterface.h"
#include "Misc/DateTime.h"

#include <gtest/gtest.h>

#include <thread>

// Starts at Log and is compiled in up to Verbose, so Verbose lines can be switched on at run time
// while VeryVerbose ones cannot.
DEFINE_LOG_CATEGORY_STATIC(LogCoreTest, Log, Verbose);

namespace
{
	/** Keeps the lines of the test's category. */
	class FCapture final : public FOutputDevice
	{
	public:
		// Registration lasts as long as the object, so GLog keeps no pointer to a capture that has
		// left its scope.
		FCapture() { GLog->AddOutputDevice(this); }
		~FCapture() override { GLog->RemoveOutputDevice(this); }

		void Serialize(const TCHAR* V, ELogVerbosity::Type Verbosity, const FName& Category) override
		{
			// The ensure test logs nothing itself and relies on its report arriving under one of
			// these two categories.
			if (Category == LogCoreTest.GetCategoryName() || Category == LogCore.GetCategoryName())
			{
				Lines.Add(FString(ToString(Verbosity)) + TEXT(" ") + V);
			}
		}

		TArray<FString> Lines;
	};

	int32 NumEvaluations = 0;
	int32 Evaluate() { return ++NumEvaluations; }
}

TEST(Log, WritesDownToTheVerbosityThatIsWanted)
{
	FCapture Capture;
	NumEvaluations = 0;
	UE_LOG(LogCoreTest, Warning, TEXT("%d of %s"), Evaluate(), TEXT("two"));
	UE_LOG(LogCoreTest, Verbose, TEXT("%d"), Evaluate());
	UE_CLOG(false, LogCoreTest, Error, TEXT("%d"), Evaluate());
	EXPECT_EQ(Capture.Lines, TArray<FString>{ TEXT("Warning 1 of two") });
	EXPECT_EQ(NumEvaluations, 1) << "arguments of a line that nobody wants cost nothing";

	// The unknown LogNobody must not disturb the rest of the list. VeryVerbose is more than was
	// compiled in, so in effect only Verbose comes on.
	FLogSuppressionInterface::Get().ProcessCmdString(TEXT("LogCoreTest VeryVerbose, LogNobody Off"));
	UE_LOG(LogCoreTest, Verbose, TEXT("now"));
	UE_LOG(LogCoreTest, VeryVerbose, TEXT("not compiled in"));
	EXPECT_EQ(Capture.Lines.Last(), TEXT("Verbose now"));
	FLogSuppressionInterface::Get().ProcessCmdString(TEXT("reset"));
	EXPECT_TRUE(LogCoreTest.IsSuppressed(ELogVerbosity::Verbose));
}

TEST(Log, TakesLinesFromEveryThread)
{
	FCapture Capture;
	std::vector<std::thread> Threads;
	for (int32 Thread = 0; Thread < 8; ++Thread)
	{
		Threads.emplace_back(
			[Thread]
			{
				for (int32 Index = 0; Index < 200; ++Index)
				{
					UE_LOG(LogCoreTest, Log, TEXT("%d"), Thread);
				}
			});
	}
	for (std::thread& Thread : Threads)
	{
		Thread.join();
	}
	// 8 threads times 200 lines. Serialize appends without a lock, so the count also relies on
	// GLog handing over one line at a time.
	EXPECT_EQ(Capture.Lines.Num(), 1600);
}

TEST(Assertions, EnsureReportsOncePerPlaceAndGoesOn)
{
	static int32 NumReports = 0; // the place remembers it for the life of the process
	FCapture Capture;
	int32 NumPassed = 0;
	for (int32 Index = 0; Index < 3; ++Index)
	{
		// The macro yields the value of its condition: indices 0 and 2 fail, 1 passes, and only
		// index 0 is reported.
		NumPassed += ensureMsgf(Index == 1, TEXT("index %d"), Index);
	}
	EXPECT_EQ(NumPassed, 1);
	NumReports += Capture.Lines.Num();
	// The sum covers repeated runs in one process: the first adds 1 and later ones add 0.
	ASSERT_EQ(NumReports, DO_ENSURE ? 1 : 0);
	EXPECT_TRUE(Capture.Lines.IsEmpty() || Capture.Lines[0].Contains(TEXT("Index == 1: index 0")));

	int32 Value = 0;
	// The expression has a side effect that must happen even where checks are compiled out.
	verify(++Value == 1);
	EXPECT_EQ(Value, 1);
}

TEST(AssertionsDeathTest, CheckEndsTheProcessWithItsMessage)
{
	testing::GTEST_FLAG(death_test_style) = "threadsafe";
#if DO_CHECK
	EXPECT_DEATH(checkf(NumEvaluations < 0, TEXT("number %d"), 42), "NumEvaluations < 0: number 42");
#endif
	EXPECT_DEATH(UE_LOG(LogCoreTest, Fatal, TEXT("the end")), "LogCoreTest: Fatal: the end");
}

TEST(Time, ComesFromOneSource)
{
	const FDateTime Start(2024, 12, 24, 23, 59, 59);
	FManualTimeSource Source(Start.GetTicks(), ETimespan::TicksPerHour);
	ITimeSource::Set(&Source);
	const double Before = FPlatformTime::Seconds();
	Source.Advance(600);
	const double Passed = FPlatformTime::Seconds() - Before;
	const FDateTime Utc = FDateTime::UtcNow();
	const FDateTime Local = FDateTime::Now();
	// Source is a local, so it is uninstalled before it goes; the last check then reads the real
	// clock.
	ITimeSource::Set(nullptr);

	EXPECT_DOUBLE_EQ(Passed, 600);
	EXPECT_EQ(Utc.GetTicks(), (Start + FTimespan::FromSeconds(600)).GetTicks());
	// 23:59:59 plus 600 seconds is 00:09:59 UTC on the next day, and the offset of one hour makes
	// it 01:09:59.
	EXPECT_EQ(Local.GetHour(), 1);
	EXPECT_GT(FDateTime::UtcNow().GetYear(), 2024);
}
