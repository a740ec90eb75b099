#include "NetFixture.h"

#include "BasicReplicationGraph.h"
#include "Containers/StringConv.h"
#include "EncryptionComponent.h"
#include "Engine/Engine.h"
#include "Engine/NetConnection.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/GameStateBase.h"
#include "GameFramework/PlayerState.h"
#include "LogLines.h"
#include "Misc/ScopeExit.h"
#include "Net/Core/PushModel/PushModel.h"
#include "Net/NetSocketObserver.h"
#include "NetGame.h"
#include "RoughLines.h"
#include "SeedOf.h"
#include "UObject/UnrealType.h"

#include <algorithm>
#include <openssl/hmac.h>

using FConnections = FNetFixture;

/** Everything that both sides are to agree on, as text. */
static FString Describe(UWorld* World)
{
	TArray<FString> Lines;
	for (TActorIterator<ANetActor> It(World); It; ++It)
	{
		FString Line = FString::Printf(TEXT("%s: %d %s %s %d %d friend %s items"), *It->GetActorLocation().ToString(), It->Number, *It->Text,
			*It->Place.ToString(), It->Pushed, It->Counter.Value, It->Friend ? *It->Friend->GetActorLocation().ToString() : TEXT("none"));
		TArray<FString> Items;
		for (const FNetItem& Item : It->Items.Items)
		{
			Items.Add(FString::Printf(TEXT(" %d for %s"), Item.Value, Item.Target ? *Item.Target->GetActorLocation().ToString() : TEXT("none")));
		}
		Items.Sort();
		Line += FString::Join(Items, TEXT(","));
		for (const UNetPart* Part : It->Parts)
		{
			Line += FString::Printf(TEXT(" part %d"), Part ? Part->Level : -1);
		}
		Lines.Add(Line);
	}
	Lines.Sort();
	return FString::Join(Lines, TEXT("\n"));
}

/** The way in which the server chooses what its clients get. */
class FBadLine : public FNetFixture, public testing::WithParamInterface<const char*>
{
protected:
	/** Replaces the game's graph, which the configuration names, with the basic graph or with the net driver's own choice. */
	static void ChooseReplicationDriver(UNetDriver* Driver)
	{
		if (GetParam() != std::string("GameGraph"))
		{
			Driver->SetReplicationDriver(GetParam() == std::string("BasicGraph") ? NewObject<UBasicReplicationGraph>(Driver) : nullptr);
		}
	}

	/** Spawns, changes and destroys actors at random. At the end, every client is to get all of them. */
	void PlayAtRandom(FTestWorld& Server, int32 Seed, int32 NumFrames, TFunctionRef<void()> OnFrame = [] {});
};

INSTANTIATE_TEST_SUITE_P(All, FBadLine, testing::Values("Driver", "BasicGraph", "GameGraph"), [](const auto& Info) { return std::string(Info.param); });

