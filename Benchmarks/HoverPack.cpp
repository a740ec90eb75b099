// What it costs the server to look for the power that feeds a hover pack, which it does ten times in a second.

#include "BenchmarkGame.h"
#include "Buildables/KRBuildable.h"
#include "Character/KRCharacterPlayer.h"
#include "Equipment/KRHoverPack.h"
#include "Factory/KRBuildableSubsystem.h"
#include "KRGameState.h"

#include <benchmark/benchmark.h>

namespace
{
	/** A search among 100,000 masts may take at most twice as long as among 1,000 that stand as close together. */
	void FindPowerForHoverPack(benchmark::State& State)
	{
		constexpr double Spacing = 1000.0;
		const FGame Game(TEXT("/Game/Maps/Start"));
		UWorld* const World = Game.GetWorld();
		AKRGameState::Get(World)->SetCheatNoPower(true); // Every connection counts as powered.
		UClass* const Mast = LoadClass<AKRBuildable>(nullptr, TEXT("/Game/Power/Build_Mast.Build_Mast_C"));
		const int32 NumColumns = FMath::CeilToInt(FMath::Sqrt(double(State.range(0))));
		for (int32 Index = 0; Index < State.range(0); ++Index)
		{
			const FTransform Place(FVector(Index % NumColumns * Spacing, Index / NumColumns * Spacing, 0.0));
			AKRBuildableSubsystem::Get(World)->BeginSpawnBuildable(Mast, Place)->FinishSpawning(Place);
		}

		const FTransform Middle(FVector(NumColumns * Spacing / 2, NumColumns * Spacing / 2, 300));
		AKRCharacterPlayer* const Wearer = World->SpawnActor<AKRCharacterPlayer>(
			LoadClass<AKRCharacterPlayer>(nullptr, TEXT("/Game/Character/Char_Player.Char_Player_C")), Middle);
		AKRHoverPack* const Pack = World->SpawnActor<AKRHoverPack>(
			LoadClass<AKRHoverPack>(nullptr, TEXT("/Game/Travel/Equip_LodeHarness.Equip_LodeHarness_C")), Middle);
		Pack->SetOwner(Wearer);
		Pack->Equip(Wearer);

		for (auto _ : State)
		{
			Pack->ConnectToNearestPowerConnection();
		}
		if (!Pack->GetConnectedToComponent())
		{
			State.SkipWithError("The pack did not find a mast.");
		}
	}
	BENCHMARK(FindPowerForHoverPack)->Arg(1'000)->Arg(100'000)->Iterations(5'000)->Unit(benchmark::kMicrosecond)->UseRealTime();
}
