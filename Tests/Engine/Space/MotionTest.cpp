/*
 * Runs falling bodies and animation montages in fixed steps of a thirtieth of a second and checks
 * where and in which state they end. One test drives FRigidBodySimulation directly on a scene; the
 * others tick a whole FSpaceWorld through Play. The montage tests let notifies and delegates
 * append words to one string, so a single comparison checks both which events came and their
 * order.
 */
#include "CallingNotify.h"
#include "Components/SkeletalMeshComponent.h"
#include "RigidBodySimulation.h"
#include "SpaceWorld.h"

#include <gtest/gtest.h>

namespace
{
	constexpr float MotionStep = 1.f / 30.f;

	// Rounds to whole frames, so 0.4 seconds are 12 frames even if the division comes out slightly
	// below 12.
	void Play(FSpaceWorld& World, double Seconds)
	{
		for (int32 Frame = FMath::RoundToInt(Seconds / MotionStep); Frame > 0; --Frame)
		{
			World->Tick(LEVELTICK_All, MotionStep);
		}
	}

	UBoxComponent* DropCube(FSpaceWorld& World, const TCHAR* Name, const FVector& Location)
	{
		UBoxComponent* const Cube = World.Cube(Name, TEXT("PhysicsActor"), Location);
		Cube->SetSimulatePhysics(true);
		return Cube;
	}

	/** A mesh that plays a montage of one second, with notifies at its start, middle and end. */
	struct FMontagePlayer
	{
		FSpaceWorld World;
		UAnimInstance* Animation;
		UAnimMontage* Montage;
		FString Events;
		// Empty by default, so the middle notify can call it without a check.
		TFunction<void()> InTheMiddle = [] {};

		FMontagePlayer()
		{
			USkeletalMeshComponent* const Mesh = World.Add<USkeletalMeshComponent>(World.Spawn(TEXT("Dancer")), TEXT("Mesh"), TEXT("NoCollision"), FVector(0));
			EXPECT_FALSE(Mesh->IsComponentTickEnabled());
			Mesh->SetAnimInstanceClass(UAnimInstance::StaticClass());
			Animation = Mesh->GetAnimInstance();
			Montage = NewObject<UAnimMontage>(Mesh);
			Montage->SequenceLength = 1.f;
			// The notifies keep a pointer to this player, so it must stay where it was built and
			// not be copied or moved.
			AddNotify(0.f, [this] { Events += TEXT("start "); });
			AddNotify(0.5f,
				[this]
				{
					Events += TEXT("middle ");
					InTheMiddle();
				});
			AddNotify(1.f, [this] { Events += TEXT("last "); });
		}

		void AddNotify(float Time, TFunction<void()> Call)
		{
			UCallingNotify* const Notify = NewObject<UCallingNotify>(Montage);
			Notify->Call = MoveTemp(Call);
			FAnimNotifyEvent& Event = Montage->Notifies.AddDefaulted_GetRef();
			Event.TriggerTime = Time;
			Event.Notify = Notify;
		}

		void Start(float Rate)
		{
			// The duration counts in real time: one second of montage at rate 2 takes 0.5 seconds.
			EXPECT_EQ(Animation->Montage_Play(Montage, Rate, EMontagePlayReturnType::Duration), 1.f / Rate);
			auto BlendOut = FOnMontageBlendingOutStarted::CreateLambda([this](UAnimMontage*, bool bCut) { Events += bCut ? TEXT("cut ") : TEXT("fade "); });
			auto End = FOnMontageEnded::CreateLambda([this](UAnimMontage*, bool bCut) { Events += bCut ? TEXT("aborted ") : TEXT("done "); });
			// Set only after Montage_Play, since the delegates belong to the running instance of
			// the montage and not to the asset.
			Animation->Montage_SetBlendingOutDelegate(BlendOut, Montage);
			Animation->Montage_SetEndDelegate(End, Montage);
		}
	};
}

