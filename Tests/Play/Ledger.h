#pragma once

#include "CoreMinimal.h"
#include "UObject/WeakObjectPtrTemplates.h"

#include <atomic>
#include <gtest/gtest.h>
#include <memory>

class AActor;
class UWorld;

/**
 * Accounts for every item of a server's world: in nodes, pickups, inventories, belts and pipes, built into buildings, and paid for milestones.
 * Between two counts, only crafting, smelting and burning may change the totals.
 */
class FLedger
{
public:
	/** Gives the nodes a finite stock, so that what the mines take can be counted. After a restart, they go on with the stock that they had. */
	void LimitNodes(UWorld* World);
	/** Takes the first count. */
	void Open(UWorld* World);
	/** Finds new machines and generators, to count what they make and burn. Call it after each frame. */
	void Watch(UWorld* World);
	/** Books crafts by hand, of a recipe such as "Inventory/Recipe_HammeredPlate". */
	void BookCrafts(const TCHAR* Recipe, int32 NumCrafts);

	/** Counts again, and compares the totals with the first count and with what has been converted since. */
	testing::AssertionResult Balances(UWorld* World);

	int32 GetNumSmelted() const { return *NumSmelted; }

private:
	/** Totals by the name of the item. Fluids are counted in litres. */
	TMap<FString, double> Expected;
	TSet<TWeakObjectPtr<AActor>> Watched;
	/** Workers count these, and the worlds that they work in outlive the ledger. */
	std::shared_ptr<std::atomic<int32>> NumSmelted = std::make_shared<std::atomic<int32>>();
	std::shared_ptr<std::atomic<int32>> NumBurnt = std::make_shared<std::atomic<int32>>();
	bool bHasStockedNodes = false;
};
