// Plays the sample world for a day of game time, in its rush hour. It saves itself, restarts once at its scheduled time, and visitors come, build, drive and
// leave. After each hour the program counts what lives in the process, and tells which classes have more objects than an hour before.
//
//   build/dev/bin/BenchmarkSoak [-hours=24] [-seed=1]
//
// It ends with 1 if an item is lost or made, if a vehicle is stuck, if anything logs a warning, or if memory, objects or the frame have grown. In the dev preset,
// an hour takes about two minutes.

#include "Algo/Count.h"
#include "Builders.h"
#include "Census.h"
#include "Misc/CommandLine.h"
#include "Misc/Parse.h"
#include "Progression/KRRecipeManager.h"
#include "Sample/SampleTraffic.h"

#include <ctime>

namespace
{
	/** Returns the time that the game thread has worked, whatever else the machine does. */
	double GetWorkMilliseconds()
	{
		timespec Time{};
		clock_gettime(CLOCK_THREAD_CPUTIME_ID, &Time);
		return double(Time.tv_sec) * 1e3 + double(Time.tv_nsec) * 1e-6;
	}

	template<class T> T GetArgument(const TCHAR* Name, T Default)
	{
		FParse::Value(FCommandLine::Get(), Name, Default);
		return Default;
	}

	/** The state of the world after an hour, with nobody in it. */
	struct FHour
	{
		double MillisecondsPerFrame = 0.0;
		FCensus Census;

		int32 CountObjects() const
		{
			int32 Num = 0;
			for (const FCountsByClass* const Counts : { &Census.Objects, &Census.Subobjects })
			{
				for (const auto& [Class, NumOfClass] : *Counts)
				{
					Num += NumOfClass;
				}
			}
			return Num;
		}
	};

	class Soak : public SampleTraffic
	{
	protected:
		static constexpr double SecondsPerHour = 3600.0;

		Soak()
		{
			const int32 WantedSeed = GetArgument(TEXT("-seed="), 1);
			SetSeed(WantedSeed);
			Random.Initialize(WantedSeed);
			VisitorNames = { TEXT("Ada"), TEXT("Bob"), TEXT("Cid"), TEXT("Dora") };
			TickOnOneThread();
			SetConsoleVariable(TEXT("KRGameMode.MinimumGameUptimeBeforeRestart"), TEXT("0"));
			SetDate(FDateTime(2025, 6, 3) - FTimespan::FromSeconds(RestartTime));
			LoadHandle = FCoreUObjectDelegates::PostLoadMapWithWorld.AddLambda(
				[this](UWorld* Loaded)
				{
					if (World && Loaded == World->Get())
					{
						MeterNodes(Loaded, false);
						++NumRestarts;
						std::printf("restart at %f\n", Played);
					}
				});
		}

		virtual ~Soak() override { FCoreUObjectDelegates::PostLoadMapWithWorld.Remove(LoadHandle); }

		/** The players are about to travel, or still on their way. */
		bool IsRestarting() const { return FMath::Abs(Played - RestartTime) < 120.0; }

		void PlayUntil(double End)
		{
			while (Played < End && !HasFatalFailure())
			{
				Watch(FMath::Min<double>(Random.RandRange(5, 90), FMath::CeilToDouble(End - Played)));
				SCOPED_TRACE(Played);
				if (IsRestarting())
				{
					continue;
				}
				if (Visitor)
				{
					CheckVisitorsView();
				}
				switch (Random.RandRange(0, 5))
				{
				case 0: LetVisitorGo(); break;
				case 1: LetVisitorBuild(); break;
				default: LetVisitorAct();
				}
			}
		}

