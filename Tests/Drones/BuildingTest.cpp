/*
 * Lets two players place a drone on the same station in the same moment and checks that the server
 * accepts one. The fixture prepares station, goods and chosen recipe; the test aims both
 * holograms, clicks for both and then counts drones and goods.
 */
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
				FWorker& Builder = *Builders.Add_GetRef(&Hire(Name));
				Builder.Give({ 5, 60 });
				Builder.Choose(TEXT("Drones/Recipe_TinDove"));
			}
		}

		// Joins the class names of all reasons against building, so that a test can search the
		// text for one.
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
		EXPECT_TRUE(Builder->Hologram()->GetActorLocation().Equals(Station->GetDroneDockingLocation(), 0.1));
	}
	// A loop of its own, so that both holograms have been found valid before the first click.
	for (const FWorker* const Builder : Builders)
	{
		Builder->Keys.Press(EKeys::LeftMouseButton);
	}
	Advance(1);
	int32 NumDrones = 0;
	for (TActorIterator<AKRDroneVehicle> It(*Server); It; ++It)
	{
		++NumDrones;
		EXPECT_EQ(*It, Station->GetStationDrone());
		EXPECT_EQ(It->GetHomeStation(), Station);
	}
	EXPECT_EQ(NumDrones, 1);
	// Each player started with {5, 60}. One drone costs just that, so the two together keep one
	// share.
	EXPECT_EQ(Builders[0]->Carried() + Builders[1]->Carried(), FGoods({ 5, 60 })) << "Only one pays";
	EXPECT_TRUE(ReasonsOf(Builders[0]->Hologram()).Contains(TEXT("KRCDDroneStationHasDrone")));

	// Away from the station the hologram has nothing to snap to.
	LookAt(*Builders[0], FVector(500, 300, 0));
	EXPECT_TRUE(ReasonsOf(Builders[0]->Hologram()).Contains(TEXT("KRCDMustSnapStation")));
}
