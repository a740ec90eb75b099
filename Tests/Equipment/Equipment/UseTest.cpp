/*
 * Checks how a player acts on the world by looking and pressing keys: what the view selects, what
 * the use key starts and ends, and how movement, flight, building and menus answer to input. Tests
 * with a client drive its keys and compare its character with the server's copy, while the others
 * use a single walker in a course world. A usual sequence is to place something, aim at it, let
 * time pass so that the best usable actor is chosen, and only then press. Skipping the wait would
 * make a press act on the previous choice.
 */
#include "Buildables/KRBuildableLightSource.h"
#include "Components/HierarchicalInstancedStaticMeshComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/SplineMeshComponent.h"
#include "Creature/KRCreature.h"
#include "Engine/GameViewportClient.h"
#include "Engine/StaticMesh.h"
#include "Equipment/KRBuildGun.h"
#include "EquipmentTypes.h"
#include "FindActor.h"
#include "HandsFixture.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "Inventory/KRWorkBench.h"
#include "KRConstants.h"
#include "Machines.h"
#include "Player/KRPlayerState.h"
#include "Resources/KRResourceNode.h"
#include "Settings/KRAdvancedGameSettings.h"
#include "Settings/KRGameUserSettings.h"
#include "UI/KRGameUI.h"
#include "UI/KRInteractWidget.h"
#include "UI/KRInteractableMarker.h"
#include "WheeledVehicles/KRPassengerSeat.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "World/KRFoliagePickup.h"
#include "World/KRFoliageResourceUserData.h"

class Using : public FHandsFixture
{
public:
	static UClass* TinPlate() { return LoadContentClass(TEXT("Items/Desc_TinPlate")); }
	AKRItemPickup* DropPlates(int32 NumItems, const FVector& Location)
	{
		return AKRItemPickup_Spawnable::CreateItemDrop(nullptr, *Server, FInventoryStack(NumItems, TinPlate()), Location, FRotator::ZeroRotator);
	}

	/** Turns on one of the player's own rules, as he does in his menu. */
	void TurnOn(const FPlayer& Player, const TCHAR* Rule)
	{
		// The rule is set in the client's own world, and the second of waiting gives the server
		// time to learn of it before a test relies on it.
		UKRAdvancedGameSettings* const Settings = (*Player.Client)->GetSubsystem<UKRAdvancedGameSettings>();
		Settings->SetBoolOptionValue(Rule, true);
		Settings->ApplyChanges();
		Advance(1.0);
	}
};

TEST_F(Using, AClientWalksLooksAndPicksUpByKeysAlone)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const FTestKeys Keys = KeysOf(Ada);
	const AKRItemPickup* const Plates = DropPlates(7, FVector(1000, -4000, 0));
	// Steers like a hand on a mouse: each call moves by 0.3 of the remaining error, so an error of
	// 10 degrees gives a movement of 3, and the view closes in on the target over several ticks.
	// Normalizing the error makes the view turn the shorter way round.
	const auto SteerMouse = [&]
	{
		const FRotator Wanted = (Plates->GetComponentsBoundingBox().GetCenter() - Ada.Own->GetCameraComponentWorldLocation()).Rotation();
		const FRotator Error = (Wanted - Ada.Own->GetControlRotation()).GetNormalized();
		Keys.Move(EKeys::Mouse2D, Error.Yaw * 0.3, Error.Pitch * 0.3);
	};

	Keys.Press(EKeys::W);
	// The comma makes the condition steer first and then test the distance, so the aim is
	// corrected whenever the condition is evaluated while she walks.
	ASSERT_TRUE(AdvanceUntil([&] { return SteerMouse(), FVector::Dist2D(Ada.Own->GetActorLocation(), Plates->GetActorLocation()) < 250; }, 10.0));
	Keys.Release(EKeys::W);
	// Waits for two machines at once: the client must have come to rest and the server must have
	// made its own choice, since the server decides about the pickup.
	ASSERT_TRUE(AdvanceUntil([&] { return SteerMouse(), Ada.Own->GetVelocity().IsZero() && Ada.OnServer->GetBestUsableActor() == Plates; }, 5.0));
	Advance(0.2);
	EXPECT_EQ(Ada.Own->GetCachedLookAtDescription().ToString(), TEXT("Press E to pick up 7 Tin Plate"));
	EXPECT_EQ(Ada.Own->GetActiveCrosshairState(), ECrosshairState::ECS_PickUp);

	Tap(Ada, EKeys::E);
	Advance(1.0);
	EXPECT_EQ(Ada.Own->GetInventory()->GetNumItems(TinPlate()), 7);
	EXPECT_FALSE(Ada.Own->GetBestUsableActor() || Ada.OnServer->GetBestUsableActor());
}

