/*
 * Tests two ways to travel: jump pads that throw a player, and pairs of portals that heat up on
 * fuel and power. The jump pad tests place a walker on a pad or let a client build one through its
 * hologram. The portal tests share a fixture whose constructor powers and links a pair, so that a
 * test only has to add fuel and wait. Whatever stops one end must close both.
 */
#include "Buildables/KRBuildableJumppad.h"
#include "Buildables/KRBuildablePortal.h"
#include "Buildables/KRBuildablePortalSatellite.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "Hologram/KRJumpPadLauncherHologram.h"
#include "LogLines.h"
#include "Ports.h"
#include "Power/KRPowerInfoComponent.h"
#include "RemoteBuilders.h"
#include "SetValue.h"
#include "Walkers.h"

namespace
{
	using JumpPads = FWalkerFixture;
	using JumpPadPlacement = FRemoteBuilders;

	/** Two powered and linked portals, two and a half kilometres apart. */
	class Portals : public FHologramFixture
	{
	public:
		// The members below are initialised before this body runs, so both portals already stand.
		// They get power and a moment to notice it before they are linked.
		Portals()
		{
			GivePower(Main);
			GivePower(Far);
			Advance(0.2);
			Main->MakeLinkToPortal(Far);
		}

		void Fuel(int32 Num) { Main->GetFuelInventory()->AddStack(FInventoryStack(Num, LoadContentClass(TEXT("Generators/Desc_Peat")))); }
		bool Opens()
		{
			// Steps of 0.1 seconds, for at most 20 seconds. A false result therefore means that
			// the pair had the whole time to heat up.
			return AdvanceUntil([this] { return Main->IsPortalTraversable() && Far->IsPortalTraversable(); }, 20, 0.1f);
		}
		bool IsClosedAndCold() const { return !Main->IsPortalTraversable() && !Far->IsPortalTraversable() && Main->GetCurrentHeatUpProgress() == 0.f; }

		// Must stay above Far, whose initialiser uses it.
		const FVector FarSite = Site + FVector(250000, 0, 0);
		AKRBuildablePortal* Main = Put<AKRBuildablePortal>(TEXT("Travel/Build_MistGate"), Site);
		AKRBuildablePortalSatellite* Far = Put<AKRBuildablePortalSatellite>(TEXT("Travel/Build_FarGate"), FarSite);
	};
}

TEST_F(JumpPads, AWaitingPlayerIsThrownFromEverySpotToTheLandingLocationAndPaysOnce)
{
	FTestWorld& World = Open(FString(), { NM_Standalone });
	FString Error;
	World.GetGameInstance()->CreateLocalPlayer(0, Error, true);
	Control(World);
	AKRBuildableJumppad* const Pad = SpawnBuilding<AKRBuildableJumppad>(World, TEXT("Travel/Build_Springboard"), Site);
	GivePower(Pad);

	for (const FVector& Offset : { FVector(0, 0, 0), FVector(60, 40, 0), FVector(-60, 20, 0) })
	{
		const FLogLines Log;
		// Takes the charge away again, so that each of the three throws has to be paid for anew.
		SetValue(Pad, TEXT("mCurrentPowerLevel"), 0.f);
		SetValue(Pad, TEXT("mHasPowerForLaunch"), false);
		Place(Walker, Site + Offset + FVector(0, 0, 20));

		// Each of these frames has four sub-steps.
		ASSERT_TRUE(AdvanceUntil([&] { return Log.Contains(TEXT("LAUNCH [")); }, 10, 0.2f));
		// Gives the walker time to leave the ground. Otherwise the wait for the landing could end
		// before the flight begins.
		Advance(0.5);
		ASSERT_TRUE(AdvanceUntil([&] { return Movement->IsMovingOnGround(); }, 10));
		EXPECT_EQ(Log.Count(TEXT("LAUNCH [")), 1);
		EXPECT_GT(Pad->GetCurrentPowerLevel(), 0.f);

		// The speed limit trims a launch a little.
		const FVector Landing = Pad->GetTrajectoryData().LandingLocation;
		EXPECT_GT(FVector::Dist2D(Landing, Site), 2000);
		// The walker may miss by a tenth of the distance: 500 for a landing location 5000 away.
		EXPECT_LT(FVector::Dist2D(Feet(), Landing), 0.1 * FVector::Dist2D(Landing, Site));
	}
}

