#include "NetFixture.h"

#include "BasicReplicationGraph.h"
#include "Containers/StringConv.h"
#include "Engine/LevelStreaming.h"
#include "GameFramework/Pawn.h"

class FLevels : public FNetFixture
{
public:
	FTestWorld& OpenMap() { return OpenWorld(TEXT("/Tests/Maps/Net"), PlainGame); }

	static ANetActor* FindPlaced(UWorld* World, const TCHAR* Name)
	{
		for (TActorIterator<ANetActor> It(World); It; ++It)
		{
			if (It->GetFName() == Name)
			{
				return *It;
			}
		}
		return nullptr;
	}

	static void ShowLater(UWorld* World, bool bShow)
	{
		ULevelStreaming* Streaming = World->GetLevelStreamingForPackageName(TEXT("/Tests/Maps/NetLater"));
		Streaming->SetShouldBeLoaded(bShow);
		Streaming->SetShouldBeVisible(bShow);
		World->BlockTillLevelStreamingCompleted();
	}
};

TEST_F(FLevels, PlacedActorsAreTheSameOnes)
{
	FTestWorld& Server = OpenMap();
	FTestWorld& Client = Join(Server);
	ANetActor* Changing = FindPlaced(Client, TEXT("Changing"));
	ASSERT_TRUE(Changing && FindPlaced(Client, TEXT("Doomed")));
	EXPECT_EQ(Changing->Number, 3);
	EXPECT_EQ(Changing->GetLocalRole(), ROLE_SimulatedProxy);

	FindPlaced(Server, TEXT("Changing"))->Number = 9;
	FindPlaced(Server, TEXT("Doomed"))->Destroy();
	Advance(1.0);
	EXPECT_EQ(Changing->Number, 9);
	EXPECT_FALSE(FindPlaced(Client, TEXT("Doomed")));

	FTestWorld& Second = Join(Server);
	Advance(0.5);
	EXPECT_FALSE(FindPlaced(Second, TEXT("Doomed")));
	ASSERT_TRUE(FindPlaced(Second, TEXT("Changing")));
	EXPECT_EQ(FindPlaced(Second, TEXT("Changing"))->Number, 9);
}

TEST_F(FLevels, ThoseThatSleepFromTheBeginningSendNothingUntilTheyAreFlushed)
{
	FTestWorld& Server = OpenMap();
	FTestWorld& Client = Join(Server);
	ANetActor* Sleeping = FindPlaced(Server, TEXT("Sleeping"));
	ASSERT_TRUE(Sleeping && FindPlaced(Client, TEXT("Sleeping")));
	Sleeping->Number = 4;
	Advance(1.0);
	EXPECT_EQ(FindPlaced(Client, TEXT("Sleeping"))->Number, 7);
	Sleeping->FlushNetDormancy();
	Advance(1.0);
	EXPECT_EQ(FindPlaced(Client, TEXT("Sleeping"))->Number, 4);
}

TEST_F(FLevels, AClientGetsWhatIsInALevelWhenItHasIt)
{
	FTestWorld& Server = OpenMap();
	FTestWorld& Client = Join(Server);
	ShowLater(Server, true);
	ANetActor* Remote = FindPlaced(Server, TEXT("Remote"));
	ASSERT_TRUE(Remote);
	Remote->Number = 5;
	FindPlaced(Server, TEXT("Changing"))->Friend = Remote;
	FindPlaced(Server, TEXT("RemoteDoomed"))->Destroy();
	Advance(1.0);
	EXPECT_FALSE(FindPlaced(Client, TEXT("Remote")));
	EXPECT_EQ(FindPlaced(Client, TEXT("Changing"))->Friend, nullptr) << "the server's own is none of his";

	ShowLater(Client, true);
	ASSERT_TRUE(FindPlaced(Client, TEXT("Remote")));
	Advance(1.0);
	EXPECT_EQ(FindPlaced(Client, TEXT("Remote"))->Number, 5);
	EXPECT_FALSE(FindPlaced(Client, TEXT("RemoteDoomed")));
	EXPECT_EQ(FindPlaced(Client, TEXT("Changing"))->Friend, FindPlaced(Client, TEXT("Remote")));

	ShowLater(Client, false);
	EXPECT_FALSE(FindPlaced(Client, TEXT("Remote")));
	Remote->Number = 6;
	Advance(1.0);
	ShowLater(Client, true);
	Advance(1.0);
	ASSERT_TRUE(FindPlaced(Client, TEXT("Remote")));
	EXPECT_EQ(FindPlaced(Client, TEXT("Remote"))->Number, 6);
}

