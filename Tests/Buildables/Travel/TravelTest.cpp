/*
 * Tests jump pads and portals in running worlds, standalone or as a server with a client. The jump
 * pad tests put one pad at Site, let it charge, bring a player, a truck or a loose body onto it
 * and compare where that comes down with the landing location the pad has computed. The portal
 * tests share a linked pair that burns fuel from the main portal, heats up and opens on both
 * sides. Time passes only through the stepping helpers, so a test sees a change of state after it
 * has advanced the worlds.
 */
#include "Belts.h"
#include "Blueprints.h"
#include "Buildables/KRBuildableBlueprintDesigner.h"
#include "Buildables/KRBuildableJumppad.h"
#include "Buildables/KRBuildablePortal.h"
#include "Buildables/KRBuildablePortalSatellite.h"
#include "Buildables/KRBuildableStorage.h"
#include "Components/BoxComponent.h"
#include "FindActor.h"
#include "GameFramework/CharacterMovementComponent.h"
#include "Hologram/KRJumpPadLauncherHologram.h"
#include "InstancedSplineMeshComponent.h"
#include "LogLines.h"
#include "Ports.h"
#include "Power/KRPowerInfoComponent.h"
#include "RemoteBuilders.h"
#include "SetValue.h"
#include "TruckPaths.h"
#include "Walkers.h"

namespace
{
	class JumpPads : public FWalkerFixture
	{
	public:
		// A standalone world starts without a player here. The local player has to be created,
		// with a controller, before Control can take over its walker.
		FTestWorld& OpenAlone()
		{
			FTestWorld& World = Open(FString(), { NM_Standalone });
			FString Error;
			World.GetGameInstance()->CreateLocalPlayer(0, Error, true);
			Control(World);
			return World;
		}

		// Sets Pad, which ChargesFully and MissOf use without a check, so a test must call this
		// first.
		void PutPad(UWorld* World)
		{
			Pad = SpawnBuilding<AKRBuildableJumppad>(World, TEXT("Travel/Build_Springboard"), Site);
			GivePower(Pad);
		}
		// Waits up to 20 s in steps of 0.2 s and returns false if the charge has not reached
		// exactly 1 by then.
		bool ChargesFully()
		{
			return AdvanceUntil([this] { return Pad->GetProductionProgress() == 1.f; }, 20, 0.2f);
		}

		/** Returns the distance from the landing location as a share of the throw. The speed limit trims a launch a little, so it is never 0. */
		double MissOf(const FVector& Location) const
		{
			const FVector Landing = Pad->GetTrajectoryData().LandingLocation;
			// Only the horizontal distance counts. A body that lands 250 from the mark after a
			// throw of 2500 gives 0.1.
			return FVector::Dist2D(Location, Landing) / FVector::Dist2D(Landing, Site);
		}

		AKRBuildableJumppad* Pad = nullptr;
	};

	using JumpPadPlacement = FRemoteBuilders;

	/** Two powered and linked portals, two and a half kilometres apart. */
	class Portals : public FHologramFixture
	{
	public:
		// The portals are spawned by the member initialisers below, which run before this body, so
		// both pointers are valid here.
		Portals()
		{
			GivePower(Main);
			GivePower(Far);
			Advance(0.2);
			Main->MakeLinkToPortal(Far);
		}

		// Adds to whatever is already in the slot; the tests rely on these sums.
		void Fuel(int32 Num) { Main->GetFuelInventory()->AddStack(FInventoryStack(Num, LoadContentClass(TEXT("Generators/Desc_Peat")))); }
		bool Opens()
		{
			return AdvanceUntil([this] { return Main->IsPortalTraversable() && Far->IsPortalTraversable(); }, 20, 0.1f);
		}
		// Heat must be exactly 0: a portal that closes but keeps part of its heat does not pass.
		bool IsClosedAndCold() const { return !Main->IsPortalTraversable() && !Far->IsPortalTraversable() && Main->GetCurrentHeatUpProgress() == 0.f; }

