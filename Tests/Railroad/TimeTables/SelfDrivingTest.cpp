/*
 * Lays tracks, powers them, puts trains on them and steps the world until the trains have called,
 * stopped or failed as expected. The tests follow a train through the current stop of its time
 * table, its velocity, its self-driving error and its reverse offset, the distance left to the end
 * of its track. A train calls with 800 left on the station's track and waits with 1000 left before
 * a signal, so these two numbers recur. After a restart the trains are looked up again in the
 * loaded world, and what a client knows is read from the client's own world.
 */
#include "Algo/AllOf.h"
#include "Builders.h"
#include "Character/KRCharacterPlayer.h"
#include "EngineUtils.h"
#include "Inventory/KRInventoryComponent.h"
#include "Keys.h"
#include "Math/RandomStream.h"
#include "PowerGrid.h"
#include "RailroadDrawing.h"
#include "SetValue.h"
#include "Stations.h"
#include "SeedOf.h"
#include "TransportCalls.h"

namespace
{
	class SelfDriving : public FBuildingFixture
	{
	public:
		// GoogleTest makes a new fixture for each test, so no tracks or trains are left over from
		// the test before.
		FTestWorld& World = Open();
	};
}

// The expected calls are two rounds of the three stops. The arrow tells which engine led: > for
// the one that GetLocomotive returns, < for the other. The other one has to take over at East,
// where the track ends.
TEST_F(SelfDriving, ATrainStopsExactlyAtEachStationAndTurnsAtTheTerminus)
{
	// The stations at the ends of the line are laid outwards, and the one in the middle serves trains to the east.
	const auto At = [](double X) { return FVector(X, 0.0, 0.0); };
	AKRBuildableRailroadStation* const West = PlaceStation(LayTrack(World, At(1600), At(0)), TEXT("West"));
	const TArray<AKRBuildableRailroadTrack*> Line = LayLine(World, { At(1600), At(12000), At(30000), At(31600), At(50000), At(58400) });
	AKRBuildableRailroadStation* const Middle = PlaceStation(Line[2], TEXT("Middle"));
	AKRBuildableRailroadStation* const East = PlaceStation(LayTrack(World, At(58400), At(60000)), TEXT("East"));
	PowerTracks(Line[0]);
	AKRTrain* const Train = PlaceTrain(Line[0], 9000.f, TEXT("DHd"));
	Schedule(Train, { Middle, East, West });

	TArray<FString> Calls;
	for (float Seconds = 0.f; Seconds < 400.f && Calls.Num() < 6; Seconds += 0.1f)
	{
		const int32 Stop = Train->GetTimeTable()->GetCurrentStop();
		// Read before the tick, because the tick that completes a call may already hand the lead
		// to the engine at the other end, which does not stand at the stopping point.
		const AKRLocomotive* const Leader = Train->GetMultipleUnitMaster();
		Tick(0.1f);
		if (Train->GetTimeTable()->GetCurrentStop() != Stop)
		{
			const FRailroadTrackPosition Position = Leader->GetTrackPosition();
			const AKRBuildableRailroadStation* const Station = Position.GetForwardConnection()->GetStation();
			// The station tracks are 1600 long, so 800 is their middle.
			EXPECT_NEAR(Position.GetReverseOffset(), 800.f, 1.f);
			Calls.Add(Station->GetStationIdentifier()->GetStationName().ToString() + (Leader == GetLocomotive(Train) ? TEXT(" >") : TEXT(" <")));
		}
	}
	EXPECT_EQ(FString::Join(Calls, TEXT(", ")), TEXT("Middle >, East >, West <, Middle >, East >, West <"));
}

TEST_F(SelfDriving, ATrainStopsExactlyBeforeARedSignalOnEveryGrade)
{
	TArray<const AKRTrain*> Trains;
	for (const double Climb : { 0.0, 0.1, -0.1 })
	{
		// Trains grows only at the end of a round, so the points of one line share the same Y: 0,
		// 3000 or 6000. With a climb of -0.1 the height falls from 10000 to 3400 at the far end.
		const auto At = [&](double X) { return FVector(X, 3000.0 * Trains.Num(), 10000.0 + X * Climb); };
		const TArray<AKRBuildableRailroadTrack*> Line = LayLine(World, { At(0), At(6000), At(60000), At(66000) });
		PlaceSignal(Line[1]->GetConnection(1)); // The block behind it has no exit, so it never shows clear.
		PowerTracks(Line[0]);
		AKRTrain* const Train = PlaceTrain(Line[0], 3000.f, TEXT("DH"));
		Schedule(Train, { PlaceStation(Line[2]) });
		Trains.Add(Train);
	}
	// The three trains run side by side in one world, so this covers all grades at once.
	Advance(120.0, 0.1f);
	for (const AKRTrain* const Train : Trains)
	{
		EXPECT_NEAR(Train->GetFirstVehicle()->GetTrackPosition().GetReverseOffset(), 1000.f, 1.f);
		// Being at the right place is not enough, since a train that creeps past it would be there
		// too for a moment.
		EXPECT_EQ(GetVelocity(Train), 0.f);
	}
}

