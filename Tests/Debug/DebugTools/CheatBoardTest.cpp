/*
 * Plays the cheat board from the keyboard of a client and checks both what the widgets show and
 * which cheats were run. The fixture joins Ada, grants her cheats on the server and empties the
 * board's memory before and after each test. The usual path is a search, Enter to go to the match,
 * Enter to start it, then one window for each parameter; after the last value the cheat is called
 * and the list returns. Test cheats append each call to one string, so its order and content tell
 * what the board passed on.
 */
#include "CheatBoardFixture.h"
#include "Engine/Engine.h"

namespace
{
	using CheatBoard = FCheatBoardFixture;
}

TEST_F(CheatBoard, AClientFindsACheatByAMisspeltNameAndIsOfferedTheSameAnswersAfterARestart)
{
	Toggle();
	ASSERT_TRUE(Board());
	// Two letters are swapped. This Enter only selects the match; the next one opens the first
	// parameter.
	Enter(TEXT("giev item stacks"));
	EXPECT_EQ(ReadSelected(), TEXT("Give Item Stacks"));
	EXPECT_EQ(ReadList(), TEXT("#Player\n#Items\nGive Item Stacks|(resource, numberOfStacks)\n"));

	Press(EKeys::Enter);
	EXPECT_EQ(ReadTitle(), TEXT("GiveItemStacks: resource"));
	Enter(TEXT("tin plate"));
	EXPECT_EQ(ReadSelected(), TEXT("Tin Plate"));
	Press(EKeys::Enter);
	EXPECT_EQ(ReadTitle(), TEXT("GiveItemStacks: numberOfStacks"));
	// The number box starts with 1, and typing replaces it.
	EXPECT_EQ(ReadBox(), TEXT("1"));
	Enter(TEXT("2"));
	const int32 NumGiven = Ada.Count(TEXT("Items/Desc_TinPlate"));
	EXPECT_EQ(NumGiven, 2 * UKRItemDescriptor::GetStackSize(LoadContentClass(TEXT("Items/Desc_TinPlate"))));
	EXPECT_EQ(ReadTitle(), TEXT("Cheat Board"));

	Toggle();
	EXPECT_FALSE(Board());
	// Clears the memory and reads it back from the configuration, so the answers offered below can
	// only come from what was saved.
	Restart();
	Toggle();
	EXPECT_EQ(ReadBox(), TEXT("giev item stacks"));
	EXPECT_EQ(ReadSelected(), TEXT("Give Item Stacks"));
	// From here on nothing is typed: Enter alone accepts each remembered answer, and the same two
	// stacks are given again.
	Press(EKeys::Enter);
	EXPECT_EQ(ReadBox(), TEXT("tin plate"));
	EXPECT_EQ(ReadSelected(), TEXT("Tin Plate"));
	Press(EKeys::Enter);
	EXPECT_EQ(ReadBox(), TEXT("2"));
	Press(EKeys::Enter);
	EXPECT_EQ(Ada.Count(TEXT("Items/Desc_TinPlate")), 2 * NumGiven);
}

TEST_F(CheatBoard, ListsTheMarkedFunctionsInTheirCategories)
{
	AddTestCheats();
	Toggle();
	// Capitals show that the search ignores case. Rows with # are categories, and toggles show
	// their state where other cheats show their parameters.
	Type(TEXT("JIG"));
	EXPECT_EQ(ReadList(),
		TEXT("#Tests\n"
			 "#House\n"
			 "Jig Fan|Off\n"
			 "Jig Lamp|Off\n"
			 "Jig Take Tool|(Tool)\n"
			 "#Uncategorized\n"
			 "Jig Inherited|()\n"
			 "Jig Speed|(bOn, Level)\n"
			 "Jig Take Actor|(Actor)\n"
			 "Jig Take Other Tool|(Tool)\n"
			 "Jig Take Place|(Number, Place)\n"
			 "Jig Take Texts|(Line, Name, Label)\n"
			 "Jig Take Ticket|(Ticket, Number)\n"
			 "Jig Take Values|(bFlag, Pace, Side, Small, Large, Ratio)\n"
			 "Jig Tool Filter|()\n"
			 "Jig Speed Get|()\n"));

	Search(TEXT("dump factory"));
	EXPECT_EQ(ReadList(), TEXT("#Utilities\nDump Factory Stats To Log|()\n")) << "Console commands stand beside the cheats.";
}

