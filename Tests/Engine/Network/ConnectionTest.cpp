#include "NetFixture.h"

#include "Containers/StringConv.h"
#include "EncryptionComponent.h"
#include "Engine/Engine.h"
#include "Engine/NetConnection.h"
#include "GameFramework/GameStateBase.h"
#include "GameFramework/PlayerState.h"
#include "LogLines.h"
#include "Misc/ScopeExit.h"
#include "Net/NetSocketObserver.h"
#include "NetGame.h"
#include "SeedOf.h"
#include "UObject/UnrealType.h"

#include <algorithm>
#include <openssl/hmac.h>

TEST_F(FConnections, ALostPlayerTimesOutAndComesBack)
{
	FTestWorld& Server = Open();
	Server->GetNetDriver()->ConnectionTimeout = 5.f;
	FTestWorld& Client = Join(Server);
	ASSERT_TRUE(Client.GetPlayer());
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	Advance(4.0);
	EXPECT_EQ(Server->GetNumPlayerControllers(), 1);
	Advance(2.0);
	EXPECT_EQ(Server->GetNumPlayerControllers(), 0);
	EXPECT_EQ(Server->GetNetDriver()->ClientConnections.Num(), 0);

	NetSockets::SetLocalConditions(FNetLineConditions());
	Advance(5.0);
	EXPECT_EQ(Server->GetNumPlayerControllers(), 0) << "Whom the server has let go does not come back without being asked.";
	FTestWorld& Again = Join(Server);
	EXPECT_TRUE(Again.GetPlayer());
	EXPECT_EQ(Server->GetNumPlayerControllers(), 1);
}

TEST_F(FConnections, NoSilenceThatEndsInTimeLosesAnything)
{
	constexpr int32 NumFrames = 1650; // 55 of the 60 seconds after which the connection times out
	FTestWorld& Server = Open();
	for (const FNetLineConditions& Silence :
		{ FNetLineConditions{ .Loss = 1.0 }, FNetLineConditions{ .Loss = 0.1, .bIsDeaf = true }, FNetLineConditions{ .Loss = 0.1, .bIsMute = true } })
	{
		SCOPED_TRACE(Silence.bIsDeaf ? "Nothing reaches the client." : Silence.bIsMute ? "Nothing reaches the server." : "Nothing reaches anybody.");
		FTestWorld& Client = Join(Server);
		ANetActor* const Actor = Server->SpawnActor<ANetActor>();
		Advance(0.2);
		FNetLineConditions OfClient = Silence;
		OfClient.Port = Client->GetNetDriver()->GetSocket()->GetLocalAddress().Port;
		FNetEvents::Events.Reset();
		const auto Play = [&](int32 FirstFrame, int32 EndFrame)
		{
			for (int32 Frame = FirstFrame; Frame < EndFrame; ++Frame)
			{
				Actor->Number = Frame;
				Actor->Multicast_Tell(TEXT("again"));
				PlayerOf(Client)->Server_Number(Frame);
				Tick();
			}
		};
		// Some messages are already lost when the silence begins.
		NetSockets::SetLocalConditions({ .Delay = 0.1, .Loss = 0.3, .Seed = SeedOf(1) });
		Play(0, 30);
		NetSockets::SetLocalConditions(OfClient);
		Play(30, NumFrames);
		NetSockets::SetLocalConditions({});
		Advance(5.0);
		ASSERT_TRUE(PlayerAtServer(Server));
		EXPECT_EQ(Find<ANetActor>(Client)->Number, NumFrames - 1);
		EXPECT_EQ(FNetEvents::Count(TEXT("client: told again")), NumFrames);
		EXPECT_EQ(PlayerAtServer(Server)->Numbers.Num(), NumFrames);
		CloseWorld(Client);
		Actor->Destroy();
		Advance(0.5);
	}
}

TEST_F(FConnections, APlayerWhoseRouterGivesHimAnotherPortPlaysOn)
{
	FTestWorld& Server = Open();
	FTestWorld& First = Join(Server);
	FTestWorld& Second = Join(Server);
	const uint16 OldPort = GetPort(First);
	NetSockets::MoveLocal(OldPort);
	ASSERT_EQ(NetSockets::MoveLocal(GetPort(Second)), OldPort) << "The second gets the port that the first has had.";
	for (const FTestWorld* const Client : { &First, &Second })
	{
		PlayerOf(*Client)->Server_Number(5);
	}
	ANetActor* const Actor = Server->SpawnActor<ANetActor>();
	Advance(4.0);
	for (FConstPlayerControllerIterator It = Server->GetPlayerControllerIterator(); It; ++It)
	{
		EXPECT_EQ(CastChecked<ANetPlayerController>(It->Get())->Numbers.Num(), 1);
	}
	EXPECT_TRUE(Actor && Find<ANetActor>(First) && Find<ANetActor>(Second));
	EXPECT_EQ(Server->GetNetDriver()->ClientConnections.Num(), 2);
}

