/*
 * Exercises what a player's controller does with the map and with what the players share:
 * attention pings, map markers and their highlights, visited areas, colour presets and swatches,
 * and also effects on the player's own machine such as photo mode and the sound of wind. The
 * shared cases send a request from one client, let time pass, and then compare what the server and
 * the clients hold, so a missing pause would read the state before it has travelled. Much of the
 * input is broken on purpose: numbers that are not finite, slots out of range and names that are
 * too long. The local cases run in a world without a server and look at the result directly.
 */
#include "AkComponent.h"
#include "Camera/PlayerCameraManager.h"
#include "ControllerFixture.h"
#include "Factory/KRFactoryCustomizationDescriptor.h"
#include "Factory/KRSwatchGroup.h"
#include "FindActor.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "GameplayEventsSubsystem.h"
#include "HAL/PlatformProcess.h"
#include "KRGameplayEventTags.h"
#include "Keys.h"
#include "Map/KRMapCompassSettings.h"
#include "Map/KRMapManager.h"
#include "Map/KRMapMarkerWrapper.h"
#include "Misc/CoreDelegates.h"
#include "Representation/KRActorRepresentationManager.h"
#include "Representation/KRAttentionPingActor.h"
#include "SetValue.h"
#include "UI/KRGameUI.h"
#include "UI/KRHUD.h"
#include "UI/KRUISettings.h"
#include "Walkers.h"

namespace
{
	/** A server and two clients. */
	class Sharing : public FControllerFixture
	{
	public:
		static AKRMapManager& MapOf(UWorld* World) { return *AKRMapManager::Get(World); }

		// Members are initialised in the order of their declaration. The server must stay first
		// because both clients connect to it, and the list of worlds must stay last because it
		// takes the addresses of all three.
		FTestWorld& Server = Open();
		FTestWorld& Ada = Connect(Server, TEXT("Ada"));
		FTestWorld& Bo = Connect(Server, TEXT("Bo"));
		const TArray<FTestWorld*> Worlds = { &Server, &Ada, &Bo };
	};

	class LocalView : public FControllerFixture
	{
	public:
		FTestWorld& World = OpenAlone();
		// It reads World, so it has to be declared after it.
		AKRPlayerController& Player = PlayerOf(World);
	};
}

TEST_F(Sharing, APingAppearsForAllOnTheGroundOrAtHeightZero)
{
	// One request has a broken location and the other a broken normal. Neither may leave a ping on
	// the server.
	PlayerOf(Ada).Server_SpawnAttentionPingActor(FVector(NotANumber, 0, 0), FVector::UpVector);
	PlayerOf(Ada).Server_SpawnAttentionPingActor(FVector::ZeroVector, FVector(0, Infinity, 0));
	Advance(1);
	ASSERT_FALSE(FindActor<AKRAttentionPingActor>(Server));

	// The second trace ends above the ground.
	for (const float Lowest : { -1000.f, 500.f })
	{
		// The trace from 1000 to -1000 passes the ground, while the one from 1000 to 500 stops
		// above it. Both must end at height zero.
		ChangeDefaults<UKRMapCompassSettings>()->mHighestWorldLocation = 1000.f;
		GetMutableDefault<UKRMapCompassSettings>()->mLowestWorldLocation = Lowest;
		PlayerOf(Ada).SpawnAttentionPingFrom2DLoc(FVector2D(0.6, 0.3));
		Advance(1);
		for (FTestWorld* World : Worlds)
		{
			const AKRAttentionPingActor* Ping = FindActor<AKRAttentionPingActor>(*World);
			ASSERT_TRUE(Ping);
			EXPECT_EQ(Ping->GetOwningPlayerState(), StateOf(*World, TEXT("Ada")));
			// The place fits a map that is 100000 units wide with its middle at the origin: (0.6 -
			// 0.5) * 100000 = 10000 and (0.3 - 0.5) * 100000 = -20000.
			EXPECT_TRUE(Ping->GetActorLocation().Equals(FVector(10000, -20000, 0), 1.0));
			EXPECT_TRUE(Ping->GetActorUpVector().Equals(FVector::UpVector, 0.01));
		}
		// Both clients must have lost the ping before the next round, or that round could find the
		// old ping and pass without a new one.
		ASSERT_TRUE(AdvanceUntil([&] { return !FindActor<AKRAttentionPingActor>(Bo) && !FindActor<AKRAttentionPingActor>(Ada); }, 15));
	}
}

