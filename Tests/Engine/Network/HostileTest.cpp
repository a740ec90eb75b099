#include "NetFixture.h"

#include "Engine/ActorChannel.h"
#include "Engine/Engine.h"
#include "Engine/NetConnection.h"
#include "Net/NetSocketObserver.h"
#include "SeedOf.h"

/** Bytes that no honest client sends: they cost him his connection, and nobody else anything. */
class FHostile : public FNetFixture
{
protected:
	FTestWorld& Server = Open();
	FTestWorld& Good = Join(Server);

	/** The well-behaved player still plays. */
	void ExpectUnharmed()
	{
		NetSockets::SetLocalConditions(FNetLineConditions());
		ASSERT_TRUE(Good.GetPlayer());
		const int32 Before = PlayerAtServer(Server)->Numbers.Num();
		PlayerOf(Good)->Server_Number(1);
		Advance(0.2);
		EXPECT_EQ(PlayerAtServer(Server)->Numbers.Num(), Before + 1);
	}
};

TEST_F(FHostile, DamagedAndRepeatedDatagrams)
{
	for (int32 Index = 0; Index < 20; ++Index)
	{
		Server->SpawnActor<ANetActor>()->AddPart(Index);
	}
	for (int32 Seed = 1; Seed <= 40; ++Seed)
	{
		FTestWorld& Bad = Join(Server);
		ASSERT_TRUE(Bad.GetPlayer()) << Seed;
		const int32 Port = Bad->GetNetDriver()->GetSocket()->GetLocalAddress().Port;
		NetSockets::SetLocalConditions({ .Delay = 0.01, .Jitter = 0.05, .Loss = 0.05, .Duplicates = 0.2, .Damage = 0.5, .Port = Port, .Seed = SeedOf(Seed) });
		for (int32 Frame = 0; Frame < 60 && PlayerOf(Bad); ++Frame)
		{
			PlayerOf(Bad)->Server_Number(Frame);
			PlayerOf(Bad)->Server_Use(Bad.GetPlayer(), ANetPushActor::StaticClass(), FNetTicket());
			Find<ANetActor>(Server)->Number = Frame;
			Find<ANetActor>(Server)->Text = FString::ChrN(Frame, TEXT('x'));
			Tick();
		}
		CloseWorld(Bad);
		NetSockets::SetLocalConditions(FNetLineConditions());
		Advance(0.1);
	}
	ExpectUnharmed();
}

class FRandomBits : public FHostile, public testing::WithParamInterface<int32>
{};

INSTANTIATE_TEST_SUITE_P(Seed, FRandomBits, testing::Values(1, 2, 3));

TEST_P(FRandomBits, CostTheSenderHisConnection)
{
	FRandomStream Random(SeedOf(GetParam()));
	int32 NumClosed = 0;
	for (int32 Round = 0; Round < 50; ++Round)
	{
		FTestWorld& Bad = Join(Server);
		ASSERT_TRUE(Bad.GetPlayer()) << Round;
		UNetConnection* Connection = Bad->GetNetDriver()->ServerConnection;
		for (int32 Count = 0; Count < 20; ++Count)
		{
			// The control channel, or that of his own controller.
			UChannel* Channel = Round % 2 ? Connection->FindChannel(0) : Connection->FindActorChannelRef(Bad.GetPlayer());
			FOutBunch Bunch(Channel);
			Bunch.bReliable = Random.FRand() < 0.8f;
			if (Round % 2)
			{
				uint8 Kind = uint8(Random.RandHelper(14));
				Bunch << Kind;
			}
			else
			{
				Bunch.WriteIntWrapped(uint32(Random.RandHelper(10) ? 1 : Random.RandHelper(3)), 3); // mostly calls
				Bunch.WriteBit(uint8(Random.RandHelper(4) != 0));
			}
			for (int32 Left = Random.RandHelper(400); Left > 0; --Left)
			{
				Bunch.WriteBit(uint8(Random.RandHelper(Round % 3 + 2) == 0));
			}
			Channel->SendBunch(Bunch);
		}
		Advance(0.15);
		NumClosed += Server->GetNetDriver()->ClientConnections.Num() == 1;
		CloseWorld(Bad);
		Advance(0.1);
	}
	EXPECT_GT(NumClosed, 33);
	ExpectUnharmed();
}