TEST(Simulation, EveryShapeComesToRestOnEveryKindOfGroundHoweverFastItFalls)
{
	const TArray<FVector> Corners = { { -30, -30, -20 }, { 30, -30, -20 }, { 30, 30, -20 }, { -30, 30, -20 }, { 0, 0, 30 } };
	// The upright capsule is pitched by 90 degrees, so it lies on its side and does not have to
	// balance on its end.
	const FCollisionElement Shapes[] = { FCollisionElement::Box(FVector(20)), FCollisionElement::Sphere(20),
		FCollisionElement::Capsule(20, 50, FVector(0), FRotator(90, 0, 0).Quaternion()), FCollisionElement::Convex(FConvexHull::Make(Corners)) };
	// All three grounds have their upper side at height 0; the box reaches from -10 to 0. The
	// height field is shifted so that the body does not come down on its middle vertex.
	const FCollisionElement Grounds[] = { FCollisionElement::Plane(), FCollisionElement::Box(FVector(5000, 5000, 5), FVector(0, 0, -5)),
		FCollisionElement::Ground(FHeightField::Make(3, 3, { 0, 0, 0, 0, 0, 0, 0, 0, 0 }), FVector(-4700, -5200, 0), 5000) };
	// So far out, single precision could only tell places about 0.03 apart, which would disturb
	// the rest.
	const FVector Far(300000, -250000, 2000);
	FSpatialBodyInfo Info;
	Info.Responses = FSpatialResponses::All(ESpatialResponse::Block);

	for (const FCollisionElement& Ground : Grounds)
	{
		for (const FCollisionElement& Shape : Shapes)
		{
			SCOPED_TRACE(testing::Message() << "ground " << int(Ground.Kind) << ", shape " << int(Shape.Kind));
			FSpatialScene Scene;
			FRigidBodySimulation Simulation(Scene);
			Info.ComponentId = 1;
			Scene.AddBody(FCollisionGeometry::Make(TArray<FCollisionElement>{ Ground }), FTransform(Far), Info);
			Info.ComponentId = 2;
			const int32 Body = Scene.AddBody(FCollisionGeometry::Make(TArray<FCollisionElement>{ Shape }), FTransform(Far + FVector(0, 0, 1000)), Info);
			Simulation.Simulate(Body, {});
			// At 4000 per second a step covers about 133 units, far more than the box ground's
			// thickness of 10, so checking only the places at the ends of steps would let the body
			// fall through.
			Simulation.SetLinearVelocity(Body, FVector(0, 0, -4000));
			// Ends as soon as the body sleeps; 900 steps give it 30 seconds at most.
			for (int32 Frame = 0; Frame < 900 && Simulation.IsAwake(Body); ++Frame)
			{
				Simulation.Step(MotionStep, -980);
			}
			EXPECT_FALSE(Simulation.IsAwake(Body));
			// The lowest point of the body's bounds must lie on the ground, whichever side it came
			// to rest on.
			EXPECT_NEAR(Scene.GetGeometry(Body).GetBounds(Scene.GetTransform(Body)).Min.Z, Far.Z, 1.5);
		}
	}
}

TEST(Simulation, AStackSleepsAndWakesWhenItIsHitOrLosesItsGround)
{
	FSpaceWorld World;
	UBoxComponent* const Ground = World.Cube(TEXT("Ground"), TEXT("BlockAll"), FVector(0));
	// Stands in the path of the falling cubes and must not stop them, because it only overlaps.
	World.Cube(TEXT("Trigger"), TEXT("OverlapAll"), FVector(0, 0, 300));
	UBoxComponent* const Lower = DropCube(World, TEXT("Lower"), FVector(0, 0, 600));
	Play(World, 5.0);
	EXPECT_FALSE(Lower->RigidBodyIsAwake());
	// The cubes are 200 high, so one resting on the ground cube at 0 has its middle at 200, and
	// the next at 400.
	EXPECT_NEAR(Lower->GetComponentLocation().Z, 200.0, 1.0);

	UBoxComponent* const Upper = DropCube(World, TEXT("Upper"), FVector(0, 0, 500));
	// The gap is 100 units, which takes about 0.45 seconds to fall. After 0.7 the upper cube has
	// struck and woken the lower one.
	Play(World, 0.7);
	EXPECT_TRUE(Lower->RigidBodyIsAwake());
	Play(World, 5.0);
	EXPECT_FALSE(Lower->RigidBodyIsAwake() || Upper->RigidBodyIsAwake());
	EXPECT_NEAR(Upper->GetComponentLocation().Z, 400.0, 2.0);

	// Both cubes sleep at this moment, so they fall only if losing the ground wakes them. After
	// one second gravity has brought them to about 980.
	Ground->GetOwner()->Destroy();
	Play(World, 1.0);
	EXPECT_NEAR(Upper->GetOwner()->GetVelocity().Z, -980.0, 50.0);
	Lower->GetOwner()->Destroy();
	// Nothing is compared here: the steps just have to get by without the body that has gone.
	Play(World, 0.1);
}

