// Plays the sample world for a day of game time, in its rush hour. It saves itself, restarts once at its scheduled time, and visitors come, build, drive and
// leave. After each hour the program counts what lives in the process, and tells which classes have more or fewer objects than an hour before.
// Then it restarts a new world eight times in a row.
//
//   build/dev/bin/BenchmarkSoak [-hours=24] [-seed=1]
//
// It ends with 1 if an item is lost or made, if a vehicle is stuck, if anything logs a warning, or if memory, objects or the frame have grown. On a machine with
// nothing else to do, an hour takes about a minute.

#include "Algo/Count.h"
#include "Builders.h"
#include "Census.h"
#include "KRGameMode.h"
#include "Misc/CommandLine.h"
#include "Misc/Parse.h"
#include "Progression/KRRecipeManager.h"
#include "Whole/Sample/SampleTraffic.h"

#include <ctime>
#include <numeric>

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

	int32 CountObjects(const FCensus& Census)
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

	struct FMeasurement
	{
		/** With one player in the world, whose own machine is included. */
		double MillisecondsPerFrame = 0.0;
		/** With nobody in it. */
		int32 NumObjects = 0;
		int64 HeapBytes = 0;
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
			// The server restarts at midnight, in the middle of the play.
			SetDate(FDateTime(2025, 6, 3) - FTimespan::FromHours(NumHours / 2 + 0.7));
			LoadHandle = FCoreUObjectDelegates::PostLoadMapWithWorld.AddLambda(
				[this](UWorld* Loaded)
				{
					if (World && Loaded == World->Get())
					{
						Ledger.Continue(Loaded);
						++NumRestarts;
						std::printf("       restart\n");
					}
				});
		}

		virtual ~Soak() override { FCoreUObjectDelegates::PostLoadMapWithWorld.Remove(LoadHandle); }

		void PlayUntil(double End)
		{
			while ((Played < End || IsAboutToRestart()) && !HasFatalFailure())
			{
				Watch(Random.RandRange(5, 90));
				SCOPED_TRACE(Played);
				if (IsAboutToRestart())
				{
					continue; // He who is there now will travel with the server.
				}
				if (Visitor)
				{
					EXPECT_TRUE(AdvanceUntil([this] { return Visitor->GetPlayer() && Visitor->GetPlayer()->GetPawn(); }, 30.0)) << "The visitor has no body";
					CheckVisitorsView();
				}
				switch (Random.RandRange(0, 5))
				{
				case 0: LetVisitorGo(); break;
				case 1: LetBuilderCome(); break;
				default: LetVisitorAct();
				}
			}
		}

		bool IsAboutToRestart() const
		{
			return World->Get()->GetAuthGameMode<AKRGameMode>()->GetNextSessionRestartTime() < FDateTime::Now() + FTimespan::FromMinutes(5);
		}

		/** Fills up all trucks and drone stations, because some of them never get fuel from the factory. */
		void Refuel()
		{
			TArray<UKRInventoryComponent*> Tanks;
			for (const AKRWheeledVehicle* const Truck : TActorRange<AKRWheeledVehicle>(World->Get()))
			{
				Tanks.Add(Truck->GetFuelInventory());
			}
			for (const AKRBuildableDroneStation* const Station : TActorRange<AKRBuildableDroneStation>(World->Get()))
			{
				Tanks.Add(Station->GetFuelInventory());
			}
			UClass* const Lignite = LoadContentClass(TEXT("Generators/Desc_Lignite"));
			for (UKRInventoryComponent* const Tank : Tanks)
			{
				Ledger.BookGift(Lignite, Tank->AddStack(FInventoryStack(100, Lignite), true));
			}
		}

		/** Lets another player come, build a machine in the meadow, dismantle it and leave. */
		void LetBuilderCome()
		{
			FTestWorld& Client = OpenClient(*World, TEXT("?Name=Eve"));
			const FVector Feet(0, 5000, 0);
			const FVector Site = Feet + FVector(800, 0, 0);
			const auto CountMachines = [&]
			{
				const auto IsHere = [&Site](const AKRBuildable* Building) { return FVector::Dist2D(Building->GetActorLocation(), Site) < 500.0; };
				return Algo::CountIf(TActorRange<AKRBuildable>(World->Get()), IsHere);
			};
			const FTestBuilder Builder(*this, *World, Client, Feet);
			for (const TCHAR* const Item : { TEXT("Items/Desc_Clay"), TEXT("Items/Desc_TinPlate") })
			{
				const int32 NumMissing = 20 - Builder.Count(Item);
				Builder.Give(Item, NumMissing);
				Ledger.BookGift(LoadContentClass(Item), NumMissing);
			}
			Builder.Choose(TEXT("Machines/Recipe_Smelter"));
			Builder.LookAt(Site);
			Builder.Click();
			EXPECT_TRUE(AdvanceUntil([&] { return CountMachines() == 1; }, 5.0)) << "The player cannot build";

			Builder.Keys.Tap(EKeys::X);
			Advance(1.0);
			Builder.LookAt(Site + FVector(0, 0, 100));
			Builder.Keys.Press(EKeys::LeftMouseButton);
			EXPECT_TRUE(AdvanceUntil([&] { return CountMachines() == 0; }, 5.0)) << "The player cannot dismantle";
			CloseWorld(Client);
		}

		/** Measures the world and prints what has changed since the last time. Keeps no more than it kept then, or memory would seem to grow. */
		void Measure(const std::string& When)
		{
			FMeasurement New;
			LetVisitorGo();
			FTestWorld& Client = OpenClient(*World, TEXT("?Name=Eve"));
			Advance(10.0, 0.1f);
			New.MillisecondsPerFrame = MeasureFrame();
			CloseWorld(Client);
			Advance(70.0, 0.1f); // The net driver takes a minute to forget destroyed objects.
			UKRSaveSession::WaitForBackgroundSave();
			CheckLog(When);

			const FCensus Census;
			New.NumObjects = CountObjects(Census);
			New.HeapBytes = Census.HeapBytes;
			std::printf("%10s: %.2f MB, %d objects, %.2f ms", When.c_str(), double(New.HeapBytes) * 1e-6, New.NumObjects, New.MillisecondsPerFrame);
			if (!Measurements.empty())
			{
				PrintGrowth(",", LastCensus.Objects, Census.Objects);
				PrintGrowth(", in", LastCensus.Subobjects, Census.Subobjects);
			}
			std::printf("\n");
			std::fflush(stdout);
			LastCensus = Census;
			Measurements.push_back(New);
		}

		void CheckLog(const std::string& When)
		{
			// A visitor may leave before he has all markers of the map.
			EXPECT_EQ(GetWarnings(Log).Replace(TEXT("Map marker transfer aborted\n"), TEXT("")), FString()) << "until " << When;
			Log.Clear();
		}

		/** Returns the mean frame of the fastest of several periods. Other programs disturb the others more. */
		double MeasureFrame()
		{
			constexpr int32 NumFrames = 100;
			double Fastest = DBL_MAX;
			for (int32 Period = 0; Period < 6; ++Period)
			{
				const double Start = GetWorkMilliseconds();
				Advance(NumFrames * 0.1, 0.1f);
				Fastest = FMath::Min(Fastest, (GetWorkMilliseconds() - Start) / NumFrames);
			}
			return Fastest;
		}

		static void PrintGrowth(const char* Separator, const FCountsByClass& Before, const FCountsByClass& After)
		{
			for (const auto& [Class, Growth] : GetGrowth(Before, After))
			{
				std::printf("%s %s %+d", Separator, TCHAR_TO_UTF8(*Class), Growth);
			}
		}

		/** Compares the last quarter of the play with the quarter before it. */
		void ExpectNoGrowth() const
		{
			const size_t Quarter = Measurements.size() / 4;
			const auto Expect = [&](double Tolerance, auto GetValue)
			{
				const auto Add = [&](double Sum, const FMeasurement& Hour) { return Sum + GetValue(Hour); };
				const double Last = std::accumulate(Measurements.end() - Quarter, Measurements.end(), 0.0, Add);
				const double Before = std::accumulate(Measurements.end() - 2 * Quarter, Measurements.end() - Quarter, 0.0, Add);
				return testing::AssertionResult(Last <= Before * (1.0 + Tolerance)) << Before / Quarter << " has become " << Last / Quarter;
			};
			EXPECT_TRUE(Expect(0.01, [](const FMeasurement& Hour) { return double(Hour.HeapBytes); }));
			EXPECT_TRUE(Expect(0.005, [](const FMeasurement& Hour) { return double(Hour.NumObjects); }));
			EXPECT_TRUE(Expect(0.25, [](const FMeasurement& Hour) { return Hour.MillisecondsPerFrame; }));
		}

		int64 GetNumPlatesGround() const { return Ledger.GetAccounts().Ground.FindRef(TEXT("Tin Plate")); }

		const int32 NumHours = FMath::Max(GetArgument(TEXT("-hours="), 24), 1);
		std::vector<FMeasurement> Measurements;
		FCensus LastCensus;
		FLogLines Log;
		int32 NumRestarts = 0;
		FDelegateHandle LoadHandle;
	};
}

