// Updating a spline hologram may take at most 15 times as long for 1,000 points as for 100.

#include "BenchmarkGame.h"
#include "Buildables/KRBuildable.h"
#include "Hologram/KRSplineBuilder.h"
#include "RoutedHologram.h"

#include <benchmark/benchmark.h>

namespace
{
	void UpdateSplineComponent(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		ARoutedHologram* Hologram = Game.GetWorld()->SpawnActorDeferred<ARoutedHologram>(ARoutedHologram::StaticClass(), FTransform::Identity);
		// Set while the spawn is still deferred, so that the hologram knows its build class when
		// it finishes.
		Hologram->SetBuildClass(AKRBuildable::StaticClass());
		Hologram->FinishSpawning(FTransform::Identity);

		FSplineBuilder Builder(Hologram->mSplineData);
		Builder.Start(FVector::ZeroVector, FVector::ForwardVector);
		// Starts at 1 because Start already made the first point: 100 points take 99 segments.
		for (int32 Index = 1; Index < State.range(0); ++Index)
		{
			// Zigzags between Y = 0 and Y = 200, so the route is not one straight line.
			Builder.AddSegment(FVector(Index * 300, Index % 2 * 200, 0), FVector(300, 0, 0));
		}

		for (auto _ : State)
		{
			Hologram->UpdateSplineComponent();
		}
	}
}

BENCHMARK(UpdateSplineComponent)->Arg(100)->Arg(1'000);
