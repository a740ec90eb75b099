/*
 * Tests what happens to a character's body: damage by falls, ragdolls that tumble, rest and get
 * up, and the sounds, noises and prints of footsteps. The tests open one or more worlds through
 * FDamageFixture, build ground from blocks, set a state and advance time until the body has
 * settled. Ragdoll tests compare the pelvis bone with the capsule, and the server's copy with
 * those of clients. Footstep tests count noises through a global delegate and find sounds and dust
 * as components of the world settings.
 */
#include "AI/KRNoise.h"
#include "AkComponent.h"
#include "Components/DecalComponent.h"
#include "Curves/CurveFloat.h"
#include "DamageFixture.h"
#include "GameFramework/WorldSettings.h"
#include "KRGameplayEventTags.h"
#include "Lightweights.h"
#include "Net/NetSocket.h"
#include "Particles/ParticleSystemComponent.h"
#include "Perception/AISense_Hearing.h"
#include "PhysicalMaterials/PhysicalMaterial.h"
#include "Rendering/KRProximitySubsystem.h"
#include "SeedOf.h"
#include "SetValue.h"
#include "World/KRWaterVolume.h"

using Falls = FDamageFixture;
using Ragdolls = FDamageFixture;

TEST_F(Falls, HurtByTheLandingSpeedUnlessTheGroundIsSoft)
{
	AKRCharacterPlayer* const Player = OpenWithPlayer();
	UKRHealthComponent* const Health = Player->GetHealthComponent();
	// One metre thick and centred at 50, so its top is at 100.
	UBoxComponent* const Floor = SpawnBlock(Player->GetWorld(), FVector(0, 0, 50), FVector(4, 4, 1));
	const auto DropFrom = [&](double Height)
	{
		// The player's origin is 96 above his feet, so 198 is his place on the slab plus a gap of
		// 2.
		Player->SetActorLocation(Site + FVector(0, 0, 198 + Height));
		// Without this he would still count as walking, and the wait below would end before he has
		// dropped.
		Player->GetCharacterMovement()->SetMovementMode(MOVE_Falling);
		const float Before = Health->GetCurrentHealth();
		EXPECT_TRUE(AdvanceUntil([&] { return Player->GetCharacterMovement()->IsMovingOnGround(); }, 10.0));
		return Before - Health->GetCurrentHealth();
	};

	for (const double Height : { 300.0, 1500.0, 3000.0 })
	{
		// The speed after a free fall is the root of 2 * g * h, negative because it points down.
		// With a gravity of -980, a height of 1500 gives about -1715.
		const float Expected = Player->CalculateFallDamage(-FMath::Sqrt(-2.f * Player->GetCharacterMovement()->GetGravityZ() * float(Height)));
		EXPECT_EQ(Expected > 0.f, Height > 300.0);
		EXPECT_NEAR(DropFrom(Height), Expected, 3.f) << Height;
		// Each drop starts with full health, so that losses don't add up.
		Health->ResetHealth();
	}

	UCurveFloat* const Flat = NewObject<UCurveFloat>(Player);
	// A single key makes the curve constant: any landing asks for 99.9, even one from 100 units.
	// Only 99 is lost, and the event is recorded once.
	Flat->FloatCurve.AddKey(0.f, 99.9f);
	Player->SetFallDamageOverride(Flat);
	EXPECT_EQ(CountEvents(Player->GetWorld(), KRGameplayEventTags::SurvivedOn1HPAfterFall), 0);
	EXPECT_EQ(DropFrom(100.0), 99.f);
	EXPECT_EQ(CountEvents(Player->GetWorld(), KRGameplayEventTags::SurvivedOn1HPAfterFall), 1);

	// The tag on the ground's component overrules even the curve that is still set.
	Floor->ComponentTags.Add(TEXT("SoftLanding"));
	EXPECT_EQ(DropFrom(3000.0), 0.f);
}

