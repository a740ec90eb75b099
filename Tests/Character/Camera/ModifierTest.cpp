/*
 * Runs camera modifiers on the camera of a live player and checks the angle, view direction or
 * projection scale that comes out. The fixture opens the course and keeps the walker's controller
 * and its camera manager; each test adds modifiers to that manager, gives them input or a target,
 * and lets the world tick before it reads the result. The order matters, because modifiers act
 * during a tick and not when they are set.
 */
#include "Camera/PlayerCameraManager.h"
#include "Character/KRCameraModifierLimitFOV.h"
#include "Character/KRCameraModifierLimitLook.h"
#include "Character/KRCameraModifierSlide.h"
#include "ContentClass.h"
#include "Factory/KRFactorySettings.h"
#include "KRGlobalSettings.h"
#include "Materials/MaterialParameterCollection.h"
#include "Materials/MaterialParameterCollectionInstance.h"
#include "Player/KRPlayerController.h"
#include "SetValue.h"
#include "Walkers.h"

class CameraModifiers : public FWalkerFixture
{
public:
	void SetUp() override
	{
		OpenCourse();
		Player = Walker->GetKRPlayerController();
		Camera = Player->PlayerCameraManager;
	}

	template<class T> T* Add() { return CastChecked<T>(Camera->AddNewCameraModifier(T::StaticClass())); }

	/** Turns the view by this much in one frame, and returns where it looks then. */
	FRotator Turn(const FRotator& By)
	{
		// The input is only gathered here; the controller applies it in the tick, after the
		// modifiers have had their say.
		Player->AddRotationInput(By);
		Tick();
		return Player->GetControlRotation().GetNormalized();
	}

	AKRPlayerController* Player = nullptr;
	APlayerCameraManager* Camera = nullptr;
};

TEST_F(CameraModifiers, AHeldFieldOfViewFadesBackWithTheUsersScale)
{
	const UMaterialParameterCollection* const Parameters = UKRGlobalSettings::GetFactorySettingsCDO()->mPaniniProjectionCollection;
	const auto GetScale = [&]
	{
		float Scale = 0;
		Player->GetWorld()->GetParameterCollectionInstance(Parameters)->GetScalarParameterValue(TEXT("Scale"), Scale);
		return Scale;
	};
	EXPECT_FLOAT_EQ(GetScale(), 0.5f);

	// Content sets the duration of the fade in a class of its own.
	UClass* const Class = MakeContentClass(TEXT("PodLimit"), UKRCameraModifierLimitFOV::StaticClass(), {});
	UKRCameraModifierLimitFOV* const Limit = CastChecked<UKRCameraModifierLimitFOV>(Camera->AddNewCameraModifier(Class));
	Limit->SetTargetFOV(60);
	Advance(2.0);
	EXPECT_FLOAT_EQ(Camera->GetFOVAngle(), 60);
	EXPECT_FLOAT_EQ(GetScale(), 1);
	EXPECT_FLOAT_EQ(Limit->ModifyFOVScaling(1.2f), 1);
	Limit->ResetTargetFOV();
	Advance(0.5);
	// Half of a fade of one second has passed: 60 + (90 - 60) * 0.5 = 75 for the angle, and 1 +
	// 0.2 * 0.5 = 1.1 for the scaling.
	EXPECT_NEAR(Camera->GetFOVAngle(), 75, 0.1);
	EXPECT_NEAR(Limit->ModifyFOVScaling(1.2f), 1.1, 0.01);
	Advance(0.6);
	EXPECT_FLOAT_EQ(Camera->GetFOVAngle(), 90);
	EXPECT_FLOAT_EQ(Limit->ModifyFOVScaling(1.2f), 1.2f);
	EXPECT_FLOAT_EQ(GetScale(), 0.5f);

	// Without a fade duration a target has no effect at all, so the angle stays at 90.
	Limit->mFadeOutDuration = 0;
	Limit->SetTargetFOV(60);
	Advance(0.1);
	EXPECT_FLOAT_EQ(Camera->GetFOVAngle(), 90);
}

