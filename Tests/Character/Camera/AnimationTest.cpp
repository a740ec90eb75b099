/*
 * Checks the values that the animation instances derive from a character's movement, stance and
 * equipment. CharacterAnimation spawns a body without a controller, sets its state by hand and
 * runs single updates, so a result depends on nothing but the values set. The tests for a player's
 * own arms and for another player's body need real play instead and advance whole worlds.
 */
#include "Character/KRAnimPlayer1p.h"
#include "Components/SkeletalMeshComponent.h"
#include "Equipment/KREquipment.h"
#include "HandsFixture.h"
#include "SetValue.h"
#include "Walkers.h"

class CharacterAnimation : public FWalkerFixture
{
public:
	/** Animates a body that nobody controls, so that a test can move it as it likes. */
	void SetUp() override
	{
		FTestWorld& World = OpenCourse();
		FActorSpawnParameters Params;
		Params.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
		// Replaces the inherited walker with a second character of the same class. Movement has to
		// be redirected with it, or the helpers would still act on the player's own body.
		Walker = World->SpawnActor<AKRCharacterPlayer>(Walker->GetClass(), FVector(-5000, -5000, 98), FRotator::ZeroRotator, Params);
		Movement = Walker->GetKRMovementComponent();
		// With both ticks off, neither the actor nor its movement changes velocity or mode between
		// a test's assignment and its update.
		Walker->SetActorTickEnabled(false);
		Movement->SetComponentTickEnabled(false);
		// Creates the instance that the next line fetches, so the order matters.
		Walker->GetMesh1P()->SetAnimInstanceClass(UKRAnimPlayer1p::StaticClass());
		Values = CastChecked<UKRAnimPlayer1p>(Walker->GetMesh1P()->GetAnimInstance());
	}

	void Update(float Seconds = DefaultStep) { Values->NativeUpdateAnimation(Seconds); }

	UKRAnimPlayer1p* Values = nullptr;
};

TEST_F(CharacterAnimation, TheGraphFollowsTheSpeed)
{
	const struct
	{
		// The limit for standing still lies between 10 and 10.5 and ignores vertical speed, which
		// is why the jumping and falling rows stand too. The slide rate does not go below 0.4 in
		// these cases.
		FVector Velocity;
		EMovementMode Mode;
		bool bStands, bSprints, bRuns, bIsJumping, bFalls;
		float SlideRate;
	} Cases[] = {
		{ FVector(10, 0, 0), MOVE_Walking, true, false, true, false, false, 0.4f },
		{ FVector(10.5, 0, 0), MOVE_Walking, false, false, true, false, false, 0.4f },
		{ FVector(0, 570, 0), MOVE_Walking, false, false, true, false, false, 1.2f },
		{ FVector(1000, 0, 0), MOVE_Walking, false, true, false, false, false, 2.f },
		{ FVector(0, 0, 400), MOVE_Falling, true, false, true, true, false, 0.4f },
		{ FVector(0, 0, -1700), MOVE_Falling, true, false, true, false, true, 0.4f },
	};
	for (const auto& Case : Cases)
	{
		Movement->SetMovementMode(Case.Mode);
		Movement->Velocity = Case.Velocity;
		Update();
		// Prints the index of the failing row, which works because Case is a reference into the
		// array.
		EXPECT_EQ(Values->mIsStandingStill, Case.bStands) << &Case - Cases;
		EXPECT_EQ(Values->mAG_RunToSprintTransition, Case.bSprints) << &Case - Cases;
		EXPECT_EQ(Values->mAG_SprintToRunTransition, Case.bRuns) << &Case - Cases;
		EXPECT_EQ(Values->mAG_IsJumping, Case.bIsJumping) << &Case - Cases;
		EXPECT_EQ(Values->mAG_JumpLoopToFallingTransition, Case.bFalls) << &Case - Cases;
		EXPECT_EQ(Values->mAG_FallingToJumpLoopTransition, !Case.bFalls) << &Case - Cases;
		EXPECT_NEAR(Values->mAG_SlidePlayRate, Case.SlideRate, 0.001) << &Case - Cases;
	}

	Walker->SetActorRotation(FRotator(0, 90, 0));
	// With yaw 90 he faces +Y, so -X is on his right and the direction comes out as +90.
	Movement->Velocity = FVector(-300, 0, 0);
	Update();
	EXPECT_NEAR(Values->mDirection, 90, 0.01) << "He walks to his right.";
}

