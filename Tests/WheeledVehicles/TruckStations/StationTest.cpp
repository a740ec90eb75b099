/*
 * Sets up docking stations, trucks, paths and belts in a test world, lets time pass and checks
 * where items, fuel and trucks end up. Each test calls OpenYard first, because Build and the
 * spawning helpers work on the world behind Server. Trucks either follow a path given to them with
 * DrivePath or are put in place by hand, and the tests change power, load mode or stock between
 * calls of Advance and AdvanceUntil. Restart hands back another world, so after it Server is
 * reassigned and actors are looked up again instead of being reached through old pointers.
 */
#include "Belts.h"
#include "Buildables/KRBuildableDockingStation.h"
#include "CountItems.h"
#include "Machines.h"
#include "TruckPaths.h"
#include "WheeledVehicles/KRDockingStationInfo.h"
#include "WheeledVehicles/KRSplinePathMovementComponent.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"
#include "YardFixture.h"
#include "SeedOf.h"

namespace
{
	/** Far from where the players arrive, so that trucks are simulated there. */
	const FVector Moor(-35000, -30000, 0);

	UClass* Peat() { return LoadContentClass(TEXT("Generators/Desc_Peat")); }

	class TruckStations : public FYardFixture
	{
	protected:
		// Goes through the truck's info and dereferences it without a check, so the truck needs
		// both an info and a simulation movement by the time this is called.
		static UKRSplinePathMovementComponent& MovementOf(const AKRWheeledVehicle& Truck) { return *Truck.GetInfo()->GetSimulationMovement(); }

		// The station has power from the start, so a test about a station without power has to cut
		// it afterwards. Yaw is in degrees; 180 turns the station to face the other way.
		AKRBuildableDockingStation& Build(const FVector& Location, double Yaw = 0)
		{
			AKRBuildableDockingStation* const Station = SpawnBuilding<AKRBuildableDockingStation>(
				*Server, LoadContentClass(TEXT("WheeledVehicles/Build_Wainhouse")), FTransform(FRotator(0, Yaw, 0), Location));
			GivePower(Station);
			return *Station;
		}
	};
}

