/*
 * Checks how settings and power shards travel from one machine to another, first on a server
 * alone, then between a server and its clients, and for a host. Without clients, a paste is
 * checked at once. With clients, the tests act on the client's copies of the buildings and let
 * time pass with Play, so that calls and answers can arrive before both sides are compared. Each
 * Spring shard raises the highest potential by 0.5 from a base of 1.
 */
#include "Buildables/KRManufacturerClipboard.h"
#include "Engine/GameInstance.h"
#include "EngineUtils.h"
#include "Inventory/KRCrate.h"
#include "MachineFixture.h"
#include "Math/RandomStream.h"
#include "Player/KRPlayerState.h"
#include "SeedOf.h"

#include <limits>

using Clipboard = FMachineFixture;

// A potential above 1 takes as many shards as it needs and no more: 1.6 lies 0.6 above the base,
// which is more than one shard gives, so two go in. If the player has too few, the potential stops
// at what they allow: two shards reach 2 where 2.5 was wanted.
TEST_F(Clipboard, ReachesWhatTheShardsAtHandAllow)
{
	FTestWorld& World = Open();
	UnlockShards(World);
	AKRCharacterPlayer* const Ada = GetBody(World.Join());
	const struct
	{
		// InLastSlot shards lie in the machine beforehand, and Carried ones are with the player.
		// Inside is what the machine holds after the request.
		int32 InLastSlot, Carried;
		// Stone does not overclock, so naming it ends like naming none: the potential is 1 and the
		// machine gives back its Spring.
		UClass* Shard;
		float Wanted, Reached;
		int32 Inside;
	} Cases[] = {
		{ 0, 5, Spring, 2.5f, 2.5f, 3 },
		{ 0, 2, Spring, 2.5f, 2.f, 2 },
		{ 0, 5, Spring, 1.6f, 1.6f, 2 },
		{ 1, 0, Spring, 1.5f, 1.5f, 1 }, // The machine's own shard moves to the first slot.
		{ 1, 1, Spring, 0.5f, 0.5f, 0 },
		{ 1, 1, Stone, 2.f, 1.f, 0 },
		{ 1, 1, nullptr, 2.f, 1.f, 0 },
	};
	for (const auto& Case : Cases)
	{
		SCOPED_TRACE(&Case - Cases);
		AKRBuildableManufacturer* const Roller = SpawnMachine(World, TEXT("Build_Roller"), nullptr);
		if (Case.InLastSlot > 0)
		{
			Roller->GetPotentialInventory()->AddStackToIndex(2, FInventoryStack(1, Spring));
		}
		// All cases share one player, so shards left from the case before would add to Carried.
		Ada->GetInventory()->Empty();
		Add(Ada->GetInventory(), Spring, Case.Carried);

		FKRShardRequests Requests;
		Requests.Add(EPowerShardType::PST_Overclock, { Case.Shard, Case.Wanted });
		Roller->ApplyShardRequests(Ada, Requests);
		EXPECT_FLOAT_EQ(Roller->GetPendingPotential(), Case.Reached);
		EXPECT_EQ(Roller->GetPotentialInventory()->GetNumItems(Spring), Case.Inside);
		// Shards only change places: with one inside, one carried and 0.5 wanted, the player ends
		// with 1 + 1 - 0 = 2.
		EXPECT_EQ(Ada->GetInventory()->GetNumItems(Spring), Case.InLastSlot + Case.Carried - Case.Inside);
	}
}