TEST_F(Sharing, PingsAtAbsurdPlacesHarmNobodyAndGoAway)
{
	for (int32 Index = 0; Index < 200; ++Index)
	{
		// The sign alternates and the size grows from 1 over -30 and 900 to about 10 to the power
		// of 294. That still fits a double, so a check for finite numbers alone lets all of these
		// through.
		const double Far = FMath::Pow(-30.0, double(Index));
		PlayerOf(Ada).Server_SpawnAttentionPingActor(FVector(Far, -Far, Far), FVector(Far, 0, Far));
	}
	Advance(1);
	// Without this the test would also pass if the server refused each request.
	ASSERT_TRUE(FindActor<AKRAttentionPingActor>(Bo));
	// The server lets so many pings wait for their turn.
	Advance(30);
	for (FTestWorld* World : Worlds)
	{
		EXPECT_FALSE(FindActor<AKRAttentionPingActor>(*World));
	}
	EXPECT_TRUE(StateOf(Server, TEXT("Ada")) && StateOf(Server, TEXT("Bo")));
}

TEST_F(Sharing, AMarkerBeyondTheLastSlotLeavesFreeSlotsBelowIt)
{
	FMapMarker Marker, Added;
	// An empty list has to grow to three slots for ID 2, which leaves slots 0 and 1 free.
	Marker.MarkerID = 2;
	PlayerOf(Ada).Server_AddMapMarker(Marker);
	Advance(1);
	ASSERT_EQ(MapOf(Bo).GetMapMarkerSlots().Num(), 3);
	ASSERT_TRUE(MapOf(Bo).AddNewMapMarker(FMapMarker(), Added));
	// The lowest free slot is taken, not a fourth one at the end.
	EXPECT_EQ(Added.MarkerID, 0);
}

TEST_F(Sharing, MarkersReachEverybodyAndBadOnesNobody)
{
	FMapMarker Marker, Added;
	Marker.Name = TEXT("Clay");
	ASSERT_TRUE(PlayerOf(Ada).AddMapMarkerFrom2DLoc(Marker, FVector2D(0.6, 0.3), Added));
	// Each copy starts from the marker that was accepted, so the one field changed below is the
	// reason for its refusal.
	FMapMarker Bad[] = { Added, Added, Added, Added, Added };
	Bad[0].Scale = NotANumber;
	Bad[1].Color.G = Infinity;
	Bad[2].MarkerID = 250;
	Bad[3].MarkerID = FMapMarker::InvalidID;
	Bad[4].CategoryName = FString::ChrN(1000, TEXT('x'));
	for (FMapMarker& Each : Bad)
	{
		// A bad marker that got through with the ID of the good one would show by this name in the
		// slot of "Clay", and one with another ID by the number of slots.
		Each.Name = TEXT("Bad");
		PlayerOf(Ada).Server_AddMapMarker(Each);
	}
	Marker.Name = Bad[4].CategoryName;
	EXPECT_FALSE(PlayerOf(Ada).AddMapMarkerFrom2DLoc(Marker, FVector2D(0.6, 0.3), Added)) << "The server would refuse it, so the client must too.";
	// A negative ID must neither remove the good marker nor reach outside the list.
	PlayerOf(Ada).Server_RemoveMapMarker(-1);
	Advance(1);
	for (FTestWorld* World : Worlds)
	{
		const TArray<FMapMarker>& Slots = MapOf(*World).GetMapMarkerSlots();
		ASSERT_EQ(Slots.Num(), 1);
		EXPECT_EQ(Slots[0].Name, TEXT("Clay"));
		EXPECT_TRUE(Slots[0].Location.Equals(FVector(10000, -20000, 0), 1.0));
	}

	// Returns in how many of the three worlds Bo has a highlight, so 3 means that everybody sees
	// it. On the way it checks that Ada has none in any of them.
	const auto CountHighlights = [&]
	{
		int32 Num = 0;
		for (FTestWorld* World : Worlds)
		{
			Num += MapOf(*World).GetHighlightedActorRepresentation(StateOf(*World, TEXT("Bo"))) != nullptr;
			EXPECT_FALSE(MapOf(*World).GetHighlightedActorRepresentation(StateOf(*World, TEXT("Ada")))) << "Bo may not change her highlight.";
		}
		return Num;
	};
	PlayerOf(Bo).Server_SetHighlighMarker(StateOf(Bo, TEXT("Bo")), 0);
	// Bo names Ada's state in his own request. The check inside CountHighlights shows that it had
	// no effect.
	PlayerOf(Bo).Server_SetHighlighMarker(StateOf(Bo, TEXT("Ada")), 0);
	Advance(1);
	EXPECT_EQ(CountHighlights(), 3);
	// Ada tries to clear Bo's highlight by passing null, and the count has to stay at 3.
	PlayerOf(Ada).Server_SetHighlightRepresentation(StateOf(Ada, TEXT("Bo")), nullptr);
	Advance(1);
	EXPECT_EQ(CountHighlights(), 3);
	// A player may remove a marker that another one has made, and the highlight that pointed to it
	// goes too.
	PlayerOf(Bo).Server_RemoveMapMarker(0);
	Advance(1);
	EXPECT_EQ(CountHighlights(), 0);
	// The slot stays in the list as an invalid marker, so the IDs of other markers would not
	// shift.
	EXPECT_FALSE(MapOf(Ada).GetMapMarkerSlots()[0].IsValid());
}

