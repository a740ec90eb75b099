// How long the game stands still while a large factory is saved, loaded or searched for garbage.

#include "BenchmarkGame.h"
#include "Engine/World.h"
#include "HAL/FileManager.h"
#include "HAL/IConsoleManager.h"
#include "KRGameMode.h"
#include "Misc/Paths.h"
#include "Save/KRSaveSession.h"
#include "SavedMachine.h"

#include <benchmark/benchmark.h>

namespace
{
	// Times what saving, garbage marking and loading cost on a world that Fill has stocked with
	// 100,000 linked machines. Save, Mark and SaveToDisk set up one game before their timed loop
	// and repeat the work on it. Load first writes a save from a game of its own, then opens a new
	// game from that save in each iteration. Save and SaveToDisk make the same calls, but only
	// SaveToDisk leaves the wait for the background part on the clock.
	constexpr int32 NumMachines = 100'000;
	/** A machine and its eight components. */
	constexpr int32 NumObjects = NumMachines * 9;

	void Fill(const FGame& Game)
	{
		ASavedMachine* Last = nullptr;
		for (int32 Index = 0; Index < NumMachines; ++Index)
		{
			// Rows of 300, 800 units apart, by integer division: index 301 stands at (800, 800).
			ASavedMachine* Machine = Game.GetWorld()->SpawnActor<ASavedMachine>(FVector(Index % 300 * 800.0, Index / 300 * 800.0, 0.0), FRotator::ZeroRotator);
			Machine->Progress = Index * 0.5f;
			Machine->BuildTime = Index + 0.25;
			Machine->Next = Last;
			Machine->Input->Amounts = { Index, 5, 0, 100 };
			Machine->Input->Item = Machine->GetClass();
			Machine->Output->Amounts = { 1 };
			if (Last)
			{
				// Neighbours are linked in both directions, so the references form one long chain
				// through all machines. The first machine has no predecessor and skips this.
				Machine->Ports[0]->Connected = Last->Ports[2];
				Last->Ports[2]->Connected = Machine->Ports[0];
			}
			Last = Machine;
		}
	}

	void Save(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		Fill(Game);
		IConsoleManager::Get().FindConsoleVariable(TEXT("KR.SaveSession.EnableParallelSerialize"))->Set(State.range(0) != 0);
		for (auto _ : State)
		{
			UKRSaveSession::Get(Game.GetWorld())->SaveWorldImplementation(TEXT("Large"));
			State.PauseTiming(); // compressing and writing go on beside the game
			// Without this wait the next save would start while the last one is still being
			// written.
			UKRSaveSession::WaitForBackgroundSave();
			State.ResumeTiming();
		}
		State.SetItemsProcessed(State.iterations() * NumObjects);
	}
	BENCHMARK(Save)->ArgName("Parallel")->Arg(0)->Arg(1)->Iterations(3)->Unit(benchmark::kMillisecond)->UseRealTime();

	/** A collection that finds nothing, so that all of its time is marking. */
	void Mark(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		Fill(Game);
		IConsoleManager::Get().FindConsoleVariable(TEXT("gc.AllowParallelGC"))->Set(State.range(0) != 0);
		for (auto _ : State)
		{
			CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		}
		State.SetItemsProcessed(State.iterations() * NumObjects);
	}
	BENCHMARK(Mark)->ArgName("Parallel")->Arg(0)->Arg(1)->Iterations(5)->Unit(benchmark::kMillisecond)->UseRealTime();

	void SaveToDisk(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		Fill(Game);
		for (auto _ : State)
		{
			UKRSaveSession::Get(Game.GetWorld())->SaveWorldImplementation(TEXT("Large"));
			UKRSaveSession::WaitForBackgroundSave();
		}
		State.SetItemsProcessed(State.iterations() * NumObjects);
	}
	BENCHMARK(SaveToDisk)->Unit(benchmark::kMillisecond)->UseRealTime();

	/** With the start of the world around it. */
	void Load(benchmark::State& State)
	{
		{
			const FGame Game(TEXT("/Game/Maps/Start"));
			Fill(Game);
			UKRSaveSession::Get(Game.GetWorld())->SaveWorldImplementation(TEXT("Large"));
		}
		for (auto _ : State)
		{
			const FGame Game(TEXT("/Game/Maps/Start?loadgame=Large"));
			State.PauseTiming();
			if (!Game.GetWorld()->GetAuthGameMode<AKRGameMode>()->ShouldLoadSave())
			{
				// A game that started without the save would give a fast but meaningless time, so
				// the run is reported as an error instead.
				State.SkipWithError("the save was not loaded");
			}
			// The clock runs again before Game goes out of scope, so closing the world is part of
			// the figure.
			State.ResumeTiming();
		}
		State.SetItemsProcessed(State.iterations() * NumObjects);
	}
	BENCHMARK(Load)->Unit(benchmark::kMillisecond)->UseRealTime();
}
