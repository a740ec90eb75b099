// Twenty creatures that roam on a square floor of slabs. A frame may take at most twice as long on a large floor as on a small one.

#include "Creature/KRCreature.h"
#include "Creature/KRCreatureController.h"
#include "Math/RandomStream.h"
#include "SlabFloor.h"

namespace
{
	void RoamingCreatures(benchmark::State& State)
	{
		constexpr float FrameTime = 1.f / 30.f;
		constexpr int32 NumCreatures = 20;
		constexpr double RoamingGround = 24000.0; // as large as the small floor
		const FGame Game(TEXT("/Game/Maps/Start"));
		LayFloor(Game, int32(State.range(0)));

		UClass* const Class = LoadClass<AKRCreature>(nullptr, TEXT("/Game/Map/Char_MarshBoar.Char_MarshBoar_C"));
		FRandomStream Random(1);
		TArray<AKRCreature*> Creatures;
		TArray<FVector> Starts;
		for (int32 Index = 0; Index < NumCreatures; ++Index)
		{
			const FVector Place(Random.FRandRange(1000.0, RoamingGround), Random.FRandRange(1000.0, RoamingGround), 1200.0);
			Creatures.Add(Game.GetWorld()->SpawnActor<AKRCreature>(Class, FTransform(Place)));
			Starts.Add(Place);
		}
		for (int32 Frame = 0; Frame < 900; ++Frame)
		{
			GEngineLoop.Tick(FrameTime); // until the ground around them is built
		}
		for (auto _ : State)
		{
			GEngineLoop.Tick(FrameTime);
		}

		double Distance = 0.0;
		for (int32 Index = 0; Index < NumCreatures; ++Index)
		{
			Distance += IsValid(Creatures[Index]) ? FVector::Dist2D(Creatures[Index]->GetActorLocation(), Starts[Index]) / 100.0 : 0.0;
		}
		State.counters["MetresFromStart"] = Distance / NumCreatures;
	}
	BENCHMARK(RoamingCreatures)->Arg(1'000)->Arg(100'000)->Iterations(3000)->Unit(benchmark::kMicrosecond)->UseRealTime();
}
