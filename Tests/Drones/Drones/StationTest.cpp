/*
 * Tests the stations and the subsystem that lists them: names, search, trip statistics, estimates,
 * payment for trips and the transfer of items. Several tests write private values through SetValue
 * to reach a state without flying there. SetTripCost changes the class defaults, so it affects the
 * stations that already stand as well as later ones. Expected numbers rest on the figures in
 * DroneFixture.h, such as 30 energy for a peat and 400 for a lignite.
 */
#include "Belts.h"
#include "DroneFixture.h"
#include "KRGameState.h"
#include "Machines.h"
#include "SetValue.h"
#include "World/KRWorldGridSubsystem.h"

namespace
{
	class DroneStations : public FDroneFixture
	{
	protected:
		AKRDroneSubsystem& Drones() const { return *AKRDroneSubsystem::Get(Server->Get()); }
		static FString NameOf(const AKRDroneStationInfo* Info) { return Info ? IKRBuildingTagInterface::Execute_GetBuildingTag(Info) : FString(TEXT("-")); }

		/** Sets what the trips of all stations cost, whatever their length. */
		void SetTripCost(float Cost, float CostPerMeter = 0)
		{
			UClass* const Class = LoadContentClass(TEXT("Drones/Build_Dovecote"));
			ChangeDefaults<AKRBuildableDroneStation>(Class);
			SetValue(Class->GetDefaultObject(), TEXT("mTripPowerCost"), Cost);
			SetValue(Class->GetDefaultObject(), TEXT("mTripPowerPerMeterCost"), CostPerMeter);
		}
	};
}

TEST_F(DroneStations, EveryStationGetsAFreeName)
{
	OpenRidge();
	// Generating a name does not reserve it, so the first station built below gets this very name.
	const FString FirstName = Drones().GenerateStationName().ToString();
	TArray<FString> Names;
	for (int32 Index = 0; Index < 20; ++Index)
	{
		const FString Name = NameOf(Build(West + FVector(1000 * Index, 0, 0), 0)->GetInfo());
		EXPECT_FALSE(Names.Contains(Name));
		// Names that differ only in case count as the same.
		EXPECT_FALSE(Drones().IsStationNameAvailable(Name.ToUpper()));
		Names.Add(Name);
	}
	EXPECT_EQ(Names[0], FirstName);
	EXPECT_EQ(Names[18], TEXT("Drone Port 19"));
	// The last station built holds number 20 and this one now takes 21, though in lower case, so
	// 22 comes next. The name that the renamed station gave up is not handed out again.
	Drones().SetStationName(Drones().GetStations()[3], TEXT("drone port 21"));
	EXPECT_EQ(Drones().GenerateStationName().ToString(), TEXT("Drone Port 22"));
}

