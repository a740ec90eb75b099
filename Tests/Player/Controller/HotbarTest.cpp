/*
 * Tests how shortcuts are bound to hotbar slots, kept, and executed by keys. The first test sends
 * random requests from a client, repeats each on a simple model, and expects server and client to
 * agree with that model even after a rejoin and a restart. The others follow single keys through
 * locks, input gates, widgets and the build gun. Slots count from 0, so the key One belongs to
 * slot 0 and Eight to slot 7.
 */
#include "Blueprints/KRBlueprintShortcut.h"
#include "Builders.h"
#include "ControllerFixture.h"
#include "Factory/KRCustomizationRecipe.h"
#include "HologramFixture.h"
#include "Math/RandomStream.h"
#include "Misc/PackageName.h"
#include "Misc/Paths.h"
#include "Player/KREmote.h"
#include "Progression/KRRecipeManager.h"
#include "SetValue.h"
#include "UI/KRHUD.h"
#include "SeedOf.h"

namespace
{
	/** A description of each slot, page by page. An empty slot is an empty string. */
	using FPages = TArray<TArray<FString>>;

	class Hotbars : public FControllerFixture
	{
	public:
		static FPages PagesOf(const AKRPlayerState& State)
		{
			FPages Pages;
			Pages.SetNum(State.GetNumHotbars());
			for (int32 Page = 0; Page < Pages.Num(); ++Page)
			{
				for (const UKRHotbarShortcut* Shortcut : State.GetHotbarAtIndex(Page)->GetShortcutsInSlots())
				{
					const UKRBlueprintShortcut* Blueprint = Cast<UKRBlueprintShortcut>(Shortcut);
					// A blueprint is described by its bare name and other shortcuts by their own
					// description, which has to match the text that DoSomething builds for the
					// model.
					Pages[Page].Add(Blueprint ? Blueprint->GetBlueprintName() : Shortcut ? Shortcut->DescribeShortcut() : FString());
				}
			}
			return Pages;
		}

		/** Puts a value into the model, or with an empty one clears the slot. */
		void Put(int32 Page, int32 Slot, const FString& Value)
		{
			// Page -1 stands for the active page, as it does in the requests to the controller.
			Page = Page == -1 ? ActivePage : Page;
			// Requests outside the pages or slots are expected to change nothing.
			if (!Model.IsValidIndex(Page) || !Model[Page].IsValidIndex(Slot))
			{
				return;
			}
			// A value occurs at most once on a page, and putting it where it already is removes
			// it. With A in slot 0, putting A into slot 1 empties slot 0, and putting it into slot
			// 1 again leaves both empty. This has to be noted before the loop, which clears the
			// slot itself as well.
			const bool bHeldIt = Model[Page][Slot] == Value;
			for (FString& Each : Model[Page])
			{
				Each = Each == Value ? FString() : Each;
			}
			Model[Page][Slot] = bHeldIt ? FString() : Value;
		}

		// Sends one random request, or a group of bad ones, and applies the expected effect to the
		// model at once, without waiting for the server. The order of the calls therefore has to
		// be the same on both sides.
		void DoSomething(AKRPlayerController& Player)
		{
			// Both ends of the range are included and, like page -2 and the page after the last,
			// they aim outside the hotbars on purpose.
			const int32 Slot = Random.RandRange(-1, 10);
			const int32 Page = Random.RandRange(-2, Model.Num());
			const bool bFirst = Random.RandHelper(2) == 0;
			const auto Describe = [](const TCHAR* Kind, const UClass* Class) { return FString::Printf(TEXT("%s '%s'"), Kind, *Class->GetPathName()); };
			switch (Random.RandHelper(7))
			{
			case 0:
				Player.SetRecipeShortcutOnIndex(bFirst ? Smelter : Joiner, Slot, Page);
				return Put(Page, Slot, Describe(TEXT("Recipe"), bFirst ? Smelter : Joiner));
			case 1:
				Player.SetShortcut(Slot, bFirst ? Swatch : Adobe, nullptr);
				return Put(-1, Slot, Describe(TEXT("CustomizationRecipe"), bFirst ? Swatch : Adobe));
			case 2: Player.SetEmoteShortcutOnIndex(Wave, Slot); return Put(-1, Slot, Describe(TEXT("Emote"), Wave));
			// Both spellings count as the same blueprint, so the model stores one of them.
			// FString's comparison ignores case, and so the check passes whichever one the game
			// has kept.
			case 3: Player.SetBlueprintShortcutOnIndex(bFirst ? TEXT("Kiln row") : TEXT("KILN ROW"), Slot); return Put(-1, Slot, TEXT("Kiln row"));
			case 4: Player.RemoveShortcutAtIndex(Slot, Page); return Put(Page, Slot, FString());
			case 5:
				bFirst ? Player.CycleToNextHotbar() : Player.CycleToPreviousHotbar();
				// Going back adds the number of pages less one, to keep the sum from becoming
				// negative: with three pages, page 0 leads to (0 + 2) % 3 = 2.
				ActivePage = (ActivePage + (bFirst ? 1 : Model.Num() - 1)) % Model.Num();
				return;
			default:
				// Calls the server directly with arguments that it must refuse: no recipe, a class
				// of the wrong kind, an empty and an overlong name, and a page just outside the
				// range. The model is left alone, so a request that got through would show up in
				// the next round.
				Player.Server_SetRecipeShortcutOnIndex(nullptr, Slot, Page);
				Player.Server_SetCustomizationShortcutOnIndex(Smelter, Slot);
				Player.Server_SetEmoteShortcutOnIndex(Smelter, Slot);
				Player.Server_SetBlueprintShortcutOnIndex(FString(), Slot);
				Player.Server_SetBlueprintShortcutOnIndex(FString::ChrN(1000, TEXT('x')), Slot);
				Player.Server_SetHotbarIndex(bFirst ? -1 : Model.Num());
			}
		}

