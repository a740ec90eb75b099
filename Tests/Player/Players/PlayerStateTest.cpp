/*
 * Plays through real server and client worlds to check which data of a player state is saved,
 * which clients receive it, and how the server limits what they send. A test opens a server,
 * connects clients, sets values on one side, lets time pass and reads the other side. Several
 * tests then close the clients or restart the server, so that the state is read again after saving
 * and loading. Each world has its own object for the same player, so a state must be looked up in
 * the world it is meant for, and again after a restart.
 */
#include "PlayersFixture.h"

#include "Components/MeshComponent.h"
#include "Equipment/KREquipment.h"
#include "Equipment/KRPortableMiner.h"
#include "Factory/KRFactorySettings.h"
#include "KRConstants.h"
#include "Materials/MaterialInterface.h"
#include "Narrative/KRMessage.h"
#include "Narrative/KRStorySubsystem.h"
#include "Net/NetSocket.h"
#include "Player/KREmote.h"
#include "PlayersTypes.h"
#include "Progression/KRRecipe.h"
#include "Progression/KRRecipeShortcut.h"
#include "SetValue.h"
#include "Settings/KRAdvancedGameSettings.h"
#include "UObject/StrongObjectPtr.h"
#include "SeedOf.h"

#include <algorithm>

// What a player state keeps, and who gets to see it.

namespace
{
	using PlayerState = FPlayersFixture;

	// Which clients get a field. The server has all of them, so Nobody means that the value stays
	// there. Owner is the client of the player himself, and All adds the clients of the other
	// players.
	enum class ESeenBy
	{
		Nobody,
		Owner,
		All,
		// Sent to everybody when a client first receives the state, but not when the value changes
		// later. A client that is already connected keeps its old value until it connects anew.
		AllOnce,
	};

	// One row per saved property. The value must differ from the default, because a client that
	// received nothing would otherwise seem to have the right one.
	struct FSavedField
	{
		const TCHAR* Name;
		ESeenBy SeenBy;
		/** A value other than the default. Null for the fields that hold objects, which the test fills and compares by itself. */
		const TCHAR* Value;
	};

	constexpr const TCHAR* Schematics = TEXT("(/Game/Progression/Shop_MarshTape.Shop_MarshTape_C)");
	constexpr const TCHAR* Materials = TEXT(
		"((Category=/Game/Items/Category_Raw.Category_Raw_C,MaterialDesc=/Game/Customization/Material_Adobe.Material_Adobe_C))");

	// Must name exactly the properties that are marked as saved. The first test fails for a saved
	// property without a row, and also for a row whose property is no longer saved.
	const FSavedField SavedFields[] = {
		{ TEXT("mInventoryToRespawnWith"), ESeenBy::Nobody, TEXT("(mInventoryStacks=((NumItems=3)),mEquipmentPairs=((ES_ARMS,(Stacks=((NumItems=1))))))") },
		{ TEXT("mHotbars"), ESeenBy::Nobody, nullptr },
		{ TEXT("mPlayerHotbars"), ESeenBy::All, nullptr },
		{ TEXT("mCurrentHotbarIndex"), ESeenBy::All, TEXT("1") },
		{ TEXT("mBuildableSubCategoryDefaultMatDesc"), ESeenBy::AllOnce, Materials },
		{ TEXT("mMaterialSubCategoryDefaultMatDesc"), ESeenBy::AllOnce, Materials },
		{ TEXT("mNewRecipes"), ESeenBy::Owner, TEXT("(/Game/Machines/Recipe_Mash.Recipe_Mash_C)") },
		{ TEXT("mPlayerRules"), ESeenBy::All, TEXT("(HasInitialized=True,NoBuildCost=True,GodMode=True)") },
		{ TEXT("mOwnedPawn"), ESeenBy::Nobody, nullptr },
		{ TEXT("mHasReceivedInitialItems"), ESeenBy::Nobody, TEXT("True") },
		{ TEXT("mVisitedAreas"), ESeenBy::All, TEXT("(/Game/Map/Area_Meadow.Area_Meadow_C)") },
		{ TEXT("mCustomColorData"), ESeenBy::All, TEXT("(PrimaryColor=(R=0.5,A=1),PaintFinish=/Game/Customization/Finish_Gloss.Finish_Gloss_C)") },
		{ TEXT("mShoppingListSettings"), ESeenBy::AllOnce, TEXT("(PublicTodoListVisibilty=True,RecipeListVisibilty=False,Size=0)") },
		{ TEXT("mPlayerCustomizationData"), ESeenBy::All, TEXT("(HelmetCustomizationDesc=/Game/Player/Helmet_ReedHat.Helmet_ReedHat_C)") },
		{ TEXT("mClientIdentityInfo"), ESeenBy::Nobody, TEXT("(OfflineId=\"Ada\")") },
		{ TEXT("mPlayedMessages"), ESeenBy::Owner, TEXT("(/PlayerTests/Story.Greeting)") },
		{ TEXT("mRememberedFirstTimeEquipmentClasses"), ESeenBy::AllOnce,
			TEXT("(/Script/SampleContent.Lantern,/Game/Map/Equip_OreWhistle.Equip_OreWhistle_C)") },
		{ TEXT("mNumArmSlots"), ESeenBy::Owner, TEXT("4") },
		{ TEXT("mOnlyShowAffordableRecipes"), ESeenBy::AllOnce, TEXT("True") },
		{ TEXT("mTakeFromInventoryBeforeCentralStorage"), ESeenBy::AllOnce, TEXT("True") },
		{ TEXT("mCentralStorageInventoryWidgetExpanded"), ESeenBy::AllOnce, TEXT("False") },
		{ TEXT("mCollapsedItemCategories"), ESeenBy::AllOnce, TEXT("(/Game/Items/Category_Raw.Category_Raw_C)") },
		{ TEXT("mFilteredOutMapTypes"), ESeenBy::AllOnce, TEXT("(RT_Crate,RT_Crate)") },
		{ TEXT("mFilteredOutCompassTypes"), ESeenBy::AllOnce, TEXT("(RT_Ping)") },
		{ TEXT("mCollapsedMapCategories"), ESeenBy::AllOnce, TEXT("(RT_Train)") },
		{ TEXT("mCollapsedCustomMapCategories"), ESeenBy::AllOnce, TEXT("(\"Caves\")") },
		{ TEXT("mNumObservedInventorySlots"), ESeenBy::AllOnce, TEXT("12") },
		{ TEXT("mFavoriteShopSchematics"), ESeenBy::AllOnce, Schematics },
		{ TEXT("mPrivateTodoList"), ESeenBy::AllOnce, TEXT("Dig") },
		{ TEXT("mShoppingListComponent"), ESeenBy::AllOnce, nullptr },
		{ TEXT("mOpenedWidgetsPersistent"), ESeenBy::AllOnce, TEXT("(/Script/Tessellaris.KRGameUI)") },
		{ TEXT("mPlayerSpecificSchematics"), ESeenBy::Owner, Schematics },
		{ TEXT("mCentralStoragePinnedItems"), ESeenBy::AllOnce, TEXT("(/Game/Items/Desc_Clay.Desc_Clay_C)") },
	};

