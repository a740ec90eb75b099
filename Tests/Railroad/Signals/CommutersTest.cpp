#include "Buildables/KRDismantleInterface.h"
#include "Buildings.h"
#include "Containers/StringConv.h"
#include "Math/RandomStream.h"
#include "OneCore.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRTrainStationIdentifier.h"
#include "RailroadDrawing.h"
#include "Rounds.h"
#include "Stations.h"
#include "Trains.h"

namespace
{
	/**
	 * Three stations in the west and three in the east share one track. Each train has a station of its own, and commutes to one on the other side that it shares
	 * with its neighbours. So whatever players do to the trains, there is always one that can go on.
	 */
	class Commuters : public FBuildingFixture
	{
	protected:
		struct FCommuter
		{
			FString Name;
			AKRTrain* Train = nullptr;
			/** The tracks of its two stations. */
			FIntPoint Stops[2];
			/** When the train gets back its stops and its automatic driver. */
			double EndOfTrouble = 0.0;
			/** The vehicle at its head, and the end of the track in front of it if the signal there shows stop. */
			const AKRRailroadVehicle* Head = nullptr;
			const UKRRailroadTrackConnectionComponent* RedEnd = nullptr;
			int32 LastStop = 0;
			int32 NumVisits = 0;
		};

		void OpenRailroad(int32 Round)
		{
			World = &Open();
			TArray<double> Heights = { 5000.0 };
			for (const float MaxClimb = Random.RandHelper(2) * 900.f; Heights.Num() < 13;)
			{
				Heights.Add(Heights.Last() + Random.FRandRange(-MaxClimb, MaxClimb));
			}
			Drawing.Emplace(World->Get(),
				TArray<FString>{ " +=+-+-+-+-+-+-+-+-+-+-+", "        /       \\       ", " +=+=+-+         +-+-+-+", "      /           \\     ",
					" +=+=+             +-+-+" },
				FVector::ZeroVector, Heights);
			for (const int32 Row : { 0, 2, 4 })
			{
				PlaceLamps(Row, 5, true, false);
				PlaceLamps(Row, 19, false, true);
				PlaceStation(Drawing->GetTrack(Row, 2));
				PlaceStation(Drawing->GetTrack(Row, 22));
			}
			for (const int32 Column : { 9, 11, 13, 15 })
			{
				if (Random.RandHelper(3) == 0)
				{
					PlaceLamps(0, Column, true, true);
				}
			}
			PowerTracks(Drawing->GetTrack(0, 4));

			constexpr int32 NumTrains[][2] = { { 2, 0 }, { 3, 0 }, { 0, 3 }, { 1, 1 }, { 1, 2 }, { 2, 2 } };
			const int32(&Num)[2] = NumTrains[Round % UE_ARRAY_COUNT(NumTrains)];
			for (const int32 Side : { 0, 1 })
			{
				for (int32 Index = 0; Index < Num[Side]; ++Index)
				{
					FCommuter& Commuter = Trains.AddDefaulted_GetRef();
					Commuter.Name = FString::Printf(TEXT("%s %d"), Side == 0 ? TEXT("West") : TEXT("East"), Index);
					Commuter.Train = PlaceTrain(Drawing->GetTrack(2 * Index, Side == 0 ? 4 : 20), 1200.f, TEXT("DHd"), -1.f);
					Commuter.Train->SetTrainName(FText::FromString(Commuter.Name));
					Commuter.Stops[0] = FIntPoint(2 * Num[1 - Side], Side == 0 ? 22 : 2);
					Commuter.Stops[1] = FIntPoint(2 * Index, Side == 0 ? 2 : 22);
					Commuter.Train->NewTimeTable();
					GiveStops(Commuter);
				}
			}
		}

		void GiveStops(const FCommuter& Commuter)
		{
			TArray<FTimeTableStop> Stops;
			for (const FIntPoint& Place : Commuter.Stops)
			{
				Stops.AddDefaulted_GetRef().Station = Drawing->GetTrack(Place.X, Place.Y)->GetConnection(1)->GetStation()->GetStationIdentifier();
			}
			Commuter.Train->GetTimeTable()->SetStops(Stops);
			Commuter.Train->SetSelfDrivingEnabled(true);
		}

		/** Places a lamp for each direction: one that leads into a path block, or one that leads into a plain block. */
		void PlaceLamps(int32 Row, int32 Column, bool bPathInEast, bool bPathInWest)
		{
			PlaceSignal(Drawing->FindEnd(Row, Column, true), bPathInEast ? TEXT("Railroad/Build_RouteLamp") : TEXT("Railroad/Build_GuardLamp"));
			PlaceSignal(Drawing->FindEnd(Row, Column, false), bPathInWest ? TEXT("Railroad/Build_RouteLamp") : TEXT("Railroad/Build_GuardLamp"));
		}

