/*
 * Checks what a character has equipped and which key mappings his player has, through key presses,
 * direct calls, late or lost packets, ragdolls, vehicles, windows and restarts. In the network
 * tests players enter a server with clients of their own; a test acts on the client's body (Own)
 * or the server's (OnServer), advances time and compares the copies. The other tests use a single
 * world with one Walker. Network conditions outlast the call that sets them, so a test that delays
 * or loses packets clears them again before it waits for both sides to agree.
 */
#include "AkComponent.h"
#include "Animation/AnimInstance.h"
#include "Animation/AnimMontage.h"
#include "Blueprints.h"
#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSettings.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildablePortal.h"
#include "Buildables/KRBuildablePortalSatellite.h"
#include "CameraAnimationCameraModifier.h"
#include "Components/SkeletalMeshComponent.h"
#include "Components/SpotLightComponent.h"
#include "Components/StaticMeshComponent.h"
#include "Engine/NetDriver.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunBuild.h"
#include "Equipment/KREquipmentChild.h"
#include "Equipment/KRResourceMiner.h"
#include "Equipment/KRResourceScanner.h"
#include "EquipmentTypes.h"
#include "FindActor.h"
#include "HandsFixture.h"
#include "Hologram/KRBlueprintHologram.h"
#include "InputMappingContext.h"
#include "Materials/MaterialInterface.h"
#include "Math/RandomStream.h"
#include "Net/NetSocket.h"
#include "Player/KRPlayerController.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRTutorialIntroManager.h"
#include "SetValue.h"
#include "UI/KRGameUI.h"
#include "UI/KRInteractWidget.h"
#include "WheeledVehicles/KRWheeledVehicle.h"
#include "SeedOf.h"

// Describes equipment and key mappings in a form that can be compared between worlds, where the
// same tool is a different actor in each.
class Equipping : public FHandsFixture
{
public:
	/** Returns the sorted class names of all that is equipped on a character, going by the equipment actors of its world. */
	static FString DescribeEquipped(const AKRCharacterPlayer* Character)
	{
		TArray<FString> Names;
		for (TActorIterator<AKREquipment> It(Character->GetWorld()); It; ++It)
		{
			if (It->GetInstigatorCharacter() == Character)
			{
				// The suffix makes two copies differ that have the same tool but show it
				// differently.
				Names.Add(It->GetClass()->GetName() + (It->IsHidden() ? TEXT("(hidden)") : TEXT("")));
			}
			// Checked on the way for the equipment of everyone in this world, not just of this
			// character: a tool ticks exactly while it is equipped.
			EXPECT_EQ(It->IsActorTickEnabled(), It->IsEquipped());
		}
		// Actors come in a different order in different worlds, so unsorted lists could differ for
		// the same equipment.
		Names.Sort();
		return FString::Join(Names, TEXT(" "));
	}

	bool IsBound(const FPlayer& Player, const TCHAR* Path)
	{
		// Loading a path again yields the same loaded object, so the context can be found by its
		// pointer.
		return KeysOf(Player).GetSubsystem().HasMappingContext(LoadObject<UInputMappingContext>(nullptr, Path));
	}

	// Takes the expectation from the server's body and the mappings from the client, so the client
	// must have caught up before this is called. With a mallet in hand, only the mallet's context
	// may be bound; on a ragdoll, neither.
	void ExpectOnlyHeldContextBound(const FPlayer& Player)
	{
		const AKREquipment* const Held = HeldBy(Player.OnServer);
		for (const TCHAR* Path : { MalletContext, FlareRodContext })
		{
			const bool bIsHeld = Held && Held->IsEquipped() && Held->mMappingContext == LoadObject<UInputMappingContext>(nullptr, Path);
			EXPECT_EQ(IsBound(Player, Path), bIsHeld && !Player.OnServer->IsRagdolled()) << testing::PrintToString(FString(Path));
		}
	}

	// The looks share one package, so "Montage_Draw" becomes "/Game/Equipment/Looks.Montage_Draw".
	// The result is null if the name or the type does not match.
	template<class T> static T* Look(const FString& Name) { return LoadObject<T>(nullptr, *(TEXT("/Game/Equipment/Looks.") + Name)); }

	static constexpr const TCHAR* MalletContext = TEXT("/Game/Equipment/Contexts.Context_Mallet");
	static constexpr const TCHAR* FlareRodContext = TEXT("/Game/Equipment/Contexts.Context_FlareRod");
	static constexpr const TCHAR* BuildGunContext = TEXT("/Game/BuildGun/Input_BuildGun.Context_BuildGun");
};

TEST_F(Equipping, TheServerAndTwoClientsAgreeOnWhatIsEquippedWhateverHappens)
{
	// OutOfSight is far enough from the other two places that Ben's client drops Ada's body, which
	// the loop asserts before he returns.
	const FVector Dry(0, 5000, 0), Wet(1000, 7500, -300), OutOfSight(29000, -29000, 0);
	FPlayer Ada = Enter(TEXT("Ada"), Dry);
	FPlayer Ben = Enter(TEXT("Ben"), Dry - FVector(500, 0, 0));
	const TArray<FString> Items = { TEXT("Mallet"), TEXT("FlareRod"), TEXT("HazelFork"), TEXT("MarshStilts"), TEXT("ReedMask"), TEXT("Oilskin") };
	FRandomStream Random(SeedOf(7));

	for (int32 Step = 1; Step <= 120; ++Step)
	{
		// Multiples of 12 are also multiples of 4, so rejoining never takes the place of a step in
		// which Ben leaves (1, 5, 9) or returns (3, 7, 11).
		if (Step % 12 == 0)
		{
			CloseWorld(*Ben.Client);
			Ben = Enter(TEXT("Ben"), Dry - FVector(500, 0, 0));
		}
		else if (Step % 4 == 1)
		{
			MoveTo(Ben, OutOfSight);
		}
		else if (Step % 4 == 3)
		{
			// If Ada's body had stayed on his client, his return would not test that her equipment
			// is rebuilt from nothing.
			ASSERT_EQ(FindBody(*Ben.Client, TEXT("Ada")), nullptr);
			MoveTo(Ben, Dry - FVector(500, 0, 0));
		}
		// Steps 40, 80 and 120 restart the server. The fixed steps make sure of that, whatever the
		// seed yields.
		const int32 Action = Step % 40 == 0 ? -1 : Random.RandRange(0, 9);
		// Read before the action, so that the cases below can switch between two states: down and
		// up, into the water and out.
		const bool bIsOnFoot = !Ada.OnServer->IsRagdolled() && !Ada.OnServer->GetKRMovementComponent()->IsSwimming();
		// Slot 1 comes up in six of ten cases: half the time outright, and in a fifth of the other
		// half. The numbers are drawn in every step, also for actions that ignore the slot, so
		// moving this line changes the whole run.
		UKRInventoryComponent* const Slots = Ada.OnServer->GetEquipmentSlot(EEquipmentSlot(Random.RandHelper(2) == 0 ? 1 : Random.RandRange(1, 5)));
		switch (Action)
		{
		case -1:
			MoveTo(Ada, Dry);
			// Both clients leave before the server goes down. Ben then enters first, so Ada joins
			// a world that already has another player.
			CloseWorld(*Ada.Client);
			CloseWorld(*Ben.Client);
			RestartServer();
			Ben = Enter(TEXT("Ben"), Dry - FVector(500, 0, 0));
			Ada = Enter(TEXT("Ada"), Dry);
			break;
		case 0:
		case 1:
		case 2: Slot(Ada.OnServer, Items[Random.RandRange(0, Items.Num() - 1)]); break;
		case 3: Slots->RemoveAllFromIndex(Random.RandRange(0, Slots->GetSizeLinear() - 1)); break;
		case 4:
		case 5: Tap(Ada, EKeys::Q); break;
		case 6: Tap(Ada, EKeys::H); break;
		case 7:
			// UnequipBuildGun tells whether there was a gun to put away, which makes this a
			// toggle. The gun is only taken out on foot.
			if (!Ada.Own->UnequipBuildGun() && bIsOnFoot)
			{
				Ada.Own->SetOverrideEquipment(Ada.Own->GetBuildGun());
			}
			break;
		case 8: MoveTo(Ada, bIsOnFoot ? Wet : Dry); break;
		// Knocks her down if she is on foot, and otherwise asks for her to get up.
		case 9: Ada.OnServer->RagdollCharacter(bIsOnFoot); break;
		}
		Advance(0.5);

		SCOPED_TRACE(testing::Message() << "step " << Step << ", action " << Action);
		// The server's body is the reference for both clients.
		const FString Expected = DescribeEquipped(Ada.OnServer);
		ASSERT_EQ(DescribeEquipped(Ada.Own), Expected);
		// Ben leaves in steps that give a remainder of 1 and is still away at 2. At 3 he is back,
		// and half a second must do for her body to show the right equipment.
		const bool bIsAway = Step % 4 == 1 || Step % 4 == 2;
		if (!bIsAway)
		{
			ASSERT_EQ(DescribeEquipped(FindBody(*Ben.Client, TEXT("Ada"))), Expected);
		}
		ExpectOnlyHeldContextBound(Ada);
		ExpectOnlyHeldContextBound(Ben);
	}
}

