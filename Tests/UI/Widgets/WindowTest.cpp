// The windows of the sample game on a client, and the keys of their player.

#include "Builders.h"
#include "Components/InputComponent.h"
#include "Components/TextBlock.h"
#include "EnhancedInputSubsystems.h"
#include "Components/WidgetComponent.h"
#include "GameFramework/PlayerInput.h"
#include "ContentClass.h"
#include "KRBlueprintFunctionLibrary.h"
#include "Machines.h"
#include "PowerGrid.h"
#include "Rendering/KRSignificanceManager.h"
#include "SetValue.h"
#include "UI/KRPopupWidget.h"
#include "UObject/UObjectIterator.h"
#include "WidgetFixture.h"
#include "WindowCalls.h"

namespace
{
	const FVector Site(5000, 5000, 0);
}

/** Ada plays at a client, beside a machine. */
class Windows : public FSlateScope, public FBuildingFixture
{
public:
	// The members below are initialised before this body runs, so server and client are already
	// connected. The second of waiting lets the machine reach the client before Ada looks at it,
	// 80 cm above its base.
	Windows()
	{
		SpawnMachine(Server, TEXT("Build_Roller"), nullptr, Site);
		Advance(1.0);
		Ada.LookAt(Site + FVector(0, 0, 80));
	}

	void Type(const TCHAR* Script) { TypeKeys(*this, Script); }
	UKRGameUI& GameUI() const { return *Ada.World.GetPlayer()->GetHUD<AKRHUD>()->GetGameUI(); }
	const AActor* GetUsedActor() const { return UKRRemoteCallObject::GetOfFirstPlayer<UWindowCalls>(Ada.World)->GetUsedActor(); }
	/** Returns whether the forward key moves the player. */
	bool CanWalk()
	{
		const FVector Before = Ada.Character->GetActorLocation();
		// In such a script a plus presses a key, a minus releases it, and a number lets that many
		// seconds pass.
		Type(TEXT("+S 0.3 -S 0.5"));
		const bool bHasMoved = FVector::Dist(Before, Ada.Character->GetActorLocation()) > 20.0;
		// Puts both copies of the character back, on the server and on the client, so that neither
		// corrects the other and the machine is within reach again for the next step.
		FWalkerFixture::Place(Ada.ServerCharacter, Before);
		FWalkerFixture::Place(Ada.Character, Before);
		Advance(0.3);
		return bHasMoved;
	}

	// Must be declared before Ada: members are initialised in the order of declaration, and her
	// client joins this server.
	FTestWorld& Server = Open();
	FTestBuilder Ada{ *this, Server, OpenClient(Server, TEXT("?Name=Ada")), Site + FVector(-280, 0, 0) };
};

TEST_F(Windows, OpenByUsingAMachineAndGiveTheInputBackWhenTheyClose)
{
	const APlayerController& Player = *Ada.World.GetPlayer();
	EXPECT_TRUE(CanWalk());
	const struct
	{
		const TCHAR* Keys;
		const TCHAR* Why;
	} Closings[] = {
		{ TEXT("+Escape 0.1 -Escape 0.5"), TEXT("The pause key closes a window before it opens the pause menu.") },
		{ TEXT("+E 0.1 -E 0.5"), TEXT("The window takes the use key.") },
	};
	for (const auto& Closing : Closings)
	{
		// The half second after the release leaves time for the server to grant the use and for
		// the window to open.
		Type(TEXT("+E 0.1 -E 0.5"));
		ASSERT_TRUE(GameUI().HasActiveInteractWidget());
		EXPECT_EQ(GetUsedActor(), GameUI().GetInteractWidgetStack()[0]->mInteractObject);
		EXPECT_TRUE(Player.bShowMouseCursor && Player.IsLookInputIgnored() && Player.IsMoveInputIgnored());
		EXPECT_FALSE(CanWalk());

		Type(Closing.Keys);
		EXPECT_FALSE(GameUI().HasActiveInteractWidget() || GameUI().IsPauseMenuOpen()) << testing::PrintToString(FString(Closing.Why));
		EXPECT_FALSE(GetUsedActor());
		// The player controller counts requests to ignore input, so a window that asks more often
		// than it releases would leave these set. The second round of the loop starts from the
		// state that the first one left.
		EXPECT_FALSE(Player.bShowMouseCursor || Player.IsLookInputIgnored() || Player.IsMoveInputIgnored());
		EXPECT_TRUE(CanWalk());
	}

	// With no window open, the same key now reaches the pause menu, and the next press closes it.
	Type(TEXT("+Escape 0.1 -Escape 0.1"));
	EXPECT_TRUE(GameUI().IsPauseMenuOpen());
	EXPECT_FALSE(CanWalk());
	Type(TEXT("+Escape 0.1 -Escape 0.1"));
	EXPECT_FALSE(GameUI().IsPauseMenuOpen());
	EXPECT_TRUE(CanWalk());
}

