#include "NetFixture.h"

#include "BasicReplicationGraph.h"
#include "Engine/NetConnection.h"
#include "GameFramework/Pawn.h"
#include "Net/Core/PushModel/PushModel.h"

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
