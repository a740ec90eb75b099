// The player's own keys: rebinding, the saved list, and the texts that name keys.

#include "InputFixture.h"

#include "Math/RandomStream.h"
#include "Resources/KRItemDescriptor.h"
#include "SeedOf.h"

// Follows a player's own key from the rebinding call to the saved list, the announcement, the
// texts that name it and the action that a tap triggers. JoinAndListen silences the game's
// handlers and puts the listener in their place, and Restart shows what survives in the saved
// settings. The longest test compares all of this with FKeyModel after each random step. Announced
// names and triggered actions land in the same record, so a test that hears both must empty it
// between a rebinding and a tap.
class FRebinding : public FInputFixture
{
public:
	FTestWorld& JoinAndListen()
	{
		FTestWorld& Client = Join();
		Player->mOnInputActionRemapped.AddDynamic(Listener.Get(), &UInputListener::OnRemapped);
		// Both contexts get the same priority, as in the model, so a key that is used in both
		// triggers an action in each.
		Player->SetMappingContextBound(CharacterContext(TEXT("Actions")), true, 0);
		Player->SetMappingContextBound(CharacterContext(TEXT("Interface")), true, 0);

		// Only the listener hears the keys, so that no menu opens.
		Component().ClearActionBindings();
		Player->GetPawn()->DisableInput(Player);
		for (const TCHAR* Name : { TEXT("Use"), TEXT("EmoteWheel"), TEXT("ToggleFlashlight"), TEXT("ToggleCodex"), TEXT("ToggleInventory") })
		{
			// These bindings must come after the clearing above, which would remove them too.
			Component().BindAction(Action(Name), ETriggerEvent::Triggered, Listener.Get(), &UInputListener::OnEvent);
		}
		return Client;
	}

	/** Ends the client, forgets the keys in memory, and starts from the saved settings. */
	FTestWorld& Restart(FTestWorld& Client)
	{
		CloseWorld(Client);
		Advance(1.0);
		// The keys in memory go before the load. Otherwise they could stand in for records that
		// never reached the saved settings.
		UserSettings().RemoveAllPlayerMappedKeys();
		UserSettings().LoadConfig();
		// The world that was passed in is closed by now, so callers must go on with the returned
		// one.
		return JoinAndListen();
	}

	FString Tap(const FKey& Key, const TArray<FKey>& Modifiers = {})
	{
		Keys().Tap(Key, Modifiers);
		return Listener->Calls.Take();
	}

	FString Format(const TCHAR* Text, bool bAbbreviate = false) const
	{
		return UKRInputLibrary::FormatStringWithInputActionNames(Player, FText::FromString(Text), bAbbreviate).ToString();
	}
};

namespace
{
	/** A plain model of five actions in two contexts of equal priority. */
	struct FKeyModel
	{
		struct FAction
		{
			FString Name;
			// The number only tells which actions share a context. Equal keys are rivals within
			// one context but may stand side by side in two.
			int32 Context;
			FKey Key;
			TArray<FKey> Modifiers;

			FString GetMappingName() const { return TEXT("PlayerActions_") + Name; }
		};

		/** Returns the names that must be announced. */
		FString Rebind(int32 Index, const FKey& Key, const TArray<FKey>& Modifiers)
		{
			FString Announced;
			// An invalid key has no rivals, so clearing an action takes nothing from others. This
			// also ends the recursion below after one level.
			for (int32 Rival = 0; Key.IsValid() && Rival < Actions.Num(); ++Rival)
			{
				const FAction& Other = Actions[Rival];
				if (Rival != Index && Other.Context == Actions[Index].Context && Other.Key == Key && Other.Modifiers == Modifiers)
				{
					// The loser is cleared, stored and announced before the winner. Moving
					// EmoteWheel to E at the start takes the key from Use and returns
					// "PlayerActions_Use PlayerActions_EmoteWheel".
					Announced += Rebind(Rival, EKeys::Invalid, {}) + TEXT(" ");
				}
			}
			Actions[Index].Key = Key;
			Actions[Index].Modifiers = Modifiers;
			// A name keeps the place of its first rebinding, because the test compares the order
			// of the saved list too.
			Stored.AddUnique(Actions[Index].GetMappingName());
			return Announced + Actions[Index].GetMappingName();
		}