TEST_F(SelfDriving, ATrainStopsBeforeASignalThatIsPlacedInTheMiddleOfTheNextTrack)
{
	const auto At = [](double X) { return FVector(X, 0.0, 0.0); };
	const TArray<AKRBuildableRailroadTrack*> Line = LayLine(World, { At(0), At(60000), At(66000), At(110000), At(116000) });
	PowerTracks(Line[0]);
	AKRTrain* const Train = PlaceTrain(Line[0], 3000.f, TEXT("DH"));
	Schedule(Train, { PlaceStation(Line[3]) });
	const auto GetRest = [Train] { return Train->GetFirstVehicle()->GetTrackPosition().GetReverseOffset(); };
	// The distance counts down from 57000 on the first track. Below 3600 the train has passed
	// 56400 but has not yet reached the track that is about to be cut.
	ASSERT_TRUE(AdvanceUntil([&] { return GetRest() < 3600.f; }, 60.0, 0.1f));

	// The cut puts the signal at 61300. A train that stops 1000 before it stands at 60300, which
	// is 300 into the first half, so less than 3900 is left for braking.
	const TArray<AKRBuildableRailroadTrack*> Halves = AKRBuildableRailroadTrack::Split(Line[1], 1300.f, true);
	PlaceSignal(Halves[0]->GetConnection(1)); // The block behind it has no exit, so it never shows clear.
	Advance(20.0, 0.1f);
	EXPECT_EQ(Train->GetFirstVehicle()->GetTrackPosition().GetTrack(), Halves[0]);
	EXPECT_NEAR(GetRest(), 1000.f, 1.f);
}

TEST_F(SelfDriving, ATrainOnASlopeHoldsItselfUntilItCanClimb)
{
	// The one train loses its power on the way up, and the other is too heavy for its engine.
	const auto LaySlope = [this](double Y, double Grade)
	{
		const auto At = [=](double X) { return FVector(X, Y, 10000.0 + X * Grade); };
		return LayLine(World, { At(0), At(20000), At(60000), At(66000) });
	};
	const TArray<AKRBuildableRailroadTrack*> Hill = LaySlope(0.0, 0.06), Ramp = LaySlope(5000.0, 0.15);
	// Kept because the test cuts the power and restores it through the link between this socket
	// and the third rail.
	UKRPowerConnectionComponent* const Source = GetSocket(PowerTracks(Hill[0]));
	PowerTracks(Ramp[0]);
	AKRTrain* const Light = PlaceTrain(Hill[0], 8000.f, TEXT("DHH"));
	AKRTrain* const Heavy = PlaceTrain(Ramp[0], 12000.f, TEXT("DHHHHH"));
	const auto LoadWagons = [Heavy](int32 NumItems)
	{
		// Vehicle 0 is the engine, so the five wagons are 1 to 5.
		for (int32 Index = 1; Index < 6; ++Index)
		{
			UKRInventoryComponent* const Freight = CastChecked<AKRFreightWagon>(GetVehicle(Heavy, Index))->GetFreightInventory();
			// Without this, the second call would add to the first load instead of replacing it,
			// and the train would stay too heavy.
			Freight->Empty();
			Freight->AddStack(FInventoryStack(NumItems, LoadContentClass(TEXT("Items/Desc_TinOre"))));
		}
	};
	Advance(1.0);
	LoadWagons(2400);
	Schedule(Light, { PlaceStation(Hill[2], TEXT("Summit")) });
	Schedule(Heavy, { PlaceStation(Ramp[2], TEXT("Top")) });
	const auto ExpectNoRollingBack = [&](double Seconds)
	{
		// A backward speed of up to 3 is tolerated. The loop ends at the first failure, so that a
		// train that rolls back is not reported again for each of the 600 ticks in a minute.
		for (double Left = Seconds; Left > 0.0 && !HasFailure(); Left -= 0.1)
		{
			Tick(0.1f);
			EXPECT_GT(GetVelocity(Light), -3.f);
			EXPECT_GT(GetVelocity(Heavy), -3.f);
		}
	};
	// The light train must be climbing at speed when its power goes, or standing still afterwards
	// would prove nothing.
	ASSERT_TRUE(AdvanceUntil([&] { return GetVelocity(Light) > 1000.f; }, 30.0, 0.1f));

	Source->RemoveHiddenConnection(Hill[0]->GetThirdRail());
	// Taken only now, so the tolerance of 10 covers just the minute in which the heavy train is
	// expected to hold its place.
	const FVector Rest = GetVehicle(Heavy, 0)->GetActorLocation();
	ExpectNoRollingBack(60.0);
	EXPECT_EQ(GetVelocity(Light), 0.f);
	EXPECT_EQ(Light->GetSelfDrivingError(), ESelfDrivingLocomotiveError::SDLE_NoPower);
	EXPECT_LT(FVector::Dist(GetVehicle(Heavy, 0)->GetActorLocation(), Rest), 10.0);

	// With the power back and 100 instead of 2400 items in each wagon, both trains can climb. The
	// error has five seconds to clear, and the trains have two more minutes to get to their
	// stations.
	Source->AddHiddenConnection(Hill[0]->GetThirdRail());
	LoadWagons(100);
	ExpectNoRollingBack(5.0);
	EXPECT_EQ(Light->GetSelfDrivingError(), ESelfDrivingLocomotiveError::SDLE_NoError);
	ExpectNoRollingBack(120.0);
	EXPECT_EQ(GetStationAhead(Light), TEXT("Summit"));
	EXPECT_EQ(GetStationAhead(Heavy), TEXT("Top"));
}

