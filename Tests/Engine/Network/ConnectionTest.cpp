#include "NetFixture.h"

#include "BasicReplicationGraph.h"
#include "EncryptionComponent.h"
#include "Engine/Engine.h"
#include "Engine/NetConnection.h"
#include "GameFramework/GameStateBase.h"
#include "GameFramework/PlayerState.h"
#include "Net/Core/PushModel/PushModel.h"
#include "NetGame.h"
#include "SeedOf.h"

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
};

INSTANTIATE_TEST_SUITE_P(All, FBadLine, testing::Values("Driver", "BasicGraph", "GameGraph"), [](const auto& Info) { return std::string(Info.param); });

TEST_P(FBadLine, AWorldPlayedOverItEndsEqual)
{
	NetSockets::SetLocalConditions({ .Delay = 0.1, .Jitter = 0.06, .Loss = 0.05, .Duplicates = 0.02, .Seed = SeedOf(11) });
	FTestWorld& Server = Open();
	ChooseReplicationDriver(Server->GetNetDriver());
	Server->GetNetDriver()->RelevantTimeout = 0.3f; // actors go and come back all the time
	FTestWorld& First = Join(Server);
	FTestWorld& Second = Join(Server);
	ASSERT_TRUE(First.GetPlayer() && Second.GetPlayer());

	FRandomStream Random(SeedOf(4));
	TArray<ANetActor*> Actors;
	for (int32 Frame = 0; Frame < 900; ++Frame)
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
	}
	for (ANetActor* Actor : Actors)
	{
		Actor->bAlwaysRelevant = true;
		Actor->bOnlyRelevantToOwner = false;
		Actor->SetNetDormancy(DORM_Awake);
	}
	Advance(5.0);
	const FString Expected = Describe(Server);
	EXPECT_FALSE(Expected.IsEmpty());
	EXPECT_EQ(Describe(First), Expected);
	EXPECT_EQ(Describe(Second), Expected);
	const UNetConnection* Connection = First->GetNetDriver()->ServerConnection;
	EXPECT_GT(Connection->InTotalPacketsLost, 0);
	EXPECT_NEAR(Connection->AvgLag, 0.3, 0.12);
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
	FTestWorld& Again = Join(Server);
	EXPECT_TRUE(Again.GetPlayer());
	EXPECT_EQ(Server->GetNumPlayerControllers(), 1);
}

TEST_F(FConnections, AShortSilenceLosesNothing)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server);
	ANetActor* Actor = Server->SpawnActor<ANetActor>();
	Advance(0.2);
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	for (int32 Frame = 0; Frame < 1500; ++Frame)
	{
		Actor->Number = Frame;
		Actor->Multicast_Tell(TEXT("again"));
		PlayerOf(Client)->Server_Number(Frame);
		Tick();
	}
	NetSockets::SetLocalConditions(FNetLineConditions());
	FNetEvents::Events.Reset();
	Advance(5.0);
	EXPECT_EQ(Find<ANetActor>(Client)->Number, 1499);
	EXPECT_EQ(FNetEvents::Count(TEXT("client: told again")), 1500);
	EXPECT_EQ(PlayerAtServer(Server)->Numbers.Num(), 1500);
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
			PlayerOf(Client)->Server_Number(5);
			Advance(0.2);
			EXPECT_EQ(PlayerAtServer(Server)->Numbers.Num(), 1);
		}
		CloseWorld(Client);
		Advance(0.2);
		Server->GetNetDriver()->InitialConnectTimeout = 1.f;
		Advance(1.5);
		Server->GetNetDriver()->InitialConnectTimeout = 60.f;
	}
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