	// Turns a value into text, so that one string comparison serves for fields of every type.
	FString Export(const AKRPlayerState* State, const FSavedField& Field)
	{
		FString Text;
		PropertyOf(AKRPlayerState::StaticClass(), Field.Name).ExportTextItem_InContainer(Text, State, nullptr, nullptr, 0);
		return Text;
	}

	/** Returns the names of the fields of the table that do not have their expected values. */
	FString FindDifferences(const AKRPlayerState* State, const TMap<FString, FString>& Expected, std::initializer_list<ESeenBy> Arrived)
	{
		FString Names;
		for (const FSavedField& Field : SavedFields)
		{
			const bool bHasArrived = std::find(Arrived.begin(), Arrived.end(), Field.SeenBy) != Arrived.end();
			// Names a field in two cases: it should have arrived but differs, or it should not
			// have arrived and yet is equal. If Bo's client had 4 arm slots for Ada, the values
			// would be equal while Owner is not in his list, so the field would be named. Value is
			// tested first because Expected has no entry for the other rows, and its index
			// operator demands one.
			if (Field.Value && (Export(State, Field) == Expected[Field.Name]) != bHasArrived)
			{
				Names += FString(Field.Name) + TEXT(" ");
			}
		}
		return Names;
	}

	TSubclassOf<UKRRecipe> RecipeAt(const UKRPlayerHotbar* Hotbar, int32 Index)
	{
		// The cast gives null for an empty slot and for a shortcut of another kind alike. A null
		// result therefore means that there is no recipe, not that the slot is free.
		const UKRRecipeShortcut* const Shortcut = Cast<UKRRecipeShortcut>(Hotbar->GetShortcutAtIndex(Index));
		return Shortcut ? Shortcut->GetRecipe().Get() : nullptr;
	}
}

