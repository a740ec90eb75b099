/*
 * Tests resource nodes on the start map: who occupies them, how much they hold, what a player may
 * mine and read, and when they appear on the map, radiate or count as significant. Changes are
 * made on the server, time is advanced so that they replicate, and the client's copy of the same
 * named node is then checked. Tests of saving restart the server and find the nodes again, since
 * the old pointers belong to the closed world. The helpers here read the map, ask a node for its
 * look-at state and text, and prepare an inventory with little room.
 */
#include "Buildables/KRBuildableGeneratorGeoThermal.h"
#include "Buildables/KRBuildableResourceExtractor.h"
#include "Components/DecalComponent.h"
#include "KRGameState.h"
#include "KRGameThread.h"
#include "Particles/ParticleSystemComponent.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Representation/KRResourceNodeRepresentation.h"
#include "ResourceFixture.h"
#include "ResourceTypes.h"
#include "SetValue.h"
#include "World/KRWaterVolume.h"

namespace
{
	using ResourceNode = FResourceFixture;

	AKRResourceNode* FindNode(UWorld* World, const TCHAR* Name) { return FindActor<AKRResourceNode>(World, Name); }

	/** Returns how often the node is on the map of its own world. */
	int32 CountOnMap(const AKRResourceNode* Node)
	{
		int32 Count = 0;
		for (const UKRActorRepresentation* const Each : AKRActorRepresentationManager::Get(Node)->GetAllRepresentations())
		{
			const auto* const Representation = Cast<UKRResourceNodeRepresentation>(Each);
			// A bool adds 1 or 0, and the null check comes first because representations of other
			// kinds fail the cast. The location is compared too, so an entry at a wrong place does
			// not count.
			Count += Representation && Representation->GetResourceNode() == Node && Representation->GetActorLocation() == Node->GetActorLocation();
		}
		return Count;
	}

	FUseState LookAt(AKRResourceNode* Node, AKRCharacterPlayer* Character)
	{
		FUseState State;
		IKRUseableInterface::Execute_UpdateUseState(Node, Character, Node->GetActorLocation(), nullptr, State);
		return State;
	}

	FString Describe(AKRResourceNode* Node, AKRCharacterPlayer* Character)
	{
		// Asks for a fresh state every time, so that the text follows changes to the inventory or
		// the equipment.
		return IKRUseableInterface::Execute_GetLookAtDecription(Node, Character, LookAt(Node, Character)).ToString();
	}

	/** Fills the character's inventory so that it has room for exactly this many items of the resource. */
	void LeaveRoomFor(AKRCharacterPlayer* Character, TSubclassOf<UKRResourceDescriptor> Resource, int32 Room)
	{
		UKRInventoryComponent* const Inventory = Character->GetInventory();
		Inventory->Empty();
		// One slot is left, so that no second stack can take what the first cannot. Clay stacks to
		// 200, so a room of 1 means a stack of 199. Room has to be smaller than the stack size.
		Inventory->Resize(1);
		Inventory->AddStack(FInventoryStack(UKRItemDescriptor::GetStackSize(Resource) - Room, Resource));
	}
}

TEST_F(ResourceNode, ClientsSeeWhichNodesAreOccupiedAlsoAfterARestart)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClientNear(Server, TEXT("TinNode_Pure"));
	AKRResourceNode* const Node = FindNode(Server, TEXT("TinNode_Pure"));
	const auto BuildAuger = [&] { return SpawnBuilding(Server, TEXT("Extraction/Build_Auger"), Node->GetActorLocation()); };

	// The auger is given no node, so it has to find the one below it.
	AKRBuildable* const Auger = BuildAuger();
	Advance(1);
	EXPECT_TRUE(FindNode(Client, TEXT("TinNode_Pure"))->IsOccupied());
	// The neighbouring node must stay free: the auger may claim the one below it and no other.
	EXPECT_FALSE(FindNode(Client, TEXT("TinNode_Normal"))->IsOccupied());

	Auger->Destroy();
	Advance(1);
	EXPECT_FALSE(FindNode(Client, TEXT("TinNode_Pure"))->IsOccupied());

	BuildAuger();
	CloseWorld(Client);
	// The client joins after the restart, so the node's state has to come out of the loaded game
	// and reach a player who never saw the auger being built.
	FTestWorld& Latecomer = OpenClientNear(Restart(Server), TEXT("TinNode_Pure"));
	EXPECT_TRUE(FindNode(Latecomer, TEXT("TinNode_Pure"))->IsOccupied());
}

