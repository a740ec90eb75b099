/*
 * Tests what drones and stations make of saved data that is damaged, old or written at an awkward
 * moment. Some tests serialize the drone alone into bytes, alter them and read them back into the
 * same drone, while others save and reload the whole map. SaveDroneThatLeaves prepares most of
 * them: it leaves a drone in its takeoff between two paired stations. After RestartRidge, pointers
 * to actors from before are stale, so the tests look up drones and stations again.
 */
#include "DroneFixture.h"
#include "Drones/KRLegacyDroneActions.h"
#include "Save/KRCustomVersions.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "SerializeForSave.h"
#include "SetValue.h"

namespace
{
	class DroneSaves : public FDroneFixture
	{
	protected:
		/** Returns the saved data of a drone that is about to fly to the far station. */
		TArray<uint8> SaveDroneThatLeaves()
		{
			OpenRidge();
			AKRBuildableDroneStation* const Home = Build(West);
			Drone = Hatch(Home);
			Pair(Home, Build(East));
			// During takeoff one action runs while others still wait in the queue, so the bytes
			// contain both kinds.
			EXPECT_TRUE(AdvanceUntil([this] { return PhaseOf(Drone) == TEXT("Takeoff out"); }));
			TArray<uint8> Bytes;
			FMemoryWriter Writer(Bytes, true);
			SerializeForSave(*Drone, Writer);
			return Bytes;
		}

		/** Lets the drone read other data. Returns whether the data is whole. */
		bool Load(const TArray<uint8>& Bytes)
		{
			FMemoryReader Reader(Bytes, true);
			SerializeForSave(*Drone, Reader);
			return !Reader.IsError();
		}

		// The view gets its length from the array, because zero bytes in the data would end a C
		// string. A text that is not found gives npos, which becomes -1 here.
		static int32 FindText(const TArray<uint8>& Bytes, const char* Text)
		{
			const auto* const Begin = reinterpret_cast<const char*>(Bytes.GetData());
			return int32(std::string_view(Begin, Bytes.Num()).find(Text));
		}

		AKRDroneVehicle* Drone = nullptr;
	};
}

TEST_F(DroneSaves, ActionsBehindAnUnknownOneStillLoad)
{
	TArray<uint8> Bytes = SaveDroneThatLeaves();
	const int32 Name = FindText(Bytes, "DroneAction_TraversePath");
	ASSERT_GT(Name, 0);
	// Only one letter changes, so the name keeps its length and everything behind it keeps its
	// offset.
	Bytes[Name] = 'X';
	const FLogLines Log(TEXT("LogDrones"));
	ASSERT_TRUE(Load(Bytes));
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Error), 1);
	EXPECT_EQ(PhaseOf(Drone), TEXT("Takeoff out"));

	// The way is lost, but the drone still asks the far station for a place.
	AKRBuildableDroneStation* const Far = Drone->GetCurrentDestinationStation();
	EXPECT_TRUE(AdvanceUntil([&] { return IsDockedAt(Drone, Far); }));
}

TEST_F(DroneSaves, DamagedCountsAndFlagsFailTheLoad)
{
	const TArray<uint8> Bytes = SaveDroneThatLeaves();

	// The flag stands before the length and the name of the running action, and the count behind its values.
	const int32 Flag = FindText(Bytes, "DroneAction_TakeoffSequence") - 2 * int32(sizeof(int32));
	const int32 Count = FindText(Bytes, "DroneAction_MoveToLocation") - 2 * int32(sizeof(int32));
	// Each case names a field, the value it must hold beforehand and the one that replaces it. A
	// flag of 2 is neither false nor true, and a count of 5 promises one action more than the four
	// that were written.
	const struct
	{
		int32 Offset, Expected, Value;
	} Cases[] = { { Flag, 1, 2 }, { Count, 4, -1 }, { Count, 4, MAX_int32 }, { Count, 4, 5 } };
	for (const auto& Case : Cases)
	{
		// Proves that the offset really hits the field. Otherwise a changed layout would let the
		// test damage some other value.
		ASSERT_EQ(FMemory::Memcmp(&Bytes[Case.Offset], &Case.Expected, sizeof(Case.Expected)), 0);
		TArray<uint8> Damaged = Bytes;
		FMemory::Memcpy(&Damaged[Case.Offset], &Case.Value, sizeof(Case.Value));
		EXPECT_FALSE(Load(Damaged)) << Case.Offset << " " << Case.Value;
	}
	// Cuts the data off at every seventh length. The result is ignored, as it only matters that
	// each load returns and that the whole data still loads into the same drone afterwards.
	for (int32 Num = 0; Num < Bytes.Num(); Num += 7)
	{
		Load(TArray<uint8>(Bytes.GetData(), Num));
	}
	EXPECT_TRUE(Load(Bytes));
}

