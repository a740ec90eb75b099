/*
 * Checks the debug menu from building its items to the effects of its commands. Simple tests make
 * a menu in the transient package and inspect its items, windows and recorded calls; the later
 * ones open a world and hang the menu below the game instance, so that it can reach saves, players
 * and inventories. Menus share the settings store of the process, which the fixture therefore
 * tidies after each test.
 */
#include "Buildings.h"
#include "Character/KRCharacterPlayer.h"
#include "Debug/KRCheatManager.h"
#include "Debug/KRDebugFPSGraph.h"
#include "Debug/KRDebugSettings.h"
#include "DebugMenuTypes.h"
#include "Engine/GameInstance.h"
#include "Engine/LocalPlayer.h"
#include "EnhancedInputSubsystems.h"
#include "HAL/IConsoleManager.h"
#include "Inventory/KRInventoryComponent.h"
#include "InputAction.h"
#include "InputTriggers.h"
#include "KRGameMode.h"
#include "LocalPlayer.h"
#include "Misc/FileHelper.h"
#include "Player/KRPlayerController.h"
#include "Progression/KRUnlockSubsystem.h"
#include "Resources/KRTapeData.h"
#include "Save/KRSaveSystem.h"
#include "UObject/Package.h"

namespace
{
	class DebugMenu : public FWorldFixture
	{
	public:
		// The store outlives a test, so a value left here, such as Zoom at 2.5, would be loaded by
		// a menu of a later test.
		virtual ~DebugMenu() override
		{
			for (const TCHAR* Name : { TEXT("Zoom"), TEXT("Grid"), TEXT("Readings") })
			{
				UDebugSettings::Get()->Remove(Name);
			}
		}

		/** Makes a menu as the game's front end would. */
		static URecordingDebugMenu* Make(UObject* Outer = GetTransientPackage())
		{
			// The outer decides what the menu can reach: the transient package has no world, a
			// game instance leads to one.
			URecordingDebugMenu* const Menu = NewObject<URecordingDebugMenu>(Outer);
			Menu->Settings = UDebugSettings::Get();
			return Menu;
		}

		/** Lists the items of a menu as "name:type", separated by blanks. */
		static FString List(const UDebugMenu& Menu, const TCHAR* Name)
		{
			FString Text;
			// The menu must exist already, because the lookup does not add a missing one.
			for (const FDebugMenuItem& Item : Menu.GetMenus()[Name])
			{
				Text += FString::Printf(TEXT("%s:%d "), *Item.Name.ToString(), int32(Item.Type));
			}
			// Each item leaves a blank behind it, and the last one must go for the comparison to
			// hold.
			return Text.TrimEnd();
		}
	};
}

TEST_F(DebugMenu, ItsItemsKeepTheirOrderAndRefuseTheNamesOfTheBuildingFunctions)
{
	UDebugMenu& Menu = *Make();
	const FLogLines Log(TEXT("LogDebugMenu"));
	FName Name;
	// Name is an output. A refused item still yields the name of the menu, so the calls below can
	// go on with it.
	Menu.Item(TEXT("Main"), TEXT("Menu"), Name);
	EXPECT_EQ(Name, FName(TEXT("Main")));
	EXPECT_EQ(List(Menu, TEXT("Main")), TEXT(""));
	EXPECT_TRUE(Log.Contains(TEXT("Invalid Menu Item Name: Menu")));

	// Name goes in as the menu and comes out as the menu again, which is why the following items
	// all land in Main. SubMenu is different: it yields the new menu, so the slider lands in
	// Tools.
	Menu.ToggleItem(Name, TEXT("Fly"), Name, true, false);
	Menu.Separator(Name, Name);
	Menu.Separator(Name, Name);
	Menu.CheckCVar(Name, TEXT("Active"), TEXT("DebugMenuActive"), Name);
	Menu.ComboCVar(Name, TEXT("Missing"), Name, TEXT("NoSuchVariable"), {});
	EXPECT_TRUE(Log.Contains(TEXT("Unable to find console variable NoSuchVariable for menu item Missing")));
	Menu.SubMenu(Name, TEXT("Tools"), Name);
	EXPECT_EQ(Name, FName(TEXT("Tools")));
	Menu.Slider(Name, TEXT("Zoom"), Name, 1.f, 5.f, true, 2.f, false);
	Menu.SubMenu(TEXT("Main"), TEXT("Tools"), Name);
	Menu.SubMenu(TEXT("Tools"), TEXT("Main"), Name);

	// Both separators are kept, the item with the missing variable is absent, and Tools appears
	// twice because it was added twice.
	EXPECT_EQ(List(Menu, TEXT("Main")), TEXT("Fly:2 None:10 None:10 Active:8 Tools:0 Tools:0"));
	EXPECT_EQ(List(Menu, TEXT("Tools")), TEXT("Zoom:5 Main:0"));
	// Adding Tools twice lists it once, and Main does not become a submenu by being linked from
	// Tools.
	EXPECT_EQ(Menu.GetSubMenus(), TArray<FName>{ TEXT("Tools") });
	// Index 3 is Active, after Fly and the two separators.
	EXPECT_EQ(Menu.GetMenus()[TEXT("Main")][3].CVar, IConsoleManager::Get().FindConsoleVariable(TEXT("DebugMenuActive")));

	const struct
	{
		const TCHAR *Choices, *Selected;
	} Combos[] = { { TEXT("Low|Mid|High"), TEXT("Low") }, { TEXT(""), TEXT("") }, { TEXT("|High"), TEXT("") }, { TEXT("A\u25b8B"), TEXT("A") } };
	for (const auto& Combo : Combos)
	{
		// Mid is passed in every round, yet the expected selection is the part before the first
		// separator: Low for "Low|Mid|High". The triangle in the last row ends a choice just as
		// the bar does.
		Menu.ComboBox(TEXT("Combos"), TEXT("Quality"), Name, Combo.Choices, TEXT("Mid"), false);
		EXPECT_EQ(Menu.GetMenus()[TEXT("Combos")].Last().Selected, Combo.Selected);
	}
}

