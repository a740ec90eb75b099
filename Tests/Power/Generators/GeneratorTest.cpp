/*
 * Runs generators in a simulated world and checks what they burn, store and deliver. A typical
 * test opens a world, spawns a plant at a fixed site together with a load, fills its slots by
 * hand, from a storage or by pipe, and lets time pass while the load asks for power. The energy
 * drawn, megawatts times seconds, then tells how much fuel has to be gone. After a restart, or on
 * a client, the plant is looked up again by its place, since a pointer belongs to one world.
 */
#include "Buildables/KRBuildableGeneratorGeoThermal.h"
#include "Buildables/KRBuildableGeneratorNuclear.h"
#include "Character/KRCharacterPlayer.h"
#include "FindActor.h"
#include "GameFramework/PlayerController.h"
#include "Machines.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "Pipes.h"
#include "PowerGrid.h"
#include "Resources/KRResourceNodeGeyser.h"
#include "SetValue.h"

namespace
{
	const FVector PlantSite(0.0, 0.0, 5000.0);
	const FVector LoadSite(1000.0, 0.0, 5000.0);

	UClass* Sample(const TCHAR* Name) { return LoadContentClass(FString(TEXT("Generators/")) + Name); }

	/** Loads a class of the content that only these tests use. */
	UClass* TestContent(const TCHAR* Name)
	{
		// The root has to be mapped to this folder before the class is loaded, or the package
		// system cannot resolve a path that starts with it.
		FPackageName::RegisterMountPoint(TEXT("/GeneratorTests/"), FPaths::ProjectDir() + TEXT("Tests/Power/Generators/Content/"));
		return LoadContentClass(FString(TEXT("/GeneratorTests/")) + Name);
	}

	// GoogleTest makes a new fixture object for each test, so Load starts as null and nothing of
	// one test's plant reaches the next.
	class Generators : public FBuildingFixture
	{
	protected:
		/** Spawns a plant that is wired to a load, which draws nothing yet. */
		template<class T = AKRBuildableGeneratorFuel> T* SpawnPlant(UWorld* World, const TCHAR* Name) { return SpawnPlant<T>(World, Sample(Name)); }
		// Places the plant, then the load, joins them with one wire and keeps the load for Draw. A
		// second call points Load at the new load, so Draw no longer reaches the earlier one. T
		// has to fit the class that is spawned: nuclear, geothermal and wind plants name their own
		// type, as the default is a fuel generator.
		template<class T = AKRBuildableGeneratorFuel> T* SpawnPlant(UWorld* World, UClass* Class)
		{
			T* const Plant = SpawnBuilding<T>(World, Class, FTransform(PlantSite));
			Load = SpawnPowerLoad(World, LoadSite, 0.f);
			Wire(Plant, Load);
			return Plant;
		}

		// Needs a SpawnPlant before it, which sets Load. The demand outlives the call: the load
		// goes on asking for this power until the next Draw. Several tests therefore end with
		// Draw(0, 1), so that burning has stopped when they read the fuel.
		void Draw(float Megawatts, float Seconds)
		{
			GetPowerInfo(Load)->SetTargetConsumption(Megawatts);
			Advance(Seconds);
		}

		/** Moves the character of the server's first player next to the plant, so that its client sees the plant. */
		static AKRCharacterPlayer* BringPlayerToPlant(UWorld* Server)
		{
			// A player must have joined and have a character by now, since CastChecked does not
			// accept a missing one.
			AKRCharacterPlayer* const Player = CastChecked<AKRCharacterPlayer>(Server->GetFirstPlayerController()->GetPawn());
			Player->SetActorLocation(PlantSite + FVector(0, 1000, 0));
			return Player;
		}

		AActor* Load = nullptr;
		UClass* const Lignite = Sample(TEXT("Desc_Lignite"));
		UClass* const Peat = Sample(TEXT("Desc_Peat"));
		UClass* const Oil = Sample(TEXT("Desc_LampOil"));
		UClass* const Rod = Sample(TEXT("Desc_GlowRod"));
		UClass* const Cinder = Sample(TEXT("Desc_Cinder"));
		UClass* const Water = LoadContentClass(TEXT("Items/Desc_Water"));
	};
}