		UClass* Smelter = LoadContentClass(TEXT("Machines/Recipe_Smelter"));
		UClass* Joiner = LoadContentClass(TEXT("Machines/Recipe_Joiner"));
		UClass* Swatch = LoadContentClass(TEXT("Customization/Recipe_Swatch_Slot1"));
		UClass* Adobe = LoadContentClass(TEXT("Customization/Recipe_Material_Adobe"));
		UClass* Wave = LoadContentClass(TEXT("Player/Emote_Wave"));
		FRandomStream Random{ SeedOf(15) };
		FPages Model;
		int32 ActivePage = 0;
	};
}

TEST_F(Hotbars, RandomRequestsOfAClientMatchAModelAcrossARejoinAndARestart)
{
	FTestWorld* Server = &Open();
	for (int32 Session = 0; Session < 3; ++Session)
	{
		FTestWorld& Client = Connect(*Server, TEXT("Ada"));
		if (Session == 0)
		{
			// The model starts from what a new player is given. Later sessions keep it, so their
			// first round checks that the hotbars and the active page were preserved.
			Model = PagesOf(*StateOf(*Server, TEXT("Ada")));
		}
		for (int32 Round = 0; Round < 12; ++Round)
		{
			for (UWorld* World : { Server->Get(), Client.Get() })
			{
				ASSERT_EQ(PagesOf(*StateOf(World, TEXT("Ada"))), Model) << "Session " << Session << ", round " << Round;
				ASSERT_EQ(StateOf(World, TEXT("Ada"))->GetActiveHotbarIndex(), ActivePage);
			}
			for (int32 Step = 0; Step < 10; ++Step)
			{
				DoSomething(PlayerOf(Client));
			}
			// Gives the ten requests time to reach the server and the result time to come back
			// before both sides are compared.
			Advance(1.5);
		}
		Server->Leave(StateOf(*Server, TEXT("Ada"))->GetOwningController());
		CloseWorld(Client);
		// The second session joins the same server again, and the third joins after a restart.
		Server = Session == 1 ? &Restart(*Server) : Server;
	}
}

