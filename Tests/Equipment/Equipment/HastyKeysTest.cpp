// Whatever keys a player presses within a moment on a bad line, all machines see the same hands and the same build gun afterwards.

#include "Belts.h"
#include "Buildables/KRBuildablePipeHyper.h"
#include "Buildables/KRBuildablePortal.h"
#include "Buildables/KRBuildablePortalSatellite.h"
#include "Containers/StringConv.h"
#include "Equipment/KRBuildGun.h"
#include "Equipment/KRBuildGunBuild.h"
#include "Equipment/KRBuildGunPaint.h"
#include "Equipment/KRChainsaw.h"
#include "Equipment/KREquipmentZipline.h"
#include "Equipment/KRWeapon.h"
#include "Factory/KRCustomizationRecipe.h"
#include "FindActor.h"
#include "HandsFixture.h"
#include "Hologram/KRHologram.h"
#include "KRLogCategories.h"
#include "LogLines.h"
#include "Math/RandomStream.h"
#include "Net/NetSocket.h"
#include "Pipes/KRPipeConnectionComponent.h"
#include "Player/KRPlayerState.h"
#include "PowerGrid.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeManager.h"
#include "Progression/KRSchematicManager.h"
#include "Rounds.h"
#include "WheeledVehicles/KRWheeledVehicle.h"

#include <functional>
#include <utility>

class HastyKeys : public FHandsFixture
{
public:
	const FVector Home = FVector(0, -9000, 0), Tube = FVector(-8000, -14000, 0), Yard = FVector(6000, -9000, 0), Pool = FVector(1000, 8000, -300),
				  Gate = FVector(6000, -14000, 0), Isle = FVector(150000, 0, 0);

	HastyKeys()
	{
		LogBuildGun.SetVerbosity(ELogVerbosity::Log);
		LogEquipment.SetVerbosity(ELogVerbosity::Log);
	}
	~HastyKeys() override
	{
		LogBuildGun.ResetFromDefault();
		LogEquipment.ResetFromDefault();
		NetSockets::SetLocalConditions({});
	}

	/** Opens a new world with two players, each with two tools, and with all that empties their hands. */
	void Open(int32 Seed)
	{
		for (const FPlayer& Player : Players)
		{
			CloseWorld(*Player.Client);
		}
		if (Server)
		{
			CloseWorld(*std::exchange(Server, nullptr));
		}
		Random.Initialize(Seed);
		SetSeed(Seed);
		Players = { Enter(TEXT("Ada"), Home + FVector(400, 0, 0)), Enter(TEXT("Ben"), Home + FVector(800, 0, 0)) };
		AKRSchematicManager::Get(Server->Get())->GiveAccessToSchematic(LoadContentClass(TEXT("Progression/Milestone_Paintwork")), nullptr, false, true);
		for (const FPlayer& Player : Players)
		{
			Player.OnServer->GetControllingPlayerState()->SetKeepInventory(EPlayerKeepInventoryMode::Keep_Everything);
			Slot(Player.OnServer,
				FInventoryStack(1, LoadContentClass(Random.RandHelper(2) ? TEXT("Equipment/Desc_SteamSaw") : TEXT("Weapons/Desc_HeronRifle"))));
			Slot(Player.OnServer, FInventoryStack(1, LoadContentClass(TEXT("Travel/Desc_WireTrolley"))));
			for (const TCHAR* const Supply : { TEXT("Generators/Desc_Peat"), TEXT("Weapons/Desc_TinShot") })
			{
				Player.OnServer->GetInventory()->AddStack(FInventoryStack(1000, LoadContentClass(Supply)), true);
			}
		}
		Wire(SpawnPole(*Server, Home), SpawnPole(*Server, Home + FVector(12000, 0, 0)));
		SpawnBuilding<AKRBuildablePipeHyper>(*Server, TEXT("Pipes/Build_Tube"), Tube + FVector(0, 0, 200),
			[](AKRBuildablePipeHyper& Built) { *Built.GetMutableSplinePointData() = MakeStraightSpline(FVector(3000, 0, 0)); });
		(*Server)->SpawnActor<AKRWheeledVehicle>(LoadContentClass(TEXT("WheeledVehicles/Vehicle_Dray")), FTransform(Yard + FVector(0, 0, 20)));
		SpawnBuilding<AKRBuildablePortal>(*Server, TEXT("Travel/Build_MistGate"), Gate);
		SpawnBuilding(*Server, TEXT("Architecture/Build_SolidSlab"), Isle);
		Exits = { SpawnBuilding<AKRBuildablePortalSatellite>(*Server, TEXT("Travel/Build_FarGate"), Gate - FVector(0, 4000, 0)),
			SpawnBuilding<AKRBuildablePortalSatellite>(*Server, TEXT("Travel/Build_FarGate"), Pool - FVector(0, 0, 200)) };
		Advance(1.0);
		for (const FPlayer& Player : Players)
		{
			LookAt(Player, Player.Own->GetActorLocation() + FVector(500, 0, 500)); // at the wire
		}
	}

