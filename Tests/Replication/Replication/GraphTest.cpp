/*
 * Checks the replication graph of a server from its settings down to what arrives on connected
 * clients. The tests start with the policy and numbers of each listed class, go on to culling by
 * distance, crowded cells and loaded worlds, then ask single nodes what they offer to a
 * connection, and end with actors that travel with another actor. Most follow one pattern: change
 * something on the server, advance the time so that it can be replicated, then count or find the
 * copies in the client's world. Dormancy runs through many of them, since it decides whether a
 * client keeps its copy when the viewer leaves.
 */
#include "Belts.h"
#include "Character/KRCharacterPlayer.h"
#include "Conveyors/KRConveyorChainActor.h"
#include "Conveyors/KRConveyorChainSubsystem.h"
#include "Engine/LevelStreaming.h"
#include "FindActor.h"
#include "GameFramework/PlayerState.h"
#include "GraphFixture.h"
#include "GraphTypes.h"
#include "Pipes.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRTrainReplicationActor.h"
#include "Replication/KRConveyorSpatialFrequencyNode.h"
#include "Replication/KRReplicationGraphNodes.h"
#include "UObject/CoreNet.h"
#include "UObject/UObjectIterator.h"
#include "UObject/UnrealType.h"
#include "World/KRFoliagePickup.h"
#include "SeedOf.h"

class GameGraph : public FGraphFixture
{};

// ---------------------------------------------------------------------------------------------------------------------
// Classes

TEST_F(GameGraph, EveryClassSendsThePropertiesThatItMarksAsReplicated)
{
	for (UClass* const Class : TObjectRange<UClass>())
	{
		TArray<FLifetimeProperty> Sent;
		// The default object lists what the class really sends. A property that is marked as
		// replicated but not registered there would silently stay at its old value on clients.
		Class->GetDefaultObject()->GetLifetimeReplicatedProps(Sent);
		for (int32 Index = 0; Index < Class->ClassReps.Num(); ++Index)
		{
			const FProperty* const Property = Class->ClassReps[Index].Property;
			// ClassReps also holds inherited properties. Those declared by the engine or a plugin
			// are skipped, so the test judges the game's own module alone.
			const bool bIsOfTheGame = Property->GetOwnerStruct()->GetPathName().StartsWith(TEXT("/Script/Tessellaris."));
			EXPECT_TRUE(!bIsOfTheGame || Sent.Contains(FLifetimeProperty(Index))) << testing::PrintToString(Class->GetName() + TEXT(".") + Property->GetName());
		}
	}
}