// Sets each row on the server, checks what reaches clients that are already connected, and then
// lets both leave and return twice: first to the same server, then to a restarted one. Expected is
// filled once and holds for all the checks.
TEST_F(PlayerState, EverySavedFieldSurvivesLeavingAndARestartAndReachesOnlyThoseItIsFor)
{
	using enum ESeenBy;
	// The iterator visits inherited properties too, so a saved property of a base class also needs
	// a row.
	for (TFieldIterator<FProperty> It(AKRPlayerState::StaticClass()); It; ++It)
	{
		const bool bIsListed = std::ranges::any_of(SavedFields, [&](const FSavedField& Field) { return It->GetName() == Field.Name; });
		EXPECT_EQ(It->HasAnyPropertyFlags(CPF_SaveGame), bIsListed) << testing::PrintToString(It->GetName());
	}

	FTestWorld* Server = &Open();
	FTestWorld* Ada = &Connect(*Server, TEXT("Ada"));
	FTestWorld* Bo = &Connect(*Server, TEXT("Bo"));
	AKRPlayerState* const First = StateOf(*Server, TEXT("Ada"));
	TMap<FString, FString> Expected;
	for (const FSavedField& Field : SavedFields)
	{
		if (Field.Value)
		{
			// Writes the value straight into the live object on the server. A failed import gives
			// null, and the message then shows the index of the row.
			ASSERT_TRUE(PropertyOf(First->GetClass(), Field.Name).ImportText_InContainer(Field.Value, First, First, 0)) << &Field - SavedFields;
			// Exported again instead of taken from the table, since an export may spell the same
			// value differently.
			Expected.Add(Field.Name, Export(First, Field));
		}
	}
	UClass* const Washery = LoadContentClass(TEXT("Machines/Recipe_Washery"));
	// An emptied slot has to survive as well. Hotbars describes it together with the filled ones,
	// so a slot that loading fills again would show.
	First->GetHotbarAtIndex(0)->RemoveShortcutAtIndex(0);
	First->GetHotbarAtIndex(1)->SetRecipeShortcutAtIndex(4, Washery);
	First->GetHotbarAtIndex(1)->SetBlueprintAtIndex(5, TEXT("Kiln Row"));
	First->GetShoppingListComponent()->Server_SetNumForClassInShoppingList(Washery, 2);
	const FString Hotbars = First->GetHotbarAtIndex(0)->DescribeShortcuts() + First->GetHotbarAtIndex(1)->DescribeShortcuts();
	Advance(2);
	// Both clients were connected before the values were set, so the AllOnce fields must still be
	// missing on each of them.
	EXPECT_EQ(FindDifferences(StateOf(*Ada, TEXT("Ada")), Expected, { Owner, All }), TEXT(""));
	EXPECT_EQ(FindDifferences(StateOf(*Bo, TEXT("Ada")), Expected, { All }), TEXT(""));

	for (const bool bRestarts : { false, true })
	{
		SCOPED_TRACE(bRestarts ? "after a restart" : "after leaving");
		CloseWorld(*Ada);
		CloseWorld(*Bo);
		// The server has to put both states aside before anyone returns, because it is from there
		// that the players get them back.
		ASSERT_TRUE(AdvanceUntil([&] { return ModeOf(*Server).InactivePlayerArray.Num() == 2; }));
		// A restart gives another world, so the old pointer must not be used after it. The states
		// are looked up again below for the same reason.
		Server = bRestarts ? &Restart(*Server) : Server;
		// The end of her respawn would hand the kept items back.
		SetConsoleVariable(TEXT("KRPlayerController.DebugStallPlayerRespawn"), TEXT("1000"));
		Bo = &Connect(*Server, TEXT("Bo"));
		Ada = &Connect(*Server, TEXT("Ada"));

		const AKRPlayerState* const Own = StateOf(*Ada, TEXT("Ada"));
		const AKRPlayerState* const Others = StateOf(*Bo, TEXT("Ada"));
		ASSERT_TRUE(Own && Others && Own->GetHotbarAtIndex(1) && Others->GetHotbarAtIndex(1));
		// The server itself must have kept every field, those for Nobody included.
		EXPECT_EQ(FindDifferences(StateOf(*Server, TEXT("Ada")), Expected, { Nobody, Owner, All, AllOnce }), TEXT(""));
		// The connection is new, so this time the AllOnce fields have come along.
		EXPECT_EQ(FindDifferences(Own, Expected, { Owner, All, AllOnce }), TEXT(""));
		EXPECT_EQ(FindDifferences(Others, Expected, { All, AllOnce }), TEXT(""));
		EXPECT_EQ(Own->GetHotbarAtIndex(0)->DescribeShortcuts() + Own->GetHotbarAtIndex(1)->DescribeShortcuts(), Hotbars);
		// Loading must not make an old shortcut look as if the player had just bound it.
		EXPECT_FALSE(Own->GetHotbarAtIndex(1)->GetShortcutAtIndex(4)->IsShortcutJustBound());
		// Another client gets the hotbar objects, but not the shortcuts in them.
		EXPECT_EQ(Others->GetHotbarAtIndex(1)->GetShortcutAtIndex(4), nullptr);
		EXPECT_EQ(Own->GetShoppingListComponent()->GetClassEntries().Num(), 1);
		EXPECT_EQ(Others->GetOwningController(), nullptr);
	}
}

