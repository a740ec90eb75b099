// One tick of the regrowth must cost the same in a small world and in a large one.

#include "Engine/World.h"
#include "Inventory/KRItemPickup.h"
#include "Inventory/KRItemRegrowSubsystem.h"
#include "LaunchEngineLoop.h"

#include <benchmark/benchmark.h>

namespace
{
	void RegrowthTick(benchmark::State& State)
	{
		static const int Started = GEngineLoop.PreInit(TEXT("Benchmarks"));
		benchmark::DoNotOptimize(Started);
		UWorld* World = UWorld::CreateWorld(EWorldType::Game, false);
		UClass* PickupClass = LoadClass<AKRItemPickup>(nullptr, TEXT("/Game/Inventory/Pickup_ClayBank.Pickup_ClayBank_C"));
		AKRItemRegrowSubsystem* Regrowth = World->SpawnActor<AKRItemRegrowSubsystem>();
		for (int32 Index = 0; Index < State.range(0); ++Index)
		{
			Regrowth->AddPickup(World->SpawnActor<AKRItemPickup>(PickupClass, FTransform(FVector(Index % 300, Index / 300, 0) * 100.0)));
		}

		for (auto _ : State)
		{
			Regrowth->Tick(1.f);
		}
		World->DestroyWorld(false);
	}
}

BENCHMARK(RegrowthTick)->Arg(1'000)->Arg(100'000);
