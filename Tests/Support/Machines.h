#pragma once

#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildableStorage.h"
#include "Buildings.h"
#include "Inventory/KRInventoryComponent.h"
#include "Ports.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRUnlockSubsystem.h"

/** Loads a class of the sample machines' folder, such as "Recipe_TinCan". */
inline UClass* LoadMachineClass(const TCHAR* Name) { return LoadContentClass(FString(TEXT("Machines/")) + Name); }

/** Makes a recipe of the sample machines' folder available, and returns it. */
inline UClass* UnlockMachineRecipe(UWorld* World, const TCHAR* Name)
{
	UClass* const Recipe = LoadMachineClass(Name);
	AKRRecipeManager::Get(World)->AddAvailableRecipe(Recipe);
	return Recipe;
}

/** Lets the machines of the world accept both kinds of shard. */
inline void UnlockShards(UWorld* World)
{
	AKRUnlockSubsystem::Get(World)->UnlockBuildOverclock();
	AKRUnlockSubsystem::Get(World)->UnlockBuildProductionBoost();
}

/** Spawns a sample manufacturer, such as "Build_Roller", gives it power and sets its recipe, if one is named. */
template<class T = AKRBuildableManufacturer>
T* SpawnMachine(UWorld* World, const TCHAR* Name, const TCHAR* Recipe, const FVector& Location = FVector::ZeroVector)
{
	T* const Machine = SpawnBuilding<T>(World, LoadMachineClass(Name), FTransform(Location));
	Machine->SetRecipe(Recipe ? LoadMachineClass(Recipe) : nullptr);
	GivePower(Machine);
	return Machine;
}

/** Spawns the sample storage, with some items in it if a class is given. */
inline AKRBuildableStorage* SpawnStorage(UWorld* World, const FVector& Location, UClass* ItemClass = nullptr, int32 NumItems = 0)
{
	AKRBuildableStorage* const Storage = SpawnBuilding<AKRBuildableStorage>(World, LoadMachineClass(TEXT("Build_Granary")), FTransform(Location));
	if (ItemClass)
	{
		Storage->GetStorageInventory()->AddStack(FInventoryStack(NumItems, ItemClass));
	}
	return Storage;
}
