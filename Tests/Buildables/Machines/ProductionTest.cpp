/*
 * Runs machines through whole production cycles and compares items, power draw and status with
 * numbers worked out by hand. Rolling tin takes 3 ore and makes 2 plates in 4 seconds at potential
 * 1, and the ore is taken when the cycle ends, not when it starts. A higher potential shortens the
 * cycle, while a Stone shard multiplies the output by 1.25 without using more ore. Restart
 * replaces the world, so tests that save must look up their buildings again.
 */
#include "Buildables/KRBuildableFactorySimpleProducer.h"
#include "Buildables/KRBuildableManufacturerVariablePower.h"
#include "MachineFixture.h"
#include "Pipes.h"
#include "PowerGrid.h"
#include "SetValue.h"
#include "UObject/UnrealType.h"

using Production = FMachineFixture;

// In all, 1 + 28 + 30 = 59 seconds pass. At potential 2 a cycle lasts 2 seconds, which gives 29
// complete cycles. The first makes 2 plates and the other 28 make 2.5 each, so halves must be
// carried from cycle to cycle to reach 2 + 70.
TEST_F(Production, MakesExactCountsWithShardsAcrossASaveInMidCycle)
{
	FTestWorld* World = &Open();
	UnlockShards(*World);
	AKRBuildableManufacturer* Roller = SpawnMachine(*World, TEXT("Build_Roller"), TEXT("Recipe_RolledTinPlate"), Here);
	LinkBuildings(SpawnStorage(*World, Before, Ore, 300), Roller);
	LinkBuildings(Roller, SpawnStorage(*World, Behind));
	Add(Roller->GetPotentialInventory(), Spring, 2);
	Add(Roller->GetPotentialInventory(), Stone, 1);
	// Two Spring shards allow 1 + 2 * 0.5 = 2, so the 9 is cut down to that.
	Roller->SetPendingPotential(9.f);
	EXPECT_EQ(Roller->GetPendingPotential(), 2.f);
	EXPECT_FLOAT_EQ(Roller->GetPowerInfo()->GetTargetConsumption(), 0.1f);

	// The potential is adopted at the start, and the boost only after the first cycle.
	Play(1);
	EXPECT_EQ(Roller->GetProductionIndicatorStatus(), EProductionStatus::IS_PRODUCING_WITH_CRYSTAL);
	EXPECT_FLOAT_EQ(Roller->GetPowerInfo()->GetTargetConsumption(), 4.f * std::pow(2.f, 1.6f));
	EXPECT_EQ(Roller->GetOutputInventory()->GetNumItems(Plate), 0);

	// After 14 cycles, half a plate is carried over the save.
	Play(28);
	const float Progress = Roller->GetProductionProgress();
	World = &Restart(*World);
	Roller = FindBuildingAt<AKRBuildableManufacturer>(*World, Here);
	EXPECT_EQ(Roller->GetProductionProgress(), Progress);
	GivePower(Roller);
	Play(30);

	const auto Count = [&](const FVector& Location, UClass* Item)
	{ return FindBuildingAt<AKRBuildableStorage>(*World, Location)->GetStorageInventory()->GetNumItems(Item); };
	EXPECT_EQ(Count(Behind, Plate), 2 + 28 * 5 / 2);
	// The boost costs no ore: 29 cycles take 87, and the other 213 are split between the storage
	// and the input.
	EXPECT_EQ(Count(Before, Ore) + Roller->GetInputInventory()->GetNumItems(Ore), 300 - 29 * 3);
	EXPECT_EQ(Roller->GetInputInventory()->GetNumItems(Ore), UKRItemDescriptor::GetStackSize(Ore));
	// The boost enters the power draw squared, and the potential with the exponent 1.6.
	EXPECT_FLOAT_EQ(Roller->GetPowerInfo()->GetTargetConsumption(), 4.f * 1.25f * 1.25f * std::pow(2.f, 1.6f));
}

