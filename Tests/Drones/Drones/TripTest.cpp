/*
 * Flies drones between stations on both sides of a ridge and checks that items, energy and trip
 * records come out right when a trip is saved, redirected, cut short, queued or part of a busy
 * network. The tests build and stock stations, hatch a drone, pair its home with a far station and
 * advance the game until the drone reaches the state they want. Several of them repeat one
 * disturbance in each phase of a trip; they share the list of phases and the helper that flies the
 * drone into one. Items are counted over the whole server, so cargo that is lost or doubled on the
 * way shows up as a wrong sum.
 */
#include "Belts.h"
#include "DroneFixture.h"
#include "Machines.h"
#include "SetValue.h"
#include "SeedOf.h"

namespace
{
	// The order of Phases is the order of a flight. The save test runs through the list within one
	// single trip, so a phase out of its place would be waited for in vain.
	class DroneTrips : public FDroneFixture
	{
	protected:
		/** All phases of a trip in which the drone has to wait at the far station. */
		static inline const TArray<FString> Phases = { TEXT("Docked 1 out"), TEXT("Docked 2 out"), TEXT("Takeoff out"), TEXT("Move to Location out"),
			TEXT("Travel Start out"), TEXT("Traverse Path out"), TEXT("Request Docking 0 out"), TEXT("Request Docking 2 out"), TEXT("Request Docking 4 out"),
			TEXT("Docking out"), TEXT("Docked 1 back"), TEXT("Docked 2 back"), TEXT("Takeoff back"), TEXT("Move to Location back"), TEXT("Travel Start back"),
			TEXT("Traverse Path back"), TEXT("Request Docking 2 back"), TEXT("Request Docking 4 back"), TEXT("Docking back") };

		/** Lets the drone fly until it is in a phase. To make it wait, the far station gets no power. */
		void FlyUntil(const AKRDroneVehicle* Drone, const AKRBuildableDroneStation* Far, const FString& Phase)
		{
			// Power is cut for this one phase only; for the others the station is powered from the
			// start, so the drone passes through without being held up.
			GivePower(Far, Phase != TEXT("Request Docking 0 out"));
			// ASSERT_TRUE returns from the function it stands in without a value, so this helper
			// has to stay void.
			ASSERT_TRUE(AdvanceUntil([&] { return PhaseOf(Drone) == Phase; }, 120));
			// Moves on a little, so that callers disturb the drone in the middle of a phase and
			// not just at its beginning. The save test still expects the same phase afterwards, so
			// this step must stay shorter than the shortest phase.
			Advance(0.3);
			// Without power the drone would go on waiting, and the callers could not see the trip
			// end.
			GivePower(Far);
		}
	};
}

TEST_F(DroneTrips, ADroneCarriesItemsOverTheRidgeAndBringsGoodsBack)
{
	OpenRidge();
	AKRBuildableDroneStation* const Home = Build(West);
	AKRBuildableDroneStation* const Far = Build(East);
	Stock(Home->GetInputInventory(), Clay(), 300);
	Stock(Far->GetInputInventory(), TinOre(), 50);
	AKRDroneVehicle* const Drone = Hatch(Home);
	Advance(5);
	EXPECT_EQ(PhaseOf(Drone), TEXT("Docked 2 out")) << "Without a pairing, it stays and loads";
	EXPECT_EQ(Home->GetInfo()->GetDroneStatus(), EDroneStatus::EDS_LOADING);

	Pair(Home, Far);
	// Starts at the largest value, so that the first sample over the ridge replaces it.
	double HeightAboveRidge = MAX_flt;
	ASSERT_TRUE(AdvanceUntil(
		[&]
		{
			const FVector Location = Drone->GetActorLocation();
			// The condition doubles as a probe: each time it is asked, it keeps the lowest height
			// above RidgeElevation, but only while the drone is within RidgeHalfWidth of X = 0.
			// Heights of 250 and then 180 over the ridge leave 180; samples over the plain change
			// nothing.
			HeightAboveRidge = FMath::Abs(Location.X) < RidgeHalfWidth ? FMath::Min(HeightAboveRidge, Location.Z - RidgeElevation) : HeightAboveRidge;
			return IsDockedAt(Drone, Far);
		}));
	EXPECT_GT(HeightAboveRidge, -100);
	// A round trip time above 0 shows that the trip has been recorded. The items still need the
	// next step to get into the output inventories.
	ASSERT_TRUE(AdvanceUntil([&] { return Home->GetInfo()->GetLatestRoundTripTime() > 0; }));
	Advance(5);
	EXPECT_EQ(Far->GetOutputInventory()->GetNumItems(Clay()), 300);
	EXPECT_EQ(Home->GetOutputInventory()->GetNumItems(TinOre()), 50);
	EXPECT_EQ(Home->GetInfo()->GetLatestTripOutgoingItemAmount(), 300);
	EXPECT_EQ(Home->GetInfo()->GetLatestTripIncomingItemAmount(), 50);
}

