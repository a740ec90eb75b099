// What the factory tick adds to the work of the buildings, and how registering them grows with their number.

#include "Async/ParallelFor.h"
#include "BenchmarkGame.h"
#include "CountingBuilding.h"
#include "Factory/KRBuildableSubsystem.h"

#include <benchmark/benchmark.h>

namespace
{
	constexpr float SubStepLength = 0.05f;

	TArray<AKRBuildable*> SpawnBuildings(const FGame& Game, int64 Num)
	{
		AKRBuildableSubsystem* Subsystem = AKRBuildableSubsystem::Get(Game.GetWorld());
		TArray<AKRBuildable*> Buildings;
		for (int32 Index = 0; Index < Num; ++Index)
		{
			const FTransform Transform(FVector(Index % 300 * 800.0, Index / 300 * 800.0, 0.0));
			Buildings.Add(Subsystem->BeginSpawnBuildable(ACountingBuilding::StaticClass(), Transform));
			Buildings.Last()->FinishSpawning(Transform);
		}
		return Buildings;
	}

	/** The measure for SubStep, which may take at most twice as long. */
	void PlainParallelLoop(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		const TArray<AKRBuildable*> Buildings = SpawnBuildings(Game, State.range(0));
		for (auto _ : State)
		{
			ParallelFor(Buildings.Num(), [&Buildings](int32 Index) { Buildings[Index]->Factory_Tick(SubStepLength); });
		}
		State.SetItemsProcessed(State.iterations() * State.range(0));
	}
	BENCHMARK(PlainParallelLoop)->Arg(1'000)->Arg(100'000)->Iterations(300)->Unit(benchmark::kMicrosecond)->UseRealTime();

	void SubStep(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		SpawnBuildings(Game, State.range(0));
		AKRBuildableSubsystem* Subsystem = AKRBuildableSubsystem::Get(Game.GetWorld());
		Subsystem->TickFactoryActors(SubStepLength); // The first sub-step sorts the new buildings into units.
		for (auto _ : State)
		{
			Subsystem->TickFactoryActors(SubStepLength);
		}
		State.SetItemsProcessed(State.iterations() * State.range(0));
	}
	BENCHMARK(SubStep)->Arg(1'000)->Arg(100'000)->Iterations(300)->Unit(benchmark::kMicrosecond)->UseRealTime();

	/** The time for each building must stay about the same at every size. */
	void SpawnAndRemove(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		for (auto _ : State)
		{
			const TArray<AKRBuildable*> Buildings = SpawnBuildings(Game, State.range(0));
			AKRBuildableSubsystem::Get(Game.GetWorld())->TickFactoryActors(SubStepLength);
			for (AKRBuildable* Building : Buildings)
			{
				Building->Destroy();
			}
		}
		State.SetItemsProcessed(State.iterations() * State.range(0));
	}
	BENCHMARK(SpawnAndRemove)->Arg(1'000)->Arg(10'000)->Arg(100'000)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();
}
