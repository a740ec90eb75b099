// What a running extractor costs in one sub-step.

#include "Async/TaskGraphInterfaces.h"
#include "BenchmarkGame.h"
#include "Buildables/KRBuildableResourceExtractor.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Inventory/KRInventoryComponent.h"
#include "Power/KRPowerInfoComponent.h"
#include "Resources/KRResourceNode.h"

#include <benchmark/benchmark.h>

namespace
{
	constexpr float ExtractorStep = 0.05f;
	// 800 steps of 0.05 make 40 seconds, so a cycle takes 20 steps. With more steps the slot could
	// fill up and the extractors stop, and idle machines would be measured.
	constexpr int32 NumExtractorSteps = 800; // Forty cycles, for which the output slot has room.

	/** The time for each of 20,000 extractors may be at most twice that for each of 2,000. A finite node also posts a task for each cycle. */
	void RunningExtractors(benchmark::State& State, EResourceAmount Amount)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		UClass* const Auger = LoadClass<AKRBuildable>(nullptr, TEXT("/Game/Extraction/Build_Auger.Build_Auger_C"));
		UClass* const NodeClass = LoadClass<AKRResourceNode>(nullptr, TEXT("/Game/Resources/Node_TinOre.Node_TinOre_C"));
		AKRBuildableSubsystem* const Subsystem = AKRBuildableSubsystem::Get(Game.GetWorld());

		AKRBuildableResourceExtractor* Extractor = nullptr;
		for (int32 Index = 0; Index < State.range(0); ++Index)
		{
			// Rows of 300, 800 apart: number 650 stands at (40000, 1600, 0).
			const FTransform Transform(FVector(Index % 300 * 800.0, Index / 300 * 800.0, 0.0));
			AKRResourceNode* const Node = Game.GetWorld()->SpawnActor<AKRResourceNode>(NodeClass, Transform);
			// Keeps the node's own resource and replaces only the amount and the purity.
			Node->InitResource(Node->GetResourceClass(), Amount, EResourcePurity::RP_Normal);
			Extractor = CastChecked<AKRBuildableResourceExtractor>(Subsystem->BeginSpawnBuildable(Auger, Transform));
			// Has to come before FinishSpawning, so that the extractor already has its node when
			// its spawn completes.
			Extractor->SetResourceNode(Node);
			Extractor->FinishSpawning(Transform);
			// No power circuit is built here; each extractor is handed its power data directly.
			Extractor->GetPowerInfo()->UpdateSimulationData(1.f, 5.f, false, true, 0.f);
		}

		const auto SubStep = [Subsystem]
		{
			Subsystem->TickFactoryActors(ExtractorStep);
			// Runs the tasks queued for the game thread within the same step, so that their cost
			// is counted and they do not pile up.
			FTaskGraphInterface::Get().ProcessThreadUntilIdle(ENamedThreads::GameThread);
		};
		// Asks only the last extractor, which can stand for all because they share the same setup
		// and steps. The start-up stays out of the timing.
		while (!Extractor->IsStartupComplete())
		{
			SubStep();
		}
		for (auto _ : State)
		{
			SubStep();
		}
		// Extractors that stalled would give a flattering time, so the run is reported as an error
		// instead.
		if (!Extractor->IsProducing() || Extractor->GetOutputInventory()->IsEmpty())
		{
			State.SkipWithError("The extractors did not work to the end.");
		}
		// Makes the rate one per extractor and step, so that both sizes can be compared directly.
		State.SetItemsProcessed(State.iterations() * State.range(0));
	}

	void WithBothSizes(benchmark::internal::Benchmark* Benchmark)
	{
		Benchmark->Arg(2'000)->Arg(20'000)->Iterations(NumExtractorSteps)->Unit(benchmark::kMicrosecond)->UseRealTime();
	}
	BENCHMARK_CAPTURE(RunningExtractors, InfiniteNodes, EResourceAmount::RA_Infinite)->Apply(WithBothSizes);
	BENCHMARK_CAPTURE(RunningExtractors, FiniteNodes, EResourceAmount::RA_Rich)->Apply(WithBothSizes);
}