// The boiler gives up to 100 MW and needs oil in slot 0 as well as water in slot 1. Two stretches
// of different demand show that consumption follows the energy delivered and not the time that
// passes.
TEST_F(Generators, FuelAndSupplementAddUpToTheEnergyDelivered)
{
	FTestWorld& World = Open();
	auto* const Boiler = SpawnPlant(World, TEXT("Build_OilBoiler"));
	UKRInventoryComponent* const Tanks = Boiler->GetFuelInventory();
	Tanks->AddStackToIndex(0, FInventoryStack(5000, Oil));
	// Six seconds with oil alone must not start the boiler. Only the water that follows lets it
	// run.
	Advance(6.f);
	EXPECT_FALSE(Boiler->IsProducing());
	Tanks->AddStackToIndex(1, FInventoryStack(5000, Water));
	Advance(1.f);

	Draw(50.f, 4.f);
	EXPECT_FLOAT_EQ(Boiler->GetLoadPercentage(), 0.5f);
	Draw(90.f, 3.f);
	Draw(0.f, 1.f);
	// 50 MW for 4 s and 90 MW for 3 s make 200 + 270 = 470 MJ. A load is 100 units, so the unburnt
	// share of the current load counts as still there. At 0.5 MJ a unit, 940 units of oil have to
	// be gone.
	EXPECT_NEAR((5000 - Tanks->GetNumItems(Oil) - Boiler->GetFuelAmount() * 100) * 0.5, 470.0, 0.1);
	// Water goes at 4 units per MJ, here 1880 units, again without the share left in the current
	// load.
	EXPECT_NEAR(5000 - Tanks->GetNumItems(Water) - Boiler->GetSupplementalAmount() * 100, 470.0 * 4, 0.5);

	// Half the potential halves the capacity, from 100 to 50 MW.
	Boiler->SetPendingPotential(0.5f);
	EXPECT_FLOAT_EQ(Boiler->GetPowerInfo()->GetDynamicProductionCapacity(), 50.f);
}

TEST_F(Generators, TakesFuelAndSupplementFromTheirOwnPipes)
{
	FTestWorld& World = Open();
	auto* const Boiler = SpawnPlant(World, TEXT("Build_OilBoiler"));
	LinkByPipe(SpawnFluidSource(World, PlantSite + FVector(-900, -100, 100), Oil), FindComponent<UKRPipeConnectionComponent>(Boiler, TEXT("PipeInput0")));
	LinkByPipe(SpawnFluidSource(World, PlantSite + FVector(-900, 100, 100), Water), FindComponent<UKRPipeConnectionComponent>(Boiler, TEXT("PipeInput1")));
	// Listening begins before any fluid flows, so a warning about a fluid that reaches the wrong
	// slot is caught from the first tick.
	const FLogLines Log(TEXT("LogInventory"));
	Advance(10.f);
	Draw(80.f, 2.f);
	EXPECT_TRUE(GetPowerInfo(Load)->HasPower());
	EXPECT_TRUE(Boiler->GetFuelInventory()->GetStackFromIndex(0).Item.IsOf(Oil));
	EXPECT_TRUE(Boiler->GetFuelInventory()->GetStackFromIndex(1).Item.IsOf(Water));
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0) << "A slot refused a fluid that had already been pulled.";
}

// With no supplement class, slot 1 has nothing that it may accept. Oil waits at the supplement's
// own pipe, and the slot must still be empty after ten seconds. No power is drawn, so the plant is
// spawned without a load.
TEST_F(Generators, TakesNothingFromAPipeForASupplementThatHasLeftTheContent)
{
	FTestWorld& World = Open();
	auto* const Boiler = SpawnBuilding<AKRBuildableGeneratorFuel>(World, Sample(TEXT("Build_OilBoiler")), FTransform(PlantSite),
		[](AKRBuildable& New) { SetValue(&New, TEXT("mSupplementalResourceClass"), TSubclassOf<UKRItemDescriptor>()); });
	LinkByPipe(SpawnFluidSource(World, PlantSite + FVector(-900, 100, 100), Oil), FindComponent<UKRPipeConnectionComponent>(Boiler, TEXT("PipeInput1")));
	Advance(10.f);
	EXPECT_FALSE(Boiler->GetFuelInventory()->GetStackFromIndex(1).HasItems());
}