TEST_F(Using, MovementKeysSprintCrouchJumpAndFlyAndAreDeadWhileRagdolled)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const FTestKeys Keys = KeysOf(Ada);
	const UKRCharacterMovementComponent* const OnServer = Ada.OnServer->GetKRMovementComponent();
	Keys.Press(EKeys::W);
	Keys.Press(EKeys::LeftShift);
	Advance(1.0);
	EXPECT_TRUE(OnServer->GetIsSprinting());
	Keys.Release(EKeys::LeftShift);
	Advance(0.5);
	EXPECT_FALSE(OnServer->GetIsSprinting());

	UKRGameUserSettings::GetKRGameUserSettings()->SetBoolOptionValue(TEXT("KR.HoldToSprint"), false);
	UKRGameUserSettings::GetKRGameUserSettings()->ApplyChanges();
	// With holding switched off, the first tap starts the sprint and the second ends it. W is
	// still down from above, so the player keeps walking throughout.
	for (const bool bSprints : { true, false })
	{
		Tap(Ada, EKeys::LeftShift);
		EXPECT_EQ(OnServer->GetIsSprinting(), bSprints);
	}
	// The settings are reached without a world and would outlive this test, so the option is set
	// back.
	UKRGameUserSettings::GetKRGameUserSettings()->SetBoolOptionValue(TEXT("KR.HoldToSprint"), true);
	UKRGameUserSettings::GetKRGameUserSettings()->ApplyChanges();
	Keys.Release(EKeys::W);

	Keys.Press(EKeys::C);
	Advance(0.5);
	EXPECT_TRUE(OnServer->IsCrouching());
	EXPECT_NEAR(Ada.OnServer->GetUseDistance(), Ada.Own->GetUseDistance(), 5.f);
	Keys.Release(EKeys::C);

	for (const bool bMayFly : { false, true })
	{
		Ada.OnServer->GetControllingPlayerState()->SetFlightMode(bMayFly);
		// Gives the player time to land from the jumps of the first pass before the next two
		// presses.
		Advance(2.0);
		Keys.Tap(EKeys::SpaceBar);
		Tap(Ada, EKeys::SpaceBar);
		EXPECT_EQ(OnServer->MovementMode, bMayFly ? MOVE_Flying : MOVE_Falling);
	}
	// The last pass of the loop has left the player flying, and this reach is checked in that
	// state.
	EXPECT_EQ(Ada.OnServer->GetUseDistance(), 9000.f);
	Tap(Ada, EKeys::L);
	EXPECT_TRUE(Ada.OnServer->IsFlashlightOn());

	for (const bool bIsRagdolled : { true, false })
	{
		Ada.OnServer->RagdollCharacter(bIsRagdolled);
		Advance(0.3);
		const double YawBefore = Ada.Own->GetControlRotation().Yaw;
		Keys.Move(EKeys::Mouse2D, 10);
		Tap(Ada, EKeys::L);
		// The lamp is on before the loop. While ragdolled the key is dead and the lamp stays on;
		// afterwards the same key turns it off, so the expected value equals the flag in both
		// passes. The mouse turns the view either way.
		EXPECT_EQ(Ada.OnServer->IsFlashlightOn(), bIsRagdolled);
		EXPECT_NE(Ada.Own->GetControlRotation().Yaw, YawBefore);
	}
}

