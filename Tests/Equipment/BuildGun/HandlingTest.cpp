/*
 * Plays the build gun through simulated keys, aim and direct calls, and compares what the client's
 * and the server's copies of the gun, the hologram and the world make of it. The common course is
 * to add a builder, choose a recipe, look at a place near the site, act, and let time pass so that
 * both sides can agree before the expectations are read. Class defaults and replacement hologram
 * classes must be set before the builder or hologram that uses them exists. User options outlive a
 * test, so the fixture's destructor sets them again.
 */
#include "BuildGunFixture.h"
#include "Character/KRHealthComponent.h"
#include "Components/BoxComponent.h"
#include "Components/StaticMeshComponent.h"
#include "InputMappingContext.h"
#include "KRGameState.h"
#include "KRGameplayTags.h"
#include "Lightweights.h"
#include "LocalPlayer.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Factory/KRCustomizationRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRRecipeShortcut.h"
#include "SeedOf.h"
#include "Settings/KRGameUserSettings.h"
#include "UI/KRInteractWidget.h"
#include "ValueOf.h"

namespace
{
	class Handling : public FBuildGunFixture
	{
	public:
		~Handling() override
		{
			// The settings object is shared by the whole process. Without these two lines, a test
			// that never sets the options would inherit them from whichever test ran before it.
			SetOption(TEXT("KR.UsingOnReleaseBuilding"), FVariant(false));
			SetOption(TEXT("KR.HologramRotationMode"), FVariant(0));
		}

		static void SetOption(const TCHAR* Name, const FVariant& Value)
		{
			UKRGameUserSettings::GetKRGameUserSettings()->ForceSetOptionValue(Name, Value, nullptr);
		}

		// Returns with a smelter hologram aimed at the site and nothing clicked yet. A replacement
		// hologram class must be in place before this call.
		FTestBuilder AimSmelter()
		{
			const FTestBuilder Builder = AddBuilder();
			Builder.Choose(SmelterRecipe);
			Builder.LookAt(Site);
			return Builder;
		}

		void Scroll(const FTestBuilder& Builder, double Notches)
		{
			// One notch turns a hologram by 10 degrees in these tests, so 3 notches give 30. The
			// wait afterwards gives the server's hologram time to get the same value.
			Builder.Keys.Move(EKeys::MouseWheelAxis, Notches);
			Advance(0.2);
		}

		static bool IsBound(const FTestBuilder& Builder, const FString& Context)
		{
			// The contexts are objects inside one asset package, so the caller passes just the
			// object name that follows the dot. The answer is that of the client's input
			// subsystem.
			return Builder.Keys.GetSubsystem().HasMappingContext(
				LoadObject<UInputMappingContext>(nullptr, *(TEXT("/Game/BuildGun/Input_BuildGun.") + Context)));
		}
	};
}