// A piece of peat holds 30 MJ. 15 MW for 3 s take 45 MJ, one and a half pieces out of three, which
// leaves half a load in the fire and one piece in the slot. Both have to come back from the save.
TEST_F(Generators, ResumesAHalfBurntLoadAfterARestart)
{
	FTestWorld& World = Open();
	auto* Stove = SpawnPlant(World, TEXT("Build_PeatStove"));
	LinkBuildings(SpawnStorage(World, PlantSite - FVector(1000, 0, 0), Peat, 3), Stove);
	Advance(6.f);
	Draw(15.f, 3.f);
	Draw(0.f, 1.f);

	Stove = FindBuildingAt<AKRBuildableGeneratorFuel>(Restart(World), PlantSite);
	EXPECT_NEAR(Stove->GetFuelAmount(), 0.5f, 0.01f);
	EXPECT_EQ(Stove->GetFuelInventory()->GetNumItems(Peat), 1);
}

// A rod leaves 10 cinders, so two rods owe 20. Of these, 5 still fit on top of the 45 in the slot,
// and then the pile must stop. Once the slot is emptied, the other 15 have to appear. The load
// draws nothing throughout, so the rods burn without any demand.
TEST_F(Generators, NuclearPlantStopsOnAFullWasteSlotAndLosesNoWaste)
{
	FTestWorld& World = Open();
	auto* const Pile = SpawnPlant<AKRBuildableGeneratorNuclear>(World, TEXT("Build_GlowPile"));
	Pile->GetFuelInventory()->AddStack(FInventoryStack(2, Rod));
	Pile->GetWasteInventory()->AddStack(FInventoryStack(45, Cinder));
	Advance(12.f);
	EXPECT_FALSE(Pile->IsProducing());
	EXPECT_EQ(Pile->GetCurrentGeneratorNuclearWarning(), EGeneratorNuclearWarning::GNW_WasteFull);

	Pile->GetWasteInventory()->Empty();
	Advance(12.f);
	EXPECT_EQ(Pile->GetWasteInventory()->GetNumItems(Cinder), 15);
	EXPECT_FALSE(Pile->HasFuel());
}

TEST_F(Generators, WindTurbinePowersALoadWithoutFuel)
{
	FTestWorld& World = Open();
	SpawnPlant<AKRBuildableFactory>(World, TEXT("Build_WindWheel"));
	Draw(49.f, 1.f);
	EXPECT_TRUE(GetPowerInfo(Load)->HasPower());
}

TEST_F(Generators, GeothermalPlantFollowsTheCurveOfItsGeyser)
{
	FTestWorld& World = Open();
	auto* const Geyser = World->SpawnActor<AKRResourceNodeGeyser>();
	auto* const Cap = SpawnPlant<AKRBuildableGeneratorGeoThermal>(World, TEXT("Build_SteamCap"));
	// The plant gets its geyser through this call and not by standing on it. The call also
	// occupies the geyser, which the end of the test relies on.
	Cap->SetExtractableResource(Geyser);
	EXPECT_FLOAT_EQ(Cap->GetMaxPowerProduction(), 200.f);

	// Half a cycle apart, the rise and the fall of the curve add up to its lowest plus its highest output.
	Advance(6.f);
	const float First = Cap->GetPowerInfo()->GetBaseProduction();
	Advance(30.f);
	// The lowest output is 100 MW and the highest 200 MW, hence 300. The sum holds wherever on the
	// curve the first reading falls, so the test need not know the plant's phase.
	EXPECT_NEAR(First + Cap->GetPowerInfo()->GetBaseProduction(), 300.f, 1.f);
	// A plant that goes away has to release its geyser, or no other could be built there.
	Cap->Destroy();
	EXPECT_FALSE(Geyser->IsOccupied());
}

