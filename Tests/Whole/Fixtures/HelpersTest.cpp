#include "Blueprint/UserWidget.h"
#include "Buildables/KRBuildableStorage.h"
#include "ContentClass.h"
#include "Inventory/KRInventoryComponent.h"
#include "OldSaves.h"
#include "UObject/WeakObjectPtr.h"

class Helpers : public FBuildingFixture
{};

TEST_F(Helpers, AMadeContentClassStaysWhenAWorldOpens)
{
	const TWeakObjectPtr<UClass> Class = MakeContentClass(TEXT("LastingPanel_C"), UUserWidget::StaticClass(), {});
	CloseWorld(Open());
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	EXPECT_TRUE(Class.IsValid());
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
	for (const int32 Version : { 42, 27 })
	{
		World = &RestartAsVersion(*this, *World, Version);
		const UKRInventoryComponent* const Inventory = FindBuildingAt<AKRBuildableStorage>(*World, Place)->GetStorageInventory();
		for (const FInventoryStack& Stack : Stacks)
		{
			EXPECT_EQ(Inventory->GetNumItems(Stack.Item.ItemClass), Stack.NumItems) << Version;
		}
	}
}