		/** Returns the actions that a key triggers: those with the longest chord that is held. */
		FString Tap(const FKey& Key, const TArray<FKey>& Held) const
		{
			FCallRecord Triggered;
			int32 Longest = 0;
			for (const FAction& Each : Actions)
			{
				// An action qualifies if all its modifiers are held and its chord is no shorter
				// than the longest so far. Extra held keys do not matter, so plain E still
				// triggers Use while Left Control is down, unless a longer chord on E fits.
				if (Each.Key == Key && !Each.Modifiers.ContainsByPredicate([&](const FKey& Modifier) { return !Held.Contains(Modifier); })
					&& Each.Modifiers.Num() >= Longest)
				{
					// A longer chord throws away what was found before, and an equal one joins it.
					// With Use on E and EmoteWheel on Left Control + E, holding Left Control
					// leaves only "+EmoteWheel". The comparison needs the old value of Longest, so
					// that is updated afterwards.
					Triggered = Each.Modifiers.Num() > Longest ? FCallRecord() : Triggered;
					Longest = Each.Modifiers.Num();
					Triggered.Add(TEXT("+") + Each.Name);
				}
			}
			return Triggered.Take();
		}

		// These keys must equal the defaults of the game, since a new model stands for the state
		// before the first step and after a reset.
		TArray<FAction> Actions = { { TEXT("Use"), 0, EKeys::E }, { TEXT("EmoteWheel"), 0, EKeys::J }, { TEXT("ToggleFlashlight"), 0, EKeys::L },
			{ TEXT("ToggleCodex"), 1, EKeys::F1 }, { TEXT("ToggleInventory"), 1, EKeys::Tab } };
		TArray<FString> Stored;
	};
}

TEST_F(FRebinding, FollowsAPlainModelThroughResetsAndRestarts)
{
	// E and F1 are defaults of Use and ToggleCodex, and with so few keys the random steps collide
	// often. The invalid key removes a binding.
	const TArray<FKey> Primaries = { EKeys::E, EKeys::F1, EKeys::F2, EKeys::Invalid };
	// Each chord contains the one before it, which puts the rule of the longest chord to work.
	const TArray<TArray<FKey>> Chords = { {}, { EKeys::LeftControl }, { EKeys::LeftControl, EKeys::LeftAlt } };
	FRandomStream Random(SeedOf(7));
	FKeyModel Model;
	FTestWorld* Client = &JoinAndListen();
	// The loop stops at the first failing step, because game and model differ from then on and
	// later failures would say nothing new.
	for (int32 Step = 1; Step <= 90 && !HasFailure(); ++Step)
	{
		SCOPED_TRACE(Step);
		// Of the 90 steps, 4 are restarts (20, 40, 60, 80), 6 are resets (13, 26 and so on to 78)
		// and 80 are rebindings. A restart leaves the model alone, so all keys must come back from
		// the saved settings.
		if (Step % 20 == 0)
		{
			Client = &Restart(*Client);
		}
		else if (Step % 13 == 0)
		{
			UKRInputLibrary::ResetAllEnhancedKeyBindings(Player);
			// A reset announces the stored names in their order, so this has to be compared before
			// the model is replaced.
			EXPECT_EQ(Listener->Calls.Take(), FString::Join(Model.Stored, TEXT(" ")));
			Model = FKeyModel();
		}
		else
		{
			const int32 Index = Random.RandHelper(Model.Actions.Num());
			const FKey Key = Primaries[Random.RandHelper(Primaries.Num())];
			const TArray<FKey> Modifiers = Chords[Random.RandHelper(Chords.Num())];
			UKRInputLibrary::RebindEnhancedKeyMapping(Player, *Model.Actions[Index].GetMappingName(), Key, Modifiers);
			EXPECT_EQ(Listener->Calls.Take(), Model.Rebind(Index, Key, Modifiers));
		}

		TArray<FString> Stored;
		for (const FKRCustomInputActionMapping& Mapping : UserSettings().GetPlayerMappedKeys())
		{
			Stored.Add(Mapping.ActionName.ToString());
		}
		EXPECT_EQ(Stored, Model.Stored);
		for (const FKeyModel::FAction& Each : Model.Actions)
		{
			FString Text;
			for (const FKey& Modifier : Each.Modifiers)
			{
				Text += Modifier.GetDisplayName().ToString() + TEXT(" + ");
			}
			// An action on F2 with Left Control, for example, must read "Left Ctrl + F2".
			EXPECT_EQ(Format(*(TEXT("{") + Each.GetMappingName() + TEXT("}"))), Text + Each.Key.GetDisplayName().ToString());
		}
		// The invalid key at the end of Primaries cannot be tapped and is left out. The held chord
		// shifts with the step: step 1 taps E with Left Control, F1 with both modifiers and F2
		// with none, so three steps in a row cover all nine pairs.
		for (int32 Index = 0; Index < 3; ++Index)
		{
			const TArray<FKey>& Held = Chords[(Step + Index) % Chords.Num()];
			EXPECT_EQ(Tap(Primaries[Index], Held), Model.Tap(Primaries[Index], Held));
		}
	}
}

