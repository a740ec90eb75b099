// One move of a character that walks in a circle on a floor of foundations. It must not take more than twice as long on the large floor.

#include "BenchmarkGame.h"
#include "Character/KRCharacterMovementComponent.h"
#include "Character/KRCharacterPlayer.h"
#include "SlabFloor.h"

namespace
{
	void WalkingMove(benchmark::State& State)
	{
		constexpr float FrameTime = 1.f / 30.f;
		const FGame Game(TEXT("/Game/Maps/Start"));
		LayFloor(Game, int32(State.range(0)));

		UClass* const Class = LoadClass<AKRCharacterPlayer>(nullptr, TEXT("/Game/Character/Char_Player.Char_Player_C"));
		AKRCharacterPlayer* const Walker = Game.GetWorld()->SpawnActor<AKRCharacterPlayer>(
			Class, FVector(15 * SlabSize, 15 * SlabSize, 1300.0), FRotator::ZeroRotator);
		UKRCharacterMovementComponent* const Movement = Walker->GetKRMovementComponent();
		Movement->bRunPhysicsWithNoController = true;
		Movement->SetDefaultMovementMode();

		double Yaw = 0.0;
		const auto Move = [&]
		{
			Yaw += 0.5;
			Walker->AddMovementInput(FRotator(0.0, Yaw, 0.0).Vector());
			Movement->TickComponent(FrameTime, LEVELTICK_All, &Movement->PrimaryComponentTick);
		};
		for (int32 Frame = 0; Frame < 60; ++Frame)
		{
			Move();
		}
		for (auto _ : State)
		{
			Move();
		}
		if (!Movement->IsMovingOnGround() || Walker->GetActorLocation().Z < 1000.0)
		{
			State.SkipWithError("The character does not walk on the foundations.");
		}
	}
	BENCHMARK(WalkingMove)->Arg(1'000)->Arg(100'000)->Iterations(20'000)->Unit(benchmark::kMicrosecond);
}
