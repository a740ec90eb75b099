/*
 * Tests the recording and replay of camera flights, the keys of the photo mode screen and the
 * cinema camera. The fixture takes the walker's controller and the photo mode manager of its
 * world; tests put keys for location, rotation and field of view into the manager, play the
 * sequence and look at the body, the input locks and the camera while time advances. Interpolation
 * is checked against a simple model, FPlainTrack, which gets the same random keys as the manager.
 */
#include "Camera/PlayerCameraManager.h"
#include "Character/KRCineCameraComponent.h"
#include "Character/KRHealthComponent.h"
#include "Framework/Application/SlateApplication.h"
#include "Keys.h"
#include "Math/RandomStream.h"
#include "Player/KRPhotoModeManager.h"
#include "Player/KRPlayerController.h"
#include "SlateFixture.h"
#include "UI/KRPhotoModeWidget.h"
#include "Walkers.h"
#include "SeedOf.h"

#include <map>

namespace
{
	/** One channel of a sequence, with its keys by their frames. */
	struct FPlainTrack
	{
		// Gives no value if there are no keys, or if the frame lies before the first of several
		// keys. A single key holds for every frame, and the last key holds for all frames after
		// it.
		TOptional<double> At(double Frame) const
		{
			// This is the first key strictly after the frame, so a key exactly on the frame
			// becomes Last and gives its own value.
			const auto Next = Keys.upper_bound(Frame);
			if (Keys.empty() || (Keys.size() > 1 && Next == Keys.begin()))
			{
				return {};
			}
			const auto Last = Next == Keys.begin() ? Next : std::prev(Next);
			if (Next == Keys.end() || Next == Last)
			{
				return Last->second;
			}
			double Way = Next->second - Last->second;
			if (bTurns)
			{
				// Takes the shorter way round: from 170 to -170 the difference of -340 becomes 20,
				// so halfway the track is at 180 and not at 0.
				Way = std::remainder(Way, 360.0);
			}
			return Last->second + Way * (Frame - Last->first) / (Next->first - Last->first);
		}

		bool bTurns = false;
		std::map<double, double> Keys;
	};
}

// FSlateScope stands first because bases are constructed in this order and destroyed in reverse,
// so it is there for the whole life of the walker fixture.
class PhotoMode : public FSlateScope, public FWalkerFixture
{
public:
	void SetUp() override
	{
		OpenCourse();
		Player = Walker->GetKRPlayerController();
		Manager = AKRPhotoModeManager::Get(Walker->GetWorld());
	}

	/** Records a flight of two seconds, 300 units forwards. */
	void RecordFlight()
	{
		Manager->AddPlayerLocation(0, FVector(-3000, -5000, 500));
		Manager->AddPlayerLocation(60, FVector(-2700, -5000, 500));
		// The yaw crosses the seam at 180, a turn of 20 degrees. Played at 30 frames a second,
		// frame 30 is reached after one second.
		Manager->AddPlayerRotation(0, FRotator(0, 170, 0));
		Manager->AddPlayerRotation(60, FRotator(0, -170, 0));
		Manager->AddPlayerFOV(0, 40);
		Manager->SetCurrentSequenceEnd(60);
	}

	AKRPlayerController* Player = nullptr;
	AKRPhotoModeManager* Manager = nullptr;
};