void FBadLine::PlayAtRandom(FTestWorld& Server, int32 Seed, int32 NumFrames, TFunctionRef<void()> OnFrame)
{
	FRandomStream Random(SeedOf(Seed));
	TArray<ANetActor*> Actors;
	for (int32 Frame = 0; Frame < NumFrames; ++Frame)
	{
		if (Actors.Num() < 60 && Random.FRand() < 0.2f)
		{
			Actors.Add(Server->SpawnActor<ANetActor>(FVector(Frame, 0, 0), FRotator::ZeroRotator));
		}
		for (int32 Change = 0; Change < 8 && Actors.Num() > 0; ++Change)
		{
			const int32 Index = Random.RandHelper(Actors.Num());
			ANetActor* Actor = Actors[Index];
			switch (Random.RandHelper(15))
			{
			case 0: Actor->Number = Frame; break;
			case 1: Actor->Text = FString::Printf(TEXT("%d"), Frame); break;
			case 2: Actor->Place.X = Frame; break;
			case 3:
				Actor->Pushed = Frame;
				MARK_PROPERTY_DIRTY_FROM_NAME(ANetActor, Pushed, Actor);
				break;
			case 4: Actor->Counter.Value += Frame; break;
			case 5: Actor->Friend = Actors[Random.RandHelper(Actors.Num())]; break;
			case 6:
				Actor->Items.Items.AddDefaulted_GetRef().Value = Frame;
				Actor->Items.Items.Last().Target = Actors[Random.RandHelper(Actors.Num())];
				Actor->Items.MarkItemDirty(Actor->Items.Items.Last());
				break;
			case 7:
				if (Actor->Items.Items.Num() > 0)
				{
					Actor->Items.Items.RemoveAt(0);
					Actor->Items.MarkArrayDirty();
				}
				break;
			case 8: Actor->AddPart(Frame); break;
			case 9: Actor->FlushNetDormancy(); break;
			case 10: Actor->SetNetDormancy(Random.FRand() < 0.5f ? DORM_DormantAll : DORM_Awake); break;
			case 11:
				Actor->bAlwaysRelevant = !Actor->bAlwaysRelevant;
				Actor->bOnlyRelevantToOwner = !Actor->bAlwaysRelevant;
				break;
			case 12:
				if (Actor->Parts.Num() > 0)
				{
					Actor->Parts.Last()->Level = Frame;
				}
				break;
			case 13: Actor->SetOwner(Actor->GetOwner() ? nullptr : Server->GetFirstPlayerController()); break;
			default:
				if (Random.FRand() < 0.05f)
				{
					for (ANetActor* Other : Actors)
					{
						Other->Friend = Other->Friend == Actor ? nullptr : Other->Friend.Get();
						Other->Items.Items.RemoveAll([Actor](const FNetItem& Item) { return Item.Target == Actor; });
						Other->Items.MarkArrayDirty();
					}
					Actor->Destroy();
					Actors.RemoveAt(Index);
				}
			}
		}
		Tick();
		OnFrame();
	}
	for (ANetActor* Actor : Actors)
	{
		Actor->bAlwaysRelevant = true;
		Actor->bOnlyRelevantToOwner = false;
		Actor->SetNetDormancy(DORM_Awake);
	}
}

TEST_P(FBadLine, AWorldPlayedOverItEndsEqual)
{
	NetSockets::SetLocalConditions({ .Delay = 0.1, .Jitter = 0.06, .Loss = 0.05, .Duplicates = 0.02, .Seed = SeedOf(11) });
	FTestWorld& Server = Open();
	ChooseReplicationDriver(Server->GetNetDriver());
	Server->GetNetDriver()->RelevantTimeout = 0.3f; // actors go and come back all the time
	FTestWorld& First = Join(Server);
	FTestWorld& Second = Join(Server);
	ASSERT_TRUE(First.GetPlayer() && Second.GetPlayer());
	PlayAtRandom(Server, 4, 900);
	Advance(5.0);
	const FString Expected = Describe(Server);
	EXPECT_FALSE(Expected.IsEmpty());
	EXPECT_EQ(Describe(First), Expected);
	EXPECT_EQ(Describe(Second), Expected);
	const UNetConnection* Connection = First->GetNetDriver()->ServerConnection;
	EXPECT_GT(Connection->InTotalPacketsLost, 0);
	EXPECT_NEAR(Connection->AvgLag, 0.3, 0.12);
}

