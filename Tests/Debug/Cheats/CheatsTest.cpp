/*
 * Drives cheats from both ends of a connection: a line goes in at a client's console, and its
 * effect is read mostly from the server's world. JoinWithCheats has to come first, since a client
 * owns no cheat manager before the server has granted one, and Type lets time pass so that the
 * answer is there when the result is read. Other tests call a manager directly, on the server's
 * copy or the client's, to check places of spawning, calls that come too late and the categories.
 * The last tests find the cheats by reflection and call them with generated arguments, so a cheat
 * added to the class is covered without being listed.
 */
#include "CheatFixture.h"

#include "Algo/AnyOf.h"
#include "Atmosphere/KRSkySphere.h"
#include "Character/KRCineCameraComponent.h"
#include "Character/KRHealthComponent.h"
#include "Components/CapsuleComponent.h"
#include "Components/SkeletalMeshComponent.h"
#include "Creature/KRCreature.h"
#include "Creature/KRCreatureSubsystem.h"
#include "Engine/HitResult.h"
#include "GameFramework/WorldSettings.h"
#include "HostileArguments.h"
#include "Inventory/KRInventoryComponent.h"
#include "KRGameMode.h"
#include "KRGameRulesSubsystem.h"
#include "LogLines.h"
#include "Player/KRPlayerState.h"
#include "Progression/KRGamePhaseManager.h"
#include "Progression/KRSchematicManager.h"
#include "TruckPaths.h"
#include "UI/KRHUD.h"
#include "UObject/StructOnScope.h"
#include "WheeledVehicles/KRVehicle.h"
#include "World/KRFallingGiftBundle.h"
#include "World/KRTimeSubsystem.h"
#include "World/KRWorldEventSubsystem.h"
#include "SeedOf.h"

// Who may cheat, and where a cheat acts.

namespace
{
	using Cheats = FCheatFixture;
}

