/*
 * Checks the gifts that fall during Christmas: how a kind is drawn, where gifts appear and when
 * they vanish, how they land and who gets the reward. The fixture opens a server world and takes
 * the Christmas rain spawner from its event subsystem. Tests that follow a single gift first turn
 * automatic spawning off, so that no other gift disturbs them.
 */
#include "Character/KRCharacterPlayer.h"
#include "FindActor.h"
#include "GameFramework/PlayerController.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRItemPickup.h"
#include "SeasonFixture.h"
#include "SetValue.h"
#include "TruckPaths.h"
#include "Walkers.h"
#include "World/KRFallingGiftBundle.h"
#include "World/KRGiftRainSpawner.h"

class Gifts : public FSeasonFixture
{
public:
	AKRCharacterPlayer* Join(const TCHAR* Login, const FVector& Feet)
	{
		AKRCharacterPlayer* const Body = CastChecked<AKRCharacterPlayer>(Server.Join(Login)->GetPawn());
		FWalkerFixture::Place(Body, Feet);
		return Body;
	}

	/** Spawns a gift that falls onto the place from a height. */
	AKRFallingGiftBundle* Drop(const FVector& Place, double Height = 0, const TCHAR* Package = TEXT("Seasons/Gift_Parcel"))
	{
		return Server->SpawnActor<AKRFallingGiftBundle>(LoadContentClass(Package), FTransform(Place + FVector(0, 0, Height)));
	}

	static int32 CountItems(const AKRCharacterPlayer* Body) { return Body->GetInventory()->GetNumItems(nullptr); }

	// The base class has already set 10 December when this opens the world, so the event runs and
	// has a spawner. Rain is built from Server and must stay declared after it.
	FTestWorld& Server = Open();
	AKRGiftRainSpawner& Rain = *EventsOf(Server).GetGiftRainSpawnerForEvent(EEvents::EV_Christmas);
};

TEST_F(Gifts, AreDrawnByWeightAndABlockedKindLeavesAGap)
{
	SetSeed(5);
	UClass* const Parcel = LoadContentClass(TEXT("Seasons/Gift_Parcel"));
	UClass* const Hamper = LoadContentClass(TEXT("Seasons/Gift_Hamper"));
	// Uneven positive weights share their sum plus one. With 1 and 3 the lighter Parcel gets 1 + 1
	// of 5 chances, and the 3 of the blocked Hamper yield nothing instead of going to Parcel.
	// Equal weights share evenly, and a weight of zero or less gets no chance.
	const struct
	{
		int32 Weights[2];
		UClass* Blocked;
		double Shares[2];
	} Cases[] = {
		{ { 4, 1 }, nullptr, { 4.0 / 6, 2.0 / 6 } }, // the lighter one has one chance more
		{ { 1, 3 }, Hamper, { 2.0 / 5, 0 } },
		{ { 2, 2 }, nullptr, { 0.5, 0.5 } },
		{ { 0, 5 }, nullptr, { 0, 1 } },
		{ { 0, -3 }, nullptr, { 0, 0 } },
	};
	for (const auto& Case : Cases)
	{
		TArray<FKRRandomGiftBundleSpawnData> Kinds;
		for (int32 Index = 0; Index < 2; ++Index)
		{
			FKRRandomGiftBundleSpawnData& Kind = Kinds.AddDefaulted_GetRef();
			Kind.Class = Index == 0 ? Parcel : Hamper;
			Kind.SpawnChanceWeight = Case.Weights[Index];
		}
		SetValue(&Rain, TEXT("mGiftClasses"), Kinds);
		// Also lifts the block again, which would otherwise last from the second row into the
		// third.
		Rain.SetGiftBundleClassBlockedFromSpawning(Hamper, Case.Blocked == Hamper);

		constexpr int32 NumDraws = 10000;
		int32 NumDrawn[2] = {};
		for (int32 Draw = 0; Draw < NumDraws; ++Draw)
		{
			const TSubclassOf<AKRFallingGiftBundle> Drawn = Rain.GetGiftBundleClassToSpawn();
			NumDrawn[0] += Drawn == Parcel;
			NumDrawn[1] += Drawn == Hamper;
		}
		for (int32 Index = 0; Index < 2; ++Index)
		{
			// With 10000 draws the standard deviation of a share is at most 0.005, so 0.04 leaves
			// ample room yet still tells 4/6 from 4/5.
			EXPECT_NEAR(double(NumDrawn[Index]) / NumDraws, Case.Shares[Index], 0.04) << "case " << &Case - Cases;
		}
	}
}