// Gives joined players ids in the old form and restarts the server, which converts them on
// loading. A player who then joins with the converted id must get the state that was kept under
// the old one.
TEST_F(PlayerState, OldUniqueIdsBecomeAccountIdsWithWhichThePlayerIsRecognised)
{
	const FString Half = TEXT("000102030405060708090A0B0C0D0E0F");
	// 258 is 0x0102, written as eight bytes with the lowest first, hence 02 01 and six zero bytes.
	// Of the 40 digits in the third case the first 32 count. Two ids divided by a bar are joined,
	// with 03 in front instead of 01. The id 0001, which is too short, and the one of an unknown
	// type stay as they are.
	const struct
	{
		const TCHAR* Type;
		FString Id;
		FString Converted;
	} Cases[] = {
		{ TEXT("STEAM"), TEXT("258"), TEXT("Steam:0201000000000000") },
		{ TEXT("EOS"), Half, TEXT("Epic:01") + Half },
		{ TEXT("EOS"), Half.Reverse() + TEXT("12345678"), TEXT("Epic:01") + Half.Reverse() },
		{ TEXT("MCP"), Half + TEXT("|") + Half, TEXT("Epic:03") + Half + Half },
		{ TEXT("EOS"), TEXT("0001"), TEXT("0001") },
		{ TEXT("Other"), TEXT("77"), TEXT("77") },
	};
	FTestWorld& First = Open();
	for (const auto& Case : Cases)
	{
		StateOf(First.Join())->SetUniqueId(FUniqueNetIdRepl(Case.Id, Case.Type));
	}
	// Created after the ids were set, so that it counts what the two restarts log.
	const FLogLines Log;
	FTestWorld& World = Restart(Restart(First));
	// An id that cannot be converted is saved unchanged, so each load reports it again: one player
	// and two restarts make 2.
	EXPECT_EQ(Log.Count(TEXT("unknown V1 unique player id of type Other with value '77'")), 2);
	for (const auto& Case : Cases)
	{
		// Nobody has joined since the restart, so the states are found among the inactive players.
		const auto* State = ModeOf(World).InactivePlayerArray.FindByPredicate(
			[&](const APlayerState* Each) { return Each->GetUniqueId().ToString() == Case.Converted; });
		ASSERT_TRUE(State) << &Case - Cases;
		// The two ids that were not converted are no account ids, so nobody can join with them in
		// this way.
		if (const APlayerState* const Old = *State; Old->GetUniqueId().IsV2())
		{
			FClientIdentityInfo Identity;
			Identity.OfflineId = TEXT("A new machine");
			Identity.AddAccountId(Old->GetUniqueId().GetV2());
			// The offline id is unknown to the server, so the account id alone has to find the
			// player. The comparison is by pointer: he must get the kept state itself, not a new
			// one with the same values.
			EXPECT_EQ(StateOf(World.Join(TEXT("?ClientIdentity=") + Identity.ToHexString())), Old);
		}
	}
}

// Fills the old array of hotbars by hand, then loads it under settings with fewer and later with
// more hotbars and slots than before.
TEST_F(PlayerState, LoadingFitsTheHotbarsToTheSettingsAndConvertsOldOnes)
{
	UClass* const Washery = LoadContentClass(TEXT("Machines/Recipe_Washery"));
	FTestWorld* World = &Open();
	AKRPlayerState* const First = StateOf(World->Join(TEXT("?Name=Ada")));
	UKRRecipeShortcut* const Old = NewObject<UKRRecipeShortcut>(First);
	Old->SetRecipe(Washery, true);
	// An empty hotbar, one with a gap in front of its shortcut, and a third that holds the same
	// shortcut once more. When the settings allow two hotbars, there is no room for the third.
	SetValue(First, TEXT("mHotbars"), TArray<FHotbar>{ {}, { { nullptr, Old } }, { { Old } } });

	UKRFactorySettings* const Settings = ChangeDefaults<UKRFactorySettings>(UKRFactorySettings::Get()->GetClass());
	// The second pass starts from what the first one loaded, so it checks growth after a cut.
	for (const int32 Num : { 2, 4 })
	{
		Settings->mNumHotbars = Num;
		Settings->mNumSlotsPerHotbar = Num;
		World = &Restart(*World);
		const AKRPlayerState* const Loaded = FindActor<AKRPlayerState>(*World);
		ASSERT_EQ(Loaded->GetNumHotbars(), Num);
		EXPECT_EQ(Loaded->GetHotbarAtIndex(0)->GetNumShortcuts(), Num);
		// With 2 slots, index 2 lies past the end and must read as empty. With 4 it is a slot that
		// has just been added.
		EXPECT_TRUE(RecipeAt(Loaded->GetHotbarAtIndex(0), 1) && !RecipeAt(Loaded->GetHotbarAtIndex(0), 2));
		// The gap is kept, so the recipe remains in slot 1 and does not move up to slot 0.
		EXPECT_EQ(RecipeAt(Loaded->GetHotbarAtIndex(1), 1), Washery);
		// For 2 this is the gap in the second hotbar, for 4 the first slot of a hotbar that did
		// not exist before.
		EXPECT_EQ(Loaded->GetHotbarAtIndex(Num - 1)->GetShortcutAtIndex(0), nullptr);
	}
}

// Makes two hotbars share one shortcut object, as no ordinary binding would, and checks that after
// loading it belongs to one of them again.
TEST_F(PlayerState, ADamagedSaveMayPutAShortcutIntoTheSlotOfAnotherHotbar)
{
	UClass* const Washery = LoadContentClass(TEXT("Machines/Recipe_Washery"));
	FTestWorld& Server = Open();
	const AKRPlayerState* const First = StateOf(Server.Join(TEXT("?Name=Ada")));
	First->GetHotbarAtIndex(1)->SetRecipeShortcutAtIndex(2, Washery);
	// Writes to the array directly, so that hotbar 0 points to the very object that hotbar 1 holds
	// instead of getting a shortcut of its own.
	auto& Damaged = ValueOf<TArray<TObjectPtr<UKRHotbarShortcut>>>(First->GetHotbarAtIndex(0), TEXT("mShortcuts"));
	Damaged[3] = First->GetHotbarAtIndex(1)->GetShortcutAtIndex(2);

	FTestWorld& Ada = Connect(Restart(Server), TEXT("Ada"));
	const AKRPlayerState* const Seen = StateOf(Ada.GetPlayer());
	// The slot that borrowed the shortcut is cleared, and the hotbar in which it was bound keeps
	// it.
	EXPECT_EQ(Seen->GetHotbarAtIndex(0)->GetShortcutAtIndex(3), nullptr);
	EXPECT_EQ(RecipeAt(Seen->GetHotbarAtIndex(1), 2), Washery);
}