TEST_F(Handling, AClientSamplesTurnsAndBuildsByKeysAlone)
{
	AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(LoadContentClass(SmelterRecipe));
	// This is the machine to be sampled. It stands 2000 to the side, so that the site stays free,
	// and it counts as one of the two smelters expected at the end.
	PutMachine(TEXT("Smelter"), Site + FVector(0, 2000, 0));
	const FTestBuilder Builder = AddBuilder();
	// The line gets worse only after the builder has joined, so that the join itself is not
	// delayed. From here on, fixed waits are not enough for single events, and the test polls with
	// a limit of 10 seconds.
	NetSockets::SetLocalConditions({ .Delay = 0.1, .Jitter = 0.03, .Loss = 0.1, .Seed = SeedOf(1) });

	Builder.LookAt(Site + FVector(0, 2000, 100));
	Builder.Keys.Tap(EKeys::MiddleMouseButton);
	ASSERT_TRUE(AdvanceUntil([&] { return Builder.Hologram() && Builder.ServerHologram(); }, 10));
	Builder.LookAt(Site);
	Scroll(Builder, 3);
	Advance(1);
	// Taken before the click, because afterwards Hologram() returns the next one. The building on
	// the server is compared with this transform.
	const FTransform Aimed = Builder.Hologram()->GetActorTransform();
	EXPECT_LT(FVector::Dist(Aimed.GetLocation(), Site), 10);
	EXPECT_NEAR(Aimed.Rotator().Yaw, 30, 0.01);
	EXPECT_LT(FVector::Dist(Builder.ServerHologram()->GetActorLocation(), Site), 50);
	EXPECT_EQ(Builder.ServerHologram()->GetScrollRotateValue(), 30);

	Builder.Click();
	EXPECT_EQ(CountActors<AKRHologram>(Builder.World), 2) << "The pending copy and the next hologram.";
	ASSERT_TRUE(AdvanceUntil([&] { return CountActors<AKRHologram>(Builder.World) == 1; }, 10));
	ASSERT_EQ(Machines(TEXT("Smelter")).Num(), 2);
	// The server's own hologram may be off by up to 50, but the building must match the client's
	// transform within 0.01. So the placement has to come from the client's request and not from
	// the server's preview.
	EXPECT_TRUE(FindBuildingAt(Server, Aimed.GetLocation())->GetActorTransform().Equals(Aimed, 0.01));
	// A builder starts with 100 clay and a smelter costs 20.
	EXPECT_EQ(Builder.Count(Clay), 80);
	EXPECT_EQ(Builder.Hologram()->GetScrollRotateValue(), 30);

	// The first right click leads to the menu, and the second puts the gun away.
	Builder.Keys.Tap(EKeys::RightMouseButton);
	Advance(2);
	EXPECT_TRUE(Builder.Gun().IsInState(EBuildGunState::BGS_MENU) && Builder.ServerGun().IsInState(EBuildGunState::BGS_MENU));
	Builder.Keys.Tap(EKeys::RightMouseButton);
	EXPECT_TRUE(AdvanceUntil([&] { return !Builder.Gun().IsEquipped() && !Builder.ServerGun().IsEquipped(); }, 10));
}

TEST_F(Handling, AHostBuildsHisOwnHologram)
{
	FTestWorld& Alone = Open(FString(), { NM_Standalone });
	AddLocalPlayer(Alone);
	Advance(1);
	// A standalone world is its own server, so the same world is passed for both sides of the
	// builder.
	const FTestBuilder Host(*this, Alone, Alone, Site - FVector(1500, 0, 0));
	// 30 clay pays for one smelter at 20 and leaves 10, which is too little for the click at Y =
	// 2000.
	Host.Give(Clay, 30);
	Host.Choose(SmelterRecipe);
	for (const double Y : { 0.0, 2000.0 })
	{
		Host.LookAt(Site + FVector(0, Y, 0));
		Host.Click();
	}
	EXPECT_EQ(CountActors<AKRBuildable>(Alone), 1) << "He cannot afford the second.";
	EXPECT_EQ(Host.Count(Clay), 10);
	EXPECT_EQ(CountActors<AKRHologram>(Alone), 1);
}