TEST_F(DebugMenu, AWindowKeepsItsValuesWhenItsLinesAreCleared)
{
	UDebugMenu& Menu = *Make();
	FName Name;
	// The window does not exist yet, so the text is dropped and no window is made for it.
	Menu.WindowText(TEXT("Readings"), TEXT("lost"));
	EXPECT_TRUE(Menu.GetWindows().IsEmpty());

	UDebugSettings::Get()->SetBool(TEXT("Readings"), true);
	Menu.ToggleWindow(TEXT("Main"), TEXT("Readings"), Name, true, false);
	// Refers to the entry inside the menu, so it sees later changes. Adding another window in this
	// test could move the entry.
	const FDebugWindow& Window = Menu.GetWindows()[TEXT("Readings")];
	EXPECT_FALSE(Window.bVisible) << "Without the settings, a new window is hidden whatever its default is.";
	// The default is now false but the settings are used, so the stored true wins and shows the
	// existing window.
	Menu.ToggleWindow(TEXT("Main"), TEXT("Readings"), Name, false, true);
	EXPECT_TRUE(Window.bVisible);

	Menu.WindowText(TEXT("Readings"), TEXT("Speed"));
	Menu.WindowKeyValue(TEXT("Readings"), TEXT("Speed"), TEXT("1"));
	// The same key again replaces the value 1 by 2. Key values are not lines, so the count below
	// stays at 1 from WindowText.
	Menu.WindowKeyValue(TEXT("Readings"), TEXT("Speed"), TEXT("2"));
	EXPECT_EQ(Window.Lines.Num(), 1);
	Menu.ClearWindow(TEXT("Readings"));
	EXPECT_EQ(Window.Lines.Num(), 0);
	EXPECT_EQ(Window.KeyValues.FindRef(TEXT("Speed")), TEXT("2"));
}

TEST_F(DebugMenu, StoredValuesReachTheFunctionsOfTheirItems)
{
	URecordingDebugMenu& Menu = *Make();
	// Must be stored before the slider is made, whose own default is 1.
	UDebugSettings::Get()->SetFloat(TEXT("Zoom"), 2.5f);
	FName Name;
	Menu.Slider(TEXT("Main"), TEXT("Zoom"), Name, 1.f, 5.f, false, 1.f, true);
	// Grow adds 200 items to the menus while the items are being called, so the loop over them
	// must survive a moved array. It also asks for the pending command from within, which must not
	// start Grow again.
	Menu.CheckBox(Name, TEXT("Grow"), Name, true, true);
	Menu.CheckBox(Name, TEXT("Grid"), Name, true, true);
	// Same name as the item before, but without the settings, so it adds no second Grid call.
	Menu.CheckBox(Name, TEXT("Grid"), Name, true, false);
	Menu.Slider(Name, TEXT("Steps"), Name, 1.f, 5.f, true, 1.f, true);
	Menu.InitCustomMenuItems();
	// The calls follow the order of the items. Neither Steps, whose function takes an int32, nor
	// the boxes that Grow added leave an entry.
	EXPECT_EQ(Menu.Calls, TEXT("Zoom 2.50;Grow;Grid 1;"));

	Menu.ExecutePendingCommand();
	EXPECT_EQ(Menu.Calls, TEXT("Zoom 2.50;Grow;Grid 1;")) << "A command runs once.";
}

