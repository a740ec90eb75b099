/*
 * Tests how extractors bind to a resource, how much they yield, and what survives a restart or
 * reaches a client. A typical test opens a world, puts buildings on resources, gives them power
 * and lets time pass with Advance, or ticks the factory subsystem directly where the exact step
 * matters. Extractors are bound by BuildOn or left to find a resource themselves. After Restart or
 * OpenClient, actors are looked up again by name or by place, because each world has its own.
 */
#include "Buildables/KRBuildableGenerator.h"
#include "Buildables/KRGeneratorClipboard.h"
#include "Buildables/KRResourceExtractorClipboard.h"
#include "Character/KRCharacterPlayer.h"
#include "ExtractionFixture.h"
#include "Machines.h"
#include "Pipes.h"
#include "Player/KRPlayerController.h"
#include "PowerGrid.h"
#include "World/KRWaterVolume.h"

#include <limits>

namespace
{
	using FExtractor = AKRBuildableResourceExtractor;

	// Wires the extractor to a test source beside it. Such a source gives no power after a load,
	// so a test that restarts has to wire a new one.
	FExtractor* BuildPoweredOn(AActor* Resource, const TCHAR* Name)
	{
		FExtractor* const Extractor = BuildOn(Resource, Name);
		Wire(Extractor, SpawnPowerSource(Resource->GetWorld(), Resource->GetActorLocation() + FVector(0, 1000, 0), 50.f));
		return Extractor;
	}

	AActor* GetResourceActor(const FExtractor* Extractor) { return Cast<AActor>(Extractor->GetExtractableResource()); }

	using Extraction = FBuildingFixture;
}

TEST_F(Extraction, PurerNodesYieldMore)
{
	FTestWorld& World = Open();
	for (const auto& [Name, PerMinute] : { std::pair{ TEXT("TinNode_Impure"), 30 }, { TEXT("TinNode_Normal"), 60 }, { TEXT("TinNode_Pure"), 120 } })
	{
		AKRResourceNode* const Node = FindMapNode(World, Name);
		FExtractor* const Auger = BuildPoweredOn(Node, TEXT("Build_Auger"));
		// The first ten seconds keep the start-up out of the measurement. The next ten are a sixth
		// of a minute, so 30, 60 and 120 a minute give 5, 10 and 20 items, give or take a cycle
		// that is cut off at either end.
		Advance(10);
		const int32 Before = CountOutput(Auger);
		Advance(10);
		EXPECT_NEAR(CountOutput(Auger) - Before, PerMinute / 6, 1);
		EXPECT_FLOAT_EQ(Auger->GetExtractionPerMinute(), PerMinute);
		EXPECT_TRUE(Node->IsOccupied());
		Auger->Destroy();
		EXPECT_FALSE(Node->IsOccupied());
	}
}

TEST_F(Extraction, AFiniteNodeGivesNoMoreThanItHadAcrossARestart)
{
	FTestWorld& World = Open();
	const FVector Site(0.0, 0.0, 5000.0);
	BuildPoweredOn(World->SpawnActor<AKRResourceNode>(LoadContentClass(TEXT("/Tests/Extraction/Node_TinPocket")), FTransform(Site)), TEXT("Build_Auger"));
	Advance(8);

	const FLogLines Log;
	FTestWorld& Loaded = Restart(World);
	FExtractor* const Auger = FindActor<FExtractor>(Loaded);
	ASSERT_TRUE(Auger->GetExtractableResource());
	EXPECT_TRUE(Auger->GetExtractableResource()->IsOccupied());
	EXPECT_FALSE(Log.Contains(TEXT("No specified extractable resource")));
	// The pocket holds 12 items in all. Some must still be in it at the restart, or the final
	// count would say nothing about what a load does to the rest.
	EXPECT_LT(CountOutput(Auger), 12);
	Wire(Auger, SpawnPowerSource(Loaded, Site + FVector(0, 2000, 0), 10.f));
	Advance(25);
	EXPECT_EQ(CountOutput(Auger), 12);
}