TEST_F(Ragdolls, TumbleDownASlopeAreFollowedOverABadLineAndGetUpBesideAPawn)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	// Each world gets its own slope, so that the client's ragdoll has the same ground to roll on.
	for (FTestWorld* World : { &Server, &Client })
	{
		SpawnBlock(*World, FVector(0, 0, 400), FVector(14, 10, 0.2), FRotator(-45, 0, 0));
	}
	// The slope falls towards +X. At -350 its middle is at 400 + 350 = 750, so the dummy's feet
	// start 100 above that.
	ADummy* const Dummy = SpawnDummy(Server, FVector(-350, 0, 850));
	// Longer than the seven seconds of tumbling, so that he is still down when the copies are
	// compared.
	SetValue(Dummy, TEXT("mTimeToGetUpFromRagdoll"), 8.f);
	// Keeps him hanging above the slope while the client learns of him.
	Dummy->GetCharacterMovement()->DisableMovement();
	Advance(1.0);
	const ADummy* const Seen = FindActor<ADummy>(Client);

	// The line gets bad only when the client already has the dummy. The seed fixes the random
	// losses, and the conditions are cleared below once both sides have settled.
	NetSockets::SetLocalConditions({ .Delay = 0.08, .Jitter = 0.04, .Loss = 0.15, .Seed = SeedOf(1) });
	Dummy->RagdollCharacter(true);
	Advance(7.0);
	ASSERT_TRUE(Seen->IsRagdolled());
	EXPECT_GT(Dummy->GetPelvis().X, Site.X + 400.0);
	EXPECT_NEAR(Dummy->GetPelvis().Z, 30.0, 30.0);
	EXPECT_LT(FVector::Dist(Seen->GetPelvis(), Dummy->GetPelvis()), 50.0);
	// The capsule must travel with the limp body, or the dummy would later get up where he fell.
	EXPECT_LT(FVector::Dist2D(Dummy->GetActorLocation(), Dummy->GetPelvis()), 5.0);

	// SpawnDummy adds the site itself, so it is subtracted from the world position here. The
	// bystander stands exactly where the ragdoll lies and blocks that place.
	const ADummy* const Bystander = SpawnDummy(Server, FVector(Dummy->GetPelvis().X, Dummy->GetPelvis().Y, 0) - Site);
	ASSERT_TRUE(AdvanceUntil([&] { return !Dummy->IsRagdolled(); }, 10.0));
	Advance(2.0);
	NetSockets::SetLocalConditions({});
	EXPECT_GT(FVector::Dist2D(Dummy->GetActorLocation(), Bystander->GetActorLocation()), 68.0);
	EXPECT_LT(FVector::Dist(Seen->GetActorLocation(), Dummy->GetActorLocation()), 5.0);
	for (const ADummy* Each : { (const ADummy*)Dummy, Seen })
	{
		EXPECT_TRUE(Each->GetCharacterMovement()->IsMovingOnGround());
		EXPECT_FALSE(Each->GetMesh()->IsSimulatingPhysics());
		// The simulation moves the mesh away from the capsule; it must be back at the offset of
		// -88 that ADummy gives it.
		EXPECT_TRUE(Each->GetMesh()->GetComponentLocation().Equals(Each->GetActorLocation() - FVector(0, 0, 88), 1.0));
	}
}

