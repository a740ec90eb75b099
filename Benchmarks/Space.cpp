// A large factory: 200,000 instances in rows on foundations and 50,000 other shapes among them, far from the middle of the world.
#include "AbstractInstanceManager.h"
#include "Engine/StaticMesh.h"
#include "Engine/World.h"
#include "Misc/ConfigCacheIni.h"
#include "SpatialScene.h"

#include <benchmark/benchmark.h>

#include <malloc.h>
#include <memory>
#include <vector>

namespace
{
	// Times queries and changes on a collision scene of 250,000 bodies, and the making of whole
	// instances in a world. Trace, Sweep, SmallOverlap and RemoveAndAddInstance share one
	// FFactory, which the first of them to call Get builds before its timed loop. The first three
	// only query it; RemoveAndAddInstance replaces bodies and keeps Instances up to date. BuildAll
	// constructs a factory of its own inside the timing, and MakeInstances does not use FFactory
	// at all.
	const FVector Middle(300000, -250000, 2000);

	struct FFactory
	{
		FSpatialScene Scene;
		// Bodies of the foundations and machines only, in the order of their index. The balls are
		// not recorded here.
		std::vector<int32> Instances;

		FFactory()
		{
			// The box is given by half its size, so a foundation is 800 units wide and touches its
			// neighbours in the grid. Its top lies 50 above its middle, which is where the
			// machines are put.
			const auto Foundation = FCollisionGeometry::Make(FCollisionShape::MakeBox(FVector(400, 400, 50)));
			const auto Machine = FCollisionGeometry::Make(TArray<FCollisionElement>{
				FCollisionElement::Box(FVector(300, 200, 250), FVector(0, 0, 250)), FCollisionElement::Capsule(60, 300, FVector(100, 0, 700)) });
			const auto Ball = FCollisionGeometry::Make(FCollisionShape::MakeSphere(50));
			FSpatialBodyInfo Info;
			Info.Responses = FSpatialResponses::All(ESpatialResponse::Block);
			for (int32 I = 0; I < 200000; ++I)
			{
				// Two bodies share each place: the even index is the foundation, the odd one the
				// machine on it. Index 643 is the machine at place 321, column 1 of row 1, so its
				// offset from Middle is (-127200, -127200, 50).
				const int32 Place = I / 2;
				Info.OwnerId = (uint32)I + 1;
				Info.Item = I;
				const FVector Location = Middle + FVector(Place % 320 * 800 - 128000, Place / 320 * 800 - 128000, I % 2 ? 50 : 0);
				Instances.push_back(Scene.AddBody(I % 2 ? Machine : Foundation, FTransform(FRotator(0, I % 4 * 90, 0), Location), Info));
			}
			FRandomStream Random(1);
			for (int32 I = 0; I < 50000; ++I)
			{
				Scene.AddBody(Ball, FTransform(Middle + Spot(Random, 4000)), Info);
			}
		}
		// Returns an offset from Middle, not a location. The 125,000 limit keeps it within the
		// rows of foundations, and the height starts at 100, above their tops.
		static FVector Spot(const FRandomStream& Random, float Height)
		{
			const float X = Random.FRandRange(-125000.f, 125000.f), Y = Random.FRandRange(-125000.f, 125000.f);
			return FVector(X, Y, Random.FRandRange(100.f, 100.f + Height));
		}
		static FFactory& Get()
		{
			// A local static is built once even if the eight threads of Trace arrive together; the
			// others wait for it.
			static FFactory Factory;
			return Factory;
		}
	};

	void Trace(benchmark::State& State)
	{
		const FSpatialScene& Scene = FFactory::Get().Scene;
		const double Length = (double)State.range(0);
		// Each thread gets its own seed, so the threads do not all trace the same lines.
		FRandomStream Random(State.thread_index() + 5);
		int64 Hits = 0;
		for (auto _ : State)
		{
			const FVector Start = Middle + FFactory::Spot(Random, 500), End = Start + Random.VRand() * Length;
			FSpatialHit Hit;
			Hits += Scene.LineTraceSingle(Hit, Start, End, {});
		}
		// The share of traces that hit something. Counters of several threads are added up, so
		// kAvgThreads is needed to keep this between 0 and 1.
		State.counters["hits"] = benchmark::Counter((double)Hits / (double)State.iterations(), benchmark::Counter::kAvgThreads);
	}