// A machine that has stopped rests for 5 seconds, and one that has started stays on for 2, even if
// it could run or has to wait sooner. Only the loss of power stops it at once. Playing to one
// frame before a limit shows that the change does not come early.
TEST_F(Production, StopsAtOnceWithoutPowerAndKeepsItsMinimumTimes)
{
	AKRBuildableManufacturer* const Roller = SpawnMachine(Open(), TEXT("Build_Roller"), TEXT("Recipe_RolledTinPlate"));
	TArray<EProductionStatus> Shown;
	Roller->mOnProductionStatusChanged.AddLambda([&Shown](EProductionStatus Status) { Shown.Add(Status); });
	Add(Roller->GetInputInventory(), Ore, 30);
	Play(1);
	const float Progress = Roller->GetProductionProgress();

	GivePower(Roller, false);
	Play(Step);
	EXPECT_FALSE(Roller->IsProducing());
	EXPECT_FLOAT_EQ(Roller->GetPowerInfo()->GetTargetConsumption(), 0.1f);
	Play(1);
	GivePower(Roller);
	Play(4 - Step);
	EXPECT_FALSE(Roller->IsProducing());
	Play(Step);
	EXPECT_TRUE(Roller->IsProducing());

	Roller->ClearInputInventoryItems();
	Play(2 - Step);
	EXPECT_TRUE(Roller->IsProducing());
	Play(3 * Step);
	EXPECT_FALSE(Roller->IsProducing());
	// Progress survives the stop, and the time without ore adds nothing to it.
	EXPECT_EQ(Roller->GetProductionProgress(), Progress);

	using enum EProductionStatus;
	// Without power it shows an error. Once power is back, it shows standby for the remainder of
	// its rest.
	EXPECT_EQ(Shown, (TArray<EProductionStatus>{ IS_PRODUCING, IS_ERROR, IS_STANDBY, IS_PRODUCING, IS_STANDBY }));
	// The lambda refers to the local array, which must not be written to after the test has
	// returned.
	Roller->mOnProductionStatusChanged.Clear();
}

// Productivity is the time produced in the current window divided by 300, plus the previous
// window's value weighted by the share of the window still to come. In the first window, the
// previous value counts as 1. After 210 seconds this gives 120 / 300 + 1 * 90 / 300 = 0.7, and
// halfway through the second window 0 + 0.4 * 0.5 = 0.2.
TEST_F(Production, BlendsProductivityOverTwoWindows)
{
	AKRBuildableManufacturer* const Roller = SpawnMachine(Open(), TEXT("Build_Roller"), TEXT("Recipe_RolledTinPlate"));
	EXPECT_EQ(Roller->GetProductivity(), 0.f);
	Add(Roller->GetInputInventory(), Ore, 90); // Enough for 120 of the window's 300 seconds.

	const struct
	{
		double Seconds;
		float Productivity;
	} Stages[] = { { 120, 1.f }, { 90, 0.7f }, { 90, 0.4f }, { 150, 0.2f }, { 151, 0.f } };
	for (const auto& Stage : Stages)
	{
		Advance(Stage.Seconds, 0.125f);
		EXPECT_NEAR(Roller->GetProductivity(), Stage.Productivity, 0.01f);
	}

	// Pausing and resuming starts the measurement afresh, even without a frame in between.
	Roller->SetIsProductionPaused(true);
	Roller->SetIsProductionPaused(false);
	EXPECT_EQ(Roller->GetProductivity(), 1.f);
}

TEST_F(Production, WaitsForRoomInTheOutputEvenRightAfterARecipeChange)
{
	AKRBuildableManufacturer* const Roller = SpawnMachine(Open(), TEXT("Build_Roller"), TEXT("Recipe_RolledTinPlate"));
	const int32 Full = UKRItemDescriptor::GetStackSize(Plate);
	Add(Roller->GetOutputInventory(), Plate, Full - 1);
	Roller->SetRecipe(nullptr);
	Roller->GetOutputInventory()->RemoveFromIndex(0, 1);
	// The slot is back at one below full, but it changed while no recipe was set. The recipe that
	// comes next must still find that its 2 plates do not fit.
	Add(Roller->GetOutputInventory(), Plate, 1);
	Roller->SetRecipe(LoadMachineClass(TEXT("Recipe_RolledTinPlate")));
	Add(Roller->GetInputInventory(), Ore, 6);
	Play(5);
	EXPECT_EQ(Roller->GetInputInventory()->GetNumItems(Ore), 6);

	Roller->GetOutputInventory()->RemoveFromIndex(0, 1);
	// This is time enough for two cycles, but the first one fills the slot, so the other 3 ore
	// have to wait.
	Play(10);
	EXPECT_EQ(Roller->GetInputInventory()->GetNumItems(Ore), 3);
	EXPECT_EQ(Roller->GetOutputInventory()->GetNumItems(Plate), Full);
}