TEST_F(Using, ClientAndServerChooseTheSameActorAlongTheViewInBothViews)
{
	enum EKind
	{
		Useable,
		Inert,
		Node,
		TouchedNode,
		TouchedInert
	};
	struct FThing
	{
		EKind Kind;
		double Distance;
	};
	const struct
	{
		const char* Name;
		TArray<FThing> Things;
		// Index into Things of the actor that must be chosen, or INDEX_NONE if none of them may
		// be.
		int32 Chosen;
	} Cases[] = {
		{ "within reach", { { Useable, 420 } }, 0 },
		{ "out of reach", { { Useable, 520 } }, INDEX_NONE },
		{ "the nearer of two", { { Useable, 100 }, { Useable, 300 } }, 0 },
		{ "behind something solid", { { Inert, 100 }, { Useable, 300 } }, INDEX_NONE },
		{ "behind something that the trace only touches", { { TouchedInert, 100 }, { Useable, 300 } }, 1 },
		{ "a node alone", { { Node, 200 } }, 0 },
		{ "a node yields to what lies behind it", { { TouchedNode, 100 }, { Useable, 300 } }, 1 },
		{ "a node before something of no use", { { TouchedNode, 100 }, { Inert, 300 } }, 0 },
	};
	const FPlayer Ada = Enter(TEXT("Ada"));

	// Each machine gets things of its own, whose near faces lie at the distance from the player's eyes.
	const auto Spawn = [](const AKRCharacterPlayer* Character, const FThing& Thing)
	{
		const bool bIsNode = Thing.Kind == Node || Thing.Kind == TouchedNode;
		// The last term is half the depth of the thing, 200 for a node and 50 for a cube. A cube
		// at a distance of 420 gets its centre at 29 + 420 + 50 = 499 ahead of the character's
		// location, and its near face at 449.
		const FTransform Place(Character->GetActorLocation() + FVector(29 + Thing.Distance + (bIsNode ? 200 : 50), 20, 64));
		UClass* const Class = bIsNode ? LoadContentClass(TEXT("Resources/Node_TinOre")) : ATestUseable::StaticClass();
		AActor* const Actor = Character->GetWorld()->SpawnActorDeferred<AActor>(Class, Place);
		// Set between the deferred spawn and its end, so the server's thing never reaches the
		// client, where it would stand among the client's own.
		Actor->SetReplicates(false);
		Actor->FinishSpawning(Place);
		if (ATestUseable* const Cube = Cast<ATestUseable>(Actor))
		{
			Cube->bIsUseable = Thing.Kind == Useable;
		}
		if (Thing.Kind == TouchedNode || Thing.Kind == TouchedInert)
		{
			// An overlap reports the box to the trace without stopping it, so the thing behind can
			// still be found.
			Actor->FindComponentByClass<UBoxComponent>()->SetCollisionResponseToChannel(ECC_GameTraceChannel13, ECR_Overlap);
		}
		return Actor;
	};
	for (const ECameraMode Mode : { ECameraMode::ECM_FirstPerson, ECameraMode::ECM_ThirdPerson })
	{
		Ada.Own->SetCameraMode(Mode);
		Advance(2.0);
		for (const auto& Case : Cases)
		{
			for (const AKRCharacterPlayer* Character : { Ada.Own, Ada.OnServer })
			{
				TArray<AActor*> Actors;
				for (const FThing& Thing : Case.Things)
				{
					Actors.Add(Spawn(Character, Thing));
				}
				Tick();
				// IndexOfByKey returns INDEX_NONE when the character has chosen nothing, which is
				// what the cases without a choice expect.
				EXPECT_EQ(Actors.IndexOfByKey(Character->GetBestUsableActor()), Case.Chosen)
					<< Case.Name << ", view " << int32(Mode) << (Character == Ada.Own ? ", client" : ", server");
				for (AActor* Actor : Actors)
				{
					// Cleared before the next character and case, or the things would stand in
					// front of the next ones.
					Actor->Destroy();
				}
			}
		}
	}
}

TEST_F(Using, AHitOnAnInstanceLeadsToItsBuildingOnEveryMachine)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const FVector Site(500, -5000, 0);
	const AKRBuildable* const Smelter = SpawnBuilding(*Server, TEXT("Machines/Build_Smelter"), Site);
	Advance(1.0);
	LookAt(Ada, Site + FVector(0, 0, 100));
	EXPECT_EQ(Ada.OnServer->GetBestUsableActor(), Smelter);
	// The client has its own copy of the smelter, so it is looked up by its place instead of being
	// compared with the server's pointer.
	EXPECT_EQ(Ada.Own->GetBestUsableActor(), FindBuildableAt(*Ada.Client, Site));
	EXPECT_EQ(Ada.Own->GetActiveCrosshairState(), ECrosshairState::ECS_GeneralUse);
}