TEST_F(SelfDriving, ATrainThatStandsTooFarAheadInItsStationComesRoundToIt)
{
	const FRailroadDrawing Ring(World, { " +-+", "(   )", " +-+" });
	AKRBuildableRailroadTrack* const Track = Ring.GetTrack(0, 2);
	PowerTracks(Track);
	// The stopping point is 800 before the end of the track, so with 500 left the train is already
	// 300 past it.
	AKRTrain* const Train = PlaceTrain(Track, Track->GetLength() - 500.f, TEXT("DH"));
	Schedule(Train, { PlaceStation(Track) });
	const auto GetRest = [Train] { return Train->GetFirstVehicle()->GetTrackPosition().GetReverseOffset(); };
	// The velocity alone would not do, because the train also stands still at the start, with 500
	// left.
	EXPECT_TRUE(AdvanceUntil([&] { return GetVelocity(Train) == 0.f && FMath::IsNearlyEqual(GetRest(), 800.f, 1.f); }, 120.0));
}

TEST_F(SelfDriving, ATrainSetsOffWhenASteepDescentLiesBetweenItAndItsStation)
{
	// These are the heights at which the first track begins. It ends at 11200 after a run of
	// 20000, which makes a climb of 6 percent, a flat and a descent of 1 percent. The next track
	// falls by 300 over 1000, so it is far steeper than any of them.
	for (const double Start : { 10000.0, 11200.0, 11400.0 })
	{
		SCOPED_TRACE(Start < 11200.0 ? "on a climb" : Start > 11200.0 ? "on a gentle descent" : "on the flat");
		// The starting height also sets Y, which keeps the three lines apart at 100000, 112000 and
		// 114000.
		const auto At = [Start](double X, double Z) { return FVector(X, Start * 10.0, Z); };
		const TArray<AKRBuildableRailroadTrack*> Line = LayLine(World, { At(0, Start), At(20000, 11200), At(21000, 10900), At(22600, 10740) });
		PowerTracks(Line[0]);
		// The front stands only about 700 before the steep track, so the descent matters from the
		// first moment.
		AKRTrain* const Train = PlaceTrain(Line[0], 19300.f, TEXT("DHH"));
		Schedule(Train, { PlaceStation(Line[2], TEXT("Valley")) });
		EXPECT_TRUE(AdvanceUntil([&] { return GetStationAhead(Train) == TEXT("Valley"); }, 60.0, 0.1f));
	}
}

