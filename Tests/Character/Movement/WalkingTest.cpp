/*
 * Runs a player character through simulated worlds and checks where it ends up, how fast it moves
 * and which movement mode it is in. A typical test opens the course, puts the character somewhere
 * with Place, drives it with Push or lets time pass with Advance, and then reads Feet and
 * Movement. These helpers work on the shared Walker, so a test that joins its own riders points
 * Walker at one of them first. Lengths are centimetres and times are seconds. Many expected
 * numbers follow from a walking speed of 500, a jump speed of 500 and a gravity of 980.
 */
#include "AkAudioDevice.h"
#include "AkAudioEvent.h"
#include "Belts.h"
#include "Components/CapsuleComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Equipment/KRParachute.h"
#include "Equipment/KRParachuteSettings.h"
#include "FindActor.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Lightweights.h"
#include "MovementTypes.h"
#include "Perception/AISense_Hearing.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "SetValue.h"
#include "Walkers.h"
#include "SeedOf.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(MovementTypes)

class Walking : public FWalkerFixture
{
public:
	const FVector Forward = FVector::ForwardVector;

	/** Spawns a piece of equipment and shows it in a slot. */
	template<class T> T* Wear(EEquipmentSlot Slot, UClass* Class = T::StaticClass())
	{
		T* const Equipment = CastChecked<T>(Walker->SpawnEquipment(Class, Walker));
		// The slot has to hold the equipment before the test moves the character, because swimming
		// and the parachute act on what is worn.
		Walker->GetEquipmentSlot(Slot)->SetOverrideEquipment(Equipment);
		return Equipment;
	}

	// A block is 100 cm wide at scale 1 with its origin in the middle. A scale of (4, 4, 1) at
	// height 500 therefore gives a platform 400 cm square whose top is at 550.
	AActor* SpawnBlock(const FTransform& Transform) { return Walker->GetWorld()->SpawnActor<AActor>(LoadContentClass(TEXT("/Tests/Block")), Transform); }

	// Crouching turns into a slide only out of a sprint, so 0.7 s of running comes first. The last
	// 0.1 s lets the movement code act on the crouch request while input continues.
	void StartSlide()
	{
		Sprint(true);
		Push(Forward, 0.7);
		Walker->Crouch();
		Push(Forward, 0.1);
	}
};

TEST_F(Walking, StepsAndGentleSlopesAreClimbedAndNothingElseIs)
{
	OpenCourse();
	const struct
	{
		double Lane, MinX, MaxX, MinZ, MaxZ;
	} Cases[] = {
		{ 0, 1900, 2000, 0, 3 },
		{ StepsLane, 1850, 2000, 120, 123 },
		{ HighStepLane, 960, 963, 0, 3 },
		{ GentleSlopeLane, 1900, 2000, 325, 370 },
		{ SteepSlopeLane, 950, 1000, 0, 5 },
		{ CeilingLane, 960, 963, 0, 3 },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(Case.Lane);
		Place(Walker, FVector(500, Case.Lane, 0));
		Push(Forward, 3.0);
		EXPECT_TRUE(Movement->IsMovingOnGround());
		// EXPECT_NEAR takes a centre and a tolerance, so the range is converted: 1900 to 2000
		// becomes 1950 within 50. A narrow range such as 960 to 963 means that an obstacle stopped
		// the character, since 3 s of free walking from 500 lead to nearly 2000.
		EXPECT_NEAR(Feet().X, (Case.MinX + Case.MaxX) / 2, (Case.MaxX - Case.MinX) / 2);
		EXPECT_NEAR(Feet().Z, (Case.MinZ + Case.MaxZ) / 2, (Case.MaxZ - Case.MinZ) / 2);
	}

	// Jumping at the steep slope gains no lasting height.
	Place(Walker, FVector(800, SteepSlopeLane, 0));
	// The limit is checked after each of the 20 jumps, so small gains that add up from one jump to
	// the next would exceed it.
	for (int32 Jump = 0; Jump < 20; ++Jump)
	{
		Walker->Jump();
		Push(Forward, 0.3);
		EXPECT_LT(Feet().Z, 140);
	}
}