		// Has to stay above Far, because members are initialised in the order of their declaration
		// and Far is placed here. 250000 cm are 2.5 km.
		const FVector FarSite = Site + FVector(250000, 0, 0);
		AKRBuildablePortal* Main = Put<AKRBuildablePortal>(TEXT("Travel/Build_MistGate"), Site);
		AKRBuildablePortalSatellite* Far = Put<AKRBuildablePortalSatellite>(TEXT("Travel/Build_FarGate"), FarSite);
	};
}

TEST_F(JumpPads, AWaitingPlayerIsThrownFromEverySpotToTheLandingLocationAndPaysOnce)
{
	PutPad(OpenAlone());
	EXPECT_GT(FVector::Dist2D(Pad->GetTrajectoryData().LandingLocation, Site), 2000);

	for (const FVector& Offset : { FVector(0, 0, 0), FVector(60, 40, 0), FVector(-60, 20, 0) })
	{
		const FLogLines Log;
		// Empties the pad for each spot, so that the player has to stand and wait for the charge
		// rather than being thrown on arrival.
		SetValue(Pad, TEXT("mCurrentPowerLevel"), 0.f);
		SetValue(Pad, TEXT("mHasPowerForLaunch"), false);
		Place(Walker, Site + Offset + FVector(0, 0, 20));

		// Each of these frames has four sub-steps.
		ASSERT_TRUE(AdvanceUntil([&] { return Log.Contains(TEXT("LAUNCH [")); }, 10, 0.2f));
		// Gives him time to leave the ground. Without it the next wait could end at once, while he
		// still stands on the pad.
		Advance(0.5);
		ASSERT_TRUE(AdvanceUntil([&] { return Movement->IsMovingOnGround(); }, 10));
		EXPECT_EQ(Log.Count(TEXT("LAUNCH [")), 1);
		EXPECT_GT(Pad->GetCurrentPowerLevel(), 0.f);
		EXPECT_LT(MissOf(Feet()), 0.1);
	}
}

TEST_F(JumpPads, APlayerIsAlsoThrownByAPadThatHasComeUnderHim)
{
	FTestWorld& World = OpenAlone();
	// He stands there before the pad exists, so he never walks onto it. The pad has to notice a
	// body that is already inside when it is built.
	Place(Walker, Site + FVector(0, 0, 20));
	PutPad(World);
	EXPECT_TRUE(AdvanceUntil([this] { return Feet().Z > 700; }, 20));
}

TEST_F(JumpPads, AClientLeavesATruckOnThePadWhereTheServerHasLeftIt)
{
	FTestWorld& Server = Open();
	SpawnTruck(Server, Site + FVector(0, 0, 10));
	PutPad(Server);
	ASSERT_TRUE(ChargesFully()) << "Far from all players, no truck is thrown.";
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	// The truck has to reach the client first, since the next condition uses the result of
	// FindActor without a null check.
	ASSERT_TRUE(AdvanceUntil([&] { return FindActor<AKRWheeledVehicle>(Client); }, 5));
	// Here success means that the wait runs out: for 3 s the client must not throw its copy of the
	// truck by itself.
	EXPECT_FALSE(AdvanceUntil([&] { return FindActor<AKRWheeledVehicle>(Client)->GetActorLocation().Z > 50; }, 3));
}

TEST_F(JumpPads, APlayerIsThrownThroughThePlaceOfABuildingThatIsGone)
{
	FTestWorld& World = OpenAlone();
	AKRBuildable* const InTheWay = SpawnBuilding(World, TEXT("Architecture/Build_SolidBlock"), Site + FVector(0, 700, 700));
	PutPad(World);
	// Proves that the block cuts the arc short. If it stood beside the arc, the final check would
	// pass without testing anything.
	ASSERT_LT(FVector::Dist2D(Pad->GetTrajectoryData().LandingLocation, Site), 1000);
	ASSERT_TRUE(ChargesFully());
	IKRDismantleInterface::Execute_Dismantle(InTheWay);
	Advance(2.0);
	Place(Walker, Site + FVector(0, 0, 20));
	Advance(0.5);
	ASSERT_TRUE(AdvanceUntil([&] { return Movement->IsMovingOnGround(); }, 10));
	// Measured from the site: he must come down beyond 2000, although the arc ended within 1000
	// while the block stood.
	EXPECT_GT(FVector::Dist2D(Feet(), Site), 2000);
}