TEST_F(Generators, GeothermalPlantKeepsItsPhaseOverARestartAndAClientShowsTheSameOutput)
{
	using FCap = AKRBuildableGeneratorGeoThermal;
	FTestWorld& World = Open();
	FCap* Cap = SpawnPlant<FCap>(World, TEXT("Build_SteamCap"));
	// This geyser is already in the opened world, and the same search finds it again after the
	// restart.
	Cap->SetExtractableResource(FindActor<AKRResourceNodeGeyser>(World));
	const float OutputAtTimeZero = Cap->CalculateCurrentPowerProduction();
	Advance(7.f);

	FTestWorld& Server = Restart(World);
	Cap = FindBuildingAt<FCap>(Server, PlantSite);
	// The expected value was read before the seven seconds passed. The restart brings back the
	// phase of the curve but not the time that had run, so the output is that of the start again.
	EXPECT_NEAR(Cap->CalculateCurrentPowerProduction(), OutputAtTimeZero, 0.5f);
	EXPECT_TRUE(FindActor<AKRResourceNodeGeyser>(Server)->IsOccupied());

	FTestWorld& Client = OpenClient(Server);
	BringPlayerToPlant(Server);
	Advance(3.f);
	const FCap* const Seen = FindBuildingAt<FCap>(Client, PlantSite);
	ASSERT_TRUE(Seen);
	EXPECT_EQ(Seen->GetMinPowerProduction(), 100.f);
	// Server and client each work out the output for their own moment, so they may differ a
	// little. The next check compares two values of the client alone and can be exact.
	EXPECT_NEAR(Seen->GetPowerProductionCapacity(), Cap->GetPowerProductionCapacity(), 2.f);
	EXPECT_EQ(Seen->GetPowerInfo()->GetBaseProduction(), Seen->GetPowerProductionCapacity());
	// The load asks for nothing, yet the plant counts as fully loaded: its output follows the
	// geyser and not the demand.
	EXPECT_EQ(Cap->GetLoadPercentage(), 1.f);

	Cap->SetIsProductionPaused(true);
	Advance(3.f);
	EXPECT_EQ(Cap->GetPowerInfo()->GetBaseProduction(), 0.f);
	EXPECT_EQ(Seen->GetPowerProductionCapacity(), 0.f);
}

TEST_F(Generators, OneLongTickBurnsSeveralLoadsAndDropsTheEnergyThatHadNoFuel)
{
	FTestWorld& World = Open();
	auto* const Stove = SpawnPlant(World, TEXT("Build_PeatStove"));
	Stove->GetFuelInventory()->AddStack(FInventoryStack(6, Peat));
	Advance(1.f);
	Draw(30.f, 0.5f);
	// Counts whole pieces in the slot plus the unburnt share of the piece in the fire, so that a
	// fraction of a piece can be measured.
	const auto CountPeatLeft = [&] { return Stove->GetFuelInventory()->GetNumItems(Peat) + Stove->GetFuelAmount(); };

	const float Before = CountPeatLeft();
	// Ticks the factory directly, so that the 3.25 s arrive as one step. At 30 MW they take 97.5
	// MJ, or 3.25 pieces of 30 MJ, which means that one tick has to reload several times.
	AKRBuildableSubsystem::Get(World)->TickFactoryActors(3.25f);
	EXPECT_NEAR(Before - CountPeatLeft(), 3.25f, 0.001f);

	// About 2.25 pieces are left for a demand of 100. The stove must end up empty.
	AKRBuildableSubsystem::Get(World)->TickFactoryActors(100.f);
	EXPECT_FALSE(Stove->HasFuel());
	Draw(0.f, 1.f);
	EXPECT_EQ(Stove->GetPowerInfo()->GetDynamicProductionCapacity(), 0.f);
	EXPECT_EQ(Stove->GetProductionIndicatorStatus(), EProductionStatus::IS_ERROR);

	Stove->GetFuelInventory()->AddStack(FInventoryStack(1, Peat));
	Advance(6.f);
	// The new piece is still whole. Had the energy missing in the long tick been kept as a debt,
	// it would have eaten into this one.
	EXPECT_EQ(Stove->GetFuelAmount(), 1.f);
}