TEST_F(TruckStations, NoItemIsLostBetweenBeltsStationsAndTrucks)
{
	OpenYard();
	const auto At = [](double X, double Y) { return Moor + FVector(X, Y, 0); };
	AKRBuildableDockingStation& Source = Build(At(0, 0));
	AKRBuildableDockingStation& Target = Build(At(0, 6000), 180);
	Target.SetIsInLoadMode(false);
	// This first fuel is there before the belt from Bunker has brought any, so the first truck
	// does not depend on that belt.
	Source.GetFuelInventory()->AddStack(FInventoryStack(100, Peat()));
	AKRBuildableStorage* const Stock = SpawnStorage(*Server, At(-2000, -600), Clay(), 1600);
	AKRBuildableStorage* const Goods = SpawnStorage(*Server, At(-2000, 6500));
	AKRBuildableStorage* const Bunker = SpawnStorage(*Server, At(-2000, -2000), Peat(), 500);
	SpawnBelt(*Server, LoadContentClass(FastBelt), At(-1800, -600), MakeStraightSpline(FVector(1000, 0, 0)), GetOutput(Stock), GetInput(&Source));
	// Peat goes to input 1 and clay to the default input. The last check of the test relies on
	// this separation.
	SpawnBelt(*Server, LoadContentClass(FastBelt), At(-1800, -2000), MakeStraightSpline(FVector(1000, 0, 0)), GetOutput(Bunker), GetInput(&Source, 1));
	SpawnBelt(*Server, LoadContentClass(FastBelt), At(-1800, 6500), MakeStraightSpline(FVector(1000, 0, 0)), GetOutput(&Target), GetInput(Goods));

	// A loop of eight points around both stations. The two points at (0, 0) and (0, 6000) match
	// the places of Source and Target, and trucks are added at the last point, (-4500, 3000).
	AKRDrivingTargetList& Path = *LayPath(*Server,
		{ { At(-3000, 0) }, { At(0, 0), 0 }, { At(3000, 0) }, { At(4500, 3000) }, { At(3000, 6000) }, { At(0, 6000), 0 }, { At(-3000, 6000) },
			{ At(-4500, 3000) } });
	TArray<AKRWheeledVehicle*> Trucks;
	FRandomStream Random(SeedOf(5));
	// The clay that should exist in the world. It starts as the content of Stock and falls only
	// when a dismantled truck takes its load away.
	int32 Expected = 1600;
	for (int32 Step = 0; Step < 300; ++Step)
	{
		// Adds at most one truck a step, so the third comes at step 2, and a dismantled one is
		// replaced a step later. A tick passes between spawning a truck and sending it off, as in
		// the other tests that use DrivePath.
		if (Trucks.Num() < 3)
		{
			AKRWheeledVehicle* const Truck = Trucks.Add_GetRef(SpawnTruck(*Server, At(-4500, 3000), 270));
			Tick();
			DrivePath(*Truck, Path);
		}
		// Of ten equally likely draws, one cuts the power of Source, one that of Target, one may
		// dismantle a truck and the other seven restore power to both. A station can therefore
		// stay dark for several steps, in the middle of a transfer too.
		switch (Random.RandRange(0, 9))
		{
		case 0: GivePower(&Source, false); break;
		case 1: GivePower(&Target, false); break;
		case 2:
			if (Step % 3 == 0 && Trucks.Num() > 1) // The path goes with its last truck.
			{
				AKRWheeledVehicle* const Truck = Trucks[Random.RandRange(0, Trucks.Num() - 1)];
				// The load has to be counted before the truck is dismantled. A truck with 200
				// clay, for example, lowers 1600 to 1400.
				Expected -= Truck->GetStorageInventory()->GetNumItems(Clay()); // The player gets it.
				IKRDismantleInterface::Execute_Dismantle(Truck);
				Trucks.Remove(Truck);
			}
			break;
		default: GivePower(&Source), GivePower(&Target);
		}
		// Puts a station on a waypoint that trucks are already driving over. No belt feeds it, so
		// it must not change the total.
		if (Step == 100)
		{
			Build(At(3000, 0));
		}
		Advance(2.0);
		// Counting after each step ends the test at the first step that loses or doubles an item,
		// and prints that step.
		ASSERT_EQ(CountItems(*Server, Clay()), Expected) << Step;
	}
	// After 300 steps of 2 seconds, all clay that was not taken away with a truck must have
	// arrived, with none left in stations, on belts or on the road.
	EXPECT_EQ(Goods->GetStorageInventory()->GetNumItems(Clay()), Expected);
	// Neither kind of item may have slipped into the other's inventory: no clay among the fuel and
	// no peat among the goods.
	EXPECT_EQ(Source.GetFuelInventory()->GetNumItems(Clay()) + Source.GetInventory()->GetNumItems(Peat()), 0);
}

TEST_F(TruckStations, ATruckSqueezesPastAParkedOneAndDocks)
{
	OpenYard();
	const auto At = [](double X, double Y) { return Moor + FVector(X, Y, 0); };
	AKRBuildableDockingStation& Station = Build(Moor);
	AKRWheeledVehicle& Parked = *SpawnTruck(*Server, At(-1000, 165), 90);
	AKRWheeledVehicle& Truck = *SpawnTruck(*Server, At(-3000, 0));
	Tick();
	// The parked truck gets a path with a single point at its own place, 165 to the side of the
	// line that the other truck takes along Y = 0.
	DrivePath(Parked, *LayPath(*Server, { { At(-1000, 165), 0, 600.f } }));
	Advance(1.0);
	DrivePath(Truck, *LayPath(*Server, { { At(-3000, 0) }, { At(-2000, 0) }, { At(0, 0), 0, 1.f }, { At(3000, 0) }, { At(0, -3000) } }));
	// The truck must be seen blocked first, and still be blocked 10 seconds later. Without this,
	// docking would also succeed if the parked truck were not in the way at all.
	ASSERT_TRUE(AdvanceUntil([&] { return MovementOf(Truck).IsBlocked(); }, 10.0));
	Advance(10.0);
	EXPECT_TRUE(MovementOf(Truck).IsBlocked());
	ASSERT_TRUE(AdvanceUntil([&] { return MovementOf(Truck).IsDocked(); }, 20.0));
	EXPECT_EQ(Station.GetDockedActor(), &Truck);
}

