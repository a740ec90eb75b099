// One step of the drones' movement. It must take at most 12 times as long for 2,000 flying drones as for 200.

#include "BenchmarkGame.h"
#include "Drones/KRDroneMovementComponent.h"
#include "Drones/KRDroneSubsystem.h"
#include "Drones/KRDroneVehicle.h"

namespace
{
	void MoveDrones(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		UWorld* const World = Game.GetWorld();
		UClass* const DroneClass = LoadClass<AKRDroneVehicle>(nullptr, TEXT("/Game/Drones/Vehicle_TinDove.Vehicle_TinDove_C"));
		for (int32 Index = 0; Index < State.range(0); ++Index)
		{
			// Each flies to and fro on a lane of its own, for longer than the benchmark lasts.
			const FVector Start(-40'000.0, -40'000.0 + 40.0 * Index, 3'000.0);
			TArray<FVector> Path;
			for (int32 Point = 0; Point < 1'000; ++Point)
			{
				Path.Add(Start + FVector(Point % 2 == 0 ? 80'000.0 : 0.0, 0.0, 0.0));
			}
			World->SpawnActor<AKRDroneVehicle>(DroneClass, Start, FRotator::ZeroRotator)
				->GetDroneMovementComponent()
				->FollowPath(Path, EDroneFlyingMode::DFM_Travel, false);
		}
		for (int32 Frame = 0; Frame < 300; ++Frame)
		{
			World->Tick(LEVELTICK_All, 1.f / 30.f); // Far from all players, the drones lose their collision.
		}
		for (auto _ : State)
		{
			AKRDroneSubsystem::Get(World)->TickDroneMovement(1.f / 60.f);
		}
	}
	BENCHMARK(MoveDrones)->Arg(200)->Arg(2'000)->Unit(benchmark::kMicrosecond);
}