TEST_F(Ragdolls, GetUpOnlyAliveAndAfterLyingStill)
{
	FTestWorld& World = Open();
	ADummy* const Lying = SpawnDummy(World);
	ADummy* const Reminded = SpawnDummy(World, FVector(0, 1000, 0));
	// In the 5.7 seconds until the check a free fall covers about 16,000 units, so from 20,000 he
	// is still in the air and has never lain still.
	ADummy* const Falling = SpawnDummy(World, FVector(0, 2000, 20000));
	ADummy* const Dead = SpawnDummy(World, FVector(0, 3000, 0));
	// Keeps the corpse from being removed before the last checks.
	SetValue(Dead, TEXT("mDeathRemoveCheckTime"), 100.f);
	Hurt(Dead, 100.f);
	for (ADummy* Each : { Lying, Reminded, Falling, Dead })
	{
		Each->RagdollCharacter(true);
	}

	Advance(2.9);
	EXPECT_TRUE(Lying->IsRagdolled());
	// Calling this on a body that is already limp starts its wait anew. At the next check Lying
	// has had 5.7 seconds, but Reminded only 2.8 since this call, less than the 2.9 after which
	// Lying was still down.
	Reminded->RagdollCharacter(true);
	Advance(2.8);
	EXPECT_FALSE(Lying->IsRagdolled());
	EXPECT_TRUE(Reminded->IsRagdolled());
	EXPECT_TRUE(Falling->IsRagdolled());

	// A character that gets up carries on with the ragdoll's momentum.
	Falling->GetMesh()->SetPhysicsLinearVelocity(FVector(2000, 0, 0));
	Falling->RagdollCharacter(false);
	Tick();
	EXPECT_GT(Falling->GetVelocity().X, 1000.0);

	Advance(10.0);
	EXPECT_FALSE(Reminded->IsRagdolled());
	EXPECT_TRUE(Dead->IsRagdolled());
	// A corpse has to come to rest, not to twitch on for as long as it lies there.
	EXPECT_FALSE(Dead->GetMesh()->RigidBodyIsAwake());
	EXPECT_LT(Dead->GetPelvis().Z, 50.0);

	FLogLines Log;
	// Without a mesh there are no bodies to simulate, so the request is refused with a message and
	// the character stays as he is.
	Lying->GetMesh()->SetSkeletalMesh(nullptr);
	Lying->RagdollCharacter(true);
	EXPECT_FALSE(Lying->IsRagdolled());
	EXPECT_TRUE(Log.Contains(TEXT("zero mesh bodies")));
}

TEST_F(Ragdolls, GetUpAlsoWhileSomebodyRunsToAndFroOverThem)
{
	FTestWorld& World = Open();
	ADummy* const Lying = SpawnDummy(World);
	ADummy* const Runner = SpawnDummy(World, FVector(-150, 0, 0));
	Lying->RagdollCharacter(true);
	double Direction = 1.0;
	int32 NumPasses = 0;
	for (double Time = 0.0; Time < 6.0 && Lying->IsRagdolled(); Time += DefaultStep)
	{
		const double Way = Runner->GetActorLocation().X - Site.X;
		// Multiplying by the direction covers both ends: running back with -1, a position of -151
		// gives 151 and turns him round.
		if (Way * Direction > 150.0)
		{
			Direction = -Direction;
			++NumPasses;
		}
		Runner->AddMovementInput(FVector(Direction, 0, 0));
		Tick();
	}
	// Makes sure that the runner really crossed the body more than once; otherwise getting up
	// would prove nothing.
	EXPECT_GT(NumPasses, 1);
	EXPECT_FALSE(Lying->IsRagdolled());
}

TEST_F(Ragdolls, GetUpAtOnceWhenOnlyTheirHeadIsInsideOfANewBuilding)
{
	FTestWorld& World = Open();
	ADummy* const Dummy = SpawnDummy(World);
	Dummy->RagdollCharacter(true);
	// Too short a time for getting up by himself, so only the building can be the cause below.
	Advance(1.5);
	ASSERT_TRUE(Dummy->IsRagdolled());
	const double Height = Dummy->GetActorLocation().Z;
	const FVector Head = Dummy->GetMesh()->GetBoneLocation(TEXT("Head"));
	const FVector Upwards = (Head - Dummy->GetPelvis()).GetSafeNormal2D();
	// The box reaches 100 from its centre, which is 85 beyond the head. Its near face is thus 15
	// before the head, towards the pelvis, and the rotation sets that face square to the body.
	SpawnBlock(World, Head + Upwards * 85.0 - Site, FVector(2.0), Upwards.Rotation());
	// One frame has to be enough; the usual wait for lying still doesn't apply.
	Tick();
	EXPECT_FALSE(Dummy->IsRagdolled());
	EXPECT_NEAR(Dummy->GetActorLocation().Z, Height, 5.0) << "Higher up, he would get up through a low ceiling.";
}

