/*
 * Tests what things cost and where the items for it come from: the inventory, the central storage,
 * a work bench and the shopping list that adds up planned costs. The tests call the game's classes
 * directly and compare the amounts afterwards; two of them also open a client and wait until both
 * sides agree. The random test keeps its own tally beside the game and compares it with the real
 * items after each step.
 */
#include "Blueprints.h"
#include "Blueprints/KRBlueprintDescriptor.h"
#include "CostsFixture.h"

#include "Blueprints/KRBlueprintSubsystem.h"
#include "Inventory/KRWorkBench.h"
#include "KRGameMode.h"
#include "Net/NetSocket.h"
#include "Progression/KRStatisticsSubsystem.h"
#include "ShoppingList/KRShoppingListObject.h"
#include "UObject/UnrealType.h"
#include "ValueOf.h"
#include "SeedOf.h"

namespace
{
	class FPayingTest : public FCostsFixture
	{
	public:
		// The line conditions belong to no world and would outlast the test that sets them. A
		// destructor also runs when an ASSERT leaves a test early.
		virtual ~FPayingTest() override { NetSockets::SetLocalConditions(FNetLineConditions()); }

		static UKRWorkBench* SpawnBench(UWorld* World)
		{
			// The random test finds the bench again by this place, so the two must match.
			return SpawnBuilding(World, TEXT("Inventory/Build_HandBench"), FVector(0, 2000, 0))->FindComponentByClass<UKRWorkBench>();
		}

		// Lists classes before blueprints, whatever order they were added in, with entries such as
		// "Kiln 3;".
		static FString Describe(const UKRShoppingListComponent* List)
		{
			FString Text;
			for (const FShoppingListClassEntry& Entry : List->GetClassEntries())
			{
				Text += FString::Printf(TEXT("%s %d;"), *Entry.ObjectClass->GetName(), Entry.Amount);
			}
			for (const FShoppingListBlueprintEntry& Entry : List->GetBlueprintEntries())
			{
				Text += FString::Printf(TEXT("%s %d;"), *Entry.BlueprintName, Entry.Amount);
			}
			return Text;
		}

		/** Counts the items of a class wherever they can be. */
		static int32 CountEverywhere(UWorld* World, FItemClass Class)
		{
			// Relies on there being one saved character, and looks at its inventory but not at its
			// arms. Items that can go into the arms would be missed.
			int32 Num = FindActor<ASavedCharacter>(World)->GetInventory()->GetNumItems(Class) + StorageOf(World).GetNumItemsFromCentralStorage(Class);
			for (TActorIterator<ADrop> It(World); It; ++It)
			{
				Num += It->GetPickupItems().Item.IsOf(Class) ? It->GetNumItems() : 0;
			}
			for (TActorIterator<AKRCrate> It(World); It; ++It)
			{
				Num += It->GetInventory()->GetNumItems(Class);
			}
			return Num;
		}
	};
}

// Each case starts with 10 ore in the inventory and 100 in storage. With storage first, 105 takes
// 100 there and 5 from the inventory; 500 takes the 110 there are. Without storage the inventory
// pays alone, and a negative amount takes nothing.
TEST_F(FPayingTest, PaysInTheChosenOrder)
{
	const struct
	{
		bool bInventoryFirst, bHasStorage;
		int32 Amount, LeftInInventory, LeftInStorage;
	} Cases[] = { { true, true, 30, 0, 80 }, { false, true, 30, 10, 70 }, { false, true, 105, 5, 0 }, { true, true, 500, 0, 0 }, { false, false, 4, 6, 100 },
		{ true, true, -3, 10, 100 } };

	FTestWorld& World = Open();
	UKRInventoryComponent* Inventory = SpawnCharacter(World)->GetInventory();
	for (const auto& Case : Cases)
	{
		// The cases share one world, so both places are topped up to 10 and 100 again.
		Inventory->AddStack(FInventoryStack(10 - Inventory->GetNumItems(TinOre), TinOre));
		Store(World, TinOre, 100 - StorageOf(World).GetNumItemsFromCentralStorage(TinOre));
		UKRInventoryLibrary::GrabItemsFromInventoryAndCentralStorage(
			Inventory, Case.bHasStorage ? &StorageOf(World) : nullptr, Case.bInventoryFirst, TinOre, Case.Amount);
		EXPECT_EQ(Inventory->GetNumItems(TinOre), Case.LeftInInventory) << Case.Amount;
		EXPECT_EQ(StorageOf(World).GetNumItemsFromCentralStorage(TinOre), Case.LeftInStorage) << Case.Amount;
	}
}

