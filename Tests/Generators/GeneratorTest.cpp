/*
 * Runs generators in a test world and compares what they burn with the power they deliver.
 * SpawnPlant builds a plant at a fixed site and wires it to a load, Draw sets what that load asks
 * for and lets time pass, and the tests then read inventories, warnings or power figures. Load is
 * shared between the two helpers, so SpawnPlant has to run before Draw.
 */
#include "Buildables/KRBuildableGeneratorGeoThermal.h"
#include "Buildables/KRBuildableGeneratorNuclear.h"
#include "Machines.h"
#include "Pipes.h"
#include "PowerGrid.h"
#include "Resources/KRResourceNodeGeyser.h"

namespace
{
	const FVector PlantSite(0.0, 0.0, 5000.0);
	const FVector LoadSite(1000.0, 0.0, 5000.0);

	UClass* Sample(const TCHAR* Name) { return LoadContentClass(FString(TEXT("Generators/")) + Name); }

	class Generators : public FBuildingFixture
	{
	protected:
		/** Spawns a plant that is wired to a load, which draws nothing yet. */
		template<class T = AKRBuildableGeneratorFuel> T* SpawnPlant(UWorld* World, const TCHAR* Name)
		{
			T* const Plant = SpawnBuilding<T>(World, Sample(Name), FTransform(PlantSite));
			Load = SpawnPowerLoad(World, LoadSite, 0.f);
			Wire(Plant, Load);
			return Plant;
		}

		void Draw(float Megawatts, float Seconds)
		{
			GetPowerInfo(Load)->SetTargetConsumption(Megawatts);
			Advance(Seconds);
		}

		// Set by SpawnPlant and null until then. Draw and the tests look up its power info.
		AActor* Load = nullptr;
		UClass* const Peat = Sample(TEXT("Desc_Peat"));
		UClass* const Oil = Sample(TEXT("Desc_LampOil"));
		UClass* const Rod = Sample(TEXT("Desc_GlowRod"));
		UClass* const Cinder = Sample(TEXT("Desc_Cinder"));
		UClass* const Water = LoadContentClass(TEXT("Items/Desc_Water"));
	};
}

TEST_F(Generators, FuelAndSupplementAddUpToTheEnergyDelivered)
{
	FTestWorld& World = Open();
	auto* const Boiler = SpawnPlant(World, TEXT("Build_OilBoiler"));
	UKRInventoryComponent* const Tanks = Boiler->GetFuelInventory();
	Tanks->AddStackToIndex(0, FInventoryStack(5000, Oil));
	Advance(6.f);
	// Six seconds with oil alone must not start the boiler, which also needs its supplement, the
	// water in slot 1.
	EXPECT_FALSE(Boiler->IsProducing());
	Tanks->AddStackToIndex(1, FInventoryStack(5000, Water));
	Advance(1.f);

	Draw(50.f, 4.f);
	// A draw of 50 against a full capacity of 100 gives 0.5.
	EXPECT_FLOAT_EQ(Boiler->GetLoadPercentage(), 0.5f);
	Draw(90.f, 3.f);
	Draw(0.f, 1.f);
	// The energy drawn is 50 x 4 + 90 x 3 + 0 x 1 = 470. Fuel already taken from the tank but not
	// yet burnt is subtracted, scaled by 100 to the units of the tank. At 0.5 per unit, about 940
	// units of oil are gone.
	EXPECT_NEAR((5000 - Tanks->GetNumItems(Oil) - Boiler->GetFuelAmount() * 100) * 0.5, 470.0, 0.1);
	EXPECT_NEAR(5000 - Tanks->GetNumItems(Water) - Boiler->GetSupplementalAmount() * 100, 470.0 * 4, 0.5);

	Boiler->SetPendingPotential(0.5f);
	EXPECT_FLOAT_EQ(Boiler->GetPowerInfo()->GetDynamicProductionCapacity(), 50.f);
}