TEST_F(Generators, ATrippedFuseStopsThePlantUntilItIsReset)
{
	FTestWorld& World = Open();
	auto* const Stove = SpawnPlant(World, TEXT("Build_PeatStove"));
	Stove->GetFuelInventory()->AddStack(FInventoryStack(50, Peat));
	Advance(1.f);
	Draw(100.f, 8.f);
	EXPECT_FALSE(Stove->IsProducing());
	EXPECT_EQ(Stove->GetProductionIndicatorStatus(), EProductionStatus::IS_STANDBY);
	// At most one of the fifty pieces may have left the slot, so a blown fuse does not go on
	// burning fuel.
	EXPECT_GE(Stove->GetFuelInventory()->GetNumItems(Peat), 49);

	// The demand has to come down before the reset, or the same overload would blow the fuse
	// again.
	Draw(30.f, 1.f);
	Stove->GetPowerInfo()->GetPowerCircuit()->ResetFuse(nullptr);
	Advance(2.f);
	EXPECT_TRUE(GetPowerInfo(Load)->HasPower());
	EXPECT_EQ(Stove->GetProductionIndicatorStatus(), EProductionStatus::IS_PRODUCING);
}

// Two storages feed one stove through separate inputs. First the item is no fuel at all, then it
// is a fuel of another kind than the slot holds. In both cases it has to stay in its storage while
// the peat keeps coming in.
TEST_F(Generators, AnItemThatDoesNotFitStaysWhereItIsAndBlocksNoOtherInput)
{
	FTestWorld& World = Open();
	auto* const Stove = SpawnBuilding<AKRBuildableGeneratorFuel>(World, TestContent(TEXT("OldStove")), FTransform(PlantSite));
	AKRBuildableStorage* const First = SpawnStorage(World, PlantSite - FVector(1000, 0, 0), Cinder, 5);
	AKRBuildableStorage* const Second = SpawnStorage(World, PlantSite - FVector(2000, 0, 0), Peat, 130);
	LinkBuildings(First, Stove);
	LinkBuildings(Second, Stove);
	Advance(1.f);
	EXPECT_EQ(First->GetStorageInventory()->GetNumItems(Cinder), 5);

	// Lignite is a fuel of this stove, but the slot holds peat.
	First->GetStorageInventory()->Empty();
	First->GetStorageInventory()->AddStack(FInventoryStack(5, Lignite));
	Advance(10.f);
	EXPECT_TRUE(Stove->IsValidFuel(Lignite));
	EXPECT_EQ(First->GetStorageInventory()->GetNumItems(Lignite), 5);
	const int32 Stack = UKRItemDescriptor::GetStackSize(Peat);
	// 130 pieces are more than one stack, so the slot and not the storage sets the limit. Nothing
	// burns without a circuit, which makes both counts exact and shows that no piece got lost on
	// the way.
	EXPECT_EQ(Stove->GetFuelInventory()->GetNumItems(Peat), Stack);
	EXPECT_EQ(Second->GetStorageInventory()->GetNumItems(Peat), 130 - Stack);
	EXPECT_FALSE(Stove->IsProducing()); // It is on no circuit.
}

TEST_F(Generators, AFuelThatARecipeMakesIsListedOnlyOnceTheRecipeIsAvailable)
{
	using FFuels = TArray<TSubclassOf<UKRItemDescriptor>>;
	FTestWorld& World = Open();
	auto* const Stove = SpawnPlant(World, TestContent(TEXT("OldStove")));
	EXPECT_EQ(Stove->GetAvailableFuelClasses(nullptr), FFuels({ Lignite }));
	AKRRecipeManager::Get(World)->AddAvailableRecipe(Sample(TEXT("Recipe_Peat")));
	// Arrays are equal only in the same order, so peat also has to come before lignite.
	EXPECT_EQ(Stove->GetAvailableFuelClasses(nullptr), FFuels({ Peat, Lignite }));
}