TEST_F(Sharing, EnteringAnAreaIsAnnouncedOnceAndRemembered)
{
	const UClass* const Meadow = LoadContentClass(TEXT("Map/Area_Meadow"));
	const UClass* const Diggings = LoadContentClass(TEXT("Map/Area_Diggings"));
	// Moves both the server's and the client's copy of the character, so that the two agree about
	// where she is, and then leaves time for the area to be noticed.
	const auto GoTo = [&](double X, double Y)
	{
		for (FTestWorld* World : { &Server, &Ada })
		{
			FWalkerFixture::Place(StateOf(*World, TEXT("Ada"))->GetOwningController()->GetCharacter(), FVector(X, Y, 0));
		}
		Advance(3);
	};
	GoTo(0, 0);
	const int32 NumBefore = StateOf(Server, TEXT("Ada"))->GetVisitedAreas().Num(); // The area in which she started may be another one.
	UEventCounter* const Entries = NewCounter();
	// The listener is added after the first move, so that the area she starts in is not counted.
	PlayerOf(Ada).MapAreaEntered.AddDynamic(Entries, &UEventCounter::OnArea);
	// This is still the same meadow, so nothing may be announced.
	GoTo(1000, 2000);
	EXPECT_EQ(PlayerOf(Ada).GetCurrentMapArea().Get(), Meadow);
	EXPECT_EQ(Entries->Num, 0);
	GoTo(-33000, -22000);
	EXPECT_EQ(PlayerOf(Ada).GetCurrentMapArea().Get(), Diggings);
	EXPECT_FALSE(PlayerOf(Ada).HasCurrentAreaBeenPreviouslyVisited());
	GoTo(0, 0);
	EXPECT_TRUE(PlayerOf(Ada).HasCurrentAreaBeenPreviouslyVisited());
	// The two entries are the diggings and the return to the meadow. Only the diggings were new,
	// hence one more visited area below.
	EXPECT_EQ(Entries->Num, 2);
	EXPECT_EQ(StateOf(Server, TEXT("Ada"))->GetVisitedAreas().Num(), NumBefore + 1);
	EXPECT_TRUE(Server->GetGameState<AKRGameState>()->IsMapAreaVisisted(const_cast<UClass*>(Diggings)));
}

