/*
 * Checks whom the boom box's bass blast pushes and damages, when a key press fires it, and which
 * transforms the box offers for putting it down. The first test applies the effect directly to
 * characters spawned around a box and compares velocities at once. The second goes through a
 * client's keys and judges each blast by whether another player starts to fall. The third turns
 * the carrier's view and reads the two placement transforms.
 */
#include "Containers/StringConv.h"
#include "AkComponent.h"
#include "AkRtpc.h"
#include "MusicFixture.h"

using TurboBass = FMusicFixture;

TEST_F(TurboBass, PushesAndHurtsWhomItReaches)
{
	struct FCase
	{
		const char* Who;
		FVector Place;
		EMovementMode Mode;
		double SpeedUp;
		FVector Push;
		bool bIsHurt;
		bool bFires = false;
	};
	// Push is the expected change of velocity, not the final velocity. Near the top of a jump it
	// is five times that of a standing character, 2500 and 1250 against 500 and 250, while someone
	// falling at 120 gets the same as on the ground. The firer gets only the upward 1250 and no
	// damage. The reach ends between 3020 and 3060, measured to the character's centre.
	const FCase Cases[] = {
		{ "standing", FVector(500, 0, 0), MOVE_Walking, 0, FVector(500, 0, 250), true },
		{ "at the top of a jump", FVector(0, 500, 0), MOVE_Falling, 80, FVector(0, 2500, 1250), true },
		{ "falling fast", FVector(-500, 0, 0), MOVE_Falling, -120, FVector(-500, 0, 250), true },
		{ "flying", FVector(0, -500, 0), MOVE_Flying, 0, FVector::ZeroVector, true },
		{ "touched by the edge", FVector(3020, 0, 0), MOVE_Walking, 0, FVector(500, 0, 250), true },
		{ "out of reach", FVector(-3060, 0, 0), MOVE_Walking, 0, FVector::ZeroVector, false },
		{ "the firer", FVector(300, 300, 0), MOVE_Falling, 0, FVector(0, 0, 1250), false, true },
	};
	FTestWorld& World = OpenCourse();
	const FVector Middle(0, 0, 20000);
	AKRBoomBoxPlayer* const Box = World->SpawnActor<AKRBoomBoxPlayer>(BoxClass(), Middle, FRotator::ZeroRotator);
	Box->SetMode(EBoomBoxMode::Static);

	TArray<AKRCharacterPlayer*> Targets;
	AKRCharacterPlayer* Firer = nullptr;
	for (const FCase& Case : Cases)
	{
		AKRCharacterPlayer* const Target = World->SpawnActor<AKRCharacterPlayer>(Walker->GetClass(), Middle + Case.Place, FRotator::ZeroRotator);
		Target->GetCharacterMovement()->SetMovementMode(Case.Mode);
		Target->GetCharacterMovement()->Velocity = FVector(0, 0, Case.SpeedUp);
		Targets.Add(Target);
		Firer = Case.bFires ? Target : Firer;
	}
	const float FullHealth = Firer->GetHealthComponent()->GetCurrentHealth();
	// The world does not advance between the spawning and the checks, so gravity cannot blur the
	// velocities.
	Box->ApplyTurboBassGameplayEffects(Firer);
	for (int32 Index = 0; Index < Targets.Num(); ++Index)
	{
		const FCase& Case = Cases[Index];
		const UCharacterMovementComponent& Movement = *Targets[Index]->GetCharacterMovement();
		EXPECT_TRUE((Movement.Velocity - FVector(0, 0, Case.SpeedUp)).Equals(Case.Push, 0.5))
			<< Case.Who << ": " << TCHAR_TO_UTF8(*Movement.Velocity.ToString());
		// A push turns walking into falling. Without one the mode stays, so the flying character
		// keeps flying although it is hurt.
		EXPECT_EQ(Movement.MovementMode, Case.Push.IsZero() ? Case.Mode : MOVE_Falling) << Case.Who;
		EXPECT_EQ(Targets[Index]->GetHealthComponent()->GetCurrentHealth() < FullHealth, Case.bIsHurt) << Case.Who;
	}
}

TEST_F(TurboBass, IsFiredByAKeyWhileMusicPlaysAndTheLastBlastHasFaded)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const FPlayer Ben = Enter(TEXT("Ben"), FVector(400, -5000, 0));
	StartMusic(Ada);
	// Ben must stand on the ground before each call, or his earlier fall would count as a new
	// throw. That is why three seconds pass after a blast that reached him.
	const auto IsBenThrown = [&]
	{
		Tap(Ada, EKeys::RightMouseButton);
		return AdvanceUntil([&] { return Ben.OnServer->GetCharacterMovement()->IsFalling(); }, 1.0);
	};
	EXPECT_TRUE(IsBenThrown());
	Advance(3.0);
	EXPECT_FALSE(Ben.OnServer->GetCharacterMovement()->IsFalling());

	UAkComponent* const Sound = BoxOf(Ada.OnServer)->FindComponentByClass<UAkComponent>();
	UAkRtpc* const Loudness = LoadObject<UAkRtpc>(nullptr, TEXT("/Game/Equipment/RattleBoxLooks.BassLoudness"));
	// The loudness is set by hand to either side of the limit: at -40 a press does nothing, at -48
	// it fires.
	Sound->SetRTPCValue(Loudness, -40.f, 0, FString());
	EXPECT_FALSE(IsBenThrown());
	Sound->SetRTPCValue(Loudness, -48.f, 0, FString());
	EXPECT_TRUE(IsBenThrown());
	Advance(3.0);
	Tap(Ada, EKeys::LeftMouseButton);
	Advance(1.0);
	EXPECT_FALSE(IsBenThrown()) << "the music has stopped";
}

TEST_F(TurboBass, APlaceForPuttingDownFacesTheCarrier)
{
	OpenCourse();
	Place(Walker, FVector(0, -5000, 0));
	Slot(Walker, TEXT("RattleBox"));
	Advance(0.5);
	const AKRBoomBoxPlayer* const Box = BoxOf(Walker);
	ASSERT_TRUE(Box);
	FTransform Place;
	Walker->GetController()->SetControlRotation(FRotator(-45, 0, 0));
	Advance(0.2);
	ASSERT_TRUE(Box->GetCharacterLookAtTransform(Place));
	EXPECT_NEAR(Place.GetLocation().Z, 0.0, 1.0);
	EXPECT_GT(Place.GetLocation().X, 50.0);
	// The carrier looks along +X, so the box is turned back towards him. A half turn may be given
	// as 180 or -180, hence the absolute value.
	EXPECT_NEAR(FMath::Abs(Place.Rotator().Yaw), 180.0, 1.0);
	EXPECT_NEAR(Place.Rotator().Pitch, 0.0, 0.01);
	ASSERT_TRUE(Box->GetCharacterNearbyTransform(Place));
	EXPECT_TRUE(Place.GetLocation().Equals(FVector(200, -5000, 0), 30.0)) << TCHAR_TO_UTF8(*Place.GetLocation().ToString());
	Walker->GetController()->SetControlRotation(FRotator(60, 0, 0));
	Advance(0.2);
	EXPECT_FALSE(Box->GetCharacterLookAtTransform(Place)) << "the sky";
}