TEST_F(Generators, ALoadAmountOfZeroBurnsNothing)
{
	FTestWorld& World = Open();
	// Each pass spoils one of the two amounts and fills both slots, so only the zero can be what
	// stops the boiler. Neither resource may be loaded then, not even the one whose amount is
	// still valid.
	for (const TCHAR* Amount : { TEXT("mFuelLoadAmount"), TEXT("mSupplementalLoadAmount") })
	{
		auto* const Boiler = SpawnPlant(World, TEXT("Build_OilBoiler"));
		SetValue(Boiler, Amount, 0);
		Boiler->GetFuelInventory()->AddStackToIndex(0, FInventoryStack(5000, Oil));
		Boiler->GetFuelInventory()->AddStackToIndex(1, FInventoryStack(5000, Water));
		Draw(50.f, 1.f);
		EXPECT_FALSE(Boiler->IsProducing());
		EXPECT_EQ(Boiler->GetFuelAmount(), 0.f);
		EXPECT_EQ(Boiler->GetSupplementalAmount(), 0.f);
	}
}

TEST_F(Generators, AClientKnowsOfTheFuelAndGetsTheReadoutsWhileItsPlayerInteracts)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	AKRCharacterPlayer* const Player = BringPlayerToPlant(Server);
	auto* const Boiler = SpawnPlant(Server, TEXT("Build_OilBoiler"));
	Advance(1.f);
	const auto* const Seen = FindBuildingAt<AKRBuildableGeneratorFuel>(Client, PlantSite);
	ASSERT_TRUE(Seen);
	EXPECT_TRUE(Seen->IsValidFuel(Oil));
	EXPECT_FALSE(Seen->HasFuel());

	Boiler->GetFuelInventory()->AddStackToIndex(0, FInventoryStack(5000, Oil));
	Boiler->GetFuelInventory()->AddStackToIndex(1, FInventoryStack(5000, Water));
	Advance(0.5f);
	Draw(10.f, 1.f);
	EXPECT_TRUE(Seen->HasFuel() && Seen->HasSupplementalResource());
	EXPECT_EQ(Seen->GetCurrentFuelClass().Get(), Oil);
	// Without interaction the client knows which fuel is in use, but not how much of the load is
	// left. Its copy still shows zero.
	EXPECT_EQ(Seen->GetFuelAmount(), 0.f);

	IKRUseableInterface::Execute_RegisterInteractingPlayer(Boiler, Player);
	Advance(1.f);
	EXPECT_FLOAT_EQ(Seen->GetLoadPercentage(), 0.1f);
	// Burning stops here, so the values on both sides come to rest and can be compared exactly.
	Draw(0.f, 1.f);
	EXPECT_EQ(Seen->GetFuelAmount(), Boiler->GetFuelAmount());
	EXPECT_EQ(Seen->GetSupplementalAmount(), Boiler->GetSupplementalAmount());
	EXPECT_EQ(Seen->GetFuelInventory()->GetNumItems(Water), Boiler->GetFuelInventory()->GetNumItems(Water));
}

TEST_F(Generators, WasteIsSpreadOverTheLoadOwedAcrossARestartAndCarriedOff)
{
	FTestWorld& World = Open();
	auto* Pile = SpawnPlant<AKRBuildableGeneratorNuclear>(World, TEXT("Build_GlowPile"));
	Pile->GetFuelInventory()->AddStack(FInventoryStack(2, Rod));
	Advance(1.f);
	const int32 Stored = Pile->GetWasteInventory()->GetNumItems(Cinder);
	// Keeps the next check from passing on an untouched rod, for which both sides would be 0.
	EXPECT_GT(Stored, 0);
	// Waste appears bit by bit as the rod burns, and the part still owed is rounded up. With 0.75
	// of the rod left, 8 cinders are owed and 2 are stored.
	EXPECT_EQ(Stored, 10 - FMath::CeilToInt(10 * Pile->GetFuelAmount()));

	FTestWorld& Loaded = Restart(World);
	Pile = FindBuildingAt<AKRBuildableGeneratorNuclear>(Loaded, PlantSite);
	AKRBuildableStorage* const Dump = SpawnStorage(Loaded, PlantSite + FVector(0, 1000, 0));
	LinkBuildings(Pile, Dump);
	Advance(12.f);
	// Two rods make 20 cinders, and they have to arrive in full although the restart came in the
	// middle of the first.
	EXPECT_EQ(Dump->GetStorageInventory()->GetNumItems(Cinder), 20);
}

