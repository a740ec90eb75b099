/*
 * Drives a player through typed command lines and compares what he is told with what the server's
 * world holds. A test usually builds its scene straight on the server, then hands lines to Play,
 * which says whether they succeeded, and reads the reason or the report from the last line of the
 * transcript. The fixture's constructor opens the server and lets Ada join, and a test that needs
 * a second player joins him itself. What is changed on the server has to travel to the player's
 * machine before his commands can count on it, so many scripts start with a wait or a 'wait
 * until'.
 */
#include "Belts.h"
#include "Blueprints/KRBlueprintCategory.h"
#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildableCircuitSwitch.h"
#include "Buildables/KRBuildableDockingStation.h"
#include "Buildables/KRBuildableDroneStation.h"
#include "Buildables/KRBuildableManufacturer.h"
#include "Buildables/KRBuildablePixelSign.h"
#include "Buildables/KRBuildablePortalBase.h"
#include "Character/KRCharacterPlayer.h"
#include "Creature/KRCreature.h"
#include "Contents.h"
#include "Drones/KRDroneStationInfo.h"
#include "Drones/KRDroneVehicle.h"
#include "FindActor.h"
#include "GameFramework/PlayerController.h"
#include "GameFramework/PlayerInput.h"
#include "Inventory/KRInventoryComponent.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "Lightweights.h"
#include "Narrative/KRMessage.h"
#include "Net/NetSocket.h"
#include "PlatformRow.h"
#include "PlayFixture.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "PlayerReports.h"
#include "Ports.h"
#include "Power/KRPowerCircuit.h"
#include "PowerGrid.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KRHardDriveSettings.h"
#include "Progression/KRResearchManager.h"
#include "Progression/KRResourceSinkSubsystem.h"
#include "Progression/KRSchematicManager.h"
#include "Progression/KRUnlockSubsystem.h"
#include "SetValue.h"
#include "Stations.h"
#include "TruckPaths.h"
#include "WheeledVehicles/KRWheeledVehicleInfo.h"
#include "UI/KRGameUI.h"

#include <gmock/gmock.h>

namespace
{
	using testing::HasSubstr;

	/** One player with empty hands at the meadow, with all milestones bought. */
	class Commands : public FPlayFixture
	{
	public:
		Commands()
		{
			// The pointer refers to the world that Open returns, so whoever replaces that world
			// has to set it anew, as the test with the restart does. The server must be open
			// before Ada can join it.
			Server = &Open(TEXT("?startloc=Meadow"));
			Join(TEXT("Ada"));
			AKRSchematicManager::Get(Server->Get())->UnlockAllSchematicsOfType(ESchematicType::EST_Milestone, false);
		}

		// This is the server's body of the player, so items given through it reach his own machine
		// a little later. CastChecked stops the run if the first controller has no pawn or
		// possesses something other than a character, so call it while he is alive and on foot.
		AKRCharacterPlayer& Body() const { return *CastChecked<AKRCharacterPlayer>((*Server)->GetFirstPlayerController()->GetPawn()); }
		// Gives an empty string if nothing has been printed yet, so a comparison fails in an
		// orderly way instead of reading past an empty transcript. Only the last line counts: put
		// the command whose report matters at the end of the script. After a failure, the last
		// line is expected to hold the reason.
		std::string LastPrinted() const { return Transcript.IsEmpty() ? "" : TCHAR_TO_UTF8(*Transcript.Last()); }
	};
}

// Pairs a line that has to fail with a part of the reason that the player should read. The table
// covers bad keys, bad grammar, missing things, closed menus and command files.
TEST_F(Commands, ALineThatFailsSaysWhyAndDropsTheLinesBehindIt)
{
	const std::pair<const TCHAR*, const char*> Cases[] = {
		{ TEXT("press Any"), "There is no such key." },
		{ TEXT("hold MouseX"), "There is no such key." },
		{ TEXT("walk to 1e400 0"), "Nothing near is named '1e400 0'. The nearest things: " },
		{ TEXT("wlak to 0 0"), "It fits no command" },
		{ TEXT("craft ten Tin Plate"), "It fits no command" },
		{ TEXT("play"), "It fits no command" },
		{ TEXT("play Tests/Whole/Play/Endless.txt"),
			"Endless.txt:2: 'play Tests/Whole/Play/Endless.txt' has failed. The command files play each other without end." },
		{ TEXT("wait for it"), "'help wait until' lists the conditions." },
		{ TEXT("wait until objective A Long Nap"), "There is no such objective." },
		{ TEXT("wait until carrying 1 Clay"), "Inventory: nothing." },
		{ TEXT("choose Castle"), "The build menu has no such recipe." },
		{ TEXT("place 0 900 0"), "The build gun holds no hologram." },
		{ TEXT("open"), "has nothing within reach in view that he can use now. The nearest things: " },
		{ TEXT("take all"), "Nothing with such an inventory is open." },
		{ TEXT("pay Haulage"), "The HUB terminal is not open." },
		{ TEXT("play Plays/None.txt"), "The file cannot be read." },
		{ TEXT("play Plays/FromNothing/1-Landing.txt"),
			"1-Landing.txt:4: 'wait until objective A Tool in Hand' has failed. It is over. The objective is 'On Your Own'." },
	};
	// The line 'inventory' stands behind the failing one as a probe. Were it not dropped, its
	// report would follow the reason and become the last line printed. The pilot has to be idle
	// afterwards, or a leftover line would run into the next case.
	for (const auto& [Line, Reason] : Cases)
	{
		EXPECT_FALSE(Play({ Line, TEXT("inventory") }, 0.5f));
		EXPECT_THAT(LastPrinted(), HasSubstr(Reason));
		EXPECT_TRUE(Players.front().Pilot.IsIdle());
	}
}

// Checks the full report of a machine and then that the items can be taken out again. Of 9 plates,
// 4 go into the bench and 5 stay with the player, so he carries 9 again after 'take'.
TEST_F(Commands, APlayerReadsWhatAMachineHoldsAndWhyItRests)
{
	SpawnBuilding(*Server, TEXT("Machines/Build_TinkerBench"), FVector(900, 0, 0));
	// The stack is added on the server. The script waits until the player's machine shows 9
	// plates, as 'put' works with what he carries there.
	Body().GetInventory()->AddStack(FInventoryStack(9, LoadContentClass(TEXT("Items/Desc_TinPlate"))));
	ASSERT_TRUE(Play({ TEXT("wait until carrying 9 Tin Plate"), TEXT("walk to Tinker Bench"), TEXT("open"), TEXT("make Tin Can"), TEXT("put 4 Tin Plate"),
		TEXT("wait 0.5"), TEXT("contents") }));
	// The whole text is compared, so a change in wording, in the order of the ports or in their
	// positions shows up here. The positions are in the world: the bench stands at x = 900, its
	// inputs lie 200 before that at 700, its output 200 behind it at 1100, and its socket 300
	// above the ground.
	EXPECT_EQ(LastPrinted(),
		"Ada: Tinker Bench holds 4 Tin Plate. It gives out nothing. It has no power. It makes Tin Can. Its clock speed is 100 %. "
		"Nothing is joined to the belt input at 700 -100 100, the belt input at 700 100 100, the belt output at 1100 0 100, "
		"the power socket at 900 0 300.");
	ASSERT_TRUE(Play({ TEXT("take Tin Plate"), TEXT("wait until carrying 9 Tin Plate") }));
}

