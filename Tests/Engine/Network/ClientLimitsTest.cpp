// Well-formed messages with which a client could still harm the server.

#include "NetFixture.h"

#include "Engine/Channel.h"
#include "Engine/NetConnection.h"
#include "Engine/PendingNetGame.h"
#include "Net/NetSocketObserver.h"
#include "UObject/ReceivedNames.h"
#include "UObject/SoftObjectPath.h"
#include "UObject/UObjectIterator.h"

// Plays clients of two kinds: real ones, whose connection is made to send unusual messages, and
// bare sockets that write handshakes and packets byte by byte. Connect comes before SendByHand,
// which needs the session that the server made.
class FClientLimits : public FNetFixture
{
protected:
	// Opened while the fixture is constructed, before the body of a test runs, so tests that
	// change console variables do so with the server already running.
	FTestWorld& Server = Open();

	/** Shakes hands from the socket with a new session, which replaces the one that the socket had before. */
	void Connect(INetSocket& Socket, uint64 Nonce, int32 NumTimes)
	{
		FNetAddress Address, From;
		Address.Port = uint16(Server->URL.Port);
		for (int32 Count = 0; Count < NumTimes; ++Count, ++Nonce)
		{
			// The nonce takes bytes 9 to 16; what follows the first five bytes is otherwise zero.
			// Each round of the loop raises the nonce, so no two greetings of a call are alike.
			uint8 Hello[64] = { 1, 'T', 'S', 'N', '1' };
			FMemory::Memcpy(Hello + 9, &Nonce, sizeof(Nonce));
			Socket.SendTo(Address, Hello, sizeof(Hello));
		}
		Tick();
		uint8 Data[INetSocket::MaxDatagram];
		for (int32 Num; (Num = Socket.ReceiveFrom(From, Data, sizeof(Data))) >= 0;)
		{
			constexpr uint8 Cookie = 2, Response = 3;
			if (Data[0] == Cookie)
			{
				// The server's answer goes back unchanged except for its first byte. Datagrams of
				// other kinds are read and ignored, and a negative size ends the loop.
				Data[0] = Response;
				Socket.SendTo(Address, Data, Num);
			}
		}
		// The first tick let the server answer the greetings, this one lets it take the responses.
		// Without it no session would exist when the method returns.
		Tick();
	}

	/** Sends a packet that no honest client would write. */
	void SendByHand(INetSocket& Socket, uint32 SessionId, uint32 PacketId, TFunctionRef<void(FBitWriter&)> WriteMessages)
	{
		FNetAddress Address;
		Address.Port = uint16(Server->URL.Port);
		FBitWriter Writer(0, true);
		uint8 Packet = 5, NumWords = 1;
		uint32 None = 0;
		Writer << Packet << SessionId << PacketId << None << NumWords << None;
		WriteMessages(Writer);
		// A final set bit marks the end of the content, since the datagram is sent in whole bytes
		// and the messages may end inside one.
		Writer.WriteBit(1);
		Socket.SendTo(Address, Writer.GetData(), int32(Writer.GetNumBytes()));
	}

	/** Begins a reliable message, or a part of one, on the control channel. */
	static void WriteReliableHeader(FBitWriter& Writer, uint32 Sequence, bool bIsFirst, bool bIsLast, uint32 NumNames, uint32 NumBits)
	{
		constexpr uint32 SequenceRange = 1024;
		uint32 Channel = 0;
		for (const bool bFlag : { true, false, false }) // reliable, neither opens nor closes the channel
		{
			Writer.WriteBit(bFlag);
		}
		Writer.SerializeIntPacked(Channel);
		// Only the remainder travels, so 1025 is written as 1. Callers can count on without
		// wrapping the number themselves.
		Writer.WriteIntWrapped(Sequence % SequenceRange, SequenceRange);
		for (const bool bFlag : { bIsFirst, bIsLast, true }) // The last one says that the number of names follows.
		{
			Writer.WriteBit(bFlag);
		}
		Writer.SerializeIntPacked(NumNames);
		Writer.SerializeIntPacked(NumBits);
	}