TEST_F(DroneStations, ASearchFiltersByNameAndPairingAndSortsTheFarthestFirst)
{
	OpenRidge();
	TArray<AKRDroneStationInfo*> Infos;
	for (const TCHAR* const Name : { TEXT("Origin"), TEXT("Reed Bank"), TEXT("Bank of the Reed"), TEXT("Москва Bank"), TEXT("Far Reed") })
	{
		// The stations stand 1000 units apart, which makes each one 10 meters farther from the
		// origin than the one before.
		Infos.Add(Build(West + FVector(1000 * Infos.Num(), 0, 0), 0)->GetInfo());
		Drones().SetStationName(Infos.Last(), Name);
	}
	EXPECT_FALSE(Drones().IsStationNameAvailable(TEXT("МОСКВА BANK")));
	// One pairing leads away from the origin and one towards it. The search has to tell the two
	// directions apart.
	Infos[0]->PairStation(Infos[1]);
	Infos[3]->PairStation(Infos[0]);

	// The station passed as second argument leads the list whenever it passes the filters, though
	// it is neither the farthest nor paired. Sorting paired stations first lifts only the one the
	// origin is paired to: Reed Bank at 10 meters then precedes Far Reed at 40. The words of a
	// filter may stand in any order, in either case and with extra spaces. The empty entry has no
	// station and shows up as "-".
	const struct
	{
		const TCHAR* Filter;
		bool bConnectionsOnly, bExcludeOrigin, bPairedFirst, bWithEmpty;
		const TCHAR* Expected;
	} Cases[] = {
		{ TEXT(""), false, false, false, false, TEXT("Bank of the Reed,Far Reed,Москва Bank,Reed Bank,Origin") },
		{ TEXT(""), false, true, true, true, TEXT("-,Bank of the Reed,Reed Bank,Far Reed,Москва Bank") },
		{ TEXT(" BANK  reed "), false, true, true, false, TEXT("Bank of the Reed,Reed Bank") },
		{ TEXT(""), true, false, true, false, TEXT("Reed Bank,Москва Bank,Origin") },
		{ TEXT("москва"), true, true, true, false, TEXT("Москва Bank") },
	};
	for (const auto& Case : Cases)
	{
		TArray<FDroneStationData> Found;
		Drones().SearchStations(Infos[0], Infos[2], Case.Filter, Case.bConnectionsOnly, Case.bExcludeOrigin, Case.bPairedFirst, Case.bWithEmpty, Found);
		const FString Names = FString::JoinBy(Found, TEXT(","), [](const FDroneStationData& Entry) { return NameOf(Entry.Station); });
		EXPECT_EQ(Names, Case.Expected);
		for (const FDroneStationData& Entry : Found)
		{
			EXPECT_EQ(Entry.IsOrigin, Entry.Station == Infos[0]);
			EXPECT_EQ(Entry.IsPairedFromOrigin, Entry.Station == Infos[1]);
			EXPECT_EQ(Entry.IsPairedToOrigin, Entry.Station == Infos[3]);
			// The empty entry has a distance of 0.
			EXPECT_EQ(Entry.Distance, Entry.Station ? 10.f * Infos.Find(Entry.Station) : 0.f);
		}
	}
}