TEST_F(Windows, AndMenusGetTheirKeysBackWhenAPopupOverThemCloses)
{
	APlayerController* const Player = Ada.World.GetPlayer();
	const auto ShowPopup = [&]
	{
		UKRBlueprintFunctionLibrary::AddPopup(Player, FText(), FText(), FPopupConfirmClicked(), EPopupId::PID_OK, nullptr, nullptr);
		Advance(0.1);
		EXPECT_TRUE(GameUI().GetPopup());
	};
	// Both keys must end the popup and nothing else, first over a window and then over the pause
	// menu.
	for (const TCHAR* const Key : { TEXT("+Escape 0.1 -Escape 0.1"), TEXT("+Enter 0.1 -Enter 0.1") })
	{
		Type(TEXT("+E 0.1 -E 0.5"));
		ASSERT_TRUE(GameUI().HasActiveInteractWidget());
		ShowPopup();
		Type(Key);
		// The key press must stop at the popup. The window below stays open and still holds the
		// movement keys, so Ada cannot walk.
		EXPECT_FALSE(GameUI().GetPopup());
		EXPECT_TRUE(GameUI().HasActiveInteractWidget());
		EXPECT_FALSE(CanWalk());
		Type(TEXT("+E 0.1 -E 0.5"));
		EXPECT_FALSE(GameUI().HasActiveInteractWidget()) << "The window takes the use key again.";

		Type(TEXT("+Escape 0.1 -Escape 0.1"));
		ASSERT_TRUE(GameUI().IsPauseMenuOpen());
		Type(TEXT("+E 0.1 -E 0.5"));
		EXPECT_FALSE(GameUI().HasActiveInteractWidget()) << "The player uses nothing while the menu is open.";
		ShowPopup();
		Type(Key);
		EXPECT_TRUE(GameUI().IsPauseMenuOpen() && !GameUI().GetPopup());
		// Focus has to return to the menu itself and not to the game, though the popup took it in
		// between.
		EXPECT_TRUE(GameUI().GetWidgetFromName(TEXT("PauseMenu"))->HasKeyboardFocus());
		Type(TEXT("+Escape 0.1 -Escape 0.1"));
		EXPECT_FALSE(GameUI().IsPauseMenuOpen());
		EXPECT_TRUE(CanWalk());
	}
}

TEST_F(Windows, CloseWhenTheUseEndsOrTheMachineIsGone)
{
	Type(TEXT("+E 0.1 -E 0.5"));
	ASSERT_TRUE(GetUsedActor());
	// Only the server's copy moves out of reach, 3000 cm from the machine, so it is the server
	// that ends the use and the client's window that has to follow.
	FWalkerFixture::Place(Ada.ServerCharacter, Site + FVector(3000, 0, 0));
	Advance(1.0);
	EXPECT_FALSE(GameUI().HasActiveInteractWidget());

	// Both copies return to the starting place, so that client and server agree on the position
	// before the machine is used again.
	FWalkerFixture::Place(Ada.ServerCharacter, Site + FVector(-280, 0, 0));
	FWalkerFixture::Place(Ada.Character, Site + FVector(-280, 0, 0));
	Advance(1.0);
	Ada.LookAt(Site + FVector(0, 0, 80));
	Type(TEXT("+E 0.1 -E 0.5"));
	ASSERT_TRUE(GetUsedActor());
	// Destroys the machine on the server only; the client learns of it through replication, with
	// its window still open.
	FindBuildingAt(Server, Site)->Destroy();
	Advance(1.0);
	EXPECT_FALSE(GameUI().HasActiveInteractWidget());
	EXPECT_TRUE(CanWalk());
}

