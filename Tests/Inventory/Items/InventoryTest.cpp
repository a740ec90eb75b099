/*
 * Checks an inventory component by putting known stacks into its slots, running one operation or
 * thousands of random ones, and comparing the outcome with text, counts or log lines. Slot text
 * goes in through Parse and Fill under short keys such as TinOre, and comes back from Contents
 * under display names such as Tin Ore, so the two sides of a case are spelled differently. Each
 * test opens its own world first, because the inventories belong to boxes spawned there. Queued
 * item events and radiation sources are brought up to date by Tick, so tests tick before they look
 * at them.
 */
#include "ItemFixture.h"

#include "Async/ParallelFor.h"
#include "Inventory/KRInventoryLibrary.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Math/RandomStream.h"
#include "Misc/ScopeExit.h"
#include "World/KRRadioactivitySubsystem.h"
#include "SeedOf.h"

// Adds a text notation for slots to the item fixture, so that a whole inventory fits into one line
// of a test case.
class FInventory : public FItemFixture
{
public:
	/** A stack like "TinOre 20"; '-' is none. */
	FInventoryStack Parse(const FString& Text) const
	{
		// Water has no key here, so text that names it would parse as an empty slot. Tests that
		// need water build the stack directly.
		const TPair<const TCHAR*, FItemClass> Kinds[] = { { TEXT("TinOre"), TinOre }, { TEXT("Clay"), Clay }, { TEXT("TinPlate"), TinPlate },
			{ TEXT("Pitchblende"), Pitchblende }, { TEXT("Keepsake"), Keepsake }, { TEXT("Lantern"), Lantern } };
		FString Name, Num;
		// Splits at the first space: "TinOre 20" gives "TinOre" and "20". A lone "-" has no space
		// and falls through to the empty stack, as does a name that is not in the table.
		if (Text.Split(TEXT(" "), &Name, &Num))
		{
			for (const auto& Kind : Kinds)
			{
				if (Name == Kind.Key)
				{
					// The sign and a zero are kept on purpose: "TinOre -3" reaches the inventory
					// as a negative count, and "TinOre 0" as a stack that has a class but no
					// items.
					return FInventoryStack(FCString::Atoi(*Num), Kind.Value);
				}
			}
		}
		return FInventoryStack();
	}

	// Hides the overload of the base class that takes an array, so callers with ready stacks have
	// to write FItemFixture::Fill.
	void Fill(UKRInventoryComponent* Inventory, const TCHAR* Slots) const
	{
		TArray<FString> Texts;
		// ParseIntoArray drops empty pieces by default, so an empty slot must be written as "-".
		// "Clay 1||Clay 1" would give two slots, not three.
		FString(Slots).ParseIntoArray(Texts, TEXT("|"));
		TArray<FInventoryStack> Stacks;
		for (const FString& Text : Texts)
		{
			Stacks.Add(Parse(Text));
		}
		// The size has to match first, since the base Fill cuts or pads the stacks to the slots
		// that exist. After this call the text alone decides the number of slots, whatever
		// MakeInventory was given.
		Inventory->Resize(Stacks.Num());
		FItemFixture::Fill(Inventory, Stacks);
	}
};

// Like stacks are topped up before an empty slot is used, even if the empty slot comes earlier. In
// the second case 30 ore meet "-|Clay 5|TinOre 90": 10 fill slot 2 up to 100, and the other 20 go
// to slot 0.
TEST_F(FInventory, AddsFillStacksFirstThenEmptySlots)
{
	struct FCase
	{
		const TCHAR* Before;
		const TCHAR* Added;
		// What AddStack returns: the items really taken, which may be fewer than offered. With
		// "TinOre 100|TinOre 60" there is room for 40, so 10 of the 50 are refused.
		int32 NumAdded;
		const TCHAR* After;
	};
	const FCase Cases[] = {
		{ TEXT("-|-|-"), TEXT("TinOre 150"), 150, TEXT("Tin Ore 100|Tin Ore 50|-") },
		{ TEXT("-|Clay 5|TinOre 90"), TEXT("TinOre 30"), 30, TEXT("Tin Ore 20|Clay 5|Tin Ore 100") },
		{ TEXT("TinOre 100|TinOre 60"), TEXT("TinOre 50"), 40, TEXT("Tin Ore 100|Tin Ore 100") },
		{ TEXT("TinOre 100|-"), TEXT("TinOre 0"), 0, TEXT("Tin Ore 100|-") },
		{ TEXT("Clay 1|Clay 1"), TEXT("TinOre 1"), 0, TEXT("Clay 1|Clay 1") },
		{ TEXT("-"), TEXT("TinOre -3"), 0, TEXT("-") },
		{ TEXT("-"), TEXT("-"), 0, TEXT("-") },
	};
	FTestWorld& World = Open();
	UTestInventory* Inventory = MakeInventory(World, 3);
	for (const FCase& Case : Cases)
	{
		// Names the case in a failure message, as all cases share the same two checks.
		SCOPED_TRACE(testing::PrintToString(FString(Case.Before) + TEXT(" + ") + Case.Added));
		Fill(Inventory, Case.Before);
		// The second argument allows a partial add; the case that takes 40 of 50 depends on it.
		EXPECT_EQ(Inventory->AddStack(Parse(Case.Added), true), Case.NumAdded);
		EXPECT_EQ(Contents(Inventory), Case.After);
	}

	// A slot that has the class and a count of 0 is filled before an empty one.
	Fill(Inventory, TEXT("-|-"));
	// Leaves slot 1 with a class and no items. Contents shows that as "-", so only the next add
	// reveals the difference by passing over slot 0.
	Inventory->AddStackToIndex(1, Parse(TEXT("TinOre 0")), true);
	EXPECT_EQ(Inventory->AddStack(Parse(TEXT("TinOre 5"))), 5);
	EXPECT_EQ(Contents(Inventory), TEXT("-|Tin Ore 5"));

	// Items with a state stay alone, also among their like.
	Inventory->Resize(4);
	Fill(Inventory, TEXT("-|-|-|-"));
	// A lantern normally stacks to 1, which would keep all of them apart anyway. Room for 5 in
	// slot 0 makes the state the only thing that can separate them.
	Inventory->AddArbitrarySlotSize(0, 5);
	EXPECT_EQ(Inventory->AddStack(FInventoryStack(1, Lantern)), 1);
	EXPECT_EQ(Inventory->AddStack(LanternWith(Lantern, 0.5f)), 1);
	// Both plain lanterns join the one in slot 0, giving 3, and skip the one with a state in slot
	// 1.
	EXPECT_EQ(Inventory->AddStack(FInventoryStack(2, Lantern)), 2);
	EXPECT_EQ(Contents(Inventory), TEXT("Lantern 3|Lantern 1 (0.50)|-|-"));
	EXPECT_EQ(Inventory->AddStackToIndex(1, FInventoryStack(1, Lantern), true), 0);
	// Slot 0 holds 3 of 5, so the refusal comes from the state and not from a lack of room.
	EXPECT_EQ(Inventory->AddStackToIndex(0, LanternWith(Lantern, 0.5f), true), 0);
}