TEST_F(DroneTrips, ATripThatIsSavedInEveryPhaseEndsOnceAndIsRecordedOnce)
{
	OpenRidge();
	// No pointer is kept across RestartRidge. Stations are looked up by their place each time, and
	// Home below is taken only after the last restart.
	Stock(Build(West)->GetInputInventory(), Clay(), 300);
	Stock(Build(East)->GetInputInventory(), TinOre(), 50);
	Hatch(StationAt(West));
	Pair(StationAt(West), StationAt(East));
	// Taken before any time passes after the pairing, so that the cost of both legs falls behind
	// it. A leg paid again after a restart would make the difference larger than 140.
	const double Energy = GetEnergy();
	// All 19 phases belong to one trip: the drone is restarted 19 times on its way there and back,
	// and still only one trip may be recorded.
	for (const FString& Phase : Phases)
	{
		SCOPED_TRACE(testing::PrintToString(Phase));
		FlyUntil(StationAt(West)->GetStationDrone(), StationAt(East), Phase);
		RestartRidge();
		Tick();
		// One frame after the restart the drone must go on where it was, neither starting over nor
		// skipping ahead.
		ASSERT_EQ(PhaseOf(StationAt(West)->GetStationDrone()), Phase);
		EXPECT_EQ(StationAt(West)->GetInfo()->GetPairedStation(), StationAt(East)->GetInfo());
		// A restart that registered the pairing again would raise this number with each round.
		EXPECT_EQ(StationAt(East)->GetInfo()->GetConnectedStations().Num(), 1);
	}
	const AKRBuildableDroneStation* const Home = StationAt(West);
	// The last phase of the list is the docking at home, so little of the trip is left and a small
	// limit is enough.
	ASSERT_TRUE(AdvanceUntil([&] { return IsDockedAt(Home->GetStationDrone(), Home); }, 10));
	EXPECT_EQ(Home->GetInfo()->GetLatestDroneTrips().Num(), 1);
	EXPECT_EQ(Home->GetInfo()->GetLatestTripOutgoingItemAmount(), 300);
	EXPECT_EQ(Home->GetInfo()->GetLatestTripIncomingItemAmount(), 50);
	EXPECT_NEAR(GetEnergy(), Energy - 140, 0.1) << "Both legs are paid once";
	Advance(1);
	EXPECT_EQ(Home->GetOutputInventory()->GetNumItems(TinOre()), 50);
	EXPECT_EQ(StationAt(East)->GetOutputInventory()->GetNumItems(Clay()), 300);
}