// Works through a table of cheats in a single session. A row passes when its condition is false
// before the line is typed and true afterwards.
TEST_F(Cheats, ATypedCheatActsOnTheServerOrOnThePlayersOwnMachine)
{
	SetDate(FDateTime(2025, 12, 10, 12)); // Gifts fall at midwinter only.
	FTestWorld& Server = Open();
	FTestWorld& Client = JoinWithCheats(Server, TEXT("Ada"));
	// Taken while she still has her body. During the table the controller loses its pawn for a
	// while, and BodyOf would then fail in its checked cast.
	AKRCharacterPlayer* const Body = BodyOf(Server, TEXT("Ada"));
	UClass* const Plate = LoadContentClass(TEXT("Items/Desc_TinPlate"));
	UClass* const Hen = LoadContentClass(TEXT("Creature/Char_ReedHen"));
	const AKRPlayerState* const State = Body->GetPlayerState<AKRPlayerState>();
	const AKRGameState* const Game = AKRGameState::Get(Server.Get());
	const AKRGameState* const ClientGame = AKRGameState::Get(Client.Get());
	const AKRHUD* const HUD = Client.GetPlayer()->GetHUD<AKRHUD>();
	// Reads the health anew at each call, as the rows change it between two readings.
	const auto Health = [&] { return Body->GetHealthComponent()->GetCurrentHealth(); };
	const auto IsEventActive = [](const AKRWorldEventActor* Event) { return Event->GetState() == EWorldEventState::Active; };
	// Writes the full path of the class, because a bare name is not enough: the next test types
	// "GiveItemsSingle Plate 5" and expects no items.
	const auto TypePath = [](const TCHAR* Cheat, const UClass* Class, int32 Num)
	{ return FString::Printf(TEXT("%s %s %i"), Cheat, *Class->GetPathName(), Num); };

	// The rows build on one another, so their order matters. ClearInventory needs the plates of
	// the row before it, DamageSelf 40 expects 210 because the maximum was just set to 250, and
	// each "false" row needs the "true" row above it. Die stands last, since it ends the life of
	// the body that other rows use. A new row must not make the condition of a later one true too
	// early.
	const struct
	{
		FString Line;
		// Each lambda has a type of its own, and TFunction gives them a common one so that they
		// fit into one array. Those that capture do so by reference and see the state at the time
		// of the call.
		TFunction<bool()> HasActed;
	} Cases[] = {
		{ TypePath(TEXT("GiveItemStacks"), Plate, 3), [&] { return Body->GetInventory()->GetNumItems(Plate) == 3 * UKRItemDescriptor::GetStackSize(Plate); } },
		{ TEXT("ClearInventory"), [&] { return Body->GetInventory()->IsEmpty(); } },
		{ TypePath(TEXT("GiveItemsSingle"), Plate, 7), [&] { return Body->GetInventory()->GetNumItems(Plate) == 7; } },
		{ TEXT("SetMaxHealth 250"), [&] { return Health() == 250.f; } },
		{ TEXT("DamageSelf 40"), [&] { return Health() == 210.f; } },
		{ TEXT("GodMode true"), [&] { return !Body->CanBeDamaged() && GetCheats(Client)->GodMode_Get(); } },
		{ TEXT("GodMode false"), [&] { return Body->CanBeDamaged() && !GetCheats(Client)->GodMode_Get(); } },
		{ TEXT("PlayerFly true"), [&] { return Body->CheatToggleFlyModeIsActive() && GetCheats(Client)->PlayerFly_Get(); } },
		{ TEXT("PlayerFly false"), [&] { return !Body->CheatToggleFlyModeIsActive() && !GetCheats(Client)->PlayerFly_Get(); } },
		{ TEXT("SetPlayerPrimaryCustomizationColor FF0000"), [&] { return State->GetPlayerCustomizationData().PrimaryColor == FLinearColor::Red; } },
		{ TEXT("SetCreatureHostility PHM_Retaliate"), [&] { return State->GetCreatureHostility() == EPlayerHostilityMode::PHM_Retaliate; } },
		{ TEXT("NoCost true"), [&] { return Game->GetCheatNoCost() && ClientGame->GetCheatNoCost(); } },
		{ TEXT("NoUnlockCost true"), [&] { return AKRGameRulesSubsystem::Get(Server.Get())->GetNoUnlockCost() && GetCheats(Client)->NoUnlockCost_Get(); } },
		{ TEXT("EnableCreativeMode"), [&] { return Game->IsCreativeModeEnabled(); } },
		{ TEXT("GiveAllSchematicsAndPhases"), [&] { return Game->GetGamePhaseManager()->IsLastGamePhaseReached() && !GCheatNoMessages; } },
		{ TEXT("SetTimeOfDay 13 30"), [&] { return AKRTimeOfDaySubsystem::Get(Server.Get())->GetHours() == 13; } },
		{ TEXT("SetSlomo 0.5"), [&] { return Server->GetWorldSettings()->TimeDilation == 0.5f && Client->GetWorldSettings()->TimeDilation == 0.5f; } },
		{ TEXT("SetSlomo 1"), [&] { return Server->GetWorldSettings()->TimeDilation == 1.f; } },
		{ TEXT("TriggerRandomWorldEvent"), [&] { return Algo::AnyOf(AKRWorldEventSubsystem::Get(Server.Get())->GetAllWorldEventActors(), IsEventActive); } },
		{ TEXT("SpawnFallingGiftBundle"), [&] { return CountActors<AKRFallingGiftBundle>(Server) == 1; } },
		{ TypePath(TEXT("Creature_SpawnNew"), Hen, 4), [&] { return CountActors<AKRCreature>(Server, Hen) == 4; } },
		{ TEXT("Creature_KillAllCreaturesInRadius 100000"),
			[&] { return AKRCreatureSubsystem::Get(Server.Get())->GetNumActiveCreatures(true) == 0 || !FindActor<AKRCreature>(Server)->IsAliveAndWell(); } },
		{ TypePath(TEXT("Vehicle_SpawnNew"), LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), 2), [&] { return CountActors<AKRVehicle>(Server) == 2; } },
		{ TEXT("HiddenHUDMode true"), [&] { return HUD->GetHiddenHUDMode() && GetCheats(Client)->HiddenHUDMode_Get(); } },
		{ TEXT("TavriMode true"), [&] { return HUD->GetTavriMode() && GetCheats(Client)->TavriMode_Get(); } },
		{ TEXT("TurboProductionMode true"), [&] { return GetCheats(Client)->TurboProductionMode_Get(); } },
		{ TEXT("StopPossessingCharacter"), [&] { return ControllerOf(Server, TEXT("Ada"))->GetPawn() == nullptr; } },
		{ TEXT("PossessCharacterAtIndex 0"), [&] { return ControllerOf(Server, TEXT("Ada"))->GetPawn() == Body; } },
		{ TEXT("Die"), [&] { return !Body->IsAliveAndWell(); } },
	};
	for (const auto& Case : Cases)
	{
		// Names the typed line in a failure, which would otherwise point at the same three
		// expectations for every row.
		SCOPED_TRACE(TCHAR_TO_UTF8(*Case.Line));
		// A condition that already holds would say nothing about the cheat.
		EXPECT_FALSE(Case.HasActed());
		// An empty answer means that the console knew the command. Without a cheat manager it
		// prints "not recognized" instead, as a later test shows.
		EXPECT_EQ(Type(Client, Case.Line), FString());
		EXPECT_TRUE(Case.HasActed());
	}
}