// Puts single items into random slots and pastes random settings in between. Nothing may be lost
// or doubled, so the items found in the world at the end must equal those that were accepted.
TEST_F(Clipboard, ConservesItemsAndShardsOverRandomPastes)
{
	FTestWorld& World = Open();
	UnlockShards(World);
	AKRPlayerController* const Controller = CastChecked<AKRPlayerController>(World.Join());
	UKRInventoryComponent* const Pockets = GetBody(Controller)->GetInventory();
	Pockets->Resize(3); // Too small for everything, so some pastes drop a crate.
	AKRBuildableManufacturer* const Joiner = SpawnMachine(World, TEXT("Build_Joiner"), nullptr);
	UClass* const Items[] = { Spring, Stone, Ore, Plate, Clay };
	UClass* const Shards[] = { Spring, Stone, nullptr };
	UClass* const Recipes[] = { UnlockMachineRecipe(World, TEXT("Recipe_RolledTinPlate")), UnlockMachineRecipe(World, TEXT("Recipe_GlazedTile")), nullptr };

	FRandomStream Random(SeedOf(7));
	TMap<UClass*, int32> Made;
	for (int32 Round = 0; Round < 300; ++Round)
	{
		UClass* const Item = Items[Random.RandHelper(5)];
		UKRInventoryComponent* const Targets[] = { Pockets, Joiner->GetInputInventory(), Joiner->GetOutputInventory(), Joiner->GetPotentialInventory() };
		UKRInventoryComponent* const Target = Targets[Random.RandHelper(4)];
		if (const int32 Slot = Random.RandHelper(Target->GetSizeLinear()); Target->IsItemAllowed(Item, Slot) && Target->IsIndexEmpty(Slot))
		{
			Made.FindOrAdd(Item) += Target->AddStackToIndex(Slot, FInventoryStack(1, Item));
		}
		if (Random.RandHelper(3) == 0)
		{
			// The ranges reach below zero and above what the shards allow, and the two shard
			// classes may be swapped or null.
			Controller->GetRemoteCallObjectOfClass<UKRManufacturerClipboardRCO>()->Server_PasteSettings(Joiner, GetBody(Controller),
				Recipes[Random.RandHelper(3)], Random.FRandRange(-1.f, 4.f), Random.FRandRange(-1.f, 3.f), Shards[Random.RandHelper(3)],
				Shards[Random.RandHelper(3)]);
		}
		// Checked in each round, since a paste may take shards out and the potential has to come
		// down with them.
		ASSERT_LE(Joiner->GetPendingPotential(), Joiner->GetCurrentMaxPotential());
	}

	int32 NumFound = 0;
	for (UClass* const Item : Items)
	{
		int32 Found = 0;
		// Searches all actors, so that items dropped in a crate count like those in the pockets
		// and the machine.
		for (TActorIterator<AActor> Actor(World); Actor; ++Actor)
		{
			for (const UKRInventoryComponent* Inventory : TInlineComponentArray<UKRInventoryComponent*>(*Actor))
			{
				Found += Inventory->GetNumItems(Item);
			}
		}
		EXPECT_EQ(Found, Made.FindRef(Item));
		NumFound += Found;
	}
	// These two checks keep the test from passing emptily: items must have been in play, and a
	// paste must have overflowed.
	EXPECT_GT(NumFound, 10);
	EXPECT_TRUE(TActorIterator<AKRCrate>(World));
}

// The server must not rely on what a client sends. The first five calls each break one rule and
// must leave the machine as it was. Then the same client pastes properly, through the clipboard
// interface.
TEST_F(Clipboard, PastesFromAClientAndRefusesForgedPastes)
{
	FTestWorld& Server = Open();
	UnlockShards(Server);
	FTestWorld& Client = OpenClient(Server, TEXT("?Name=Ada"));
	AKRCharacterPlayer* const Ada = GetBody(Server->GetFirstPlayerController());
	OpenClient(Server, TEXT("?Name=Ben"));
	for (TActorIterator<AKRCharacterPlayer> Body(Server); Body; ++Body)
	{
		Body->SetActorLocation(Ada->GetActorLocation()); // The two may start too far apart to know of each other.
	}
	Add(Ada->GetInventory(), Spring, 2);
	AKRBuildableManufacturer* const Roller = SpawnMachine(Server, TEXT("Build_Roller"), TEXT("Recipe_RolledTinPlate"), Here);
	// Two ores are fewer than the three that a cycle takes, so they stay in the input until the
	// paste changes the recipe and hands them to Ada.
	Add(Roller->GetInputInventory(), Ore, 2);
	Play(2);

	AKRBuildableManufacturer* const Seen = FindBuildingAt<AKRBuildableManufacturer>(Client, Here);
	AKRCharacterPlayer* const Own = GetBody(Client.GetPlayer());
	AKRCharacterPlayer* Other = nullptr;
	for (TActorIterator<AKRCharacterPlayer> Body(Client); Body; ++Body)
	{
		Other = *Body != Own ? *Body : Other;
	}
	ASSERT_TRUE(Seen);
	ASSERT_TRUE(Other);
	auto* const Calls = CastChecked<AKRPlayerController>(Client.GetPlayer())->GetRemoteCallObjectOfClass<UKRManufacturerClipboardRCO>();
	UClass* const Cans = UnlockMachineRecipe(Server, TEXT("Recipe_TinCan"));

	const FLogLines Log;
	Calls->Server_PasteSettings(Seen, Other, Cans, 1.5f, 1.f, Spring, nullptr);
	Calls->Server_PasteSettings(Seen, Own, UnlockMachineRecipe(Server, TEXT("Recipe_GlazedTile")), 1.5f, 1.f, Spring, nullptr); // Not made in a roller.
	Calls->Server_PasteSettings(Seen, Own, LoadMachineClass(TEXT("Recipe_Yeast")), 1.5f, 1.f, Spring, nullptr); // Not unlocked.
	// NaN compares false with any limit, so a plain range check could let it through. The next
	// call tries an infinite boost.
	Calls->Server_PasteSettings(Seen, Own, Cans, std::numeric_limits<float>::quiet_NaN(), 1.f, Spring, nullptr);
	Calls->Server_PasteSettings(Seen, Own, Cans, 1.5f, std::numeric_limits<float>::infinity(), Spring, nullptr);
	Play(1);
	EXPECT_EQ(Log.Count(TEXT("Refused to paste")), 5);
	EXPECT_EQ(Roller->GetInputInventory()->GetNumItems(Ore), 2);
	EXPECT_TRUE(Roller->GetPotentialInventory()->IsEmpty());

	auto* const Settings = CastChecked<UKRManufacturerClipboardSettings>(IKRFactoryClipboardInterface::Execute_CopySettings(Seen));
	EXPECT_EQ(Settings->mRecipe, Roller->GetCurrentRecipe());
	Play(1);
	Settings->mRecipe = Cans;
	Settings->mTargetPotential = 2.5f;
	Settings->mOverclockingShardDescriptor = Spring;
	EXPECT_TRUE(IKRFactoryClipboardInterface::Execute_PasteSettings(Seen, Settings));
	// Read before another frame has run, so the client works this out itself: Ada's two shards
	// allow 1 + 2 * 0.5 = 2 of the 2.5 wanted.
	EXPECT_EQ(Settings->mReachablePotential, 2.f);
	Play(1);
	EXPECT_EQ(Seen->GetCurrentRecipe().Get(), Cans);
	EXPECT_EQ(Roller->GetPendingPotential(), 2.f);
	EXPECT_EQ(Ada->GetInventory()->GetNumItems(Ore), 2);

	// A recipe that does not fit leaves the machine without one, and the client learns that too.
	Roller->SetRecipe(LoadMachineClass(TEXT("Recipe_GlazedTile")));
	Play(1);
	EXPECT_FALSE(Seen->IsConfigured());
}