TEST_F(Ragdolls, GetUpBesideAPawnButNotBehindAWallNorBeyondAnEdge)
{
	constexpr double Top = 1000.0;
	FTestWorld& World = Open();
	for (const bool bIsCatwalk : { false, true })
	{
		SCOPED_TRACE(bIsCatwalk ? "on a catwalk" : "in a closet");
		// The closet stands on a wide floor, while the catwalk is only 160 wide and ends 80 to
		// either side.
		TArray<AActor*> Actors = { SpawnBlock(World, FVector(0, 0, Top - 50), FVector(20, bIsCatwalk ? 1.6 : 20, 1))->GetOwner() };
		ADummy* const Dummy = SpawnDummy(World, FVector(0, 0, Top));
		Dummy->RagdollCharacter(true);
		Advance(1.5);
		ASSERT_TRUE(Dummy->IsRagdolled());
		// The body may have slid along X, so the walls are built around where it lies now. Y stays
		// at the middle of the floor.
		const FVector Middle(Dummy->GetPelvis().X - Site.X, 0, Top);
		for (const double Side : { -1.0, 1.0 })
		{
			// The inner faces are 115 from the middle along X, and those of the closet's side
			// walls below are 60 from it along Y. With the bystander in the middle, room is left
			// only along X.
			Actors.Add(SpawnBlock(World, Middle + FVector(Side * 125, 0, 150), FVector(0.2, 1.4, 3))->GetOwner());
			if (!bIsCatwalk)
			{
				Actors.Add(SpawnBlock(World, Middle + FVector(0, Side * 70, 150), FVector(2.7, 0.2, 3))->GetOwner());
			}
		}
		ADummy* const Bystander = SpawnDummy(World, Middle);
		Actors.Append({ Dummy, Bystander });
		ASSERT_TRUE(AdvanceUntil([&] { return !Dummy->IsRagdolled(); }, 10.0));
		Advance(1.0);
		EXPECT_GT(Dummy->GetActorLocation().Z, Top);
		// Falling off the catwalk would break the check of the height, and getting up behind a
		// side wall or far out would break one of these.
		EXPECT_LT(FMath::Abs(Dummy->GetActorLocation().Y - Site.Y), 115.0);
		EXPECT_GT(FVector::Dist(Dummy->GetActorLocation(), Bystander->GetActorLocation()), 67.0);
		// The next round builds at the same place and needs it empty.
		for (AActor* const Actor : Actors)
		{
			Actor->Destroy();
		}
	}
}

TEST_F(Ragdolls, APlayersBodyGoesLimpForItsOwnerAndALateJoinerAndReturnsToItsCapsule)
{
	FTestWorld& Server = Open();
	FTestWorld& Owner = OpenClient(Server, TEXT("?Name=Ada"));
	Advance(1.0);
	// Found before Ben joins, while Ada's is the only player character on the server.
	AKRCharacterPlayer* const Player = FindActor<AKRCharacterPlayer>(Server);
	SetValue(Player, TEXT("mTimeToGetUpFromRagdoll"), 100.f);
	Player->SetActorLocation(FVector(1000, 0, 100));
	Advance(1.0);
	Player->RagdollCharacter(true);
	Advance(3.0);
	// This client joins three seconds after the fall, so it can't have seen the change and must
	// learn of the ragdoll from the present state.
	FTestWorld& Late = OpenClient(Server, TEXT("?Name=Ben"));
	Advance(3.0);

	TArray<AKRCharacterPlayer*> Copies;
	for (FTestWorld* World : { &Server, &Owner, &Late })
	{
		for (TActorIterator<AKRCharacterPlayer> It(*World); It; ++It)
		{
			// The worlds also hold Ben's character, which stands; only Ada's copies are limp, one
			// in each world.
			if (It->IsRagdolled())
			{
				Copies.Add(*It);
				EXPECT_LT(FVector::Dist(It->GetMesh3P()->GetBoneLocation(TEXT("Pelvis")), Player->GetMesh3P()->GetBoneLocation(TEXT("Pelvis"))), 60.0);
			}
		}
	}
	ASSERT_EQ(Copies.Num(), 3);

	Player->RagdollCharacter(false);
	Advance(2.0);
	for (const AKRCharacterPlayer* Copy : Copies)
	{
		EXPECT_TRUE(Copy->GetMesh3P()->GetComponentLocation().Equals(Player->GetActorLocation() - FVector(0, 0, 96), 5.0));
		EXPECT_TRUE(Copy->GetCharacterMovement()->IsMovingOnGround());
	}
}