TEST_F(TruckStations, ARoadOverOrUnderAStationDoesNotStopThere)
{
	OpenYard();
	const FVector Deck(0, 0, 450);
	BuildLightweight(*Server, TEXT("GreatSlab"), Moor + Deck - FVector(0, 0, 50));
	// Runs four rounds: station first or path first, each with the station on the ground and on
	// the deck.
	for (const bool bIsPathFirst : { false, true })
	{
		// Lay fills this in exactly once a round, either before or after the station is built, so
		// it is set by the time the points are read.
		AKRDrivingTargetList* Path = nullptr;
		const auto Lay = [&] { Path = LayPath(*Server, { { Moor }, { Moor + FVector(4000, 0, 0) }, { Moor + Deck }, { Moor - FVector(4000, 0, 0) } }); };
		for (const FVector& Floor : { FVector::ZeroVector, Deck })
		{
			if (bIsPathFirst)
			{
				Lay();
			}
			AKRBuildableDockingStation& Station = Build(Moor + Floor);
			if (!bIsPathFirst)
			{
				Lay();
			}
			for (const AKRTargetPoint* const Point : PointsOf(*Path))
			{
				// Compares two truth values: a point must find the station if it lies at the
				// station's own place, and must not otherwise. With the station on the deck, only
				// the point at Moor + Deck may find it, though the one at Moor has the same X and
				// Y.
				EXPECT_EQ(Point->FindDockingStation() == &Station, Point->GetActorLocation().Equals(Moor + Floor)) << bIsPathFirst << ", " << Floor.Z;
			}
			// Both have to go before the next round, or its points could find a station left over
			// from this one.
			Station.Destroy();
			Path->Destroy();
		}
	}

	// The docking point of a station on a slope lies partly in the floor, and is looked at again after a load.
	const AKRBuildableDockingStation& Station = Build(Moor + Deck);
	// Lays a new path of one point at each call, so each height is looked up afresh. Heights count
	// from the deck: -150 is 300 above Moor and -300 is 150 above it.
	const auto FindStationAtHeight = [&](double Height)
	{ return PointsOf(*LayPath(*Server, { { Moor + Deck + FVector(0, 0, Height) } }))[0]->FindDockingStation(); };
	EXPECT_EQ(FindStationAtHeight(-150), &Station);
	EXPECT_EQ(FindStationAtHeight(-300), nullptr) << "A truck just fits under the deck.";

	// Players also lay floors over a road that trucks already drive. It keeps its station.
	for (const double Height : { 50.0, 150.0 })
	{
		BuildLightweight(*Server, TEXT("GreatSlab"), Moor + Deck + FVector(0, 0, Height));
	}
	EXPECT_EQ(FindStationAtHeight(0), &Station);
}

TEST_F(TruckStations, ARoadUnderAStationDoesNotStopThereEvenWhereTheFloorEndsWithTheDockArea)
{
	OpenYard();
	const FVector Deck(0, 0, 450);
	BuildLightweight(*Server, TEXT("Slab"), Moor + Deck - FVector(0, 0, 50));
	Build(Moor + Deck);
	for (const double Distance : { -405.0, 0.0, 405.0 }) // A recording has its point where the truck comes into the area.
	{
		// All three points lie on the ground, 450 below the station: one in the middle and one
		// near each end of its area.
		EXPECT_EQ(PointsOf(*LayPath(*Server, { { Moor + FVector(Distance, 0, 0) } }))[0]->FindDockingStation(), nullptr) << Distance;
	}
}