TEST_F(FConnections, APlayerPlaysOnIfSomebodyElseHasGotHisPortDuringASilence)
{
	FTestWorld::FOptions Options;
	Options.GameInstanceClass = UNetGameInstance::StaticClass();
	FTestWorld& Server = OpenWorld(TEXT("/Tests/Maps/Empty?game=/Script/TestNetwork.NetGameMode"), Options);
	UNetGameInstance::ClientKey = TEXT("secret of Gate7");
	for (const TCHAR* const Token : { TEXT(""), TEXT("?EncryptionToken=Gate7") })
	{
		SCOPED_TRACE(testing::PrintToString(FString(Token)));
		FTestWorld& First = OpenClient(Server, Token, Options);
		const TWeakObjectPtr<ANetPlayerController> Player = PlayerOf(First);
		const TWeakObjectPtr<ANetPlayerController> PlayerThere = PlayerAtServer(Server);
		ASSERT_TRUE(Player.IsValid() && PlayerThere.IsValid());
		const uint16 OldPort = GetPort(First);
		const int32 NewPort = NetSockets::MoveLocal(OldPort);
		NetSockets::SetLocalConditions({ .Port = NewPort, .bIsMute = true });
		Player->Server_Number(5);
		Advance(3.0);
		FTestWorld& Second = OpenClient(Server, FString(), Options);
		ASSERT_TRUE(Second.GetPlayer());
		ASSERT_EQ(GetPort(Second), OldPort);
		NetSockets::SetLocalConditions({});
		PlayerOf(Second)->Server_Number(6);
		Advance(5.0);
		ASSERT_TRUE(PlayerThere.IsValid() && Player.IsValid()) << "He was thrown out.";
		EXPECT_EQ(PlayerThere->Numbers, TArray<int32>({ 5 }));
		PlayerThere->Client_Number(7);
		Advance(0.5);
		EXPECT_EQ(Player->Numbers, TArray<int32>({ 7 }));
		CloseWorld(First);
		CloseWorld(Second);
		Advance(0.5);
	}
}

TEST_F(FConnections, NobodyElseGetsThePacketsOfAPlayer)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	const UNetConnection* const Connection = Server->GetNetDriver()->ClientConnections[0];
	const FNetAddress Before = Connection->GetRemoteAddress();
	FString Error;
	const TUniquePtr<INetSocket> Stranger = NetSockets::OpenLocal(0, Error);
	FNetAddress Address;
	Address.Port = uint16(Server->URL.Port);
	// He has seen the number of the session, and shows it with the cookie that he gets, but without the proof.
	uint8 Data[64] = { 1, 'T', 'S', 'N', '1' };
	Stranger->SendTo(Address, Data, sizeof(Data));
	Advance(0.1);
	FNetAddress From;
	ASSERT_EQ(Stranger->ReceiveFrom(From, Data, sizeof(Data)), int32(sizeof(Data)));
	Data[0] = 3;
	for (const uint32 SessionId : { Connection->GetSessionId(), Connection->GetSessionId() + 1 })
	{
		FMemory::Memcpy(Data + 41, &SessionId, sizeof(SessionId));
		Stranger->SendTo(Address, Data, sizeof(Data));
		Advance(0.1);
		uint8 Answer[sizeof(Data)];
		EXPECT_EQ(Stranger->ReceiveFrom(From, Answer, sizeof(Answer)), int32(sizeof(Answer))) << "The server tells nobody which sessions exist.";
	}
	EXPECT_TRUE(Connection->GetRemoteAddress() == Before);
	PlayerOf(Client)->Server_Number(5);
	Advance(0.2);
	EXPECT_EQ(PlayerAtServer(Server)->Numbers.Num(), 1);
}