TEST_F(Using, AUseSpansFromThePressToTheReleaseOrUntilThePlayerTurnsAway)
{
	FTestWorld& World = OpenCourse();
	const FTestKeys Keys(*this, World.GetPlayer());
	UTestUseListener* const Listener = NewObject<UTestUseListener>(Walker);
	Walker->mOnBestUseableActorUpdated.AddDynamic(Listener, &UTestUseListener::OnUpdated);
	ATestUseable* const Cube = World->SpawnActor<ATestUseable>(Walker->GetActorLocation() + FVector(300, 0, 64), FRotator::ZeroRotator);
	// Lets the calls arrive, then returns them and empties the record, so each check sees only
	// what has happened since the one before.
	const auto TakeCalls = [&] { return Advance(0.2), std::exchange(Cube->Calls, FString()); };

	EXPECT_EQ(TakeCalls(), TEXT("look "));
	EXPECT_EQ(Listener->NumUpdates, 1);
	Cube->Description = FText::FromString(TEXT("Knock"));
	Keys.Tap(EKeys::E);
	EXPECT_EQ(TakeCalls(), TEXT("use stop "));
	// The updates add up to four in this test: the first look, the new description, turning away
	// and looking back.
	EXPECT_EQ(Listener->NumUpdates, 2) << "once more for the new description";

	Keys.Press(EKeys::E);
	EXPECT_EQ(TakeCalls(), TEXT("use "));
	Look(90);
	// Turning away ends the use although the key is still down. The later release must not end it
	// again: the next record holds a single look and no second stop.
	EXPECT_EQ(TakeCalls(), TEXT("away stop "));
	Keys.Release(EKeys::E);
	Advance(0.2);
	Look(0);
	EXPECT_EQ(TakeCalls(), TEXT("look "));
	EXPECT_EQ(Listener->NumUpdates, 4);

	FDisabledInputGate Gate;
	Gate.mUse = true;
	Walker->GetKRPlayerController()->SetDisabledInputGate(Gate);
	Keys.Tap(EKeys::E);
	EXPECT_EQ(TakeCalls(), TEXT(""));
	Walker->GetKRPlayerController()->SetDisabledInputGate(FDisabledInputGate());

	Walker->SetOverrideEquipment(Walker->GetBuildGun());
	Walker->OnUse();
	Walker->OnUseStop();
	// The record is read without waiting, since both handlers were called directly. It was emptied
	// by the check before, so the stop comes from OnUseStop.
	EXPECT_EQ(Cube->Calls, TEXT("stop ")) << "the build gun blocks the press, but not the release";
}

TEST_F(Using, FoliageGoesThroughTheProxyAndAChainsawFindsWhatItCanCut)
{
	FTestWorld& World = OpenCourse();
	const FVector Ahead = Walker->GetActorLocation() + FVector(300, 0, 64);
	// A copy, because the user data added below would otherwise stay on the shared mesh asset for
	// whatever uses it next.
	UStaticMesh* const Bush = DuplicateObject(LoadObject<UStaticMesh>(nullptr, TEXT("/Game/Buildables/SM_Depot.SM_Depot")), Walker);
	UKRFoliageResourceUserData* const Data = NewObject<UKRFoliageResourceUserData>(Bush);
	Data->mFoliageIdentifiers = { UKRFoliageIdentifier_Pickupable::StaticClass(), UKRFoliageIdentifier_Chainsawable::StaticClass() };
	Bush->AssetUserData.Add(Data);
	auto* const Foliage = NewObject<UHierarchicalInstancedStaticMeshComponent>(World->SpawnActor<AActor>());
	Foliage->SetStaticMesh(Bush);
	Foliage->SetCollisionProfileName(TEXT("BlockAll"));
	Foliage->RegisterComponent();
	// This instance lies far to the side and takes index 0. The one ahead gets index 1, so the
	// check of the index shows that the proxy received the instance that was hit and not just a
	// default.
	Foliage->AddInstance(FTransform(Ahead + FVector(0, 3000, -100)));
	Foliage->AddInstance(FTransform(Ahead + FVector(200, 0, -100)));
	const ATestStump* const Stump = World->SpawnActor<ATestStump>(Walker->GetActorLocation() + FVector(-300, 0, 64), FRotator::ZeroRotator);
	const AKRFoliagePickup* const Proxy = FindActor<AKRFoliagePickup>(World);
	const auto ChoiceTowards = [&](double Yaw) { return Look(Yaw), Advance(0.2), Walker->GetBestUsableActor(); };

	// The stump stands behind the walker and is no choice for bare hands. The same view finds it
	// once the chainsaw is held.
	EXPECT_EQ(ChoiceTowards(180), nullptr);
	EXPECT_EQ(ChoiceTowards(0), Proxy);
	EXPECT_TRUE(Proxy->GetFoliageComponent() == Foliage && Proxy->GetInstanceIndex() == 1);

	Walker->SetOverrideEquipment(Walker->SpawnEquipment(ATestChainsaw::StaticClass(), Walker));
	EXPECT_EQ(ChoiceTowards(180), Stump);
	EXPECT_EQ(ChoiceTowards(0), nullptr);
	// With the saw in hand the bush is no longer offered as a pickup, so there is no best actor,
	// but the use state still names the foliage component for the saw to cut.
	EXPECT_EQ(Walker->GetCachedUseState().UseComponent, Foliage);
}