TEST_F(ResourceNode, AClientFollowsTheCountOfAFiniteNodeAndCannotMineIt)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClientNear(Server, TEXT("ClayNode_Finite"));
	AKRResourceNode* const Node = FindNode(Server, TEXT("ClayNode_Finite"));
	AKRResourceNode* const Seen = FindNode(Client, TEXT("ClayNode_Finite"));

	EXPECT_EQ(Node->ExtractResource(1000), 1000);
	// The node starts with 1500, so 3 are left after 1000 and 497.
	EXPECT_EQ(Node->ExtractResource(497), 497);
	Advance(1);
	// The copy still shows items to take, so an unchanged count means that the strike on the
	// client was refused and not that the node was empty.
	Strike(Seen, Client->SpawnActor<AKRCharacterPlayer>());
	EXPECT_EQ(CountLeft(Seen), 3);

	// A negative amount must not put items back: otherwise the next call would find 8 and return 5
	// instead of 3.
	EXPECT_EQ(Node->ExtractResource(-5), 0);
	EXPECT_EQ(Node->ExtractResource(5), 3);
	EXPECT_EQ(Node->ExtractResource(5), 0);
	Advance(1);
	EXPECT_FALSE(Seen->HasAnyResources());
}

TEST_F(ResourceNode, ExtractionsFlushDormancyOnceInAFrame)
{
	// A flush shows by turning DORM_Initial into DORM_DormantAll.
	AKRResourceNode* const Node = FindNode(Open(), TEXT("ClayNode_Finite"));
	Node->ExtractResource(1);
	// Posted between the two extractions, this runs after a flush queued by the first and before
	// one queued by the second. DORM_Initial therefore survives the tick only if the second
	// extraction queues none.
	KRGameThread::Post(Node, [](AKRResourceNode& Flushed) { Flushed.NetDormancy = DORM_Initial; });
	Node->ExtractResource(1);
	Tick();
	EXPECT_EQ(Node->NetDormancy, DORM_Initial);

	// In a new frame an extraction must flush again, or clients would stop hearing of changes.
	Node->ExtractResource(1);
	Tick();
	EXPECT_EQ(Node->NetDormancy, DORM_DormantAll);
}

TEST_F(ResourceNode, AStrikeGivesMoreOnAPurerNodeAndIsCounted)
{
	FTestWorld& World = Open();
	APlayerController* const Player = World.Join();
	AKRCharacterPlayer* const Miner = World->SpawnActor<AKRCharacterPlayer>();
	// Picked-up items are counted for a player state, which the miner gets by being possessed.
	Player->Possess(Miner);
	for (const auto& [Name, Yield] : { std::pair{ TEXT("TinNode_Impure"), 1 }, { TEXT("TinNode_Normal"), 2 }, { TEXT("TinNode_Pure"), 3 } })
	{
		// Emptied so that each yield is read by itself, while the statistics keep adding up: 1 + 2
		// + 3 = 6.
		Miner->GetInventory()->Empty();
		Strike(FindNode(World, Name), Miner);
		EXPECT_EQ(Miner->GetInventory()->GetNumItems(TinOre), Yield);
	}
	EXPECT_EQ(AKRStatisticsSubsystem::Get(World.Get())->Stat_GetNumItemsPickedUp(TinOre, Player->GetPlayerState<AKRPlayerState>()), 6);
}

TEST_F(ResourceNode, MiningByHandLosesNothingToAFullInventory)
{
	FTestWorld& World = Open();
	AKRResourceNode* const Node = FindNode(World, TEXT("ClayNode_Finite"));
	AKRCharacterPlayer* const Miner = World->SpawnActor<AKRCharacterPlayer>();
	LeaveRoomFor(Miner, Clay, 1);

	// A strike yields more than the one item that fits. It has to be refused as a whole, leaving
	// both the node's 1500 and the miner's 199 untouched.
	Strike(Node, Miner);
	EXPECT_EQ(CountLeft(Node), 1500);
	EXPECT_EQ(Miner->GetInventory()->GetNumItems(Clay), 199);

	// The last item fits, although a whole strike would not.
	Node->ExtractResource(1499);
	Strike(Node, Miner);
	EXPECT_FALSE(Node->HasAnyResources());
	EXPECT_EQ(Miner->GetInventory()->GetNumItems(Clay), 200);
}