// Makes a series of changes on the server's hotbar and one from the wrong client, then reads the
// result and the reported events on the owner's client.
TEST_F(PlayerState, AValueIsBoundOncePerHotbarAndOnlyItsOwnerChangesIt)
{
	UClass* const Washery = LoadContentClass(TEXT("Machines/Recipe_Washery"));
	UClass* const Granary = LoadContentClass(TEXT("Machines/Recipe_Granary"));
	FTestWorld& Server = Open();
	FTestWorld& Ada = Connect(Server, TEXT("Ada"));
	FTestWorld& Bo = Connect(Server, TEXT("Bo"));
	UKRPlayerHotbar* const Hotbar = StateOf(Server, TEXT("Ada"))->GetHotbarAtIndex(1);
	UKRPlayerHotbar* const Seen = StateOf(Ada.GetPlayer())->GetHotbarAtIndex(1);
	// A dynamic delegate holds its object weakly, so this pointer is what keeps the listener from
	// being collected while time passes.
	const TStrongObjectPtr<USlotListener> Unbound(NewObject<USlotListener>());
	Seen->mOnHotbarSlotUnbound.AddDynamic(Unbound.Get(), &USlotListener::OnSlot);

	Hotbar->SetRecipeShortcutAtIndex(0, Washery);
	Hotbar->SetRecipeShortcutAtIndex(2, Washery); // Moves it silently.
	Hotbar->SetEmoteAtIndex(3, LoadContentClass(TEXT("Player/Emote_Wave")));
	// Replaces the emote. The slot is filled the whole time, so it must not be reported as
	// unbound.
	Hotbar->SetRecipeShortcutAtIndex(3, Granary);
	Hotbar->SetBlueprintAtIndex(5, TEXT("Kiln Row"));
	Hotbar->SetBlueprintAtIndex(5, TEXT("KILN ROW")); // Unbinds it.
	// Must have no effect. If it moved Granary in the way Washery was moved, slot 3 would be empty
	// below.
	Hotbar->SetRecipeShortcutAtIndex(10, Granary);
	// Bo's client asks for a change to Ada's hotbar. The server has to ignore it, or slot 2 would
	// hold Granary.
	StateOf(Bo.GetPlayer())->Server_UpdateRecipeShortcut(StateOf(Bo, TEXT("Ada"))->GetHotbarAtIndex(1), 2, Granary);
	Advance(2);
	TArray<UKRHotbarShortcut*> Shortcuts;
	Seen->GetAllShortcuts(Shortcuts);
	EXPECT_EQ(Shortcuts.Num(), 2);
	EXPECT_EQ(RecipeAt(Seen, 2), Washery);
	EXPECT_EQ(RecipeAt(Seen, 3), Granary);
	// Just the blueprint that was set a second time counts as unbound, in spite of the different
	// case of its name. Neither the move out of slot 0 nor the replacement in slot 3 is reported.
	EXPECT_EQ(Unbound->Slots, TArray<int32>{ 5 });

	// A default material swaps the recipes of the buildings that it covers.
	UClass* const Adobe = LoadContentClass(TEXT("Customization/Material_Adobe"));
	UClass* const Variant = LoadContentClass(TEXT("Buildables/Recipe_Pillar"));
	UClass* const Category = LoadContentClass(TEXT("Items/Category_Raw"));
	// Leads from the washery to the recipe of another building. Granary is not added to the map,
	// so slot 3 has to stay as it is.
	ChangeDefaults<UKRFactoryCustomizationDescriptor_Material>(Adobe)->mBuildableMap.Add(LoadContentClass(TEXT("Machines/Build_Washery")), Variant);
	StateOf(Ada.GetPlayer())->SetSavedMatDescForMaterialCategory(Category, Adobe, true);
	Advance(2);
	EXPECT_EQ(RecipeAt(Seen, 2), Variant);
	EXPECT_EQ(RecipeAt(Seen, 3), Granary);
	EXPECT_EQ(StateOf(Server, TEXT("Ada"))->GetSavedMatDescForMaterialCategory(Category), Adobe);
}