/** After an override was lowered a slot holds too much: that is no room, and no item may vanish. */
TEST_F(FInventory, OverfullSlotTakesAndLosesNothing)
{
	FTestWorld& World = Open();
	UTestInventory* Inventory = MakeInventory(World, 2);
	// An override may also exceed the stack size: ore stacks to 100, yet this slot takes 400 and
	// then 50 more.
	Inventory->AddArbitrarySlotSize(0, 500);
	EXPECT_EQ(Inventory->AddStack(FInventoryStack(400, TinOre)), 400);
	EXPECT_EQ(Inventory->AddStack(FInventoryStack(50, TinOre)), 50); // the override counts, not the stack size
	EXPECT_EQ(Contents(Inventory), TEXT("Tin Ore 450|-"));
	// The slot now allows 30 and holds 450. Lowering the limit does not remove items.
	Inventory->AddArbitrarySlotSize(0, 30);

	// Only the empty slot 1 counts, with its 100. If the room in slot 0 were taken as 30 - 450 =
	// -420 and added in, even this stack would seem not to fit.
	EXPECT_TRUE(Inventory->HasEnoughSpaceForStack(FInventoryStack(100, TinOre)));
	EXPECT_FALSE(Inventory->HasEnoughSpaceForStack(FInventoryStack(101, TinOre)));
	EXPECT_EQ(Inventory->AddStackToIndex(0, FInventoryStack(10, TinOre), true), 0);
	EXPECT_EQ(Inventory->AddStack(FInventoryStack(60, TinOre)), 60);
	EXPECT_EQ(Contents(Inventory), TEXT("Tin Ore 450|Tin Ore 60"));
	// Joining onto the overfull slot moves nothing, yet the move still reports true.
	EXPECT_TRUE(UKRInventoryLibrary::MoveInventoryItem(Inventory, 1, Inventory, 0));
	EXPECT_EQ(Contents(Inventory), TEXT("Tin Ore 450|Tin Ore 60"));
	// The other way round works: slot 1 has 60 of 100, so 40 leave the overfull slot and 450
	// becomes 410.
	EXPECT_TRUE(UKRInventoryLibrary::MoveInventoryItem(Inventory, 0, Inventory, 1));
	EXPECT_EQ(Contents(Inventory), TEXT("Tin Ore 410|Tin Ore 100"));

	// An item whose size nobody knows has no room anywhere.
	Inventory->Empty();
	// The override must go too, or it would supply a size for an item whose own stack size is -1.
	Inventory->RemoveArbitrarySlotSize(0);
	EXPECT_EQ(Inventory->AddStack(FInventoryStack(5, UTestEndlessItem::StaticClass()), true), 0);
	EXPECT_TRUE(Inventory->IsEmpty());
}

