#include "NetFixture.h"

#include "BasicReplicationGraph.h"
#include "Engine/NetConnection.h"
#include "GameFramework/Pawn.h"
#include "Math/RandomStream.h"
#include "Net/Core/PushModel/PushModel.h"
#include "SeedOf.h"

/** A server whose replication driver is a graph. */
class FGraph : public FNetFixture
{
protected:
	FTestWorld& Server = Open();
	UBasicReplicationGraph* Graph = NewObject<UBasicReplicationGraph>(Server->GetNetDriver());
	FTestWorld* Client = nullptr;

	virtual void SetUp() override
	{
		Server->GetNetDriver()->SetReplicationDriver(Graph);
		Client = &Join(Server);
		ASSERT_TRUE(Client->GetPlayer());
		Advance(0.5);
		ASSERT_TRUE(Client->GetPlayer()->GetPawn());
	}

	int32 CountActors() const
	{
		int32 Num = 0;
		for (TActorIterator<ANetPushActor> It(*Client); It; ++It)
		{
			++Num;
		}
		return Num;
	}
	ANetPushActor* SpawnAt(double X, ENetDormancy Dormancy = DORM_Awake)
	{
		ANetPushActor* Actor = Server->SpawnActor<ANetPushActor>(FVector(X, 0, 0), FRotator::ZeroRotator);
		Actor->SetNetDormancy(Dormancy);
		return Actor;
	}
	void MoveViewerTo(double X) { PlayerAtServer(Server)->GetPawn()->SetActorLocation(FVector(X, 0, 0)); }
};

TEST_F(FGraph, ClientsGetWhatIsNear)
{
	for (int32 Index = 0; Index < 50; ++Index)
	{
		SpawnAt(Index * 1000.0);
	}
	Advance(0.5);
	EXPECT_EQ(CountActors(), 15); // up to the cull distance of 15000, seen from a little above
	MoveViewerTo(49000.0);
	Advance(1.0);
	EXPECT_EQ(CountActors(), 16);

	ANetPushActor* Actor = SpawnAt(40000.0);
	Actor->SetValue(5);
	Advance(0.3);
	EXPECT_EQ(CountActors(), 17);
	Actor->SetValue(6);
	Actor->SetActorLocation(FVector::ZeroVector);
	Advance(1.0);
	EXPECT_EQ(CountActors(), 16);
}

TEST_F(FGraph, WhatAPlayerKnowsGoesOnMovingWhileALargeFactoryArrives)
{
	constexpr int32 NumNew = 5000, BytesPerSecond = 16'000, KilobytesForNew = 20;
	Graph->SetActorDiscoveryBudget(KilobytesForNew);
	ANetPushActor* const Known = SpawnAt(14000.0);
	for (int32 Index = 0; Index < NumNew; ++Index)
	{
		SpawnAt(20000.0 + Index % 1000);
	}
	Advance(0.5);
	ASSERT_EQ(CountActors(), 1);
	const ANetPushActor* const Copy = Find<ANetPushActor>(*Client);
	Server->GetNetDriver()->ClientConnections[0]->SetNetSpeed(BytesPerSecond);
	MoveViewerTo(14000.0);
	for (int32 Value = 1; Value <= 5; ++Value)
	{
		Known->SetValue(Value);
		Advance(0.6);
		EXPECT_EQ(Copy->Value, Value);
	}
	EXPECT_LT(CountActors(), NumNew) << "The line was not busy all the time.";
	EXPECT_TRUE(AdvanceUntil([this] { return CountActors() == 1 + NumNew; }));
}