// Lets two clients switch rules faster than the connection can carry them, and checks that the
// server, the clients and the characters all end with what each player chose last.
TEST_F(PlayerState, RulesThatTwoClientsSwitchQuicklyOnASlowLineSettleOnTheirLastChoice)
{
	FTestWorld& Server = Open();
	// Set before the clients connect, since they take the session's rules over when they join.
	Server->GetSubsystem<UKRAdvancedGameSettings>()->ForceSetOptionValue(KRPlayerRules::GodMode, FVariant(true), nullptr);
	FTestWorld* const Clients[] = { &Connect(Server, TEXT("Ada")), &Connect(Server, TEXT("Bo")) };
	EXPECT_TRUE(Clients[0]->Get()->GetSubsystem<UKRAdvancedGameSettings>()->GetBoolOptionValue(KRPlayerRules::GodMode))
		<< "a new player takes the session's rules";
	// A choice now travels for 0.3 s, while the same client makes its next one after 0.2 s. News
	// of an older choice can thus arrive when a newer one has already been made.
	NetSockets::SetLocalConditions({ .Delay = 0.3 });

	// Chosen and OnServer list the rules in this same order, so index 1 is flight in each of them.
	const TCHAR* const Keys[] = { KRPlayerRules::NoBuildCost, KRPlayerRules::FlightMode, KRPlayerRules::GodMode };
	// The third rule begins as true because the session has switched it on for both players.
	bool Chosen[2][3] = { { false, false, true }, { false, false, true } };
	FRandomStream Random(SeedOf(3));
	for (int32 Step = 0; Step < 60; ++Step)
	{
		const int32 Rule = Random.RandHelper(3);
		UKRAdvancedGameSettings* const Settings = Clients[Step % 2]->Get()->GetSubsystem<UKRAdvancedGameSettings>();
		// Takes the opposite of what the client shows right now, so that each step is a real
		// change even if a late message has just altered the value.
		Chosen[Step % 2][Rule] = !Settings->GetBoolOptionValue(Keys[Rule]);
		Settings->SetBoolOptionValue(Keys[Rule], Chosen[Step % 2][Rule]);
		Settings->ApplyChanges();
		Advance(0.1);
	}
	Advance(3);
	// Looks at 60 frames in a row, because sides that keep overruling each other could happen to
	// agree in a single one.
	for (int32 Frame = 0; Frame < 60; ++Frame, Tick())
	{
		for (int32 Client = 0; Client < 2; ++Client)
		{
			const AKRPlayerState* const State = StateOf(Server, Client ? TEXT("Bo") : TEXT("Ada"));
			const bool OnServer[] = { State->GetPlayerRules().NoBuildCost, State->GetPlayerRules().FlightMode, State->GetPlayerRules().GodMode };
			// The character must act by the rule too. A correct value in the state is not enough.
			ASSERT_EQ(State->GetPawn<AKRCharacterPlayer>()->IsFlyingToggleable(), Chosen[Client][1]);
			for (int32 Rule = 0; Rule < 3; ++Rule)
			{
				ASSERT_EQ(OnServer[Rule], Chosen[Client][Rule]);
				ASSERT_EQ(Clients[Client]->Get()->GetSubsystem<UKRAdvancedGameSettings>()->GetBoolOptionValue(Keys[Rule]), Chosen[Client][Rule]);
			}
		}
	}
}

