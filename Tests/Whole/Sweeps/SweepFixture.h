#pragma once

#include "Buildings.h"
#include "ContentClass.h"
#include "SavedValues.h"
#include "Views.h"

void ExpectFiniteSavedValues(const UObject* Object);

/**
 * Returns the saved values of a building. Links within the group name the other building by its place in the group, so that they are the same in a copy.
 * Other links are left out, because a copy has no links to the outside, and so are the numbers of pipe networks, because each network gets a new one.
 */
FSavedValues GetValuesWithinGroup(const AKRBuildable* Building, const TArray<AKRBuildable*>& Group);

/** Returns the warnings and errors of a log, one in each line. */
FString DescribeWarnings(const FLogLines& Log);

/** Returns whether a building of the class stands on a resource of the map. */
bool StandsOnResource(UClass* Class);
/** Returns a free resource of the map that suits the class, or null. */
AActor* FindResourceFor(UWorld* World, UClass* Class);

/** What the sweeps share: all content is loaded, and a building of any class can be made to stand. */
class FSweepFixture : public FBuildingFixture
{
public:
	FSweepFixture();

	/**
	 * Builds a building with its recipe and with what its base class needs. One that needs a resource stands on a free one instead of at the location.
	 * With a builder, it appears with the effect that a building has which he places with his build gun.
	 */
	AKRBuildable* Build(UWorld* World, UClass* Class, const FVector& Location, AActor* Builder = nullptr) const;
	/** Builds one building of each class that is no lightweight, in a grid that begins at a location. */
	void BuildOneOfEach(UWorld* World, const FVector& Location, AActor* Builder = nullptr) const;
	/** Spawns a vehicle with its recipe, and builds the track or the station that it needs. */
	AActor* SpawnVehicle(UWorld* World, UClass* Class, const FVector& Location) const;

	/** Lets a client join, puts its pawn at the location, and waits until the client has the pawn. */
	FTestWorld& JoinAt(FTestWorld& Server, const FVector& Location, const FString& LoginOptions = FString());
	/** Returns the recipe that builds a class, or null. */
	UClass* GetRecipeOf(UClass* Class) const { return RecipeOfClass.FindRef(Class); }

	/** Every building class and every vehicle class of the content that is not abstract, sorted by path. */
	TArray<UClass*> BuildingClasses, VehicleClasses;

private:
	TMap<UClass*, UClass*> RecipeOfClass;
};

/** The number of tests into which a long sweep is cut, so that they can run side by side. The file "shards" has the same number. */
inline constexpr int32 NumSweepSlices = 4;

/** A sweep whose parameter is the number of its slice. */
template<class TFixture> class TSlicedSweep : public TFixture, public testing::WithParamInterface<int32>
{
public:
	/** Returns every NumSweepSlices-th element. */
	template<class T> static TArray<T> TakeSlice(const TArray<T>& All)
	{
		TArray<T> Slice;
		for (int32 Index = GetParam(); Index < All.Num(); Index += NumSweepSlices)
		{
			Slice.Add(All[Index]);
		}
		return Slice;
	}
};