TEST_F(Equipping, AToolThatARagdollIsGivenHasItsKeysOnceHeHasGotUp)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	Ada.OnServer->RagdollCharacter(true);
	Advance(0.2);
	Slot(Ada.OnServer, TEXT("Mallet"));
	Advance(0.2);
	// The tool must have reached the client while he is limp, or the missing keys would prove
	// nothing.
	ASSERT_TRUE(Ada.Own->IsRagdolled() && HeldBy(Ada.Own) && HeldBy(Ada.Own)->IsEquipped());
	EXPECT_FALSE(IsBound(Ada, MalletContext));
	Ada.OnServer->RagdollCharacter(false);
	Advance(0.2);
	EXPECT_TRUE(IsBound(Ada, MalletContext));
}

TEST_F(Equipping, AToolThatADriverIsGivenIsInHisHandWithItsKeysOnceHeIsOut)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	AKRWheeledVehicle* const Dray = (*Server)->SpawnActor<AKRWheeledVehicle>(
		LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), FTransform(FVector(1000, -5000, 20)));
	ASSERT_TRUE(Dray->DriverEnter(Ada.OnServer));
	Advance(0.5);
	Slot(Ada.OnServer, TEXT("Mallet"));
	Advance(0.5);
	// The tool lies in the active slot, so HeldBy finds it, but it is not equipped while he
	// drives.
	EXPECT_FALSE(HeldBy(Ada.OnServer)->IsEquipped() || IsBound(Ada, MalletContext));
	Dray->DriverLeave(false);
	Advance(0.5);
	EXPECT_TRUE(HeldBy(Ada.Own)->IsEquipped() && IsBound(Ada, MalletContext));
}

TEST_F(Equipping, ThePlayerUsesWhatHeHasTurnedToAlsoIfTheServerHearsLateOfIt)
{
	const FPlayer Ada = Enter(TEXT("Ada"), FVector(1000, -5300, 0));
	const AKRWheeledVehicle* const Dray = (*Server)->SpawnActor<AKRWheeledVehicle>(
		LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), FTransform(FVector(1000, -5000, 20)));
	// She faces away from the vehicle first and the server gets time to learn it, so that its last
	// known view is a wrong one.
	LookAt(Ada, FVector(1000, -7000, 100));
	Advance(0.5);

	// Nothing gets through while she turns and presses the key. The request can only arrive
	// afterwards, and must still apply to the vehicle that she had turned to.
	NetSockets::SetLocalConditions({ .Loss = 1.0 });
	LookAt(Ada, Dray->GetActorLocation() + FVector(0, 0, 80));
	KeysOf(Ada).Tap(EKeys::E);
	Advance(0.5);
	NetSockets::SetLocalConditions({});
	Advance(2.0);
	EXPECT_EQ(Ada.OnServer->GetDrivenVehicle(), Dray);
}

// The client asks for the gun while the server, without knowing it, does something that rules the
// gun out. Both sides must drop the request completely, as leftovers would make the next key press
// close a menu that was never open.
TEST_F(Equipping, WhoeverAsksForTheBuildGunJustBeforeHeSwimsOrDrivesGetsItWhenHeAsksAgain)
{
	using enum EBuildGunState;
	const FPlayer Ada = Enter(TEXT("Ada"));
	AKRWheeledVehicle* const Dray = (*Server)->SpawnActor<AKRWheeledVehicle>(
		LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), FTransform(FVector(1000, -5000, 20)));
	// Moves only the server's body, so the client asks without knowing about the water.
	const auto FallIntoWater = [&] { Place(Ada.OnServer, FVector(1000, 8000, -300)); };
	const auto PressBuildKey = [&] { KeysOf(Ada).Tap(EKeys::B); };
	const auto PressDismantleKey = [&] { KeysOf(Ada).Tap(EKeys::X); };
	const auto ChooseRecipe = [&] { Ada.Own->HotKeyRecipe(LoadContentClass(TEXT("Architecture/Recipe_Wall"))); };
	const struct
	{
		const char* Name;
		TFunction<void()> Ask, Interrupt;
	} Cases[] = {
		{ "the build key, and the water", PressBuildKey, FallIntoWater },
		{ "the dismantle key, and the water", PressDismantleKey, FallIntoWater },
		{ "a recipe, and the water", ChooseRecipe, FallIntoWater },
		{ "a recipe, and the wheel", ChooseRecipe, [&] { Dray->DriverEnter(Ada.OnServer); } },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(Case.Name);
		// With 0.2 seconds of delay, the request is still on its way when the interruption takes
		// effect on the server.
		NetSockets::SetLocalConditions({ .Delay = 0.2 });
		Case.Ask();
		Case.Interrupt();
		Advance(1.0);
		NetSockets::SetLocalConditions({});
		for (const AKRCharacterPlayer* const Body : { Ada.Own, Ada.OnServer })
		{
			// The hologram is checked apart from the gun, since it could stay behind in the build
			// state after the gun is gone.
			EXPECT_FALSE(Body->IsBuildGunEquipped() || Body->GetBuildGun()->GetBuildState()->GetHologram());
		}

		// Undoes both kinds of interruption, so that the next case starts on foot and on dry land.
		Dray->DriverLeave(false);
		MoveTo(Ada, FVector(0, -5000, 0));
		// The first press must open the menu on both sides and the second close it, which fails if
		// either side still believes that the gun is out.
		Tap(Ada, EKeys::B);
		EXPECT_TRUE(Ada.Own->GetBuildGun()->IsInState(BGS_MENU) && Ada.OnServer->GetBuildGun()->IsInState(BGS_MENU));
		Tap(Ada, EKeys::B);
		EXPECT_FALSE(Ada.Own->IsBuildGunEquipped() || Ada.OnServer->IsBuildGunEquipped());
	}
}

TEST_F(Equipping, ABuildGunOnItsWayFollowsTheLastKeyAndLeavesNoHologram)
{
	using enum EBuildGunState;
	const FPlayer Ada = Enter(TEXT("Ada"));
	// Returns a function to be run later. The key is captured by value because the parameter is
	// gone by then.
	const auto Key = [&](FKey Which) { return [&, Which] { KeysOf(Ada).Tap(Which); }; };
	const auto ChooseRecipe = [&] { Ada.Own->HotKeyRecipe(LoadContentClass(TEXT("Architecture/Recipe_Wall"))); };
	const auto FallIntoWater = [&]
	{
		// With 0.2 seconds each way, the request arrives at 0.2 and the answer at 0.4, so 0.3
		// falls between the two.
		Advance(0.3); // The server has taken the gun out, and the client has not heard of it.
		Place(Ada.OnServer, FVector(1000, 8000, -300));
		Place(Ada.Own, FVector(1000, 8000, -300));
	};
	const struct
	{
		const char* Name;
		// Whether the gun is taken out before the delay begins, so that the first key puts it
		// away.
		bool bIsOut;
		TFunction<void()> First, Second;
		EBuildGunState Expected;
	} Cases[] = {
		{ "a recipe, and the dismantle key", false, ChooseRecipe, Key(EKeys::X), BGS_DISMANTLE },
		{ "the dismantle key, and the build key", false, Key(EKeys::X), Key(EKeys::B), BGS_MENU },
		{ "the build key, and the water", false, Key(EKeys::B), FallIntoWater, BGS_NONE },
		{ "a recipe for a gun that is being put away", true, Key(EKeys::B), ChooseRecipe, BGS_NONE },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(Case.Name);
		if (Case.bIsOut)
		{
			Tap(Ada, EKeys::B);
		}
		NetSockets::SetLocalConditions({ .Delay = 0.2 });
		Case.First();
		// Follows without waiting for an answer to the first, so the server hears both in order
		// while the client is still guessing. The second must win.
		Case.Second();
		Advance(1.5);
		NetSockets::SetLocalConditions({});
		for (const AKRCharacterPlayer* const Body : { Ada.Own, Ada.OnServer })
		{
			EXPECT_TRUE(Body->GetBuildGun()->IsInState(Case.Expected) && Body->IsBuildGunEquipped() == (Case.Expected != BGS_NONE));
			// Holds in every case, since none of them ends in the build state.
			EXPECT_FALSE(Body->GetBuildGun()->GetBuildState()->GetHologram());
		}
		// A case may end with the gun out, and the next one must begin without it.
		Ada.Own->UnequipBuildGun();
		MoveTo(Ada, FVector(0, -5000, 0));
	}
}

