// Eight workers sink items while the game thread drains the queues. The time must grow in proportion to the items.

#include "BenchmarkGame.h"
#include "Progression/KRResourceSinkSubsystem.h"

#include <benchmark/benchmark.h>
#include <thread>
#include <vector>

namespace
{
	void SinkItems(benchmark::State& State)
	{
		constexpr int32 NumWorkers = 8;
		const FGame Game(TEXT("/Game/Maps/Start"));
		AKRResourceSinkSubsystem* const Sink = AKRResourceSinkSubsystem::Get(Game.GetWorld());
		UClass* const Ore = LoadClass<UObject>(nullptr, TEXT("/Game/Items/Desc_TinOre.Desc_TinOre_C")); // Worth one point.
		// The number of items must be a multiple of NumWorkers. The division would otherwise drop
		// the remainder, and the loop below would wait forever for points that nobody adds.
		const auto SinkShare = [&]
		{
			for (int64 Index = 0; Index < State.range(0) / NumWorkers; ++Index)
			{
				Sink->AddPoints_ThreadSafe(Ore);
			}
		};
		for (auto _ : State)
		{
			// The total carries over between iterations, so the goal is relative, and it is read
			// before any worker can add to it.
			const int64 Goal = Sink->GetNumTotalPoints(EResourceSinkTrack::RST_Default) + State.range(0);
			// A jthread joins when destroyed, so no worker outlives its iteration.
			std::vector<std::jthread> Workers;
			for (int32 Worker = 0; Worker < NumWorkers; ++Worker)
			{
				Workers.emplace_back(SinkShare);
			}
			while (Sink->GetNumTotalPoints(EResourceSinkTrack::RST_Default) < Goal)
			{
				Sink->Tick(1.f);
			}
		}
		State.SetItemsProcessed(State.iterations() * State.range(0));
	}
	BENCHMARK(SinkItems)->Arg(80'000)->Arg(800'000)->Arg(8'000'000)->Iterations(3)->Unit(benchmark::kMillisecond)->UseRealTime();
}
