// Ambient sounds follow the listener.

#include "AkAudioEvent.h"
#include "AkComponent.h"
#include "Audio/KRAmbientSoundSpline.h"
#include "Audio/KRAmbientVolume.h"
#include "AudioTypes.h"
#include "Buildings.h"
#include "Components/BrushComponent.h"
#include "ContentClass.h"
#include "Engine/LevelStreaming.h"
#include "FindActor.h"
#include "KRWorldSettings.h"
#include "LocalPlayer.h"
#include "Math/RandomStream.h"
#include "Player/KRPlayerController.h"
#include "SetValue.h"
#include "SeedOf.h"

namespace
{
	// Moves a player's ears about and reads from the posted events what a sound believes about
	// them. OpenFor sets the controller, so it must come before the other calls that use it.
	class Ambience : public FBuildingFixture
	{
	protected:
		/** Opens a map for a player who can float anywhere. */
		FTestWorld& OpenFor(const FString& Map)
		{
			FTestWorld& World = OpenWorld(Map, { NM_Standalone });
			Controller = CastChecked<AKRPlayerController>(AddFloatingPlayer(*this, World));
			return World;
		}

		/** Puts the player's ears to a place, and lets the sounds follow. */
		void ListenFrom(const FVector& Place)
		{
			// The view follows its pawn with the next frame, and not always at the same distance.
			for (int32 Try = 0; Try < 10 && !GetListener().Equals(Place, 1.0); ++Try)
			{
				// Moves the pawn by what the ears still lack, because they are not where the pawn
				// is. After ten tries it goes on from wherever the ears are, so exact checks
				// measure from GetListener.
				Controller->GetPawn()->AddActorWorldOffset(Place - GetListener());
				Tick();
			}
			Advance(0.2, 0.05f);
		}

		FVector GetListener() const
		{
			FVector Listener, Front, Right;
			Controller->GetAudioListenerPosition(Listener, Front, Right);
			return Listener;
		}

		/** Returns the latest of the events that tell of a listener near the volume (or inside it) and of one that has left. */
		static FString GetLastEvent(const AKRAmbientVolume& Volume, const TCHAR* Entered, const TCHAR* Left)
		{
			FString Last;
			// Relies on the active events being in the order of posting, so the last match wins:
			// near, far, near gives near. Events of the other pair are skipped, and with no match
			// the result is empty, which counts as neither near nor inside.
			for (const UAkAudioEvent* Event : Volume.GetAudioComponent()->GetActiveEvents())
			{
				Last = Event->GetName() == Entered || Event->GetName() == Left ? Event->GetName() : Last;
			}
			return Last;
		}
		static bool IsNear(const AKRAmbientVolume& Volume)
		{
			return GetLastEvent(Volume, TEXT("Sound_ReedsNear"), TEXT("Sound_ReedsFar")) == TEXT("Sound_ReedsNear");
		}
		static bool IsInside(const AKRAmbientVolume& Volume)
		{
			return GetLastEvent(Volume, TEXT("Sound_ReedsInside"), TEXT("Sound_ReedsOutside")) == TEXT("Sound_ReedsInside");
		}

		AKRPlayerController* Controller = nullptr;
	};
}