// Steps records the build steps that a hologram receives, and each case compares it once while the
// button is down and once after it is up. The hologram is fetched again for each case.
TEST_F(Handling, PressesAndReleasesAreBuildStepsAccordingToTheDevice)
{
	struct FCase
	{
		bool bGamepad, bBuildOnRelease;
		double HeldSeconds;
		const TCHAR *WhileHeld, *AfterRelease;
		bool bLocks;
	};
	// This has to come before AimSmelter, which spawns the hologram that the casts below expect.
	UseSmelterHologram(AEndlessHologram::StaticClass());
	SetConsoleVariable(TEXT("kr.ForceMouseAndKeyboardDeviceType"), TEXT("0"));
	const FTestBuilder Builder = AimSmelter();
	// With a mouse, the press is a step at once, and the release is another one if the option is
	// on, after 0.1 seconds as well as after 1. With a gamepad nothing happens during the hold: a
	// release after 0.2 seconds is one step whatever the option says, while 0.4 seconds lock the
	// hologram and give no step. The locking case must stay last, since nothing in the loop
	// unlocks the hologram again and the other cases expect it unlocked.
	for (const FCase& Case : {
			 FCase{ false, true, 0.1, TEXT("P"), TEXT("PR"), false },
			 FCase{ false, true, 1.0, TEXT("P"), TEXT("PR"), false },
			 FCase{ false, false, 0.1, TEXT("P"), TEXT("P"), false },
			 FCase{ true, true, 0.2, TEXT(""), TEXT("P"), false },
			 FCase{ true, false, 0.2, TEXT(""), TEXT("P"), false },
			 FCase{ true, true, 0.4, TEXT(""), TEXT(""), true },
		 })
	{
		SCOPED_TRACE(testing::Message() << Case.bGamepad << Case.bBuildOnRelease << " " << Case.HeldSeconds);
		SetConsoleVariable(TEXT("kr.ForceGamepadDeviceType"), Case.bGamepad ? TEXT("1") : TEXT("0"));
		SetOption(TEXT("KR.UsingOnReleaseBuilding"), FVariant(Case.bBuildOnRelease));
		AEndlessHologram& Hologram = *CastChecked<AEndlessHologram>(Builder.Hologram());
		// Only the client's record is emptied between the cases. The server's runs on through the
		// loop and is compared as a whole after it.
		Hologram.Steps.Empty();

		// The gamepad cases press the same mouse button. What differs for the gun is the forced
		// device type alone.
		Builder.Keys.Press(EKeys::LeftMouseButton);
		Advance(Case.HeldSeconds);
		EXPECT_EQ(Hologram.Steps, Case.WhileHeld);
		Builder.Keys.Release(EKeys::LeftMouseButton);
		Advance(0.3);
		EXPECT_EQ(Hologram.Steps, Case.AfterRelease);
		EXPECT_EQ(Hologram.IsHologramLocked(), Case.bLocks);
		EXPECT_EQ(Builder.ServerHologram()->IsHologramLocked(), Case.bLocks);
	}
	EXPECT_EQ(CastChecked<AEndlessHologram>(Builder.ServerHologram())->Steps, TEXT("PPPPPP")) << "The server never learns of a release.";

	// A hologram that has been changed is reset before the gun leaves the state.
	Builder.Keys.Tap(EKeys::RightMouseButton);
	Advance(0.2);
	EXPECT_FALSE(Builder.Hologram()->IsChanged() || Builder.ServerHologram()->IsChanged());
}

TEST_F(Handling, AHologramWaitsOutAClickBeforeItFollowsTheAimAgain)
{
	SetOption(TEXT("KR.UsingOnReleaseBuilding"), FVariant(true));
	UseSmelterHologram(AEndlessHologram::StaticClass());
	const FTestBuilder Builder = AimSmelter();
	const FVector Pressed = Builder.Hologram()->GetActorLocation();
	Builder.Keys.Press(EKeys::LeftMouseButton);
	Tick();
	// The view turns while the button is still down. About 0.09 seconds later the hologram must
	// not have moved, and about 0.24 seconds after the turn it must have followed. At a distance
	// of 1500, 30 degrees shift the aimed point by 2 * 1500 * sin(15°), about 776, which is well
	// above the 500 asked for.
	Builder.World.GetPlayer()->SetControlRotation(Builder.World.GetPlayer()->GetControlRotation() + FRotator(0, 30, 0));
	Advance(0.09);
	EXPECT_EQ(Builder.Hologram()->GetActorLocation(), Pressed);
	Advance(0.15);
	EXPECT_GT(FVector::Dist(Builder.Hologram()->GetActorLocation(), Pressed), 500);
}

TEST_F(Handling, ALockedHologramIsNudgedWhileTheKeyIsHeld)
{
	const FTestBuilder Builder = AimSmelter();
	Builder.Keys.Tap(EKeys::H);
	const FVector Locked = Builder.Hologram()->GetActorLocation();
	// A locked hologram must ignore this new aim. The places expected below are all counted from
	// Locked, so they would be missed by about 900 if it followed.
	Builder.LookAt(Site + FVector(900, 0, 0));

	// The nudge repeats while the key is down: 0.55 seconds make three steps of 100. The builder
	// looks along +X, so Right adds 300 to Y, and the single tap of Down takes 100 from X.
	Builder.Keys.Press(EKeys::Right);
	Advance(0.55);
	Builder.Keys.Release(EKeys::Right);
	Advance(1);
	Builder.Keys.Tap(EKeys::Down);
	Advance(0.5);
	EXPECT_TRUE(IsNear(Builder.Hologram()->GetActorLocation(), Locked + FVector(-100, 300, 0)));
	EXPECT_TRUE(IsNear(Builder.ServerHologram()->GetNudgeOffset(), FVector(-100, 300, 0)));

	// Sent straight to the server, past the client's own nudging. An offset that is not finite
	// must be dropped, and the last good one must stay in force.
	Builder.BuildState().Server_UpdateNudgeOffset(FVector(0, std::numeric_limits<double>::infinity(), 0));
	Advance(0.2);
	EXPECT_TRUE(IsNear(Builder.ServerHologram()->GetNudgeOffset(), FVector(-100, 300, 0)));

	Builder.Click();
	Advance(0.5);
	EXPECT_TRUE(FindBuildingAt(Server, Locked + FVector(-100, 300, 0)));
	// The lock ends with the hologram that was built. The next one follows the aim again, and the
	// keys for nudging are unbound.
	EXPECT_FALSE(Builder.Hologram()->IsHologramLocked() || IsBound(Builder, TEXT("Context_LockedHologram")));
}