TEST_F(Equipping, ARecipeThatReachesTheServerBeforeTheRequestForTheBuildGunLeavesNoHologram)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	// The gun and the character have channels of their own, so a lost packet can change the order of their calls.
	Ada.OnServer->GetBuildGun()->GotoBuildState(LoadContentClass(TEXT("Architecture/Recipe_Wall")));
	// The recipe alone makes a hologram although nobody holds the gun yet. This is the leftover
	// that the late request has to clear.
	EXPECT_TRUE(Ada.OnServer->GetBuildGun()->GetBuildState()->GetHologram());
	// The request now finds a gun that is already in the build state, and must start over with the
	// menu.
	Ada.Own->SetOverrideEquipment(Ada.Own->GetBuildGun());
	Advance(0.5);
	EXPECT_TRUE(Ada.OnServer->GetBuildGun()->IsInState(EBuildGunState::BGS_MENU));
	EXPECT_FALSE(Ada.OnServer->GetBuildGun()->GetBuildState()->GetHologram());
}

TEST_F(Equipping, WhoeverDrivesOrTravelsHoldsNoBuildGunWhateverHeChoseJustBefore)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	AKRWheeledVehicle* const Dray = (*Server)->SpawnActor<AKRWheeledVehicle>(
		LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), FTransform(FVector(1000, -5000, 20)));
	AKRBuildablePortal* const Gate = SpawnBuilding<AKRBuildablePortal>(*Server, TEXT("Travel/Build_MistGate"), FVector(6000, -9000, 0));
	AKRBuildablePortalSatellite* const FarGate = SpawnBuilding<AKRBuildablePortalSatellite>(*Server, TEXT("Travel/Build_FarGate"), FVector(6000, -14000, 0));
	const struct
	{
		const char* Name;
		TFunction<void()> Depart;
		// A vehicle makes the driver give up the gun for good, while a traveller gets it back on
		// arrival.
		bool bHoldsItAgain;
	} Departures[] = {
		{ "the wheel", [&] { EXPECT_TRUE(Dray->DriverEnter(Ada.OnServer)); }, false },
		{ "the gate", [&] { Ada.OnServer->StartPortal(Gate, FarGate); }, true },
	};
	for (const auto& [Name, Depart, bHoldsItAgain] : Departures)
	{
		SCOPED_TRACE(Name);
		// The key toggles, so the gun must be away when a round begins. The gate comes last
		// because it leaves the gun in the hands.
		Tap(Ada, EKeys::B);
		ASSERT_TRUE(Ada.OnServer->IsBuildGunEquipped());
		NetSockets::SetLocalConditions({ .Delay = 0.2 });
		Depart();
		// The client has not heard of the departure yet, so it still accepts the recipe and sends
		// it to a server that must refuse it.
		Ada.Own->HotKeyRecipe(LoadContentClass(TEXT("Architecture/Recipe_Wall")));
		Advance(1.5);
		NetSockets::SetLocalConditions({});
		for (const AKRCharacterPlayer* const Body : { Ada.Own, Ada.OnServer })
		{
			EXPECT_FALSE(Body->IsBuildGunEquipped() || Body->GetBuildGun()->GetBuildState()->GetHologram());
		}
		Dray->DriverLeave(false);
		// True at once in the round with the vehicle, where nobody entered a portal.
		ASSERT_TRUE(AdvanceUntil([&] { return !Ada.OnServer->IsInPortal(); }));
		Advance(1.0);
		EXPECT_EQ(Ada.Own->IsBuildGunEquipped(), bHoldsItAgain);
		EXPECT_EQ(Ada.OnServer->IsBuildGunEquipped(), bHoldsItAgain);
	}
}

// Replays by hand an order of arrival in which the client learns that it has lost its character
// before it learns which vehicle it controls. The recipe that it chose in between must leave no
// hologram on the server.
TEST_F(Equipping, ADriverLeavesNoHologramAlsoIfHisClientHearsLateWhoControlsTheVehicle)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	AKRWheeledVehicle* const Dray = (*Server)->SpawnActor<AKRWheeledVehicle>(
		LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), FTransform(FVector(1000, -5000, 20)));
	Advance(0.5);
	const UKRBuildGunStateBuild& OnServer = *Ada.OnServer->GetBuildGun()->GetBuildState();
	// Picks out this client by its port and keeps it from hearing anything. What it sends still
	// arrives, as the hologram on the server shows below.
	NetSockets::SetLocalConditions({ .Port = (*Ada.Client)->GetNetDriver()->GetSocket()->GetLocalAddress().Port, .bIsDeaf = true });
	EXPECT_TRUE(Dray->DriverEnter(Ada.OnServer));
	Ada.Own->HotKeyRecipe(LoadContentClass(TEXT("Architecture/Recipe_Wall")));
	Advance(0.3);
	EXPECT_TRUE(OnServer.GetHologram());

	// The news of the character arrives before the news of the vehicle, and with it the server's refusal of the gun.
	Ada.Own->SetOwner(FindActor<AKRWheeledVehicle>(*Ada.Client));
	// Does what replication would: sets the new value first and then calls the notification that
	// reacts to it.
	Ada.Own->Controller = nullptr;
	Ada.Own->OnRep_Controller();
	AKREquipment* Gun = Ada.Own->GetBuildGun();
	// ProcessEvent expects the address of the parameters. The function takes a single pointer, so
	// the address of that pointer will do.
	Ada.Own->ProcessEvent(Ada.Own->FindFunction(TEXT("Multicast_ClearOverrideEquipment")), &Gun);
	Advance(0.3);
	// The client is still deaf, so only what it sent itself in response to the news can have
	// removed the hologram.
	EXPECT_FALSE(OnServer.GetHologram());

	NetSockets::SetLocalConditions({});
	Advance(0.5);
	// Once it hears again, the client must end up with the vehicle as its pawn, in spite of the
	// news it was given out of order.
	EXPECT_TRUE(Ada.Client->GetPlayer()->GetPawn()->IsA<AKRWheeledVehicle>());
}

// If the news of getting in and of getting out reach the client together, it may never see the
// vehicle as its own. What it set up for the vehicle in the meantime must be undone all the same.
TEST_F(Equipping, WhoeverGetsOutBeforeHisClientHearsThatHeDrivesDoesNotGoOnOwningTheVehicle)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	AKRWheeledVehicle* const Dray = (*Server)->SpawnActor<AKRWheeledVehicle>(
		LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), FTransform(FVector(1000, -5000, 20)));
	Advance(0.5);
	NetSockets::SetLocalConditions({ .Port = (*Ada.Client)->GetNetDriver()->GetSocket()->GetLocalAddress().Port, .bIsDeaf = true });
	EXPECT_TRUE(Dray->DriverEnter(Ada.OnServer));
	Advance(0.3);
	AKRWheeledVehicle* const Shown = FindActor<AKRWheeledVehicle>(*Ada.Client);
	Ada.Own->SetOwner(Shown); // Of all the news, only that of the character arrives.
	Ada.Own->Controller = nullptr;
	Ada.Own->OnRep_Controller();
	// Without a controller, a pawn finds its connection only through its owner. That it has one
	// shows that the vehicle on this client counts as the player's for now.
	EXPECT_TRUE(Ada.Own->GetNetConnection());
	// He gets out on the server while the client is still deaf, so it has yet to hear of either
	// change.
	EXPECT_TRUE(Dray->DriverLeave());
	NetSockets::SetLocalConditions({});
	Advance(0.5);
	EXPECT_EQ(Ada.Client->GetPlayer()->GetPawn(), Ada.Own);
	// A connection that remained here would let the client go on as the owner of a vehicle that he
	// has left.
	EXPECT_FALSE(Shown->GetNetConnection());
}

