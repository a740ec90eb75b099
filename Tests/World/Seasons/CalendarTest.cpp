/*
 * Checks the calendar of the trading post: that gifts are given once, survive saves and
 * rebuilding, and reach a player through an open door. A restart hands back a new world with the
 * saved state, so every pointer into the old one must be looked up again. Days count from 1 and
 * inventory slots from 0, which puts the gift of day 3 at index 2. Most tests act directly on the
 * server's calendar, while one goes through the calls of a client.
 */
#include "Builders.h"
#include "CalendarCalls.h"
#include "Inventory/KRInventoryComponent.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRDependencyTypes.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRUnlockTypes.h"
#include "SeasonFixture.h"
#include "ValueOf.h"
#include "WindowCalls.h"
#include "World/KRCalendarRewards.h"
#include "SeedOf.h"

class Calendars : public FSeasonFixture
{};

// Opens, empties, rebuilds and restarts in random order, then opens and empties what is left. A
// gift given twice or lost makes Taken differ from Expected.
TEST_F(Calendars, GiveEachRewardOnceThroughSavesRestartsAndRebuiltHubs)
{
	FTestWorld* World = &Open();
	AKRBuildableTradingPost* Hub = BuildHub(*World);
	FRandomStream Random(SeedOf(22108));
	TMap<FString, int32> Taken, Expected; // by the name of the item class, which may be loaded anew
	const auto TakeFrom = [&](int32 Day)
	{
		FInventoryStack Stack;
		// A closed door or an emptied slot adds nothing, so the same day may come up any number of
		// times.
		if (Hub->mCalendar->GetContentOnSlot(Day, Stack) && Stack.HasItems())
		{
			Taken.FindOrAdd(Stack.Item.ItemClass->GetName()) += Stack.NumItems;
			Hub->mCalendar->GetInventory()->RemoveAllFromIndex(Day - 1);
		}
	};
	for (int32 Step = 0; Step < 60; ++Step)
	{
		const int32 Day = Random.RandRange(1, 25);
		switch (Random.RandRange(0, 9))
		{
		case 0:
			World = &Restart(*World);
			// The old hub went with the old world.
			Hub = FindActor<AKRBuildableTradingPost>(*World);
			break;
		case 1:
			// The new HUB stands before the old one is gone.
			IKRDismantleInterface::Execute_Dismantle(Hub->mCalendar);
			IKRDismantleInterface::Execute_Dismantle(Hub);
			Hub = BuildHub(*World);
			// Takes from the new calendar while the old one may still be there, when a gift could
			// most easily be handed out twice.
			TakeFrom(Day);
			Advance(3.0, 0.1f);
			break;
		case 2:
		case 3:
		case 4: TakeFrom(Day); break;
		// Half of the rolls, 5 to 9, open a door, which may be open already.
		default: Hub->mCalendar->OpenSlot(Day); break;
		}
	}

	TSet<const UKRUnlock*> Rewards;
	for (int32 Day = 1; Day <= 25; ++Day)
	{
		// By now many doors have been open for long. Opening them again must not refill them.
		Hub->mCalendar->OpenSlot(Day);
		TakeFrom(Day);
		const UKRUnlockGiveItem* const Reward = Cast<UKRUnlockGiveItem>(Hub->mCalendar->GetUnlockOnSlot(Day));
		ASSERT_TRUE(Reward) << Day;
		Rewards.Add(Reward);
		// Amounts are summed by class, since several days may give the same item.
		Expected.FindOrAdd(Reward->mItemsToGive[0].ItemClass->GetName()) += Reward->mItemsToGive[0].Amount;
	}
	EXPECT_EQ(Rewards.Num(), 25) << "a random reward goes to one day only";
	for (const auto& Entry : Expected)
	{
		// FindRef yields 0 for a class that was never taken, so a missing gift fails here as well.
		EXPECT_EQ(Taken.FindRef(Entry.Key), Entry.Value) << testing::PrintToString(Entry.Key);
	}
	EXPECT_TRUE(AKRRecipeManager::Get(*World)->IsRecipeAvailable(LoadContentClass(TEXT("Seasons/Recipe_SnowCannon")))) << "behind the first door";
}

TEST_F(Calendars, KeepTheGiftsBehindTheirClosedDoors)
{
	// Joins the item names in the order of days, so two gifts that change places give a different
	// text.
	const auto DescribeGifts = [](const AKRBuildableCalendar& Calendar)
	{
		FString Gifts;
		for (int32 Day = 1; Day <= Calendar.GetNumberOfSlotsInCalendar(); ++Day)
		{
			Gifts += Cast<UKRUnlockGiveItem>(Calendar.GetUnlockOnSlot(Day))->mItemsToGive[0].ItemClass->GetName() + TEXT(" ");
		}
		return Gifts;
	};
	FTestWorld& World = Open();
	const FString Gifts = DescribeGifts(*BuildHub(World)->mCalendar);
	// No door was opened before the restart, so the choice of random gifts has to last without any
	// slot having been filled.
	EXPECT_EQ(DescribeGifts(*FindActor<AKRBuildableCalendar>(Restart(World))), Gifts);
}

