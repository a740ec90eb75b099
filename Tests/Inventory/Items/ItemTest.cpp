/*
 * Checks the item classes themselves, without slots: the values they report, the answers for
 * classes that are no items, loot and deposit rolls, category order, and how an item is written to
 * and read from a save. Most calls are static and take a class, so they need no world. Tests that
 * change the resource settings work on the default object shared by the whole process.
 */
#include "ItemFixture.h"

#include "Equipment/KREquipment.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Resources/KRAnyUndefinedDescriptor.h"
#include "Resources/KRBuildDescriptor.h"
#include "Resources/KRCategory.h"
#include "Resources/KRDecorDescriptor.h"
#include "Resources/KREquipmentDescriptor.h"
#include "Resources/KRItemCategory.h"
#include "Resources/KRItemDescriptorNuclearFuel.h"
#include "Resources/KRResourceDescriptor.h"
#include "Resources/KRResourceSettings.h"
#include "Resources/KRVehicleDescriptor.h"
#include "Resources/KRWildCardDescriptor.h"
#include "Save/KRCustomVersions.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "Serialization/ObjectAndNameAsStringProxyArchive.h"
#include "SetValue.h"
#include "UObject/Package.h"

using FItems = FItemFixture;

TEST_F(FItems, SampleItemsAreWhatTheirFilesSay)
{
	EXPECT_EQ(UKRItemDescriptor::GetItemName(TinOre).ToString(), TEXT("Tin Ore"));
	EXPECT_EQ(UKRItemDescriptor::GetStackSize(TinOre), 100);
	EXPECT_EQ(UKRItemDescriptor::GetStackSize(Clay), 200);
	EXPECT_EQ(UKRItemDescriptor::GetStackSizeConverted(Clay), 200.f);
	// Liquids are counted in thousandths, so 50000 converts to 50, while solids convert to
	// themselves.
	EXPECT_EQ(UKRItemDescriptor::GetStackSizeConverted(Water), 50.f);
	EXPECT_EQ(UKRItemDescriptor::GetForm(Water), EResourceForm::RF_LIQUID);
	EXPECT_TRUE(UKRItemDescriptor::CanItemBePickedup(TinOre));
	EXPECT_FALSE(UKRItemDescriptor::CanItemBePickedup(Water));
	EXPECT_EQ(UKRCategory::GetCategoryName(UKRItemDescriptor::GetCategory(TinOre)).ToString(), TEXT("Raw Materials"));
	EXPECT_FALSE(UKRItemDescriptor::GetCategory(Keepsake));
	EXPECT_EQ(UKRItemDescriptor::GetFluidColorLinear(TinOre), FLinearColor(1.f, 1.f, 1.f, 0.f));
	EXPECT_EQ(UKRItemDescriptor::GetScannerDisplayText(TinOre).ToString(), TEXT("Tin Ore"));

	// A size without a number is asked for again each time.
	const FItemClass Endless = UTestEndlessItem::StaticClass();
	EXPECT_EQ(UKRItemDescriptor::GetStackSize(Endless), -1);
	// Gives the size category a number. The first valid answer, 3, is then remembered by the
	// class, which is why the change to 4 goes unnoticed.
	ChangeDefaults<UKRResourceSettings>()->mStackSizes.Add(EStackSize::SS_LAST_ENUM, 3);
	EXPECT_EQ(UKRItemDescriptor::GetStackSize(Endless), 3);
	GetMutableDefault<UKRResourceSettings>()->mStackSizes.Add(EStackSize::SS_LAST_ENUM, 4);
	EXPECT_EQ(UKRItemDescriptor::GetStackSize(Endless), 3);
	Endless->GetDefaultObject()->PostInitProperties(); // forgets it for other tests

	// 1999 is 1.999 after conversion and is cut, not rounded, to two decimals.
	EXPECT_EQ(UKRInventoryLibrary::GetAmountConvertedByForm(1999, EResourceForm::RF_LIQUID), 1.99f);
	EXPECT_EQ(UKRInventoryLibrary::GetAmountConvertedByForm(1999, EResourceForm::RF_SOLID), 1999.f);
}