TEST_F(Gifts, RainAroundPlayersAndMakeRoomOnlyFarFromAllOfThem)
{
	SetValue(&Rain, TEXT("mGiftSpawnRadius"), FFloatInterval(3000, 5000));
	Rain.SetAutomaticGiftSpawnLimit(6);
	Rain.SetGiftSpawnIntervalMinMax(1.f, 1.f);
	Advance(3.0, 0.1f);
	EXPECT_EQ(Rain.GetSpawnedGiftBundles().Num(), 0) << "there is nobody";

	AKRCharacterPlayer* const Ada = Join(TEXT("?Name=Ada"), FVector(-20000, 0, 0));
	Advance(10.0, 0.1f);
	const TArray<AKRFallingGiftBundle*> First = Rain.GetSpawnedGiftBundles();
	ASSERT_GE(First.Num(), 1);
	for (const AKRFallingGiftBundle* const Gift : First)
	{
		const double Distance = FVector::Dist2D(Gift->GetActorLocation(), Ada->GetActorLocation());
		// This is the spawn radius with 100 units to spare on both sides. Dist2D leaves out the
		// height, as a gift may still be falling.
		EXPECT_TRUE(Distance > 2900 && Distance < 5100) << Distance;
	}

	// Once he is gone, new gifts fall at his new place and replace the old ones, one by one.
	FWalkerFixture::Place(Ada, FVector(20000, 0, 0));
	Advance(40.0, 0.1f);
	const TArray<AKRFallingGiftBundle*> Second = Rain.GetSpawnedGiftBundles();
	EXPECT_LE(Second.Num(), 6);
	for (const AKRFallingGiftBundle* const Gift : Second)
	{
		// The old gifts lay around -20000 and the new ones lie around 20000, so this fails if a
		// single old one is left.
		EXPECT_GT(Gift->GetActorLocation().X, 10000);
	}

	Rain.SetAutomaticGiftSpawningEnabled(false);
	const int32 NumGifts = Rain.GetSpawnedGiftBundles().Num();
	Advance(5.0, 0.1f);
	EXPECT_EQ(Rain.GetSpawnedGiftBundles().Num(), NumGifts);
}

TEST_F(Gifts, LandAtTheSamePlaceOnAClient)
{
	const FVector Place(5000, 5000, 0);
	Rain.SetAutomaticGiftSpawningEnabled(false);
	FTestWorld& Client = OpenClient(Server);
	AKRFallingGiftBundle* const Gift = Drop(Place, 3000);
	Advance(1.0);
	AKRFallingGiftBundle* const Seen = FindActor<AKRFallingGiftBundle>(Client);
	ASSERT_TRUE(Seen);
	EXPECT_NEAR(Seen->GetActorLocation().Z, Gift->GetActorLocation().Z, 150);
	// The gift has fallen less than 1000 of its 3000 units, so the height check above compares two
	// gifts that are still in the air.
	EXPECT_GT(Gift->GetActorLocation().Z, 2000);
	ASSERT_TRUE(Seen->GetSelectedReward() && Gift->GetSelectedReward());
	EXPECT_EQ(Seen->GetSelectedReward()->mItemsToGive[0].Item.ItemClass, Gift->GetSelectedReward()->mItemsToGive[0].Item.ItemClass);

	Advance(12.0);
	EXPECT_NEAR(Gift->GetActorLocation().Z, 0, 70);
	EXPECT_LT(FVector::Dist(Seen->GetActorLocation(), Gift->GetActorLocation()), 2.0);
	EXPECT_FALSE(Gift->IsActorTickEnabled());
	EXPECT_FALSE(Seen->IsActorTickEnabled());
}

