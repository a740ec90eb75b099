#include "NetFixture.h"

#include "BasicReplicationGraph.h"
#include "Engine/NetConnection.h"
#include "GameFramework/GameModeBase.h"
#include "Net/NetSocket.h"
#include "SeedOf.h"

#include <functional>
#include <set>

/** A server runs code of the game while it writes to its clients. That code may change what is about to be written. */
class FGameCode : public FNetFixture
{
protected:
	FTestWorld* Server = nullptr;
	/** It runs the code while it is written. */
	ANetPushActor* First = nullptr;
	/** It is written after the first. */
	ANetPushActor* Second = nullptr;

	ANetPushActor* Spawn(int32 Value) const
	{
		ANetPushActor* const Actor = (*Server)->SpawnActor<ANetPushActor>();
		Actor->SetValue(Value);
		return Actor;
	}

	static std::multiset<int32> GetValues(UWorld* World)
	{
		std::multiset<int32> Values;
		for (const ANetPushActor* const Actor : TActorRange<ANetPushActor>(World))
		{
			Values.insert(Actor->Value);
		}
		return Values;
	}
};

TEST_F(FGameCode, MayChangeTheWorldWhileItIsWritten)
{
	const std::pair<const char*, std::function<void()>> Deeds[] = {
		{ "destroys the actor itself", [this] { First->Destroy(); } },
		{ "destroys another actor", [this] { Second->Destroy(); } },
		{ "replicates another actor anew",
			[this]
			{
				Second->SetReplicates(false);
				Second->SetReplicates(true);
			} },
		{ "spawns an actor", [this] { Spawn(5); } },
		{ "closes a connection", [this] { (*Server)->GetNetDriver()->ClientConnections[1]->Close(); } },
	};
	for (const bool bHasBasicGraph : { false, true })
	{
		for (const auto& [Name, Deed] : Deeds)
		{
			for (const bool bIsKnown : { false, true })
			{
				SCOPED_TRACE(std::string(Name) + (bIsKnown ? ", known" : ", new") + (bHasBasicGraph ? ", basic graph" : ", game's graph"));
				Server = &Open();
				UNetDriver* const Driver = (*Server)->GetNetDriver();
				if (bHasBasicGraph)
				{
					Driver->SetReplicationDriver(NewObject<UBasicReplicationGraph>(Driver));
				}
				FTestWorld& Client = Join(*Server);
				FTestWorld& Other = Join(*Server);
				First = Spawn(1);
				Second = Spawn(2);
				if (bIsKnown)
				{
					Advance(1.0);
					First->SetValue(3);
					Second->SetValue(4);
				}
				int32 NumRuns = 0;
				First->WhileWritten = [&]
				{
					if (++NumRuns == 1)
					{
						Deed();
					}
				};
				Advance(2.0);
				EXPECT_GE(NumRuns, 1);
				EXPECT_EQ(GetValues(Client), GetValues(*Server));
				if (Driver->ClientConnections.Num() == 2)
				{
					EXPECT_EQ(GetValues(Other), GetValues(*Server));
				}
				CloseWorld(Other);
				CloseWorld(Client);
				CloseWorld(*Server);
			}
		}
	}
}

TEST_F(FGameCode, MaySpawnActorsThatDoNotWaitForTheirTurnInACrowd)
{
	constexpr int32 NumInCrowd = 500;
	constexpr int32 NumSpawned = 30;
	Server = &Open();
	UNetDriver* const Driver = (*Server)->GetNetDriver();
	Driver->SetReplicationDriver(NewObject<UBasicReplicationGraph>(Driver));
	FTestWorld& Client = Join(*Server);
	for (int32 Index = 0; Index < NumInCrowd; ++Index)
	{
		Spawn(1);
	}
	ASSERT_TRUE(AdvanceUntil([&] { return GetValues(Client).count(1) == NumInCrowd; }));

	First = Spawn(2);
	First->WhileWritten = [this, bHasRun = false]() mutable
	{
		for (int32 Index = 0; Index < NumSpawned && !bHasRun; ++Index)
		{
			Spawn(3);
		}
		bHasRun = true;
	};
	for (int32 Frame = 0; Frame < 4; ++Frame)
	{
		Tick();
	}
	EXPECT_EQ(GetValues(Client).count(3), size_t(NumSpawned));

	// Nor does the client lose any of the crowd for a while.
	for (int32 Frame = 0; Frame < 100; ++Frame)
	{
		Tick();
		ASSERT_EQ(GetValues(Client), GetValues(*Server)) << "frame " << Frame;
	}
}