TEST_F(Calendars, KeepWhatAPlayerPutsIntoThem)
{
	FTestWorld* World = &Open();
	AKRBuildableCalendar* Calendar = BuildHub(*World)->mCalendar;
	Calendar->OpenSlot(2);
	// Day 2 is index 1. Its gift makes way for seven pieces of ore.
	Calendar->GetInventory()->RemoveAllFromIndex(1);
	Calendar->GetInventory()->AddStackToIndex(1, FInventoryStack(7, LoadContentClass(TEXT("Items/Desc_TinOre"))));
	// Sorting must leave the stack behind its own door, or day 2 would be empty below.
	Calendar->GetInventory()->SortInventory();

	World = &Restart(*World);
	FInventoryStack Stack;
	ASSERT_TRUE(FindActor<AKRBuildableCalendar>(*World)->GetContentOnSlot(2, Stack));
	EXPECT_EQ(Stack.NumItems, 7);
}

TEST_F(Calendars, RememberAPlayerWhoComesBack)
{
	FTestWorld* World = &Open();
	BuildHub(*World);
	// The second visit comes after a rejoin, the third after a restart. The list must hold one
	// entry throughout, and it must be the player's present state.
	for (int32 Visit = 0; Visit < 3; ++Visit)
	{
		APlayerController* const Ada = World->Join(TEXT("?Name=Ada"));
		IKRUseableInterface::Execute_OnUse(FindActor<AKRBuildableCalendar>(*World), CastChecked<AKRCharacterPlayer>(Ada->GetPawn()), FUseState());
		const auto& Players = EventsOf(*World).GetPlayersThatHaveSeenCurrentCalendar();
		EXPECT_EQ(Players.Num(), 1);
		EXPECT_TRUE(Players.Contains(Ada->GetPlayerState<AKRPlayerState>()));
		World->Leave(Ada);
		if (Visit == 1)
		{
			World = &Restart(*World);
		}
	}
}

TEST_F(Calendars, CountAsSeenWithoutKeepingTheStatesOfForgottenPlayers)
{
	FTestWorld* World = &Open();
	BuildHub(*World);
	// Weak, so that the test itself does not keep the states alive.
	TArray<TWeakObjectPtr<AKRPlayerState>> States;
	for (const TCHAR* const Login : { TEXT("?Name=Ada"), TEXT("?Name=Ben") })
	{
		APlayerController* const Player = World->Join(Login);
		IKRUseableInterface::Execute_OnUse(FindActor<AKRBuildableCalendar>(*World), CastChecked<AKRCharacterPlayer>(Player->GetPawn()), FUseState());
		World->Leave(Player);
	}
	for (AKRPlayerState* const State : EventsOf(*World).GetPlayersThatHaveSeenCurrentCalendar())
	{
		States.Add(State);
	}
	ASSERT_EQ(States.Num(), 2);
	for (const TWeakObjectPtr<AKRPlayerState>& State : States)
	{
		State->Destroy();
	}
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	for (const TWeakObjectPtr<AKRPlayerState>& State : States)
	{
		// With true, Get also returns objects that are marked for destruction but still in memory.
		// Null therefore means that they have really been collected.
		EXPECT_FALSE(State.Get(true));
	}
	// Two states are gone and one entry remains, which is enough for the calendar to count as
	// seen, even after the restart below.
	EXPECT_EQ(EventsOf(*World).GetPlayersThatHaveSeenCurrentCalendar().Num(), 1);
	World = &Restart(*World);
	EXPECT_TRUE(NewObject<UKRCalendarOpenedDependency>(World->Get())->AreDependenciesMet(World->Get()));
}