TEST_F(FItems, WhatIsNoItemAnswersItsDefault)
{
	// An actor class must behave like null: TSubclassOf yields null for a class outside its
	// hierarchy, so both give the same answers and messages.
	for (UClass* Class : { (UClass*)nullptr, AActor::StaticClass() })
	{
		FLogLines Lines(TEXT("LogGame"));
		EXPECT_EQ(UKRItemDescriptor::GetForm(Class), EResourceForm::RF_INVALID);
		EXPECT_EQ(UKRItemDescriptor::GetStackSize(Class), -1);
		EXPECT_EQ(UKRItemDescriptor::GetStackSizeConverted(Class), -1.f);
		EXPECT_EQ(UKRItemDescriptor::GetItemName(Class).ToString(), TEXT("N/A"));
		EXPECT_EQ(UKRItemDescriptor::GetItemDescription(Class).ToString(), TEXT("N/A"));
		EXPECT_EQ(UKRItemDescriptor::GetFluidColor(Class), FColor(0, 0, 0, 0));
		EXPECT_FALSE(UKRItemDescriptor::CanItemBePickedup(Class));
		EXPECT_FALSE(UKRItemDescriptor::CanBeDiscarded(Class));
		EXPECT_FALSE(UKREquipmentDescriptor::GetEquipmentClass(Class));
		EXPECT_EQ(UKRPowerShardDescriptor::GetBoostValue(Class), 0.f);
		// The calls up to here answer silently. Each of the six that follow adds one warning,
		// which the count at the end confirms.
		EXPECT_EQ(Lines.CountAtLeast(ELogVerbosity::Warning), 0);

		EXPECT_EQ(UKRItemDescriptor::GetMenuPriority(Class), 0.f);
		EXPECT_EQ(UKRItemDescriptorNuclearFuel::GetAmountWasteCreated(Class), 1);
		EXPECT_EQ(UKRPoleDescriptor::NumHeightMeshes(Class), -1);
		EXPECT_EQ(UKRPoleDescriptor::FindBestHeightMesh(Class, 5.f).Height, 0.f);
		EXPECT_EQ(UKRCategory::GetCategoryName(Class).ToString(), TEXT("N/A"));
		EXPECT_EQ(UKRBuildingDescriptor::GetPowerConsumption(Class), 0.f);
		EXPECT_TRUE(Lines.Contains(TEXT("KRItemDescriptor::GetMenuPriority: class was nullptr.")));
		EXPECT_TRUE(Lines.Contains(TEXT("KRPoleDescriptor::NumHeightMeshes: class was nullptr.")));
		EXPECT_TRUE(Lines.Contains(TEXT("KRCategory::GetCategoryName: class was nullptr.")));
		EXPECT_EQ(Lines.CountAtLeast(ELogVerbosity::Warning), 6);
	}
}

