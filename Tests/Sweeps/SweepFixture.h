#pragma once

#include "Buildings.h"

/** The saved values of an object as text, by their path: "StorageInventory.mInventoryStacks[2].NumItems". */
using FSavedValues = TMap<FString, FString>;

/** Returns the saved values of an object and of its saved subobjects. */
FSavedValues GetSavedValues(const UObject* Object);
/** Returns one line for each value that differs, or nothing. */
FString DescribeDifferences(const FSavedValues& Expected, const FSavedValues& Actual);

/** What the sweeps share: all content is loaded, and a building of any class can be made to stand. */
class FSweepFixture : public FBuildingFixture
{
public:
	FSweepFixture();

	/** Builds a building with its recipe and with what its base class needs. One that needs a resource stands on a free one instead of at the location. */
	AKRBuildable* Build(UWorld* World, UClass* Class, const FVector& Location) const;

	/** Lets a client join, puts its pawn at the location, and waits until the client has the pawn. */
	FTestWorld& JoinAt(FTestWorld& Server, const FVector& Location);
	/** Returns the server's controller of a client, or null if the client is no longer connected. */
	APlayerController* GetServerController(const FTestWorld& Client) const;

	/** Every building class of the content that is not abstract, sorted by path. */
	TArray<UClass*> BuildingClasses;

private:
	TMap<UClass*, UClass*> RecipeOfBuilding;
	TMap<const FTestWorld*, TWeakObjectPtr<APlayerController>> ServerControllers;
};