TEST_F(Ragdolls, LieOnAFloorAlsoForAPlayerWhoHearsOfTheFloorLater)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	const auto SpawnFloor = [](UWorld* World) { SpawnBlock(World, FVector(0, 0, 640), FVector(8, 8, 0.2)); };
	// For now only the server has the floor, with its top at 650, so the client's copy has nothing
	// to lie on.
	SpawnFloor(Server);
	ADummy* const Dummy = SpawnDummy(Server, FVector(0, 0, 650));
	SetValue(Dummy, TEXT("mTimeToGetUpFromRagdoll"), 100.f);
	Dummy->RagdollCharacter(true);
	Advance(3.0);
	const ADummy* const Seen = FindActor<ADummy>(Client);
	// The underside is at 630. The test waits until the client's copy has sunk below it, because
	// the floor then appears above the body, and the copy has to be brought back up to the
	// server's.
	ASSERT_TRUE(AdvanceUntil([&] { return Seen->GetPelvis().Z < 610.0; }, 1.0));
	SpawnFloor(Client);
	Advance(3.0);
	EXPECT_GT(Dummy->GetPelvis().Z, 650.0);
	EXPECT_LT(FVector::Dist(Seen->GetPelvis(), Dummy->GetPelvis()), 30.0);
}

TEST_F(Ragdolls, ADeadlyFallLeavesALimpBodyOnTheFloorThatDropsWhenTheFloorIsDismantled)
{
	FTestWorld& World = Open();
	TArray<FLightweightBuildableInstanceRef> Floor; // The body bounces, so it needs more than one slab.
	for (int32 Index = 0; Index < 9; ++Index)
	{
		// Lays three by three slabs, 800 apart, around the site. Index 5, for example, gives 800
		// in X and 0 in Y.
		Floor.Add(BuildLightweight(World, TEXT("Slab"), Site + FVector((Index % 3 - 1) * 800, (Index / 3 - 1) * 800, 1000)));
	}
	ADummy* const Dummy = SpawnDummy(World, FVector(0, 0, 9000));
	Dummy->bGoesLimpWhenDead = true;
	SetValue(Dummy, TEXT("mDeathRemoveCheckTime"), 100.f);
	SetValue(Dummy, TEXT("mFallDamageDamageType"), TSubclassOf<UKRDamageType>(UKRDamageType::StaticClass()));
	Dummy->SetFallDamageOverride(LoadObject<UCurveFloat>(nullptr, TEXT("/Game/Character/Curves.Curve_FallDamage")));

	ASSERT_TRUE(AdvanceUntil([&] { return Dummy->IsRagdolled(); }, 10.0));
	// The body must be asleep first. A sleeping body doesn't notice by itself that its support is
	// gone, so the drop below shows that dismantling wakes it.
	ASSERT_TRUE(AdvanceUntil([&] { return !Dummy->GetMesh()->RigidBodyIsAwake(); }, 20.0));
	EXPECT_EQ(Dummy->GetCharacterMovement()->MovementMode, MOVE_None);
	EXPECT_GT(Dummy->GetPelvis().Z, 1000.0);

	for (const FLightweightBuildableInstanceRef& Slab : Floor)
	{
		// The slabs are instances without an actor of their own; a temporary one is spawned to
		// receive the call.
		IKRDismantleInterface::Execute_Dismantle(Slab.SpawnTemporaryBuildable());
	}
	Advance(6.0);
	EXPECT_NEAR(Dummy->GetPelvis().Z, 30.0, 30.0);
}