TEST_F(Windows, OfABusyBenchCloseAndTellWhoHasIt)
{
	// Lies 3000 cm from the machine of the fixture, so a player here has the bench in view and not
	// the machine.
	const FVector BenchSite = Site + FVector(0, 3000, 0);
	AKRBuildable* const Bench = SpawnBuilding(Server, TEXT("Inventory/Build_HandBench"), BenchSite);
	FTestBuilder Bob{ *this, Server, OpenClient(Server, TEXT("?Name=Bob")), BenchSite + FVector(280, 0, 0) };
	for (FTestBuilder* const Player : { &Bob, &Ada })
	{
		// Ada stands 280 cm from the bench on one side and Bob 280 cm on the other. Server and
		// client copies get the same place.
		FWalkerFixture::Place(Player->ServerCharacter, BenchSite + FVector(Player == &Ada ? -280 : 280, 0, 0));
		FWalkerFixture::Place(Player->Character, BenchSite + FVector(Player == &Ada ? -280 : 280, 0, 0));
		Advance(0.5);
		Player->LookAt(BenchSite + FVector(0, 0, 80));
	}
	ASSERT_EQ(Bob.ServerCharacter->GetBestUsableActor(), Bench);
	// Bob takes the bench through his remote call object directly, without a key press or a window
	// of his own.
	UKRRemoteCallObject::GetOfFirstPlayer<UWindowCalls>(Bob.World)->Server_BeginUse(Bob.Character->GetBestUsableActor());
	Advance(0.5);

	// The server refuses Ada because Bob has the bench. Her window must not stay, and a popup
	// names him instead.
	Type(TEXT("+E 0.1 -E 0.5"));
	EXPECT_FALSE(GameUI().HasActiveInteractWidget());
	ASSERT_TRUE(GameUI().GetPopup());
	EXPECT_EQ(CastChecked<UTextBlock>(GameUI().GetPopup()->GetWidgetFromName(TEXT("Body")))->GetText().ToString(), TEXT("Bob is using this."));
	Type(TEXT("+Escape 0.1 -Escape 0.5"));
	EXPECT_TRUE(CanWalk());
}

TEST_F(Windows, GoWithTheirWorldWhenThePlayerTravels)
{
	AKRHUD& HUD = *Ada.World.GetPlayer()->GetHUD<AKRHUD>();
	// Holding U opens a window that closes again on release, so one that is already closed goes
	// into the travel along with the open one of the machine.
	Type(TEXT("+U 0.4 -U 0.4 +E 0.1 -E 0.5"));
	ASSERT_TRUE(GameUI().HasActiveInteractWidget());
	UUserWidget* const Lent = HUD.RequestWidget(URecordingWidget::StaticClass());
	Lent->AddToViewport();
	// Gives the widget back while it is still in the viewport, so the HUD has to let go of it in
	// the travel too.
	HUD.ReleaseWidget(Lent);
	UKRBlueprintFunctionLibrary::AddPopup(Ada.World.GetPlayer(), FText(), FText(), FPopupConfirmClicked(), EPopupId::PID_OK, nullptr, nullptr);
	Advance(0.1);
	// Weak pointers, since strong ones would themselves keep the old widgets alive and spoil the
	// check.
	const TWeakObjectPtr<UUserWidget> OldWidgets[] = { &GameUI(), GameUI().GetPopup(), GameUI().GetInteractWidgetStack()[0], Lent };

	GEngine->SetClientTravel(Ada.World, TEXT("/Game/Maps/Start?sessionName=Alone"), TRAVEL_Absolute);
	// The travel takes several frames. The wait ends only when the new world is a standalone game
	// and its own game UI exists, as the checks below need both.
	ASSERT_TRUE(AdvanceUntil([&] { return Ada.World->GetNetMode() == NM_Standalone && UKRGameUI::GetOfLocalPlayer(Ada.World); }));
	// After a collection a widget can only survive if something still refers to it, so any pointer
	// that is valid now points to a leak from the old world.
	CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
	for (const TWeakObjectPtr<UUserWidget>& Old : OldWidgets)
	{
		EXPECT_FALSE(Old.IsValid()) << testing::PrintToString(GetFullNameSafe(Old.Get()));
	}
	EXPECT_FALSE(GameUI().HasActiveInteractWidget() || GameUI().GetPopup() || Ada.World.GetPlayer()->bShowMouseCursor);
	// The key is left pressed on purpose of the next line, which asks for its present state; a
	// release would make the answer false.
	Type(TEXT("+S 0.1"));
	EXPECT_TRUE(Ada.World.GetPlayer()->IsInputKeyDown(EKeys::S)) << "The new game has the focus.";
}