	// Counts the objects in the whole process, those of the clients included, and not just the
	// entries of ClientConnections. Tests therefore compare with an earlier count.
	static int32 CountConnectionObjects()
	{
		int32 Num = 0;
		for (TObjectIterator<UNetConnection> It; It; ++It)
		{
			++Num;
		}
		return Num;
	}

	// The name stays a string, because client and server share one table of names here: an FName
	// at the client would already make the name whose absence is tested. It is passed by value
	// since the stream operator needs something that it may write to.
	static void SendLevelVisible(FTestWorld& Client, FString Name)
	{
		FOutBunch Bunch(Client->GetNetDriver()->ServerConnection->FindChannel(0));
		Bunch.bReliable = true;
		uint8 LevelVisible = 9, bIsVisible = 1;
		Bunch << LevelVisible << Name << bIsVisible;
		Bunch.Channel->SendBunch(Bunch);
	}

	/** Lets a client in from another host. */
	FTestWorld& JoinFrom(uint8 Host)
	{
		FTestWorld& Client = OpenClient(Server, FString(), PlainGame, 0.0);
		// The socket is reached through the pending game, which is there only until the client has
		// entered. So the client moves before the wait, and the server sees the new host when it
		// lets him in.
		NetSockets::MoveLocal(Client.GetContext().PendingNetGame->NetDriver->GetSocket()->GetLocalAddress().Port, { .Bytes = { 10, 0, 0, Host } });
		EXPECT_TRUE(AdvanceUntil([&] { return Client.GetPlayer() != nullptr; }, 10.0));
		return Client;
	}

	// FNAME_Find looks a name up without adding it, so the question does not change the answer.
	static bool IsName(const FString& Text) { return !FName(*Text, FNAME_Find).IsNone(); }
};

TEST_F(FClientLimits, EndlessHandshakesFillNeitherTheMemoryNorTheLog)
{
	FString Error;
	const TUniquePtr<INetSocket> Stranger = NetSockets::OpenLocal(0, Error);
	const FLogLines Log(TEXT("LogNet"));
	const int32 Before = CountConnectionObjects();
	int32 Most = 0;
	for (int32 Round = 0; Round < 60; ++Round)
	{
		// Rounds use the nonces 1 to 200, 201 to 400 and so on, which makes 12,000 handshakes
		// without a repeat.
		Connect(*Stranger, 1 + Round * 200, 200);
		Most = FMath::Max(Most, CountConnectionObjects() - Before);
	}
	EXPECT_GT(Most, 500) << "the handshakes did not get through";
	// The lower limit shows that sessions really were made, the upper one that replaced sessions
	// do not pile up.
	EXPECT_LT(Most, 1100);
	EXPECT_LT(Log.Get().Num(), 310);
	EXPECT_TRUE(Join(Server).GetPlayer());
}

TEST_F(FClientLimits, WhatAStrangerLeavesUnfinishedHasALimit)
{
	const struct
	{
		const char* Kind;
		uint32 NumNames; // that the server must know before it can read the message
		int32 NumPerPacket;
		uint32 NumBits;
		// The first case sends 400 packets with 100 complete but empty messages each, 40,000 in
		// all. The second sends 400 parts of 1000 bytes, all of one message.
		bool bHasEnd;
	} Cases[] = { { "Empty messages that wait for names", 1'000'000, 100, 0, true }, { "A long message without its end", 0, 1, 8000, false } };
	for (const auto& [Kind, NumNames, NumPerPacket, NumBits, bHasEnd] : Cases)
	{
		FString Error;
		const TUniquePtr<INetSocket> Stranger = NetSockets::OpenLocal(0, Error);
		Connect(*Stranger, 1, 1);
		// Also shows that the stranger of the case before is gone, so index 0 below is the new
		// one.
		ASSERT_EQ(Server->GetNetDriver()->ClientConnections.Num(), 1) << Kind;
		const uint32 SessionId = Server->GetNetDriver()->ClientConnections[0]->GetSessionId();
		constexpr uint32 FirstSequence = 1;
		uint32 Sequence = FirstSequence;
		for (uint32 PacketId = 1; PacketId <= 400; ++PacketId)
		{
			SendByHand(*Stranger, SessionId, PacketId,
				[&](FBitWriter& Writer)
				{
					for (int32 Count = 0; Count < NumPerPacket; ++Count, ++Sequence)
					{
						// With bHasEnd each message is whole, first and last at once. Without it
						// only sequence 1 begins a message and none ends it.
						WriteReliableHeader(Writer, Sequence, Sequence == FirstSequence || bHasEnd, bHasEnd, NumNames, NumBits);
						for (uint32 Bit = 0; Bit < NumBits; ++Bit)
						{
							Writer.WriteBit(1);
						}
					}
				});
		}
		Tick();
		EXPECT_EQ(Server->GetNetDriver()->ClientConnections.Num(), 0) << Kind;
	}
	EXPECT_TRUE(Join(Server).GetPlayer());
}

