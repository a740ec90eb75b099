// What the game's replication graph costs: 20 clients in a factory of depots, machines and pipelines, of which 100 change in each frame.
//
// The time is that of the server's net driver for one frame, and "bytes" is what one client gets in it. With ten times as many buildings beyond
// the cull distance of every client, the bytes must stay the same and the time may at most double.

#include "Buildables/KRBuildablePipeline.h"
#include "Factory/KRBuildableSubsystem.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/GameSession.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "GameTypes/BenchmarkGame.h"
#include "Logging/LogSuppressionInterface.h"
#include "Math/RandomStream.h"
#include "NetworkBots.h"
#include "Pipes/KRPipeConnectionComponent.h"

namespace
{
	constexpr int32 NumClients = 20;
	constexpr int32 NumChanges = 100;
	constexpr int32 PipesPerNetwork = 100;
	constexpr double FactorySide = 200000.0;
	constexpr double BuildingCullDistance = 75000.0;

	class FFactoryScene
	{
	public:
		FFactoryScene(int32 NumNear, int32 NumFar)
		{
			FLogSuppressionInterface::Get().ProcessCmdString(TEXT("global Error"));
			World->GetAuthGameMode()->GameSession->MaxPlayers = NumClients;
			BuildSquare(FVector::ZeroVector, FactorySide, NumNear, Near);
			// The far buildings start right beyond the cull distance, so that many of them share their grid cells with the clients.
			TArray<AKRBuildable*> Far;
			BuildSquare(FVector(FactorySide * 0.9 + BuildingCullDistance + 1000.0, -FactorySide, 0.0), 3.0 * FactorySide, NumFar, Far);

			Bots.Join(World, NumClients);
			int32 Index = 0;
			for (FConstPlayerControllerIterator It = World->GetPlayerControllerIterator(); It; ++It, ++Index)
			{
				(*It)->SetViewTarget((*It)->GetPawn());
				(*It)->GetPawn()->SetActorLocation(FVector(0.1 + Index % 5 * 0.2, 0.2 + Index / 5 * 0.2, 0.0) * FactorySide);
			}
			Bots.TickUntilAllIsKnown(300);
		}

		/** Returns the seconds that the server's net driver took. */
		double Tick()
		{
			for (int32 Change = 0; Change < NumChanges; ++Change)
			{
				AKRBuildable* Building = Near[Random.RandHelper(Near.Num())];
				Building->SetActorHiddenInGame(!Building->IsHidden());
				Building->ForceNetUpdate();
			}
			return Bots.Tick();
		}

	private:
		void BuildSquare(const FVector& Corner, double Side, int32 Num, TArray<AKRBuildable*>& OutBuildings) const
		{
			UClass* Depot = LoadClass<AKRBuildable>(nullptr, TEXT("/Game/Buildables/Build_Depot.Build_Depot_C"));
			UClass* Machine = LoadClass<AKRBuildable>(nullptr, TEXT("/Game/Machines/Build_Roller.Build_Roller_C"));
			UClass* Pipe = LoadClass<AKRBuildable>(nullptr, TEXT("/Game/Pipes/Build_PipeTin.Build_PipeTin_C"));
			const AKRBuildablePipeline* Previous = nullptr;
			const int32 PerRow = FMath::CeilToInt32(FMath::Sqrt(double(Num)));
			for (int32 Index = 0; Index < Num; ++Index)
			{
				const FTransform Place(Corner + FVector(Index % PerRow, Index / PerRow, 0.0) * (Side / PerRow));
				AKRBuildable* Building = AKRBuildableSubsystem::Get(World)->BeginSpawnBuildable(Index % 10 == 0 ? Pipe
						: Index % 10 == 1                                                                       ? Machine
																												: Depot,
					Place);
				if (AKRBuildablePipeline* Pipeline = Cast<AKRBuildablePipeline>(Building))
				{
					const FVector Tangent(200.0, 0.0, 0.0);
					*Pipeline->GetMutableSplinePointData() = { { FVector::ZeroVector, Tangent }, { 2.0 * Tangent, Tangent } };
					// Every client gets every pipe network, so the pipelines form networks of a usual size.
					if (Index % (10 * PipesPerNetwork) != 0)
					{
						Pipeline->GetConnection0()->SetConnection(Previous->GetConnection1());
					}
					Previous = Pipeline;
				}
				Building->FinishSpawning(Place);
				OutBuildings.Add(Building);
			}
		}

		FGame Game{ TEXT("/Game/Maps/Start") };
		UWorld* World = Game.GetWorld();
		TArray<AKRBuildable*> Near;
		FRandomStream Random{ 3 };

	public:
		FNetworkBots Bots;
	};

	void ReplicationFrame(benchmark::State& State)
	{
		FFactoryScene Scene(int32(State.range(0)), int32(State.range(1)));
		const int64 Before = Scene.Bots.GetSentBytes();
		for (auto _ : State)
		{
			State.SetIterationTime(Scene.Tick());
		}
		State.counters["bytes"] = double(Scene.Bots.GetSentBytes() - Before) / double(State.iterations()) / NumClients;
		State.counters["known"] = double(Scene.Bots.GetNumKnown()) / NumClients;
	}
}

BENCHMARK(ReplicationFrame)
	->ArgNames({ "near", "far" })
	->Args({ 5'000, 0 })
	->Args({ 5'000, 50'000 })
	->Args({ 50'000, 0 })
	->Args({ 50'000, 500'000 })
	->UseManualTime()
	->Iterations(600)
	->Unit(benchmark::kMillisecond);
