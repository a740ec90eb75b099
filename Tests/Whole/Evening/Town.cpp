/*
 * Fills the map with copies of the sample factory until the wanted number of buildings stands,
 * then adds roads for trucks. Each copy is altered before it is built: filled stores replace its
 * mines, and the floors and wires of the mines are dropped. The sites thus depend on names within
 * the sample factory, which the table of sources must match.
 */
#include "Buildables/KRBuildableStorage.h"
#include "EngineUtils.h"
#include "Evening.h"
#include "Inventory/KRInventoryComponent.h"
#include "Resources/KRItemDescriptor.h"
#include "SampleFactory.h"
#include "TransportPlans.h"

#include <algorithm>

namespace
{
	/** A store that stands in for a mine of the sample factory, so that a site needs no resource of its own. */
	struct FSource
	{
		// The name of the mine within the sample factory, by which both its building and its links
		// are found.
		const TCHAR* Mine;
		// Relative to the site. BuildTown also recognizes the finished store by it.
		FVector Location;
		const TCHAR* Item;
	};
	const FSource Sources[] = {
		{ TEXT("TinMine"), FVector(-600, -800, 0), TEXT("Items/Desc_TinOre") },
		{ TEXT("ClayMine"), FVector(-600, 400, 0), TEXT("Items/Desc_Clay") },
		{ TEXT("LeanTinMine"), FVector(-600, 1500, 0), TEXT("Items/Desc_TinOre") },
		{ TEXT("LigniteMine"), FVector(-600, -2000, 0), TEXT("Generators/Desc_Lignite") },
	};

	/** The sites fill the north of the map, from the south-west on. */
	const FVector FirstSite(-46000, 17000, 0);
	const FVector SiteSpacing(8000, 5600, 0);
	// The last site lies at (42000, 45000): eleven steps of 8000 to the east and five of 5600 in
	// the other direction.
	constexpr int32 SitesPerRow = 12, MaxSites = 6 * SitesPerRow;

	/** Where trucks have room for their loops within the walls of the map. */
	const FVector Roads[] = { FVector(-14000, -38000, 0), FVector(500, -38000, 0), FVector(-14000, -46000, 0), FVector(500, -46000, 0),
		FVector(-46000, -12000, 0), FVector(-31000, -12000, 0), FVector(-46000, -5000, 0), FVector(-31000, -5000, 0) };

	// Turns the end of the range into null, so that callers can use the result as a condition.
	const FSource* FindSource(const FString& Name)
	{
		const FSource* const Found = std::ranges::find_if(Sources, [&Name](const FSource& Source) { return Name == Source.Mine; });
		return Found == std::end(Sources) ? nullptr : Found;
	}

	void Fill(UKRInventoryComponent& Inventory, TSubclassOf<UKRItemDescriptor> Item)
	{
		// One full stack for each slot, which fills an inventory that was empty.
		for (int32 Slot = 0; Slot < Inventory.GetSizeLinear(); ++Slot)
		{
			Inventory.AddStack(FInventoryStack(UKRItemDescriptor::GetStackSize(Item), Item), true);
		}
	}
}

void FEvening::BuildTown()
{
	UWorld* const World = Server->Get();
	const ASampleFactory& Sample = **TActorIterator<ASampleFactory>(World);
	const TSubclassOf<UKRRecipe> Store = LoadContentClass(TEXT("Machines/Recipe_Granary"));
	const auto BuildSite = [&](const FVector& Location)
	{
		auto* const Site = World->SpawnActor<ASampleFactory>(LoadContentClass(TEXT("Sample/Tinworks")), FTransform(Location));
		// A site has no water of its own and borrows that of the sample factory already in the
		// world.
		Site->mResources.Add(TEXT("WaterPump"), Sample.mResources.FindRef(TEXT("WaterPump")));
		for (FSampleBuilding& Building : Site->mBuildings)
		{
			if (const FSource* const Source = FindSource(Building.Name.ToString()))
			{
				Building.Recipe = Store;
				Building.Location = Source->Location;
			}
		}
		Site->mFloors.RemoveAll([](const FSampleFloor& Floor) { return Floor.Location.X < 0.0; }); // The yard of the mines.
		Site->mLinks.RemoveAll([](const FSampleLink& Link) { return FindSource(Link.To) != nullptr; }); // The wires of the mines.
		for (FSampleLink& Link : Site->mLinks)
		{
			// A store must be linked by a named output: "TinMine" becomes "TinMine.Output0", while
			// other names stay.
			Link.From += FindSource(Link.From) ? TEXT(".Output0") : TEXT("");
		}
		EXPECT_TRUE(Site->Build());
		// The loop meets the stores of all sites, and those that the sample has anyway. Only a
		// store within a centimetre of a source's place on this site is filled.
		for (const AKRBuildableStorage* const Each : TActorRange<AKRBuildableStorage>(World))
		{
			const auto IsHere = [&](const FSource& Source) { return Each->GetActorLocation().Equals(Location + Source.Location, 1.0); };
			if (const FSource* const Source = std::ranges::find_if(Sources, IsHere); Source != std::end(Sources))
			{
				Fill(*Each->GetStorageInventory(), LoadContentClass(Source->Item));
			}
		}
		// Links count as buildings, and so does each foundation: a floor of 3 by 4 adds 12. The
		// sum must be taken before the site is destroyed.
		int32 NumBuildings = int32(Site->mBuildings.Num() + Site->mLinks.Num());
		for (const FSampleFloor& Floor : Site->mFloors)
		{
			NumBuildings += Floor.NumFoundations.X * Floor.NumFoundations.Y;
		}
		Site->Destroy();
		return NumBuildings;
	};

	int32 NumLeft = NumTownBuildings;
	for (int32 Index = 0; Index < MaxSites && NumLeft > 0; ++Index)
	{
		// Index 13 is column 1 of row 1, at (-38000, 22600). The last site is built whole, so
		// NumLeft may end below zero.
		NumLeft -= BuildSite(FirstSite + SiteSpacing * FVector(Index % SitesPerRow, Index / SitesPerRow, 0));
	}
	EXPECT_LE(NumLeft, 0) << "The map has no room for so many buildings.";
	for (const FVector& Road : Roads)
	{
		TransportPlans::BuildRoad(World, Road);
	}
}