TEST_F(Gifts, AreNoObstacleToATruck)
{
	Rain.SetAutomaticGiftSpawningEnabled(false);
	Join(TEXT("?Name=Ada"), FVector(0, 10000, 0));
	AKRDrivingTargetList& Path = *LayPath(Server, { { FVector(-3000, 9000, 0), 20 }, { FVector(3000, 9000, 0), 20 }, { FVector(0, 5000, 0), 20 } });
	AKRWheeledVehicle& Truck = *SpawnTruck(Server, FVector(-3000, 9000, 0));
	Drop(FVector(-2500, 9000, 0), 0, TEXT("Seasons/Gift_Hamper"));
	Advance(1.0);
	DrivePath(Truck, Path);
	// The gift lies at -2500, 500 units ahead of the truck, so beyond -1500 the truck has passed
	// it. The height check below shows that it has not been lifted.
	ASSERT_TRUE(AdvanceUntil([&] { return Truck.GetActorLocation().X > -1500.0; }, 6.0)) << Truck.GetActorLocation().X;
	EXPECT_FALSE(Truck.IsSimulated());
	EXPECT_NEAR(Truck.GetActorLocation().Z, 0.0, 10.0);
}

TEST_F(Gifts, GoToTheFirstOfTwoPlayersAndNeverToOneWithoutRoom)
{
	Rain.SetAutomaticGiftSpawningEnabled(false);
	const FVector Place(5000, 5000, 0);
	AKRCharacterPlayer* const Ada = Join(TEXT("?Name=Ada"), Place + FVector(100, 0, 0));
	AKRCharacterPlayer* const Ben = Join(TEXT("?Name=Ben"), Place - FVector(100, 0, 0));
	AKRFallingGiftBundle* const Gift = Rain.SpawnRandomGiftAtLocation(Place);
	ASSERT_TRUE(Gift);
	// Without items to give, the counts below would prove nothing. The loop ends only if the gift
	// can draw a reward that has some.
	while (!Gift->GetSelectedReward() || Gift->GetSelectedReward()->mItemsToGive.IsEmpty())
	{
		Gift->SelectNewRandomReward();
	}

	UKRInventoryComponent* const Pockets = Ada->GetInventory();
	for (int32 Index = 0; Index < Pockets->GetSizeLinear(); ++Index)
	{
		// One keepsake in every slot leaves no empty slot for the reward.
		Pockets->AddStackToIndex(Index, FInventoryStack(1, LoadContentClass(TEXT("Items/Desc_Keepsake"))));
	}
	const int32 NumBefore = CountItems(Ada);
	FUseState State;
	IKRUseableInterface::Execute_UpdateUseState(Gift, Ada, FVector::ZeroVector, nullptr, State);
	EXPECT_EQ(State.State, UKRUseState_FullInventory::StaticClass());
	IKRUseableInterface::Execute_OnUse(Gift, Ada, State);
	EXPECT_TRUE(IKRUseableInterface::Execute_IsUseable(Gift));
	EXPECT_EQ(CountItems(Ada), NumBefore);

	Pockets->Empty();
	int32 NumGiven = 0;
	for (const FInventoryStack& Stack : Gift->GetSelectedReward()->mItemsToGive)
	{
		NumGiven += Stack.NumItems;
	}
	const int32 BensItems = CountItems(Ben);
	for (AKRCharacterPlayer* const Player : { Ada, Ben, Ada })
	{
		// State still says that the inventory is full, so OnUse has to look at the inventory
		// itself. Ada's second use must give nothing more.
		IKRUseableInterface::Execute_OnUse(Gift, Player, State);
	}
	EXPECT_EQ(CountItems(Ada), NumGiven);
	EXPECT_EQ(CountItems(Ben), BensItems);
	EXPECT_TRUE(Gift->IsHidden() && !Gift->IsActorTickEnabled());
	// A taken gift is hidden at once but stays in the list for a while: it is still there after
	// 4.5 seconds and gone after 5.5.
	Advance(4.5, 0.1f);
	EXPECT_EQ(Rain.GetSpawnedGiftBundles().Num(), 1);
	Advance(1.0, 0.1f);
	EXPECT_EQ(Rain.GetSpawnedGiftBundles().Num(), 0);
}