TEST_F(FItems, BuildingItemsAnswerForTheirBuilding)
{
	const TSubclassOf<UKRBuildingDescriptor> LampItem = UTestLampItem::StaticClass(), TurbineItem = UTestTurbineItem::StaticClass(),
											 AcceleratorItem = UTestAcceleratorItem::StaticClass(), Homeless = UTestHomelessItem::StaticClass();
	EXPECT_EQ(UKRItemDescriptor::GetItemName(LampItem).ToString(), TEXT("Lamp"));
	EXPECT_EQ(UKRItemDescriptor::GetForm(LampItem), EResourceForm::RF_INVALID);
	EXPECT_FALSE(UKRItemDescriptor::CanItemBePickedup(LampItem));
	EXPECT_EQ(UKRBuildDescriptor::GetBuildClass(LampItem), ATestLamp::StaticClass());
	EXPECT_EQ(UKRBuildDescriptor::GetBuildClass(UKRDecorDescriptor::StaticClass())->GetName(), TEXT("KRBuildableDecor"));

	EXPECT_EQ(UKRBuildingDescriptor::GetPowerConsumption(LampItem), 3.f);
	// A building without variable consumption reports its ordinary 3 as minimum. The accelerator
	// has a range, and its ordinary 50 lies between 10 and 90.
	EXPECT_EQ(UKRBuildingDescriptor::GetMinimumPowerConsumption(LampItem), 3.f);
	EXPECT_EQ(UKRBuildingDescriptor::GetPowerProduction(LampItem), 0.f);
	EXPECT_EQ(UKRBuildingDescriptor::GetPowerProduction(TurbineItem), 75.f);
	EXPECT_EQ(UKRBuildingDescriptor::GetPowerConsumption(AcceleratorItem), 50.f);
	EXPECT_EQ(UKRBuildingDescriptor::GetMinimumPowerConsumption(AcceleratorItem), 10.f);
	EXPECT_EQ(UKRBuildingDescriptor::GetMaximumPowerConsumption(AcceleratorItem), 90.f);

	FLogLines Lines(TEXT("LogGame"));
	EXPECT_EQ(UKRItemDescriptor::GetItemName(Homeless).ToString(), TEXT("nullptr"));
	// Logs two lines: it first asks whether the consumption varies and, as it does not, falls back
	// to the ordinary consumption, which misses the building again.
	EXPECT_EQ(UKRBuildingDescriptor::GetMaximumPowerConsumption(Homeless), 0.f);
	EXPECT_TRUE(Lines.Contains(TEXT("KRBuildingDescriptor::HasVariablePowerConsumption: 'TestHomelessItem' has no Buildable Class set.")));
	EXPECT_TRUE(Lines.Contains(TEXT("KRBuildingDescriptor::GetPowerConsumption: 'TestHomelessItem' has no Buildable Class set.")));
	EXPECT_EQ(UKRItemDescriptor::GetItemName(UKRVehicleDescriptor::StaticClass()).ToString(), TEXT("N/A"));

	// Pairs of wanted and found height. The nearest mesh wins, and at 150, midway between 100 and
	// 200, the lower one. Heights beyond either end get the first or last mesh.
	for (const auto& [Wanted, Found] : { std::pair(150.f, 100.f), std::pair(160.f, 200.f), std::pair(900.f, 300.f), std::pair(-5.f, 100.f) })
	{
		EXPECT_EQ(UKRPoleDescriptor::FindBestHeightMesh(UTestPoleItem::StaticClass(), Wanted).Height, Found);
	}
	EXPECT_EQ(UKRPowerShardDescriptor::GetBoostValue(UTestShardItem::StaticClass()), 0.5f);
	EXPECT_EQ(UKRItemDescriptor::GetItemName(UKRWildCardDescriptor::StaticClass()).ToString(), TEXT("*"));
	EXPECT_FALSE(UKRItemDescriptor::CanItemBePickedup(UKRAnyUndefinedDescriptor::StaticClass()));
	EXPECT_EQ(UKRItemDescriptor::GetItemName(UKRAnyUndefinedDescriptor::StaticClass()).ToString(), TEXT("Any Undefined"));
}

TEST_F(FItems, LootFollowsFromItsSeed)
{
	const auto Amount = [](int32 Min, int32 Max, uint32 Seed) { return FItemDrop{ FItemClass(), FInt32Interval(Min, Max) }.GetRandomItemAmount(Seed); };
	// A reversed interval yields its minimum.
	EXPECT_EQ(Amount(3, 1, 7), 3);
	EXPECT_EQ(Amount(4, 4, 7), 4);
	TSet<int32> Amounts;
	int32 NumDropped = 0;
	for (uint32 Seed = 0; Seed < 1000; ++Seed)
	{
		// The unsigned multiplication wraps around and spreads the consecutive seeds over the
		// whole 32-bit range.
		Amounts.Add(Amount(2, 5, Seed * 2654435761u));
		EXPECT_FALSE((FItemDropWithChance{ 0.f, {} }.ShouldDrop(Seed)));
		EXPECT_TRUE((FItemDropWithChance{ 1.f, {} }.ShouldDrop(Seed)));
		NumDropped += FItemDropWithChance{ 0.25f, {} }.ShouldDrop(Seed * 2654435761u);
	}
	// Four different amounts, 2 to 5, show that both ends are included.
	EXPECT_EQ(Amounts.Num(), 4);
	EXPECT_TRUE(Amounts.Contains(2) && Amounts.Contains(5));
	EXPECT_NEAR(NumDropped, 250, 60);
	// The fraction of seed 0 is that of the number 907633515: 0.2113…
	EXPECT_EQ(Amount(0, 99, 0), 21);
}

