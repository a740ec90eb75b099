#pragma once

#include "Belts.h"
#include "Blueprints.h"
#include "Buildables/KRBuildableStorage.h"
#include "Buildings.h"
#include "HAL/FileManager.h"
#include "Inventory/KRInventoryComponent.h"
#include "Lightweights.h"
#include "Misc/FileHelper.h"
#include "Ports.h"
#include "PowerGrid.h"

/** Saves buildings of the open world as blueprints, and places them. */
class FBlueprintFixture : public FBuildingFixture
{
public:
	static constexpr FIntVector Dimensions = FIntVector(4, 4, 4);

	static AKRBlueprintSubsystem& BlueprintsOf(UWorld* World) { return *AKRBlueprintSubsystem::Get(World); }

	/** Saves buildings as a designer at the origin does. Returns null if the blueprint is refused. */
	UKRBlueprintDescriptor* Save(UWorld* World, const TCHAR* Name, const TArray<AKRBuildable*>& Buildings, const FTransform& Origin = FTransform::Identity)
	{
		AKRBlueprintSubsystem& Blueprints = BlueprintsOf(World);
		FBlueprintRecord Record;
		Record.BlueprintName = Name;
		FBlueprintHeader Header;
		if (!Blueprints.WriteBlueprintToArchive(Record, Origin, Buildings, Dimensions, Header))
		{
			return nullptr;
		}
		Blueprints.UpdateCachedHeader(Header);
		UKRBlueprintDescriptor* Descriptor = Blueprints.FindBlueprintDescriptor(Name);
		if (Descriptor)
		{
			Descriptor->InitializeHeaderInfo(Header);
		}
		else
		{
			Descriptor = Blueprints.CreateBlueprintDescriptor(Record, Header, true);
		}
		Tick();
		return Descriptor;
	}

	/** Places a blueprint in the world, or with bPreview in the blueprint world. */
	static TArray<AKRBuildable*> Place(UWorld* World, const TCHAR* Name, const FTransform& Transform, bool bPreview = false)
	{
		TArray<AKRBuildable*> Buildings;
		AKRBlueprintSubsystem& Blueprints = BlueprintsOf(World);
		Blueprints.LoadStoredBlueprint(Blueprints.FindBlueprintDescriptor(Name), Transform, Buildings, bPreview);
		return Buildings;
	}

	static FString GetPath(UWorld* World, const FString& FileName) { return BlueprintsOf(World).GetSessionBlueprintPath() / FileName; }
	static TArray<uint8> ReadFile(const FString& Path)
	{
		TArray<uint8> Bytes;
		EXPECT_TRUE(FFileHelper::LoadFileToArray(Bytes, *Path));
		return Bytes;
	}
};
