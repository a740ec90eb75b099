// A frame in which trains drive by themselves from station to station. 200 trains on 5,000 tracks may take at most 15 times as long as 20 on 500.

#include "BenchmarkGame.h"
#include "Buildables/KRBuildableRailroadSignal.h"
#include "Buildables/KRBuildableRailroadStation.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Power/KRPowerConnectionComponent.h"
#include "Power/KRPowerInfoComponent.h"
#include "Railroad/KRLocomotive.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadTimeTable.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"
#include "Railroad/KRTrain.h"

namespace
{
	constexpr float FrameTime = 1.f / 30.f;

	/** A ring of two long straight lines, with a signal after every second track and a station after every hundredth. */
	class FRing
	{
	public:
		// Builds the line first and the trains last, because signals, stations and trains all
		// refer to entries of Tracks. NumTracks must be even, so that both lines are equally long,
		// and above 50, since without a stop the modulus by Stops.Num() would divide by zero.
		// NumTrains must be between 1 and NumTracks.
		FRing(int32 NumTracks, int32 NumTrains)
		{
			LayTracks(NumTracks);
			for (int32 Index = 0; Index < NumTracks; Index += 2)
			{
				// The lambda may capture by reference because Spawn calls it before returning. The
				// guarded connection is the far end of tracks 0, 2, 4 and so on.
				Spawn<AKRBuildableRailroadSignal>(TEXT("Build_GuardLamp"), Tracks[Index],
					[&](AKRBuildableRailroadSignal& Signal) { Signal.AddGuardedConnection(Tracks[Index]->GetConnection(1)); });
			}
			TArray<FTimeTableStop> Stops;
			// Stations stand on tracks 50, 150, 250 and so on, so 500 tracks give five stops,
			// listed in driving order.
			for (int32 Index = 50; Index < NumTracks; Index += 100)
			{
				Stops.AddDefaulted_GetRef().Station = Spawn<AKRBuildableRailroadStation>(TEXT("Build_Halt"), Tracks[Index],
					[&](AKRBuildableRailroadStation& Station) {
						Station.AssignRailroadTrack(Tracks[Index]);
					})->GetStationIdentifier();
			}
			ConnectPower();
			World->Tick(LEVELTICK_All, FrameTime);
			for (int32 Index = 0; Index < NumTrains; ++Index)
			{
				// Spreads the trains evenly: 20 trains on 500 tracks stand on tracks 1, 26, 51, up
				// to 476.
				const int32 Place = Index * (NumTracks / NumTrains) + 1;
				AKRTrain* const Train = SetTrainOnTrack(Tracks[Place]);
				Train->NewTimeTable()->SetStops(Stops);
				// Picks the next station ahead. Place 26 gives 75 / 100 = 0, the station on track
				// 50; place 51 gives 1, the one on track 150; place 476 gives 5, which wraps to 0
				// because the ring leads back to track 50.
				Train->GetTimeTable()->SetCurrentStop((Place + 49) / 100 % Stops.Num());
				Train->SetSelfDrivingEnabled(true);
			}
		}

		UWorld* GetWorld() const { return World; }

		// Trains that stand at a station or a signal do not count, so the result is normally below
		// the number of trains.
		int32 CountDrivingTrains() const
		{
			TArray<AKRTrain*> Trains;
			AKRRailroadSubsystem::Get(World)->GetAllTrains(Trains);
			return Trains.FilterByPredicate([](const AKRTrain* Train) { return !Train->IsDerailed() && Train->GetSimulationData().Velocity > 100.f; }).Num();
		}

	private:
		// Spawns a building at the start of a track. BeforeFinish runs between the two halves of
		// the spawn, so what it sets is already there when the building finishes.
		template<class T> T* Spawn(const TCHAR* Name, const AKRBuildableRailroadTrack* At, TFunctionRef<void(T&)> BeforeFinish)
		{
			UClass* const Class = LoadClass<T>(nullptr, *FString::Printf(TEXT("/Game/Railroad/%s.%s_C"), Name, Name));
			const FTransform& Transform = At->GetActorTransform();
			T* const Building = CastChecked<T>(AKRBuildableSubsystem::Get(World)->BeginSpawnBuildable(Class, Transform));
			BeforeFinish(*Building);
			Building->FinishSpawning(Transform);
			return Building;
		}