	static std::string Text(const FString& Value) { return TCHAR_TO_UTF8(*Value); }

	/** Finds the body of a player, who may drive. */
	static AKRCharacterPlayer* FindBodyOf(UWorld* World, const FString& Name)
	{
		for (TActorIterator<AKRCharacterPlayer> It(World); It; ++It)
		{
			if (It->GetControllingPlayerState() && It->GetControllingPlayerState()->GetPlayerName() == Name)
			{
				return *It;
			}
		}
		return nullptr;
	}

	/** Finds the players' bodies again, which they may have exchanged. */
	void FindBodies()
	{
		for (FPlayer& Player : Players)
		{
			const FString Name = Player.Client->GetPlayer()->GetPlayerState<APlayerState>()->GetPlayerName();
			Player.OnServer = FindBodyOf(*Server, Name);
			Player.Own = FindBodyOf(*Player.Client, Name);
		}
	}

	/** Returns what a machine shows in a character's slots. */
	static std::string DescribeSlots(const AKRCharacterPlayer* Body)
	{
		if (!Body)
		{
			return "no body";
		}
		FString Slots;
		for (const EEquipmentSlot Kind : { EEquipmentSlot::ES_ARMS, EEquipmentSlot::ES_BACK })
		{
			const AKREquipment* const Shown = Body->GetEquipmentInSlot(Kind);
			Slots += FString::Printf(TEXT("slot %d: %s, "), Body->GetEquipmentSlot(Kind)->GetActiveIndex(),
				Shown && Shown->IsEquipped() ? *Shown->GetClass()->GetName() : TEXT("nothing"));
		}
		TArray<FString> Active;
		for (const AKREquipment* const Tool : Body->GetActiveEquipments())
		{
			Active.Add(GetNameSafe(Tool ? Tool->GetClass() : nullptr));
		}
		Active.Sort();
		return Text(Slots + TEXT("active: ") + FString::Join(Active, TEXT(" ")));
	}

	/** Returns what a machine shows of the work of the tool in a character's hands. */
	static std::string DescribeTool(const AKRCharacterPlayer* Body)
	{
		const AKREquipment* const Tool = Body ? HeldBy(Body) : nullptr;
		if (!Tool || !Tool->IsEquipped())
		{
			return "no tool";
		}
		if (const AKRChainsaw* const Saw = Cast<AKRChainsaw>(Tool))
		{
			return Saw->IsSawEngaged() ? "runs" : "rests";
		}
		const AKRWeapon* const Weapon = Cast<AKRWeapon>(Tool);
		return Weapon ? Text(StaticEnum<EWeaponState>()->GetNameStringByValue(int64(Weapon->GetWeaponState()))) : "no moving parts";
	}

	/** Returns whether the tool in a character's hands does what its button is for. */
	static bool IsAtWork(const AKRCharacterPlayer* Body)
	{
		const AKREquipment* const Tool = HeldBy(Body);
		const AKRChainsaw* const Saw = Cast<AKRChainsaw>(Tool);
		const AKREquipmentZipline* const Trolley = Cast<AKREquipmentZipline>(Tool);
		const AKRWeapon* const Weapon = Cast<AKRWeapon>(Tool);
		return (Saw && Saw->IsSawEngaged()) || (Trolley && Trolley->GetWantToGrab()) || (Weapon && (Weapon->GetIsFiring() || Weapon->GetIsReloading()));
	}

