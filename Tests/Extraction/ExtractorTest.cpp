/*
 * Runs resource extractors on nodes and measures what they deliver. The helpers make a node and
 * build an extractor that is tied to it and wired to its own power source. The tests then let time
 * pass and read the output slot or the flow. One of them saves and loads the world in between,
 * after which pointers into the old world are replaced by a new search at Site.
 */
#include "Buildables/KRBuildableResourceExtractor.h"
#include "Machines.h"
#include "Pipes.h"
#include "PowerGrid.h"
#include "Resources/KRResourceNode.h"

namespace
{
	using FExtractor = AKRBuildableResourceExtractor;
	const FVector Site(0.0, 0.0, 5000.0);

	AKRResourceNode* SpawnNode(UWorld* World, const TCHAR* Resource, EResourcePurity Purity)
	{
		// The node stays at the origin, away from Site. The extractor gets it through
		// SetResourceNode and does not look for it by place.
		AKRResourceNode* const Node = World->SpawnActor<AKRResourceNode>();
		Node->InitResource(LoadContentClass(Resource), EResourceAmount::RA_Infinite, Purity);
		return Node;
	}

	FExtractor* SpawnExtractor(UWorld* World, const TCHAR* Package, AKRResourceNode* Node)
	{
		FExtractor* const Extractor = SpawnBuilding<FExtractor>(World, Package, Site, [Node](FExtractor& New) { New.SetResourceNode(Node); });
		Wire(Extractor, SpawnPowerSource(World, Site + FVector(0, 1000, 0), 10.f));
		return Extractor;
	}

	int32 CountOutput(const FExtractor* Extractor) { return Extractor->GetOutputInventory()->GetStackFromIndex(0).NumItems; }

	using Extraction = FBuildingFixture;
}

TEST_F(Extraction, PurerNodesYieldMore)
{
	FTestWorld& World = Open();
	for (const auto& [Purity, PerMinute] :
		{ std::pair{ EResourcePurity::RP_Inpure, 30 }, { EResourcePurity::RP_Normal, 60 }, { EResourcePurity::RP_Pure, 120 } })
	{
		AKRResourceNode* const Node = SpawnNode(World, TEXT("Items/Desc_TinOre"), Purity);
		FExtractor* const Auger = SpawnExtractor(World, TEXT("Extraction/Build_Auger"), Node);
		// The first ten seconds are not measured, so the start of the machine does not blur the
		// rate.
		Advance(10);
		const int32 Before = CountOutput(Auger);
		Advance(10);
		// Ten seconds are a sixth of a minute, so the three purities give 5, 10 and 20 items.
		EXPECT_NEAR(CountOutput(Auger) - Before, PerMinute / 6, 1);
		EXPECT_TRUE(Node->IsOccupied());
		// Frees the node, and also the site, where the next round builds again.
		Auger->Destroy();
		EXPECT_FALSE(Node->IsOccupied());
	}
}

TEST_F(Extraction, AFiniteNodeGivesNoMoreThanItHadAcrossARestart)
{
	FTestWorld& World = Open();
	SpawnExtractor(World, TEXT("Extraction/Build_Auger"), World->SpawnActor<AKRResourceNode>(LoadContentClass(TEXT("Extraction/Node_TinPocket"))));
	Advance(12);

	FTestWorld& Loaded = Restart(World);
	FExtractor* const Auger = FindBuildingAt<FExtractor>(Loaded, Site);
	ASSERT_TRUE(Auger->GetExtractableResource());
	EXPECT_TRUE(Auger->GetExtractableResource()->IsOccupied());
	// The new source stands at 2000, clear of the place where the first one was put.
	Wire(Auger, SpawnPowerSource(Loaded, Site + FVector(0, 2000, 0), 10.f));
	Advance(25);
	// The count covers the time before and after the load. A node that came back full would give
	// more than 12.
	EXPECT_EQ(CountOutput(Auger), 12);
}

TEST_F(Extraction, AFluidExtractorFeedsAPipe)
{
	FTestWorld& World = Open();
	FExtractor* const Well = SpawnExtractor(World, TEXT("Extraction/Build_Wellhead"), SpawnNode(World, TEXT("Items/Desc_Water"), EResourcePurity::RP_Normal));
	LinkByPipe(FindComponent<UKRPipeConnectionComponent>(Well, TEXT("PipeOutput0")), SpawnFluidSink(World, Site + FVector(900, 0, 100)));
	Advance(30);
	// The rate is smoothed, so it is read after 30 seconds and with a wide tolerance.
	EXPECT_NEAR(Well->GetFlowRateSmoothed(), 1.f, 0.3f);
}