// Keeps a ledger of how many items of each kind should exist and compares it with all inventories
// after each step. Adds and removes change the ledger; splits, sorts and moves must leave it
// alone.
TEST_F(FInventory, RandomAddsRemovesAndMovesLoseAndGainNothing)
{
	UE_SET_LOG_VERBOSITY(LogInventory, Error); // most of what follows is refused
	// Runs on each way out, including the early return of a failed ASSERT, so later tests get
	// their log lines back.
	ON_SCOPE_EXIT { UE_SET_LOG_VERBOSITY(LogInventory, Log); };
	FTestWorld& World = Open();
	const FItemClass Kinds[] = { TinOre, Clay, TinPlate, Pitchblende, Keepsake, Lantern };
	constexpr int32 NumKinds = std::size(Kinds);
	TArray<UTestInventory*> Inventories;
	// Different sizes, down to a single slot, give moves and splits both crowded and roomy
	// targets.
	for (const int32 NumSlots : { 1, 4, 9, 16 })
	{
		Inventories.Add(MakeInventory(World, NumSlots));
	}
	// Special slots, one for Clay only, one smaller and one larger than usual, bring the slot
	// rules into the random steps.
	Inventories[1]->SetAllowedItemOnIndex(2, Clay);
	Inventories[2]->AddArbitrarySlotSize(0, 7);
	Inventories[2]->AddArbitrarySlotSize(1, 900);

	FRandomStream Random(SeedOf(71));
	// Items expected per kind, summed over all inventories and indexed like Kinds. It starts at
	// zero because the inventories are empty.
	int32 Expected[NumKinds] = {};
	for (int32 Step = 0; Step < 20000; ++Step)
	{
		UTestInventory* Inventory = Inventories[Random.RandHelper(Inventories.Num())];
		// May be the same inventory as the first, so moves within one inventory, and from a slot
		// to itself, are covered too.
		UTestInventory* Other = Inventories[Random.RandHelper(Inventories.Num())];
		// Ranges from -1 to the last index. With 4 slots RandHelper(5) gives 0 to 4, and so -1 to
		// 3.
		const int32 Index = Random.RandHelper(Inventory->GetSizeLinear() + 1) - 1; // sometimes none
		const int32 Kind = Random.RandHelper(NumKinds);
		// Includes negative and zero counts, and counts above a full stack.
		FInventoryStack Stack(Random.RandRange(-1, 250), Kinds[Kind]);
		// About half of the lanterns get a state. That replaces the whole stack, so the count
		// becomes 1.
		if (Kinds[Kind] == Lantern && Random.RandHelper(2))
		{
			Stack = LanternWith(Lantern, 0.5f);
		}
		// Cases 0 and 1 share the plain add, and 7 to 11 all fall to default, so five steps in
		// twelve are moves.
		switch (Random.RandHelper(12))
		{
		case 0:
		case 1:
		{
			// Has to be asked before the add, which uses up the room in question.
			const bool bFits = Inventory->HasEnoughSpaceForStack(Stack);
			const int32 NumAdded = Inventory->AddStack(Stack, true);
			// Fitting must mean that the whole stack went in. A count of -1 can never equal the 0
			// added, so the answer must be false. For a count of 0 the last term lets either
			// answer pass.
			EXPECT_EQ(bFits, NumAdded == Stack.NumItems && (NumAdded > 0 || bFits)) << Step;
			Expected[Kind] += NumAdded;
			break;
		}
		// The ledger relies on the returned number alone, so a refused add, for example at index
		// -1, has to return 0.
		case 2: Expected[Kind] += Inventory->AddStackToIndex(Index, Stack, Random.RandHelper(2) == 0, Other); break;
		case 3:
		{
			const int32 NumBefore = Inventory->GetNumItems(Kinds[Kind]);
			Inventory->Remove(Kinds[Kind], Stack.NumItems);
			// Removing by class takes what there is: asking for 250 of 90 removes 90, and asking
			// for -1 removes nothing.
			Expected[Kind] -= FMath::Clamp(Stack.NumItems, 0, NumBefore);
			break;
		}
		case 4:
			if (Inventory->IsValidIndex(Index) && Inventory->IsSomethingOnIndex(Index))
			{
				// A copy, since the slot itself changes with the removal and its class is still
				// needed for the ledger afterwards.
				const FInventoryStack There = Inventory->GetStackFromIndex(Index);
				const int32 Num = Random.RandRange(0, There.NumItems);
				Inventory->RemoveFromIndex(Index, Num);
				// The slot may hold another kind than the one rolled for this step, so the ledger
				// entry is found by class.
				for (int32 Each = 0; Each < NumKinds; ++Each)
				{
					Expected[Each] -= Kinds[Each].Get() == There.Item.ItemClass.Get() ? Num : 0;
				}
			}
			break;
		// Splits may be asked for -1 or 0 items or for more than the slot has; all of these must
		// leave the totals alone.
		case 5: Inventory->SplitStackAtIdx(Index, Random.RandRange(-1, 60)); break;
		case 6: Inventory->SortInventory(); break;
		default: UKRInventoryLibrary::MoveInventoryItem(Inventory, Index, Other, Random.RandHelper(Other->GetSizeLinear())); break;
		}
		// Checking after each step names the operation that lost or doubled an item. ASSERT stops
		// there, as the later steps would only repeat the same difference.
		for (int32 Each = 0; Each < NumKinds; ++Each)
		{
			int32 Num = 0;
			for (const UTestInventory* Every : Inventories)
			{
				Num += Every->GetNumItems(Kinds[Each]);
			}
			ASSERT_EQ(Num, Expected[Each]) << "step " << Step;
		}
	}
	for (const UTestInventory* Inventory : Inventories)
	{
		for (int32 Index = 0; Index < Inventory->GetSizeLinear(); ++Index)
		{
			const FInventoryStack& Stack = Inventory->GetStackFromIndex(Index);
			// Valid for all slots because this test sets its overrides once, before any item
			// arrives, and does not lower them.
			EXPECT_TRUE(!Stack.HasItems() || Stack.NumItems <= Inventory->GetSlotSize(Index)) << Index;
		}
	}
	// None of the adds, sorts, swaps and splits may have brought another kind into the slot
	// reserved for Clay.
	EXPECT_TRUE(!Inventories[1]->IsSomethingOnIndex(2) || Inventories[1]->GetStackFromIndex(2).Item.ItemClass.Get() == Clay.Get());
}

/** The answer is what would happen, also when stacks need the same room. */
TEST_F(FInventory, SpaceForSeveralStacksIsWhatAddingThemNeeds)
{
	UE_SET_LOG_VERBOSITY(LogInventory, Error); // most of what follows is refused
	ON_SCOPE_EXIT { UE_SET_LOG_VERBOSITY(LogInventory, Log); };
	FTestWorld& World = Open();
	UTestInventory* Inventory = MakeInventory(World, 5);
	const FItemClass Kinds[] = { TinOre, Clay, Lantern };
	FRandomStream Random(SeedOf(5));
	int32 NumFitting = 0;
	for (int32 Try = 0; Try < 3000; ++Try)
	{
		TArray<FInventoryStack> Before;
		for (int32 Index = 0; Index < 5; ++Index)
		{
			const FItemClass Kind = Kinds[Random.RandHelper(3)];
			// Two slots in three get items, from one up to a full stack of their kind; the others
			// stay empty.
			Before.Add(Random.RandHelper(3) ? FInventoryStack(Random.RandRange(1, UKRItemDescriptor::GetStackSize(Kind)), Kind) : FInventoryStack());
		}
		FItemFixture::Fill(Inventory, Before);
		TArray<FInventoryStack> Stacks;
		int32 NumWanted = 0;
		// Counts down to 0 inclusive, so RandHelper(4) yields one to four stacks.
		for (int32 Index = Random.RandHelper(4); Index >= 0; --Index)
		{
			const FItemClass Kind = Kinds[Random.RandHelper(3)];
			// A plain lantern stack may ask for up to 150 items that each need a slot of their
			// own, which supplies many of the tries that do not fit.
			Stacks.Add(Kind == Lantern && Random.RandHelper(2) ? LanternWith(Lantern, 1.f) : FInventoryStack(Random.RandRange(1, 150), Kind));
			NumWanted += Stacks.Last().NumItems;
		}

		// Asked for all stacks together. Two stacks may each fit alone and still compete for the
		// same empty slot.
		const bool bFits = Inventory->HasEnoughSpaceForStacks(Stacks);
		// A null class counts the items of all kinds.
		const int32 NumBefore = Inventory->GetNumItems(nullptr);
		for (const FInventoryStack& Stack : Stacks)
		{
			// Partial adds are allowed, so a shortage shows up as a smaller gain in the total and
			// not as a refused stack.
			Inventory->AddStack(Stack, true);
		}
		ASSERT_EQ(bFits, Inventory->GetNumItems(nullptr) - NumBefore == NumWanted) << "try " << Try;
		NumFitting += bFits;
	}
	// Guards the test itself: if nearly all of the 3000 tries went the same way, the comparison
	// above would prove little.
	EXPECT_GT(NumFitting, 300);
	EXPECT_LT(NumFitting, 2700);

	Fill(Inventory, TEXT("TinOre 100|Clay 200"));
	// With no stacks given, the question becomes whether there is any room at all. Both slots are
	// full here; with one Clay gone, 199 of 200 is enough for a yes.
	EXPECT_FALSE(Inventory->HasEnoughSpaceForStacks({}));
	Inventory->Remove(Clay, 1);
	EXPECT_TRUE(Inventory->HasEnoughSpaceForStacks({}));
}