TEST_F(FClientLimits, NewNamesAreRationedInEveryKindOfMessage)
{
	// A name is charged about 12,800 bytes here, so 1,280,000 pays for about a hundred.
	SetConsoleVariable(TEXT("net.MaxClientNameBytes"), TEXT("1280000")); // about a hundred names for each client
	const auto SendPath = [](FTestWorld& Client, FString Name)
	{
		// Static, so that every path sent gets an identifier of its own, whichever client sends
		// it.
		static uint64 Index = 1000;
		FOutBunch Bunch(Client->GetNetDriver()->ServerConnection->FindChannel(0));
		Bunch.bReliable = true;
		uint8 Paths = 8;
		uint32 Num = 1;
		FNetworkGUID Guid = FNetworkGUID::Make(++Index, true, true), Outer;
		Bunch << Paths;
		Bunch.SerializeIntPacked(Num);
		Bunch << Guid << Outer << Name;
		Bunch.WriteBit(0);
		Bunch.Channel->SendBunch(Bunch);
	};
	const struct
	{
		const TCHAR* Kind;
		TFunction<void(FTestWorld&, FString)> Send;
	} Messages[] = { { TEXT("Level"), SendLevelVisible }, { TEXT("Path"), SendPath } };

	for (const auto& [Kind, Send] : Messages)
	{
		FTestWorld& Client = Join(Server);
		const auto MakeText = [Kind](int32 Index) { return FString::Printf(TEXT("/Fresh/%s%dName"), Kind, Index); };
		for (int32 Index = 0; Index < 400; ++Index)
		{
			Send(Client, MakeText(Index));
		}
		Advance(1.0);
		EXPECT_TRUE(IsName(MakeText(0)) && IsName(MakeText(50))) << testing::PrintToString(FString(Kind));
		// Indexes 50 and 200 lie well to either side of the hundred, so the exact price of a name
		// does not matter.
		EXPECT_FALSE(IsName(MakeText(200)) || IsName(MakeText(399))) << testing::PrintToString(FString(Kind));

		// Names that exist cost nothing.
		const FName Known(TEXT("/Known/Level"));
		// The client has used up its budget by now, so this level gets through only because its
		// name exists already.
		SendLevelVisible(Client, Known.ToString());
		Advance(0.1);
		EXPECT_TRUE(Server->GetNetDriver()->ClientConnections.Last()->ClientVisibleLevelNames.Contains(Known));
	}
}

