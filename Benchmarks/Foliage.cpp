// Applying the removals to a level that arrives. It may take at most three times as long as the plain loop, which only hashes the
// location of each instance and looks it up. A query around a place must not depend on the size of the component.

#include "BenchmarkGame.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "FoliageType_InstancedStaticMesh.h"
#include "InstancedFoliageActor.h"
#include "World/KRFoliageRemovalSubsystem.h"

namespace
{
	// Both the level that FGame opens and the wood grown in it are set up again for each benchmark
	// function.
	const TCHAR* const StartMap = TEXT("/Game/Maps/Start");
	constexpr int32 NumRemoved = 50'000;

	/** Grows a wood, of which every fourth instance has been removed. */
	AInstancedFoliageActor* GrowWood(const FGame& Game, int32 NumInstances)
	{
		// The actor is not rotated, so the world location of an instance is its local one plus
		// this offset. The removed locations below are computed that way.
		AInstancedFoliageActor* const Wood = Game.GetWorld()->SpawnActor<AInstancedFoliageActor>(FVector(-60000, -60000, 0), FRotator::ZeroRotator);
		// The fixed seed grows the same wood on each call, so ApplyRemovals and PlainLoop work on
		// equal data.
		FRandomStream Random(1);
		TArray<FTransform> Transforms;
		for (int32 Index = 0; Index < NumInstances; ++Index)
		{
			// Whole coordinates of this size are exact in float and double, so adding the actor's
			// location loses nothing.
			Transforms.Emplace(
				FVector(FMath::RoundToDouble(Random.FRandRange(0.0, 25000.0)), FMath::RoundToDouble(Random.FRandRange(0.0, 25000.0)), Index % 100));
		}
		auto* const Type = LoadObject<UFoliageType_InstancedStaticMesh>(nullptr, TEXT("/Game/World/Plants.Foliage_Alder"));
		Wood->AddFoliage(*Type, Transforms);
		AKRFoliageRemovalSubsystem& Subsystem = *AKRFoliageRemovalSubsystem::Get(Game.GetWorld());
		TArray<FVector> Locations;
		// Takes instances 0, 4, 8 and so on. With 200,000 instances both limits end the loop at
		// 50,000 locations; with 2,000 the second one ends it at 500.
		for (int32 Index = 0; Index < NumRemoved && Index * 4 < NumInstances; ++Index)
		{
			Locations.Add(Transforms[Index * 4].GetLocation() + Wood->GetActorLocation());
		}
		Subsystem.GetOrCreateSaveDataForCellForFoliageType(Subsystem.GetFoliageCellForIFA(Wood), Type).AddRemovedLocations(Locations);
		return Wood;
	}

	UHierarchicalInstancedStaticMeshComponent* ComponentOf(AInstancedFoliageActor* Wood)
	{
		return Wood->FindComponentByClass<UHierarchicalInstancedStaticMeshComponent>();
	}

	void ApplyRemovals(benchmark::State& State)
	{
		const FGame Game(StartMap);
		for (auto _ : State)
		{
			// Growing the wood is kept out of the timing. It is repeated for each iteration,
			// because applying the removals changes the wood.
			State.PauseTiming();
			AInstancedFoliageActor* const Wood = GrowWood(Game, int32(State.range(0)));
			State.ResumeTiming();
			AKRFoliageRemovalSubsystem::Get(Game.GetWorld())->ApplyInitialRemovals(Wood);
			State.PauseTiming();
			// Must be read before the wood is destroyed. Reported beside the time, it shows how
			// many instances the removals left.
			State.counters["Left"] = ComponentOf(Wood)->GetInstanceCount();
			Wood->Destroy();
			State.ResumeTiming();
		}
	}
	BENCHMARK(ApplyRemovals)->Arg(200'000)->Iterations(5)->Unit(benchmark::kMicrosecond)->UseRealTime();

	void PlainLoop(benchmark::State& State)
	{
		const FGame Game(StartMap);
		AInstancedFoliageActor* const Wood = GrowWood(Game, int32(State.range(0)));
		const AKRFoliageRemovalSubsystem& Subsystem = *AKRFoliageRemovalSubsystem::Get(Game.GetWorld());
		// GrowWood has just created the entry for the same cell and type, so the result can be
		// dereferenced.
		const TSet<uint32>& Removed = Subsystem
										  .GetSaveDataForCellForFoliageType(
											  Subsystem.GetFoliageCellForIFA(Wood), LoadObject<UFoliageType>(nullptr, TEXT("/Game/World/Plants.Foliage_Alder")))
										  ->RemovedLocationLookup;
		const UHierarchicalInstancedStaticMeshComponent* const Component = ComponentOf(Wood);
		for (auto _ : State)
		{
			int32 NumFound = 0;
			for (int32 Index = 0; Index < Component->GetInstanceCount(); ++Index)
			{
				FTransform Transform;
				// Asks for world space, because GrowWood recorded world locations; local ones
				// would hash differently.
				Component->GetInstanceTransform(Index, Transform, true);
				NumFound += Removed.Contains(AKRFoliageRemovalSubsystem::HashFoliageInstanceLocation(Transform.GetLocation()));
			}
			// Uses the count, so that the compiler cannot drop the loop.
			benchmark::DoNotOptimize(NumFound);
		}
	}
	BENCHMARK(PlainLoop)->Arg(200'000)->Iterations(5)->Unit(benchmark::kMicrosecond)->UseRealTime();

	void InstancesAroundAPlace(benchmark::State& State)
	{
		const FGame Game(StartMap);
		AInstancedFoliageActor* const Wood = GrowWood(Game, int32(State.range(0)));
		const UHierarchicalInstancedStaticMeshComponent* const Component = ComponentOf(Wood);
		const FVector Corner = Wood->GetActorLocation();
		int32 Step = 0;
		Component->GetInstancesOverlappingSphere(Corner, 1.f); // builds the tree
		for (auto _ : State)
		{
			// Moves one unit along X per query, near the middle of the wood in Y, so successive
			// queries do not repeat the same sphere.
			benchmark::DoNotOptimize(Component->GetInstancesOverlappingSphere(Corner + FVector(Step++ % 25000, 12000, 0), 200.f));
		}
	}
	BENCHMARK(InstancesAroundAPlace)->Arg(2'000)->Arg(200'000)->Iterations(10000)->Unit(benchmark::kMicrosecond)->UseRealTime();
}