TEST_F(CharacterAnimation, EachFootFollowsTheGroundWithinItsReach)
{
	Movement->SetMovementMode(MOVE_Walking);
	// The offset runs against the height of the root: 3.9 above the ground lowers the foot by 3,
	// and 12.7 below raises it by 10. At 200 the ground is out of reach and the foot stays as
	// animated.
	for (const auto& [RootHeight, Offset] : { std::pair(55.0, -40.f), { -12.7, 10.f }, { 3.9, -3.f }, { 200.0, 0.f } })
	{
		USkeletalMeshComponent* const Arms = Walker->GetMesh1P();
		Arms->SetWorldLocation(FVector(Arms->GetComponentLocation().X, Arms->GetComponentLocation().Y, RootHeight));
		Update();
		EXPECT_EQ(Values->mIKFootLOffset, Offset) << RootHeight;
		EXPECT_EQ(Values->mAG_MinIkFootOffsetVector.Z, Offset) << RootHeight;
		EXPECT_TRUE(Values->mIKFootRRotationOffset.IsNearlyZero(0.01)) << RootHeight;
	}
	// Foot placement applies while standing; a walking body gets no offset.
	Movement->Velocity = FVector(150, 0, 0);
	Update();
	EXPECT_EQ(Values->mIKFootLOffset, 0);
}

TEST_F(CharacterAnimation, AStandingBodyTurnsItsFeetWhenItHasTurnedFarEnough)
{
	SetValue(Values, TEXT("mUseTurnInPlace"), true);
	// One update in motion comes first, so the feet point along yaw 0 when he stops. A turn by 40
	// then leaves an aim of -40 relative to them.
	Movement->Velocity = FVector(300, 0, 0);
	Update();
	Movement->Velocity = FVector::ZeroVector;
	Walker->SetActorRotation(FRotator(0, 40, 0));
	Update();
	EXPECT_NEAR(Values->mAimYaw, -40, 0.01);
	EXPECT_FALSE(Values->mAG_TurnInPlaceArms);

	// The feet hold still at 40 and start to turn at 50. After 25 more frames they have caught up
	// and the aim is back at 0.
	Walker->SetActorRotation(FRotator(0, 50, 0));
	Update();
	EXPECT_TRUE(Values->mTurnInPlaceRight && Values->mTurnInPlaceLeft && Values->mAG_TurnInPlaceArms);
	for (int32 Frame = 0; Frame < 25; ++Frame)
	{
		Update();
	}
	EXPECT_FALSE(Values->mTurnInPlaceRight);
	EXPECT_NEAR(Values->mAimYaw, 0, 0.01);
}

TEST_F(CharacterAnimation, TheArmsOfAPlayerShowWhatHeHoldsAndHowLowHeIs)
{
	// Uses the body the player controls, because the spawned one does not tick.
	AKRCharacterPlayer* const Own = CastChecked<AKRCharacterPlayer>(Walker->GetWorld()->GetFirstPlayerController()->GetPawn());
	const UKRAnimPlayer1p* const Arms = Cast<UKRAnimPlayer1p>(Own->GetMesh1P()->GetAnimInstance());
	ASSERT_TRUE(Arms);
	EXPECT_TRUE(Arms->mAG_NothingEquipped);
	Own->Crouch();
	Advance(1.0);
	EXPECT_NEAR(Arms->mPlayerArmTranslationCached.Z, -64, 0.1);
	EXPECT_NEAR(Arms->mAG_CrouchArmRotator.Pitch, -12.5, 0.1);
	Own->GetController()->SetControlRotation(FRotator(60, 0, 0));
	Advance(3.0);
	EXPECT_NEAR(Arms->mAimPitch, 60, 0.5);
	// The parachute roll is a quarter of the pitch with the opposite sign: 60 gives -15.
	EXPECT_NEAR(Arms->mAG_AimPitchRotatorParachute.Roll, -15, 0.5);
}

class AnimationForOthers : public FHandsFixture
{};

TEST_F(AnimationForOthers, TheBodyOfAnotherPlayerShowsHisPaceAndWhatHeHolds)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const FPlayer Bob = Enter(TEXT("Bob"), FVector(300, -5000, 0));
	Advance(1.0);
	// Takes Bob's body as Ada's client has it, so the values must survive replication.
	const UKRAnimPlayer* const Body = Cast<UKRAnimPlayer>(FindBody(Ada.Client->Get(), TEXT("Bob"))->GetMesh3P()->GetAnimInstance());
	ASSERT_TRUE(Body);
	for (int32 Frame = 0; Frame < 30; ++Frame)
	{
		Bob.Own->AddMovementInput(FVector::RightVector);
		Tick();
	}
	// Read right after the last push; once the input ends he slows down and the pace is lost.
	EXPECT_NEAR(Body->mSpeed, 500, 1);
	EXPECT_NEAR(Body->mDirection, 90, 1);
	EXPECT_FALSE(Body->mIsIdling);
	EXPECT_EQ(Body->mArmSlotType, EArmEquipment::AE_None);

	Bob.Own->ToggleBuildGun();
	Advance(1.0);
	EXPECT_TRUE(Body->mIsStandingStill);
	EXPECT_EQ(Body->mArmSlotType, EArmEquipment::AE_BuildGun);
}