TEST_F(Windows, OfAHeldKeyCloseWithItAndGiveTheViewBack)
{
	const AKRPlayerController& Player = *CastChecked<AKRPlayerController>(Ada.World.GetPlayer());
	for (const TCHAR* const Key : { TEXT("Tilde"), TEXT("U"), TEXT("J") })
	{
		// These windows live as long as their key is held, so press and release are typed
		// separately with a check after each.
		Type(*FString::Printf(TEXT("+%s 0.4"), Key));
		EXPECT_TRUE(GameUI().HasActiveInteractWidget()) << testing::PrintToString(FString(Key));
		Type(*FString::Printf(TEXT("-%s 0.4"), Key));
		EXPECT_FALSE(GameUI().HasActiveInteractWidget() || Player.IsLookInputIgnored()) << testing::PrintToString(FString(Key));
	}
}

TEST_F(Windows, AreOpenOnlyTogetherIfTheyStack)
{
	const auto Push = [this](bool bStacks, UObject* Object)
	{
		UKRInteractWidget* const Widget = CreateWidget<UKRInteractWidget>(Ada.World.GetPlayer());
		// Set before the push, because this value decides what happens to the windows that are
		// already open.
		SetValue(Widget, TEXT("mSupportsStacking"), bStacks);
		Widget->mInteractObject = Object;
		GameUI().PushWidget(Widget);
		return Widget;
	};
	UKRInteractWidget* const First = Push(false, Ada.Character);
	UKRInteractWidget* const Second = Push(true, Ada.Character);
	// The null entry shows that the search appends to the array and does not empty it first.
	TArray<UKRInteractWidget*> Found = { nullptr };
	GameUI().GetInteractWidgetsOfInteractObject(Ada.Character, Found);
	EXPECT_EQ(Found, (TArray<UKRInteractWidget*>{ nullptr, First, Second }));
	// Both windows are of this class, and the one pushed first is returned.
	EXPECT_EQ(GameUI().GetInteractWidgetOfClass(UKRInteractWidget::StaticClass()), First);

	// This window does not stack, so it replaces both others. Second did stack, which is why First
	// could stay open below it although First itself does not.
	UKRInteractWidget* const Third = Push(false, nullptr);
	EXPECT_EQ(GameUI().GetInteractWidgetStack(), TArray<UKRInteractWidget*>{ Third });
	GameUI().AddInteractWidget(nullptr);
	GameUI().RemoveInteractWidget(nullptr);
	// The first call removes the window and says so; the second finds it gone from the stack and
	// returns false.
	EXPECT_TRUE(GameUI().PopWidget(Third));
	EXPECT_FALSE(GameUI().PopWidget(Third));
}

TEST_F(Windows, OfADedicatedServerDoNotExistBesideAClient)
{
	Type(TEXT("+E 0.1 -E 0.5"));
	ASSERT_TRUE(GameUI().HasActiveInteractWidget());
	APlayerController* const Remote = Cast<APlayerController>(Ada.ServerCharacter->GetController());
	// Neither the server's world nor the controller that the server has for Ada may get a widget,
	// even though a client in the same process has some.
	EXPECT_FALSE(CreateWidget<UKRInteractWidget>(Server.Get()));
	EXPECT_FALSE(CreateWidget<UKRInteractWidget>(Remote));
	EXPECT_FALSE(Server.GetGameInstance()->GetGameViewportClient());
	Tick(0.02f);
	EXPECT_EQ(UKRBlueprintFunctionLibrary::GetSignificanceManager(Ada.World)->mLastFrameDeltaTime, 0.02f) << "The window updates it in each frame.";
	// The iterator runs over the objects of the whole process, where both worlds live side by
	// side, so a widget is judged by its world. Templates belong to no running game and are
	// skipped.
	for (TObjectIterator<UUserWidget> It; It; ++It)
	{
		EXPECT_TRUE(It->IsTemplate() || It->GetWorld() != Server.Get()) << testing::PrintToString(It->GetFullName());
	}
}

/** The named actions of the player input, which a window lets through or not. */
class NamedActions : public FWidgetFixture
{};