TEST_F(DroneStations, TripsGiveMeansMediansAndRates)
{
	OpenRidge();
	AKRBuildableDroneStation* const Station = Build(West);
	AKRDroneStationInfo& Info = *Station->GetInfo();
	const auto File = [&](float Duration, int32 ItemsOut, float StacksOut)
	{
		FDroneTripInformation Trip;
		Trip.TripDuration = Duration;
		Trip.OutgoingItemCount = ItemsOut;
		Trip.OutgoingItemStacks = StacksOut;
		Info.RegisterDroneTripInformation(Trip);
	};
	// A trip without duration gives a rate of 0 instead of a division by zero.
	File(0, 10, 1);
	EXPECT_EQ(Info.GetLatestOutgoingItemStackRate(), 0.f);
	EXPECT_EQ(Info.GetAverageOutgoingItemRate(), 0.f);
	File(10, 0, 0);
	File(20, 100, 1);
	File(90, 200, 3);
	EXPECT_EQ(Info.GetLatestDroneTrips().Num(), 3) << "The first one is forgotten";
	// The durations 10, 20 and 90 have a mean of 40 and a median of 20. The latest trip took 3
	// stacks in 90 seconds, which is 2 per minute. The average rate divides sums, 300 items by 120
	// seconds, which gives 150 per minute. The mean of the three single rates would be about 144.
	EXPECT_EQ(Info.GetAverageRoundTripTime(), 40.f);
	EXPECT_EQ(Info.GetMedianRoundTripTime(), 20.f);
	EXPECT_EQ(Info.GetLatestOutgoingItemStackRate(), 2.f);
	EXPECT_EQ(Info.GetAverageOutgoingItemRate(), 150.f);
	SetValue(Station, TEXT("mTripInformationSampleCount"), 4);
	File(30, 0, 0);
	// With an even number of trips the median is the mean of the middle two, here 20 and 30.
	EXPECT_EQ(Info.GetMedianRoundTripTime(), 25.f);
	// Even a sample count of 0 keeps the latest trip.
	SetValue(Station, TEXT("mTripInformationSampleCount"), 0);
	File(5, 0, 0);
	EXPECT_EQ(Info.GetLatestDroneTrips().Num(), 1);

	// A new pairing starts afresh. What the stations exchange is the sum of both drones, the one that has not flown yet with its estimate.
	AKRBuildableDroneStation* const Other = Build(East);
	Hatch(Station);
	Hatch(Other);
	Pair(Station, Other);
	Pair(Other, Station);
	EXPECT_TRUE(Info.GetLatestDroneTrips().IsEmpty());
	Info.UpdateActiveDroneFuelType(Lignite());
	Other->GetInfo()->UpdateActiveDroneFuelType(Lignite());
	const float Estimate = Info.GetActiveFuelInfo().EstimatedTransportRate;
	ASSERT_GT(Estimate, 0.f);
	EXPECT_EQ(Info.GetLatestEstimatedTotalIncomingItemStackRate(), 2 * Estimate);
	// Two stacks in 60 seconds replace the estimate for this drone, while the other drone still
	// counts with its own. What leaves one station arrives at the other, so both report 2 +
	// Estimate for that direction.
	File(60, 200, 2);
	EXPECT_EQ(Info.GetLatestEstimatedTotalIncomingItemStackRate(), Estimate) << "It has brought nothing back";
	EXPECT_EQ(Info.GetLatestEstimatedTotalOutgoingItemStackRate(), 2 + Estimate);
	EXPECT_EQ(Other->GetInfo()->GetLatestEstimatedTotalIncomingItemStackRate(), 2 + Estimate);
	// Rates in items have no estimate to add, so only the real trip counts: 200 items in a minute.
	EXPECT_EQ(Other->GetInfo()->GetAverageTotalIncomingItemRate(), 200.f);
	// This total stays with the estimates, whatever the trips have shown.
	EXPECT_EQ(Info.GetEstimatedTotalTransportRate(), 2 * Estimate);
}

TEST_F(DroneStations, TheEstimateFollowsFromDistanceClimbAndFuel)
{
	// The stations stand 50,000 units or 500 meters apart. The round trip of 1000 meters costs 10
	// + 1000 * 0.5 = 510 energy, which is 17 peat.
	SetTripCost(10, 0.5f);
	OpenRidge();
	AKRBuildableDroneStation* const Home = Build(FVector(-20500, 0, 0));
	AKRBuildableDroneStation* const Far = Build(FVector(29500, 0, 0));
	Advance(1);
	Pair(Home, Far);
	const TArray<FKRDroneFuelInformation>& Estimates = Home->GetInfo()->GetDroneFuelInformation();
	ASSERT_EQ(Estimates.Num(), 2);

	// Each way, the drone climbs and descends 100 units at both ends, flies 50,000, and takes 2 seconds to lift off and 3 to dock.
	const float PeatTime = 2 * (200.f / 1000 + 50000.f / 4000 + 5), LigniteTime = 2 * (200.f / 1500 + 50000.f / 7000 + 5);
	EXPECT_NEAR(Estimates[0].EstimatedRoundTripTime, PeatTime, 0.01);
	EXPECT_NEAR(Estimates[1].EstimatedRoundTripTime, LigniteTime, 0.01);
	EXPECT_NEAR(Estimates[0].SingleTripFuelCost, 510.f / 30, 0.01);
	EXPECT_NEAR(Estimates[0].EstimatedFuelCostRate, 510.f / 30 * 60 / PeatTime, 0.01);
	EXPECT_NEAR(Estimates[1].EstimatedTransportRate, 9 * 60 / LigniteTime, 0.01);
	Pair(Home, nullptr);
	EXPECT_TRUE(Home->GetInfo()->GetDroneFuelInformation().IsEmpty());
}