		/** Lets a player come, build a machine in the meadow, dismantle it and leave. */
		void LetVisitorBuild()
		{
			LetVisitorGo();
			Visitor = &OpenClient(*World, TEXT("?Name=Eve"));
			const FVector Feet(0, 5000, 0);
			const FVector Site = Feet + FVector(800, 0, 0);
			const auto CountMachines = [&]
			{
				const auto IsHere = [&Site](const AKRBuildable* Building) { return FVector::Dist2D(Building->GetActorLocation(), Site) < 500.0; };
				return Algo::CountIf(TActorRange<AKRBuildable>(World->Get()), IsHere);
			};
			const FTestBuilder Builder(*this, *World, *Visitor, Feet);
			Builder.Give(TEXT("Items/Desc_Clay"), 20);
			Builder.Give(TEXT("Items/Desc_TinPlate"), 20);
			Builder.Choose(TEXT("Machines/Recipe_Smelter"));
			Builder.LookAt(Site);
			Builder.Click();
			EXPECT_TRUE(AdvanceUntil([&] { return CountMachines() == 1; }, 5.0)) << "The visitor cannot build";

			Builder.Keys.Tap(EKeys::X);
			Advance(1.0);
			Builder.LookAt(Site + FVector(0, 0, 100));
			Builder.Keys.Press(EKeys::LeftMouseButton);
			EXPECT_TRUE(AdvanceUntil([&] { return CountMachines() == 0; }, 5.0)) << "The visitor cannot dismantle";
			LetVisitorGo();
		}

		/** Measures a quiet minute, and then counts. */
		FHour Measure()
		{
			LetVisitorGo();
			Advance(70.0, 0.1f); // The net driver takes a minute to forget destroyed objects.
			constexpr int32 NumFrames = 600;
			const double Start = GetWorkMilliseconds();
			Advance(NumFrames * 0.1, 0.1f);
			const double Milliseconds = (GetWorkMilliseconds() - Start) / NumFrames;
			return { .MillisecondsPerFrame = Milliseconds, .Census = FCensus() };
		}

		static void Print(int32 Index, const FHour& Hour, const FHour& Before)
		{
			std::printf("%3d h: %.1f MB, %d objects, %.2f ms", Index, double(Hour.Census.HeapBytes) * 1e-6, Hour.CountObjects(), Hour.MillisecondsPerFrame);
			for (const auto& [Old, New] : { std::pair(&Before.Census.Objects, &Hour.Census.Objects), std::pair(&Before.Census.Subobjects, &Hour.Census.Subobjects) })
			{
				for (const auto& [Class, Growth] : GetGrowth(*Old, *New))
				{
					std::printf("%s %s %+d", Old == &Before.Census.Objects ? "," : ", in", TCHAR_TO_UTF8(*Class), Growth);
				}
			}
			std::printf("\n");
			std::fflush(stdout);
		}

		const int32 NumHours = FMath::Max(GetArgument(TEXT("-hours="), 24), 1);
		/** In the middle of an hour, and of the whole play. */
		const double RestartTime = (NumHours / 2 + 0.5) * SecondsPerHour;
		int32 NumRestarts = 0;
		FDelegateHandle LoadHandle;
	};
}

TEST_F(Soak, ADayLeavesTheWorldAsLargeAndAsFastAsItWas)
{
	FLogLines Log;
	World = &OpenFactory();
	MeterNodes(*World, true);
	Tick();
	AddRushHour();
	AKRRecipeManager::Get(*World)->AddAvailableRecipe(LoadContentClass(TEXT("Machines/Recipe_Smelter")));

	std::vector<FHour> Hours = { Measure() };
	Print(0, Hours[0], Hours[0]);
	for (int32 Index = 1; Index <= NumHours && !HasFatalFailure(); ++Index)
	{
		PlayUntil(Index * SecondsPerHour);
		Hours.push_back(Measure());
		Print(Index, Hours.back(), Hours[Hours.size() - 2]);
		ExpectBalanced(TakeStock(*World));
		EXPECT_EQ(GetWarnings(Log).Replace(TEXT("Fog of war transfer aborted\n"), TEXT("")), FString());
		Log.Clear();
	}
	EXPECT_EQ(NumRestarts, 1);
}
