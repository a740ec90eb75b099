// A frame of a pump that is aimed at a pipe network may take at most 15 times as long for ten times as many pipes.

#include "../Tests/Support/HologramFrame.h"
#include "BenchmarkGame.h"
#include "Buildables/KRBuildablePipeline.h"
#include "Equipment/KRBuildGun.h"
#include "Factory/KRBuildableSubsystem.h"
#include "Hologram/KRPipelinePumpHologram.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Progression/KRRecipe.h"

#include <benchmark/benchmark.h>

namespace
{
	constexpr double PipeLength = 400.0;

	/** Spawns a building of Content/Pipes, and links its first connection to another, which may be null. Returns its second connection. */
	UKRPipeConnectionComponent* Append(UWorld* World, const FString& Name, const FVector& Location, UKRPipeConnectionComponent* Before, double Rise = 0.0)
	{
		UClass* const Class = LoadClass<AKRBuildable>(nullptr, *FString::Printf(TEXT("/Game/Pipes/Build_%s.Build_%s_C"), *Name, *Name));
		AKRBuildable* const Building = AKRBuildableSubsystem::Get(World)->BeginSpawnBuildable(Class, FTransform(Location));
		if (AKRBuildablePipeline* const Pipe = Cast<AKRBuildablePipeline>(Building))
		{
			const FVector Way(PipeLength, 0.0, Rise);
			*Pipe->GetMutableSplinePointData() = { { FVector::ZeroVector, Way }, { Way, Way } };
		}
		Building->FinishSpawning(FTransform(Location));

		const TInlineComponentArray<UKRPipeConnectionComponent*> Connections(Building);
		if (Before)
		{
			Connections[0]->SetConnection(Before);
		}
		return Connections[1];
	}

	/** The pipes climb in one line, with a junction after every tenth and a pump at the foot. */
	void PumpFrame(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		UWorld* const World = Game.GetWorld();
		const FVector Foot(-400000, 0, 5000);
		UKRPipeConnectionComponent* Last = Append(World, TEXT("Pump"), Foot, nullptr);
		for (int32 Index = 1; Index <= State.range(0); ++Index)
		{
			Last = Append(World, TEXT("PipeTin"), Last->GetComponentLocation(), Last, 150.0);
			Last = Index % 10 == 0 ? Append(World, TEXT("Junction"), Last->GetComponentLocation(), Last) : Last;
		}

		UClass* const Recipe = LoadClass<UKRRecipe>(nullptr, TEXT("/Game/Pipes/Recipe_Pump.Recipe_Pump_C"));
		auto* const Hologram = CastChecked<AKRPipelinePumpHologram>(AKRHologram::SpawnHologramFromRecipe(Recipe, World->SpawnActor<AKRBuildGun>(), Foot));
		const FVector Aim = Foot + FVector(PipeLength, 0, 150) * 2.1;
		for (auto _ : State)
		{
			RunHologramFrame(*Hologram, TraceAim(World, Aim + FVector(0, -300, 0), Aim), nullptr);
			Hologram->Tick(0.f);
		}
		if (Hologram->GetHeadLiftSnapTransforms().Num() != 1 || Hologram->GetHeadLiftEndTransforms().Num() != 1)
		{
			State.SkipWithError("The hologram did not find where the two pumps stop lifting.");
		}
	}
	BENCHMARK(PumpFrame)->Arg(200)->Arg(2'000)->Iterations(500)->Unit(benchmark::kMicrosecond)->UseRealTime();
}
