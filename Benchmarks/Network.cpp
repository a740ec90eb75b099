// What a server pays for its clients: 50,000 replicated actors of which 100 change in each frame, and 20 clients.
//
// The time is that of the server's net driver for one frame; "bytes" is what one client gets in it.

#include "Engine/Engine.h"
#include "Engine/GameEngine.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/WorldSettings.h"
#include "Logging/LogSuppressionInterface.h"
#include "Math/RandomStream.h"
#include "NetworkBots.h"
#include "NetworkTypes.h"
#include "UObject/Package.h"

#include <benchmark/benchmark.h>
#include <vector>

namespace
{
	constexpr int32 NumActors = 50'000;
	constexpr int32 NumChanges = 100;
	constexpr int32 NumClients = 20;

	// The first call creates the engine and roots it for the rest of the process; later calls
	// reuse it. Every call returns a new game instance that is also rooted, so the caller must
	// shut it down and remove it from the root, as ~FScene does.
	UGameInstance* MakeGame()
	{
		if (!GEngine)
		{
			FLogSuppressionInterface::Get().ProcessCmdString(TEXT("LogSpawn Error")); // the bots refuse every actor
			GEngine = NewObject<UGameEngine>(reinterpret_cast<UObject*>(GetTransientPackage()));
			GEngine->AddToRoot();
			// The qualified name bypasses the virtual call: only the initialisation of the base
			// class runs, not the override in UGameEngine.
			GEngine->UEngine::Init(nullptr);
		}
		UGameInstance* Game = NewObject<UGameInstance>(GEngine);
		Game->AddToRoot();
		Game->InitializeAs(true);
		return Game;
	}

	class FScene
	{
	public:
		FScene(bool bWithGraph, bool bKnowAll)
		{
			// Both settings belong to the class, not to one actor. They must be set before the
			// first spawn, because new actors copy their defaults, and in every scene, because the
			// values of the previous one would otherwise remain.
			AReplicatedBuilding::bSeenFromEverywhere = bKnowAll;
			GetMutableDefault<AReplicatedBuilding>()->bAlwaysRelevant = bKnowAll;
			Game = MakeGame();
			World = Game->GetWorld();
			FURL URL(nullptr, TEXT("local:///?game=/Script/Engine.GameModeBase?MaxPlayers=20"), TRAVEL_Absolute);
			// Port 0 lets the system choose a free port, so a scene does not depend on a fixed
			// one.
			URL.Port = 0;
			World->SetGameMode(URL);
			World->Listen(URL);
			World->InitializeActorsForPlay(URL);
			World->BeginPlay();
			if (bWithGraph)
			{
				// Without a replication driver, the net driver itself selects the actors for each
				// client.
				World->GetNetDriver()->SetReplicationDriver(NewObject<UBuildingGraph>(World->GetNetDriver()));
			}
			for (int32 Index = 0; Index < NumActors; ++Index)
			{
				// 250 actors in a row and 200 rows, 800 units apart.
				Actors.push_back(World->SpawnActor<AReplicatedBuilding>(FVector(Index % 250 * 800.0, Index / 250 * 800.0, 0.0), FRotator::ZeroRotator));
			}
			Bots.Join(World, NumClients);
			// Everybody stands somewhere else.
			int32 NumPlaced = 0;
			for (FConstPlayerControllerIterator It = World->GetPlayerControllerIterator(); It; ++It, ++NumPlaced)
			{
				(*It)->SetViewTarget((*It)->GetPawn());
				if (APawn* Pawn = (*It)->GetPawn())
				{
					// Five players in a row, 40,000 units apart: number 7 stands at X = 100,000, Y
					// = 60,000. All 20 places lie within the field of buildings.
					Pawn->SetActorLocation(FVector(20000.0 + NumPlaced % 5 * 40000.0, 20000.0 + NumPlaced / 5 * 40000.0, 0.0));
				}
			}
			Bots.TickUntilAllIsKnown(30);
		}

		~FScene()
		{
			// The bots leave while the server's net driver still exists. The collection comes
			// last, since the game instance can be freed only once it has left the root.
			Bots.Leave();
			GEngine->ShutdownWorldNetDriver(World);
			GEngine->EndWorld(*Game->GetWorldContext());
			Game->Shutdown();
			Game->RemoveFromRoot();
			CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		}

		/** @return seconds of the server's net driver */
		double Tick(int32 Changes)
		{
			for (int32 Change = 0; Change < Changes; ++Change)
			{
				// The same actor can be drawn twice, so Changes is an upper limit for the number
				// of changed actors. The rising value makes each call write something new.
				Actors[size_t(Random.RandHelper(NumActors))]->SetContents(++Value);
			}
			return Bots.Tick();
		}

		UGameInstance* Game;
		UWorld* World;
		std::vector<AReplicatedBuilding*> Actors;
		FNetworkBots Bots;
		FRandomStream Random{ 3 };
		int32 Value = 0;
	};

	void ServerFrame(benchmark::State& State)
	{
		FScene Scene(State.range(0) != 0, State.range(1) != 0);
		const int64 Before = Scene.Bots.GetSentBytes();
		for (auto _ : State)
		{
			// Only the time that the net driver reports counts; changing the contents is left out.
			State.SetIterationTime(Scene.Tick(int32(State.range(2))));
		}
		// Counts from after the joining, so the initial transfer is not included. 600 frames and
		// 20 clients give a divisor of 12,000.
		State.counters["bytes"] = double(Scene.Bots.GetSentBytes() - Before) / double(State.iterations()) / NumClients;
		State.counters["known"] = double(Scene.Bots.GetNumKnown()) / NumClients;
	}
}

BENCHMARK(ServerFrame)
	->ArgNames({ "graph", "all", "changes" })
	->Args({ 1, 0, 0 })
	->Args({ 1, 0, NumChanges })
	->Args({ 0, 0, 0 })
	->Args({ 0, 0, NumChanges })
	->Args({ 0, 1, NumChanges })
	->UseManualTime()
	->Iterations(600)
	->Unit(benchmark::kMillisecond);
