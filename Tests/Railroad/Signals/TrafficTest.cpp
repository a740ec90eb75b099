/*
 * Runs self-driving trains on railroads described by text drawings, and checks that signals keep
 * them apart without holding them up for good. Two tests build the three networks side by side in
 * one world and run fifteen trains, while signals are added, track graphs are marked as changed or
 * the world is restarted. The other tests draw one situation and watch whether a signal stays
 * clear, or where a train waits and whether it arrives. Time passes only when a test advances it,
 * so the order of placing, waiting and changing decides which situation is tested.
 */
#include "Buildings.h"
#include "Containers/StringConv.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRTrainStationIdentifier.h"
#include "RailroadDrawing.h"
#include "Stations.h"
#include "Trains.h"

namespace
{
	/** A railroad on which trains cannot block each other for good. */
	struct FNetwork
	{
		// Starts the names of the trains, as in "Ring 0". It must differ between networks, because
		// the stops are counted by train name.
		const TCHAR* Name;
		// The places below are a row and a column of this drawing: { 2, 14 } is column 14 of the
		// third row. Tracks of a row are in even columns, joints and signals in odd ones.
		TArray<FString> Rows;
		/** The tracks with a station, which trains pass towards the east. */
		TArray<FIntPoint> Stations;
		/** The tracks on which the trains start, and the direction in which they face. */
		TArray<TPair<FIntPoint, float>> Trains;
		/** Joints at which players place further signals later, and tracks in the middle of which they do, for trains that go east with 1 and west with -1. */
		TArray<TPair<FIntPoint, float>> LaterSignals;
	};

	// The networks have 5, 4 and 6 trains. Whoever adds or removes one must adapt the number 15 in
	// PlayTwentyMinutes.
	const FNetwork Networks[] = {
		{ TEXT("Ring"), { " +->-+->-+->-+->-+", "(                 )", " +-<-+-<-+-<-+-<-+" }, { { 0, 4 }, { 0, 8 }, { 0, 12 } },
			{ { { 0, 2 }, 1.f }, { { 0, 6 }, 1.f }, { { 0, 10 }, 1.f }, { { 2, 14 }, -1.f }, { { 2, 6 }, -1.f } },
			{ { { 0, 5 }, 1.f }, { { 2, 9 }, -1.f }, { { 0, 6 }, 1.f }, { { 2, 14 }, -1.f } } },
		{ TEXT("Single track"), { " +=<-<-+-+-+-{-<-+", "(     /     \\     )", " +->-}       >->-+" }, { { 0, 2 }, { 2, 4 }, { 2, 14 } },
			{ { { 0, 2 }, 1.f }, { { 2, 4 }, 1.f }, { { 2, 16 }, 1.f }, { { 0, 14 }, -1.f } }, { { { 0, 4 }, -1.f }, { { 2, 16 }, 1.f } } },
		{ TEXT("Eight"), { " +->->->-} {=<-<-<-+", "(         X         )", " +-<-<-<-< >->->->-+" }, { { 0, 4 }, { 0, 12 }, { 2, 14 } },
			{ { { 0, 4 }, 1.f }, { { 0, 8 }, 1.f }, { { 2, 12 }, 1.f }, { { 2, 16 }, 1.f }, { { 0, 16 }, -1.f }, { { 2, 6 }, -1.f } },
			{ { { 0, 2 }, 1.f }, { { 0, 14 }, -1.f } } },
	};

	// Keeps the drawings and the counts of stops over several runs of the same traffic, even if
	// the world is replaced in between.
	struct FTraffic : FBuildingFixture
	{
		// A pointer, because a restart puts another world in its place.
		FTestWorld* World = &Open();
		// In the order of Networks, since the later signals are looked up by the same index.
		TArray<FRailroadDrawing> Drawings;
		/** How many stops each train has served, by its name. */
		TMap<FString, int32> NumStops;
		// The current stop of each train at the last check. It is kept from one run to the next,
		// so a change between two runs counts for the later one.
		TMap<FString, int32> LastStops;