TEST_F(JumpPadPlacement, AClientScrollsTheAngleAndCannotSendOneBeyondTheLimits)
{
	Unlock({ TEXT("Travel/Recipe_Springboard") });
	Ada = AddBuilder(TEXT("?Name=Ada"));
	AKRJumpPadLauncherHologram* const Hologram = CastChecked<AKRJumpPadLauncherHologram>(Ada.Gun->Hold(TEXT("Travel/Recipe_Springboard")));
	Ada.Gun->AimAt(Site);
	// The first click does not build yet but fixes the place, after which scrolling sets the
	// angle.
	ASSERT_FALSE(Ada.Click());
	Hologram->Scroll(-3);
	EXPECT_EQ(Hologram->GetLaunchAngle(), 30);
	Hologram->Scroll(-10);
	// Ten more steps down end at 0 and not at a negative angle.
	EXPECT_EQ(Hologram->GetLaunchAngle(), 0);

	// Written past the limits of Scroll. The built pad must still come out with 90.
	SetValue(Hologram, TEXT("mLaunchAngle"), 4000);
	EXPECT_EQ(Ada.Build<AKRBuildableJumppad>()->GetLaunchAngle(), 90.f);
	Advance(3);
	const AKRBuildableJumppad* const Seen = FindStanding<AKRBuildableJumppad>(Ada.GetWorld())[0];
	// At 90 degrees the throw goes straight up, so it lands where it started.
	EXPECT_LT(FVector::Dist2D(Seen->GetTrajectoryData().LandingLocation, Site), 1);
	EXPECT_TRUE(Seen->ShouldDisplayTrajectory());
	Ada.Gun->Hold(TEXT("Machines/Recipe_Smelter"));
	// The trajectory shows only while its viewer holds a fitting recipe, and a smelter is none.
	EXPECT_FALSE(Seen->ShouldDisplayTrajectory());
}

TEST_F(Portals, TheSatelliteMirrorsTheHeatUpAndBothOpenAtItsEnd)
{
	EXPECT_EQ(Main->CanLinkToPortal(Main), EKRPortalLinkCandidateState::ThisPortal);
	EXPECT_EQ(Far->GetPowerInfo()->GetMaximumTargetConsumption(), 175.f);
	Fuel(20);
	ASSERT_TRUE(AdvanceUntil([this] { return Main->GetCurrentHeatUpProgress() >= 0.5f; }, 20));
	// The wait ends at the first step at or beyond one half, so the progress may lie slightly
	// above it, hence the tolerance of 1.
	EXPECT_NEAR(Far->GetPowerInfo()->GetTargetConsumption(), 60, 1);
	EXPECT_FALSE(Far->IsPortalTraversable());

	ASSERT_TRUE(Opens());
	Advance(0.2);
	EXPECT_EQ(Far->GetPowerInfo()->GetTargetConsumption(), 20.f);
	Far->OnPlayerTeleportOverDistance(2.5f);
	// A teleport raises the consumption from 20 to the maximum of 175, and 1.2 seconds later it is
	// back at 20.
	EXPECT_EQ(Far->GetPowerInfo()->GetTargetConsumption(), 175.f);
	Advance(1.2);
	EXPECT_EQ(Far->GetPowerInfo()->GetTargetConsumption(), 20.f);
}

TEST_F(Portals, EveryStopClosesBothEndsAndLosesTheHeat)
{
	Fuel(6);
	ASSERT_TRUE(Opens());
	// Nothing is refilled, so the six items run out and the pair closes by itself.
	ASSERT_TRUE(AdvanceUntil([this] { return IsClosedAndCold(); }, 30, 0.1f));
	Fuel(9);
	EXPECT_FALSE(Opens()) << "A restart needs ten items.";
	// The 41 items exceed the ten even without the nine before them.
	Fuel(41);
	ASSERT_TRUE(Opens());

	// Only the satellite loses its power, yet the main portal has to close and cool down too.
	GivePower(Far, false);
	Advance(0.5);
	EXPECT_TRUE(IsClosedAndCold());
	GivePower(Far);
	ASSERT_TRUE(Opens());

	IKRDismantleInterface::Execute_Dismantle(Far);
	Advance(0.2);
	EXPECT_TRUE(IsClosedAndCold());
	EXPECT_EQ(Main->GetLinkedPortal(), nullptr);
}

TEST_F(Portals, ALoadKeepsAnOpenPairAndDropsALinkThatIsNotReturned)
{
	Fuel(20);
	ASSERT_TRUE(Opens());
	const FVector StraySite = Site + FVector(0, 2000, 0);
	AKRBuildablePortal* const Stray = Put<AKRBuildablePortal>(TEXT("Travel/Build_MistGate"), StraySite);
	// Far stays linked to Main, so this link goes one way only. The open state is forced as well,
	// so that the load has something to correct.
	SetValue(Stray, TEXT("mLinkedPortal"), TObjectPtr<AKRBuildablePortalBase>(Far));
	SetValue(Stray, TEXT("mIsPortalTraversable"), true);

	const FLogLines Log;
	FTestWorld& Loaded = Restart(Server);
	// Exactly one link is dropped, so the proper pair was left alone.
	EXPECT_EQ(Log.Count(TEXT("drops its link")), 1);
	EXPECT_FALSE(FindBuildingAt<AKRBuildablePortal>(Loaded, StraySite)->IsPortalTraversable());
	// The restart yields a new world, so the members must point to its portals before they are
	// used again.
	Main = FindBuildingAt<AKRBuildablePortal>(Loaded, Site);
	Far = FindBuildingAt<AKRBuildablePortalSatellite>(Loaded, FarSite);
	GivePower(Main);
	GivePower(Far);
	Advance(1);
	// One second without new fuel is enough, because the pair was saved open.
	EXPECT_TRUE(Main->GetLinkedPortal() == Far && Far->IsPortalTraversable());
}
