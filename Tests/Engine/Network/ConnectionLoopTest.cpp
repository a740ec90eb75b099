/*
 * Plays the same random game twice, with the connection loop of the replication graph on one
 * thread and then on several, and demands the same packets for every player. Play builds the
 * worlds, changes actors frame by frame and collects by port what the server sends, and the test
 * compares the two results. This works only if nothing but the loop flags differs between the
 * plays. Seeds, player numbers and garbage collections are therefore fixed, while logins and
 * session numbers are left out.
 */
#include "NetFixture.h"

#include "BasicReplicationGraph.h"
#include "Engine/NetConnection.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerState.h"
#include "Net/NetSocketObserver.h"
#include "SeedOf.h"

#include <algorithm>
#include <map>

/** The packets that a server sends to its players. */
class FConnectionLoops : public FNetFixture, public testing::WithParamInterface<const char*>
{
protected:
	/** All packets to one player, in their order. The number of his session is left out, because it is random. */
	using FPackets = std::vector<std::string>;

	virtual void SetUp() override
	{
		// The process numbers its players, so the second play would tell other numbers.
		LoginHandle = FGameModeEvents::GameModePostLoginEvent.AddLambda(
			[](AGameModeBase* GameMode, APlayerController* Player) { Player->PlayerState->SetPlayerId(GameMode->GetNumPlayers()); });
	}
	virtual void TearDown() override
	{
		// The event and the observer outlive the fixture, so both are reset here for the tests
		// that follow.
		FGameModeEvents::GameModePostLoginEvent.Remove(LoginHandle);
		NetSockets::SetLocalObserver(nullptr);
		FNetFixture::TearDown();
	}

	/**
	 * Plays at random over bad lines, one of them slow, with players who come and go and with game code that changes the world while the server writes.
	 * Returns the packets to each player by his port.
	 */
	std::map<uint16, FPackets> Play(EParallelForFlags LoopFlags)
	{
		NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.05, .Loss = 0.05, .Duplicates = 0.02, .Seed = SeedOf(5) });
		SetSeed(1);
		FTestWorld& Server = Open();
		UNetDriver* const Driver = Server->GetNetDriver();
		// The parameter is a char pointer; making one side a string compares the text and not the
		// addresses. With the other value the server keeps the graph that it already has.
		if (GetParam() == std::string("BasicGraph"))
		{
			Driver->SetReplicationDriver(NewObject<UBasicReplicationGraph>(Driver));
		}
		CastChecked<UReplicationGraph>(Driver->GetReplicationDriver())->ConnectionLoopFlags = LoopFlags;

		std::map<uint16, FPackets> Packets;
		NetSockets::SetLocalObserver(
			[&Packets, Driver](const FNetAddress& Receiver, const uint8* Data, int32 Num)
			{
				constexpr int32 HeadSize = 1 + sizeof(uint32); // the kind and the number of the session
				// The address is looked up among the connections at the moment of sending, so
				// packets from before the join, or to somebody without a connection, are not
				// recorded.
				for (const UNetConnection* Connection : Driver->ClientConnections)
				{
					// A login has random numbers.
					if (Connection->GetRemoteAddress() == Receiver && Connection->GetClientLoginState() == EClientLoginState::ReceivedJoin)
					{
						Packets[Receiver.Port].emplace_back(reinterpret_cast<const char*>(Data) + HeadSize, size_t(Num - HeadSize));
					}
				}
			});

		FRandomStream Random(SeedOf(4));
		std::vector<FTestWorld*> Clients;
		TArray<AActor*> Actors;
		for (int32 Frame = 0; Frame < 900; ++Frame)
		{
			// Frames 0 to 500 bring six players. At frame 700 this check still sees six, because
			// the third leaves further down, so the next one joins at frame 800.
			if (Frame % 100 == 0 && Clients.size() < 6)
			{
				Clients.push_back(&OpenClient(Server, FString::Printf(TEXT("?Name=Player%d"), Frame), PlainGame));
			}
			if (Frame % 300 == 0)
			{
				GEngine->ForceGarbageCollection(); // The engine's own moments would differ from play to play, and clients hear of what it clears.
			}
			if (Frame == 400)
			{
				Driver->ClientConnections[1]->SetNetSpeed(0); // as slow as a line can be
			}
			if (Frame == 700)
			{
				CloseWorld(*Clients[2]);
				Clients.erase(Clients.begin() + 2);
			}
			if (Actors.Num() < 200 && Random.FRand() < 0.4f)
			{
				UClass* const Class = Random.FRand() < 0.5f ? ANetActor::StaticClass() : ANetPushActor::StaticClass();
				Actors.Add(Server->SpawnActor<AActor>(Class, FVector(Random.FRand() * 40000.0, 0, 0), FRotator::ZeroRotator));
				if (ANetPushActor* const Push = Cast<ANetPushActor>(Actors.Last()))
				{
					// Runs while the server writes the actor and draws from the same stream as the
					// main loop. If actors were written in another order, all later choices would
					// differ and the packets with them.
					Push->WhileWritten = [&Server, &Actors, &Random]
					{
						if (Random.FRand() < 0.05f)
						{
							ChangeActor(Server, Actors, Random, Random.RandHelper(1000));
						}
					};
				}
			}
			for (int32 Change = 0; Change < 10 && Actors.Num() > 0; ++Change)
			{
				ChangeActor(Server, Actors, Random, Frame);
			}
			if (Frame % 50 == 0)
			{
				MoveViewers(Server, Random);
			}
			Tick();
		}
		// Stops the recording before the worlds close, so farewells are not compared. The observer
		// also holds a reference to Packets, which ends with this method.
		NetSockets::SetLocalObserver(nullptr);
		while (!Clients.empty())
		{
			CloseWorld(*Clients.back());
			Clients.pop_back();
		}
		CloseWorld(Server);
		return Packets;
	}