TEST_F(Using, TwoPlayersWhoGrabOnePickupInTheSameTickDoubleNothing)
{
	const FPlayer Players[] = { Enter(TEXT("Ada")), Enter(TEXT("Ben"), FVector(400, -5000, 0)) };
	const AKRItemPickup* const Plates = DropPlates(9, FVector(200, -5000, 0));
	Advance(0.5);
	for (const FPlayer& Player : Players)
	{
		LookAt(Player, Plates->GetComponentsBoundingBox().GetCenter());
		ASSERT_TRUE(Player.Own->GetBestUsableActor() && Player.OnServer->GetBestUsableActor() == Plates);
	}
	// No time passes between the two presses, so both players ask for the same pickup before
	// either has received it.
	KeysOf(Players[0]).Press(EKeys::E);
	KeysOf(Players[1]).Press(EKeys::E);
	Advance(1.0);
	// Only the sum is fixed, not who wins: 18 would mean that the plates were doubled, and less
	// than 9 that some were lost.
	EXPECT_EQ(Players[0].OnServer->GetInventory()->GetNumItems(TinPlate()) + Players[1].OnServer->GetInventory()->GetNumItems(TinPlate()), 9);
}

TEST_F(Using, APlayerRevivesAnotherByLookingAtHimAndHoldingTheKey)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const FPlayer Ben = Enter(TEXT("Ben"), FVector(250, -5000, 0));
	LookAt(Ada, Ben.OnServer->GetActorLocation());
	EXPECT_FALSE(Ada.Own->GetBestUsableActor());

	OutliveRespawnProtection(Ben.OnServer);
	Hurt(Ben.OnServer, TEXT("Hit"), 1000.f);
	Advance(3.0);
	const AKRCharacterPlayer* const Body = FindBody(*Ada.Client, TEXT("Ben"));
	// Aims at the pelvis bone in Ada's client, because a body that has fallen over need not lie
	// where its actor's location is.
	const auto LookAtBody = [&] { LookAt(Ada, Body->GetMesh3P()->GetBoneLocation(TEXT("Pelvis"))); };
	LookAtBody();
	ASSERT_EQ(Ada.Own->GetBestUsableActor(), Body);
	EXPECT_EQ(Ada.Own->GetCachedLookAtDescription().ToString(), TEXT("Hold E to revive"));

	KeysOf(Ada).Press(EKeys::E);
	Advance(3.0);
	EXPECT_EQ(Ada.Own->GetCachedLookAtDescription().ToString(), TEXT("Reviving..."));
	// More than half after three seconds, so a full revival takes less than six. Letting go now
	// must leave Ben down, however long one waits.
	EXPECT_GT(Ben.Own->GetReviveProgress(), 0.5f);
	KeysOf(Ada).Release(EKeys::E);
	Advance(3.0);
	EXPECT_FALSE(Ben.OnServer->IsAliveAndWell());

	KeysOf(Ada).Press(EKeys::E);
	Advance(3.0);
	AKRPassengerSeat* const Seat = (*Server)->SpawnActor<AKRPassengerSeat>();
	ASSERT_TRUE(Seat->DriverEnter(Ada.OnServer));
	Advance(3.0);
	// The key has been down for 3 + 3 = 6 seconds, longer than the 5.5 that suffice below. Ben
	// would be up if seating Ada had not interrupted the revival.
	EXPECT_FALSE(Ben.OnServer->IsAliveAndWell()) << "the server has seated Ada in a vehicle";
	KeysOf(Ada).Release(EKeys::E);
	Seat->DriverLeave();
	Advance(0.5);
	// Ada was moved by the seat, so she goes back to her first place and aims again before the
	// uninterrupted attempt.
	MoveTo(Ada, FVector(0, -5000, 0));
	LookAtBody();

	KeysOf(Ada).Press(EKeys::E);
	Advance(5.5);
	EXPECT_TRUE(Ben.OnServer->IsAliveAndWell());
	const FVector Before = Ben.OnServer->GetActorLocation();
	KeysOf(Ben).Press(EKeys::W);
	Advance(1.0);
	EXPECT_GT(FVector::Dist2D(Ben.OnServer->GetActorLocation(), Before), 200.0) << "his keys work again";
}