TEST_F(DroneTrips, ANewPairingInAnyPhaseLeadsToTheNewStation)
{
	OpenRidge();
	AKRBuildableDroneStation* const Home = Build(West);
	AKRBuildableDroneStation* const Far = Build(East);
	AKRBuildableDroneStation* const Other = Build(FVector(15000, 30000, 0));
	Stock(Home->GetInputInventory(), Clay(), 300);
	AKRDroneVehicle* const Drone = Hatch(Home);
	// The sum expected on the server: 300 at the start and 30 more at each end in every round, so
	// 360 in the first round and 1440 in the last of the 19.
	int32 NumClay = 300;
	for (const FString& Phase : Phases)
	{
		SCOPED_TRACE(testing::PrintToString(Phase));
		NumClay += 60;
		Stock(Home->GetInputInventory(), Clay(), 30);
		Stock(Far->GetInputInventory(), Clay(), 30);
		for (const AKRBuildableDroneStation* const Station : { Home, Far, Other })
		{
			// Fills the fuel up to 100 again, so 93 pieces get 7 more. Otherwise the many flights
			// of this test could run a station dry.
			Stock(Station->GetFuelInventory(), Peat(), 100 - Station->GetFuelInventory()->GetNumItems(Peat()));
		}
		Pair(Home, Far);
		FlyUntil(Drone, Far, Phase);
		Pair(Home, Other);

		// From home it flies straight to the new station. On its way out it turns back, unless it is about to wait already.
		const bool bFliesDirectly = Phase.Contains(TEXT("Docked 1 out")) || Phase.Contains(TEXT("Docked 2 out")) || Phase == TEXT("Takeoff out");
		// The phases that are in neither group, such as the docking at the far station or the way
		// back, let the drone finish there or come home first.
		const bool bTurnsBack = Phase == TEXT("Move to Location out") || Phase == TEXT("Traverse Path out");
		// On the way back home is the destination anyway, so only the phases that end in "out" can
		// tell that the drone turned round.
		EXPECT_EQ(Drone->GetCurrentDestinationStation() == Home && Phase.EndsWith(TEXT("out")), bTurnsBack);
		// Starts with the present state, because in the phases "Docked 1 back" and "Docked 2 back"
		// the drone already stands at the far station.
		bool bHasVisitedFar = IsDockedAt(Drone, Far), bHasVisitedHome = false;
		ASSERT_TRUE(AdvanceUntil(
			[&]
			{
				bHasVisitedFar |= IsDockedAt(Drone, Far);
				// When it flies directly, the drone may still be standing at home at first; that
				// is no visit.
				bHasVisitedHome |= IsDockedAt(Drone, Home) && !bFliesDirectly;
				return IsDockedAt(Drone, Other);
			},
			200));
		EXPECT_EQ(bHasVisitedHome, !bFliesDirectly);
		// Only a drone that flies directly or turns back must keep away from the far station. For
		// the other phases a visit is allowed but not demanded.
		EXPECT_TRUE(!bHasVisitedFar || !(bFliesDirectly || bTurnsBack));
		// Brings the drone home, so that the next round can begin with a new trip.
		ASSERT_TRUE(AdvanceUntil([&] { return IsDockedAt(Drone, Home); }, 200));
		for (const FDroneTripInformation& Trip : Home->GetInfo()->GetLatestDroneTrips())
		{
			EXPECT_GT(Trip.TripDuration, 30.f) << "A trip that was given up is not recorded";
		}
		EXPECT_EQ(CountItems(*Server, Clay()), NumClay);
	}
}

TEST_F(DroneTrips, ANewPairingInTheMomentOfDepartureLeadsToTheNewStation)
{
	OpenRidge();
	AKRBuildableDroneStation* const Home = Build(West);
	AKRBuildableDroneStation* const Other = Build(FVector(15000, 30000, 0));
	const AKRDroneVehicle* const Drone = Hatch(Home);
	Pair(Home, Build(East));

	// The station has sent the drone off, but the drone has not begun to take off.
	ASSERT_TRUE(AdvanceUntil([&] { return Drone->GetCurrentDestinationStation() && !Drone->GetRunningAction(); }));
	Pair(Home, Other);
	ASSERT_TRUE(AdvanceUntil([&] { return Drone->GetCurrentDockingState() == EDroneDockingState::DS_UNDOCKED; }));
	EXPECT_EQ(Drone->GetCurrentDestinationStation(), Other);
}

TEST_F(DroneTrips, ADroneComesHomeWhenTheFarStationIsDismantledInAnyPhase)
{
	OpenRidge();
	AKRBuildableDroneStation* const Home = Build(West);
	AKRDroneVehicle* const Drone = Hatch(Home);
	for (const FString& Phase : Phases)
	{
		SCOPED_TRACE(testing::PrintToString(Phase));
		Stock(Home->GetInputInventory(), Clay(), 100);
		AKRBuildableDroneStation* const Far = Build(East);
		Stock(Far->GetInputInventory(), Clay(), 100);
		Pair(Home, Far);
		FlyUntil(Drone, Far, Phase);
		// Clay inside the far station goes away with it, so it is taken off the sum. In the first
		// round 200 pieces exist and 100 of them lie in the far station, which leaves 100.
		const int32 NumLeft = CountItems(*Server, Clay()) - Far->GetInputInventory()->GetNumItems(Clay()) - Far->GetOutputInventory()->GetNumItems(Clay());
		Dismantle(Far);
		Advance(4);
		ASSERT_FALSE(IsValid(Far));
		// Frees the dismantled station for good, so that a pointer to it left over in the drone or
		// at home would show up during the flight back. Far must not be used after this.
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		EXPECT_FALSE(Home->GetInfo()->GetPairedStation());
		ASSERT_TRUE(AdvanceUntil([&] { return IsDockedAt(Drone, Home) && !Drone->GetRunningAction(); }, 200));
		EXPECT_EQ(CountItems(*Server, Clay()), NumLeft);
		// Takes away what the drone brought home, so that clay does not pile up from round to
		// round.
		Drone->GetStorageInventory()->Empty();
		Home->GetOutputInventory()->Empty();
	}
}

