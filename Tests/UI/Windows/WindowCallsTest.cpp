/*
 * Sends the calls of a client's windows to the server and checks what they changed and what was
 * refused. A test puts something at the site, begins a use on it, sends calls and lets time pass
 * before it looks, because a call has to arrive and its result has to come back. Objects from the
 * spawn functions belong to the server's world, while those from Use, FindActor and BagOf belong
 * to the client's. A refusal gives no answer here; it shows only in a state that has not changed.
 */
#include "Buildables/KRBuildableCircuitSwitch.h"
#include "Inventory/KRInventoryComponentEquipment.h"
#include "Inventory/KRItemPickup_Spawnable.h"
#include "Inventory/KRWorkBench.h"
#include "Machines.h"
#include "Player/KRPlayerController.h"
#include "PowerGrid.h"
#include "WindowFixture.h"

#include <limits>

namespace
{
	const FVector Site = FWindowFixture::Site;
	const FVector BesideSite = Site + FVector(0, 700, 0);
	constexpr const TCHAR* TinOre = TEXT("Items/Desc_TinOre");
	constexpr const TCHAR* TinPlate = TEXT("Items/Desc_TinPlate");

	// This is the client's copy, since the calls are sent with objects of the client's world. The
	// server's copy is reached through ServerCharacter.
	UKRInventoryComponent* BagOf(const FTestBuilder& Player) { return Player.Character->GetInventory(); }
}

class WindowCalls : public FWindowFixture
{
public:
	// Ada is the sender whoever owns the inventories, so tests can also try moves that she may not
	// make. Without a destination index, the slot is left to the receiving side.
	void Move(UKRInventoryComponent* Source, int32 SourceIndex, UKRInventoryComponent* Destination, int32 DestinationIndex = INDEX_NONE)
	{
		CallsOf(Ada).Server_MoveStack(Source, SourceIndex, Destination, DestinationIndex);
		Advance(0.2);
	}
};

TEST_F(WindowCalls, APlayerSetsUpAMachineFeedsItAndTakesItsProduct)
{
	AKRBuildableManufacturer* const Roller = SpawnMachine(Server, TEXT("Build_Roller"), nullptr, Site);
	UClass* const Plates = UnlockMachineRecipe(Server, TEXT("Recipe_RolledTinPlate"));
	UnlockShards(Server);
	Ada.Give(TinOre, 7);

	AKRBuildableManufacturer* const Seen = Use<AKRBuildableManufacturer>(Ada);
	EXPECT_EQ(Calls.GetUsedActor(), Seen);
	Calls.Server_ChooseRecipe(Plates);
	Calls.Server_SetClockSpeed(0.5f);
	Move(BagOf(Ada), 0, Seen->GetInputInventory());
	Calls.Server_ChooseRecipe(Plates); // Choosing it again does not empty the machine.
	Advance(10.0);
	EXPECT_EQ(Seen->GetCurrentPotential(), 0.5f);
	EXPECT_EQ(Seen->GetOutputInventory()->GetNumItems(nullptr), 2);

	Move(Seen->GetOutputInventory(), 0, BagOf(Ada), 3);
	EXPECT_EQ(BagOf(Ada)->GetStackFromIndex(3).NumItems, 2);
	Calls.Server_ChooseRecipe(nullptr);
	Advance(0.2);
	EXPECT_FALSE(Roller->GetCurrentRecipe());
	// Three of the seven ore went into the two plates. The other four are back in her bag once the
	// recipe is cleared.
	EXPECT_EQ(Ada.Count(TinOre), 4);
}

TEST_F(WindowCalls, AMachineIgnoresWhatItsWindowDoesNotOffer)
{
	AKRBuildableManufacturer* const Roller = SpawnMachine(Server, TEXT("Build_Roller"), TEXT("Recipe_RolledTinPlate"), Site);
	Use(Ada);
	Calls.Server_ChooseRecipe(LoadMachineClass(TEXT("Recipe_TinCan")));
	Calls.Server_ChooseRecipe(UnlockMachineRecipe(Server, TEXT("Recipe_Smelter")));
	Calls.Server_SetClockSpeed(0.5f);
	// The calls above must arrive before the shards are unlocked, or the clock speed of 0.5 would
	// be a permitted one.
	Advance(0.2);
	UnlockShards(Server);
	// Comparisons of NaN with a limit are false, so a plain test for too small or too large would
	// not catch it.
	Calls.Server_SetClockSpeed(std::numeric_limits<float>::quiet_NaN());
	Calls.Server_SetClockSpeed(2.5f);
	Calls.Server_EndUse();
	// Both calls work during a use, as the first test shows, so only the ended use can be the
	// reason for refusing them here.
	Calls.Server_ChooseRecipe(nullptr);
	Calls.Server_SetClockSpeed(0.5f);
	Advance(0.2);
	EXPECT_EQ(Roller->GetCurrentRecipe(), LoadMachineClass(TEXT("Recipe_RolledTinPlate")));
	EXPECT_EQ(Roller->GetPendingPotential(), 1.f);
}