		/** Lets the trains drive until each has called at a number of stations, or the time is up. Returns whether all have. */
		bool Watch(double Seconds, int32 NumVisits = MAX_int32)
		{
			for (const double End = Now + Seconds; Now < End && !HasFatalFailure(); Now += DefaultStep)
			{
				for (FCommuter& Commuter : Trains)
				{
					LookAhead(Commuter);
				}
				Tick();
				bool bAll = true;
				for (FCommuter& Commuter : Trains)
				{
					Watch(Commuter);
					bAll &= Commuter.NumVisits >= NumVisits;
				}
				if (bAll)
				{
					return true;
				}
			}
			return false;
		}

		static void LookAhead(FCommuter& Commuter)
		{
			const bool bIsFirstAhead = GetVelocity(Commuter.Train) >= 0.f;
			Commuter.Head = bIsFirstAhead ? Commuter.Train->GetFirstVehicle() : Commuter.Train->GetLastVehicle();
			const FRailroadTrackPosition Position = Commuter.Head->GetTrackPosition();
			const bool bFacesAhead = Commuter.Head->IsOrientationReversed() != bIsFirstAhead;
			const UKRRailroadTrackConnectionComponent* const End = bFacesAhead ? Position.GetForwardConnection() : Position.GetReverseConnection();
			const AKRBuildableRailroadSignal* const Signal = End->GetFacingSignal();
			Commuter.RedEnd = Signal && Signal->GetAspect() == ERailroadSignalAspect::RSA_Stop ? End : nullptr;
		}

		void Watch(FCommuter& Commuter)
		{
			ASSERT_FALSE(Commuter.Train->IsDerailed()) << TCHAR_TO_UTF8(*Commuter.Name) << TCHAR_TO_UTF8(*Story);
			const AKRBuildableRailroadTrack* const Track = Commuter.Head->GetTrackPosition().GetTrack();
			const bool bHasPassedRed = Commuter.RedEnd && Commuter.RedEnd->GetTrack() != Track
				&& Commuter.RedEnd->GetSwitchPositionForTrack(Track) != INDEX_NONE;
			ASSERT_FALSE(bHasPassedRed) << TCHAR_TO_UTF8(*Commuter.Name) << " passes a red signal after " << Now << " s" << TCHAR_TO_UTF8(*Story);
			AKRRailroadTimeTable& TimeTable = *Commuter.Train->GetTimeTable();
			Commuter.NumVisits += TimeTable.GetCurrentStop() != Commuter.LastStop;
			if (Commuter.EndOfTrouble > 0.0 && Now > Commuter.EndOfTrouble)
			{
				Commuter.EndOfTrouble = 0.0;
				GiveStops(Commuter);
			}
			Commuter.LastStop = TimeTable.GetCurrentStop();
		}

		/** Lets a player do something to a train, or the server start again. */
		void Meddle()
		{
			FCommuter& Commuter = Trains[Random.RandHelper(Trains.Num())];
			AKRRailroadTimeTable& TimeTable = *Commuter.Train->GetTimeTable();
			const int32 Deed = Random.RandHelper(12);
			Story += FString::Printf(TEXT("\n%.0f s, %s: "), Now, *Commuter.Name);
			if (Deed == 0)
			{
				Story += TEXT("the server starts again");
				RestartRailroad();
			}
			else if (Deed == 1)
			{
				Story += ReplaceEngine(*Commuter.Train, Random.RandHelper(2)) ? TEXT("gets a new engine") : TEXT("keeps its engine");
			}
			else if (Deed < 5 && TimeTable.GetNumStops() > 0)
			{
				TimeTable.IncrementCurrentStop();
				Story += FString::Printf(TEXT("goes to stop %d"), TimeTable.GetCurrentStop());
			}
			else
			{
				Commuter.EndOfTrouble = Now + Random.FRandRange(1.f, 90.f);
				const bool bParks = Deed < 7 && FMath::Abs(GetVelocity(Commuter.Train)) < 1.f;
				bParks ? Commuter.Train->SetSelfDrivingEnabled(false) : void(TimeTable.SetStops({}));
				Story += FString::Printf(TEXT("%s until %.0f s"), bParks ? TEXT("does not drive") : TEXT("has no stops"), Commuter.EndOfTrouble);
			}
			Commuter.LastStop = Commuter.Train->GetTimeTable()->GetCurrentStop();
		}