// The ore merges into one entry of 150, while the lanterns stay apart because they carry state.
// The slots then add up to 5: two for the ore, two for the lanterns, one for the clay and none for
// the 500 without a class.
TEST_F(FPayingTest, ConsolidatesPastStackSizesButNeverStatesAndSizesCratesByRealItems)
{
	TArray<FInventoryStack> Stacks = { { 90, TinOre }, LanternWith(0.5f), { 5, Clay }, { 60, TinOre }, LanternWith(0.2f), { 500, nullptr } };
	UKRInventoryLibrary::ConsolidateInventoryItems(Stacks);
	EXPECT_EQ(Stacks.Num(), 5);
	EXPECT_EQ(Stacks[0].NumItems, 150);
	EXPECT_EQ(UKRInventoryLibrary::GetMinNumSlotsForItems(Stacks), 5);
}

TEST_F(FPayingTest, StorageTakesOnlyRealItemsUpToItsLimitAndTellsClients)
{
	FTestWorld& World = Open();
	FTestWorld& Client = OpenClient(World);
	ASSERT_TRUE(AdvanceUntil([&] { return AKRCentralStorageSubsystem::Get(Client.Get()) != nullptr; }));
	AKRCentralStorageSubsystem& Storage = StorageOf(World);
	Storage.mOnCentralStorageItemLimitReachedUpdated.AddDynamic(Listener.Get(), &UCostsListener::OnLimitReached);
	StorageOf(Client).mOnCentralStorageNewItemAddedDelegate.AddDynamic(Listener.Get(), &UCostsListener::OnNewItem);
	UKRInventoryComponent* Inventory = SpawnCharacter(World)->GetInventory();
	Inventory->AddStack(FInventoryStack(5, TinOre));

	// Four uploads that must fail: slot 0 holds ore and not clay, slots 1 and 99 hold no ore, and
	// the last has no inventory.
	EXPECT_FALSE(Storage.UploadItemFromInventoryToCentralStorage(Inventory, 0, Clay));
	EXPECT_FALSE(Storage.UploadItemFromInventoryToCentralStorage(Inventory, 1, TinOre));
	EXPECT_FALSE(Storage.UploadItemFromInventoryToCentralStorage(Inventory, 99, TinOre));
	EXPECT_FALSE(Storage.UploadItemFromInventoryToCentralStorage(nullptr, 0, TinOre));
	Store(World, TinOre, 200);
	// Store has put in 200 one by one, so 200 is the limit. Trying twice more must not report the
	// limit again, which the check of Limits below depends on.
	EXPECT_FALSE(Storage.UploadItemFromInventoryToCentralStorage(Inventory, 0, TinOre));
	EXPECT_FALSE(Storage.UploadItemFromInventoryToCentralStorage(Inventory, 0, TinOre));
	EXPECT_EQ(Inventory->GetNumItems(TinOre), 5);
	EXPECT_TRUE(AdvanceUntil([&] { return StorageOf(Client).GetNumItemsFromCentralStorage(TinOre) == 200 && Listener->NumEvents == 1; }));

	Store(World, Clay, 1);
	// Asking for 500 removes the 200 there are and returns that number. The emptied class keeps
	// its entry with an amount of 0.
	EXPECT_EQ(Storage.TryRemoveItemsFromCentralStorage(TinOre, 500), 200);
	EXPECT_EQ(Listener->Limits, (TArray<bool>{ true, false }));
	Storage.SortItemsInStorage();
	TArray<FItemAmount> Entries;
	Storage.GetAllItemsFromCentralStorage(Entries);
	ASSERT_EQ(Entries.Num(), 2);
	EXPECT_TRUE(Entries[1].ItemClass == TinOre && Entries[1].Amount == 0);
}