// Notes the values before, types unusable lines and compares at the end. The checks come after the
// whole series, so a failure tells which value changed but not which line did it.
TEST_F(Cheats, ALineThatCannotBeReadChangesNothing)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = JoinWithCheats(Server, TEXT("Ada"));
	const AKRCharacterPlayer* const Body = BodyOf(Server, TEXT("Ada"));
	const AKRPlayerState* const State = Body->GetPlayerState<AKRPlayerState>();
	const float MaxHealth = Body->GetHealthComponent()->GetMaxHealth();
	const EPlayerHostilityMode Hostility = State->GetCreatureHostility();
	const FLinearColor Color = State->GetPlayerCustomizationData().PrimaryColor;
	// The lines are wrong in different ways: a word or nan in place of a number, no argument at
	// all, a number in place of an enumerator's name, a class without its path, and the base class
	// of the items in place of an item.
	for (const TCHAR* const Line : { TEXT("SetMaxHealth lots"), TEXT("SetMaxHealth"), TEXT("SetMaxHealth nan"), TEXT("SetCreatureHostility PHM_Friendly"),
			 TEXT("SetCreatureHostility 7"), TEXT("NoCost perhaps"), TEXT("GiveItemsSingle Plate 5"),
			 TEXT("GiveItemsSingle /Script/Tessellaris.KRItemDescriptor 5"), TEXT("SetPlayerPrimaryCustomizationColor reddish") })
	{
		Type(Client, Line);
	}
	// The class is valid here, so only the amount is at fault. The inventory must still be empty
	// afterwards: the request is refused as a whole and does not fill the slots as far as they go.
	Type(Client, FString::Printf(TEXT("GiveItemsSingle %s 100000"), *LoadContentClass(TEXT("Items/Desc_TinPlate"))->GetPathName())); // more than fits
	EXPECT_EQ(Body->GetHealthComponent()->GetMaxHealth(), MaxHealth);
	EXPECT_EQ(State->GetCreatureHostility(), Hostility);
	EXPECT_EQ(State->GetPlayerCustomizationData().PrimaryColor, Color);
	EXPECT_TRUE(Body->GetInventory()->IsEmpty());
	EXPECT_FALSE(AKRGameState::Get(Server.Get())->GetCheatNoCost());
}