TEST_F(DroneStations, TheFastestFuelThatCanPaysAWholeLeg)
{
	// A round trip for 100 makes each leg cost 50, on which all cases below rest.
	SetTripCost(100);
	OpenRidge();
	AKRBuildableDroneStation* const Home = Build(West, 0);
	AKRBuildableDroneStation* const Far = Build(East, 0);
	GivePower(Home, false);
	AKRDroneVehicle* const Drone = Hatch(Home);

	// At home the fuel must suffice for both legs, away from it for the one that leads back, but
	// only the next leg is paid. Each leg needs a single fuel that covers it, so 45 and 45 do not
	// pay 50. With 60 of each, the faster lignite pays first and keeps 10. In the last case four
	// peat go on board: 30 + 4 * 30 - 50 leaves 100, and 6 of 10 peat stay behind.
	const struct
	{
		const TCHAR* Name;
		bool bIsAtHome;
		float Peat, Lignite; // The energy on board.
		int32 NumPeat; // In the station.
		bool bCanFly;
		float PeatLeft, LigniteLeft;
		int32 NumPeatLeft;
		// Cases that leave this out keep lignite faster than peat, which flies at 4000.
		float LigniteSpeed = 7000;
	} Cases[] = {
		{ TEXT("One leg is not enough at home"), true, 60, 0, 0, false, 60, 0, 0 },
		{ TEXT("One leg leads home"), false, 60, 0, 0, true, 10, 0, 0 },
		{ TEXT("Two fuels pay one leg each"), true, 60, 60, 0, true, 60, 10, 0 },
		{ TEXT("Parts of legs do not add up"), false, 45, 45, 0, false, 45, 45, 0 },
		{ TEXT("Of two equally fast fuels the first is burnt"), true, 60, 60, 0, true, 10, 60, 0, 4000 },
		{ TEXT("The drone is filled before and after it pays"), true, 30, 0, 10, true, 100, 0, 6 },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(testing::PrintToString(FString(Case.Name)));
		// Puts the drone at either station without a flight. Energy, speeds and stock are reset as
		// well, so no case depends on the one before it.
		SetValue<TObjectPtr<AKRBuildableDroneStation>>(Drone, TEXT("mDockedStation"), Case.bIsAtHome ? Home : Far);
		SetValue<TArray<FKRDroneFuelRuntimeData>>(Drone, TEXT("mFuelData"), { { Peat()->GetFName(), Case.Peat }, { Lignite()->GetFName(), Case.Lignite } });
		TArray<FKRDroneFuelType> Types = Drone->GetDroneFuelTypes();
		Types[1].TravelSpeed = Case.LigniteSpeed;
		SetValue(Drone, TEXT("mFuelTypes"), Types);
		UKRInventoryComponent* const Fuel = Drone->GetDockedStation()->GetFuelInventory();
		Fuel->Empty();
		Stock(Fuel, Peat(), Case.NumPeat);

		EXPECT_EQ(Drone->PrepareTripFromDockedStation(Case.bIsAtHome ? Far : Home), Case.bCanFly);
		EXPECT_EQ(Drone->GetFuelDataFromName(Peat()->GetFName())->EnergyLevel, Case.PeatLeft);
		EXPECT_EQ(Drone->GetFuelDataFromName(Lignite()->GetFName())->EnergyLevel, Case.LigniteLeft);
		EXPECT_EQ(Fuel->GetNumItems(Peat()), Case.NumPeatLeft);
		// A refused trip also leaves no active fuel behind.
		EXPECT_EQ(Drone->GetActiveFuelType().Item != nullptr, Case.bCanFly);
	}

	EXPECT_FALSE(Drone->PrepareTripFromDockedStation(Home)) << "It is there already";
	// A trip that costs nothing is refused although there is energy on board. Only the cheat lets
	// the drone leave.
	SetTripCost(0);
	EXPECT_FALSE(Drone->PrepareTripFromDockedStation(Far));
	AKRGameState::Get(Server->Get())->SetCheatNoFuel(true);
	EXPECT_TRUE(Drone->PrepareTripFromDockedStation(Far));
}