		// Looks the subsystem up on each call, so that it belongs to the new world after a
		// restart.
		AKRRailroadSubsystem& Railroad() const { return *AKRRailroadSubsystem::Get(World->Get()); }

		// Lays out one network with its stations and starts its trains. All of them get the same
		// stops.
		void Build(const FNetwork& Network)
		{
			// The number of drawings is read before the new one is added: the networks lie at 0,
			// 20000 and 40000.
			const FRailroadDrawing& Drawing = Drawings.Emplace_GetRef(World->Get(), Network.Rows, FVector(0.0, 20000.0 * Drawings.Num(), 0.0));
			PowerTracks(Drawing.GetTrack(Network.Stations[0].X, Network.Stations[0].Y));
			TArray<FTimeTableStop> Stops;
			for (const FIntPoint& Place : Network.Stations)
				Stops.AddDefaulted_GetRef().Station = PlaceStation(Drawing.GetTrack(Place.X, Place.Y))->GetStationIdentifier();
			Tick();
			for (int32 Index = 0; Index < Network.Trains.Num(); ++Index)
			{
				const auto& [Place, Forward] = Network.Trains[Index];
				AKRBuildableRailroadTrack* const Track = Drawing.GetTrack(Place.X, Place.Y);
				// Puts the train 1000 short of the end that it faces, so that the rest of the
				// track is left for the wagons behind the engine.
				AKRTrain* const Train = PlaceTrain(Track, Forward > 0.f ? Track->GetLength() - 1000.f : 1000.f, TEXT("DHH"), Forward);
				Train->SetTrainName(FText::FromString(FString::Printf(TEXT("%s %i"), Network.Name, Index)));
				Train->NewTimeTable()->SetStops(Stops);
				// Spreads the trains over the stops. With three stops, the five trains of the ring
				// begin with stops 0, 1, 2, 0 and 1.
				Train->GetTimeTable()->SetCurrentStop(Index % Stops.Num());
				// Comes last, when the train has its stops and knows with which one to begin.
				Train->SetSelfDrivingEnabled(true);
			}
		}

		// Places a signal for one direction while trains are running. If the place is a joint, the
		// drawing has no track there and the signal goes to the existing end; otherwise the track
		// is cut in the middle to get a joint.
		static void PlaceSignalUnderWay(const FRailroadDrawing& Drawing, const FIntPoint& Place, bool bEastbound)
		{
			AKRBuildableRailroadTrack* const Track = Drawing.GetTrack(Place.X, Place.Y);
			if (!Track)
			{
				PlaceSignal(Drawing.FindEnd(Place.X, Place.Y, bEastbound));
				return;
			}
			const TArray<AKRBuildableRailroadTrack*> Halves = AKRBuildableRailroadTrack::Split(Track, Track->GetLength() / 2.f, true);
			// An eastbound train leaves the first half at its end, a westbound one leaves the
			// second half at its start.
			PlaceSignal(bEastbound ? Halves[0]->GetConnection(1) : Halves[1]->GetConnection(0));
		}

		// Looks at the trains at one moment and counts the stops that they have reached since the
		// last call. A failed assertion leaves only this method, so the caller has to ask for
		// fatal failures itself.
		void CheckTrains()
		{
			TArray<AKRTrain*> Trains;
			Railroad().GetAllTrains(Trains);
			for (AKRTrain* const Train : Trains)
			{
				const FString Name = Train->GetTrainName().ToString();
				ASSERT_FALSE(Train->IsDerailed() || Train->HasPendingCollision()) << TCHAR_TO_UTF8(*Name);
				const int32 Stop = Train->GetTimeTable()->GetCurrentStop();
				// At the first look, the current stop is entered as the last one and 0 is added.
				// This still creates an entry, so a train that never moves appears in the counts
				// with 0. Afterwards a change adds 1, however many stops it skips.
				NumStops.FindOrAdd(Name) += LastStops.FindOrAdd(Name, Stop) != Stop;
				LastStops[Name] = Stop;
				for (const AKRTrain* const Other : Trains)
				{
					for (const AKRRailroadVehicle* const Vehicle : Train->GetConsist().Vehicles)
					{
						// Compares the centres of the vehicles. As both outer loops go over all
						// trains, each pair is measured twice, once against the length of either
						// vehicle. A train is not compared with itself, since its own vehicles are
						// coupled closely.
						for (const AKRRailroadVehicle* const OtherVehicle : Other->GetConsist().Vehicles)
							ASSERT_TRUE(Train == Other || FVector::Dist(Vehicle->GetActorLocation(), OtherVehicle->GetActorLocation()) > Vehicle->GetLength())
								<< TCHAR_TO_UTF8(*Name) << " and " << TCHAR_TO_UTF8(*Other->GetTrainName().ToString());
					}
				}
			}
		}

