// What a user widget makes of keys: keybindings, long presses, popups, hints and highlights.

#include "Components/Button.h"
#include "Components/Overlay.h"
#include "Components/TextBlock.h"
#include "WidgetFixture.h"

namespace
{
	using EVariant = EKRKeyHintVariant;

	// Methods is a bit mask of EKeybindingEvaluationMethod values. Fields not set here keep the
	// defaults of FKRKeybinding.
	FKRKeybinding Bind(const FKey& Key, const TCHAR* Callback, int32 Methods = 0, EVariant Variant = EVariant::Default)
	{
		FKRKeybinding Binding;
		Binding.Key = Key;
		Binding.Callback = Callback;
		Binding.EvaluationMethod = Methods;
		Binding.Variant = Variant;
		return Binding;
	}

	TArray<FKRKeybinding> MakeBindings()
	{
		FKRKeybinding Tap = Bind(EKeys::E, TEXT("OnTap"));
		Tap.OnKeyUpCallback = TEXT("OnUp");
		FKRKeybinding Combo = Bind(EKeys::R, TEXT("OnCombo"));
		Combo.ComboKey = EKeys::LeftControl;
		return {
			Tap,
			Bind(EKeys::E, TEXT("OnHold"), 0, EVariant::LongPress),
			Combo,
			Bind(EKeys::P, TEXT("OnPreview"), int32(EKeybindingEvaluationMethod::UsePreviewEvent)),
			Bind(EKeys::T, TEXT("OnTap"), int32(EKeybindingEvaluationMethod::AllowKeyRepeat)),
			Bind(EKeys::I, TEXT("OnIgnored")),
			Bind(EKeys::I, TEXT("OnTap")),
			Bind(EKeys::N, TEXT("NoSuchFunction")),
			Bind(EKeys::Gamepad_DPad_Up, TEXT("OnPreview"), int32(EKeybindingEvaluationMethod::UsePreviewEvent)),
		};
	}
}

class Keybindings : public FWidgetFixture
{
public:
	// Bindings go into the class defaults, so this has to happen before a widget is created from
	// them.
	Keybindings() { ChangeDefaults<URecordingWidget>()->Define(MakeBindings()); }

	/** Shows a widget with the focus. */
	template<class T = URecordingWidget> T* ShowFocused()
	{
		T* const Widget = Show<T>();
		Widget->SetKeyboardFocus();
		// Drops what showing and focusing recorded, so that a test compares only the calls its own
		// keys cause.
		Widget->Take();
		return Widget;
	}
};

TEST_F(Keybindings, CallTheirFunctionsForTapsHoldsRepeatsAndCombos)
{
	URecordingWidget* const Widget = ShowFocused();
	// In a script, + presses a key, ~ repeats it, - releases it, and a number lets that many
	// seconds pass. A hold of 0.9 s is still a tap and one of 1.1 s is a long press. Repeats don't
	// restart the time (0.6 + 0.6 is a hold), but a release does. Each script releases every key
	// it pressed, as the same widget serves all cases.
	const struct
	{
		const TCHAR* Keys;
		const TCHAR* Calls;
	} Cases[] = {
		{ TEXT("+E 0.9 -E 0.5"), TEXT("Tap Up") },
		{ TEXT("+E 1.1 -E"), TEXT("Hold Up") },
		{ TEXT("+E 0.6 ~E 0.6 ~E -E"), TEXT("Hold Up") },
		{ TEXT("+E 0.6 -E +E 0.6 -E"), TEXT("Tap Up Tap Up") },
		{ TEXT("+R -R"), TEXT("") },
		{ TEXT("+LeftControl +R -R -LeftControl +R -R"), TEXT("Combo") },
		{ TEXT("+P ~P -P"), TEXT("Preview") },
		{ TEXT("+T ~T ~T -T"), TEXT("Tap Tap Tap") },
		{ TEXT("+I -I"), TEXT("Ignored Tap") },
		{ TEXT("+N -N +Q -Q"), TEXT("") },
		{ TEXT("+Gamepad_LeftTrigger +Gamepad_DPad_Up -Gamepad_DPad_Up -Gamepad_LeftTrigger"), TEXT("") },
	};
	SetConsoleVariable(TEXT("kr.ForceMouseAndKeyboardDeviceType"), TEXT("0"));
	for (const auto& Case : Cases)
	{
		Type(Case.Keys);
		// Take also empties the record, so each case starts afresh.
		EXPECT_EQ(Widget->Take(), Case.Calls) << testing::PrintToString(FString(Case.Keys));
	}
}