TEST_F(FGraph, WhatIsNearAppearsSoonOnALineThatIsFull)
{
	constexpr int32 NumKnown = 4000, NumFar = 3000, BytesPerSecond = 16'000;
	constexpr float Step = 0.1f;
	// The buildings of the game have this scale, and its characters that of other classes.
	Graph->GlobalActorReplicationInfoMap.GetClassInfo(ANetPushActor::StaticClass()).DistancePriorityScale = 0.01f;
	TArray<ANetPushActor*> Known;
	for (int32 Index = 0; Index < NumKnown; ++Index)
	{
		Known.Add(SpawnAt(14000.0));
	}
	for (int32 Index = 0; Index < NumFar; ++Index)
	{
		SpawnAt(20000.0 + Index);
	}
	ASSERT_TRUE(AdvanceUntil([this] { return CountActors() == NumKnown; }));
	const ANetPushActor* const Copy = Find<ANetPushActor>(*Client);
	Server->GetNetDriver()->ClientConnections[0]->SetNetSpeed(BytesPerSecond);
	MoveViewerTo(14000.0);

	int32 Value = 0;
	const auto LetAllChangeFor = [&](double Seconds)
	{
		for (double Time = 0.0; Time < Seconds; Time += Step)
		{
			++Value;
			for (ANetPushActor* Actor : Known)
			{
				Actor->SetValue(Value);
			}
			Tick(Step);
		}
	};
	LetAllChangeFor(3.0);
	const FVector Near(14100.0, 0.0, 0.0), NotFar(15000.0, 0.0, 0.0), Far(28000.0, 0.0, 0.0);
	Server->SpawnActor<ANetPushActor>(Near, FRotator::ZeroRotator);
	Server->SpawnActor<ANetPushActor>(Far, FRotator::ZeroRotator)->SetOwner(PlayerAtServer(Server)); // What belongs to the player does not wait either.
	Server->SpawnActor<APawn>(PlayerAtServer(Server)->GetPawn()->GetClass(), NotFar, FRotator::ZeroRotator);
	LetAllChangeFor(2.0);
	const auto HasArrived = [this](UClass* Class, const FVector& Location)
	{
		for (TActorIterator<AActor> It(*Client, Class); It; ++It)
		{
			if (It->GetActorLocation().Equals(Location, 1.0))
			{
				return true;
			}
		}
		return false;
	};
	EXPECT_TRUE(HasArrived(ANetPushActor::StaticClass(), Near));
	EXPECT_TRUE(HasArrived(APawn::StaticClass(), NotFar));
	EXPECT_TRUE(HasArrived(ANetPushActor::StaticClass(), Far));
	EXPECT_LT(CountActors(), NumKnown + NumFar) << "The line was not busy all the time.";
	const int32 Before = Copy->Value;
	LetAllChangeFor(15.0);
	EXPECT_GT(Copy->Value, Before);
}

TEST_F(FGraph, OtherPlayersGoOnMovingWhileThePowerFails)
{
	constexpr int32 NumBuildings = 4000, BytesPerSecond = 5000;
	TArray<ANetPushActor*> Buildings;
	for (int32 Index = 0; Index < NumBuildings; ++Index)
	{
		Buildings.Add(SpawnAt(Index));
	}
	const APawn* const Own = Client->GetPlayer()->GetPawn();
	APawn* const Other = Server->SpawnActor<APawn>(Own->GetClass(), FVector::ZeroVector, FRotator::ZeroRotator);
	ASSERT_TRUE(AdvanceUntil([this] { return CountActors() == NumBuildings; }));
	Advance(10.0);
	const APawn* Copy = nullptr;
	for (TActorIterator<APawn> It(*Client); It; ++It)
	{
		Copy = *It == Own ? Copy : *It;
	}
	ASSERT_TRUE(Copy);

	Server->GetNetDriver()->ClientConnections[0]->SetNetSpeed(BytesPerSecond);
	for (ANetPushActor* const Building : Buildings)
	{
		Building->SetValue(1);
	}
	for (int32 Step = 1; Step <= 10; ++Step)
	{
		Other->SetActorLocation(FVector(100.0 * Step, 0.0, 0.0));
		Advance(0.5);
		EXPECT_EQ(Copy->GetActorLocation().X, 100.0 * Step);
	}
	const auto CountChanged = [this]
	{
		int32 Num = 0;
		for (TActorIterator<ANetPushActor> It(*Client); It; ++It)
		{
			Num += It->Value;
		}
		return Num;
	};
	EXPECT_LT(CountChanged(), NumBuildings) << "The line was not busy all the time.";
	EXPECT_TRUE(AdvanceUntil([&] { return CountChanged() == NumBuildings; }));
}

