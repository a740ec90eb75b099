#pragma once

#include "GameFramework/Info.h"
#include "Save/KRSaveInterface.h"

#include <gtest/gtest.h>
#include <map>
#include <memory>
#include <string>

#include "Ledger.generated.h"

class UKRItemDescriptor;

/** Numbers by the names of the items, such as "Tin Plate". Fluids are counted in litres. */
using FItemCounts = std::map<std::string, double>;

/** The items of a world at one moment. Two stocks are equal if their solid items are. */
struct FStock
{
	/** Taken out of nodes since the ledger was opened. */
	FItemCounts Mined;
	/** In inventories, pickups and on belts, built into buildings and vehicles, and paid for milestones, research and phases of the game. */
	FItemCounts Held;
	/** In inventories and pipes. After a load, a pipe knows its fluid from the first frame on. */
	FItemCounts Fluids;

	bool operator==(const FStock& Other) const { return Mined == Other.Mined && Held == Other.Held; }
};

inline std::ostream& operator<<(std::ostream& Stream, const FStock& Stock)
{
	return Stream << "mined " << testing::PrintToString(Stock.Mined) << ", held " << testing::PrintToString(Stock.Held) << ", fluids "
				  << testing::PrintToString(Stock.Fluids);
}

/** What has come into a world and gone out of it, by the names of the items. */
USTRUCT()
struct FItemAccounts
{
	GENERATED_BODY()

	/** By machines and by hand, and what comes out of places that never run dry, of creatures, shops, calendars and gifts. */
	UPROPERTY(SaveGame)
	TMap<FString, int64> Made;

	/** For what was made. */
	UPROPERTY(SaveGame)
	TMap<FString, int64> Used;

	UPROPERTY(SaveGame)
	TMap<FString, int64> Burnt;

	UPROPERTY(SaveGame)
	TMap<FString, int64> Ground;

	/** By the test, or less than 0 if it has taken items away. */
	UPROPERTY(SaveGame)
	TMap<FString, int64> Given;
};

/** Saves the accounts with their world, so that they fit it again when the save is loaded. */
UCLASS()
class ALedgerPage : public AInfo, public IKRSaveInterface
{
	GENERATED_BODY()

public:
	virtual void PreSaveGame_Implementation(int32 saveVersion, int32 gameVersion) override;
	virtual bool ShouldSave_Implementation() const override { return true; }
	virtual bool NeedTransform_Implementation() override { return false; }

	UPROPERTY(SaveGame)
	FItemAccounts Accounts;

	std::shared_ptr<class FLedgerBook> Book;
};

/**
 * Accounts for every item of a server's world. From the first count on, only the work of machines, crafts, fires and grinders may change the totals, and the
 * ledger notes what they do. It can follow one world at a time.
 */
class FLedger
{
public:
	FLedger();
	~FLedger();

	/**
	 * Takes the first count. Gives the nodes a finite stock, so that what the mines take can be counted. In a world where building is free, buildings and
	 * vehicles count for nothing.
	 */
	void Open(UWorld* World, bool bInIsBuildingFree = false);
	/** Goes on in a world that was loaded from a save of the last one. */
	void Continue(UWorld* World);
	/** Makes the nodes finite again after a load. Their stock is saved, but not that it is finite. */
	static void LimitNodes(UWorld* World);

	/** Books items that a test gives to the world. */
	void BookGift(TSubclassOf<UKRItemDescriptor> Item, int32 Num);

	/** Returns where all items are. */
	FStock Count(UWorld* World) const;
	/** Counts again, and compares the totals with the first count and with what was booked since. Leaves out the fluids that an endless cask gives. */
	testing::AssertionResult Balances(UWorld* World) const;
	FItemAccounts GetAccounts() const;

private:
	std::shared_ptr<FLedgerBook> Book;
	FItemCounts FirstTotals;
	bool bIsBuildingFree = false;
};