// A client does not know the potential of a machine it has not opened. A copy therefore asks the
// server and has nothing to paste until the answer is there. Copies are kept by kind of machine:
// copying a joiner leaves the settings copied from a roller in place.
TEST_F(Clipboard, AClientPastesWhatOnlyTheServerKnowsAndNothingBeforeItsAnswer)
{
	FTestWorld& Server = Open();
	UnlockShards(Server);
	FTestWorld& Client = OpenClient(Server);
	Add(GetBody(Server->GetFirstPlayerController())->GetInventory(), Spring, 8);
	UClass* const Cans = UnlockMachineRecipe(Server, TEXT("Recipe_TinCan"));
	// Two shards allow a potential of up to 2, so the values below are taken as given. Source and
	// target differ in them, which shows whether a paste has worked.
	const auto SpawnFast = [&](const TCHAR* Class, const FVector& Place, UClass* Recipe, float Potential)
	{
		AKRBuildableManufacturer* const Machine = SpawnMachine(Server, Class, nullptr, Place);
		Machine->SetRecipe(Recipe);
		Add(Machine->GetPotentialInventory(), Spring, 2);
		Machine->SetPendingPotential(Potential);
		return Machine;
	};
	AKRBuildableManufacturer* const Roller = SpawnFast(TEXT("Build_Roller"), Before, Cans, 1.5f);
	AKRBuildableManufacturer* const Target = SpawnFast(TEXT("Build_Roller"), Here, nullptr, 1.75f);
	AKRBuildableManufacturer* const Joiner = SpawnFast(TEXT("Build_Joiner"), Behind, nullptr, 1.25f);
	AKRBuildableManufacturer* const OtherJoiner = SpawnFast(TEXT("Build_Joiner"), Behind + Here, nullptr, 1.f);
	Play(2);
	const auto Seen = [&](const FVector& Place) { return FindBuildingAt<AKRBuildableManufacturer>(Client, Place); };
	AKRPlayerState* const Player = Client.GetPlayer()->GetPlayerState<AKRPlayerState>();

	// A quick hand pastes before the answer can be there. That changes nothing.
	Player->CopyFactoryClipboard(Seen(Before));
	Player->PasteFactoryClipboard(Seen(Here));
	Player->CopyFactoryClipboard(Seen(Behind));
	Play(1);
	EXPECT_EQ(Target->GetPendingPotential(), 1.75f);
	EXPECT_EQ(Target->GetCurrentRecipe(), nullptr);

	Player->PasteFactoryClipboard(Seen(Here));
	Player->PasteFactoryClipboard(Seen(Behind + Here));
	Play(1);
	EXPECT_EQ(Target->GetPendingPotential(), 1.5f);
	EXPECT_EQ(Target->GetCurrentRecipe().Get(), Cans);
	EXPECT_EQ(OtherJoiner->GetPendingPotential(), 1.25f);

	// Nobody can tell the values of a machine that is dismantled while the request is on its way. Those that are copied next still get theirs.
	Player->CopyFactoryClipboard(Seen(Behind));
	IKRDismantleInterface::Execute_Dismantle(Joiner);
	// Differs from the 1.5 that was copied earlier, so the 0.5 at the end can only come from the
	// new answer.
	Roller->SetPendingPotential(0.5f);
	Player->CopyFactoryClipboard(Seen(Before));
	Play(1);
	Player->PasteFactoryClipboard(Seen(Behind + Here));
	Player->PasteFactoryClipboard(Seen(Here));
	Play(1);
	EXPECT_EQ(OtherJoiner->GetPendingPotential(), 1.25f);
	EXPECT_EQ(Target->GetPendingPotential(), 0.5f);
}