	/** Returns what a machine that runs a character's build gun makes of it. */
	static std::string DescribeGun(const AKRCharacterPlayer* Body)
	{
		const AKRBuildGun* const Gun = Body ? Body->GetBuildGun() : nullptr;
		if (!Gun)
		{
			return "no gun";
		}
		const UEnum* const States = StaticEnum<EBuildGunState>();
		FString State;
		for (int32 Index = 0; Index < int32(EBuildGunState::BGS_MAX); ++Index)
		{
			State += Gun->IsInState(EBuildGunState(Index)) ? States->GetNameStringByValue(Index) : FString();
		}
		const AKRHologram* const Hologram = Gun->GetBuildState()->GetHologram();
		const bool bPaints = Gun->IsInState(EBuildGunState::BGS_PAINT);
		return Text(FString::Printf(TEXT("%s, %s, builds %s, hologram %s, paints %s"), Gun->IsEquipped() ? TEXT("in the hands") : TEXT("away"), *State,
			*GetNameSafe(Gun->GetBuildState()->GetDescriptor()), *GetNameSafe(Hologram ? Hologram->GetClass() : nullptr),
			*GetNameSafe(bPaints ? Gun->GetPaintState()->GetActiveRecipe().Get() : nullptr)));
	}

	/** Returns the holograms of a world that no build gun shows. */
	static std::string FindLeftHolograms(UWorld* World)
	{
		std::string Left;
		for (TActorIterator<AKRHologram> It(World); It; ++It)
		{
			const AKRHologram* Top = *It;
			while (Top->GetParentHologram())
			{
				Top = Top->GetParentHologram();
			}
			const AKRBuildGun* const Gun = Cast<AKRBuildGun>(Top->GetOwner());
			if (!Top->HasAuthority())
			{
				continue; // The server shows it to this client.
			}
			if (!Gun || !Gun->IsInState(EBuildGunState::BGS_BUILD) || Gun->GetBuildState()->GetHologram() != Top)
			{
				Left += " " + Text(It->GetName());
			}
		}
		return Left;
	}

	/** Returns how the machines differ, or nothing. */
	std::string Compare()
	{
		FindBodies();
		std::string Differences;
		if (Players.ContainsByPredicate([](const FPlayer& Player) { return !Player.Own || !Player.OnServer; }))
		{
			return "\n  a player without a body";
		}
		const auto Expect = [&](const std::string& What, const std::string& There, const std::string& OnServer)
		{ Differences += There == OnServer ? "" : "\n  " + What + ": " + There + "\n    and at the server: " + OnServer; };
		for (const FPlayer& Player : Players)
		{
			const FString Name = Player.Client->GetPlayer()->GetPlayerState<APlayerState>()->GetPlayerName();
			for (const FPlayer& Watcher : Players)
			{
				// A player does not see who is far away.
				const AKRCharacterPlayer* const Seen = FindBodyOf(*Watcher.Client, Name);
				Expect(
					Text(Name) + (&Watcher == &Player ? " by himself" : " by another"), DescribeSlots(Seen), DescribeSlots(Seen ? Player.OnServer : nullptr));
				Expect("the tool of " + Text(Name) + (&Watcher == &Player ? " by himself" : " by another"), DescribeTool(Seen),
					DescribeTool(Seen ? Player.OnServer : nullptr));
			}
			Expect("the build gun of " + Text(Name), DescribeGun(Player.Own), DescribeGun(Player.OnServer));
			Expect("holograms left at " + Text(Name), FindLeftHolograms(*Player.Client), "");
		}
		Expect("holograms left at the server", FindLeftHolograms(*Server), "");
		return Differences;
	}

