// The frames that cut a line of tracks in halves may take at most 15 times as long for 20,000 tracks as for 2,000. A quiet frame must not grow with them.

#include "BenchmarkGame.h"
#include "Buildables/KRBuildableRailroadTrack.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Railroad/KRRailroadSubsystem.h"
#include "Railroad/KRRailroadTrackConnectionComponent.h"

namespace
{
	constexpr float FrameTime = 1.f / 30.f;

	/** Straight tracks that form one line. */
	struct FLine
	{
		explicit FLine(int32 NumTracks)
		{
			for (int32 Index = 0; Index < NumTracks; ++Index)
			{
				// The empty slot comes first because Lay() writes to Tracks[Index]. As Index + 1
				// equals Tracks.Num() here, a new track looks for no neighbour after it.
				Tracks.Add(nullptr);
				Lay(Index);
			}
			Railroad->Tick(FrameTime);
		}

		// Serves both to lengthen the line at its end and to mend a gap in it. It joins the track
		// to the neighbours that Tracks holds, so the entries beside Index must point to living
		// tracks.
		void Lay(int32 Index)
		{
			constexpr double Length = 1200.0;
			const FTransform Transform(FVector(Index * Length, 0, 0));
			auto* const Track = CastChecked<AKRBuildableRailroadTrack>(AKRBuildableSubsystem::Get(Game.GetWorld())->BeginSpawnBuildable(TrackClass, Transform));
			*Track->GetMutableSplinePointData() = { FSplinePointData(FVector::ZeroVector, FVector(Length, 0, 0)),
				FSplinePointData(FVector(Length, 0, 0), FVector(Length, 0, 0)) };
			// BeginPlay waits for DeferredBeginPlay() below, so that the track is already joined
			// to its neighbours by then.
			Track->bDeferBeginPlay = true;
			Track->FinishSpawning(Transform);
			Track->SetupConnections();
			if (Index > 0)
			{
				Track->GetConnection(0)->AddConnection(Tracks[Index - 1]->GetConnection(1));
			}
			if (Index + 1 < Tracks.Num())
			{
				Track->GetConnection(1)->AddConnection(Tracks[Index + 1]->GetConnection(0));
			}
			Track->DeferredBeginPlay();
			Tracks[Index] = Track;
		}

		// Must stay above Railroad: members are initialized in this order, and Railroad takes its
		// world from Game.
		FGame Game{ TEXT("/Game/Maps/Start") };
		AKRRailroadSubsystem* Railroad = AKRRailroadSubsystem::Get(Game.GetWorld());
		UClass* TrackClass = LoadClass<AKRBuildableRailroadTrack>(nullptr, TEXT("/Game/Railroad/Build_Track.Build_Track_C"));
		TArray<AKRBuildableRailroadTrack*> Tracks;
	};

	void CutInHalves(benchmark::State& State)
	{
		FLine Line(State.range(0));
		const int32 Middle = State.range(0) / 2;
		for (auto _ : State)
		{
			// Tracks[Middle] dangles from here until Lay() replaces it, which reads only the
			// entries on either side.
			Line.Tracks[Middle]->Destroy();
			Line.Railroad->Tick(FrameTime);
			Line.Railroad->Tick(FrameTime);
			checkf(Line.Railroad->GetTrackGraphs().Num() == 2, TEXT("The line was not cut."));

			// The repair is not timed. Its tick lets the railroad take in the mended line before
			// the next cut.
			State.PauseTiming();
			Line.Lay(Middle);
			Line.Railroad->Tick(FrameTime);
			State.ResumeTiming();
		}
	}

	void QuietFrame(benchmark::State& State)
	{
		const FLine Line(State.range(0));
		for (auto _ : State)
		{
			Line.Railroad->Tick(FrameTime);
		}
	}
}

BENCHMARK(CutInHalves)->Arg(2'000)->Arg(20'000)->Unit(benchmark::kMicrosecond);
BENCHMARK(QuietFrame)->Arg(2'000)->Arg(20'000);