TEST_F(CheatBoard, AsksForEachValueInAWindowThatSuitsIt)
{
	UTestCheats& Cheats = *AddTestCheats();
	Begin(TEXT("jig take values"));
	EXPECT_EQ(ReadTitle(), TEXT("JigTakeValues: bFlag"));
	EXPECT_EQ(ReadList(), TEXT("True\nFalse\n"));
	// One Enter is enough here and takes True, the first 1 in the call checked below.
	Press(EKeys::Enter);
	EXPECT_EQ(ReadTitle(), TEXT("JigTakeValues: Pace"));
	EXPECT_EQ(Tree()->GetNumItemsBeingObserved(), 3) << "The engine adds a last entry.";
	Enter(TEXT("fast"));
	Press(EKeys::Enter);
	EXPECT_EQ(ReadTitle(), TEXT("JigTakeValues: Side"));
	Enter(TEXT("right"));
	Press(EKeys::Enter);
	Enter(TEXT("7"));
	// Too large for 32 bits, so the value must pass through the board as a 64-bit number.
	Enter(TEXT("5000000000"));

	// Only Enter takes a value.
	Type(TEXT("2.5"));
	// Taking the focus away commits a text box in Slate. The board must not treat that as an
	// answer, so the window still asks for Ratio.
	FSlateApplication::Get().SetKeyboardFocus(Board());
	Advance(0.1);
	EXPECT_EQ(ReadTitle(), TEXT("JigTakeValues: Ratio"));
	EXPECT_EQ(Cheats.Calls, TEXT(""));
	FSlateApplication::Get().SetKeyboardFocus(FilterBox());
	Enter(TEXT("2.25"));
	// The True, two enum entries with value 1, then the three numbers. Ratio is 2.25, so the 2.5
	// typed earlier was replaced and not used.
	EXPECT_EQ(Cheats.Calls, TEXT("TakeValues 1 1 1 7 5000000000 2.25;"));

	// The calls pile up in one string and are emptied so that the next check stands alone.
	Cheats.Calls.Empty();
	Begin(TEXT("jig take texts"));
	EXPECT_EQ(FilterBox()->GetHintText().ToString(), TEXT("Line"));
	Enter(TEXT("a b"));
	Enter(TEXT("c d"));
	Enter(TEXT("e f"));
	// The second value loses its blank, "c d" arriving as "cd", while the first and third keep
	// theirs.
	EXPECT_EQ(Cheats.Calls, TEXT("TakeTexts a b,cd,e f;"));
}

TEST_F(CheatBoard, OffersClassesAndAssetsThroughTheirFilters)
{
	UTestCheats& Cheats = *AddTestCheats();
	Begin(TEXT("jig take tool"));
	// The awl is missing here but offered by the other cheat, and the labels differ too: each
	// parameter has its own filter.
	EXPECT_EQ(ReadList(), TEXT("My Hammer\nMy TestZither\n"));
	Enter(TEXT("zither"));
	Press(EKeys::Enter);
	Begin(TEXT("jig take other"));
	EXPECT_EQ(ReadList(), TEXT("Tool Hammer\nTool TestAwl\nTool TestZither\n"));

	// Nothing but the board holds the asset while the number is being asked.
	Begin(TEXT("jig take ticket"));
	// Numbers in names are sorted by value, so 9 stands before 10.
	EXPECT_EQ(ReadList(), TEXT("Ticket_9\nTicket_10\nTicket_Lower\nTicket_Upper\n"));
	Enter(TEXT("upper"));
	Press(EKeys::Enter);
	// Collects the picked ticket unless the board holds a reference to it.
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	Enter(TEXT("3"));
	// The cheat for the other tool is absent, because Begin left its window with Escape before a
	// value was taken.
	EXPECT_EQ(Cheats.Calls, TEXT("TakeTool TestZither;TakeTicket Ticket_Upper 3;"));
}