TEST_F(SelfDriving, ATrainThatLosesItsTimeTableUnderWayStops)
{
	const auto At = [](double X) { return FVector(X, 0.0, 0.0); };
	const TArray<AKRBuildableRailroadTrack*> Line = LayLine(World, { At(0), At(6000), At(100000), At(106000) });
	PowerTracks(Line[0]);
	AKRTrain* const Train = PlaceTrain(Line[0], 3000.f, TEXT("DH"));
	Schedule(Train, { PlaceStation(Line[2]) });
	// The middle track is 94000 long, so the train is still far from the station when it reaches
	// this speed.
	ASSERT_TRUE(AdvanceUntil([&] { return GetVelocity(Train) > 2000.f; }, 60.0, 0.1f));
	// No station is left to brake for, so the train has to come to rest out on the open track.
	Train->GetTimeTable()->SetStops({});
	Advance(15.0, 0.1f);
	EXPECT_EQ(GetVelocity(Train), 0.f);
	EXPECT_EQ(Train->GetSelfDrivingError(), ESelfDrivingLocomotiveError::SDLE_NoTimeTable);
}

TEST_F(SelfDriving, ATrainWithoutAWayAheadPassesNoRedSignalOnADescentEvenAfterALoad)
{
	enum class ELoss
	{
		Stops,
		Way,
		EngineAhead
	};
	// Each loss is tried in the running world and again with a restart right after it. The first
	// pair is spelled out so that the compiler can deduce the type of the list.
	for (const auto& [Loss, bLoads] : { std::pair(ELoss::Stops, false), { ELoss::Stops, true }, { ELoss::Way, false }, { ELoss::Way, true },
			 { ELoss::EngineAhead, false }, { ELoss::EngineAhead, true } })
	{
		// Indexed by the value of ELoss, so both must keep the same order.
		constexpr const char* Traces[] = { "it has no stops", "its stop lies behind it", "it has only the engine at its rear" };
		SCOPED_TRACE(testing::Message() << Traces[int32(Loss)] << (bLoads ? ", after a load" : ""));
		// Each round lays its line in the same place, so it opens a world of its own and closes it
		// at the end.
		FTestWorld& Slope = Open();
		const auto At = [](double X) { return FVector(X, 0.0, 20000.0 - X * 0.25); };
		const TArray<AKRBuildableRailroadTrack*> Line = LayLine(Slope, { At(0), At(12000), At(80000), At(86000), At(92000) });
		// This track is laid from the top of the line away from it, so its station is for trains
		// that come up the slope. When it is the only stop, the way to it lies behind the train.
		const AKRBuildableRailroadStation* const Summit = PlaceStation(LayTrack(Slope, At(0), At(-6000)));
		const AKRBuildableRailroadSignal* const Signal = PlaceSignal(Line[1]->GetConnection(1), TEXT("Railroad/Build_RouteLamp"));
		PlaceSignal(Line[2]->GetConnection(1));
		PlaceSignal(Line[3]->GetConnection(1));
		PowerTracks(Line[0]);
		AKRTrain* const Train = PlaceTrain(Line[0], 11000.f, TEXT("DHHHHHHd"));
		Schedule(Train, { PlaceStation(Line[3]) });
		// A reference, so the condition below sees the current values at every step.
		const FTrainAtcData& Atc = Train->GetAtcData();
		// The signal must be near but still beyond the braking distance, here by up to 4000, so
		// that the train has room to stop once the signal closes.
		ASSERT_TRUE(AdvanceUntil([&] { return Atc.NextSignal.Connection.IsValid() && Atc.NextSignal.Distance < Atc.BrakeDistance + 4000.f; }, 60.0, 0.1f));
		ASSERT_EQ(Signal->GetAspect(), ERailroadSignalAspect::RSA_Clear);

		// On the flat, the train could stop in front of the signal. So it gives up its path, and the signal closes.
		switch (Loss)
		{
		case ELoss::Stops: Train->GetTimeTable()->SetStops({}); break;
		case ELoss::Way: Train->GetTimeTable()->SetStops({ FTimeTableStop{ .Station = Summit->GetStationIdentifier() } }); break;
		case ELoss::EngineAhead: Train->GetFirstVehicle()->Destroy(); break;
		}
		FTestWorld& Later = bLoads ? Restart(Slope) : Slope;
		// After a restart, Train belongs to the world before it, so the train is looked up in the
		// world that goes on.
		const AKRTrain* const Braking = *TActorIterator<AKRTrain>(Later);
		ASSERT_TRUE(AdvanceUntil([&] { return GetVelocity(Braking) <= 0.f; }, 30.0, 0.1f));
		// The train stops 1000 before the signal along the track, but X is measured level. On this
		// slope 1000 / sqrt(1 + 0.25 * 0.25) is about 970, so the train stands near 79030, well
		// within the tolerance.
		EXPECT_NEAR(Braking->GetFirstVehicle()->GetActorLocation().X, At(79000).X, 100.0);
		CloseWorld(Later);
	}
}