TEST_F(DroneTrips, WaitingDronesDockInTheirOrderWhenThePadIsClear)
{
	OpenRidge();
	AKRBuildableDroneStation* const Far = Build(East);
	// Without power no drone can dock, so all five have to line up.
	GivePower(Far, false);
	TArray<AKRDroneVehicle*> Arrivals, Drones;
	for (int32 Index = 0; Index < 5; ++Index)
	{
		// The homes stand at X = 15000, 12500, 10000, 7500 and 5000, so the drones have ways of
		// different length.
		AKRBuildableDroneStation* const Home = Build(FVector(15000 - 2500 * Index, 12000, 0));
		Drones.Add(Hatch(Home));
		Pair(Home, Far);
	}
	ASSERT_TRUE(AdvanceUntil(
		[&]
		{
			for (AKRDroneVehicle* const Drone : Drones)
			{
				// A drone is noted when it is first seen in the queue, which makes Arrivals the
				// order in which they came.
				if (Far->IsDroneInQueue(Drone))
				{
					Arrivals.AddUnique(Drone);
				}
			}
			return Arrivals.Num() == Drones.Num();
		}));
	Advance(20);
	for (int32 Index = 0; Index < Arrivals.Num(); ++Index)
	{
		const FVector Place = Arrivals[Index]->GetActorLocation() - Far->GetActorLocation();
		// The places are 500 apart: the fifth drone hovers 2000 above the first, give or take 100.
		EXPECT_NEAR(Place.Z, PlainElevation + 500 * Index, 100) << "Each waits above the one before it";
		EXPECT_GT(Place.Size2D(), 500.0);
	}
	// Neither a drone from the middle of the queue nor a null pointer may get a docking place.
	EXPECT_EQ(Far->RequestDocking(Arrivals[2]), INDEX_NONE);
	EXPECT_EQ(Far->RequestDocking(nullptr), INDEX_NONE);

	// A waiting drone that disappears must not block those behind it. RemoveAt keeps the others in
	// their order for the comparison at the end.
	Dismantle(Arrivals[1]);
	Arrivals.RemoveAt(1);
	GivePower(Far);
	TArray<AKRDroneVehicle*> Served;
	ASSERT_TRUE(AdvanceUntil(
		[&]
		{
			AKRDroneVehicle* const Docked = Far->GetDockedDrone();
			if (Docked && !Served.Contains(Docked))
			{
				// The next drone may dock only when the one before it is at least 100 away from
				// the pad, measured flat. For the first there is nobody to measure.
				EXPECT_TRUE(Served.IsEmpty() || FVector::Dist2D(Served.Last()->GetActorLocation(), Far->GetActorLocation()) >= 100);
				Served.Add(Docked);
				// While a drone is served the rest must still be in the queue; only the last one
				// may leave it empty.
				EXPECT_TRUE(Far->HasDronesInQueue() || Served.Num() == Arrivals.Num());
			}
			return Served.Num() == Arrivals.Num();
		},
		200));
	EXPECT_EQ(Served, Arrivals);
}