TEST_F(Equipping, OthersSeeTheBuildGunAlsoIfAnOlderListOfToolsReachesThemLate)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const FPlayer Ben = Enter(TEXT("Ben"), FVector(0, -5500, 0));
	Tap(Ada, EKeys::B);
	AKRCharacterPlayer* const Seen = FindBody(*Ben.Client, TEXT("Ada"));
	ASSERT_TRUE(HeldBy(Seen) && HeldBy(Seen)->IsEquipped());
	// Changes only Ben's copy. On the server Ada holds the gun throughout.
	Seen->UnequipEquipment(HeldBy(Seen)); // as the older list does, which has had to wait for a tool
	// A change to her other gear brings Ben's client newer news, after which it must show the gun
	// again.
	Slot(Ada.OnServer, TEXT("MarshStilts"));
	Advance(0.5);
	EXPECT_TRUE(HeldBy(Seen) && HeldBy(Seen)->IsA<AKRBuildGun>() && HeldBy(Seen)->IsEquipped());
}

TEST_F(Equipping, AToolThatLeavesTheHandsLateDoesNotTakeTheBuildGunWithIt)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	AKREquipment* const Miner = Ada.Own->GetActiveResourceMiner();
	Ada.Own->SetOverrideEquipment(Miner);
	Advance(0.1);
	Tap(Ada, EKeys::B);
	// Names the miner although the gun has taken its place by now. Clearing must only work for the
	// tool that is the override at that moment.
	Ada.Own->ClearOverrideEquipment(Miner);
	Advance(0.5);
	EXPECT_TRUE(Ada.Own->IsBuildGunEquipped() && Ada.OnServer->IsBuildGunEquipped());
}

TEST_F(Equipping, KeysCycleAndHolsterTheHandsAndAnOverrideHidesWhatChangesBeneathIt)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	// The three tools share the hands in this order: mallet 0, rod 1, fork 2.
	AKREquipment* const Mallet = Slot(Ada.OnServer, TEXT("Mallet"));
	AKREquipment* const Rod = Slot(Ada.OnServer, TEXT("FlareRod"));
	AKREquipment* const Fork = Slot(Ada.OnServer, TEXT("HazelFork"));

	Tap(Ada, EKeys::Q);
	EXPECT_EQ(HeldBy(Ada.OnServer), Rod);
	// The wheel goes back from the rod at 1 to the mallet at 0, and from there wraps round to the
	// fork at 2.
	for (const AKREquipment* Expected : { Mallet, Fork })
	{
		KeysOf(Ada).Move(EKeys::MouseWheelAxis, -1);
		Advance(0.3);
		EXPECT_EQ(HeldBy(Ada.OnServer), Expected);
	}
	Tap(Ada, EKeys::H);
	// Holstering remembers the index, here 2 for the fork, which the next cycling key takes out
	// again instead of moving on.
	EXPECT_TRUE(!HeldBy(Ada.OnServer) && Ada.Own->HasHolsteredEquipment() && Ada.Own->GetHolsteredEquipmentIndex() == 2);
	Tap(Ada, EKeys::Q);
	EXPECT_EQ(HeldBy(Ada.OnServer), Fork) << "cycling takes the holstered tool out";

	KeysOf(Ada).Tap(EKeys::SpaceBar);
	Tap(Ada, EKeys::Q);
	EXPECT_EQ(HeldBy(Ada.OnServer), Fork) << "not in the air";
	// Time to land, so that the steps below do not fail for being in the air.
	Advance(1.5);

	Ada.Own->SetOverrideEquipment(Ada.Own->GetBuildGun());
	Advance(0.3);
	// Cycles beneath the gun from 2 round to 0. Neither tool may appear now, but the mallet must
	// be the one that shows once the gun is away.
	Ada.OnServer->DoCycleEquipment(1);
	EXPECT_TRUE(Ada.OnServer->IsBuildGunEquipped() && Ada.Own->IsBuildGunEquipped() && !Mallet->IsEquipped() && !Fork->IsEquipped());
	FDisabledInputGate Gate;
	// Closing the hotbar takes away a gun that is already out, besides forbidding a new one.
	Gate.mHotbar = true;
	Ada.Own->GetKRPlayerController()->SetDisabledInputGate(Gate);
	Advance(0.3);
	EXPECT_FALSE(Ada.Own->CanEquipBuildGun() || Ada.Own->CanEquipBuildGunForDismantle() || Ada.Own->IsBuildGunEquipped());
	EXPECT_TRUE(Mallet->IsEquipped() && HeldBy(Ada.Own)->IsEquipped());

	// The number comes from the client and may be anything. The extremes can overflow when added
	// to an index, and in C++ the remainder of a negative number is negative, so the result has to
	// be brought back into range.
	for (const int32 Direction : { MIN_int32, MAX_int32, 0 })
	{
		Ada.Own->Server_CycleHandEquipmentPressed(Direction);
		Advance(0.2);
		EXPECT_TRUE(HeldBy(Ada.OnServer) && HeldBy(Ada.OnServer)->IsEquipped());
	}
}

TEST_F(Equipping, AClientWhoNamesAnotherPlayersToolChangesNothing)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const FPlayer Eve = Enter(TEXT("Eve"), FVector(0, -5500, 0));
	Slot(Ada.OnServer, TEXT("Mallet"));
	Advance(0.5);
	Eve.Own->SetOverrideEquipment(Eve.Own->GetBuildGun());
	Advance(0.5);
	// Eve's client knows the tool as its own copy of Ada's, which the network translates into the
	// server's actor.
	AKREquipment* const AdasTool = HeldBy(FindBody(*Eve.Client, TEXT("Ada")));
	ASSERT_TRUE(AdasTool);
	// Taken while Eve holds her build gun, so that an unwanted clearing would show as well as an
	// unwanted tool.
	const TArray<AKREquipment*> AdaBefore = Ada.OnServer->GetActiveEquipments(), EveBefore = Eve.OnServer->GetActiveEquipments();

	using C = AKRCharacterPlayer;
	for (const auto Call : { &C::Server_EquipEquipment, &C::Server_UnequipEquipment, &C::Server_SetOverrideEquipment, &C::Server_ClearOverrideEquipment })
	{
		// Three names that are not hers to use: another player's tool, a class default that
		// belongs to no world, and nothing.
		for (AKREquipment* const Named : { AdasTool, AdasTool->GetClass()->GetDefaultObject<AKREquipment>(), static_cast<AKREquipment*>(nullptr) })
		{
			(Eve.Own->*Call)(Named);
			Advance(0.2);
			EXPECT_EQ(Ada.OnServer->GetActiveEquipments(), AdaBefore);
			EXPECT_EQ(Eve.OnServer->GetActiveEquipments(), EveBefore);
			// The list could stay the same while the tool changed hands, so its holder is checked
			// too.
			EXPECT_EQ(HeldBy(Ada.OnServer)->GetInstigatorCharacter(), Ada.OnServer);
		}
	}
}