TEST_F(Walking, LandedRunsOnceWithTheSpeedOfTheImpactAlsoOnAFoundation)
{
	FTestWorld& World = OpenCourse();
	BuildLightweight(World, TEXT("Slab"), FVector(-3000, 0, 1000));
	ULandingRecorder* const Recorder = NewObject<ULandingRecorder>(Walker);
	Walker->LandedDelegate.AddDynamic(Recorder, &ULandingRecorder::OnLanded);

	Place(Walker, FVector(-3000, 0, 2000));
	Advance(3.0);
	// This has to be an ASSERT, because the next lines read element 0, which doesn't exist if no
	// landing was recorded.
	ASSERT_EQ(Recorder->Speeds.Num(), 1);
	// A character that fell through the slab would also land once within 3 s, on the ground below.
	// Only the height tells the two apart.
	EXPECT_GT(Feet().Z, 900);
	// Impact speed is the root of 2 * g * drop. For feet that stop at 1000 it is the root of 2 *
	// 980 * 1004, about 1403, and negative because the character moves down.
	EXPECT_NEAR(Recorder->Speeds[0], -FMath::Sqrt(2 * 980 * (2004 - Feet().Z)), 10);
	EXPECT_TRUE(Movement->IsMovingOnGround());
}

TEST_F(Walking, RandomInputOnRoughGroundNeverPutsTheCapsuleInsideOrBelowIt)
{
	FTestWorld& World = OpenCourse();
	// Terrain, turns, actions and frame times all draw from this one stream. An added or removed
	// draw changes everything that follows it, so a failing run can only be repeated with the same
	// sequence of calls.
	FRandomStream Random(SeedOf(7));
	const FVector Centre(-10000, -10000, 0);
	for (int32 Index = 0; Index < 250; ++Index)
	{
		const FVector Location = Centre + FVector(Random.FRandRange(-2000.0, 2000.0), Random.FRandRange(-2000.0, 2000.0), Random.FRandRange(-80.0, 40.0));
		const FRotator Rotation(Random.FRandRange(-50.0, 50.0), Random.FRandRange(0.0, 360.0), Random.FRandRange(-50.0, 50.0));
		SpawnBlock(FTransform(Rotation, Location, FVector(Random.FRandRange(0.5, 5.0), Random.FRandRange(0.5, 5.0), Random.FRandRange(0.3, 2.0))));
	}
	Place(Walker, Centre + FVector(0, 0, 600));

	double Travelled = 0;
	for (int32 Turn = 0; Turn < 400; ++Turn)
	{
		// The blocks lie within 2000 of the centre on each axis. Past 1800 the heading is drawn
		// from the half circle that faces the centre, which keeps the character on the rough
		// ground.
		const bool bHasStrayed = FVector::Dist2D(Feet(), Centre) > 1800;
		const double Yaw = bHasStrayed ? (Centre - Feet()).Rotation().Yaw + Random.FRandRange(-90.0, 90.0) : Random.FRandRange(0.0, 360.0);
		Look(Yaw);
		Sprint(Random.FRand() < 0.6f);
		for (int32 Frame = 0; Frame < 15; ++Frame)
		{
			const float Choice = Random.FRand();
			// Per frame this gives a 3% chance to jump, 3% to crouch and 8% to stand up. The final
			// void() is there because both branches of a conditional need the same type.
			Choice < 0.03f ? Walker->Jump() : Choice < 0.06f ? Walker->Crouch() : Choice < 0.14f ? Walker->UnCrouch() : void();
			const FVector Before = Feet();
			Walker->AddMovementInput(FRotator(0, Yaw, 0).Vector());
			Tick(Random.FRandRange(0.005f, 0.08f));
			Travelled += FVector::Dist2D(Before, Feet());

			ASSERT_GT(Feet().Z, -0.5) << Turn;
			// The capsule is shrunk by 0.5 so that mere contact doesn't count as an overlap, and
			// the walker himself is ignored. ASSERT ends the test at the first bad frame, as later
			// ones would only repeat the failure.
			ASSERT_FALSE(World->OverlapBlockingTestByChannel(Walker->GetActorLocation(), FQuat::Identity, ECC_Pawn,
				Walker->GetCapsuleComponent()->GetCollisionShape(-0.5f), FCollisionQueryParams(NAME_None, false, Walker)))
				<< Turn;
		}
	}
	// Without this, a character wedged in one spot would pass the checks above. The 6000 frames
	// last about 255 s on average, so 40000 needs a mean of only some 157 cm/s.
	EXPECT_GT(Travelled, 40000) << "The character got stuck.";
}