TEST_F(Keybindings, LongPressesEndWhenTheFocusLeavesAndAreNotFoundAboveAPopup)
{
	URecordingWidget* const Outer = ShowFocused();
	// Half a second is too short for a long press. The further second typed after the focus is
	// gone would complete it if it were still pending.
	Type(TEXT("+E 0.5"));
	Slate().ClearKeyboardFocus();
	Type(TEXT("1 -E"));
	EXPECT_EQ(Outer->Take(), TEXT(""));
	EXPECT_FALSE(UKRUserWidget::IsLongPressPending(EKeys::E));

	Outer->SetKeyboardFocus();
	Type(TEXT("+E 0.5"));
	Outer->RemoveFromParent();
	// Removes the record of leaving the screen, so that only a late long press could show up
	// below.
	Outer->Take();
	Type(TEXT("1 -E"));
	EXPECT_EQ(Outer->Take(), TEXT(""));

	// The long press of a widget around the focused one counts, unless a popup lies between them.
	for (const bool bIsPopup : { false, true })
	{
		// The inner widget must have no bindings of its own, or it would answer E before the outer
		// one is asked.
		ChangeDefaults<UDerivedRecordingWidget>()->Define({});
		URecordingWidget* const Around = CreateWidget<URecordingWidget>(Player);
		UDerivedRecordingWidget* const Inner = Around->WidgetTree->ConstructWidget<UDerivedRecordingWidget>();
		Around->WidgetTree->RootWidget = Inner;
		// Only the popup flag differs between the two rounds, so it alone decides whether the hold
		// reaches Around.
		Inner->Define({}, bIsPopup);
		Around->AddToViewport();
		Inner->SetKeyboardFocus();
		Around->Take();
		Type(TEXT("+E 1.1 -E"));
		EXPECT_EQ(Around->Take(), bIsPopup ? TEXT("") : TEXT("Hold Up"));
	}
}

TEST_F(Keybindings, APopupTakesTheKeysAndKeepsTheFocusOfKeys)
{
	// Without bindings, whatever happens to W below comes from the popup flag and not from a
	// callback.
	ChangeDefaults<URecordingWidget>()->Define({});
	URecordingWidget* const Elsewhere = Show<URecordingWidget>();
	URecordingWidget* const Popup = ShowFocused();
	Popup->Define({}, true);
	// The popup reports W as handled although nothing is bound to it, which keeps the key from the
	// player's input.
	EXPECT_TRUE(Slate().ProcessKeyDownEvent(FKeyEvent(EKeys::W)));
	EXPECT_FALSE(Player->IsInputKeyDown(EKeys::W));
	Slate().ProcessKeyDownEvent(FKeyEvent(EKeys::Left));
	EXPECT_TRUE(Player->IsInputKeyDown(EKeys::Left)) << "A key that moves the focus goes on to the next widget, and here to the game.";

	// The popup takes the focus back when navigation moved it, but lets a mouse click move it
	// elsewhere.
	Slate().SetKeyboardFocus(Elsewhere->GetCachedWidget(), EFocusCause::Navigation);
	EXPECT_TRUE(Popup->HasKeyboardFocus());
	Slate().SetKeyboardFocus(Elsewhere->GetCachedWidget(), EFocusCause::Mouse);
	EXPECT_TRUE(Elsewhere->HasKeyboardFocus());
}

TEST_F(Keybindings, AreInheritedAsFarAsTheClassesWant)
{
	UDerivedRecordingWidget* const Defaults = ChangeDefaults<UDerivedRecordingWidget>();
	Defaults->Define({ Bind(EKeys::E, TEXT("OnCombo")) });
	// Without UseParentKeybindings a class has just its own bindings, here one instead of the
	// parent's nine.
	EXPECT_EQ(Show<UDerivedRecordingWidget>()->GetCachedKeybindings().Num(), 1);
	Defaults->UseParentKeybindings();
	const TArray<FKRKeybinding>& Merged = Show<UDerivedRecordingWidget>()->GetCachedKeybindings();
	EXPECT_EQ(Merged.Num(), MakeBindings().Num() - 1) << "There is one keybinding for each key and variant. The child's one for E replaces the parent's.";
	// The child's bindings come first in the merged list.
	EXPECT_EQ(Merged[0].Callback, TEXT("OnCombo"));
}

