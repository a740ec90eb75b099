// What actors cost: to come, to be there, to tick. Beside it, objects of plain C++ with as many parts.

#include "BenchmarkActors.h"
#include "Engine/Engine.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "GameFramework/WorldSettings.h"
#include "LaunchEngineLoop.h"
#include "TimerManager.h"

#include <benchmark/benchmark.h>
#include <memory>
#include <vector>

namespace
{
	constexpr int32 NumActors = 100'000;

	/** A world that plays, without a game. */
	class FPlainWorld
	{
	public:
		// Play begins through the world settings, because there is no game mode to start it.
		// InitializeActorsForPlay has to come first. Actors that Fill spawns afterwards begin play
		// as they spawn, so that cost belongs to the spawn.
		FPlainWorld()
		{
			World = UWorld::CreateWorld(EWorldType::Game, false);
			World->InitializeActorsForPlay(FURL());
			World->GetWorldSettings()->NotifyBeginPlay();
		}

		~FPlainWorld()
		{
			// The false matches the one given to CreateWorld: the engine was not told of this
			// world, so it is not told of its end either.
			World->DestroyWorld(false);
			// Destroying the world does not free its objects. Collecting here keeps 100,000 dead
			// actors out of the next measurement.
			CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		}

		template<class ActorType> void Fill(int32 Num)
		{
			for (int32 Index = 0; Index < Num; ++Index)
			{
				// Rows of 300 actors, 800 units apart, so that none overlap. Index 301 gives
				// column 1 and row 1, which is (800, 800, 0). The division is done on integers
				// before the multiplication.
				World->SpawnActor<ActorType>(FVector(Index % 300 * 800.0, Index / 300 * 800.0, 0.0), FRotator::ZeroRotator);
			}
		}

		UWorld* World;
	};

	struct FPlainPart
	{
		FTransform ToWorld, Relative;
		FPlainPart* Parent = nullptr;
		FString Name;
		virtual ~FPlainPart() = default;
	};

	struct FPlainActor
	{
		std::vector<std::unique_ptr<FPlainPart>> Parts;
		float Progress = 0.f;
		virtual void Tick(float DeltaSeconds) { Progress += DeltaSeconds; }
		virtual ~FPlainActor() = default;
	};

	std::vector<std::unique_ptr<FPlainActor>> MakePlain()
	{
		std::vector<std::unique_ptr<FPlainActor>> Result;
		for (int32 Index = 0; Index < NumActors; ++Index)
		{
			Result.push_back(std::make_unique<FPlainActor>());
			for (int32 Part = 0; Part < 3; ++Part)
			{
				Result.back()->Parts.push_back(std::make_unique<FPlainPart>());
				// The text is long enough to need its own heap block, so each part costs two
				// allocations, as a named object would not come free either.
				Result.back()->Parts.back()->Name = TEXT("Part");
			}
		}
		return Result;
	}

	void SpawnPlain(benchmark::State& State)
	{
		for (auto _ : State)
		{
			// The temporary dies at the end of this statement, so the time includes freeing all
			// objects. Spawn leaves its teardown out.
			benchmark::DoNotOptimize(MakePlain());
		}
	}

	void Spawn(benchmark::State& State)
	{
		for (auto _ : State)
		{
			// Building and destroying the world stay outside the clock. The pointer makes that
			// possible: reset runs the destructor while timing is paused, not at the end of the
			// scope.
			State.PauseTiming();
			auto World = std::make_unique<FPlainWorld>();
			State.ResumeTiming();
			World->Fill<ABenchmarkBuilding>(NumActors);
			State.PauseTiming();
			World.reset();
			State.ResumeTiming();
		}
	}

	void EmptyFrame(benchmark::State& State)
	{
		FPlainWorld World;
		World.Fill<ABenchmarkBuilding>(NumActors);
		for (auto _ : State)
		{
			World.World->Tick(LEVELTICK_All, 0.01f);
		}
	}

	void TickPlain(benchmark::State& State)
	{
		const auto Actors = MakePlain();
		for (auto _ : State)
		{
			for (const auto& Actor : Actors)
			{
				Actor->Tick(0.01f);
			}
		}
	}

	void TickEverybody(benchmark::State& State)
	{
		FPlainWorld World;
		World.Fill<ABenchmarkMachine>(NumActors);
		for (auto _ : State)
		{
			World.World->Tick(LEVELTICK_All, 0.01f);
		}
	}

	void WalkOverAll(benchmark::State& State)
	{
		FPlainWorld World;
		World.Fill<ABenchmarkBuilding>(NumActors);
		for (auto _ : State)
		{
			int32 Count = 0;
			for (TActorIterator<ABenchmarkBuilding> It(World.World); It; ++It)
			{
				++Count;
			}
			// Without a use of the count, the compiler could drop the loop.
			benchmark::DoNotOptimize(Count);
		}
	}

	void TenThousandTimers(benchmark::State& State)
	{
		FTimerManager Manager;
		std::vector<FTimerHandle> Handles(10'000);
		int64 NumCalls = 0;
		for (size_t Index = 0; Index < Handles.size(); ++Index)
		{
			// The periods run from 1 s to 1.9999 s in steps of 0.0001 s, so the timers do not all
			// fall due together.
			Manager.SetTimer(Handles[Index], [&NumCalls] { ++NumCalls; }, 1.f + Index * 0.0001f, true);
		}
		for (auto _ : State)
		{
			Manager.Tick(0.01f);
		}
		benchmark::DoNotOptimize(NumCalls);
	}
}

BENCHMARK(SpawnPlain)->Unit(benchmark::kMillisecond);
// The count is fixed because the library chooses it by timed work alone, and the untimed setup
// would be repeated just as often.
BENCHMARK(Spawn)->Unit(benchmark::kMillisecond)->Iterations(2);
BENCHMARK(EmptyFrame)->Unit(benchmark::kMicrosecond);
BENCHMARK(TickPlain)->Unit(benchmark::kMicrosecond);
BENCHMARK(TickEverybody)->Unit(benchmark::kMicrosecond);
BENCHMARK(WalkOverAll)->Unit(benchmark::kMicrosecond);
BENCHMARK(TenThousandTimers)->Unit(benchmark::kMicrosecond);
