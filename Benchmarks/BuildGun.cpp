// What one building player costs the server in each frame: the trace, the placement and the validation.

#include "BenchmarkGame.h"
#include "Buildables/KRBuildable.h"
#include "Character/KRCharacterPlayer.h"
#include "Equipment/KRBuildGunBuild.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Progression/KRRecipe.h"

#include <benchmark/benchmark.h>

namespace
{
	/** A frame among 100,000 buildings out of reach may take at most twice as long as among 1,000. */
	void BuildGunFrame(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		UWorld* const World = Game.GetWorld();
		UClass* const Urn = LoadClass<AKRBuildable>(nullptr, TEXT("/Game/Architecture/Build_Urn.Build_Urn_C"));
		for (int32 Index = 0; Index < State.range(0); ++Index)
		{
			const FTransform Transform(FVector(15000.0 + Index % 300 * 110.0, Index / 300 * 110.0, 0.0));
			AKRBuildableSubsystem::Get(World)->BeginSpawnBuildable(Urn, Transform)->FinishSpawning(Transform);
		}

		AKRCharacterPlayer* const Builder = World->SpawnActor<AKRCharacterPlayer>(
			LoadClass<AKRCharacterPlayer>(nullptr, TEXT("/Game/Character/Char_Player.Char_Player_C")), FVector(0, 0, 100), FRotator(-10, 0, 0));
		AKRBuildGun* const Gun = World->SpawnActor<AKRBuildGun>();
		Gun->SetOwner(Builder);
		Gun->Equip(Builder);
		Gun->GotoBuildState(LoadClass<UKRRecipe>(nullptr, TEXT("/Game/Machines/Recipe_Roller.Recipe_Roller_C")));

		int32 Frame = 0;
		for (auto _ : State)
		{
			Builder->SetActorRotation(FRotator(-10, Frame++ % 90, 0));
			Gun->Tick(1.f / 30.f);
		}
		if (Gun->GetBuildState()->GetHologram()->IsHidden())
		{
			State.SkipWithError("The hologram did not follow the aim.");
		}
	}
	BENCHMARK(BuildGunFrame)->Arg(1'000)->Arg(100'000)->Iterations(5'000)->Unit(benchmark::kMicrosecond)->UseRealTime();
}