TEST_F(FInventory, SortingJoinsStacksAndGivesTheSameOrderAgain)
{
	FTestWorld& World = Open();
	UTestInventory* Inventory = MakeInventory(World, 1);
	// Plates make 30 + 190 = 220 and so 200 and 20; ore makes 120 and so 100 and 20. The three
	// lanterns must stay apart and keep their order.
	Fill(Inventory, TEXT("TinPlate 30|-|Pitchblende 40|TinPlate 190|Clay 5|Lantern 1|Keepsake 3|TinOre 60|TinOre 60|-|Lantern 1|Lantern 1"));
	// Slots 5 and 11 hold lanterns, and the one in slot 10 stays without a state. States are set
	// after Fill because the text notation has no way to write them.
	Inventory->SetStateOnIndex(5, FLanternState{ 0.5f });
	Inventory->SetStateOnIndex(11, FLanternState{ 0.7f });
	UItemListener* Listener = NewObject<UItemListener>();
	// Nothing else refers to the listener, so it is rooted against garbage collection and released
	// at the end of the test.
	Listener->AddToRoot();
	Listener->ListenTo(Inventory);
	// Gets the changes made by the setup out of the way before the sort.
	Tick();

	Inventory->SortInventory();
	const TCHAR* Sorted = TEXT(
		"Old Keepsake 3|Lantern 1 (0.50)|Lantern 1|Lantern 1 (0.70)|Tin Plate 200|Tin Plate 20|Clay 5|Pitchblende 40|Tin Ore 100|Tin Ore 20|-|-");
	EXPECT_EQ(Contents(Inventory), Sorted);
	EXPECT_TRUE(Listener->Events.Contains(TEXT("#0")));
	// One entry for each of the 12 slots, empty ones included.
	EXPECT_EQ(Inventory->Reordered.Num(), 12);
	Tick();

	// Both records are cleared so that anything in them afterwards comes from the second sort,
	// which finds the slots in order and must report nothing.
	Listener->Events.Reset();
	Inventory->Reordered.Reset();
	Inventory->SortInventory();
	Tick();
	EXPECT_EQ(Contents(Inventory), Sorted);
	EXPECT_TRUE(Listener->Events.IsEmpty());
	EXPECT_TRUE(Inventory->Reordered.IsEmpty());

	// What radiates is known by the slot that it is in now.
	const FRadioactiveSource* Source = AKRRadioactivitySubsystem::Get(World.Get())->FindSource(Inventory);
	ASSERT_TRUE(Source);
	ASSERT_EQ(Source->Emitters.Num(), 1);
	// The ID is the slot index. Pitchblende started in slot 2 and the sort put it into slot 7.
	EXPECT_EQ(Source->Emitters[0].ID, 7);
	EXPECT_EQ(Source->Emitters[0].Amount, 40);

	// Stacks go only to slots with the same rules, and some inventories are not for players to sort.
	Fill(Inventory, TEXT("TinPlate 30|TinOre 500|TinOre 20|Clay 1|Clay 1"));
	// Slots 0, 2 and 3 now share the default rules, while 1 and 4 each have their own. Both Clay
	// stacks join in slot 2, but the 500 ore stay, since only slot 1 can hold them. The 20 ore
	// cannot join them because that slot is full.
	Inventory->AddArbitrarySlotSize(1, 500);
	Inventory->SetAllowedItemOnIndex(4, Clay);
	Inventory->SortInventory();
	EXPECT_EQ(Contents(Inventory), TEXT("Tin Plate 30|Tin Ore 500|Clay 2|Tin Ore 20|-"));
	// Slots 1 and 3 now have equal rules and can trade: the plates sort before the ore. The empty
	// slots 0 and 2 stay empty, although they come earlier, because their limit differs.
	Inventory->AddArbitrarySlotSize(3, 500);
	Fill(Inventory, TEXT("-|TinOre 500|-|TinPlate 300|Clay 1"));
	Inventory->SortInventory();
	EXPECT_EQ(Contents(Inventory), TEXT("-|Tin Plate 300|-|Tin Ore 500|Clay 1"));
	Fill(Inventory, TEXT("TinPlate 30|-|Clay 1"));
	// The sort then returns without moving anything, even where a gap could be closed.
	Inventory->SetCanBeRearranged(false);
	Inventory->SortInventory();
	EXPECT_EQ(Contents(Inventory), TEXT("Tin Plate 30|-|Clay 1"));
	Listener->RemoveFromRoot();
}