TEST_F(Generators, OwedWasteThatCannotBeStoredGivesNoFreePower)
{
	FTestWorld& World = Open();
	auto* const Pile = SpawnPlant<AKRBuildableGeneratorNuclear>(World, TestContent(TEXT("MixedPile")));
	Pile->GetFuelInventory()->AddStack(FInventoryStack(1, Rod));
	Advance(1.f);
	const int32 CarriedOff = Pile->GetWasteInventory()->GetNumItems(Cinder);
	Pile->GetWasteInventory()->Empty();
	// Peat takes the waste slot, so the rest of the rod's cinder fits nowhere. The lignite added
	// next must not let the pile run on while that debt is open.
	Pile->GetWasteInventory()->AddStack(FInventoryStack(1, Peat));
	Pile->GetFuelInventory()->AddStack(FInventoryStack(1, Lignite));
	Advance(8.f);
	EXPECT_FALSE(Pile->IsProducing());
	EXPECT_EQ(Pile->GetCurrentGeneratorNuclearWarning(), EGeneratorNuclearWarning::GNW_MissmatchBetweenInputAndWaste);

	Pile->GetWasteInventory()->Empty();
	Advance(10.f);
	// What was removed by hand above is not made again: if 2 cinders were taken, 8 follow. Only
	// after that is the lignite used up.
	EXPECT_EQ(Pile->GetWasteInventory()->GetNumItems(Cinder), 10 - CarriedOff);
	EXPECT_EQ(Pile->GetFuelInventory()->GetNumItems(Lignite), 0);
}

TEST_F(Generators, WasteOwedForAFuelThatHasLeftTheGameIsDropped)
{
	FTestWorld& World = Open();
	auto* const Pile = SpawnPlant<AKRBuildableGeneratorNuclear>(World, TEXT("Build_GlowPile"));
	// Sets a debt of 3 while no fuel is current, so nothing tells which waste it would be. The rod
	// then has to yield its own 10 and not 13.
	SetValue(Pile, TEXT("mWasteLeftFromCurrentFuel"), 3);
	Pile->GetFuelInventory()->AddStack(FInventoryStack(1, Rod));
	Advance(8.f);
	EXPECT_EQ(Pile->GetWasteInventory()->GetNumItems(Cinder), 10);
}

TEST_F(Generators, FaultyContentIsNamedInTheLogAndStopsNothingElse)
{
	using FFuels = TArray<TSoftClassPtr<UKRItemDescriptor>>;
	const FLogLines Log;
	FTestWorld& World = Open();
	// Spawns one more boiler with a single wrong property and looks for the message about it. The
	// cases share a world, so each fault also has to leave the world running for the next. Value
	// is generic because the properties hold arrays, a class and a number.
	const auto ExpectFault = [&](const TCHAR* Property, const auto& Value, const TCHAR* Fault)
	{
		SpawnBuilding(World, Sample(TEXT("Build_OilBoiler")), FTransform(PlantSite), [&](AKRBuildable& New) { SetValue(&New, Property, Value); });
		Advance(1.0);
		EXPECT_TRUE(Log.Contains(Fault)) << TCHAR_TO_UTF8(Fault);
	};
	ExpectFault(TEXT("mDefaultFuelClasses"), FFuels(), TEXT("Build_OilBoiler_C has no fuel"));
	ExpectFault(TEXT("mDefaultFuelClasses"), FFuels({ TSoftClassPtr<UKRItemDescriptor>(Peat), TSoftClassPtr<UKRItemDescriptor>(Oil) }),
		TEXT("Build_OilBoiler_C mixes solid and fluid fuels"));
	ExpectFault(TEXT("mSupplementalResourceClass"), TSubclassOf<UKRItemDescriptor>(Peat), TEXT("Build_OilBoiler_C is not a fluid"));
	// Slot 0 is the one for the fuel, so the supplement may not use it as well.
	ExpectFault(TEXT("mSupplementalInventoryIndex"), 0, TEXT("Build_OilBoiler_C has an invalid slot index"));
}