TEST_P(FBadLine, AWorldPlayedThroughAllItsTroublesEndsEqual)
{
	constexpr int32 NumFrames = 2400;
	struct FSeeds
	{
		int32 Troubles, Losses, Play;
	};
	// These seeds have found faults. As soon as the game draws another number of random numbers, they are as good as any others.
	const FSeeds Games[] = { { -1640044686, 327649735, -1669157485 }, { 1599641437, -155137666, 247689866 } };
	for (const FSeeds& Seeds : Games)
	{
		FRoughLines Lines(SeedOf(Seeds.Troubles));
		Lines.SetAll({ .Delay = 0.05, .Jitter = 0.03, .Loss = 0.05, .Duplicates = 0.02, .Seed = SeedOf(Seeds.Losses) });
		FTestWorld& Server = Open();
		ChooseReplicationDriver(Server->GetNetDriver());
		Server->GetNetDriver()->RelevantTimeout = 0.3f;
		FTestWorld* const Clients[] = { &Join(Server), &Join(Server), &Join(Server) };
		std::string Troubles;
		PlayAtRandom(Server, Seeds.Play, NumFrames,
			[&]
			{
				for (size_t Index = 0; Index < std::size(Clients); ++Index)
				{
					const std::string News = Lines.Tick(*Clients[Index], DefaultStep);
					Troubles += News.empty() ? News : std::to_string(Index) + ": " + News + "\n";
				}
			});
		Lines.SetAll({});
		Advance(5.0);
		const FString Expected = Describe(Server);
		for (FTestWorld* const Client : Clients)
		{
			EXPECT_EQ(Describe(*Client), Expected) << Troubles;
			CloseWorld(*Client);
		}
		CloseWorld(Server);
	}
}

TEST_P(FBadLine, APlayerArrivesBeforeEverythingElse)
{
	FTestWorld& Server = Open();
	ChooseReplicationDriver(Server->GetNetDriver());
	Server->SpawnActor<ANetActor>();
	for (int32 Seed = 0; Seed < 10; ++Seed)
	{
		NetSockets::SetLocalConditions({ .Delay = 0.05, .Loss = 0.4, .Seed = SeedOf(Seed) });
		FNetEvents::Events.Reset();
		FTestWorld& Client = Join(Server);
		ASSERT_TRUE(AdvanceUntil([&] { return Find<ANetActor>(Client) != nullptr; }));
		EXPECT_GE(FNetEvents::Find(TEXT("client: player begins")), 0);
		EXPECT_LT(FNetEvents::Find(TEXT("client: player begins")), FNetEvents::Find(TEXT("client: begins with")));
		CloseWorld(Client);
	}
}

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

/** Actors that change in each frame by more than a connection may send. */
class FBusyActors
{
public:
	explicit FBusyActors(UWorld* World)
	{
		for (int32 Index = 0; Index < 100; ++Index)
		{
			Actors.Add(World->SpawnActor<ANetActor>());
		}
	}

	void Change()
	{
		++NumChanges;
		for (ANetActor* const Actor : Actors)
		{
			Actor->Text = FString::Printf(TEXT("This value changes in each frame, as in %d"), NumChanges);
		}
	}

private:
	TArray<ANetActor*> Actors;
	int32 NumChanges = 0;
};

TEST_F(FConnections, ANarrowLineStillCarriesAnswers)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	FBusyActors Actors(Server);
	Advance(1.0);
	const int32 Port = Client->GetNetDriver()->GetSocket()->GetLocalAddress().Port;
	NetSockets::SetLocalConditions({ .Delay = 0.05, .BytesPerSecond = 5000.0, .Port = Port });
	double Longest = 0.0, Waited = 0.0;
	int32 NumAnswers = 0;
	for (int32 Frame = 0; Frame < 1800; ++Frame)
	{
		Actors.Change();
		if (PlayerOf(Client)->Numbers.Num() == NumAnswers)
		{
			PlayerAtServer(Server)->Client_Number(++NumAnswers);
			Waited = 0.0;
		}
		Tick();
		Waited += DefaultStep;
		Longest = FMath::Max(Longest, Waited);
	}
	EXPECT_LT(Longest, 4.0) << "seconds until the client has an answer";
}