TEST_F(Walking, BetweenThreeSteepSlopesACharacterStandsInAPitButNotAtTheHeadOfAGully)
{
	OpenCourse();
	const FVector Pit(-10000, -10000, 400), Gully(-13000, -10000, 400);
	const struct
	{
		FVector Bottom;
		double Pitch, Yaw;
	} Slopes[] = { { Pit, 75, 0 }, { Pit, 75, 120 }, { Pit, 75, 240 }, { Gully, 85, 90 }, { Gully, 70, 160 }, { Gully, 60, 185 } };
	for (const auto& [Bottom, Pitch, Yaw] : Slopes)
	{
		const FRotator Slope(Pitch, Yaw, 0);
		// The slab is 20 cm thick, so moving it 10 cm along its own down axis makes the upper
		// face, not the middle, pass through Bottom.
		SpawnBlock(FTransform(Slope, Bottom + Slope.RotateVector(FVector(0, 0, -10)), FVector(10, 10, 0.2)));
	}

	Place(Walker, Pit + FVector(20, 10, 300));
	Advance(2.0);
	EXPECT_TRUE(Movement->IsMovingOnGround());
	const double Before = Feet().Z;
	Walker->Jump();
	Advance(0.3);
	// From a real stand, 0.3 s of a 500 cm/s jump gain about 500 * 0.3 - 490 * 0.09 = 106 cm.
	EXPECT_GT(Feet().Z, Before + 50);

	Place(Walker, Gully + FVector(0, 20, 400));
	Advance(3.0);
	EXPECT_LT(Feet().Z, 100);
}

TEST_F(Walking, ARiderWhomABridgeHoldsBesideAnotherOneDoesNotStayInsideHim)
{
	FTestWorld& World = OpenWorld(CourseMap);
	ACharacter* const Riders[] = { World.Join(TEXT("?Name=Ada"))->GetCharacter(), World.Join(TEXT("?Name=Bob"))->GetCharacter() };
	Walker = CastChecked<AKRCharacterPlayer>(Riders[0]);
	const FVector Roof(-10000, -10000, 550);
	AActor* const Wagon = SpawnBlock(FTransform(FRotator::ZeroRotator, Roof - FVector(0, 0, 50), FVector(8, 3, 1)));
	// The bridge's underside is 170 - 50 = 120 above the roof. The wagon passes beneath it, but a
	// standing rider, 192 tall, is held.
	SpawnBlock(FTransform(FRotator::ZeroRotator, Roof + FVector(1000, 0, 170), FVector(1, 8, 1)));
	Place(Riders[0], Roof);
	Place(Riders[1], Roof + FVector(45, 65, 0));
	for (int32 Frame = 0; Frame < 15; ++Frame)
	{
		// The wagon moves before the tick, so the riders have to catch up with 110 cm in one step,
		// which is more than the distance between them.
		Wagon->AddActorWorldOffset(FVector(110, 0, 0));
		Tick();
		EXPECT_GT(FVector::Dist(Riders[0]->GetActorLocation(), Riders[1]->GetActorLocation()), 2.0 * Walker->GetSimpleCollisionRadius() - 1.0) << Frame;
	}
}

TEST_F(Walking, ARiderWhomABridgeHoldsMakesNoRoomForTheOneBehindHim)
{
	FTestWorld& World = OpenWorld(CourseMap);
	ACharacter* const Riders[] = { World.Join(TEXT("?Name=Ada"))->GetCharacter(), World.Join(TEXT("?Name=Bob"))->GetCharacter() };
	Walker = CastChecked<AKRCharacterPlayer>(Riders[0]);
	const double Distance = 2.0 * Walker->GetSimpleCollisionRadius();
	const FVector Roof(-10000, -10000, 550);
	AActor* const Wagon = SpawnBlock(FTransform(FRotator::ZeroRotator, Roof - FVector(0, 0, 50), FVector(8, 3, 1)));
	SpawnBlock(FTransform(FRotator::ZeroRotator, Roof + FVector(150, 0, 170), FVector(1, 8, 1)));
	Place(Riders[0], Roof);
	Place(Riders[1], Roof - FVector(Distance + 0.2, 0, 0));
	for (int32 Frame = 0; Frame < 10; ++Frame)
	{
		// The first rider follows the wagon to the bridge and a little back, while the second one still has the whole way to go.
		Wagon->AddActorWorldOffset(FVector(40, 0, 0));
		// Carries the first rider along ahead of the tick, so that the two riders see different
		// wagon movements. In frame 5 he follows +40 and later -10, while the second rider gets
		// the net 30 at once.
		Riders[0]->GetCharacterMovement()->UpdateBasedMovement(0.f);
		Wagon->AddActorWorldOffset(FVector(-2 * Frame, 0, 0));
		Tick();
		EXPECT_GT(FVector::Dist2D(Riders[0]->GetActorLocation(), Riders[1]->GetActorLocation()), Distance - 1.0) << Frame;
	}
}