TEST_F(DebugMenu, ConsoleVariablesKeepThePriorityOfWhoeverSetThemLast)
{
	SetConsoleVariable(TEXT("DebugMenuActive"), TEXT("0"));
	const IConsoleVariable& Variable = *IConsoleManager::Get().FindConsoleVariable(TEXT("DebugMenuActive"));
	// The flags hold the priority of the last setter beside the other bits. If SetCVarBool raised
	// it, the engine would ignore later changes of lower priority.
	const EConsoleVariableFlags Before = Variable.GetFlags();
	UDebugMenu::SetCVarBool("DebugMenuActive", true);
	EXPECT_TRUE(UDebugMenu::GetCVarBool("DebugMenuActive"));
	EXPECT_EQ(Variable.GetFlags(), Before);
	// An unknown name is ignored when set and reads as false.
	UDebugMenu::SetCVarBool("NoSuchVariable", true);
	EXPECT_FALSE(UDebugMenu::GetCVarBool("NoSuchVariable"));
}

TEST_F(DebugMenu, TriggersAreNamedByTheirKind)
{
	UInputAction* const Action = NewObject<UInputAction>(GetTransientPackage(), TEXT("IA_Sprint"));
	UInputTriggerChordAction* const Chord = NewObject<UInputTriggerChordAction>();
	Chord->ChordAction = Action;
	// The object name ends in a number to show that only the kind, "Hold", gets into the
	// description.
	UInputTriggerHold* const Hold = NewObject<UInputTriggerHold>(GetTransientPackage(), TEXT("InputTriggerHold_7"));
	const UDebugMenu& Menu = *Make();
	// The null entry is skipped, a chord is named by its action, and a chord without an action
	// gives "None". Each name is followed by a blank.
	EXPECT_EQ(Menu.DescribeTriggers({ Hold, nullptr, Chord, NewObject<UInputTriggerChordAction>() }), TEXT("Hold IA_Sprint None "));
	EXPECT_EQ(Menu.DescribeTriggerStates({ Hold, nullptr, Chord }), TEXT(""));
	// One update with a pressed value adds its 0.25 seconds to the held time, which was zero
	// before and gave no text.
	Hold->UpdateState(nullptr, FInputActionValue(true), 0.25f);
	EXPECT_EQ(Menu.DescribeTriggerStates({ Hold, Chord, Hold }), TEXT("  Triggers: Held:0.25, Held:0.25"));
}

