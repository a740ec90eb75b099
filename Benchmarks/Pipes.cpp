/*
 * Times one step of the fluid simulation on rows of connected pipes, either undisturbed or just
 * after a pipe has been added. The constructor spawns the rows end to end, fills the first half of
 * each, assigns the fluid and runs one step before the measurement. Both benchmarks then drive the
 * same subsystem directly, without ticking the world.
 */
#include "Buildables/KRBuildablePipeline.h"
#include "Factory/KRBuildableSubsystem.h"
#include "GameTypes/BenchmarkGame.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Pipes/KRPipeSubsystem.h"

namespace
{
	/** Rows of pipelines, each a network of water whose first half is full. The arguments are the number of rows and of pipes in a row. */
	struct FPipeRows
	{
		explicit FPipeRows(const benchmark::State& State)
		{
			UClass* Water = LoadClass<UObject>(nullptr, TEXT("/Game/Items/Desc_Water.Desc_Water_C"));
			for (int32 Row = 0; Row < State.range(0); ++Row)
			{
				// Without this reset the first pipe of a row would be attached to the end of the
				// previous row, and all rows would form one network.
				Last = nullptr;
				for (int32 Index = 0; Index < State.range(1); ++Index)
				{
					Last = Append(Last ? Last->GetConnection1()->GetComponentLocation() : FVector(0.0, Row * 300.0, 0.0));
					// In a row of 100, pipes 0 to 49 are full and 50 to 99 empty, so there is a
					// difference in level that makes fluid flow.
					Last->GetFluidBox()->Content = Index < State.range(1) / 2 ? Last->GetMaxContent() : 0.f;
				}
				Subsystem->TrySetNetworkFluidDescriptor(Last->GetIntegrantNetworkID(), Water);
			}
			// Takes the work that is left over from building the rows out of the first measured
			// step.
			Step();
		}

		// Connects the new pipe to Last but does not advance Last; the caller must store the
		// result, or the next pipe would be attached to the same end.
		AKRBuildablePipeline* Append(const FVector& Location) const
		{
			auto* Pipe = CastChecked<AKRBuildablePipeline>(AKRBuildableSubsystem::Get(Game.GetWorld())->BeginSpawnBuildable(PipeClass, FTransform(Location)));
			const FVector Tangent(50.0, 0.0, 0.0);
			*Pipe->GetMutableSplinePointData() = { { FVector::ZeroVector, Tangent }, { 2.0 * Tangent, Tangent } };
			if (Last)
			{
				// Linked before spawning finishes, so the pipe already has its neighbour at that
				// point.
				Pipe->GetConnection0()->SetConnection(Last->GetConnection1());
			}
			Pipe->FinishSpawning(FTransform(Location));
			return Pipe;
		}

		void Step() const { Subsystem->Tick(1.f / 30.f); }

		// Must stay the first member: the initialisers below need its world, and members are
		// initialised in the order of their declaration.
		FGame Game{ TEXT("/Game/Maps/Start") };
		AKRPipeSubsystem* Subsystem = AKRPipeSubsystem::Get(Game.GetWorld());
		UClass* PipeClass = LoadClass<AKRBuildablePipeline>(nullptr, TEXT("/Game/Pipes/Build_PipeTin.Build_PipeTin_C"));
		AKRBuildablePipeline* Last = nullptr;
	};

	void PipeStep(benchmark::State& State)
	{
		FPipeRows Rows(State);
		for (auto _ : State)
		{
			Rows.Step();
		}
	}

	void PipeRebuildAfterOneNewPipe(benchmark::State& State)
	{
		FPipeRows Rows(State);
		for (auto _ : State)
		{
			// Spawning the pipe counts too. Only the last row grows, so the case of 500 rows shows
			// what the untouched networks add to the cost.
			Rows.Last = Rows.Append(Rows.Last->GetConnection1()->GetComponentLocation());
			Rows.Step();
		}
	}
}

BENCHMARK(PipeStep)->Args({ 1, 2000 })->Args({ 1, 20000 })->Args({ 500, 100 })->Iterations(200)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(PipeRebuildAfterOneNewPipe)->Args({ 1, 2000 })->Args({ 1, 20000 })->Args({ 500, 100 })->Iterations(20)->UseRealTime()->Unit(benchmark::kMillisecond);
