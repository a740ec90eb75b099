/*
 * Compares the ledger's balance with the items in a running world. Each test opens a world and
 * then the ledger on it, before the changes it wants to check. The first test takes or adds items
 * unbooked, in slots, as a drop and on a belt, and expects the exact item and number to be
 * reported. The others let regrowth, boars and coupons change the stock through the game's own
 * calls, and expect the ledger to stay balanced.
 */
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Creature/KRAttachedLootComponent.h"
#include "Creature/KRCreature.h"
#include "Creature/KRCreatureSpawner.h"
#include "FindActor.h"
#include "GameFramework/Pawn.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "Progression/KRResourceSinkSettings.h"
#include "Progression/KRResourceSinkSubsystem.h"
#include "SampleTraffic.h"
#include "SetValue.h"
#include "World/KRTimeSubsystem.h"

#include <set>

/** Loses and makes items behind the ledger's back. */
class SampleLedger : public SampleTraffic
{
protected:
	using FKind = std::pair<std::string, std::string>;

	static std::string GetName(TSubclassOf<UKRItemDescriptor> Item) { return TCHAR_TO_UTF8(*UKRItemDescriptor::GetItemName(Item).ToString()); }

	// Compares the whole message, so a second item that is off at the same time fails the check
	// too. A loss has a negative number: one missing Clay reads "Clay is off by -1. ".
	void ExpectSurplus(const std::string& Item, int32 Num) const
	{
		EXPECT_EQ(std::string(Ledger.Balances(*World).message()), Item + " is off by " + std::to_string(Num) + ". ");
	}

	/** Changes the number in each slot of the world that holds another kind of item, or belongs to another class. Returns the classes and the items. */
	std::set<FKind> ChangeSlots() const
	{
		std::set<FKind> Kinds;
		for (AActor* const Owner : TActorRange<AActor>(World->Get()))
		{
			for (UKRInventoryComponent* const Inventory : TInlineComponentArray<UKRInventoryComponent*>(Owner))
			{
				for (int32 Slot = Inventory->GetFirstIndexWithItem(); Slot != INDEX_NONE; Slot = Inventory->GetFirstIndexWithItem(Slot + 1))
				{
					FInventoryStack& Stack = Inventory->GetStackFromIndex(Slot);
					const FKind Kind(TCHAR_TO_UTF8(*Owner->GetClass()->GetName()), GetName(Stack.Item.ItemClass));
					// The form is tested first, so only solid items enter the set, and insert lets
					// each pair of class and item through once.
					if (UKRItemDescriptor::GetForm(Stack.Item.ItemClass) == EResourceForm::RF_SOLID && Kinds.insert(Kind).second)
					{
						// Stack refers to the slot itself. A stack of 10 goes to 9, 11 and back to
						// 10, so the next kind starts from a balanced ledger.
						--Stack.NumItems;
						ExpectSurplus(Kind.second, -1);
						Stack.NumItems += 2;
						ExpectSurplus(Kind.second, 1);
						--Stack.NumItems;
					}
				}
			}
		}
		return Kinds;
	}
};

TEST_F(SampleLedger, NoticesEveryItemThatIsLostOrMadeWhereverItWas)
{
	TickOnOneThread();
	World = &OpenFactory();
	AddRushHour();
	Ledger.Open(*World);
	OpenClient(*World, TEXT("?Name=Ada"));
	AKRCharacterPlayer* const Ada = CastChecked<AKRCharacterPlayer>((*World)->GetFirstPlayerController()->GetPawn());
	UClass* const Salt = LoadContentClass(TEXT("Power/Desc_SparkSalt"));
	// Books what AddStack returns instead of the 5 that were offered.
	Ledger.BookGift(Salt, Ada->GetInventory()->AddStack(FInventoryStack(5, Salt)));
	Advance(300.0, 0.1f);
	ASSERT_TRUE(Ledger.Balances(*World));

	const std::set<FKind> Kinds = ChangeSlots();
	// Without this list, the test would also pass if the slots of these classes had been empty and
	// never tried.
	for (const FKind& Kind : { FKind("Char_Player_C", "Spark Salt"), FKind("Vehicle_Hopper_C", "Clay"), FKind("Vehicle_Dray_C", "Lignite"),
			 FKind("Vehicle_TinDove_C", "Tin Plate"), FKind("Build_Granary_C", "Glazed Tile"), FKind("Build_Washery_C", "Washed Tin") })
	{
		EXPECT_TRUE(Kinds.contains(Kind)) << Kind.first << " holds no " << Kind.second;
	}

	ASSERT_TRUE(Ledger.Balances(*World));
	AActor* const Drop = AKRItemPickup_Spawnable::CreateItemDrop(nullptr, *World, FInventoryStack(3, Salt), Ada->GetActorLocation(), FRotator::ZeroRotator);
	ExpectSurplus("Spark Salt", 3);
	// The drop must go first, or its 3 salt would still be off when the belt is checked.
	Drop->Destroy();
	for (AKRBuildableConveyorBelt* const Each : TActorRange<AKRBuildableConveyorBelt>(World->Get()))
	{
		if (const TArray<FConveyorBeltItem> Lost = Each->TakeItems(); !Lost.IsEmpty())
		{
			// The first item names the kind for the whole belt. The loss is not undone, hence the
			// break after one belt.
			ExpectSurplus(GetName(Lost[0].Item.ItemClass), -Lost.Num());
			break;
		}
	}
}