TEST_F(JumpPads, ALooseBodyIsThrownToTheLandingLocationWhateverSpeedItCameWith)
{
	FTestWorld& World = Open();
	PutPad(World);
	ASSERT_TRUE(ChargesFully());

	AActor* const Crate = World->SpawnActor<AActor>();
	UBoxComponent* const Body = NewObject<UBoxComponent>(Crate);
	Crate->SetRootComponent(Body);
	Body->SetMobility(EComponentMobility::Movable);
	Body->SetCollisionProfileName(TEXT("PhysicsActor"));
	Body->SetGenerateOverlapEvents(true);
	// Dropped from 600, the crate arrives with a falling speed of its own, which must not alter
	// the throw.
	Body->SetWorldLocation(Site + FVector(0, 0, 600));
	Body->RegisterComponent();
	Body->SetSimulatePhysics(true);

	const FLogLines Log;
	// 900 is above the drop height, so only a throw can carry the crate there. Waiting for the
	// rise first also keeps the fall onto the pad from being taken for the landing.
	ASSERT_TRUE(AdvanceUntil([&] { return Body->GetComponentLocation().Z > 900; }, 10));
	ASSERT_TRUE(AdvanceUntil([&] { return Body->GetComponentLocation().Z < 80; }, 10));
	EXPECT_LT(MissOf(Body->GetComponentLocation()), 0.1);
	EXPECT_EQ(Log.Count(TEXT("LAUNCH [Components: 1,")), 1);
}

TEST_F(JumpPads, ATruckIsThrownToTheLandingLocationOnce)
{
	FTestWorld& World = OpenAlone();
	PutPad(World);
	ASSERT_TRUE(ChargesFully());
	// Keeps the player off the pad but near it, because a truck far from all players is not
	// thrown.
	Place(Walker, Site + FVector(0, 1500, 0));
	const FLogLines Log;
	const AKRWheeledVehicle& Truck = *SpawnTruck(World, Site + FVector(0, 0, 400));
	ASSERT_TRUE(AdvanceUntil([&] { return Truck.GetActorLocation().Z > 700; }, 10));
	ASSERT_TRUE(AdvanceUntil([&] { return Truck.GetActorLocation().Z < 60; }, 10));
	EXPECT_LT(MissOf(Truck.GetActorLocation()), 0.15);
	EXPECT_EQ(Log.Count(TEXT("LAUNCH [Components: 0, Characters: 0, Vehicles: 1]")), 1);
}

TEST_F(JumpPads, ADriverWhoWaitsForTheChargeIsThrownOnHisOwnMachineToo)
{
	FTestWorld& Server = Open();
	PutPad(Server);
	// Without power the pad cannot finish charging, so the driver can get in and the client can
	// catch up before the throw.
	GivePower(Pad, false);
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	Control(Client);
	AKRWheeledVehicle* const Truck = SpawnTruck(Server, Site + FVector(0, 0, 100));
	ASSERT_TRUE(Truck->DriverEnter(CastChecked<AKRCharacterPlayer>(Server->GetFirstPlayerController()->GetPawn())));
	Advance(2);
	// After DriverEnter the client's player controls its own copy of the truck. Reading the pawn
	// before the two seconds have passed could still give the character.
	const AActor* const Own = Client.GetPlayer()->GetPawn();
	ASSERT_LT(FVector::Dist(Own->GetActorLocation(), Site), 200);
	GivePower(Pad);
	ASSERT_TRUE(AdvanceUntil([&] { return Own->GetActorLocation().Z > 700; }, 10));
	ASSERT_TRUE(AdvanceUntil([&] { return Own->GetActorLocation().Z < 60; }, 10));
	// Compares the client's truck with the landing location of the server's pad, so the throw has
	// to agree across both worlds.
	EXPECT_LT(MissOf(Own->GetActorLocation()), 0.2);
}