		// Simulates 1200 seconds and checks the trains after each. The counts start anew, so that
		// every run has to show by itself that traffic flows.
		void PlayTwentyMinutes()
		{
			NumStops.Reset();
			// Without the second condition, the loop would go on after a failed check and repeat
			// its message every second.
			for (int32 Second = 0; Second < 1200 && !HasFatalFailure(); ++Second)
			{
				Advance(1.0, 0.1f);
				CheckTrains();
			}
			EXPECT_EQ(NumStops.Num(), 15);
			// At least 13 stops in 1200 seconds are one in about 92 seconds. A train that gets
			// stuck early in the run misses this.
			for (const auto& [Name, Num] : NumStops)
				EXPECT_GT(Num, 12) << TCHAR_TO_UTF8(*Name);
		}
	};

	// Plays three times twenty minutes with the same trains: undisturbed, with the signals added,
	// and after a restart.
	TEST_F(FTraffic, ManyTrainsServeTheirStopsForAnHourAndNeverTouch)
	{
		for (const FNetwork& Network : Networks)
			Build(Network);
		PlayTwentyMinutes();

		// Players place further signals while the trains are running.
		for (int32 Index = 0; Index < Drawings.Num(); ++Index)
		{
			for (const auto& [Place, Forward] : Networks[Index].LaterSignals)
			{
				PlaceSignalUnderWay(Drawings[Index], Place, Forward > 0.f);
				// Lets the trains run on for a second, so that they meet each change separately.
				Advance(1.0, 0.1f);
			}
		}
		PlayTwentyMinutes();

		// Tracks and trains of the old world must not be used from here on. The counts still fit,
		// as they go by name.
		World = &Restart(*World);
		for (FRailroadDrawing& Drawing : Drawings)
		{
			// Finds the same railroad in the new world, so that the next line gets a track that
			// exists there.
			Drawing = Drawing.FindIn(World->Get());
			PowerTracks(Drawing.GetTrack(2, 2)); // The power source of the test is no building of its own.
		}
		PlayTwentyMinutes();
	}

	// Marks one track graph in each frame as if somebody had built on it, and compares the signal
	// ahead of each train with the frame before.
	TEST_F(FTraffic, NoPathSignalClosesInFrontOfATrainWhilePlayersBuildElsewhere)
	{
		for (const FNetwork& Network : Networks)
			Build(Network);
		// The path signal that was clear for a train in the last frame, or null if its next signal
		// was another kind or not clear.
		TMap<AKRTrain*, const AKRBuildableRailroadSignal*> OpenSignals;
		for (int32 Frame = 0; Frame < 6000 && !HasFatalFailure(); ++Frame)
		{
			// Goes through the graphs 0 to 9, first with a mere change and then with a full
			// rebuild: graph 3 is changed in frame 3 and rebuilt in frame 13. Numbers without a
			// graph are skipped.
			const int32 Changed = Frame % 10;
			if (Railroad().FindTrackGraph(Changed))
				Frame % 20 < 10 ? Railroad().MarkGraphAsChanged(Changed) : Railroad().MarkGraphForFullRebuild(Changed);
			Advance(0.1, 0.1f);
			TArray<AKRTrain*> Trains;
			Railroad().GetAllTrains(Trains);
			for (AKRTrain* const Train : Trains)
			{
				const auto& Next = Train->GetAtcData().NextSignal;
				const AKRBuildableRailroadSignal* const Signal = Next.Connection.IsValid() ? Next.Connection->GetFacingSignal() : nullptr;
				const bool bIsPathSignal = Signal && Signal->IsPathSignal();
				// Fails only if the same signal went from clear to stop within a frame. A train
				// that has moved on to another closed signal is fine. Null never matches, because
				// a path signal is required first.
				ASSERT_FALSE(bIsPathSignal && Next.Aspect == ERailroadSignalAspect::RSA_Stop && OpenSignals.FindRef(Train) == Signal)
					<< TCHAR_TO_UTF8(*Train->GetTrainName().ToString()) << " after " << Frame / 10 << " s";
				OpenSignals.Add(Train, bIsPathSignal && Next.Aspect == ERailroadSignalAspect::RSA_Clear ? Signal : nullptr);
			}
		}
	}