// With the inventory first, a craft of 3 takes both ore from there and one of the three in
// storage. That leaves 2, too few for another craft.
TEST_F(FPayingTest, BenchCraftsFromInventoryAndStorageTogether)
{
	FTestWorld& World = Open();
	AKRCharacterPlayer* User = CastChecked<AKRCharacterPlayer>(World.Join()->GetPawn());
	AKRPlayerState* State = User->GetPlayerState<AKRPlayerState>();
	State->SetTakeFromInventoryBeforeCentralStorage(true);
	User->GetInventory()->AddStack(FInventoryStack(2, TinOre));
	Store(World, TinOre, 3);
	UKRWorkBench* Bench = SpawnBench(World);
	Bench->SetWorkBenchUser(User);
	Bench->SetRecipe(HammeredPlate);
	// The bench must refuse this recipe and keep the one it has.
	Bench->SetRecipe(Keep(TEXT("/Tests/Recipes/Recipe_WashedOre")));
	EXPECT_TRUE(Bench->GetCurrentRecipe() == HammeredPlate);

	Bench->Produce(2.5f);
	EXPECT_FLOAT_EQ(Bench->GetManufacturingProgress(), 0.5f);
	Bench->Produce(2.5f);
	EXPECT_EQ(User->GetInventory()->GetNumItems(TinPlate), 2);
	EXPECT_EQ(StorageOf(World).GetNumItemsFromCentralStorage(TinOre), 2);
	EXPECT_EQ(AKRStatisticsSubsystem::Get(World.Get())->Stat_GetNumItemsManuallyCrafted(TinPlate, State), 2);

	Bench->Produce(2.5f);
	EXPECT_EQ(Bench->GetManufacturingProgress(), 0.f) << "two ore are too few";
}

// Plays 600 random steps. Paying and crafting change the tally, while moving items between
// inventory, storage, drops and crates must not. The random numbers come from a seed, and a
// failure names its step and action, so that the run can be repeated.
TEST_F(FPayingTest, EveryItemExistsExactlyOnceAfterRandomPlayWithRestarts)
{
	FRandomStream Random(SeedOf(7));
	FTestWorld* World = &Open();
	SpawnBench(*World);
	SpawnCharacter(*World)->GetInventory()->AddStack(FInventoryStack(1500, TinOre));
	int32 NumOre = 1500, NumPlates = 0;

	for (int32 Step = 1; Step <= 600; ++Step)
	{
		// Looked up anew in each step, because a restart replaces the world and its actors.
		ASavedCharacter* Character = FindActor<ASavedCharacter>(*World);
		UKRInventoryComponent* Inventory = Character->GetInventory();
		AKRCentralStorageSubsystem& Storage = StorageOf(*World);
		const int32 Slot = Random.RandRange(0, Inventory->GetSizeLinear() - 1);
		FInventoryStack Part = Inventory->GetStackFromIndex(Slot);
		Part.NumItems = FMath::Min(Part.NumItems, Random.RandRange(1, 60));
		const FVector Place(-3000 + 40 * Random.RandRange(0, 5), 500, 0);
		const int32 Action = Random.RandRange(0, 7);

		if (Action == 0)
		{
			for (int32 Index = 0; Index < 30; ++Index)
			{
				Storage.UploadItemFromInventoryToCentralStorage(Inventory, Slot, Part.Item.ItemClass);
			}
		}
		else if (Action == 1)
		{
			// Worked out before the payment, which takes fewer than 4 if fewer are left.
			NumOre -= FMath::Min(4, Inventory->GetNumItems(TinOre) + Storage.GetNumItemsFromCentralStorage(TinOre));
			UKRInventoryLibrary::GrabItemsFromInventoryAndCentralStorage(Inventory, &Storage, Step % 2 == 0, TinOre, 4);
		}
		else if (Action == 2)
		{
			UKRWorkBench* Bench = FindBuildingAt(*World, FVector(0, 2000, 0))->FindComponentByClass<UKRWorkBench>();
			Bench->SetInventory(Inventory);
			Bench->SetRecipe(HammeredPlate);
			// Asked before producing, which uses up the ore that the answer depends on. Six
			// seconds are more than the five that one craft takes, and the tally allows for
			// exactly one.
			const bool bCanProduce = Bench->CanProduce(HammeredPlate, Inventory);
			Bench->Produce(6.f);
			NumOre -= bCanProduce ? 3 : 0;
			NumPlates += bCanProduce ? 2 : 0;
		}
		else if (Action <= 4 && Part.HasItems())
		{
			AKRCrate* Crate = nullptr;
			// Taken out first, or the items would exist twice. The cast to void below gives both
			// sides of the conditional the same type.
			Inventory->RemoveFromIndex(Slot, Part.NumItems);
			Action == 3 ? void(ADrop::AddItemToWorldStackAtLocation(Inventory, Part, Place, FRotator::ZeroRotator))
						: ADrop::SpawnInventoryCrate(*World, { Part }, Place + FVector(0, 1000, 0), {}, Crate);
		}
		else if (Action == 5)
		{
			Character->PickUpItem(FindActor<ADrop>(*World));
		}
		else if (Action == 6)
		{
			const AKRCrate* Crate = FindActor<AKRCrate>(*World);
			// If there is no crate, a null source goes in and must change no count.
			UKRInventoryLibrary::GrabAllItemsFromInventory(Crate ? Crate->GetInventory() : nullptr, Inventory);
		}
		else
		{
			UKRInventoryLibrary::MoveItemFromCentralStorage(FItemAmount(TinOre, 20), Inventory);
		}

		Tick(0.1f);
		World = Step % 100 == 0 ? &Restart(*World) : World;
		ASSERT_EQ(CountEverywhere(*World, TinOre), NumOre) << "step " << Step << ", action " << Action;
		ASSERT_EQ(CountEverywhere(*World, TinPlate), NumPlates) << "step " << Step << ", action " << Action;
	}
	// Shows that the run really crafted: more than 20 plates means at least 11 crafts.
	EXPECT_GT(NumPlates, 20);
}

