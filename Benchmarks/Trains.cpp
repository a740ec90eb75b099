// A frame in which trains drive themselves along their time tables. With 200 trains on 5,000 tracks it must not take more than 15 times as long as with 20
// on 500.

#include "BenchmarkGame.h"
#include "Buildables/KRBuildableRailroadSignal.h"
#include "Buildables/KRBuildableRailroadStation.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Power/KRPowerInfoComponent.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRRailroadNavigation.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRTrain.h"
#include "Railroad/KRTrainStationIdentifier.h"

namespace
{
	constexpr float FrameTime = 1.f / 30.f;
	// 20 trains give 500 tracks, 100 signals and 20 stations. 200 trains give ten times as many of
	// each, so the density stays the same.
	constexpr int32 TracksPerTrain = 25;
	constexpr int32 TracksPerSignal = 5;

	/** A circle of tracks with a signal on every fifth of them, and with a station and a train on every 25th. */
	class FTrainCircle
	{
	public:
		explicit FTrainCircle(int32 NumTrains)
			: NumTracks(NumTrains * TracksPerTrain)
		{
			while (Tracks.Num() < NumTracks)
			{
				LayTrack();
			}
			UKRPowerInfoComponent* const Power = NewObject<UKRPowerInfoComponent>(Railroad);
			Power->SetIsReplicated(false);
			Power->RegisterComponent();
			Power->SetBaseProduction(100.f * NumTrains);
			// The supply is attached to the first track alone, and its production grows with the
			// trains: 2,000 for 20 of them.
			Tracks[0]->GetThirdRail()->SetPowerInfo(Power);

			TArray<AKRBuildableRailroadStation*> Stations;
			for (int32 Index = 0; Index < NumTracks; Index += TracksPerSignal)
			{
				Build<AKRBuildableRailroadSignal>(TEXT("GuardLamp"), FTransform(Tracks[Index]->GetConnection(1)->GetComponentLocation()),
					[&](AKRBuildableRailroadSignal& Signal) { Signal.AddGuardedConnection(Tracks[Index]->GetConnection(1)); });
			}
			// Stations stand on tracks 2, 27, 52 and so on, one for each train. Signals stand on
			// multiples of 5, so no track has both.
			for (int32 Index = 2; Index < NumTracks; Index += TracksPerTrain)
			{
				Stations.Add(Build<AKRBuildableRailroadStation>(TEXT("Halt"), Tracks[Index]->GetActorTransform(),
					[&](AKRBuildableRailroadStation& Station) { Station.AssignRailroadTrack(Tracks[Index]); }));
			}
			Railroad->Tick(FrameTime);
			for (int32 Index = 0; Index < NumTrains; ++Index)
			{
				TArray<FTimeTableStop> Stops;
				// Each train begins with the station after its own and comes to its own last. With
				// 20 trains, train 3 gets stations 4 to 19, then 0 to 3.
				for (int32 Stop = 1; Stop <= NumTrains; ++Stop)
				{
					Stops.AddDefaulted_GetRef().Station = Stations[(Index + Stop) % NumTrains]->GetStationIdentifier();
				}
				// With 200 trains the list is cut to its first 20 stops, so that the time tables
				// are no longer than with 20 trains.
				Stops.SetNum(FMath::Min(Stops.Num(), 20));
				// Train 0 goes on track 7 and train 1 on track 32, each five tracks beyond the
				// station of the same number.
				AKRTrain* const Train = PlaceLocomotive(Tracks[Index * TracksPerTrain + 7])->GetTrain();
				Train->NewTimeTable()->SetStops(Stops);
				Train->SetSelfDrivingEnabled(true);
			}
		}

		FGame Game{ TEXT("/Game/Maps/Start") };
		AKRRailroadSubsystem* Railroad = AKRRailroadSubsystem::Get(Game.GetWorld());

	private:
		// Configure runs between the two halves of spawning, so that what it sets is there when
		// FinishSpawning() completes the actor.
		template<class T> T* Build(const TCHAR* Name, const FTransform& Transform, TFunctionRef<void(T&)> Configure)
		{
			UClass* const Class = LoadClass<T>(nullptr, *FString::Printf(TEXT("/Game/Railroad/Build_%s.Build_%s_C"), Name, Name));
			T* const Building = CastChecked<T>(AKRBuildableSubsystem::Get(Game.GetWorld())->BeginSpawnBuildable(Class, Transform));
			Configure(*Building);
			Building->FinishSpawning(Transform);
			return Building;
		}

