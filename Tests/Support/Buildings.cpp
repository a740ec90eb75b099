/*
 * Loads content classes, spawns and finds buildings, and carries a world through a save and
 * reload. Restart and Save share the save name "Restart", which must stay the same in both.
 */
#include "Buildings.h"

#include "EngineUtils.h"
#include "HAL/FileManager.h"
#include "KRGameMode.h"
#include "Misc/PackageName.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"
#include "SaveBothWays.h"

UClass* LoadContentClass(const FString& Package)
{
	// "Buildables/Build_Depot" becomes "/Game/Buildables/Build_Depot", and the class path then
	// ends in "Build_Depot.Build_Depot_C".
	const FString FullPackage = Package.StartsWith(TEXT("/")) ? Package : TEXT("/Game/") + Package;
	UClass* const Class = LoadClass<UObject>(nullptr, *FString::Printf(TEXT("%s.%s_C"), *FullPackage, *FPackageName::GetShortName(FullPackage)));
	checkf(Class, TEXT("There is no content class %s"), *FullPackage);
	Class->AddToRoot();
	return Class;
}

AKRBuildable* SpawnBuildable(UWorld* World, UClass* Class, const FTransform& Transform, const TFunction<void(AKRBuildable&)>& BeforeFinish)
{
	AKRBuildable* const Building = AKRBuildableSubsystem::Get(World)->BeginSpawnBuildable(Class, Transform);
	if (BeforeFinish)
	{
		BeforeFinish(*Building);
	}
	Building->FinishSpawning(Transform);
	return Building;
}

AKRBuildable* FindBuildableAt(UWorld* World, const FVector& Location)
{
	for (TActorIterator<AKRBuildable> It(World); It; ++It)
	{
		// Allows a difference of 1 on each axis; the first match wins.
		if (It->GetActorLocation().Equals(Location, 1.0))
		{
			return *It;
		}
	}
	return nullptr;
}

FBuildingFixture::~FBuildingFixture()
{
	// A save still being written could otherwise put files back after the deletion.
	UKRSaveSession::WaitForBackgroundSave();
	IFileManager::Get().DeleteDirectory(*UKRSaveSystem::GetSaveDirectoryPath(), false, true);
	IFileManager::Get().DeleteDirectory(*UKRSaveSystem::GetBackupSaveDirectoryPath(), false, true);
}

void FBuildingFixture::Save(FTestWorld& World) { SaveBothWays(World, TEXT("Restart")); }

FTestWorld& FBuildingFixture::Restart(FTestWorld& World, const FString& Options)
{
	// Saving needs the open world, and collecting before Open keeps old objects from lingering
	// beside the new ones. Options must bring its own leading "?".
	Save(World);
	CloseWorld(World);
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	return Open(TEXT("?loadgame=Restart") + Options);
}
