/*
 * Lets one player type lines at open windows, and checks both what the server then holds and the
 * words that the player is told. The fixture opens a server and joins Ada, and SpawnAndOpen builds
 * a thing at 800 0 0, walks her up to it and opens it. Play runs lines and returns false when one
 * of them is refused. LastPrinted reads only the newest line of the transcript, so a check of it
 * belongs straight after the Play that it is about. Buildings and items are put into the server's
 * world, so many scenes first wait until the client has heard of them.
 */
#include "Belts.h"
#include "Buildables/KRBuildableCalendar.h"
#include "Buildables/KRBuildableCheatFluidSink.h"
#include "Buildables/KRBuildableCheatFluidSpawner.h"
#include "Buildables/KRBuildableCheatItemSpawner.h"
#include "Buildables/KRBuildableGeneratorFuel.h"
#include "Buildables/KRBuildableLightSource.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildablePipeHyperJunction.h"
#include "Buildables/KRBuildablePipeReservoir.h"
#include "Buildables/KRBuildablePipelinePump.h"
#include "Buildables/KRBuildablePriorityPowerSwitch.h"
#include "Buildables/KRBuildableResourceExtractorBase.h"
#include "Buildables/KRBuildableResourceSinkShop.h"
#include "Buildables/KRBuildableSplitterSmart.h"
#include "Buildables/KRBuildableStorage.h"
#include "Character/KRCharacterPlayer.h"
#include "Character/KRHealthComponent.h"
#include "FindActor.h"
#include "Hub.h"
#include "Inventory/KRCentralStorageSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "KRGameRulesSubsystem.h"
#include "Lightweights.h"
#include "Machines.h"
#include "Net/NetSocket.h"
#include "Pipes.h"
#include "Pipes/KRFluidBox.h"
#include "PlayFixture.h"
#include "Player/KRPlayerController.h"
#include "PlayerReports.h"
#include "PowerGrid.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRUnlockSubsystem.h"
#include "Resources/KROverflowDescriptor.h"
#include "Resources/KRResourceNode.h"
#include "SetValue.h"
#include "TimerManager.h"
#include "World/KRTimeSubsystem.h"

#include <gmock/gmock.h>

// What a player can choose in a window, and what he is told when he cannot.

namespace
{
	using testing::HasSubstr;

	/** One player with empty hands at the meadow. Only the tutorial is completed. */
	class Windows : public FPlayFixture
	{
	public:
		Windows()
		{
			Server = &Open(TEXT("?startloc=Meadow"));
			Join(TEXT("Ada"));
		}

		// This is the body in the server's world. What is changed in it still has to reach the
		// client before a typed line can use it.
		AKRCharacterPlayer& Body() const { return *CastChecked<AKRCharacterPlayer>((*Server)->GetFirstPlayerController()->GetPawn()); }
		// The last argument lets AddStack take a part when not everything fits, so a test can fill
		// the inventory by giving far too much.
		void Give(const TCHAR* Item, int32 Num) const { Body().GetInventory()->AddStack(FInventoryStack(Num, LoadContentClass(Item)), true); }
		// Last must not be called on an empty array. A test may also expect the empty text, to
		// show that nothing has been printed.
		std::string LastPrinted() const { return Transcript.IsEmpty() ? "" : TCHAR_TO_UTF8(*Transcript.Last()); }

		/** Builds a thing in front of the player, and lets him open its window. */
		template<class T> T* SpawnAndOpen(const TCHAR* Class, const TCHAR* Name)
		{
			T* const Thing = SpawnBuilding<T>(*Server, Class, FVector(800, 0, 0));
			// A fatal assertion of GoogleTest needs a function that returns void, so a failed walk
			// is only noted here, and the thing is returned all the same.
			EXPECT_TRUE(Play({ TEXT("walk to 0 0"), FString(TEXT("walk to ")) + Name, TEXT("open") }));
			return Thing;
		}
	};
}

