#include "Blueprint/UserWidget.h"
#include "ContentClass.h"
#include "EngineUtils.h"
#include "Inventory/KRItemPickup.h"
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
	const auto Describe = [](UWorld* World)
	{
		TArray<FString> Lines;
		for (const AKRItemPickup* const Pickup : TActorRange<AKRItemPickup>(World))
		{
			const FInventoryStack& Stack = Pickup->GetPickupItems();
			Lines.Add(FString::Printf(TEXT("%s: %d %s"), *Pickup->GetName(), Stack.NumItems, *GetNameSafe(Stack.Item.ItemClass)));
		}
		Lines.Sort();
		return Lines;
	};
	FTestWorld* World = &Open();
	const TArray<FString> Lines = Describe(*World);
	ASSERT_FALSE(Lines.IsEmpty());
	for (const int32 Version : { 42, 27 })
	{
		World = &RestartAsVersion(*this, *World, Version);
		EXPECT_EQ(Describe(*World), Lines) << Version;
	}
}
