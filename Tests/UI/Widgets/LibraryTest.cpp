// Widget trees of content, the searches in them, and the window of the game.

#include "Components/Button.h"
#include "Components/NamedSlot.h"
#include "Components/Overlay.h"
#include "Components/TextBlock.h"
#include "Components/VerticalBox.h"
#include "ContentClass.h"
#include "Engine/GameViewportClient.h"
#include "GameFramework/Pawn.h"
#include "KRBlueprintFunctionLibrary.h"
#include "SetValue.h"
#include "Settings/KRGameUserSettings.h"
#include "Slate/SceneViewport.h"
#include "WidgetFixture.h"

// The tree is built but not shown. Tests add Outer to the viewport themselves, because visibility,
// focus and construction all depend on that moment.
class WidgetLibrary : public FWidgetFixture
{
public:
	using FLibrary = UKRBlueprintFunctionLibrary;

	/** Makes a widget with a button in a box, and a nested widget with another button. */
	WidgetLibrary()
	{
		Outer = CreateWidget<URecordingWidget>(Player);
		Box = Outer->WidgetTree->ConstructWidget<UVerticalBox>();
		Button = Outer->WidgetTree->ConstructWidget<UButton>();
		Nested = Outer->WidgetTree->ConstructWidget<UDerivedRecordingWidget>();
		NestedButton = Nested->WidgetTree->ConstructWidget<UButton>();
		// Outer holds Box with Button and Nested in this order, and NestedButton is the root of
		// Nested's own tree. The searches and the sibling tests rely on both the order and the
		// border between the two trees.
		Outer->WidgetTree->RootWidget = Box;
		Nested->WidgetTree->RootWidget = NestedButton;
		Box->AddChild(Button);
		Box->AddChild(Nested);
	}

	URecordingWidget* Outer;
	UVerticalBox* Box;
	UButton* Button;
	UDerivedRecordingWidget* Nested;
	UButton* NestedButton;
};

TEST_F(WidgetLibrary, WidgetsAreConstructedFromTheInsideAndDestructedWhenTheyLeaveTheScreen)
{
	Nested->Take();
	Outer->AddToViewport();
	// Showing Outer constructs both widgets, so each record holds one Construct.
	EXPECT_EQ(Nested->Take() + Outer->Take(), TEXT("ConstructConstruct"));
	Tick();
	Outer->SetVisibility(ESlateVisibility::Collapsed);
	Tick();
	// The first tick reached both. The second came after Outer was collapsed and reached neither.
	EXPECT_TRUE(Outer->NumTicks == 1 && Nested->NumTicks == 1);

	Nested->RemoveFromParent();
	EXPECT_EQ(Nested->Take(), TEXT("Destruct"));
	// Outer is still in the viewport, so putting Nested back constructs it at once, even though
	// Outer is collapsed.
	Box->AddChild(Nested);
	EXPECT_EQ(Nested->Take(), TEXT("Construct"));
	Outer->RemoveFromParent();
	EXPECT_EQ(Nested->Take() + Outer->Take(), TEXT("DestructDestruct"));
	EXPECT_FALSE(Outer->IsInViewport() || Outer->IsConstructed());

	UNamedSlot* const Slot = Outer->WidgetTree->ConstructWidget<UNamedSlot>();
	// A widget has one parent, so this takes Button out of Box. The refused Nested stays there,
	// which leaves one child.
	EXPECT_TRUE(Slot->AddChild(Button));
	EXPECT_FALSE(Slot->AddChild(Nested)) << "A named slot holds one widget.";
	EXPECT_EQ(Box->GetChildrenCount(), 1);
}

