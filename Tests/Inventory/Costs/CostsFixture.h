#pragma once

#include "Buildings.h"
#include "CostsTypes.h"
#include "CountActors.h"
#include "FindActor.h"
#include "Inventory/KRCentralStorageSettings.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Inventory/KRInventoryLibrary.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "LanternState.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRRecipe.h"
#include "UObject/StrongObjectPtr.h"

using FItemClass = TSubclassOf<UKRItemDescriptor>;
using ADrop = AKRItemPickup_Spawnable;

/** The start map, the sample items, and characters to carry them. */
class FCostsFixture : public FBuildingFixture
{
public:
	/** Loads a content class and keeps it for the whole test. */
	UClass* Keep(const TCHAR* Package) { return Kept.Emplace_GetRef(LoadContentClass(Package)).Get(); }

	static AKRCentralStorageSubsystem& StorageOf(UWorld* World) { return *AKRCentralStorageSubsystem::Get(World); }

	/** Spawns a character that no player controls. */
	static ASavedCharacter* SpawnCharacter(UWorld* World, const FVector& Location = FVector(-3000, 0, 100))
	{
		return World->SpawnActor<ASavedCharacter>(Location, FRotator::ZeroRotator);
	}

	static UKRInventoryComponentEquipment* ArmsOf(AKRCharacterPlayer* Character) { return Character->GetEquipmentSlot(EEquipmentSlot::ES_ARMS); }

	/** Uploads new items to central storage. */
	static void Store(UWorld* World, FItemClass Class, int32 Num)
	{
		AActor* Box = World->SpawnActor<AActor>();
		UKRInventoryComponent* Inventory = UKRInventoryLibrary::CreateInventoryComponent(Box, TEXT("Box"));
		for (int32 Index = 0; Index < Num; ++Index)
		{
			Inventory->AddStack(FInventoryStack(1, Class));
			EXPECT_TRUE(StorageOf(World).UploadItemFromInventoryToCentralStorage(Inventory, 0, Class));
		}
		Box->Destroy();
	}

	FInventoryStack LanternWith(float Charge) const
	{
		FInventoryStack Stack(1, Lantern);
		Stack.Item.ItemState = FLanternState{ Charge };
		return Stack;
	}

private:
	TArray<TStrongObjectPtr<UClass>> Kept;

public:
	const FItemClass TinOre = Keep(TEXT("Items/Desc_TinOre")); // 100 in a stack
	const FItemClass TinPlate = Keep(TEXT("Items/Desc_TinPlate")); // 200
	const FItemClass Clay = Keep(TEXT("Items/Desc_Clay")); // 200
	const FItemClass Lantern = Keep(TEXT("Items/Desc_Lantern")); // 1, for the arms
	const FItemClass TorchReed = Keep(TEXT("Items/Desc_TorchReed")); // 50, for the arms
	const TSubclassOf<UKRRecipe> HammeredPlate = Keep(TEXT("Inventory/Recipe_HammeredPlate")); // 3 ore give 2 plates
	const TStrongObjectPtr<UCostsListener> Listener{ NewObject<UCostsListener>() };
};
