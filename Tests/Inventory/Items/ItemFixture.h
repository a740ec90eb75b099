/*
 * Supplies item tests with a world, a set of sample item classes and helpers that build, fill and
 * print inventories. The constructor loads the classes and holds them; a test then calls Open and
 * passes the world to MakeInventory.
 */
#pragma once

#include "ItemTypes.h"
#include "LanternState.h"
#include "UObject/StrongObjectPtr.h"
#include "WorldFixture.h"

using FItemClass = TSubclassOf<UKRItemDescriptor>;

/** A world of the game, the sample items, and boxes to put them in. */
class FItemFixture : public FWorldFixture
{
public:
	FItemFixture()
	{
		// TinOre becomes /Game/Items/Desc_TinOre.Desc_TinOre_C; the suffix _C names the class that
		// a Blueprint asset generates.
		const auto Load = [](const TCHAR* Name) -> FItemClass
		{ return LoadClass<UKRItemDescriptor>(nullptr, *FString::Printf(TEXT("/Game/Items/Desc_%s.Desc_%s_C"), Name, Name)); };
		TinOre = Load(TEXT("TinOre")); // 100 in a stack
		Clay = Load(TEXT("Clay")); // 200
		TinPlate = Load(TEXT("TinPlate")); // 200
		Water = Load(TEXT("Water")); // 50000
		Pitchblende = Load(TEXT("Pitchblende")); // 100, radiates
		Keepsake = Load(TEXT("Keepsake")); // 50, without a category
		Lantern = Load(TEXT("Lantern")); // 1, with a state
		for (const FItemClass& Class : { TinOre, Clay, TinPlate, Water, Pitchblende, Keepsake, Lantern })
		{
			// The garbage collector does not see members of a plain C++ class, so strong pointers
			// keep these loaded.
			Kept.Add(TStrongObjectPtr<UClass>(Class.Get()));
		}
	}

	FTestWorld& Open() { return OpenWorld(TEXT("/Game/Maps/Start")); }

	// The box owns the inventory, so the pointer is good only while the world keeps the box.
	static UTestInventory* MakeInventory(UWorld* World, int32 NumSlots)
	{
		ATestBox* Box = World->SpawnActor<ATestBox>();
		Box->Inventory->Resize(NumSlots);
		return Box->Inventory;
	}

	static FInventoryStack LanternWith(FItemClass Class, float Charge)
	{
		FInventoryStack Stack(1, Class);
		Stack.Item.ItemState = FLanternState{ Charge };
		return Stack;
	}

	/** Like "TinOre 100|-|Clay 5". */
	static FString Contents(const UKRInventoryComponent* Inventory)
	{
		FString Text;
		for (int32 Index = 0; Index < Inventory->GetSizeLinear(); ++Index)
		{
			const FInventoryStack& Stack = Inventory->GetStackFromIndex(Index);
			Text += Index > 0 ? TEXT("|") : TEXT("");
			// Decided by the count: a slot with a class but 0 items prints as "-".
			Text += Stack.HasItems() ? FString::Printf(TEXT("%s %d"), *UKRItemDescriptor::GetItemName(Stack.Item.ItemClass).ToString(), Stack.NumItems)
									 : FString(TEXT("-"));
			// Null unless the state is a lantern state.
			const FLanternState* State = Stack.Item.ItemState.GetValueAs<FLanternState>();
			Text += State ? FString::Printf(TEXT(" (%.2f)"), State->Charge) : FString();
		}
		return Text;
	}

	/** Puts stacks into the slots, as they are. */
	static void Fill(UKRInventoryComponent* Inventory, TArray<FInventoryStack> Stacks)
	{
		// Pads with empty stacks or cuts off the surplus.
		Stacks.SetNum(Inventory->GetSizeLinear());
		// Skips the checks of AddStack, so a slot may get more than its limit.
		Inventory->CopyInTheseItemStacks(Stacks);
		Inventory->MarkInventoryContentsDirty();
	}

	FItemClass TinOre, Clay, TinPlate, Water, Pitchblende, Keepsake, Lantern;

private:
	TArray<TStrongObjectPtr<UClass>> Kept;
};