TEST_F(Soak, ADayLeavesTheWorldAsLargeAndAsFastAsItWas)
{
	World = &OpenFactory();
	AddRushHour();
	AKRRecipeManager::Get(*World)->AddAvailableRecipe(LoadContentClass(TEXT("Machines/Recipe_Smelter")));

	Measure("0 h");
	Ledger.Open(*World);
	for (int32 Index = 1; Index <= NumHours && !HasFatalFailure(); ++Index)
	{
		const int64 NumGroundBefore = GetNumPlatesGround();
		Refuel();
		PlayUntil(Index * SecondsPerHour);
		Measure(std::to_string(Index) + " h");

		EXPECT_TRUE(Ledger.Balances(*World)) << "after " << Index << " h";
		EXPECT_GT(GetNumPlatesGround(), NumGroundBefore) << "The factory stands still";
	}
	EXPECT_EQ(NumRestarts, 1);
	if (NumHours >= 24) // The tables and buffers of a world take hours to get as large as they ever need to be.
	{
		ExpectNoGrowth();
	}
}

TEST_F(Soak, ARestartLeavesNothingOfTheLastSessionBehind)
{
	World = &OpenFactory();
	AddRushHour();
	Ledger.Open(*World);
	for (int32 Index = 1; Index <= 8 && !HasFailure(); ++Index)
	{
		SetDate(World->Get()->GetAuthGameMode<AKRGameMode>()->GetNextSessionRestartTime());
		ASSERT_TRUE(AdvanceUntil([&] { return NumRestarts == Index; }, 10.0));
		Measure("restart " + std::to_string(Index));
	}
	// The first restart loads classes that the new world did not need, and the second one makes their default objects.
	EXPECT_EQ(Measurements.back().NumObjects, Measurements[2].NumObjects);
	EXPECT_LT(double(Measurements.back().HeapBytes), double(Measurements[2].HeapBytes) * 1.05);
}
