/*
 * Opens a server and one or two clients in one process, makes remote calls between them and
 * compares what arrives with what was sent. Arrivals are read from the Numbers and Bytes of the
 * player controllers, from the Level of a part or from the event log that FNetEvents keeps.
 * Nothing travels until the worlds tick, so a call and its check always have Tick, Advance or
 * AdvanceUntil between them. Several tests first give the simulated line delay, loss or
 * duplicates, with a fixed seed, so that order and single delivery are really put to the test.
 */
#include "NetFixture.h"

#include "Engine/NetConnection.h"
#include "SeedOf.h"

using FCalls = FNetFixture;

TEST_F(FCalls, ReliableOnesArriveInOrderBothWays)
{
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.1, .Loss = 0.2, .Duplicates = 0.1, .Seed = SeedOf(3) });
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ANetPlayerController* Here = PlayerOf(Client);
	ASSERT_TRUE(Here);
	ANetPlayerController* There = PlayerAtServer(Server);
	TArray<int32> Expected;
	for (int32 Index = 0; Index < 300; ++Index)
	{
		Here->Server_Number(Index);
		There->Client_Number(Index);
		Expected.Add(Index);
		// Calls go out in groups: index 0 alone, then 1 to 10, and so on to 281 to 290; the last
		// nine leave during the wait below. Spread over many packets, they can be lost or overtake
		// each other.
		if (Index % 10 == 0)
		{
			Tick();
		}
	}
	AdvanceUntil([&] { return Here->Numbers.Num() == 300 && There->Numbers.Num() == 300; });
	EXPECT_EQ(Here->Numbers, Expected);
	EXPECT_EQ(There->Numbers, Expected);
}

TEST_F(FCalls, LargeArgumentsAreSplitAndJoined)
{
	NetSockets::SetLocalConditions({ .Delay = 0.02, .Jitter = 0.02, .Loss = 0.05, .Seed = SeedOf(5) });
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ANetPlayerController* Here = PlayerOf(Client);
	ANetPlayerController* There = PlayerAtServer(Server);
	TArray<uint8> Bytes;
	for (int32 Index = 0; Index < 60000; ++Index)
	{
		// The first term alone would repeat every 256 bytes, so the second shifts each block by
		// one: index 0 gives 0, index 256 gives 7937, which is 1 as a byte. Swapped or repeated
		// pieces therefore change the result.
		Bytes.Add(uint8(Index * 31 + Index / 256));
	}
	Here->Server_Bytes(Bytes);
	There->Client_Bytes(Bytes);
	AdvanceUntil([&] { return Here->Bytes.Num() > 0 && There->Bytes.Num() > 0; });
	EXPECT_EQ(Here->Bytes, Bytes);
	EXPECT_EQ(There->Bytes, Bytes);
}

TEST_F(FCalls, ArgumentsAreWrittenOnceForEachSend)
{
	NetSockets::SetLocalConditions({ .Loss = 0.5, .Seed = SeedOf(2) });
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ANetActor* Actor = Server->SpawnActor<ANetActor>();
	// The client needs its own copy of the actor before it can pass it as an argument.
	AdvanceUntil([&] { return Find<ANetActor>(Client) != nullptr; });
	FNetTicket::NumWritten = 0;
	FNetTicket Ticket;
	Ticket.Number = 17;
	// The class has no number at the server yet: the client tells its path.
	PlayerOf(Client)->Server_Use(Find<ANetActor>(Client), ANetPushActor::StaticClass(), Ticket);
	EXPECT_TRUE(AdvanceUntil([&] { return FNetEvents::Count(*FString::Printf(TEXT("server: uses %s, NetPushActor, 17"), *Actor->GetName())) == 1; }));
	// Half of the packets are lost, so the call may be sent several times, but a repeat must reuse
	// the bits of the first writing.
	EXPECT_EQ(FNetTicket::NumWritten, 1);
}

TEST_F(FCalls, MulticastsReachEverybodyOnce)
{
	FTestWorld& Server = Open();
	Join(Server);
	FTestWorld& Client = Join(Server);
	ANetActor* Actor = Server->SpawnActor<ANetActor>();
	Actor->Multicast_Tell(TEXT("at once")); // nobody knows the actor yet
	Actor->Multicast_Hint(3);
	Advance(0.2);
	EXPECT_EQ(FNetEvents::Count(TEXT("client: told at once")), 2);
	// A multicast from the server also runs on the server itself, once, besides once on each of
	// the two clients.
	EXPECT_EQ(FNetEvents::Count(TEXT("server: told at once")), 1);
	EXPECT_EQ(FNetEvents::Count(TEXT("client: hint 3")), 2);
	Actor->Multicast_Hint(4);
	Find<ANetActor>(Client)->Multicast_Tell(TEXT("myself"));
	Advance(0.2);
	EXPECT_EQ(FNetEvents::Count(TEXT("client: hint 4")), 2);
	// The text has no "client:" or "server:" before it, so this one count covers all three worlds.
	EXPECT_EQ(FNetEvents::Count(TEXT("told myself")), 1) << "a client's multicast stays with him";
}