TEST_F(WidgetLibrary, TreesAreSearchedAcrossOrWithinUserWidgets)
{
	TArray<UWidget*> Found;
	// This search enters nested user widgets, hence NestedButton.
	FLibrary::GetAllChildWidgetsOfClass(Outer, UButton::StaticClass(), Found);
	EXPECT_EQ(Found, (TArray<UWidget*>{ Button, NestedButton }));
	// Starting at Button, this climbs to the top of its tree and lists Box, Button and Nested
	// after the two results already in Found.
	FLibrary::GetAllWidgetsOfClassInHierarchy(Button, UWidget::StaticClass(), Found);
	EXPECT_EQ(Found, (TArray<UWidget*>{ Button, NestedButton, Box, Button, Nested })) << "appended, and nested widgets are not entered";
	Found.Reset();
	FLibrary::GetAllWidgetsOfClassInHierarchy(Outer, URecordingWidget::StaticClass(), Found);
	// A null widget or a null class adds nothing, so Found keeps just Outer.
	FLibrary::GetAllWidgetsOfClassInHierarchy(nullptr, URecordingWidget::StaticClass(), Found);
	FLibrary::GetAllChildWidgetsOfClass(Outer, nullptr, Found);
	EXPECT_EQ(Found, TArray<UWidget*>{ Outer }) << "A widget without a parent is the top.";

	EXPECT_EQ(FLibrary::GetFirstChildWidgetOfClass(Outer, UDerivedRecordingWidget::StaticClass()), Nested);
	EXPECT_EQ(FLibrary::GetFirstParentWidgetOfClass(NestedButton, URecordingWidget::StaticClass()), Nested);
	// The search starts above the given widget. Nested is a URecordingWidget itself but isn't its
	// own result.
	EXPECT_EQ(FLibrary::GetFirstParentWidgetOfClass(Nested, URecordingWidget::StaticClass()), Outer);
	EXPECT_EQ(FLibrary::GetNextChild(Button), Nested);
	EXPECT_EQ(FLibrary::GetPreviousChild(Nested), Button);
	// Siblings don't wrap around at either end, and Outer has no parent to have siblings in.
	EXPECT_FALSE(FLibrary::GetNextChild(Nested) || FLibrary::GetPreviousChild(Button) || FLibrary::GetNextChild(Outer));

	// Nothing is hidden, but a widget that isn't on the screen doesn't count as visible.
	EXPECT_FALSE(FLibrary::IsReallyVisible(NestedButton));
	Outer->AddToViewport();
	EXPECT_TRUE(FLibrary::IsReallyVisible(NestedButton) && FLibrary::HasAnyVisibleChildren(Box));
	Box->SetVisibility(ESlateVisibility::Hidden);
	Found.Reset();
	// With true, the hidden Box rules out both buttons. With false, they are found in spite of it.
	FLibrary::GetVisibleChildWidgetsOfClass(Outer, UButton::StaticClass(), true, Found);
	EXPECT_TRUE(Found.IsEmpty());
	FLibrary::GetVisibleChildWidgetsOfClass(Outer, UButton::StaticClass(), false, Found);
	EXPECT_EQ(Found.Num(), 2);

	AKRHUD* const HUD = Player->GetHUD<AKRHUD>();
	UUserWidget* const Lent = HUD->RequestWidget(UDerivedRecordingWidget::StaticClass());
	Box->AddChild(Lent);
	// Index 7 is beyond the three children, so nothing is removed.
	FLibrary::RemoveAndReleaseChildFromPanel(HUD, Box, 7);
	EXPECT_EQ(Box->GetChildrenCount(), 3);
	FLibrary::RemoveAndReleaseAllChildsFromPanel(HUD, Box);
	EXPECT_FALSE(Box->HasAnyChildren());
	// Releasing gave the widget back to the HUD, which hands it out again. While it is lent, the
	// next request has to return another one.
	EXPECT_EQ(HUD->RequestWidget(UDerivedRecordingWidget::StaticClass()), Lent);
	EXPECT_NE(HUD->RequestWidget(UDerivedRecordingWidget::StaticClass()), Lent);
}

TEST_F(WidgetLibrary, TheHUDKeepsTheWindowsThatItCachesAndShowsThePawnsWidgetWhenThePlayerHasThePawn)
{
	AKRHUD& HUD = *Player->GetHUD<AKRHUD>();
	for (const bool bCaches : { false, true })
	{
		UClass* const Class = MakeContentClass(bCaches ? TEXT("CachedWindow_C") : TEXT("PlainWindow_C"), UTickingWindow::StaticClass(), {});
		// Set on the class defaults before the first request, so that the windows made from the
		// class inherit it.
		SetValue(Class->GetDefaultObject(), TEXT("mSupportsCaching"), bCaches);
		UKRInteractWidget* const First = HUD.RequestInteractWidget(Class, Outer);
		EXPECT_EQ(HUD.RequestInteractWidget(Class, Nested) == First, bCaches);
		// A cached window is reused and pointed at the newer object, Nested. Otherwise the second
		// request made its own window and First keeps Outer.
		EXPECT_EQ(First->mInteractObject, bCaches ? Nested : Outer);
	}

	APawn* const Pawn = Player->GetPawn();
	SetValue(Pawn, TEXT("mPlayerHUDClass"), TSoftClassPtr<UUserWidget>()); // Otherwise the body brings its own widget.
	// The widget is added while the player has no pawn, to show that it waits for the possession
	// below.
	Player->UnPossess();
	HUD.AddPawnHUD(URecordingWidget::StaticClass(), Pawn);
	Advance(0.2);
	EXPECT_FALSE(HUD.GetPawnHUD()->IsA<URecordingWidget>());
	Player->Possess(Pawn);
	Advance(0.2);
	ASSERT_TRUE(HUD.GetPawnHUD()->IsA<URecordingWidget>());
	EXPECT_TRUE(FLibrary::IsReallyVisible(HUD.GetPawnHUD()));
	GameUI().RemovePawnHUD();
	EXPECT_FALSE(HUD.GetPawnHUD()->IsConstructed());
}