// The 15 mallets last for 5 cycles of 3. Three cycles make 2 bedrolls each and two boosted ones
// 2.5, whose halves add up to a whole one: 6 + 5 = 11.
TEST_F(Production, MakesBatchesThatAreLargerThanAStack)
{
	FTestWorld* World = &Open();
	UnlockShards(*World);
	// Strong pointers keep the classes over the restart, because opening a world collects content
	// classes that nothing refers to.
	const TStrongObjectPtr<UClass> Mallet(LoadContentClass(TEXT("Equipment/Desc_Mallet"))), Bedroll(LoadContentClass(TEXT("Items/Desc_Bedroll")));
	AKRBuildableManufacturer* const Roller = SpawnMachine(*World, TEXT("Build_Roller"), nullptr, Here);
	Roller->SetRecipe(LoadContentClass(TEXT("/Tests/Recipes/Recipe_Bedding")));
	LinkBuildings(SpawnStorage(*World, Before, Mallet.Get(), 15), Roller);
	LinkBuildings(Roller, SpawnStorage(*World, Behind));
	Play(5);
	Add(Roller->GetPotentialInventory(), Stone, 1); // From the next cycle on, it makes two and a half.

	World = &Restart(*World);
	GivePower(FindBuildingAt<AKRBuildableManufacturer>(*World, Here));
	Play(40); // After each cycle, it rests until the next mallets have come.
	EXPECT_EQ(FindBuildingAt<AKRBuildableStorage>(*World, Before)->GetStorageInventory()->GetNumItems(Mallet.Get()), 0);
	EXPECT_EQ(FindBuildingAt<AKRBuildableStorage>(*World, Behind)->GetStorageInventory()->GetNumItems(Bedroll.Get()), 3 * 2 + 2 * 5 / 2);
}

// Room has to be checked when a cycle ends as well as when it starts, since taking out a shard in
// between makes the slot smaller. A blocked batch keeps its ingredients and is delivered once
// there is room.
TEST_F(Production, MakesNothingThatItsSlotCannotHoldAfterABoostIsTakenAway)
{
	FTestWorld& World = Open();
	UnlockShards(World);
	const TStrongObjectPtr<UClass> Mallet(LoadContentClass(TEXT("Equipment/Desc_Mallet"))), Bedroll(LoadContentClass(TEXT("Items/Desc_Bedroll")));
	AKRBuildableManufacturer* const Roller = SpawnMachine(World, TEXT("Build_Roller"), nullptr);
	Roller->SetRecipe(LoadContentClass(TEXT("/Tests/Recipes/Recipe_Bedding")));
	UKRInventoryComponent* const Output = Roller->GetOutputInventory();
	const auto MakeTwo = [&]
	{
		Output->Empty();
		Roller->GetInputInventory()->AddStackToIndex(0, FInventoryStack(3, Mallet.Get()));
		Play(10);
		EXPECT_EQ(Output->GetNumItems(Bedroll.Get()), 2);
	};
	Add(Roller->GetPotentialInventory(), Stone, 1);
	MakeTwo();
	// The next cycle is still boosted, and the lower boost counts from the one after it.
	Roller->SetPendingProductionBoost(1.f);
	MakeTwo(); // After this boosted cycle, the slot still has room for three.

	Output->RemoveFromIndex(0, 1);
	Roller->GetInputInventory()->AddStackToIndex(0, FInventoryStack(3, Mallet.Get()));
	// One bedroll is left and the batch adds two. These 3 fit only as long as the slot has room
	// for a boosted batch.
	Play(1);
	EXPECT_TRUE(Roller->IsProducing());
	Roller->GetPotentialInventory()->Empty();
	Play(10);
	EXPECT_EQ(Output->GetNumItems(Bedroll.Get()), 1);
	EXPECT_EQ(Roller->GetInputInventory()->GetNumItems(Mallet.Get()), 3) << "it waits for room";
	Output->Empty();
	Play(10);
	EXPECT_EQ(Output->GetNumItems(Bedroll.Get()), 2);
}