TEST_F(FControllerFixture, AHostWhoseTravelFailsStillDiscoversAreas)
{
	UClass* const Diggings = LoadContentClass(TEXT("Map/Area_Diggings"));
	FTestWorld& Hosted = Open(TEXT("?listen"), { NM_ListenServer });
	AddLocalPlayer(Hosted);
	Advance(1);
	ASSERT_TRUE(Hosted->ServerTravel(TEXT("/Game/Maps/Start")));
	// The address is changed after ServerTravel has accepted the real map, so that the failure
	// comes later, when the map is to be loaded.
	Hosted->NextURL = TEXT("/Game/Maps/Gone"); // as if the map had gone since
	const FLogLines Log;
	ASSERT_TRUE(AdvanceUntil([&] { return Log.Count(TEXT("The game goes on")) > 0; }));

	// The old world has to be fully usable after the failed travel, including the check for areas.
	FWalkerFixture::Place(PlayerOf(Hosted).GetCharacter(), FVector(-33000, -22000, 0));
	Advance(3);
	EXPECT_EQ(PlayerOf(Hosted).GetCurrentMapArea().Get(), Diggings);
}

TEST_F(Sharing, PresetsAndDefaultSwatchesReachTheOtherPlayers)
{
	UClass* const Swatch = LoadContentClass(TEXT("Customization/Swatch_Slot3"));
	PlayerOf(Ada).AddPlayerColorPreset(FText::FromString(TEXT("Rust")), FLinearColor::Red);
	PlayerOf(Ada).AddPlayerColorPreset(FText::FromString(TEXT("Void")), FLinearColor(NotANumber, 0, 0));
	PlayerOf(Ada).AddPlayerColorPreset(FText::FromString(TEXT("Moss")), FLinearColor::Green);
	// "Void" has a broken colour and is refused, so the list is Rust, Moss and index 2 does not
	// exist. Removing index 0 then leaves Moss alone.
	PlayerOf(Ada).RemovePlayerColorPresetAtIndex(2);
	PlayerOf(Ada).RemovePlayerColorPresetAtIndex(0);
	PlayerOf(Ada).SetDefaultSwatchForBuildableGroup(UKRSwatchGroup_Pipeline::StaticClass(), Swatch);
	Advance(2);

	const AKRGameState& Seen = *Bo->GetGameState<AKRGameState>();
	ASSERT_EQ(Seen.GetPlayerColorPresets().Num(), 1);
	EXPECT_EQ(Seen.GetPlayerColorPresets()[0].PresetName.ToString(), TEXT("Moss"));
	EXPECT_EQ(Seen.GetCurrentSwatchForSwatchGroup(UKRSwatchGroup_Pipeline::StaticClass()).Get(), Swatch);
}

TEST_F(Sharing, PresetsAreLimitedInNumberAndInTheLengthOfTheirNames)
{
	FText Nested = FText::FromString(TEXT("x"));
	for (int32 Depth = 0; Depth < 5; ++Depth)
	{
		// Each round repeats the text eight times, so five rounds give 8 * 8 * 8 * 8 * 8 = 32768
		// letters from a format that is itself tiny.
		Nested = FText::Format(FText::FromString(TEXT("{0}{0}{0}{0}{0}{0}{0}{0}")), Nested);
	}
	PlayerOf(Ada).Server_AddPlayerColorPreset(Nested, FLinearColor::Red);
	PlayerOf(Ada).Server_AddPlayerColorPreset(FText::FromString(FString::ChrN(5000, TEXT('x'))), FLinearColor::Red);
	// Two presets are there already, so the last two of these are over the limit and must be
	// dropped.
	for (int32 Index = 0; Index < AKRPlayerController::MaxColorPresets; ++Index)
	{
		PlayerOf(Ada).AddPlayerColorPreset(FText::AsNumber(Index), FLinearColor::Red);
	}
	Advance(3);

	const auto& Presets = Bo->GetGameState<AKRGameState>()->GetPlayerColorPresets();
	ASSERT_EQ(Presets.Num(), AKRPlayerController::MaxColorPresets);
	// The nested text is stored with an empty name, while the plain long name in the next slot is
	// cut to the greatest length.
	EXPECT_TRUE(Presets[0].PresetName.IsEmpty());
	EXPECT_EQ(Presets[1].PresetName.ToString().Len(), AKRPlayerController::MaxColorPresetNameLength);
	EXPECT_EQ(Presets[2].PresetName.ToString(), TEXT("0")) << "An honest client may pass any kind of text.";
}