// First sends ordinary preferences from a client, then calls the server functions with values out
// of range and far too large. The second half must leave the earlier choices alone and stop at the
// limits.
TEST_F(PlayerState, PreferencesReachTheServerAndHostileOnesChangeNothing)
{
	FTestWorld& Server = Open();
	AKRPlayerState* const Own = StateOf(Connect(Server, TEXT("Ada")).GetPlayer());
	const AKRPlayerState* const Bo = StateOf(Connect(Server, TEXT("Bo")).GetPlayer());
	const AKRPlayerState* const Kept = StateOf(Server, TEXT("Ada"));
	EXPECT_EQ(Kept->GetCreatureHostility(), EPlayerHostilityMode::PHM_Default) << "the client sends its user setting when it joins";

	Own->SetMapFilter(ERepresentationType::RT_Crate, false);
	Own->SetMapFilter(ERepresentationType::RT_Ping, false);
	Own->SetMapFilter(ERepresentationType::RT_Crate, false);
	// The crate type was filtered out twice. Letting it in once must undo both, so that just
	// RT_Ping is left.
	Own->SetMapFilter(ERepresentationType::RT_Crate, true);
	Own->SetCustomMapCategoryCollapsed(TEXT("Caves"), true);
	// Names of categories ignore case, so this takes away the entry that "Caves" made.
	Own->SetCustomMapCategoryCollapsed(TEXT("CAVES"), false);
	Own->SetPublicTodoList(TEXT("More tin"));
	Own->SetKeepInventory(EPlayerKeepInventoryMode::Keep_Everything);
	Advance(1);
	EXPECT_EQ(Kept->GetFilteredOutMapTypes(), TArray<ERepresentationType>{ ERepresentationType::RT_Ping });
	EXPECT_TRUE(Kept->GetCollapsedCustomMapCategories().IsEmpty());
	// Read through Bo's own state on his client: the public list is one for all players.
	EXPECT_EQ(Bo->GetPublicTodoList(), TEXT("More tin"));
	// The new mode is known to the server, as the check further down shows, but the getter on the
	// client does not reflect it.
	EXPECT_EQ(Own->GetKeepInventoryMode(), EPlayerKeepInventoryMode::Keep_Equipment);

	// A server function that is called on the server's own object runs at once, so no time has to
	// pass before the checks.
	AKRPlayerState* const Attacked = StateOf(Server, TEXT("Ada"));
	// Casts produce values that the setters must turn away. The mode therefore stays at what the
	// client sent before.
	Attacked->Server_SetKeepInventory(EPlayerKeepInventoryMode(3));
	Attacked->Server_SetCreatureHostility(EPlayerHostilityMode(3));
	Attacked->Server_SetMapFilter(ERepresentationType(200), false);
	Attacked->Server_SetMapCategoryCollapsed(ERepresentationType(200), true);
	// The compass gets the same type each time and keeps the duplicates, while the category names
	// all differ. Both lists must stop at MaxPreferenceEntries, which has to be at most 1000 for
	// this to work.
	for (int32 Index = 0; Index < 1000; ++Index)
	{
		Attacked->Server_SetCompassFilter(ERepresentationType::RT_Hub, false);
		Attacked->Server_SetCustomMapCategoryCollapsed(FString::FromInt(Index), true);
	}
	// Too long a text is cut, not refused, so the lengths below equal the limit exactly.
	const FString Endless = FString::ChrN(1000000, TEXT('x'));
	Attacked->Server_SetPrivateTodoList(Endless);
	Attacked->Server_SetPublicTodoList(Endless);
	FPlayerCustomizationData Look;
	Look.EquipmentCustomizationDesc.SetNum(100000);
	Attacked->Server_SetPlayerCustomizationData(Look);
	EXPECT_EQ(Kept->GetPrivateTodoList().Len(), AKRPlayerState::MaxTodoListLength);
	EXPECT_EQ(Kept->GetPublicTodoList().Len(), AKRPlayerState::MaxTodoListLength);
	EXPECT_TRUE(Kept->GetPlayerCustomizationData().EquipmentCustomizationDesc.IsEmpty());
	EXPECT_EQ(Kept->GetKeepInventoryMode(), EPlayerKeepInventoryMode::Keep_Everything);
	EXPECT_EQ(Kept->GetCreatureHostility(), EPlayerHostilityMode::PHM_Default);
	// The one entry is the RT_Ping from above, so the type 200 went into neither list.
	EXPECT_EQ(Kept->GetFilteredOutMapTypes().Num() + Kept->GetCollapsedMapCategories().Num(), 1);
	EXPECT_EQ(Kept->GetFilteredOutCompassTypes().Num(), AKRPlayerState::MaxPreferenceEntries);
	EXPECT_EQ(Kept->GetCollapsedCustomMapCategories().Num(), AKRPlayerState::MaxPreferenceEntries);
}

// Fills the list of played messages before anyone joins, then checks which of them a new player
// counts as already heard.
TEST_F(PlayerState, ALateJoinerHasHeardOnlyTheImportantMessages)
{
	FTestWorld& World = Open();
	UKRMessage* const Important = NewObject<UKRMessage>();
	UKRMessage* const Private = NewObject<UKRMessage>();
	Private->mMessageSharing = EMessageSharing::EMS_NeverShare;
	// The null entry must be passed over without harm, and the private message must not be handed
	// on.
	AKRStorySubsystem::Get(World.Get())->mAllPlayedMessages = { nullptr, Private, Important };
	const AKRPlayerState* const State = StateOf(World.Join());
	EXPECT_TRUE(State->HasMessageBeenPlayed(Important));
	EXPECT_FALSE(State->HasMessageBeenPlayed(Private));
}

// Copies from several objects and then pastes into fresh ones. Since each target starts at 0, the
// number it ends with tells whose settings it got, if any.
TEST_F(PlayerState, TheClipboardPastesTheLastCopyOfTheSameMappingClassAgainAndAgain)
{
	AKRPlayerState* const State = StateOf(Open().Join());
	const auto MakeDial = [](int32 Value, UClass* MappingClass = nullptr, bool bCanUse = true)
	{
		UDial* const Dial = NewObject<UDial>();
		Dial->Value = Value;
		Dial->MappingClass = MappingClass;
		Dial->bCanUse = bCanUse;
		return Dial;
	};
	const auto Paste = [State](UDial* Dial)
	{
		State->PasteFactoryClipboard(Dial);
		return Dial->Value;
	};
	State->CopyFactoryClipboard(MakeDial(1));
	// Naming its own class counts the same as naming none, so this copy replaces the one with 1.
	State->CopyFactoryClipboard(MakeDial(2, UDial::StaticClass()));
	// Neither this dial, which may not use the clipboard, nor the player state after it may
	// displace the 2.
	State->CopyFactoryClipboard(MakeDial(3, nullptr, false));
	State->CopyFactoryClipboard(State);
	// The copied dials may vanish here, but the clipboard must keep its settings from being
	// collected.
	CollectGarbage(RF_NoFlags);

	EXPECT_EQ(Paste(MakeDial(0)), 2);
	// Pasting raises the value in the settings it is given from 2 to 3. The second paste still
	// gives 2 only if the state hands out a fresh duplicate each time.
	EXPECT_EQ(Paste(MakeDial(0)), 2);
	// Nothing was copied for this mapping class, so the dial keeps its 0.
	EXPECT_EQ(Paste(MakeDial(0, AActor::StaticClass())), 0);
	EXPECT_EQ(Paste(MakeDial(0, nullptr, false)), 0);
}