TEST(Simulation, ABodyKeepsItsVelocitiesThroughATeleportAndStopsWhenItIsWelded)
{
	FSpaceWorld World;
	UBoxComponent* const Cube = DropCube(World, TEXT("Cube"), FVector(0));
	Cube->SetEnableGravity(false);
	// An impulse of mass times 100 gives a speed of 100, whatever the mass. One second after the
	// teleport the cube is therefore at X 100, turned by 45 degrees.
	Cube->AddImpulse(FVector(100, 0, 0) * Cube->GetMass());
	Cube->SetPhysicsAngularVelocityInRadians(FVector(0, 0, UE_DOUBLE_PI / 4));
	Cube->SetWorldLocation(FVector(0, 1000, 0));
	Play(World, 1.0);
	EXPECT_TRUE(Cube->GetComponentLocation().Equals(FVector(100, 1000, 0), 1.0));
	EXPECT_NEAR(Cube->GetComponentRotation().Yaw, 45.0, 0.5);

	UBoxComponent* const Carrier = World.Cube(TEXT("Carrier"), TEXT("BlockAll"), FVector(0));
	// The second argument welds the body to its new parent, which ends its own motion: a second
	// later it has not moved.
	Cube->AttachToComponent(Carrier, FAttachmentTransformRules(EAttachmentRule::KeepWorld, true));
	Play(World, 1.0);
	EXPECT_TRUE(Cube->GetComponentLocation().Equals(FVector(100, 1000, 0), 1.0));
	// A simulated body moves by itself, so turning simulation on again detaches it from the
	// carrier.
	Cube->SetSimulatePhysics(true);
	EXPECT_FALSE(Cube->GetAttachParent());
}

TEST(Montages, TriggerEachNotifyOnceAndBlendOutBeforeTheyEnd)
{
	FMontagePlayer Player;
	Player.Start(2.f);
	// At double speed this reaches position 0.8: past the middle notify and into the fade, but
	// short of the last notify at 1.
	Play(Player.World, 0.4);
	EXPECT_EQ(Player.Events, TEXT("start middle fade "));
	// A montage that is blending out no longer counts as playing, although its last notify is
	// still to come.
	EXPECT_FALSE(Player.Animation->Montage_IsPlaying(Player.Montage));
	Play(Player.World, 0.2);
	EXPECT_EQ(Player.Events, TEXT("start middle fade last done "));
	EXPECT_FALSE(Player.Animation->IsAnyMontagePlaying());
	EXPECT_EQ(Player.Animation->Montage_Play(nullptr), 0.f);
}

TEST(Montages, ANotifyMayRestartItsMontageOrDestroyItsActor)
{
	FMontagePlayer Player;
	int32 NumMiddles = 0;
	// Both branches must have the same type for the conditional, hence the cast to void.
	Player.InTheMiddle = [&] { ++NumMiddles == 1 ? Player.Start(100.f) : void(Player.Animation->GetOwningActor()->Destroy()); };
	// At rate 100 the montage lasts 0.01 seconds, less than one frame, so restart and destruction
	// both happen while its notifies are being triggered. The notify at the end must not follow in
	// either case.
	Player.Start(100.f);
	Play(Player.World, 1.0);
	EXPECT_EQ(Player.Events, TEXT("start middle cut aborted start middle cut aborted "));
}