TEST_F(FGraph, APlayerLearnsWhyHeIsRemovedWhileALargeFactoryArrives)
{
	constexpr int32 NumNew = 500, BytesPerSecond = 2000;
	Graph->SetActorDiscoveryBudget(20);
	for (int32 Round = 0; Round < 8; ++Round)
	{
		FTestWorld& Removed = Join(Server);
		UNetConnection* const Connection = Server->GetNetDriver()->ClientConnections.Last();
		Connection->SetNetSpeed(BytesPerSecond);
		for (int32 Index = 0; Index < NumNew; ++Index)
		{
			SpawnAt(Index);
		}
		Advance(1.0 + Round * 2 * DefaultStep);
		const FLogLines Log;
		Connection->PlayerController->ClientWasKicked(FText::FromString(TEXT("for a test")));
		Connection->Close(UE::Net::ENetCloseResult::Kicked);
		Advance(0.2);
		EXPECT_TRUE(Log.Contains(TEXT("Kicked: for a test"))) << Round;
		CloseWorld(Removed);
	}
}

/** Players on lines of all kinds run and jump through a factory that changes. */
TEST_F(FGraph, EveryLineEndsWithAllThatIsNear)
{
	constexpr int32 NumAtFirst = 1500, NumRounds = 3, FramesPerRound = 300;
	constexpr int32 Side = 60000;
	constexpr double CullDistance = 15000.0, Margin = 100.0;
	constexpr int32 Speeds[] = { 2000, 5000, 100'000 };
	FRandomStream Random(SeedOf(1));
	Graph->SetActorDiscoveryBudget(20);
	struct FRunner
	{
		FTestWorld* World;
		UNetConnection* Connection;
		FVector Velocity = FVector::ZeroVector;
	};
	TArray<FRunner> Runners;
	for (const int32 Speed : Speeds)
	{
		FTestWorld* const World = Runners.IsEmpty() ? Client : &Join(Server);
		Runners.Add({ World, Server->GetNetDriver()->ClientConnections.Last() });
		Runners.Last().Connection->SetNetSpeed(Speed);
	}
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.02, .Loss = 0.03, .Seed = SeedOf(2) });

	TMap<FIntPoint, ANetPushActor*> Things; // None of them moves, so its place tells which one it is.
	const auto GetAnyPlace = [&] { return FVector(Random.RandHelper(Side), Random.RandHelper(Side), 0.0); };
	const auto GetKey = [](const FVector& Place) { return FIntPoint(FMath::RoundToInt32(Place.X), FMath::RoundToInt32(Place.Y)); };
	const auto Spawn = [&](const FVector& Place)
	{
		if (!Things.Contains(GetKey(Place)))
		{
			ANetPushActor* const Thing = Server->SpawnActor<ANetPushActor>(Place, FRotator::ZeroRotator);
			Thing->SetNetDormancy(Random.RandHelper(2) ? DORM_Awake : DORM_DormantAll);
			Things.Add(GetKey(Place), Thing);
		}
	};
	const auto ChangeSomething = [&]
	{
		TArray<FIntPoint> Keys;
		Things.GetKeys(Keys);
		const FIntPoint Key = Keys[Random.RandHelper(Keys.Num())];
		ANetPushActor* const Thing = Things[Key];
		switch (Random.RandHelper(6))
		{
		case 0:
			Things.Remove(Key);
			Thing->Destroy();
			break;
		case 1:
			Thing->SetValue(Random.RandHelper(1000));
			Thing->FlushNetDormancy();
			break;
		case 2: Thing->SetNetDormancy(DORM_DormantAll); break;
		case 3: Thing->SetNetDormancy(DORM_Awake); break;
		case 4: Thing->SetOwner(Thing->GetOwner() ? nullptr : Runners[Random.RandHelper(Runners.Num())].Connection->PlayerController.Get()); break;
		default: Spawn(GetAnyPlace());
		}
	};
	const auto Run = [&](FRunner& Runner)
	{
		APawn* const Pawn = Runner.Connection->PlayerController->GetPawn();
		FVector Place = Pawn->GetActorLocation() + Runner.Velocity * DefaultStep;
		switch (Random.RandHelper(150))
		{
		case 0: Place = GetAnyPlace(); break;
		case 1: Runner.Velocity = (GetAnyPlace() - GetAnyPlace()) / 10.0; break;
		case 2: Runner.Velocity = -Runner.Velocity; break;
		case 3:
			for (int32 Num = 0; Num < 100; ++Num)
			{
				Spawn(Place + GetAnyPlace() / 20.0);
			}
			break;
		default: break;
		}
		Pawn->SetActorLocation(FVector(FMath::Clamp(Place.X, 0.0, double(Side)), FMath::Clamp(Place.Y, 0.0, double(Side)), 0.0));
	};
	const auto CountFaults = [&](const FRunner& Runner, double Distance)
	{
		const FVector View = FNetViewer(Runner.Connection).ViewLocation;
		const auto IsNear = [&](const AActor* Thing) { return FVector::Dist(Thing->GetActorLocation(), View) < Distance; };
		TSet<FIntPoint> Shown;
		int32 NumFaults = 0;
		for (TActorIterator<ANetPushActor> It(*Runner.World); It; ++It)
		{
			const FIntPoint Key = GetKey(It->GetActorLocation());
			const ANetPushActor* const Original = Things.FindRef(Key);
			NumFaults += Shown.Contains(Key) || !Original || (IsNear(Original) && Original->Value != It->Value);
			Shown.Add(Key);
		}
		for (const auto& [Key, Thing] : Things)
		{
			NumFaults += !Shown.Contains(Key) && IsNear(Thing);
		}
		return NumFaults;
	};

	for (int32 Index = 0; Index < NumAtFirst; ++Index)
	{
		Spawn(GetAnyPlace());
	}
	for (int32 Round = 0; Round < NumRounds; ++Round)
	{
		for (int32 Frame = 0; Frame < FramesPerRound; ++Frame)
		{
			for (FRunner& Runner : Runners)
			{
				Run(Runner);
			}
			for (int32 Change = 0; Change < 10; ++Change)
			{
				ChangeSomething();
			}
			Tick();
		}
		for (int32 Index = 0; Index < Runners.Num(); ++Index)
		{
			EXPECT_TRUE(AdvanceUntil([&] { return CountFaults(Runners[Index], CullDistance - Margin) == 0; }, 120.0, 0.1f))
				<< "The line with " << Speeds[Index] << " bytes per second shows " << CountFaults(Runners[Index], CullDistance - Margin) << " things wrongly.";
		}
	}
}