TEST_F(SelfDriving, ATrainWithAPassengerIsLedByTheEngineThatItGetsUnderWay)
{
	const auto At = [](double X) { return FVector(X, 0.0, 0.0); };
	const TArray<AKRBuildableRailroadTrack*> Line = LayLine(World, { At(0), At(60000), At(66000) });
	PowerTracks(Line[0]);
	AKRTrain* const Train = PlaceTrain(Line[0], 5000.f, TEXT("DH"));
	AKRLocomotive* const Old = GetLocomotive(Train);
	ASSERT_TRUE(Old->DriverEnter(CastChecked<AKRCharacterPlayer>(World.Join(TEXT("?Name=Ada"))->GetPawn())));
	Schedule(Train, { PlaceStation(Line[1], TEXT("East")) });
	ASSERT_TRUE(AdvanceUntil([&] { return GetVelocity(Train) > 500.f; }, 30.0, 0.1f));

	// Place is a copy that MoveTrackPosition changes. One length of the old engine further on, it
	// marks the spot for the new engine in front.
	FRailroadTrackPosition Place = Old->GetTrackPosition();
	float Moved = 0.f;
	ASSERT_TRUE(AKRRailroadSubsystem::MoveTrackPosition(Place, Old->GetLength(), Moved, 0.f));
	const AKRRailroadVehicle* const New = PlaceRailroadVehicle(Place, TEXT("Railroad/Vehicle_Drover"), Old);
	EXPECT_TRUE(AdvanceUntil([&] { return GetStationAhead(Train) == TEXT("East") && GetVelocity(Train) == 0.f; }, 90.0, 0.1f));
	// If the old engine still led, it would be the one with 800 left, and the new one would stand
	// a vehicle length further on.
	EXPECT_NEAR(New->GetTrackPosition().GetReverseOffset(), 800.f, 1.f);
}

TEST_F(SelfDriving, ATrainKeepsHeadingForItsStopWhileAPlayerRemovesStops)
{
	const FRailroadDrawing Ring(World, { " +-+-+-+", "(       )", " +=+=+=+" });
	const TArray<AKRBuildableRailroadStation*> Stations = { PlaceStation(Ring.GetTrack(0, 2)), PlaceStation(Ring.GetTrack(0, 6)),
		PlaceStation(Ring.GetTrack(2, 4)) };
	PowerTracks(Ring.GetTrack(0, 2));
	AKRTrain* const Train = PlaceTrain(Ring.GetTrack(0, 4), 3000.f, TEXT("DH"));
	FTestWorld& Client = OpenClient(World, TEXT("?Name=Ada"));
	const FTestBuilder Ada(*this, World, Client, GetLocomotive(Train)->GetActorLocation() + FVector(0, -600, 0));
	ASSERT_TRUE(GetLocomotive(Train)->DriverEnter(Ada.ServerCharacter));
	Advance(1.0);

	for (int32 Heading = 0; Heading < 3; ++Heading)
	{
		for (int32 Removed = 0; Removed < 3; ++Removed)
		{
			SCOPED_TRACE(testing::Message() << "heading for " << Heading << " while " << Removed << " is removed");
			// Puts back the stop that the round before has removed.
			Schedule(Train, Stations);
			AKRRailroadTimeTable& TimeTable = *Train->GetTimeTable();
			// Sets the stop before the wanted one and lets the train call there, so that it sets
			// off for Heading by itself. For Heading 0 that is (0 + 2) % 3 = 2.
			TimeTable.SetCurrentStop((Heading + 2) % 3);
			ASSERT_TRUE(AdvanceUntil([&] { return TimeTable.GetCurrentStop() == Heading; }, 90.0, 0.1f));
			Advance(3.0, 0.1f);
			// The request comes from the client, so the server's list changes a little later and
			// has to be waited for.
			UKRRemoteCallObject::GetOfFirstPlayer<UTransportCalls>(Client)->Server_RemoveStop(Removed);
			ASSERT_TRUE(AdvanceUntil([&] { return TimeTable.GetNumStops() == 2; }, 1.0));
			// Read only after the removal, so that a new numbering of the stops cannot pass for a
			// call.
			const int32 StopBefore = TimeTable.GetCurrentStop();
			EXPECT_TRUE(AdvanceUntil([&] { return TimeTable.GetCurrentStop() != StopBefore; }, 90.0, 0.1f));
			const AKRBuildableRailroadStation* const Reached = Train->GetMultipleUnitMaster()->GetTrackPosition().GetForwardConnection()->GetStation();
			// The train keeps its destination unless that very stop was removed, and then it takes
			// the one after it. Heading for 2 while 2 is removed, it ends up at (2 + 1) % 3 = 0.
			EXPECT_EQ(Stations.IndexOfByKey(Reached), Removed == Heading ? (Heading + 1) % 3 : Heading);
		}
	}
}

