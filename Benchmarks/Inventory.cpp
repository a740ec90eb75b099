// What it costs to put items into slots and to take them out: machines do it in every factory tick, each on its own inventory.

#include "Async/ParallelFor.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "Inventory/KRInventoryComponent.h"
#include "LaunchEngineLoop.h"
#include "UObject/StrongObjectPtr.h"

#include <benchmark/benchmark.h>
#include <vector>

namespace
{
	constexpr int32 NumSlots = 24;

	/** Inventories with some stacks in them, and two kinds of items. */
	class FStorage
	{
	public:
		explicit FStorage(int32 NumInventories)
		{
			// The function-local static starts the engine once per process, however many storages
			// the benchmarks build; later storages only create a new world.
			[[maybe_unused]] static const int Started = GEngineLoop.PreInit(TEXT("Benchmarks"));
			World = UWorld::CreateWorld(EWorldType::Game, false);
			Ore.Reset(LoadClass<UKRItemDescriptor>(nullptr, TEXT("/Game/Items/Desc_TinOre.Desc_TinOre_C")));
			Plate.Reset(LoadClass<UKRItemDescriptor>(nullptr, TEXT("/Game/Items/Desc_TinPlate.Desc_TinPlate_C")));
			for (int32 Index = 0; Index < NumInventories; ++Index)
			{
				UKRInventoryComponent* Inventory = NewObject<UKRInventoryComponent>(World->SpawnActor<AActor>());
				Inventory->Resize(NumSlots);
				Inventory->AddStack(FInventoryStack(850, Ore.Get()));
				Inventory->AddStack(FInventoryStack(850, Plate.Get()));
				Inventories.push_back(Inventory);
			}
		}

		// The world goes first, while the strong pointers still hold the item classes: members are
		// destroyed only after this body has run.
		~FStorage() { World->DestroyWorld(false); }

		/** As a machine works: it takes ore and gives plates, and somebody does the opposite. */
		void Work(UKRInventoryComponent* Inventory) const
		{
			// The four calls cancel out: 3 ore leave and return, 2 plates come and go. The 850 of
			// each kind stay the same over any number of rounds, so the inventory neither fills up
			// nor runs dry.
			Inventory->Remove(Ore.Get(), 3);
			Inventory->AddStack(FInventoryStack(2, Plate.Get()));
			Inventory->Remove(Plate.Get(), 2);
			Inventory->AddStack(FInventoryStack(3, Ore.Get()));
		}

		UWorld* World;
		TStrongObjectPtr<UClass> Ore, Plate;
		std::vector<UKRInventoryComponent*> Inventories;
	};

	void AddAndRemove(benchmark::State& State)
	{
		const FStorage Storage(1);
		for (auto _ : State)
		{
			Storage.Work(Storage.Inventories[0]);
		}
		State.SetItemsProcessed(State.iterations() * 4);
	}

	void AskForSpace(benchmark::State& State)
	{
		const FStorage Storage(1);
		const FInventoryStack Stack(2, Storage.Plate.Get());
		for (auto _ : State)
		{
			benchmark::DoNotOptimize(Storage.Inventories[0]->HasEnoughSpaceForStack(Stack));
		}
		State.SetItemsProcessed(State.iterations());
	}

	void EightWorkersFillTheirOwn(benchmark::State& State)
	{
		constexpr int32 NumRounds = 10'000;
		const FStorage Storage(8);
		for (auto _ : State)
		{
			// Each index works on its own inventory, and Work reads only the two class pointers
			// from the shared storage. ParallelFor returns when all eight are done, so an
			// iteration lasts as long as the slowest of them.
			ParallelFor(8,
				[&Storage](int32 Index)
				{
					for (int32 Round = 0; Round < NumRounds; ++Round)
					{
						Storage.Work(Storage.Inventories[Index]);
					}
				});
		}
		// One iteration makes 8 * 10,000 * 4 = 320,000 inventory calls.
		State.SetItemsProcessed(State.iterations() * 8 * NumRounds * 4);
	}

	void Sort(benchmark::State& State)
	{
		const FStorage Storage(1);
		UKRInventoryComponent* Inventory = Storage.Inventories[0];
		for (auto _ : State)
		{
			// Disturbs the order again, as the previous sort would otherwise leave nothing to
			// move: ten items leave slot 0, and ten ore go into the last slot, 23. Both calls are
			// part of the measured time.
			Inventory->RemoveFromIndex(0, 10);
			Inventory->AddStackToIndex(NumSlots - 1, FInventoryStack(10, Storage.Ore.Get()));
			Inventory->SortInventory();
		}
		State.SetItemsProcessed(State.iterations());
	}
}

BENCHMARK(AddAndRemove);
BENCHMARK(AskForSpace);
BENCHMARK(EightWorkersFillTheirOwn)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(Sort)->Unit(benchmark::kMicrosecond);
