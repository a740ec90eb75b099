// What it costs a player to take up a blueprint, to move it around and to place it.

#include "../Tests/Support/HologramFrame.h"
#include "BenchmarkGame.h"
#include "BlueprintTown.h"
#include "HAL/PlatformTime.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRInventoryLibrary.h"
#include "UObject/UObjectIterator.h"

#include <benchmark/benchmark.h>

namespace
{
	struct FBlueprintGame
	{
		explicit FBlueprintGame(int32 NumBuildings)
			: Town(Game.GetWorld(), NumBuildings)
		{}

		AKRBlueprintHologram* Hold() const { return Town.Hold(FVector(-30000, 0, 0)); }

		const FGame Game{ TEXT("/Game/Maps/Start") };
		const FBlueprintTown Town;
	};

	int32 CountObjects()
	{
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		int32 Num = 0;
		for (TObjectIterator<UObject> It; It; ++It)
		{
			++Num;
		}
		return Num;
	}

	/** Ten times the buildings may take at most fifteen times as long, and a hundred previews leave no more objects than one. */
	void TakeUp(benchmark::State& State)
	{
		const FBlueprintGame Game(int32(State.range(0)));
		Game.Hold()->Destroy();
		const int32 NumObjects = CountObjects();
		for (auto _ : State)
		{
			Game.Hold()->Destroy();
		}
		if (CountObjects() > NumObjects)
		{
			State.SkipWithError("Previews leave objects behind.");
		}
	}
	BENCHMARK(TakeUp)->Arg(20)->Arg(200)->Arg(2'000)->Iterations(100)->Unit(benchmark::kMillisecond)->UseRealTime();

	/** The blueprint moves along the buildings that it was made from. */
	void Move(benchmark::State& State)
	{
		const FBlueprintGame Game(int32(State.range(0)));
		AKRBlueprintHologram* const Hologram = Game.Hold();
		UKRInventoryComponent* const Inventory = UKRInventoryLibrary::CreateInventoryComponent(Hologram, TEXT("Inventory"));
		const FVector Start(-300 - Hologram->GetBlueprintBounds().Max.X, Hologram->GetBlueprintBounds().Max.Y, 0);
		int32 Frame = 0;
		for (auto _ : State)
		{
			const FVector Aim = Start + FVector(0, Frame++ % 200, 0);
			RunHologramFrame(*Hologram, TraceAim(Game.Game.GetWorld(), Aim + FVector(-300, 0, 200), Aim), Inventory);
		}
	}
	BENCHMARK(Move)->Arg(20)->Arg(200)->Arg(2'000)->Iterations(200)->Unit(benchmark::kMillisecond)->UseRealTime();

	/** The server builds the blueprint, and takes the new buildings in. Measures the longest frame. */
	void Place(benchmark::State& State)
	{
		const FBlueprintGame Game(int32(State.range(0)));
		int32 Row = 0;
		for (auto _ : State)
		{
			AKRBlueprintHologram* const Hologram = Game.Town.Hold(FVector(100000.0 + 30000.0 * Row++, 0.0, 0.0));
			GEngineLoop.Tick(1.f / 30.f);
			double Longest = 0.0;
			for (int32 Frame = 0; Frame < 30; ++Frame)
			{
				const double Start = FPlatformTime::Seconds();
				TArray<AActor*> Children;
				if (Frame == 0 && !Hologram->Construct(Children, FNetConstructionID()))
				{
					State.SkipWithError("The blueprint was not built.");
				}
				GEngineLoop.Tick(1.f / 30.f);
				Longest = FMath::Max(Longest, FPlatformTime::Seconds() - Start);
			}
			State.SetIterationTime(Longest);
			Hologram->Destroy();
		}
	}
	BENCHMARK(Place)->Arg(50)->Arg(500)->Iterations(20)->Unit(benchmark::kMillisecond)->UseManualTime();
}