TEST_F(Walking, RidersWhoStandCloseTogetherKeepTheirPlacesOnATurningBase)
{
	constexpr int32 NumRiders = 7;
	FTestWorld& World = OpenWorld(CourseMap);
	TArray<ACharacter*> Riders;
	while (Riders.Num() < NumRiders)
	{
		Riders.Add(World.Join()->GetCharacter());
	}
	Walker = CastChecked<AKRCharacterPlayer>(Riders[0]);
	const FVector Roof(-10000, -10000, 550);
	// Leaves a gap of only 0.05 between the capsules, so even a tiny error in the order of moves
	// makes one rider block another.
	const double Distance = 2.0 * Walker->GetSimpleCollisionRadius() + 0.05;
	for (int32 Middle = 0; Middle < NumRiders; ++Middle) // The riders move in the same order each time, but another one has no room.
	{
		AActor* const Wagon = SpawnBlock(FTransform(FRotator::ZeroRotator, Roof - FVector(0, 0, 50), FVector(10, 5, 1)));
		for (int32 Index = 0; Index < NumRiders; ++Index)
		{
			// Six neighbours at 60 degree steps form a hexagon, in which adjacent neighbours are
			// also just Distance apart. Nobody in the ring has spare room either.
			const FVector Side = FRotator(0, 60 * Index, 0).Vector() * Distance;
			// The modulo changes who stands in the middle: with Middle 3, Index 5 is rider 1. The
			// 100 cm offset keeps the middle rider off the wagon's pivot, so he is swung around
			// too.
			Place(Riders[(Middle + Index) % NumRiders], Roof + FVector(100, 0, 0) + (Index > 0 ? Side : FVector::ZeroVector));
		}
		Advance(0.3);
		for (int32 Frame = 0; Frame < 120; ++Frame)
		{
			Wagon->AddActorWorldOffset(FVector(5, 0, 0));
			// 120 frames of 3 degrees make one full turn, during which the wagon also travels 600
			// cm.
			Wagon->AddActorLocalRotation(FRotator(0, 3, 0));
			Tick();
		}
		for (int32 Index = 1; Index < NumRiders; ++Index)
		{
			const ACharacter* const Neighbour = Riders[(Middle + Index) % NumRiders];
			EXPECT_NEAR(FVector::Dist(Neighbour->GetActorLocation(), Riders[Middle]->GetActorLocation()), Distance, 0.5) << Middle;
		}
		// The wagon is 1000 long and has moved 600, so it would overlap the one that the next
		// round spawns.
		Wagon->Destroy();
	}
}

TEST_F(Walking, ACharacterRidesAMovingBaseAndFallsWhenItGoes)
{
	OpenCourse();
	AActor* const Platform = SpawnBlock(FTransform(FRotator::ZeroRotator, FVector(-3000, 0, 500), FVector(4, 4, 1)));
	Place(Walker, FVector(-3000, 0, 550));
	for (int32 Frame = 0; Frame < 60; ++Frame)
	{
		Platform->AddActorWorldOffset(FVector(10, 0, 5));
		Tick();
	}
	// 60 frames carry the platform 600 forward and 300 up, so the feet go from -3000 to -2400 and
	// from 550 to 850. A walking character hovers about 2 cm over its floor, hence 852.
	EXPECT_TRUE(Feet().Equals(FVector(-2400, 0, 852), 1.0)) << Feet().X << " " << Feet().Z;
	Platform->Destroy();
	Advance(2.0);
	EXPECT_LT(Feet().Z, 3);
}

TEST_F(Walking, SprintingNeedsTheViewAheadAndAToggledSprintEndsAtAStop)
{
	OpenCourse();
	// Naming std::pair in the first element fixes the type for the plain braces after it. The
	// sprint speed is 900 and the walking speed 500, so the limit for the angle lies between 35
	// and 50 degrees.
	for (const auto& [InputYaw, Speed] : { std::pair(0.0, 900.0), { 35.0, 900.0 }, { 50.0, 500.0 }, { 180.0, 500.0 } })
	{
		Place(Walker, FVector(-5000, -5000, 0));
		Sprint(true);
		Push(FRotator(0, InputYaw, 0).Vector(), 1.0);
		EXPECT_NEAR(Walker->GetVelocity().Size(), Speed, 1) << InputYaw;
	}
	Advance(1.0);
	EXPECT_TRUE(Movement->GetWantsToSprint());

	// After Sprint(true) the wish to sprint outlived a second of standing still. After this call
	// the same pause has to clear it.
	Movement->SetWantsToSprintAndHoldSprint(true, false, true);
	Push(Forward, 1.0);
	EXPECT_TRUE(Movement->GetIsSprinting());
	Advance(1.0);
	EXPECT_FALSE(Movement->GetWantsToSprint());
}