		/** Dismantles an engine at one end of a train, and places another one there. Returns false if the game does not allow it now. */
		static bool ReplaceEngine(const AKRTrain& Train, bool bFirst)
		{
			AKRRailroadVehicle* const Old = bFirst ? Train.GetFirstVehicle() : Train.GetLastVehicle();
			AKRRailroadVehicle* const Neighbour = bFirst ? Old->GetNextVehicle() : Old->GetPreviousVehicle();
			const FRailroadTrackPosition Place = Old->GetTrackPosition();
			if (!IKRDismantleInterface::Execute_CanDismantle(Old))
			{
				return false;
			}
			Old->Destroy();
			PlaceRailroadVehicle(Place, TEXT("Railroad/Vehicle_Drover"), Neighbour);
			return true;
		}

		void RestartRailroad()
		{
			World = &Restart(*World);
			Drawing = Drawing->FindIn(World->Get());
			PowerTracks(Drawing->GetTrack(0, 4)); // The power source of the test is no building of its own.
			TArray<AKRTrain*> Restored;
			AKRRailroadSubsystem::Get(World->Get())->GetAllTrains(Restored);
			for (FCommuter& Commuter : Trains)
			{
				Commuter.Train = *Restored.FindByPredicate([&](const AKRTrain* Train) { return Train->GetTrainName().ToString() == Commuter.Name; });
			}
			Tick(); // Until the first frame, no signal knows its block, and all show stop.
		}

		FTestWorld* World = nullptr;
		FRandomStream Random;
		TOptional<FRailroadDrawing> Drawing;
		TArray<FCommuter> Trains;
		double Now = 0.0;
		FString Story;
	};

	TEST_F(Commuters, GoOnWhateverPlayersDoToTheirTimeTables)
	{
		const FRounds Rounds(6);
		for (int32 Round = Rounds.First; Round < Rounds.End && !HasFailure(); ++Round)
		{
			Random.Initialize(SeedOf(Round));
			Trains.Reset();
			Story.Reset();
			Now = 0.0;
			OpenRailroad(Round);
			for (int32 Deed = 0; Deed < 10 && !HasFailure(); ++Deed)
			{
				Watch(Random.FRandRange(1.f, 60.f));
				Meddle();
			}
			Watch(90.0);
			for (FCommuter& Commuter : Trains)
			{
				Commuter.NumVisits = 0;
			}
			EXPECT_TRUE(Watch(1500.0, 3)) << "Round " << Round << TCHAR_TO_UTF8(*Story) << "\n"
										  << TCHAR_TO_UTF8(*FString::Join(Drawing->DrawBlocks(), TEXT("\n")));
			CloseWorld(*World);
		}
	}

	TEST_F(Commuters, StayWhereTheyAreWhileThereIsAWrongLampAtTheirStation)
	{
		World = &Open();
		Drawing.Emplace(World->Get(), TArray<FString>{ " +=+-+-+-+-+-+-+-+", "        /", " +=+=+-+" });
		for (const FIntPoint& Place : { FIntPoint(0, 2), FIntPoint(2, 2), FIntPoint(0, 16) })
		{
			PlaceStation(Drawing->GetTrack(Place.X, Place.Y));
		}
		PlaceLamps(0, 5, true, false);
		PlaceLamps(2, 5, true, false);
		PlaceLamps(0, 11, false, true);
		PowerTracks(Drawing->GetTrack(0, 4));
		for (const auto& [Column, Goal, Home] : { std::tuple(4, FIntPoint(0, 16), FIntPoint(0, 2)), std::tuple(14, FIntPoint(2, 2), FIntPoint(0, 16)) })
		{
			Trains.Add(
				{ .Name = FString::FromInt(Column), .Train = PlaceTrain(Drawing->GetTrack(0, Column), 1200.f, TEXT("DHd"), -1.f), .Stops = { Goal, Home } });
			Trains.Last().Train->NewTimeTable();
		}
		GiveStops(Trains[0]);
		Watch(20.0);

		// The first train waits for the second one to leave its station. A player exchanges the lamp there for one of the other kind, and back.
		for (const TCHAR* const Lamp : { TEXT("Railroad/Build_RouteLamp"), TEXT("Railroad/Build_GuardLamp") })
		{
			Drawing->GetSignal(0, 11)->Destroy();
			PlaceSignal(Drawing->FindEnd(0, 11, true), Lamp);
			Watch(20.0);
		}
		GiveStops(Trains[1]);
		EXPECT_TRUE(Watch(300.0, 2)) << TCHAR_TO_UTF8(*FString::Join(Drawing->DrawBlocks(), TEXT("\n")));
	}
}