TEST_F(FRebinding, ReplacesADefaultChord)
{
	JoinAndListen();
	// Copy triggers again at the release, so listening to Completed gives a single entry per tap.
	Component().BindAction(Action(TEXT("ClipboardCopy")), ETriggerEvent::Completed, Listener.Get(), &UInputListener::OnEvent);
	UKRInputLibrary::RebindEnhancedKeyMapping(Player, TEXT("PlayerActions_Clipboard_Copy"), EKeys::F2, {});
	// This drops the announcement of the rebinding, which would otherwise show up in the first
	// tap.
	Listener->Calls.Take();
	EXPECT_EQ(Tap(EKeys::C, { EKeys::LeftControl }), TEXT(""));
	EXPECT_EQ(Tap(EKeys::F2), TEXT("-ClipboardCopy"));
}

TEST_F(FRebinding, ToAChordThatEndsInAModifierLeavesThatModifierWorking)
{
	JoinAndListen();
	UKRInputLibrary::RebindEnhancedKeyMapping(Player, TEXT("PlayerActions_Use"), EKeys::LeftShift, { EKeys::LeftControl });
	UKRInputLibrary::RebindEnhancedKeyMapping(Player, TEXT("PlayerActions_EmoteWheel"), EKeys::F2, { EKeys::LeftControl, EKeys::LeftShift });
	Listener->Calls.Take();
	// Left Shift is the main key of Use and a modifier of EmoteWheel at once. Pressing the chord
	// triggers Use when Shift goes down, and Shift must still count as held when F2 follows.
	EXPECT_EQ(Tap(EKeys::F2, { EKeys::LeftControl, EKeys::LeftShift }), TEXT("+Use +EmoteWheel"));
}

TEST_F(FRebinding, ToAChordThatCanNeverBePressedChangesNothing)
{
	JoinAndListen();
	UKRInputLibrary::RebindEnhancedKeyMapping(Player, TEXT("PlayerActions_Use"), EKeys::J, { EKeys::LeftCommand });
	// A refused rebinding must leave no record, and the default key must go on working.
	EXPECT_TRUE(UserSettings().GetPlayerMappedKeys().IsEmpty());
	EXPECT_EQ(Tap(EKeys::E), TEXT("+Use"));
}