TEST_F(Hotbars, AKeyIsRefusedUntilItsRecipeIsUnlockedAndThenBuilds)
{
	FTestWorld& Server = Open();
	const FTestBuilder Builder(*this, Server, Connect(Server, TEXT("Ada")), Site - FVector(1500, 0, 0));
	Builder.Give(TEXT("Items/Desc_Clay"), 100);
	// This is the client's hotbar, so the counters below hear of the unlocking only after it has
	// been replicated.
	UKRPlayerHotbar& Hotbar = *PlayerOf(Builder.World).GetActiveHotbar();
	UEventCounter* const SlotUpdates = NewCounter();
	UEventCounter* const ActiveChanges = NewCounter();
	Hotbar.mOnHotbarSlotUpdated.AddDynamic(SlotUpdates, &UEventCounter::OnSlot);
	Hotbar.GetShortcutAtIndex(0)->mOnActiveStatusChanged.AddDynamic(ActiveChanges, &UEventCounter::OnShortcut);

	ASSERT_FALSE(AKRRecipeManager::Get(Server.Get())->IsRecipeAvailable(Smelter));
	Builder.Keys.Tap(EKeys::One);
	Advance(1);
	EXPECT_FALSE(Builder.Gun().IsEquipped());

	AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(Smelter);
	Advance(2);
	EXPECT_EQ(SlotUpdates->Num, 1);

	// With the recipe unlocked, the gate is the one thing that can stop the key here. It is lifted
	// again before the tap that has to work.
	PlayerOf(Builder.World).SetDisabledInputGate({ .mHotbar = true });
	Builder.Keys.Tap(EKeys::One);
	Advance(1);
	EXPECT_FALSE(Builder.Gun().IsEquipped());
	PlayerOf(Builder.World).SetDisabledInputGate({});

	Builder.Keys.Tap(EKeys::One);
	// The click needs a hologram at both ends, so the test waits for the server's as well as the
	// client's.
	ASSERT_TRUE(AdvanceUntil([&] { return Builder.Hologram() && Builder.ServerHologram(); }, 10));
	Builder.LookAt(Site);
	EXPECT_EQ(ActiveChanges->Num, 1);
	EXPECT_FALSE(Hotbar.GetShortcutAtIndex(1)->IsActive(&PlayerOf(Builder.World)));
	Builder.Click();
	Advance(1);
	// The smelter has cost 20 of the 100 clay, which shows that the server really built it.
	EXPECT_EQ(Builder.Count(TEXT("Items/Desc_Clay")), 80);

	// Acknowledging possession puts the gun away on the client at once. The second check, a second
	// later, covers the server's gun and a gun that might come back.
	PlayerOf(Builder.World).AcknowledgePossession(Builder.Character);
	EXPECT_FALSE(Builder.Gun().IsEquipped());
	Advance(1);
	EXPECT_FALSE(Builder.Gun().IsEquipped() || Builder.ServerGun().IsEquipped());
}

TEST_F(Hotbars, AnUnlockedCustomizationPutsTheGunIntoItsPaintState)
{
	// A standalone game has no round trip, so a shortcut can be read straight after it has been
	// set.
	FTestWorld& World = OpenAlone();
	AKRPlayerController& Player = PlayerOf(World);
	Player.SetCustomizationShortcutOnIndex(Swatch, 5);
	const UKRHotbarShortcut& Shortcut = *Player.GetActiveHotbar()->GetShortcutAtIndex(5);
	EXPECT_FALSE(Shortcut.IsValidShortcut(&Player));

	AKRRecipeManager::Get(World.Get())->AddAvailableRecipe(Swatch);
	EXPECT_FALSE(Shortcut.IsActive(&Player));
	Player.ExecuteShortcut(5);
	EXPECT_TRUE(AdvanceUntil([&] { return Shortcut.IsActive(&Player); }, 5));

	// The swatch in slot 5 does not count as a material, but Adobe does.
	EXPECT_FALSE(Player.DoesHotbarContainMaterialCustomization());
	Player.SetCustomizationShortcutOnIndex(Adobe, 6);
	EXPECT_TRUE(Player.DoesHotbarContainMaterialCustomization());
}

TEST_F(Hotbars, AKeyGoesToTheGameUIThenToAnOpenWidgetAndOnlyThenPlaysItsEmote)
{
	FTestWorld& Server = Open();
	const FTestBuilder Builder(*this, Server, Connect(Server, TEXT("Ada")), Site);
	AKRPlayerController& Player = PlayerOf(Builder.World);
	Player.SetEmoteShortcutOnIndex(Wave, 7);
	Advance(2);
	const FString ContentFolder = FPaths::ProjectDir() + TEXT("Tests/Player/Controller/Content/");
	FPackageName::RegisterMountPoint(TEXT("/ControllerTests/"), ContentFolder);
	UKeyTakingGameUI* const GameUI = CreateWidget<UKeyTakingGameUI>(&Player, LoadClass<UUserWidget>(nullptr, TEXT("/ControllerTests/GameUI.GameUI_C")));
	UKeyTakingWidget* const Widget = CreateWidget<UKeyTakingWidget>(&Player, LoadClass<UUserWidget>(nullptr, TEXT("/ControllerTests/Widget.Widget_C")));
	// The mount point is needed only while the two classes are loaded, and is removed so that it
	// does not stay registered for other tests.
	FPackageName::UnRegisterMountPoint(TEXT("/ControllerTests/"), ContentFolder);
	ASSERT_TRUE(GameUI && Widget);
	// Puts the test's own UI in the HUD's place for it, so that keys are offered to it first.
	SetValue<TObjectPtr<UKRGameUI>>(Player.GetHUD<AKRHUD>(), TEXT("mGameUI"), GameUI);
	GameUI->AddInteractWidget(Widget);

	Player.ExecuteShortcut(7);
	// The game UI took the key, so the widget was not even asked. Next the game UI declines and
	// the widget takes it, which still keeps the emote from playing.
	EXPECT_EQ(Widget->NumOffered, 0);
	GameUI->bTakesKeys = false;
	Player.ExecuteShortcut(7);
	EXPECT_EQ(Widget->NumOffered, 1);
	EXPECT_FALSE(Builder.Character->GetCurrentEmote());

	Widget->bTakesKeys = false;
	Builder.Keys.Tap(EKeys::Eight);
	Advance(0.3);
	// With both declining, the emote must start on the client and also on the server's copy of the
	// character.
	for (const AKRCharacterPlayer* Copy : { Builder.Character, Builder.ServerCharacter })
	{
		EXPECT_TRUE(Copy->GetCurrentEmote() && Copy->GetCurrentEmote()->IsA(Wave));
	}
}

