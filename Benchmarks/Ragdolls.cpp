// Twenty ragdolls that tumble on a floor of foundations. A physics step must not depend on the size of the floor.

#include "BenchmarkGame.h"
#include "Buildables/KRBuildable.h"
#include "Character/KRCharacterBase.h"
#include "Components/SkeletalMeshComponent.h"
#include "Physics/PhysicsScene.h"
#include "SlabFloor.h"

namespace
{
	constexpr float FrameTime = 1.f / 30.f;
	constexpr int32 NumRagdolls = 20;

	TArray<USkeletalMeshComponent*> SpawnRagdolls(UWorld* World)
	{
		UClass* const Body = LoadClass<AKRCharacterBase>(nullptr, TEXT("/Game/Character/Char_Player.Char_Player_C"));
		TArray<USkeletalMeshComponent*> Ragdolls;
		for (int32 Index = 0; Index < NumRagdolls; ++Index)
		{
			const FVector Location(4000.0 + Index % 5 * 1000.0, 4000.0 + Index / 5 * 1000.0, 1300.0);
			AKRCharacterBase* const Character = World->SpawnActor<AKRCharacterBase>(Body, FTransform(Location));
			Character->RagdollCharacter(true);
			Ragdolls.Add(Character->GetMesh3P());
		}
		return Ragdolls;
	}

	/** The first argument is the number of foundations. With the second, the ragdolls are tossed every second and so never come to rest. */
	void PhysicsStep(benchmark::State& State)
	{
		const FGame Game(TEXT("/Game/Maps/Start"));
		UWorld* const World = Game.GetWorld();
		LayFloor(Game, int32(State.range(0)));
		const TArray<USkeletalMeshComponent*> Ragdolls = SpawnRagdolls(World);
		const auto Step = [World] { World->GetPhysicsScene()->Simulate(FrameTime, World->GetGravityZ()); };
		for (int32 Frame = 0; Frame < 300; ++Frame)
		{
			Step();
		}

		int32 Frame = 0;
		for (auto _ : State)
		{
			if (State.range(1) && Frame++ % 30 == 0)
			{
				for (USkeletalMeshComponent* Ragdoll : Ragdolls)
				{
					Ragdoll->SetPhysicsLinearVelocity(FVector(0, 0, 200));
					Ragdoll->SetPhysicsAngularVelocityInRadians(FVector(2, 0, 1));
				}
			}
			Step();
		}
		State.counters["Awake"] = Ragdolls.FilterByPredicate([](const USkeletalMeshComponent* Ragdoll) { return Ragdoll->RigidBodyIsAwake(); }).Num();
		State.counters["Height"] = Ragdolls[0]->GetBoneLocation(TEXT("Pelvis")).Z;
	}
	BENCHMARK(PhysicsStep)->ArgsProduct({ { 1'000, 100'000 }, { 1, 0 } })->Iterations(1500)->Unit(benchmark::kMicrosecond)->UseRealTime();
}
