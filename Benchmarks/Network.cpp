// What a server pays for its clients: 50,000 replicated actors of which 100 change in each frame, and 20 clients.
//
// The time is that of the server's net driver for one frame; "bytes" is what one client gets in it.

#include "Engine/Engine.h"
#include "Engine/GameEngine.h"
#include "Engine/GameInstance.h"
#include "Engine/NetConnection.h"
#include "Engine/PendingNetGame.h"
#include "Engine/World.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/WorldSettings.h"
#include "HAL/PlatformTime.h"
#include "IpNetDriver.h"
#include "Logging/LogSuppressionInterface.h"
#include "Math/RandomStream.h"
#include "NetworkTypes.h"
#include "UObject/Package.h"

#include <benchmark/benchmark.h>
#include <memory>
#include <vector>

namespace
{
	constexpr int32 NumActors = 50'000;
	constexpr int32 NumChanges = 100;
	constexpr int32 NumClients = 20;
	constexpr float Frame = 1.f / 30.f;

	UGameInstance* MakeGame()
	{
		if (!GEngine)
		{
			FLogSuppressionInterface::Get().ProcessCmdString(TEXT("LogSpawn Error")); // the bots refuse every actor
			GEngine = NewObject<UGameEngine>(reinterpret_cast<UObject*>(GetTransientPackage()));
			GEngine->AddToRoot();
			GEngine->UEngine::Init(nullptr);
		}
		UGameInstance* Game = NewObject<UGameInstance>(GEngine);
		Game->AddToRoot();
		Game->InitializeAs(true);
		return Game;
	}

	/** The far end of a connection: it takes everything in and makes nothing of it. */
	struct FBot
	{
		UIpNetDriver* Driver = NewObject<UIpNetDriver>();
		UPendingNetGame* Pending = NewObject<UPendingNetGame>();
		UWorld* World = UWorld::CreateWorld(EWorldType::Game, false);

		explicit FBot(int32 Port)
		{
			Driver->AddToRoot();
			Pending->AddToRoot();
			World->bIsTearingDown = true; // where nothing can be spawned
			FString Error;
			Pending->URL = FURL(nullptr, *FString::Printf(TEXT("local://127.0.0.1:%d/"), Port), TRAVEL_Absolute);
			Driver->PendingNetGame = Pending;
			Driver->InitConnect(Pending->URL, Error);
		}
		~FBot()
		{
			Driver->Shutdown();
			Driver->RemoveFromRoot();
			Pending->RemoveFromRoot();
			World->bIsTearingDown = false;
			World->DestroyWorld(false);
		}
		void Tick()
		{
			Driver->TickDispatch(Frame);
			if (Pending->bSuccessfullyConnected && !Driver->World)
			{
				Driver->SetWorld(World);
				Pending->NetDriver = Driver;
				Pending->SendJoin();
				Driver->ServerConnection->SetConnectionState(USOCK_Open);
			}
			Driver->TickFlush(Frame);
		}
	};

	class FScene
	{
	public:
		FScene(bool bWithGraph, bool bKnowAll)
		{
			AReplicatedBuilding::bSeenFromEverywhere = bKnowAll;
			GetMutableDefault<AReplicatedBuilding>()->bAlwaysRelevant = bKnowAll;
			Game = MakeGame();
			World = Game->GetWorld();
			FURL URL(nullptr, TEXT("local:///?game=/Script/Engine.GameModeBase?MaxPlayers=20"), TRAVEL_Absolute);
			URL.Port = 0;
			World->SetGameMode(URL);
			UNetDriver* Settings = GetMutableDefault<UNetDriver>(UIpNetDriver::StaticClass());
			Settings->MaxClientRate = Settings->MaxInternetClientRate = 100'000'000;
			GetMutableDefault<UPlayer>()->ConfiguredInternetSpeed = 100'000'000;
			World->Listen(URL);
			World->InitializeActorsForPlay(URL);
			World->BeginPlay();
			if (bWithGraph)
			{
				World->GetNetDriver()->SetReplicationDriver(NewObject<UBuildingGraph>(World->GetNetDriver()));
			}
			for (int32 Index = 0; Index < NumActors; ++Index)
			{
				Actors.push_back(World->SpawnActor<AReplicatedBuilding>(FVector(Index % 250 * 800.0, Index / 250 * 800.0, 0.0), FRotator::ZeroRotator));
			}
			for (int32 Index = 0; Index < NumClients; ++Index)
			{
				Bots.push_back(std::make_unique<FBot>(URL.Port));
			}
			// Everybody stands somewhere else.
			int32 NumPlaced = 0;
			for (int32 Frames = 0; Frames < 30; ++Frames)
			{
				Tick(0);
			}
			for (FConstPlayerControllerIterator It = World->GetPlayerControllerIterator(); It; ++It, ++NumPlaced)
			{
				(*It)->SetViewTarget((*It)->GetPawn());
				if (APawn* Pawn = (*It)->GetPawn())
				{
					Pawn->SetActorLocation(FVector(20000.0 + NumPlaced % 5 * 40000.0, 20000.0 + NumPlaced / 5 * 40000.0, 0.0));
				}
			}
			int64 Before = -1;
			for (int32 Quiet = 0; Quiet < 30; Quiet = Before == GetNumKnown() ? Quiet + 1 : 0) // until everybody knows all that he is to know
			{
				Before = GetNumKnown();
				Tick(0);
			}
		}

		~FScene()
		{
			Bots.clear();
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
				Actors[size_t(Random.RandHelper(NumActors))]->SetContents(++Value);
			}
			UNetDriver* Driver = World->GetNetDriver();
			const double Start = FPlatformTime::Seconds();
			Driver->TickDispatch(Frame);
			Driver->TickFlush(Frame);
			const double End = FPlatformTime::Seconds();
			for (const std::unique_ptr<FBot>& Bot : Bots)
			{
				Bot->Tick();
			}
			return End - Start;
		}

		int64 GetNumKnown() const
		{
			int64 Num = 0;
			for (const UNetConnection* Connection : World->GetNetDriver()->ClientConnections)
			{
				Num += Connection->ActorChannelMap().Num();
			}
			return Num;
		}
		int64 GetSentBytes() const
		{
			int64 Bytes = 0;
			for (const UNetConnection* Connection : World->GetNetDriver()->ClientConnections)
			{
				Bytes += Connection->OutTotalBytes;
			}
			return Bytes;
		}

		UGameInstance* Game;
		UWorld* World;
		std::vector<AReplicatedBuilding*> Actors;
		std::vector<std::unique_ptr<FBot>> Bots;
		FRandomStream Random{ 3 };
		int32 Value = 0;
	};

	void ServerFrame(benchmark::State& State)
	{
		FScene Scene(State.range(0) != 0, State.range(1) != 0);
		const int64 Before = Scene.GetSentBytes();
		for (auto _ : State)
		{
			State.SetIterationTime(Scene.Tick(int32(State.range(2))));
		}
		State.counters["bytes"] = double(Scene.GetSentBytes() - Before) / double(State.iterations()) / NumClients;
		State.counters["known"] = double(Scene.GetNumKnown()) / NumClients;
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