TEST_F(Handling, TheNextHologramKeepsTheScrollButNotTheTurnOfTheView)
{
	// In this mode the turn of the view is added to the scroll value.
	SetOption(TEXT("KR.HologramRotationMode"), FVariant(2));
	const FTestBuilder Builder = AimSmelter();
	Scroll(Builder, 2);
	Builder.LookAt(Site + FVector(-1500, 1500, 0));
	// Two notches give 20, and the view turns from +X to +Y, which adds 90.
	EXPECT_EQ(Builder.Hologram()->GetScrollRotateValue(), 110);

	Builder.Choose(RollerRecipe);
	EXPECT_EQ(Builder.Hologram()->GetScrollRotateValue(), 110);
	Builder.Click();
	Builder.LookAt(Site);
	// Looking back at the site takes the 90 degrees away again, while the 20 from the wheel
	// outlast both the change of recipe and the click.
	EXPECT_EQ(Builder.Hologram()->GetScrollRotateValue(), 20);

	// The two extremes add up to -1 notch, so 20 becomes 10. An overflow on the way would give
	// some other value.
	Builder.Gun().Scroll(MAX_int32);
	Builder.Gun().Scroll(MIN_int32);
	Advance(0.2);
	EXPECT_EQ(Builder.Hologram()->GetScrollRotateValue(), 10);
}

TEST_F(Handling, TheTiltOfAPartIsNeitherTheNextYawNorChangedByTheView)
{
	const FTestBuilder Builder = AddBuilder();
	Builder.Give(TinPlate, 200);
	// Grows by 400 in each of the eight rounds, from -1500 to 1300, so that every part gets a spot
	// of its own.
	double Side = -1500;
	for (const int32 RotationMode : { 0, 2 })
	{
		SetOption(TEXT("KR.HologramRotationMode"), FVariant(RotationMode));
		for (const TCHAR* const Recipe :
			{ TEXT("Buildables/Recipe_Beam"), TEXT("Power/Recipe_GantryLight"), TEXT("Seasons/Recipe_SnowCannon"), TEXT("Travel/Recipe_Springboard") })
		{
			SCOPED_TRACE(testing::Message() << RotationMode << " " << testing::PrintToString(FString(Recipe)));
			Builder.Choose(Recipe);
			Builder.LookAt(Site + FVector(0, Side, 0));
			Scroll(Builder, 2);
			// The first click fixes the place and this yaw, and the wheel then sets the tilt of
			// the same hologram. The yaw is kept here to show that the hologram after the second
			// click starts from it and not from the tilt.
			const int32 Yaw = Builder.Hologram()->GetScrollRotateValue();
			Builder.Click();
			Advance(0.3);
			AKRHologram* const Adjusted = Builder.Hologram();
			Scroll(Builder, 3);
			const int32 Tilt = ValueOf<int32>(Adjusted, TEXT("mScrollRotation"));
			// A turn of the view during the adjustment. In mode 2 it would change the yaw of a
			// fresh hologram, but it must leave the tilt alone.
			Builder.LookAt(Site + FVector(300, Side + 900, 0));
			EXPECT_EQ(ValueOf<int32>(Adjusted, TEXT("mScrollRotation")), Tilt);

			Builder.LookAt(Site + FVector(0, Side, 0));
			Builder.Click();
			Advance(0.5);
			// A different hologram shows that the second click finished the part. Otherwise the
			// yaw below would be read from the one still being adjusted.
			ASSERT_NE(Builder.Hologram(), Adjusted);
			EXPECT_EQ(Builder.Hologram()->GetScrollRotateValue(), Yaw);
			Side += 400;
		}
	}
}