// The two refusals end differently. Ore left in the input keeps the old recipe in place, while a
// recipe with more ingredients than the machine has inputs leaves it without any.
TEST_F(Production, RefusesRecipesThatDoNotFitOrWouldStrandItems)
{
	AKRBuildableManufacturer* const Roller = SpawnMachine(Open(), TEXT("Build_Roller"), TEXT("Recipe_RolledTinPlate"));
	const FLogLines Log;
	Add(Roller->GetInputInventory(), Ore, 1);
	Roller->SetRecipe(LoadMachineClass(TEXT("Recipe_TinCan")));
	EXPECT_EQ(Roller->GetCurrentRecipe().Get(), LoadMachineClass(TEXT("Recipe_RolledTinPlate")));
	EXPECT_EQ(Log.Count(TEXT("has not been cleared")), 1);

	Roller->ClearInputInventoryItems();
	Roller->SetRecipe(LoadMachineClass(TEXT("Recipe_GlazedTile")));
	EXPECT_FALSE(Roller->IsConfigured());
	EXPECT_EQ(Roller->GetProductionCycleTime(), 0.f);
	EXPECT_EQ(GetInput(Roller)->GetInventoryAccessIndex(), INDEX_NONE);
	EXPECT_EQ(GetOutput(Roller)->GetInventoryAccessIndex(), 1);
	EXPECT_EQ(Log.Count(TEXT("not enough factory inputs")), 1);
}

// A duration of 0 gives no finite progress per frame. The machine must report that once, not in
// each of the 32 frames, and keep its progress at 0.
TEST_F(Production, MakesNothingOfARecipeWithoutDuration)
{
	FTestWorld& World = Open();
	UClass* const Recipe = LoadMachineClass(TEXT("Recipe_TinCan"));
	SetValue(ChangeDefaults<UKRRecipe>(Recipe), TEXT("mManufactoringDuration"), 0.f);
	AKRBuildableManufacturer* const Roller = SpawnMachine(World, TEXT("Build_Roller"), TEXT("Recipe_TinCan"));
	Add(Roller->GetInputInventory(), Plate, 10);
	const FLogLines Log;
	Play(1);
	EXPECT_TRUE(Roller->GetOutputInventory()->IsEmpty());
	EXPECT_EQ(Roller->GetProductionProgress(), 0.f);
	EXPECT_EQ(Log.Count(TEXT("not finite")), 1);
}

// Of the 10 clay that have come after 11 seconds, the joiner has used 4, along with one of the 5
// plates. It does not matter which input brings which item.
TEST_F(Production, TakesAnySolidFromAnyInputButNothingElse)
{
	FTestWorld& World = Open();
	AKRBuildableManufacturer* const Joiner = SpawnMachine(World, TEXT("Build_Joiner"), TEXT("Recipe_GlazedTile"), Here);
	LinkBuildings(SpawnStorage(World, Before, Plate, 5), Joiner);
	LinkBuildings(SpawnBuilding(World, TEXT("Machines/Build_ClayPit"), Behind), Joiner);
	Play(11);
	EXPECT_EQ(Joiner->GetOutputInventory()->GetNumItems(nullptr), 2);
	EXPECT_EQ(Joiner->GetInputInventory()->GetNumItems(Plate), 4);
	EXPECT_EQ(Joiner->GetInputInventory()->GetNumItems(Clay), 10 - 4);
}

// One cycle takes 2000 water and yields 4 solids and 1000 of a fluid by-product. The 1000 water
// left over are too few for a second cycle.
TEST_F(Production, GivesFluidsScaledSlotsAndMakesByProducts)
{
	AKRBuildableManufacturer* const Washery = SpawnMachine(Open(), TEXT("Build_Washery"), TEXT("Recipe_WashedTin"));
	EXPECT_EQ(Washery->GetInputInventory()->GetSlotSize(1, Water), 2 * UKRItemDescriptor::GetStackSize(Water));
	EXPECT_EQ(Washery->GetOutputInventory()->GetSizeLinear(), 3);
	Add(Washery->GetInputInventory(), Ore, 12);
	Add(Washery->GetInputInventory(), Water, 3000);
	Play(20);
	EXPECT_EQ(Washery->GetOutputInventory()->GetStackFromIndex(0).NumItems, 4);
	EXPECT_EQ(Washery->GetOutputInventory()->GetStackFromIndex(1).NumItems, 1000);
	EXPECT_EQ(Washery->GetInputInventory()->GetNumItems(Water), 1000);
}