TEST_F(Equipping, AToolChargesOnceForAPressAndItsChildFollowsItToClientsAndThroughASave)
{
	UClass* const Reed = LoadContentClass(TEXT("Items/Desc_TorchReed"));
	FPlayer Ada = Enter(TEXT("Ada"));
	Slot(Ada.OnServer, TEXT("FlareRod"));
	Ada.OnServer->GetInventory()->AddStack(FInventoryStack(3, Reed));
	Advance(0.5);
	Tap(Ada, EKeys::LeftMouseButton);
	// One of three is spent. If the client and the server both charged for the press, one would be
	// left.
	EXPECT_EQ(Ada.OnServer->GetInventory()->GetNumItems(Reed), 2);

	// A widget with default settings takes the player's keys, so neither firing nor holstering may
	// get through.
	UKRInteractWidget* const Screen = NewObject<UKRInteractWidget>(Ada.Own);
	Ada.Own->GetKRPlayerController()->OnInteractWidgetAddedOrRemoved(Screen, true);
	Tap(Ada, EKeys::LeftMouseButton);
	Tap(Ada, EKeys::H);
	EXPECT_TRUE(Ada.OnServer->GetInventory()->GetNumItems(Reed) == 2 && HeldBy(Ada.OnServer)) << "an open screen takes the keys away";
	Ada.Own->GetKRPlayerController()->OnInteractWidgetAddedOrRemoved(Screen, false);

	CloseWorld(*Ada.Client);
	// The tool, its child and the two remaining reeds must come back from the save.
	RestartServer();
	Ada = Enter(TEXT("Ada"));
	const AKREquipmentChild* const Quiver = HeldBy(Ada.Own)->GetChildEquipment();
	ASSERT_TRUE(Quiver);
	// The child must hang on the first person mesh of its own player, and not just exist.
	EXPECT_TRUE(!Quiver->IsHidden() && Quiver->GetRootComponent()->GetAttachParent() == Ada.Own->GetMesh1P());
	// The two reeds left go one by one. The third press finds none, and the number must stay at 0.
	for (const int32 NumLeft : { 1, 0, 0 })
	{
		Tap(Ada, EKeys::Gamepad_RightTrigger);
		EXPECT_EQ(Ada.OnServer->GetInventory()->GetNumItems(Reed), NumLeft);
	}

	HandsOf(Ada.OnServer).Empty();
	Advance(1.0);
	// The child is an actor of its own, so it has to go along with its tool on the server and the
	// client alike.
	EXPECT_FALSE(FindActor<AKREquipmentChild>(*Server) || FindActor<AKREquipmentChild>(*Ada.Client) || IsBound(Ada, FlareRodContext));
}

// Keys are withheld for two independent reasons, an open window and a limp holder. The steps
// overlap them both ways round, so that the end of one must not give the keys back while the other
// lasts.
TEST_F(Equipping, AToolHasItsKeysUnlessAWindowIsOpenOrItsHolderIsLimp)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	UKRInteractWidget* const Wheel = NewObject<UKRInteractWidget>(Ada.Own);
	// This one leaves the player his actions, so a tool taken out meanwhile gets its keys.
	Wheel->mDisablePlayerActions = false;
	Ada.Own->GetKRPlayerController()->OnInteractWidgetAddedOrRemoved(Wheel, true);
	Slot(Ada.OnServer, TEXT("FlareRod"));
	Advance(0.5);
	Ada.Own->GetKRPlayerController()->OnInteractWidgetAddedOrRemoved(Wheel, false);
	EXPECT_TRUE(IsBound(Ada, FlareRodContext)) << "taken out while a wheel was open";

	UKRInteractWidget* const Window = NewObject<UKRInteractWidget>(Ada.Own);
	const auto SetLimp = [&](bool bIsLimp)
	{
		Ada.OnServer->RagdollCharacter(bIsLimp);
		// ASSERT_TRUE leaves only this lambda and not the test, and it needs a function that
		// returns nothing.
		ASSERT_TRUE(AdvanceUntil([&] { return Ada.Own->IsRagdolled() == bIsLimp; }));
	};
	Ada.Own->GetKRPlayerController()->OnInteractWidgetAddedOrRemoved(Window, true);
	SetLimp(true);
	SetLimp(false);
	EXPECT_FALSE(IsBound(Ada, FlareRodContext)) << "got up before an open window";
	SetLimp(true);
	Ada.Own->GetKRPlayerController()->OnInteractWidgetAddedOrRemoved(Window, false);
	EXPECT_FALSE(IsBound(Ada, FlareRodContext)) << "closed a window while limp";
	SetLimp(false);
	EXPECT_TRUE(IsBound(Ada, FlareRodContext));
}

TEST_F(Equipping, AWindowKeepsItsKeysFromABuildGunThatIsTakenOutMeanwhile)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	UKRGameUI* const GameUI = Ada.Own->GetGameUI();
	UKRInteractWidget* const Map = NewObject<UKRInteractWidget>(GameUI, LoadContentClass(TEXT("UI/MapWindow")));
	GameUI->AddInteractWidget(Map);
	// Taken out by a call, since the open map withholds the keys.
	Ada.Own->SetOverrideEquipment(Ada.Own->GetBuildGun());
	Advance(0.5);
	ASSERT_TRUE(Ada.Own->IsBuildGunEquipped());
	EXPECT_FALSE(IsBound(Ada, BuildGunContext));

	Ada.OnServer->RagdollCharacter(true);
	Advance(0.5);
	Ada.OnServer->RagdollCharacter(false);
	Advance(0.5);
	// Getting up binds the keys of a held tool again, which must not happen here because the map
	// is still open.
	EXPECT_FALSE(IsBound(Ada, BuildGunContext)) << "got up before the map";
	GameUI->RemoveInteractWidget(Map);
	// No time passes after closing, so the keys must come back within the call.
	EXPECT_TRUE(IsBound(Ada, BuildGunContext));
}

TEST_F(Equipping, AClientPutsTheBuildGunAwayAfterTheToolBehindItHasGoneOrComeBack)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	Slot(Ada.OnServer, TEXT("Mallet"));
	Advance(0.5);
	AKREquipment* const Mallet = HeldBy(Ada.Own);
	ASSERT_TRUE(Mallet);
	// What the client hears before the call that puts the gun away, if a packet is lost.
	const std::function<void()> EarlyNews[] = { [&] { Ada.Own->EquipEquipment(Mallet); }, [&] { Mallet->Destroy(true); } };
	for (const std::function<void()>& Hear : EarlyNews)
	{
		Ada.Own->SetOverrideEquipment(Ada.Own->GetBuildGun());
		Advance(0.5);
		ASSERT_TRUE(Ada.Own->IsBuildGunEquipped());
		Hear();
		// Made anew in each round and after the news, so it records only what putting the gun away
		// logs.
		const FLogLines Log;
		Ada.Own->ClearOverrideEquipment(Ada.Own->GetBuildGun());
		Advance(0.5);
		EXPECT_FALSE(Ada.Own->IsBuildGunEquipped());
		for (const FLogLines::FLine& Line : Log.Get())
		{
			// Smaller values are more severe: an error is 2, a warning 3 and a display message 4.
			// Greater than a warning therefore means harmless.
			EXPECT_GT(Line.Verbosity, ELogVerbosity::Warning) << TCHAR_TO_UTF8(*Line.Text);
		}
	}
}

TEST_F(Equipping, AToolThatWasPutAwayDoesNotComeBackWithAJump)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const AKREquipment* const Mallet = Slot(Ada.OnServer, TEXT("Mallet"));
	Advance(0.5);
	// The client must name its own copy of the tool. The constant above is the server's actor, on
	// which the result is checked.
	Ada.Own->Server_UnequipEquipment(HeldBy(Ada.Own));
	Advance(0.5);
	ASSERT_FALSE(Mallet->IsEquipped());
	KeysOf(Ada).Tap(EKeys::SpaceBar);
	// Long enough to land again, so both the jump and the landing have had their chance to bring
	// the tool back.
	Advance(1.5);
	EXPECT_FALSE(Mallet->IsEquipped());
}

TEST_F(Equipping, APlayerGetsHisKeysBackWhenTheLastWindowThatTakesThemCloses)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	Slot(Ada.OnServer, TEXT("FlareRod"));
	Advance(0.5);
	UKRGameUI* const GameUI = Ada.Own->GetGameUI();
	const auto Open = [GameUI](bool bTakesKeys)
	{
		UKRInteractWidget* const Window = NewObject<UKRInteractWidget>(GameUI);
		Window->mDisablePlayerActions = Window->mDisableBuildGunActions = Window->mDisablePlayerEquipmentManagement = bTakesKeys;
		// Lets several windows be open together, on which the whole test depends.
		SetValue(Window, TEXT("mSupportsStacking"), true);
		GameUI->AddInteractWidget(Window);
		return Window;
	};
	for (const TCHAR* const Context : { FlareRodContext, BuildGunContext })
	{
		// Comparing the pointers is enough, as the list holds the very constants.
		if (Context == BuildGunContext)
		{
			Ada.Own->SetOverrideEquipment(Ada.Own->GetBuildGun());
			Advance(0.5);
		}
		UKRInteractWidget* const Wheel = Open(false);
		// Closed in the order last, first, middle, so neither the newest nor the oldest window
		// alone may decide. The wheel stays open beneath them and must not count.
		UKRInteractWidget* const Windows[] = { Open(true), Open(true), Open(true) };
		for (UKRInteractWidget* const Closed : { Windows[2], Windows[0] })
		{
			GameUI->RemoveInteractWidget(Closed);
			EXPECT_FALSE(IsBound(Ada, Context));
			Tap(Ada, EKeys::H);
			EXPECT_FALSE(Ada.Own->HasHolsteredEquipment());
		}
		GameUI->RemoveInteractWidget(Windows[1]);
		EXPECT_TRUE(IsBound(Ada, Context));
		GameUI->RemoveInteractWidget(Wheel);

		Tap(Ada, EKeys::Escape);
		ASSERT_TRUE(GameUI->IsPauseMenuOpen());
		// Closing a window gives keys back, but not while the pause menu still claims them.
		GameUI->RemoveInteractWidget(Open(true));
		EXPECT_FALSE(IsBound(Ada, Context)) << "The pause menu takes the keys, too.";
		Tap(Ada, EKeys::Escape);
		EXPECT_TRUE(IsBound(Ada, Context));
	}
	Tap(Ada, EKeys::H);
	// Shows that the key does holster when nothing is open, so the refusals above were due to the
	// windows.
	EXPECT_TRUE(Ada.Own->HasHolsteredEquipment());
}