TEST_F(FConnections, AProofOfAnAddressCountsOnlyOnce)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	const uint16 ServerPort = uint16(Server->URL.Port);
	TArray<uint8> Proof;
	NetSockets::SetLocalObserver(
		[&](const FNetAddress& Receiver, const uint8* Data, int32 Num)
		{
			if (Receiver.Port == ServerPort && Data[0] == 3)
			{
				Proof = TArray<uint8>(Data, Num);
			}
		});
	const uint16 FirstPort = uint16(NetSockets::MoveLocal(GetPort(Client)));
	Advance(3.0);
	NetSockets::SetLocalObserver(nullptr);
	const UNetConnection* const Connection = Server->GetNetDriver()->ClientConnections[0];
	ASSERT_EQ(Connection->GetRemoteAddress().Port, FirstPort);
	ASSERT_FALSE(Proof.IsEmpty());

	const uint16 SecondPort = uint16(NetSockets::MoveLocal(FirstPort));
	Advance(3.0);
	ASSERT_EQ(Connection->GetRemoteAddress().Port, SecondPort);
	FString Error;
	const TUniquePtr<INetSocket> Stranger = NetSockets::OpenLocal(FirstPort, Error);
	ASSERT_TRUE(Stranger);
	FNetAddress Address;
	Address.Port = ServerPort;
	Stranger->SendTo(Address, Proof.GetData(), Proof.Num());
	Advance(0.1);
	EXPECT_EQ(Connection->GetRemoteAddress().Port, SecondPort);
}

namespace
{
	/** The first handshake that leads to a login, and what somebody who has recorded it can do. */
	class FRecordedHandshake
	{
	public:
		FNetAddress Address; // of the server

		explicit FRecordedHandshake(FWorldFixture& InFixture, const FTestWorld& Server)
			: Fixture(InFixture)
		{
			Address.Port = uint16(Server->URL.Port);
			NetSockets::SetLocalObserver(
				[this](const FNetAddress& Receiver, const uint8* Data, int32 Num)
				{
					if (Receiver == Address && Data[0] == 3 && Num == Size)
					{
						Record(Data);
					}
				});
		}
		~FRecordedHandshake() { NetSockets::SetLocalObserver(nullptr); }

		/** Asks the server for a cookie and returns it, with the proof of a session that follows from the recorded bytes if the number of one is given. */
		void Shake(INetSocket& Socket, uint32 SessionId = 0)
		{
			uint8 Data[INetSocket::MaxDatagram] = { 1, 'T', 'S', 'N', '1' };
			Socket.SendTo(Address, Data, Size);
			Fixture.Tick();
			for (FNetAddress From; Socket.ReceiveFrom(From, Data, sizeof(Data)) >= 0;)
			{
				if (Data[0] != 2)
				{
					continue;
				}
				Data[0] = 3;
				if (SessionId != 0)
				{
					FMemory::Memcpy(Data + ProofBegin, &SessionId, sizeof(SessionId));
					uint8 Digest[32];
					HMAC(EVP_sha256(), Recorded + SecretBegin, SecretSize, Data + SecretBegin, SecretSize, Digest, nullptr);
					FMemory::Memcpy(Data + ProofBegin + sizeof(SessionId), Digest, 16);
				}
				Record(Data);
				Socket.SendTo(Address, Data, Size);
			}
			Fixture.Tick();
		}

	private:
		void Record(const uint8* Response)
		{
			if (Recorded[0] == 0)
			{
				FMemory::Memcpy(Recorded, Response, Size);
			}
		}

		static constexpr int32 Size = 64, SecretBegin = 9, SecretSize = 32, ProofBegin = 41;
		FWorldFixture& Fixture;
		uint8 Recorded[Size] = {};
	};
}

TEST_F(FConnections, APlayerWhoKeepsChangingHisPortDoesNotFillTheLog)
{
	FTestWorld& Server = Open();
	FRecordedHandshake Handshake(*this, Server);
	Join(Server);
	const UNetConnection* const Connection = Server->GetNetDriver()->ClientConnections[0];
	FString Error;
	const TUniquePtr<INetSocket> Ports[] = { NetSockets::OpenLocal(0, Error), NetSockets::OpenLocal(0, Error) };
	const FLogLines Log;
	int32 NumChanges = 0;
	for (int32 Try = 0; Try < 1500; ++Try)
	{
		INetSocket& Port = *Ports[Try % 2];
		Handshake.Shake(Port, Connection->GetSessionId());
		NumChanges += Connection->GetRemoteAddress() == Port.GetLocalAddress();
	}
	EXPECT_GT(NumChanges, 1000);
	EXPECT_LT(Log.Get().Num(), 700);
}