TEST_F(TruckStations, AHandDrivenTruckIsServedByOneStationAtATime)
{
	AKRCharacterPlayer* const Player = CastChecked<AKRCharacterPlayer>(OpenYard().Join(TEXT("?Name=Ada"))->GetPawn());
	// Brings the player close, because a truck far from players would be simulated. The assertion
	// on IsSimulated below confirms that this one is not.
	FWalkerFixture::Place(Player, Moor + FVector(0, 1500, 0));

	// The areas of the two stations overlap between X = 200 and 400.
	AKRBuildableDockingStation& First = Build(Moor);
	AKRBuildableDockingStation& Second = Build(Moor + FVector(600, 0, 0));
	Second.SetIsInLoadMode(false);
	for (AKRBuildableDockingStation* const Station : { &First, &Second })
	{
		Station->GetFuelInventory()->AddStack(FInventoryStack(100, Peat()));
	}
	AKRWheeledVehicle& Truck = *SpawnTruck(*Server, Moor + FVector(-3000, 0, 20));
	Truck.GetFuelInventory()->Empty();
	Truck.GetStorageInventory()->AddStack(FInventoryStack(30, Clay()));
	Advance(1.0);
	ASSERT_FALSE(Truck.IsSimulated());

	// The order matters, as X = 300 lies in both areas. Coming from outside, the truck gets First;
	// at 900 only Second reaches it; back at 300 it keeps Second, because it has not left that
	// area. At -3000 it has no station.
	const struct
	{
		double X;
		const AKRBuildableDockingStation* Station;
		EManualDockingState State;
	} Places[] = { { 300, &First, EManualDockingState::MDS_CanLoad }, { 900, &Second, EManualDockingState::MDS_CanUnload },
		{ 300, &Second, EManualDockingState::MDS_CanUnload }, { -3000, nullptr, EManualDockingState::MDS_NoDocking } };
	for (const auto& Place : Places)
	{
		Truck.SetActorLocation(Moor + FVector(Place.X, 0, 20), false, nullptr, ETeleportType::TeleportPhysics);
		Advance(0.5);
		EXPECT_EQ(Truck.GetRefuelingStation(), Place.Station) << Place.X;
		EXPECT_EQ(Truck.GetManualDockingState(), Place.State) << Place.X;
	}
	// The tank was emptied above and nothing has called for docking yet, so standing in a
	// station's area is enough to be refuelled.
	EXPECT_TRUE(Truck.HasFullTank());

	// Docked by hand, it is unloaded until it leaves the area.
	Truck.SetActorLocation(Moor + FVector(800, 0, 20), false, nullptr, ETeleportType::TeleportPhysics);
	Advance(0.5);
	Truck.DockToRefuelingStation();
	EXPECT_EQ(Second.GetDockedActor(), &Truck);
	// Once the truck is docked, docking is no longer on offer, although it still stands in the
	// area.
	EXPECT_EQ(Truck.GetManualDockingState(), EManualDockingState::MDS_NoDocking);
	float Time = 0.f;
	EXPECT_EQ(Truck.GetTransferAnimationState(2.f, Time), ETransferAnimationState::TS_Unloading);
	EXPECT_TRUE(AdvanceUntil([&] { return !Second.IsLoadUnloading(); }, 10.0));
	EXPECT_EQ(Second.GetInventory()->GetNumItems(Clay()), 30);
	// Slightly longer than the 2 seconds passed to GetTransferAnimationState, after which the
	// finished transfer no longer shows.
	Advance(2.1);
	EXPECT_EQ(Truck.GetTransferAnimationState(2.f, Time), ETransferAnimationState::TS_None);
	Truck.SetActorLocation(Moor + FVector(-3000, 0, 20), false, nullptr, ETeleportType::TeleportPhysics);
	Advance(0.1);
	EXPECT_FALSE(Second.GetDockedActor() || Truck.GetInfo()->GetCurrentStation());
}

