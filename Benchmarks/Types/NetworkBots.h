#pragma once

#include "Engine/NetConnection.h"
#include "Engine/PendingNetGame.h"
#include "Engine/World.h"
#include "HAL/PlatformTime.h"
#include "IpNetDriver.h"

#include <memory>
#include <vector>

/** The clients of a server whose net driver is measured. They take everything in and make nothing of it. */
class FNetworkBots
{
public:
	static constexpr float Frame = 1.f / 30.f;

	/** Connects the bots over lines without a speed limit, and waits until they have joined. */
	void Join(UWorld* InServer, int32 Num)
	{
		Server = InServer;
		Server->GetNetDriver()->MaxClientRate = Server->GetNetDriver()->MaxInternetClientRate = 100'000'000;
		GetMutableDefault<UPlayer>()->ConfiguredInternetSpeed = 100'000'000;
		for (int32 Index = 0; Index < Num; ++Index)
		{
			Bots.push_back(std::make_unique<FBot>(Server->URL.Port));
		}
		for (int32 Frames = 0; Frames < 30; ++Frames)
		{
			Tick();
		}
	}
	void Leave() { Bots.clear(); }

	/** Runs one frame of the network. Returns the seconds that the server's net driver took. */
	double Tick()
	{
		const double Start = FPlatformTime::Seconds();
		Server->GetNetDriver()->TickDispatch(Frame);
		Server->GetNetDriver()->TickFlush(Frame);
		const double End = FPlatformTime::Seconds();
		TickBots();
		return End - Start;
	}

	/** Runs the bots' side of a frame, for a caller that ticks the server itself. */
	void TickBots()
	{
		for (const std::unique_ptr<FBot>& Bot : Bots)
		{
			Bot->Tick();
		}
	}

	/** Runs frames until no bot has got or lost an actor for QuietFrames. */
	void TickUntilAllIsKnown(int32 QuietFrames)
	{
		for (int32 Quiet = 0; Quiet < QuietFrames;)
		{
			const int64 Before = GetNumKnown();
			Tick();
			Quiet = Before == GetNumKnown() ? Quiet + 1 : 0;
		}
	}

	/** These return the sum over all bots. */
	int64 GetNumKnown() const
	{
		int64 Num = 0;
		for (const UNetConnection* Connection : Server->GetNetDriver()->ClientConnections)
		{
			Num += Connection->ActorChannelMap().Num();
		}
		return Num;
	}
	int64 GetSentBytes() const
	{
		int64 Bytes = 0;
		for (const UNetConnection* Connection : Server->GetNetDriver()->ClientConnections)
		{
			Bytes += Connection->OutTotalBytes;
		}
		return Bytes;
	}

private:
	/** The far end of one connection. */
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

	UWorld* Server = nullptr;
	std::vector<std::unique_ptr<FBot>> Bots;
};