		void LayTrack()
		{
			constexpr double Length = 3000.0;
			// The circumference is the sum of all track lengths: 500 tracks of 3,000 make
			// 1,500,000, and so a radius of about 238,732.
			const double Radius = Length * NumTracks / UE_DOUBLE_TWO_PI;
			const auto GetPoint = [this, Radius](int32 Index)
			{
				double Sine, Cosine;
				FMath::SinCos(&Sine, &Cosine, UE_DOUBLE_TWO_PI * Index / NumTracks);
				// The tangent is the derivative of the position by Index: Radius * 2 pi /
				// NumTracks, which is Length again. Neighbours share both point and tangent, so
				// the ring has no kinks.
				return TPair<FVector, FVector>(FVector(Cosine, Sine, 0.0) * Radius, FVector(-Sine, Cosine, 0.0) * Length);
			};
			const int32 Index = Tracks.Num();
			const auto [Start, StartTangent] = GetPoint(Index);
			const auto [End, EndTangent] = GetPoint(Index + 1);
			// The actor is not rotated, so its spline points need only be taken relative to Start,
			// and the tangents can be used as they are.
			AKRBuildableRailroadTrack* const Track = Build<AKRBuildableRailroadTrack>(TEXT("Track"), FTransform(Start),
				[&](AKRBuildableRailroadTrack& Unfinished)
				{
					*Unfinished.GetMutableSplinePointData() = { FSplinePointData(FVector::ZeroVector, StartTangent),
						FSplinePointData(End - Start, EndTangent) };
					Unfinished.bDeferBeginPlay = true;
				});
			Track->SetupConnections();
			if (Index > 0)
			{
				Track->GetConnection(0)->AddConnection(Tracks.Last()->GetConnection(1));
			}
			// Only the last track finds its successor already laid. This joint closes the ring.
			if (Index == NumTracks - 1)
			{
				Track->GetConnection(1)->AddConnection(Tracks[0]->GetConnection(0));
			}
			Track->DeferredBeginPlay();
			Tracks.Add(Track);
		}

		AKRLocomotive* PlaceLocomotive(AKRBuildableRailroadTrack* Track)
		{
			UClass* const Class = LoadClass<AKRLocomotive>(nullptr, TEXT("/Game/Railroad/Vehicle_Drover.Vehicle_Drover_C"));
			AKRLocomotive* const Locomotive = Game.GetWorld()->SpawnActorDeferred<AKRLocomotive>(Class, Track->GetActorTransform());
			Locomotive->SetTrackPosition({ Track, 1000.f, 1.f });
			Locomotive->FinishSpawning(Track->GetActorTransform());
			return Locomotive;
		}

		const int32 NumTracks;
		TArray<AKRBuildableRailroadTrack*> Tracks;
	};

	void SelfDrivingTrains(benchmark::State& State)
	{
		const FTrainCircle Circle(static_cast<int32>(State.range(0)));
		// 20 seconds of play, which are not timed, let the trains get under way.
		for (int32 Frame = 0; Frame < 600; ++Frame)
		{
			Circle.Game.GetWorld()->Tick(LEVELTICK_All, FrameTime);
		}
		for (auto _ : State)
		{
			Circle.Game.GetWorld()->Tick(LEVELTICK_All, FrameTime);
		}

		TArray<AKRTrain*> Trains;
		Circle.Railroad->GetAllTrains(Trains);
		int32 NumMoving = 0;
		for (const AKRTrain* const Train : Trains)
		{
			NumMoving += Train->GetSimulationData().Velocity > 100.f;
		}
		// Some trains may be standing at a station or a signal, so it is enough if half of them
		// move: 10 of 20.
		if (NumMoving < Trains.Num() / 2)
		{
			State.SkipWithError("The trains do not drive.");
		}
	}
	/** Searches the way to the station that the train has just passed. */
	void PathAroundTheCircle(benchmark::State& State)
	{
		// The world is not ticked in this benchmark, so the trains stay on the tracks where they
		// were placed.
		const FTrainCircle Circle(static_cast<int32>(State.range(0)));
		TArray<AKRTrain*> Trains;
		Circle.Railroad->GetAllTrains(Trains);
		TArray<AKRTrainStationIdentifier*> Stations;
		Circle.Railroad->GetAllTrainStations(Stations);
		int32 NumPoints = 0;
		for (auto _ : State)
		{
			NumPoints =
				FRailroadNavigation::FindPathSync(Cast<AKRLocomotive>(Trains[0]->GetFirstVehicle()), Stations[0]->GetStation(), {}).Path->PathPoints.Num();
		}
		State.counters["Points"] = NumPoints;
	}
	BENCHMARK(PathAroundTheCircle)->Arg(20)->Arg(200)->Unit(benchmark::kMicrosecond);

	// The fixed count makes both sizes cover the same 100 seconds of play.
	BENCHMARK(SelfDrivingTrains)->Arg(20)->Arg(200)->Iterations(3'000)->Unit(benchmark::kMicrosecond);
}