TEST_F(Using, LightsAroundThePlayerToggleAfterADelayUnlessTheValuesAreOutOfRange)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const auto* const Near = SpawnBuilding<AKRBuildableLightSource>(*Server, TEXT("Power/Build_YardLamp"), FVector(800, -5000, 0));
	const auto* const Far = SpawnBuilding<AKRBuildableLightSource>(*Server, TEXT("Power/Build_YardLamp"), FVector(5000, -5000, 0));
	const bool bWasOn = Near->IsLightEnabled();
	// Neither an infinite radius nor a delay that is not a number may change a lamp. The two
	// seconds that follow would reveal a toggle, because the state is compared with the first one
	// later on.
	Ada.Own->Server_ToggleLightsInRadius(std::numeric_limits<float>::infinity(), 0.1f);
	Ada.Own->Server_ToggleLightsInRadius(1500.f, std::numeric_limits<float>::quiet_NaN());
	Advance(2.0); // A third call would have to wait for a second.
	Ada.Own->Server_ToggleLightsInRadius(1500.f, 2.f);
	Ada.Own->Server_ToggleSwitchControl(nullptr);
	Advance(1.5);
	// The valid call has a delay of 2 seconds: nothing has changed after 1.5, and the near lamp
	// has after 2.5. The far lamp, thousands of units beyond the radius of 1500, stays as it was.
	EXPECT_EQ(Near->IsLightEnabled(), bWasOn);
	Advance(1.0);
	EXPECT_NE(Near->IsLightEnabled(), bWasOn);
	EXPECT_EQ(Far->IsLightEnabled(), bWasOn);

	// MAX_flt is huge but finite, so this radius is accepted and takes in the far lamp. The two
	// delays lie outside the range on either side. Together the calls must change the lamp once
	// within half a second and not change it back when 61 seconds are over.
	Ada.Own->Server_ToggleLightsInRadius(MAX_flt, 61.f);
	Ada.Own->Server_ToggleLightsInRadius(MAX_flt, -1.f);
	Advance(0.5);
	EXPECT_NE(Far->IsLightEnabled(), bWasOn);
	Advance(61.0, 0.25f);
	EXPECT_NE(Far->IsLightEnabled(), bWasOn) << "the server keeps no timer for more than a minute";
}

TEST_F(Using, TheClipboardKeysCarryARecipeFromOneMachineToTheNext)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	UClass* const Recipe = UnlockMachineRecipe(*Server, TEXT("Recipe_CastTinPlate"));
	const FVector Sites[] = { FVector(500, -5000, 0), FVector(500, -3000, 0) };
	SpawnMachine(*Server, TEXT("Build_Smelter"), TEXT("Recipe_CastTinPlate"), Sites[0]);
	const AKRBuildableManufacturer* const Target = SpawnMachine(*Server, TEXT("Build_Smelter"), nullptr, Sites[1]);
	Advance(1.0);
	const auto PressWithControl = [&](const FKey& Key)
	{
		KeysOf(Ada).Tap(Key, { EKeys::LeftControl });
		Advance(0.5);
	};

	LookAt(Ada, Sites[0] + FVector(0, 0, 100));
	PressWithControl(EKeys::C);
	MoveTo(Ada, Sites[1] - FVector(500, 0, 0));
	// Ada stands 500 in front of the second smelter, and this point is 1500 behind her, so the
	// machine is near but out of view when she pastes.
	LookAt(Ada, Sites[1] + FVector(-2000, 0, 100));
	PressWithControl(EKeys::V);
	EXPECT_FALSE(Target->GetCurrentRecipe()) << "he looks away";
	LookAt(Ada, Sites[1] + FVector(0, 0, 100));
	PressWithControl(EKeys::V);
	EXPECT_EQ(Target->GetCurrentRecipe().Get(), Recipe);
}