TEST_F(Windows, APlayerIsToldWhatThereIsWhatItCostsAndWhatKeepsItFromHim)
{
	ASSERT_TRUE(Play({ TEXT("offers") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Nothing is open, and the build gun is not out."));
	EXPECT_FALSE(Play({ TEXT("scan for Pitchblende") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("does not know it before the milestone 'Outfitter'. It finds: nothing yet."));

	EXPECT_FALSE(Play({ TEXT("choose Trestle") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("'Haulage' unlocks it."));

	SpawnAndOpen<AKRBuildable>(TEXT("Tutorial/Build_HubTerminal"), TEXT("HUB Terminal"));
	ASSERT_TRUE(Play({ TEXT("offers") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Haulage: 10 Clay, 20 Tin Plate. Unlocks: "));
	EXPECT_THAT(LastPrinted(), testing::Not(HasSubstr("Salvage")));
	EXPECT_FALSE(Play({ TEXT("pay Salvage") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Tier 2 is locked until the phase 'Moorings'."));
	EXPECT_FALSE(Play({ TEXT("pay Castle") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("There is no such thing"));

	// The milestone costs 20 plates and 10 Clay. Of the 50 plates only 20 are paid, and they stay
	// paid although the line fails, so that only the Clay is missing afterwards.
	Give(TEXT("Items/Desc_TinPlate"), 50);
	ASSERT_TRUE(Play({ TEXT("wait until carrying 50 Tin Plate") }));
	EXPECT_FALSE(Play({ TEXT("pay Haulage") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Paid so far: 20 Tin Plate. Still missing: 10 Clay."));
	Give(TEXT("Items/Desc_Clay"), 100);
	ASSERT_TRUE(Play({ TEXT("wait until carrying 100 Clay"), TEXT("pay Haulage") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Unlocked: "));
	EXPECT_FALSE(Play({ TEXT("pay Haulage") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The players have it already."));
	// The ship has just left with the milestone before. This line pays, but cannot launch, so it
	// counts as refused, and the same line launches later without a second payment.
	EXPECT_FALSE(Play({ TEXT("pay Groundwork") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("the ship is away for another"));
	ASSERT_TRUE(Play({ TEXT("offers") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Groundwork: It is paid. 'pay Groundwork' launches it when the ship is here."));
	EXPECT_TRUE(Play({ TEXT("wait until ship is back"), TEXT("pay Groundwork") })) << "It was paid before.";

	// Choosing a part takes out the build gun, so 'offers' now lists what can be built and no
	// longer what the terminal has.
	ASSERT_TRUE(Play({ TEXT("close"), TEXT("choose Clay Slab"), TEXT("offers") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Clay Slab: "));
	EXPECT_THAT(LastPrinted(), HasSubstr("\nSmelter: 20 Clay. Melts ore and casts it.\n"));
	EXPECT_TRUE(Play({ TEXT("open"), TEXT("close"), TEXT("press X"), TEXT("wait 0.5"), TEXT("open") })) << "He first puts the build gun away.";
}

TEST_F(Windows, APlayerIsToldWhatKeepsAMachineFromItsWork)
{
	struct FCase
	{
		const TCHAR *Class, *Name, *OnTheBelt;
		const char* Told;
	};
	// Clay is nothing that the smelter takes for its recipe, so it stays on the belt. Tin Ore
	// would go in, and waits only because the smelter is full. The other two get a fuel or an item
	// that they do not accept.
	const FCase Cases[] = {
		{ TEXT("Machines/Build_Smelter"), TEXT("Smelter"), TEXT("Items/Desc_Clay"),
			"It waits. It makes Tin Plate. Its clock speed is 100 %. Clay waits at the belt input at 600 0 100." },
		{ TEXT("Machines/Build_Smelter"), TEXT("Smelter"), TEXT("Items/Desc_TinOre"),
			"It is on standby. It makes Tin Plate. Its clock speed is 100 %. Tin Ore waits at the belt input at 600 0 100." },
		{ TEXT("Generators/Build_PeatStove"), TEXT("Peat Stove"), TEXT("Generators/Desc_Lignite"), "Lignite waits at the belt input at 600 0 100." },
		{ TEXT("Progression/Build_Grinder"), TEXT("Grinder"), TEXT("Generators/Desc_Lignite"), "Lignite waits at the belt input at 600 -100 100." },
	};
	UClass* const Recipe = UnlockMachineRecipe(*Server, TEXT("Recipe_CastTinPlate"));
	for (const FCase& Case : Cases)
	{
		auto* const Machine = SpawnBuilding<AKRBuildableFactory>(*Server, Case.Class, FVector(800, 0, 0));
		GivePower(Machine);
		UClass* const Item = LoadContentClass(Case.OnTheBelt);
		if (auto* const Smelter = Cast<AKRBuildableManufacturer>(Machine))
		{
			Smelter->SetRecipe(Recipe);
			// With Tin Ore, this fills the input. With Clay, nothing goes in and the input stays
			// empty.
			Smelter->GetInputInventory()->AddStack(FInventoryStack(1000, Item), true); // as much as it takes
			// The full smelter is paused, or it would melt its ore and make room for what waits on
			// the belt. The empty one is not, which gives 'It waits' for Clay and 'It is on
			// standby' for Tin Ore.
			Smelter->SetIsProductionPaused(!Smelter->GetInputInventory()->IsEmpty());
		}
		auto* const Crate = SpawnBuilding<AKRBuildableCheatItemSpawner>(*Server, TEXT("Creative/Build_ItemSpawner"), FVector(0, 900, 0));
		Crate->SetItemDescriptor(Item);
		const FVector End = GetInput(Machine)->GetComponentLocation();
		// The belt starts 300 before the input and not at the crate, which stands aside at 0 900.
		// The crate feeds it because their connections are joined, not because they touch.
		AKRBuildable* const Belt = SpawnBeltRun(*Server, FastBelt, End - FVector(300, 0, 0), { 300.f }, GetOutput(Crate), GetInput(Machine))[0];
		// By way of 800 -600, he comes from the side and not along the belt. The three seconds let
		// an item reach the end of the belt.
		ASSERT_TRUE(Play({ TEXT("walk to 800 -600"), FString(TEXT("walk to ")) + Case.Name, TEXT("open"), TEXT("wait 3"), TEXT("contents"), TEXT("close") }));
		EXPECT_THAT(LastPrinted(), HasSubstr(Case.Told));
		for (AKRBuildable* const Each : { Belt, static_cast<AKRBuildable*>(Crate), static_cast<AKRBuildable*>(Machine) })
		{
			Each->Destroy();
		}
		// The next case builds at the same place, so the client gets time to see that these are
		// gone.
		Advance(0.5);
	}
}

TEST_F(Windows, APlayerIsToldWhatAMineAGeneratorOrAPortalLacks)
{
	struct FCase
	{
		const TCHAR *Class, *Name, *Node;
		const char* Told;
	};
	const FCase Cases[] = {
		{ TEXT("Extraction/Build_Auger"), TEXT("Auger"), TEXT("ClayNode_Finite"), "It waits. Nothing is left of its deposit." },
		{ TEXT("Extraction/Build_VentTap"), TEXT("Vent Tap"), TEXT("GasVent_Pure"), "Nothing comes out of its vent until a machine works on the core" },
		{ TEXT("Generators/Build_OilBoiler"), TEXT("Oil Boiler"), nullptr, "It waits. It has no Water." },
		{ TEXT("Travel/Build_MistGate"), TEXT("Mist Gate"), nullptr, "It waits. It is not linked with another portal." },
	};
	for (const FCase& Case : Cases)
	{
		auto* const Machine = SpawnBuilding<AKRBuildableFactory>(*Server, Case.Class, FVector(800, 0, 0),
			[&](AKRBuildableFactory& New)
			{
				if (auto* const Mine = Cast<AKRBuildableResourceExtractorBase>(&New))
				{
					AKRResourceNode* const Node = FindActor<AKRResourceNode>(*Server, Case.Node);
					// Takes so much that nothing is left in the finite node, which is what the
					// auger has to tell.
					Node->ExtractResource(10000);
					Mine->SetExtractableResource(Node);
				}
			});
		if (auto* const Boiler = Cast<AKRBuildableGeneratorFuel>(Machine))
		{
			// The boiler gets fuel, so that the water is the only thing it lacks.
			Boiler->GetFuelInventory()->AddStack(FInventoryStack(1000, LoadContentClass(TEXT("Generators/Desc_LampOil"))));
		}
		// Machines that need power get it. Otherwise, the lack of power could be told in place of
		// the reason that the case is about.
		if (Machine->RunsOnPower())
		{
			GivePower(Machine);
		}
		ASSERT_TRUE(Play({ TEXT("walk to 0 0"), FString(TEXT("walk to ")) + Case.Name, TEXT("open"), TEXT("wait 1"), TEXT("contents"), TEXT("close") }));
		EXPECT_THAT(LastPrinted(), HasSubstr(Case.Told));
		Machine->Destroy();
		Advance(0.5);
	}
}

TEST_F(Windows, AMilestoneIsLaunchedInWhateverOrderAndHoweverSlowlyTheCallsArrive)
{
	// 500 of each are meant to last for all the milestones below, as nothing is given in between.
	for (const TCHAR* const Item : { TEXT("Items/Desc_TinPlate"), TEXT("Items/Desc_Clay") })
	{
		Give(Item, 500);
	}
	SpawnAndOpen<AKRBuildable>(TEXT("Tutorial/Build_HubTerminal"), TEXT("HUB Terminal"));
	// Each launch sends the ship away, so the line that pays for the next milestone has to wait
	// until it is back.
	for (const TCHAR* const Milestone : { TEXT("Haulage"), TEXT("Groundwork"), TEXT("Surveying"), TEXT("Paintwork"), TEXT("Homestead") })
	{
		EXPECT_TRUE(Play({ TEXT("wait until ship is back"), FString(TEXT("pay ")) + Milestone }, 0.1f));
	}
}

TEST_F(Windows, StopEndsALineThatWaitsAndDropsTheOthers)
{
	FPilot& Pilot = Players.front().Pilot;
	Pilot.Type(TEXT("wait until carrying 5 Clay"));
	Pilot.Type(TEXT("inventory"));
	// Gives the first line time to begin, so that 'stop' finds one line that waits and one behind
	// it. The Clay never comes, so the first line cannot end by itself.
	Advance(0.1);
	Pilot.Tick(0.1);
	Pilot.Type(TEXT("stop"));
	EXPECT_TRUE(Pilot.IsIdle());
	EXPECT_EQ(LastPrinted(), "Ada: 'wait until carrying 5 Clay' is stopped. Lines dropped behind it: 1.");

	Pilot.Type(TEXT("wait 9"));
	Pilot.Type(TEXT("quit"));
	Pilot.Tick(0.1);
	Pilot.Type(TEXT("stop"));
	// 'stop' ends 'wait 9' but keeps the 'quit' behind it, so the pilot still has something to do.
	EXPECT_FALSE(Pilot.IsIdle()) << "Who has piped a 'quit' behind his lines wants the client to end.";
}

TEST_F(Windows, APlayerIsToldHowLongTheWorkAtABenchTakesAndStopsIt)
{
	UClass* const Hammered = LoadContentClass(TEXT("Inventory/Recipe_HammeredPlate"));
	// Only the tutorial is completed, so the test makes the recipe available itself.
	AKRRecipeManager::Get(Server->Get())->AddAvailableRecipe(Hammered);
	Give(TEXT("Items/Desc_TinOre"), 60);
	SpawnAndOpen<AKRBuildable>(TEXT("Inventory/Build_HandBench"), TEXT("Hand Bench"));
	FPilot& Pilot = Players.front().Pilot;
	Pilot.Type(TEXT("craft 40 Tin Plate"));
	Pilot.Tick(DefaultStep);
	// 100 seconds for 40 plates make 2.5 seconds for each.
	EXPECT_EQ(LastPrinted(), "Ada: It takes 100 seconds; 'stop' ends it.");
	// After 12 seconds, 4 plates are finished, as a fifth would need 12.5. If 'stop' did not end
	// the work, the 30 seconds after it would add more.
	Advance(12.0);
	Pilot.Type(FPilot::StopLine);
	Advance(30.0);
	EXPECT_EQ(CountItems(*Body().GetInventory(), TEXT("Tin Plate")), 4);
}

TEST_F(Windows, APlayerSetsWhatEachKindOfMachineOffers)
{
	const auto* const Shedder = SpawnAndOpen<AKRBuildablePriorityPowerSwitch>(TEXT("Power/Build_LoadShedder"), TEXT("Load Shedder"));
	ASSERT_TRUE(Play({ TEXT("priority 3"), TEXT("name Kilns"), TEXT("close") }));
	EXPECT_EQ(Shedder->GetPriority(), 3);
	EXPECT_EQ(IKRBuildingTagInterface::Execute_GetBuildingTag(Shedder), TEXT("Kilns"));
	SpawnBuilding(*Server, TEXT("Buildables/Build_Depot"), FVector(0, 9000, 0));
	// Each thing is destroyed before the next is built, because SpawnAndOpen uses the same place
	// for all of them. Destroy is not const, hence the cast.
	const_cast<AKRBuildablePriorityPowerSwitch*>(Shedder)->Destroy();

	auto* const Smelter = SpawnAndOpen<AKRBuildableManufacturer>(TEXT("Machines/Build_Smelter"), TEXT("Smelter"));
	ASSERT_TRUE(Play({ TEXT("standby on") }));
	EXPECT_TRUE(Smelter->IsProductionPaused());
	ASSERT_TRUE(Play({ TEXT("standby off"), TEXT("close") }));
	EXPECT_FALSE(Smelter->IsProductionPaused());
	Smelter->Destroy();

	auto* const Sorter = SpawnAndOpen<AKRBuildableSplitterSmart>(TEXT("Conveyors/Build_Sorter"), TEXT("Sorter"));
	EXPECT_FALSE(Play({ TEXT("sort to 7 Clay") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The sorter has the outputs 1 to 3."));
	EXPECT_FALSE(Play({ TEXT("take all") }));
	// A sorter is open, but it has no inventory from which a player could take.
	EXPECT_THAT(LastPrinted(), HasSubstr("Nothing with such an inventory is open."));
	// A rule is added behind those that exist, so 'sort none' first clears the list. Exactly two
	// rules must be left.
	ASSERT_TRUE(Play({ TEXT("sort none"), TEXT("sort to 2 Clay"), TEXT("sort to 3 Tin Ore"), TEXT("close") }));
	ASSERT_EQ(Sorter->GetNumSortRules(), 2);
	// Index 1 is the second rule, 'sort to 3 Tin Ore'. Players count the outputs from 1, so its
	// output is saved as 2.
	EXPECT_EQ(Sorter->GetSortRuleAt(1).OutputIndex, 2);
	// The rules are typed out of the order of their outputs, and two of them share output 2. The
	// sorter must keep them as typed, so Overflow is the second rule, at index 1.
	ASSERT_TRUE(Play({ TEXT("open"), TEXT("sort none"), TEXT("sort to 1 *"), TEXT("sort to 3 Overflow"), TEXT("sort to 2 Any Undefined"),
		TEXT("sort to 2 None"), TEXT("contents"), TEXT("close") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("It sorts to 1 *, to 3 Overflow, to 2 Any Undefined, to 2 None."));
	EXPECT_EQ(Sorter->GetSortRuleAt(1).ItemClass.Get(), UKROverflowDescriptor::StaticClass());
	Sorter->Destroy();

	auto* const Valve = SpawnAndOpen<AKRBuildablePipelinePump>(TEXT("Pipes/Build_Valve"), TEXT("Valve"));
	ASSERT_TRUE(Play({ TEXT("limit flow to 0.5"), TEXT("drain network"), TEXT("contents"), TEXT("close") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("It lets at most 0.50 m³/s flow, towards "));
	EXPECT_FLOAT_EQ(Valve->GetFlowLimit(), 0.5f);
	Valve->Destroy();

	auto* const Lamp = SpawnAndOpen<AKRBuildableLightSource>(TEXT("Power/Build_YardLamp"), TEXT("Yard Lamp"));
	ASSERT_TRUE(Play({ TEXT("light 40 in colour 3"), TEXT("light off"), TEXT("close") }));
	EXPECT_FALSE(Lamp->IsLightEnabled());
	// Colour 3 is slot 2, counted from zero. Switching the lamp off afterwards must not change the
	// colour.
	EXPECT_EQ(Lamp->GetLightControlData().ColorSlotIndex, 2);
	Lamp->Destroy();

	auto* const Fork = SpawnAndOpen<AKRBuildablePipeHyperJunction>(TEXT("Pipes/Build_TubeFork"), TEXT("Tube Fork"));
	ASSERT_TRUE(Play({ TEXT("default exit 2"), TEXT("close") }));
	// Exit 2 is the second connection of the fork, at index 1.
	EXPECT_TRUE(Fork->GetConnectionInfoList()[1].bDefaultRoute);
	Fork->Destroy();

	auto* const Crate = SpawnAndOpen<AKRBuildableCheatItemSpawner>(TEXT("Creative/Build_ItemSpawner"), TEXT("Endless Crate"));
	ASSERT_TRUE(Play({ TEXT("supply 60 Tin Ore") }));
	EXPECT_EQ(Crate->GetItemDescriptor().Get(), LoadContentClass(TEXT("Items/Desc_TinOre")));
	Crate->Destroy();

	auto* const Cask = SpawnAndOpen<AKRBuildableCheatFluidSpawner>(TEXT("Creative/Build_FluidSpawner"), TEXT("Endless Cask"));
	ASSERT_TRUE(Play({ TEXT("supply 2 Lamp Oil"), TEXT("pressure 12"), TEXT("flow off"), TEXT("close") }));
	EXPECT_EQ(Cask->GetResourceType().Get(), LoadContentClass(TEXT("Generators/Desc_LampOil")));
	EXPECT_EQ(Cask->GetPressure(), 12.f);
	EXPECT_FALSE(Cask->IsEnabled());
	Cask->Destroy();

	const auto* const Drain = SpawnAndOpen<AKRBuildableCheatFluidSink>(TEXT("Creative/Build_FluidSink"), TEXT("Bottomless Cask"));
	ASSERT_TRUE(Play({ TEXT("swallow 3 above 0.5"), TEXT("pressure 2"), TEXT("flow off") }));
	EXPECT_EQ(Drain->GetSinkRate(), 3.f);
	EXPECT_EQ(Drain->GetMinimumContent(), 0.5f);
	EXPECT_EQ(Drain->GetMinimumPressure(), 2.f);
	EXPECT_FALSE(Drain->IsEnabled());
	// The drain is still open, but a priority is nothing that it has.
	EXPECT_FALSE(Play({ TEXT("priority 2") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Nothing that has this setting is open."));
}

TEST_F(Windows, AMachineIsFasterAndYieldsMoreAsFarAsItsShardsAllow)
{
	AKRSchematicManager::Get(Server->Get())->UnlockAllSchematicsOfType(ESchematicType::EST_Milestone, false);
	Give(TEXT("Machines/Desc_QuickSpring"), 1);
	Give(TEXT("Machines/Desc_EchoStone"), 2);
	const auto* const Smelter = SpawnAndOpen<AKRBuildableManufacturer>(TEXT("Machines/Build_Smelter"), TEXT("Smelter"));
	EXPECT_FALSE(Play({ TEXT("clock 0") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The machine works at 1 % or more"));
	// Without a shard, 100 % is the limit, so 120 is refused here and accepted below, once the
	// Quick Spring is in.
	EXPECT_FALSE(Play({ TEXT("clock 120") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("With the shards in it, the machine reaches 100 %."));
	// The order matters: each shard has to be in the machine before the value that needs it is
	// set.
	EXPECT_TRUE(Play({ TEXT("insert Quick Spring"), TEXT("clock 120"), TEXT("insert Echo Stone"), TEXT("yield 125") }));
	EXPECT_FLOAT_EQ(Smelter->GetPendingPotential(), 1.2f);
	EXPECT_FLOAT_EQ(Smelter->GetPendingProductionBoost(), 1.25f);
	// The Echo Stone in the machine allows up to 150 %. So 125 was accepted, and 175 is refused.
	EXPECT_FALSE(Play({ TEXT("yield 175") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("reaches 150 %."));
	EXPECT_TRUE(Play({ TEXT("extract Quick Spring"), TEXT("extract Echo Stone") }));
	// What was set above the limit cannot stay without the shards: extracting them takes clock and
	// yield from 120 % and 125 % back to 100 %.
	EXPECT_FLOAT_EQ(Smelter->GetPendingPotential(), 1.f);
	EXPECT_FLOAT_EQ(Smelter->GetPendingProductionBoost(), 1.f);
}

TEST_F(Windows, AMachineThatGetsANewRecipeTellsWhereItsItemsAreAndWorksByItself)
{
	AKRSchematicManager::Get(Server->Get())->UnlockAllSchematicsOfType(ESchematicType::EST_Milestone, false);
	auto* const Bench = SpawnAndOpen<AKRBuildableManufacturer>(TEXT("Machines/Build_TinkerBench"), TEXT("Tinker Bench"));
	EXPECT_FALSE(Play({ TEXT("craft 4 Tin Can") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The open machine works by itself when it has power."));
	ASSERT_TRUE(Play({ TEXT("make Tin Can") }));
	// These plates belong to the old recipe, so the machine has to give them back when it gets the
	// new one.
	Bench->GetInputInventory()->AddStack(FInventoryStack(4, LoadContentClass(TEXT("Items/Desc_TinPlate"))));
	// Fills the player's whole inventory with Clay, so that the plates find no room in it and must
	// go into a crate.
	Give(TEXT("Items/Desc_Clay"), 100000);
	ASSERT_TRUE(Play({ TEXT("wait 0.5"), TEXT("make Mallet") }));
	// Searches the whole transcript, as other lines may follow this one.
	EXPECT_TRUE(Transcript.ContainsByPredicate([](const FString& Each) { return Each.Contains(TEXT("The rest is in a crate beside him.")); }));
}

TEST_F(Windows, AFluidIsMeasuredInCubicMetres)
{
	UClass* const Water = LoadContentClass(TEXT("Items/Desc_Water"));
	auto* const Cistern = SpawnAndOpen<AKRBuildablePipeReservoir>(TEXT("Pipes/Build_Cistern"), TEXT("Cistern"));
	ASSERT_TRUE(Play({ TEXT("contents") }));
	EXPECT_EQ(LastPrinted(), "Ada: Cistern holds nothing. Nothing is joined to the pipe port at 600 0 0, the pipe port at 1000 0 0.");
	// Connection 0 is the port at 600 0 0. It is joined from here on, so only the port at 1000 0 0
	// is still listed below.
	LinkByPipe(SpawnFluidSource(*Server, FVector(800, 3000, 0), Water), Cistern->GetPipeConnections()[0]);
	EXPECT_TRUE(AdvanceUntil([&] { return Cistern->GetFluidBox()->Content > 20.f; }));
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("contents") }));
	// The cistern goes on filling, so the amount is left open. MatchesRegex must still match the
	// line from end to end.
	EXPECT_THAT(LastPrinted(), testing::MatchesRegex("Ada: Cistern holds [0-9]+ m³ Water. Nothing is joined to the pipe port at 1000 0 0."));
	// Amounts of fluids are in litres, and 1000 litres make a cubic metre: 50650 become 50.65.
	EXPECT_EQ(DescribeAmounts({ FItemAmount(Water, 50650) }), TEXT("50.65 m³ Water"));
}

TEST_F(Windows, ARuleOfTheSessionReachesTheServer)
{
	ASSERT_TRUE(Play({ TEXT("set rule 1 No Build Cost"), TEXT("set rule 1 No Unlock Cost"), TEXT("wait 1"), TEXT("rules") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("No Build Cost: True. Building costs nothing."));
	// The lines were typed at the client, while this inventory and the subsystem below are the
	// server's, so both rules must have crossed over.
	EXPECT_TRUE(Body().GetInventory()->GetNoBuildCost());
	EXPECT_TRUE(AKRGameRulesSubsystem::Get(Server->Get())->GetNoUnlockCost());
	EXPECT_FALSE(Play({ TEXT("set rule 1 Free Beer") }));
}

TEST_F(Windows, WhereUnlocksAreFreeAPlayerGetsEachPurchaseOnceAndStillPaysForThePhase)
{
	AKRSchematicManager::Get(Server->Get())->UnlockAllSchematicsOfType(ESchematicType::EST_Milestone, false);
	SpawnBuilding(*Server, TEXT("Progression/Build_SkyHoist"), FVector(0, -1800, 0));
	const auto* const Kiosk = SpawnAndOpen<AKRBuildableResourceSinkShop>(TEXT("Progression/Build_Kiosk"), TEXT("Kiosk"));
	// Acts as another player at the same kiosk, whose goods appear in the shared inventory while
	// the first purchase is under way. The pilot must not take them for its own purchase.
	const auto BuyAsFriend = [&] { Kiosk->GetShopInventory()->AddStack(FInventoryStack(1, LoadContentClass(TEXT("Items/Desc_Clay")))); };
	FTimerHandle Timer;
	(*Server)->GetTimerManager().SetTimer(Timer, FTimerDelegate::CreateLambda(BuyAsFriend), 1.f, false);
	// The timer fires after one second, when this line has been refused for want of coupons but
	// may still be waiting for goods.
	EXPECT_FALSE(Play({ TEXT("buy Bundle of Plates") })) << "He has no coupons.";

	ASSERT_TRUE(Play({ TEXT("set rule 1 No Unlock Cost"), TEXT("wait 1"), TEXT("buy Bundle of Plates") }));
	EXPECT_EQ(CountItems(*Kiosk->GetShopInventory(), TEXT("Tin Plate")), 50);
	AKRUnlockSubsystem::Get(Server->Get())->NetUpdateFrequency = 1.f; // The client receives the badge before its checkmark.
	EXPECT_TRUE(Play({ TEXT("buy Tin Badge"), TEXT("buy Deep Pockets") })) << "They put nothing into the kiosk.";
	// Free unlocks do not make a purchase repeatable: what the players have already is refused.
	EXPECT_FALSE(Play({ TEXT("buy Tin Badge") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("have it already."));
	ASSERT_TRUE(Play({ TEXT("close"), TEXT("walk to 500 0"), TEXT("walk to Sky Hoist"), TEXT("open"), TEXT("offers") }));
	// The rule frees unlocks, not the phase, so the hoist still asks for its items.
	EXPECT_THAT(LastPrinted(), HasSubstr("Tin Plate"));
}

TEST_F(Windows, APlayerReadsASignAndWalksOnOnceHeHasLeftThePauseMenu)
{
	SpawnAndOpen<AKRBuildable>(TEXT("Signs/Build_NoticeBoard"), TEXT("Notice Board"));
	ASSERT_TRUE(Play({ TEXT("write Heading To the Sunrise"), TEXT("wait 1"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Heading: To the Sunrise"));
	// 'close' leaves the sign, but Escape then brings up the pause menu, which stops the walk just
	// as an open window does.
	EXPECT_FALSE(Play({ TEXT("close"), TEXT("press Escape"), TEXT("wait 0.5"), TEXT("walk to 0 0") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("'close' closes it."));
	EXPECT_TRUE(Play({ TEXT("close"), TEXT("walk to 0 0") }));
}

TEST_F(Windows, APlayerFindsAWreckAndLearnsWhatOpensIt)
{
	// Nothing is spawned here: the wreck belongs to the map, and the player is only moved near it.
	Body().TeleportTo(FVector(-41600, 2000, 100), FRotator::ZeroRotator);
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("walk to Courier Wreck"), TEXT("open"), TEXT("contents") }));
	EXPECT_EQ(LastPrinted(), "Ada: Courier Wreck holds nothing.");
	EXPECT_FALSE(Play({ TEXT("unseal") }));
	// The pod has no power, so 'unseal' is refused, and the refusal names both what is needed and
	// that it is missing.
	EXPECT_THAT(LastPrinted(), HasSubstr("The reward: 20 MW of power, which the pod does not get"));
}

TEST_F(Windows, ALampDeskSetsTheLampsBehindIt)
{
	auto* const Lamp = SpawnBuilding<AKRBuildableLightSource>(*Server, TEXT("Power/Build_YardLamp"), FVector(800, 2000, 0));
	AKRBuildable* const Desk = SpawnAndOpen<AKRBuildable>(TEXT("Power/Build_LampDesk"), TEXT("Lamp Desk"));
	// The desk reaches only lamps behind its downstream connection, so the lamp has to be wired to
	// that one.
	Wire(FindComponent<UKRPowerConnectionComponent>(Desk, TEXT("DownstreamConnection")), GetSocket(Lamp));
	Advance(0.5);
	ASSERT_TRUE(Play({ TEXT("light 40 in colour 3"), TEXT("wait 0.5") }));
	EXPECT_TRUE(Lamp->IsLightEnabled());
	EXPECT_EQ(Lamp->GetLightControlData().ColorSlotIndex, 2);
	// Mixing changes the colour slot itself, and not the lamp. The lamp uses colour 3, so it turns
	// blue: 0 0 100 percent are 0 0 1.
	ASSERT_TRUE(Play({ TEXT("mix colour 3 of 0 0 100") }));
	EXPECT_FALSE(Play({ TEXT("mix colour 3 of 100 0 900") })) << "It would outshine everything.";
	// Still blue, which also shows that the refused mixture has changed nothing.
	EXPECT_EQ(Lamp->GetCurrentLightColor(), FLinearColor::Blue);
	ASSERT_TRUE(Play({ TEXT("light off"), TEXT("wait 0.5") }));
	EXPECT_FALSE(Lamp->IsLightEnabled());
}

TEST_F(Windows, ALampKeepsItsOwnColourWhenItIsSwitchedAtTheDesk)
{
	auto* const Lamp = SpawnBuilding<AKRBuildableLightSource>(*Server, TEXT("Power/Build_YardLamp"), FVector(800, 2000, 0));
	// The lamp gets values of its own before it is wired. Switching at the desk may change whether
	// it shines, but none of these.
	const FLightSourceControlData Dim = { .ColorSlotIndex = 3, .Intensity = 0.2f, .IsTimeOfDayAware = true };
	Lamp->SetLightControlData(Dim);
	AKRBuildable* const Desk = SpawnAndOpen<AKRBuildable>(TEXT("Power/Build_LampDesk"), TEXT("Lamp Desk"));
	Wire(FindComponent<UKRPowerConnectionComponent>(Desk, TEXT("DownstreamConnection")), GetSocket(Lamp));
	Advance(0.5);
	// Tries both directions, since switching on could overwrite the lamp's own values just as well
	// as switching off.
	for (const bool bIsOn : { true, false })
	{
		ASSERT_TRUE(Play({ bIsOn ? TEXT("light on") : TEXT("light off"), TEXT("wait 0.5") }));
		EXPECT_EQ(Lamp->IsLightEnabled(), bIsOn);
		EXPECT_TRUE(Lamp->GetLightControlData().Equals(Dim));
	}
}

TEST_F(Windows, APlayerSplitsDropsAndFetchesItems)
{
	constexpr double LowCeiling = 245.0;
	// The slab hangs over the player's head. What he drops must still come to lie on the ground
	// below it, at height 0.
	BuildLightweight(*Server, TEXT("Slab"), FVector(Body().GetActorLocation().X, Body().GetActorLocation().Y, LowCeiling));
	Give(TEXT("Items/Desc_Clay"), 10);
	// Splitting makes stacks of 6 and 4 out of 10. Dropping then takes the one of 6, and 4 are
	// left.
	ASSERT_TRUE(Play({ TEXT("wait until carrying 10 Clay"), TEXT("split 4 Clay"), TEXT("drop Clay"), TEXT("inventory") }));
	EXPECT_EQ(LastPrinted(), "Ada: Inventory: 4 Clay. Arms: nothing.");
	// Looks in the client's world, since that is where a player would see the item hanging in the
	// air or jumping.
	EXPECT_NEAR(FindActor<AKRItemPickup_Spawnable>(Players.front().World)->GetActorLocation().Z, 0.0, 1.0) << "He sees at once that it lies on the ground.";
	ASSERT_TRUE(Play({ TEXT("walk to Clay"), TEXT("press E"), TEXT("wait until carrying 10 Clay") }));

	AKRCentralStorageSubsystem* const Store = AKRCentralStorageSubsystem::Get(Server->Get());
	UClass* const Clay = LoadContentClass(TEXT("Items/Desc_Clay"));
	const auto Upload = [&]
	{ return Store->UploadItemFromInventoryToCentralStorage(Body().GetInventory(), Body().GetInventory()->GetRelevantStackIndexes({ Clay })[0], Clay); };
	// Each call uploads one Clay: 3 go to the storage, and 7 of the 10 stay with the player.
	for (int32 Count = 0; Count < 3; ++Count)
	{
		EXPECT_TRUE(Upload());
	}
	Advance(1.0);
	// 7 and 2 make 9. A single Clay is left in the storage, so fetching 2 again is refused.
	EXPECT_TRUE(Play({ TEXT("fetch 2 Clay"), TEXT("wait until carrying 9 Clay") }));
	EXPECT_FALSE(Play({ TEXT("fetch 2 Clay") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The central storage does not hold so many."));

	Give(TEXT("Items/Desc_Clay"), 1000);
	// Uploads until the storage takes no more. Some Clay must be left with the player at the end,
	// as Upload looks up the first stack of it.
	while (Upload())
	{
	}
	auto* const Uplink = SpawnAndOpen<AKRBuildableStorage>(TEXT("Inventory/Build_Uplink"), TEXT("Uplink"));
	// The storage is full of Clay, so this one cannot leave the uplink, and the window has to tell
	// why.
	Uplink->GetStorageInventory()->AddStack(FInventoryStack(1, Clay));
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Uplink holds 1 Clay. The central storage has no room for more of it."));
}

TEST_F(Windows, APlayerUploadsItemsFromTheSlotsThatARewardUnlocks)
{
	UKRInventoryComponent* const Slots = Body().GetUploadInventory();
	// Takes the slots for uploads away, so that the refusal can be seen before the reward brings
	// them.
	Slots->SetDefaultSize(0);
	Slots->MarkInventoryContentsDirty();
	Give(TEXT("Items/Desc_TinPlate"), 30);
	Give(TEXT("Items/Desc_Clay"), 5);
	ASSERT_TRUE(Play({ TEXT("wait until carrying 30 Tin Plate") }));
	EXPECT_FALSE(Play({ TEXT("upload 20 Tin Plate") }, 0.5f));
	EXPECT_THAT(LastPrinted(), HasSubstr("The player has no slot for uploads yet."));

	AKRSchematicManager::Get(Server->Get())->GiveAccessToSchematic(LoadContentClass(TEXT("Progression/Reward_FirstToken")), nullptr, false, true);
	ASSERT_TRUE(Play({ TEXT("upload 20 Tin Plate"), TEXT("upload 3 Clay"), TEXT("inventory") }));
	// 20 of 30 plates and 3 of 5 Clay have moved to the slots, so 10 and 2 are left.
	EXPECT_EQ(LastPrinted(), "Ada: Inventory: 2 Clay, 10 Tin Plate. Arms: nothing. Waiting for upload: 3 Clay, 20 Tin Plate.");
	Give(TEXT("Items/Desc_TorchReed"), 1);
	// The Clay and the plates take up the slots, so the reed finds no room. Of the plates, only a
	// stack of 10 is left, so 11 are refused.
	const std::pair<const TCHAR*, const char*> Refused[] = {
		{ TEXT("upload 1 Torch Reed"), "There is no room for it beside 3 Clay, " },
		{ TEXT("upload 11 Tin Plate"), "No stack holds so many. Inventory: 2 Clay, 10 Tin Plate, 1 Torch Reed." },
	};
	for (const auto& [Line, Reason] : Refused)
	{
		EXPECT_FALSE(Play({ Line }, 0.5f));
		EXPECT_THAT(LastPrinted(), HasSubstr(Reason));
	}

	// Uploading takes its time. After this, nothing may wait any longer, and the storage holds all
	// 23 items.
	Advance(50.0);
	ASSERT_TRUE(Play({ TEXT("inventory") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Arms: nothing. The central storage holds 3 Clay, 20 Tin Plate."));
	ASSERT_TRUE(Play({ TEXT("fetch 20 Tin Plate"), TEXT("fetch 3 Clay"), TEXT("inventory") }));
	// Everything is back: 2 and 3 Clay make 5, 10 and 20 plates make 30. Nothing was lost or
	// doubled on the way.
	EXPECT_EQ(LastPrinted(), "Ada: Inventory: 5 Clay, 30 Tin Plate, 1 Torch Reed. Arms: nothing.");
	// With a limit of 0, the storage accepts nothing more, so the Clay stays in its slot and the
	// inventory tells the reason.
	SetValue(AKRCentralStorageSubsystem::Get(Server->Get()), TEXT("mItemStackLimit"), 0);
	ASSERT_TRUE(Play({ TEXT("wait 2"), TEXT("upload 1 Clay"), TEXT("inventory") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Waiting for upload: 1 Clay. The central storage has no room for more of it."));
}

TEST_F(Windows, APlayerTakesOnlyWhatTheOpenDaysOfACalendarHold)
{
	AKRBuildableCalendar& Calendar = *SpawnAndOpen<AKRBuildableCalendar>(TEXT("Seasons/Build_Calendar"), TEXT("Midwinter Calendar"));
	EXPECT_FALSE(Play({ TEXT("take all") }, 0.5f));
	EXPECT_THAT(LastPrinted(), HasSubstr("No day that is open holds anything of it."));
	// One open day is enough for 'take all' to succeed. The second try shows that the day is empty
	// then, and that the closed days were left alone.
	Calendar.OpenSlot(1);
	ASSERT_TRUE(Play({ TEXT("wait 0.5"), TEXT("take all") }));
	EXPECT_FALSE(Play({ TEXT("take all") }, 0.5f));
	EXPECT_THAT(LastPrinted(), HasSubstr("No day that is open holds anything of it."));
}

TEST_F(Windows, APlayerPlantsAReedAndHarvestsItAfterARestart)
{
	Give(TEXT("Items/Desc_TorchReed"), 1);
	ASSERT_TRUE(Play({ TEXT("wait until carrying 1 Torch Reed"), TEXT("plant Torch Reed"), TEXT("inventory") }));
	// The reed has left the inventory, so it has gone into the ground.
	EXPECT_EQ(LastPrinted(), "Ada: Inventory: nothing. Arms: nothing.");
	EXPECT_FALSE(Play({ TEXT("plant Clay") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("That does not grow, but these do: Torch Reed"));

	CloseWorld(Players.front().World);
	Players.clear();
	Server = &Restart(*Server);
	// Sets the days one after the other and lets some time pass after each, so that the plant can
	// notice both changes.
	for (const int32 Day : { 3, 4 })
	{
		SetValue(AKRTimeOfDaySubsystem::Get(Server->Get()), TEXT("mNumberOfPassedDays"), Day);
		Advance(2.2);
	}
	Join(TEXT("Ada"));
	// One reed was planted and none was left, so all 4 come from the harvest.
	EXPECT_TRUE(Play({ TEXT("walk to Torch Reed"), TEXT("press E"), TEXT("wait until carrying 4 Torch Reed") }));
}

TEST_F(Windows, APlayerInALeadApronCarriesPitchblendeAndLives)
{
	Give(TEXT("Character/Desc_LeadApron"), 1);
	Give(TEXT("Character/Desc_ClayFilter"), 10);
	ASSERT_TRUE(Play({ TEXT("wait until carrying 1 Lead Apron"), TEXT("equip Lead Apron"), TEXT("inventory") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Worn: 1 Lead Apron."));
	Give(TEXT("Items/Desc_Pitchblende"), 50);
	// A minute with the ore does no harm at all in the apron: the health is still full.
	Advance(60.0);
	EXPECT_TRUE(Body().IsAliveAndWell());
	EXPECT_EQ(Body().GetHealthComponent()->GetCurrentHealth(), Body().GetHealthComponent()->GetMaxHealth());

	// The same ore kills within a minute once the apron is off, which proves that the apron was
	// what protected him before.
	ASSERT_TRUE(Play({ TEXT("unequip Lead Apron") }));
	Advance(60.0);
	EXPECT_FALSE(Body().IsAliveAndWell());
}

TEST_F(Windows, APlayerOpensWhatHeHasWalkedUpToAndNotTheThingBesideIt)
{
	BuildHub(*Server);
	const TArray<const TCHAR*> PartsOfHub = { TEXT("HUB Storage"), TEXT("HUB Stove") };
	// These stand side by side, without a gap.
	SpawnBuilding(*Server, TEXT("Machines/Build_Corncrib"), FVector(2400, 8000, 0));
	SpawnBuilding(*Server, TEXT("Machines/Build_Granary"), FVector(3000, 8000, 0));
	SpawnBuilding(*Server, TEXT("Machines/Build_Smelter"), FVector(3400, 8000, 0));
	const TArray<const TCHAR*> Row = { TEXT("Corncrib"), TEXT("Granary"), TEXT("Smelter") };
	// Pairs the things with places to start from, so that he comes to them from several sides. The
	// first pair is spelled out because the type of the list is deduced from it; the braces after
	// it take that type.
	for (const auto& [Things, Start] :
		{ std::pair(PartsOfHub, FVector(500, -5000, 100)), { PartsOfHub, FVector(4000, -5000, 100) }, { PartsOfHub, FVector(4000, 5000, 100) },
			{ Row, FVector(1000, 9000, 100) }, { Row, FVector(2800, 9300, 100) }, { Row, FVector(3200, 6500, 100) }, { Row, FVector(4600, 9400, 100) } })
	{
		for (const TCHAR* const Thing : Things)
		{
			// He goes back to the start before each thing, so that the way never begins at its
			// neighbour.
			Body().TeleportTo(Start, FRotator::ZeroRotator);
			ASSERT_TRUE(Play({ TEXT("wait 0.5"), FString(TEXT("walk to ")) + Thing, TEXT("open"), TEXT("contents"), TEXT("close") }));
			// The name before 'holds' is that of the open window, so a neighbour opened by mistake
			// would show.
			EXPECT_THAT(LastPrinted(), HasSubstr(TCHAR_TO_UTF8(*(Thing + FString(TEXT(" holds")))))) << TCHAR_TO_UTF8(*Start.ToString());
		}
	}
}

TEST_F(Windows, APlayerLearnsWhatStandsInFrontOfAThing)
{
	SpawnBuilding(*Server, TEXT("Machines/Build_Granary"), FVector(3000, 0, 0));
	TArray<FLightweightBuildableInstanceRef> Walls;
	for (const double Yaw : { 0.0, 90.0, 180.0, 270.0 })
	{
		const FRotator Side(0.0, Yaw, 0.0);
		// Four walls enclose the granary, each 400 from its middle. Yaw 0 comes first and lies at
		// X 3400, away from the player, who comes from the origin.
		Walls.Add(BuildLightweight(*Server, TEXT("Wall"), FTransform(Side, FVector(3000, 0, 0) + Side.Vector() * 400.0)));
	}
	EXPECT_FALSE(Play({ TEXT("walk to Granary") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The way is blocked. Clay Wall stands in front of Granary."));
	// 2600 is 3000 less 400, the place of the wall at yaw 180.
	EXPECT_FALSE(Play({ TEXT("walk to 2600 0") })) << "He only gets near that place, which is inside a wall.";
	Walls[0].Remove(); // The one on the far side.
	// The only gap is now on the far side, so he has to walk round the walls to find it.
	EXPECT_TRUE(Play({ TEXT("walk to Granary"), TEXT("open"), TEXT("close") }));

	BuildLightweight(*Server, TEXT("Slab"), FVector(3000, 0, 800));
	// Puts him on top of the slab, right above the granary.
	Body().TeleportTo(FVector(3200, 0, 1000), FRotator::ZeroRotator);
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("walk to Granary") }));
	// The walk itself succeeds, as there is no nearer place to reach, but he is told what lies
	// between.
	EXPECT_EQ(LastPrinted(), "Ada: Clay Slab stands in front of Granary.");
}

TEST_F(Windows, APlayerIsToldThatHeLooksAtAnotherThingThanHeWants)
{
	SpawnBuilding(*Server, TEXT("Machines/Build_Granary"), FVector(800, 0, 0));
	SpawnBuilding(*Server, TEXT("Machines/Build_Smelter"), FVector(1800, 0, 0));
	// Seen from 0 0, the granary at 800 hides the smelter at 1800, as both stand on one line.
	ASSERT_TRUE(Play({ TEXT("walk to 0 0"), TEXT("press X"), TEXT("wait 0.5"), TEXT("look at Granary") }));
	// He looks at what he asked for, so there is nothing to tell.
	EXPECT_EQ(LastPrinted(), "");
	// Looking is not refused when something else is in the way. The line only adds what he really
	// looks at.
	ASSERT_TRUE(Play({ TEXT("look at Smelter") }));
	EXPECT_THAT(LastPrinted(), HasSubstr(" and looks at Granary, at "));
}

TEST_F(Windows, APlayerStaysOffABeltThatHidesWhatHeWalksUpTo)
{
	// The belt runs slantwise from Y 250 to -350 over 4000 along X. Where the player starts, at X
	// -1500, it is at Y 175, and so between him and the pipe at Y 230.
	SpawnBelt(*Server, LoadContentClass(SlowBelt), FVector(-2000, 250, 150), MakeStraightSpline(FVector(4000, -600, 0)));
	SpawnPipe(*Server, FVector(-2000, 230, 50), FVector(2000, 230, 50));
	Body().TeleportTo(FVector(-1500, 0, 100), FRotator::ZeroRotator);
	EXPECT_TRUE(Play({ TEXT("wait 0.5"), TEXT("walk to Tin Pipeline") }));
	// A player who stands on the ground has his middle at about 100, so a height below 110 means
	// that he has not climbed onto the belt at 150.
	EXPECT_LT(Body().GetActorLocation().Z, 110.0);
}

TEST_F(Windows, APlayerOpensWhatHeHasTurnedToWhileTheLineWasSilent)
{
	SpawnBuilding(*Server, TEXT("Machines/Build_Smelter"), FVector(400, -300, 0));
	SpawnBuilding(*Server, TEXT("Machines/Build_Granary"), FVector(400, 300, 0));
	ASSERT_TRUE(Play({ TEXT("look at 400 -300 100"), TEXT("wait 0.5") }));
	// From here on, all packets are lost, so the server does not learn that he turns from the
	// smelter to the granary.
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	ASSERT_TRUE(Play({ TEXT("look at 400 300 100") }));
	Players.front().Pilot.Type(TEXT("open"));
	// Begins to open while the line is still silent. The server would open the smelter if it went
	// by the last view it knew.
	Players.front().Pilot.Tick(DefaultStep);
	// Empty conditions end the loss, so that the new view and the request can get through.
	NetSockets::SetLocalConditions({});
	ASSERT_TRUE(Play({ TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Granary holds"));
}

TEST_F(Windows, APlayerIsToldAtOnceThatABeltHasNoWindow)
{
	SpawnBeltRun(*Server, SlowBelt, FVector(600, 0, 50), { 800.f });
	ASSERT_TRUE(Play({ TEXT("walk to Canvas Belt") }));
	const double Start = (*Server)->GetTimeSeconds();
	EXPECT_FALSE(Play({ TEXT("open") }));
	EXPECT_THAT(LastPrinted(), testing::ContainsRegex("looks at Canvas Belt, at .+\\. That has no window\\."));
	// He must not wait for a window that cannot appear: the refusal has to come within half a
	// second of the world's time.
	EXPECT_LT((*Server)->GetTimeSeconds() - Start, 0.5);
}

TEST_F(Windows, AGeneratorWithoutFuelTellsWhatItBurns)
{
	SpawnAndOpen<AKRBuildable>(TEXT("Tutorial/Build_HubStove"), TEXT("HUB Stove"));
	ASSERT_TRUE(Play({ TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr(" It has no fuel. It burns Alder Logs.")) << "Nobody can make peat yet.";
	// With the milestones, peat can be made, and the same stove then names it as well. It lists
	// only fuels that the players can get.
	AKRSchematicManager::Get(Server->Get())->UnlockAllSchematicsOfType(ESchematicType::EST_Milestone, false);
	ASSERT_TRUE(Play({ TEXT("wait 0.5"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr(" It burns Peat or Alder Logs."));
	Give(TEXT("Generators/Desc_Lignite"), 5);
	// The stove burns no lignite, by whichever line it is put in, and both refusals tell what it
	// does burn.
	for (const TCHAR* const Line : { TEXT("put Lignite"), TEXT("refuel Lignite") })
	{
		EXPECT_FALSE(Play({ TEXT("wait until carrying 5 Lignite"), Line }));
		EXPECT_THAT(LastPrinted(), HasSubstr("The server has not done it. It burns Peat or Alder Logs."));
	}
}

TEST_F(Windows, ABuildingTellsWhetherItIsOnAndHasPower)
{
	struct FCase
	{
		const TCHAR *Class, *Name, *Line;
		const char *WithoutWire, *WithPower;
	};
	// 'wait 0' stands where there is nothing to set. The knife switch has two sockets and the wire
	// takes one of them, so the other is still listed with power. The depot only loses its socket
	// from the list, as it says nothing about power.
	for (const FCase& Each : std::initializer_list<FCase>{
			 { TEXT("Power/Build_YardLamp"), TEXT("Yard Lamp"), TEXT("light on"),
				 " It is switched on. It has no power. Nothing is joined to the power socket at 800 0 300.", " It is switched on. It has power." },
			 { TEXT("Power/Build_YardLamp"), TEXT("Yard Lamp"), TEXT("light off"),
				 " It is off. It has no power. Nothing is joined to the power socket at 800 0 300.", " It is off. It has power." },
			 { TEXT("Power/Build_KnifeSwitch"), TEXT("Knife Switch"), TEXT("switch on"),
				 " It is switched on. It has no power. Nothing is joined to the power socket at 750 0 200, the power socket at 850 0 200.",
				 " It is switched on. It has power. Nothing is joined to the power socket at 850 0 200." },
			 { TEXT("Generators/Build_WindWheel"), TEXT("Wind Wheel"), TEXT("wait 0"), " It works. Nothing is joined to the power socket at 800 0 300.",
				 " It works." },
			 { TEXT("Power/Build_Mast"), TEXT("Mast"), TEXT("wait 0"), " It has no power. Nothing is joined to the power socket at 800 0 600.",
				 " It has power." },
			 { TEXT("Buildables/Build_Depot"), TEXT("Depot"), TEXT("wait 0"),
				 " Nothing is joined to the belt input at 600 -100 100, the belt input at 600 100 100, the belt output at 1000 -100 100, "
				 "the belt output at 1000 100 100, the power socket at 800 0 300.",
				 " Nothing is joined to the belt input at 600 -100 100, the belt input at 600 100 100, the belt output at 1000 -100 100, "
				 "the belt output at 1000 100 100." } })
	{
		AKRBuildable* const Building = SpawnAndOpen<AKRBuildable>(Each.Class, Each.Name);
		const std::string Holds = "Ada: " + std::string(TCHAR_TO_UTF8(Each.Name)) + " holds nothing.";
		ASSERT_TRUE(Play({ Each.Line, TEXT("wait 0.5"), TEXT("contents") }));
		// Compares the whole line, so a sentence too many fails as well as one that is missing.
		EXPECT_EQ(LastPrinted(), Holds + Each.WithoutWire);
		AKRBuildablePowerPole* const Source = SpawnPowerSource(*Server, FVector(800, 3000, 0), 100.f);
		Wire(Source, Building);
		// The window has stayed open since the first 'contents', so it must also follow the wire
		// that was added meanwhile.
		ASSERT_TRUE(Play({ TEXT("wait 0.5"), TEXT("contents"), TEXT("close") }));
		EXPECT_EQ(LastPrinted(), Holds + Each.WithPower);
		// Thing and source both go, since the next case builds at the same two places.
		Building->Destroy();
		Source->Destroy();
	}
}