	/** Lets a player press a key or have an accident, and returns what it was. */
	const char* Act(const FPlayer& Player, bool bIsAccident)
	{
		AKRCharacterPlayer& Own = *Player.Own;
		AKRCharacterPlayer& OnServer = *Player.OnServer;
		const auto Key = [&](FKey Which) { return [&, Which] { KeysOf(Player).Tap(Which); }; };
		const auto Recipe = [&](const TCHAR* Name) { return [&, Name] { Own.HotKeyRecipe(LoadContentClass(Name)); }; };
		const std::pair<const char*, std::function<void()>> Keys[] = {
			{ "B", Key(EKeys::B) },
			{ "X", Key(EKeys::X) },
			{ "K", Key(EKeys::K) },
			{ "Q", Key(EKeys::Q) },
			{ "H", Key(EKeys::H) },
			{ "left button", Key(EKeys::LeftMouseButton) },
			{ "right button", Key(EKeys::RightMouseButton) },
			{ "middle button", Key(EKeys::MiddleMouseButton) },
			{ "wall", Recipe(TEXT("Architecture/Recipe_Wall")) },
			{ "mast", Recipe(TEXT("Power/Recipe_Mast")) },
			{ "gloss", [&] { Own.HotKeyPaint(LoadContentClass(TEXT("Customization/Recipe_Finish_Gloss"))); } },
			{ "away", [&] { Own.UnequipBuildGun(); } },
		};
		const std::pair<const char*, std::function<void()>> Accidents[] = {
			{ "falls into the water", [&] { Place(&OnServer, Pool); } },
			{ "is out of the water", [&] { Place(&OnServer, Home + FVector(400, 0, 0)); } },
			{ "is out of sight", [&] { OnServer.GetDrivenVehicle() ? void() : Place(&OnServer, Isle + FVector(0, 0, 300)); } },
			{ "drives", [&] { FindActor<AKRWheeledVehicle>(*Server)->DriverEnter(&OnServer); } },
			{ "gets out", [&] { GetOut(Player); } },
			{ "enters a tube",
				[&] { OnServer.GetKRMovementComponent()->EnterPipeHyperDirect(FindActor<AKRBuildablePipeHyper>(*Server)->GetConnection0(), 1.f); } },
			{ "enters a gate", [&] { EnterGate(OnServer, Exits[0]); } },
			{ "enters a gate that leads into the water", [&] { EnterGate(OnServer, Exits[1]); } },
			{ "holds the left button, for the wire", [&] { KeysOf(Player).Press(EKeys::LeftMouseButton); } },
			{ "loses all recipes", [&] { AKRRecipeManager::Get(Server->Get())->ResetAllRecipes(); } },
			{ "falls over", [&] { OnServer.RagdollCharacter(true); } },
			{ "dies", [&] { OnServer.GetHealthComponent()->Kill(); } },
			{ "is revived", [&] { OnServer.RevivePlayerWithFullHealth(); } },
		};
		const auto& [Name, Do] = bIsAccident ? Accidents[Random.RandHelper(UE_ARRAY_COUNT(Accidents))] : Keys[Random.RandHelper(UE_ARRAY_COUNT(Keys))];
		Do();
		return Name;
	}

	/**
	 * Lets a player go to the gate, if he can walk, and enter it. Whoever entered from afar would come out as far from the exit, and could fall out of the
	 * world.
	 */
	void EnterGate(AKRCharacterPlayer& Body, AKRBuildablePortalSatellite* Exit)
	{
		if (!Body.GetDrivenVehicle() && !Body.IsRagdolled())
		{
			Place(&Body, Gate + FVector(300, 0, 50));
		}
		Body.StartPortal(FindActor<AKRBuildablePortal>(*Server), Exit);
	}

	static void GetOut(const FPlayer& Player)
	{
		if (AKRDriveablePawn* const Vehicle = Player.OnServer->GetDrivenVehicle())
		{
			Vehicle->DriverLeave(false);
		}
	}

	/** Brings a player back to where he can use his keys. */
	void ComeHome(const FPlayer& Player)
	{
		KeysOf(Player).Release(EKeys::LeftMouseButton);
		GetOut(Player);
		Player.OnServer->RevivePlayerWithFullHealth();
		const AKRCharacterPlayer& Body = *Player.OnServer;
		EXPECT_TRUE(AdvanceUntil([&] { return !Body.IsRagdolled() && !Body.GetKRMovementComponent()->IsInHyperPipe() && !Body.IsInPortal(); }, 20, 0.1f));
		MoveTo(Player, Home + FVector(400 + 400 * (&Player - Players.GetData()), 0, 0));
	}

	/** Adds a line to the story of the round, after what the machines have logged until now. */
	void Tell(const std::string& Line)
	{
		for (const FLogLines::FLine& Logged : Log.Get())
		{
			if (Logged.Category == TEXT("LogBuildGun") || Logged.Category == TEXT("LogEquipment"))
			{
				Story += "\n      " + Text(Logged.Text);
			}
		}
		Log.Clear();
		Story += "\n  " + Line;
	}

	/** Lets the players press some keys while the lines are bad. With accidents, they come home afterwards. Returns how the machines differ then. */
	std::string PlayRound(bool bHasAccidents)
	{
		NetSockets::SetLocalConditions({ .Delay = Random.FRandRange(0.f, 0.2f),
			.Jitter = Random.FRandRange(0.f, 0.3f),
			.Loss = Random.FRandRange(0.f, 0.4f),
			.Duplicates = 0.1,
			.Seed = Random.RandRange(1, 1000000) });
		for (int32 Step = Random.RandRange(2, 7); Step > 0; --Step)
		{
			FindBodies();
			const FPlayer& Player = Players[Random.RandHelper(4) == 0 ? 1 : 0];
			if (Player.Own && Player.OnServer)
			{
				const char* const Name = Act(Player, bHasAccidents && Random.RandHelper(3) == 0);
				Tell((&Player == &Players[0] ? "Ada: " : "Ben: ") + std::string(Name));
			}
			Advance(Random.RandHelper(2) == 0 ? 0.0 : Random.FRandRange(0.f, 0.4f));
		}
		Tell("The lines are good.");
		NetSockets::SetLocalConditions({});
		Advance(0.5);
		AdvanceUntil([&] { return Compare().empty(); }, 5);
		if (std::string Differences = Compare(); !bHasAccidents || !Differences.empty())
		{
			return Differences;
		}
		for (const FPlayer& Player : Players)
		{
			ComeHome(Player);
		}
		Tell("They are home.");
		AdvanceUntil([&] { return Compare().empty(); }, 5);
		return Compare();
	}