TEST_F(CheatBoard, DoesNotCallACheatWithAParameterThatItCannotAskFor)
{
	UTestCheats& Cheats = *AddTestCheats();
	const FLogLines Log(TEXT("LogGame"));
	Begin(TEXT("jig take place"));
	// Number can be asked for, Place cannot. The answer already given is dropped and the list
	// comes back without a call.
	Enter(TEXT("3"));
	EXPECT_TRUE(Log.Contains(TEXT("JigTakePlace:Place is not supported as a parameter in the cheat board.")));
	EXPECT_EQ(ReadTitle(), TEXT("Cheat Board"));
	Begin(TEXT("jig take actor"));
	EXPECT_TRUE(Log.Contains(TEXT("JigTakeActor:Actor Class '/Script/Engine.Actor' is not supported as a parameter in the cheat board.")));
	EXPECT_EQ(Cheats.Calls, TEXT(""));
}

TEST_F(CheatBoard, TogglesShowTheStateThatTheGameHas)
{
	UTestCheats& Cheats = *AddTestCheats();
	// A toggle has no parameters, so the second Enter in Begin already switches it.
	Begin(TEXT("jig lamp"));
	EXPECT_TRUE(Cheats.bLamp);
	const TArray<TSharedRef<SWidget>> Buttons = FindAll(Tree(), TEXT("SButton"));
	ASSERT_EQ(Buttons.Num(), 2);
	EXPECT_EQ(Read(Buttons[1]), TEXT("On"));
	Click(Buttons[1]);
	EXPECT_FALSE(Cheats.bLamp);
	// Changed behind the board's back and read without letting time pass: the label must ask the
	// object for its state, not remember the last click.
	Cheats.bLamp = true;
	EXPECT_EQ(Read(Buttons[1]), TEXT("On"));
}

TEST_F(CheatBoard, EscapeLeavesAWindowBeforeItClosesTheBoard)
{
	AddTestCheats();
	const AKRPlayerController& Controller = Player();
	Begin(TEXT("jig take place"));
	EXPECT_TRUE(Controller.bShowMouseCursor);
	Press(EKeys::Escape);
	EXPECT_EQ(ReadTitle(), TEXT("Cheat Board"));
	EXPECT_EQ(ReadBox(), TEXT("jig take place"));

	// In the list, a letter leads back to the filter.
	FSlateApplication::Get().SetKeyboardFocus(Tree());
	Press(EKeys::Down);
	EXPECT_TRUE(Tree()->HasKeyboardFocus());
	// Press sends the key without a character, so this only moves the focus. The text typed next
	// replaces the old filter.
	Press(EKeys::J);
	EXPECT_TRUE(FilterBox()->HasFocusedDescendants());
	Type(TEXT("jig lamp"));
	EXPECT_EQ(ReadList(), TEXT("#Tests\n#House\nJig Lamp|Off\n"));

	Press(EKeys::Escape);
	EXPECT_FALSE(Board());
	EXPECT_FALSE(Controller.bShowMouseCursor);
	// The keyboard must return to the game, or the player could not move after closing the board.
	EXPECT_TRUE(FSlateApplication::Get().GetKeyboardFocusedWidget()->IsGameViewport());

	Toggle();
	// Alt+C closes the board as well.
	Press(EKeys::C, true);
	EXPECT_FALSE(Board());
}

TEST_F(CheatBoard, RemembersAPickOnlyIfAFilterHasFoundIt)
{
	AddTestCheats();
	Begin(TEXT("jig inherited"));
	// Toggling twice closes the board and opens it again, which makes it read its memory.
	Toggle();
	Toggle();
	EXPECT_EQ(ReadSelected(), TEXT("Jig Inherited"));

	// With an empty filter the pick was not found by searching, so it must not come back.
	Search(TEXT(""));
	Press(EKeys::Enter);
	Toggle();
	Toggle();
	EXPECT_EQ(ReadSelected(), TEXT(""));

	// A remembered cheat that the game no longer has is ignored.
	FCheatBoardParamSelectionData& Memory = GetMutableDefault<UKRCheatManager>()->mCheatBoardLastFilterValue;
	// Written straight into the defaults, where the board keeps its memory.
	Memory.LastFilterValue = TEXT("jig");
	Memory.LastItemSelectedName = TEXT("Gone");
	Toggle();
	Toggle();
	EXPECT_EQ(ReadSelected(), TEXT(""));
}