TEST_F(Walking, ASlideIsNoisyAndKeepsItsCapsuleUnderALowCeiling)
{
	OpenCourse();
	int32 NumNoises = 0;
	const FDelegateHandle Listener = UAISense_Hearing::OnNoiseReported.AddLambda(
		[&](const FAINoiseEvent& Noise) { NumNoises += Noise.Tag == TEXT("Noise_Slide_C"); });
	Place(Walker, FVector(200, CeilingLane, 0));
	StartSlide();
	EXPECT_TRUE(Walker->IsSliding());
	Advance(3.0);
	// The delegate is static and the lambda refers to the local NumNoises, so it must be removed
	// before the test returns. An ASSERT placed above this line could return early and leave it
	// bound.
	UAISense_Hearing::OnNoiseReported.Remove(Listener);
	EXPECT_NEAR(NumNoises, 7, 1);

	Walker->UnCrouch();
	Advance(0.5);
	EXPECT_FALSE(Walker->IsSliding());
	EXPECT_GT(Feet().X, 1500);
	// The request to stand ends the slide, but the ceiling keeps the half height at 40. It stays
	// pending and is met without another call once the character has walked into the open, where
	// the half height is 96.
	EXPECT_EQ(Walker->GetSimpleCollisionHalfHeight(), 40);
	Push(Forward, 4.0);
	EXPECT_EQ(Walker->GetSimpleCollisionHalfHeight(), 96);
	EXPECT_FALSE(Walker->IsUnslidePending());

	Place(Walker, FVector(1100, GentleSlopeLane, 45));
	StartSlide();
	EXPECT_FALSE(Walker->IsSliding()) << "Nobody slides uphill.";
}

TEST_F(Walking, APlayerStaysDownWhenOneSlideFollowsAnotherUnderALowCeiling)
{
	constexpr float Step = 0.01f;
	OpenCourse();
	Place(Walker, FVector(230, CeilingLane, 0));
	Sprint(true);
	Push(Forward, 1.0, Step);
	Walker->Crouch();
	Push(Forward, 0.4, Step);
	int32 NumPauses = 0;
	for (int32 Frame = 1; Frame < 150; ++Frame)
	{
		// Releases sprint for a single frame at 25, 50, 75 and 100, which interrupts the slide,
		// and holds it from then on.
		Sprint(Frame % 25 != 0 || Frame > 100); // The last slide leads into the open.
		// Advances one frame of 0.01 s, so that the checks below also catch a capsule or camera
		// that rises for just a moment between two slides.
		Push(Forward, Step, Step);
		NumPauses += Walker->IsUnslidePending();
		EXPECT_EQ(Walker->GetSimpleCollisionHalfHeight(), 40) << "frame " << Frame;
		EXPECT_LT(Walker->GetCameraComponentWorldLocation().Z, 60) << "frame " << Frame;
	}
	EXPECT_GT(NumPauses, 2);
	EXPECT_TRUE(Walker->IsSliding());
	EXPECT_GT(Feet().X, 2600);
}

TEST_F(Walking, ACrouchingPlayerPassesUnderTilesHoweverCloselyTheyFitHisHead)
{
	OpenCourse();
	constexpr double TileSize = 300;
	const FVector Site(-6000, -6000, 0);
	Movement->bWantsToCrouch = true;
	Advance(0.5);
	// Measured after the half second above, when the character has crouched; earlier it would give
	// the standing height.
	const double Height = 2 * Walker->GetSimpleCollisionHalfHeight();
	// The gaps lie on both sides of the 2 cm or so that a walking character hovers. Steps of 0.25
	// are exact in binary, so the loop does reach 3.0.
	for (double Gap = 1.0; Gap <= 3.0; Gap += 0.25)
	{
		TArray<AActor*> Tiles;
		Place(Walker, Site);
		for (int32 Tile = 0; Tile < 4; ++Tile)
		{
			const FVector Center = Site + FVector(TileSize * Tile, 0, Height + Gap + 50);
			Tiles.Add(Walker->GetWorld()->SpawnActor<AActor>(
				LoadClass<AActor>(nullptr, TEXT("/Tests/Block.Block_C")), FTransform(FQuat::Identity, Center, FVector(3, 10, 1))));
		}
		Push(Forward, 3.0);
		// The first tile is centred on the start, so seams lie at 150, 450 and 750. Getting past
		// 600 means that two of them were crossed.
		EXPECT_GT(Feet().X - Site.X, 2 * TileSize) << Gap;
		for (AActor* const Tile : Tiles)
		{
			Tile->Destroy();
		}
	}
}