TEST_F(FPayingTest, ShoppingListEditedOverABadLineIsEqualOnTheServerAndAfterALoad)
{
	UClass* WashedOre = Keep(TEXT("/Tests/Recipes/Recipe_WashedOre"));
	// Has to be set before the client joins, because a player state reads it from the defaults
	// when it is created.
	ChangeDefaults<ASavedPlayerState>()->FirstWish = WashedOre;
	FTestWorld& World = Open();
	World->GetAuthGameMode()->PlayerStateClass = ASavedPlayerState::StaticClass();
	NetSockets::SetLocalConditions({ .Delay = 0.05, .Jitter = 0.1, .Loss = 0.2, .Duplicates = 0.1, .Seed = SeedOf(1) });
	FTestWorld& Client = OpenClient(World);

	UKRShoppingListComponent* List = nullptr;
	// The starting entry also arrives over the bad line, and the edits below need it to be there.
	ASSERT_TRUE(AdvanceUntil(
		[&]
		{
			List = UKRShoppingListComponent::GetShoppingListComponent(Client.GetPlayer());
			return List && !List->GetShoppingListCost().IsEmpty();
		}));
	UKRShoppingListObject_Class* Plates = NewObject<UKRShoppingListObject_Class>(List);
	Plates->Init(HammeredPlate.Get(), 1);
	for (int32 Index = 0; Index < 20; ++Index)
	{
		Plates->IncreaseAmount(1);
		Tick();
	}
	List->RemoveAmountFromShoppingList(WashedOre, 1);
	UKRBlueprintDescriptor* Blueprint = AddBlueprint(Client.Get(), TEXT("Kiln Row"), FItemAmount(Clay, 1'000'000'000));
	NewObject<UKRShoppingListObject_Object>(List)->Init(Blueprint, 3);

	const TArray<FItemAmount> Cost = List->GetShoppingListCost();
	ASSERT_EQ(Cost.Num(), 2);
	// One washed ore at 4 is left of the two, and 21 plates at 3 ore make 63 more, 67 in all.
	// Three blueprints at 1,000,000,000 clay go past the int32 range, so that sum must stop at the
	// maximum.
	EXPECT_EQ(Cost[0].Amount, 4 + 21 * 3);
	EXPECT_EQ(Cost[1].Amount, MAX_int32);

	const FString Expected = TEXT("Recipe_WashedOre_C 1;Recipe_HammeredPlate_C 21;Kiln Row 3;");
	const UKRShoppingListComponent* OnServer = FindActor<ASavedPlayerState>(World)->GetShoppingListComponent();
	EXPECT_EQ(Describe(List), Expected);
	EXPECT_TRUE(AdvanceUntil([&] { return Describe(OnServer) == Expected; }));
	EXPECT_TRUE(OnServer->GetShoppingListCost().IsEmpty()) << "a dedicated server builds no list objects";

	// Cleared before loading, or the new player state would add its own entry and hide what the
	// save contains.
	ChangeDefaults<ASavedPlayerState>()->FirstWish = nullptr;
	Save(World);
	EXPECT_EQ(Describe(FindActor<ASavedPlayerState>(Open(TEXT("?loadgame=Restart")))->GetShoppingListComponent()), Expected);
}

TEST_F(FPayingTest, ShoppingListFollowsBlueprintsAndCoalescesItsBroadcasts)
{
	FTestWorld& World = Open();
	UKRShoppingListComponent* List = UKRShoppingListComponent::GetShoppingListComponent(World.Join());
	List->Server_SetNumBlueprintsInShoppingList_Implementation(TEXT("Kiln"), 5);
	List->SetupInitialShoppingListObjectForBlueprints();
	AddBlueprint(World.Get(), TEXT("Kiln"), FItemAmount(Clay, 10));

	// An edit finds the entry whatever the case of the name, so 5 - 2 leaves 3. The removal of a
	// blueprint goes by the exact name: KILN leaves the entry alone and Kiln clears it.
	List->RemoveBlueprintFromShoppingList(TEXT("KILN"), 2);
	List->OnBlueprintRemoved(TEXT("KILN"));
	EXPECT_EQ(Describe(List), TEXT("Kiln 3;"));
	List->OnBlueprintRemoved(TEXT("Kiln"));
	EXPECT_EQ(Describe(List), TEXT(""));
	EXPECT_TRUE(List->GetShoppingListCost().IsEmpty());

	List->mOnShoppingListUpdated.AddDynamic(Listener.Get(), &UCostsListener::OnEvent);
	// No tick runs inside the loop, so the fifty updates must end in a single broadcast.
	for (int32 Index = 0; Index < 50; ++Index)
	{
		List->UpdateShoppingList();
	}
	Advance(0.2);
	EXPECT_EQ(Listener->NumEvents, 1);
}

TEST_F(FPayingTest, ShoppingListCannotBeFloodedWithBlueprintNames)
{
	UKRShoppingListComponent* List = UKRShoppingListComponent::GetShoppingListComponent(Open().Join());
	// Refers to the list's own array, so it shows the state after each call below.
	const auto& Entries = ValueOf<TArray<FShoppingListBlueprintEntry>>(List, TEXT("mShoppingListBlueprints"));

	List->Server_SetNumBlueprintsInShoppingList(FString::ChrN(UKRBlueprintDescriptor::MaxNameLength + 1, TEXT('x')), 1);
	EXPECT_TRUE(Entries.IsEmpty());
	// The last ten names come after the list is full and must add nothing.
	for (int32 Index = 0; Index < UKRShoppingListComponent::MaxBlueprintEntries + 10; ++Index)
	{
		List->Server_SetNumBlueprintsInShoppingList(FString::FromInt(Index), 1);
	}
	ASSERT_EQ(Entries.Num(), UKRShoppingListComponent::MaxBlueprintEntries);

	// A full list can still be edited.
	List->Server_SetNumBlueprintsInShoppingList(TEXT("1"), 7);
	// An amount of 0 removes the entry "0", so "1" with its 7 moves up to the front.
	List->Server_SetNumBlueprintsInShoppingList(TEXT("0"), 0);
	EXPECT_EQ(Entries[0].Amount, 7);
}