TEST_F(FClientLimits, ASoftPathIsReadOnlyIfItsNamesAreKnownOrAffordable)
{
	const auto Receive = [](FString Text)
	{
		FNetBitWriter Writer(0);
		Writer << Text;
		FNetBitReader Reader(nullptr, Writer.GetData(), Writer.GetNumBits());
		// Starts at zero for each text, so one read does not use up the budget of the next.
		int32 ClientNameBytes = 0;
		const FClientNameScope Scope(&ClientNameBytes);
		FSoftObjectPath Path;
		Reader << Path;
		return Path;
	};
	const TCHAR* const Paths[] = { TEXT("/Fresh/Soft"), TEXT("/Fresh/Soft.SoftAsset"), TEXT("/Fresh/Soft.SoftAsset:Level.Actor_1") };
	// The order matters: the large budget lets the names be made, then the budget of zero shows
	// that known names can still be read. That zero also holds for the refused path below.
	for (const TCHAR* Budget : { TEXT("33554432"), TEXT("0") })
	{
		SetConsoleVariable(TEXT("net.MaxClientNameBytes"), Budget);
		for (const TCHAR* Path : Paths)
		{
			EXPECT_EQ(Receive(Path).ToString(), FString(Path));
		}
	}
	EXPECT_TRUE(Receive(TEXT("/Fresh/Soft.RefusedAsset")).IsNull());
	EXPECT_FALSE(IsName(TEXT("RefusedAsset")));
}

TEST_F(FClientLimits, AClientGetsNoMoreNamesByJoiningAgain)
{
	SetConsoleVariable(TEXT("net.MaxClientNameBytes"), TEXT("1280000")); // about a hundred names for each client
	const auto MakeText = [](int32 Index) { return FString::Printf(TEXT("/Fresh/Again%03dName"), Index); };
	constexpr int32 NumNames = 200;
	FTestWorld& Greedy = Join(Server);
	for (int32 Index = 0; Index < NumNames; ++Index)
	{
		SendLevelVisible(Greedy, MakeText(Index));
	}
	Advance(1.0);
	CloseWorld(Greedy);
	Advance(0.1);
	// The first 200 names were more than the budget, so this client, from the same host, finds
	// nothing left. The two indexes used here have not been sent before.
	SendLevelVisible(Join(Server), MakeText(NumNames));
	SendLevelVisible(JoinFrom(1), MakeText(NumNames + 1));
	Advance(0.1);
	EXPECT_FALSE(IsName(MakeText(NumNames)));
	EXPECT_TRUE(IsName(MakeText(NumNames + 1))) << "He comes from another host.";
}

TEST_F(FClientLimits, ManyHostsGetNoNamesBeyondTheBudgetOfTheServer)
{
	SetConsoleVariable(TEXT("net.MaxClientNameBytes"), TEXT("12800")); // one name for each client
	const auto MakeText = [](int32 Index) { return FString::Printf(TEXT("/Fresh/Visit%03dName"), Index); };
	constexpr int32 NumVisits = 160;
	for (int32 Visit = 0; Visit < NumVisits; ++Visit)
	{
		FTestWorld& Client = JoinFrom(uint8(1 + Visit));
		SendLevelVisible(Client, MakeText(Visit));
		// The message must reach the server before the client leaves.
		Advance(0.1);
		CloseWorld(Client);
	}
	// The last visitor has a host and a budget of his own, which would pay for one name. Only the
	// 159 visits before him can have used up what the server allows in total.
	EXPECT_FALSE(IsName(MakeText(NumVisits - 1)));
}

TEST_F(FClientLimits, ThePortalOfALoginMakesNoName)
{
	EXPECT_TRUE(OpenClient(Server, TEXT("?Name=Visitor#FreshPortalName"), PlainGame).GetPlayer());
	EXPECT_FALSE(IsName(TEXT("FreshPortalName")));
}

TEST_F(FClientLimits, OnlyAListenServerIsPausedByAClient)
{
	FTestWorld& Listen = OpenWorld(TEXT("/Tests/Maps/Empty?game=/Script/TestNetwork.NetGameMode"), { NM_Standalone, UGameInstance::StaticClass() });
	FString Error;
	// The local player is made first; the world, opened as standalone, starts to listen only if
	// that succeeded.
	ASSERT_TRUE(Listen.GetGameInstance()->CreateLocalPlayer(0, Error, true) && Listen.GetGameInstance()->EnableListenServer(true));
	for (FTestWorld* Host : { &Server, &Listen })
	{
		Join(*Host).GetPlayer()->ServerPause();
		Advance(0.2);
		EXPECT_EQ((*Host)->IsPaused(), Host == &Listen);
	}
}