TEST_F(Keybindings, OfAFocusWidgetNeedItsFocusOrItsVisibility)
{
	// Three ways to depend on another widget: E needs the focus in Box, T needs Box to be visible,
	// and M names a widget that isn't in the tree.
	FKRKeybinding OnFocus = Bind(EKeys::E, TEXT("OnTap"));
	OnFocus.FocusWidget.WidgetName = TEXT("Box");
	FKRKeybinding OnSight = Bind(EKeys::T, TEXT("OnCombo"), int32(EKeybindingEvaluationMethod::UseFocusWidgetVisibility));
	OnSight.FocusWidget.WidgetName = TEXT("Box");
	FKRKeybinding Missing = Bind(EKeys::M, TEXT("OnTap"));
	Missing.FocusWidget.WidgetName = TEXT("NoSuchWidget");
	ChangeDefaults<URecordingWidget>()->Define({ OnFocus, OnSight, Missing });

	URecordingWidget* const Widget = CreateWidget<URecordingWidget>(Player);
	UOverlay* const Root = Widget->WidgetTree->ConstructWidget<UOverlay>();
	// The name has to match the WidgetName of the bindings, which is how they find their widget.
	UOverlay* const Box = Widget->WidgetTree->ConstructWidget<UOverlay>(UOverlay::StaticClass(), TEXT("Box"));
	UButton* const Button = Widget->WidgetTree->ConstructWidget<UButton>();
	Widget->WidgetTree->RootWidget = Root;
	Root->AddChild(Box);
	Box->AddChild(Button);
	Widget->AddToViewport();
	Widget->SetKeyboardFocus();
	Widget->Take();

	Type(TEXT("+E -E +T -T +M -M"));
	// E is silent because the focus is on the user widget, outside Box. T answers since Box can be
	// seen. M answers too: a focus widget that can't be found puts no condition on its binding.
	EXPECT_EQ(Widget->Take(), TEXT("Combo Tap"));
	// Box itself stays as it was. Hiding its parent is enough to silence T.
	Root->SetVisibility(ESlateVisibility::Hidden);
	Type(TEXT("+T -T"));
	EXPECT_EQ(Widget->Take(), TEXT(""));
	Root->SetVisibility(ESlateVisibility::Visible);
	// The focus may be on a descendant: Button lies in Box, so E answers now.
	Button->SetKeyboardFocus();
	Type(TEXT("+E -E"));
	EXPECT_EQ(Widget->Take(), TEXT("Tap"));
}

TEST_F(Keybindings, GiveHintsAndHighlightsForAControllerOnly)
{
	const auto Hint = [](const FKey& Key, const TCHAR* Text, const TCHAR* Tag, const TCHAR* Details)
	{
		FKRKeybinding Binding = Bind(Key, TEXT("OnTap"));
		Binding.HintText = FText::FromString(Text);
		Binding.HintTag = Tag;
		Binding.DetailsCallback = Details;
		return Binding;
	};
	URecordingWidget* const Defaults = ChangeDefaults<URecordingWidget>();
	// Of these six, the hints for A and C are expected for "Bar". B has another tag, EditHint
	// turns X down, D names a details function that doesn't exist, and F has no text.
	Defaults->Define({ Hint(EKeys::A, TEXT("plain"), TEXT("Bar"), TEXT("None")), Hint(EKeys::B, TEXT("other"), TEXT("Other"), TEXT("None")),
		Hint(EKeys::C, TEXT("text"), TEXT("Bar"), TEXT("EditHint")), Hint(EKeys::X, TEXT("refused"), TEXT("Bar"), TEXT("EditHint")),
		Hint(EKeys::D, TEXT("missing"), TEXT("Bar"), TEXT("NoSuchFunction")), Hint(EKeys::F, TEXT(""), TEXT("Bar"), TEXT("None")) });
	FKRFocusHighlight Highlight;
	Highlight.FocusWidget.WidgetName = TEXT("Button");
	Highlight.HighlightWidget.WidgetName = TEXT("Label");
	// Both methods are combined in one mask, so gaining and losing the focus affect the colour and
	// the visibility of Label together.
	Highlight.HighlightMethod = int32(EFocusHighlightMethod::SetTextColor) | int32(EFocusHighlightMethod::SetVisibility);
	Defaults->Highlight(Highlight);

	URecordingWidget* const Widget = CreateWidget<URecordingWidget>(Player);
	UOverlay* const Root = Widget->WidgetTree->ConstructWidget<UOverlay>();
	UButton* const Button = Widget->WidgetTree->ConstructWidget<UButton>(UButton::StaticClass(), TEXT("Button"));
	UTextBlock* const Label = Widget->WidgetTree->ConstructWidget<UTextBlock>(UTextBlock::StaticClass(), TEXT("Label"));
	Widget->WidgetTree->RootWidget = Root;
	Root->AddChild(Button);
	Root->AddChild(Label);
	Widget->AddToViewport();

	TArray<FKRKeyHint> Hints;
	Widget->GetKeyHints(TEXT("Bar"), Hints);
	EXPECT_TRUE(Hints.IsEmpty());
	// GetKeyHints has left the array empty for the same tag, so the filtering is checked through
	// this call instead.
	Widget->CollectKeyHints(TEXT("Bar"), Hints);
	// Stops the test here on a wrong count, because the next lines index the array.
	ASSERT_EQ(Hints.Num(), 2);
	EXPECT_EQ(Hints[0].HintText.ToString(), TEXT("plain"));
	EXPECT_EQ(Hints[1].HintText.ToString(), TEXT("edited"));

	FWidgetPath Path;
	ASSERT_TRUE(Slate().FindPathToWidget(Button->TakeWidget(), Path));
	// The first path is the old focus and the second the new one. An empty old path means that
	// Button gains the focus; the call below swaps them to take it away.
	Widget->ForwardFocusChange({}, Path, FFocusEvent());
	EXPECT_NE(Label->GetColorAndOpacity(), FLinearColor::White);
	Widget->ForwardFocusChange(Path, {}, FFocusEvent());
	EXPECT_EQ(Label->GetColorAndOpacity(), FLinearColor::White);
	EXPECT_EQ(Label->GetVisibility(), ESlateVisibility::Collapsed);
}