TEST_F(ResourceNode, TheLookAtTextTellsWhatThePlayerCanDo)
{
	FTestWorld& World = Open();
	AKRResourceNode* const Tin = FindNode(World, TEXT("TinNode_Pure"));
	AKRResourceNode* const Oil = FindNode(World, TEXT("LampOilSeep"));
	AKRCharacterPlayer* const Miner = World->SpawnActor<AKRCharacterPlayer>();

	EXPECT_TRUE(UKRUseState::CanUseInState(LookAt(Tin, Miner).State));
	EXPECT_EQ(Describe(Tin, Miner), TEXT("Hold N/A to dig for Tin Ore (Choice)"));
	// The text may be asked for without a character, and nothing in it may depend on one here.
	EXPECT_EQ(Describe(Tin, nullptr), Describe(Tin, Miner));
	EXPECT_EQ(Tin->GetResoucesLeftText().ToString(), TEXT("Endless"));
	EXPECT_TRUE(Tin->CanPlacePortableMiner());

	// Lamp oil can be looked at but not dug, so the text names only the resource and its purity.
	EXPECT_FALSE(UKRUseState::CanUseInState(LookAt(Oil, Miner).State));
	EXPECT_EQ(Describe(Oil, Miner), TEXT("Lamp Oil (Fair)"));
	EXPECT_FALSE(Oil->CanPlacePortableMiner());

	// A strike on this pure node yields 3, so room for 2 is not enough.
	LeaveRoomFor(Miner, TinOre, 2);
	EXPECT_FALSE(UKRUseState::CanUseInState(LookAt(Tin, Miner).State));
	EXPECT_EQ(Describe(Tin, Miner), TEXT("No room for more Tin Ore"));

	// The tool's own text wins even though the inventory is still full.
	Miner->EquipEquipment(Miner->SpawnEquipment(ATestProspectingTool::StaticClass(), Miner));
	EXPECT_EQ(Describe(Tin, Miner), TEXT("Choice Tin Ore ahead"));

	// A node without content has no display text for its purity, so the name of the enumerator is
	// shown.
	EXPECT_EQ(World->SpawnActor<ATestNode>()->GetResoucePurityText().ToString(), TEXT("RP_Normal"));
}

TEST_F(ResourceNode, ANodeIsOnTheMapWhileAnyRevealLasts)
{
	FTestWorld& Server = Open();
	AKRResourceNode* const Node = FindNode(Server, TEXT("Geyser"));
	// Removing a reveal that was never made must not count below zero. From -1 the two reveals
	// would reach only 1, and the next removal would hide the node too early.
	Node->RemoveResourceNodeScan_Server();
	Node->ScanResourceNodeScan_Server();
	Node->ScanResourceNodeScan_Server();
	// Joins after the reveals, so the client has to get them from replicated state.
	FTestWorld& Client = OpenClientNear(Server, TEXT("Geyser"));
	AKRResourceNode* const Seen = FindNode(Client, TEXT("Geyser"));
	EXPECT_EQ(CountOnMap(Node), 1);
	EXPECT_EQ(CountOnMap(Seen), 1);

	// Takes back one of two reveals. The node stays on the map until the second is taken back as
	// well.
	Node->RemoveResourceNodeScan_Server();
	Advance(1);
	EXPECT_EQ(CountOnMap(Seen), 1);
	Node->RemoveResourceNodeScan_Server();
	Advance(1);
	Seen->ScanResourceNodeScan_Server();
	EXPECT_EQ(CountOnMap(Seen), 0) << "a client cannot reveal a node to all";

	Seen->ScanResourceNode_Local(1.f);
	// The longer reveal has to outlast the shorter: the node is still shown after 2 seconds and
	// gone after 4. The server's map is not affected by a local reveal.
	Seen->ScanResourceNode_Local(3.f);
	Advance(2);
	EXPECT_EQ(CountOnMap(Seen), 1);
	EXPECT_EQ(CountOnMap(Node), 0);
	Advance(2);
	EXPECT_EQ(CountOnMap(Seen), 0);

	// No local reveal is running here, and removing one must not harm the next.
	Seen->RemoveResourceNodeScan_Local();
	// A duration of 0 has no end, so the reveal lasts until it is removed.
	Seen->ScanResourceNode_Local(0.f);
	Advance(2);
	EXPECT_EQ(CountOnMap(Seen), 1);
	Seen->RemoveResourceNodeScan_Local();
	EXPECT_EQ(CountOnMap(Seen), 0);
}