TEST_F(Handling, ModesCycleAndAreRememberedForTheKindOfBuilding)
{
	UseSmelterHologram(AEndlessHologram::StaticClass());
	const FTestBuilder Builder = AimSmelter();
	// The cycle has three modes and begins at the first. -1 wraps round to the third, and 1 wraps
	// back to the first. MAX_int32 is 3 * 715827882 + 1, so it has the effect of a single step and
	// ends at the second.
	const std::pair<int32, UClass*> Steps[] = { { -1, UThirdTestMode::StaticClass() }, { 1, UFirstTestMode::StaticClass() },
		{ MAX_int32, USecondTestMode::StaticClass() } };
	for (const auto& [Delta, Mode] : Steps)
	{
		Builder.Gun().CycleBuildMode(Delta);
		Advance(0.3);
		EXPECT_TRUE(Builder.Gun().IsCurrentBuildGunMode(Mode) && Builder.ServerGun().IsCurrentBuildGunMode(Mode)) << Delta;
	}

	// A short press must not open the selection: it is still closed after 0.15 seconds, open after
	// 0.3, and closed again once the key is up.
	Builder.Keys.Press(EKeys::R);
	Advance(0.15);
	EXPECT_FALSE(Builder.Gun().IsWaitingForBuildGunModeSelectUI());
	Advance(0.15);
	EXPECT_TRUE(Builder.Gun().IsWaitingForBuildGunModeSelectUI());
	Builder.Keys.Release(EKeys::R);
	Advance(0.1);
	EXPECT_FALSE(Builder.Gun().IsWaitingForBuildGunModeSelectUI());

	Builder.Choose(RollerRecipe);
	EXPECT_FALSE(Builder.Gun().IsCurrentBuildGunMode(USecondTestMode::StaticClass()));
	Builder.Choose(SmelterRecipe);
	Advance(0.3);
	// The mode was left at the second before the roller was chosen. Coming back to the smelter
	// must restore it on the server too, without another call to cycle.
	EXPECT_TRUE(Builder.ServerHologram()->IsCurrentBuildMode(USecondTestMode::StaticClass()));
}

TEST_F(Handling, ADelayedStateFiresOnceWhenTheKeyIsHeldLongEnough)
{
	LoadContentClass(TEXT("BuildGun/State_Menu")); // The class is put back after the test, so it must not be collected.
	// Changed before the builder is added, so that his gun on either side is made with the test
	// state as its menu.
	SetValue<UClass*>(
		ChangeDefaults<AKRBuildGun>(LoadContentClass(TEXT("BuildGun/Equip_BuildGun"))), TEXT("mMenuStateClass"), UDelayedTestState::StaticClass());
	const FTestBuilder Builder = AddBuilder();
	Builder.Keys.Tap(EKeys::B);
	Advance(0.5);
	// The delay is 2 seconds, since 1 second of holding gives 0.5. Holding for 1.9 seconds fires
	// nothing, and holding for 5 fires once, although the delay would fit in twice. NumShots is
	// not reset between the rounds.
	for (const auto& [Seconds, NumShots] : { std::pair(1.9, 0), std::pair(5.0, 1) })
	{
		Builder.Keys.Press(EKeys::LeftMouseButton);
		Advance(1);
		EXPECT_NEAR(Builder.Gun().GetCurrentBuildGunDelayPercentage(), 0.5, 0.05);
		Advance(Seconds - 1);
		Builder.Keys.Release(EKeys::LeftMouseButton);
		Advance(0.5);
		EXPECT_EQ(CastChecked<UDelayedTestState>(Builder.Gun().GetCurrentState())->NumShots, NumShots);
		EXPECT_EQ(CastChecked<UDelayedTestState>(Builder.ServerGun().GetCurrentState())->NumShots, NumShots);
	}

	// BGS_MAX is the end marker of the enumeration and no state to go to, so the server has to
	// stay in the menu.
	Builder.Gun().Server_GotoState(EBuildGunState::BGS_MAX);
	Advance(0.3);
	EXPECT_TRUE(Builder.ServerGun().IsInState(EBuildGunState::BGS_MENU));
}

