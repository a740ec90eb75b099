/*
 * Plays mining by hand and with portable miners, from a client's keys or direct server calls to
 * the ore and actors on the server. Most tests start with Ada just short of the tin node and
 * looking at it, then check the result after simulated time. Some call the server functions on the
 * client's actors directly, which skips what the client would check or wait for and leaves the
 * decision to the server. A second player shows what is replicated to others.
 */
#include "Buildables/KRDismantleInterface.h"
#include "Components/SkeletalMeshComponent.h"
#include "Equipment/KRPortableMiner.h"
#include "Equipment/KRPortableMinerDispenser.h"
#include "Equipment/KRResourceMiner.h"
#include "GardenFixture.h"
#include "Inventory/KRCrate.h"
#include "Player/KRPlayerState.h"
#include "Resources/KRResourceNode.h"
#include "SeedOf.h"

class HandMining : public FGardenFixture
{
public:
	static inline const FVector Ore = FVector(-6000, 0, 0);
	static UClass* TinOre() { return LoadContentClass(TEXT("Items/Desc_TinOre")); }

	FPlayer EnterAtNode(const FVector& Node = Ore)
	{
		// Stands 300 units short of the node on the X axis, so that LookAt turns the player along
		// +X.
		const FPlayer Player = Enter(TEXT("Ada"), Node - FVector(300, 0, 0));
		LookAt(Player, Node);
		return Player;
	}
	static AKRResourceNode* NodeOf(UWorld* World, const TCHAR* Name = TEXT("TinNode")) { return FindActor<AKRResourceNode>(World, Name); }
	static int32 NumOre(const FPlayer& Player) { return Player.OnServer->GetInventory()->GetNumItems(TinOre()); }
};

TEST_F(HandMining, HoldingTheUseKeyOnANodeMinesItStrikeByStrike)
{
	const FPlayer Ada = EnterAtNode();
	const FPlayer Ben = FHandsFixture::Enter(TEXT("Ben"), Ore + FVector(600, 0, 0));
	const int32 PerStrike = NodeOf(*Server)->GetNumResourcesPerExtract();
	KeysOf(Ada).Press(EKeys::E);
	Advance(1.0);
	EXPECT_EQ(HeldBy(Ada.OnServer), Ada.OnServer->GetResourceMiner());
	EXPECT_EQ(Ada.OnServer->GetResourceMiner()->GetMiningResourceNode(), NodeOf(*Server));
	// Looks at Ada's body in Ben's world, so the miner and its node must have been replicated. The
	// node is compared with Ben's own copy, because each world has its own actors.
	const AKRResourceMiner* const SeenByBen = Cast<AKRResourceMiner>(HeldBy(FindBody(*Ben.Client, TEXT("Ada"))));
	EXPECT_TRUE(SeenByBen && SeenByBen->GetMiningResourceNode() == NodeOf(*Ben.Client));
	// After one second the first strike is not finished, so starting to mine gives nothing by
	// itself.
	EXPECT_EQ(NumOre(Ada), 0);
	Advance(12.0);
	EXPECT_EQ(NumOre(Ada), 4 * PerStrike);
	KeysOf(Ada).Release(EKeys::E);
	Advance(0.5);
	EXPECT_FALSE(HeldBy(Ada.OnServer));
	// Four strikes took at most 13 seconds, or 3.25 each on average. Waiting for longer than that
	// would reveal a strike that still came after the release.
	Advance(4.0);
	EXPECT_EQ(NumOre(Ada), 4 * PerStrike);
	EXPECT_FALSE(Ada.OnServer->GetResourceMiner()->IsMining());
}

TEST_F(HandMining, ReportsThatComeTooSoonGiveNothingAndEndTheMining)
{
	const FPlayer Ada = EnterAtNode();
	const int32 PerStrike = NodeOf(*Server)->GetNumResourcesPerExtract();
	AKRResourceMiner* const Miner = Ada.Own->GetResourceMiner();
	FRandomStream Random(SeedOf(3));
	double Mined = 0.0;
	for (int32 Round = 0; Round < 40; ++Round)
	{
		// When a report has ended the mining, a key that is still held does not count as a new
		// press, so it is let go and pressed again.
		if (!Miner->IsMining())
		{
			KeysOf(Ada).Release(EKeys::E);
			Advance(0.1);
			KeysOf(Ada).Press(EKeys::E);
		}
		const double Pause = Random.FRandRange(0.1, 1.5);
		Advance(Pause);
		// Adds the 0.1 seconds even in rounds that did not press the key again, so Mined is never
		// less than the time spent in the loop.
		Mined += Pause + 0.1;
		Miner->Server_MiningCycleCompleted();
	}
	Advance(0.5);
	EXPECT_GT(NumOre(Ada), 0);
	// One strike may pay at once, then one for each 2.5 seconds. With 36 seconds that allows 1 +
	// 14 = 15 strikes, far fewer than the 40 reports sent.
	EXPECT_LE(NumOre(Ada), (1 + FMath::FloorToInt32(Mined / 2.5)) * PerStrike);
}