TEST_F(TruckStations, AStationThatIsBuiltAgainAtOnceServesTheSameTrucks)
{
	OpenYard();
	AKRBuildableDockingStation& Old = Build(Moor);
	// The same point is asked before and after the rebuild. The path is not laid again, so the
	// point itself has to take up the new station.
	const AKRTargetPoint* const Point = PointsOf(*LayPath(*Server, { { Moor }, { Moor + FVector(4000, 0, 0) }, { Moor - FVector(4000, 0, 0) } }))[0];
	ASSERT_EQ(Point->FindDockingStation(), &Old);
	IKRDismantleInterface::Execute_Dismantle(&Old);
	Advance(0.5);
	const AKRBuildableDockingStation& New = Build(Moor, 180);
	Advance(5.0);
	EXPECT_EQ(Point->FindDockingStation(), &New);
}

TEST_F(TruckStations, ADismantledTruckIsServedNoMore)
{
	OpenYard();
	AKRBuildableDockingStation& Station = Build(Moor);
	Station.GetInventory()->AddStack(FInventoryStack(100, Clay()));
	Station.GetFuelInventory()->AddStack(FInventoryStack(100, Peat()));
	AKRWheeledVehicle& Truck = *SpawnTruck(*Server, Moor);
	Advance(0.5);
	ASSERT_EQ(Truck.GetRefuelingStation(), &Station);
	Truck.DockToRefuelingStation();
	// No time passes between docking and dismantling, so the station has had no chance to hand
	// anything over and both stocks must still be 100 at the end.
	IKRDismantleInterface::Execute_Dismantle(&Truck);
	EXPECT_FALSE(Station.GetDockedActor() || Truck.GetRefuelingStation());
	EXPECT_FALSE(Station.DockActor(&Truck));
	Advance(1.5);
	EXPECT_EQ(Station.GetInventory()->GetNumItems(Clay()), 100);
	EXPECT_EQ(Station.GetFuelInventory()->GetNumItems(Peat()), 100);
}

TEST_F(TruckStations, ATruckWaitsForItsUnloadingForPowerAndForTheFuelOfALap)
{
	OpenYard();
	AKRBuildableDockingStation& Station = Build(Moor);
	Station.SetIsInLoadMode(false);
	AKRDrivingTargetList& Path = *LayPath(
		*Server, { { Moor - FVector(3000, 0, 0) }, { Moor, 0, 1.f }, { Moor + FVector(3000, 0, 0) }, { Moor + FVector(0, 3000, 0) } });
	AKRWheeledVehicle& Truck = *SpawnTruck(*Server, Moor - FVector(3000, 0, 0));
	Truck.GetStorageInventory()->AddStack(FInventoryStack(400, Clay()));
	Tick();
	DrivePath(Truck, Path);
	ASSERT_TRUE(AdvanceUntil([&] { return Truck.GetInfo()->GetCurrentStation() == &Station; }));
	// Cuts the power as soon as the truck has docked, so the 400 clay cannot be unloaded and the
	// transfer is still open after 100 seconds.
	GivePower(&Station, false);
	Advance(100.0);
	EXPECT_TRUE(Station.IsLoadUnloading() && MovementOf(Truck).IsDocked());

	// Loading does not hold it, but it waits for power and then for the minimum time.
	Station.SetIsInLoadMode(true);
	Advance(20.0);
	EXPECT_TRUE(MovementOf(Truck).IsDocked());
	GivePower(&Station);
	// The truck is still there 9 seconds after power returns and must be gone by 11. The 20
	// seconds without power do not count towards its stay.
	Advance(9.0);
	EXPECT_TRUE(MovementOf(Truck).IsDocked());
	EXPECT_TRUE(AdvanceUntil([&] { return !Truck.GetInfo()->GetCurrentStation(); }, 2.0));

	// One item of peat is far from enough for the next lap, so the truck waits for more.
	Truck.GetFuelInventory()->Empty();
	Truck.GetFuelInventory()->AddStack(FInventoryStack(20, Peat()));
	Station.GetFuelInventory()->AddStack(FInventoryStack(1, Peat()));
	// Sets the need of a lap by hand, so that the truck's 20 peat and the station's single one
	// fall short, while the 60 added later are enough.
	Path.SetPathFuelConsumption(1500.f);
	ASSERT_TRUE(AdvanceUntil([&] { return Truck.GetInfo()->GetCurrentStation() == &Station; }));
	Advance(60.0);
	EXPECT_TRUE(MovementOf(Truck).IsDocked());
	Station.GetFuelInventory()->AddStack(FInventoryStack(60, Peat()));
	EXPECT_TRUE(AdvanceUntil([&] { return !Truck.GetInfo()->GetCurrentStation(); }, 2.0));
	EXPECT_EQ(Station.GetInfo()->GetStationStatus(), EDockingStationStatus::DSS_Operational);

	// Even a full tank does not last for such a lap.
	Path.SetPathFuelConsumption(5000.f);
	Station.GetFuelInventory()->AddStack(FInventoryStack(100, Peat()));
	ASSERT_TRUE(AdvanceUntil([&] { return Truck.GetInfo()->GetCurrentStation() == &Station; }));
	ASSERT_TRUE(AdvanceUntil([&] { return !Truck.GetInfo()->GetCurrentStation(); }));
	EXPECT_EQ(Station.GetInfo()->GetStationStatus(), EDockingStationStatus::DSS_FuelTypeWarning);
}