TEST_F(FItems, DepositsAreRolledByChance)
{
	UKRResourceSettings* Settings = ChangeDefaults<UKRResourceSettings>();
	const auto SetTable = [&](std::initializer_list<std::pair<float, FItemClass>> Kinds)
	{
		Settings->mResourceDepositTable.Reset();
		for (const auto& [Chance, Class] : Kinds)
		{
			FResourceDepositPackage& Package = Settings->mResourceDepositTable.AddDefaulted_GetRef();
			Package.DropChance = Chance;
			// The table holds soft references, which do not keep a class loaded; the fixture does
			// that.
			Package.ResourceClass = TSoftClassPtr<UKRResourceDescriptor>(Class.Get());
		}
	};
	// Tallies 4000 rolls by table index, shifted by one so that -1, no deposit, lands in the first
	// element.
	const auto Count = [](bool bMayRadiate)
	{
		TArray<int32> Numbers;
		Numbers.SetNumZeroed(5); // the first for none
		for (int32 Roll = 0; Roll < 4000; ++Roll)
		{
			// Starts out of range, so a roll that left the index unset would fail on the array
			// access instead of passing as a result.
			int32 Index = 99;
			UKRResourceSettings::GetRandomResourceDepositData(Index, bMayRadiate);
			++Numbers[Index + 1];
		}
		return Numbers;
	};
	SetSeed(3);
	SetTable({ { 1.f, TinOre }, { 3.f, Clay } });
	for (const bool bMayRadiate : { true, false })
	{
		const TArray<int32> Numbers = Count(bMayRadiate);
		// A chance of 1 out of 1 + 3 is a quarter of the 4000 rolls.
		EXPECT_NEAR(Numbers[1], 1000, 150);
		EXPECT_EQ(Numbers[1] + Numbers[2], 4000);
	}
	SetTable({ { 1.f, TinOre }, { 1.f, Pitchblende }, { 2.f, Clay } });
	// With Pitchblende left out, each roll gives ore and none gives Clay, so the remaining chances
	// of 1 and 2 are not simply shared out anew.
	EXPECT_EQ(Count(false)[1], 4000);
	EXPECT_NEAR(Count(true)[2], 1000, 150);
	// A roll into what the first kind leaves out, and a table of nothing else.
	SetTable({ { 5.f, Pitchblende }, { 1.f, Clay } });
	EXPECT_EQ(Count(false)[2], 4000);
	SetTable({ { 5.f, Pitchblende } });
	EXPECT_EQ(Count(false)[0], 4000);
	SetTable({});
	EXPECT_EQ(Count(true)[0], 4000);

	int32 Index = 99;
	UKRResourceSettings::GetResourceDepositDataFromClass(Clay.Get(), Index, nullptr);
	EXPECT_EQ(Index, -1);
	SetTable({ { 1.f, TinOre }, { 3.f, Clay } });
	EXPECT_EQ(UKRResourceSettings::GetResourceDepositDataFromClass(Clay.Get(), Index, nullptr).DropChance, 3.f);
	EXPECT_EQ(Index, 1);
	// A class that is not in the table still returns a package, with a chance of 1. Only the index
	// of -1 tells that nothing was found.
	EXPECT_EQ(UKRResourceSettings::GetResourceDepositDataFromClass(Pitchblende.Get(), Index, nullptr).DropChance, 1.f);
	EXPECT_EQ(Index, -1);
}

TEST_F(FItems, CategoriesSortByPriorityThenName)
{
	TArray<UKRCategory*> Categories;
	for (const auto& [Name, Priority] : { std::pair(TEXT("b"), 3.f), std::pair(TEXT("b"), 1.f), std::pair(TEXT("a"), 1.f), std::pair(TEXT("B"), 1.f) })
	{
		UKRCategory* Category = NewObject<UKRItemCategory>(
			GetTransientPackage(), LoadClass<UKRItemCategory>(nullptr, TEXT("/Game/Items/Category_Raw.Category_Raw_C")));
		SetValue(Category, TEXT("mDisplayName"), FText::FromString(Name));
		SetValue(Category, TEXT("mMenuPriority"), Priority);
		// A null after each category checks that the sort accepts nulls and puts them last.
		Categories.Append({ Category, nullptr });
	}
	UKRCategory::SortInstancesByMenuPriority(Categories);
	FString Order;
	for (const UKRCategory* Category : Categories)
	{
		Order += Category ? Category->GetCategoryNameFromInstanceAsString() : TEXT("-");
	}
	// FString comparison with == ignores case and could not tell "Babb" from "babb". Within
	// priority 1 the capital B comes before a, and the b with priority 3 follows last.
	EXPECT_TRUE(Order.Equals(TEXT("Babb----"), ESearchCase::CaseSensitive)) << testing::PrintToString(Order);

	UClass* Raw = LoadClass<UKRCategory>(nullptr, TEXT("/Game/Items/Category_Raw.Category_Raw_C"));
	UClass* Parts = LoadClass<UKRCategory>(nullptr, TEXT("/Game/Items/Category_Parts.Category_Parts_C"));
	TArray<TSubclassOf<UKRCategory>> Classes = { nullptr, Parts, Raw };
	UKRCategory::SortByMenuPriority(Classes);
	EXPECT_TRUE(Classes[0] == Raw && Classes[1] == Parts && !Classes[2]);
}

