#pragma once

#include "CoreMinimal.h"
#include "UObject/WeakObjectPtrTemplates.h"

#include <gtest/gtest.h>
#include <memory>
#include <mutex>

class AActor;
class UWorld;

/** Counts items by the names of their classes, on any thread. A class itself may be collected between two worlds. */
struct FItemCounter
{
	std::mutex Lock;
	TMap<FName, int32> Counts;
};

/**
 * Accounts for every item of a server's world: in nodes, pickups, inventories, belts and pipes, built into buildings, and paid for milestones.
 * Between two counts, only crafting, the work of machines and burning may change the totals.
 */
class FLedger
{
public:
	/** Gives the nodes a finite stock, so that what the mines take can be counted. After a restart, they go on with the stock that they had. */
	void LimitNodes(UWorld* World);
	/** Takes the first count. In a world where building is free, buildings and vehicles count for nothing. */
	void Open(UWorld* World, bool bInIsBuildingFree = false);
	/** Finds new machines and whatever burns fuel, to count what they make and burn, and the loot of wrecks. Call it after each frame. */
	void Watch(UWorld* World);
	/** Books crafts by hand, of a recipe such as "Inventory/Recipe_HammeredPlate". */
	void BookCrafts(const TCHAR* Recipe, int32 NumCrafts);

	/** Counts again, and compares the totals with the first count and with what has been converted since. */
	testing::AssertionResult Balances(UWorld* World);

	int32 GetNumSmelted() const;

private:
	/** Totals by the name of the item. Fluids are counted in litres. */
	TMap<FString, double> Expected;
	TSet<TWeakObjectPtr<AActor>> Watched;
	/** The pickups that wrecks have strewn. They keep their names over a restart. */
	TSet<FName> BookedLoot;
	/** Workers count into these, and the worlds that they work in outlive the ledger. */
	std::shared_ptr<FItemCounter> Made = std::make_shared<FItemCounter>();
	std::shared_ptr<FItemCounter> Burnt = std::make_shared<FItemCounter>();
	bool bHasStockedNodes = false;
	bool bIsBuildingFree = false;
};