TEST_F(Equipping, AToolShowsItsStingerOnceAndFollowsTheCameraWithItsMaterialsAndTheFlashlight)
{
	FTestWorld& World = OpenCourse();
	AKREquipment* const Mallet = Slot(Walker, TEXT("Mallet"));
	const UStaticMeshComponent* const Mesh = FindComponent<UStaticMeshComponent>(Mallet, TEXT("Mesh"));
	// A reference to the live list, so the later checks see animations come and go.
	const auto& CameraAnimations =
		UCameraAnimationCameraModifier::GetCameraAnimationCameraModifierFromPlayerController(World.GetPlayer())->GetRecordedCameraAnimations();
	const auto IsLit = [&](const TCHAR* Name) { return FindComponent<USpotLightComponent>(Walker, Name)->IsVisible(); };
	// The first time a tool is taken out, the player admires it. The second time below, he must
	// only draw it.
	EXPECT_EQ(Walker->GetMesh1P()->GetAnimInstance()->GetCurrentActiveMontage(), Look<UAnimMontage>(TEXT("Montage_Admire")));
	EXPECT_EQ(CameraAnimations.Num(), 1);

	Walker->ToggleEquipment();
	// Putting the tool away in the middle of the first montage must also stop its camera animation
	// and detach the tool.
	EXPECT_TRUE(CameraAnimations.IsEmpty() && Mallet->IsHidden() && !Mallet->GetRootComponent()->GetAttachParent());
	EXPECT_TRUE(Walker->FindComponentByClass<UAkComponent>()->GetActiveEvents().Num() == 1);
	Walker->ToggleEquipment();
	EXPECT_EQ(Walker->GetMesh1P()->GetAnimInstance()->GetCurrentActiveMontage(), Look<UAnimMontage>(TEXT("Montage_Draw")));

	FTestKeys(*this, World.GetPlayer()).Tap(EKeys::L);
	// Goes there and back, because restoring the close-up look is a step of its own.
	for (const bool bFirstPerson : { true, false, true })
	{
		Walker->SetCameraMode(bFirstPerson ? ECameraMode::ECM_FirstPerson : ECameraMode::ECM_ThirdPerson);
		Tick();
		EXPECT_EQ(Mesh->GetMaterial(0), Look<UMaterialInterface>(bFirstPerson ? TEXT("Mat_WoodCloseUp") : TEXT("Mat_Wood")));
		EXPECT_EQ(Mallet->GetRootComponent()->GetAttachParent(), Walker->GetMainMesh());
		EXPECT_TRUE(Mesh->IsVisible());
		// The flashlight is on throughout, but only the light of the current view may shine.
		EXPECT_TRUE(IsLit(TEXT("FirstPersonFlashlight")) == bFirstPerson && IsLit(TEXT("ThirdPersonFlashlight")) != bFirstPerson);
	}
}

// Plays a montage many times and counts the picks. Variants that are exclusive and match the hands
// displace those without a filter, and the weights decide among what remains.
TEST_F(Equipping, MontagesArePickedByWeightAmongThoseThatTheHandsAllow)
{
	OpenCourse();
	AKREquipment* const Stilts = Slot(Walker, TEXT("MarshStilts"));
	FKRWeightedEquipmentMontageArray Variants;
	for (const float Weight : { 100.f, 1.f, 3.f })
	{
		FKRWeightedEquipmentMontage& Variant = Variants.Montages.AddDefaulted_GetRef();
		Variant.Weight = Weight;
		// Weights 1 and 3 need a two-handed tool, while weight 100 fits always and would win
		// nearly every pick if it stayed in the draw.
		Variant.Filter = Variant.Exclusive = Weight < 100.f;
		Variant.FilterMontageTag = TEXT("EquipmentInHand_TwoHanded");
	}
	const auto CountPicks = [&]
	{
		TMap<int32, int32> CountByWeight;
		for (int32 Round = 0; Round < 2000; ++Round)
		{
			FKRWeightedEquipmentMontage Picked;
			Stilts->PlayWeightedEquipmentMontage(Variants, Picked);
			// The weights differ, so they serve to tell the variants apart.
			++CountByWeight.FindOrAdd(int32(Picked.Weight));
		}
		return CountByWeight;
	};
	// Stilts are not in the hands, so both filtered variants drop out.
	EXPECT_EQ(CountPicks().FindRef(100), 2000);
	Slot(Walker, TEXT("Mallet"));
	Tick(); // The animation takes the new tool over.
	const TMap<int32, int32> WithTwoHands = CountPicks();
	EXPECT_EQ(WithTwoHands.FindRef(100), 0);
	// Weight 3 out of 1 + 3 gives three quarters of 2000, which is 1500. The standard deviation is
	// about 19, so a margin of 100 leaves room for chance but not for an even split of 1000.
	EXPECT_NEAR(WithTwoHands.FindRef(3), 1500, 100);
}

TEST_F(Equipping, AClientSeesAGunThatWasTakenOutBeforeItJoined)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	Ada.Own->SetOverrideEquipment(Ada.Own->GetBuildGun());
	// Begins before Ben joins, so it also catches warnings about equipment that arrives ahead of
	// its character.
	const FLogLines Log(TEXT("LogEquipment"));
	const FPlayer Ben = Enter(TEXT("Ben"));
	const AKRCharacterPlayer* const Seen = FindBody(*Ben.Client, TEXT("Ada"));
	EXPECT_TRUE(HeldBy(Seen)->IsA<AKRBuildGun>() && HeldBy(Seen)->IsEquipped() && !HeldBy(Seen)->IsHidden());
	// The second half does the work of putting the gun away, and runs only if the server has it
	// out.
	EXPECT_TRUE(Ada.OnServer->IsBuildGunEquipped() && Ada.Own->UnequipBuildGun());
	Advance(0.5);
	EXPECT_FALSE(Ada.OnServer->IsBuildGunEquipped() || HeldBy(Seen));
	EXPECT_EQ(Log.CountAtLeast(ELogVerbosity::Warning), 0);
}

TEST_F(Equipping, AClientSeesADrillThatWasTakenInPlaceOfAToolBeforeItJoined)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	// Room for two tools, so that the drill does not need the mallet's place.
	Ada.OnServer->GetEquipmentSlot(EEquipmentSlot::ES_ARMS)->Resize(2);
	const AKREquipment* const Mallet = Slot(Ada.OnServer, TEXT("Mallet"));
	AKREquipment* const Drill = Slot(Ada.OnServer, TEXT("HandDrill"));
	Ada.OnServer->SetOverrideEquipment(Drill);
	const FPlayer Ben = Enter(TEXT("Ben"));
	const AKRCharacterPlayer* const Seen = FindBody(*Ben.Client, TEXT("Ada"));
	// Round one sees the drill as the override. Clearing it at the end of the round brings the
	// mallet back for round two.
	for (const AKREquipment* const Expected : { static_cast<const AKREquipment*>(Drill), Mallet })
	{
		ASSERT_TRUE(Expected && HeldBy(Ada.OnServer) == Expected && HeldBy(Seen));
		// Only the classes can be compared, as the server's actor and Ben's copy are different
		// objects.
		EXPECT_EQ(HeldBy(Seen)->GetClass(), Expected->GetClass());
		EXPECT_TRUE(HeldBy(Seen)->IsEquipped());
		Ada.OnServer->ClearOverrideEquipment(Drill);
		Advance(0.5);
	}
}