TEST_F(LocalView, MarkerModePlacesStampsAndFindsThemAgainUntilAWidgetOpens)
{
	AKRMapManager& Map = *AKRMapManager::Get(World.Get());
	SetValue(&Map, TEXT("mMaxNumMapMarkers"), 2);
	Player.EnterMapMarkerMode();

	// Looks down at the ground in the given direction, presses the key and returns the dialog by
	// its name, or null if none was opened.
	const auto PressAt = [&](double Yaw)
	{
		Player.SetControlRotation(FRotator(-45, Yaw, 0));
		Advance(0.5);
		Player.OnAddMapMarkerPressed();
		return FindObject<UKRInteractWidget>(Player.GetGameInstance(), TEXT("AddMapMarkerWidget"));
	};
	// The second press hits the stamp of the first.
	const struct
	{
		double Yaw;
		bool bIsNew;
		// The first press makes marker 0, the second finds it again, and the third looks elsewhere
		// and makes marker 1. With a limit of two, the list is then full.
		int32 ID;
	} Presses[] = { { 0, true, 0 }, { 0, false, 0 }, { 90, true, 1 } };
	UKRInteractWidget* Dialog = nullptr;
	for (const auto& Press : Presses)
	{
		Dialog = PressAt(Press.Yaw);
		const UKRMapMarkerWrapper* const Wrapper = Dialog ? Cast<UKRMapMarkerWrapper>(Dialog->mInteractObject) : nullptr;
		ASSERT_TRUE(Wrapper);
		EXPECT_EQ(Wrapper->mIsNewMarker, Press.bIsNew) << Press.Yaw;
		EXPECT_EQ(Wrapper->mMapMarker.MarkerID, Press.ID) << Press.Yaw;
		EXPECT_FALSE(Player.IsInMapMarkerMode()) << "The dialog ends it.";
		Player.GetGameUI()->PopAllWidgets();
		Player.EnterMapMarkerMode();
		// The closed dialog may still exist as an object. Under its old name the next search would
		// find it instead of a new one, and the last press below would seem to open a dialog.
		Dialog->Rename(*MakeUniqueObjectName(Player.GetGameInstance(), Dialog->GetClass()).ToString());
	}
	EXPECT_FALSE(PressAt(180)) << "There is no room for a third marker.";
	ASSERT_EQ(Map.GetMapMarkerSlots().Num(), 2);
	EXPECT_EQ(Map.GetMapMarkerSlots()[1].MapMarkerType, ERepresentationType::RT_Stamp);
}

TEST_F(LocalView, TheScreenshotCommandHasItsOnlyDotBehindTheQuotedPath)
{
	const FString Command = Player.GetScreenshotPath(false);
	// The dots are taken out of the user's folder, since the command must not have one before the
	// file extension.
	const FString UserDir = FString(FPlatformProcess::UserDir()).Replace(TEXT("."), TEXT(""));
	EXPECT_TRUE(Command.StartsWith(TEXT("Shot nosuffix filename=\"") + UserDir + TEXT("My Games/")));
	EXPECT_TRUE(Command.Contains(TEXT("/My Games/Tessellaris/Screenshots/Screenshot2")));
	// The text from one character before the first dot must be the closing quote and the
	// extension, which proves that no dot comes earlier.
	EXPECT_EQ(Command.Mid(Command.Find(TEXT(".")) - 1), TEXT("\".png"));
}

TEST_F(LocalView, PhotoModeHidesTheHUDAndDisablesTheHotbarUntilItIsLeft)
{
	// Jumping is blocked for a reason of its own and stays blocked. The block on the chat follows
	// photo mode and is gone once that is left.
	Player.SetDisabledInputGate({ .mJump = true, .mChat = true });
	for (const bool bIsOn : { true, false })
	{
		// Set to a wrong value in both rounds, so that entering and leaving each have to restore
		// 90.
		Player.PlayerCameraManager->DefaultFOV = 20.f;
		Player.EnablePhotoMode(bIsOn);
		const FDisabledInputGate Gate = Player.GetDisabledInputGate();
		EXPECT_EQ(Player.GetHUD<AKRHUD>()->GetTavriMode(), bIsOn);
		EXPECT_TRUE(Gate.mHotbar == bIsOn && Gate.mChat == bIsOn && Gate.mJump && !Gate.mCrouch);
		EXPECT_EQ(Player.PlayerCameraManager->DefaultFOV, 90.f);
	}
}