TEST_F(PhotoMode, RandomKeysAreInterpolatedLikePlainTracks)
{
	FRandomStream Random(SeedOf(815));
	for (int32 Round = 0; Round < 40; ++Round)
	{
		Manager->ClearSequence();
		FPlainTrack X, Yaw{ true }, FOV;
		for (int32 Count = Random.RandRange(0, 6); Count > 0; --Count)
		{
			// Only twelve different times are possible, six frames with or without a half, so that
			// keys often meet. The later key must then replace the earlier one, as it does in the
			// map.
			const FFrameTime Time(Random.RandRange(0, 5) * 10, Random.RandRange(0, 1) * 0.5f);
			const double Frame = Time.AsDecimal();
			if (Random.FRand() < 0.2f)
			{
				// Only the location loses its key, and often there is none at this time. The
				// tracks thus come to have different keys, and removing a missing one must do no
				// harm.
				Manager->RemovePlayerLocation(Time);
				X.Keys.erase(Frame);
				continue;
			}
			const float Values[] = { Random.FRandRange(-1000.f, 1000.f), Random.FRandRange(-170.f, 170.f), Random.FRandRange(20.f, 120.f) };
			Manager->AddPlayerLocation(Time, FVector(Values[0], 0, 0));
			Manager->AddPlayerRotation(Time, FRotator(0, Values[1], 0));
			Manager->AddPlayerFOV(Time, Values[2]);
			X.Keys[Frame] = Values[0];
			Yaw.Keys[Frame] = Values[1];
			FOV.Keys[Frame] = Values[2];
		}
		// The latest possible key is at 50.5, so the frames also cover the time after the end.
		for (int32 Frame = 0; Frame < 70; Frame += 3)
		{
			// Where the model has no value, the manager must fall back to the present state: the
			// walker's location, the controller's yaw and a field of view of 90.
			ASSERT_NEAR(Manager->GetLocationAtFrame(Frame).X, X.At(Frame).Get(Walker->GetActorLocation().X), 0.1) << Round << ", frame " << Frame;
			const double ExpectedYaw = Yaw.At(Frame).Get(Player->GetControlRotation().Yaw);
			// The difference is normalized, as -180 and 180 are the same direction.
			ASSERT_NEAR(FRotator::NormalizeAxis(Manager->GetRotationAtFrame(Frame).Yaw - ExpectedYaw), 0, 0.1) << Round << ", frame " << Frame;
			ASSERT_NEAR(Manager->GetFOVAtFrame(Frame), FOV.At(Frame).Get(90), 0.1) << Round << ", frame " << Frame;
		}
	}
}

TEST_F(PhotoMode, AFlightMovesTheNewBodyAfterARespawnAndGivesTheInputBack)
{
	RecordFlight();
	// A key that is added and removed again must not bend the path; otherwise the body would not
	// be at -2850 in frame 30.
	Manager->AddCurrentPlayerLocation(30);
	Manager->RemovePlayerLocation(30);
	Walker->GetHealthComponent()->Kill();
	Player->StartRespawn();
	Player->Server_Respawn();
	// The flight has to move the pawn that the controller has when it is played, so the test waits
	// for one that is not the recorded walker.
	ASSERT_TRUE(AdvanceUntil([&] { return !Player->IsRespawning() && Player->GetPawn() && Player->GetPawn() != Walker; }, 5.0));
	const APawn* const Body = Player->GetPawn();

	Manager->PlaySequence();
	Advance(1.0);
	EXPECT_TRUE(Player->IsMoveInputIgnored() && Player->IsLookInputIgnored() && Body->IsHidden());
	// Halfway from -3000 to -2700.
	EXPECT_NEAR(Body->GetActorLocation().X, -2850, 1);
	EXPECT_NEAR(Body->GetActorLocation().Z, 500, 3);
	// The direction may be reported as 180 or -180, hence the absolute value.
	EXPECT_NEAR(FMath::Abs(Player->GetControlRotation().GetNormalized().Yaw), 180, 0.5);
	EXPECT_EQ(Player->PlayerCameraManager->GetFOVAngle(), 40);
	// After 2.1 seconds the flight of two seconds is over, and outside of photo mode its field of
	// view goes with it.
	Advance(1.1);
	EXPECT_FALSE(Player->IsMoveInputIgnored() || Player->IsLookInputIgnored() || Body->IsHidden());
	EXPECT_NEAR(Body->GetActorLocation().X, -2700, 1);
	EXPECT_LT(Body->GetVelocity().Size(), 200) << "He has gathered no speed during the flight.";
	EXPECT_EQ(Player->PlayerCameraManager->GetFOVAngle(), 90);
}

TEST_F(PhotoMode, TheViewOfAFlightIsKeptUntilPhotoModeEndsAlsoIfThatIsDuringTheFlight)
{
	// After 2.5 seconds the flight has ended, after one it is still under way; the field of view
	// must be 40 in both cases.
	for (const double SecondsInPhotoMode : { 2.5, 1.0 })
	{
		Player->EnablePhotoMode(true);
		RecordFlight();
		Manager->PlaySequence();
		Advance(SecondsInPhotoMode);
		EXPECT_EQ(Player->PlayerCameraManager->GetFOVAngle(), 40);
		Player->EnablePhotoMode(false);
		Advance(2.0);
		EXPECT_EQ(Player->PlayerCameraManager->GetFOVAngle(), 90) << SecondsInPhotoMode;
	}
}