TEST_F(Production, RunsOnRealPipesAndARealCircuit)
{
	FTestWorld& World = Open();
	AKRBuildableManufacturer* const Washery = SpawnMachine(World, TEXT("Build_Washery"), TEXT("Recipe_WashedTin"), Here);
	AKRBuildableWire* const Cable = Wire(SpawnPowerSource(World, FVector(1000, 1000, 0), 50.f), Washery);
	LinkByPipe(SpawnFluidSource(World, FVector(0, 100, 100), Water), FindComponent<UKRPipeConnectionComponent>(Washery, TEXT("PipeInput0")));
	Add(Washery->GetInputInventory(), Ore, 18);
	Play(5);
	EXPECT_FLOAT_EQ(Washery->GetPowerInfo()->GetActualConsumption(), 30.f);
	// The sink has to drain the by-product, which would otherwise collect in its slot. The 12
	// solids below are three batches of 4.
	LinkByPipe(FindComponent<UKRPipeConnectionComponent>(Washery, TEXT("PipeOutput0")), SpawnFluidSink(World, FVector(2000, 100, 100)));
	Play(35);
	EXPECT_EQ(Washery->GetOutputInventory()->GetStackFromIndex(0).NumItems, 12);
	EXPECT_EQ(Washery->GetOutputInventory()->GetStackFromIndex(1).NumItems, 0);
	EXPECT_LE(Washery->GetInputInventory()->GetNumItems(Water), Washery->GetScaledFluidStackSize());

	Cable->Destroy();
	Play(1);
	EXPECT_EQ(Washery->GetProductionIndicatorStatus(), EProductionStatus::IS_ERROR);
}

// The power climbs evenly from 25 to 65 over a cycle of 6 seconds, so it gains 10 in 1.5 seconds.
// The fourth reading falls on the start of the next cycle and is back at 25.
TEST_F(Production, FollowsThePowerCurveOfTheRecipe)
{
	auto* const Kiln = SpawnMachine<AKRBuildableManufacturerVariablePower>(Open(), TEXT("Build_ArcKiln"), TEXT("Recipe_GlazedTile"));
	Add(Kiln->GetInputInventory(), Clay, 20);
	Add(Kiln->GetInputInventory(), Plate, 5);
	EXPECT_EQ(Kiln->GetMinPowerConsumption(), 25.f);
	for (const float Expected : { 35.f, 45.f, 55.f, 25.f, 35.f })
	{
		// In the first pass the machine is not running yet, and its start takes two more frames.
		Play(Kiln->IsProducing() ? 1.5 : 1.5 + 2 * Step);
		EXPECT_NEAR(Kiln->GetPowerInfo()->GetTargetConsumption(), Expected, 0.3f);
		EXPECT_EQ(Kiln->GetPowerInfo()->GetMaximumTargetConsumption(), 65.f);
	}
}

// The plates lie in the last slot, and the pause is set before a frame has run. Still, 4 of the 5
// plates become 2 cans within 8 seconds.
TEST_F(Production, AutomatedWorkBenchUsesAnySlotAndIgnoresThePause)
{
	AKRBuildableManufacturer* const Bench = SpawnMachine(Open(), TEXT("Build_TinkerBench"), TEXT("Recipe_TinCan"));
	ASSERT_EQ(Bench->GetInputInventory()->GetSizeLinear(), 4);
	Bench->GetInputInventory()->AddStackToIndex(3, FInventoryStack(5, Plate));
	Bench->SetIsProductionPaused(true);
	Play(8);
	EXPECT_EQ(Bench->GetOutputInventory()->GetNumItems(nullptr), 2);
	EXPECT_EQ(Bench->GetInputInventory()->GetNumItems(Plate), 1);
}

// The pit makes one clay a second, and the extra half second keeps the count clear of the moment
// when the next one arrives.
TEST_F(Production, SimpleProducerFillsAStorageUnlessItsEventIsNotRunning)
{
	FTestWorld& World = Open();
	for (const EEvents Event : { EEvents::EV_None, EEvents::EV_Birthday })
	{
		// Both passes build on the same spots, so the storage is read through this pointer and not
		// looked up by its place.
		AKRBuildableStorage* const Storage = SpawnStorage(World, Behind);
		LinkBuildings(
			SpawnBuilding<AKRBuildableFactorySimpleProducer>(World, TEXT("Machines/Build_ClayPit"), Here, [Event](auto& Pit) { Pit.mEventType = Event; }),
			Storage);
		Play(5.5);
		EXPECT_EQ(Storage->GetStorageInventory()->GetSizeLinear(), 16);
		EXPECT_EQ(Storage->GetStorageInventory()->GetNumItems(Clay), Event == EEvents::EV_None ? 5 : 0);
	}
}