TEST_F(SampleLedger, CountsWhatGrowsBackOvernight)
{
	World = &Open();
	Ledger.Open(*World);
	OpenClient(*World, TEXT("?Name=Ada"));
	AKRCharacterPlayer* const Ada = CastChecked<AKRCharacterPlayer>((*World)->GetFirstPlayerController()->GetPawn());
	AKRItemPickup* const Heap = FindActor<AKRItemPickup>(*World, TEXT("MeadowOre1"));
	// Read before the pickup, to compare with the regrown heap.
	const int32 NumInFullHeap = Heap->GetNumItems();
	Ada->PickUpItem(Heap);
	EXPECT_TRUE(Heap->IsPickedUp());
	EXPECT_TRUE(Ledger.Balances(*World));

	SetValue<int32>(AKRTimeOfDaySubsystem::Get(World->Get()), TEXT("mNumberOfPassedDays"), 2);
	Advance(2.0);
	EXPECT_EQ(Heap->GetNumItems(), NumInFullHeap);
	EXPECT_TRUE(Ledger.Balances(*World));
}

TEST_F(SampleLedger, CountsWhatBoarsCarryUntilTheyTakeItAway)
{
	World = &Open();
	Ledger.Open(*World);
	const auto LetAdaStand = [this](const FVector& Place)
	{
		Visitor = Visitor ? Visitor : &OpenClient(*World, TEXT("?Name=Ada"));
		AKRCharacterPlayer* const Ada = CastChecked<AKRCharacterPlayer>((*World)->GetFirstPlayerController()->GetPawn());
		FWalkerFixture::Place(Ada, Place);
		return Ada;
	};
	// Looks the spawner up anew on each call, because the restart below replaces the world.
	const auto GetBoars = [this] { return FindActor<AKRCreatureSpawner>(*World, TEXT("BoarWallow"))->GetCreatures(); };
	const FVector NearWallow(15000, -25000, 0), FarAway(0, 0, 0);
	AKRCharacterPlayer* const Ada = LetAdaStand(NearWallow);
	ASSERT_TRUE(AdvanceUntil([&] { return GetBoars().Num() >= 2; }, 60.0));
	EXPECT_TRUE(Ledger.Balances(*World));
	Ada->PickUpItem(GetBoars()[0]->FindComponentByClass<UKRAttachedLootComponent>()->GetAttachedItemPickup());
	Advance(1.0);
	EXPECT_TRUE(Ledger.Balances(*World));

	SaveAndRestart();
	LetAdaStand(FarAway);
	// If no boars were left after loading, the wait below would end at once and prove nothing.
	EXPECT_FALSE(GetBoars().IsEmpty());
	EXPECT_TRUE(AdvanceUntil([&] { return GetBoars().IsEmpty(); }, 60.0));
	EXPECT_TRUE(Ledger.Balances(*World));
}

TEST_F(SampleLedger, LeavesOutTheCouponsThatAGrinderTakes)
{
	World = &Open();
	Ledger.Open(*World);
	EXPECT_TRUE(AKRResourceSinkSubsystem::Get(World->Get())->AddPoints_ThreadSafe(UKRResourceSinkSettings::GetCouponClass()));
	EXPECT_TRUE(Ledger.Balances(*World));
}