TEST_F(FConnections, APlayerIsAnsweredFromTheAddressThatHisLastHandshakeHasCalled)
{
	FTestWorld::FOptions Options = PlainGame;
	Options.bOverUdp = true;
	FTestWorld& Server = OpenWorld(TEXT("/Tests/Maps/Empty?game=/Script/TestNetwork.NetGameMode"), Options);
	const TArray<TObjectPtr<UNetConnection>>& Connections = Server->GetNetDriver()->ClientConnections;
	FRecordedHandshake Handshake(*this, Server);
	FString Error;
	const TUniquePtr<INetSocket> Client = NetSockets::OpenUdp(0, Error);
	for (const TCHAR* const Host : { TEXT("127.0.0.1"), TEXT("127.0.1.1") })
	{
		Handshake.Address = FNetAddress::Resolve(Host, Server->URL.Port)[0];
		Handshake.Shake(*Client, Connections.IsEmpty() ? 0 : Connections[0]->GetSessionId());
		Advance(1.5); // The server sends something in each second.
		FNetAddress Last;
		uint8 Data[INetSocket::MaxDatagram];
		while (Client->ReceiveFrom(Last, Data, sizeof(Data)) >= 0)
		{
		}
		ASSERT_EQ(Connections.Num(), 1);
		EXPECT_TRUE(Last == Handshake.Address) << TCHAR_TO_UTF8(*Last.ToString());
	}
}

TEST_F(FConnections, TheHandshakeOfAnEncryptedConnectionTellsNothingThatTakesOrEndsIt)
{
	FTestWorld::FOptions Options;
	Options.GameInstanceClass = UNetGameInstance::StaticClass();
	FTestWorld& Server = OpenWorld(TEXT("/Tests/Maps/Empty?game=/Script/TestNetwork.NetGameMode"), Options);
	UNetGameInstance::ClientKey = TEXT("secret of Gate7");
	FRecordedHandshake Handshake(*this, Server);
	FTestWorld& Client = OpenClient(Server, TEXT("?EncryptionToken=Gate7"), Options);
	ASSERT_TRUE(Client.GetPlayer() && Client->GetNetDriver()->ServerConnection->IsEncryptionEnabled());
	const UNetConnection* const Connection = Server->GetNetDriver()->ClientConnections[0];
	const FNetAddress Before = Connection->GetRemoteAddress();

	FString Error;
	const TUniquePtr<INetSocket> Stranger = NetSockets::OpenLocal(0, Error);
	Handshake.Shake(*Stranger, Connection->GetSessionId());
	EXPECT_TRUE(Connection->GetRemoteAddress() == Before);

	// Now he sends and reads packets with the player's address, and logs in with it.
	const uint16 OtherPort = uint16(NetSockets::MoveLocal(Before.Port));
	{
		const TUniquePtr<INetSocket> Impostor = NetSockets::OpenLocal(Before.Port, Error);
		ASSERT_TRUE(Impostor);
		Handshake.Shake(*Impostor);
	}
	ASSERT_EQ(NetSockets::MoveLocal(OtherPort), Before.Port);
	PlayerOf(Client)->Server_Number(5);
	Advance(4.0);
	ASSERT_TRUE(PlayerAtServer(Server));
	EXPECT_EQ(PlayerAtServer(Server)->Numbers.Num(), 1);
}

TEST_F(FConnections, AllPlayersOfAHouseJoinAtTheSameMoment)
{
	constexpr int32 NumPlayers = 120;
	constexpr double LogInterval = 60.0;
	const FLogLines Log(TEXT("LogNet"));
	FTestWorld& Server = OpenWorld(TEXT("/Tests/Maps/Empty?game=/Script/TestNetwork.NetGameMode?MaxPlayers=120"), PlainGame);
	TArray<FTestWorld*> Clients;
	for (int32 Index = 0; Index < NumPlayers; ++Index)
	{
		Clients.Add(&OpenClient(Server, FString(), PlainGame, 0.0));
	}
	EXPECT_TRUE(AdvanceUntil([&] { return std::ranges::all_of(Clients, [](const FTestWorld* Each) { return Each->GetPlayer() != nullptr; }); }, 10.0));
	EXPECT_EQ(Server->GetNumPlayerControllers(), NumPlayers);
	Advance(LogInterval, 1.f);
	for (const FLogLines::FLine& Line : Log.Get())
	{
		EXPECT_GT(Line.Verbosity, ELogVerbosity::Warning) << TCHAR_TO_UTF8(*Line.Text);
	}
}