TEST_F(FGraph, SleepersAreToldOnceAndWhenFlushed)
{
	ANetPushActor* Actor = SpawnAt(100.0, DORM_DormantAll);
	Actor->Value = 1;
	Advance(0.5);
	ANetPushActor* Copy = Find<ANetPushActor>(*Client);
	ASSERT_TRUE(Copy);
	EXPECT_EQ(Copy->Value, 1);
	UNetConnection* Connection = Server->GetNetDriver()->ClientConnections[0];
	const UNetReplicationGraphConnection* Manager = Graph->FindOrAddConnectionManager(Connection);
	EXPECT_TRUE(Manager->ActorInfoMap.Find(Actor)->bDormantOnConnection);

	Actor->SetValue(2);
	Advance(0.5);
	EXPECT_EQ(Copy->Value, 1);
	Actor->FlushNetDormancy();
	Advance(0.5);
	EXPECT_EQ(Copy->Value, 2);
	Actor->SetNetDormancy(DORM_Awake);
	Actor->SetValue(3);
	Advance(0.3);
	EXPECT_EQ(Copy->Value, 3);
	Actor->Destroy();
	Advance(0.3);
	EXPECT_FALSE(IsValid(Copy));
}

TEST_F(FGraph, DependentActorsComeWithTheirParent)
{
	ANetPushActor* Parent = SpawnAt(1000000.0);
	ANetPushActor* Child = SpawnAt(5000000.0);
	Graph->GlobalActorReplicationInfoMap.AddDependentActor(Parent, Child);
	Advance(0.5);
	EXPECT_EQ(CountActors(), 0);
	Parent->SetActorLocation(FVector::ZeroVector);
	for (int32 Frame = 0; Frame < 30 && CountActors() == 0; ++Frame)
	{
		Tick();
	}
	EXPECT_EQ(CountActors(), 2) << "they do not arrive together";
	Child->SetValue(4);
	Advance(0.3);
	int32 Sum = 0;
	for (TActorIterator<ANetPushActor> It(*Client); It; ++It)
	{
		Sum += It->Value;
	}
	EXPECT_EQ(Sum, 4);
	Graph->GlobalActorReplicationInfoMap.RemoveDependentActor(Parent, Child);
	Advance(1.0);
	EXPECT_EQ(CountActors(), 1);
}