TEST_F(WindowCalls, AStackMovesOnlyBetweenThePlayersOwnInventoriesAndThoseOfWhatHeUses)
{
	UClass* const Ore = LoadContentClass(TinOre);
	UKRInventoryComponent* const Near = SpawnStorage(Server, Site, Ore, 10)->GetStorageInventory();
	UKRInventoryComponent* const Far = SpawnStorage(Server, BesideSite, Ore, 20)->GetStorageInventory();
	Near->AddStackToIndex_Unsafe(1, FInventoryStack(1000, LoadContentClass(TEXT("Items/Desc_Water"))));
	const FTestBuilder Ben = AddPlayer(TEXT("?Name=Ben"), FVector(-280, -300, 0));
	Ben.Give(TinOre, 30);
	Ada.Give(TEXT("Items/Desc_Lantern"), 1);
	// This one ore gives the forbidden move below something to give away, and later draws the ten
	// from the storage into its slot: 1 + 10 = 11.
	Ada.ServerCharacter->GetInventory()->AddStackToIndex(2, FInventoryStack(1, Ore));

	UKRInventoryComponent* const SeenNear = Use<AKRBuildableStorage>(Ada)->GetStorageInventory();
	Move(FindBuildingAt<AKRBuildableStorage>(Ada.World, BesideSite)->GetStorageInventory(), 0, BagOf(Ada));
	// Tries both directions with each other character in her world. Had one worked, Ben would hold
	// fewer or more than 30.
	for (TActorIterator<AKRCharacterPlayer> It(Ada.World); It; ++It)
	{
		if (*It != Ada.Character)
		{
			Move(It->GetInventory(), 0, BagOf(Ada));
			Move(BagOf(Ada), 2, It->GetInventory());
		}
	}
	Move(SeenNear, 1, SeenNear, 2);
	EXPECT_EQ(Far->GetNumItems(Ore), 20);
	EXPECT_EQ(Ben.Count(TinOre), 30);
	EXPECT_TRUE(Near->IsSomethingOnIndex(1)) << "A fluid cannot be moved by hand.";

	Move(SeenNear, 0, BagOf(Ada));
	EXPECT_EQ(BagOf(Ada)->GetStackFromIndex(2).NumItems, 11) << "A stack of the same class is filled before an empty slot.";

	Calls.Server_EndUse();
	Move(BagOf(Ada), 2, SeenNear);
	EXPECT_EQ(Ada.Count(TinOre), 11);
	// Moves between her own inventories need no used building, so this one works after the end of
	// the use.
	Move(BagOf(Ada), 0, Ada.Character->GetEquipmentSlot(EEquipmentSlot::ES_ARMS), 0);
	EXPECT_TRUE(Ada.ServerCharacter->GetEquipmentInSlot(EEquipmentSlot::ES_ARMS));
}

TEST_F(WindowCalls, APlayerEmptiesACrate)
{
	AKRCrate* Crate = nullptr;
	AKRItemPickup_Spawnable::SpawnInventoryCrate(Server, { { 5, LoadContentClass(TinOre) } }, Site + FVector(-130, 0, 50), {}, Crate);
	Advance(2.0);
	Ada.LookAt(Crate->GetComponentsBoundingBox().GetCenter());
	AKRCrate* const Seen = FindActor<AKRCrate>(Ada.World);
	Calls.Server_BeginUse(Seen);
	// Sent without a pause after the begin, so it relies on the calls arriving in order.
	Move(Seen->GetInventory(), 0, BagOf(Ada));
	Advance(0.5);
	EXPECT_EQ(Ada.Count(TinOre), 5);
	// No end was sent. Taking the last stack has ended the use.
	EXPECT_FALSE(Calls.GetUsedActor());
}