TEST_F(DroneStations, ATripThatFindsNoWayCostsNothing)
{
	OpenRidge();
	AKRBuildableDroneStation* const Home = Build(West);
	AKRBuildableDroneStation* const Far = Build(East);

	// Without a world grid, no drone finds its way.
	SetValue<TObjectPtr<AKRWorldGridSubsystem>>(AKRGameState::Get(Server->Get()), TEXT("mWorldGridSubsystem"), nullptr);
	const AKRDroneVehicle* const Drone = Hatch(Home);
	Pair(Home, Far);
	// The sum includes fuel on board, so peat that merely moves from the station into the drone
	// does not change it.
	const double Energy = GetEnergy();
	Advance(10);
	EXPECT_TRUE(IsDockedAt(Drone, Home));
	EXPECT_EQ(GetEnergy(), Energy);
}

TEST_F(DroneStations, AFullOrForeignInputStopsAndLosesNothing)
{
	OpenRidge();
	AKRBuildableDroneStation* const Station = Build(West, 0);
	const FVector Place = West + FVector(-1000, 500, 0);
	AKRBuildableStorage* const Store = SpawnStorage(*Server, Place);
	// The store gives out its last item first, so lignite travels ahead, clay follows and peat
	// comes last.
	for (UClass* const Item : { Peat(), Clay(), Lignite() })
	{
		Stock(Store->GetStorageInventory(), Item, 10);
	}
	SpawnBelt(*Server, LoadContentClass(FastBelt), Place + FVector(200, 0, 0), MakeStraightSpline(FVector(600, 0, 0)), GetOutput(Store), GetInput(Station, 1));
	Advance(30);
	EXPECT_EQ(Station->GetFuelInventory()->GetNumItems(Lignite()), 10) << "The last item leaves the store first";
	EXPECT_EQ(Station->GetFuelInventory()->GetNumItems(nullptr), 10) << "Behind it comes clay, at which the input stops";
	EXPECT_EQ(Station->GetInfo()->GetLastInsertedFuelType(), Lignite());
	// Counts the whole world, with the items that wait on the belt or in the store, to show that
	// the blocked input destroys none.
	for (UClass* const Item : { Peat(), Clay(), Lignite() })
	{
		EXPECT_EQ(CountItems(*Server, Item), 10);
	}

	// A drone whose cargo does not fit waits until there is room.
	AKRDroneVehicle* const Drone = Hatch(Station);
	Stock(Drone->GetStorageInventory(), TinOre(), 150);
	// Far more clay than the output can take. The last argument allows a partial add, so the
	// inventory ends up full instead of refusing the stack.
	Station->GetOutputInventory()->AddStack(FInventoryStack(100000, Clay()), true);
	Advance(5);
	EXPECT_EQ(Station->GetInfo()->GetDroneStatus(), EDroneStatus::EDS_CANNOT_UNLOAD);
	EXPECT_EQ(Station->GetItemTransferringStage(), EItemTransferringStage::ITS_UNLOAD);
	// With room again, the waiting cargo is unloaded in full and the station goes on to loading.
	Station->GetOutputInventory()->Empty();
	Advance(5);
	EXPECT_EQ(Station->GetOutputInventory()->GetNumItems(TinOre()), 150);
	EXPECT_EQ(Station->GetInfo()->GetDroneStatus(), EDroneStatus::EDS_LOADING);

	// The station must drop both of its links, to the docked drone and to its own, which are the
	// same actor here.
	Dismantle(Drone);
	EXPECT_EQ(Station->GetInfo()->GetDroneStatus(), EDroneStatus::EDS_NO_DRONE);
	EXPECT_FALSE(Station->GetDockedDrone() || Station->GetStationDrone());
}