// The recipe needs one slot on each side. One item more than a stack is offered, and the surplus
// must be refused, not spill into a slot that the recipe leaves unused.
TEST_F(Production, KeepsItemsOutOfTheSlotsThatALoadEmpties)
{
	AKRBuildableManufacturer* const Joiner = SpawnMachine(Open(), TEXT("Build_Joiner"), TEXT("Recipe_RolledTinPlate"));
	const int32 OreStack = UKRItemDescriptor::GetStackSize(Ore), PlateStack = UKRItemDescriptor::GetStackSize(Plate);
	EXPECT_EQ(Joiner->GetInputInventory()->AddStack(FInventoryStack(OreStack + 1, Ore), true), OreStack);
	EXPECT_EQ(Joiner->GetOutputInventory()->AddStack(FInventoryStack(PlateStack + 1, Plate), true), PlateStack);
}

// Overclock slots come first and the boost slot after them. Growing from 1 + 1 to 3 + 1 slots
// moves the boost slot from index 1 to 3. If the Stone stayed at 1, it would lie in an overclock
// slot.
TEST_F(Production, MovesSavedBoostShardsBehindNewOverclockSlots)
{
	FTestWorld& World = Open();
	UnlockShards(World);
	const auto GiveOneOverclockSlot = [](AKRBuildableManufacturer& Machine)
	{
		SetValue(&Machine, TEXT("mPotentialShardSlots"), 1);
		SetValue(&Machine, TEXT("mOverridePotentialShardSlots"), true);
	};
	AKRBuildableManufacturer* Roller = SpawnBuilding<AKRBuildableManufacturer>(World, TEXT("Machines/Build_Roller"), Here, GiveOneOverclockSlot);
	ASSERT_EQ(Roller->GetPotentialInventory()->GetSizeLinear(), 2);
	Add(Roller->GetPotentialInventory(), Spring, 1);
	Add(Roller->GetPotentialInventory(), Stone, 1);

	// The override is not saved, so the loaded machine has the usual three overclock slots.
	Roller = FindBuildingAt<AKRBuildableManufacturer>(Restart(World), Here);
	const UKRInventoryComponent* const Shards = Roller->GetPotentialInventory();
	ASSERT_EQ(Shards->GetSizeLinear(), 4);
	EXPECT_TRUE(Shards->GetStackFromIndex(0).Item.IsOf(Spring));
	EXPECT_TRUE(Shards->IsIndexEmpty(1));
	EXPECT_TRUE(Shards->GetStackFromIndex(3).Item.IsOf(Stone));
	EXPECT_EQ(Roller->GetPendingProductionBoost(), 1.25f);
	EXPECT_EQ(Roller->GetCurrentMaxProductionBoost(), 1.25f);
}

// The first pass shows that a task runs within two frames, the second that it does not once its
// machine is destroyed. The counter is kept over both passes, so it must stay at 1.
TEST_F(Production, DropsTheTasksOfADestroyedMachine)
{
	FTestWorld& World = Open();
	int32 NumRun = 0;
	for (const bool bDestroy : { false, true })
	{
		AKRBuildableManufacturer* const Roller = SpawnMachine(World, TEXT("Build_Roller"), nullptr);
		Roller->ScheduleTaskOnMainThread(FSimpleDelegate::CreateLambda([&NumRun] { ++NumRun; }));
		if (bDestroy)
		{
			Roller->Destroy();
		}
		Play(2 * Step);
		EXPECT_EQ(NumRun, 1);
	}
}

// After one second the running cycle has taken nothing yet, so all 12 ore come back along with the
// 2 shards. The water gets no stack in the refund.
TEST_F(Production, RefundsShardsAndSolidsButNoFluid)
{
	FTestWorld& World = Open();
	UnlockShards(World);
	AKRBuildableManufacturer* const Washery = SpawnMachine(World, TEXT("Build_Washery"), TEXT("Recipe_WashedTin"));
	Add(Washery->GetInputInventory(), Ore, 12);
	Add(Washery->GetInputInventory(), Water, 3000);
	Add(Washery->GetPotentialInventory(), Spring, 2);
	Play(1);

	TArray<FInventoryStack> Refund;
	IKRDismantleInterface::Execute_GetDismantleRefund(Washery, Refund, true);
	IKRDismantleInterface::Execute_Dismantle(Washery);
	Play(1);
	ASSERT_EQ(Refund.Num(), 2);
	for (const FInventoryStack& Stack : Refund)
	{
		EXPECT_EQ(Stack.NumItems, Stack.Item.IsOf(Spring) ? 2 : 12);
	}
}
