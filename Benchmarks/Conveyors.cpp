// What a sub-step costs for the items on belts, that a jam costs the same at any length, and what it costs to cut a long run.

#include "Async/ParallelFor.h"
#include "BenchmarkGame.h"
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Factory/KRBuildableSubsystem.h"

#include <benchmark/benchmark.h>

namespace
{
	constexpr float SubStepLength = 0.05f;
	constexpr int32 ItemsPerRun = 1000;
	constexpr int32 ItemsPerBelt = 40;
	constexpr float BeltLength = ItemsPerBelt * FConveyorBeltItem::Spacing + 10.f;

	/** Spawns a full run of belts, and returns them. A loop feeds itself and moves for ever; any other run is a jam. */
	TArray<AKRBuildableConveyorBelt*> SpawnRun(UWorld* World, int32 Row, int64 NumItems, bool bIsLoop)
	{
		UClass* const BeltClass = LoadClass<AKRBuildable>(nullptr, TEXT("/Game/Conveyors/Build_BeltSteel.Build_BeltSteel_C"));
		const FInventoryItem Ore(LoadClass<UKRItemDescriptor>(nullptr, TEXT("/Game/Items/Desc_TinOre.Desc_TinOre_C")));
		const FVector End(BeltLength, 0.0, 0.0);

		TArray<AKRBuildableConveyorBelt*> Belts;
		for (int32 Index = 0; Index < NumItems / ItemsPerBelt; ++Index)
		{
			const FTransform Transform(FVector(Index * BeltLength, Row * 400.0, 0.0));
			AKRBuildableConveyorBelt* Belt = CastChecked<AKRBuildableConveyorBelt>(
				AKRBuildableSubsystem::Get(World)->BeginSpawnBuildable(BeltClass, Transform));
			*Belt->GetMutableSplinePointData() = { FSplinePointData(FVector::ZeroVector, End), FSplinePointData(End, End) };
			Belt->bDeferBeginPlay = true;
			Belt->FinishSpawning(Transform);
			Belt->SetupConnections();
			for (int32 Item = 0; Item < ItemsPerBelt; ++Item)
			{
				Belt->Factory_EnqueueItem(Ore, BeltLength);
			}
			if (!Belts.IsEmpty())
			{
				Belt->GetConnection0()->SetConnection(Belts.Last()->GetConnection1());
			}
			Belts.Add(Belt);
		}
		if (bIsLoop)
		{
			Belts[0]->GetConnection0()->SetConnection(Belts.Last()->GetConnection1());
		}
		for (AKRBuildableConveyorBelt* Belt : Belts)
		{
			Belt->DeferredBeginPlay();
		}
		return Belts;
	}

	void MeasureSubSteps(benchmark::State& State, const FGame& Game)
	{
		AKRBuildableSubsystem* Subsystem = AKRBuildableSubsystem::Get(Game.GetWorld());
		for (int32 Step = 0; Step < 1200; ++Step) // The chains form, and the jams close up.
		{
			Subsystem->TickFactoryActors(SubStepLength);
		}
		for (auto _ : State)
		{
			Subsystem->TickFactoryActors(SubStepLength);
		}
	}

	/** The measure for HalfOfTheItemsMove, which may take at most twice as long. */
	void AddDistanceToEachItem(benchmark::State& State)
	{
		TArray<TArray<FConveyorBeltItem>> Runs;
		for (int32 Row = 0; Row < State.range(0) / ItemsPerRun; ++Row)
		{
			Runs.AddDefaulted_GetRef().SetNum(ItemsPerRun);
		}
		for (auto _ : State)
		{
			ParallelFor(Runs.Num(),
				[&Runs](int32 Row)
				{
					for (FConveyorBeltItem& Item : Runs[Row])
					{
						Item.Offset += 24.f;
					}
				});
			benchmark::ClobberMemory();
		}
	}
	BENCHMARK(AddDistanceToEachItem)->Arg(20'000)->Arg(1'000'000)->Iterations(300)->Unit(benchmark::kMicrosecond)->UseRealTime();

	void HalfOfTheItemsMove(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		for (int32 Row = 0; Row < State.range(0) / ItemsPerRun; ++Row)
		{
			SpawnRun(Game.GetWorld(), Row, ItemsPerRun, Row % 2 == 0);
		}
		MeasureSubSteps(State, Game);
	}
	BENCHMARK(HalfOfTheItemsMove)->Arg(20'000)->Arg(1'000'000)->Iterations(300)->Unit(benchmark::kMicrosecond)->UseRealTime();

	void OneJammedChain(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		SpawnRun(Game.GetWorld(), 0, State.range(0), false);
		MeasureSubSteps(State, Game);
	}
	BENCHMARK(OneJammedChain)->Arg(40)->Arg(40'000)->Iterations(3000)->Unit(benchmark::kMicrosecond)->UseRealTime();

	/** Takes a belt out of the middle of a run and puts it back. The time should grow as the run does, and not with its square. */
	void CutOneRun(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		const TArray<AKRBuildableConveyorBelt*> Belts = SpawnRun(Game.GetWorld(), 0, State.range(0) * ItemsPerBelt, false);
		AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get(Game.GetWorld());
		for (auto _ : State)
		{
			Subsystem->RemoveConveyor(Belts[Belts.Num() / 2]);
			Subsystem->AddConveyor(Belts[Belts.Num() / 2]);
		}
	}
	BENCHMARK(CutOneRun)->ArgName("belts")->Arg(1000)->Arg(10'000)->Iterations(20)->Unit(benchmark::kMicrosecond)->UseRealTime();
}