TEST_F(FHostile, WhoeverReadsNothingIsLetGo)
{
	FTestWorld& Bad = Join(Server);
	ANetActor* Actor = Server->SpawnActor<ANetActor>();
	Advance(0.1);
	// He keeps talking, and nothing reaches him.
	UNetConnection* Deaf = Server->GetNetDriver()->ClientConnections[1];
	const FString Text = FString::ChrN(1000000, TEXT('x'));
	const int32 Port = Bad->GetNetDriver()->GetSocket()->GetLocalAddress().Port;
	NetSockets::SetLocalConditions({ .Delay = 1000.0, .Port = Port });
	for (int32 Count = 0; Count < 100 && Deaf->GetConnectionState() != USOCK_Closed; ++Count)
	{
		Actor->Multicast_Tell(Text);
		Tick();
	}
	EXPECT_EQ(Deaf->GetConnectionState(), USOCK_Closed);
}

TEST_F(FHostile, DatagramsFromStrangers)
{
	FString Error;
	const TUniquePtr<INetSocket> Stranger = NetSockets::OpenLocal(0, Error);
	FNetAddress Address;
	Address.Port = uint16(Server->URL.Port);
	FRandomStream Random(SeedOf(6));
	for (int32 Count = 0; Count < 20000; ++Count)
	{
		uint8 Data[INetSocket::MaxDatagram];
		const int32 Num = Random.RandHelper(Count % 2 ? 70 : sizeof(Data));
		for (int32 Index = 0; Index < Num; ++Index)
		{
			Data[Index] = uint8(Random.RandHelper(256));
		}
		Data[0] = uint8(Random.RandHelper(10));
		Stranger->SendTo(Address, Data, Num);
		if (Count % 1000 == 0)
		{
			Tick();
		}
	}
	Tick();
	EXPECT_EQ(Server->GetNetDriver()->ClientConnections.Num(), 1);
	ExpectUnharmed();
}

/** The attacker has a whole network of addresses, as every customer has in IPv6, or many networks. */
class FUnfinishedLogins : public FHostile, public testing::WithParamInterface<bool>
{};

INSTANTIATE_TEST_SUITE_P(OfOneNetworkOrMany, FUnfinishedLogins, testing::Bool());

TEST_P(FUnfinishedLogins, KeepNobodyOut)
{
	FNetAddress Address;
	Address.Port = uint16(Server->URL.Port);
	TArray<TUniquePtr<INetSocket>> Strangers;
	for (uint64 Nonce = 1; Nonce <= 300; ++Nonce)
	{
		FString Error;
		INetSocket& Stranger = *Strangers.Add_GetRef(NetSockets::OpenLocal(0, Error));
		FNetAddress Host = { .Bytes = { 0x20, 0x01, 0x0d, 0xb8 } };
		const int32 Last = GetParam() ? 7 : 15;
		Host.Bytes[Last - 1] = uint8(Nonce >> 8);
		Host.Bytes[Last] = uint8(Nonce);
		NetSockets::MoveLocal(Stranger.GetLocalAddress().Port, Host);
		uint8 Data[64] = { 1, 'T', 'S', 'N', '1' }; // asks for a cookie
		FMemory::Memcpy(Data + 9, &Nonce, sizeof(Nonce));
		Stranger.SendTo(Address, Data, sizeof(Data));
		Advance(0.1);
		FNetAddress From;
		ASSERT_EQ(Stranger.ReceiveFrom(From, Data, sizeof(Data)), int32(sizeof(Data)));
		Data[0] = 3; // and shows it
		Stranger.SendTo(Address, Data, sizeof(Data));
	}
	Advance(0.1);
	EXPECT_EQ(Server->GetNetDriver()->ClientConnections.Num(), 1 + 256);
	EXPECT_TRUE(Join(Server).GetPlayer());
	ExpectUnharmed();
}