// The target decides the outcome: a like stack is filled up, an empty slot takes all, and another
// kind is swapped. Moving 80 ore onto 70 fills the target to 100 and leaves 50 behind.
TEST_F(FInventory, MovesJoinLikeStacksAndSwapOthers)
{
	struct FCase
	{
		const TCHAR* Before;
		int32 From;
		int32 To;
		// The return value of the move. It does not say that something changed: 80 ore onto a full
		// stack of 100 gives true with both slots as before, while an empty source, an index out
		// of range or the same slot twice gives false.
		bool bDone;
		const TCHAR* After;
	};
	const FCase Cases[] = {
		{ TEXT("TinOre 80|TinOre 70|-"), 0, 1, true, TEXT("Tin Ore 50|Tin Ore 100|-") },
		{ TEXT("TinOre 80|TinOre 70|-"), 0, 2, true, TEXT("-|Tin Ore 70|Tin Ore 80") },
		{ TEXT("TinOre 80|Clay 70|-"), 0, 1, true, TEXT("Clay 70|Tin Ore 80|-") },
		{ TEXT("TinOre 80|TinOre 100|-"), 0, 1, true, TEXT("Tin Ore 80|Tin Ore 100|-") },
		{ TEXT("TinOre 80|-|-"), 0, 0, false, TEXT("Tin Ore 80|-|-") },
		{ TEXT("TinOre 80|-|-"), 1, 0, false, TEXT("Tin Ore 80|-|-") },
		{ TEXT("TinOre 80|-|-"), 0, 3, false, TEXT("Tin Ore 80|-|-") },
		{ TEXT("TinOre 80|-|-"), -1, 0, false, TEXT("Tin Ore 80|-|-") },
	};
	FTestWorld& World = Open();
	UTestInventory* Inventory = MakeInventory(World, 3);
	for (const FCase& Case : Cases)
	{
		Fill(Inventory, Case.Before);
		EXPECT_EQ(UKRInventoryLibrary::MoveInventoryItem(Inventory, Case.From, Inventory, Case.To), Case.bDone) << Case.From << Case.To;
		EXPECT_EQ(Contents(Inventory), Case.After);
	}

	// Between two: a swap needs room on both sides, and states go along.
	UTestInventory* Small = MakeInventory(World, 1);
	// A limit of 10 blocks the swap of 80 ore against 5 Clay, but not that of a single lantern.
	Small->AddArbitrarySlotSize(0, 10);
	Fill(Inventory, TEXT("TinOre 80|Lantern 1|-"));
	Inventory->SetStateOnIndex(1, FLanternState{ 0.3f });
	Small->AddStack(FInventoryStack(5, Clay));
	EXPECT_FALSE(UKRInventoryLibrary::MoveInventoryItem(Inventory, 0, Small, 0));
	EXPECT_TRUE(UKRInventoryLibrary::MoveInventoryItem(Inventory, 1, Small, 0));
	EXPECT_EQ(Contents(Inventory) + TEXT("/") + Contents(Small), TEXT("Tin Ore 80|Clay 5|-/Lantern 1 (0.30)"));

	// What takes everything and keeps nothing has still taken it.
	Small->Empty();
	// From here on this inventory accepts items without storing them, so its content cannot serve
	// as proof of a transfer.
	Small->bDevours = true;
	Small->RemoveArbitrarySlotSize(0);
	// The source must lose its 80 ore by what the target reports as taken.
	EXPECT_TRUE(UKRInventoryLibrary::MoveInventoryItem(Inventory, 0, Small, 0));
	EXPECT_EQ(Contents(Inventory) + TEXT("/") + Contents(Small), TEXT("-|Clay 5|-/-"));
	// With the override gone the slot size of ore applies again, so 100 of the 350 are taken at
	// once, though none are kept.
	EXPECT_EQ(Small->AddStack(FInventoryStack(350, TinOre), true), 100);
}

// A resize in play is remembered as a difference to the default size and applied to later
// defaults. Default 3 resized to 5 is +2, so default 4 gives 6 slots.
TEST_F(FInventory, SizeSetInPlaySurvivesAnotherDesign)
{
	FTestWorld& World = Open();
	UTestInventory* Inventory = World->SpawnActor<ATestBox>()->Inventory;
	EXPECT_EQ(Inventory->GetSizeLinear(), 1);
	Inventory->SetDefaultSize(3);
	Inventory->Resize(5);
	Inventory->SetDefaultSize(4);
	EXPECT_EQ(Inventory->GetSizeLinear(), 6);
	// From default 4 down to 1 is -3. With default 2 that would be -1 slots, which ends at 0.
	Inventory->Resize(1);
	Inventory->SetDefaultSize(2);
	EXPECT_EQ(Inventory->GetSizeLinear(), 0);
	// An inventory without slots still has to answer questions and survive a sort.
	EXPECT_FALSE(Inventory->HasEnoughSpaceForStack(FInventoryStack(1, Clay)));
	Inventory->SortInventory();

	// Items in slots that go are gone, and do not radiate on.
	Inventory->Resize(3);
	// Uses the last slot, the one that the shrink to 2 removes.
	Inventory->AddStackToIndex(2, FInventoryStack(9, Pitchblende));
	Tick();
	const AKRRadioactivitySubsystem* Radioactivity = AKRRadioactivitySubsystem::Get(World.Get());
	ASSERT_TRUE(Radioactivity->FindSource(Inventory));
	EXPECT_EQ(Radioactivity->FindSource(Inventory)->Emitters.Num(), 1);
	Inventory->Resize(2);
	Tick();
	// The source itself remains registered and only its emitters go, so the lookup may be
	// dereferenced here.
	EXPECT_EQ(Radioactivity->FindSource(Inventory)->Emitters.Num(), 0);
}

// Unlike Resize, a smaller default does not cut off slots with items. Clay sits in slot 3, so the
// size stops at 4 instead of 2.
TEST_F(FInventory, SmallerDesignLosesNoItems)
{
	FTestWorld& World = Open();
	UTestInventory* Inventory = World->SpawnActor<ATestBox>()->Inventory;
	Inventory->SetDefaultSize(5);
	Inventory->AddStackToIndex(3, FInventoryStack(9, Clay));
	Inventory->SetDefaultSize(2);
	EXPECT_EQ(Inventory->GetNumItems(Clay), 9);
	EXPECT_EQ(Inventory->GetSizeLinear(), 4);
}

