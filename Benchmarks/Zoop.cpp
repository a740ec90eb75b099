// What it costs to aim and validate a row of foundations above a floor of lightweight slabs.

#include "../Tests/Support/HologramFrame.h"
#include "BenchmarkGame.h"
#include "Equipment/KRBuildGun.h"
#include "Hologram/KRFoundationHologram.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "SlabFloor.h"

#include <benchmark/benchmark.h>

namespace
{
	/** A frame among 100,000 foundations may take at most twice as long as among 1,000. */
	void RowOfTen(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		UWorld* const World = Game.GetWorld();
		LayFloor(Game, int32(State.range(0)));

		AKRBuildGun* const Gun = World->SpawnActor<AKRBuildGun>();
		UKRInventoryComponent* const Inventory = UKRInventoryLibrary::CreateInventoryComponent(Gun, TEXT("Inventory"));
		UClass* const Recipe = LoadClass<UKRRecipe>(nullptr, TEXT("/Game/Architecture/Recipe_Slab.Recipe_Slab_C"));
		auto* const Hologram = CastChecked<AKRFoundationHologram>(AKRHologram::SpawnHologramFromRecipe(Recipe, Gun, FVector::ZeroVector));

		const FVector Start(10 * SlabSize, 10 * SlabSize, 1050);
		const auto AimAt = [&](const FVector& Point) { RunHologramFrame(*Hologram, TraceAim(World, Start + FVector(0, 0, 3000), Point), Inventory); };
		AimAt(Start);
		Hologram->DoMultiStepPlacement(false);

		int32 Frame = 0;
		for (auto _ : State)
		{
			AimAt(Start + FVector(10 * SlabSize, Frame++ % 200, 0));
		}
		if (Hologram->GetBaseCostMultiplier() != 10)
		{
			State.SkipWithError("The row does not have ten pieces.");
		}
	}
	BENCHMARK(RowOfTen)->Arg(1'000)->Arg(100'000)->Iterations(2'000)->Unit(benchmark::kMicrosecond)->UseRealTime();
}