TEST_F(WindowCalls, AUseBeginsOnlyOnTheBestUsableActorAndEndsWhenThePlayerIsGone)
{
	const AKRBuildable* const Granary = SpawnStorage(Server, Site);
	const AKRBuildable* const Other = SpawnStorage(Server, BesideSite);
	Use(Ada);
	Calls.Server_BeginUse(FindBuildingAt(Ada.World, BesideSite));
	Advance(0.5);
	// The refused request has also ended her use of the granary, so the guests below find nobody
	// there.
	EXPECT_FALSE(Calls.GetUsedActor());
	EXPECT_TRUE(Other->GetInteractingPlayers().IsEmpty());

	const TFunction<void(const FTestBuilder&)> Departures[] = {
		[](const FTestBuilder& Player) { CallsOf(Player).Server_EndUse(); },
		[](const FTestBuilder& Player) { FWalkerFixture::Place(Player.ServerCharacter, Site + FVector(3000, 0, 0)); },
		[](const FTestBuilder& Player) { CastChecked<AKRPlayerController>(Player.World.GetPlayer())->Suicide(); },
		[this](const FTestBuilder& Player) { CloseWorld(Player.World); },
	};
	for (int32 Index = 0; const auto& Depart : Departures)
	{
		SCOPED_TRACE(++Index);
		// Index is already raised, so the guests stand at 100, 190, 280 and 370 degrees around the
		// site, 310 from its centre.
		const FTestBuilder Player = AddPlayer(*FString::Printf(TEXT("?Name=Guest%d"), Index), FRotator(0, Index * 90 + 10, 0).Vector() * 310);
		Use(Player);
		ASSERT_EQ(Granary->GetInteractingPlayers().Num(), 1);
		Depart(Player);
		Advance(1.0);
		EXPECT_TRUE(Granary->GetInteractingPlayers().IsEmpty());
		// Guests who still have a character are put far away, 500 apart, to leave the place free
		// for the next one.
		if (IsValid(Player.ServerCharacter))
		{
			FWalkerFixture::Place(Player.ServerCharacter, Site + FVector(3000, Index * 500, 0));
		}
	}
}

TEST_F(WindowCalls, CraftingTakesItsTimeAndABenchServesOnePlayer)
{
	SpawnBuilding(Server, TEXT("Inventory/Build_HandBench"), Site);
	const FTestBuilder Ben = AddPlayer(TEXT("?Name=Ben"), FVector(250, 0, 0));
	UClass* const Hammered = LoadContentClass(TEXT("Inventory/Recipe_HammeredPlate"));
	Ada.Give(TinOre, 10);
	Use(Ada);
	Use(Ben);
	EXPECT_FALSE(CallsOf(Ben).GetUsedActor());

	Calls.Server_Craft(UnlockMachineRecipe(Server, TEXT("Recipe_RolledTinPlate")), 1);
	Advance(10.0, 0.1f);
	EXPECT_EQ(Ada.Count(TinPlate), 0) << "That recipe is not made at a bench.";

	AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(Hammered);
	Calls.Server_Craft(Hammered, 2);
	// One crafting time, counted from the sending of the call, must not yet yield a plate.
	Advance(UKRRecipe::GetManualManufacturingDuration(Hammered));
	EXPECT_EQ(Ada.Count(TinPlate), 0);
	Advance(20.0, 0.1f);
	EXPECT_EQ(Ada.Count(TinPlate), 4);

	// Four ore are left after two rounds of three. One more round makes two plates and leaves one
	// ore, which ends the order long before its number is reached.
	Calls.Server_Craft(Hammered, MAX_int32);
	Advance(20.0, 0.1f);
	EXPECT_EQ(Ada.Count(TinPlate), 6);
	EXPECT_EQ(Ada.Count(TinOre), 1);

	Calls.Server_EndUse();
	const AActor* const Bench = Use(Ben);
	EXPECT_EQ(CallsOf(Ben).GetUsedActor(), Bench);
}

TEST_F(WindowCalls, APlayerFlipsASwitchAndResetsTheFuseBehindIt)
{
	AKRBuildableCircuitSwitch* const Switch = SpawnBuilding<AKRBuildableCircuitSwitch>(Server, TEXT("Power/Build_KnifeSwitch"), Site);
	const AActor* const Source = SpawnPowerSource(Server, BesideSite, 10.f);
	Wire(GetSocket(Source), GetSocket(Switch, 0));
	Wire(GetSocket(SpawnPowerLoad(Server, BesideSite + FVector(500, 0, 0), 20.f)), GetSocket(Switch, 1));
	// Looks the circuit up anew each time, because flipping the switch joins and parts circuits.
	const auto IsFuseTriggered = [&] { return GetSocket(Source)->GetPowerCircuit()->IsFuseTriggered(); };
	Calls.Server_SetSwitchOn(true);
	Use(Ada);
	EXPECT_FALSE(Switch->IsSwitchOn());

	Calls.Server_SetSwitchOn(true);
	Advance(1.0);
	// Takes the load of 20 off the source of 10, so that the fuse can stay whole after the reset.
	Calls.Server_SetSwitchOn(false);
	Calls.Server_EndUse();
	Calls.Server_ResetFuse();
	Use(Ada);
	EXPECT_TRUE(IsFuseTriggered());
	Calls.Server_ResetFuse();
	Advance(1.0);
	EXPECT_FALSE(IsFuseTriggered());
}