TEST_F(FConnections, LeavingIsHeardAtOnce)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	CloseWorld(Client);
	Advance(0.1);
	EXPECT_EQ(Server->GetNumPlayerControllers(), 0);

	FTestWorld& Other = Join(Server);
	int32 NumFailures = 0;
	const FDelegateHandle Handle = GEngine->OnNetworkFailure().AddLambda(
		[&NumFailures](UWorld*, UNetDriver*, ENetworkFailure::Type, const FString&) { ++NumFailures; });
	GEngine->ShutdownWorldNetDriver(Server);
	Advance(0.1);
	GEngine->OnNetworkFailure().Remove(Handle);
	EXPECT_EQ(NumFailures, 1);
	(void)Other;
}

TEST_F(FConnections, TokensGiveKeysAndWrongOnesAreTurnedAway)
{
	struct FCase
	{
		const TCHAR* Name;
		const TCHAR* Token;
		const TCHAR* ClientKey;
		EEncryptionFailureAction OnFailure;
		bool bJoins;
		bool bEncrypts;
	};
	const FCase Cases[] = {
		{ TEXT("the right key"), TEXT("Gate7"), TEXT("secret of Gate7"), EEncryptionFailureAction::Default, true, true },
		{ TEXT("an unknown token"), TEXT("Gate8"), TEXT("secret of Gate7"), EEncryptionFailureAction::Default, false, false },
		{ TEXT("an unknown token, allowed"), TEXT("Gate8"), TEXT("secret of Gate7"), EEncryptionFailureAction::AllowConnection, true, false },
		{ TEXT("the token without the key"), TEXT("Gate7"), TEXT("a guess"), EEncryptionFailureAction::Default, false, true },
		{ TEXT("no token"), nullptr, TEXT(""), EEncryptionFailureAction::Default, true, false },
	};
	FTestWorld::FOptions Options;
	Options.GameInstanceClass = UNetGameInstance::StaticClass();
	FTestWorld& Server = OpenWorld(TEXT("/Tests/Maps/Empty?game=/Script/TestNetwork.NetGameMode"), Options);
	UNetGameInstance* Game = Cast<UNetGameInstance>(Server.GetGameInstance());
	for (const FCase& Case : Cases)
	{
		SCOPED_TRACE(testing::PrintToString(FString(Case.Name)));
		Game->FailureAction = Case.OnFailure;
		UNetGameInstance::ClientKey = Case.ClientKey;
		FTestWorld& Client = OpenClient(Server, Case.Token ? FString(TEXT("?EncryptionToken=")) + Case.Token : FString(), Options, 3.0);
		EXPECT_EQ(Client.GetPlayer() != nullptr, Case.bJoins);
		if (Case.bJoins && Client.GetPlayer())
		{
			EXPECT_EQ(Client->GetNetDriver()->ServerConnection->IsEncryptionEnabled(), Case.bEncrypts);
			NetSockets::MoveLocal(GetPort(Client)); // The key also proves who he is at another address.
			PlayerOf(Client)->Server_Number(5);
			Advance(4.0);
			EXPECT_EQ(PlayerAtServer(Server)->Numbers.Num(), 1);
		}
		CloseWorld(Client);
		Advance(0.2);
		Server->GetNetDriver()->InitialConnectTimeout = 1.f;
		Advance(1.5);
		Server->GetNetDriver()->InitialConnectTimeout = 60.f;
	}
}

TEST_F(FConnections, AClientWithOtherTypesIsRefusedAndToldWhy)
{
	UFunction* const Call = ANetPlayerController::StaticClass()->FindFunctionByName(TEXT("Server_Number"));
	FProperty* const Property = ANetActor::StaticClass()->FindPropertyByName(TEXT("Number"));
	FProperty* const Member = FNetItem::StaticStruct()->FindPropertyByName(TEXT("Value"));
	const auto Toggle = [](auto& Flags, auto Flag) { Flags = std::remove_reference_t<decltype(Flags)>(Flags ^ Flag); };
	const struct
	{
		const char* Change;
		TFunction<void()> ToggleChange;
	} Cases[] = {
		{ "a call is no longer sent", [&] { Toggle(Call->FunctionFlags, FUNC_Net); } },
		{ "a property is no longer replicated", [&] { Toggle(Property->PropertyFlags, CPF_Net); } },
		{ "a member of a struct is no longer sent", [&] { Toggle(Member->PropertyFlags, CPF_RepSkip); } },
		{ "a struct writes its bytes by itself", [&] { Toggle(FNetItem::StaticStruct()->StructFlags, STRUCT_NetSerializeNative); } },
		{ "a struct has another base",
			[&]
			{
				UScriptStruct* const Struct = FNetTicket::StaticStruct();
				Struct->SetSuperStruct(Struct->GetSuperStruct() ? nullptr : FNetPair::StaticStruct());
			} },
	};
	FString Reason;
	const FDelegateHandle Handle = GEngine->OnNetworkFailure().AddLambda(
		[&Reason](UWorld*, UNetDriver*, ENetworkFailure::Type, const FString& Text) { Reason = Text; });
	ON_SCOPE_EXIT { GEngine->OnNetworkFailure().Remove(Handle); };

	FTestWorld& Server = Open();
	EXPECT_TRUE(Join(Server).GetPlayer());
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(Case.Change);
		Reason.Reset();
		Case.ToggleChange();
		EXPECT_FALSE(Join(Server).GetPlayer());
		Case.ToggleChange();
		EXPECT_EQ(Reason, TEXT("The server has another version of the game, so update the older of the two"));
	}
	EXPECT_TRUE(Join(Server).GetPlayer());
}

