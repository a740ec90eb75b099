// Lightweight buildings on a square floor of slabs. The frame of a moving converter must not depend on the size of the floor;
// saving, loading and joining must grow in proportion to it.

#include "BenchmarkGame.h"
#include "Buildables/KRBuildable.h"
#include "EngineUtils.h"
#include "Factory/KRLightweightBuildableBundles.h"
#include "Factory/KRLightweightBuildableRepProxy.h"
#include "Factory/KRLightweightBuildableSubsystem.h"
#include "Progression/KRRecipe.h"
#include "SlabFloor.h"

#include <malloc.h>

namespace
{
	constexpr float FrameTime = 1.f / 30.f;
	const TCHAR* const StartMap = TEXT("/Game/Maps/Start");

	int64 GetHeapBytes()
	{
		const struct mallinfo2 Heap = mallinfo2();
		return int64(Heap.uordblks + Heap.hblkhd);
	}

	void MovingConverter(benchmark::State& State)
	{
		const FGame Game(StartMap);
		const int64 BytesBefore = GetHeapBytes();
		AKRLightweightBuildableSubsystem& Subsystem = LayFloor(Game, int32(State.range(0)));
		State.counters["BytesPerLightweight"] = double(GetHeapBytes() - BytesBefore) / double(State.range(0));

		AActor* const Converter = Subsystem.AddInstanceConverterInstigator(1150.f);
		int32 Frame = 0;
		for (auto _ : State)
		{
			Converter->SetActorLocation(FVector(5000.0 + 150.0 * (Frame++ % 500), 20000.0, 1000.0));
			GEngineLoop.Tick(FrameTime);
		}
		State.counters["Temporaries"] = Subsystem.GetNumTemporaries();
	}
	BENCHMARK(MovingConverter)->Arg(20'000)->Arg(200'000)->Iterations(2000)->Unit(benchmark::kMicrosecond)->UseRealTime();

	void SaveFloor(const FGame& Game)
	{
		UKRSaveSession::Get(Game.GetWorld())->SaveWorldImplementation(TEXT("Floor"));
		UKRSaveSession::WaitForBackgroundSave();
	}

	void Save(benchmark::State& State)
	{
		const FGame Game(StartMap);
		LayFloor(Game, int32(State.range(0)));
		for (auto _ : State)
		{
			SaveFloor(Game);
		}
	}
	BENCHMARK(Save)->Arg(20'000)->Arg(200'000)->Iterations(3)->Unit(benchmark::kMillisecond)->UseRealTime();

	void Load(benchmark::State& State)
	{
		{
			const FGame Game(StartMap);
			LayFloor(Game, int32(State.range(0)));
			SaveFloor(Game);
		}
		TOptional<FGame> Loaded;
		for (auto _ : State)
		{
			Loaded.Emplace(TEXT("/Game/Maps/Start?loadgame=Floor"));
		}
	}
	BENCHMARK(Load)->Arg(20'000)->Arg(200'000)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();

	/** Measures what a player who joins adds to one frame of the server: the list of all lightweights, and the choice of those around him. */
	void PrepareJoin(benchmark::State& State)
	{
		const FGame Game(StartMap);
		LayFloor(Game, int32(State.range(0)));
		for (auto _ : State)
		{
			const auto* const Proxy = Game.GetWorld()->SpawnActor<AKRLightweightBuildableRepProxy>();
			benchmark::DoNotOptimize(Proxy->GetPendingConstructionBundles()[0]->TakeNextChunk(256, FVector(20000.0, 20000.0, 1000.0)));
		}
	}
	BENCHMARK(PrepareJoin)->Arg(100'000)->Iterations(16)->Unit(benchmark::kMillisecond)->UseRealTime();

	/** Measures the work of server and client together, and counts the frames that the join takes. */
	void Join(benchmark::State& State)
	{
		const FGame Game(StartMap);
		LayFloor(Game, int32(State.range(0)));

		FString Error;
		UGameInstance* const Client = NewObject<UGameInstance>(GEngine, Game.GetWorld()->GetGameInstance()->GetClass());
		Client->AddToRoot();
		Client->InitializeAs(false);
		Client->CreateLocalPlayer(0, Error, false);

		const auto HasJoined = [&Game]
		{
			const TActorIterator<AKRLightweightBuildableRepProxy> Proxy(Game.GetWorld());
			return Proxy && Proxy->IsUpToDate();
		};
		int32 NumFrames = 0;
		for (auto _ : State)
		{
			GEngine->Browse(
				*Client->GetWorldContext(), FURL(nullptr, *FString::Printf(TEXT("local://127.0.0.1:%d/"), Game.GetWorld()->URL.Port), TRAVEL_Absolute), Error);
			for (; !HasJoined() && NumFrames < 100'000; ++NumFrames)
			{
				GEngineLoop.Tick(FrameTime);
			}
		}
		State.counters["Frames"] = NumFrames;
		if (!HasJoined())
		{
			State.SkipWithError("The client did not receive the floor.");
		}

		GEngine->EndWorld(*Client->GetWorldContext());
		Client->Shutdown();
		Client->RemoveFromRoot();
	}
	BENCHMARK(Join)->Arg(20'000)->Arg(200'000)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();
}