TEST_F(Handling, LeavingTheBuildStateRemovesAllThatItMade)
{
	PutMachine(TEXT("Roller"), Site + FVector(0, 1000, 0));
	BuildLightweight(Server, TEXT("Slab"), Site + FVector(0, 0, 50));
	const FTestBuilder Builder = AddBuilder();
	const AKRBuildable* const Neighbour = FindBuildingAt(Builder.World, Site + FVector(0, 1000, 0));
	// Counted before the hologram comes near and the gun adds its aids to the neighbour. The same
	// number after the gun is gone shows that none were left behind.
	const int32 NumComponents = Neighbour->GetComponents().Num();

	Builder.Choose(SmelterRecipe);
	// The aim is 20 off the centre on both axes, so the centred position expected below can only
	// come from snapping.
	Builder.LookAt(Site + FVector(20, 20, 100));
	Advance(0.5);
	EXPECT_TRUE(IsNear(Builder.Hologram()->GetActorLocation(), Site + FVector(0, 0, 100))) << "It snaps to the floor's temporary.";
	const FActorClearanceData* const Aids = Builder.BuildState().GetClearanceDataForActor(Neighbour);
	ASSERT_TRUE(Aids && Aids->SnappingBoxMeshVisualization);
	EXPECT_EQ(Aids->mConnectionComponents.Num(), 2);
	EXPECT_FALSE(Aids->SnappingBoxMeshVisualization->IsVisible());
	// Control stays down and the hologram stays locked when the gun is put away, so the state is
	// left in the middle of both and has to clean up after both.
	Builder.Keys.Press(EKeys::LeftControl);
	Builder.Keys.Tap(EKeys::H);
	EXPECT_TRUE(Builder.BuildState().GetClearanceDataForActor(Neighbour)->SnappingBoxMeshVisualization->IsVisible());
	EXPECT_TRUE(IsBound(Builder, TEXT("Context_Build")) && IsBound(Builder, TEXT("Context_LockedHologram")));

	Builder.Keys.Tap(EKeys::B);
	// Long enough for the slab's temporary actor to be given up as well, which the last
	// expectation counts.
	Advance(10, 0.1f);
	EXPECT_EQ(Neighbour->GetComponents().Num(), NumComponents);
	for (const TCHAR* Context : { TEXT("Context_BuildGun"), TEXT("Context_Build"), TEXT("Context_LockedHologram") })
	{
		EXPECT_FALSE(IsBound(Builder, Context));
	}
	for (UWorld* World : { Server.Get(), Builder.World.Get() })
	{
		EXPECT_EQ(CountActors<AKRHologram>(World), 0);
		EXPECT_EQ(LightweightsOf(World).GetNumTemporaries(), 0);
	}
}

TEST_F(Handling, APlayerWhoDiesWithALockedHologramRespawnsWithoutItsKeys)
{
	const FTestBuilder Builder = AimSmelter();
	Builder.Keys.Tap(EKeys::H);
	// The server kills him, so the client leaves the build state without a key press of its own.
	Builder.ServerCharacter->GetHealthComponent()->Kill();
	Advance(1);
	ASSERT_TRUE(Builder.Respawn());

	for (const TCHAR* Context : { TEXT("Context_BuildGun"), TEXT("Context_Build"), TEXT("Context_LockedHologram") })
	{
		EXPECT_FALSE(IsBound(Builder, Context)) << testing::PrintToString(FString(Context));
	}
	EXPECT_EQ(CountActors<AKRHologram>(Server) + CountActors<AKRHologram>(Builder.World), 0);
}

TEST_F(Handling, ResettingAHologramThatTheServerHasNotSeenChangeKeepsBothInTheBuildState)
{
	const FTestBuilder Builder = AimSmelter();
	// Set on the client alone. The server's hologram is still unchanged, and if the server judged
	// by that, the first right click would send it to the menu while the client stayed in the
	// build state.
	Builder.Hologram()->SetIsChanged(true);
	for (const EBuildGunState Expected : { EBuildGunState::BGS_BUILD, EBuildGunState::BGS_MENU })
	{
		Builder.Keys.Tap(EKeys::RightMouseButton);
		Advance(0.3);
		EXPECT_TRUE(Builder.Gun().IsInState(Expected));
		EXPECT_TRUE(Builder.ServerGun().IsInState(Expected));
	}
}