private:
	FDelegateHandle LoginHandle;

	static void MoveViewers(UWorld* Server, FRandomStream& Random)
	{
		// Pawns move within the same range of 40,000 units in which actors appear, so the
		// distances between them keep changing.
		for (FConstPlayerControllerIterator It = Server->GetPlayerControllerIterator(); It; ++It)
		{
			if (APawn* const Pawn = (*It)->GetPawn())
			{
				Pawn->SetActorLocation(FVector(Random.FRand() * 40000.0, 0, 0));
			}
		}
	}

	static void ChangeActor(UWorld* Server, TArray<AActor*>& Actors, FRandomStream& Random, int32 Frame)
	{
		const int32 Index = Random.RandHelper(Actors.Num());
		AActor* const Actor = Actors[Index];
		AActor* const Other = Actors[Random.RandHelper(Actors.Num())];
		// Values 0 to 3 change dormancy, owner or lifetime and return. The other eight of twelve
		// go on to change properties below.
		switch (Random.RandHelper(12))
		{
		case 0: Actor->SetNetDormancy(Random.FRand() < 0.5f ? DORM_DormantAll : DORM_Awake); return;
		case 1: Actor->FlushNetDormancy(); return;
		case 2: Actor->SetOwner(Actor->GetOwner() ? nullptr : Server->GetFirstPlayerController()); return;
		case 3:
			if (Random.FRand() < 0.1f)
			{
				// Leaves the list before it is destroyed, so that no later change picks it. With
				// one case in twelve and a chance of 0.1, about one change in 120 gets here.
				Actors.RemoveAt(Index);
				// The cast to void gives both branches the same type, which the operator needs.
				Random.FRand() < 0.3f ? Actor->TearOff() : void(Actor->Destroy());
			}
			return;
		default: break;
		}
		if (ANetPushActor* const Push = Cast<ANetPushActor>(Actor))
		{
			Push->SetValue(Frame);
			// The part is made at the first change and kept from then on, so later changes only
			// alter its level.
			Push->LoosePart = Push->LoosePart ? Push->LoosePart.Get() : NewObject<UNetPart>(Push);
			Push->LoosePart->Level = Frame;
			return;
		}
		ANetActor* const Rich = CastChecked<ANetActor>(Actor);
		switch (Random.RandHelper(8))
		{
		case 0: Rich->Number = Frame; break;
		case 1: Rich->Text = FString::Printf(TEXT("%d"), Frame); break;
		case 2: Rich->Counter.Value += Frame; break;
		case 3: Rich->Friend = Other; break;
		case 4:
			Rich->Items.Items.AddDefaulted_GetRef().Value = Frame;
			Rich->Items.Items.Last().Target = Other;
			// A fast array sends only items that are marked, so the new values would stay
			// unnoticed without this.
			Rich->Items.MarkItemDirty(Rich->Items.Items.Last());
			break;
		case 5: Rich->AddPart(Frame); break;
		case 6: Rich->bSendSwitched = !Rich->bSendSwitched; break;
		default: Rich->OnlyForOwner = Rich->NotForOwner = Rich->OnlyAtFirst = Rich->Switched = Frame; break;
		}
	}
};

INSTANTIATE_TEST_SUITE_P(All, FConnectionLoops, testing::Values("BasicGraph", "GameGraph"), [](const auto& Info) { return std::string(Info.param); });

TEST_P(FConnectionLoops, SendTheSamePacketsOnOneThreadAndOnAll)
{
	const std::map<uint16, FPackets> Expected = Play(EParallelForFlags::ForceSingleThread);
	const std::map<uint16, FPackets> Packets = Play(EParallelForFlags::Unbalanced);
	ASSERT_EQ(Expected.size(), 6u);
	ASSERT_EQ(Packets.size(), Expected.size());
	for (const auto& [Port, Wanted] : Expected)
	{
		const FPackets& Sent = Packets.at(Port);
		// The length of the common beginning. If 120 packets are wanted and 118 equal ones were
		// sent, this is 118, and the comparison with both sizes below fails although no packet
		// differs.
		const size_t NumSame = size_t(std::ranges::mismatch(Wanted, Sent).in1 - Wanted.begin());
		// Keeps the test from passing with players who got hardly anything.
		EXPECT_GT(Wanted.size(), 100u);
		EXPECT_TRUE(NumSame == Wanted.size() && NumSame == Sent.size()) << "port " << Port << " gets another packet " << NumSame << " of " << Wanted.size();
	}
}