TEST_F(WidgetLibrary, TheFocusGoesToTheFirstWidgetThatCanHaveItOrIsNamed)
{
	// With both user widgets out of the running, the search has to go on to the buttons inside
	// them.
	Outer->SetIsFocusable(false);
	Nested->SetIsFocusable(false);
	EXPECT_FALSE(FLibrary::FindWidgetToFocus(Outer, EKRFocusReason::Explicit)) << "not on the screen";
	Outer->AddToViewport();
	EXPECT_EQ(FLibrary::FindWidgetToFocus(Outer, EKRFocusReason::Explicit), Button);
	Button->SetVisibility(ESlateVisibility::Collapsed);
	EXPECT_EQ(FLibrary::FindWidgetToFocus(Outer, EKRFocusReason::Explicit), NestedButton);

	UDeferringWidget* const Deferring = Outer->WidgetTree->ConstructWidget<UDeferringWidget>();
	Box->AddChild(Deferring);
	EXPECT_FALSE(FLibrary::FindWidgetToFocus(Deferring, EKRFocusReason::Explicit));
	// Naming itself gives Deferring the focus. Naming Nested, which can't have it, carries the
	// search on into Nested and ends at NestedButton.
	for (UWidget* const Named : { static_cast<UWidget*>(Deferring), static_cast<UWidget*>(Nested) })
	{
		Deferring->Named = Named;
		EXPECT_EQ(FLibrary::FindWidgetToFocus(Deferring, EKRFocusReason::Explicit), Named == Nested ? NestedButton : Named);
	}

	NestedButton->SetKeyboardFocus();
	EXPECT_EQ(FLibrary::GetFocusedUserWidget(), Nested);
	// Deferring's class comes first in the list but isn't around the focus. Nested matches through
	// its base class.
	EXPECT_EQ(FLibrary::GetFirstFocusedUserWidgetOfAnyClass({ UDeferringWidget::StaticClass(), URecordingWidget::StaticClass() }), Nested);
	EXPECT_EQ(FLibrary::GetFirstFocusedUserWidgetOfClass(UKRGameUI::StaticClass()), nullptr);
	Deferring->SetKeyboardFocus();
	EXPECT_EQ(FLibrary::GetFirstFocusedUserWidgetOfInterface(UKRFocusableWidget::StaticClass()), Deferring);
	// Puts NestedButton under the cursor directly, without moving the mouse. A user widget counts
	// as under the cursor when one of its descendants is.
	Slate().GetCursorUser()->SetWidgetUnderCursor(NestedButton->GetCachedWidget());
	EXPECT_TRUE(FLibrary::IsWidgetUnderCursor(Player->GetLocalPlayer(), Nested));
	EXPECT_FALSE(FLibrary::IsWidgetUnderCursor(Player->GetLocalPlayer(), Deferring));
}