// A host has the values of its machines at hand, so no frame runs between copy, paste and check. A
// potential of 0.5 needs no shard.
TEST_F(Clipboard, AHostPastesAtOnce)
{
	FTestWorld& Host = Open(TEXT("?listen"), { NM_ListenServer });
	FString Error;
	ASSERT_TRUE(Host.GetGameInstance()->CreateLocalPlayer(0, Error, true));
	const APlayerController* const Controller = Host->GetFirstPlayerController();
	AKRBuildableManufacturer* const Roller = SpawnMachine(Host, TEXT("Build_Roller"), nullptr, Before);
	AKRBuildableManufacturer* const Target = SpawnMachine(Host, TEXT("Build_Roller"), nullptr, Here);
	Roller->SetPendingPotential(0.5f);
	Controller->GetPlayerState<AKRPlayerState>()->CopyFactoryClipboard(Roller);
	Controller->GetPlayerState<AKRPlayerState>()->PasteFactoryClipboard(Target);
	EXPECT_EQ(Target->GetPendingPotential(), 0.5f);
}

// Both clients get the indicator status, but potential, productivity, progress and input reach
// only the one who is registered as interacting. Ben's copy stays at potential 1, progress 0 and
// an empty input.
TEST_F(Clipboard, OnlyThePlayerWhoOpenedAMachineGetsItsReadouts)
{
	FTestWorld& Server = Open();
	UnlockShards(Server);
	FTestWorld& Ada = OpenClient(Server, TEXT("?Name=Ada"));
	AKRCharacterPlayer* const AdaOnServer = GetBody(Server->GetFirstPlayerController());
	FTestWorld& Ben = OpenClient(Server, TEXT("?Name=Ben"));
	AKRBuildableManufacturer* const Roller = SpawnMachine(Server, TEXT("Build_Roller"), TEXT("Recipe_RolledTinPlate"), Here);
	Add(Roller->GetPotentialInventory(), Spring, 1);
	Roller->SetPendingPotential(1.25f);
	Add(Roller->GetInputInventory(), Ore, 30);
	Play(1);
	IKRUseableInterface::Execute_RegisterInteractingPlayer(Roller, AdaOnServer);
	Play(1);

	for (FTestWorld* const Client : { &Ada, &Ben })
	{
		const AKRBuildableManufacturer* const Seen = FindBuildingAt<AKRBuildableManufacturer>(*Client, Here);
		const bool bOpened = Client == &Ada;
		ASSERT_TRUE(Seen);
		EXPECT_EQ(Seen->GetProductionIndicatorStatus(), EProductionStatus::IS_PRODUCING_WITH_CRYSTAL);
		EXPECT_EQ(Seen->GetCurrentPotential(), bOpened ? 1.25f : 1.f);
		EXPECT_EQ(Seen->GetProductivity() > 0.9f, bOpened);
		EXPECT_NEAR(Seen->GetProductionProgress(), bOpened ? Roller->GetProductionProgress() : 0.f, 0.1f);
		// At potential 1.25 a cycle lasts 4 / 1.25 = 3.2 seconds and takes its ore at the end, so
		// after two seconds all 30 are still there.
		EXPECT_EQ(Seen->GetInputInventory()->GetNumItems(Ore), bOpened ? 30 : 0);
	}

	// She comes back to a machine that has run on and stands.
	IKRUseableInterface::Execute_UnregisterInteractingPlayer(Roller, AdaOnServer);
	Play(1);
	Roller->SetIsProductionPaused(true);
	Play(3);
	IKRUseableInterface::Execute_RegisterInteractingPlayer(Roller, AdaOnServer);
	Play(1);
	// The values can match exactly because the machine stands still. Registering again must send
	// what changed while she was away.
	EXPECT_EQ(FindBuildingAt<AKRBuildableManufacturer>(Ada, Here)->GetProductionProgress(), Roller->GetProductionProgress());
}