TEST_F(Walking, WhoCrouchesUnderALowRoofIsStillThereInALoadedGame)
{
	const FVector Place(3000, 5000, 0);
	for (const bool bIsLimp : { false, true })
	{
		FTestWorld& World = Open();
		AKRCharacterPlayer* Player = CastChecked<AKRCharacterPlayer>(World.Join(TEXT("?Name=Ada"))->GetPawn());
		// The local variable Place hides the fixture's method of that name, hence the qualified
		// call.
		FWalkerFixture::Place(Player, Place);
		// He has to crouch before the slab is built over him, so that he never stands inside it.
		Player->GetCharacterMovement()->Crouch();
		BuildLightweight(World, TEXT("Slab"), Place + FVector(0, 0, 225));
		const FVector Location = Player->GetActorLocation();
		Player->RagdollCharacter(bIsLimp);
		Advance(bIsLimp ? 1.0 : 0.0);
		EXPECT_EQ(Player->IsRagdolled(), bIsLimp);

		FTestWorld& Loaded = Restart(World);
		// The restart replaces the world, so the old pointer must not be used again and the player
		// is looked up anew.
		Player = FindActor<AKRCharacterPlayer>(Loaded);
		EXPECT_NEAR(Player->GetActorLocation().Z, Location.Z, 5.0) << "He begins in the floor";
		Advance(1.0);
		EXPECT_TRUE(Player->bIsCrouched);
		EXPECT_NEAR(Player->GetActorLocation().Z, Location.Z, 5.0);
		// A limp body may roll during its second as a ragdoll, so it gets 150 cm of leeway, while
		// an upright player has to be where he was.
		EXPECT_LT(FVector::Dist(Player->GetActorLocation(), Location), bIsLimp ? 150.0 : 5.0);
		CloseWorld(Loaded);
	}
}

TEST_F(Walking, WhoLandsWhereHeHasNoRoomToStandIsFreed)
{
	FTestWorld& World = OpenCourse();
	SpawnBuilding(World, TEXT("Architecture/Build_SolidBlock"), FVector(-3000, 0, 380)); // 180 cm remain below it.
	Movement->SetMovementMode(MOVE_Falling);
	// The centre at 100 puts the feet at 100 - 96 = 4, just above the ground, and the standing
	// capsule of 192 doesn't fit into the 180 cm there. The checks accept any way out that ends on
	// the ground without an overlap.
	Walker->SetActorLocation(FVector(-2700, 0, 100));
	Advance(1.0);
	EXPECT_TRUE(Movement->IsMovingOnGround());
	EXPECT_FALSE(World->EncroachingBlockingGeometry(Walker, Walker->GetActorLocation(), FRotator::ZeroRotator));
}

TEST_F(Walking, AJumpIsBoostedOnlyDuringOrJustAfterASlide)
{
	OpenCourse();
	for (const auto& [Wait, JumpSpeed] : { std::pair(0.0, 750.0), { 0.1, 750.0 }, { 0.3, 500.0 } })
	{
		Walker->UnCrouch();
		Place(Walker, FVector(-5000, -5000, 0));
		StartSlide();
		// Only the first case keeps sprinting and jumps out of the slide itself. The others let go
		// and jump 0.1 or 0.3 s later, so the boost runs out somewhere between the two.
		Sprint(Wait == 0.0);
		Push(Forward, Wait);
		ASSERT_TRUE(Walker->bIsCrouched);
		Walker->Jump();
		Tick();
		// The tick after the jump has already taken one step of gravity from the speed.
		EXPECT_NEAR(Walker->GetVelocity().Z, JumpSpeed - 980 * DefaultStep, 1) << Wait;
		// A boosted jump lasts 2 * 750 / 980, about 1.5 s, so the character is down again before
		// the next round.
		Advance(2.0);
	}
}

TEST_F(Walking, ABeltCarriesAStandingAWalkingAndAJumpingPlayer)
{
	FTestWorld& World = OpenCourse();
	SpawnBeltRun(World, MediumBelt, FVector(-9000, -5000, 100), { 5000.f });
	Place(Walker, FVector(-8800, -5000, 200));
	Advance(2.0);
	EXPECT_NEAR(Walker->GetVelocity().X, 240, 1);
	// The belt's 240 cm/s is part of the character's own velocity. If the base reported it as
	// well, it would be counted twice. Walking adds to it or subtracts from it: 240 + 500 = 740
	// and 240 - 500 = -260.
	EXPECT_NEAR(Movement->GetBaseVelocity().Size(), 0, 1);

	Push(Forward, 1.0);
	EXPECT_NEAR(Walker->GetVelocity().X, 740, 1);
	Push(-Forward, 1.0);
	EXPECT_NEAR(Walker->GetVelocity().X, -260, 1);

	Advance(1.0);
	const double StartX = Feet().X;
	Walker->Jump();
	Advance(0.5);
	EXPECT_TRUE(Movement->IsFalling());
	Advance(1.5);
	// The jump takes about 1 s of the 2 s. Covering 2 * 240 = 480 in total shows that the belt's
	// speed is kept in the air and picked up again without a jerk.
	EXPECT_NEAR(Feet().X - StartX, 480, 2) << testing::PrintToString(GetFullNameSafe(Walker->GetMovementBase()));
}