// The depot stands on the goal itself, so the walk cannot end well. The second half shows that the
// failure has also released the walking keys.
TEST_F(Commands, AWalkThatIsBlockedFailsAndLetsGoOfTheKeys)
{
	AKRBuildable* const Depot = SpawnBuilding(*Server, TEXT("Buildables/Build_Depot"), FVector(800, 0, 0));
	EXPECT_FALSE(Play({ TEXT("walk to 800 0") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The way is blocked."));

	// He first gets two seconds to come to rest. Then the obstacle goes away: with a key still
	// held down he would now walk on through the free place, and two more seconds would carry him
	// much farther than the one unit that is allowed.
	Advance(2.0);
	const FVector Standpoint = Body().GetActorLocation();
	Depot->Destroy();
	Advance(2.0);
	EXPECT_LT(FVector::Dist(Body().GetActorLocation(), Standpoint), 1.0);
}

// Disturbs a turn that is under way, at three mouse sensitivities, and then asks for new turns.
// The pilot must not draw lasting conclusions from a movement of the view that his mouse has not
// made.
TEST_F(Commands, APlayerTurnsToAPointAlsoAfterSomethingElseHasTurnedHisView)
{
	FPilot& Pilot = Players.front().Pilot;
	AKRPlayerController& Controller = Pilot.GetController();
	const std::pair<float, double> SensitivitiesAndPushes[] = { { 1.f, 120.0 }, { 0.07f, -120.0 }, { 0.01f, 3.0 } };
	for (const auto& [Sensitivity, Push] : SensitivitiesAndPushes)
	{
		// The first look brings the view to a known direction. The second goal lies 30 to the side
		// at a distance of 100000, about 0.017 degrees, so the disturbed turn is a tiny one and
		// the push is large beside it.
		Controller.PlayerInput->SetMouseSensitivity(Sensitivity, Sensitivity);
		ASSERT_TRUE(Play({ TEXT("look at 100000 0 0") }));
		Pilot.Type(TEXT("look at 100000 30 0"));
		// The second look is typed and ticked by hand instead of played to its end, because the
		// push has to fall between two ticks of the pilot.
		for (int32 Frame = 0; Frame < 2; ++Frame)
		{
			Pilot.Tick(DefaultStep);
			Tick();
		}
		// The arguments are pitch, yaw and roll, so this turns the view sideways. The pilot ticks
		// once more without a tick of the world between, and so meets the pushed view, before the
		// stop line ends the unfinished look.
		Controller.SetControlRotation(Controller.GetControlRotation() + FRotator(0.0, Push, 0.0));
		Pilot.Tick(DefaultStep);
		Pilot.Type(FPilot::StopLine);
		for (const double Turn : { 0.1, 5.0 })
		{
			// The goal is reckoned from where he looks now, not from the old goal, so that the
			// turn has a known size. At a distance of 100000, 0.1 degrees are about 175 to the
			// side: one fine turn and one coarser turn of 5 degrees follow each push.
			const FVector Goal = Body().GetActorLocation() + Controller.GetControlRotation().Vector().RotateAngleAxis(Turn, FVector::UpVector) * 100000.0;
			EXPECT_TRUE(Play({ FString::Printf(TEXT("look at %f %f 0"), Goal.X, Goal.Y) })) << Sensitivity;
		}
	}
}

// The HUB is set down after the player has come near, and the script waits until his machine shows
// it. Without that wait, 'walk to Clay' could choose its goal before there is a building in the
// way. Carrying 20 Clay proves that he has reached a pickup he can really take.
TEST_F(Commands, APlayerWalksPastThePickupThatLiesBelowABuilding)
{
	ASSERT_TRUE(Play({ TEXT("walk to -1000 1800") }));
	SpawnBuilding(*Server, TEXT("Tutorial/Build_Hub"), FVector(-1730, 2200, 0));
	ASSERT_TRUE(Play({ TEXT("wait until standing 1 HUB"), TEXT("walk to Clay"), TEXT("press E"), TEXT("wait until carrying 20 Clay") }));
}

TEST_F(Commands, APlayerFindsWhatLiesOnABuildingButNotWhatLiesUnderIt)
{
	// A slab has no actor, and the HUB's deck has one.
	const std::pair<const TCHAR*, FVector> Places[] = { { TEXT("Clay"), FVector(800, 0, 0) }, { TEXT("Tin Plate"), FVector(0, 1200, 0) } };
	// The two places differ in kind, so both ways of finding the ground under a dropped item are
	// tried: the slab as a lightweight buildable and the HUB as a spawned actor.
	BuildLightweight(*Server, TEXT("Slab"), Places[0].second);
	SpawnBuilding(*Server, TEXT("Tutorial/Build_Hub"), Places[1].second);
	Body().GetInventory()->AddStack(FInventoryStack(5, LoadContentClass(TEXT("Items/Desc_Clay"))));
	Body().GetInventory()->AddStack(FInventoryStack(5, LoadContentClass(TEXT("Items/Desc_TinPlate"))));
	for (const auto& [Item, Place] : Places)
	{
		ASSERT_TRUE(Play({ FString::Printf(TEXT("walk to %d %d"), int32(Place.X), int32(Place.Y)), FString(TEXT("drop ")) + Item,
			FString(TEXT("walk to ")) + Item, TEXT("press E"), FString(TEXT("wait until carrying 5 ")) + Item }));
	}
	Body().GetInventory()->AddStack(FInventoryStack(5, LoadContentClass(TEXT("Machines/Desc_TinCan"))));
	// The same look succeeds here and has to fail below, with the player standing in the same
	// spot. The slab that is laid at a height of 90 over the can in the meantime is the one
	// difference. The second of waiting gives it time to reach his machine.
	ASSERT_TRUE(Play({ TEXT("walk to 1500 -1500"), TEXT("drop Tin Can"), TEXT("walk to 900 -1500"), TEXT("look at Tin Can") }));
	BuildLightweight(*Server, TEXT("Slab"), FVector(1500, -1500, 90));
	Advance(1.0);
	EXPECT_FALSE(Play({ TEXT("look at Tin Can") }));
}

// The player presses against an obstacle and drops something. It has to land on his side, where he
// can fetch it again, and not inside the obstacle or behind it.
TEST_F(Commands, WhatAPlayerDropsAtABeltAWallATruckOrAMastFallsBeforeIt)
{
	// The obstacles lie on both sides of the start, at positive and negative x, two to a side. The
	// belts start at y = -400 and run 800 along y, so they cross the line y = 0 on which he walks
	// up to them. They differ in height, 100 and 130.
	const FVector Belt(1000, -400, 100), HighBelt(2500, -400, 130), Wall(-1000, 0, 0), Truck(-2500, 0, 20);
	for (const FVector& Start : { Belt, HighBelt })
	{
		SpawnBelt(*Server, LoadContentClass(SlowBelt), Start, MakeStraightSpline(FVector(0, 800, 0)));
	}
	BuildLightweight(*Server, TEXT("Wall"), Wall);
	(*Server)->SpawnActor<AActor>(LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), FTransform(Truck));
	Body().GetInventory()->AddStack(FInventoryStack(5, LoadContentClass(TEXT("Items/Desc_TinPlate"))));
	for (const FVector& Obstacle : { Belt, HighBelt, Wall, Truck })
	{
		// He stops at six tenths of the way, for example at 600 before the belt at 1000 or at
		// -1500 before the truck at -2500. Holding W for three seconds then brings him right up
		// against the obstacle.
		const FString ComesNear = FString::Printf(TEXT("walk to %f 0"), 0.6 * Obstacle.X), GoesThere = FString::Printf(TEXT("look at %f 0 100"), Obstacle.X);
		ASSERT_TRUE(Play({ ComesNear, GoesThere, TEXT("press W for 3"), TEXT("drop Tin Plate") }));
		// Absolute values make one check do for both directions: nearer to x = 0 than the obstacle
		// means on the player's side.
		EXPECT_LT(FMath::Abs(FindActor<AKRItemPickup_Spawnable>(*Server)->GetActorLocation().X), FMath::Abs(Obstacle.X));
		// Fetching the plates is also what prepares the next round. He needs them for the next
		// drop, and a pickup left behind could be the one that FindActor returns then.
		EXPECT_TRUE(Play({ TEXT("walk to Tin Plate"), TEXT("press E"), TEXT("wait until carrying 5 Tin Plate") }));
	}
	SpawnBuilding(*Server, TEXT("Power/Build_Mast"), FVector(0, 1000, 0));
	// The mast stands at y = 1000, 80 before the player, and he looks past it at a point farther
	// on. Where the plates land is not measured here; it is enough that he gets them back.
	EXPECT_TRUE(Play({ TEXT("walk to 0 0"), TEXT("walk to 0 920"), TEXT("look at 0 2000 100"), TEXT("drop Tin Plate"), TEXT("walk to Tin Plate"),
		TEXT("press E"), TEXT("wait until carrying 5 Tin Plate") }));
}

// Both things are dropped from the same spot, the plates first, so the cover comes to lie where it
// hides them. He aims at the plates twice: the first E yields the cover, which the script waits
// for, and the second one yields the plates.
TEST_F(Commands, APlayerPicksUpWhatHeHasDroppedInOnePlaceAlthoughOneThingHidesTheOther)
{
	const std::pair<const TCHAR*, const TCHAR*> Covers[] = { { TEXT("Items/Desc_TinOre"), TEXT("Tin Ore") },
		{ TEXT("Machines/Desc_TinCan"), TEXT("Tin Can") } };
	for (const auto& [Class, Cover] : Covers)
	{
		// Clears what the round before has left, or the counts of 5 would no longer be exact.
		Body().GetInventory()->Empty();
		Body().GetInventory()->AddStack(FInventoryStack(5, LoadContentClass(TEXT("Items/Desc_TinPlate"))));
		Body().GetInventory()->AddStack(FInventoryStack(5, LoadContentClass(Class)));
		const FString IsCarryingCover = FString(TEXT("wait until carrying 5 ")) + Cover;
		EXPECT_TRUE(Play({ IsCarryingCover, TEXT("drop Tin Plate"), FString(TEXT("drop ")) + Cover, TEXT("walk to Tin Plate"), TEXT("press E"), IsCarryingCover,
			TEXT("walk to Tin Plate"), TEXT("press E"), TEXT("wait until carrying 5 Tin Plate") }));
	}
}

// Chooses a second recipe right after B, while the server's answer to that key may still be on its
// way. The three delays let the answer fall at different moments of the new choice. 'why' has to
// name the smelter at the end, which shows that its hologram is really in hand.
TEST_F(Commands, APlayerGetsTheBuildGunBackThatAnEarlierKeyIsPuttingAway)
{
	for (const double Delay : { 0.4, 0.1, 0.02 })
	{
		SCOPED_TRACE(Delay);
		NetSockets::SetLocalConditions({ .Delay = Delay });
		// EXPECT and not ASSERT, as a failed ASSERT would leave the function before the line
		// conditions are put back. The wait at the start lets the round before die down.
		EXPECT_TRUE(Play({ TEXT("wait 3"), TEXT("choose Clay Slab"), TEXT("press B"), TEXT("choose Smelter"), TEXT("wait 3"), TEXT("why") }));
		EXPECT_THAT(LastPrinted(), HasSubstr("Smelter at "));
	}
	// The conditions are set by a free function and do not belong to the fixture, so the test puts
	// the defaults back itself.
	NetSockets::SetLocalConditions({});
}

TEST_F(Commands, AToolIsInThePlayersHandsOnceHeHasEquippedItOverABadLine)
{
	Body().GetInventory()->AddStack(FInventoryStack(1, LoadContentClass(TEXT("Weapons/Desc_Pepperpot"))));
	// With four of ten packets lost and up to a tenth of a second of jitter, 'equip' has to wait
	// until the tool has arrived. The check below reads the pilot's own character directly after
	// the script, without another wait.
	NetSockets::SetLocalConditions({ .Delay = 0.1, .Jitter = 0.1, .Loss = 0.4 });
	EXPECT_TRUE(Play({ TEXT("wait until carrying 1 Pepperpot"), TEXT("equip Pepperpot") }));
	EXPECT_TRUE(Players.front().Pilot.GetCharacter().GetEquipmentInSlot(EEquipmentSlot::ES_ARMS)) << "'fight' would use his fists.";
	NetSockets::SetLocalConditions({});
}

// Follows one hologram through its states: too dear, affordable, and free of cost. The first part
// reads what lies in view without picking it up.
TEST_F(Commands, APlayerLearnsWhatHeLooksAtAndWhyHisHologramIsRefused)
{
	ASSERT_TRUE(Play({ TEXT("walk to -1730 1000"), TEXT("look at Tin Ore"), TEXT("target") }));
	EXPECT_THAT(LastPrinted(), testing::ContainsRegex("looks at Tin Ore, at .+\\. Press E to pick up 25 Tin Ore\\."));

	// Nine notches of the wheel give 90 degrees, so one notch turns the hologram by 10. The short
	// wait gives the hologram time to follow the view and the turn before 'why' asks about it. The
	// player has no clay yet, hence the refusal.
	ASSERT_TRUE(Play({ TEXT("choose Smelter"), TEXT("look at 0 0 0"), TEXT("scroll 9"), TEXT("wait 0.1"), TEXT("why") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Smelter at 0 0 0, turned by 90 degrees, costs 20 Clay. It is refused: "));

	// Exactly the 20 Clay that the smelter costs. The player's machine has to know of them before
	// the hologram is judged anew.
	Body().GetInventory()->AddStack(FInventoryStack(20, LoadContentClass(TEXT("Items/Desc_Clay"))));
	ASSERT_TRUE(Play({ TEXT("wait until carrying 20 Clay"), TEXT("wait 0.1"), TEXT("why") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("It can be built."));

	Body().GetPlayerState<AKRPlayerState>()->SetNoBuildCost(true);
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("why") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("costs nothing"));
}

// Asks 'why' in dismantle mode for three cases: a thing that is held by another, one that is free,
// and nothing at all.
TEST_F(Commands, APlayerLearnsWhyHeCannotDismantleTheTrackUnderATrain)
{
	Body().GetPlayerState<AKRPlayerState>()->SetNoBuildCost(true);
	// The track is one piece from y = -1500 to 2000. The engine stands at y = 800 and the player
	// looks at y = -800, so he is refused because of the piece as a whole and not because he aims
	// at a spot under the train.
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("choose Tin Track"), TEXT("place 1200 -1500 0"), TEXT("place 1200 2000 0"), TEXT("wait until standing 1 Tin Track"),
		TEXT("choose Drover Engine"), TEXT("place 1200 800 50"), TEXT("wait 3"), TEXT("press X"), TEXT("wait 0.5"), TEXT("look at 1200 -800 30"),
		TEXT("why") }));
	EXPECT_EQ(LastPrinted(), "Ada: Tin Track cannot be dismantled: A train stands on this track.");
	ASSERT_TRUE(Play({ TEXT("look at Drover Engine"), TEXT("why") }));
	EXPECT_EQ(LastPrinted(), "Ada: Drover Engine can be dismantled.");
	ASSERT_TRUE(Play({ TEXT("look at -500 0 500"), TEXT("why") }));
	EXPECT_EQ(LastPrinted(), "Ada: The player looks at nothing that he can dismantle.");
}

// The hologram may overlap the track and still be built, so the player has to learn from the
// report that the rails have not been joined.
TEST_F(Commands, APlayerLearnsThatAStationOnATrackIsNotJoinedToIt)
{
	Body().GetPlayerState<AKRPlayerState>()->SetNoBuildCost(true);
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("choose Tin Track"), TEXT("place 1800 -2500 0"), TEXT("place 1800 2500 0"), TEXT("wait until standing 1 Tin Track"),
		TEXT("choose Halt"), TEXT("look at 1800 0 0"), TEXT("turn to 90"), TEXT("place 1800 0 0") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("It can be built. This will clip into another building."));
	ASSERT_TRUE(Play({ TEXT("wait until standing 1 Halt"), TEXT("walk to Halt"), TEXT("open"), TEXT("contents") }));
	// The halt lies along y and its rails end at -800 and 800; both ends have to stand in the list
	// of things that nothing is joined to. The pattern leaves x and height partly open and fixes
	// just the beginning of x and both values of y.
	EXPECT_THAT(LastPrinted(), testing::ContainsRegex("the rails at 1[0-9]+ -800 [0-9]+, the rails at 1[0-9]+ 800 [0-9]+\\."));
}

TEST_F(Commands, APlayerFindsTheBuildingThatIsStillBeingBuilt)
{
	// A finished cistern far away, at y = 20000. It raises the count to wait for to 2, and it is
	// the wrong answer that 'look at Cistern' could fall back on if the new one were passed over
	// while it is still being built.
	SpawnBuilding(*Server, TEXT("Pipes/Build_Cistern"), FVector(0, 20000, 0));
	Body().GetPlayerState<AKRPlayerState>()->SetNoBuildCost(true);
	ASSERT_TRUE(Play(
		{ TEXT("wait 1"), TEXT("choose Cistern"), TEXT("place 1000 0 0"), TEXT("wait until standing 2 Cistern"), TEXT("look at Cistern"), TEXT("target") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("looks at Cistern"));
}

// Reads two displays one after the other. The second report must no longer hold the buildable
// count, so choosing a display has to replace the one before it and not add to it.
TEST_F(Commands, APlayerReadsADebugDisplayWithoutAScreen)
{
	SpawnBuilding(*Server, TEXT("Buildables/Build_Depot"), FVector(800, 0, 0));
	ASSERT_TRUE(Play({ TEXT("wait until standing 1 Depot"), TEXT("debug Factory") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Buildables: 1"));
	ASSERT_TRUE(Play({ TEXT("debug TimeOfDay") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Day"));
	EXPECT_THAT(LastPrinted(), testing::Not(HasSubstr("Buildables: ")));
}

TEST_F(Commands, APlayerChoosesAModeAndLaysARowOfFoundations)
{
	// Enough for exactly three slabs at 5 Clay each, which is the row that is laid below: from y =
	// -800 to 800 with one slab in the middle at 0.
	Body().GetInventory()->AddStack(FInventoryStack(15, LoadContentClass(TEXT("Items/Desc_Clay"))));
	ASSERT_TRUE(Play({ TEXT("choose Clay Slab"), TEXT("next mode") }));
	EXPECT_EQ(LastPrinted(), "Ada: Mode: Row");
	ASSERT_TRUE(Play({ TEXT("look at 1200 -800 0"), TEXT("press H"), TEXT("wait 0.1"), TEXT("why") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("costs 5 Clay. The mode is Row. It is locked, and does not follow the view. It can be built."));
	// The first H has locked the hologram, as the report says, and it would not follow the view.
	// The second one frees it before the two ends of the row are placed.
	EXPECT_TRUE(Play({ TEXT("press H"), TEXT("place 1200 -800 0"), TEXT("place 1200 800 0"), TEXT("wait until standing 3 Clay Slab") }));
}

TEST_F(Commands, APlayerSetsAClockFlipsASwitchAndResetsAFuse)
{
	const auto* const Smelter = SpawnBuilding<AKRBuildableManufacturer>(*Server, TEXT("Machines/Build_Smelter"), FVector(1000, 0, 0));
	ASSERT_TRUE(Play({ TEXT("walk to Smelter"), TEXT("open"), TEXT("clock 50"), TEXT("close") }));
	// The command takes per cent and the machine keeps a fraction, so 50 becomes 0.5. The value is
	// read from the server's building, which shows that the order has got through.
	EXPECT_FLOAT_EQ(Smelter->GetPendingPotential(), 0.5f);

	const auto* const Switch = SpawnBuilding<AKRBuildableCircuitSwitch>(*Server, TEXT("Power/Build_KnifeSwitch"), FVector(0, 1000, 0));
	ASSERT_TRUE(Play({ TEXT("walk to Knife Switch"), TEXT("open"), TEXT("switch on") }));
	EXPECT_TRUE(Switch->IsSwitchOn());

	// A source of 10 against a load of 50 blows the fuse within the second that follows. The
	// smelter hangs on the same source, so that the player can read and reset the fuse from its
	// menu.
	AKRBuildablePowerPole* const Source = SpawnPowerSource(*Server, FVector(0, 3000, 0), 10);
	AKRBuildablePowerPole* const Load = SpawnPowerLoad(*Server, FVector(0, 4000, 0), 50);
	Wire(Source, Load);
	Wire(Source, Smelter);
	Advance(1.0);
	// The load goes before the fuse is reset, or the circuit would be overloaded again at once.
	// The fuse has to be blown still after that, since the player is to be the one who resets it.
	Load->Destroy();
	Advance(1.0);
	ASSERT_TRUE(GetSocket(Source)->GetPowerCircuit()->IsFuseTriggered());
	ASSERT_TRUE(Play({ TEXT("walk to Smelter"), TEXT("open"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The fuse of its circuit has blown"));
	ASSERT_TRUE(Play({ TEXT("reset fuse"), TEXT("wait 0.5") }));
	EXPECT_FALSE(GetSocket(Source)->GetPowerCircuit()->IsFuseTriggered());
}

// Lets the view drift while the player's own turn has no effect, as happens behind an open menu.
// He starts at a yaw of about 90, drifts by 40 times 2 degrees to about 170, and his goal lies at
// about 0. When look input works again he must turn there calmly.
TEST_F(Commands, APlayerStillTurnsAfterSomethingHasTurnedHimWhileAMenuWasOpen)
{
	FPilotedPlayer& Ada = Players.front();
	APlayerController& Controller = *Ada.World.GetPlayer();
	ASSERT_TRUE(Play({ TEXT("look at 0 5000 100") }));
	// The engine counts these calls, so this one needs its counterpart with false further down
	// before look input works again.
	Controller.SetIgnoreLookInput(true);
	Ada.Pilot.Type(TEXT("look at 5000 0 100"));
	for (int32 Frame = 0; Frame < 40; ++Frame)
	{
		Controller.SetControlRotation(Controller.GetControlRotation() + FRotator(0.0, 2.0, 0.0));
		Tick();
		Ada.Pilot.Tick(DefaultStep);
	}
	Controller.SetIgnoreLookInput(false);
	double LargestTurn = 0.0;
	// The pilot is idle after success and after failure alike, so the failure text is checked
	// separately at the end. Until then the greatest turn between two frames is kept; a pilot who
	// had stored up his useless efforts would show it as one great leap.
	while (!Ada.Pilot.IsIdle())
	{
		const double Yaw = Controller.GetControlRotation().Yaw;
		Tick();
		Ada.Pilot.Tick(DefaultStep);
		LargestTurn = FMath::Max(LargestTurn, FMath::Abs(Controller.GetControlRotation().Yaw - Yaw));
	}
	EXPECT_LT(LargestTurn, 31.0) << "He does not spin round.";
	EXPECT_TRUE(Ada.Pilot.GetFailure().IsEmpty());
}

// Goes through the study desk, the grinder, the kiosk and the sky hoist in one piece, since what
// one yields is used at the next: the coupons buy the plates, and the plates make up the shipment.
TEST_F(Commands, APlayerResearchesBuysWithCouponsAndSendsAShipment)
{
	SpawnBuilding(*Server, TEXT("Machines/Build_StudyDesk"), FVector(1000, 0, 0));
	SpawnBuilding(*Server, TEXT("Progression/Build_Grinder"), FVector(1000, 1500, 0));
	SpawnBuilding(*Server, TEXT("Progression/Build_Kiosk"), FVector(0, 800, 0));
	SpawnBuilding(*Server, TEXT("Progression/Build_SkyHoist"), FVector(0, -1800, 0));
	AKRResearchManager::Get(Server->Get())->UnlockAllResearchTrees();
	AKRResourceSinkSubsystem::Get(Server->Get())->AddResourceSinkCoupons(2, false, ECouponSource::CS_None);
	Body().GetInventory()->AddStack(FInventoryStack(10, LoadContentClass(TEXT("Items/Desc_Clay"))));
	Advance(1.0);

	ASSERT_TRUE(Play({ TEXT("walk to Study Desk"), TEXT("open"), TEXT("research Clay Samples"), TEXT("close") }));
	EXPECT_FALSE(Play({ TEXT("open"), TEXT("research Surveyor's Satchel") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("It has not begun."));

	Body().GetInventory()->AddStack(FInventoryStack(1, LoadContentClass(TEXT("Research/Desc_MemoryReel"))));
	const TSubclassOf<UKRSchematic> Reading = UKRHardDriveSettings::GetHardDriveResearchSchematic();
	// Starts and ends the reading on the server, without a player or his inventory, as if somebody
	// else had read a reel. Calling the timer's handler directly saves the time that the research
	// would take.
	AKRResearchManager::Get(Server->Get())->StartResearch(nullptr, Reading, nullptr);
	AKRResearchManager::Get(Server->Get())->OnResearchTimerComplete(Reading);
	Advance(0.5);
	// The first 'read reel' finds the result that is waiting already, so the player's own reel
	// must still be there. The second one below uses that reel.
	ASSERT_TRUE(Play({ TEXT("read reel") }));
	EXPECT_EQ(CountItems(*Body().GetInventory(), TEXT("Memory Reel")), 1) << "Somebody else has left a reel that is read already.";

	ASSERT_TRUE(Play({ TEXT("read reel") }));
	// The offer is not known beforehand, so the name is cut out of the printed line: the beginning
	// is removed, and the text up to the first comma kept. This needs an offer of at least two
	// names, as without a comma nothing would be left. Learning the same name a second time has to
	// fail, because the reel is used up.
	FString Offer = Transcript.Last();
	ASSERT_TRUE(Offer.RemoveFromStart(TEXT("Ada: It offers: ")));
	Offer = Offer.Left(Offer.Find(TEXT(", ")));
	EXPECT_TRUE(Play({ TEXT("learn ") + Offer }));
	EXPECT_FALSE(Play({ TEXT("learn ") + Offer }));
	EXPECT_THAT(LastPrinted(), HasSubstr("No memory reel offers it."));

	// Two coupons were put into the account at the start and both are printed here, so the next
	// attempt to print one has to be refused.
	ASSERT_TRUE(Play({ TEXT("close"), TEXT("walk to Grinder"), TEXT("open"), TEXT("print 2 coupons"), TEXT("take all") }));
	EXPECT_FALSE(Play({ TEXT("print 1 coupons") }, 0.5f));
	EXPECT_THAT(LastPrinted(), HasSubstr("Coupons to print: "));
	ASSERT_TRUE(Play({ TEXT("close") }));
	ASSERT_TRUE(
		Play({ TEXT("walk to Kiosk"), TEXT("open"), TEXT("buy Bundle of Plates"), TEXT("take all"), TEXT("close"), TEXT("wait until carrying 50 Tin Plate") }));

	// Several lines stand under one EXPECT_FALSE, which would also hold if an earlier one failed.
	// The reason that is checked next shows that it was the last: 900 plates are more than the 50
	// he has bought.
	EXPECT_FALSE(Play({ TEXT("walk to 500 0"), TEXT("walk to Sky Hoist"), TEXT("open"), TEXT("put 900 Tin Plate") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("No stack holds so many."));
	const int32 NumPlates = CountItems(*Body().GetInventory(), TEXT("Tin Plate"));
	// The count before and after shows that 'put' with a number moves just that number, 7, and
	// leaves the rest of the stack with him.
	ASSERT_TRUE(Play({ TEXT("put 7 Tin Plate") }));
	EXPECT_EQ(CountItems(*Body().GetInventory(), TEXT("Tin Plate")), NumPlates - 7);
	ASSERT_TRUE(Play({ TEXT("put Tin Plate"), TEXT("send shipment") }));
	EXPECT_EQ(AKRGamePhaseManager::Get(Server->Get())->GetCurrentGamePhase()->GetName(), TEXT("Moorings"));
}

// A research that someone else has begun stands in the way in two stages: first while it runs, and
// then while its result waits to be fetched. In both the player has to learn which command clears
// the way.
TEST_F(Commands, APlayerLearnsWhichResearchOfAFriendComesFirst)
{
	SpawnBuilding(*Server, TEXT("Machines/Build_StudyDesk"), FVector(1000, 0, 0));
	AKRResearchManager& Research = *AKRResearchManager::Get(Server->Get());
	Research.UnlockAllResearchTrees();
	Body().GetInventory()->AddStack(FInventoryStack(10, LoadContentClass(TEXT("Items/Desc_Clay"))));
	const TSubclassOf<UKRSchematic> Satchel = LoadContentClass(TEXT("Research/Research_Satchel"));
	Research.StartResearch(nullptr, Satchel, nullptr);
	ASSERT_TRUE(Play({ TEXT("walk to Study Desk"), TEXT("open"), TEXT("offers") }));
	// The text ends after the first digit of the remaining time, as the rest depends on how long
	// the walk to the desk took.
	EXPECT_THAT(LastPrinted(), HasSubstr("Surveyor's Satchel: It is under way for another 2"));
	EXPECT_FALSE(Play({ TEXT("research Old Archive") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("'Surveyor's Satchel' comes first: 'research Surveyor's Satchel' waits for its end"));
	// The refusal must come at once. If the command had waited for the friend's research to end,
	// that research would no longer be under way here.
	EXPECT_TRUE(Research.IsResearchBeingConducted(Satchel)) << "He should not wait for as long as his own research takes.";

	Research.OnResearchTimerComplete(Satchel);
	Advance(0.5);
	EXPECT_FALSE(Play({ TEXT("research Clay Samples") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("'Surveyor's Satchel' comes first"));
	ASSERT_TRUE(Play({ TEXT("offers") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Surveyor's Satchel: It is done, and its result waits."));
	// The first line fetches the finished result, and that makes room for the second, which was
	// refused a moment ago.
	EXPECT_TRUE(Play({ TEXT("research Surveyor's Satchel"), TEXT("research Clay Samples") }));
}

TEST_F(Commands, APlayerFightsACreatureUntilOneOfTheTwoIsDead)
{
	Body().GetInventory()->AddStack(FInventoryStack(1, LoadContentClass(TEXT("Weapons/Desc_Pepperpot"))));
	Body().GetInventory()->AddStack(FInventoryStack(100, LoadContentClass(TEXT("Weapons/Desc_GravelCharge"))));
	// No boar has been spawned yet, so the name has to be refused instead of the player waiting
	// for one.
	EXPECT_FALSE(Play({ TEXT("fight Marsh Boar") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("No creature near is named 'Marsh Boar'."));

	AKRCreature* const Boar = (*Server)->SpawnActor<AKRCreature>(LoadContentClass(TEXT("Map/Char_MarshBoar")), FTransform(FVector(1500, 0, 100)));
	// The charges were added last, so the script waits for them before he equips the weapon and
	// fights.
	ASSERT_TRUE(Play({ TEXT("wait until carrying 100 Gravel Charge"), TEXT("equip Pepperpot"), TEXT("fight Marsh Boar") }));
	EXPECT_EQ(LastPrinted(), "Ada: The creature is dead.");
	// The body may have been removed by now, so the boar is asked whether it lives only if it is
	// still valid. Gone and dead both count.
	EXPECT_FALSE(IsValid(Boar) && Boar->IsAliveAndWell());

	ASSERT_TRUE(Play({ TEXT("Suicide"), TEXT("wait until dead") }));
	EXPECT_FALSE(Play({ TEXT("walk to 0 3000") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The player lies dead at"));
}

TEST_F(Commands, TheHarbourMasterSpeaksOfAFinishedSkyHoistAndOfFlushedOre)
{
	// Looks in the player's own game interface and not on the server, as messages are played
	// there. The list holds what has been played so far, so a message that has been heard once
	// would be found by later checks too.
	const auto HasHeard = [this](const TCHAR* Message)
	{
		const UKRMessage* const Asset = LoadObject<UKRMessage>(nullptr, *(FString(TEXT("/Game/Narrative/Messages.")) + Message));
		return UKRGameUI::GetOfLocalPlayer(Players.front().World)->GetPlayedMessages().Contains(Asset);
	};
	SpawnBuilding(*Server, TEXT("Buildables/Build_Outhouse"), FVector(1000, 0, 0));
	Body().GetInventory()->AddStack(FInventoryStack(40, LoadContentClass(TEXT("Items/Desc_TinPlate"))));
	Body().GetInventory()->AddStack(FInventoryStack(60, LoadContentClass(TEXT("Items/Desc_Clay"))));
	Body().GetInventory()->AddStack(FInventoryStack(1, LoadContentClass(TEXT("Items/Desc_TinOre"))));
	ASSERT_TRUE(Play({ TEXT("wait until carrying 1 Tin Ore"), TEXT("choose Sky Hoist"), TEXT("place 0 -1200 0"), TEXT("wait until standing 1 Sky Hoist"),
		TEXT("press B") }));
	EXPECT_TRUE(AdvanceUntil([&] { return HasHeard(TEXT("Message_SkyHoist")); }, 60.0));

	// The flush with nothing in it comes first for that reason: after a flush with ore, the
	// message would stand in the list and its absence could not be shown. Ten seconds give a wrong
	// message time to be played.
	ASSERT_TRUE(Play({ TEXT("walk to Outhouse"), TEXT("open"), TEXT("flush") }));
	Advance(10.0);
	EXPECT_FALSE(HasHeard(TEXT("Message_Flush"))) << "There was nothing in it.";
	ASSERT_TRUE(Play({ TEXT("put Tin Ore"), TEXT("flush"), TEXT("close"), TEXT("inventory") }));
	// An empty inventory proves two things at once: the sky hoist has used up the 40 plates and 60
	// clay, and the ore has gone into the outhouse.
	EXPECT_EQ(LastPrinted(), "Ada: Inventory: nothing. Arms: nothing.");
	EXPECT_TRUE(AdvanceUntil([&] { return HasHeard(TEXT("Message_Flush")); }));
}

TEST_F(Commands, APlayerMarksAPlaceAndFindsOre)
{
	// The place is marked and highlighted first, and the ore is looked for with N. The wait stands
	// before 'map' so that the report can already name the node.
	ASSERT_TRUE(Play({ TEXT("mark 500 -700 Old Camp"), TEXT("highlight Old Camp"), TEXT("press N"), TEXT("wait 3"), TEXT("map") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Area: The Meadow."));
	EXPECT_THAT(LastPrinted(), HasSubstr("Old Camp at 500 -700, highlighted"));
	EXPECT_THAT(LastPrinted(), HasSubstr("Tin Ore Node at"));
	ASSERT_TRUE(Play({ TEXT("unmark Old Camp"), TEXT("map") }));
	EXPECT_THAT(LastPrinted(), testing::Not(HasSubstr("Old Camp")));
}

TEST_F(Commands, AnOlderSaveGetsWhatTheScannerHasLearnedSinceItsMilestoneWasBought)
{
	// Empties the server's list of scannable resources while the milestone stays bought. That is
	// the state of a save from a time when the milestone did not yet give them.
	SetValue(AKRUnlockSubsystem::Get(Server->Get()), TEXT("mScannableResourcesPairs"), TArray<FScannableResourcePair>());
	// The client's world is closed before its entry is removed, as the entry holds it. The restart
	// then gives a new server world, so the pointer is set anew and Ada has to join again.
	CloseWorld(Players.back().World);
	Players.pop_back();
	Server = &Restart(*Server);
	Join(TEXT("Ada"));
	EXPECT_TRUE(Play({ TEXT("scan for Tin Ore"), TEXT("scan for Pitchblende") }));
}

// Tries the refusals in the order in which the player would meet them, for ports and then for
// portals, and ends both parts with a link that is made and undone.
TEST_F(Commands, APlayerPairsPortsLinksPortalsAndPartsThemAgain)
{
	SpawnBuilding(*Server, TEXT("Drones/Build_Dovecote"), FVector(1000, 0, 0));
	const auto* const FarPort = SpawnBuilding<AKRBuildableDroneStation>(*Server, TEXT("Drones/Build_Dovecote"), FVector(5000, 0, 0));
	const AActor* const Gate = SpawnBuilding(*Server, TEXT("Travel/Build_MistGate"), FVector(0, 1500, 0));
	auto* const FarGate = SpawnBuilding<AKRBuildablePortalBase>(*Server, TEXT("Travel/Build_FarGate"), FVector(0, 5000, 0));
	IKRBuildingTagInterface::Execute_SetBuildingTag(FarPort->GetInfo(), TEXT("Far Roost"));
	FarGate->SetPortalName(FText::FromString(TEXT("Away")));
	// Only the near gate gets power at first. The far one stays without it, so that the first
	// 'link' fails for that reason, and gets it before the second.
	GivePower(Gate);
	Advance(1.0);

	// No port is open in either of the first two attempts, yet the reasons differ: an unknown name
	// is refused for the name, and a known one because nothing suitable is open.
	EXPECT_FALSE(Play({ TEXT("pair Roost") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("No drone port has this name."));
	EXPECT_FALSE(Play({ TEXT("pair Far Roost") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("nor has such a thing open."));
	// The open port is first given the name Roost, so that the name which was unknown before now
	// leads to the port itself.
	EXPECT_FALSE(Play({ TEXT("walk to Dovecote"), TEXT("open"), TEXT("name Roost"), TEXT("pair Roost") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("This is the open port itself."));
	EXPECT_TRUE(Play({ TEXT("pair Far Roost"), TEXT("unpair"), TEXT("close") }));
	ASSERT_TRUE(Play({ TEXT("walk to Mist Gate"), TEXT("open"), TEXT("name Home") }));
	EXPECT_FALSE(Play({ TEXT("link Away") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The other portal has no power."));
	GivePower(FarGate);
	Advance(1.0);
	EXPECT_TRUE(Play({ TEXT("link Away"), TEXT("unlink") }));
}

// Takes away one obstacle after the other, and the report has to name the next: no drone, no
// destination, no fuel, and at last a drone that blocks the other port.
TEST_F(Commands, APlayerLearnsWhatHisDroneWaitsFor)
{
	const FVector Places[] = { FVector(1000, 0, 0), FVector(9000, 0, 0) };
	AKRBuildableDroneStation* Ports[2];
	for (int32 Index = 0; Index < 2; ++Index)
	{
		Ports[Index] = SpawnBuilding<AKRBuildableDroneStation>(*Server, TEXT("Drones/Build_Dovecote"), Places[Index]);
		GivePower(Ports[Index]);
	}
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("walk to Dovecote"), TEXT("open"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("It has no drone."));
	for (AKRBuildableDroneStation* const Port : Ports)
	{
		Port->SetStationDrone(
			(*Server)->SpawnActor<AKRDroneVehicle>(LoadContentClass(TEXT("Drones/Vehicle_TinDove")), FTransform(Port->GetDroneDockingLocation())));
	}
	ASSERT_TRUE(Play({ TEXT("wait 3"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Its drone has no destination."));

	// Pairs the first port with the second but not the other way round. The drone of the second
	// port therefore has no destination and stays on its place, and the arriving one has to queue.
	Ports[0]->GetInfo()->PairStation(Ports[1]->GetInfo());
	ASSERT_TRUE(Play({ TEXT("wait 3"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Its drone has not enough fuel to leave."));
	Ports[0]->GetFuelInventory()->AddStack(FInventoryStack(100, LoadContentClass(TEXT("Generators/Desc_Peat"))));
	// The flight takes a while, so the test waits for the queue itself, for at most 60 seconds,
	// and not for a fixed time.
	ASSERT_TRUE(AdvanceUntil([&] { return Ports[1]->HasDronesInQueue(); }, 60.0));
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Its drone is on its way. Where it flies to, it has to wait: the drone of that port has no destination."));
	// The player goes round to x = 8000 before he asks for a dovecote, so that the nearest one is
	// the port at 9000 and no longer the one at 1000. There he reads the same jam from the other
	// side.
	ASSERT_TRUE(Play({ TEXT("close"), TEXT("walk to 0 1500"), TEXT("walk to 8000 1500"), TEXT("walk to Dovecote"), TEXT("open"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Its drone has no destination. Another drone waits until the place is free."));
}

// Holds a docked truck back by lack of power, by standby and by lack of fuel in turn, and removes
// one cause before the next is tested.
TEST_F(Commands, APlayerLearnsWhatKeepsATruckInAStation)
{
	const FVector Place(3000, 0, 0);
	AKRBuildableDockingStation* const Station = SpawnBuilding<AKRBuildableDockingStation>(*Server, TEXT("WheeledVehicles/Build_Wainhouse"), Place);
	AKRWheeledVehicle* const Truck = SpawnTruck(*Server, Place);
	Truck->GetStorageInventory()->AddStack(FInventoryStack(50, LoadContentClass(TEXT("Generators/Desc_Peat"))));
	// The station is set to unload and the truck's storage holds 50 peat, so there is work to do
	// that the station cannot do without power or on standby.
	Station->SetIsInLoadMode(false);
	AKRDrivingTargetList* const Path = LayPath(*Server, { { Place } });
	DrivePath(*Truck, *Path);
	ASSERT_TRUE(Play({ TEXT("wait 5"), TEXT("walk to Dray Truck"), TEXT("open"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("It stays where it has docked, because the truck station has no power."));
	GivePower(Station);
	Station->SetIsProductionPaused(true);
	ASSERT_TRUE(Play({ TEXT("wait 30"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("It stays where it has docked, because the truck station is on standby."));
	// One piece of peat against a path that is said to use 1000 makes the fuel the reason to stay,
	// now that the station works again. With 99 more pieces, the report must no longer speak of
	// fuel.
	Truck->GetFuelInventory()->Empty();
	Truck->GetFuelInventory()->AddStack(FInventoryStack(1, LoadContentClass(TEXT("Generators/Desc_Peat"))));
	Path->SetPathFuelConsumption(1000.f);
	Station->SetIsProductionPaused(false);
	ASSERT_TRUE(Play({ TEXT("wait 30"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Its fuel does not last for its way."));
	EXPECT_TRUE(Truck->GetInfo()->GetCurrentStation());
	Truck->GetFuelInventory()->AddStack(FInventoryStack(99, LoadContentClass(TEXT("Generators/Desc_Peat"))));
	ASSERT_TRUE(Play({ TEXT("wait 5"), TEXT("contents") }));
	// Not is found without its namespace because its argument has a type from testing.
	EXPECT_THAT(LastPrinted(), Not(HasSubstr("fuel")));
}

TEST_F(Commands, APlayerOpensATruckAndItsStationFromEverySide)
{
	const FVector Place(3000, 0, 0);
	SpawnBuilding(*Server, TEXT("WheeledVehicles/Build_Wainhouse"), Place);
	SpawnTruck(*Server, -Place);
	// std::pair turns both names into plain pointers. As literals of different length they would
	// have different types, and the braced list needs one type for its entries.
	for (const auto& [Name, Goal] : { std::pair(TEXT("Wainhouse"), Place), std::pair(TEXT("Dray Truck"), -Place) })
	{
		for (const FVector& Way : { FVector(1500, 0, 0), FVector(0, 1500, 0), FVector(-1500, 0, 0), FVector(0, -1500, 0) })
		{
			// Puts the body 1500 away on one of four sides and 100 above the ground. The half
			// second lets him land and lets his machine learn of the new place before he walks.
			Body().TeleportTo(Goal + Way + FVector(0, 0, 100), FRotator::ZeroRotator);
			EXPECT_TRUE(Play({ TEXT("wait 0.5"), FString(TEXT("walk to ")) + Name, TEXT("open"), TEXT("close") })) << TCHAR_TO_UTF8(*Way.ToString());
		}
	}
}

// Docks a truck by hand and then edits a train's time table from the driver's seat. Mill lies on a
// track of its own, which does not matter here, as the train is not meant to arrive.
TEST_F(Commands, APlayerDocksATruckAndEditsATimeTable)
{
	GivePower(SpawnBuilding(*Server, TEXT("WheeledVehicles/Build_Wainhouse"), FVector(0, 1000, 0)));
	SpawnTruck(*Server, FVector(0, 1000, 0));
	PlaceStation(LayTrack(*Server, FVector(4000, -5000, 0), FVector(5600, -5000, 0)), TEXT("Mill"));
	// The track starts at x = -4000 and the engine stands 4000 along it, so at x = 0. That is
	// where the player walks to and looks below.
	const AKRTrain* const Train = PlaceTrain(LayTrack(*Server, FVector(-4000, -1000, 0), FVector(4000, -1000, 0)), 4000.f, TEXT("D"));
	Advance(1.0);
	EXPECT_FALSE(Play({ TEXT("dock") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The player neither drives such a vehicle nor has such a thing open."));
	ASSERT_TRUE(Play({ TEXT("walk to 900 1400"), TEXT("walk to 0 1400"), TEXT("look at 0 1000 100"), TEXT("press E"), TEXT("wait until driving Dray Truck"),
		TEXT("dock"), TEXT("press E") }));

	ASSERT_TRUE(Play({ TEXT("walk to 900 1400"), TEXT("walk to 900 -650"), TEXT("walk to 0 -650"), TEXT("look at 0 -1000 150"), TEXT("press E"),
		TEXT("wait until driving Drover Engine") }));
	// Three stops are added and the third is removed, so two remain. The first gets two rules in
	// turn, and the later one, a time, has to replace 'until full'.
	ASSERT_TRUE(Play({ TEXT("name Milk Train"), TEXT("stop at Mill"), TEXT("stop at Mill"), TEXT("stop at Mill"), TEXT("go to stop 2"), TEXT("remove stop 3"),
		TEXT("stop 1 until full"), TEXT("stop 1 for 5"), TEXT("stop 2 until full"), TEXT("stop 2 unloads Clay"), TEXT("autopilot on"), TEXT("autopilot off"),
		TEXT("cancel docking") }));
	EXPECT_EQ(Train->GetTimeTable()->GetNumStops(), 2);
	// Commands count stops from 1 and the time table from 0: 'stop 1' is GetStop(0), and 'stop 2'
	// is GetStop(1). With two stops left, 3 and 0 lie just outside on either side, and the loop
	// below expects both to be refused.
	EXPECT_EQ(Train->GetTimeTable()->GetStop(0).DockingRuleSet.DockingDefinition, ETrainDockingDefinition::TDD_LoadUnloadOnce);
	EXPECT_EQ(Train->GetTimeTable()->GetStop(1).DockingRuleSet.DockingDefinition, ETrainDockingDefinition::TDD_FullyLoadUnload);
	EXPECT_EQ(Train->GetTimeTable()->GetStop(1).DockingRuleSet.UnloadFilterDescriptors.Num(), 1);
	for (const TCHAR* const Line : { TEXT("stop 3 for 5"), TEXT("remove stop 3"), TEXT("go to stop 0") })
	{
		EXPECT_FALSE(Play({ Line }));
		EXPECT_THAT(LastPrinted(), HasSubstr("The time table has no such stop."));
	}
}

// Covers parking and docking by hand, with the cases that forbid it: the autopilot is on, the
// engine is not at a station, no track leads to the goal, or the player does not drive.
TEST_F(Commands, APlayerParksATrainAtAStationAndDocksIt)
{
	const FPlatformRow Row = PlaceRow(*Server, FVector(6000, -1000, 0), FVector::ForwardVector, TEXT("SQ"));
	PowerTracks(LayTrack(*Server, FVector(-6000, -1000, 0), Row.Entry));
	AKRTrain* const Train = PlaceTrain(Row.Station->GetRailroadTrack(), 800.f, TEXT("DH"));
	Advance(1.0);
	ASSERT_TRUE(Play({ TEXT("walk to 7000 0"), TEXT("walk to 7000 -2000"), TEXT("walk to 5200 -2000"), TEXT("walk to 5200 -1400"),
		TEXT("look at 5200 -1000 150"), TEXT("press E"), TEXT("wait until driving Drover Engine"), TEXT("autopilot on") }));
	EXPECT_FALSE(Play({ TEXT("dock") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The train drives and docks by itself."));
	// W is held for a second first, so the train is already moving when he is told to park it.
	ASSERT_TRUE(Play({ TEXT("autopilot off"), TEXT("hold W"), TEXT("wait 1"), TEXT("park at 0 -1000") }));
	EXPECT_FALSE(Play({ TEXT("dock") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The engine does not stand at a free station"));
	EXPECT_FALSE(Play({ TEXT("park at 0 -5000") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The train does not get there.")) << "No track leads there.";
	ASSERT_TRUE(Play({ TEXT("park at 5200 -1000"), TEXT("dock") }));
	EXPECT_TRUE(Train->IsDocked());
	// The train is still docked when this is typed, so the command has to wait for its release
	// instead of failing.
	EXPECT_TRUE(Play({ TEXT("park at 0 -1000") })) << "He leaves as soon as the station lets him go.";

	Join(TEXT("Bob"));
	// Play takes no player, so Bob's lines are typed to his own pilot, and Play then runs without
	// lines of its own until they are done.
	const auto PlayAsBob = [this](const TArray<FString>& Lines)
	{
		for (const FString& Line : Lines)
		{
			Players.back().Pilot.Type(Line);
		}
		return Play({});
	};
	EXPECT_FALSE(PlayAsBob({ TEXT("walk to Drover Engine"), TEXT("open") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The Drover Engine is full."));
	// Ada's line is only typed here and takes effect during Bob's next Play. His script begins
	// with a wait so that she has left the seat before he opens the engine.
	Players.front().Pilot.Type(TEXT("press E"));
	EXPECT_FALSE(PlayAsBob({ TEXT("wait 1"), TEXT("open"), TEXT("park at 4000 -1000") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The player has to drive the train for that."));
}

// Goes through the reasons why a train stands still, from no driver to a derailment. The order
// matters: a cause is removed before the next is looked at, and the menu stays open in between.
TEST_F(Commands, APlayerLearnsWhyATrainDoesNotGetOn)
{
	AKRBuildableRailroadTrack* const Track = LayTrack(*Server, FVector(-4000, -1000, 0), FVector(4000, -1000, 0));
	AKRTrain* const Train = PlaceTrain(Track, 4000.f, TEXT("D"));
	AKRBuildableRailroadStation* const Mill = PlaceStation(LayTrack(*Server, FVector(4000, -5000, 0), FVector(5600, -5000, 0)), TEXT("Mill"));
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("walk to Drover Engine"), TEXT("open"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Nobody drives its train."));
	ASSERT_TRUE(Play({ TEXT("autopilot on"), TEXT("wait 1"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The time table of its train has no stops."));
	ASSERT_TRUE(Play({ TEXT("stop at Mill"), TEXT("wait 1"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Its train finds no way to its next stop."));
	ASSERT_TRUE(Play({ TEXT("map") }));
	EXPECT_THAT(LastPrinted(), testing::ContainsRegex("Train at 0 -1000, with a warning"));

	Mill->Destroy();
	// Quarry's track begins at x = 4000, where the train's track ends, so there is a way at last.
	// The tracks have no power yet, which is the next reason to be read.
	Schedule(Train, { PlaceStation(LayTrack(*Server, FVector(4000, -1000, 0), FVector(5600, -1000, 0)), TEXT("Quarry")) });
	ASSERT_TRUE(Play({ TEXT("wait 3"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Its train has no power."));
	PowerTracks(Track);
	ASSERT_TRUE(Play({ TEXT("wait 0.5"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Its train drives itself."));
	// Stands at the far end of the train's track, with no second lamp behind it. The report gives
	// the lamp's own place, 400 beside the track.
	PlaceSignal(Track->GetConnection(1));
	ASSERT_TRUE(Play({ TEXT("wait 0.5"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The Guard Lamp at 4000 -600 0 never lets a train pass: no lamp leads out of the tracks behind it."));
	Train->NetMulticast_OnDerail(500.f);
	ASSERT_TRUE(Play({ TEXT("wait 3"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Its train has derailed; 'press E' at one of the vehicles puts it back."));
	ASSERT_TRUE(Play({ TEXT("close"), TEXT("walk to Drover Engine"), TEXT("press E"), TEXT("wait 1") }));
	EXPECT_FALSE(Train->IsDerailed());
}

// Keeps a docked train at its platform for several reasons and ends with a train that has nowhere
// else to go.
TEST_F(Commands, APlayerLearnsWhyATrainStaysAtItsStation)
{
	const FPlatformRow Row = PlaceRow(*Server, FVector(6000, -1000, 0), FVector::ForwardVector, TEXT("SQ"));
	// The pole is kept because the test cuts the power later by destroying it.
	AKRBuildablePowerPole* const Source = PowerTracks(LayTrack(*Server, FVector(-6000, -1000, 0), Row.Entry));
	AKRTrain* const Train = PlaceTrain(Row.Station->GetRailroadTrack(), 800.f, TEXT("DH"));
	Schedule(Train, { Row.Station });
	ASSERT_TRUE(Play({ TEXT("walk to 7000 0"), TEXT("walk to 7000 -2000"), TEXT("walk to 5200 -2000"), TEXT("walk to 5200 -1400"),
		TEXT("walk to Drover Engine"), TEXT("open") }));
	Row.GetCargo()->SetIsProductionPaused(true);
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Its train has docked, and stays until the rules of this stop let it go."));
	// Works on a copy of the stop and hands it back through SetStops. The rule set is replaced as
	// a whole, so the members that are not named take their default values.
	FTimeTableStop Stop = Train->GetTimeTable()->GetStop(0);
	Stop.DockingRuleSet = { .DockingDefinition = ETrainDockingDefinition::TDD_FullyLoadUnload, .IsDurationAndRule = true };
	Train->GetTimeTable()->SetStops({ Stop });
	ASSERT_TRUE(Play({ TEXT("wait 60"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Its train stays where it has docked, because a platform is on standby."));
	Row.GetCargo()->SetIsProductionPaused(false);
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Its train has docked, and stays until a platform can fill or empty its wagon at one go."));
	Source->Destroy();
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Its train stays where it has docked, because a platform has no power."));

	// Without its last vehicle the train has no wagon left for the platform to fill or empty. The
	// tracks get a new source, as the old one has been destroyed, and so the single stop remains
	// as the reason.
	IKRDismantleInterface::Execute_Dismantle(Train->GetLastVehicle());
	PowerTracks(Row.Station->GetRailroadTrack());
	ASSERT_TRUE(Play({ TEXT("wait 5"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Its train has reached the only stop of its time table."));
}

// Sends two trains towards each other over one line of three tracks, until both wait at a lamp.
// Each one's station lies behind the other's starting place.
TEST_F(Commands, APlayerLearnsWhichTrainsWaitForEachOther)
{
	const TArray<AKRBuildableRailroadTrack*> Line = LayLine(
		*Server, { FVector(-9000, -1000, 0), FVector(-3000, -1000, 0), FVector(3000, -1000, 0), FVector(9000, -1000, 0) });
	PowerTracks(Line[0]);
	AKRBuildableRailroadStation* const Ends[] = { PlaceStation(LayTrack(*Server, FVector(-9000, -1000, 0), FVector(-10600, -1000, 0))),
		PlaceStation(LayTrack(*Server, FVector(9000, -1000, 0), FVector(10600, -1000, 0))) };
	for (const int32 End : { 0, 1 })
	{
		// For End = 0 the lamps stand where the first and the middle track meet, at x = -3000, one
		// at the middle track's connection 0 and one at the first track's connection 1. For End =
		// 1 they stand at x = 3000, and 2 * End picks the third track. The trains start on the
		// outer tracks and face the middle.
		PlaceSignal(Line[1]->GetConnection(End));
		PlaceSignal(Line[2 * End]->GetConnection(1 - End));
		AKRTrain* const Train = PlaceTrain(Line[2 * End], 3000.f, TEXT("D"), End == 0 ? 1.f : -1.f);
		Train->SetTrainName(FText::FromString(End == 0 ? TEXT("Swallow") : TEXT("Heron")));
		Schedule(Train, { Ends[1 - End] });
	}
	// The report speaks of a long wait, so the trains need time to meet and then to stand there.
	Advance(400.0, 0.1f);
	ASSERT_TRUE(Play({ TEXT("walk to Drover Engine"), TEXT("open"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Its train has been waiting at a lamp for a long time. So have these, and they may be in each other's way: "));
}

TEST_F(Commands, APlayerLearnsThatATrainIsTooHeavyForASlope)
{
	// Rises by 2800 over 12000, a little over 23 per cent. The track at the top rises by 700 over
	// 3000, which is the same slope, so the two join without a kink.
	AKRBuildableRailroadTrack* const Track = LayTrack(*Server, FVector(-6000, -1000, -350), FVector(6000, -1000, 2450));
	AKRBuildableRailroadTrack* const Top = LayTrack(*Server, FVector(6000, -1000, 2450), FVector(9000, -1000, 3150));
	PowerTracks(Track);
	AKRTrain* const Train = PlaceTrain(Track, 6000.f, TEXT("DHHH"));
	Advance(1.0);
	// Index 0 is the engine, so the three wagons behind it are filled.
	for (const int32 Index : { 1, 2, 3 })
	{
		CastChecked<AKRFreightWagon>(GetVehicle(Train, Index))
			->GetFreightInventory()
			->AddStack(FInventoryStack(2400, LoadContentClass(TEXT("Items/Desc_TinOre"))));
	}
	Schedule(Train, { PlaceStation(Top) });
	ASSERT_TRUE(Play({ TEXT("wait 5"), TEXT("walk to -4300 -500"), TEXT("walk to Hopper Wagon"), TEXT("open"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Its train is too heavy for its engines on this slope."));
	// Load and slope stay as they are and the train is just given speed. The report must then stop
	// calling it too heavy. The wait is short, because the train may soon lose that speed again.
	Train->GetSimulationData().Velocity = 500.f;
	ASSERT_TRUE(Play({ TEXT("wait 0.2"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("Its train drives itself."));
}

TEST_F(Commands, OnlyTheDriverOfATruckGivesItOrders)
{
	// Starts to collect before the truck exists. The orders below have to be refused with a reason
	// for the player, without a warning or an error in the log.
	const FLogLines Log;
	(*Server)->SpawnActor<AActor>(LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), FTransform(FVector(900, 0, 20)));
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("walk to Dray Truck"), TEXT("open") }));
	for (const TCHAR* const Order : { TEXT("autopilot on"), TEXT("record path"), TEXT("drive to 0 0"), TEXT("park at 0 0") })
	{
		EXPECT_FALSE(Play({ Order }, 0.5f));
		EXPECT_THAT(LastPrinted(), HasSubstr("The player has to drive the truck for that."));
	}
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
}

TEST_F(Commands, APlayerParksATruckThatHeHasDrivenBackwards)
{
	SpawnTruck(*Server, FVector(900, 0, 0));
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("walk to Dray Truck"), TEXT("press E"), TEXT("wait until driving Dray Truck") }));
	// The truck is still rolling backwards when the order to park ahead of it comes, so he has to
	// change direction first.
	EXPECT_TRUE(Play({ TEXT("hold S"), TEXT("wait 1"), TEXT("park at 4000 0") }));
}

// The second failure follows from the first: he still sits in the truck, so he cannot walk, and
// the reason has to say where he is.
TEST_F(Commands, ADriverLearnsThatHisTruckHasNoFuelAndThatHeSitsInIt)
{
	SpawnTruck(*Server, FVector(900, 0, 0))->GetFuelInventory()->Empty();
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("walk to Dray Truck"), TEXT("press E"), TEXT("wait until driving Dray Truck") }));
	EXPECT_FALSE(Play({ TEXT("drive to 2000 0") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The truck has no fuel."));
	EXPECT_FALSE(Play({ TEXT("walk to 2000 0") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The player sits in Dray Truck at "));
}

TEST_F(Commands, APlayerLooksAtWhatIsStraightAboveHimOrAtHisFeet)
{
	// Both goals lie straight above or below the place where he stands, so no horizontal direction
	// can be worked out from them, and the pilot has to manage with the pitch.
	EXPECT_TRUE(Play({ TEXT("walk to 0 0"), TEXT("look at 0 0 1000"), TEXT("look at 0 0 0") }));
}

TEST_F(Commands, APlayerLearnsWhyATruckStandsStill)
{
	AKRWheeledVehicle* const Truck = SpawnTruck(*Server, FVector(900, 0, 0));
	DrivePath(*Truck, *LayRoundPath(*Server, FVector(900, 3000, 0), 3000.0, 12));
	// The truck keeps an amount that it is burning apart from the fuel in its inventory. Both have
	// to be emptied, or it would drive on for a while.
	SetValue(Truck, TEXT("mCurrentFuelAmount"), 0.f);
	Truck->GetFuelInventory()->Empty();
	ASSERT_TRUE(Play({ TEXT("wait 5"), TEXT("map") }));
	EXPECT_THAT(LastPrinted(), HasSubstr(", with a warning"));
	ASSERT_TRUE(Play({ TEXT("walk to Dray Truck"), TEXT("open"), TEXT("contents") }));
	EXPECT_THAT(LastPrinted(), HasSubstr(" Its tank holds nothing. It is out of fuel."));
	Truck->GetFuelInventory()->AddStack(FInventoryStack(3, LoadContentClass(TEXT("Generators/Desc_Lignite"))));
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("contents") }));
	// Three pieces were added and two are reported, because the truck has taken one out to burn
	// it.
	EXPECT_THAT(LastPrinted(), HasSubstr(" Its tank holds 2 Lignite."));
}

TEST_F(Commands, APlayerLearnsWhatATruckWithFuelWaitsFor)
{
	const FVector Place(900, 0, 0);
	AKRWheeledVehicle* const Truck = SpawnTruck(*Server, Place);
	ASSERT_TRUE(Play({ TEXT("wait 1"), TEXT("walk to Dray Truck"), TEXT("open") }));
	// Waits a second before it reads, so that a change on the server has reached the player's
	// machine. The truck's menu, opened above, stays open for these calls.
	const auto Contents = [this]
	{
		EXPECT_TRUE(Play({ TEXT("wait 1"), TEXT("contents") }));
		return LastPrinted();
	};
	Truck->SetIsAutopilotEnabled(true);
	EXPECT_THAT(Contents(), HasSubstr(" Its autopilot has no path."));
	// The path has one target, at the truck's own place, with a long stay there, so the truck has
	// a path and still does not move.
	DrivePath(*Truck, *LayPath(*Server, { { Place, 0, 600.f } }));
	EXPECT_THAT(Contents(), HasSubstr(" It waits for other trucks or at a stop of its path, or something is in its way."));
	Truck->SetIsAutopilotEnabled(false);
	EXPECT_THAT(Contents(), HasSubstr(" Its autopilot is off."));

	DrivePath(*Truck, *LayRoundPath(*Server, FVector(900, 3000, 0), 3000.0, 12));
	Advance(2.0);
	for (int32 Second = 0; Second < 30; ++Second)
	{
		Advance(1.0);
		// Now the truck drives in a circle, away from the player, so the report is made directly
		// from the truck in his world instead of through the menu. It is read once a second, so
		// that a wait reported by mistake along the way does not slip through.
		EXPECT_THAT(TCHAR_TO_UTF8(*DescribeContents(*FindActor<AKRWheeledVehicle>(Players.front().World))), testing::Not(HasSubstr("It waits")));
	}
}

TEST_F(Commands, APlayerDraftsSavesLoadsAndPlacesABlueprint)
{
	for (const TCHAR* const Item : { TEXT("Items/Desc_Clay"), TEXT("Items/Desc_TinPlate") })
	{
		Body().GetInventory()->AddStack(FInventoryStack(1000, LoadContentClass(Item)), true);
	}
	// The script drafts, saves, clears and loads a blueprint. The three cost lines below are its
	// trace: two buildings, then none, then the same two at the same cost.
	EXPECT_TRUE(Play({ TEXT("play Plays/Blueprints.txt") }));
	const TArray<FString> Expected = { TEXT("Ada: Buildings in the designer: 2. They cost 20 Clay, 2 Tin Plate."),
		TEXT("Ada: Buildings in the designer: 0. They cost nothing."), TEXT("Ada: Buildings in the designer: 2. They cost 20 Clay, 2 Tin Plate.") };
	EXPECT_EQ(Transcript.FilterByPredicate([](const FString& Line) { return Line.Contains(TEXT("They cost")); }), Expected);
	ASSERT_TRUE(Play({ TEXT("press B"), TEXT("wait 0.5"), TEXT("offers") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("\nBlueprint Kiln: 20 Clay, 2 Tin Plate\n"));
	EXPECT_FALSE(Play({ TEXT("choose Blueprint") }));
	EXPECT_THAT(LastPrinted(), HasSubstr("The name is missing: 'choose blueprint NAME'."));

	ASSERT_TRUE(Play({ TEXT("describe blueprint Kiln: One smelter, and where it stands."), TEXT("sort blueprint Ovens Kiln"), TEXT("wait 3") }));
	// Another blueprint is saved and described in between, and then Kiln is saved over itself. Its
	// description and its category, set just before, have to survive both.
	ASSERT_TRUE(Play({ TEXT("walk to -350 4000"), TEXT("look at -140 4000 80"), TEXT("open"), TEXT("save blueprint Attic"), TEXT("wait 1"),
		TEXT("describe blueprint Attic: Another one."), TEXT("wait 3"), TEXT("save blueprint Kiln"), TEXT("wait 3") }));
	const AKRBlueprintSubsystem& Blueprints = *AKRBlueprintSubsystem::Get(Server->Get());
	UKRBlueprintDescriptor* const Kiln = Blueprints.FindBlueprintDescriptor(TEXT("Kiln"));
	EXPECT_EQ(Kiln->GetItemDescriptionFromInstance().ToString(), TEXT("One smelter, and where it stands."));
	UKRBlueprintCategory* Category = nullptr;
	UKRBlueprintSubCategory* SubCategory = nullptr;
	Blueprints.GetBlueprintCategoryAndSubCategoryForDescriptor(Kiln, Category, SubCategory);
	ASSERT_TRUE(Category);
	EXPECT_EQ(Category->GetCategoryNameFromInstanceAsString(), TEXT("Ovens"));
	EXPECT_TRUE(Play({ TEXT("delete blueprint Kiln") }));
	// The command is done before the server has necessarily removed the blueprint, so the test
	// waits for that.
	EXPECT_TRUE(AdvanceUntil([&] { return !Blueprints.FindBlueprintDescriptor(TEXT("Kiln")); }));
}

TEST_F(Commands, APlayerPaintsWithTheColoursThatHeHasMixed)
{
	AKRBuildable* const Depot = SpawnBuilding(*Server, TEXT("Buildables/Build_Depot"), FVector(800, 0, 0));
	ASSERT_TRUE(Play(
		{ TEXT("mix 100 0 0 with 0 0 50"), TEXT("choose Custom"), TEXT("look at Depot"), TEXT("press LeftMouseButton"), TEXT("wait until painted Custom") }));
	const FFactoryCustomizationColorSlot Paint = Depot->GetCustomizationData_Native().OverrideColorData;
	// The player mixes in per cent and the colours are kept as fractions: 100 becomes 1, and 50
	// becomes 0.5.
	EXPECT_EQ(Paint.PrimaryColor, FLinearColor(1.f, 0.f, 0.f));
	EXPECT_EQ(Paint.SecondaryColor, FLinearColor(0.f, 0.f, 0.5f));
	Depot->Destroy();

	const auto* const Mosaic = SpawnBuilding<AKRBuildablePixelSign>(*Server, TEXT("Signs/Build_Mosaic"), FVector(500, 0, 120));
	ASSERT_TRUE(Play({ TEXT("wait until standing 1 Mosaic"), TEXT("look at Mosaic"), TEXT("press LeftMouseButton"), TEXT("wait 1") }));
	int32 NumRed = 0;
	// The sign has 16 by 8 tiles, 128 in all. A comparison adds 0 or 1, and the sum has to be 1: a
	// single click paints a single tile with the primary colour that is still chosen.
	for (int32 Tile = 0; Tile < 16 * 8; ++Tile)
	{
		NumRed += Mosaic->GetColorOfPixel(Tile) == FLinearColor(1.f, 0.f, 0.f);
	}
	EXPECT_EQ(NumRed, 1);
}