	/** Opens and closes the build menu with its key, and returns what has not worked. */
	std::string TryBuildKey(const FPlayer& Player)
	{
		Tell("Ada tries B.");
		const AKRBuildGun& Gun = *Player.OnServer->GetBuildGun();
		for (int32 Try = 0; Try < 2 && Gun.IsEquipped(); ++Try)
		{
			Tap(Player, EKeys::B);
		}
		std::string Faults = Gun.IsEquipped() ? "\n  B does not put the gun away." : "";
		Tap(Player, EKeys::B);
		Faults += Gun.IsInState(EBuildGunState::BGS_MENU) ? "" : "\n  B does not open the menu.";
		Tap(Player, EKeys::B);
		return Faults + (Gun.IsEquipped() ? "\n  B does not close the menu." : "") + Compare();
	}

	/** Holds the button of the tool in a player's hands, and returns what has not worked. */
	std::string TryTool(const FPlayer& Player)
	{
		Tell("Ada tries her tool.");
		const AKREquipment* const Tool = HeldBy(Player.OnServer);
		if (!Tool || !Tool->IsEquipped() || Tool->IsA<AKRBuildGun>())
		{
			return "";
		}
		KeysOf(Player).Press(EKeys::LeftMouseButton);
		std::string Faults = AdvanceUntil([&] { return IsAtWork(Player.OnServer); }, 3)
			? ""
			: "\n  The button does not start the tool: " + DescribeTool(Player.OnServer);
		KeysOf(Player).Release(EKeys::LeftMouseButton);
		AdvanceUntil([&] { return !IsAtWork(Player.OnServer) && Compare().empty(); }, 5);
		return Faults + (IsAtWork(Player.OnServer) ? "\n  The tool does not stop." : "") + Compare();
	}

	/** Lets somebody join while a player holds the button of what he has in his hands, and compares with him. */
	std::string CompareWithNewcomer()
	{
		Tell("Cid joins while Ada holds the left button.");
		KeysOf(Players[0]).Press(EKeys::LeftMouseButton);
		Players.Add(Enter(TEXT("Cid"), Home + FVector(1200, 0, 0)));
		AdvanceUntil([&] { return Compare().empty(); }, 5);
		const std::string Differences = Compare();
		CloseWorld(*Players.Pop().Client);
		KeysOf(Players[0]).Release(EKeys::LeftMouseButton);
		Advance(0.5);
		return Differences;
	}

	TArray<FPlayer> Players;
	TArray<AKRBuildablePortalSatellite*> Exits;
	FRandomStream Random;
	FLogLines Log;
	std::string Story;
};

TEST_F(HastyKeys, LeaveTheSameHandsOnAllMachinesAndNoHologram)
{
	// A run can begin at a later round, to play a fault again. It starts with the world of that round.
	constexpr int32 RoundsInAWorld = 40;
	const FRounds Rounds(2 * RoundsInAWorld);
	for (int32 Round = Rounds.First / RoundsInAWorld * RoundsInAWorld; Round < Rounds.End; ++Round)
	{
		if (Round % RoundsInAWorld == 0)
		{
			Open(SeedOf(5) + Round);
		}
		Story = "Round " + std::to_string(Round);
		const bool bHasAccidents = Random.RandHelper(3) == 0;
		std::string Differences = PlayRound(bHasAccidents);
		if (Differences.empty() && Random.RandHelper(4) == 0)
		{
			Differences = TryTool(Players[0]) + TryBuildKey(Players[0]);
		}
		if (Differences.empty() && Random.RandHelper(20) == 0)
		{
			Differences = CompareWithNewcomer();
		}
		Tell("The end.");
		ASSERT_EQ(Differences, "") << Story;
	}
}