// Finds the point the player looks at with a trace of its own, spawns two kinds of actors there
// through the server's manager, and checks that they are near that point and clear of each other.
TEST_F(Cheats, WhatIsSpawnedStandsApartWhereThePlayerLooks)
{
	SetSeed(69);
	FTestWorld& Server = Open(TEXT("?startloc=Shore"));
	JoinWithCheats(Server, TEXT("Ada"));
	const AKRCharacterPlayer* const Body = BodyOf(Server, TEXT("Ada"));
	const FVector Eyes = Body->GetPawnViewLocation();
	FHitResult Hit;
	// The trace meets the ground because Join has tilted the view down by 30 degrees. Without a
	// hit the distances below would have no point to refer to, so the test stops here.
	ASSERT_TRUE(Server->LineTraceSingleByChannel(Hit, Eyes, Eyes + Body->GetBaseAimRotation().Vector() * 100000.0, ECC_Visibility));

	UKRCheatManager& Manager = *ControllerOf(Server, TEXT("Ada"))->GetReplicatedCheatManager();
	constexpr int32 Num = 5;
	// The permitted distance grows with the number and size of the actors. A spacing of 40 allows
	// 5 * 40 + 60 = 260 units, and a spacing of 300 allows 5 * 300 + 300 = 1800. Only the
	// horizontal distance counts, since actors may stand at different heights on a slope.
	const auto ExpectApart = [&](UClass* Class, double Spacing)
	{
		constexpr double Shift = 60.0; // Who stands in another's way is moved a little.
		for (TActorIterator<AActor> It(Server, Class); It; ++It)
		{
			// A truck that appears across the back of another one is moved by as much as their overlap.
			EXPECT_LE(FVector::Dist2D(It->GetActorLocation(), Hit.Location), Num * Spacing + FMath::Max(Shift, Spacing));
			EXPECT_FALSE(Server->EncroachingBlockingGeometry(*It, It->GetActorLocation(), It->GetActorRotation())) << "It stands in another one.";
		}
		// Needed beside the loop, which would pass without checking anything if no actor had been
		// spawned.
		EXPECT_EQ(CountActors<AActor>(Server, Class), Num);
	};
	UClass* const Hen = LoadContentClass(TEXT("Creature/Char_ReedHen"));
	Manager.Creature_SpawnNew(Hen, Num);
	// The radius comes from the class default object, so it does not depend on an actor that was
	// spawned.
	ExpectApart(Hen, GetDefault<AKRCreature>(Hen)->GetCapsuleComponent()->GetScaledCapsuleRadius());
	UClass* const Dray = LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray"));
	Manager.Vehicle_SpawnNew(Dray, Num);
	// The length of the half extents is half the diagonal of the box, which covers the vehicle
	// however it is turned. Half extents of 200, 100 and 200 give a spacing of 300.
	ExpectApart(Dray, GetDefault<AKRVehicle>(Dray)->GetMesh()->CalcBounds(FTransform::Identity).BoxExtent.Size());
	// Gives a creature without ground beneath it the time to drop below the point that was hit.
	Advance(2.0);
	EXPECT_GT(FindActor<AKRCreature>(Server)->GetActorLocation().Z, Hit.Location.Z) << "nobody falls through the ground";
}

// Reads the truck's position from its up vector, whose Z is 1 when it stands upright and negative
// once it lies on its roof. The same line is typed twice, first on foot and then from the seat.
TEST_F(Cheats, ADriverTurnsHisTruckOver)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = JoinWithCheats(Server, TEXT("Ada"));
	AKRWheeledVehicle* const Truck = SpawnTruck(Server, FVector(1500, 0, 150));
	Type(Client, TEXT("Vehicle_FlipDrivenVehicle"));
	Advance(2.0);
	// 0.9 leaves room for a tilt of about 25 degrees, so uneven ground does not count as a flip.
	EXPECT_GT(Truck->GetActorUpVector().Z, 0.9) << "he does not drive yet";
	ASSERT_TRUE(Truck->DriverEnter(BodyOf(Server, TEXT("Ada"))));
	// The server has seated the driver, but the client hears of it later. The line is typed only
	// when the client's own pawn is the truck.
	ASSERT_TRUE(AdvanceUntil([&] { return Client.GetPlayer()->GetPawn()->IsA<AKRWheeledVehicle>(); }));
	Advance(1.0);
	Type(Client, TEXT("Vehicle_FlipDrivenVehicle"));
	EXPECT_LT(Truck->GetActorUpVector().Z, 0.0);
	Type(Client, TEXT("PossessCharacterAtIndex 0"));
	EXPECT_EQ(Truck->GetDriver(), nullptr) << "a body that is possessed leaves its seat";
}

// Types the same aperture line before and after entering the mode. The first attempt must leave a
// hint in the log, the second must reach the camera.
TEST_F(Cheats, TheCameraCheatsNeedTheAdvancedPhotoMode)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = JoinWithCheats(Server, TEXT("Ada"));
	// Looks the camera up at each call and on the client, where the photo mode takes effect. The
	// result can be null, hence the assertion before the values are read.
	const auto GetCamera = [&] { return CastChecked<AKRCharacterPlayer>(Client.GetPlayer()->GetPawn())->GetCinematicCameraComponent(); };
	const FLogLines Log;
	Type(Client, TEXT("Photo_SetAperture 2.8"));
	EXPECT_TRUE(Log.Contains(TEXT("Enter advanced photo mode first")));
	Type(Client, TEXT("Photo_ToggleAdvancedPhotoMode"));
	Type(Client, TEXT("Photo_SetAperture 2.8"));
	Type(Client, TEXT("Photo_SetManualFocusDistance 500"));
	ASSERT_NE(GetCamera(), nullptr);
	EXPECT_FLOAT_EQ(GetCamera()->CurrentAperture, 2.8f);
	EXPECT_EQ(GetCamera()->FocusSettings.FocusMethod, ECameraFocusMethod::Manual);
	EXPECT_FLOAT_EQ(GetCamera()->FocusSettings.ManualFocusDistance, 500.f);
}