TEST_F(Ambience, AListenerWalksThroughReedsWhileTheirLevelStreams)
{
	FTestWorld& World = OpenFor(TEXT("/Tests/Maps/Reedbeds"));
	ULevelStreaming* const Level = World->GetLevelStreamingForPackageName(TEXT("/Tests/Maps/ReedbedsBeside"));
	// A reference and not a copy, so it shows the volumes that the streamed level adds and removes
	// during the walk.
	const TArray<TObjectPtr<AKRAmbientVolume>>& Volumes = AKRWorldSettings::Get(World.Get())->mAmbientVolumes;
	FRandomStream Random(SeedOf(8));
	int32 NumInside = 0, NumNear = 0, NumFar = 0, NumAsleep = 0;
	for (int32 Step = 0; Step < 120; ++Step)
	{
		// The level comes and goes at any moment, also between a measurement and what follows from it.
		if (Step % 6 == 0)
		{
			// The level is wanted from step 0, unwanted from step 6, wanted again from step 12.
			// Nothing waits for the streaming, so the count below goes by what is visible and not
			// by what was asked for.
			const bool bIsWanted = Step % 12 == 0;
			Level->SetShouldBeLoaded(bIsWanted);
			Level->SetShouldBeVisible(bIsWanted);
		}
		for (int32 Frame = 0; Frame < 4; ++Frame)
		{
			// Four frames of movement without a pause let the listener move on while earlier
			// measurements may still be under way.
			Controller->GetPawn()->AddActorWorldOffset(FVector(Random.FRandRange(-300.f, 300.f), Random.FRandRange(-300.f, 300.f), 0.0));
			Tick();
		}
		// Every third step reaches out to 4500, well past the near limit of 1800, so that distant
		// listeners occur too.
		const float Reach = Step % 3 == 0 ? 4500.f : 2000.f;
		ListenFrom(FVector(Random.FRandRange(-Reach, Reach), Random.FRandRange(-Reach, Reach), 150.0));

		EXPECT_EQ(Volumes.Num(), Level->IsLevelVisible() ? 20 : 0);
		for (const AKRAmbientVolume* const Volume : Volumes)
		{
			if (!Volume->IsSignificant())
			{
				++NumAsleep; // It keeps its state.
				continue;
			}
			const FBox Box = Volume->GetBounds().GetBox();
			const double Distance = FMath::Sqrt(Box.ComputeSquaredDistanceToPoint(GetListener()));
			// Inside means a distance of 0 from the box, and such a listener is near as well. At
			// 1000 it is near only, at 2500 neither.
			ASSERT_EQ(IsInside(*Volume), Distance == 0.0) << Step << " " << testing::PrintToString(Volume->GetName());
			ASSERT_EQ(IsNear(*Volume), Distance < 1800.0) << Step << " " << Distance;
			// The sound must be as far from the listener as the box is, which puts it at the
			// listener inside the volume.
			if (Distance < 1800.0)
			{
				// The sound follows the view one frame later, in which the view may still move a little.
				EXPECT_NEAR(FVector::Dist(Volume->GetAudioComponent()->GetComponentLocation(), GetListener()), Distance, 5.0);
			}
			(Distance == 0.0 ? NumInside : Distance < 1800.0 ? NumNear : NumFar) += 1;
		}
	}
	// Guards against a walk that hardly meets one of the four states and so proves little.
	EXPECT_TRUE(NumInside > 5 && NumNear > 50 && NumFar > 50 && NumAsleep > 50) << NumInside << " " << NumNear << " " << NumFar << " " << NumAsleep;
}

