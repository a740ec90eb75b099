/*
 * Checks the height of the player's eyes through crouching, sliding, standing up and riding a
 * wire. The first test runs a simple model beside the walker and compares both after each frame.
 * The other two follow the eyes through a slide, first in one world for sudden jumps, then on a
 * server and a client for the gap between them.
 */
#include "Components/CapsuleComponent.h"
#include "GameFramework/SpringArmComponent.h"
#include "Walkers.h"

namespace
{
	/** Eyes that move from one height to another by a plain ease with the exponent 3. */
	struct FPlainEyes
	{
		void Start(double InFrom, double InTo, double InProgress, double InSpeed)
		{
			From = InFrom;
			To = InTo;
			Progress = InProgress;
			Speed = InSpeed;
		}
		// Eases in up to the middle and mirrors that on the way out. From 0 to 64 at speed 3, the
		// first 0.1 s bring the progress to 0.3, the share to 4 * 0.027 = 0.108 and the height to
		// about 6.9.
		double Step(double Seconds)
		{
			Progress = FMath::Min(Progress + Speed * Seconds, 1.0);
			const double Left = 2 - 2 * Progress;
			const double Share = Progress < 0.5 ? 4 * Progress * Progress * Progress : 1 - Left * Left * Left / 2;
			return From + (To - From) * Share;
		}

		double From = 0, To = 64, Progress = 1, Speed = 3;
	};
}

class EyeHeight : public FWalkerFixture
{
public:
	double GetWorldEyeHeight() const { return Walker->GetCameraComponentWorldLocation().Z; }
};

TEST_F(EyeHeight, EveryChangeOfStanceBlendsAlsoFromTheMiddleOfAnother)
{
	OpenCourse();
	FPlainEyes Eyes;
	// A ride along a wire changes the speed for good, to what it is here anyway.
	const struct
	{
		const TCHAR* Change;
		double Seconds;
	} Script[] = { { TEXT("Crouch"), 0.2 }, { TEXT("Stand"), 0.1 }, { TEXT("Crouch"), 0.5 }, { TEXT("Stand"), 0.5 }, { TEXT("Grab"), 0.15 },
		{ TEXT("LetGo"), 0.1 }, { TEXT("Grab"), 0.5 }, { TEXT("LetGo"), 0.5 } };
	for (const auto& [Change, Seconds] : Script)
	{
		const FString Name = Change;
		if (Name == TEXT("Crouch"))
		{
			Walker->Crouch();
		}
		else if (Name == TEXT("Stand"))
		{
			Walker->UnCrouch();
		}
		else if (Name == TEXT("Grab"))
		{
			Walker->OnZiplineStarted();
			Eyes.Start(64, 140, 0, 3);
		}
		else
		{
			Walker->OnZiplineEnded();
			Eyes.Start(140, 64, 1 - Eyes.Progress, 3);
		}
		for (int32 Frame = FMath::RoundToInt(Seconds / DefaultStep); Frame > 0; --Frame)
		{
			// Crouch and UnCrouch only make a request. The stance flips during a tick, so the
			// model starts its blend in the frame where the flag changes.
			const bool bWasCrouched = Walker->bIsCrouched;
			Tick();
			if (Walker->bIsCrouched != bWasCrouched)
			{
				// Heights are relative to the body's centre, which moves by 32: 64 + 32 = 96 going
				// down, 32 - 32 = 0 going up. Standing up continues from the mirrored progress: a
				// crouch broken off at 0.6 resumes at 0.4, which keeps the view in place.
				Walker->bIsCrouched ? Eyes.Start(96, 32, 0, 3) : Eyes.Start(0, 64, 1 - Eyes.Progress, 3);
			}
			const double Expected = Eyes.Step(DefaultStep);
			ASSERT_NEAR(Walker->GetCurrentCameraHeight(), Expected, 0.01) << testing::PrintToString(Name) << ", frames left: " << Frame;
			ASSERT_NEAR(Walker->GetSpringArmComponent()->GetRelativeLocation().Z, Expected, 0.01);
		}
	}
	EXPECT_NEAR(Walker->GetRelativeCameraHeight(), 0, 0.01);
}

TEST_F(EyeHeight, TheViewSinksIntoASlideAndRisesAgainWithoutAJump)
{
	OpenCourse();
	Place(Walker, FVector(-9000, -5000, 0));
	Sprint(true);
	Push(FVector::ForwardVector, 2.0);
	ASSERT_TRUE(Movement->GetIsSprinting());

	const double Ground = Feet().Z;
	double LowestEyes = 1000, LargestStep = 0, Last = GetWorldEyeHeight();
	bool bSlid = false, bCrouched = false;
	for (int32 Frame = 0; Frame < 240; ++Frame)
	{
		// Crouching at a sprint begins the slide. The key is held long enough for it to end in a
		// plain crouch before he stands up at frame 150.
		if (Frame == 0)
		{
			Walker->Crouch();
		}
		else if (Frame == 150)
		{
			Walker->UnCrouch();
		}
		Walker->AddMovementInput(FVector::ForwardVector);
		Tick();
		bSlid |= Walker->IsSliding();
		bCrouched |= bSlid && !Walker->IsSliding() && Walker->bIsCrouched;
		const double Eyes = GetWorldEyeHeight();
		LargestStep = FMath::Max(LargestStep, FMath::Abs(Eyes - Last));
		LowestEyes = FMath::Min(LowestEyes, Eyes - Ground);
		Last = Eyes;
	}
	EXPECT_TRUE(bSlid && bCrouched);
	EXPECT_NEAR(LowestEyes, 40 + 8, 3);
	EXPECT_LT(LargestStep, 40);
	// Half the body's height plus the eyes above its centre: 160 over the ground, the same as
	// before the slide.
	EXPECT_NEAR(Last - Ground, 96 + 64, 0.5);
}

TEST_F(EyeHeight, TheServerLooksFromTheSameHeightWhileARemotePlayerCrouchesAndSlides)
{
	FTestWorld& Server = OpenWorld(CourseMap);
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	Control(Client);
	AKRCharacterPlayer* const AtServer = CastChecked<AKRCharacterPlayer>((*Server->GetPlayerControllerIterator())->GetPawn());
	Place(AtServer, FVector(-9000, -5000, 0));
	Advance(1.0);

	Sprint(true);
	Push(FVector::ForwardVector, 1.0);
	double LargestGap = 0, LastEyes = 0;
	for (int32 Frame = 0; Frame < 200; ++Frame)
	{
		// Crouches at frames 0 and 100 and stands up at 50 and 150. Forward input ends at 100, so
		// the second crouch happens without a push.
		if (Frame % 50 == 0)
		{
			Frame % 100 == 0 ? Walker->Crouch() : Walker->UnCrouch();
		}
		if (Frame < 100)
		{
			Walker->AddMovementInput(FVector::ForwardVector);
		}
		Tick();
		// What a client reports arrives in the next frame.
		if (Frame > 0)
		{
			// Compares with the client's eyes of the previous frame, hence the skipped first pass,
			// where no such value exists yet.
			LargestGap = FMath::Max(LargestGap, FMath::Abs(AtServer->GetPawnViewLocation().Z - LastEyes));
		}
		LastEyes = Walker->GetPawnViewLocation().Z;
	}
	EXPECT_LT(LargestGap, 25);
	Advance(0.5);
	EXPECT_NEAR(AtServer->GetPawnViewLocation().Z, Walker->GetPawnViewLocation().Z, 0.5);
}
