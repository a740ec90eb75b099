/*
 * Sends one drone over the ridge and back, and checks its height on the way, the goods at both
 * ends and the recorded trip.
 */
#include "DroneFixture.h"

namespace
{
	using DroneTrips = FDroneFixture;
}

TEST_F(DroneTrips, ADroneCarriesItemsOverTheRidgeAndBringsGoodsBack)
{
	OpenRidge();
	AKRBuildableDroneStation* const Home = Build(West);
	AKRBuildableDroneStation* const Far = Build(East);
	Home->GetInputInventory()->AddStack(FInventoryStack(300, Clay()));
	Far->GetInputInventory()->AddStack(FInventoryStack(50, TinOre()));
	AKRDroneVehicle* const Drone = Hatch(Home);
	Advance(5);
	EXPECT_EQ(Home->GetItemTransferringStage(), EItemTransferringStage::ITS_LOAD) << "without a pairing, it stays and loads";

	Pair(Home, Far);
	double HeightAboveRidge = MAX_flt;
	ASSERT_TRUE(AdvanceUntil(
		[&]
		{
			const FVector Location = Drone->GetActorLocation();
			// Keeps the lowest height above RidgeElevation while the drone is within
			// RidgeHalfWidth of X = 0; samples elsewhere leave it as it is.
			HeightAboveRidge = FMath::Abs(Location.X) < RidgeHalfWidth ? FMath::Min(HeightAboveRidge, Location.Z - RidgeElevation) : HeightAboveRidge;
			return Drone->GetDockedStation() == Far && Drone->GetCurrentDockingState() == EDroneDockingState::DS_DOCKED;
		}));
	EXPECT_GT(HeightAboveRidge, -100);
	// The round trip time gets above 0 when the trip is recorded. The next step leaves time for
	// unloading before the goods are counted.
	ASSERT_TRUE(AdvanceUntil([&] { return Home->GetInfo()->GetLatestRoundTripTime() > 0; }));
	Advance(5);
	EXPECT_EQ(Far->GetOutputInventory()->GetNumItems(Clay()), 300);
	EXPECT_EQ(Home->GetOutputInventory()->GetNumItems(TinOre()), 50);
	EXPECT_EQ(Home->GetInfo()->GetLatestTripOutgoingItemAmount(), 300);
	EXPECT_EQ(Home->GetInfo()->GetLatestTripIncomingItemAmount(), 50);
}