	TEST_F(FTraffic, ATrainGetsThroughPathBlocksOfWhichAPlayerDividesTheSecond)
	{
		const FRailroadDrawing Drawing(World->Get(), { " +-+-+-+-}-}-+->-+-+", "(                   )", " +-+-+-+-<-+-+-+-+-+" });
		PowerTracks(Drawing.GetTrack(0, 2));
		AKRTrain* const Train = PlaceTrain(Drawing.GetTrack(0, 2), 3000.f, TEXT("DH"));
		Schedule(Train, { PlaceStation(Drawing.GetTrack(0, 16), TEXT("East")) });
		// Waits until the train has the signal at column 9 open. Only then does the new lamp at
		// column 13 divide the stretch between the signals at columns 11 and 15, which lies on its
		// way.
		ASSERT_TRUE(AdvanceUntil([&] { return Drawing.GetSignal(0, 9)->GetAspect() == ERailroadSignalAspect::RSA_Clear; }, 60.0, 0.1f));
		PlaceSignal(Drawing.FindEnd(0, 13, true), TEXT("Railroad/Build_RouteLamp"));
		EXPECT_TRUE(AdvanceUntil([&] { return GetStationAhead(Train) == TEXT("East"); }, 120.0, 0.1f));
	}

	TEST_F(FTraffic, ATrainGoesOnAfterAPlayerHasPlacedAPathSignalBehindIt)
	{
		// The train waits in front of a path signal, or has just got its way past it.
		for (const bool bWaits : { true, false })
		{
			// The flag counts as 1 or 0 here, which keeps the two rounds on separate railroads.
			const FRailroadDrawing Drawing(World->Get(), { " +-+->-+-+-+-}-+->-+->-+" }, FVector(0.0, 20000.0 * bWaits, 0.0));
			PowerTracks(Drawing.GetTrack(0, 2));
			// Stands between the signals at columns 17 and 21, where the station is, and so keeps
			// the train from getting there.
			AKRTrain* const Other = bWaits ? PlaceTrain(Drawing.GetTrack(0, 18), 3000.f, TEXT("D")) : nullptr;
			AKRTrain* const Train = PlaceTrain(Drawing.GetTrack(0, 2), 3000.f, TEXT("D"));
			Schedule(Train, { PlaceStation(Drawing.GetTrack(0, 20), TEXT("East")) });
			ASSERT_TRUE(AdvanceUntil([&] { return Train->GetFirstVehicle()->GetActorLocation().X > Drawing.GetLocation(0, 10).X; }, 60.0, 0.1f));
			Advance(bWaits ? 20.0 : 0.0, 0.1f);
			// The engine has passed column 10, so the lamp at column 9 is behind it.
			PlaceSignal(Drawing.FindEnd(0, 9, true), TEXT("Railroad/Build_RouteLamp"));
			Advance(1.0, 0.1f);
			if (Other)
			{
				Other->GetFirstVehicle()->Destroy();
			}
			EXPECT_TRUE(AdvanceUntil([&] { return GetStationAhead(Train) == TEXT("East"); }, 120.0, 0.1f)) << bWaits;
		}
	}