TEST_F(GameGraph, EveryClassGetsItsPolicyAndSettings)
{
	using enum EClassRepPolicy;
	// Builds the path of a native class from its short name, so that the table needs no header for
	// it.
	const auto Native = [](const TCHAR* Name) { return LoadClass<UObject>(nullptr, *(FString(TEXT("/Script/Tessellaris.")) + Name)); };
	const struct
	{
		UClass* Class;
		EClassRepPolicy Policy;
		// The always relevant classes in the table have 0 here, which stands for no culling, not
		// for a distance of zero.
		float CullDistance;
		float DistanceScale;
		float StarvationScale;
		// Frames between two updates of an actor: 1 means every frame, 8 every eighth.
		int32 Period;
	} Cases[] = {
		{ Native(TEXT("KRGameState")), CRP_AlwaysRelevant, 0.f, 0.01f, 1.f, 3 },
		{ Native(TEXT("KRPlayerState")), CRP_None, 0.f, 0.f, 1.f, 1 },
		{ Native(TEXT("KRPlayerController")), CRP_None, 0.f, 0.01f, 1.f, 1 },
		{ Native(TEXT("KRCharacterPlayer")), CRP_PrioritizedGrid, 40000.f, 1.f, 1.f, 1 },
		{ Native(TEXT("KRLocomotive")), CRP_None, 40000.f, 1.f, 1.f, 1 },
		{ Native(TEXT("KRTrainReplicationActorShort")), CRP_GridDynamic, 96000.f, 1.f, 1.f, 1 },
		{ Native(TEXT("KRTrainReplicationActorVeryLong")), CRP_GridDynamic, 240000.f, 1.f, 1.f, 1 },
		{ Native(TEXT("KRFoliageStateRepProxy")), CRP_ConditionalRelevant, 200000.f, 0.f, 0.2f, 1 },
		{ Native(TEXT("KRGasPillarCloud")), CRP_GridStatic, 60000.f, 2.f, 2.f, 4 },
		{ Native(TEXT("KRConveyorChainActor")), CRP_GridStatic, 20000.f, 1.f, 2.f, 1 },
		{ Native(TEXT("KRConveyorChainActor_RepSizeMedium")), CRP_GridStatic, 50000.f, 1.f, 2.f, 1 },
		{ Native(TEXT("KRConveyorChainActor_RepSizeLarge")), CRP_GridStatic, 100000.f, 1.f, 2.f, 1 },
		{ Native(TEXT("KRConveyorChainActor_RepSizeHuge")), CRP_GridStatic, 300000.f, 1.f, 2.f, 1 },
		{ Native(TEXT("KRConveyorChainActor_RepSizeNoCull")), CRP_AlwaysRelevant, 0.f, 1.f, 2.f, 1 },
		{ LoadContentClass(TEXT("Buildables/Build_Depot")), CRP_GridStatic, 75000.f, 0.01f, 1.f, 1 },
		{ LoadContentClass(FastBelt), CRP_GridStatic, 80000.f, 1.f, 1.f, 1 },
		{ LoadContentClass(TEXT("Conveyors/Build_LiftSteel")), CRP_GridStatic, 80000.f, 1.f, 1.f, 1 },
		{ LoadContentClass(FastPipe), CRP_ConveyorFrequencyGrid, 75000.f, 0.01f, 1.f, 1 },
		{ LoadContentClass(TEXT("Progression/Build_SkyHoist")), CRP_AlwaysRelevant, 0.f, 0.01f, 1.f, 1 },
		{ LoadContentClass(TEXT("Inventory/Pickup_Keepsake")), CRP_GridStatic, 45000.f, 1.f, 1.f, 8 },
		{ LoadContentClass(TEXT("Resources/Node_TinOre")), CRP_AlwaysRelevant, 0.f, 0.01f, 1.f, 1 },
		{ LoadContentClass(TEXT("Resources/Deposit_Boulder")), CRP_GridStatic, 15000.f, 0.01f, 1.f, 1 },
		// Content of the base building is static whatever its flags say; below another native class, the flags decide.
		{ LoadContentClass(TEXT("/GraphTests/Build_Landmark")), CRP_GridStatic, 1000.f, 0.01f, 1.f, 1 },
		{ LoadContentClass(TEXT("/GraphTests/Build_TallLandmark")), CRP_GridStatic, 1000.f, 0.01f, 1.f, 1 },
		{ LoadContentClass(TEXT("/GraphTests/Build_LandmarkStore")), CRP_AlwaysRelevant, 0.f, 0.01f, 1.f, 1 },
		{ ATestRoamer::StaticClass(), CRP_GridDynamic, 15000.f, 0.01f, 1.f, 1 },
		{ ATestBeacon::StaticClass(), CRP_AlwaysRelevant, 0.f, 0.01f, 1.f, 1 },
		{ ATestSleeper::StaticClass(), CRP_GridDormancy, 22360.68f, 0.01f, 1.f, 8 },
		{ ATestVisitor::StaticClass(), CRP_ConditionalRelevant, 0.f, 0.01f, 1.f, 1 },
	};
	// The same class is registered twice, and the table expects the second policy to win. This
	// happens before the graph is created, as does the loading of the classes in the table,
	// because a graph learns its classes when it is set up.
	UKRReplicationGraph::RegisterCustomClassRepPolicy(ATestVisitor::StaticClass(), CRP_None);
	UKRReplicationGraph::RegisterCustomClassRepPolicy(ATestVisitor::StaticClass(), CRP_ConditionalRelevant);

	UKRReplicationGraph* Graph = GraphOf(OpenValley());
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(testing::PrintToString(Case.Class->GetName()));
		const FClassReplicationInfo& Info = Graph->GlobalActorReplicationInfoMap.GetClassInfo(Case.Class);
		EXPECT_EQ(Graph->GetMappingPolicy(Case.Class), Case.Policy);
		// Compared with a tolerance because a distance can come from a square root: 22360.68 is
		// the rounded root of 500000000.
		EXPECT_FLOAT_EQ(Info.GetCullDistance(), Case.CullDistance);
		EXPECT_EQ(Info.DistancePriorityScale, Case.DistanceScale);
		EXPECT_EQ(Info.StarvationPriorityScale, Case.StarvationScale);
		EXPECT_EQ(Info.ReplicationPeriodFrame, Case.Period);
		// Player states must have a timeout of 0, unlike the other classes, which are expected to
		// have 4.
		EXPECT_EQ(Info.ActorChannelFrameTimeout, Case.Class->IsChildOf<APlayerState>() ? 0 : 4);
	}
	EXPECT_TRUE(Graph->mNonSpatializedClasses.Contains(ATestBeacon::StaticClass()));
	EXPECT_FALSE(Graph->mNonSpatializedClasses.Contains(ATestSecret::StaticClass()));
}