TEST_F(DroneTrips, ABusyNetworkLosesNoItemAndBurnsOneLegForEachFlight)
{
	// Every leg costs the energy of one piece of peat.
	UClass* const StationClass = LoadContentClass(TEXT("Drones/Build_Dovecote"));
	ChangeDefaults<AKRBuildableDroneStation>(StationClass);
	// With no cost per metre a leg costs the same between any two stations, so flights can be
	// checked by counting them. The class default has to change before the first station is built,
	// because new objects take their values from it.
	SetValue(StationClass->GetDefaultObject(), TEXT("mTripPowerPerMeterCost"), 0.f);
	constexpr double Leg = 30;

	OpenRidge();
	constexpr int32 NumStations = 16;
	TArray<AKRBuildableDroneStation*> Stations;
	const auto AddStore = [this](const FVector& Location, UClass* ItemClass, int32 Num, UKRFactoryConnectionComponent* Input)
	{
		AKRBuildableStorage* const Store = SpawnStorage(*Server, Location, ItemClass, Num);
		SpawnBelt(*Server, LoadContentClass(FastBelt), Location + FVector(200, 0, 0), MakeStraightSpline(FVector(600, 0, 0)), GetOutput(Store), Input);
	};
	for (int32 Index = 0; Index < NumStations; ++Index)
	{
		// Even numbers stand in the west and odd ones in the east, 4500 apart: station 3 is at
		// (30000, -21500).
		const FVector Place(Index % 2 == 0 ? -30000 : 30000, -35000 + 4500 * Index, 0);
		AKRBuildableDroneStation* const Station = Stations.Add_GetRef(Build(Place, 0));
		AddStore(Place + FVector(-1000, -500, 0), Index % 3 == 0 ? TinOre() : Clay(), 400, GetInput(Station));
		AddStore(Place + FVector(-1000, 500, 0), Index % 4 == 0 ? Lignite() : Peat(), 100, GetInput(Station, 1));
		// A belt carries the delivered goods away, so that the output of a station does not fill
		// up.
		AKRBuildableStorage* const Goods = SpawnStorage(*Server, Place + FVector(1000, 0, 0));
		SpawnBelt(*Server, LoadContentClass(FastBelt), Place + FVector(200, 0, 0), MakeStraightSpline(FVector(600, 0, 0)), GetOutput(Station), GetInput(Goods));
		Hatch(Station);
	}
	for (int32 Index = 0; Index < NumStations; ++Index)
	{
		// Index ^ 1 flips the lowest bit and so pairs 0 with 1, 2 with 3 and so on. Each pair has
		// one station on either side of the ridge.
		Pair(Stations[Index], Stations[Index ^ 1]);
	}

	const int32 NumClay = CountItems(*Server, Clay()), NumOre = CountItems(*Server, TinOre());
	const double Energy = GetEnergy();
	int32 NumFlights = 0;
	TMap<const AKRDroneVehicle*, EDroneDockingState> States;
	FRandomStream Random(SeedOf(7));
	for (int32 Frame = 0; Frame < 30 * 240; ++Frame)
	{
		// Every 15th of the 7200 frames disturbs one station, 480 times in all. It loses its power
		// in one of ten cases, until it is drawn again, and in one of ten it gets a new partner,
		// which may be the station itself.
		if (Frame % 15 == 0)
		{
			AKRBuildableDroneStation* const Station = Stations[Random.RandRange(0, NumStations - 1)];
			GivePower(Station, Random.RandRange(0, 9) > 0);
			if (Random.RandRange(0, 9) == 0)
			{
				Pair(Station, Stations[Random.RandRange(0, NumStations - 1)]);
			}
		}
		Tick();
		for (const AKRBuildableDroneStation* const Station : Stations)
		{
			const AKRDroneVehicle* const Drone = Station->GetStationDrone();
			EDroneDockingState& State = States.FindOrAdd(Drone);
			// A flight counts in the frame in which takeoff turns into undocked. So the state has
			// to be compared in every frame, and before the new one is stored.
			NumFlights += State == EDroneDockingState::DS_TAKEOFF && Drone->GetCurrentDockingState() == EDroneDockingState::DS_UNDOCKED;
			State = Drone->GetCurrentDockingState();
		}
		if (Frame % 150 == 0)
		{
			ASSERT_EQ(CountItems(*Server, Clay()), NumClay) << Frame;
			ASSERT_EQ(CountItems(*Server, TinOre()), NumOre) << Frame;
		}
	}
	EXPECT_GT(NumFlights, 40);
	for (const AKRBuildableDroneStation* const Station : Stations)
	{
		// A drone that is about to leave has paid already.
		const AKRDroneVehicle* const Drone = Station->GetStationDrone();
		const EDroneDockingState State = Drone->GetCurrentDockingState();
		// Adds the drones that have a destination but were not yet counted as undocked. Without
		// them the energy used would exceed the number of flights times Leg.
		NumFlights += IsValid(Drone->GetCurrentDestinationStation()) && (State == EDroneDockingState::DS_DOCKED || State == EDroneDockingState::DS_TAKEOFF);
	}
	EXPECT_NEAR(Energy - GetEnergy(), NumFlights * Leg, 0.5);
}