TEST_F(CheatBoard, ACheatStaysSelectedWhenItHasRun)
{
	UTestCheats& Cheats = *AddTestCheats();
	const auto ClickRow = [this](const TCHAR* Text)
	{
		// Called for its effect: it makes the list build up to 1000 rows, so that the wanted row
		// exists as a widget.
		ReadList();
		// The copy keeps the rows alive while the click changes the list.
		for (const TSharedRef<SWidget>& Row : TArray<TSharedRef<SWidget>>(Tree()->GetChildWidgets()))
		{
			if (Read(Row).StartsWith(Text))
			{
				const TArray<TSharedRef<SWidget>> Buttons = FindAll(Row, TEXT("SButton"));
				// A row that has a button reacts there, the others on the row itself.
				return Click(Buttons.IsEmpty() ? Row : Buttons[0]);
			}
		}
		ADD_FAILURE() << "There is no such row.";
	};
	Toggle();
	ClickRow(TEXT("#Tests"));
	ClickRow(TEXT("Jig Take Tool"));
	ClickRow(TEXT("My Hammer"));
	EXPECT_EQ(ReadSelected(), TEXT("Jig Take Tool"));
	ClickRow(TEXT("Jig Take Tool")); // Its category is still expanded.
	ClickRow(TEXT("My TestZither"));
	EXPECT_EQ(Cheats.Calls, TEXT("TakeTool BP_Hammer_C;TakeTool TestZither;"));
}

TEST_F(CheatBoard, GivesTheInputBackWhenThePlayerTravels)
{
	Toggle();
	// The viewport belongs to the game instance and outlasts the change of world, so the same one
	// can be asked afterwards.
	const UGameViewportClient& Viewport = *Ada.World.GetGameInstance()->GetGameViewportClient();
	EXPECT_TRUE(Viewport.IgnoreInput());
	GEngine->SetClientTravel(Ada.World, TEXT("/Game/Maps/Start?sessionName=Alone"), TRAVEL_Absolute);
	ASSERT_TRUE(AdvanceUntil([this] { return Ada.World->GetNetMode() == NM_Standalone && Ada.World.GetPlayer(); }, 10.0));
	EXPECT_FALSE(Board());
	EXPECT_FALSE(Viewport.IgnoreInput());
}

TEST_F(CheatBoard, ClosesAlsoForAPlayerWhoHasLostHisCheats)
{
	Toggle();
	Cast<AKRPlayerController>(Ada.ServerCharacter->GetController())->OnAdminRightsRevoked();
	// The revocation happens on the server, and the client's manager vanishes only once that has
	// been replicated.
	ASSERT_TRUE(AdvanceUntil([this] { return !Player().GetReplicatedCheatManager(); }, 5.0));
	// Destroys the old manager while the board is still open, so that the keys below reach a board
	// whose cheats are gone.
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	Enter(TEXT("heal"));
	Press(EKeys::Enter);
	Press(EKeys::Escape);
	EXPECT_FALSE(Board());
	EXPECT_FALSE(Player().bShowMouseCursor);
	EXPECT_FALSE(Ada.World.GetGameInstance()->GetGameViewportClient()->IgnoreInput());
	Toggle();
	EXPECT_FALSE(Board());
}

TEST_F(CheatBoard, AnOpenBoardDoesNotKeepItsWorldAlive)
{
	AddTestCheats();
	Begin(TEXT("jig take ticket"));
	// Weak pointers, as strong ones would themselves keep the objects alive.
	const TWeakObjectPtr<UWorld> World = Ada.World.Get();
	const TWeakObjectPtr<UKRCheatManager> Cheats = Player().GetReplicatedCheatManager();
	CloseWorld(Ada.World);
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	// With true, IsValid also accepts objects that are merely marked for destruction, so false
	// means that they have really been collected.
	EXPECT_FALSE(World.IsValid(true));
	EXPECT_FALSE(Cheats.IsValid(true));
}