TEST_F(DebugMenu, AGameMigratesToTheTestSessionUnderTheNameOfASaveThatWasRead)
{
	FTestWorld& World = OpenWorld(TEXT("/Game/Maps/Start?sessionName=Quarry"), { NM_Standalone });
	AddLocalPlayer(World);
	UDebugMenu* const Menu = Make(World.GetGameInstance());
	// UDebugMenu::Get finds the menu through this subsystem, so it must be set before anything
	// looks it up by world.
	World.GetGameInstance()->GetSubsystem<UDebugMenuSubsystem>()->DebugMenu = Menu;
	EXPECT_EQ(UDebugMenu::Get(World), Menu);
	EXPECT_EQ(Menu->GetEnhancedInputSubsystem(), World->GetFirstLocalPlayerFromController()->GetSubsystem<UEnhancedInputLocalPlayerSubsystem>());
	// Creating the graph is enough to bind it to the menu's drawing event.
	NewObject<UDebugFPSGraph>(World.Get());
	EXPECT_TRUE(Menu->OnDrawDebug.IsBound());

	UKRSaveSystem& Saves = *UKRSaveSystem::Get(World.Get());
	const AKRGameMode& GameMode = *World->GetAuthGameMode<AKRGameMode>();
	Menu->MigrateToQASession();
	// The session is first saved under its old name, and saving takes several frames, so the test
	// has to wait for the file.
	ASSERT_TRUE(AdvanceUntil([&] { return Saves.SaveGameExistsSync(TEXT("Quarry")); }, 10.0));
	EXPECT_EQ(GameMode.GetSaveSessionName(), TEXT("QA"));

	const FString Broken = UKRSaveSystem::CreateAbsolutePath(World, TEXT("Broken"), false);
	EXPECT_TRUE(FFileHelper::SaveStringToFile(TEXT("This is no save."), *Broken));
	Menu->LoadGameByName(TEXT("Broken"));
	EXPECT_FALSE(Menu->bOpen);
	const FLogLines Log(TEXT("LogDebugMenu"));
	Menu->MigrateToQASession();
	// Gives a save time to reach the disk. Only then does the unchanged text of the broken file
	// prove that nothing was written over it.
	Advance(1.0);
	EXPECT_TRUE(Log.Contains(TEXT("Already a QA game: 'QA'")));
	FString Text;
	FFileHelper::LoadFileToString(Text, *Broken);
	EXPECT_EQ(Text, TEXT("This is no save."));

	// This save can be read, so it becomes the last loaded one, and the next migration saves again
	// instead of stopping at "Already a QA game".
	Menu->LoadGameByName(TEXT("Quarry"));
	EXPECT_TRUE(Log.Contains(TEXT("LastLoadedSaveName 'Quarry'")));
	// Loading replaces the world and its player, so each must be there again before the menu is
	// used.
	ASSERT_TRUE(AdvanceUntil([&] { return World.GetPlayer() && World->HasBegunPlay() && World.GetPlayer()->GetPawn(); }, 30.0));
	Menu->MigrateToQASession();
	EXPECT_TRUE(Log.Contains(TEXT("Re-Saving QA game: 'QA'")));
}

TEST_F(DebugMenu, GivesTheItemsWhoseClassNamesEndAsAsked)
{
	FTestWorld& World = OpenWorld(TEXT("/Game/Maps/Start?sessionName=Quarry"), { NM_Standalone });
	AKRPlayerController* const Player = CastChecked<AKRPlayerController>(AddLocalPlayer(World));
	ASSERT_TRUE(AdvanceUntil([&] { return Cast<AKRCharacterPlayer>(Player->GetPawn()) != nullptr; }, 10.0));
	UClass* const Plate = LoadContentClass(TEXT("Items/Desc_TinPlate"));
	// Looks up the pawn at every call rather than keeping a pointer to it.
	const auto Count = [&] { return CastChecked<AKRCharacterPlayer>(Player->GetPawn())->GetInventory()->GetNumItems(Plate); };
	UDebugMenu& Menu = *Make(World.GetGameInstance());
	Menu.GiveItemsByName(UKRItemDescriptor::StaticClass(), { TEXT("TinPlate") }, 0);
	EXPECT_EQ(Count(), 0) << "The player has no cheats.";

	Player->AddCheats(true);
	// An amount of 0 gives a single item for each match. Both names fit the end of the class name,
	// the second regardless of case, which makes 2.
	Menu.GiveItemsByName(UKRItemDescriptor::StaticClass(), { TEXT("TinPlate"), TEXT("nplate") }, 0);
	EXPECT_EQ(Count(), 2) << "A class is given once for each name that fits.";
	Menu.GiveItemsByName(UKRItemDescriptor::StaticClass(), { TEXT("TinPlate") }, 3);
	// A positive amount counts stacks: with a stack size of 100 the total would be 2 + 3 * 100 =
	// 302.
	EXPECT_EQ(Count(), 2 + 3 * UKRItemDescriptor::GetStackSize(Plate));

	// The base class limits the search, so TinPlate finds nothing among the tapes and the count of
	// plates stays. A tape is unlocked, not put into the inventory.
	Menu.GiveItemsByName(UKRTapeData::StaticClass(), { TEXT("QuayDances"), TEXT("TinPlate") }, -1);
	TArray<TSubclassOf<UKRTapeData>> Tapes;
	AKRUnlockSubsystem::Get(World.Get())->GetUnlockedTapes(Tapes);
	EXPECT_TRUE(Tapes.ContainsByPredicate([](const UClass* Tape) { return Tape->GetName() == TEXT("Tape_QuayDances_C"); }));
	EXPECT_EQ(Count(), 2 + 3 * UKRItemDescriptor::GetStackSize(Plate));
}