TEST_F(FItems, ItemsAreStoredWithTheirStates)
{
	FInventoryItem Item = LanternWith(Lantern, 0.4f).Item;
	// An odd value, to show that the remembered size is not saved: it reads back as -1.
	Item.CachedStackSize = 77;
	// The versions are set before the item is written, because they decide which layout it gets.
	const auto Write = [&](int32 GameVersion, int32 SaveVersion)
	{
		TArray<uint8> Bytes;
		FMemoryWriter Writer(Bytes);
		FObjectAndNameAsStringProxyArchive Ar(Writer, true);
		Ar.SetCustomVersion(FTessellarisCustomVersion::GUID, GameVersion, TEXT("Dev-Framework"));
		Ar.SetCustomVersion(FSaveCustomVersion::GUID, SaveVersion, TEXT("SaveVersion"));
		Ar << Item;
		return Bytes;
	};
	const auto Read = [](const TArray<uint8>& Bytes, int32 GameVersion, int32 SaveVersion, FInventoryItem& Out)
	{
		FMemoryReader Reader(Bytes);
		FObjectAndNameAsStringProxyArchive Ar(Reader, true);
		Ar.SetCustomVersion(FTessellarisCustomVersion::GUID, GameVersion, TEXT("Dev-Framework"));
		Ar.SetCustomVersion(FSaveCustomVersion::GUID, SaveVersion, TEXT("SaveVersion"));
		Ar << Out;
		// Reaching the end proves that reading consumed exactly what was written. Leftover bytes
		// would shift whatever follows in a save.
		return Reader.AtEnd();
	};

	FInventoryItem Copy;
	EXPECT_TRUE(Read(Write(28, 46), 28, 46, Copy));
	EXPECT_EQ(Copy.ItemClass, Lantern);
	EXPECT_EQ(Copy.CachedStackSize, -1);
	ASSERT_TRUE(Copy.HasState());
	EXPECT_EQ(Copy.ItemState.GetValueAs<FLanternState>()->Charge, 0.4f);

	// A copy has a state of its own.
	FInventoryStack Stack(Copy);
	EXPECT_EQ(Stack.NumItems, 1);
	// Changes the state in the stack to show that it does not share memory with the item it was
	// copied from.
	Stack.Item.ItemState.GetValueAs<FLanternState>()->Charge = 0.f;
	EXPECT_EQ(Copy.ItemState.GetValueAs<FLanternState>()->Charge, 0.4f);

	// At this game version an item writes no bytes, and reading must likewise take none and leave
	// its target alone.
	EXPECT_TRUE(Write(1, 46).IsEmpty());
	FInventoryItem Untouched(Clay);
	EXPECT_TRUE(Read({}, 1, 46, Untouched));
	EXPECT_EQ(Untouched.ItemClass, Clay);

	// Older saves have an actor in the place of the state.
	FInventoryItem Old;
	// The class survives in this layout, but the lantern state has no place in it and is lost.
	EXPECT_TRUE(Read(Write(28, 42), 28, 42, Old));
	EXPECT_EQ(Old.ItemClass, Lantern);
	EXPECT_FALSE(Old.HasState());

	// A damaged save may name an object that is no class.
	TArray<uint8> Damaged;
	FMemoryWriter Writer(Damaged);
	FObjectAndNameAsStringProxyArchive Ar(Writer, true);
	UObject* NoClass = GetTransientPackage();
	// Follows the layout of an item, an object reference and then a state, but with a package
	// where the class belongs.
	Ar << NoClass;
	FKRDynamicStruct().Serialize(Ar);
	FInventoryItem Unknown(Clay);
	EXPECT_TRUE(Read(Damaged, 28, 46, Unknown));
	// Looks at the raw pointer, since Get would return null for a wrong class too and hide that it
	// had been stored.
	EXPECT_EQ(Unknown.ItemClass.DebugAccessRawClassPtr(), nullptr);
}