TEST_F(NamedActions, PassAWindowIfTheyAreListedOrShareAKeyWithOneThatPasses)
{
	URecordingWidget* const Listener = CreateWidget<URecordingWidget>(Player);
	const auto Listen = [&](const TCHAR* Action, EInputEvent Event)
	{
		FInputActionBinding Binding(Action, Event);
		Binding.ActionDelegate.GetDelegateForManualSet().BindWeakLambda(Listener, [Listener, Action] { Listener->Add(Action); });
		Player->InputComponent->AddActionBinding(Binding);
	};
	TArray<FInputActionKeyMapping>& Mappings = Player->PlayerInput->ActionMappings;
	// Removes the game's own mappings, so that the keys below trigger just the actions in this
	// table.
	Mappings.Reset();
	const TPair<const TCHAR*, FKey> Keys[] = { { TEXT("Sharing"), EKeys::F1 }, { TEXT("Listed"), EKeys::F1 }, { TEXT("Before"), EKeys::F2 },
		{ TEXT("PauseGame"), EKeys::F2 }, { TEXT("After"), EKeys::F2 }, { TEXT("Other"), EKeys::F3 }, { TEXT("Shortcut3"), EKeys::F4 } };
	for (const auto& [Action, Key] : Keys)
	{
		FInputActionKeyMapping& Mapping = Mappings.AddDefaulted_GetRef();
		Mapping.ActionName = Action;
		Mapping.Key = Key;
		Listen(Action, IE_Pressed);
		Listen(Action, IE_Released);
	}
	const TCHAR* const AllKeys = TEXT("+F1 0.1 -F1 0.1 +F2 0.1 -F2 0.1 +F3 0.1 -F3 0.1 +F4 0.1 -F4 0.1");
	Type(AllKeys);
	// Every action is bound to press and release, so without a window each name appears twice, in
	// the order of the mappings on its key.
	EXPECT_EQ(Listener->Take(), TEXT("Sharing Listed Sharing Listed Before PauseGame After Before PauseGame After Other Other Shortcut3 Shortcut3"));

	UKRInteractWidget* const Window = CreateWidget<UKRInteractWidget>(Player);
	Window->mUseKeyboard = true;
	Window->mInputToPassThrough = { TEXT("Listed") };
	Window->mListenForShortcutPressed = true;
	Window->AddToViewport();
	Window->SetInputMode();
	Window->SetInputMode(); // as when a popup over the window has closed
	// The window has copies of the first binding of each action that passes, and these consume the key.
	Type(AllKeys);
	// F1 still reports both of its actions twice, since Sharing has the key of Listed. F2 reports
	// PauseGame and After once, and Before not at all. F3 is held back, and F4 passes as a
	// shortcut. Had the second SetInputMode added further copies, names would be repeated.
	EXPECT_EQ(Listener->Take(), TEXT("Sharing Listed Sharing Listed PauseGame After Shortcut3 Shortcut3"));

	Window->RemoveFromParent();
	Type(TEXT("+F3 0.1 -F3 0.1"));
	EXPECT_EQ(Listener->Take(), TEXT("Other Other"));
	// Brings back the configured mappings in place of those of the test.
	Player->PlayerInput->ReloadConfig();
}

TEST_F(NamedActions, AWindowTicksAtItsOwnPaceAndIsInitializedInsideAnotherWidget)
{
	UClass* const Class = MakeContentClass(TEXT("TickingWindow_C"), UTickingWindow::StaticClass(),
		{ { TEXT("OnCustomTick"), TEXT("/Script/TestWidgets.TickingWindow:CountTick") },
			{ TEXT("Init"), TEXT("/Script/TestWidgets.TickingWindow:CountInit") } });
	for (const bool bIsInside : { false, true })
	{
		UTickingWindow* const Window = CreateWidget<UTickingWindow>(Player, Class);
		SetValue(Window, TEXT("mCustomTickRate"), 0.5f);
		if (bIsInside)
		{
			GameUI().PushWidget(Window);
		}
		else
		{
			Window->AddToViewport();
		}
		// The first custom tick comes at once when the window is shown, not after the first
		// interval.
		EXPECT_EQ(Window->NumTicks, 1);
		// At a rate of 0.5 s, 1.1 s hold two more ticks, at about 0.5 and 1.0, which makes three
		// with the first.
		Advance(1.1);
		EXPECT_EQ(Window->NumTicks, 3);
		// The flag compares as 0 or 1: a window put straight into the viewport is not initialised,
		// one pushed into the game UI is, exactly once.
		EXPECT_EQ(Window->NumInits, bIsInside);
		Window->RemoveFromParent();
		Advance(1.0);
		// A timer that went on after the removal would have added about two ticks in this second.
		EXPECT_EQ(Window->NumTicks, 3);
	}
}
