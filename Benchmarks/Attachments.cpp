// That the time of a sub-step grows in proportion to the number of splitters and mergers.

#include "BenchmarkGame.h"
#include "Buildables/KRBuildableConveyorBelt.h"
#include "Conveyors/KRFactoryConnectionComponent.h"
#include "Factory/KRBuildableSubsystem.h"

#include <benchmark/benchmark.h>

namespace
{
	// Leaves the spawn open, so the caller has to set what the building needs and then call
	// FinishSpawning. The name goes into the path twice: Build_Splitter loads
	// /Game/Conveyors/Build_Splitter.Build_Splitter_C.
	AKRBuildable* BeginSpawn(UWorld* World, const TCHAR* Name, const FTransform& Transform)
	{
		UClass* const Class = LoadClass<AKRBuildable>(nullptr, *FString::Printf(TEXT("/Game/Conveyors/%s.%s_C"), Name, Name));
		return AKRBuildableSubsystem::Get(World)->BeginSpawnBuildable(Class, Transform);
	}

	// The order matters: the shape goes in before the spawn is finished, then the ends are joined,
	// the items put on, and DeferredBeginPlay called last, so that play begins with a linked and
	// loaded belt.
	void LinkByFullBelt(AKRBuildable* From, const TCHAR* Output, AKRBuildable* To, const TCHAR* Input)
	{
		const FVector End(490.0, 0.0, 0.0);
		auto* Belt = CastChecked<AKRBuildableConveyorBelt>(BeginSpawn(From->GetWorld(), TEXT("Build_BeltSteel"), From->GetActorTransform()));
		*Belt->GetMutableSplinePointData() = { FSplinePointData(FVector::ZeroVector, End), FSplinePointData(End, End) };
		Belt->bDeferBeginPlay = true;
		Belt->FinishSpawning(From->GetActorTransform());
		Belt->SetupConnections();
		// The connections are looked up by object name inside each building, so the strings have
		// to match the names in the blueprints exactly.
		Belt->GetConnection0()->SetConnection(FindObject<UKRFactoryConnectionComponent>(From, Output));
		Belt->GetConnection1()->SetConnection(FindObject<UKRFactoryConnectionComponent>(To, Input));
		const FInventoryItem Ore(LoadClass<UKRItemDescriptor>(nullptr, TEXT("/Game/Items/Desc_TinOre.Desc_TinOre_C")));
		for (int32 Item = 0; Item < 4; ++Item)
		{
			Belt->Factory_EnqueueItem(Ore, static_cast<float>(End.X));
		}
		Belt->DeferredBeginPlay();
	}

	/** Each splitter feeds a merger over two belts, and gets the items back over a third. */
	void SplittersAndMergers(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		// The argument counts splitters and mergers together: 100 gives 50 pairs, with 150 belts
		// and 600 items.
		for (int32 Pair = 0; Pair < State.range(0) / 2; ++Pair)
		{
			// A hundred pairs to a row, 1000 apart. Pair 250 stands in column 50 of row 2, at
			// (50000, 2000, 0).
			const FTransform Transform(FVector(Pair % 100 * 1000.0, Pair / 100 * 1000.0, 0.0));
			AKRBuildable* const Splitter = BeginSpawn(Game.GetWorld(), TEXT("Build_Splitter"), Transform);
			Splitter->FinishSpawning(Transform);
			AKRBuildable* const Merger = BeginSpawn(Game.GetWorld(), TEXT("Build_Merger"), Transform);
			Merger->FinishSpawning(Transform);
			LinkByFullBelt(Splitter, TEXT("Output1"), Merger, TEXT("Input1"));
			LinkByFullBelt(Splitter, TEXT("Output2"), Merger, TEXT("Input2"));
			LinkByFullBelt(Merger, TEXT("Output1"), Splitter, TEXT("Input1"));
		}
		AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get(Game.GetWorld());
		Subsystem->TickFactoryActors(0.05f); // The chains form.
		for (auto _ : State)
		{
			Subsystem->TickFactoryActors(0.05f);
		}
	}
	// The fixed count gives each size the same 300 sub-steps, 15 seconds of factory time.
	BENCHMARK(SplittersAndMergers)->Arg(100)->Arg(1'000)->Arg(10'000)->Iterations(300)->Unit(benchmark::kMicrosecond)->UseRealTime();
}
