/*
 * Tests helpers that other tests build on: made classes survive garbage collection, changed
 * defaults reach new objects, and restarts as older versions keep items.
 */
#include "Blueprint/UserWidget.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildableStorage.h"
#include "ContentClass.h"
#include "Inventory/KRInventoryComponent.h"
#include "OldSaves.h"
#include "SetValue.h"
#include "UObject/WeakObjectPtr.h"
#include "ValueOf.h"

class Helpers : public FBuildingFixture
{};

TEST_F(Helpers, AMadeContentClassStaysWhenAWorldOpens)
{
	// A weak pointer, so that the test itself does not keep the class alive.
	const TWeakObjectPtr<UClass> Class = MakeContentClass(TEXT("LastingPanel_C"), UUserWidget::StaticClass(), {});
	CloseWorld(Open());
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	EXPECT_TRUE(Class.IsValid());
}

TEST_F(Helpers, AChangedDefaultCountsAlsoForAClassThatHasMadeAnObject)
{
	FTestWorld& World = Open();
	UClass* const Smelter = LoadContentClass(TEXT("Machines/Build_Smelter"));
	// Spawns a new building at each call, hence the different places.
	const auto GetSpeed = [&](double X)
	{ return ValueOf<float>(SpawnBuilding<AKRBuildableManufacturer>(World, TEXT("Machines/Build_Smelter"), FVector(X, 0, 0)), TEXT("mManufacturingSpeed")); };
	// Makes an object before the default changes. If the speed were 30 already, the check below
	// would prove nothing.
	ASSERT_NE(GetSpeed(0.0), 30.f);
	SetValue(ChangeDefaults<AKRBuildableManufacturer>(Smelter), TEXT("mManufacturingSpeed"), 30.f);
	EXPECT_EQ(GetSpeed(2000.0), 30.f);
}

TEST_F(Helpers, ARestartAsAnOldVersionKeepsAllItems)
{
	FTestWorld* World = &Open();
	const FVector Place(0, 0, 100);
	const FInventoryStack Stacks[] = { FInventoryStack(30, LoadContentClass(TEXT("Items/Desc_TinOre"))),
		FInventoryStack(7, LoadContentClass(TEXT("Items/Desc_Clay"))) };
	AKRBuildableStorage* const Storage = SpawnBuilding<AKRBuildableStorage>(*World, TEXT("Machines/Build_Granary"), Place);
	for (const FInventoryStack& Stack : Stacks)
	{
		Storage->GetStorageInventory()->AddStack(Stack);
	}
	// The second restart continues from the first, so the items must survive both in turn.
	for (const int32 Version : { 42, 27 })
	{
		World = &RestartAsVersion(*this, *World, Version);
		// Found anew by its place, since a pointer into the former world no longer holds.
		const UKRInventoryComponent* const Inventory = FindBuildingAt<AKRBuildableStorage>(*World, Place)->GetStorageInventory();
		for (const FInventoryStack& Stack : Stacks)
		{
			EXPECT_EQ(Inventory->GetNumItems(Stack.Item.ItemClass), Stack.NumItems) << Version;
		}
	}
}