TEST_F(Calendars, OpenForAPlayerOnTheirDayOnly)
{
	FTestWorld& Server = Open();
	const FVector Site(5000, 5000, 0);
	AKRBuildableCalendar& Calendar = *SpawnBuilding<AKRBuildableCalendar>(Server, TEXT("Seasons/Build_Calendar"), Site);
	const FTestBuilder Ada(*this, Server, OpenClient(Server, TEXT("?Name=Ada")), Site + FVector(-200, 0, 0));
	UWindowCalls& Windows = *UKRRemoteCallObject::GetOfFirstPlayer<UWindowCalls>(Ada.World);
	UCalendarCalls& Calls = *UKRRemoteCallObject::GetOfFirstPlayer<UCalendarCalls>(Ada.World);
	// The client's copy of the calendar. What is sent to the server names this one, while Calendar
	// is the server's own.
	AKRBuildableCalendar* const Seen = FindBuildingAt<AKRBuildableCalendar>(Ada.World, Site);
	ASSERT_TRUE(Seen);

	// From afar, nothing opens.
	Calls.Server_OpenDay(3);
	Advance(0.5);
	EXPECT_FALSE(Calendar.IsSlotOpened(3));

	Ada.LookAt(Site + FVector(0, 0, 80));
	IKRUseableInterface::Execute_OnUse(&Calendar, Ada.ServerCharacter, FUseState());
	EXPECT_EQ(EventsOf(Server).GetPlayersThatHaveSeenCurrentCalendar().Num(), 1);
	Windows.Server_BeginUse(Seen);
	Advance(0.5);
	ASSERT_EQ(Windows.GetUsedActor(), Seen);

	const int32 NumPlates = Ada.Count(TEXT("Items/Desc_TinPlate"));
	// Index 2 belongs to day 3, whose door is still closed, so no plates may move.
	Windows.Server_MoveStack(Seen->GetInventory(), 2, Ada.Character->GetInventory(), -1);
	// Only 3 and 5 may open. 0, 26 and -1 lie outside the calendar, 11 is within it but must stay
	// closed, and the second 3 must not add another gift.
	for (const int32 Day : { 0, 3, 3, 5, 11, 26, -1 })
	{
		Calls.Server_OpenDay(Day);
	}
	Advance(0.5);
	EXPECT_EQ(Ada.Count(TEXT("Items/Desc_TinPlate")), NumPlates) << "the door was still closed";
	for (int32 Day = 1; Day <= 25; ++Day)
	{
		EXPECT_EQ(Seen->IsSlotOpened(Day), Day == 3 || Day == 5) << Day;
		// The client must know the same rewards as the server, even behind closed doors.
		EXPECT_EQ(Seen->GetUnlockOnSlot(Day), Calendar.GetUnlockOnSlot(Day)) << Day;
	}
	FInventoryStack Stack;
	EXPECT_TRUE(Seen->GetContentOnSlot(3, Stack) && Stack.NumItems == 20);
	EXPECT_FALSE(Seen->GetContentOnSlot(4, Stack));

	// The same move as before, which now succeeds because the door is open.
	Windows.Server_MoveStack(Seen->GetInventory(), 2, Ada.Character->GetInventory(), -1);
	Advance(0.5);
	EXPECT_EQ(Ada.Count(TEXT("Items/Desc_TinPlate")), NumPlates + 20);
	// Either answer will do: no content at all, or an empty stack.
	EXPECT_FALSE(Seen->GetContentOnSlot(3, Stack) && Stack.HasItems());
}

TEST_F(Calendars, FollowTheirRewardsWhenTheContentChanges)
{
	UKRCalendarRewards* const Rewards = ChangeDefaults<UKRCalendarRewards>(LoadContentClass(TEXT("Seasons/Rewards_Midwinter")));
	// References, so that the assignments below change the rewards themselves and not a copy.
	auto& SlotUnlocks = ValueOf<TArray<TObjectPtr<UKRUnlock>>>(Rewards, TEXT("mSlotUnlocks"));
	auto& RandomUnlocks = ValueOf<TArray<TObjectPtr<UKRUnlock>>>(Rewards, TEXT("mRandomUnlocks"));
	FTestWorld* World = &Open();
	AKRBuildableCalendar* Calendar = BuildHub(*World)->mCalendar;
	Calendar->OpenSlot(1);
	// Remembered to show that a door whose settings do not change keeps its random reward.
	UKRUnlock* const Ninth = Calendar->GetUnlockOnSlot(9);

	// Day 5 gets a reward of its own, and day 2 loses it. The pool has a reward for each of the other doors, and one to spare.
	SlotUnlocks[4] = SlotUnlocks[0];
	// Days 5 and 2 are indices 4 and 1. A null entry makes the calendar draw from the pool.
	SlotUnlocks[1] = nullptr;
	World = &Restart(*World);
	Calendar = FindActor<AKRBuildableCalendar>(*World);
	EXPECT_EQ(Calendar->GetUnlockOnSlot(5), SlotUnlocks[0]);
	EXPECT_EQ(Calendar->GetUnlockOnSlot(9), Ninth);
	const UKRUnlockGiveItem* const Second = Cast<UKRUnlockGiveItem>(Calendar->GetUnlockOnSlot(2));
	// Second is used below, so a missing reward ends the test here.
	ASSERT_TRUE(Second && RandomUnlocks.Contains(Second));
	Calendar->OpenSlot(2);
	FInventoryStack Stack;
	EXPECT_TRUE(Calendar->GetContentOnSlot(2, Stack));
	// The opened slot must hold what the new reward gives, not what day 2 had before the change.
	EXPECT_EQ(Stack.Item.ItemClass, Second->mItemsToGive[0].ItemClass);
	EXPECT_EQ(Stack.NumItems, Second->mItemsToGive[0].Amount);
}