TEST_F(FCalls, AnActorAtTheAddressOfADestroyedOneIsCalledAtOnce)
{
	constexpr int32 NumActors = 100;
	FTestWorld& Server = Open();
	Join(Server);
	TArray<ANetActor*> Actors;
	for (int32 Index = 0; Index < NumActors; ++Index)
	{
		Actors.Add(Server->SpawnActor<ANetActor>());
	}
	Advance(1.0);

	// The client does not hear of the end of the old actors for a while.
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	for (ANetActor* const Actor : Actors)
	{
		Actor->Destroy();
	}
	// Frees the memory of the destroyed actors now, so that new ones can get their addresses. With
	// a hundred of each, some reuse is likely.
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	for (int32 Index = 0; Index < NumActors; ++Index)
	{
		Server->SpawnActor<ANetActor>()->Multicast_Tell(TEXT("hello"));
	}
	Advance(0.2);
	// Until here no packet got through, so the client learns of the old actors' end and of the new
	// ones' calls only after this.
	NetSockets::SetLocalConditions({});
	Advance(1.0);
	EXPECT_EQ(FNetEvents::Count(TEXT("client: told hello")), NumActors);
}

TEST_F(FCalls, CallsOnWhatIsNotHisAreDropped)
{
	FTestWorld& Server = Open();
	FTestWorld& First = Join(Server);
	Join(Server);
	ANetActor* Actor = Server->SpawnActor<ANetActor>();
	UNetPart* Part = Actor->AddPart(1);
	Advance(0.2);
	ANetActor* Copy = Find<ANetActor>(First);
	ASSERT_TRUE(Copy && Copy->Parts.Num() == 1);
	Copy->Parts[0]->Server_Raise(5);
	Advance(0.2);
	// The part began with level 1. The actor has no owner, so the call has no connection to travel
	// by.
	EXPECT_EQ(Part->Level, 1);

	// One that says it is his is found out at the server.
	Copy->SetOwner(First.GetPlayer());
	Copy->Parts[0]->Server_Raise(5);
	Advance(0.2);
	EXPECT_EQ(Part->Level, 1);
	// Such a call is ignored without punishment: both clients stay connected.
	EXPECT_EQ(Server->GetNetDriver()->ClientConnections.Num(), 2);
}

TEST_F(FCalls, ARefusedCallClosesThatConnectionOnly)
{
	FTestWorld& Server = Open();
	FTestWorld& Bad = Join(Server);
	FTestWorld& Good = Join(Server);
	PlayerOf(Bad)->Server_Number(-1);
	Advance(0.5);
	EXPECT_EQ(Server->GetNetDriver()->ClientConnections.Num(), 1);
	EXPECT_EQ(Server->GetNumPlayerControllers(), 1);
	PlayerOf(Good)->Server_Number(1);
	Advance(0.2);
	// With the other player gone, the only controller left at the server is that of Good.
	EXPECT_EQ(PlayerAtServer(Server)->Numbers, TArray<int32>({ 1 }));
}

TEST_F(FCalls, ANewPartIsCalledBehindManyOtherCalls)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	FActorSpawnParameters Params;
	// A client call goes to the connection of the owner, so the actor must belong to the player.
	Params.Owner = PlayerAtServer(Server);
	ANetActor* Actor = Server->SpawnActor<ANetActor>(Params);
	UNetPart* Part = Actor->AddPart(1);
	Advance(0.2);
	for (int32 Count = 0; Count < 100; ++Count)
	{
		Part->Client_Raised(1);
	}
	// This part is called in the frame of its creation, behind a hundred calls on a part that the
	// client already knows. Neither may get lost or end the connection.
	Actor->AddPart(2)->Client_Raised(2);
	Advance(0.5);
	EXPECT_EQ(FNetEvents::Count(TEXT("client: raised to 1")), 100);
	EXPECT_EQ(FNetEvents::Count(TEXT("client: raised to 2")), 1);
	EXPECT_TRUE(Client.GetPlayer());
}

TEST_F(FCalls, AnObjectWithMuchToTellHoldsUpOnlyItself)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ANetActor* const Talker = Server->SpawnActor<ANetActor>();
	ANetActor* const Other = Server->SpawnActor<ANetActor>();
	Advance(0.5);
	// Both rounds send 1,500,000 characters: once as a single text, once as 1500 texts of 1000
	// each.
	for (const int32 NumMessages : { 1, 1500 })
	{
		FNetEvents::Events.Reset();
		for (int32 Index = 0; Index < NumMessages; ++Index)
		{
			Talker->Multicast_Tell(FString::ChrN(1'500'000 / NumMessages, TEXT('x')));
		}
		Talker->Multicast_Tell(TEXT("after"));
		for (int32 Index = 1; Index <= 20; ++Index)
		{
			PlayerAtServer(Server)->Client_Number(Index);
			// The rounds use 2 to 21 and 1501 to 1520, so each step is a real change with a text
			// of its own in the log.
			Other->Number = NumMessages + Index;
			Advance(0.2);
			EXPECT_EQ(PlayerOf(Client)->Numbers.Last(), Index);
			EXPECT_GE(FNetEvents::Find(*FString::Printf(TEXT(" to %d with text"), NumMessages + Index)), 0);
			// During the first second, five steps of 0.2, the last text must still be waiting.
			// Otherwise the long texts did not fill the line and the other checks would prove
			// nothing.
			EXPECT_TRUE(Index > 5 || FNetEvents::Find(TEXT("client: told after")) < 0) << "the line was not busy";
		}
		ASSERT_TRUE(AdvanceUntil([] { return FNetEvents::Find(TEXT("client: told after")) >= 0; }));
		EXPECT_EQ(FNetEvents::Count(TEXT("client: told xxx")), NumMessages);
		EXPECT_LT(FNetEvents::Find(TEXT("client: told xxx")), FNetEvents::Find(TEXT("client: told after")));
	}
}
