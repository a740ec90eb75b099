// What a player who comes back to life costs the server. That must not depend on the number of buildings.

#include "BenchmarkGame.h"
#include "Buildables/KRBuildable.h"
#include "NetworkBots.h"
#include "Player/KRPlayerController.h"

namespace
{
	void ComeBackToLife(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		UWorld* const World = Game.GetWorld();
		UClass* const Mast = LoadClass<AKRBuildable>(nullptr, TEXT("/Game/Power/Build_Mast.Build_Mast_C"));
		for (int32 Index = 0; Index < int32(State.range(0)); ++Index)
		{
			// Rows of 300 masts, 1,000 units apart, that start at X = 100,000: mast 301 stands at
			// X = 101,000, Y = 1,000.
			World->SpawnActor<AKRBuildable>(Mast, FTransform(FVector(100000.0 + Index % 300 * 1000.0, Index / 300 * 1000.0, 0.0)));
		}
		FNetworkBots Bots;
		Bots.Join(World, 1);
		AKRPlayerController* const Player = CastChecked<AKRPlayerController>(World->GetFirstPlayerController());
		for (auto _ : State)
		{
			State.PauseTiming();
			// Each iteration needs a dead player who is about to return. These calls end the
			// previous respawn, kill the body and start the next respawn, and the tick lets a
			// frame pass, all with the clock stopped.
			Player->Server_FinishRespawn();
			Player->Server_Suicide();
			Player->Server_StartRespawn();
			GEngineLoop.Tick(FNetworkBots::Frame);
			State.ResumeTiming();

			Player->Server_Respawn();
		}
		if (!Player->GetPawn())
		{
			State.SkipWithError("the player has no body");
		}
	}
}

BENCHMARK(ComeBackToLife)->Arg(1000)->Arg(100'000)->Iterations(20)->Unit(benchmark::kMillisecond);