TEST_F(CameraModifiers, TheLastOneByPriorityHasTheLastWord)
{
	for (const auto& [Name, Priority, FOV] : { std::tuple(TEXT("LateLimit"), uint8(200), 70.f), { TEXT("EarlyLimit"), uint8(50), 50.f } })
	{
		UClass* const Class = MakeContentClass(Name, UKRCameraModifierLimitFOV::StaticClass(), {});
		// The priority has to be in the class defaults before the instance is made, since the
		// camera manager sorts a modifier into its list while adding it. The one with 200 is added
		// first, so that the order of adding can't explain why its 70 wins over 50.
		GetMutableDefault<UKRCameraModifierLimitFOV>(Class)->Priority = Priority;
		CastChecked<UKRCameraModifierLimitFOV>(Camera->AddNewCameraModifier(Class))->SetTargetFOV(FOV);
	}
	Tick();
	EXPECT_FLOAT_EQ(Camera->GetFOVAngle(), 70);
}

TEST_F(CameraModifiers, ATurnBeyondTheLookLimitIsDroppedWhole)
{
	Player->SetControlRotation(FRotator(0, 100, 0));
	UKRCameraModifierLimitLook* const Limit = Add<UKRCameraModifierLimitLook>();
	Limit->SetDefaultLookRotator(FRotator(0, 60, 0));
	SetValue(Limit, TEXT("mMaxYaw"), 45.f);
	SetValue(Limit, TEXT("mMaxPitch"), 20.f);
	// The yaw may go from 60 - 45 = 15 to 105. A turn to 110 is dropped, not cut to 105, while the
	// pitch of 15 is judged by itself and taken.
	EXPECT_TRUE(Turn(FRotator(15, 10, 0)).Equals(FRotator(15, 100, 0), 0.01));
	// Now the pitch would be 25, beyond 20, and only the yaw moves, to 104.
	EXPECT_TRUE(Turn(FRotator(10, 4, 0)).Equals(FRotator(15, 104, 0), 0.01));
	// Outside the limit, only a step that leads inside is accepted.
	Limit->SetDefaultLookRotator(FRotator(0, 0, 0));
	// The range is now -45 to 45. A step to 94 comes nearer but is still outside, so it is
	// refused; the next one lands on 44.
	EXPECT_TRUE(Turn(FRotator(0, -10, 0)).Equals(FRotator(15, 104, 0), 0.01));
	EXPECT_TRUE(Turn(FRotator(0, -60, 0)).Equals(FRotator(15, 44, 0), 0.01));
}

TEST_F(CameraModifiers, ASlidingPlayerCannotLookIntoTheSlopeAndIsPushedOutOfIt)
{
	SetValue(Add<UKRCameraModifierSlide>(), TEXT("mMinPitch"), -30.f);
	Player->SetControlRotation(FRotator(-28, 0, 0));
	// A step to -32 would pass the bound of -30 and is dropped whole; one to -29 is taken.
	EXPECT_NEAR(Turn(FRotator(-4, 0, 0)).Pitch, -28, 0.01);
	EXPECT_NEAR(Turn(FRotator(-1, 0, 0)).Pitch, -29, 0.01);

	Player->SetControlRotation(FRotator(-48, 0, 0));
	Advance(1.0);
	// A view that is already too low is raised gradually, here by 15 degrees in a second.
	EXPECT_NEAR(Player->GetControlRotation().GetNormalized().Pitch, -33, 0.01);
	EXPECT_NEAR(Turn(FRotator(10, 0, 0)).Pitch, -23, 0.01);

	// From outside, the bound is an upper one.
	Walker->ToggleCameraMode();
	Player->SetControlRotation(FRotator(-28, 0, 0));
	Tick();
	// The step up to -24 is refused in this mode, although steps upwards passed before the toggle.
	EXPECT_NEAR(Turn(FRotator(4, 0, 0)).Pitch, -28, 0.01);
}