TEST_F(FRebinding, BadSavedRecordsHarmNoOtherBinding)
{
	// Four unusable records come before one good one, so the last check of Use also shows that
	// loading goes on past them. The keys J and L must keep their default actions.
	UserSettings().AddPlayerMappedKey({ TEXT("PlayerActions_EmoteWheel"), EKeys::F3, { EKeys::LeftCommand } });
	UserSettings().AddPlayerMappedKey({ TEXT("NoSuchAction"), EKeys::L, {} });
	UserSettings().AddPlayerMappedKey({ TEXT("PlayerActions_ToggleCodex"), FKey(TEXT("NoSuchKey")), {} });
	// The quote and the bracket are characters that the text form of saved structs uses itself.
	UserSettings().AddPlayerMappedKey({ TEXT("PlayerActions_ToggleInventory"), FKey(TEXT("Not a \"key)")), {} });
	UserSettings().AddPlayerMappedKey({ TEXT("PlayerActions_Use"), EKeys::F2, { EKeys::RightShift } });
	UserSettings().SaveSettings();
	// Restart needs a running client to close, and it makes the records pass through the saved
	// settings.
	Restart(Join());
	EXPECT_EQ(Tap(EKeys::F2, { EKeys::RightShift }), TEXT("+Use"));
	EXPECT_EQ(Tap(EKeys::J), TEXT("+EmoteWheel"));
	EXPECT_EQ(Tap(EKeys::L), TEXT("+ToggleFlashlight"));
	EXPECT_EQ(Keys().GetSubsystem().QVT_ChordModifierActions.Num(), 3);
}

TEST_F(FRebinding, InTheMainMenuIsStoredAndAnnouncedButNotApplied)
{
	SetValue(PlayAlone()->GetAuthGameMode(), TEXT("mIsMainMenu"), true);
	// JoinAndListen is not used here because the controller's own photo mode handler must stay
	// bound for the last check.
	Player->mOnInputActionRemapped.AddDynamic(Listener.Get(), &UInputListener::OnRemapped);

	UKRInputLibrary::RebindEnhancedKeyMapping(Player, TEXT("PlayerActions_TogglePhotoMode"), EKeys::F2, {});
	EXPECT_EQ(Listener->Calls.Take(), TEXT("PlayerActions_TogglePhotoMode"));
	EXPECT_EQ(Format(TEXT("{PlayerActions_TogglePhotoMode}")), TEXT("F2"));
	// The text already names F2, but the old key P still works in the running game.
	Keys().Tap(EKeys::P);
	EXPECT_TRUE(Player->GetIsPhotoMode());
}

TEST_F(FRebinding, TellsHardConflictsFromSoftOnes)
{
	Join();
	struct FCase
	{
		const TCHAR* Name;
		FKey Key;
		TArray<FKey> Modifiers;
		// The result is true exactly in those cases that have at least one hard or soft overlap.
		bool bResult;
		int32 NumHard, NumSoft;
	};
	const FCase Cases[] = { { TEXT("PlayerActions_Use"), EKeys::E, {}, true, 0, 1 }, { TEXT("PlayerActions_Use"), EKeys::F2, {}, false, 0, 0 },
		{ TEXT("PlayerActions_Use"), EKeys::J, {}, true, 1, 0 }, { TEXT("PlayerActions_Use"), EKeys::RightMouseButton, {}, true, 1, 4 },
		{ TEXT("PlayerActions_Chat"), EKeys::C, {}, true, 0, 2 }, { TEXT("PlayerActions_Chat"), EKeys::C, { EKeys::LeftControl }, true, 1, 0 },
		{ TEXT("NoSuchAction"), EKeys::E, {}, false, 0, 0 } };
	for (const FCase& Case : Cases)
	{
		TArray<FEnhancedActionKeyMapping> Hard, Soft;
		EXPECT_EQ(UKRInputLibrary::GetOverlappingEnhancedKeyMappings(Player, Case.Name, Case.Key, Case.Modifiers, Hard, Soft), Case.bResult);
		EXPECT_EQ(std::pair(Hard.Num(), Soft.Num()), std::pair(Case.NumHard, Case.NumSoft)) << testing::PrintToString(Case.Key.ToString());
	}

	TArray<UKRInputMappingContext*> Contexts;
	UKRInputLibrary::GetPlayerRebindableMappingContexts(Contexts);
	EXPECT_EQ(Contexts[0], ControllerContext(TEXT("Controller")));
	EXPECT_FALSE(Contexts.Contains(ControllerContext(TEXT("Chords"))));
	// The directions are separate mapping names of one axis action, so a lookup by the name of a
	// direction leads to the whole axis.
	EXPECT_EQ(UKRInputLibrary::FindInputActionByMappingName(Player, TEXT("PlayerMovement_Left")).Get(), Action(TEXT("MoveAxis")));
}