// Places a miner that belongs to a client's player, changes colours and skins on that client, and
// checks the mesh on the server and on the client.
TEST_F(PlayerState, AMinerWearsTheColoursAndTheSkinThatItsOwnerChooses)
{
	FTestWorld& Server = Open();
	FTestWorld& Client = Connect(Server, TEXT("Ada"));
	AKRPlayerState* const Own = StateOf(Client.GetPlayer());
	const FVector Location = Server->GetFirstPlayerController()->GetPawn()->GetActorLocation() + FVector(500, 0, 0);
	Server->SpawnActor<AKRPortableMiner>(LoadContentClass(TEXT("Extraction/Miner_HandDrill")), FTransform(Location))
		->SetOwningPlayerState(StateOf(Server, TEXT("Ada")));
	Advance(1);

	FPlayerCustomizationData Look;
	// Six different numbers, so that a swapped channel or colour would show. The mesh data holds
	// them in this order, without the alpha values.
	Look.PrimaryColor = FLinearColor(1, 2, 3);
	Look.SecondaryColor = FLinearColor(4, 5, 6);
	Own->SetPlayerCustomizationData(Look);
	UClass* const Lantern = FindObject<UClass>(nullptr, TEXT("/Script/SampleContent.Lantern"));
	UClass* const Brass = LoadContentClass(TEXT("Player/Skin_BrassLantern"));
	// The last pass has Change 299, which is odd, and so sets null. That has to take the entry out
	// instead of leaving an empty one, however often it is repeated.
	for (int32 Change = 0; Change < 300; ++Change)
	{
		Own->SetPlayerEquipmentCustomizationData(Lantern, Change % 2 == 0 ? Brass : nullptr);
	}
	EXPECT_TRUE(Own->GetPlayerCustomizationData().EquipmentCustomizationDesc.IsEmpty());
	Own->SetPlayerEquipmentCustomizationData(Lantern, Brass);
	// The same choice again must not add a second entry for the lantern.
	Own->SetPlayerEquipmentCustomizationData(Lantern, Brass);
	// Comes without an equipment class, yet becomes an entry of its own, the second of the two
	// counted below, and is the skin that the miner wears.
	Own->SetPlayerEquipmentCustomizationData(nullptr, LoadContentClass(TEXT("Player/Skin_VerdigrisDrill")));
	Advance(1);

	EXPECT_EQ(StateOf(Server, TEXT("Ada"))->GetPlayerCustomizationData().EquipmentCustomizationDesc.Num(), 2);
	EXPECT_EQ(StateOf(Server, TEXT("Ada"))->GetCurrentSkinDescForEquipment(Lantern), Brass);
	for (UWorld* const World : { Server.Get(), Client.Get() })
	{
		const UMeshComponent* const Mesh = FindActor<AKRPortableMiner>(World)->FindComponentByClass<UMeshComponent>();
		EXPECT_EQ(Mesh->CustomPrimitiveData, (TArray<float>{ 1, 2, 3, 4, 5, 6 }));
		EXPECT_EQ(GetNameSafe(Mesh->GetMaterial(0)), TEXT("Mat_Verdigris"));
	}
}

// Lets the owner of a miner leave and return twice while the miner stays in the world, and checks
// the link between them on each side.
TEST_F(PlayerState, AMinerStillBelongsToItsOwnerWhenHeReturns)
{
	FTestWorld& Server = Open(TEXT("?startloc=Meadow"));
	FTestWorld* Ada = &Connect(Server, TEXT("Ada"));
	FTestWorld& Bo = Connect(Server, TEXT("Bo"));
	const FVector Location = StateOf(Server, TEXT("Ada"))->GetPawn()->GetActorLocation() + FVector(500, 0, 0);
	Server->SpawnActor<AKRPortableMiner>(LoadContentClass(TEXT("Extraction/Miner_HandDrill")), FTransform(Location))
		->SetOwningPlayerState(StateOf(Server, TEXT("Ada")));
	for (int32 Round = 0; Round < 2; ++Round)
	{
		CloseWorld(*Ada);
		Advance(2);
		Ada = &Connect(Server, TEXT("Ada"));
		// Bo stays connected and so follows the leaving and returning, while the returning client
		// receives everything anew. Each world must link its own miner to its own state object.
		for (UWorld* const World : { Server.Get(), Ada->Get(), Bo.Get() })
		{
			ASSERT_TRUE(StateOf(World, TEXT("Ada")) && FindActor<AKRPortableMiner>(World)) << World->GetNetMode();
			EXPECT_EQ(FindActor<AKRPortableMiner>(World)->GetOwningPlayerState(), StateOf(World, TEXT("Ada"))) << "round " << Round;
		}
	}
}