TEST_F(FGraph, DependentActorsDoNotComeBeforeTheirParentOnANarrowLine)
{
	constexpr int32 NumPairs = 100, NumNearer = 1000, BytesPerSecond = 5000, ValueOfParents = 1, ValueOfChildren = 2;
	MoveViewerTo(1000000.0);
	for (int32 Index = 0; Index < NumNearer; ++Index)
	{
		SpawnAt(Index);
	}
	for (int32 Index = 0; Index < NumPairs; ++Index)
	{
		ANetPushActor* const Parent = SpawnAt(12000.0);
		ANetPushActor* const Child = SpawnAt(5000000.0);
		Parent->SetValue(ValueOfParents);
		Child->SetValue(ValueOfChildren);
		Graph->GlobalActorReplicationInfoMap.AddDependentActor(Parent, Child);
	}
	Advance(0.5);
	Server->GetNetDriver()->ClientConnections[0]->SetNetSpeed(BytesPerSecond);
	MoveViewerTo(0.0);
	int32 NumAlone = 0;
	ASSERT_TRUE(AdvanceUntil(
		[&]
		{
			int32 NumOf[3] = {};
			for (TActorIterator<ANetPushActor> It(*Client); It; ++It)
			{
				++NumOf[It->Value];
			}
			NumAlone = FMath::Max(NumAlone, NumOf[ValueOfChildren] - NumOf[ValueOfParents]);
			return NumOf[ValueOfChildren] == NumPairs;
		}));
	EXPECT_EQ(NumAlone, 0);
}

TEST_F(FGraph, NodesOfAPlayerGoWithHim)
{
	FTestWorld& Other = Join(Server);
	const TWeakObjectPtr<UReplicationGraphNode> Node = Graph->CreateNewNode<UReplicationGraphNode_GridSpatialization2D>();
	Graph->AddConnectionGraphNode(Node.Get(), Server->GetNetDriver()->ClientConnections[1]);
	Advance(0.1);
	CloseWorld(Other);
	Advance(0.2);
	CollectGarbage(RF_NoFlags);
	Advance(0.1);
	EXPECT_FALSE(Node.IsValid(true));
	EXPECT_TRUE(Client->GetPlayer());
}