TEST_F(Walking, ASwimmerFloatsWithEmptyHandsAndClimbsOutAtTheBank)
{
	OpenCourse();
	const AKREquipment* const Torch = Wear<AKREquipment>(EEquipmentSlot::ES_ARMS, LoadContentClass(TEXT("Inventory/Equip_TorchReed")));
	Place(Walker, FVector(1000, 5800, 0));
	Push(FVector::RightVector, 1.5);
	// The long wait lets the bobbing die down, so that the depth can be compared with a fixed
	// value.
	Advance(8.0);
	EXPECT_TRUE(Movement->IsSwimming());
	EXPECT_NEAR(Feet().Z, -175, 10);
	EXPECT_FALSE(Torch->IsEquipped());
	EXPECT_TRUE(Walker->GetKRPlayerController()->GetDisabledInputGate().mHotbar);

	Push(FVector::LeftVector, 6.0);
	EXPECT_TRUE(Movement->IsMovingOnGround());
	EXPECT_NEAR(Feet().Z, 2, 1);
	EXPECT_TRUE(Torch->IsEquipped());
	EXPECT_FALSE(Walker->GetKRPlayerController()->GetDisabledInputGate().mHotbar);
}

TEST_F(Walking, AFallThatBeginsInWaterTurnsIntoSwimming)
{
	OpenCourse();
	Place(Walker, FVector(1000, 8000, -200));
	Advance(0.5);
	Movement->StopClimbLadder();
	Advance(0.4);
	EXPECT_TRUE(Movement->IsSwimming());
}

TEST_F(Walking, ABeltThatWasLeftByFlyingDoesNotPushAtTheLanding)
{
	FTestWorld& World = OpenCourse();
	SpawnBeltRun(World, MediumBelt, FVector(-9000, -5000, 100), { 5000.f });
	Place(Walker, FVector(-8800, -5000, 200));
	Advance(2.0);
	// Changing the mode directly leaves the belt without a step or a jump off it, so any belt
	// speed still remembered would show up at the next landing.
	Movement->SetMovementMode(MOVE_Flying);
	Place(Walker, FVector(-5000, 0, 50));
	Movement->SetMovementMode(MOVE_Falling);
	Advance(1.0);
	// The tolerance is tight on purpose: 240 cm/s applied for only 0.01 s would already shift him
	// by 2.4 cm.
	EXPECT_NEAR(Feet().X, -5000, 0.1);
}

TEST_F(Walking, FlyingHasNoInertia)
{
	OpenCourse();
	Walker->GetPlayerState<AKRPlayerState>()->SetFlightMode(true);
	Walker->Cheat_ToggleFly();
	Movement->mIsPressingJump = true;
	// A single tick with a tenth of the input already has to give the full 2000 forward and 3000
	// upward.
	Push(Forward * 0.1, DefaultStep);
	EXPECT_TRUE(Walker->GetVelocity().Equals(FVector(2000, 0, 3000), 0.1));
	Walker->Crouch();
	Tick();
	// The test doesn't clear the jump flag, so crouching has to cancel the climb within this one
	// tick, while the missing input stops the forward flight.
	EXPECT_TRUE(Walker->GetVelocity().IsZero());
}

TEST_F(Walking, AParachuteLimitsTheFallAndEndsOnTheGround)
{
	OpenCourse();
	Wear<AKRParachute>(EEquipmentSlot::ES_BACK)->mParachuteSettings = NewObject<UKRParachuteSettings>();
	Place(Walker, FVector(-5000, -5000, 5000));
	Movement->SetMovementMode(MOVE_Custom, uint8(ECustomMovementMode::CMM_Parachute));
	Advance(3.0);
	// The limit is 0.33 * 4000 = 1320 cm/s, where a free fall would reach 2940 after 3 s. At no
	// more than 1320 he has fallen at most 3960 of the 5000, so he is still in the air here.
	EXPECT_NEAR(Walker->GetVelocity().Z, -0.33 * 4000, 1);
	Advance(3.0);
	EXPECT_TRUE(Movement->IsMovingOnGround());
	EXPECT_FALSE(Movement->mParachuteSettings);
}