TEST_F(SelfDriving, ClientsSeeWhyATrainDoesNotGetOn)
{
	using enum ESelfDrivingLocomotiveError;
	/** A line with a train on its second track, and a station on its last. */
	struct FLine
	{
		TArray<AKRBuildableRailroadTrack*> Tracks;
		AKRBuildableRailroadStation* Station;
		AKRTrain* Train;
	};
	const struct
	{
		const TCHAR* Cause;
		// Runs after the line is laid and the train has its stop, and brings about the cause.
		TFunction<void(FLine&)> Arrange;
		ESelfDrivingLocomotiveError Error;
	} Cases[] = {
		{ TEXT("Nothing is wrong"), [](FLine& Line) {}, SDLE_NoError },
		{ TEXT("All stops were removed"), [](FLine& Line) { Line.Train->GetTimeTable()->SetStops({}); }, SDLE_NoTimeTable },
		{ TEXT("The only station is gone"), [](FLine& Line) { Line.Station->Destroy(); }, SDLE_NoTimeTable },
		{ TEXT("The current stop was removed, and was the last"),
			[](FLine& Line)
			{
				// The same station twice is enough to have a stop 1. RemoveStop leaves the current
				// stop at 1 although only stop 0 remains, so the index points past the end.
				Schedule(Line.Train, { Line.Station, Line.Station });
				Line.Train->GetTimeTable()->SetCurrentStop(1);
				Line.Train->GetTimeTable()->RemoveStop(1);
			},
			SDLE_InvalidNextStop },
		{ TEXT("The track ahead is gone"), [](FLine& Line) { Line.Tracks[2]->Destroy(); }, SDLE_StationUnreachable },
		{ TEXT("The locomotive faces the other way"), [](FLine& Line) { Line.Train->GetFirstVehicle()->SetTrackPosition({ Line.Tracks[1], 3000.f, -1.f }); },
			SDLE_StationUnreachable },
		{ TEXT("A signal stands only for the other direction"), [](FLine& Line) { PlaceSignal(Line.Tracks[3]->GetConnection(0)); },
			SDLE_StationUnreachableWithSignals },
		{ TEXT("A signal never shows clear, because its block has no exit"),
			[](FLine& Line)
			{
				PlaceSignal(Line.Tracks[1]->GetConnection(1));
				// With 5000 of 6000 behind it, the engine is already 1000 before the signal, where
				// trains wait. So its wait can outlast the threshold of 5 seconds within the 10
				// that the test runs.
				Line.Train->GetFirstVehicle()->SetTrackPosition({ Line.Tracks[1], 5000.f, 1.f });
			},
			SDLE_LongWaitAtSignal },
	};

	TArray<FLine> Lines;
	for (const auto& Case : Cases)
	{
		const auto At = [&Lines](double X) { return FVector(X, 2000.0 * Lines.Num(), 0.0); };
		// The new line is counted by At, so the lines lie at Y 2000, 4000 and so on. The reference
		// is good only for this round, because the next addition may move the array.
		FLine& Line = Lines.AddDefaulted_GetRef();
		Line.Tracks = LayLine(World, { At(0), At(6000), At(12000), At(18000), At(24000) });
		Line.Station = PlaceStation(Line.Tracks[3]);
		PowerTracks(Line.Tracks[0]);
		Line.Train = PlaceTrain(Line.Tracks[1], 3000.f, TEXT("D"));
		// The name takes the cause to the client, where it is the key that matches a train with
		// its case.
		Line.Train->SetTrainName(FText::FromString(Case.Cause));
		SetValue(Line.Train, TEXT("mLongWaitAtSignalThreshold"), 5.f);
		Schedule(Line.Train, { Line.Station });
		Case.Arrange(Line);
	}
	FTestWorld& Client = OpenClient(World);
	Advance(10.0, 0.1f);

	TMap<FString, ESelfDrivingLocomotiveError> SeenErrors;
	for (const AKRTrain* const Train : TActorRange<AKRTrain>(Client))
	{
		SeenErrors.Add(Train->GetTrainName().ToString(), Train->GetSelfDrivingError());
	}
	for (const auto& Case : Cases)
	{
		// Looking up a missing key with the operator below would trip a check in TMap, so the test
		// has to end here first.
		ASSERT_TRUE(SeenErrors.Contains(Case.Cause));
		EXPECT_EQ(SeenErrors[Case.Cause], Case.Error) << testing::PrintToString(FString(Case.Cause));
	}
}