TEST_F(ResourceNode, ARevealThatComesBeforeTheManagerWaitsForIt)
{
	FTestWorld& World = Open();
	AKRResourceNode* const Node = FindNode(World, TEXT("Geyser"));
	const TObjectPtr<AKRActorRepresentationManager> Manager = AKRActorRepresentationManager::Get(Node);
	// Takes the manager away from the game state, as if it had not arrived yet, and keeps the
	// pointer to put it back later.
	SetValue<TObjectPtr<AKRActorRepresentationManager>>(World->GetGameState(), TEXT("mActorRepresentationManager"), nullptr);
	Node->ScanResourceNode_Local(0.f);
	Node->ScanResourceNodeScan_Server();
	Advance(0.2);
	SetValue(World->GetGameState(), TEXT("mActorRepresentationManager"), Manager);
	// Putting the manager back does not show the node by itself. The node tries again a little
	// later, and the local and the server reveal then share one entry.
	EXPECT_EQ(CountOnMap(Node), 0);
	Advance(0.2);
	EXPECT_EQ(CountOnMap(Node), 1);
}

TEST_F(ResourceNode, ARadioactiveNodeRadiatesByItsPurityUntilItRunsDry)
{
	FTestWorld& World = Open();
	EXPECT_EQ(CountRadiating(FindNode(World, TEXT("PitchblendeNode"))), 100);
	EXPECT_EQ(CountRadiating(FindNode(World, TEXT("TinNode_Normal"))), 0);

	// Spawning is deferred because the resource has to be set before the node begins play.
	AKRResourceNode* const Node = World->SpawnActorDeferred<AKRResourceNode>(LoadContentClass(TEXT("Resources/Node_Base")), FTransform::Identity);
	Node->InitResource(Pitchblende, EResourceAmount::RA_Poor, EResourcePurity::RP_Pure);
	Node->FinishSpawning(FTransform::Identity);
	EXPECT_TRUE(AKRResourceNode::GetResourceAmount(EResourceAmount::RA_Poor).Contains(CountLeft(Node)));

	// One item is left and the node still radiates 200: the amount follows the purity and not the
	// count, unlike a deposit. Taking the last item ends the radiation.
	Node->ExtractResource(CountLeft(Node) - 1);
	Tick();
	EXPECT_EQ(CountRadiating(Node), 200);
	Node->ExtractResource(1);
	Tick();
	EXPECT_EQ(CountRadiating(Node), 0);
}

TEST_F(ResourceNode, TheHighlightDoesNotReturnOnceTheNodeWasOccupied)
{
	FTestWorld& World = Open();
	ATestNode* const Node = World->SpawnActor<ATestNode>();
	UParticleSystemComponent* const Highlight = NewObject<UParticleSystemComponent>(Node);
	Node->mHighlightParticleSystemComponent = Highlight;
	Node->UpdateHighlightParticleSystem();
	EXPECT_TRUE(IsValid(Highlight));

	Node->SetIsOccupied(true);
	// A destroyed component stays in memory until garbage is collected, so its pointer can still
	// be tested here.
	EXPECT_FALSE(IsValid(Highlight));
	const ATestNode* const Loaded = FindActor<ATestNode>(Restart(World));
	// The spent highlight is saved, but the occupation is not kept: it was set by hand, with no
	// building on the node.
	EXPECT_FALSE(Loaded->mDoSpawnParticle);
	EXPECT_FALSE(Loaded->IsOccupied());
}

TEST_F(ResourceNode, TheBoxAndTheDecalAreFittedToTheResource)
{
	FTestWorld& World = Open();
	const FVector Place(5000, 5000, 0);
	ATestNode* const Node = World->SpawnActor<ATestNode>(Place, FRotator::ZeroRotator);
	Node->InitResource(TinOre, EResourceAmount::RA_Infinite, EResourcePurity::RP_Normal);
	Node->UpdateMeshFromDescriptor();
	// The second call must reuse the decal of the first, which the count of 1 below checks.
	Node->UpdateMeshFromDescriptor();
	// The point is about 269 from the centre, yet it hits, while 210 along one axis misses. This
	// tells a box with a half size between 190 and 210 from a sphere.
	EXPECT_EQ(LookDownAt(World, Place + FVector(190, 190, 0)), Node);
	EXPECT_NE(LookDownAt(World, Place + FVector(210, 0, 0)), Node);

	const TInlineComponentArray<UDecalComponent*> Decals(Node);
	ASSERT_EQ(Decals.Num(), 1);
	EXPECT_NE(Decals[0]->GetDecalMaterial(), nullptr);
	EXPECT_EQ(Decals[0]->DecalSize, FVector(100, 200, 200));
	EXPECT_TRUE(Decals[0]->GetComponentLocation().Equals(Place - FVector(0, 0, 75)));
	// A decal projects along its forward axis, so it has to point down to land on the ground.
	EXPECT_TRUE(Decals[0]->GetForwardVector().Equals(-FVector::UpVector));

	// Forbidding the decal must also remove one that already exists.
	Node->mAllowDecal = false;
	Node->UpdateMeshFromDescriptor();
	EXPECT_FALSE(IsValid(Decals[0]));

	AKRResourceNode* const Placed = FindNode(World, TEXT("LampOilSeep"));
	Placed->UpdateMeshFromDescriptor();
	EXPECT_EQ(TInlineComponentArray<UActorComponent*>(Placed).Num(), 1) << "its class brings the box, and oil has no decal";
}