TEST_F(DroneSaves, TheActionObjectsOfAnOldSaveGoOn)
{
	// Such a save has the same actions as objects. This drone was on its way over the ridge.
	SaveDroneThatLeaves();
	auto* const Flight = NewObject<UKRDroneAction_TraversePath>(Drone);
	// The middle point is not a number and must not spoil the flight. The first one lies at 9000,
	// well above the ridge at 6000, and serves as the mark for the highest point below.
	Flight->mPath = { FVector(0, 0, 9000), FVector(NAN, 0, 0), FVector(20000, 0, 2000) };
	Flight->mFlyingMode = EDroneFlyingMode::DFM_Travel;
	auto* const Request = NewObject<UKRDroneAction_RequestDocking>(Drone);
	Request->mStation = StationAt(East);
	Request->mShouldTransferItems = true;
	SetValue<TObjectPtr<UKRDroneAction>>(Drone, TEXT("mCurrentAction"), Flight);
	SetValue<TArray<TObjectPtr<UKRDroneAction>>>(Drone, TEXT("mActionsToExecute"), { NewObject<UKRDroneAction_Timed>(Drone), Request });
	// Removes the actions of the current kind, so that what the drone does after the load can come
	// only from the objects.
	Drone->ClearAllActions(false);

	TArray<uint8> Bytes;
	FMemoryWriter Writer(Bytes, true);
	SerializeForSave(*Drone, Writer);
	FMemoryReader Reader(Bytes, true);
	// The bytes were written in the current format, but the reader claims version 38. The drone
	// then stops reading before the queue, which is why bytes are left over.
	Reader.SetCustomVersion(FSaveCustomVersion::GUID, 38, TEXT("SaveVersion"));
	SerializeForSave(*Drone, Reader);
	EXPECT_LT(Reader.Tell(), Bytes.Num()) << "An old save has no queue";
	IKRSaveInterface::Execute_PostLoadGame(Drone, 38, 0);
	EXPECT_EQ(PhaseOf(Drone), TEXT("Traverse Path out"));

	// Saves the converted actions once more, now in the current format, before the flight goes on.
	RestartRidge();
	Drone = StationAt(West)->GetStationDrone();
	double Highest = 0;
	EXPECT_TRUE(AdvanceUntil(
		[&]
		{
			Highest = FMath::Max(Highest, Drone->GetActorLocation().Z);
			return IsDockedAt(Drone, StationAt(East)) && StationAt(East)->IsTransferringItems();
		}));
	EXPECT_NEAR(Highest, 9000, 300);
}

TEST_F(DroneSaves, ANewPairingAfterALoadStillRefundsTheFormerWay)
{
	SaveDroneThatLeaves();
	const FVector North(15000, 30000, 0);
	Build(North);
	RestartRidge();
	const AKRBuildableDroneStation* const Home = StationAt(West);
	const AKRDroneStationInfo* const Former = Home->GetInfo()->GetPairedStation();
	// The trip cost covers both ways, so half of it is the one leg that was paid at takeoff. It
	// has to come back before the leg to the north is charged.
	const double Energy = GetEnergy() + Home->GetInfo()->CalculateStationTripPowerCost(Former) / 2;
	Pair(StationAt(West), StationAt(North));
	ASSERT_TRUE(AdvanceUntil([&] { return Home->GetStationDrone()->GetCurrentDestinationStation() == StationAt(North); }));
	EXPECT_NEAR(GetEnergy(), Energy - Home->GetInfo()->CalculateStationTripPowerCost(StationAt(North)->GetInfo()) / 2, 0.1);
}

TEST_F(DroneSaves, DamagedTripRecordsAreDropped)
{
	OpenRidge();
	AKRDroneStationInfo* const Info = Build(West)->GetInfo();
	FDroneTripInformation Trip;
	Trip.TripDuration = 60;
	Info->RegisterDroneTripInformation(Trip);
	Trip.TripDuration = NAN;
	Info->RegisterDroneTripInformation(Trip);
	// Both records were accepted when they were filed. The one without a valid duration goes only
	// here, which leaves the 60 seconds as the median.
	IKRSaveInterface::Execute_PostLoadGame(Info, 0, 0);
	EXPECT_EQ(Info->GetLatestDroneTrips().Num(), 1);
	EXPECT_EQ(Info->GetMedianRoundTripTime(), 60.f);
}

TEST_F(DroneSaves, ADroneWithoutAHomeStillEndsItsFlight)
{
	SaveDroneThatLeaves();
	// Without power the far station grants no place, which holds the drone in its request.
	// RestartRidge powers all stations again, so the drone can dock after the load.
	GivePower(StationAt(East), false);
	ASSERT_TRUE(AdvanceUntil([this] { return PhaseOf(Drone) == TEXT("Request Docking 0 out"); }));
	// The link is cut on both sides, at the drone and at its station.
	for (const auto& [Object, Name] : TArray<TPair<UObject*, const TCHAR*>>{ { Drone, TEXT("mHomeStation") }, { StationAt(West), TEXT("mStationDrone") } })
	{
		SetValue<TObjectPtr<AActor>>(Object, Name, nullptr);
	}
	RestartRidge();
	Drone = FindActor<AKRDroneVehicle>(*Server);
	EXPECT_TRUE(AdvanceUntil([this] { return IsDockedAt(Drone, StationAt(East)); }));
}

TEST_F(DroneSaves, WhatIsBeingDismantledDoesNotComeBack)
{
	OpenRidge();
	AKRBuildableDroneStation* const Home = Build(West);
	Hatch(Home);
	Pair(Build(East), Home);
	Advance(1);
	Dismantle(Home);
	// No time passes between dismantling and saving, so the save happens while the actors may
	// still be around.
	RestartRidge();
	Tick();
	EXPECT_FALSE(FindActor<AKRDroneVehicle>(*Server) || StationAt(West));
	ASSERT_TRUE(StationAt(East));
	EXPECT_FALSE(IsValid(StationAt(East)->GetInfo()->GetPairedStation()));
	// The info of the dismantled station has to be gone too, so the only one left is that of the
	// eastern station.
	TActorIterator<AKRDroneStationInfo> Info(*Server);
	EXPECT_EQ(*Info, StationAt(East)->GetInfo());
	EXPECT_FALSE(++Info);
}