TEST_F(SelfDriving, ATrainGoesOnToTheRightStationWhenOneIsRemovedUnderWay)
{
	// A switch behind a very short track leads to the stations A, B and C, and the train is on its way to B.
	const struct
	{
		TCHAR Removed;
		const TCHAR* Destination;
	} Cases[] = { { TEXT('A'), TEXT("B") }, { TEXT('B'), TEXT("C") }, { TEXT('C'), TEXT("B") } };

	TArray<AKRTrain*> Trains;
	for (const auto& Case : Cases)
	{
		const FVector Origin(0.0, 20000.0 * Trains.Num(), 0.0), East(1.0, 0.0, 0.0);
		AKRBuildableRailroadTrack* const Approach = LayLine(World, { Origin, Origin + East * 19700.0, Origin + East * 20000.0 })[0];
		TArray<AKRBuildableRailroadStation*> Stations;
		for (const TCHAR* const Name : { TEXT("A"), TEXT("B"), TEXT("C") })
		{
			// Stations holds 0, 1 or 2 entries here, so the branches lie at -3000, 0 and 3000
			// beside the approach.
			const FVector Branch = Origin + FVector(30000.0, 3000.0 * Stations.Num() - 3000.0, 0.0);
			LayCurve(World, Origin + East * 20000.0, East, Branch, East);
			Stations.Add(PlaceStation(LayTrack(World, Branch, Branch + East * 6000.0), Name));
		}
		PowerTracks(Approach);
		Trains.Add(PlaceTrain(Approach, 1000.f, TEXT("D")));
		Schedule(Trains.Last(), Stations);
		Trains.Last()->GetTimeTable()->SetCurrentStop(1);
		Advance(3.0, 0.1f);
		// The letters follow each other, so the difference is the index: C minus A is 2. Trains
		// from earlier rounds drive on while later ones are set up.
		Stations[Case.Removed - TEXT('A')]->Destroy();
	}
	const auto HasArrived = [](const AKRTrain* Train) { return !GetStationAhead(Train).IsEmpty(); };
	EXPECT_TRUE(AdvanceUntil([&] { return Algo::AllOf(Trains, HasArrived); }, 100.0, 0.1f));
	for (int32 Index = 0; Index < Trains.Num(); ++Index)
	{
		EXPECT_EQ(GetStationAhead(Trains[Index]), Cases[Index].Destination);
	}
}

TEST_F(SelfDriving, ATrainGoesOnToItsNextStopAfterALoad)
{
	const TArray<AKRBuildableRailroadTrack*> Line = LayLine(World, { FVector(0, 0, 0), FVector(6000, 0, 0), FVector(40000, 0, 0), FVector(46000, 0, 0) });
	PowerTracks(Line[0]);
	Schedule(PlaceTrain(Line[0], 3000.f, TEXT("DH")), { PlaceStation(Line[0], TEXT("Start")), PlaceStation(Line[2], TEXT("Finish")) });
	ASSERT_TRUE(AdvanceUntil([&] { return GetVelocity(*TActorIterator<AKRTrain>(World)) > 1000.f; }, 60.0, 0.1f));

	FTestWorld& Loaded = Restart(World);
	const AKRTrain* const Train = *TActorIterator<AKRTrain>(Loaded);
	// The speed has to survive the load. A little less than the 1000 from before is allowed.
	EXPECT_GT(GetVelocity(Train), 900.f);
	Tick();
	TArray<AKRTrainStationIdentifier*> Stations;
	AKRRailroadSubsystem::Get(Loaded.Get())->GetTrainStations(Train->GetTrackGraphID(), Stations);
	EXPECT_EQ(Stations.Num(), 2);
	// Line belongs to the world before the restart, so the track to power is taken from the loaded
	// train.
	PowerTracks(Train->GetFirstVehicle()->GetTrackPosition().GetTrack());
	// The current stop goes back to 0 only after the call at Finish, which is stop 1. Without this
	// part, merely rolling onto the station's track would count.
	EXPECT_TRUE(AdvanceUntil([&] { return GetStationAhead(Train) == TEXT("Finish") && Train->GetTimeTable()->GetCurrentStop() == 0; }, 60.0, 0.1f));
}

