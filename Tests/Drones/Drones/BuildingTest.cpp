/*
 * Checks how drones and stations come into being through the build gun, through a blueprint and
 * inside a blueprint designer. In each case the question is who owns what: a station has one drone
 * at most, a copied station gets its own info, and a station in a designer is not registered with
 * the drone subsystem. The fixture's setup with two builders serves only the first test.
 */
#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "DroneFixture.h"
#include "Hologram/KRBuildableDroneHologram.h"
#include "Progression/KRRecipeManager.h"

namespace
{
	class DroneBuilding : public FDroneFixture
	{
	protected:
		/** Opens the yard, in which two players stand before a station and hold a drone in their guns. */
		void OpenYardWithStation()
		{
			OpenYard();
			AKRRecipeManager::Get(Server->Get())->AddAvailableRecipe(LoadContentClass(TEXT("Drones/Recipe_TinDove")));
			Station = Build(FVector(1000, 0, 0));
			for (const TCHAR* const Name : { TEXT("Ada"), TEXT("Bob") })
			{
				// The array holds pointers, hence the star on the returned reference. The workers
				// themselves belong to the fixture that hired them.
				FWorker& Builder = *Builders.Add_GetRef(&Hire(Name));
				Builder.Give({ 5, 60 });
				Builder.Choose(TEXT("Drones/Recipe_TinDove"));
			}
		}

		// Gives names such as "KRCDMustSnapStation" with blanks between them, in the order the
		// hologram reports them.
		static FString ReasonsOf(const AKRHologram* Hologram)
		{
			TArray<TSubclassOf<UKRConstructDisqualifier>> Reasons;
			Hologram->GetConstructDisqualifiers(Reasons);
			return FString::JoinBy(Reasons, TEXT(" "), [](TSubclassOf<UKRConstructDisqualifier> Reason) { return Reason->GetName(); });
		}

		AKRBuildableDroneStation* Station = nullptr;
		TArray<FWorker*> Builders;
	};
}

TEST_F(DroneBuilding, OfTwoPlayersWhoBuildADroneOntoOneStationAtOnceOneSucceeds)
{
	OpenYardWithStation();
	for (const FWorker* const Builder : Builders)
	{
		LookAt(*Builder, Station->GetActorLocation() + FVector(-200, 0, 150));
		EXPECT_EQ(ReasonsOf(Builder->Hologram()), TEXT(""));
		// The hologram snaps to the dock, not to the point looked at, so both players aim at
		// exactly the same place.
		EXPECT_TRUE(Builder->Hologram()->GetActorLocation().Equals(Station->GetDroneDockingLocation(), 0.1));
	}
	for (const FWorker* const Builder : Builders)
	{
		Builder->Keys.Press(EKeys::LeftMouseButton);
	}
	Advance(1);
	int32 NumDrones = 0;
	for (TActorIterator<AKRDroneVehicle> It(*Server); It; ++It)
	{
		++NumDrones;
		// Any drone beyond the station's own would fail here, before the count is even compared.
		EXPECT_EQ(*It, Station->GetStationDrone());
		EXPECT_EQ(It->GetHomeStation(), Station);
	}
	EXPECT_EQ(NumDrones, 1);
	EXPECT_EQ(Builders[0]->Carried() + Builders[1]->Carried(), FGoods({ 5, 60 })) << "Only one pays";
	EXPECT_TRUE(ReasonsOf(Builders[0]->Hologram()).Contains(TEXT("KRCDDroneStationHasDrone")));

	// The first player still holds the recipe, so the same hologram now reports the other reason.
	LookAt(*Builders[0], FVector(500, 300, 0));
	EXPECT_TRUE(ReasonsOf(Builders[0]->Hologram()).Contains(TEXT("KRCDMustSnapStation")));
}

TEST_F(DroneBuilding, ACopyFromABlueprintIsAStationOfItsOwnWithoutADrone)
{
	OpenYard();
	Station = Build(FVector::ZeroVector);
	AKRDroneVehicle* const Drone = Hatch(Station);
	// The original has a drone and a partner, so that the copy could wrongly inherit either.
	Pair(Station, Build(FVector(20000, 0, 0)));
	const AKRDroneStationInfo* const Info = Station->GetInfo();
	AKRBlueprintSubsystem& Blueprints = *AKRBlueprintSubsystem::Get(Server->Get());
	FBlueprintRecord Record;
	Record.BlueprintName = TEXT("Dovecote");
	FBlueprintHeader Header;
	ASSERT_TRUE(Blueprints.WriteBlueprintToArchive(Record, FTransform::Identity, { Station }, FIntVector(4, 4, 4), Header));
	// Writing a blueprint must leave the original attached to its own info.
	EXPECT_EQ(Station->GetInfo(), Info);

	UKRBlueprintDescriptor* const Blueprint = Blueprints.CreateBlueprintDescriptor(Record, Header, true);
	Tick();
	TArray<AKRBuildable*> Copies;
	Blueprints.LoadStoredBlueprint(Blueprint, FTransform(FVector(0, 5000, 0)), Copies, false);
	ASSERT_EQ(Copies.Num(), 1);
	// Gives the copy time to receive an info before it is examined.
	Advance(1);
	const auto* const Copy = CastChecked<AKRBuildableDroneStation>(Copies[0]);
	ASSERT_TRUE(Copy->GetInfo());
	EXPECT_NE(Copy->GetInfo(), Info);
	// The original stands at the origin, so the copy is exactly where the transform puts it. An
	// info that kept the old location would show (0, 0, 0).
	EXPECT_EQ(Copy->GetInfo()->GetStationLocation(), FVector(0, 5000, 0));
	EXPECT_FALSE(Copy->GetInfo()->GetPairedStation() || Copy->GetStationDrone() || Copy->GetDockedDrone() || Copy->IsTransferringItems());
	EXPECT_EQ(Drone->GetHomeStation(), Station);
	// The original, its partner and the copy.
	EXPECT_EQ(AKRDroneSubsystem::Get(Server->Get())->GetStations().Num(), 3);
}

TEST_F(DroneBuilding, AStationInADesignerIsNoneOfTheWorldsAndLeavesNothingBehind)
{
	OpenYard();
	auto* const Designer = SpawnBuilding<AKRBuildableBlueprintDesigner>(*Server, TEXT("Blueprints/Build_DraftingYard"), FVector(30000, 0, 0));
	// The callback ties the new station to the designer while it is being spawned, at the
	// designer's own location.
	Station = SpawnBuilding<AKRBuildableDroneStation>(
		*Server, TEXT("Drones/Build_Dovecote"), FVector(30000, 0, 0), [Designer](AKRBuildableDroneStation& New) { New.SetInsideBlueprintDesigner(Designer); });
	EXPECT_TRUE(AKRDroneSubsystem::Get(Server->Get())->GetStations().IsEmpty());
	Dismantle(Station);
	Advance(4);
	// Looks for the info actor itself, since the empty station list would not reveal one left in
	// the world.
	EXPECT_FALSE(FindActor<AKRDroneStationInfo>(*Server));
}