// Uses Join in place of JoinWithCheats and grants admin rights only. The console must reject the
// line, and the server's flag must stay as it was.
TEST_F(Cheats, WithoutACheatManagerALineGoesNowhere)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Join(Server, TEXT("Ada"));
	ControllerOf(Server, TEXT("Ada"))->OnAdminRightsGranted();
	Advance(1.0);
	EXPECT_EQ(GetCheats(Client), nullptr) << "an administrator has no cheats either";
	EXPECT_TRUE(Type(Client, TEXT("NoCost true")).Contains(TEXT("not recognized")));
	EXPECT_FALSE(AKRGameState::Get(Server.Get())->GetCheatNoCost());
}

TEST_F(Cheats, APlayerWithoutCheatsFliesOnlyWhileAllPlayersFly)
{
	FTestWorld& Server = Open();
	FTestWorld& Ada = JoinWithCheats(Server, TEXT("Ada"));
	FTestWorld& Bob = Join(Server, TEXT("Bob"));
	const AKRCharacterPlayer* const Body = BodyOf(Server, TEXT("Bob"));
	// Bob sends the request from his own machine, and the answer is read from his body on the
	// server after the call has had time to arrive.
	const auto TriesToFly = [&]
	{
		CastChecked<AKRCharacterPlayer>(Bob.GetPlayer()->GetPawn())->Server_CheatFly();
		Advance(0.4);
		return Body->CheatToggleFlyModeIsActive();
	};
	EXPECT_FALSE(TriesToFly());
	Type(Ada, TEXT("PlayerAllFly true"));
	EXPECT_TRUE(Body->CheatToggleFlyModeIsActive());
	// The request must not switch off a flight that is already on.
	EXPECT_TRUE(TriesToFly());
	Type(Ada, TEXT("PlayerAllFly false"));
	EXPECT_FALSE(Body->CheatToggleFlyModeIsActive());
	EXPECT_FALSE(TriesToFly());
}

// Lets three calls reach the server at a bad moment: one sent before the rights were revoked, one
// made on the old manager at the server, and one sent by a client that has not heard of the
// change.
TEST_F(Cheats, ACallThatArrivesAfterTheRightsWereRevokedDoesNothing)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = JoinWithCheats(Server, TEXT("Ada"));
	AKRPlayerController* const Controller = ControllerOf(Server, TEXT("Ada"));
	UKRCheatManager* const Revoked = Controller->GetReplicatedCheatManager();
	UKRCheatManager* const Kept = GetCheats(Client);
	// No time passes between this call and the Advance below, so it is still on its way when the
	// rights go. An Advance in between would let it arrive in time and defeat the test.
	Kept->NoCost(true);
	Controller->OnAdminRightsRevoked();
	// She has cheats again when the late calls arrive, so they must be refused because they belong
	// to the old manager, not because she has none.
	Controller->AddCheats(true);
	Revoked->NoPower(true);
	Kept->NoFuel(true);
	Advance(1.0);
	const AKRGameState* const Game = AKRGameState::Get(Server.Get());
	EXPECT_FALSE(Game->GetCheatNoCost() || Game->GetCheatNoPower() || Game->GetCheatNoFuel());
	EXPECT_NE(Controller->GetNetConnection(), nullptr) << "the late call is no reason to drop the player";
	Type(Client, TEXT("NoCost true"));
	EXPECT_TRUE(Game->GetCheatNoCost()) << "the new cheat manager works";
}

TEST_F(Cheats, TheContentFilesCheatsInNestedCategories)
{
	FTestWorld& Server = Open();
	const TMap<FString, FString> Categories = GetCheats(JoinWithCheats(Server, TEXT("Ada")))->GetFunctionCategories();
	// FindRef gives an empty string for a name that is not in the map, so a missing cheat fails
	// here too.
	EXPECT_EQ(Categories.FindRef(TEXT("GiveItemStacks")), TEXT("Player|Items:1"));
	for (const auto& [Name, Category] : Categories)
	{
		// A name that matches no function yields null. The expectation tests for that before it
		// reads the flags, so a stale name fails and does not crash.
		const UFunction* const Function = UKRCheatManager::StaticClass()->FindFunctionByName(*Name);
		EXPECT_TRUE(Function && Function->HasAnyFunctionFlags(FUNC_CheatBoard)) << TCHAR_TO_UTF8(*Name);
	}
}