TEST_F(Ragdolls, SwimOnlyAfterGettingUpAndAreRemovedWhenTheyFallOutOfTheWorld)
{
	FTestWorld& World = Open();
	Spawn(World, AKRWaterVolume::StaticClass(), FTransform(FQuat::Identity, Site, FVector(5.0)));
	ADummy* const Diver = SpawnDummy(World, FVector(0, 0, 1000));
	// The movement component swims only if its agent is allowed to.
	Diver->GetCharacterMovement()->NavAgentProps.bCanSwim = true;
	SetValue(Diver, TEXT("mTimeToGetUpFromRagdoll"), 100.f);
	// He starts below the ground and falls 2000 units to the kill height, which takes about two
	// seconds. The weak pointer shows that the actor is gone without keeping it.
	const TWeakObjectPtr<ADummy> Lost = SpawnDummy(World, FVector(2000, 0, -3000));
	World->GetWorldSettings()->KillZ = -5000.f;
	Diver->RagdollCharacter(true);
	Lost->RagdollCharacter(true);

	Advance(5.0);
	// Water must not switch the movement on while the body is simulated; swimming starts when he
	// has got up.
	EXPECT_EQ(Diver->GetCharacterMovement()->MovementMode, MOVE_None);
	EXPECT_FALSE(Lost.IsValid());

	Diver->RagdollCharacter(false);
	Advance(0.2);
	EXPECT_TRUE(Diver->GetCharacterMovement()->IsSwimming());
}

class Footsteps : public FDamageFixture
{
public:
	Footsteps()
	{
		Handle = UAISense_Hearing::OnNoiseReported.AddLambda(
			[this](const FAINoiseEvent& Noise)
			{
				// Noises are for the AI, so they may come only from the side with authority, also
				// when a client is in the same process.
				EXPECT_TRUE(Noise.Instigator->HasAuthority());
				++Noises.FindOrAdd(Noise.Tag.ToString());
			});
	}
	// The delegate is global and outlives the fixture, while the lambda holds a pointer to it.
	virtual ~Footsteps() override { UAISense_Hearing::OnNoiseReported.Remove(Handle); }

	static TArray<UAkComponent*> GetSounds(UWorld* World)
	{
		TArray<UAkComponent*> Sounds;
		World->GetWorldSettings()->GetComponents(Sounds);
		return Sounds;
	}

	TMap<FString, int32> Noises;
	FDelegateHandle Handle;
};

TEST_F(Footsteps, ADedicatedServerHearsAWalkAndALandingButNotASneak)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = OpenClient(Server);
	Advance(2.0);
	ACharacter* const Walker = Client.GetPlayer()->GetCharacter();
	const auto Walk = [&](double Seconds)
	{
		Noises.Reset();
		// The condition never holds, so this runs for the whole time and serves to give input at
		// each check.
		AdvanceUntil(
			[&]
			{
				Walker->AddMovementInput(FVector::ForwardVector);
				return false;
			},
			Seconds);
	};

	Walk(4.0);
	EXPECT_NEAR(Noises.FindRef(TEXT("Noise_Step_C")), 9, 1);
	// A dedicated server reports the noise of a step without creating its sound.
	EXPECT_TRUE(GetSounds(Server).IsEmpty());
	EXPECT_FALSE(GetSounds(Client).IsEmpty());

	Advance(2.0);
	Noises.Reset();
	Walker->Jump();
	Advance(3.0);
	EXPECT_EQ(Noises.FindRef(TEXT("Noise_Landing_C")), 1);
	EXPECT_TRUE(GetSounds(Client).IsEmpty()) << "Sounds that have ended destroy themselves.";

	Walker->Crouch();
	// Lets the server learn of the crouching before the first step.
	Advance(0.5);
	Walk(3.0);
	EXPECT_TRUE(Noises.IsEmpty());
}