TEST_F(Generators, TakesFuelAndSupplementFromTheirOwnPipes)
{
	FTestWorld& World = Open();
	auto* const Boiler = SpawnPlant(World, TEXT("Build_OilBoiler"));
	LinkByPipe(SpawnFluidSource(World, PlantSite + FVector(-900, -100, 100), Oil), FindComponent<UKRPipeConnectionComponent>(Boiler, TEXT("PipeInput0")));
	LinkByPipe(SpawnFluidSource(World, PlantSite + FVector(-900, 100, 100), Water), FindComponent<UKRPipeConnectionComponent>(Boiler, TEXT("PipeInput1")));
	Advance(10.f);
	Draw(80.f, 2.f);
	EXPECT_TRUE(GetPowerInfo(Load)->HasPower());
	EXPECT_TRUE(Boiler->GetFuelInventory()->GetStackFromIndex(0).Item.IsOf(Oil));
	EXPECT_TRUE(Boiler->GetFuelInventory()->GetStackFromIndex(1).Item.IsOf(Water));
}

TEST_F(Generators, ResumesAHalfBurntLoadAfterARestart)
{
	FTestWorld& World = Open();
	auto* Stove = SpawnPlant(World, TEXT("Build_PeatStove"));
	LinkBuildings(SpawnStorage(World, PlantSite - FVector(1000, 0, 0), Peat, 3), Stove);
	Advance(6.f);
	Draw(15.f, 3.f);
	Draw(0.f, 1.f);

	// The stove is looked up again by its place, because the old pointer belongs to the world
	// before the restart.
	Stove = FindBuildingAt<AKRBuildableGeneratorFuel>(Restart(World), PlantSite);
	// The load took 15 x 3 = 45, which is half of one piece of peat, so a whole piece holds about
	// 90.
	EXPECT_NEAR(Stove->GetFuelAmount(), 0.5f, 0.01f);
	EXPECT_EQ(Stove->GetFuelInventory()->GetNumItems(Peat), 1);
}

TEST_F(Generators, NuclearPlantStopsOnAFullWasteSlotAndLosesNoWaste)
{
	FTestWorld& World = Open();
	auto* const Pile = SpawnPlant<AKRBuildableGeneratorNuclear>(World, TEXT("Build_GlowPile"));
	Pile->GetFuelInventory()->AddStack(FInventoryStack(2, Rod));
	Pile->GetWasteInventory()->AddStack(FInventoryStack(45, Cinder));
	Advance(12.f);
	EXPECT_FALSE(Pile->IsProducing());
	EXPECT_EQ(Pile->GetCurrentGeneratorNuclearWarning(), EGeneratorNuclearWarning::GNW_WasteFull);

	// Emptying the slot removes the 45 old pieces, so the 15 counted below are all new waste.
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
	Cap->SetExtractableResource(Geyser);
	EXPECT_FLOAT_EQ(Cap->GetMaxPowerProduction(), 200.f);

	// Half a cycle apart, the rise and the fall of the curve add up to its lowest plus its highest output.
	Advance(6.f);
	const float First = Cap->GetPowerInfo()->GetBaseProduction();
	Advance(30.f);
	// The highest output is 200, so a sum of 300 puts the lowest at 100. A first reading of 120,
	// for example, has to be followed by 180.
	EXPECT_NEAR(First + Cap->GetPowerInfo()->GetBaseProduction(), 300.f, 1.f);
	Cap->Destroy();
	EXPECT_FALSE(Geyser->IsOccupied());
}

TEST_F(Generators, APlantWithoutFuelOrWithMixedFuelsStopsTheServer)
{
	using FFuels = TArray<TSoftClassPtr<UKRItemDescriptor>>;
	const auto SpawnStoveFor = [this](const FFuels& Fuels)
	{
		// The world is opened inside the lambda, so it is the process that is expected to die that
		// opens it. The property is found by name and its type is not checked here, so both the
		// name and FFuels must match the member of the class.
		SpawnBuilding(Open(), Sample(TEXT("Build_PeatStove")), FTransform(PlantSite),
			[&](AKRBuildable& New) { *New.GetClass()->FindPropertyByName(TEXT("mDefaultFuelClasses"))->ContainerPtrToValuePtr<FFuels>(&New) = Fuels; });
	};
	const FFuels Mixed = { TSoftClassPtr<UKRItemDescriptor>(Peat), TSoftClassPtr<UKRItemDescriptor>(Oil) };
	// This style starts the test program anew for each death check instead of carrying on in a
	// forked copy, which matters in a process with several threads.
	GTEST_FLAG_SET(death_test_style, "threadsafe");
	EXPECT_DEATH(SpawnStoveFor(FFuels()), "Build_PeatStove_C has no fuel");
	EXPECT_DEATH(SpawnStoveFor(Mixed), "Build_PeatStove_C mixes solid and fluid fuels");
}
