// The pass that steers 300 flying crabs. It may take no longer than a plain loop on one thread that only finds their neighbours and makes one trace each.

#include "BenchmarkGame.h"
#include "Creature/KRCreatureSubsystem.h"
#include "Creature/KRFlyingBabyCrab.h"
#include "Math/RandomStream.h"

namespace
{
	constexpr int32 NumCrabs = 300;

	// The fixed seed puts the crabs in the same places for both benchmarks, without which their
	// times could not be compared.
	TArray<AKRFlyingBabyCrab*> SpawnSwarm(UWorld* World)
	{
		UClass* const Class = LoadClass<AKRFlyingBabyCrab>(nullptr, TEXT("/Game/Creature/MoundCrab.MoundCrab_C"));
		FRandomStream Random(1);
		TArray<AKRFlyingBabyCrab*> Crabs;
		for (int32 Index = 0; Index < NumCrabs; ++Index)
		{
			// A random direction times a length of up to 700 gives a ball around the centre, from
			// 100 to 1500 in height and denser towards the middle.
			const FVector Place = FVector(-20'000.0, -20'000.0, 800.0) + Random.VRand() * Random.FRandRange(0.f, 700.f);
			Crabs.Add(World->SpawnActor<AKRFlyingBabyCrab>(Class, FTransform(Place)));
		}
		return Crabs;
	}

	void CrabPass(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		SpawnSwarm(Game.GetWorld());
		AKRCreatureSubsystem* const Subsystem = AKRCreatureSubsystem::Get(Game.GetWorld());
		for (auto _ : State)
		{
			// Ticks the subsystem alone and not the world, so the rest of a frame stays out of the
			// figure.
			Subsystem->Tick(1.f / 30.f);
		}
	}
	BENCHMARK(CrabPass)->Unit(benchmark::kMicrosecond)->UseRealTime();

	// The yardstick for CrabPass: each iteration makes 89,700 distance checks (300 times 299) and
	// 300 traces.
	void PlainCrabLoop(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		UWorld* const World = Game.GetWorld();
		const TArray<AKRFlyingBabyCrab*> Crabs = SpawnSwarm(World);
		TArray<AKRFlyingBabyCrab*> Neighbours;
		for (auto _ : State)
		{
			for (const AKRFlyingBabyCrab* const Crab : Crabs)
			{
				// Reset keeps the memory, so the list soon stops allocating.
				Neighbours.Reset();
				const FVector Location = Crab->GetActorLocation();
				for (AKRFlyingBabyCrab* const Other : Crabs)
				{
					// Squares are compared to save the root. The distance is that of the crab that
					// looks, so being a neighbour need not be mutual.
					if (Other != Crab && FVector::DistSquared(Other->GetActorLocation(), Location) <= FMath::Square(Crab->GetSwarmViewDistance()))
					{
						Neighbours.Add(Other);
					}
				}
				benchmark::DoNotOptimize(Neighbours.GetData());
				FHitResult Hit;
				const FCollisionQueryParams Params(NAME_None, false, Crab);
				// Straight down for 300 units, with the crab itself ignored, as the trace starts
				// inside it.
				benchmark::DoNotOptimize(World->LineTraceSingleByProfile(Hit, Location, Location - FVector(0.0, 0.0, 300.0), TEXT("Pawn"), Params));
			}
		}
	}
	BENCHMARK(PlainCrabLoop)->Unit(benchmark::kMicrosecond)->UseRealTime();
}