TEST_F(Footsteps, TheSoundFollowsTheGroundAndTheNoiseNeedsASoundAndALandingNoise)
{
	AKRCharacterPlayer* const Player = OpenWithPlayer();
	UWorld* const World = Player->GetWorld();
	const auto Step = [&](const TCHAR* Surface, float WaterDepth)
	{
		Player->PlayFootstepEffect(0, true);
		// The newest component is the last one, so each call reads the sound of its own step.
		const UAkComponent* const Sound = GetSounds(World).Last();
		EXPECT_EQ(Sound->GetNamedSwitches().FindRef(TEXT("Footstep_Surface")), FName(Surface));
		EXPECT_NEAR(Sound->GetParameters().FindRef(TEXT("RTPC_WaterDepth")), WaterDepth, 0.01f);
	};
	Noises.Reset();
	Step(TEXT("Surface_Default"), -1.f);

	UPhysicalMaterial* const Metal = NewObject<UPhysicalMaterial>(World);
	Metal->SurfaceType = SurfaceType1;
	// The plate rises only 1 above the ground, enough to be the first thing under the feet. Its
	// material then decides the sound.
	SpawnBlock(World, FVector::ZeroVector, FVector(2, 2, 0.02))->SetPhysMaterialOverride(Metal);
	Step(TEXT("Surface_Metal"), -1.f);

	Spawn(World, AKRWaterVolume::StaticClass(), FTransform(Site + FVector(0, 0, -69)));
	// Water goes before the metal below it. The plate's top is at 1, so a depth of 30 means a
	// surface at 31. Dry ground reports -1.
	Step(TEXT("Surface_Water"), 30.f);
	EXPECT_EQ(Noises.FindRef(TEXT("Noise_Step_C")), 3);

	FLogLines Log;
	Noises.Reset();
	Player->PlayFootstepEffect(2, true);
	EXPECT_TRUE(Log.Contains(TEXT("PlayFootstepEffect( 2 ) ignored, no feet name")));
	// One reason for silence after the other: a foot without a name, a step without sound, and
	// then no noise class. The noises are checked once for all of them.
	Player->PlayFootstepEffect(0, false);
	SetValue(Player, TEXT("mFootstepLandingNoiseClass"), TSubclassOf<UKRNoise>());
	Player->PlayFootstepEffect(0, true);
	EXPECT_TRUE(Noises.IsEmpty());
}

TEST_F(Footsteps, OnlySandTakesDustAndMirroredFootprints)
{
	AKRCharacterPlayer* const Player = OpenWithPlayer();
	UWorld* const World = Player->GetWorld();
	// A reference to the pool, so the checks below see the decals that are added later.
	const auto& Footprints = AKRProximitySubsystem::GetProximitySubsystem(World)->mPooledDecals;
	Player->PlayFootstepEffect(0, false);
	EXPECT_TRUE(Footprints.IsEmpty());
	EXPECT_FALSE(World->GetWorldSettings()->FindComponentByClass<UParticleSystemComponent>());

	UPhysicalMaterial* const Sand = NewObject<UPhysicalMaterial>(World);
	Sand->SurfaceType = SurfaceType2;
	SpawnBlock(World, FVector::ZeroVector, FVector(2, 2, 0.02))->SetPhysMaterialOverride(Sand);
	Player->PlayFootstepEffect(0, false);
	Player->PlayFootstepEffect(1, false);
	ASSERT_EQ(Footprints.Num(), 2);
	// The negated size mirrors the same print for the other foot.
	EXPECT_EQ(Footprints[0]->DecalSize, -Footprints[1]->DecalSize);
	EXPECT_TRUE(World->GetWorldSettings()->FindComponentByClass<UParticleSystemComponent>());
}

TEST_F(Footsteps, WaterTakesTheEffectOfTheDeepestEntryThatItExceeds)
{
	const ADummy* const Dummy = SpawnDummy(Open());
	TArray<FFootstepEffectWater> Effects;
	for (const float MinDepth : { 5.f, 30.f, 80.f })
	{
		// The number of decals tells the entries apart.
		FFootstepEffectWater& Entry = Effects.AddDefaulted_GetRef();
		Entry.MinWaterDepth = MinDepth;
		// The entries get one, two and three decals, in the order of their depths.
		Entry.Effect.GroundDecals.SetNum(Effects.Num());
	}
	// The depth must exceed the minimum, not just reach it: 5 finds nothing and 6 the first entry,
	// 30 still the first and 31 the second. If nothing fits, the result is false and the effect
	// stays empty.
	for (const auto& [Depth, Entry] : { std::pair(-1.f, 0), { 5.f, 0 }, { 6.f, 1 }, { 30.f, 1 }, { 31.f, 2 }, { 500.f, 3 } })
	{
		FFootstepEffect Effect;
		EXPECT_EQ(Dummy->GetWaterFootstepEffect(Effects, Depth, Effect), Entry > 0) << Depth;
		EXPECT_EQ(Effect.GroundDecals.Num(), Entry) << Depth;
	}
}