TEST_F(WidgetLibrary, TheClosestWidgetIsFoundByItsGapThenByItsCentre)
{
	// Takes the position and size in absolute units. With a scale of 2 the local size is halved,
	// so a width of 10 is 5 locally, and a calculation that forgot the scale would give wrong
	// distances.
	const auto At = [](float X, float Y, float Width, float Height)
	{ return FGeometry::MakeRoot(FVector2f(Width, Height) / 2.f, FSlateLayoutTransform(2.f, FVector2f(X, Y))); };
	// X runs from 0 to 10 and from 30 to 40, a gap of 20. The Y ranges 0 to 10 and 5 to 15
	// overlap, which gives 0. Swapping the arguments doesn't make a distance negative.
	EXPECT_EQ(FLibrary::GetShortestDistance(At(0, 0, 10, 10), At(30, 5, 10, 10)), FVector2D(20, 0));
	EXPECT_EQ(FLibrary::GetShortestDistance(At(30, 50, 10, 10), At(0, 0, 10, 10)), FVector2D(20, 40));
	EXPECT_EQ(FLibrary::GetLongestDistance(At(0, 0, 10, 10), At(30, 5, 10, 10)), FVector2D(40, 15));
	// The larger of the two spans counts: 100 - 30 = 70 rather than 40 - 0 = 40.
	EXPECT_EQ(FLibrary::GetLongestDistance(At(0, 0, 100, 10), At(30, 0, 10, 10)), FVector2D(70, 10));

	// Two columns: the left one has three buttons below the reference.
	Outer->AddToViewport();
	const FGeometry Places[] = { At(0, 20, 10, 10), At(0, 40, 10, 10), At(0, 60, 10, 10), At(40, 80, 10, 10), At(0, 20, 40, 10) };
	// The leading null checks that empty entries are skipped, and makes Places[0] correspond to
	// Buttons[1].
	TArray<UWidget*> Buttons = { nullptr };
	for (const FGeometry& Place : Places)
	{
		UButton* const Each = Outer->WidgetTree->ConstructWidget<UButton>();
		Box->AddChild(Each);
		// Geometry is set by hand, so the distances don't depend on how Box would lay out its
		// children.
		Each->GetCachedWidget()->SetCachedGeometry(Place);
		Buttons.Add(Each);
	}
	const FGeometry Reference = At(0, 0, 10, 10);
	// Both gaps are 10. From the reference's centre (5, 5) it is 20 to (5, 25), but 25 to (20,
	// 25).
	EXPECT_EQ(FLibrary::FindClosestWidget(Reference, Buttons, true, false), Buttons[1]) << "The last one has the same gap, but its centre is farther.";
	// Opposite means the far end of the same column, at Y 60. Buttons[4] is lower still, but
	// stands in the other column.
	EXPECT_EQ(FLibrary::FindOppositeWidgetY(Reference, Buttons, true, false), Buttons[3]);
	Buttons[1]->SetVisibility(ESlateVisibility::Hidden);
	// Hidden widgets are passed over. Buttons[5], with a gap of 10, then beats Buttons[2] with 30.
	EXPECT_EQ(FLibrary::FindClosestWidget(Reference, Buttons, true, false), Buttons[5]);
	EXPECT_FALSE(FLibrary::FindClosestWidget(Reference, {}, true, false));
}

TEST_F(WidgetLibrary, TheWindowTakesNavigationKeysForOpenMenusAndReleasesKeysWhenItIsLeft)
{
	UGameViewportClient& Viewport = *World.GetGameInstance()->GetGameViewportClient();
	FSceneViewport& Scene = *Viewport.GetGameViewport();
	// The game's viewport must have the focus first, because its handling of keys is what is
	// tested.
	Slate().SetKeyboardFocus(Viewport.GetGameViewportWidget());
	Nested->SetIsFocusable(false);
	Outer->AddToViewport();
	// F11 doesn't navigate, so it is left unhandled even with a menu open.
	EXPECT_FALSE(Slate().ProcessKeyDownEvent(FKeyEvent(EKeys::F11)));
	EXPECT_TRUE(Slate().ProcessKeyDownEvent(FKeyEvent(EKeys::Down)));
	EXPECT_TRUE(Outer->HasKeyboardFocus());
	EXPECT_FALSE(Slate().ProcessKeyDownEvent(FKeyEvent(EKeys::Down))) << "The menu has the focus already.";

	Slate().SetKeyboardFocus(Viewport.GetGameViewportWidget());
	Type(TEXT("+W"));
	EXPECT_TRUE(FLibrary::GetKeyState(Player, EKeys::W));
	Outer->SetKeyboardFocus();
	EXPECT_TRUE(Player->IsInputKeyDown(EKeys::W)) << "The window is still the player's.";
	Slate().SetKeyboardFocus(Viewport.GetGameViewportWidget());
	// No release of W was sent. Losing the foreground alone has to let go of the key, or it would
	// stay down for the player.
	Scene.SetForegroundWindow(false);
	EXPECT_FALSE(Player->IsInputKeyDown(EKeys::W));
}

TEST_F(WidgetLibrary, TheFullScreenCommandChangesTheUserSettings)
{
	const UKRGameUserSettings& Settings = *UKRGameUserSettings::GetKRGameUserSettings();
	// The loop expects the mode to go from 0 to 2 and back, so any other start would make its
	// results meaningless.
	ASSERT_EQ(Settings.GetIntOptionValue(TEXT("r.FullScreenMode")), 0);
	for (const int32 Expected : { 2, 0 })
	{
		Player->ConsoleCommand(TEXT("FULLSCREEN"));
		// The setting is read only after a tick has followed the command.
		Tick();
		EXPECT_EQ(Settings.GetIntOptionValue(TEXT("r.FullScreenMode")), Expected);
		EXPECT_FALSE(Settings.IsStableVideoModeDirty());
	}
}