	TEST_F(FTraffic, ATrainGoesOnAfterAPlayerHasPlacedAPathSignalInFrontOfABlockThatItHadReserved)
	{
		const FRailroadDrawing Drawing(World->Get(), { " +-+->-+-+-+-+-+->-+->-+" });
		PowerTracks(Drawing.GetTrack(0, 2));
		AKRTrain* const Train = PlaceTrain(Drawing.GetTrack(0, 2), 3000.f, TEXT("D"));
		Schedule(Train, { PlaceStation(Drawing.GetTrack(0, 20), TEXT("East")) });
		const FTrainAtcData& Atc = Train->GetAtcData();
		// The signal at column 17 is the next one and the train can no longer stop before it. The
		// data is held by reference, so each call sees the current values.
		const auto HasReserved = [&] { return Atc.NextSignal.Connection == Drawing.FindEnd(0, 17, true) && Atc.BrakeDistance > Atc.NextSignal.Distance; };
		ASSERT_TRUE(AdvanceUntil(HasReserved, 60.0, 0.1f));
		PlaceSignal(Drawing.FindEnd(0, 15, true), TEXT("Railroad/Build_RouteLamp"));
		EXPECT_TRUE(AdvanceUntil([&] { return GetStationAhead(Train) == TEXT("East"); }, 120.0, 0.1f));
	}

	TEST_F(FTraffic, NoPathSignalClosesInFrontOfAFastTrainWhenAPlayerPlacesOneBehindIt)
	{
		// Another train stands at the switch, in the same block. The fast one stops in front of it, on the switch or behind it.
		for (const int32 Column : { 10, 19, 22 })
		{
			const FRailroadDrawing Drawing(World->Get(), { " +-+->-+-+-+-+-+-+-+-+-+-+-+-}->-+->-+", "                        /", "                     +-+" },
				FVector(0.0, 20000.0 * Column, 0.0));
			PowerTracks(Drawing.GetTrack(0, 2));
			AKRBuildableRailroadStation* const East = PlaceStation(Drawing.GetTrack(0, 34), TEXT("East"));
			TArray<AKRTrain*> Trains = { PlaceTrain(Drawing.GetTrack(0, 2), 3000.f, TEXT("D")) };
			Schedule(Trains[0], { East });
			// Compares positions along X, which works because the train runs east on a straight
			// row.
			const auto HasPassed = [&](int32 Place) { return Trains[0]->GetFirstVehicle()->GetActorLocation().X > Drawing.GetLocation(0, Place).X; };
			ASSERT_TRUE(AdvanceUntil([&] { return HasPassed(Column); }, 60.0, 0.1f));
			Trains.Add(PlaceTrain(Drawing.GetTrack(1, 24), 2000.f, TEXT("D")));
			Schedule(Trains[1], { East });
			PlaceSignal(Drawing.FindEnd(0, 7, true), TEXT("Railroad/Build_RouteLamp"));
			const AKRBuildableRailroadSignal* const Signal = Drawing.GetSignal(0, 29);
			// Watches the signal behind the switch only while the train is moving and has not
			// reached it. Once the train has stopped for the other one, the signal may close.
			while (GetVelocity(Trains[0]) > 1.f && !HasPassed(28) && !HasFailure())
			{
				EXPECT_EQ(Signal->GetAspect(), ERailroadSignalAspect::RSA_Clear) << Column;
				Tick(0.1f);
			}

			// Both get on, one after the other.
			while (!Trains.IsEmpty() && !HasFailure())
			{
				int32 Arrived = INDEX_NONE;
				const auto HasArrived = [](const AKRTrain* Train) { return GetStationAhead(Train) == TEXT("East"); };
				EXPECT_TRUE(AdvanceUntil([&] { return (Arrived = Trains.IndexOfByPredicate(HasArrived)) != INDEX_NONE; }, 120.0, 0.1f)) << Column;
				if (Arrived != INDEX_NONE)
				{
					// Clears the station for the train that is still on its way, which could not
					// arrive otherwise.
					Trains[Arrived]->GetFirstVehicle()->Destroy();
					Trains.RemoveAt(Arrived);
				}
			}
		}
	}