TEST_F(Ambience, TheInnerEventComesFirstAndAVolumeOutOfReachKeepsItsState)
{
	FTestWorld& World = OpenFor(StartMap);
	AKRAmbientVolume* const Reeds = FindActor<AKRAmbientVolume>(World, TEXT("Reeds"));
	const UAkComponent& Sound = *Reeds->GetAudioComponent();
	EXPECT_FALSE(Sound.IsRegistered());

	const FVector Middle = Reeds->GetActorLocation() + FVector(0, 0, 200);
	// A turned view, so that a sound left at its default rotation fails the check below.
	Controller->SetControlRotation(FRotator(-20, 130, 0));
	ListenFrom(Middle);
	FVector Listener, Front, Right;
	Controller->GetAudioListenerPosition(Listener, Front, Right);
	EXPECT_TRUE(Sound.GetForwardVector().Equals(Front, 0.01) && Sound.GetRightVector().Equals(Right, 0.01)) << "it turns with the listener";
	ASSERT_EQ(Sound.GetActiveEvents().Num(), 2);
	EXPECT_TRUE(Sound.IsRegistered() && Sound.IsActive());
	EXPECT_EQ(Sound.GetActiveEvents()[0]->GetName(), TEXT("Sound_ReedsInside"));
	EXPECT_EQ(Sound.GetActiveEvents()[1]->GetName(), TEXT("Sound_ReedsNear"));
	EXPECT_EQ(Sound.GetParameters().FindRef(TEXT("Parameter_Shelter")), 0.5f);

	// While the flag is off, a listener who leaves must not change the state. Once it is on again,
	// the volume has to catch up without another move.
	Controller->mCanAffectAudioVolumes = false;
	ListenFrom(Middle + FVector(2000, 0, 0));
	EXPECT_TRUE(IsInside(*Reeds));
	Controller->mCanAffectAudioVolumes = true;
	Advance(0.2);
	EXPECT_FALSE(IsInside(*Reeds));
	EXPECT_TRUE(IsNear(*Reeds));
	EXPECT_EQ(Sound.GetParameters().FindRef(TEXT("Parameter_Shelter")), 0.f);

	// The volume falls asleep while near was its last event, and that state has to remain.
	ListenFrom(Middle + FVector(40000, 0, 0));
	Advance(1.0);
	EXPECT_FALSE(Sound.IsRegistered());
	EXPECT_TRUE(IsNear(*Reeds)) << "it posts no exit";

	// A shape without a distance counts as far away.
	SetValue(Reeds->GetBrushComponent(), TEXT("bAlwaysCreatePhysicsState"), false);
	// Must exist before the move that provokes the message. The listener returns to the middle, so
	// without the missing distance both states would be true.
	const FLogLines Log;
	ListenFrom(Middle);
	Advance(1.0);
	EXPECT_FALSE(IsInside(*Reeds) || IsNear(*Reeds));
	EXPECT_TRUE(Log.Contains(TEXT("Failed to find distance.")));
}

TEST_F(Ambience, ABrookSoundsOnlyForThoseNearIt)
{
	FTestWorld& World = OpenFor(StartMap);
	AKRAmbientSoundSpline* const Brook = FindActor<AKRAmbientSoundSpline>(World);
	const UAkComponent* const Sound = Brook->FindComponentByClass<UAkComponent>();
	EXPECT_FALSE(Sound->IsRegistered());
	EXPECT_NEAR(Brook->GetSignificanceRange(), 6000.f, 100.f);
	// At 4000 to the side, the listener is within the range of about 6000.
	ListenFrom(Brook->GetActorLocation() + FVector(0, 4000, 200));
	Advance(1.0);
	EXPECT_TRUE(Sound->IsRegistered() && Sound->HasActiveEvents());
	ListenFrom(FVector(0, 0, 200));
	Advance(1.0);
	// Both must be over: unlike the reeds, the brook may keep no event when it falls asleep.
	EXPECT_FALSE(Sound->IsRegistered() || Sound->HasActiveEvents());
}

TEST_F(Ambience, WaterHearsOfTheCameraInIt)
{
	// The counters are static and outlive a world, so they start from zero here.
	UWaterEvents::NumEntered = UWaterEvents::NumExited = 0;
	FTestWorld& World = OpenFor(StartMap);
	const FVector Place(5000, 5000, 1000);
	AKRWaterVolume* const Water = World->SpawnActor<AKRWaterVolume>(AKRWaterVolume::StaticClass(), FTransform(Place), FActorSpawnParameters());
	ListenFrom(Place); // Without sounds, nothing happens.
	// The listener is in the water already when the sounds arrive, so entering must be reported
	// without a move, and once rather than with each frame.
	SetValue<TSubclassOf<UKRWaterAudio>>(Water, TEXT("mWaterAudio"),
		MakeContentClass(TEXT("LoudWater"), UKRWaterAudio::StaticClass(),
			{ { TEXT("OnCameraEnteredWater"), TEXT("/Script/TestAudio.WaterEvents:Enter") },
				{ TEXT("OnCameraExitedWater"), TEXT("/Script/TestAudio.WaterEvents:Exit") } }));
	Advance(0.5);
	EXPECT_EQ(UWaterEvents::NumEntered, 1);
	// A rise of 110 takes the listener out through the top, which must count one exit and no
	// second entry.
	ListenFrom(Place + FVector(0, 0, 110));
	EXPECT_EQ(UWaterEvents::NumEntered, 1);
	EXPECT_EQ(UWaterEvents::NumExited, 1);
}