TEST_F(Hotbars, TheBuildGunTakesAKeyToBindItsRecipeInPlaceOfWhatTheSlotWouldDo)
{
	FTestWorld& Server = Open();
	const FTestBuilder Builder(*this, Server, Connect(Server, TEXT("Ada")), Site - FVector(1500, 0, 0));
	AKRPlayerController& Player = PlayerOf(Builder.World);
	AKRRecipeManager::Get(Server.Get())->AddAvailableRecipe(Smelter);
	Player.SetEmoteShortcutOnIndex(Wave, 7);
	Advance(2);
	Builder.Choose(TEXT("Machines/Recipe_Smelter"));

	Builder.Keys.Press(EKeys::T);
	// One frame has to pass with T held down, so that the build gun knows of it before Eight
	// arrives.
	Tick();
	Builder.Keys.Tap(EKeys::Eight);
	Advance(1);
	EXPECT_FALSE(Builder.Character->GetCurrentEmote());
	// Slot 7 held the emote until now. The key replaced it with the gun's recipe and did not play
	// it.
	EXPECT_TRUE(Player.GetActiveHotbar()->GetShortcutAtIndex(7)->DescribeShortcut().Contains(Smelter->GetPathName()));
}

TEST_F(Hotbars, AListenerWhoComesLateHearsOnceThatAShortcutWasBound)
{
	FTestWorld& Server = Open();
	AKRPlayerController& Player = PlayerOf(Connect(Server, TEXT("Ada")));
	Player.SetEmoteShortcutOnIndex(Wave, 7);
	Advance(2);

	// The listeners are added two seconds after the binding, so a single broadcast at that time
	// would have been missed. Slot 0 holds a shortcut that the player did not bind, and its
	// listener must hear nothing.
	UEventCounter* const Bound = NewCounter();
	UEventCounter* const BoundSilently = NewCounter();
	Player.GetActiveHotbar()->GetShortcutAtIndex(7)->mOnShortcutBound.AddDynamic(Bound, &UEventCounter::OnShortcut);
	Player.GetActiveHotbar()->GetShortcutAtIndex(0)->mOnShortcutBound.AddDynamic(BoundSilently, &UEventCounter::OnShortcut);
	Advance(2);
	EXPECT_EQ(Bound->Num, 1);
	EXPECT_EQ(BoundSilently->Num, 0);
}

TEST_F(Hotbars, ARecipeIsFoundAmongTheFilledSlotsAndASlotByItsExactKey)
{
	AKRPlayerController& Player = PlayerOf(OpenAlone());
	Player.CycleToPreviousHotbar();
	Player.SetRecipeShortcutOnIndex(Joiner, 8);
	// Empty slots are not counted: Joiner is in slot 8, but it is the second filled slot of this
	// page, which gives index 1.
	EXPECT_EQ(Player.GetRecipeShortcutIndex(Joiner), 1) << "Only the emote is in front of it.";
	EXPECT_EQ(Player.GetRecipeShortcutIndex(Smelter), -1) << "It is on the other page.";

	// The digits One to Nine give 0 to 8 and Zero gives 9. Another key gives -1, and so does a
	// digit with a modifier held, because the whole chord has to match.
	EXPECT_EQ(Player.GetShortcutIndexFromKey(FKeyEvent(EKeys::Three)), 2);
	EXPECT_EQ(Player.GetShortcutIndexFromKey(FKeyEvent(EKeys::Zero)), 9);
	EXPECT_EQ(Player.GetShortcutIndexFromKey(FKeyEvent(EKeys::Q)), -1);
	const FModifierKeysState RightShift(false, true, false, false, false, false, false, false, false);
	EXPECT_EQ(Player.GetShortcutIndexFromKey(FKeyEvent(EKeys::Three, RightShift)), -1);
}
