#pragma once

#include "Buildables/KRBuildableGeneratorFuel.h"
#include "Buildings.h"
#include "Containers/StringConv.h"
#include "EngineUtils.h"
#include "Inventory/InventoryStack.h"
#include "Inventory/KRInventoryComponent.h"
#include "Math/RandomStream.h"
#include "Power/KRPowerInfoComponent.h"
#include "Progression/KRResourceSinkSubsystem.h"
#include "Resources/KRResourceNode.h"
#include "SampleFactory.h"
#include "ValueOf.h"
#include "WheeledVehicles/KRVehicle.h"

#include <map>
#include <string>

/** Numbers of items, by the short name of their class: "TinOre". */
using FItemCounts = std::map<std::string, int64>;

/** Where every item is that the factory has ever had. */
struct FLedger
{
	FItemCounts Mined;
	/** In buildings and vehicles, and on conveyors. */
	FItemCounts Held;
	int64 NumPlatesGround = 0;

	bool operator==(const FLedger&) const = default;
};

inline std::ostream& operator<<(std::ostream& Stream, const FLedger& Ledger)
{
	return Stream << "mined " << testing::PrintToString(Ledger.Mined) << ", held " << testing::PrintToString(Ledger.Held) << ", ground "
				  << Ledger.NumPlatesGround;
}

/** Returns the text of each warning and error, so that a test that fails shows them. */
inline FString GetWarnings(const FLogLines& Log)
{
	FString Warnings;
	for (const FLogLines::FLine& Line : Log.Get())
	{
		if (Line.Verbosity <= ELogVerbosity::Warning)
		{
			Warnings += Line.Text + TEXT("\n");
		}
	}
	return Warnings;
}

/** Plays in the sample factory and accounts for its items. */
class FSampleFactoryFixture : public FBuildingFixture
{
public:
	static constexpr int32 NumInFullNode = 100'000;

	FTestWorld& OpenFactory() { return Open(TEXT("?SampleFactory")); }

	/** Builds only the tinworks, without the far diggings and what drives between the two. */
	FTestWorld& OpenTinworks()
	{
		FTestWorld& World = Open();
		Tick();
		const ASampleFactory& Site = **TActorIterator<ASampleFactory>(World.Get());
		ASampleFactory* const Tinworks = World->SpawnActor<ASampleFactory>(LoadContentClass(TEXT("Sample/Tinworks")), Site.GetActorTransform());
		Tinworks->mResources = Site.mResources;
		EXPECT_TRUE(Tinworks->Build());
		Tinworks->Destroy();
		return World;
	}

	void TickOnOneThread()
	{
		SetConsoleVariable(TEXT("t.UseParallelTick"), TEXT("0"));
		SetConsoleVariable(TEXT("t.UseParallelPipeSimulation"), TEXT("0"));
	}

	/** Makes the factory's nodes finite, so that they tell what was mined. Their count is saved, but not that they are finite. */
	static void MeterNodes(UWorld* World, bool bFill)
	{
		for (const auto& [Name, Resource] : TActorIterator<ASampleFactory>(World)->mResources)
		{
			if (AKRResourceNode* const Node = Cast<AKRResourceNode>(Resource))
			{
				ValueOf<EResourceAmount>(Node, TEXT("mAmount")) = EResourceAmount::RA_Rich;
				int32& NumLeft = ValueOf<int32>(Node, TEXT("mResourcesLeft"));
				NumLeft = bFill ? NumInFullNode : NumLeft;
			}
		}
	}

	static FLedger TakeStock(UWorld* World)
	{
		FLedger Ledger;
		for (const auto& [Name, Resource] : TActorIterator<ASampleFactory>(World)->mResources)
		{
			if (AKRResourceNode* const Node = Cast<AKRResourceNode>(Resource))
			{
				Ledger.Mined[GetItemName(Node->GetResourceClass())] += NumInFullNode - ValueOf<int32>(Node, TEXT("mResourcesLeft"));
			}
		}
		TArray<FInventoryStack> Stacks;
		for (TActorIterator<AKRBuildable> It(World); It; ++It)
		{
			It->GetDismantleInventoryReturns(Stacks);
		}
		for (TActorIterator<AKRVehicle> It(World); It; ++It)
		{
			for (const UKRInventoryComponent* const Inventory : TInlineComponentArray<UKRInventoryComponent*>(*It))
			{
				Inventory->GetInventoryStacks(Stacks);
			}
		}
		for (const FInventoryStack& Stack : Stacks)
		{
			Ledger.Held[GetItemName(Stack.Item.ItemClass)] += Stack.NumItems;
		}
		AKRResourceSinkSubsystem* const Sink = AKRResourceSinkSubsystem::Get(World);
		IKRSaveInterface::Execute_PreSaveGame(Sink, 0, 0); // Counts the plates that were ground in the last frame.
		Ledger.NumPlatesGround = Sink->GetNumTotalPoints(EResourceSinkTrack::RST_Default)
			/ Sink->GetResourceSinkPointsForItem(LoadContentClass(TEXT("Items/Desc_TinPlate")));
		return Ledger;
	}

	/** Follows every product back through its recipe to what was mined. */
	static void ExpectBalanced(FLedger Ledger)
	{
		FItemCounts& Held = Ledger.Held;
		const int64 NumPlatesCast = Held["TinPlate"] + Ledger.NumPlatesGround + Held["GlazedTile"] / 2;
		EXPECT_EQ(Ledger.Mined["TinOre"], Held["TinOre"] + 2 * NumPlatesCast + 6 * Held["WashedTin"] / 4) << Ledger;
		EXPECT_EQ(Ledger.Mined["Clay"], Held["Clay"] + 4 * Held["GlazedTile"] / 2) << Ledger;
	}

protected:
	/** 0 unless the test is run with, for example, "--gtest_shuffle --gtest_random_seed=7". */
	const int32 Seed = GTEST_FLAG_GET(shuffle) ? testing::UnitTest::GetInstance()->random_seed() : 0;
	FRandomStream Random{ Seed };

private:
	static std::string GetItemName(const UClass* Descriptor)
	{
		return TCHAR_TO_UTF8(*Descriptor->GetName().RightChop(FCString::Strlen(TEXT("Desc_"))).LeftChop(2));
	}
};