TEST_F(FConnections, TwoClientsPlayOverUdp)
{
	FTestWorld::FOptions Options = PlainGame;
	Options.bOverUdp = true;
	FTestWorld& Server = OpenWorld(TEXT("/Tests/Maps/Empty?game=/Script/TestNetwork.NetGameMode"), Options);
	ASSERT_GT(Server->URL.Port, 0);
	FTestWorld& First = OpenClient(Server, TEXT("?Name=Ada"), Options);
	FTestWorld& Second = OpenClient(Server, TEXT("?Name=Grace"), Options);
	ASSERT_TRUE(First.GetPlayer() && Second.GetPlayer());
	ANetActor* Actor = Server->SpawnActor<ANetActor>();
	Actor->Number = 3;
	EXPECT_TRUE(AdvanceUntil([&] { return Find<ANetActor>(First) && Find<ANetActor>(Second); }, 5.0));
	PlayerOf(Second)->Server_Number(9);
	EXPECT_TRUE(AdvanceUntil(
		[&]
		{
			int32 Sum = 0;
			for (FConstPlayerControllerIterator It = Server->GetPlayerControllerIterator(); It; ++It)
			{
				Sum += Cast<ANetPlayerController>(It->Get())->Numbers.Num();
			}
			return Sum == 1;
		},
		5.0));
	EXPECT_TRUE(AdvanceUntil([&] { return First->GetGameState()->PlayerArray.Num() == 2 && Second.GetPlayer()->PlayerState; }, 5.0));
	EXPECT_EQ(Second.GetPlayer()->PlayerState->GetPlayerName(), TEXT("Grace"));
}

TEST_F(FConnections, AHostPlaysHimself)
{
	FTestWorld& Host = OpenWorld(TEXT("/Tests/Maps/Empty?game=/Script/TestNetwork.NetGameMode"), { NM_Standalone, UGameInstance::StaticClass() });
	FString Error;
	ASSERT_TRUE(Host.GetGameInstance()->CreateLocalPlayer(0, Error, true)) << testing::PrintToString(Error);
	EXPECT_EQ(Host->GetNetMode(), NM_Standalone);
	ASSERT_TRUE(Host.GetGameInstance()->EnableListenServer(true));
	EXPECT_EQ(Host->GetNetMode(), NM_ListenServer);

	FTestWorld& Guest = Join(Host);
	ASSERT_TRUE(PlayerOf(Host) && PlayerOf(Guest));
	Advance(0.5);
	EXPECT_EQ(Host->GetNumPlayerControllers(), 2);
	EXPECT_EQ(Guest->GetNumPlayerControllers(), 1);
	EXPECT_EQ(Guest->GetGameState()->PlayerArray.Num(), 2);

	PlayerOf(Host)->Client_Number(1);
	PlayerOf(Host)->Server_Number(2);
	EXPECT_EQ(PlayerOf(Host)->Numbers, TArray<int32>({ 1, 2 })) << "his own calls take no way";
	PlayerOf(Guest)->Server_Number(3);
	Advance(0.5);
	EXPECT_EQ(PlayerOf(Host)->Numbers.Num(), 2);

	ASSERT_TRUE(Host.GetGameInstance()->EnableListenServer(false));
	Advance(0.5);
	EXPECT_EQ(Host->GetNetMode(), NM_Standalone);
	EXPECT_TRUE(PlayerOf(Host));
	EXPECT_EQ(Host->GetNumPlayerControllers(), 1);
}