TEST_F(FRebinding, OfADriversKeyHoldsInEveryVehicle)
{
	Join();
	Listen(LoadObject<UInputAction>(nullptr, TEXT("/Game/WheeledVehicles/Input.IA_VehicleLeaveVehicle")));
	// The rebinding happens before a vehicle's context is bound, so each context in the loop must
	// pick up the key when it is bound. Nothing listens for announcements here, so the record is
	// still empty at the first tap.
	UKRInputLibrary::RebindEnhancedKeyMapping(Player, TEXT("Vehicle_LeaveVehicle"), EKeys::F2, {});
	for (const TCHAR* const Vehicle :
		{ TEXT("WheeledVehicles/Input.Context_Driving"), TEXT("Railroad/TrainInput.Context_Train"), TEXT("Travel/SledgeInput.Context_Sledge") })
	{
		UKRInputMappingContext* const Context = LoadObject<UKRInputMappingContext>(nullptr, *(FString(TEXT("/Game/")) + Vehicle));
		Player->SetMappingContextBound(Context, true, 0);
		EXPECT_EQ(Tap(EKeys::F2), TEXT("+VehicleLeaveVehicle -VehicleLeaveVehicle")) << TCHAR_TO_UTF8(Vehicle);
		// Without this the next vehicle could pass through the context of the previous one.
		Player->SetMappingContextBound(Context, false, 0);
	}
}

// The player's own key is saved under the name, and a name leads to one action only.
TEST_F(FRebinding, EachNameBelongsToOneActionWithOneDefaultKey)
{
	TArray<UKRInputMappingContext*> Contexts;
	UKRInputLibrary::GetPlayerRebindableMappingContexts(Contexts);
	TMap<FName, FEnhancedActionKeyMapping> Named;
	for (const UKRInputMappingContext* const Context : Contexts)
	{
		EXPECT_FALSE(Context->mDisplayName.IsEmpty()) << TCHAR_TO_UTF8(*Context->GetName());
		for (const FEnhancedActionKeyMapping& Mapping : Context->GetMappings())
		{
			// The first mapping seen under a name is kept, and later ones are measured against it.
			// The reference is used at once, since the next insertion may move the entries of the
			// map.
			const FEnhancedActionKeyMapping& First = Named.FindOrAdd(Mapping.GetMappingName(), Mapping);
			// Mappings that a player cannot change are never saved under their name, so they may
			// repeat it freely.
			EXPECT_TRUE(!Mapping.IsPlayerMappable() || (First.Action == Mapping.Action && First.Key == Mapping.Key))
				<< TCHAR_TO_UTF8(*Mapping.GetMappingName().ToString());
		}
	}
}

TEST_F(FRebinding, TextsNameTheKeys)
{
	Join();
	// The last two cases are bad input: an unknown name is spelled out in the text, and a stray
	// bracket leaves the whole text as it was, with its valid placeholder unfilled.
	const TCHAR* const Cases[][2] = {
		{ TEXT("Hold {PlayerActions_Use}."), TEXT("Hold E.") },
		{ TEXT("{PlayerMovement_Forward}{PlayerMovement_Back}"), TEXT("WS") },
		{ TEXT("{PlayerActions_Clipboard_Copy}"), TEXT("Left Ctrl + C") },
		{ TEXT("{PlayerActions_Respawn}"), TEXT("Right Mouse Button") },
		{ TEXT("{Unbound}"), TEXT("UNKNOWN KEY(Unbound)") },
		{ TEXT("a } b {PlayerActions_Use}"), TEXT("a } b {PlayerActions_Use}") },
	};
	for (const auto& [Text, Expected] : Cases)
	{
		EXPECT_EQ(Format(Text), Expected);
	}
	// The short form turns "Right Mouse Button" into "Right Click", while a key without a shorter
	// name keeps its full one.
	EXPECT_EQ(Format(TEXT("{PlayerActions_Respawn} {PlayerMovement_Jump}"), true), TEXT("Right Click Space Bar"));

	Player = CastChecked<AKRPlayerController>(Server->Join(TEXT("?Name=Bo")));
	EXPECT_EQ(Format(TEXT("Hold {PlayerActions_Use}.")), TEXT("Hold .")) << "a remote player's keys are not known";
}