TEST_F(LocalView, SpeedIsHeardAsWindAndReportedOncePerCrossing)
{
	UAkComponent* const Wind = NewObject<UAkComponent>(&Player);
	SetValue<TObjectPtr<UAkComponent>>(&Player, TEXT("mMovementWindComp"), Wind);
	UCharacterMovementComponent& Movement = *Player.GetCharacter()->GetCharacterMovement();
	// A frame of one second is too long to be smoothed, and closes half of the gap that is heard as a gust.
	const auto HearAt = [&](double Speed)
	{
		Movement.Velocity = FVector(0, Speed, 0);
		Player.PlayerTick(1.f);
		return Wind->GetParameters().FindRef(TEXT("MoveWindSpeed"));
	};
	// Half of the gap of 5000 is left after the first tick, and 2500 is heard as 2499. The second
	// tick halves it again to 1250, heard as 1249.
	EXPECT_FLOAT_EQ(HearAt(5000), 5000.f + 2499.f);
	// The velocity points along Y, so the sound sits 180 units ahead of the body in the direction
	// of movement.
	EXPECT_TRUE(Wind->GetComponentLocation().Equals(Player.GetPawn()->GetActorLocation() + FVector(0, 180, 0)));
	EXPECT_FLOAT_EQ(HearAt(5000), 5000.f + 1249.f);

	Movement.SetMovementMode(MOVE_Falling);
	// Slowing down from 5000 to 100 adds no gust, so the first value is plain. From the third
	// second of the fall on it is doubled.
	for (const float Expected : { 100.f, 100.f, 200.f, 200.f })
	{
		EXPECT_FLOAT_EQ(HearAt(100), Expected) << "A long fall doubles the wind.";
	}
	HearAt(5000);
	const TArray<FGameplayEvent>& Events = World.GetGameInstance()->GetSubsystem<UGameplayEventsSubsystem>()->GetEvents();
	const auto IsAboutSpeed = [](const FGameplayEvent& Event) { return Event.Tag == KRGameplayEventTags::SpeedTargetReachedForAchievement; };
	// The first two ticks at 5000 are one crossing. The slow fall lies between them and the last
	// tick, which is the second one.
	EXPECT_EQ(Events.FilterByPredicate(IsAboutSpeed).Num(), 2);
}

TEST_F(LocalView, TheEngineIsToldThePointOfViewInEveryFrame)
{
	TArray<FVector> Views;
	const FDelegateHandle Listener = FCoreDelegates::QVT_PlayerLocationChanged.AddLambda([&](FVector Location, FRotator) { Views.Add(Location); });
	Player.PlayerTick(0.1f);
	// The delegate is global and the lambda refers to a local array, so it must be removed before
	// the test ends.
	FCoreDelegates::QVT_PlayerLocationChanged.Remove(Listener);

	FVector Location;
	FRotator Rotation;
	Player.GetPlayerViewPoint(Location, Rotation);
	ASSERT_EQ(Views.Num(), 1);
	EXPECT_EQ(Views[0], Location);
}

TEST_F(LocalView, HitFeedbackReachesTheDelegateOfItsKindOnly)
{
	UEventCounter* const WeakSpots = NewCounter();
	Player.GetHUD<AKRHUD>()->mOnHitFeedbackWeakSpot.AddDynamic(WeakSpots, &UEventCounter::OnHit);
	for (const EHitFeedbackType Type : { EHitFeedbackType::Normal, EHitFeedbackType::WeakSpot, EHitFeedbackType::Armor, EHitFeedbackType(9) })
	{
		Player.Client_NotifyHitFeedback(Type, nullptr, nullptr);
	}
	// Four kinds are sent, one of them made from a bare number, and only the weak spot may raise
	// this delegate.
	EXPECT_EQ(WeakSpots->Num, 1);
}
