// What a frame of the sweep costs that repaints the buildings after a colour slot has changed. It must not grow with their number.

#include "BenchmarkGame.h"
#include "Buildables/KRBuildable.h"
#include "Factory/KRBuildableSubsystem.h"

#include <benchmark/benchmark.h>

namespace
{
	AKRBuildableSubsystem& SpawnHouses(const FGame& Game, int64 Num)
	{
		UClass* const Class = LoadClass<AKRBuildable>(nullptr, TEXT("/Game/Buildables/Build_Stilthouse.Build_Stilthouse_C"));
		AKRBuildableSubsystem& Subsystem = *AKRBuildableSubsystem::Get(Game.GetWorld());
		for (int32 Index = 0; Index < Num; ++Index)
		{
			const FTransform Transform(FVector(Index % 300 * 1000.0, Index / 300 * 1000.0, 0.0));
			Subsystem.BeginSpawnBuildable(Class, Transform)->FinishSpawning(Transform);
		}
		return Subsystem;
	}

	/** The 60 measured frames repaint 9,000 buildings, so they all lie within one sweep. */
	void SweepFrame(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		AKRBuildableSubsystem& Subsystem = SpawnHouses(Game, State.range(0));
		Subsystem.SetColorSlot_Data(0, FFactoryCustomizationColorSlot());
		Subsystem.Tick(0.f); // This frame takes the snapshot.
		for (auto _ : State)
		{
			Subsystem.Tick(0.f);
		}
	}
	BENCHMARK(SweepFrame)->Arg(10'000)->Arg(100'000)->Iterations(60)->Unit(benchmark::kMicrosecond);

	void IdleFrame(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		AKRBuildableSubsystem& Subsystem = SpawnHouses(Game, State.range(0));
		for (auto _ : State)
		{
			Subsystem.Tick(0.f);
		}
	}
	BENCHMARK(IdleFrame)->Arg(10'000)->Arg(100'000)->Iterations(100'000);
}