TEST_F(FRebinding, ShowsInItemDescriptions)
{
	// A description asks the only game world of the process, so the engine's own empty world must not count as one.
	UWorld* EmptyWorld = GEngine->GetCurrentPlayWorld();
	ASSERT_TRUE(EmptyWorld);
	PlayAlone();
	// The guard gives the world its old type back when the test ends, on each way out.
	const TGuardValue<decltype(EmptyWorld->WorldType)> Hidden(EmptyWorld->WorldType, EWorldType::Inactive);

	UClass* Clay = LoadClass<UKRItemDescriptor>(nullptr, TEXT("/Game/Items/Desc_Clay.Desc_Clay_C"));
	SetValue(ChangeDefaults<UKRItemDescriptor>(Clay), TEXT("mDescription"), FText::FromString(TEXT("Knead it with {PlayerActions_Use}.")));
	EXPECT_EQ(UKRItemDescriptor::GetItemDescription(Clay).ToString(), TEXT("Knead it with E."));
	UKRInputLibrary::RebindEnhancedKeyMapping(Player, TEXT("PlayerActions_Use"), EKeys::MiddleMouseButton, { EKeys::LeftControl });
	// The same class is asked again without a reload, so the key must be looked up at each
	// request. Descriptions use the short key names.
	EXPECT_EQ(UKRItemDescriptor::GetItemDescription(Clay).ToString(), TEXT("Knead it with Left Ctrl + Middle Click."));
}

TEST_F(FRebinding, LegacyMappingsAreFoundByActionAndDevice)
{
	PlayAlone();
	// The two gamepad keys share one action, so the lookup for a gamepad must return the one that
	// was added first.
	for (const FKey& Key : { EKeys::K, EKeys::Gamepad_DPad_Up, EKeys::Gamepad_DPad_Down })
	{
		FInputActionKeyMapping& Mapping = Player->PlayerInput->ActionMappings.AddDefaulted_GetRef();
		Mapping.ActionName = TEXT("Wave");
		Mapping.Key = Key;
	}
	EXPECT_EQ(UKRInputLibrary::GetKeyMappingForAction(Player, TEXT("Wave"), false).Key, EKeys::K);
	EXPECT_EQ(UKRInputLibrary::GetKeyMappingForAction(Player, TEXT("Wave"), true).Key, EKeys::Gamepad_DPad_Up);
	// An unknown action and a missing player both give the invalid key.
	EXPECT_EQ(UKRInputLibrary::GetKeyMappingForAction(Player, TEXT("Bow"), false).Key, EKeys::Invalid);
	EXPECT_EQ(UKRInputLibrary::GetKeyMappingForAction(nullptr, TEXT("Wave"), false).Key, EKeys::Invalid);
}

TEST_F(FRebinding, GlyphsComeFromTheFirstEntryThatMatches)
{
	UKRInputSettings& Settings = *ChangeDefaults<UKRInputSettings>();
	EXPECT_EQ(UKRInputLibrary::GetReferenceKeyTexturePadding(), FMargin());
	// Both entries are for the same key and differ only in their padding, so the 1 below shows
	// that the first one wins.
	for (const float Left : { 1.f, 2.f })
	{
		Settings.mKeyTextureBindings.Add({ EKeys::Gamepad_FaceButton_Bottom, nullptr, nullptr, FMargin(Left, 0.f, 0.f, 0.f) });
	}
	EXPECT_EQ(UKRInputLibrary::GetReferenceKeyTexturePadding().Left, 1.f);

	FKRTagTextureBinding Binding;
	// The entry is made by default, with no tag set, so a bare comparison of tags would find it.
	Settings.mTagTextureBindings.Add(Binding);
	EXPECT_FALSE(Settings.GetTagTextureBinding(FGameplayTag(), Binding)) << "an empty tag matches nothing";
}