TEST_F(Extraction, OnlyTheTimePastTheStartUpCountsAndOneTickMayCompleteSeveralCycles)
{
	FTestWorld& World = Open();
	FExtractor* const Auger = BuildOn(FindMapNode(World, TEXT("TinNode_Normal")), TEXT("Build_Auger"));
	AKRBuildableSubsystem* const Factory = AKRBuildableSubsystem::Get(World);
	GivePower(Auger);
	Factory->TickFactoryActors(0.1f); // It starts.
	Factory->TickFactoryActors(1.75f);
	EXPECT_FALSE(Auger->IsStartupComplete());
	// Together with the 1.75 seconds before, this ends the start-up with a quarter of a second
	// left over, which counts towards the first cycle of one second.
	Factory->TickFactoryActors(0.5f);
	EXPECT_EQ(Auger->GetExtractStartupTimer(), 0.f);
	EXPECT_FLOAT_EQ(Auger->GetProductionProgress(), 0.25f);
	EXPECT_EQ(CountOutput(Auger), 0);

	// 0.25 + 3.25 makes 3.5 cycles: three items from a single tick, and half a cycle kept as
	// progress.
	Factory->TickFactoryActors(3.25f);
	EXPECT_EQ(CountOutput(Auger), 3);
	EXPECT_FLOAT_EQ(Auger->GetProductionProgress(), 0.5f);

	// A new potential waits for the end of the cycle.
	Auger->SetPendingPotential(0.5f);
	// Progress goes from 0.5 to 0.75, still in the old cycle. The next half second passes the end
	// of it, and from then on half the potential means twice the cycle time.
	Advance(0.25);
	EXPECT_FLOAT_EQ(Auger->GetProductionCycleTime(), 1.f);
	Advance(0.5);
	EXPECT_FLOAT_EQ(Auger->GetProductionCycleTime(), 2.f);
	// 1 / 0.796 would be about 1.256. The expected 1.25 is what a potential of 0.8 gives.
	EXPECT_FLOAT_EQ(Auger->CalcProductionCycleTimeForPotential(0.796f), 1.25f);

	// More cycles than there is room for fill the slot and no more.
	Factory->TickFactoryActors(100'000.f);
	// At two seconds a cycle, that tick spans 50'000 cycles. The surplus must not stay behind as
	// progress, or it would pay out as soon as the slot has room.
	EXPECT_EQ(CountOutput(Auger), Auger->GetOutputInventory()->GetSlotSize(0, LoadContentClass(TEXT("Items/Desc_TinOre"))));
	EXPECT_LT(Auger->GetProductionProgress(), 1.f);
}

TEST_F(Extraction, ACycleTimeThatCannotBeRunGivesNothingAndOneLogLine)
{
	FTestWorld& World = Open();
	AKRResourceNode* const Node = FindMapNode(World, TEXT("TinNode_Normal"));
	// No single comparison catches all four: infinity passes a check for values above zero, and a
	// NaN fails every ordered comparison.
	for (const float CycleTime : { 0.f, -1.f, std::numeric_limits<float>::infinity(), std::numeric_limits<float>::quiet_NaN() })
	{
		// A new log for each value, so the count below is for one extractor: one line in four
		// seconds, not one for each tick.
		const FLogLines Log;
		FExtractor* const Auger = SpawnBuilding<FExtractor>(
			World, TEXT("Extraction/Build_Auger"), Node->GetActorLocation(), [&](FExtractor& New) { SetValue(&New, TEXT("mExtractCycleTime"), CycleTime); });
		GivePower(Auger);
		Advance(4);
		EXPECT_EQ(CountOutput(Auger), 0);
		EXPECT_EQ(Auger->GetExtractionPerMinute(), 0.f);
		EXPECT_EQ(Log.Count(TEXT("extracts nothing")), 1);
		// The next auger needs the same node, and a search does not take an occupied one.
		Auger->Destroy();
	}
}

TEST_F(Extraction, AnUnboundExtractorTakesAFreeAndSuitableResourceNearby)
{
	FTestWorld& World = Open();
	AKRResourceNode* const Tin = FindMapNode(World, TEXT("TinNode_Normal"));
	AKRResourceNode* const Oil = FindMapNode(World, TEXT("LampOilSeep"));
	AActor* const Pond = FindActor<AKRWaterVolume>(World, TEXT("Pond"));
	// The lift searches 200 units down. From 250 above this height it ends 50 short of the water;
	// from 150 it reaches 50 into it.
	const FVector Surface = Pond->GetActorLocation() + FVector(0, 0, 200);
	// The rows depend on their order, since no extractor is destroyed in between. The second takes
	// the tin node, which the third then finds occupied, and the wellhead comes after the three
	// that must leave the oil alone. The pond is not used up in this way and serves two lifts.
	const struct
	{
		const TCHAR* Package;
		FVector Location;
		AActor* Found;
	} Cases[] = {
		{ TEXT("Extraction/Build_Auger"), Tin->GetActorLocation() + FVector(450, 0, 0), nullptr }, // The node's box reaches 200 units.
		{ TEXT("Extraction/Build_Auger"), Tin->GetActorLocation() + FVector(350, 0, 0), Tin },
		{ TEXT("Extraction/Build_Auger"), Tin->GetActorLocation(), nullptr }, // Occupied by the one before.
		{ TEXT("Extraction/Build_Auger"), Oil->GetActorLocation(), nullptr }, // Not a solid.
		{ TEXT("Extraction/Build_WaterLift"), Oil->GetActorLocation(), nullptr }, // Not water.
		{ TEXT("Extraction/Build_VentTap"), Oil->GetActorLocation(), nullptr }, // Not a satellite.
		{ TEXT("Extraction/Build_Wellhead"), Oil->GetActorLocation(), Oil },
		{ TEXT("Extraction/Build_WaterLift"), Surface + FVector(0, 0, 250), nullptr }, // It searches 200 units down.
		{ TEXT("Extraction/Build_WaterLift"), Surface + FVector(600, 0, 150), Pond },
		{ TEXT("Extraction/Build_WaterLift"), Surface + FVector(-600, 0, -150), Pond }, // The trace starts in the water.
	};
	const FLogLines Log;
	for (const auto& Case : Cases)
	{
		// Case has to be a reference into the array: the difference of the pointers is then the
		// number of the row, which a failure message shows.
		SCOPED_TRACE(&Case - Cases);
		FExtractor* const Extractor = SpawnBuilding<FExtractor>(World, Case.Package, Case.Location);
		GivePower(Extractor);
		Advance(0.2);
		EXPECT_EQ(GetResourceActor(Extractor), Case.Found);
		EXPECT_EQ(Extractor->IsProducing(), Case.Found != nullptr);
		EXPECT_EQ(Extractor->GetExtractionPerMinute() > 0.f, Case.Found != nullptr);
	}
	EXPECT_EQ(Log.Count(TEXT("Failed to reassign extractor")), 2);
}

TEST_F(Extraction, ALoadRestoresABindingFromTheOldFieldOrFromASearch)
{
	FTestWorld& World = Open();
	const FVector FarFromAnyNode(0, 0, 5000);
	// Only the old field is set, and no node is near enough for a search, so the pure node can
	// come back from this field alone.
	SetValue<TObjectPtr<AKRResourceNode>>(
		SpawnBuilding(World, TEXT("Extraction/Build_Auger"), FarFromAnyNode), TEXT("mExtractResourceNode"), FindMapNode(World, TEXT("TinNode_Pure")));
	const FVector OnANode = FindMapNode(World, TEXT("TinNode_Impure"))->GetActorLocation();
	// On a node the auger may have bound itself already. Taking the binding off leaves the load
	// nothing but a search.
	SpawnBuilding<FExtractor>(World, TEXT("Extraction/Build_Auger"), OnANode)->DisconnectExtractableResource();

	const FLogLines Log;
	FTestWorld& Loaded = Restart(World);
	EXPECT_EQ(GetResourceActor(FindBuildingAt<FExtractor>(Loaded, FarFromAnyNode)), FindMapNode(Loaded, TEXT("TinNode_Pure")));
	EXPECT_EQ(GetResourceActor(FindBuildingAt<FExtractor>(Loaded, OnANode)), FindMapNode(Loaded, TEXT("TinNode_Impure")));
	EXPECT_EQ(Log.Count(TEXT("No specified extractable resource")), 1);
}

TEST_F(Extraction, AFluidExtractorFeedsAPipe)
{
	FTestWorld& World = Open();
	FExtractor* const Well = BuildPoweredOn(FindMapNode(World, TEXT("LampOilSeep")), TEXT("Build_Wellhead"));
	LinkByPipe(FindComponent<UKRPipeConnectionComponent>(Well, TEXT("PipeOutput0")), SpawnFluidSink(World, Well->GetActorLocation() + FVector(900, 0, 100)));
	Advance(30);
	EXPECT_NEAR(Well->GetFlowRateSmoothed(), 1.f, 0.3f);
}

TEST_F(Extraction, PumpsShareAPondAndFeedABoilerAfterARestart)
{
	FTestWorld& World = Open();
	AActor* const Pond = FindActor<AKRWaterVolume>(World, TEXT("Pond"));
	const FVector PumpSite = Pond->GetActorLocation() + FVector(0, 0, 200);
	const FVector BoilerSite = PumpSite + FVector(1200, -100, 0);
	const FVector WellSite = FindMapNode(World, TEXT("LampOilSeep"))->GetActorLocation();
	{
		// This lift is bound by BuildOn, while the pump below has to find the pond itself, so two
		// of them draw on one volume. The block keeps pointers into the old world out of reach
		// after the restart.
		BuildOn(Pond, TEXT("Build_WaterLift"));
		AKRBuildable* const Pump = SpawnBuilding(World, TEXT("Extraction/Build_WaterLift"), PumpSite);
		AKRBuildable* const Well = SpawnBuilding(World, TEXT("Extraction/Build_Wellhead"), WellSite);
		AKRBuildable* const Boiler = SpawnBuilding(World, TEXT("Generators/Build_OilBoiler"), BoilerSite);
		AKRBuildable* const Wind = SpawnBuilding(World, TEXT("Generators/Build_WindWheel"), PumpSite + FVector(0, 3000, 0));
		const auto Port = FindComponent<UKRPipeConnectionComponent>;
		LinkByPipe(Port(Pump, TEXT("PipeOutput0")), Port(Boiler, TEXT("PipeInput1")));
		LinkByPipe(Port(Well, TEXT("PipeOutput0")), Port(Boiler, TEXT("PipeInput0")));
		Wire(Wind, Pump);
		Wire(Wind, Well);
		Advance(1);
	}

	FTestWorld& Loaded = Restart(World);
	FExtractor* const Pump = FindBuildingAt<FExtractor>(Loaded, PumpSite);
	EXPECT_EQ(GetResourceActor(Pump), FindActor<AKRWaterVolume>(Loaded, TEXT("Pond")));
	EXPECT_FLOAT_EQ(Pump->GetExtractionPerMinute(), 120.f);
	EXPECT_FALSE(Pump->DisconnectExtractableResource());
	// Gives the oil and the water two minutes to reach the boiler before it is wired to a load.
	Advance(120, 0.1f);

	AKRBuildableGenerator* const Boiler = FindBuildingAt<AKRBuildableGenerator>(Loaded, BoilerSite);
	// The load starts at zero and is raised to 50 once the boiler is connected. A load percentage
	// of 0.5 then means that the boiler can give 100.
	Wire(Boiler, SpawnPowerLoad(Loaded, BoilerSite + FVector(0, 1000, 0), 0.f));
	Advance(1);
	GetPowerInfo(FindBuildableAt(Loaded, BoilerSite + FVector(0, 1000, 0)))->SetTargetConsumption(50.f);
	Advance(10);
	EXPECT_TRUE(Boiler->IsProducing());
	EXPECT_NEAR(Boiler->GetLoadPercentage(), 0.5f, 0.01f);
}

TEST_F(Extraction, AClientSeesTheBindingAndPastesOntoExtractorsAndGenerators)
{
	FTestWorld& Server = Open();
	UnlockShards(Server);
	FTestWorld& Client = OpenClient(Server);
	// The server's copy of the client's player. The pastes below are paid from its inventory.
	AKRCharacterPlayer* const Ada = CastChecked<AKRCharacterPlayer>(Server->GetFirstPlayerController()->GetPawn());
	AKRResourceNode* const Node = FindMapNode(Server, TEXT("TinNode_Pure"));
	Ada->SetActorLocation(Node->GetActorLocation() + FVector(0, 1000, 100));
	UClass* const Spring = LoadMachineClass(TEXT("Desc_QuickSpring"));
	Ada->GetInventory()->AddStack(FInventoryStack(3, Spring));
	FExtractor* const Auger = BuildOn(Node, TEXT("Build_Auger"));
	AKRBuildableGenerator* const Stove = SpawnBuilding<AKRBuildableGenerator>(
		Server, TEXT("Generators/Build_PeatStove"), Node->GetActorLocation() + FVector(1000, 0, 0));
	Advance(3);

	FExtractor* const SeenAuger = FindBuildingAt<FExtractor>(Client, Auger->GetActorLocation());
	AKRBuildableGenerator* const SeenStove = FindBuildingAt<AKRBuildableGenerator>(Client, Stove->GetActorLocation());
	ASSERT_TRUE(SeenAuger && SeenStove);
	EXPECT_EQ(GetResourceActor(SeenAuger), FindMapNode(Client, TEXT("TinNode_Pure")));
	EXPECT_TRUE(FindMapNode(Client, TEXT("TinNode_Pure"))->IsOccupied());
	EXPECT_FLOAT_EQ(SeenAuger->GetExtractionPerMinute(), 120.f);

	const FLogLines Log;
	const AKRPlayerController* const Controller = CastChecked<AKRPlayerController>(Client.GetPlayer());
	AKRCharacterPlayer* const Own = CastChecked<AKRCharacterPlayer>(Controller->GetPawn());
	const float NaN = std::numeric_limits<float>::quiet_NaN();
	// The NaN comes first of the two numbers for the auger and second for the stove, so each
	// position is tried once. A refused paste must leave the three shards alone.
	Controller->GetRemoteCallObjectOfClass<UKRResourceExtractorClipboardRCO>()->Server_PasteSettings(SeenAuger, Own, NaN, 1.f, Spring, nullptr);
	Controller->GetRemoteCallObjectOfClass<UKRGeneratorClipboardRCO>()->Server_PasteSettings(SeenStove, Own, 1.5f, NaN, Spring, nullptr);
	Advance(1);
	EXPECT_EQ(Log.Count(TEXT("Refused to paste")), 2);
	EXPECT_EQ(Ada->GetInventory()->GetNumItems(Spring), 3);

	// The auger takes two of the three shards, which leaves one for the stove.
	for (const auto& [Seen, Other, Reached] : { std::tuple<AActor*, AActor*, float>{ SeenAuger, SeenStove, 2.f }, { SeenStove, SeenAuger, 1.5f } })
	{
		// Each shard adds 0.5 to a potential of 1, so the auger reaches 2. The stove asks for 2 as
		// well but gets 1 + 0.5. The wait at the end of each round gives the server time to take
		// the shards and the client time to see it, before the next paste reckons with what is
		// left.
		auto* const Settings = CastChecked<UKRShardClipboardSettings>(IKRFactoryClipboardInterface::Execute_CopySettings(Seen));
		Advance(1);
		Settings->mTargetPotential = 2.f;
		Settings->mOverclockingShardDescriptor = Spring;
		EXPECT_FALSE(IKRFactoryClipboardInterface::Execute_PasteSettings(Other, Settings));
		EXPECT_TRUE(IKRFactoryClipboardInterface::Execute_PasteSettings(Seen, Settings));
		EXPECT_EQ(Settings->mReachablePotential, Reached);
		Advance(1);
	}
	// An extractor takes over a new potential at the end of a cycle, and this one was given no
	// power to run one, so the pending value is read.
	EXPECT_EQ(Auger->GetPendingPotential(), 2.f);
	EXPECT_EQ(Stove->GetCurrentPotential(), 1.5f);
	const auto* const Copied = CastChecked<UKRResourceExtractorClipboardSettings>(IKRFactoryClipboardInterface::Execute_CopySettings(Auger));
	EXPECT_EQ(Copied->mTargetPotential, 2.f);
	EXPECT_EQ(Copied->mOverclockingShardDescriptor.Get(), Spring);
}
