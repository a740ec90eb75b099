// The search for the stretches of all truck paths that come too close to each other. At the same density, it must take at most 15 times as long for 20,000
// target points as for 2,000.

#include "BenchmarkGame.h"
#include "WheeledVehicles/KRDrivingTargetList.h"
#include "WheeledVehicles/KRTargetPoint.h"
#include "WheeledVehicles/KRVehicleSubsystem.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

namespace
{
	constexpr int32 PointsPerPath = 100;

	/** Lays a round path of 1.5 km. */
	void LayPath(UWorld* World, UClass* TruckClass, const FVector& Center)
	{
		AKRDrivingTargetList* const Path = World->SpawnActor<AKRDrivingTargetList>();
		Path->SetVehicleType(TruckClass);
		Path->SetIsBeingRecorded(true); // Nobody drives it, but it counts.
		for (int32 Index = 0; Index < PointsPerPath; ++Index)
		{
			const FRotator Angle(0.0, 360.0 * Index / PointsPerPath, 0.0);
			AKRTargetPoint* const Point = World->SpawnActor<AKRTargetPoint>(Center + Angle.Vector() * 24'000.0, Angle + FRotator(0.0, 90.0, 0.0));
			Point->SetTargetSpeed(36);
			Path->AppendItem(Point);
		}
		AKRVehicleSubsystem::Get(World)->UpdateTargetList(Path);
		Path->CreatePath();
	}

	void UpdateTargetPoints(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		UWorld* const World = Game.GetWorld();
		UClass* const TruckClass = LoadClass<AKRWheeledVehicle>(nullptr, TEXT("/Game/WheeledVehicles/Vehicle_Dray.Vehicle_Dray_C"));
		World->SpawnActor<AKRWheeledVehicle>(TruckClass, FVector(0.0, 0.0, 20.0), FRotator::ZeroRotator);

		// Each district has 20 paths, and lies apart from the others.
		FRandomStream Random(1);
		for (int32 Index = 0; Index < State.range(0) / PointsPerPath; ++Index)
		{
			const double District = (Index / 20) * 200'000.0;
			LayPath(World, TruckClass, FVector(District + Random.FRandRange(0.0, 60'000.0), Random.FRandRange(0.0, 60'000.0), 0.0));
		}
		for (auto _ : State)
		{
			AKRVehicleSubsystem::Get(World)->UpdateTargetPoints();
		}
	}
	BENCHMARK(UpdateTargetPoints)->Arg(2'000)->Arg(20'000)->Unit(benchmark::kMillisecond);
}