TEST_F(Using, AMarkerFollowsItsActorAndFacesTheCameraAtAConstantWidthOnTheScreen)
{
	FTestWorld& World = OpenCourse();
	ULocalPlayer* const Player = World.GetPlayer()->GetLocalPlayer();
	// The world has no window, so a viewport with a fixed size is supplied; a width on the screen
	// means nothing without one.
	Player->ViewportClient = NewObject<UGameViewportClient>(GEngine);
	Player->ViewportClient->HeadlessViewportSize = FVector2D(1600, 900);
	AActor* const Target = World->SpawnActor<ATestUseable>(FVector(0, 0, 5000), FRotator::ZeroRotator);
	// An actor whose root is not movable would not follow SetActorLocation in the loop.
	Target->GetRootComponent()->SetMobility(EComponentMobility::Movable);
	AKRInteractableMarker* const Marker = World->SpawnActor<AKRInteractableMarker>();
	Marker->SetTrackedActor(Target);
	const USplineMeshComponent* const Mesh = Marker->FindComponentByClass<USplineMeshComponent>();

	TArray<double> Widths;
	for (const double Distance : { 1000.0, 10000.0 })
	{
		Target->SetActorLocation(Walker->GetCameraComponentWorldLocation() + FVector(0, Distance, 0));
		Tick();
		EXPECT_EQ(Marker->GetActorLocation(), Target->GetActorLocation());
		// The target lies along the Y axis from the camera, so a marker that faces the camera
		// looks back along it, at a yaw of -90.
		EXPECT_NEAR(Mesh->GetComponentRotation().Yaw, -90.0, 0.1);
		Widths.Add(Mesh->GetComponentScale().Y);
	}
	EXPECT_NEAR(Widths[0], 8.56, 0.05);
	// Ten times the distance needs ten times the scale to look equally wide on the screen.
	EXPECT_NEAR(Widths[1] / Widths[0], 10.0, 0.01);
}

TEST_F(Using, TheEmoteWheelIsOpenWhileItsKeyIsHeldAndAMenuTakesTheGamepad)
{
	FTestWorld& World = OpenCourse();
	const FTestKeys Keys(*this, World.GetPlayer());
	// The second pass without the gun shows that the wheel opens again after it was closed. In the
	// third the gun is out and the key opens nothing.
	for (const bool bHoldsGun : { false, false, true })
	{
		if (bHoldsGun)
		{
			Walker->ToggleBuildGun();
			Tick();
		}
		Keys.Press(EKeys::J);
		Advance(0.2);
		EXPECT_EQ(Walker->GetEmoteMenu() != nullptr, !bHoldsGun);
		Keys.Release(EKeys::J);
		Advance(0.2);
		EXPECT_FALSE(Walker->GetEmoteMenu());
	}

	UUserWidget* const Menu = NewObject<UKRInteractWidget>(Walker);
	for (const bool bIsActive : { true, false })
	{
		Walker->SetMenuActive(bIsActive, Menu);
		// Closing a menu sets the delay to 30, yet the gamepad button pressed one tick later
		// already makes the walker jump. While the menu is active the same button must not.
		EXPECT_EQ(Walker->mMenuWasDeactivatedTickDelay, bIsActive ? 0 : 30);
		Tick();
		Keys.Tap(EKeys::Gamepad_FaceButton_Bottom);
		EXPECT_EQ(Movement->IsFalling(), !bIsActive);
	}
}

TEST_F(Using, TwoQuickPressesOfTheJumpKeyBeginAFlightAndEndItUnhurt)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	OutliveRespawnProtection(Ada.OnServer);
	TurnOn(Ada, KRPlayerRules::FlightMode);
	const float Health = Ada.OnServer->GetHealthComponent()->GetCurrentHealth();
	const auto PressTwice = [&]
	{
		// The two presses follow each other directly, as a pair begins or ends a flight only when
		// they come quickly.
		KeysOf(Ada).Tap(EKeys::SpaceBar);
		Tap(Ada, EKeys::SpaceBar);
	};
	PressTwice();
	ASSERT_TRUE(Ada.OnServer->CheatToggleFlyModeIsActive());
	Advance(1.0);
	const double Height = Ada.OnServer->GetActorLocation().Z;
	PressTwice();
	EXPECT_FALSE(Ada.OnServer->CheatToggleFlyModeIsActive());
	double HighestPoint = Height;
	EXPECT_TRUE(AdvanceUntil(
		[&]
		{
			// The condition also records the highest point on the way down. It must stay below the
			// starting height plus 1000, so the presses that end the flight may not hurl the
			// player upwards.
			HighestPoint = FMath::Max(HighestPoint, Ada.OnServer->GetActorLocation().Z);
			return Ada.OnServer->GetCharacterMovement()->IsMovingOnGround();
		}));
	EXPECT_LT(HighestPoint, Height + 1000.0);
	EXPECT_EQ(Ada.OnServer->GetHealthComponent()->GetCurrentHealth(), Health);
}