TEST_F(FLevels, AGraphTellsOfSleepersEachTimeThatTheirLevelComes)
{
	FTestWorld& Server = OpenMap();
	ShowLater(Server, true);
	ANetActor* Sleeper = FindPlaced(Server, TEXT("Remote"));
	ASSERT_TRUE(Sleeper);
	Sleeper->bAlwaysRelevant = false;
	Sleeper->Number = 5;
	Sleeper->SetNetDormancy(DORM_DormantAll);
	Server->GetNetDriver()->SetReplicationDriver(NewObject<UBasicReplicationGraph>(Server->GetNetDriver()));
	FTestWorld& Client = Join(Server);
	for (int32 Round = 0; Round < 3; ++Round)
	{
		ShowLater(Client, true);
		Advance(1.0);
		ASSERT_TRUE(FindPlaced(Client, TEXT("Remote")));
		EXPECT_EQ(FindPlaced(Client, TEXT("Remote"))->Number, 5) << Round;
		ShowLater(Client, false);
		Advance(1.0);
	}
}

TEST_F(FLevels, ActorsMoveAndAreCarried)
{
	FTestWorld& Server = OpenMap();
	FTestWorld& Client = Join(Server);
	APawn* Pawn = PlayerOf(Client)->GetPawn();
	ASSERT_TRUE(Pawn);
	EXPECT_EQ(Pawn->GetLocalRole(), ROLE_AutonomousProxy);
	EXPECT_EQ(PlayerAtServer(Server)->GetPawn()->GetRemoteRole(), ROLE_AutonomousProxy);

	ANetActor* Carrier = Server->SpawnActor<ANetActor>(FVector(1000, 0, 0), FRotator(0, 90, 0));
	ANetActor* Load = Server->SpawnActor<ANetActor>(FVector(2000, 0, 0), FRotator::ZeroRotator);
	Carrier->Text = TEXT("Carrier");
	Load->Text = TEXT("Load");
	Carrier->SetReplicateMovement(true);
	Load->SetReplicateMovement(true);
	Advance(0.5);
	const auto FindText = [&Client](const TCHAR* Text) -> ANetActor*
	{
		for (TActorIterator<ANetActor> It(Client); It; ++It)
		{
			if (It->Text == Text)
			{
				return *It;
			}
		}
		return nullptr;
	};
	ANetActor* SeenCarrier = FindText(TEXT("Carrier"));
	ANetActor* SeenLoad = FindText(TEXT("Load"));
	ASSERT_TRUE(SeenCarrier && SeenLoad);

	Load->AttachToActor(Carrier, FAttachmentTransformRules::KeepRelativeTransform);
	Load->SetActorRelativeLocation(FVector(50, 0, 0));
	Carrier->SetActorLocation(FVector(3000, 0, 0));
	Advance(0.5);
	EXPECT_EQ(SeenLoad->GetAttachParentActor(), SeenCarrier);
	EXPECT_TRUE(SeenCarrier->GetActorLocation().Equals(FVector(3000, 0, 0), 0.1)) << TCHAR_TO_UTF8(*SeenCarrier->GetActorLocation().ToString());
	EXPECT_TRUE(SeenLoad->GetActorLocation().Equals(FVector(3000, 50, 0), 0.1)) << TCHAR_TO_UTF8(*SeenLoad->GetActorLocation().ToString());

	Load->DetachFromActor(FDetachmentTransformRules::KeepWorldTransform);
	Load->SetActorLocation(FVector(0, 10, 0));
	Advance(0.5);
	EXPECT_FALSE(SeenLoad->GetAttachParentActor());
	EXPECT_TRUE(SeenLoad->GetActorLocation().Equals(FVector(0, 10, 0), 0.1));
}