	TEST_F(FTraffic, NoPathSignalClosesInFrontOfAFastTrainWhoseStopChanges)
	{
		const FRailroadDrawing Drawing(World->Get(), { " +-+-+-+-}-}-+->-+-+", "(                   )", " +-+=+-+-<-+-+-+-+-+" });
		PowerTracks(Drawing.GetTrack(0, 2));
		AKRTrain* const Train = PlaceTrain(Drawing.GetTrack(0, 2), 3000.f, TEXT("DH"));
		Schedule(Train, { PlaceStation(Drawing.GetTrack(0, 16)), PlaceStation(Drawing.GetTrack(2, 4)) });
		const AKRBuildableRailroadSignal* const Signal = Drawing.GetSignal(0, 9);
		const auto IsNear = [&](double Distance) { return Signal->GetActorLocation().X - Train->GetFirstVehicle()->GetActorLocation().X < Distance; };
		ASSERT_TRUE(AdvanceUntil([&] { return IsNear(5000.0); }, 60.0, 0.1f));
		// Changes the destination when the signal is less than 5000 ahead. It has to stay clear
		// until the engine has passed it.
		Train->GetTimeTable()->SetCurrentStop(1);
		while (!IsNear(0.0) && !HasFailure())
		{
			EXPECT_EQ(Signal->GetAspect(), ERailroadSignalAspect::RSA_Clear);
			Tick();
		}
	}

	TEST_F(FTraffic, ATrainThatGetsANewWayInAPathBlockGoesOnOnceTheWayIsFree)
	{
		const FRailroadDrawing Drawing(World->Get(),
			{ " +-+-+-+-}-+-+-+-+-+-+-+-}-+-+->-+-+-+->-+", "(                                         )", " +-+-+-+-<-+-+-+-+-+-+-+-+-+-+-+-+-+-+-+-+" });
		PowerTracks(Drawing.GetTrack(0, 2));
		AKRTrain* const Train = PlaceTrain(Drawing.GetTrack(0, 2), 3000.f, TEXT("DH"));
		Schedule(Train, { PlaceStation(Drawing.GetTrack(0, 36)), PlaceStation(Drawing.GetTrack(0, 34)) });
		const auto HasPassed = [&](int32 Column) { return Train->GetFirstVehicle()->GetActorLocation().X > Drawing.GetLocation(0, Column).X; };
		ASSERT_TRUE(AdvanceUntil([&] { return HasPassed(11); }, 120.0, 0.1f));
		// Blocks the stretch between the signals at columns 31 and 39, in which both stations of
		// the train lie.
		AKRTrain* const Other = PlaceTrain(Drawing.GetTrack(0, 36), 1000.f, TEXT("D"));
		Train->GetTimeTable()->SetCurrentStop(1);
		Advance(60.0, 0.1f);
		ASSERT_TRUE(HasPassed(23) && !HasPassed(25)) << "It waits at the second lamp.";
		Other->GetFirstVehicle()->Destroy();
		EXPECT_TRUE(AdvanceUntil([&] { return HasPassed(31); }, 120.0, 0.1f));
	}