// ---------------------------------------------------------------------------------------------------------------------

namespace
{
	// An even number gives the server's and the client's manager the same share: rounds 0, 2 and 4
	// go to the one, rounds 1, 3 and 5 to the other.
	constexpr int32 NumRounds = 6;

	/** Returns all cheats and their server calls, in a fixed order. */
	TArray<UFunction*> GetAllCheats()
	{
		TArray<UFunction*> Functions;
		// The flag None leaves out inherited functions, so only those declared in UKRCheatManager
		// itself are called.
		for (UFunction* Function : TFieldRange<UFunction>(UKRCheatManager::StaticClass(), EFieldIterationFlags::None))
		{
			Functions.Add(Function);
		}
		return Functions;
	}

	// Creates a parameter block that fits the function, fills it with hostile values and calls the
	// function by reflection, so no signature has to be known here. The block is destroyed at the
	// end of the scope. Random is passed by reference, so each call goes on in the same sequence
	// and gets other values.
	void CallWithRubbish(UKRCheatManager* Manager, UFunction* Function, FRandomStream& Random)
	{
		FStructOnScope Parameters(Function);
		FHostileArguments Arguments(Manager->GetWorld(), Random);
		Arguments.FillMembers(Function, Parameters.GetStructMemory());
		Manager->ProcessEvent(Function, Parameters.GetStructMemory());
	}
}

// Calls the cheats again and again in one running world, so that each meets the state the earlier
// ones left behind. There is little to compare: the test passes if nothing crashes, the player
// stays connected and the world survives a restart.
TEST_F(Cheats, NoCheatMindsRubbish)
{
	FTestWorld& Server = Open(TEXT("?SampleFactory"));
	Advance(5.0);
	FTestWorld& Client = JoinWithCheats(Server, TEXT("Ada"));
	AKRPlayerController* const Controller = ControllerOf(Server, TEXT("Ada"));
	FRandomStream Random(SeedOf(69));
	for (int32 Round = 0; Round < NumRounds; ++Round)
	{
		for (UFunction* const Function : GetAllCheats())
		{
			SCOPED_TRACE(TCHAR_TO_UTF8(*Function->GetName()));
			// An earlier cheat may have taken his body.
			const AKRCharacterPlayer* const Body = Cast<AKRCharacterPlayer>(Controller->GetPawn());
			if (!Body || !Body->IsAliveAndWell())
			{
				// The engine's RestartPlayer keeps a pawn that the controller still has. A dead
				// body must be let go first, or no new one would be spawned.
				Controller->UnPossess();
				Server->GetAuthGameMode()->RestartPlayer(Controller);
			}
			// An earlier cheat may have turned the view, and cheats that act where the player
			// looks need ground in front of him.
			Controller->SetControlRotation(FRotator(-30.0, 0.0, 0.0));
			CallWithRubbish(Round % 2 == 0 ? Controller->GetReplicatedCheatManager() : GetCheats(Client), Function, Random);
			Tick();
			ASSERT_NE(Controller->GetNetConnection(), nullptr) << "no cheat drops its player";
		}
		Advance(1.0);
	}
	// The client goes before its server does. The restart then shows whether the world can still
	// be brought up after what the calls did to it.
	CloseWorld(Client);
	Restart(Server);
	Advance(1.0);
}

// Opens an empty map with the engine's plain game mode, so the game's own mode is absent. The
// controller is spawned by hand and has no body. Apart from the manager itself nothing is
// compared: the calls just have to return.
TEST_F(Cheats, NoCheatNeedsASubsystem)
{
	FTestWorld& World = OpenWorld(TEXT("/Tests/Maps/Empty?game=/Script/Engine.GameModeBase"), { NM_Standalone });
	AKRPlayerController* const Controller = World->SpawnActor<AKRPlayerController>();
	Controller->AddCheats(true);
	ASSERT_NE(Controller->GetReplicatedCheatManager(), nullptr);
	FRandomStream Random(SeedOf(69));
	for (UFunction* const Function : GetAllCheats())
	{
		SCOPED_TRACE(TCHAR_TO_UTF8(*Function->GetName()));
		CallWithRubbish(Controller->GetReplicatedCheatManager(), Function, Random);
	}
	Advance(1.0);
}
