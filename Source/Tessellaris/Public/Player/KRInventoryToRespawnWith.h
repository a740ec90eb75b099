#pragma once

#include "Equipment/KREquipmentSlot.h"
#include "Inventory/InventoryStack.h"
#include "KRInventoryToRespawnWith.generated.h"

/** Wraps an array of stacks, so that it can be the value of a reflected map. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FArrayOfInventoryStacksHolder
{
	GENERATED_BODY()

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Inventory" )
	TArray<FInventoryStack> Stacks;
};

/** The items that a player gets back when he respawns. The character fills and consumes it; the player state only keeps it. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FInventoryToRespawnWith
{
	GENERATED_BODY()

	bool HasItems() const;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Inventory" )
	TArray<FInventoryStack> mInventoryStacks;

	/** The stacks that were waiting to be uploaded to central storage. */
	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Inventory" )
	TArray<FInventoryStack> mCentralStoragePendingInventoryStacks;

	/** The stacks of each equipment slot's inventory, in slot order. */
	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Inventory" )
	TMap<EEquipmentSlot, FArrayOfInventoryStacksHolder> mEquipmentPairs;

	UPROPERTY( SaveGame, BlueprintReadWrite, Category = "Inventory" )
	TMap<FString, TObjectPtr<UObject>> mMetadata;
};
