/*
 * Gives tests a small map whose plants stand at known places, and turns such a place into what the
 * removal and pickup code works with. A location leads to an instance index, the index to a stable
 * id, and the hash in that id to the items that the plant yields.
 */
#pragma once

#include "Engine/StaticMesh.h"
#include "FindActor.h"
#include "FoliageFixture.h"
#include "World/KRFoliageLibrary.h"
#include "World/KRFoliagePickup.h"
#include "World/KRFoliageResourceUserData.h"

/** Plays among the single plants of Tests/Support/Content/Maps/Garden.txt. */
class FGardenFixture : public FFoliageFixture
{
public:
	static constexpr const TCHAR* GardenMap = TEXT("/Tests/Maps/Garden");

	FGardenFixture()
		: FFoliageFixture(GardenMap)
	{}

	/* Hides the parent's version and goes straight to the one above it, because the parent would
	   stream in a second cell through the first streaming level of the map. */
	FPlayer Enter(const FString& Name, const FVector& Feet = FVector::ZeroVector) { return FHandsFixture::Enter(Name, Feet); }

	static UClass* Berries() { return Item(TEXT("Bogberries")); }
	static UClass* Logs() { return LoadContentClass(TEXT("World/Desc_AlderLogs")); }
	static UClass* Peat() { return LoadContentClass(TEXT("Generators/Desc_Peat")); }

	/** Returns the instance of a type at a place; INDEX_NONE if it is gone. */
	static int32 FindAt(UWorld* World, const TCHAR* Name, const FVector& Location)
	{
		const UHierarchicalInstancedStaticMeshComponent* const Component = Near(World, Name);
		for (int32 Instance = 0; Instance < Component->GetInstanceCount(); ++Instance)
		{
			/* Allows a difference of 1 unit on each axis, since instance transforms need not
			   return the exact numbers of the map. */
			if (LocationOf(Component, Instance).Equals(Location, 1.0))
			{
				return Instance;
			}
		}
		return INDEX_NONE;
	}
	static FFoliageInstanceStableId IdAt(UWorld* World, const TCHAR* Name, const FVector& Location)
	{
		/* Take the id while the plant still stands: afterwards FindAt returns INDEX_NONE, which is
		   passed on unchecked. */
		return RemovalsOf(World).GetStableInstanceId(Near(World, Name), FindAt(World, Name, Location));
	}

	/** Returns how many items of a class the plant yields. */
	static int32 YieldOf(const FFoliageInstanceStableId& Id, const TCHAR* Mesh, UClass* ItemClass)
	{
		const UStaticMesh* const StaticMesh = LoadObject<UStaticMesh>(nullptr, *FString::Printf(TEXT("/Game/World/Plants.SM_%s"), Mesh));
		int32 Num = 0;
		/* The stacks depend on the instance's hash, so a test can work out the yield before the
		   plant is picked. */
		for (const FInventoryStack& Stack : UKRFoliageLibrary::GetValidInventoryStacks(*UKRFoliageResourceUserData::Find(StaticMesh), Id.InstanceHash))
		{
			Num += Stack.Item.ItemClass.Get() == ItemClass ? Stack.NumItems : 0;
		}
		return Num;
	}

	/** Leaves room for one stack. */
	static void FillInventory(AKRCharacterPlayer* Character)
	{
		UKRInventoryComponent* const Inventory = Character->GetInventory();
		/* Starts at 1 so that slot 0 stays as it was. A test that wants no room fills that slot
		   itself. */
		for (int32 Index = 1; Index < Inventory->GetSizeLinear(); ++Index)
		{
			Inventory->AddStackToIndex(Index, FInventoryStack(1, Item(TEXT("Mallet"))));
		}
	}
};