TEST_F(FInventory, NativeEventsComeWithinTheChangeScriptEventsLater)
{
	FTestWorld& World = Open();
	UTestInventory* Inventory = MakeInventory(World, 2);
	UItemListener* Listener = NewObject<UItemListener>();
	Listener->AddToRoot();
	Listener->ListenTo(Inventory);
	int32 NumNative = 0;
	// Sums the amounts as the delegate fires, which shows whether it ran within the call or later.
	Inventory->OnItemAddedNativeDelegate.AddLambda([&NumNative](FItemClass, int32 Num, UKRInventoryComponent*) { NumNative += Num; });

	// 120 ore fill slot 0 with 100 and slot 1 with 20. Taking 30 starts at the last slot: 20 from
	// slot 1, then 10 from slot 0. That makes the four events expected after the tick.
	Inventory->AddStack(FInventoryStack(120, TinOre));
	Inventory->Remove(TinOre, 30);
	EXPECT_EQ(NumNative, 120);
	// The listener must not have heard anything yet; its events wait for the tick.
	EXPECT_TRUE(Listener->Events.IsEmpty());
	Tick();
	// The values are those of each change, though the slots have changed since.
	EXPECT_EQ(FString::Join(Listener->Events, TEXT(" ")), TEXT("+100 Tin Ore #0 +20 Tin Ore #1 -20 Tin Ore #1 -10 Tin Ore #0"));

	Listener->Events.Reset();
	// Suppression does not reach the native delegate: its sum becomes 120 + 5 + 1 = 126.
	Inventory->SetSuppressOnItemAddedDelegate(true);
	Inventory->AddStack(FInventoryStack(5, TinOre));
	Inventory->SetSuppressOnItemAddedDelegate(false);
	Inventory->AddStack(FInventoryStack(1, TinOre));
	EXPECT_EQ(NumNative, 126);
	// Destroys the box while the event for the last ore is still waiting; the tick must then drop
	// it.
	Inventory->GetOwner()->Destroy(); // nobody is left to tell
	Tick();
	EXPECT_TRUE(Listener->Events.IsEmpty());
	Listener->RemoveFromRoot();
}

/** Content that nothing refers to is unloaded between frames; listeners hear of the last item of its kind in the next one. */
TEST_F(FInventory, StacksAndEventsKeepTheirKind)
{
	FTestWorld& World = Open();
	UTestInventory* Inventory = MakeInventory(World, 1);
	UItemListener* Listener = NewObject<UItemListener>();
	Listener->AddToRoot();
	// This class is not among those the fixture holds on to, so through the collection below the
	// slot has to keep it loaded.
	Inventory->AddStack(FInventoryStack(5, LoadClass<UKRItemDescriptor>(nullptr, TEXT("/Game/Items/Desc_MarshGas.Desc_MarshGas_C"))));
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	EXPECT_EQ(Contents(Inventory), TEXT("Marsh Gas 5"));

	// Listening starts after the add, so that only the removal is recorded.
	Listener->ListenTo(Inventory);
	Inventory->Empty();
	// The slot is empty by now, so the waiting event has to keep the class alive until it is
	// delivered with its name.
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	Tick();
	EXPECT_EQ(FString::Join(Listener->Events, TEXT(" ")), TEXT("-5 Marsh Gas #0"));
	Listener->RemoveFromRoot();
}

TEST_F(FInventory, RefusalsAreToldAndChangeNothing)
{
	FTestWorld& World = Open();
	UTestInventory* Inventory = MakeInventory(World, 1);
	Fill(Inventory, TEXT("TinOre 100|Clay 3"));
	// Runs one refused call, then checks that its reason was logged and that both slots are as
	// before. The message may be any part of a line.
	const auto Refuses = [&](const TCHAR* Message, TFunctionRef<void()> Do)
	{
		// Created anew for each call, so a line logged by an earlier refusal cannot satisfy a
		// later one.
		FLogLines Lines(TEXT("LogInventory"));
		Do();
		EXPECT_TRUE(Lines.Contains(Message)) << testing::PrintToString(FString(Message));
		EXPECT_EQ(Contents(Inventory), TEXT("Tin Ore 100|Clay 3")) << testing::PrintToString(FString(Message));
	};
	Refuses(TEXT("Add failed cause InventoryItemClass was null, num 5, component 'Inventory'"),
		[&] { EXPECT_EQ(Inventory->AddStack(FInventoryStack(5, nullptr)), 0); });
	Refuses(TEXT("Add failed cause NumItems was '-2'"), [&] { EXPECT_EQ(Inventory->AddStack(FInventoryStack(-2, Clay)), 0); });
	Refuses(TEXT("AddToIndex failed cause invalid index (2) passed"), [&] { EXPECT_EQ(Inventory->AddStackToIndex(2, FInventoryStack(1, Clay)), 0); });
	Refuses(TEXT("is not the same as"), [&] { EXPECT_EQ(Inventory->AddStackToIndex(0, FInventoryStack(1, Clay)), 0); });
	Refuses(TEXT("not enough space at index 0"), [&] { EXPECT_EQ(Inventory->AddStackToIndex(0, FInventoryStack(1, TinOre)), 0); });
	Refuses(TEXT("Add failed cause there whas not enough space for 1x"), [&] { EXPECT_EQ(Inventory->AddStack(FInventoryStack(1, TinOre)), 0); });
	// Removing by index is all or nothing: 4 from a slot of 3 takes none, whereas Remove by class
	// takes as many as it finds.
	Refuses(TEXT("RemoveFromIndex failed cause trying to remove more items (4) than available (3) from index (1)"), [&] { Inventory->RemoveFromIndex(1, 4); });
	Refuses(TEXT("RemoveFromIndex failed cause num was negative (-1)"), [&] { Inventory->RemoveFromIndex(1, -1); });
	Refuses(TEXT("RemoveAllFromIndex failed cause invalid index (-1)"), [&] { Inventory->RemoveAllFromIndex(-1); });
	Refuses(TEXT("Remove failed cause num was negative"), [&] { Inventory->Remove(Clay, -1); });
	Refuses(TEXT("Remove failed, cannot remove null"), [&] { Inventory->Remove(nullptr, 1); });
	// A direct resize to 0 is refused, although a change of the default size may lead there.
	Refuses(TEXT("Resize failed"), [&] { Inventory->Resize(0); });
	Refuses(TEXT("SplitStackAtIdx failed cause numItemsToMove was (0)"), [&] { Inventory->SplitStackAtIdx(0, 0); });
	Refuses(TEXT("GetSlotSize failed cause invalid index (7)"), [&] { EXPECT_EQ(Inventory->GetSlotSize(7, Clay), 0); });
	Refuses(TEXT("AddArbitrarySlotSize failed cause invalid invalid slot size -1 in slot (0)"), [&] { Inventory->AddArbitrarySlotSize(0, -1); });
	Refuses(TEXT("SetStateOnIndex failed"), [&] { Inventory->SetStateOnIndex(9, FLanternState()); });

	// Locked only for the two calls that follow. The lock must be off again before the authority
	// checks, or it might be the reason for their refusals.
	Inventory->SetLocked(true);
	Refuses(TEXT("Item not allowed because IsLocked was true, component 'Inventory'"),
		[&] { EXPECT_EQ(Inventory->AddStackToIndex(1, FInventoryStack(1, Clay)), 0); });
	Refuses(TEXT("SortInventory failed"), [&] { Inventory->SortInventory(); });
	Inventory->SetLocked(false);

	// Makes the owner look like a replicated copy on a client, which may not change the inventory.
	// The role is given back afterwards.
	Inventory->GetOwner()->SetRole(ROLE_SimulatedProxy);
	Refuses(TEXT("Add failed cause Inventory doesn't have authority"), [&] { EXPECT_EQ(Inventory->AddStack(FInventoryStack(1, Clay)), 0); });
	Refuses(TEXT("Remove failed cause Inventory doesn't have authority"), [&] { Inventory->Remove(Clay, 1); });
	Inventory->GetOwner()->SetRole(ROLE_Authority);

	// A component outside of any actor has no owner to ask for authority, and that has to be
	// reported, not crash. The slots compared are still those of Inventory.
	UKRInventoryComponent* Alone = NewObject<UKRInventoryComponent>();
	Refuses(TEXT("::HasAuthority failed cause no owner found."), [&] { Alone->SortInventory(); });
}