TEST_F(Walking, AFallingPlayerClimbsALedgeButNotAWall)
{
	OpenCourse();
	Movement->mEnableVaultPrototype = true;
	for (const auto& [Height, bClimbs] : { std::pair(350.0, true), { 250.0, true }, { 150.0, false } })
	{
		Place(Walker, FVector(900, TowerLane, Height));
		EXPECT_EQ(Movement->AttemptLedgeClimb(), bClimbs) << Height;
		Push(Forward, 1.5);
		// The return value alone could promise a climb that never happens, so the height is
		// checked as well. The starts at 350 and 250 must get above 399, and the one at 150 must
		// not.
		EXPECT_EQ(Feet().Z > 399, bClimbs) << Height;
	}
}

TEST_F(Walking, RunningIntoAListedBuildingBonksAtMostEveryFiveSeconds)
{
	FTestWorld& World = OpenCourse();
	const FVector Wall(-3000, 0, 0), Slab(-3000, -3000, 200);
	BuildLightweight(World, TEXT("Wall"), Wall);
	BuildLightweight(World, TEXT("Slab"), Slab);
	const FVector BeforeWall = Wall + FVector(-45, 0, 150), BeforeSlab = Slab + FVector(-420, 0, 0);
	const struct
	{
		double Wait;
		FVector Eyes;
		double Speed;
		// The rounds share one cooldown, so their order matters. The first waits 6 s so that no
		// refusal before the first bonk can be due to it. After that bonk, 4.5 s are too short,
		// but one more second makes 5.5, which also shows that a refused attempt doesn't restart
		// the time.
		bool bBonks;
	} Cases[] = {
		{ 6, BeforeSlab, 500, false },
		{ 0, BeforeWall - Forward * 50, 500, false },
		{ 0, BeforeWall, 5, false },
		{ 0, BeforeWall, -500, false },
		{ 0, BeforeWall, 500, true },
		{ 4.5, BeforeWall, 500, false },
		{ 1, BeforeWall, 500, true },
	};
	for (const auto& Case : Cases)
	{
		Advance(Case.Wait);
		SetValue(Walker, TEXT("mBonkSound"), TObjectPtr<UAkAudioEvent>(NewObject<UAkAudioEvent>()));
		Movement->Velocity = Forward * Case.Speed;
		// Copies the velocity to the component, from which the actor's GetVelocity reads it;
		// setting the movement's field alone would not show there until the next move.
		Movement->UpdateComponentVelocity();

		FAkAudioDevice Device;
		FAkAudioDevice::SetDevice(&Device);
		Walker->UpdateBonk(FRotator::ZeroRotator, Case.Eyes);
		// Device is a local of this round, so the global pointer has to be reset before it goes
		// out of scope. A new device each round also starts the count at zero.
		FAkAudioDevice::SetDevice(nullptr);
		EXPECT_EQ(Device.GetNumLocatedEvents(), int32(Case.bBonks)) << "case " << &Case - Cases;
	}
}

TEST_F(Walking, ThirdPersonStartsAtOnceAndFirstPersonWaitsForTheBoom)
{
	OpenCourse();
	const auto GetViewOffset = [this] { return Walker->GetPawnViewLocation() - Walker->GetActorLocation(); };
	EXPECT_TRUE(GetViewOffset().Equals(FVector(29, 0, 64), 0.1));
	EXPECT_FALSE(Walker->GetMesh3P()->IsVisible());

	Walker->ToggleCameraMode();
	EXPECT_TRUE(Walker->GetMesh3P()->IsVisible());
	Advance(2.0);
	// The boom puts the view 300 behind and 40 to the side of the first-person position, which
	// gives 29 - 300 = -271.
	EXPECT_TRUE(GetViewOffset().Equals(FVector(29 - 300, 40, 64), 0.5));

	// With the tower behind the player, the boom is pulled in.
	Place(Walker, FVector(2100, TowerLane, 0));
	Advance(1.0);
	// At full length the view would be at 2100 + 29 - 300 = 1829, on the far side of the tower's
	// face. It has to stop 12 in front of that face instead.
	EXPECT_NEAR(Walker->GetPawnViewLocation().X, 2005 + 12, 0.5);

	Walker->ToggleCameraMode();
	Advance(0.5);
	// Switching back takes between 0.5 and 0.6 s, whereas the mesh above became visible in the
	// same call.
	EXPECT_FALSE(Walker->IsFirstPerson());
	Advance(0.1);
	EXPECT_TRUE(Walker->IsFirstPerson());
}