TEST_F(FConnections, AllActorsArriveOverANarrowLineWhileSomeOfThemChange)
{
	constexpr int32 NumActors = 500;
	struct FCase
	{
		double BytesPerSecond;
		int32 NumChanging;
		double MaxSeconds;
	};
	for (const FCase& Case : { FCase{ 3000.0, 10, 45.0 }, FCase{ 10'000.0, 50, 30.0 } })
	{
		SCOPED_TRACE(testing::Message() << Case.NumChanging << " actors change, and the line carries " << Case.BytesPerSecond << " bytes per second.");
		NetSockets::SetLocalConditions({});
		FTestWorld& Server = Open();
		TArray<ANetActor*> Actors;
		for (int32 Index = 0; Index < NumActors; ++Index)
		{
			Actors.Add(Server->SpawnActor<ANetActor>());
			Actors.Last()->Text = TEXT("A text of some length lets the actor take a while to arrive.");
			Actors.Last()->AddPart(Index);
		}
		NetSockets::SetLocalConditions({ .Delay = 0.05, .BytesPerSecond = Case.BytesPerSecond });
		FTestWorld& Client = Join(Server);
		ASSERT_TRUE(Client.GetPlayer());
		const auto HaveAllArrived = [&]
		{
			for (int32 Index = 0; Index < Case.NumChanging; ++Index)
			{
				++Actors[Index]->Number;
			}
			int32 Num = 0;
			for (TActorIterator<ANetActor> It(Client); It; ++It)
			{
				++Num;
			}
			return Num == NumActors;
		};
		EXPECT_TRUE(AdvanceUntil(HaveAllArrived, Case.MaxSeconds));
		CloseWorld(Client);
		CloseWorld(Server);
	}
}

TEST_F(FConnections, AnActorGoesOnMovingWhileOthersArriveOverANarrowLine)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ANetActor* const Actor = Server->SpawnActor<ANetActor>();
	Advance(1.0);
	const ANetActor* const Copy = Find<ANetActor>(Client);
	ASSERT_TRUE(Copy);
	NetSockets::SetLocalConditions({ .Delay = 0.05, .BytesPerSecond = 5000.0 });
	for (int32 Index = 0; Index < 500; ++Index)
	{
		Server->SpawnActor<ANetActor>()->Text = FString::ChrN(300, TEXT('a'));
	}
	double Still = 0.0, Longest = 0.0;
	for (int32 Frame = 0; Frame < 900; ++Frame)
	{
		const int32 Before = Copy->Number;
		++Actor->Number;
		Tick();
		Still = Copy->Number == Before ? Still + DefaultStep : 0.0;
		Longest = FMath::Max(Longest, Still);
	}
	EXPECT_LT(Longest, 12.0) << "seconds without a change";
}

TEST_F(FConnections, OnlyANarrowLineIsGivenLess)
{
	FTestWorld& Server = Open();
	FBusyActors Actors(Server);
	FTestWorld& Client = Join(Server);
	const UNetConnection* const Connection = Server->GetNetDriver()->ClientConnections[0];
	const auto Play = [&](double Seconds, float Step = DefaultStep)
	{
		for (double Played = 0.0; Played < Seconds; Played += Step)
		{
			Actors.Change();
			Tick(Step);
		}
	};
	const FNetLineConditions Usual = { .Delay = 0.05, .Jitter = 0.03, .Loss = 0.1 };
	const std::pair<const char*, TFunction<void()>> Cases[] = {
		{ "The player has just joined.", [] {} },
		{ "The line was dead for a short time.",
			[&]
			{
				NetSockets::SetLocalConditions({ .Loss = 1.0 });
				Play(1.5);
			} },
		{ "The line was dead for long.",
			[&]
			{
				NetSockets::SetLocalConditions({ .Loss = 1.0 });
				Play(12.0);
			} },
		{ "Nothing reached the client.",
			[&]
			{
				NetSockets::SetLocalConditions({ .Port = Client->GetNetDriver()->GetSocket()->GetLocalAddress().Port, .bIsDeaf = true });
				Play(12.0);
			} },
		{ "The client's machine stood still.",
			[&]
			{
				Client->bShouldTick = false;
				Play(3.0);
				Client->bShouldTick = true;
			} },
		{ "The server's frames are long.", [&] { Play(3.0, 0.1f); } },
		{ "The server has saved.", [&] { Play(5.0, 5.f); } },
	};
	constexpr int32 NumMoments = 5; // The server measures its lines every few seconds, so each trouble comes at several moments between two measurements.
	for (int32 Moment = 0; Moment < NumMoments; ++Moment)
	{
		for (const auto& [Name, Happen] : Cases)
		{
			SCOPED_TRACE(Name);
			NetSockets::SetLocalConditions(Usual);
			Play(Moment * 0.6);
			Happen();
			NetSockets::SetLocalConditions(Usual);
			Play(1.5); // The server tries a silent line only once in a second.
			const int64 NumBytesBefore = Connection->OutTotalBytes;
			Play(3.0);
			ASSERT_GT(Connection->OutTotalBytes - NumBytesBefore, 0.9 * 3.0 * Connection->CurrentNetSpeed);
		}
	}
}

TEST_F(FConnections, ALineThatWasNarrowIsSoonGivenAllAgain)
{
	FTestWorld& Server = Open();
	FBusyActors Actors(Server);
	FTestWorld& Client = Join(Server);
	const UNetConnection* const Connection = Server->GetNetDriver()->ClientConnections[0];
	const int32 Port = Client->GetNetDriver()->GetSocket()->GetLocalAddress().Port;
	const auto Play = [&](double Seconds)
	{
		const int64 NumBytesBefore = Connection->OutTotalBytes;
		for (double Played = 0.0; Played < Seconds; Played += DefaultStep)
		{
			Actors.Change();
			Tick();
		}
		return double(Connection->OutTotalBytes - NumBytesBefore) / Seconds;
	};
	constexpr double MostSeconds = 7.0;
	for (const double Loss : { 0.0, 0.05 })
	{
		NetSockets::SetLocalConditions({ .Delay = 0.05, .BytesPerSecond = 5000.0, .Port = Port });
		Play(60.0);
		ASSERT_LT(Play(3.0), 15'000.0);
		NetSockets::SetLocalConditions({ .Delay = 0.05, .Loss = Loss, .Port = Port });
		Play(MostSeconds);
		EXPECT_GT(Play(3.0), 0.9 * Connection->CurrentNetSpeed) << "with a loss of " << Loss;
	}
}

TEST_F(FConnections, PlayersShareANarrowLineOfTheServerEvenly)
{
	FTestWorld& Server = Open();
	FTestWorld* const Clients[] = { &Join(Server), &Join(Server), &Join(Server) };
	FBusyActors Actors(Server);
	NetSockets::SetLocalConditions({ .Delay = 0.05, .BytesPerSecond = 50'000.0, .Port = Server->URL.Port });
	for (double Played = 0.0; Played < 30.0; Played += DefaultStep)
	{
		Actors.Change();
		Tick();
	}
	TArray<int64> Received;
	for (const FTestWorld* const Client : Clients)
	{
		Received.Add((*Client)->GetNetDriver()->ServerConnection->InTotalBytes);
	}
	Received.Sort();
	EXPECT_GE(Received[0], Received.Last() / 2);
	EXPECT_GT(Received[0] + Received[1] + Received[2], 30 * 50'000 * 3 / 4) << "The line is used.";
}

static uint16 GetPort(const FTestWorld& Client) { return Client->GetNetDriver()->GetSocket()->GetLocalAddress().Port; }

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

TEST_F(FConnections, ThePlayersFollowTheServerToAnotherMap)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ASSERT_TRUE(Client.GetPlayer());
	const TWeakObjectPtr<UWorld> Before = Client.Get(); // the next world may lie at the same address
	ASSERT_TRUE(Server->ServerTravel(TEXT("/Tests/Maps/Empty?Second")));
	EXPECT_TRUE(AdvanceUntil([&] { return Client.Get() && !Before.IsValid() && Client.GetPlayer(); }));
	EXPECT_EQ(Server->GetNumPlayerControllers(), 1);
}

TEST_F(FConnections, ThePlayersFollowTheServerOverABadLineToo)
{
	FTestWorld& Server = Open();
	FTestWorld& First = Join(Server);
	FTestWorld& Second = Join(Server);
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.05, .Loss = 0.3, .Seed = SeedOf(4) });
	for (int32 Round = 0; Round < 5; ++Round)
	{
		const TWeakObjectPtr<UWorld> Before = Server.Get();
		ASSERT_TRUE(Server->ServerTravel(TEXT("/Tests/Maps/Empty")));
		ASSERT_TRUE(AdvanceUntil([&] { return !Before.IsValid() && Server->GetNumPlayerControllers() == 2; })) << "round " << Round;
		Advance(5.0);
		ASSERT_TRUE(First.GetPlayer() && Second.GetPlayer());
	}
}

TEST_F(FConnections, APlayerWhoseAddressHasJustChangedFollowsTheServerToo)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ASSERT_TRUE(Client.GetPlayer());
	const TWeakObjectPtr<UWorld> Before = Client.Get();
	NetSockets::MoveLocal(GetPort(Client));
	ASSERT_TRUE(Server->ServerTravel(TEXT("/Tests/Maps/Empty?Second")));
	EXPECT_TRUE(AdvanceUntil([&] { return Client.Get() && !Before.IsValid() && Client.GetPlayer(); }, 10.0)) << testing::PrintToString(Client.GetError());
	EXPECT_EQ(Server->GetNumPlayerControllers(), 1);
}

TEST_F(FConnections, WhoeverIsJoiningFollowsTheServerToo)
{
	struct FCase
	{
		const char* Line;
		FNetLineConditions Conditions;
		int32 NumMoments, FramesBetween;
	};
	const FCase Cases[] = {
		{ "a quiet line", {}, 12, 1 },
		{ "a distant server", { .Delay = 0.1 }, 20, 2 },
		{ "a bad line", { .Delay = 0.05, .Jitter = 0.05, .Loss = 0.3 }, 40, 2 },
	};
	int32 NumLoginsTooLate = 0;
	const FDelegateHandle Handle = FGameModeEvents::GameModePostLoginEvent.AddLambda(
		[&](AGameModeBase* GameMode, APlayerController*) { NumLoginsTooLate += !GameMode->GetWorld()->NextURL.IsEmpty(); });
	ON_SCOPE_EXIT { FGameModeEvents::GameModePostLoginEvent.Remove(Handle); };
	FTestWorld& Server = Open();
	for (const FCase& Case : Cases)
	{
		for (int32 Moment = 0; Moment < Case.NumMoments; ++Moment)
		{
			SCOPED_TRACE(testing::Message() << Case.Line << ", the server travels in frame " << Moment * Case.FramesBetween);
			FNetLineConditions Conditions = Case.Conditions;
			Conditions.Seed = SeedOf(Moment);
			NetSockets::SetLocalConditions(Conditions);
			FTestWorld& Client = OpenClient(Server, FString(), PlainGame, 0.0);
			Advance(Moment * Case.FramesBetween * DefaultStep);
			const TWeakObjectPtr<UWorld> Before = Server.Get();
			ASSERT_TRUE(Server->ServerTravel(TEXT("/Tests/Maps/Empty")));
			ASSERT_TRUE(AdvanceUntil([&] { return !Before.IsValid() && PlayerAtServer(Server) && PlayerOf(Client); }));
			PlayerOf(Client)->Server_Number(5);
			Advance(2.0);
			// A bad line may lose the call many times in a row.
			ASSERT_TRUE(AdvanceUntil([&] { return PlayerAtServer(Server) && PlayerAtServer(Server)->Numbers.Num() > 0; }));
			EXPECT_EQ(PlayerAtServer(Server)->Numbers.Num(), 1);
			CloseWorld(Client);
			// A bad line may lose every copy of the goodbye. Then the server lets the player go when his connection times out.
			ASSERT_TRUE(AdvanceUntil([&] { return Server->GetNumPlayerControllers() == 0; }, Server->GetNetDriver()->ConnectionTimeout + 5.0));
		}
	}
	EXPECT_EQ(NumLoginsTooLate, 0) << "Nobody loads and enters a world that is about to end.";
}

TEST_F(FConnections, APlayerWhoHearsNothingOfATravelFollowsAsSoonAsHeHearsAgain)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ASSERT_TRUE(PlayerOf(Client));
	for (const FNetLineConditions& Silence :
		{ FNetLineConditions{ .Loss = 1.0 }, FNetLineConditions{ .Loss = 0.1, .bIsDeaf = true }, FNetLineConditions{ .Loss = 0.1, .bIsMute = true } })
	{
		SCOPED_TRACE(Silence.bIsDeaf ? "Nothing reaches the client." : Silence.bIsMute ? "Nothing reaches the server." : "Nothing reaches anybody.");
		FNetLineConditions OfClient = Silence;
		OfClient.Port = Client->GetNetDriver()->GetSocket()->GetLocalAddress().Port;
		NetSockets::SetLocalConditions(OfClient);
		ASSERT_TRUE(Server->ServerTravel(TEXT("/Tests/Maps/Empty")));
		Advance(20.0);
		NetSockets::SetLocalConditions({});
		Advance(5.0);
		ASSERT_TRUE(PlayerAtServer(Server) && PlayerOf(Client));
		PlayerOf(Client)->Server_Number(5);
		Advance(0.2);
		EXPECT_EQ(PlayerAtServer(Server)->Numbers.Num(), 1);
	}
}

TEST_F(FConnections, APlayerWhoCannotFollowTheServerReturnsToHisOwnMap)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ASSERT_TRUE(PlayerOf(Client));
	ASSERT_TRUE(Server->ServerTravel(TEXT("/Tests/Maps/Empty")));
	ASSERT_TRUE(AdvanceUntil([&] { return Client.GetContext().PendingNetGame != nullptr; }));
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	Advance(65.0);
	EXPECT_FALSE(Client.GetContext().PendingNetGame);
	ASSERT_TRUE(Client.Get());
	EXPECT_TRUE(Client->GetAuthGameMode()) << "He stands in a world whose server is gone.";

	NetSockets::SetLocalConditions({});
	FTestWorld& Other = Join(Server);
	ASSERT_TRUE(PlayerOf(Other));
	GEngine->SetClientTravel(Other, TEXT("nowhere.invalid:7777/"), TRAVEL_Absolute);
	Advance(0.2);
	ASSERT_TRUE(Other.Get());
	EXPECT_TRUE(Other->GetAuthGameMode()) << "The next server has no address.";
}

TEST_F(FConnections, ASecondTravelIsRefusedWhileTheServerWaitsForItsPlayers)
{
	FTestWorld& Server = Open();
	Join(Server);
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	const TWeakObjectPtr<UWorld> Before = Server.Get();
	ASSERT_TRUE(Server->ServerTravel(TEXT("/Tests/Maps/Empty?First")));
	Advance(1.0);
	ASSERT_TRUE(Before.IsValid());
	EXPECT_FALSE(Server->ServerTravel(TEXT("/Tests/Maps/Empty?Second"), true));
	ASSERT_TRUE(AdvanceUntil([&] { return !Before.IsValid(); }));
	EXPECT_TRUE(Server->URL.HasOption(TEXT("First")) && Server->URL.HasOption(TEXT("game"))) << "The first travel is still a relative one.";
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