// A slot takes an item only if its allowed class, the class filter and the form filter all agree.
// Ore finds no slot: 0 is for Clay, 1 for the exact parent class, and 2 for liquids.
TEST_F(FInventory, SlotsTakeWhatTheirRulesSay)
{
	FTestWorld& World = Open();
	UTestInventory* Inventory = MakeInventory(World, 3);
	Inventory->SetAllowedItemOnIndex(0, Clay);
	Inventory->SetAllowedItemOnIndex(1, TinOre->GetSuperClass()); // exactly that, and none below it
	Inventory->mClassFilter.BindLambda([this](TSubclassOf<UObject> Item, int32) { return Item.Get() != Keepsake.Get(); });
	Inventory->mFormFilter.BindLambda([](FItemClass Item, int32 Index) { return Index != 2 || UKRItemDescriptor::GetForm(Item) == EResourceForm::RF_LIQUID; });
	EXPECT_EQ(Inventory->AddStack(FInventoryStack(1, Keepsake), true), 0);
	EXPECT_EQ(Inventory->AddStack(FInventoryStack(1, TinOre), true), 0);
	// Of the 1000 Clay only slot 0 may take any, so one full stack of 200 goes in.
	EXPECT_EQ(Inventory->AddStack(FInventoryStack(1000, Clay), true), 200);
	EXPECT_EQ(Inventory->AddStack(FInventoryStack(60000, Water), true), 50000);
	EXPECT_EQ(Contents(Inventory), TEXT("Clay 200|-|Water 50000"));

	// The size that an item remembers wins over its class, an override over both.
	FInventoryItem Item(Clay);
	// After this call the item remembers the 200 of Clay. The next query names ore, which stacks
	// to 100, and still gets 200.
	EXPECT_EQ(Inventory->GetSlotSizeForItem(1, Clay, &Item), 200);
	EXPECT_EQ(Inventory->GetSlotSizeForItem(1, TinOre, &Item), 200);
	Inventory->AddArbitrarySlotSize(1, 500);
	EXPECT_EQ(Inventory->GetSlotSizeForItem(1, TinOre, &Item), 500);
	// The override of 500 affects the answer only and is not written into the item.
	EXPECT_EQ(Item.CachedStackSize, 200);
}

