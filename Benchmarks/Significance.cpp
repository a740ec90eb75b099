// What a significance pass costs as the world grows at the same density, and each variant of the proximity kernels beside a plain loop.

#include "Components/SceneComponent.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Kernels/KRProximityKernels.h"
#include "LaunchEngineLoop.h"
#include "Rendering/KRSignificanceManager.h"

#include <benchmark/benchmark.h>

namespace
{
	/** Ten players walk among static objects that stand 2,000 units apart. */
	void SignificancePass(benchmark::State& State)
	{
		// The library calls this function several times, for each size and while it looks for an
		// iteration count. The static lets the engine start only once per process.
		[[maybe_unused]] static const int Started = GEngineLoop.PreInit(TEXT("Benchmarks"));
		UWorld* World = UWorld::CreateWorld(EWorldType::Game, false);
		UKRSignificanceManager* Manager = UKRBlueprintFunctionLibrary::GetSignificanceManager(World);

		constexpr double Spacing = 2000.0;
		// The grid grows with the number of objects while the spacing stays, which keeps the
		// density equal. 10,000 objects give a side of 100; 100,000 give 316, with a partly filled
		// last row.
		const int32 Side = (int32)FMath::Sqrt((double)State.range(0));
		AActor* Owner = World->SpawnActor<AActor>();
		for (int32 Index = 0; Index < State.range(0); ++Index)
		{
			USceneComponent* Object = NewObject<USceneComponent>(Owner);
			// With a side of 100, index 250 is column 50 of row 2, at (100000, 4000, 0).
			Object->SetWorldLocation(FVector(Index % Side, Index / Side, 0.0) * Spacing);
			UKRBlueprintFunctionLibrary::AddStaticSignificance(World, Object);
		}

		TArray<FTransform> Players;
		Players.SetNum(10);
		// One pass before the loop keeps the first handling of the new objects out of the timing.
		Manager->Update(Players);
		double Angle = 0.0;
		for (auto _ : State)
		{
			// Distance divided by radius gives the angle: for a side of 100 the radius is 80,000
			// units, so each pass turns the players by 0.005 radians.
			Angle += 400.0 / (0.4 * Side * Spacing); // A running player covers about 400 units between two passes.
			for (int32 Index = 0; Index < Players.Num(); ++Index)
			{
				// 0.628 is about a tenth of a full turn, which spreads the ten players evenly over
				// the circle.
				const double Bearing = Angle + Index * 0.628;
				Players[Index].SetLocation(FVector(0.5 + 0.4 * FMath::Cos(Bearing), 0.5 + 0.4 * FMath::Sin(Bearing), 0.0) * (Side * Spacing));
			}
			Manager->Update(Players);
		}
		// Destroying the world and collecting at once keeps its objects from burdening the next
		// run.
		World->DestroyWorld(false);
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	}
	BENCHMARK(SignificancePass)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMicrosecond);

	// Has the same signature as the kernels, so that Proximity can time it as the baseline. Start
	// is included and End is not, and an entry at exactly the range does not count. An integer
	// SumType counts entries, a floating one adds up their weights.
	template<class SumType> void PlainLoop(const FVector3f& Location, float RangeSquared, const FProximityEntry* Entries, int32 Start, int32 End, SumType& Out)
	{
		SumType Sum = 0;
		for (int32 Index = Start; Index < End; ++Index)
		{
			if ((Entries[Index].Position - Location).SizeSquared() < RangeSquared)
			{
				Sum += std::is_integral_v<SumType> ? SumType(1) : SumType(Entries[Index].Weight);
			}
		}
		Out = Sum;
	}

	template<class SumType>
	void Proximity(benchmark::State& State, void (*Kernel)(const FVector3f&, float, const FProximityEntry*, int32, int32, SumType&), int32 Level)
	{
		// Calling a kernel whose instructions the processor does not have would crash the program.
		// The plain loops pass level 0.
		if (GetInstructionSetLevel() < Level)
		{
			State.SkipWithError("This processor lacks the instructions.");
			return;
		}
		// The fixed seed gives each variant the same points.
		FRandomStream Random(1);
		TArray<FProximityEntry> Entries;
		while (Entries.Num() < 4096)
		{
			Entries.Add({ FVector3f(Random.FRand(), Random.FRand(), Random.FRand()), 1.f });
		}
		for (auto _ : State)
		{
			SumType Sum;
			// A squared range of 0.25 is a radius of 0.5 around the centre of the unit cube that
			// holds the points. That sphere fills about 52% of the cube, so the range test goes
			// either way about equally often and is hard to predict.
			Kernel(FVector3f(0.5f), 0.25f, Entries.GetData(), 0, Entries.Num(), Sum);
			benchmark::DoNotOptimize(Sum);
		}
		State.SetItemsProcessed(State.iterations() * Entries.Num());
	}
	BENCHMARK_CAPTURE(Proximity, Weigh_plain, &PlainLoop<float>, 0);
	BENCHMARK_CAPTURE(Proximity, Weigh_sse4, &ComputeIsNearBase_sse4, EKRInstructionSetLevel::SSE4);
	BENCHMARK_CAPTURE(Proximity, Weigh_avx, &ComputeIsNearBase_avx, EKRInstructionSetLevel::AVX);
	BENCHMARK_CAPTURE(Proximity, Weigh_avx2, &ComputeIsNearBase_avx2, EKRInstructionSetLevel::AVX2);
	BENCHMARK_CAPTURE(Proximity, Weigh_avx512skx, &ComputeIsNearBase_avx512skx, EKRInstructionSetLevel::AVX512Skylake);
	BENCHMARK_CAPTURE(Proximity, Count_plain, &PlainLoop<int32>, 0);
	BENCHMARK_CAPTURE(Proximity, Count_sse4, &ComputeIsNearBaseNoWeight_sse4, EKRInstructionSetLevel::SSE4);
	BENCHMARK_CAPTURE(Proximity, Count_avx, &ComputeIsNearBaseNoWeight_avx, EKRInstructionSetLevel::AVX);
	BENCHMARK_CAPTURE(Proximity, Count_avx2, &ComputeIsNearBaseNoWeight_avx2, EKRInstructionSetLevel::AVX2);
	BENCHMARK_CAPTURE(Proximity, Count_avx512skx, &ComputeIsNearBaseNoWeight_avx512skx, EKRInstructionSetLevel::AVX512Skylake);
}