	void Sweep(benchmark::State& State)
	{
		const FSpatialScene& Scene = FFactory::Get().Scene;
		const auto Capsule = FCollisionGeometry::Make(FCollisionShape::MakeCapsule(35, 90));
		FRandomStream Random(6);
		for (auto _ : State)
		{
			const FVector Start = Middle + FFactory::Spot(Random, 500);
			FSpatialHit Hit;
			benchmark::DoNotOptimize(Scene.SweepSingle(Hit, *Capsule, Start, Start + Random.VRand() * 500, FQuat::Identity, FVector::OneVector, {}));
		}
	}

	void SmallOverlap(benchmark::State& State)
	{
		const FSpatialScene& Scene = FFactory::Get().Scene;
		const auto Ball = FCollisionGeometry::Make(FCollisionShape::MakeSphere(200));
		FRandomStream Random(7);
		TArray<FSpatialOverlap> Overlaps;
		for (auto _ : State)
		{
			benchmark::DoNotOptimize(Scene.OverlapMulti(Overlaps, *Ball, FTransform(Middle + FFactory::Spot(Random, 500)), {}));
		}
	}

	void RemoveAndAddInstance(benchmark::State& State)
	{
		FFactory& Factory = FFactory::Get();
		FRandomStream Random(8);
		for (auto _ : State)
		{
			// A reference, so that the body added below takes the old one's place in the list.
			// Otherwise a later iteration could pick a body that is already removed.
			int32& Body = Factory.Instances[Random.RandRange(0, 199999)];
			const FSpatialBodyInfo Info = Factory.Scene.GetInfo(Body);
			const FTransform Transform = Factory.Scene.GetTransform(Body);
			// Everything needed to make the body again is taken before RemoveBody. The geometry is
			// made anew from its elements, so that cost is in the timing too.
			const auto Geometry = FCollisionGeometry::Make(Factory.Scene.GetGeometry(Body).GetElements());
			Factory.Scene.RemoveBody(Body);
			Body = Factory.Scene.AddBody(Geometry, Transform, Info);
		}
	}

	void BuildAll(benchmark::State& State)
	{
		for (auto _ : State)
		{
			const auto Factory = std::make_unique<FFactory>();
			State.counters["bytes_each"] = (double)Factory->Scene.GetAllocatedSize() / Factory->Scene.Num();
		}
	}

	/** A whole instance as the game makes it: handle, place, twenty floats and body. */
	void MakeInstances(benchmark::State& State)
	{
		constexpr int32 Num = 200000;
		FConfigCacheIni::InitializeConfigSystem();
		UWorld* World = UWorld::CreateWorld(EWorldType::Game, false);
		UStaticMesh* Mesh = NewObject<UStaticMesh>();
		// Nothing but local variables refers to the mesh, so it is rooted against garbage
		// collection.
		Mesh->AddToRoot();
		Mesh->LocalBox = FBox(FVector(-400, -400, -50), FVector(400, 400, 50));
		AActor* Owner = World->SpawnActor<AActor>();
		FInstanceData Data;
		Data.StaticMesh = Mesh;
		std::vector<FInstanceHandle*> Handles(Num);
		for (auto _ : State)
		{
			// The sum of heap bytes in use and bytes in separately mapped blocks. Large arrays
			// tend to land in the latter and would be missed by the first figure alone.
			const size_t Before = mallinfo2().uordblks + mallinfo2().hblkhd;
			for (int32 I = 0; I < Num; ++I)
			{
				AAbstractInstanceManager::SetInstanceFromDataStatic(Owner, FTransform(Middle + FVector(I % 450 * 800, I / 450 * 800, 0)), Data, Handles[I]);
			}
			State.counters["bytes_each"] = double(mallinfo2().uordblks + mallinfo2().hblkhd - Before) / Num;
		}
		// kIsRate divides by the elapsed seconds and kInvert turns the result over, which leaves
		// microseconds per instance. If 200,000 instances take 0.2 s, 0.2 / 0.2 gives 1.
		State.counters["us_each"] = benchmark::Counter(Num * 1e-6, benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
		World->DestroyWorld(false);
	}
}

BENCHMARK(Trace)->Arg(1000)->Arg(25000)->Threads(1)->Threads(8)->UseRealTime();
BENCHMARK(Sweep);
BENCHMARK(SmallOverlap);
BENCHMARK(RemoveAndAddInstance);
BENCHMARK(BuildAll)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK(MakeInstances)->Unit(benchmark::kMillisecond)->Iterations(1);