TEST_F(TruckStations, ClientsSeeTheStationsNameStatusAndRates)
{
	OpenYard();
	FTestWorld& Client = OpenClient(*Server);
	AKRBuildableDockingStation& Station = Build(Moor);
	AKRDockingStationInfo& Info = *Station.GetInfo();
	IKRBuildingTagInterface::Execute_SetBuildingTag(&Info, TEXT("North Gate"));
	IKRBuildingTagInterface::Execute_SetBuildingTag(&Info, TEXT("NORTH GATE"));
	Info.SetStationStatus(EDockingStationStatus::DSS_FuelTypeWarning);
	Advance(1.0);
	// Looked up in the client's world, since Info belongs to the server. What is read from Seen
	// shows what has reached the client.
	AKRDockingStationInfo* const Seen = FindActor<AKRDockingStationInfo>(Client);
	ASSERT_TRUE(Seen);
	EXPECT_EQ(Seen->GetActorRepresentationText().ToString(), TEXT("North Gate"));
	EXPECT_EQ(Seen->GetRealActorLocation(), Moor);
	EXPECT_EQ(Seen->GetStationStatus(), EDockingStationStatus::DSS_FuelTypeWarning);
	Station.Destroy();
	Advance(0.5);
	EXPECT_FALSE(IsValid(FindActor<AKRDockingStationInfo>(Client)));
}

