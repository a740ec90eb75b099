#pragma once

#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "Inventory/KRInventoryComponent.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Ports.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRUnlockSubsystem.h"
#include "ProgressionCalls.h"
#include "UObject/StrongObjectPtr.h"
#include "ValueOf.h"

using FSchematicClass = TSubclassOf<UKRSchematic>;

/** The start map with the sample's schematics, and the tutorial skipped. */
class FProgressionFixture : public FBuildingFixture
{
public:
	FTestWorld& OpenGame() { return Open(TEXT("?skiponboarding")); }

	/** Loads a content class and keeps it for the whole test. */
	UClass* Keep(const FString& Package) { return Kept.Emplace_GetRef(LoadContentClass(Package)).Get(); }
	FSchematicClass Schematic(const TCHAR* Name) { return Keep(FString(TEXT("Progression/")) + Name); }

	static AKRSchematicManager& SchematicsOf(UWorld* World) { return *AKRSchematicManager::Get(World); }
	static AKRRecipeManager& RecipesOf(UWorld* World) { return *AKRRecipeManager::Get(World); }
	static AKRUnlockSubsystem& UnlocksOf(UWorld* World) { return *AKRUnlockSubsystem::Get(World); }
	static AKRGamePhaseManager& PhasesOf(UWorld* World) { return *AKRGamePhaseManager::Get(World); }
	static AKRCharacterPlayer* CharacterOf(const APlayerController* Player) { return CastChecked<AKRCharacterPlayer>(Player->GetPawn()); }

	static TArray<TSubclassOf<UKRRecipe>> AvailableRecipes(UWorld* World)
	{
		TArray<TSubclassOf<UKRRecipe>> Recipes;
		RecipesOf(World).GetAllAvailableRecipes(Recipes);
		return Recipes;
	}

	/** Spawns a depot that holds the items and links it to an input of the building. Returns the depot's inventory. */
	static UKRInventoryComponent* Feed(AKRBuildable* Building, int32 Input, UClass* Item, int32 Num)
	{
		const FVector Location = Building->GetActorLocation() + FVector(-1000, 500 * Input, 0);
		AKRBuildable* const Depot = SpawnBuilding(Building->GetWorld(), TEXT("Buildables/Build_Depot"), Location);
		UKRInventoryComponent* const Inventory = FindComponent<UKRInventoryComponent>(Depot, TEXT("Inventory"));
		Inventory->AddStack(FInventoryStack(Num, Item));
		LinkPorts(GetOutput(Depot), GetInput(Building, Input));
		return Inventory;
	}

private:
	TArray<TStrongObjectPtr<UClass>> Kept;

public:
	UClass* const TinPlate = Keep(TEXT("Items/Desc_TinPlate"));
	UClass* const Clay = Keep(TEXT("Items/Desc_Clay"));
	const FSchematicClass Haulage = Schematic(TEXT("Milestone_Haulage")); // Tier 1, for 20 plates and 10 clay.
	const FSchematicClass PlateBundle = Schematic(TEXT("Shop_PlateBundle")); // Repeatable, for 2 coupons.
};