TEST_F(Using, ABoarDiesOfTheMalletWithWhichAPlayerBegins)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	Slot(Ada.OnServer, TEXT("Mallet"));
	const FVector Place = Ada.OnServer->GetActorLocation() + FVector(130, 0, 0);
	AKRCreature* const Boar = (*Server)->SpawnActor<AKRCreature>(LoadContentClass(TEXT("Map/Char_MarshBoar")), FTransform(Place));
	// Twenty presses are the limit; the loop ends early when the boar dies, and the check after it
	// fails if they were not enough.
	for (int32 Press = 0; Press < 20 && Boar->IsAliveAndWell(); ++Press)
	{
		// The boar moves between the blows, so it is put back 130 in front of the player and aimed
		// at anew before each press.
		Boar->SetActorLocation(Place);
		LookAt(Ada, Boar->GetActorLocation());
		Tap(Ada, EKeys::LeftMouseButton);
	}
	EXPECT_FALSE(Boar->IsAliveAndWell());
	EXPECT_TRUE(Ada.OnServer->IsAliveAndWell());
}

TEST_F(Using, WhoBuildsFreeGetsHisGigBackWhenHeFoldsItUp)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	UClass* const FoldedGig = LoadContentClass(TEXT("Travel/Desc_FoldedGig"));
	TurnOn(Ada, KRPlayerRules::NoBuildCost);
	Slot(Ada.OnServer, FInventoryStack(1, FoldedGig));
	Advance(0.5);
	LookAt(Ada, FVector(400, -5000, 0));
	Tap(Ada, EKeys::LeftMouseButton);
	const AKRVehicle* const Gig = FindActor<AKRVehicle>(*Server);
	// The gig leaves the hand although building is free. The one counted at the end is therefore
	// the one given back, and not the one she started with.
	ASSERT_TRUE(Gig && !HeldBy(Ada.OnServer));
	Advance(2.0);

	Tap(Ada, EKeys::X);
	LookAt(Ada, Gig->GetComponentsBoundingBox().GetCenter());
	// Taking the gig apart needs the button held for a while, so it is kept down for 0.7 seconds
	// instead of being tapped.
	KeysOf(Ada).Press(EKeys::LeftMouseButton);
	Advance(0.7);
	KeysOf(Ada).Release(EKeys::LeftMouseButton);
	Advance(0.5);
	EXPECT_EQ(Ada.OnServer->GetInventory()->GetNumItems(FoldedGig), 1);
}

TEST_F(Using, TheUseKeyOpensTheBenchOfABarrowAndDoesNotSeatThePlayer)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	AKRWheeledVehicle* const Barrow = (*Server)->SpawnActor<AKRWheeledVehicle>(
		LoadContentClass(TEXT("WheeledVehicles/Vehicle_Barrow")), FTransform(FVector(400, -5000, 20)));
	Advance(2.0);
	// Aims at the box of the bench and not at the middle of the vehicle, because the point she
	// looks at decides between working and driving.
	LookAt(Ada, FindComponent<UBoxComponent>(Barrow, TEXT("BenchBox"))->GetComponentLocation());
	EXPECT_EQ(Ada.Own->GetCachedLookAtDescription().ToString(), TEXT("Press E to work at the bench"));
	Tap(Ada, EKeys::E);
	ASSERT_FALSE(Barrow->GetDriver());
	// The window is checked at the client, which shows it, and the user of the bench at the
	// server, so both sides must agree that the bench is in use.
	EXPECT_TRUE(Ada.Own->GetKRPlayerController()->GetGameUI()->HasActiveInteractWidget());
	EXPECT_EQ(Barrow->FindComponentByClass<UKRWorkBench>()->GetWorkBenchUser(), Ada.OnServer);
}