TEST_F(FGameCode, ReachesAPlayerOnABadLineInTimeHoweverManyActorsMove)
{
	constexpr int32 NumMovers = 200;
	constexpr int32 NumFrames = 1200;
	constexpr int32 LongestDelay = 90; // frames
	Server = &Open();
	FTestWorld& Client = Join(*Server);
	(*Server)->GetNetDriver()->ClientConnections[0]->CurrentNetSpeed = 20000;
	NetSockets::SetLocalConditions({ .Delay = 0.1, .Jitter = 0.05, .Loss = 0.2, .Duplicates = 0.1, .Seed = SeedOf(1) });
	TArray<ANetPushActor*> Movers;
	for (int32 Index = 0; Index < NumMovers; ++Index)
	{
		Movers.Add(Spawn(0));
	}
	for (int32 Frame = 1; Frame <= NumFrames; ++Frame)
	{
		for (ANetPushActor* const Mover : Movers)
		{
			Mover->SetValue(Frame);
		}
		if (Frame % 5 == 0)
		{
			ANetPushActor*& Replaced = Movers[Frame / 5 % NumMovers];
			Replaced->Destroy();
			Replaced = Spawn(Frame);
		}
		Tick();
		int32 Oldest = Frame;
		for (const ANetPushActor* const Actor : TActorRange<ANetPushActor>(Client))
		{
			Oldest = FMath::Min(Oldest, Actor->Value);
		}
		ASSERT_TRUE(Frame < NumFrames / 4 || Frame - Oldest < LongestDelay) << "frame " << Frame << " shows a value of frame " << Oldest;
	}

	// The line breaks for three seconds. What is old by then must not hold up what is new.
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	for (int32 Frame = 0; Frame < 90; ++Frame)
	{
		for (ANetPushActor* const Mover : Movers)
		{
			Mover->SetValue(NumFrames + Frame);
		}
		Tick();
	}
	NetSockets::SetLocalConditions({});
	Advance(2.0);
	EXPECT_EQ(GetValues(Client), GetValues(*Server));
}

TEST_F(FGameCode, MayDestroyAnActorOfTheMapWhenAPlayerLeaves)
{
	Server = &OpenWorld(TEXT("/Tests/Maps/Net"), PlainGame);
	FTestWorld& Leaving = Join(*Server);
	FTestWorld& Staying = Join(*Server);
	const auto CountMapActors = [](UWorld* World)
	{
		int32 Num = 0;
		for (TActorIterator<ANetActor> It(World); It; ++It)
		{
			++Num;
		}
		return Num;
	};
	const int32 NumBefore = CountMapActors(Staying);
	ASSERT_GT(NumBefore, 0);
	const FDelegateHandle Handle = FGameModeEvents::GameModeLogoutEvent.AddLambda(
		[this](AGameModeBase*, AController*)
		{
			if (ANetActor* const Actor = Find<ANetActor>(*Server))
			{
				Actor->Destroy();
			}
		});
	CloseWorld(Leaving);
	Advance(2.0);
	FGameModeEvents::GameModeLogoutEvent.Remove(Handle);
	EXPECT_EQ(CountMapActors(*Server), NumBefore - 1);
	EXPECT_EQ(CountMapActors(Staying), NumBefore - 1);
}
