// The radiation tick for 16 players must take at most twice as long as a plain loop over a flat array of the same emitters.

#include "BenchmarkGame.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerState.h"
#include "World/KRRadiationInterface.h"
#include "World/KRRadioactivitySubsystem.h"

#include <benchmark/benchmark.h>

namespace
{
	constexpr int32 NumPlayers = 16;
	// 50,000 emitters are thus spread over 5,000 source actors.
	constexpr int32 EmittersPerSource = 10;

	// The players stand in a row along X, 500 units apart, from 0 to 7500.
	FVector GetPlayerLocation(int32 Index) { return FVector(Index * 500.0, 0.0, 100.0); }
	/** Far enough from the players that they survive. */
	FVector GetEmitterLocation(int32 Index) { return FVector(Index % 250 * 100.0, 40000.0 + Index / 250 * 100.0, 0.0); }

	void RadiationTick(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		UWorld* const World = Game.GetWorld();
		AKRRadioactivitySubsystem* const Radioactivity = AKRRadioactivitySubsystem::Get(World);
		for (int32 Index = 0; Index < NumPlayers; ++Index)
		{
			APawn* const Player = World->SpawnActor<APawn>(World->GetAuthGameMode()->DefaultPawnClass, FTransform(GetPlayerLocation(Index)));
			// A body without a player state is offline, and takes no radiation.
			Player->SetPlayerState(World->SpawnActor<APlayerState>(World->GetAuthGameMode()->PlayerStateClass));
			// Without this check, a tick that finds nobody to irradiate would be reported as a
			// fast one.
			if (!IKRRadiationInterface::Execute_CanReceiveRadiation(Player))
			{
				State.SkipWithError("The players take no radiation.");
				return;
			}
		}
		AActor* Source = nullptr;
		for (int32 Index = 0; Index < State.range(0); ++Index)
		{
			// Index 0 always spawns, so Source is never null below. Emitters 0 to 9 share the
			// first actor, 10 to 19 the second.
			Source = Index % EmittersPerSource == 0 ? World->SpawnActor<AActor>() : Source;
			Radioactivity->SetEmitter(Source, nullptr, GetEmitterLocation(Index), 15.f, INDEX_NONE);
		}
		for (auto _ : State)
		{
			Radioactivity->Tick(1.f / 30.f);
		}
	}

	// The yardstick for RadiationTick: the same emitter and player locations, without actors or
	// subsystem. With 50,000 emitters, one iteration computes 16 * 50,000 = 800,000 intensities.
	void PlainLoop(benchmark::State& State)
	{
		std::vector<FVector> Emitters;
		for (int32 Index = 0; Index < State.range(0); ++Index)
		{
			Emitters.push_back(GetEmitterLocation(Index));
		}
		for (auto _ : State)
		{
			for (int32 Player = 0; Player < NumPlayers; ++Player)
			{
				float Sum = 0.f;
				FVector Direction = FVector::ZeroVector;
				for (const FVector& Emitter : Emitters)
				{
					const FVector ToEmitter = Emitter - GetPlayerLocation(Player);
					// Centimetres become metres here, and Max keeps the distance at 1.5 or more.
					// The emitters lie at least 40,000 units away in Y, so the distances are 400
					// and up and the lower bound does not come into play.
					const float Intensity = AKRRadioactivitySubsystem::calculateIntensity(1, 15.f, FMath::Max(float(ToEmitter.Size()) / 100.f, 1.5f), 0.02f);
					Sum += Intensity;
					Direction += ToEmitter * Intensity;
				}
				// Nothing else uses the results, so the compiler could otherwise drop the loop
				// that is being timed.
				benchmark::DoNotOptimize(Sum);
				benchmark::DoNotOptimize(Direction);
			}
		}
	}
}

BENCHMARK(RadiationTick)->Arg(50'000)->Unit(benchmark::kMillisecond);
BENCHMARK(PlainLoop)->Arg(50'000)->Unit(benchmark::kMillisecond);
