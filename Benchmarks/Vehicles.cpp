// A frame in which trucks drive in circles. With 40 trucks it must not take more than 12 times as long as with 4.

#include "AIController.h"
#include "BenchmarkGame.h"
#include "Components/BoxComponent.h"
#include "KRGameState.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "WheeledVehicles/KRWheeledVehicleMovementComponent.h"

namespace
{
	// The trucks get a ground of their own, 200 m above the map's origin.
	constexpr double GroundHeight = 20'000.0;

	void LayGround(UWorld* World)
	{
		AActor* const Ground = World->SpawnActor<AActor>();
		UBoxComponent* const Box = NewObject<UBoxComponent>(Ground);
		Box->SetBoxExtent(FVector(50'000.0, 50'000.0, 100.0));
		Box->SetCollisionProfileName(TEXT("BlockAll"));
		// The extent is half the height, so a centre 100 below GroundHeight puts the top of the
		// box exactly at GroundHeight.
		Box->SetRelativeLocation(FVector(0.0, 0.0, GroundHeight - 100.0));
		Ground->SetRootComponent(Box);
		Box->RegisterComponent();
	}

	void DrivingTrucks(benchmark::State& State)
	{
		constexpr float FrameTime = 1.f / 30.f;
		const FGame Game(TEXT("/Game/Maps/Start"));
		UWorld* const World = Game.GetWorld();
		LayGround(World);
		AKRGameState::Get(World)->SetCheatNoFuel(true);

		UClass* const Class = LoadClass<AKRWheeledVehicle>(nullptr, TEXT("/Game/WheeledVehicles/Vehicle_Dray.Vehicle_Dray_C"));
		// Changes the class defaults, so it must come before the trucks are spawned from them.
		GetMutableDefault<AKRWheeledVehicle>(Class)->AIControllerClass = AAIController::StaticClass();
		AKRWheeledVehicle* Truck = nullptr;
		for (int32 Index = 0; Index < State.range(0); ++Index)
		{
			// A grid of seven columns, 100 m apart. Truck 0 stands at (-30000, -30000) and truck
			// 39 at (10000, 20000), well within the ground's 50,000 to each side.
			const FVector Place((Index % 7 - 3) * 10'000.0, (Index / 7 - 3) * 10'000.0, GroundHeight + 20.0);
			Truck = World->SpawnActor<AKRWheeledVehicle>(Class, Place, FRotator::ZeroRotator);
			Truck->SetForceRealMode(true);
			Truck->SelfDriverEnter(nullptr);
			Truck->GetVehicleMovementComponent()->SetHandbrakeInput(false);
			// The inputs are given once and not renewed in the loops below; with the wheel hard
			// over, a truck circles near its place.
			Truck->MoveForward(0.3f, 0.f);
			Truck->MoveRight(1.f);
		}
		// Three seconds, which are not timed, for the trucks to gather speed.
		for (int32 Frame = 0; Frame < 90; ++Frame)
		{
			World->Tick(LEVELTICK_All, FrameTime);
		}
		for (auto _ : State)
		{
			World->Tick(LEVELTICK_All, FrameTime);
		}
		// Truck is the last one spawned, and stands for all of them. It is null only if the
		// argument is 0.
		if (Truck->GetSpeedInKMH() < 5)
		{
			State.SkipWithError("The trucks do not drive.");
		}
	}
	BENCHMARK(DrivingTrucks)->Arg(4)->Arg(40)->Iterations(1'000)->Unit(benchmark::kMicrosecond);
}
