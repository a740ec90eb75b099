#pragma once

#include "CoreMinimal.h"

class FProperty;
class UKRGamePhase;
class UKRUnlock;

/** Returns the classes that a property of an object names, also within structs and containers. They are empty if it has no such property. */
TArray<UClass*> GetNamedClasses(const UObject* Object, FName PropertyName);
/** Returns the unlocks of a schematic, a message or a reward that lie in one of its properties. */
TArray<UKRUnlock*> GetOwnUnlocks(const UObject* Owner);

/** One way to get items: a recipe, an extractor on a resource, a fuel that leaves waste. */
struct FProcess
{
	UObject* Source = nullptr;
	TArray<UClass*> Ingredients, Products;
	/** One of these buildings or workbenches must stand. Without any, the process needs none. */
	TArray<UClass*> Producers;
};

/**
 * Follows the course of a game through the phases, as the content of the sample game and the map Start tell it. In each phase the players get all that
 * they can make from what they have, buy all that they can pay for, and then pay for the next phase. Amounts and times do not matter.
 *
 * It knows the ways to items by the names of the properties that give them. Content with a new way therefore seems to have no source until its property
 * is added to the list.
 */
class FGameCourse
{
public:
	/** Takes a world on the map Start, in which nobody has built anything. All content must be loaded. */
	explicit FGameCourse(UWorld* World);

	/** Plays all phases. */
	void Play();

	/** What was missing when it was due, as sentences. */
	TArray<FString> Faults;

	/** What the players have had or seen at the end. */
	TSet<UClass*> Items, Buildings, Recipes, Schematics, Looks;

	/** The unlocks that the players got, in order, with the schematic or the message that they belong to. */
	TArray<TPair<const UObject*, UKRUnlock*>> Unlocks;

private:
	void AddWorldItems(UWorld* World);
	void AddProcesses(UWorld* World);
	/** Gets everything that can be had before the next phase begins. */
	void Exhaust(const UKRGamePhase& Phase);
	bool RunProcesses();
	bool BuySchematics(const UKRGamePhase& Phase);
	bool IsOffered(UClass* Schematic, const UKRGamePhase& Phase) const;
	void Take(UClass* Schematic);
	void Take(const UObject* Owner, UKRUnlock* Unlock);
	void AddBuilding(UClass* Building);

	bool StandsFor(UClass* Producer) const;
	bool HasBuilding(UClass* Base) const;
	bool IsProtectedFromRadiation() const;
	/** Returns the names of the items that the players cannot have yet. */
	FString FindMissing(const TArray<UClass*>& Wanted) const;

	TArray<FProcess> Processes;
	/** Radioactive items that can be had, but not be carried without protection. */
	TSet<UClass*> DangerousItems;
	/** What lies on the map as a collectible, and what creative mode grants. */
	TSet<UClass*> PlacedSchematics;
	TMap<UClass*, UClass*> TreeOfResearch;
};