TEST_F(GameGraph, AClassWithoutAPolicyWarnsOnceAndGoesWhereItIsRelevant)
{
	FTestWorld& Server = OpenValley();
	FTestWorld& First = OpenClient(Server);
	FTestWorld& Second = OpenClient(Server);
	FLogLines Log(TEXT("LogFactoryReplicationGraph"));
	ATestSecret* Secret = Server->SpawnActor<ATestSecret>();
	// A second actor of the class must not warn again. It has no owner, so the counts below also
	// prove that it reaches neither client: they expect 1, not 2.
	Server->SpawnActor<ATestSecret>();
	EXPECT_EQ(Log.Count(TEXT("TestSecret' does not have an explicit class replication policy")), 1);

	// Ownership moves from the first client to the second, so the second pass also checks that the
	// former owner loses its copy.
	for (const int32 Owner : { 0, 1 })
	{
		Secret->SetOwner(ConnectionOf(Server, Owner)->PlayerController);
		for (int32 Frame = 0; Frame < 30; ++Frame)
		{
			Secret->ForceNetUpdate(); // Changes alone must not keep it on a client that no longer owns it.
			Tick();
		}
		EXPECT_EQ(CountActors<ATestSecret>(First), Owner == 0 ? 1 : 0);
		EXPECT_EQ(CountActors<ATestSecret>(Second), Owner == 1 ? 1 : 0);
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Distances

TEST_F(GameGraph, AViewerGetsBuildingsPipelinesAndChainsByTheirDistances)
{
	FTestWorld& Server = OpenValley();
	// Far enough from the origin that a viewer sent there later is beyond the limits of 80000,
	// 75000 and 20000 for the belt, the pipe and machine, and the chain.
	const FVector Site(200000, 0, 0);
	const FVector MachineLocation = Site + FVector(0, 100, 0);
	SpawnBuilding(Server, TEXT("Machines/Build_Roller"), MachineLocation);
	AKRBuildablePipeline* Pipe = SpawnPipe(Server, Site + FVector(0, -100, 0), Site + FVector(1000, -100, 0));
	SpawnBeltRun(Server, FastBelt, Site, { 1000.f });
	FTestWorld& Client = OpenClient(Server);

	// The belt and the pipeline are dormant, so the client keeps them once it has them. It loses the awake actors when it leaves.
	const struct
	{
		// Stops lie 1000 on either side of a limit, such as 81000 and 79000 for the belt. The rows
		// build on each other: at 300000 the belt and the pipe are still expected because they
		// were received earlier.
		double Distance;
		bool bBelt, bPipe, bMachine, bChain;
	} Stops[] = {
		{ 81000, false, false, false, false },
		{ 79000, true, false, false, false },
		{ 74000, true, true, true, false },
		{ 21000, true, true, true, false },
		{ 19000, true, true, true, true },
		{ 21000, true, true, true, false },
		{ 300000, true, true, false, false },
		{ 1000, true, true, true, true },
	};
	// Waking the machine makes it the counterpart of the dormant pipe: both have the same range,
	// but only the machine has to vanish when the viewer is 300000 away.
	FindBuildingAt(Server, MachineLocation)->SetNetDormancy(DORM_Awake);
	for (const auto& Stop : Stops)
	{
		SCOPED_TRACE(Stop.Distance);
		MoveViewer(Server, Site - FVector(Stop.Distance, 0, 0));
		EXPECT_EQ(CountActors<AKRBuildableConveyorBelt>(Client), Stop.bBelt);
		EXPECT_EQ(CountActors<AKRBuildablePipeline>(Client), Stop.bPipe);
		EXPECT_EQ(FindBuildingAt(Client, MachineLocation) != nullptr, Stop.bMachine);
		EXPECT_EQ(CountActors<AKRConveyorChainActor>(Client), Stop.bChain);
	}

	// A dormant actor that changes while the viewer is away is sent anew when the viewer comes back.
	MoveViewer(Server, FVector::ZeroVector);
	// Flushing the dormancy ends the client's hold on its old copy. The viewer is out of range, so
	// the copy disappears and comes back, up to date, with the next visit.
	Pipe->FlushNetDormancy();
	Advance(1.0);
	EXPECT_EQ(CountActors<AKRBuildablePipeline>(Client), 0);
	MoveViewer(Server, Site);
	EXPECT_EQ(CountActors<AKRBuildablePipeline>(Client), 1);
	Pipe->Destroy();
	Advance(0.5);
	EXPECT_EQ(CountActors<AKRBuildablePipeline>(Client), 0);
}

TEST_F(GameGraph, InACrowdedCellNewAndChangedBuildingsArriveAtOnceAndNoneIsLost)
{
	FTestWorld& Server = OpenValley();
	UClass* Class = LoadContentClass(TEXT("/GraphTests/Build_TallLandmark"));
	const auto Build = [&](const FVector& Location) { return SpawnBuilding(Server, Class, FTransform(Location)); };
	// The graph made with the world predates the loading of the class, so it is replaced before
	// any building is spawned and before the client connects.
	Server->GetNetDriver()->SetReplicationDriver(NewObject<UKRReplicationGraph>(Server->GetNetDriver())); // One that knows the class.

	// All of these lie in the viewer's cell, but beyond their cull distance.
	TArray<AKRBuildable*> Crowd;
	for (int32 Index = 0; Index < 5000; ++Index)
	{
		// The nearest of these is about 11300 from the viewer, while the class is culled at 1000.
		// They fill the cell's list without being sent.
		Crowd.Add(Build(FVector(10000 + Index, 10000, 0)));
	}
	FTestWorld& Client = OpenClient(Server);
	MoveViewer(Server, FVector(2000, 2000, 0));
	EXPECT_EQ(CountActors<AKRBuildable>(Client), 0);

	TArray<AKRBuildable*> Near;
	TArray<TWeakObjectPtr<AKRBuildable>> Copies;
	for (int32 Index = 0; Index < 20; ++Index)
	{
		// The row runs from 2000 to 2190, so all twenty stay well within the cull distance of
		// 1000.
		const FVector Location(2000 + 10 * Index, 2000, 0);
		Near.Add(Build(Location));
		Advance(0.1);
		Copies.Add(FindBuildingAt(Client, Location));
		// A new building must not wait for its turn behind 5000 others: it has a tenth of a second
		// to arrive. The assertion also guards the weak pointer that the end of the test depends
		// on.
		ASSERT_TRUE(Copies.Last().IsValid()) << Index;
	}

	// Removals shuffle the list, so that actors miss their turns.
	FRandomStream Random(SeedOf(5));
	// 400 frames with 10 removals each take 4000 of the 5000 buildings, so the random index always
	// has something to choose from.
	for (int32 Frame = 0; Frame < 400; ++Frame)
	{
		for (int32 Removed = 0; Removed < 10; ++Removed)
		{
			const int32 Index = Random.RandHelper(Crowd.Num());
			Crowd[Index]->Destroy();
			Crowd.RemoveAtSwap(Index);
		}
		if (Frame % 3 == 0)
		{
			// A flushed building needs to be sent again while the list is in motion, which is when
			// it could be dropped for having missed its turn.
			Near[Random.RandHelper(Near.Num())]->FlushNetDormancy();
		}
		Tick();
	}
	for (const TWeakObjectPtr<AKRBuildable>& Copy : Copies)
	{
		// The weak pointers refer to the very copies that arrived first. Had a client actor been
		// destroyed and sent anew, its pointer would be invalid even though a building stands
		// there.
		EXPECT_TRUE(Copy.IsValid());
	}
}

TEST_F(GameGraph, ALoadedFactoryIsFoundWhereItStands)
{
	FTestWorld& Before = Open();
	// Far from the origin, so that an actor which the graph had filed at the origin while loading
	// would not be found by a viewer at the site.
	const FVector Site(250000, 250000, 0);
	SpawnBeltRun(Before, FastBelt, Site, { 1000.f });
	SpawnPipe(Before, Site + FVector(0, 500, 0), Site + FVector(1000, 500, 0));
	Advance(0.5);

	FTestWorld& Server = Restart(Before);
	FTestWorld& Client = OpenClient(Server);
	MoveViewer(Server, Site);
	EXPECT_TRUE(FindBuildingAt(Client, Site));
	EXPECT_TRUE(FindBuildingAt(Client, Site + FVector(0, 500, 0)));
	bool bHasChain = false;
	for (TActorIterator<AKRConveyorChainActor> It(Client); It; ++It)
	{
		// A chain need not lie exactly where its belt starts, so 2000 on each axis is allowed. A
		// chain left at the origin would still miss by 250000.
		bHasChain |= It->GetActorLocation().Equals(Site, 2000.0);
	}
	EXPECT_TRUE(bHasChain);
}

TEST_F(GameGraph, ALoadedBuildingThatIsDestroyedWhileTheViewerIsAwayLeavesNoCopyBehind)
{
	FTestWorld& Before = Open();
	const FVector Site(250000, 250000, 0);
	// Both buildings are in view from the site, and both are out of range from the origin.
	const FVector Doomed = Site + FVector(2000, 0, 0);
	SpawnBuilding(Before, TEXT("Machines/Build_Roller"), Site);
	SpawnBuilding(Before, TEXT("Machines/Build_Roller"), Doomed);
	Advance(0.5);

	FTestWorld& Server = Restart(Before);
	// Awake buildings are taken from a client that goes away, while dormant ones would stay. The
	// test needs them gone so that one can be destroyed unseen.
	FindBuildingAt(Server, Site)->SetNetDormancy(DORM_Awake);
	FindBuildingAt(Server, Doomed)->SetNetDormancy(DORM_Awake);
	FTestWorld& Client = OpenClient(Server);
	MoveViewer(Server, Site);
	ASSERT_TRUE(FindBuildingAt(Client, Doomed));

	MoveViewer(Server, FVector::ZeroVector);
	// The client has no copy at this moment, so the removal must be remembered in some other way
	// than by a stale copy or by sending the building again.
	FindBuildingAt(Server, Doomed)->Destroy();
	MoveViewer(Server, Site);
	EXPECT_FALSE(FindBuildingAt(Client, Doomed));
	// The surviving building is the control: without it, a client that receives nothing at all
	// would pass the check above.
	ASSERT_TRUE(FindBuildingAt(Client, Site));

	// The building that has come back follows the server again.
	FindBuildingAt(Server, Site)->Destroy();
	Advance(0.5);
	EXPECT_FALSE(FindBuildingAt(Client, Site));
}

// ---------------------------------------------------------------------------------------------------------------------
// Nodes

TEST_F(GameGraph, AnAlwaysRelevantActorIsOfferedOnlyWhileItHasSomethingToSend)
{
	FTestWorld& Server = OpenValley();
	FTestWorld& Client = OpenClient(Server);
	// The beacon is 900000 away, so it can arrive only if distance plays no part.
	ATestBeacon* Beacon = Server->SpawnActor<ATestBeacon>(FVector(900000, 0, 0), FRotator::ZeroRotator);
	// The sequence crosses between awake and dormant states several times, because the actor has
	// to leave and rejoin the offered list on each change.
	for (const ENetDormancy Dormancy : { DORM_Never, DORM_DormantAll, DORM_Initial, DORM_Awake, DORM_DormantAll })
	{
		SCOPED_TRACE(int32(Dormancy));
		// The number changes right before the new state is set, so even an actor that falls asleep
		// at once must deliver its last value first.
		++Beacon->Number;
		Beacon->SetNetDormancy(Dormancy);
		Advance(0.5);
		ASSERT_TRUE(FindActor<ATestBeacon>(Client));
		EXPECT_EQ(FindActor<ATestBeacon>(Client)->Number, Beacon->Number);
		const TArray<AActor*> Offered = Gather(GraphOf(Server)->mAlwaysRelevantNode, ConnectionOf(Server), 0);
		// In the engine's order Never and Awake come before the dormant states, so the comparison
		// expects one offer for those two and none for the rest. An actor listed twice would fail
		// as well.
		EXPECT_EQ(std::count(Offered.begin(), Offered.end(), Beacon), Dormancy <= DORM_Awake ? 1 : 0);
	}
	FLogLines Log;
	Beacon->Destroy();
	Advance(0.2);
	EXPECT_EQ(CountActors<ATestBeacon>(Client), 0);
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
}

TEST_F(GameGraph, PlayerStatesTakeTurnsAndTheOwnOneComesEverySecondFrame)
{
	FTestWorld& Server = OpenValley();
	// Braced initialisers run from left to right, so the clients join in order and client Index
	// belongs to connection Index.
	FTestWorld* Clients[] = { &OpenClient(Server), &OpenClient(Server), &OpenClient(Server) };
	Advance(1.0);
	UKRReplicationGraph* Graph = GraphOf(Server);
	for (int32 Index = 0; Index < 3; ++Index)
	{
		EXPECT_EQ(CountActors<APlayerState>(*Clients[Index]), 3);
		UNetConnection* Connection = ConnectionOf(Server, Index);
		for (uint32 Frame = 0; Frame < 6; ++Frame)
		{
			// With three players, frames 0 to 5 offer the states of players 0, 1, 2, 0, 1, 2, one
			// in each frame and the same for all connections.
			const TArray<AActor*> InTurn = { ConnectionOf(Server, Frame % 3)->PlayerController->PlayerState };
			EXPECT_EQ(Gather(Graph->mPlayerStateNode, Connection, Frame), InTurn);
			const TArray<AActor*> Own = Gather(Graph->mAlwaysRelevantForConnectionList[Index].Node, Connection, Frame);
			// The connection's own state comes on frames with the same parity as its index: 0, 2,
			// 4 for players 0 and 2, and 1, 3, 5 for player 1. The controller is offered in all
			// six.
			EXPECT_EQ(Own.Contains(Connection->PlayerController->PlayerState), Frame % 2 == uint32(Index) % 2);
			EXPECT_TRUE(Own.Contains(Connection->PlayerController));
		}
	}
}

TEST_F(GameGraph, AlwaysRelevantActorsOfAStreamingLevelGoToTheClientsThatSeeIt)
{
	const auto Show = [](UWorld* World, bool bShow)
	{
		// Loads and shows the level, or hides and unloads it, and waits until that is done, so
		// that its actors can be looked up right afterwards.
		ULevelStreaming* Streaming = World->GetLevelStreamingForPackageName(TEXT("/GraphTests/ValleyLater"));
		Streaming->SetShouldBeLoaded(bShow);
		Streaming->SetShouldBeVisible(bShow);
		World->BlockTillLevelStreamingCompleted();
	};
	FTestWorld& Server = OpenValley();
	FTestWorld& Client = OpenClient(Server);
	// The server shows the level first and the client does not. Until the client follows, the
	// level's actors must appear neither in the shared node nor in the one for this connection.
	Show(Server, true);
	ATestBeacon* Dormant = FindActor<ATestBeacon>(Server, TEXT("Dormant"));
	ATestBeacon* Untouched = FindActor<ATestBeacon>(Server, TEXT("Untouched"));
	UKRReplicationGraph* Graph = GraphOf(Server);
	const auto OfferedToClient = [&] { return Gather(Graph->mAlwaysRelevantForConnectionList[0].Node, ConnectionOf(Server), 0); };
	EXPECT_FALSE(Gather(Graph->mAlwaysRelevantNode, ConnectionOf(Server), 0).Contains(Dormant));
	EXPECT_FALSE(OfferedToClient().Contains(Dormant));

	// The change is made while the client cannot see the level, so its copy from the map file is
	// out of date and must be corrected when the level appears.
	Dormant->Number = 1;
	for (int32 Round = 0; Round < 2; ++Round)
	{
		Show(Client, true);
		Advance(1.0);
		EXPECT_EQ(FindActor<ATestBeacon>(Client, TEXT("Dormant"))->Number, Dormant->Number);
		// In round 0 this actor still equals its copy in the map, so no channel is opened for it.
		// The loop below changes it, so round 1 has to send it.
		EXPECT_EQ(ConnectionOf(Server)->FindActorChannelRef(Untouched) != nullptr, Round > 0);
		EXPECT_FALSE(OfferedToClient().Contains(Dormant)) << "A level without anything to send is still gathered.";

		// Changes must reach the client although the level was no longer gathered.
		for (ATestBeacon* Beacon : { Dormant, Untouched })
		{
			++Beacon->Number;
			// The actor is dormant, so without the flush its new number would stay on the server.
			Beacon->FlushNetDormancy();
			Advance(1.0);
			EXPECT_EQ(FindActor<ATestBeacon>(Client, *Beacon->GetName())->Number, Beacon->Number);
			EXPECT_TRUE(ConnectionOf(Server)->FindActorChannelRef(Beacon));
		}
		// Hiding the level lets the second round check that the client gets the current numbers
		// again, not those of the map.
		Show(Client, false);
		Advance(0.5);
	}
}

TEST_F(GameGraph, NothingIsKeptOfAClosedConnection)
{
	FTestWorld& Server = OpenValley();
	SpawnPipe(Server, FVector(500, 500, 0), FVector(1500, 500, 0));
	FTestWorld& Leaver = OpenClient(Server);
	OpenClient(Server);
	Advance(0.5);
	UKRReplicationGraph* Graph = GraphOf(Server);
	// After the client has left, this pointer serves as a key for the lookup and is not
	// dereferenced by the test.
	const UNetConnection* Closed = ConnectionOf(Server, 0);
	const UNetConnection* Kept = ConnectionOf(Server, 1);
	const auto* Cell = CastChecked<UKRReplicationGraphNode_ConveyorSpatialFrequency>(
		Graph->mConveyorFrequencyNode->FindCell(FNetViewer(ConnectionOf(Server)).ViewLocation));
	// Shows that a ranking existed, without which its absence after the client has left would
	// prove nothing.
	ASSERT_TRUE(Cell->FindRanking(Closed));
	// A weak pointer, so that the test itself does not keep the node alive.
	const TWeakObjectPtr<UObject> Node = Graph->mAlwaysRelevantForConnectionList[0].Node.Get();

	CloseWorld(Leaver);
	Advance(0.5);
	EXPECT_FALSE(Cell->FindRanking(Closed));
	ASSERT_EQ(Graph->mAlwaysRelevantForConnectionList.Num(), 1);
	// The second connection must have moved up to index 0, so that closing one removes the right
	// entry.
	EXPECT_EQ(Graph->mAlwaysRelevantForConnectionList[0].NetConnection, Kept);
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	// Passing true counts objects that are marked for destruction as valid, so the check passes
	// only once the node has really been collected. A reference left anywhere in the graph would
	// keep it.
	EXPECT_FALSE(Node.IsValid(true));
}

TEST_F(GameGraph, BeltsAndTrainsGoOnWhileThePowerFails)
{
	// All buildings change at once. Five seconds at 5000 bytes make 25000 bytes, or about 6 for
	// each of the 4000 buildings, so the line is meant to stay full while the train and the belts
	// are measured.
	constexpr int32 NumBuildings = 4000, BytesPerSecond = 5000;
	constexpr float MaxDelay = 1.f;
	FTestWorld& Server = OpenValley();
	TArray<ATestRoamer*> Buildings;
	for (int32 Index = 0; Index < NumBuildings; ++Index)
	{
		Buildings.Add(Server->SpawnActor<ATestRoamer>());
	}
	AKRLocomotive* const Locomotive = Server->SpawnActor<AKRLocomotive>();
	// Takes away the train that the locomotive got on spawning, so that the replication actor made
	// below is the one that speaks for it.
	AKRRailroadSubsystem::Get(Locomotive)->RemoveTrain(Locomotive->GetTrain());
	// Spawning is deferred because the vehicles must be set before the actor begins to play.
	auto* const Train = Server->SpawnActorDeferred<AKRTrainReplicationActorShort>(AKRTrainReplicationActorShort::StaticClass(), FTransform::Identity);
	Train->mVehicles = { Locomotive };
	Train->FinishSpawning(FTransform::Identity);
	FTestWorld& Client = OpenClient(Server);
	MoveViewer(Server, FVector::ZeroVector);
	ASSERT_TRUE(AdvanceUntil([&] { return CountActors<ATestRoamer>(Client) == NumBuildings; }));
	const auto* const TrainCopy = FindActor<AKRTrainReplicationActor>(Client);
	ASSERT_TRUE(TrainCopy);
	// The first transfer runs at full speed and gets time to die down. Slowing the line before it
	// would leave the client still waiting for buildings.
	Advance(10.0);

	ConnectionOf(Server)->SetNetSpeed(BytesPerSecond);
	for (ATestRoamer* const Building : Buildings)
	{
		Building->Number = 1;
	}
	for (int32 Step = 1; Step <= 5; ++Step)
	{
		FTrainReplicatedSimulationData State;
		State.Velocity = float(Step);
		Train->SetLastServerSimulationState(State);
		// Each step gives the new velocity one second to arrive. The value differs in all five
		// steps, so an old one cannot pass.
		Advance(MaxDelay);
		EXPECT_EQ(TrainCopy->GetLastServerSimulationState().Velocity, State.Velocity);
		// Belts move by the factory time, so the client's clock must stay less than a second
		// behind the server's.
		EXPECT_LT(
			AKRConveyorChainSubsystem::Get(Server)->GetServerFactoryTickTime() - AKRConveyorChainSubsystem::Get(Client)->GetServerFactoryTickTime(), MaxDelay);
	}
	int32 NumChanged = 0;
	for (TActorIterator<ATestRoamer> It(Client); It; ++It)
	{
		// The number is 0 or 1, so the sum counts the changes that arrived. If all of them had,
		// the line had room to spare and the checks above proved nothing.
		NumChanged += It->Number;
	}
	EXPECT_LT(NumChanged, NumBuildings) << "The line was not busy all the time.";
}

// ---------------------------------------------------------------------------------------------------------------------
// Dependent actors

TEST_F(GameGraph, VehiclesComeWithTheirTrainAndALocomotiveWithItsDriver)
{
	FTestWorld& Server = OpenValley();
	FTestWorld& Client = OpenClient(Server);
	AKRLocomotive* Locomotive = Server->SpawnActor<AKRLocomotive>();
	// Without its own train the locomotive has nothing to travel with, and its class has no policy
	// that would send it alone.
	AKRRailroadSubsystem::Get(Locomotive)->RemoveTrain(Locomotive->GetTrain());
	Advance(0.5);
	EXPECT_EQ(CountActors<AKRLocomotive>(Client), 0);

	const FTransform Place(FVector(100000, 0, 0));
	auto* Train = Server->SpawnActorDeferred<AKRTrainReplicationActorShort>(AKRTrainReplicationActorShort::StaticClass(), Place);
	// The empty entry stands first, so the graph must skip it and still reach the locomotive
	// behind it.
	Train->mVehicles = { nullptr, Locomotive };
	Train->FinishSpawning(Place);
	Advance(0.5);
	EXPECT_EQ(CountActors<AKRLocomotive>(Client), 0);
	// Trains of this class are culled at 96000, so the move from 100000 to 90000 brings the train
	// into range and its vehicle with it.
	Train->SetActorLocation(FVector(90000, 0, 0));
	Advance(0.5);
	EXPECT_EQ(CountActors<AKRLocomotive>(Client), 1);

	APlayerController* Driver = ConnectionOf(Server)->PlayerController;
	// The events are raised by hand, without a real possession. The driver has to be in place
	// before the train is destroyed, so that the locomotive passes from one to the other.
	AKRLocomotive::OnPossessedBy.Broadcast(Locomotive, Driver);
	Train->Destroy();
	Advance(1.0);
	EXPECT_EQ(CountActors<AKRLocomotive>(Client), 1);
	AKRLocomotive::OnUnPossessed.Broadcast(Locomotive, Driver);
	Advance(1.0);
	EXPECT_EQ(CountActors<AKRLocomotive>(Client), 0);
}

TEST_F(GameGraph, EquipmentComesWithItsCharacter)
{
	FTestWorld& Server = OpenValley();
	// The equipment events are static and reach the graphs of all worlds. This second server
	// checks that a graph ignores a character from another world.
	FTestWorld& Elsewhere = OpenValley();
	FTestWorld& Client = OpenClient(Server);
	Advance(0.5);
	auto* Character = CastChecked<AKRCharacterPlayer>(ConnectionOf(Server)->PlayerController->GetPawn());
	ATestGraphTool* Tool = Server->SpawnActor<ATestGraphTool>();
	ATestGraphScanner* Scanner = Server->SpawnActor<ATestGraphScanner>();
	AKREquipmentChild* Child = Server->SpawnActor<AKREquipmentChild>();
	Tool->SetChild(Child);
	Advance(0.5);
	EXPECT_EQ(CountActors<AKREquipment>(Client), 3) << "only the character's own scanner, miner and build gun";

	// The event may also carry no equipment at all, which must not disturb the activation that
	// follows.
	AKRCharacterPlayer::OnPersistentEquipmentActivated.Broadcast(Character, nullptr);
	AKRCharacterPlayer::OnPersistentEquipmentActivated.Broadcast(Character, Scanner);
	AKRCharacterPlayer::OnFoliagePickupSpawned.Broadcast(Character, Server->SpawnActor<AKRFoliagePickup>());
	Character->EquipEquipment(Tool);
	Advance(0.5);
	// The three pieces that were there before, plus the tool and the scanner. The tool in turn has
	// to bring its child, although the child was not announced by any event.
	EXPECT_EQ(CountActors<AKREquipment>(Client), 5);
	EXPECT_EQ(CountActors<AKREquipmentChild>(Client), 1);
	EXPECT_EQ(CountActors<AKRFoliagePickup>(Client), 2);
	EXPECT_FALSE(GraphOf(Elsewhere)->GlobalActorReplicationInfoMap.Find(Character));

	Character->UnequipEquipment(Tool);
	Character->UnequipEquipment(Scanner);
	Advance(1.0);
	EXPECT_EQ(CountActors<ATestGraphTool>(Client), 0);
	EXPECT_EQ(CountActors<AKREquipmentChild>(Client), 0);
	// Unequipping removes the tool together with its child. The scanner was announced as
	// persistent equipment, so it has to stay with the character.
	EXPECT_EQ(CountActors<ATestGraphScanner>(Client), 1);
}

TEST_F(GameGraph, APawnDependsOnTheControllerThatPossessesIt)
{
	FTestWorld& Server = OpenValley();
	OpenClient(Server);
	Advance(0.5);
	APlayerController* Controller = ConnectionOf(Server)->PlayerController;
	// This refers to the live list, so the checks below see each change without asking for it
	// again.
	const FActorRepListRefView& Dependents = GraphOf(Server)->GlobalActorReplicationInfoMap.Get(Controller).GetDependentActorList();
	APawn* First = Controller->GetPawn();
	// Setting the pawn that the controller already has must not drop it from the list.
	Controller->SetPawn(First);
	EXPECT_TRUE(Dependents.Contains(First));

	APawn* Second = Server->SpawnActor<AKRCharacterPlayer>(FVector(5000, 0, 100), FRotator::ZeroRotator);
	Controller->Possess(Second);
	// The old pawn has to go when the new one comes, or it would go on being sent along with a
	// controller that has left it.
	EXPECT_FALSE(Dependents.Contains(First));
	EXPECT_TRUE(Dependents.Contains(Second));
}
