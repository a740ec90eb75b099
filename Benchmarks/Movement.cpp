// One move of a character that walks in a circle on a floor of foundations. It must not take more than twice as long on the large floor.
// And what the bodies of absent players cost, which still fall, ride and leave new buildings: some microseconds each.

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

	/** One frame of a world in which this many players have left their bodies on a floor of foundations. */
	void AbsentBodies(benchmark::State& State)
	{
		constexpr float FrameTime = 1.f / 30.f;
		const FGame Game(TEXT("/Game/Maps/Start"));
		LayFloor(Game, 1'000);
		UClass* const Class = LoadClass<AKRCharacterPlayer>(nullptr, TEXT("/Game/Character/Char_Player.Char_Player_C"));
		for (int32 Index = 0; Index < State.range(0); ++Index)
		{
			const FVector Location(2000.0 + Index % 10 * 500.0, 2000.0 + Index / 10 * 500.0, 1300.0);
			Game.GetWorld()->SpawnActor<AKRCharacterPlayer>(Class, Location, FRotator::ZeroRotator)->GetKRMovementComponent()->SetDefaultMovementMode();
		}
		const auto Frame = [&] { Game.GetWorld()->Tick(LEVELTICK_All, FrameTime); };
		for (int32 Count = 0; Count < 90; ++Count)
		{
			Frame();
		}
		for (auto _ : State)
		{
			Frame();
		}
	}
	BENCHMARK(AbsentBodies)->Arg(0)->Arg(50)->Arg(200)->Iterations(600)->Unit(benchmark::kMicrosecond);
}