	TEST_F(FTraffic, TwoTrainsGoOnAfterOneHasLostItsStopsOnTheirSingleTrack)
	{
		// The first train comes from the west or from the east. When it has its stops again, it goes to the station for which the other one waits.
		for (const auto& [Start, Stop] : { std::pair(FIntPoint(0, 4), 0), { FIntPoint(2, 18), 1 } })
		{
			const FRailroadDrawing Drawing(
				World->Get(), { " +=+=+-+-+-+-+-+-+-+", "      /       \\     ", " +=+=+         +-+-+" }, FVector(0.0, 20000.0 * Stop, 0.0));
			// The single track lies between columns 7 and 13. Eastbound trains enter it from
			// column 5, westbound ones from column 15, so each of the four ends gets one kind of
			// lamp for entering and the other for leaving.
			for (const FIntPoint& Place : { FIntPoint(0, 5), { 2, 5 }, { 0, 15 }, { 2, 15 } })
			{
				const bool bEnters = Place.Y == 5;
				PlaceSignal(Drawing.FindEnd(Place.X, Place.Y, bEnters), TEXT("Railroad/Build_RouteLamp"));
				PlaceSignal(Drawing.FindEnd(Place.X, Place.Y, !bEnters), TEXT("Railroad/Build_GuardLamp"));
			}
			PowerTracks(Drawing.GetTrack(0, 6));
			AKRBuildableRailroadStation* const East = PlaceStation(Drawing.GetTrack(0, 18));
			AKRTrain* Trains[2];
			for (const int32 Index : { 0, 1 })
			{
				const FIntPoint Place = Index == 0 ? Start : FIntPoint(2, 4);
				Trains[Index] = PlaceTrain(Drawing.GetTrack(Place.X, Place.Y), 1200.f, TEXT("DHd"), -1.f);
				Schedule(Trains[Index], { East, PlaceStation(Drawing.GetTrack(2 * Index, 2)) });
			}
			AKRRailroadTimeTable& TimeTable = *Trains[0]->GetTimeTable();
			TimeTable.SetCurrentStop(Stop);
			const double Middle = Drawing.GetLocation(0, 10).X;
			// Takes the stops away while the train stands on the single track, where it is in the
			// way of the other one.
			ASSERT_TRUE(AdvanceUntil([&] { return FMath::Abs(Trains[0]->GetFirstVehicle()->GetActorLocation().X - Middle) < 2000.0; }, 300.0, 0.1f));
			TArray<FTimeTableStop> Stops;
			TimeTable.GetStops(Stops);
			TimeTable.SetStops({});
			Advance(60.0, 0.1f);
			TimeTable.SetStops(Stops);
			for (const AKRTrain* const Train : Trains)
			{
				// Four changes of the stop take a train twice through its two stations, so it has
				// to cross the single track in both directions.
				for (int32 Visit = 0; Visit < 4; ++Visit)
				{
					const int32 Current = Train->GetTimeTable()->GetCurrentStop();
					EXPECT_TRUE(AdvanceUntil([&] { return Train->GetTimeTable()->GetCurrentStop() != Current; }, 300.0, 0.1f)) << Stop;
				}
			}
		}
	}

	TEST_F(FTraffic, ATrainFollowsAnotherOneOnlyWhereNobodyComesBack)
	{
		// It waits at the last lamp in front of the other train, or at the first one if that leads onto a single track.
		for (const auto& [Row, Column] : { std::pair(TEXT(" +-+-}-+-}-+-+->-+->-+"), 9), { TEXT(" +-+-;-+-}-+-+->-+->-+"), 5 } })
		{
			const FRailroadDrawing Drawing(World->Get(), { Row }, FVector(0.0, 20000.0 * Column, 0.0));
			PowerTracks(Drawing.GetTrack(0, 2));
			PlaceTrain(Drawing.GetTrack(0, 12), 3000.f, TEXT("D"));
			AKRTrain* const Train = PlaceTrain(Drawing.GetTrack(0, 2), 3000.f, TEXT("D"));
			Schedule(Train, { PlaceStation(Drawing.GetTrack(0, 18)) });
			Advance(60.0, 0.1f);
			// The train has to stand less than 3000 in front of the expected lamp, and not beyond
			// it.
			const double Distance = Drawing.GetLocation(0, Column).X - Train->GetFirstVehicle()->GetActorLocation().X;
			EXPECT_TRUE(Distance > 0.0 && Distance < 3000.0) << Distance;
		}
	}