TEST_F(HandMining, AfterAPauseTheFirstReportMayComeAtOnceAgain)
{
	const FPlayer Ada = EnterAtNode();
	const int32 PerStrike = NodeOf(*Server)->GetNumResourcesPerExtract();
	for (int32 Round = 1; Round <= 3; ++Round)
	{
		KeysOf(Ada).Press(EKeys::E);
		Advance(0.5);
		// Reports half a second after the press, long before a strike would end. The previous
		// report lies 0.2 + 2.5 + 0.5 = 3.2 seconds back, so the pause has made up for the wait.
		Ada.Own->GetResourceMiner()->Server_MiningCycleCompleted();
		Advance(0.2);
		EXPECT_EQ(NumOre(Ada), Round * PerStrike);
		EXPECT_TRUE(Ada.OnServer->GetResourceMiner()->IsMining());
		KeysOf(Ada).Release(EKeys::E);
		Advance(2.5);
	}
}

TEST_F(HandMining, ADispenserSetsDownOneMinerForEachItem)
{
	const FPlayer Ada = EnterAtNode();
	// Two drills are given so that the one left over shows that placing a miner uses up a single
	// item.
	Slot(Ada.OnServer, TEXT("HandDrill"), 2);
	Advance(0.5);
	LookAt(Ada, Ore);
	EXPECT_TRUE(CastChecked<AKRPortableMinerDispenser>(HeldBy(Ada.Own))->IsResourceNodeValid(NodeOf(*Ada.Client)));
	Tap(Ada, EKeys::LeftMouseButton);
	const AKRPortableMiner* const Miner = FindActor<AKRPortableMiner>(*Server);
	ASSERT_TRUE(Miner);
	// The client aimed at its own copy of the node; the server's miner must refer to the server's
	// node.
	EXPECT_EQ(Miner->mExtractResourceNode, NodeOf(*Server));
	EXPECT_TRUE(Miner->GetOwningPlayerState() && Miner->GetOwningPlayerState()->GetPawn() == Ada.OnServer);
	EXPECT_EQ(HandsOf(Ada.OnServer).GetNumItems(Item(TEXT("HandDrill"))), 1);
	Advance(5.0);
	EXPECT_FALSE(Miner->GetOutputInventory()->IsEmpty());
}

TEST_F(HandMining, TheBuildGunTakesAMinerBackWithItsOreAlsoAfterARestart)
{
	FPlayer Ada = EnterAtNode();
	Slot(Ada.OnServer, TEXT("HandDrill"), 1);
	Advance(0.5);
	LookAt(Ada, Ore);
	Tap(Ada, EKeys::LeftMouseButton);
	Advance(5.0);
	// The client leaves before the save and the server closes afterwards. Pointers into the old
	// worlds are then invalid, so Ada and the miner are fetched anew below.
	CloseWorld(*Ada.Client);
	Save(*Server);
	CloseWorld(*Server);
	Server = &OpenWorld(GardenMap + FString(TEXT("?loadgame=Restart")));
	Ada = Return(TEXT("Ada"));
	const AKRPortableMiner* const Miner = FindActor<AKRPortableMiner>(*Server);
	ASSERT_TRUE(Miner);

	Tap(Ada, EKeys::X);
	LookAt(Ada, Miner->GetComponentsBoundingBox().GetCenter());
	KeysOf(Ada).Press(EKeys::LeftMouseButton);
	// Taking the miner apart is done by holding the button for 0.7 seconds, unlike the tap that
	// set it down.
	Advance(0.7);
	KeysOf(Ada).Release(EKeys::LeftMouseButton);
	Advance(0.5);
	EXPECT_FALSE(FindActor<AKRPortableMiner>(*Server));
	EXPECT_EQ(Ada.OnServer->GetInventory()->GetNumItems(Item(TEXT("HandDrill"))), 1);
	EXPECT_GT(NumOre(Ada), 0);
}