TEST_F(PhotoMode, AFlightThatCannotGoOnGivesTheInputBack)
{
	// The round with the cleared sequence comes first, because the other one leaves the controller
	// without a body to fly.
	for (const bool bIsCleared : { true, false })
	{
		RecordFlight();
		Manager->PlaySequence();
		Advance(0.5);
		EXPECT_TRUE(Player->IsMoveInputIgnored());
		if (bIsCleared)
		{
			Manager->ClearSequence();
		}
		else
		{
			Player->UnPossess();
		}
		Advance(0.1);
		EXPECT_FALSE(Player->IsMoveInputIgnored() || Walker->IsHidden()) << bIsCleared;
	}
}

TEST_F(PhotoMode, TheKeysOfTheScreenSwitchTheCameraAndTheMouse)
{
	FTestKeys Keys(*this, Player);
	Keys.Tap(EKeys::P);
	ASSERT_TRUE(Player->GetIsPhotoMode());
	ASSERT_TRUE(Player->GetPhotoModeWidget());

	Keys.Tap(EKeys::V);
	// The component is fetched after the key has been tapped, and checked for null, because it
	// doesn't exist at all times: the last test sees it go.
	UKRCineCameraComponent* const Camera = Walker->GetCinematicCameraComponent();
	ASSERT_TRUE(Camera && Camera->IsActive());
	Keys.Tap(EKeys::V);
	EXPECT_FALSE(Camera->IsActive());

	for (const bool bIsShown : { true, false })
	{
		Keys.Tap(EKeys::M);
		EXPECT_EQ(Player->ShouldShowMouseCursor(), bIsShown);
		EXPECT_EQ(Player->IsLookInputIgnored(), bIsShown);
	}
	{
		FLogLines Lines;
		Keys.Tap(EKeys::LeftMouseButton);
		EXPECT_TRUE(Lines.Contains(TEXT("takes a picture")));
	}
	Keys.Tap(EKeys::P);
	EXPECT_FALSE(Player->GetPhotoModeWidget());
}

TEST_F(PhotoMode, TheCinemaCameraFocusesOnWhatItLooksAtAndGoesTenSecondsAfterItsUse)
{
	Place(Walker, FVector(900, TowerLane, 0));
	Player->SetControlRotation(FRotator::ZeroRotator);
	Walker->Photo_SetAdvancedPhotoMode(true);
	Advance(0.2);
	UKRCineCameraComponent* const Camera = Walker->GetCinematicCameraComponent();
	// Remembers what the camera's own trace hits, to compare it with the actor that the focus then
	// tracks.
	const AActor* const Seen = [Camera]
	{
		FHitResult Hit;
		return Camera->TraceForObjects(Hit) ? Hit.GetActor() : nullptr;
	}();
	ASSERT_TRUE(Seen);
	Camera->Photo_FocusTrackLookedAtObject();
	EXPECT_EQ(Camera->FocusSettings.FocusMethod, ECameraFocusMethod::Tracking);
	EXPECT_EQ(Camera->FocusSettings.TrackingFocusSettings.ActorToTrack.Get(), Seen);
	Camera->Photo_SetAperture(8);

	// Switching on again after nine seconds must cancel the removal: 18 seconds after the
	// switching off the same component is still there, with its aperture.
	Walker->Photo_SetAdvancedPhotoMode(false);
	Advance(9.0);
	Walker->Photo_SetAdvancedPhotoMode(true);
	Advance(9.0);
	EXPECT_EQ(Walker->GetCinematicCameraComponent(), Camera);
	EXPECT_EQ(Camera->CurrentAperture, 8);
	Camera->Photo_ResetToDefault();
	EXPECT_TRUE(Camera->FocusSettings.TrackingFocusSettings.ActorToTrack.IsNull());

	Walker->Photo_SetAdvancedPhotoMode(false);
	Advance(6.0);
	// Switching off twice must not restart the countdown. At the check 11 seconds have passed
	// since the first time, but only five since the second.
	Walker->Photo_SetAdvancedPhotoMode(false);
	Advance(5.0);
	EXPECT_FALSE(IsValid(Walker->GetCinematicCameraComponent()));
}