TEST_F(SelfDriving, TheServerOutlivesWhateverIsRemovedUnderWay)
{
	FRandomStream Random(SeedOf(119));
	for (int32 Round = 0; Round < 6; ++Round)
	{
		// A ring with four stations and two trains.
		const FRailroadDrawing Ring(World, { TEXT(" +->-+->-+"), TEXT("(         )"), TEXT(" +-<-+-<-+") }, FVector(0.0, 20000.0 * Round, 0.0));
		TArray<AKRBuildableRailroadStation*> Stations;
		// Weak pointers, because destroying one part may take another with it, and Get then
		// returns null.
		TArray<TWeakObjectPtr<AActor>> Parts;
		for (const FIntPoint& Place : { FIntPoint(0, 4), FIntPoint(0, 8), FIntPoint(2, 4), FIntPoint(2, 8) })
		{
			Stations.Add(PlaceStation(Ring.GetTrack(Place.X, Place.Y)));
			Parts.Append({ Stations.Last(), Ring.GetTrack(Place.X, Place.Y) });
		}
		for (const int32 Column : { 3, 7 })
		{
			// The columns 3 and 7 are those of the arrows in the drawing.
			Parts.Append({ Ring.GetSignal(0, Column), Ring.GetSignal(2, Column, false) });
		}
		PowerTracks(Ring.GetTrack(0, 2));
		for (const FIntPoint& Place : { FIntPoint(0, 2), FIntPoint(0, 6) })
		{
			AKRTrain* const Train = PlaceTrain(Ring.GetTrack(Place.X, Place.Y), 4000.f, TEXT("DH"));
			Schedule(Train, Stations);
			Parts.Append({ GetVehicle(Train, 0), GetVehicle(Train, 1) });
		}
		// The advance between two removals has a random length, so parts vanish at varied moments
		// of the journey. One entry leaves the list per turn, even if its actor was already gone,
		// so the loop ends.
		for (; !Parts.IsEmpty(); Advance(Random.FRandRange(0.1f, 8.f), 0.1f))
		{
			const int32 Index = Random.RandHelper(Parts.Num());
			if (AActor* const Part = Parts[Index].Get())
			{
				Part->Destroy();
			}
			Parts.RemoveAt(Index);
		}
	}
	// The vehicles were among the parts, so no round may leave a train behind.
	TArray<AKRTrain*> Trains;
	AKRRailroadSubsystem::Get(World.Get())->GetAllTrains(Trains);
	EXPECT_TRUE(Trains.IsEmpty());
}

TEST_F(SelfDriving, ADriverThrowsTheNextSwitchBySteeringUnlessTheTrainDrivesItself)
{
	const FVector Joint(10000.0, 0.0, 0.0), East(1.0, 0.0, 0.0);
	const UKRRailroadTrackConnectionComponent* const Switch = LayTrack(World, FVector::ZeroVector, Joint)->GetConnection(1);
	// Three branches give the switch the positions 0, 1 and 2.
	for (const double Y : { -2000.0, 0.0, 2000.0 })
	{
		LayCurve(World, Joint, East, Joint + FVector(10000.0, Y, 0.0), East);
	}
	AKRTrain* const Train = PlaceTrain(Switch->GetTrack(), 3000.f, TEXT("D"));
	FTestWorld& Client = OpenClient(World);
	ASSERT_TRUE(GetLocomotive(Train)->DriverEnter(*TActorIterator<AKRCharacterPlayer>(World)));
	Advance(2.0);

	const FTestKeys Keys(*this, Client.GetPlayer());
	// The key is pressed on the client, but the position is read from the server's switch, so time
	// has to pass in between. Releasing the key makes the next call a new press.
	const auto Steer = [&](const FKey& Key)
	{
		Keys.Press(Key);
		Advance(0.5);
		Keys.Release(Key);
		Advance(0.5);
		return Switch->GetSwitchPosition();
	};
	// D raises the position by one and A lowers it. The third D changes nothing, because 2 is the
	// last position.
	EXPECT_EQ(Steer(EKeys::D), 1);
	EXPECT_EQ(Steer(EKeys::D), 2);
	EXPECT_EQ(Steer(EKeys::D), 2);
	EXPECT_EQ(Steer(EKeys::A), 1);

	// The train has no time table, so it stays where it is.
	Train->SetSelfDrivingEnabled(true);
	EXPECT_EQ(Steer(EKeys::A), 1);
	EXPECT_EQ(Train->GetTrainStatus(), ETrainStatus::TS_SelfDriving);
	Train->SetSelfDrivingEnabled(false);
	EXPECT_EQ(Train->GetTrainStatus(), ETrainStatus::TS_ManualDriving);
	// The same key that had no effect a moment ago moves the switch again.
	EXPECT_EQ(Steer(EKeys::A), 0);
}