TEST_F(Handling, TheAttachmentPointsThatFitTheHologramAreMarkedWhileItIsNear)
{
	const FVector Place = Site + FVector(0, 300, 0);
	SpawnBuilding(Server, TEXT("/Tests/Buildables/Build_Trestle"), Place);
	// The default is changed before the smelter's hologram is spawned. The decorator carries the
	// attachment points that are matched against those of the trestle.
	ChangeDefaults<AKRBuildable>(LoadContentClass(TEXT("Machines/Build_Smelter")))->mDecoratorClass = LoadContentClass(TEXT("/Tests/Buildables/Deco_Trestle"));
	const FTestBuilder Builder = AddBuilder();

	// The sample trestle has no body that a detector could find.
	AKRBuildable* const Trestle = FindBuildingAt(Builder.World, Place);
	// Added in the client's world, whose aids are examined here. Attachment and collision profile
	// are set before the component is registered, because registering creates its physics state.
	UBoxComponent* const Body = NewObject<UBoxComponent>(Trestle);
	Body->SetupAttachment(Trestle->GetRootComponent());
	Body->SetCollisionProfileName(TEXT("BuildingMesh"));
	Body->RegisterComponent();
	Builder.Choose(SmelterRecipe);
	Builder.LookAt(Site);

	const FActorClearanceData* const Aids = Builder.BuildState().GetClearanceDataForActor(Trestle);
	ASSERT_TRUE(Aids);
	ASSERT_EQ(Aids->mAttachmentPointMeshes.Num(), 2) << "The hologram's peg fits the socket and the side peg.";
	const UStaticMeshComponent* const Marker = Aids->mAttachmentPointMeshes[0];
	EXPECT_TRUE(Marker->IsVisible());
	EXPECT_TRUE(Aids->mAttachmentPointMeshes.ContainsByPredicate(
		[&Place](const UStaticMeshComponent* Each) { return FVector::Dist(Each->GetComponentLocation(), Place + FVector(0, 0, 400)) <= 100; }));

	// 6000 away, the trestle is no longer near the hologram. Its markers must be destroyed then
	// and not merely hidden.
	Builder.LookAt(Site + FVector(0, -6000, 0));
	EXPECT_FALSE(IsValid(Marker));
}

TEST_F(Handling, ALightweightIsSampledAndItsRecipePutOnTheHotbar)
{
	BuildLightweight(Server, TEXT("Slab"), Site + FVector(0, 0, 50));
	const FTestBuilder Builder = AddBuilder();
	Builder.LookAt(Site + FVector(0, 0, 100));
	Builder.Keys.Tap(EKeys::MiddleMouseButton);
	Advance(0.5);
	EXPECT_TRUE(Builder.Gun().CompareActiveRecipeTo(ArchitectureRecipe(TEXT("Slab"))));

	Builder.Choose(RollerRecipe);
	// The same call has two outcomes. Without T, pressing the empty slot 4 does nothing and
	// returns false; with T held, it stores the active recipe in that slot.
	EXPECT_FALSE(Builder.Gun().OnShortcutPressed(4));
	Builder.Keys.Press(EKeys::T);
	Tick();
	EXPECT_TRUE(Builder.Gun().OnShortcutPressed(4));
	Advance(0.3);
	const UKRRecipeShortcut* const Shortcut = Cast<UKRRecipeShortcut>(
		Builder.ServerCharacter->GetPlayerState<AKRPlayerState>()->GetActiveHotbar()->GetShortcutAtIndex(4));
	EXPECT_TRUE(Shortcut && Shortcut->GetRecipe() == LoadContentClass(RollerRecipe));
}