		// Lays the ring track by track, each linked to the one before. With 500 tracks, 0 to 249
		// run along +X at Y = 0 and 250 to 499 run back at Y = 4000. Tracks 249 and 499 are the
		// bends.
		void LayTracks(int32 NumTracks)
		{
			constexpr double Length = 6000.0;
			constexpr double Distance = 4000.0;
			const int32 Half = NumTracks / 2;
			UClass* const Class = LoadClass<AKRBuildableRailroadTrack>(nullptr, TEXT("/Game/Railroad/Build_Track.Build_Track_C"));
			for (int32 Index = 0; Index < NumTracks; ++Index)
			{
				// The last track of each line turns to the other one.
				const bool bWest = Index >= Half;
				const bool bTurns = Index % Half == Half - 1;
				const FVector Forward(bWest ? -Length : Length, 0.0, 0.0);
				// Each start must meet the end of the track before. Track 249 starts at X = 249 *
				// 6000 and bends to Y = 4000, which is just where track 250 starts. Track 499
				// starts at X = 0 and bends back to the origin.
				const FVector Start = bWest ? FVector((Half - 1 - Index % Half) * Length, Distance, 0.0) : FVector(Index % Half * Length, 0.0, 0.0);
				// Relative to Start. A bend ends straight across from where it began, and its
				// tangent there is reversed to lead into the other line.
				const FVector End = bTurns ? FVector(0.0, bWest ? -Distance : Distance, 0.0) : Forward;
				auto* const Track = CastChecked<AKRBuildableRailroadTrack>(AKRBuildableSubsystem::Get(World)->BeginSpawnBuildable(Class, FTransform(Start)));
				*Track->GetMutableSplinePointData() = { FSplinePointData(FVector::ZeroVector, Forward), FSplinePointData(End, bTurns ? -Forward : Forward) };
				// Holds back BeginPlay until the links below are made; DeferredBeginPlay then
				// makes up for it.
				Track->bDeferBeginPlay = true;
				Track->FinishSpawning(FTransform(Start));
				Track->SetupConnections();
				if (Index > 0)
				{
					Track->GetConnection(0)->AddConnection(Tracks.Last()->GetConnection(1));
				}
				// Closes the ring. This has to wait for the last track, as only then do both ends
				// exist.
				if (Index == NumTracks - 1)
				{
					Track->GetConnection(1)->AddConnection(Tracks[0]->GetConnection(0));
				}
				Track->DeferredBeginPlay();
				Tracks.Add(Track);
			}
		}

		// Gives the railway a power source without a real generator building: a bare actor with a
		// production and a socket, joined to the third rail of track 0 alone.
		void ConnectPower()
		{
			AActor* const Plant = World->SpawnActor<AActor>();
			UKRPowerInfoComponent* const Info = NewObject<UKRPowerInfoComponent>(Plant);
			Info->SetBaseProduction(100'000.f);
			UKRPowerConnectionComponent* const Socket = NewObject<UKRPowerConnectionComponent>(Plant);
			Socket->RegisterComponent();
			Socket->SetPowerInfo(Info);
			Socket->AddHiddenConnection(Tracks[0]->GetThirdRail());
		}

		// Puts a locomotive on the middle of the track and returns the train it belongs to. The
		// track position is set before the spawn finishes, so that the locomotive is on the rails
		// from the start.
		AKRTrain* SetTrainOnTrack(AKRBuildableRailroadTrack* Track)
		{
			UClass* const Class = LoadClass<AKRLocomotive>(nullptr, TEXT("/Game/Railroad/Vehicle_Drover.Vehicle_Drover_C"));
			const FRailroadTrackPosition Position(Track, Track->GetLength() / 2.f, 1.f);
			FVector Location, Direction;
			Position.GetWorldLocationAndDirection(Location, Direction);
			const FTransform Transform(Direction.Rotation(), Location);
			AKRLocomotive* const Locomotive = World->SpawnActorDeferred<AKRLocomotive>(Class, Transform);
			Locomotive->SetTrackPosition(Position);
			Locomotive->FinishSpawning(Transform);
			return Locomotive->GetTrain();
		}

		// The order of these members matters: World is initialised from Game, and Game is
		// destroyed last.
		FGame Game{ TEXT("/Game/Maps/Start") };
		UWorld* World = Game.GetWorld();
		TArray<AKRBuildableRailroadTrack*> Tracks;
	};

	// 25 tracks per train keep the traffic equally dense at both sizes: 20 trains get 500 tracks
	// and 200 get 5,000.
	void SelfDrivingTrains(benchmark::State& State)
	{
		const int32 NumTrains = State.range(0);
		const FRing Ring(25 * NumTrains, NumTrains);
		// 600 frames are 20 seconds of game time, left out of the measurement so that the trains
		// have set off.
		for (int32 Frame = 0; Frame < 600; ++Frame)
		{
			Ring.GetWorld()->Tick(LEVELTICK_All, FrameTime);
		}
		for (auto _ : State)
		{
			Ring.GetWorld()->Tick(LEVELTICK_All, FrameTime);
		}
		// Half is enough because some trains may be waiting at this moment: with 20 trains, fewer
		// than 10 in motion is an error.
		if (Ring.CountDrivingTrains() < NumTrains / 2)
		{
			State.SkipWithError("The trains do not drive.");
		}
	}
	BENCHMARK(SelfDrivingTrains)->Arg(20)->Arg(200)->Iterations(1'800)->Unit(benchmark::kMicrosecond);
}