TEST_F(ResourceNode, ANodeIsSignificantWhileAPlayerIsNear)
{
	FTestWorld& World = Open();
	OpenClientNear(World, TEXT("PlayerStart_Meadow"));
	const AKRResourceNode* const Node = FindNode(World, TEXT("TinNode_Normal"));
	// The server's pawn of the joined client. Moving it here changes the distance that the
	// server's node measures.
	APawn* const Pawn = World->GetFirstPlayerController()->GetPawn();
	EXPECT_FALSE(Node->IsSignificant());
	Pawn->SetActorLocation(Node->GetActorLocation() + FVector(17000, 0, 100));
	// Significance is not updated at the moment of the move, so the test waits for it in both
	// directions.
	EXPECT_TRUE(AdvanceUntil([&] { return Node->IsSignificant(); }, 5));
	Pawn->SetActorLocation(FVector(0, 0, 100));
	EXPECT_TRUE(AdvanceUntil([&] { return !Node->IsSignificant(); }, 5));
}

TEST_F(ResourceNode, ALoadedGeyserKeepsOneGeneratorButDropsSeveral)
{
	for (const int32 NumGenerators : { 1, 2 })
	{
		FTestWorld& World = Open();
		AKRResourceNode* const Geyser = FindNode(World, TEXT("Geyser"));
		for (int32 Index = 0; Index < NumGenerators; ++Index)
		{
			// Frees the geyser, so that the second generator can be put on one that the first has
			// already claimed.
			Geyser->SetIsOccupied(false);
			SpawnBuilding<AKRBuildableGeneratorGeoThermal>(World, TEXT("Generators/Build_SteamCap"), Geyser->GetActorLocation())
				->SetExtractableResource(Geyser);
		}

		// Begins after the building is done, so it holds only what the restart reports.
		const FLogLines Log;
		FTestWorld& Loaded = Restart(World);
		const bool bKept = NumGenerators == 1;
		// With one generator the geyser stays occupied and nothing is reported. With two the load
		// reports them and leaves the geyser free.
		EXPECT_EQ(Log.Contains(TEXT("Found Geothermal Abuse")), !bKept);
		EXPECT_EQ(FindNode(Loaded, TEXT("Geyser"))->IsOccupied(), bKept);
		CloseWorld(Loaded);
	}
}

TEST_F(ResourceNode, WaterIsEndlessAndTakesAnyNumberOfExtractors)
{
	FTestWorld& World = Open();
	AKRWaterVolume* const Pond = FindActor<AKRWaterVolume>(World, TEXT("Pond"));
	const FVector Surface = Pond->GetActorLocation() + FVector(0, 0, 200);
	// Both wells must find the same pond, so the first may not occupy it as it would a node.
	for (const double X : { -1000.0, 1000.0 })
	{
		auto* const Well = SpawnBuilding<AKRBuildableResourceExtractor>(World, TEXT("Extraction/Build_Wellhead"), Surface + FVector(X, 0, 0));
		EXPECT_EQ(Well->GetExtractableResource(), Pond);
	}
	EXPECT_EQ(Pond->GetResourceClass(), Water);
	// A volume that nobody has configured yields water by default.
	EXPECT_EQ(World->SpawnActor<AKRWaterVolume>()->GetResourceClass(), Water);
	// The point lies 50 above the surface and has to be brought down to it without moving
	// sideways.
	EXPECT_TRUE(Pond->GetPlacementLocation(Surface + FVector(300, 0, 50)).Equals(Surface + FVector(300, 0, 0), 0.1));
}
