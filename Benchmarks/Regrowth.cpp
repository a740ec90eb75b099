// One tick of the regrowth must cost the same in a small world and in a large one.

#include "BenchmarkGame.h"
#include "Inventory/KRItemPickup.h"
#include "Inventory/KRItemRegrowSubsystem.h"

#include <benchmark/benchmark.h>

namespace
{
	void RegrowthTick(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		UWorld* World = Game.GetWorld();
		UClass* PickupClass = LoadClass<AKRItemPickup>(nullptr, TEXT("/Game/Inventory/Pickup_ClayBank.Pickup_ClayBank_C"));
		for (int32 Index = 0; Index < State.range(0); ++Index)
		{
			// An emptied pickup compares the days at every visit.
			World->SpawnActor<AKRItemPickup>(PickupClass, FTransform(FVector(Index % 300, Index / 300, 0) * 100.0))->ClearPickup();
		}

		AKRItemRegrowSubsystem* Regrowth = AKRItemRegrowSubsystem::Get(World);
		for (auto _ : State)
		{
			Regrowth->Tick(1.f);
		}
	}
}

BENCHMARK(RegrowthTick)->Arg(1'000)->Arg(100'000);
