// What it costs the server to choose the actor that each player would use.

#include "BenchmarkGame.h"
#include "Buildables/KRBuildable.h"
#include "Character/KRCharacterPlayer.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Player/KRPlayerController.h"

#include <benchmark/benchmark.h>

namespace
{
	/** Choosing for 16 players among 100,000 buildings may take at most twice as long as among 1,000. Each player faces a building. */
	void ChooseBestUsableActors(benchmark::State& State)
	{
		constexpr int32 NumPlayers = 16;
		constexpr int32 NumColumns = 300;
		constexpr double Spacing = 1000.0;
		const FGame Game(TEXT("/Game/Maps/Start"));
		UWorld* const World = Game.GetWorld();
		UClass* const Smelter = LoadClass<AKRBuildable>(nullptr, TEXT("/Game/Machines/Build_Smelter.Build_Smelter_C"));
		UClass* const Body = LoadClass<AKRCharacterPlayer>(nullptr, TEXT("/Game/Character/Char_Player.Char_Player_C"));
		// Rows of 300, with integer division for the row: index 301 is in column 1 of row 1, at
		// (1000, 1000, 0).
		const auto PlaceOf = [](int32 Index) { return FVector(Index % NumColumns * Spacing, Index / NumColumns * Spacing, 0.0); };

		for (int32 Index = 0; Index < State.range(0); ++Index)
		{
			const FTransform Place(PlaceOf(Index));
			AKRBuildableSubsystem::Get(World)->BeginSpawnBuildable(Smelter, Place)->FinishSpawning(Place);
		}
		TArray<AKRCharacterPlayer*> Players;
		for (int32 Index = 0; Index < NumPlayers; ++Index)
		{
			// Spreads the players evenly over the buildings: among 1,000 they get numbers 0, 62,
			// 124 and so on up to 930. Each stands half a spacing before his building on the X
			// axis and, being spawned without rotation, faces it along +X.
			const FVector Location = PlaceOf(int32(State.range(0)) / NumPlayers * Index) + FVector(-Spacing / 2, 0, 100);
			Players.Add(World->SpawnActor<AKRCharacterPlayer>(Body, FTransform(Location)));
			World->SpawnActor<AKRPlayerController>()->Possess(Players.Last());
		}

		// One iteration covers all 16 players, so the reported time is for 16 choices. The world
		// is not ticked in between, and nobody moves.
		for (auto _ : State)
		{
			for (AKRCharacterPlayer* const Player : Players)
			{
				Player->UpdateBestUsableActor();
			}
		}
		// A search that finds nothing could be quick for the wrong reason, so a single player
		// without a result voids the measurement.
		if (Players.ContainsByPredicate([](const AKRCharacterPlayer* Player) { return !Player->GetBestUsableActor(); }))
		{
			State.SkipWithError("A player did not find the building in front of him.");
		}
	}
	BENCHMARK(ChooseBestUsableActors)->Arg(1'000)->Arg(100'000)->Iterations(5'000)->Unit(benchmark::kMicrosecond)->UseRealTime();
}