TEST_F(FHostile, OnlyPlayersMayTellNames)
{
	FTestWorld& Bad = Join(Server);
	Server->GetNetDriver()->ClientConnections[1]->SetClientLoginState(EClientLoginState::Welcomed);
	FOutBunch Bunch(Bad->GetNetDriver()->ServerConnection->FindChannel(0));
	Bunch.bReliable = true;
	uint8 Kind = 8, NumNames = 0;
	Bunch << Kind << NumNames;
	Bunch.Channel->SendBunch(Bunch);
	Advance(0.1);
	EXPECT_EQ(Server->GetNetDriver()->ClientConnections.Num(), 1);
	ExpectUnharmed();
}

TEST_F(FHostile, AClientCannotLetItsUnreliableMessagesWaitAtTheServer)
{
	FTestWorld& Bad = Join(Server);
	UActorChannel* const Channel = Bad->GetNetDriver()->ServerConnection->FindActorChannelRef(Bad.GetPlayer());
	NetSockets::SetLocalConditions({ .Delay = 0.1 });
	PlayerOf(Bad)->Server_Number(1);
	Tick();
	FOutBunch Bunch(Channel);
	Bunch.After = Channel->GetLastSent();
	Channel->SendBunch(Bunch);
	Advance(0.5);
	EXPECT_EQ(Server->GetNetDriver()->ClientConnections.Num(), 1);
	ExpectUnharmed();
}

TEST_F(FHostile, AServerCannotGiveAChannelASecondActor)
{
	ANetActor* Actor = Server->SpawnActor<ANetActor>();
	Advance(0.2);
	UNetConnection* Connection = Server->GetNetDriver()->ClientConnections[0];
	FOutBunch Bunch(Connection->FindActorChannelRef(Actor));
	Bunch.bOpen = true;
	UObject* Other = Server->SpawnActor<ANetActor>();
	UObject* Class = Other->GetClass();
	UObject* Level = Actor->GetLevel();
	Bunch << Other << Class << Level;
	for (int32 Count = 0; Count < 3; ++Count)
	{
		Bunch.WriteBit(0);
	}
	Bunch.Channel->SendBunch(Bunch);
	Advance(0.1);
	EXPECT_EQ(Server->GetNetDriver()->ClientConnections.Num(), 0); // the client has left
}

TEST_F(FHostile, AClientOpensNoChannelOutsideOfItsList)
{
	// A packet by hand: no channel of the server's has such a number.
	UNetConnection* Connection = Server->GetNetDriver()->ClientConnections[0];
	FBitWriter Writer(0, true);
	uint8 Kind = 5, NumWords = 1;
	uint32 Session = Connection->GetSessionId(), PacketId = uint32(Connection->OutTotalPackets) + 20, None = 0;
	Writer << Kind << Session << PacketId << None << NumWords << None;
	for (const uint8 Flag : { 1, 1, 0 }) // reliable, opens, does not close
	{
		Writer.WriteBit(Flag);
	}
	uint32 ChIndex = 0xfffffff0;
	Writer.SerializeIntPacked(ChIndex);
	Writer.WriteIntWrapped(0, 1024);
	for (const uint8 Flag : { 1, 1, 0 }) // first and last part, needs no names
	{
		Writer.WriteBit(Flag);
	}
	Writer.SerializeIntPacked(None);
	Writer.WriteBit(1);
	Server->GetNetDriver()->GetSocket()->SendTo(Connection->GetRemoteAddress(), Writer.GetData(), int32(Writer.GetNumBytes()));
	Advance(0.2);
	EXPECT_TRUE(Good.GetPlayer());
}