TEST_F(Equipping, AClientThatLosesSightOfACharacterFreesWhatHeHasEquippedForHisReturn)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	const FPlayer Ben = Enter(TEXT("Ben"));
	Ada.Own->SetOverrideEquipment(Ada.Own->GetBuildGun());
	Advance(0.5);
	AKRCharacterPlayer* const Seen = FindBody(*Ben.Client, TEXT("Ada"));
	// Fetched beforehand, since the body can no longer be asked once it is destroyed.
	AKREquipment* const Gun = HeldBy(Seen);
	ASSERT_TRUE(Gun && Gun->IsEquipped());
	(*Ben.Client)->DestroyActor(Seen, true);
	// The gun is an actor of its own and outlives the body on this client. Nothing advances in
	// between, so it must be put away as the body goes.
	EXPECT_TRUE(!Gun->IsEquipped() && Gun->IsHidden());
}

TEST_F(Equipping, TheKeysOfTheBuildGunTakeItOutSwitchItAndPutItAway)
{
	using enum EBuildGunState;
	const FPlayer Ada = Enter(TEXT("Ada"));
	const AKREquipment* const Mallet = Slot(Ada.OnServer, TEXT("Mallet"));
	const auto Key = [&](FKey Which) { return [&, Which] { KeysOf(Ada).Tap(Which); }; };
	const auto Recipe = [&](const TCHAR* Path) { return [&, Path] { Ada.Own->HotKeyRecipe(LoadContentClass(Path)); }; };
	const TCHAR* const Wall = TEXT("Architecture/Recipe_Wall");
	const TCHAR* const Slab = TEXT("Architecture/Recipe_Slab");
	// The steps build on one another: each starts in the state that the one before has left, so
	// their order matters.
	const struct
	{
		const char* Name;
		TFunction<void()> Do;
		EBuildGunState Expected;
	} Steps[] = {
		{ "the build key opens the menu", Key(EKeys::B), BGS_MENU },
		{ "and closes it", Key(EKeys::B), BGS_NONE },
		{ "painting is not unlocked", Key(EKeys::K), BGS_NONE },
		{ "a recipe", Recipe(Wall), BGS_BUILD },
		{ "another recipe", Recipe(Slab), BGS_BUILD },
		{ "the same recipe again", Recipe(Slab), BGS_NONE },
		{ "the dismantle key", Key(EKeys::X), BGS_DISMANTLE },
		{ "and again", Key(EKeys::X), BGS_NONE },
		{ "a recipe once more", Recipe(Wall), BGS_BUILD },
		{ "secondary fire leads back to the menu", Key(EKeys::RightMouseButton), BGS_MENU },
		{ "and out of it", Key(EKeys::RightMouseButton), BGS_NONE },
	};
	Advance(0.5);
	for (const auto& Step : Steps)
	{
		Step.Do();
		Advance(0.5);
		EXPECT_TRUE(Ada.Own->GetBuildGun()->IsInState(Step.Expected) && Ada.OnServer->GetBuildGun()->IsInState(Step.Expected)) << Step.Name;
		// The mallet is beneath the gun and must return whenever the gun goes, and only then.
		EXPECT_EQ(Mallet->IsEquipped(), Step.Expected == BGS_NONE) << Step.Name;
		EXPECT_EQ(Ada.Own->GetActiveCrosshairState() == ECrosshairState::ECS_Build, Step.Expected == BGS_BUILD) << Step.Name;
	}
}

// Outside the tutorial, a single closed gate of the three blocks both building and dismantling.
// Within it, the gates for the two work separately and the hotbar's gate blocks neither.
TEST_F(Equipping, OnlyTheTutorialGatesBuildingAndDismantlingOneAtATime)
{
	const struct
	{
		bool bInTutorial;
		bool bGatesBuildGun, bGatesDismantle, bGatesHotbar;
		bool bBuilds, bDismantles;
	} Cases[] = {
		{ false, false, false, false, true, true },
		{ false, true, false, false, false, false },
		{ false, false, true, false, false, false },
		{ false, false, false, true, false, false },
		{ true, true, false, false, false, true },
		{ true, false, true, false, true, false },
		{ true, false, false, true, true, true },
	};
	FTestWorld& World = OpenCourse();
	const FTestKeys Keys(*this, World.GetPlayer());
	for (const auto& Case : Cases)
	{
		// The difference of the addresses is the row number, which requires the loop to run by
		// reference.
		SCOPED_TRACE(&Case - Cases);
		SetValue(AKRTutorialIntroManager::Get(World.Get()), TEXT("mHasCompletedIntroTutorial"), !Case.bInTutorial);
		FDisabledInputGate Gate;
		Gate.mBuildGun = Case.bGatesBuildGun;
		Gate.mDismantle = Case.bGatesDismantle;
		Gate.mHotbar = Case.bGatesHotbar;
		Walker->GetKRPlayerController()->SetDisabledInputGate(Gate);
		Keys.Tap(EKeys::B);
		// Tells whether the key took the gun out and puts it away again, so the next key starts
		// with empty hands.
		EXPECT_EQ(Walker->UnequipBuildGun(), Case.bBuilds);
		Keys.Tap(EKeys::X);
		EXPECT_EQ(Walker->UnequipBuildGun(), Case.bDismantles);
	}
}

TEST_F(Equipping, TheBlueprintKeyFindsItsBlueprintInAnyCaseAndPutsTheGunAwayTheSecondTime)
{
	// The smelter's recipe stands in for the recipe of all blueprints.
	SetValue<TSubclassOf<AKRHologram>>(
		ChangeDefaults<AKRBuildable>(LoadContentClass(TEXT("Machines/Build_Smelter"))), TEXT("mHologramClass"), AKRBlueprintHologram::StaticClass());
	ChangeDefaults<UKRBlueprintSettings>()->mBlueprintRecipeClass = LoadContentClass(TEXT("Machines/Recipe_Smelter"));
	FTestWorld& World = OpenCourse();
	AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get(World.Get());
	UKRBlueprintDescriptor* const Forge = AddBlueprint(World.Get(), TEXT("Old Forge"));

	// No blueprint has this name, so the gun must stay where it is.
	Walker->HotKeyBlueprint(TEXT("New Forge"));
	EXPECT_FALSE(Walker->IsBuildGunEquipped());
	Walker->HotKeyBlueprint(TEXT("OLD forge"));
	EXPECT_TRUE(Walker->GetBuildGun()->IsInState(EBuildGunState::BGS_BUILD));
	EXPECT_EQ(Walker->GetBuildGun()->GetBuildState()->GetActiveBlueprintDescriptor(), Forge);
	// Written differently again but the same blueprint, so this counts as the second press. The
	// subsystem must forget the blueprint as well.
	Walker->HotKeyBlueprint(TEXT("old forge"));
	EXPECT_FALSE(Walker->IsBuildGunEquipped() || Blueprints->GetActiveBlueprintDescriptor());
}

TEST_F(Equipping, APlayerWhoLeavesWithTheBuildGunOutReturnsWithHisToolAndHisGear)
{
	FPlayer Ada = Enter(TEXT("Ada"));
	const FPlayer Ben = Enter(TEXT("Ben"), FVector(0, -5500, 0));
	Slot(Ada.OnServer, TEXT("Mallet"));
	Slot(Ada.OnServer, TEXT("MarshStilts"));
	Advance(0.5);
	const FString Before = DescribeEquipped(Ada.OnServer);
	// She leaves while the gun hides the mallet, so the save or the return could easily mistake
	// the gun for her tool.
	Tap(Ada, EKeys::X);
	ASSERT_TRUE(Ada.OnServer->IsBuildGunEquipped());
	CloseWorld(*Ada.Client);
	Advance(1.0);

	Ada = Enter(TEXT("Ada"));
	// Returns with the mallet, then the key at the end of the round takes the gun out, and the
	// next one puts it away.
	for (const bool bHoldsGun : { false, true, false })
	{
		for (const AKRCharacterPlayer* Copy : { Ada.OnServer, Ada.Own, FindBody(*Ben.Client, TEXT("Ada")) })
		{
			// Her gear must match what she had before she left, except while the gun is out.
			EXPECT_EQ(DescribeEquipped(Copy) != Before, bHoldsGun) << testing::PrintToString(DescribeEquipped(Copy));
			EXPECT_TRUE(HeldBy(Copy) && HeldBy(Copy)->IsEquipped() && HeldBy(Copy)->IsA<AKRBuildGun>() == bHoldsGun);
		}
		ExpectOnlyHeldContextBound(Ada);
		Tap(Ada, EKeys::X);
	}
}