TEST_F(Handling, TheMenuListsSingleBuildingsAndCustomizationsWithTheirWholeCost)
{
	UClass* const Smelter = LoadContentClass(SmelterRecipe);
	UClass* const Roller = LoadContentClass(RollerRecipe);
	UClass* const Adobe = LoadContentClass(TEXT("Customization/Recipe_Material_Adobe"));
	const auto Amount = [](const TCHAR* Item, int32 Num) { return FItemAmount(LoadContentClass(Item), Num); };
	// The changes to the defaults turn each recipe into a case of its own. The smelter recipe now
	// yields two pieces, so it is no single building and must be missing from the list. Adobe is a
	// customization and belongs in the second list only. The roller gets Adobe as its default
	// material.
	SetValue(ChangeDefaults<UKRRecipe>(Smelter), TEXT("mProduct"), TArray{ Amount(TEXT("Machines/Desc_Smelter"), 2) });
	SetValue(ChangeDefaults<UKRRecipe>(Adobe), TEXT("mIngredients"), TArray{ Amount(TinPlate, 1), Amount(TEXT("Items/Desc_TinOre"), 3) });
	SetValue(ChangeDefaults<UKRRecipe>(Roller), TEXT("mMaterialCustomizationRecipe"), Adobe);
	for (UClass* Recipe : { Smelter, Roller, Adobe })
	{
		AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(Recipe);
	}

	const AKRBuildGun& Gun = *CastChecked<AKRCharacterPlayer>(Server.Join()->GetPawn())->GetBuildGun();
	TArray<TSubclassOf<UKRRecipe>> Recipes;
	TArray<TSubclassOf<UKRCustomizationRecipe>> Customizations;
	Gun.GetAvailableRecipes(Recipes, Customizations);
	EXPECT_TRUE(Recipes.Contains(Roller) && Customizations.Contains(Adobe));
	EXPECT_FALSE(Recipes.Contains(Smelter) || Recipes.Contains(Adobe));

	FString Cost;
	for (const FItemAmount& Entry : Gun.GetCostForRecipe(Roller))
	{
		Cost += FString::Printf(TEXT("%d %s "), Entry.Amount, *Entry.ItemClass->GetName());
	}
	// The roller itself costs 4 tin plates and 8 clay. Adobe adds 1 plate, which is merged into
	// the first entry to make 5, and 3 tin ore, which come last as a new entry.
	EXPECT_EQ(Cost, TEXT("5 Desc_TinPlate_C 8 Desc_Clay_C 3 Desc_TinOre_C "));
}

TEST_F(Handling, ColourSlotsAreSharedExceptThePlayersOwn)
{
	const FTestBuilder Builder = AimSmelter();
	FFactoryCustomizationColorSlot Red, Blue;
	Red.PrimaryColor = FLinearColor::Red;
	Blue.PrimaryColor = FLinearColor::Blue;
	// Both slots are set through the same call on the client's gun. The player's own slot ends up
	// in his player state, and slot 3 in the game state, which is common to all players.
	Builder.Gun().SetCustomizationDataForSlot(AKRBuildGun::PlayerColorSlot, Red);
	Builder.Gun().SetCustomizationDataForSlot(3, Blue);
	Advance(0.5);
	EXPECT_EQ(Builder.ServerCharacter->GetPlayerState<AKRPlayerState>()->GetCustomColorData().PrimaryColor, FLinearColor::Red);
	EXPECT_EQ(Server->GetGameState<AKRGameState>()->GetBuildingColorDataForSlot(3).PrimaryColor, FLinearColor::Blue);
}

TEST_F(Handling, AWidgetTakesTheKeysOfTheGunWhileItIsOpen)
{
	const FTestBuilder Builder = AimSmelter();
	UKRInteractWidget* const Widget = NewObject<UKRInteractWidget>(Builder.World.Get());
	Widget->mDisableBuildGunActions = true;
	// The open widget comes first: the click and the lock must then have no effect. After it is
	// closed, the same inputs build one smelter and lock the hologram that follows it, which shows
	// that they were only held off.
	for (const bool bIsOpen : { true, false })
	{
		Builder.Character->GetKRPlayerController()->OnInteractWidgetAddedOrRemoved(Widget, bIsOpen);
		Tick();
		Builder.Click();
		Builder.Keys.Inject(FKRGameplayTags::Input.Equipment_BuildGun_BuildState_HologramLock);
		Advance(0.3);
		EXPECT_EQ(Machines(TEXT("Smelter")).IsEmpty(), bIsOpen);
		EXPECT_EQ(Builder.Hologram()->IsHologramLocked(), !bIsOpen);
	}
}