TEST_F(JumpPads, TheMarkLiesOnWhatWasBuiltBelowTheArcLaterWhoeverStandsInTheWay)
{
	FTestWorld& Server = Open();
	PutPad(Server);
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	Control(Client);
	Advance(1);
	AKRBuildableJumppad* const Seen = FindBuildingAt<AKRBuildableJumppad>(Client, Site);
	const TArray<FVector> Arc = Pad->GetTrajectoryData().Points;
	// Showing the arc once before the platform exists gives the client's pad the chance to keep an
	// outdated result, which the later checks would reveal.
	Seen->SetTrajectoryVisibility(true);
	Seen->SetTrajectoryVisibility(false);

	// The platform comes after the pad, as it often does for a player who joins.
	const FVector Platform = Arc[Arc.Num() * 3 / 4];
	// The platform goes under a point three quarters along the arc, where the path should now end;
	// with 40 points that is index 30.
	SpawnBuilding(Server, TEXT("Buildables/Build_Depot"), Platform - FVector(0, 0, 200));
	Advance(1);
	// First he stands well behind the pad, then just in front of it, where his own body must not
	// shorten the arc.
	for (const FVector& Feet : { Site - FVector(0, 2000, 0), Site + FVector(0, 100, 0) })
	{
		Place(Walker, Feet);
		Seen->SetTrajectoryVisibility(true);
		EXPECT_LT(FVector::Dist(Seen->GetTrajectoryData().LandingLocation, Pad->ResimulateTrajectory().LandingLocation), 1);
		EXPECT_LT(FVector::Dist2D(Seen->GetTrajectoryData().LandingLocation, Platform), 300);
		const UInstancedSplineMeshComponent& Arrows = *Seen->FindComponentByClass<UInstancedSplineMeshComponent>();
		// Spline positions are stored relative to the component and must be brought into world
		// space before they are compared with the landing location.
		const FVector LastTip = Arrows.GetComponentTransform().TransformPosition(Arrows.PerInstanceSplineData.Last().EndPos);
		EXPECT_NEAR(FVector::Dist(Seen->GetTrajectoryData().LandingLocation, LastTip), 200, 20) << "The arrows stop a little short of the mark.";
		Seen->SetTrajectoryVisibility(false);
	}
}

TEST_F(JumpPads, ARemotePlayerWhoStepsOnThePadIsThrownOnBothSidesAndPaysOnce)
{
	FTestWorld& Server = Open();
	PutPad(Server);
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	Control(Client);
	ACharacter* const OnServer = CastChecked<ACharacter>(Server->GetFirstPlayerController()->GetPawn());
	// Both copies of the player are moved to the same place, so that server and client start the
	// approach in agreement.
	Place(OnServer, Site - FVector(0, 400, 0));
	Place(Walker, Site - FVector(0, 400, 0));
	ASSERT_TRUE(ChargesFully());
	Advance(1);
	ASSERT_TRUE(FindBuildingAt<AKRBuildableJumppad>(Client, Site)->HasPowerForLaunch());

	const FLogLines Log;
	// With the power cut, the level cannot climb again after the throw, so a second payment would
	// show in the final reading.
	GivePower(Pad, false);
	for (int32 Frame = 0; Frame < 90 && !Log.Contains(TEXT("LAUNCH [")); ++Frame)
	{
		Push(FVector::RightVector, DefaultStep);
	}
	Advance(0.5);
	ASSERT_TRUE(AdvanceUntil([&] { return Movement->IsMovingOnGround(); }, 10));
	EXPECT_LT(MissOf(Feet()), 0.15);
	Advance(1);
	EXPECT_LT(FVector::Dist(OnServer->GetActorLocation(), Walker->GetActorLocation()), 10);
	// Both worlds write to the same log: one launch comes from the server and one from the client.
	EXPECT_EQ(Log.Count(TEXT("LAUNCH [")), 2);
	EXPECT_NEAR(Pad->GetCurrentPowerLevel(), 20, 0.5);
}