TEST_F(TruckStations, ALoadedWorldGoesOnWithDockedTrucksAndRecordings)
{
	AKRCharacterPlayer* const Player = CastChecked<AKRCharacterPlayer>(OpenYard().Join(TEXT("?Name=Ada"))->GetPawn());
	AKRBuildableDockingStation* Station = &Build(Moor);
	Station->GetInventory()->AddStack(FInventoryStack(500, Clay()));
	IKRBuildingTagInterface::Execute_SetBuildingTag(Station->GetInfo(), TEXT("North Gate"));
	// The player stands near Recorder and far from Moor, so the two trucks are saved in different
	// conditions.
	FWalkerFixture::Place(Player, FVector::ZeroVector);
	AKRWheeledVehicle& Recorder = *SpawnTruck(*Server, FVector(0, 500, 0));
	AKRWheeledVehicle& Truck = *SpawnTruck(*Server, Moor - FVector(3000, 0, 0));
	Advance(1.0);
	Recorder.Server_ToggleRecording();
	DrivePath(Truck, *LayPath(*Server, { { Moor - FVector(3000, 0, 0) }, { Moor, 0 }, { Moor + FVector(3000, 0, 0) }, { Moor + FVector(0, 3000, 0) } }));
	// Stops while the station is still loading, with at least 100 of the 500 clay on the truck, so
	// that the restart falls into a transfer.
	ASSERT_TRUE(AdvanceUntil([&] { return Truck.GetStorageInventory()->GetNumItems(Clay()) >= 100; }));
	ASSERT_EQ(Recorder.GetTargetList(false)->CountTargets(), 1);

	Server = &Restart(*Server);
	Station = FindActor<AKRBuildableDockingStation>(*Server);
	GivePower(Station);
	// Works only with exactly two trucks of which one is recording: if the first is not the one
	// wanted, it takes the next without checking that there is one. It reads Server at each call,
	// so it also serves after the second restart.
	const auto FindTruck = [&](bool bRecording)
	{
		TActorIterator<AKRWheeledVehicle> It(*Server);
		return It->IsRecording() == bRecording ? *It : *++It;
	};
	AKRWheeledVehicle& Loaded = *FindTruck(false);
	EXPECT_EQ(Station->GetInfo()->GetActorRepresentationText().ToString(), TEXT("North Gate"));
	ASSERT_TRUE(AdvanceUntil([&] { return Loaded.GetInfo()->GetCurrentStation() == Station; }, 1.0));
	ASSERT_TRUE(AdvanceUntil([&] { return !Loaded.GetInfo()->GetCurrentStation(); }));
	// What was loaded before the restart and what came after must add up to the whole stock, so
	// nothing is lost or loaded twice.
	EXPECT_EQ(Loaded.GetStorageInventory()->GetNumItems(Clay()), 500);
	EXPECT_TRUE(AdvanceUntil([&] { return Loaded.GetInfo()->GetCurrentStation() == Station; })) << "The truck does not come back";

	// The station's rates come from averages over many laps, which a load must not start afresh.
	ASSERT_TRUE(AdvanceUntil([&] { return !Loaded.GetInfo()->GetCurrentStation(); }));
	const float StackRate = Station->GetMaximumStackTransferRate();
	const float ItemRate = Station->GetItemTransferRate();
	// With a rate of 0 the comparison after the restart would prove nothing, and its tolerance, a
	// thousandth of the rate, would be 0 as well.
	ASSERT_GT(ItemRate, 0.f);
	Server = &Restart(*Server);
	Station = FindActor<AKRBuildableDockingStation>(*Server);
	Advance(1.0);
	EXPECT_NEAR(Station->GetMaximumStackTransferRate(), StackRate, 0.001f * StackRate);
	EXPECT_NEAR(Station->GetItemTransferRate(), ItemRate, 0.001f * ItemRate);

	Server->Join(TEXT("?Name=Ada"));
	Advance(1.0);
	// The recording goes on after two restarts: its first target gains one second of waiting for
	// each second that the truck stands still.
	const AKRTargetPoint& First = *FindTruck(true)->GetTargetList(false)->GetFirst();
	const float WaitTime = First.GetWaitTime();
	Advance(3.0);
	EXPECT_EQ(First.GetWaitTime(), WaitTime + 3.f);
}

TEST_F(TruckStations, ATruckThatIsOlderThanItsStationIsRefuelledThereAfterALoad)
{
	OpenYard();
	// The truck is spawned before the station, and no time passes before the restart, so it cannot
	// be refuelled early. The check for an empty tank after the load confirms this.
	SpawnTruck(*Server, Moor)->GetFuelInventory()->Empty();
	Build(Moor).GetFuelInventory()->AddStack(FInventoryStack(100, Peat()));

	Server = &Restart(*Server);
	GivePower(FindActor<AKRBuildableDockingStation>(*Server));
	EXPECT_FALSE(FindActor<AKRWheeledVehicle>(*Server)->HasFuel());
	Advance(3.0);
	EXPECT_TRUE(FindActor<AKRWheeledVehicle>(*Server)->HasFuel());
}