	TEST_F(FTraffic, ATrainLeavesACrossingToAllForWhichItWaits)
	{
		// A waits for B, and B for C. If A came onto the crossing, C could not leave.
		const FRailroadDrawing Drawing(
			World->Get(), { " +-<=<", "      \\", "   +-} {-+-+-+", "      X       )", " +-<=< }-}-+-+", "            \\", "             >->-+" });
		PowerTracks(Drawing.GetTrack(2, 4));
		// Holds the station to which C wants to go, and with it the whole chain, until the three
		// trains have settled.
		AKRTrain* const Parked = PlaceTrain(Drawing.GetTrack(4, 4), 3000.f, TEXT("D"));
		const struct
		{
			const TCHAR* Name;
			FIntPoint Start, Station;
			// B stands on the way of A to the lower right, and C on the way that B takes around
			// the curve to the upper left.
			float Forward;
		} Cases[] = { { TEXT("C"), { 2, 8 }, { 4, 4 }, -1.f }, { TEXT("B"), { 4, 8 }, { 0, 4 }, 1.f }, { TEXT("A"), { 2, 4 }, { 6, 14 }, 1.f } };
		TArray<AKRTrain*> Trains;
		for (const auto& [Name, Start, Station, Forward] : Cases)
		{
			Trains.Add(PlaceTrain(Drawing.GetTrack(Start.X, Start.Y), 3000.f, TEXT("D"), Forward));
			Schedule(Trains.Last(), { PlaceStation(Drawing.GetTrack(Station.X, Station.Y), Name) });
		}
		Advance(60.0, 0.1f);
		Parked->GetFirstVehicle()->Destroy();
		// The order of the cases is the order in which the trains can leave: C, then B, then A.
		for (int32 Index = 0; Index < Trains.Num(); ++Index)
		{
			EXPECT_TRUE(AdvanceUntil([&] { return GetStationAhead(Trains[Index]) == Cases[Index].Name; }, 120.0, 0.1f)) << TCHAR_TO_UTF8(Cases[Index].Name);
		}
	}

	TEST_F(FTraffic, NoTrainWaitsForItsOwnWagons)
	{
		// Each train gets its stop where it stands, and its way home leads over tracks on which its own wagons stand, or over one that crosses them.
		const TArray<FString> Loop = { " +=+-<-+-+-+-+", "        \\     )", "         +-+-+" };
		const TArray<FString> LoopWithLamps = { " +=+-<-+-+-;-+", "        \\     )", "         +-;-+" };
		const TArray<FString> Eight = { " +-+-+ {-+", "(     X   )", " +=+-< >-+" };
		const struct
		{
			const TCHAR* Name;
			// Refers to the drawings above, which therefore have to outlive the cases.
			const TArray<FString>& Rows;
			FIntPoint Home, Engine;
			float Forward;
			const TCHAR* Train;
		} Cases[] = {
			{ TEXT("In front of a turning loop"), Loop, { 0, 2 }, { 0, 4 }, 1.f, TEXT("DHH") },
			{ TEXT("In the loop, with wagons on the switch"), Loop, { 0, 2 }, { 0, 8 }, 1.f, TEXT("DHHH") },
			{ TEXT("In the loop, with wagons on both sides of the switch"), Loop, { 0, 2 }, { 0, 10 }, 1.f, TEXT("DHHHHHH") },
			{ TEXT("In front of a loop that is a block of its own"), LoopWithLamps, { 0, 2 }, { 0, 4 }, 1.f, TEXT("DHH") },
			{ TEXT("On the switch to such a loop"), LoopWithLamps, { 0, 2 }, { 0, 8 }, 1.f, TEXT("DHHH") },
			{ TEXT("In front of a crossing, with wagons on it"), Eight, { 2, 2 }, { 0, 8 }, -1.f, TEXT("DHHHHHHHHHHHH") },
		};
		TArray<AKRTrain*> Trains;
		for (const auto& Case : Cases)
		{
			// The number of trains placed so far gives each case its own strip of land, so all
			// cases run at the same time.
			const FRailroadDrawing Drawing(World->Get(), Case.Rows, FVector(0.0, 20000.0 * Trains.Num(), 0.0));
			PlaceSignal(Drawing.FindEnd(0, 5, true), TEXT("Railroad/Build_RouteLamp"));
			AKRBuildableRailroadTrack* const Track = Drawing.GetTrack(Case.Engine.X, Case.Engine.Y);
			PowerTracks(Track);
			Trains.Add(PlaceTrain(Track, Track->GetLength() / 2.f, Case.Train, Case.Forward));
			Schedule(Trains.Last(), { PlaceStation(Drawing.GetTrack(Case.Home.X, Case.Home.Y), TEXT("Home")) });
		}
		Advance(120.0, 0.1f);
		for (int32 Index = 0; Index < Trains.Num(); ++Index)
		{
			EXPECT_EQ(GetStationAhead(Trains[Index]), TEXT("Home")) << TCHAR_TO_UTF8(Cases[Index].Name);
		}
	}
}