TEST_F(JumpPads, JumpsAreChainedUntilThePlayerPauses)
{
	FTestWorld& World = OpenAlone();
	PutPad(World);
	ASSERT_TRUE(ChargesFully());
	const auto Jump = [this]
	{
		Place(Walker, Site + FVector(0, 0, 20));
		Advance(1);
	};
	// Asks by tracking another launch, so the call itself can extend the chain. The result counts
	// the launches before it: 2 after two jumps, and 1 after the pause, as only the last jump
	// belongs to the new chain.
	const auto TrackNextLaunch = [&] { return World->GetSubsystem<UKRJumpChainSubsystem>()->TrackLaunch(*Walker, 8.f); };

	Jump();
	Jump();
	EXPECT_EQ(TrackNextLaunch(), 2);
	Advance(8, 0.2f);
	Jump();
	EXPECT_EQ(TrackNextLaunch(), 1);
}

TEST_F(JumpPadPlacement, AClientScrollsTheAngleAndCannotSendOneBeyondTheLimits)
{
	Unlock({ TEXT("Travel/Recipe_Springboard") });
	Ada = AddBuilder(TEXT("?Name=Ada"));
	AKRJumpPadLauncherHologram* const Hologram = CastChecked<AKRJumpPadLauncherHologram>(Ada.Gun->Hold(TEXT("Travel/Recipe_Springboard")));
	Ada.Gun->AimAt(Site);
	// The first click only fixes the place. The pad is not built yet, and scrolling now sets the
	// angle.
	ASSERT_FALSE(Ada.Click());
	Hologram->Scroll(-3);
	EXPECT_EQ(Hologram->GetLaunchAngle(), 30);
	Hologram->Scroll(-10);
	EXPECT_EQ(Hologram->GetLaunchAngle(), 0);

	// Bypasses the limits in Scroll, so the 4000 leaves the client as it is. The pad that gets
	// built still has 90, the upper limit.
	SetValue(Hologram, TEXT("mLaunchAngle"), 4000);
	EXPECT_EQ(Ada.Build<AKRBuildableJumppad>()->GetLaunchAngle(), 90.f);
	Advance(3);
	const AKRBuildableJumppad* const Seen = FindStanding<AKRBuildableJumppad>(Ada.GetWorld())[0];
	// An angle of 90 throws straight up, so the landing location the client sees must coincide
	// with the site.
	EXPECT_LT(FVector::Dist2D(Seen->GetTrajectoryData().LandingLocation, Site), 1);
	EXPECT_TRUE(Seen->ShouldDisplayTrajectory());
	Ada.Gun->Hold(TEXT("Machines/Recipe_Smelter"));
	EXPECT_FALSE(Seen->ShouldDisplayTrajectory());
}

TEST_F(Portals, TheSatelliteMirrorsTheHeatUpAndBothOpenAtItsEnd)
{
	EXPECT_EQ(Main->CanLinkToPortal(Main), EKRPortalLinkCandidateState::ThisPortal);
	EXPECT_EQ(Far->GetPowerInfo()->GetMaximumTargetConsumption(), 175.f);
	Fuel(20);
	ASSERT_TRUE(AdvanceUntil([this] { return Main->GetCurrentHeatUpProgress() >= 0.5f; }, 20));
	// The wait stops slightly past one half, so the consumption is compared with a margin.
	EXPECT_NEAR(Far->GetPowerInfo()->GetTargetConsumption(), 60, 1);
	EXPECT_FALSE(Far->IsPortalTraversable());

	ASSERT_TRUE(Opens());
	Advance(0.2);
	EXPECT_EQ(Far->GetPowerInfo()->GetTargetConsumption(), 20.f);
	// Reported directly, without a real traveller. The consumption jumps to its maximum at once
	// and is back at 20 within 1.2 s.
	Far->OnPlayerTeleportOverDistance(2.5f);
	EXPECT_EQ(Far->GetPowerInfo()->GetTargetConsumption(), 175.f);
	Advance(1.2);
	EXPECT_EQ(Far->GetPowerInfo()->GetTargetConsumption(), 20.f);
}

