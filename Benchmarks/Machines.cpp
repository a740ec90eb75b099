// What a running manufacturer costs in one sub-step, beside the bare arithmetic of its cycle.

#include "Async/TaskGraphInterfaces.h"
#include "BenchmarkGame.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "Power/KRPowerInfoComponent.h"
#include "Progression/KRRecipe.h"

#include <benchmark/benchmark.h>

namespace
{
	constexpr float MachineStep = 0.05f;
	constexpr int32 NumOre = 90;
	// 800 steps of 0.05 s are 40 s, which is ten cycles of 4 s. At 3 ore per cycle they use 30 of
	// the 90.
	constexpr int32 NumSteps = 800; // Ten cycles, for which the ore lasts.

	void BareCycle(benchmark::State& State)
	{
		struct FMachine
		{
			float Progress = 0.f;
			float CycleTime = 4.f;
			int32 Ore = NumOre;
			int32 Plates = 0;
		};
		TArray<FMachine> Machines;
		Machines.SetNum(State.range(0));
		for (auto _ : State)
		{
			for (FMachine& Machine : Machines)
			{
				// Each step adds 0.05 / 4 = 0.0125, so a cycle takes about 80 steps. With fewer
				// than 3 ore the progress stands still.
				Machine.Progress += Machine.Ore >= 3 ? MachineStep / Machine.CycleTime : 0.f;
				if (Machine.Progress >= 1.f)
				{
					// Subtracting 1 instead of setting 0 carries the excess over into the next
					// cycle, so rounding to whole steps does not slow the machine down.
					Machine.Progress -= 1.f;
					Machine.Ore -= 3;
					Machine.Plates += 2;
				}
			}
			// The compiler must assume that the array is read here; without this it could drop the
			// stores of the loop.
			benchmark::DoNotOptimize(Machines.GetData());
			benchmark::ClobberMemory();
		}
		State.SetItemsProcessed(State.iterations() * State.range(0));
	}
	BENCHMARK(BareCycle)->Arg(5'000)->Arg(50'000)->Iterations(NumSteps)->Unit(benchmark::kMicrosecond)->UseRealTime();

	/** The time for each of 50,000 machines may be at most twice that for each of 5,000. */
	void RunningManufacturers(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		UClass* const Roller = LoadClass<AKRBuildable>(nullptr, TEXT("/Game/Machines/Build_Roller.Build_Roller_C"));
		UClass* const Recipe = LoadClass<UKRRecipe>(nullptr, TEXT("/Game/Machines/Recipe_RolledTinPlate.Recipe_RolledTinPlate_C"));
		// The item comes from the recipe's first ingredient, so the stack matches whatever that
		// recipe consumes.
		const FInventoryStack Ore(NumOre, UKRRecipe::GetIngredients(Recipe)[0].ItemClass);
		AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get(Game.GetWorld());

		AKRBuildableManufacturer* Machine = nullptr;
		for (int32 Index = 0; Index < State.range(0); ++Index)
		{
			const FTransform Transform(FVector(Index % 300 * 800.0, Index / 300 * 800.0, 0.0));
			Machine = CastChecked<AKRBuildableManufacturer>(Subsystem->BeginSpawnBuildable(Roller, Transform));
			Machine->FinishSpawning(Transform);
			Machine->SetRecipe(Recipe);
			Machine->GetInputInventory()->AddStack(Ore);
			// The power data is written directly, because the benchmark connects the machines to
			// no grid.
			Machine->GetPowerInfo()->UpdateSimulationData(1.f, 4.f, false, true, 0.f);
		}

		const auto SubStep = [Subsystem]
		{
			Subsystem->TickFactoryActors(MachineStep);
			// Runs the tasks that the sub-step has queued for the game thread. Their cost thus
			// counts in the step that caused them, and they do not pile up over the 800 steps.
			FTaskGraphInterface::Get().ProcessThreadUntilIdle(ENamedThreads::GameThread);
		};
		SubStep(); // The machines start, and post their events.
		for (auto _ : State)
		{
			SubStep();
		}
		// Looks at the last machine only. Without output the loop would have timed idle machines,
		// and the result would be worthless.
		if (Machine->GetOutputInventory()->IsEmpty())
		{
			State.SkipWithError("The machines produced nothing.");
		}
		State.SetItemsProcessed(State.iterations() * State.range(0));
	}
	BENCHMARK(RunningManufacturers)->Arg(5'000)->Arg(50'000)->Iterations(NumSteps)->Unit(benchmark::kMicrosecond)->UseRealTime();
}
