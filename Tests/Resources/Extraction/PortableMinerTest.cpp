/*
 * Tests a miner that is set down beside a node and mines it without occupying it. PlaceMiner ties
 * the miner to its node by a plain assignment, and the tests then let time pass and count the
 * output. They cover the pace by purity, a full output, a finite node across a restart, a missing
 * node or unusable cycle time, and what a client sees.
 */
#include "Components/PrimitiveComponent.h"
#include "Equipment/KRPortableMiner.h"
#include "ExtractionFixture.h"
#include "GameFramework/Pawn.h"
#include "GameFramework/PlayerController.h"
#include "Player/KRPlayerState.h"

namespace
{
	/** Sets the sample miner down on a node, as its dispenser would. Its cycle takes two seconds on a node of normal purity. */
	AKRPortableMiner* PlaceMiner(AKRResourceNode* Node)
	{
		AKRPortableMiner* const Miner = Node->GetWorld()->SpawnActor<AKRPortableMiner>(
			LoadContentClass(TEXT("Extraction/Miner_HandDrill")), FTransform(Node->GetActorLocation() + FVector(100, 0, 0)));
		Miner->mExtractResourceNode = Node;
		return Miner;
	}

	using PortableMiner = FBuildingFixture;
}

TEST_F(PortableMiner, MinesByPurityUntilItIsFullAndGoesOnWhenThereIsRoom)
{
	FTestWorld& World = Open();
	AKRResourceNode* const Node = FindMapNode(World, TEXT("TinNode_Pure"));
	AKRPortableMiner* const Fast = PlaceMiner(Node);
	AKRPortableMiner* const Slow = PlaceMiner(FindMapNode(World, TEXT("TinNode_Impure")));
	Advance(8.5);
	// A pure node halves the cycle to one second and an impure one doubles it to four, so 8.5
	// seconds give 8 and 2 items with half a second of margin.
	EXPECT_EQ(CountOutput(Fast), 8);
	EXPECT_EQ(CountOutput(Slow), 2);
	EXPECT_FALSE(Node->IsOccupied());

	UKRInventoryComponent* const Output = Fast->GetOutputInventory();
	const int32 StackSize = Output->GetSlotSize(0, Node->GetResourceClass());
	EXPECT_FALSE(Output->IsItemAllowed(LoadContentClass(TEXT("Items/Desc_Clay")), 0));
	// With the 8 mined items this leaves room for exactly one, so the next cycle fills the output
	// and the miner stops.
	Output->AddStack(FInventoryStack(StackSize - 9, Node->GetResourceClass()));
	Advance(3);
	EXPECT_FALSE(Fast->IsProducing());
	ASSERT_EQ(Fast->GetDismantleInventoryReturns().Num(), 1);
	EXPECT_EQ(Fast->GetDismantleInventoryReturns()[0].NumItems, StackSize);

	Output->RemoveFromIndex(0, 10);
	Tick();
	EXPECT_TRUE(Fast->IsProducing());
	// StackSize - 10 items are left, and five seconds would be long enough for five cycles.
	Fast->Tick(5.f);
	EXPECT_EQ(CountOutput(Fast), StackSize - 9) << "A long frame completes only one cycle.";
}

TEST_F(PortableMiner, EmptiesAFiniteNodeAcrossARestart)
{
	FTestWorld& World = Open();
	const FVector Place = PlaceMiner(World->SpawnActor<AKRResourceNode>(LoadContentClass(TEXT("/Tests/Extraction/Node_TinPocket"))))->GetActorLocation();
	Advance(11);

	const AKRPortableMiner* const Miner = FindActor<AKRPortableMiner>(Restart(World));
	ASSERT_TRUE(Miner);
	EXPECT_EQ(Miner->GetActorLocation(), Place);
	// Eleven seconds are five cycles and a half. The half is not kept across the restart, hence
	// the progress of 0. The remaining seven items take 14 of the 20 seconds that follow, and then
	// the node is empty.
	EXPECT_EQ(CountOutput(Miner), 5);
	EXPECT_EQ(Miner->GetExtractionProgress(), 0.f);
	Advance(20);
	EXPECT_EQ(CountOutput(Miner), 12);
	EXPECT_FALSE(Miner->IsProducing());
}

TEST_F(PortableMiner, GivesNothingWithoutANodeOrAUsableCycleTime)
{
	FTestWorld& World = Open();
	AKRPortableMiner* const Lost = PlaceMiner(FindMapNode(World, TEXT("TinNode_Pure")));
	Lost->mExtractResourceNode = nullptr;
	AKRPortableMiner* const Broken = PlaceMiner(FindMapNode(World, TEXT("TinNode_Normal")));
	SetValue(Broken, TEXT("mExtractCycleTime"), 0.f);

	const FLogLines Log;
	Advance(3);
	EXPECT_FALSE(Lost->IsProducing());
	EXPECT_EQ(CountOutput(Broken), 0);
	// One line in three seconds, not one for each tick.
	EXPECT_EQ(Log.Count(TEXT("extracts nothing")), 1);
}

TEST_F(PortableMiner, AClientSeesItsWorkItsOwnerAndItsColours)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	AKRResourceNode* const Node = FindMapNode(Server, TEXT("TinNode_Normal"));
	const APlayerController* const Ada = Server->GetFirstPlayerController();
	Ada->GetPawn()->SetActorLocation(Node->GetActorLocation() + FVector(0, 1000, 100));
	AKRPortableMiner* const Miner = PlaceMiner(Node);

	const FFactoryCustomizationColorSlot Slot = AKRBuildableSubsystem::Get(Server)->GetColorSlot_Data(0);
	// Red, green and blue of both colours in this order, without alpha, which makes the six values
	// that the client has to end up with.
	const TArray<float> Colours = { Slot.PrimaryColor.R, Slot.PrimaryColor.G, Slot.PrimaryColor.B, Slot.SecondaryColor.R, Slot.SecondaryColor.G,
		Slot.SecondaryColor.B };
	EXPECT_EQ(Miner->FindComponentByClass<UPrimitiveComponent>()->CustomPrimitiveData, Colours);
	Miner->SetOwningPlayerState(Ada->GetPlayerState<AKRPlayerState>());
	Advance(5);

	AKRPortableMiner* const Seen = FindActor<AKRPortableMiner>(Client);
	ASSERT_TRUE(Seen);
	EXPECT_TRUE(Seen->IsProducing());
	// Five seconds are two cycles of two seconds and half of a third. The tolerance allows for the
	// time that replication takes.
	EXPECT_NEAR(Seen->GetExtractionProgress(), 0.5f, 0.2f);
	EXPECT_EQ(CountOutput(Seen), 2);
	EXPECT_EQ(Seen->mExtractResourceNode, FindMapNode(Client, TEXT("TinNode_Normal")));
	// Each world has its own player state, so the owner is compared with the one of the client's
	// player.
	EXPECT_EQ(Seen->GetOwningPlayerState(), Client.GetPlayer()->GetPlayerState<AKRPlayerState>());
	EXPECT_EQ(Seen->FindComponentByClass<UPrimitiveComponent>()->CustomPrimitiveData.Num(), 6);
	// No player is passed in, and the expected text has [N/A] in the place of the key.
	EXPECT_EQ(IKRUseableInterface::Execute_GetLookAtDecription(Seen, nullptr, FUseState()).ToString(), TEXT("Press [N/A] to open the hand drill"));
}