TEST_F(Portals, EveryStopClosesBothEndsAndLosesTheHeat)
{
	// Six items are enough for the first opening. Once they are used up, the portals close and a
	// restart asks for ten, so 9 fail and a further 41 succeed.
	Fuel(6);
	ASSERT_TRUE(Opens());
	ASSERT_TRUE(AdvanceUntil([this] { return IsClosedAndCold(); }, 30, 0.1f));
	Fuel(9);
	EXPECT_FALSE(Opens()) << "A restart needs ten items.";
	Fuel(41);
	ASSERT_TRUE(Opens());

	GivePower(Far, false);
	Advance(0.5);
	EXPECT_TRUE(IsClosedAndCold());
	GivePower(Far);
	ASSERT_TRUE(Opens());

	// Last on purpose: Far is gone afterwards, and Main must drop the pointer to it.
	IKRDismantleInterface::Execute_Dismantle(Far);
	Advance(0.2);
	EXPECT_TRUE(IsClosedAndCold());
	EXPECT_EQ(Main->GetLinkedPortal(), nullptr);
}

TEST_F(Portals, ABeltFillsTheFuelSlotAndNoMore)
{
	// Without a link the portal does not burn fuel, so the count at the end shows just what was
	// put in.
	Main->DisconnectLinkedPortal();
	UClass* const Peat = LoadContentClass(TEXT("Generators/Desc_Peat"));
	AKRBuildableStorage* const Store = Put<AKRBuildableStorage>(TEXT("Machines/Build_Granary"), Site - FVector(2000, 0, 0));
	Store->GetStorageInventory()->AddStack(FInventoryStack(20, Peat));
	// 45 in the slot and 20 in the store make 65, more than the 50 that fit, so the belt has to
	// stop with items left over.
	Fuel(45);
	SpawnBeltRun(Server, FastBelt, Site - FVector(600, 0, -100), { 400.f }, GetOutput(Store), GetInput(Main));
	Advance(6, 0.1f);
	EXPECT_EQ(Main->GetFuelInventory()->GetNumItems(Peat), 50);
}

TEST_F(Portals, OnlyALinkWithinTheDesignerIsWrittenToABlueprint)
{
	// The class default object serves as the designer, as the portals merely need the same pointer
	// to compare.
	AKRBuildableBlueprintDesigner* const Designer = GetMutableDefault<AKRBuildableBlueprintDesigner>();
	MoveIntoDesigner(Main, Designer);
	for (const bool bIsFarInside : { true, false })
	{
		MoveIntoDesigner(Far, bIsFarInside ? Designer : nullptr);
		// A link that leads out of the designer is taken away while the blueprint is written, and
		// the call after it has to put it back.
		Main->PreSerializedToBlueprint();
		EXPECT_EQ(Main->GetLinkedPortal(), bIsFarInside ? Far : nullptr);
		Main->PostSerializedToBlueprint();
		EXPECT_EQ(Main->GetLinkedPortal(), Far);
	}
	// Takes the default object out of Main again. The last pass of the loop has already done so
	// for Far.
	MoveIntoDesigner(Main, nullptr);
}

TEST_F(Portals, ALoadKeepsAnOpenPairAndDropsALinkThatIsNotReturned)
{
	Fuel(20);
	ASSERT_TRUE(Opens());
	const FVector StraySite = Site + FVector(0, 2000, 0);
	AKRBuildablePortal* const Stray = Put<AKRBuildablePortal>(TEXT("Travel/Build_MistGate"), StraySite);
	// Makes a one-sided link: Stray points to Far, while Far still points to Main. The load must
	// drop this one and keep the mutual pair.
	SetValue(Stray, TEXT("mLinkedPortal"), TObjectPtr<AKRBuildablePortalBase>(Far));
	SetValue(Stray, TEXT("mIsPortalTraversable"), true);

	const FLogLines Log;
	FTestWorld& Loaded = Restart(Server);
	EXPECT_EQ(Log.Count(TEXT("drops its link")), 1);
	EXPECT_FALSE(FindBuildingAt<AKRBuildablePortal>(Loaded, StraySite)->IsPortalTraversable());
	// Restart builds new actors, so the old pointers are useless and both portals are looked up
	// again by position.
	Main = FindBuildingAt<AKRBuildablePortal>(Loaded, Site);
	Far = FindBuildingAt<AKRBuildablePortalSatellite>(Loaded, FarSite);
	GivePower(Main);
	GivePower(Far);
	Advance(1);
	EXPECT_TRUE(Main->GetLinkedPortal() == Far && Far->IsPortalTraversable());
}