TEST_F(Equipping, APlayerSeesHisToolAgainAfterADrive)
{
	const FPlayer Ada = Enter(TEXT("Ada"));
	Slot(Ada.OnServer, TEXT("Mallet"));
	AKRWheeledVehicle* const Truck = (*Server)->SpawnActor<AKRWheeledVehicle>(
		LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), FTransform(FVector(800, -5000, 150)));
	Advance(1.0);
	ASSERT_TRUE(Truck->DriverEnter(Ada.OnServer));
	Advance(1.0);
	EXPECT_FALSE(HeldBy(Ada.Own)->IsEquipped());
	Truck->DriverLeave(false);
	Advance(3.0);
	// The tool can count as equipped and still be invisible, for instance if the view has not
	// returned to first person, so all three are checked.
	EXPECT_TRUE(Ada.Own->IsFirstPerson() && HeldBy(Ada.Own)->IsEquipped() && HeldBy(Ada.Own)->GetRootComponent()->IsVisible());
}

TEST_F(Equipping, AToolThatIsUsedFromAnInactiveSlotIsGivenUpWithItsItem)
{
	using C = AKRCharacterPlayer;
	const FPlayer Ada = Enter(TEXT("Ada"));
	Slot(Ada.OnServer, TEXT("Mallet"));
	Advance(0.5);
	const TArray<AKREquipment*> Before = Ada.OnServer->GetActiveEquipments();
	for (const auto Use : { &C::SetOverrideEquipment, &C::EquipEquipment })
	{
		// The client only gets a tool once it has been in the hands.
		AKREquipment* const Rod = Slot(Ada.OnServer, TEXT("FlareRod"));
		// The first press turns to the rod and the second back to the mallet, which leaves the rod
		// known to the client but in an inactive slot.
		Tap(Ada, EKeys::Q);
		Tap(Ada, EKeys::Q);
		(Ada.OnServer->*Use)(Rod);
		Advance(0.5);
		EXPECT_TRUE(IsBound(Ada, FlareRodContext));
		// The mallet is at 0 and the rod at 1. Taking the item away must also end its use,
		// although its slot was not the active one.
		HandsOf(Ada.OnServer).RemoveAllFromIndex(1);
		Advance(0.5);
		// Also the condition for the second round, which starts from the same equipment.
		EXPECT_EQ(Ada.OnServer->GetActiveEquipments(), Before);
		EXPECT_TRUE(IsValid(HeldBy(Ada.Own)) && HeldBy(Ada.Own)->IsEquipped());
		EXPECT_EQ(DescribeEquipped(Ada.Own), DescribeEquipped(Ada.OnServer));
		ExpectOnlyHeldContextBound(Ada);
	}
}

TEST_F(Equipping, AToolIsGoneWithItsItemWhenALoadNoLongerKnowsTheItem)
{
	FPlayer Ada = Enter(TEXT("Ada"));
	Slot(Ada.OnServer, TEXT("Mallet"));
	// Changed before the server restarts, so the save holds a tool whose slot no longer names an
	// item.
	HandsOf(Ada.OnServer).GetStackFromIndex(0).Item.SetItemClass(nullptr); // as it loads when its class has left the content
	CloseWorld(*Ada.Client);
	RestartServer();

	Ada = Enter(TEXT("Ada"));
	EXPECT_FALSE(HeldBy(Ada.OnServer));
	EXPECT_FALSE(DescribeEquipped(Ada.OnServer).Contains(TEXT("Mallet")));
	const AKREquipment* const Fork = Slot(Ada.OnServer, TEXT("HazelFork"));
	// Had the old tool kept the slot, the fork could not have been put there.
	EXPECT_TRUE(Fork && Fork->IsA(UKREquipmentDescriptor::GetEquipmentClass(Item(TEXT("HazelFork"))))) << "the slot is free for another tool";
	Advance(0.5);
	EXPECT_EQ(HeldBy(Ada.OnServer), Fork);
	EXPECT_EQ(DescribeEquipped(Ada.Own), DescribeEquipped(Ada.OnServer));
}

TEST_F(Equipping, ASkinCoversAToolInBothViewsUntilThePlayerGivesItUp)
{
	const struct
	{
		const TCHAR* Tool;
		// What the player himself sees without a skin. The mallet has a material of its own for
		// this view, the rod does not.
		const TCHAR* CloseUpMaterial;
	} Cases[] = { { TEXT("Mallet"), TEXT("Mat_WoodCloseUp") }, { TEXT("FlareRod"), TEXT("Mat_Wood") } };
	const FPlayer Ada = Enter(TEXT("Ada"));
	const FPlayer Ben = Enter(TEXT("Ben"), FVector(0, -5500, 0));
	UClass* const Skin = LoadContentClass(TEXT("Player/Skin_BrassLantern"));
	UObject* const SkinDefaults = ChangeDefaults<UKRPlayerEquipmentSkinCustomizationDesc>(Skin);
	const auto Wear = [&](TArray<TSubclassOf<UKRPlayerEquipmentSkinCustomizationDesc>> Skins)
	{
		FPlayerCustomizationData Data = Ada.Own->GetCachedPlayerCustomizationData();
		// The list replaces the former one as a whole, so an empty list takes every skin off.
		Data.EquipmentCustomizationDesc = MoveTemp(Skins);
		Ada.Own->GetControllingPlayerState()->SetPlayerCustomizationData(Data);
		Advance(0.5);
	};
	const auto MaterialOf = [](const AKRCharacterPlayer* Holder)
	{ return GetNameSafe(FindComponent<UStaticMeshComponent>(HeldBy(Holder), TEXT("Mesh"))->GetMaterial(0)); };

	for (const auto& Case : Cases)
	{
		// Points the same skin at the tool of this case, so one skin serves for both.
		SetValue<TSubclassOf<AKREquipment>>(SkinDefaults, TEXT("EquipmentClass"), UKREquipmentDescriptor::GetEquipmentClass(Item(Case.Tool)));
		HandsOf(Ada.OnServer).Empty();
		// The skin comes last, behind an empty entry and another skin, so the search has to pass
		// over both. It is chosen before the tool exists and must be applied when the tool
		// appears.
		Wear({ nullptr, LoadContentClass(TEXT("Player/Skin_VerdigrisDrill")), Skin });
		Slot(Ada.OnServer, Case.Tool);
		Advance(0.5);
		EXPECT_EQ(MaterialOf(Ada.Own), TEXT("Mat_Brass"));
		EXPECT_EQ(MaterialOf(FindBody(*Ben.Client, TEXT("Ada"))), TEXT("Mat_Brass"));
		// Now the tool is already in the hands, and its own materials must return in both views.
		Wear({});
		EXPECT_EQ(MaterialOf(Ada.Own), Case.CloseUpMaterial);
		EXPECT_EQ(MaterialOf(FindBody(*Ben.Client, TEXT("Ada"))), TEXT("Mat_Wood"));
	}
}

TEST_F(Equipping, AToolInTheHandsGetsTheTrinketThatThePlayerChooses)
{
	OpenCourse();
	ATestTrinketHolder* const Tool = CastChecked<ATestTrinketHolder>(Walker->SpawnEquipment(ATestTrinketHolder::StaticClass(), Walker));
	Walker->SetOverrideEquipment(Tool);
	FPlayerCustomizationData Data = Walker->GetCachedPlayerCustomizationData();
	Data.TrinketCustomizationDesc = LoadContentClass(TEXT("Player/Trinket_TinBell"));
	// Forgets what taking the tool out may have recorded, so that the text below comes from the
	// new choice alone.
	Tool->Trinket.Empty();
	Walker->GetControllingPlayerState()->SetPlayerCustomizationData(Data);
	// The cord hangs on the tool's grip and the bell on the end of the cord. No time passes after
	// the choice, so both must be attached within the call.
	EXPECT_EQ(Tool->Trinket, TEXT("Mesh_Cord at Grip, Mesh_TinBell at CordEnd, local"));
}