TEST_F(HandMining, WhatAFullPlayerTakesApartOnANodeLiesInACrateThatHeCanOpen)
{
	const FPlayer Ada = EnterAtNode();
	// Drops the refund directly instead of filling an inventory first. The crate lands at the
	// node's own place, where both compete to be the best usable actor.
	FDismantleHelpers::DropRefundOnGroundNoActor(*Server, Ore, nullptr, { FInventoryStack(1, Item(TEXT("HandDrill"))) });
	Advance(0.5);
	const AKRCrate* const Crate = FindActor<AKRCrate>(*Ada.Client);
	ASSERT_TRUE(Crate);
	LookAt(Ada, Crate->GetComponentsBoundingBox().GetCenter());
	EXPECT_EQ(Ada.Own->GetBestUsableActor(), Crate);
}

TEST_F(HandMining, OthersSeeWhereAPlayerWouldSetDownHisMiner)
{
	const FPlayer Ada = EnterAtNode();
	const FPlayer Ben = FHandsFixture::Enter(TEXT("Ben"), Ore + FVector(600, 0, 0));
	Slot(Ada.OnServer, TEXT("HandDrill"), 1);
	Advance(1.0);
	LookAt(Ada, Ore);
	Advance(0.5);
	// Taken from Ben's copy of Ada, so the preview below shows what another client is told about
	// her aim.
	const AKREquipment* const Dispenser = HeldBy(FindBody(*Ben.Client, TEXT("Ada")));
	ASSERT_TRUE(Dispenser);
	const USkeletalMeshComponent* const Preview = Dispenser->FindComponentByClass<USkeletalMeshComponent>();
	EXPECT_TRUE(Preview->IsVisible());
	EXPECT_LT(FVector::Dist2D(Preview->GetComponentLocation(), Ore), 150.0);
	// Ada stands at X = -6300 and this point is at X = -8000, so she turns her back on the node
	// and the preview must vanish.
	LookAt(Ada, Ore + FVector(-2000, 0, 500));
	Advance(0.2);
	EXPECT_FALSE(Preview->IsVisible());
}

TEST_F(HandMining, ADispenserIgnoresRequestsForOtherNodesAndPlacesAndWithoutItsItem)
{
	const FPlayer Ada = EnterAtNode();
	Slot(Ada.OnServer, TEXT("HandDrill"), 1);
	Advance(0.5);
	AKRPortableMinerDispenser* const Dispenser = CastChecked<AKRPortableMinerDispenser>(HeldBy(Ada.Own));
	const FVector Here = Ada.OnServer->GetActorLocation();
	// Measured from the server's position of the player. One unit more than this is refused below
	// although the node itself is right.
	const double Reach = 1.5 * Ada.OnServer->GetUseDistance();
	const auto CountMiners = [&]
	{
		int32 Num = 0;
		for (TActorIterator<AKRPortableMiner> It(*Server); It; ++It)
		{
			++Num;
		}
		return Num;
	};
	// Each request has one thing wrong: no node, a node too far away, a node of another resource,
	// a place out of reach, and a place that is not a number.
	Dispenser->Server_SpawnPortableMiner(Ore, nullptr);
	Dispenser->Server_SpawnPortableMiner(Ore, NodeOf(*Ada.Client, TEXT("FarTinNode")));
	Dispenser->Server_SpawnPortableMiner(Ore, NodeOf(*Ada.Client, TEXT("OilNode")));
	Dispenser->Server_SpawnPortableMiner(Here + FVector(Reach + 1.0, 0, 0), NodeOf(*Ada.Client));
	Dispenser->Server_SpawnPortableMiner(FVector(NAN, 0, 0), NodeOf(*Ada.Client));
	Advance(0.5);
	EXPECT_EQ(CountMiners(), 0);
	// Five valid requests arrive with one item in hand. One miner and empty hands show that the
	// item is checked and used up for each request.
	for (int32 Request = 0; Request < 5; ++Request)
	{
		Dispenser->Server_SpawnPortableMiner(Ore, NodeOf(*Ada.Client));
	}
	Advance(0.5);
	EXPECT_EQ(CountMiners(), 1);
	EXPECT_TRUE(HandsOf(Ada.OnServer).IsEmpty());
}
