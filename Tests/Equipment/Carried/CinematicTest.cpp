/*
 * Tests a character that is run by a cinematic driver. SetUp opens the course map and spawns him,
 * and the tests share him through Lamplighter. One test moves him by setting his location and
 * looks at the velocity that results; another works his tools and movement through the driver's
 * functions and flags.
 */
#include "Equipment/KREquipmentZipline.h"
#include "Gear.h"
#include "Player/KRPlayerCinematicDriver.h"
#include "Player/KRPlayerState.h"

class Cinematics : public FGearFixture
{
public:
	const FVector Field = FVector(-6000, -6000, 200);

	void SetUp() override
	{
		Server = &OpenWorld(CourseMap);
		Lamplighter = (*Server)->SpawnActor<AKRCharacterPlayer>(LoadContentClass(TEXT("/Tests/Player/Char_Lamplighter")), FTransform(Field));
		// He is spawned at a height of 200 and needs time to land, as the first test expects him
		// on the ground.
		Advance(1.0);
		ASSERT_TRUE(Lamplighter->GetCinematicDriver());
	}

	/** Moves the character as a sequence does, which sets his location in every frame. */
	void PlaySequence(const FVector& StepPerFrame, int32 NumFrames)
	{
		FVector Location = Lamplighter->GetActorLocation();
		for (int32 Frame = 0; Frame < NumFrames; ++Frame)
		{
			Location += StepPerFrame;
			Lamplighter->SetActorLocation(Location);
			Tick();
		}
	}

	AKRCharacterPlayer* Lamplighter = nullptr;
};

TEST_F(Cinematics, ASequenceMakesItsCharacterWalkButACutDoesNot)
{
	const UCharacterMovementComponent& Movement = *Lamplighter->GetCharacterMovement();
	EXPECT_TRUE(Movement.IsMovingOnGround());
	// Ten units a frame give the expected 500 a second at 50 frames a second, and a way along Y
	// means a yaw of 90.
	PlaySequence(FVector(0, 10, 0), 30);
	EXPECT_NEAR(Movement.Velocity.Y, 500, 50);
	EXPECT_NEAR(Lamplighter->GetActorRotation().Yaw, 90, 1);
	PlaySequence(FVector::ZeroVector, 30);
	EXPECT_TRUE(Movement.Velocity.IsNearlyZero(1));
	// At that rate, one step of 600 would be 30000 a second. It has to count as a cut and leave no
	// velocity behind.
	PlaySequence(FVector(600, 0, 0), 1);
	PlaySequence(FVector::ZeroVector, 1);
	EXPECT_TRUE(Movement.Velocity.IsNearlyZero(1));
}

TEST_F(Cinematics, TheCharacterHasANameAndUsesWhatItCarries)
{
	UKRPlayerCinematicDriver& Driver = *Lamplighter->GetCinematicDriver();
	EXPECT_EQ(Lamplighter->GetPlayerState()->GetPlayerName(), TEXT("Lamplighter"));
	EXPECT_TRUE(HeldBy(Lamplighter)) << "He has got his mallet.";

	Lamplighter->GetInventory()->AddStack(FInventoryStack(1, Gear(TEXT("WireTrolley"))));
	Driver.EquipItemFromInventory(Gear(TEXT("WireTrolley")), true);
	Advance(0.5);
	const AKREquipmentZipline* const Trolley = Cast<AKREquipmentZipline>(HeldBy(Lamplighter));
	ASSERT_TRUE(Trolley);
	// Fires for 1.5 seconds, so the grab is still wanted after 1.4 and no longer after 1.6.
	Driver.EquipmentPrimaryFire(1.5f);
	Advance(1.4);
	EXPECT_TRUE(Trolley->GetWantToGrab());
	Advance(0.2);
	EXPECT_FALSE(Trolley->GetWantToGrab());

	Driver.mWantsToCrouch = true;
	Advance(0.2);
	EXPECT_TRUE(Lamplighter->bIsCrouched);
	Driver.mWantsToCrouch = false;
	Driver.mWantsToJump = true;
	Advance(0.2);
	EXPECT_FALSE(Lamplighter->bIsCrouched);
	EXPECT_TRUE(Lamplighter->GetCharacterMovement()->IsFalling());
	EXPECT_TRUE(Trolley->IsEquipped());

	// Held weakly, so that the last check can tell whether the state itself is gone and not just
	// the character's reference to it.
	const TWeakObjectPtr<APlayerState> PlayerState = Lamplighter->GetPlayerState();
	Lamplighter->mCinematicControlled = false;
	Lamplighter->SetupCinematicDriver();
	Advance(0.2);
	EXPECT_FALSE(Lamplighter->GetPlayerState() || PlayerState.IsValid());
}

TEST_F(Cinematics, NoPlayerStateIsLeftOfTheCharacterAfterALoad)
{
	// Without a state before the load, finding none afterwards would prove nothing.
	EXPECT_TRUE(TActorIterator<AKRPlayerState>(*Server));
	RestartServer();
	Advance(1.0);
	EXPECT_FALSE(TActorIterator<AKRPlayerState>(*Server));
}