TEST_F(FInventory, QueriesFindTheirSlots)
{
	FTestWorld& World = Open();
	UTestInventory* Inventory = MakeInventory(World, 1);
	Fill(Inventory, TEXT("TinOre 50|-|Clay 160|TinOre 10|TinPlate 160|TinOre 30|Keepsake 50"));
	// The parent class of the ore serves to show that classes are compared exactly: asking for it
	// finds no ore.
	const FItemClass Resource = TinOre->GetSuperClass();
	EXPECT_EQ(Inventory->GetNumItems(TinOre), 90);
	EXPECT_EQ(Inventory->GetNumItems(Resource), 0);
	EXPECT_EQ(Inventory->GetNumItems(nullptr), 460);
	EXPECT_EQ(Inventory->FindEmptyIndex(), 1);
	EXPECT_EQ(Inventory->GetFirstIndexWithItem(1), 2);
	// A negative start index finds nothing; it is not treated as 0.
	EXPECT_EQ(Inventory->GetFirstIndexWithItem(-1), INDEX_NONE);
	EXPECT_EQ(Inventory->FindFirstIndexWithItemType(TinOre, 1), 3);
	// A null class looks for an empty slot instead of any item.
	EXPECT_EQ(Inventory->FindFirstIndexWithItemType(nullptr, 0), 1);
	EXPECT_EQ(Inventory->FindFirstIndexWithItemType(TinOre, 7), INDEX_NONE);
	// Fullness is relative to the stack size: 50 of 50 keepsakes beat 160 of 200 Clay. Once they
	// are gone, Clay and plates tie at 0.8 and the lower index wins.
	EXPECT_EQ(Inventory->GetFullestStackIndex(), 6);
	Inventory->Remove(Keepsake, 50);
	EXPECT_EQ(Inventory->GetFullestStackIndex(), 2);

	// The number limits the result, with -1 for no limit and 0 for nothing. Ore lies in slots 0, 3
	// and 5; with a limit of 2 the flag makes the answer leave out slot 0 instead of slot 5.
	EXPECT_EQ(Inventory->GetRelevantStackIndexes({ TinOre }, 2, true), (TArray<int32>{ 3, 5 }));
	EXPECT_EQ(Inventory->GetRelevantStackIndexes({ Resource, Clay }, -1, false), (TArray<int32>{ 0, 2, 3, 5 }));
	EXPECT_EQ(Inventory->GetRelevantStackIndexes({ TinOre, TinPlate }, 3, false), (TArray<int32>{ 0, 3, 4 }));
	EXPECT_TRUE(Inventory->GetRelevantStackIndexes({ TinOre, nullptr }, 0, false).IsEmpty());

	EXPECT_TRUE(Inventory->CanSplitStackAtIdx(2));
	EXPECT_FALSE(Inventory->CanSplitStackAtIdx(1));
	// Splitting off all 10 items would only move the stack, so nothing happens.
	Inventory->SplitStackAtIdx(3, 10);
	EXPECT_EQ(Inventory->GetStackFromIndex(3).NumItems, 10);
	// The 4 items go to the first empty slot, 1, and 6 stay behind.
	Inventory->SplitStackAtIdx(3, 4);
	EXPECT_EQ(Contents(Inventory), TEXT("Tin Ore 50|Tin Ore 4|Clay 160|Tin Ore 6|Tin Plate 160|Tin Ore 30|-"));
	// Takes all 30 from slot 5 and the remaining 3 from slot 3, leaving 3 there.
	Inventory->Remove(TinOre, 33); // the last slots first
	EXPECT_EQ(Contents(Inventory), TEXT("Tin Ore 50|Tin Ore 4|Clay 160|Tin Ore 3|Tin Plate 160|-|-"));
}

TEST_F(FInventory, LoadedSlotsAreRepaired)
{
	FTestWorld& World = Open();
	UTestInventory* Inventory = MakeInventory(World, 3);
	Fill(Inventory, TEXT("Lantern 1|Pitchblende 7|Clay 2"));
	ATestLegacyState* OldState = World->SpawnActor<ATestLegacyState>();
	// Puts slot 0 into the form that older saves have, an actor instead of a state. Loading turns
	// it into a lantern state with charge 0.25 and destroys the actor.
	Inventory->GetStackFromIndex(0).Item.LegacyItemStateActor = OldState;
	// UObject is no item class, so loading has to clear this slot and its count of 2 as well.
	Inventory->GetStackFromIndex(2).Item.ItemClass = UObject::StaticClass(); // a kind that is not there any more
	IKRSaveInterface::Execute_PostLoadGame(Inventory, 42, 0);
	EXPECT_EQ(Contents(Inventory), TEXT("Lantern 1 (0.25)|Pitchblende 7|-"));
	EXPECT_EQ(Inventory->GetStackFromIndex(2).NumItems, 0);
	EXPECT_FALSE(IsValid(OldState));
	Tick();
	// Slots that come from a save do not pass through AddStack, so the load itself has to register
	// the 7 Pitchblende.
	ASSERT_TRUE(AKRRadioactivitySubsystem::Get(World.Get())->FindSource(Inventory));

	UTestInventory* Copy = MakeInventory(World, 1);
	Inventory->SetAllowedItemOnIndex(2, Clay);
	// Brings along the number of slots and the rule for each slot, not just the stacks: Copy had
	// one slot, and slot 2 now takes Clay but not ore.
	Copy->CopyFromOtherComponent(Inventory);
	EXPECT_EQ(Contents(Copy), Contents(Inventory));
	EXPECT_FALSE(Copy->IsItemAllowed(TinOre, 2));
	EXPECT_TRUE(Copy->IsItemAllowed(Clay, 2));
}

// Inventories may be changed on several threads at once, as long as each is touched by one thread
// only. What they share, events and radiation, has to wait for the tick.
TEST_F(FInventory, WorkersFillTheirOwnInventories)
{
	FTestWorld& World = Open();
	TArray<UTestInventory*> Inventories;
	for (int32 Index = 0; Index < 64; ++Index)
	{
		Inventories.Add(MakeInventory(World, 12));
	}
	UItemListener* Listener = NewObject<UItemListener>();
	Listener->AddToRoot();
	Listener->ListenTo(Inventories[5]);
	ParallelFor(Inventories.Num(),
		[&](int32 Index)
		{
			UTestInventory* Inventory = Inventories[Index];
			for (int32 Round = 0; Round < 50; ++Round)
			{
				// 25 of the 50 rounds add ore, making 250. The other 25 add 250 Pitchblende, of
				// which 50 removals of 3 take 150 and leave 100.
				Inventory->AddStack(FInventoryStack(10, Round % 2 ? TinOre : Pitchblende), true);
				Inventory->Remove(Pitchblende, 3);
			}
		});
	// Listeners must not be called from the workers, so nothing may have arrived before the tick.
	EXPECT_TRUE(Listener->Events.IsEmpty());
	Tick();
	EXPECT_FALSE(Listener->Events.IsEmpty());
	const AKRRadioactivitySubsystem* Radioactivity = AKRRadioactivitySubsystem::Get(World.Get());
	for (const UTestInventory* Inventory : Inventories)
	{
		EXPECT_EQ(Inventory->GetNumItems(TinOre), 250);
		EXPECT_EQ(Inventory->GetNumItems(Pitchblende), 100);
		int32 NumRadiating = 0;
		// The 100 may be spread over several slots with an emitter each, so the amounts are
		// summed.
		for (const FRadioactiveEmitter& Emitter : Radioactivity->FindSource(Inventory)->Emitters)
		{
			NumRadiating += Emitter.Amount;
		}
		EXPECT_EQ(NumRadiating, 100);
	}
	Listener->RemoveFromRoot();
}
