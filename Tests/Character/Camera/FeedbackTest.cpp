/*
 * Checks how the camera and the wind sound respond to movement: camera height and field of view in
 * tubes, head bobbing at a walk and a sprint, and the wind parameter in a fall. The strength of
 * the camera feedback is a user setting, and the tube tests share a helper that builds a tube in
 * the air and puts the walker into it.
 */
#include "AkComponent.h"
#include "AkGameplayStatics.h"
#include "Belts.h"
#include "Buildables/KRBuildablePipeHyper.h"
#include "Camera/CameraComponent.h"
#include "Camera/PlayerCameraManager.h"
#include "CameraAnimationCameraModifier.h"
#include "CameraAnimationSequence.h"
#include "Equipment/KREquipment.h"
#include "GameFramework/SpringArmComponent.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Player/KRPlayerController.h"
#include "Settings/KRGameUserSettings.h"
#include "Walkers.h"

class CameraFeedback : public FWalkerFixture
{
public:
	// The settings object outlives a test, so the full feedback is restored here, even after an
	// assertion has ended the test early.
	~CameraFeedback() override { SetFeedback(1.f); }

	static void SetFeedback(float Amount)
	{
		UKRGameUserSettings::GetKRGameUserSettings()->ForceSetOptionValue(TEXT("KR.CameraMoveFeedback"), FVariant(Amount), nullptr);
	}

	/** Sends the walker through a long tube, and lets him look along it. */
	void EnterTube(const FVector& Direction)
	{
		const FVector Start(0, 0, 5000);
		// The spline is filled in through the callback, so the tube has its shape by the time
		// SpawnBuilding returns.
		const AKRBuildablePipeHyper* const Tube = SpawnBuilding<AKRBuildablePipeHyper>(Walker->GetWorld(), TEXT("Pipes/Build_Tube"), Start,
			[&](AKRBuildablePipeHyper& New) { *New.GetMutableSplinePointData() = MakeStraightSpline(Direction * 8000); });
		Walker->GetController()->SetControlRotation(Direction.Rotation());
		// A failed assertion leaves only this helper; the calling test goes on.
		ASSERT_TRUE(Movement->EnterPipeHyperDirect(Tube->GetConnection0(), 1.f));
	}

	float GetFOV() const { return Walker->GetKRPlayerController()->PlayerCameraManager->GetFOVAngle(); }
	const TArray<FActiveCameraAnimationInfo>& GetBobs() const
	{
		return UCameraAnimationCameraModifier::GetCameraAnimationCameraModifierFromPlayerController(Walker->GetKRPlayerController())
			->GetRecordedCameraAnimations();
	}
};

TEST_F(CameraFeedback, TheCameraRidesAboveTheBodyInALevelTubeAndBehindItInASteepOne)
{
	OpenCourse();
	for (const auto& [Slope, Height] : { std::pair(0.0, 110.0), { 30.0, 27.5 }, { 45.0, -77.8 } })
	{
		EnterTube(FRotator(Slope, 0, 0).Vector());
		Advance(0.5);
		// Above the usual 64 the camera rises by 110 in a level tube. At 45 degrees it ends up
		// below the body's centre, at 64 - 77.8 = -13.8.
		EXPECT_NEAR(Walker->GetCurrentCameraHeight(), 64 + Height, 0.5) << Slope;

		Movement->PipeHyperForceExit(false);
		Tick();
		EXPECT_NEAR(Walker->GetCurrentCameraHeight(), 64 + Height, 15) << "The camera returns to the body without a jump. Slope: " << Slope;
		Place(Walker, FVector(-5000, -5000, 0));
		Advance(1.0);
		EXPECT_NEAR(Walker->GetCurrentCameraHeight(), 64, 0.01) << Slope;
		EXPECT_TRUE(Walker->GetSpringArmComponent()->GetRelativeLocation().Equals(FVector(29, 0, 64), 0.01)) << Slope;
	}
}

TEST_F(CameraFeedback, ATubeWidensTheViewWithTheSpeedUnlessTheUserWantsNone)
{
	OpenCourse();
	for (const float Amount : { 1.f, 0.f })
	{
		SetFeedback(Amount);
		EnterTube(FVector::ForwardVector);
		Advance(1.5);
		// Each unit of speed adds 0.06 degrees, up to 30 at a speed of 500. At 400 the view widens
		// by 24 to 114, and with the setting at 0 it stays at 90.
		const float Wider = Amount * FMath::Min(FMath::Abs(Movement->GetPipeVelocity()) * 0.06f, 30.f);
		// Makes sure that the tube is fast enough to widen the view by at least 18 degrees, so the
		// two settings can be told apart.
		EXPECT_GT(Movement->GetPipeVelocity(), 300);
		EXPECT_NEAR(GetFOV(), 90 + Wider, 1.5);

		Movement->PipeHyperForceExit(false);
		Place(Walker, FVector(-5000, -5000, 0));
		Advance(1.0);
		EXPECT_FLOAT_EQ(GetFOV(), 90);
		FTransform Tilt;
		float FOVOffset;
		Walker->GetCameraComponent()->GetAdditiveOffset(Tilt, FOVOffset);
		EXPECT_TRUE(Tilt.Equals(FTransform::Identity));
	}
}

TEST_F(CameraFeedback, TheHeadBobsWithThePaceAndWithWhatTheHandsHold)
{
	OpenCourse();
	Place(Walker, FVector(-9000, -5000, 0));
	EXPECT_TRUE(GetBobs().IsEmpty());
	Push(FVector::ForwardVector, 0.5);
	// Exactly one animation may run; a pace that restarted it each frame would pile them up.
	ASSERT_EQ(GetBobs().Num(), 1);
	EXPECT_EQ(GetBobs()[0].Sequence->GetName(), TEXT("Bob_Walk"));
	EXPECT_EQ(GetBobs()[0].Params.PlayRate, 1.f);

	Walker->SetWantSprintBobbing(true);
	Sprint(true);
	Push(FVector::ForwardVector, 0.5);
	ASSERT_EQ(GetBobs().Num(), 1);
	EXPECT_EQ(GetBobs()[0].Sequence->GetName(), TEXT("Bob_Sprint"));
	EXPECT_EQ(GetBobs()[0].Params.Scale, 1.5f);

	Advance(1.0);
	EXPECT_TRUE(GetBobs().IsEmpty());
	// Coming to rest also withdraws the wish for sprint bobbing, so it has to be set again for the
	// next sprint.
	EXPECT_FALSE(Walker->GetWantSprintBobbing());
}

TEST_F(CameraFeedback, TheWindIsHeardInAFastFallAndFollowsItsSpeed)
{
	OpenCourse();
	bool bIsNew;
	UAkComponent* const Sound = UAkGameplayStatics::GetAkComponent(Walker->GetRootComponent(), bIsNew);
	// FindRef yields 0 for a parameter that was never set, so silence may mean either case.
	const auto GetWind = [Sound] { return Sound->GetParameters().FindRef(TEXT("MoveWindSpeed")); };
	Place(Walker, FVector(-5000, -5000, 20000));
	for (const auto& [Speed, Wind] : { std::pair(900.0, 0.f), { 1100.0, 0.f }, { 2000.0, 3000.f }, { 3000.0, 3500.f } })
	{
		Movement->SetMovementMode(MOVE_Falling);
		Movement->Velocity = FVector(0, 0, -Speed);
		// A single millisecond keeps gravity from changing the speed noticeably, so the wind
		// belongs to the speed just set.
		Tick(0.001f);
		EXPECT_NEAR(GetWind(), Wind, 10) << Speed;
	}
}
