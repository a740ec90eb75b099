// The widgets of the user interface below the level of objects: lists, trees, text boxes and menus.

#include "SlateFixture.h"
#include "Widgets/Input/SComboBox.h"
#include "Widgets/Input/SEditableTextBox.h"
#include "Widgets/SBoxPanel.h"
#include "Widgets/SWindow.h"
#include "Widgets/Text/STextBlock.h"
#include "Widgets/Views/STreeView.h"

#include <gtest/gtest.h>

namespace
{
	// The item of both views. They hold it by shared pointer, so two leaves with the same name are
	// still two items.
	struct FLeaf
	{
		FString Name;
		TArray<TSharedPtr<FLeaf>> Children;
	};
	using FLeafPtr = TSharedPtr<FLeaf>;

	FLeafPtr MakeLeaf(const TCHAR* Name, const TArray<FLeafPtr>& Children = {}) { return MakeShared<FLeaf>(FLeaf{ Name, Children }); }
}

// Drives Slate widgets in a window without any user widget around them. What the callbacks report
// is gathered in Events, and a test compares the whole text at once, so order and repeats count
// too. FSlateScope is a base class and is therefore constructed before Window and destroyed after
// it.
class SlateWidgets : public FSlateScope, public testing::Test
{
public:
	void Show(const TSharedRef<SWidget>& Widget) { Window->SetContent(Widget); }
	// The views make and drop their rows in a tick, so a test has to tick before it asks for a
	// row.
	void Tick() { Window->TickTree(0.0, 0.1f); }
	void Press(const FKey& Key)
	{
		Slate().ProcessKeyDownEvent(FKeyEvent(Key));
		Slate().ProcessKeyUpEvent(FKeyEvent(Key));
		Tick();
	}
	void Click(const TSharedRef<SWidget>& Widget)
	{
		ClickWidget(Widget);
		Tick();
	}
	/** Returns what has happened since the last time. */
	FString Take() { return std::exchange(Events, FString()); }

	TSharedRef<ITableRow> MakeRow(FLeafPtr Leaf, const TSharedRef<STableViewBase>& Owner)
	{
		// The count shows whether a view makes rows for more items than it displays.
		++NumRowsMade;
		return SNew(STableRow<FLeafPtr>, Owner).Padding(FMargin(5.f, 2.f))[SNew(STextBlock).Text(FText::FromString(Leaf->Name))];
	}
	void OnSelected(FLeafPtr Leaf, ESelectInfo::Type Reason)
	{
		// Indexed by ESelectInfo::Type, so the order must be that of the enum: OnKeyPress,
		// OnNavigation, OnMouseClick, Direct.
		static const TCHAR* const Reasons[] = { TEXT("key"), TEXT("arrow"), TEXT("mouse"), TEXT("code") };
		// The leaf is null when a selection is cleared.
		Events += FString::Printf(TEXT("%s by %s. "), Leaf ? *Leaf->Name : TEXT("nothing"), Reasons[Reason]);
	}

	TSharedRef<SWindow> Window = MakeShared<SWindow>();
	FString Events;
	int32 NumRowsMade = 0;
};

TEST_F(SlateWidgets, AListMakesTheRowsInViewAndTellsWhyItsSelectionChanges)
{
	// The list keeps a pointer to this array, so the array must outlive it.
	TArray<FLeafPtr> Items;
	for (int32 Index = 0; Index < 500; ++Index)
	{
		Items.Add(MakeLeaf(*FString::FromInt(Index)));
	}
	const TSharedRef<SListView<FLeafPtr>> List = SNew(SListView<FLeafPtr>)
													 .ListItemsSource(&Items)
													 .SelectionMode(ESelectionMode::Single)
													 .OnGenerateRow_Lambda(
														 [this](FLeafPtr Leaf, const TSharedRef<STableViewBase>& Owner) { return MakeRow(Leaf, Owner); })
													 .OnSelectionChanged_Lambda([this](FLeafPtr Leaf, ESelectInfo::Type Reason) { OnSelected(Leaf, Reason); });
	// Stands in for a layout: 10 of the 500 items are in view.
	List->SetNumRowsInView(10);
	Show(List);
	Tick();
	EXPECT_EQ(NumRowsMade, 10);
	Slate().SetKeyboardFocus(List);
	Press(EKeys::Down);
	Press(EKeys::Down);
	Press(EKeys::Enter);
	Press(EKeys::End);
	Press(EKeys::Down);
	// The first Down selects item 0 and the second item 1. Enter reports item 1 again, this time
	// by key. End jumps to 499, where a further Down changes nothing and tells nothing.
	EXPECT_EQ(Take(), TEXT("0 by arrow. 1 by arrow. 1 by key. 499 by arrow. "));
	// The list has scrolled to its end, so item 0 has lost its row.
	EXPECT_FALSE(List->WidgetFromItem(Items[0]));
	ASSERT_TRUE(List->WidgetFromItem(Items[499]));
	Click(List->WidgetFromItem(Items[495])->AsWidget());
	// A second click on the selected item tells nothing, while setting the same selection from
	// code does tell.
	Click(List->WidgetFromItem(Items[495])->AsWidget());
	List->SetSelection(Items[495]);
	// Takes away the selected item 495 with its neighbors. The list does not watch the array, so
	// it needs the request below to notice and clear its selection.
	Items.RemoveAt(490, 10);
	List->RequestListRefresh();
	Tick();
	EXPECT_EQ(Take(), TEXT("495 by mouse. 495 by code. nothing by code. "));
	// Item 489 is the last one now, and the view has moved back to it.
	EXPECT_TRUE(List->WidgetFromItem(Items[489]));
}

TEST_F(SlateWidgets, ATreeShowsTheChildrenOfExpandedItems)
{
	const TArray<FLeafPtr> Roots = { MakeLeaf(TEXT("a"), { MakeLeaf(TEXT("a1"), { MakeLeaf(TEXT("a11")) }), MakeLeaf(TEXT("a2")) }), MakeLeaf(TEXT("b")) };
	const TSharedRef<STreeView<FLeafPtr>> Tree = SNew(STreeView<FLeafPtr>)
													 .TreeItemsSource(&Roots)
													 .SelectionMode(ESelectionMode::Single)
													 .OnGetChildren_Lambda([](FLeafPtr Leaf, TArray<FLeafPtr>& OutChildren) { OutChildren = Leaf->Children; })
													 .OnGenerateRow_Lambda(
														 [this](FLeafPtr Leaf, const TSharedRef<STableViewBase>& Owner) { return MakeRow(Leaf, Owner); })
													 .OnSelectionChanged_Lambda([this](FLeafPtr Leaf, ESelectInfo::Type Reason) { OnSelected(Leaf, Reason); });
	Show(Tree);
	Tick();
	Slate().SetKeyboardFocus(Tree);
	// Right opens a and then a1, which puts a1 and a11 among the rows that Down walks through to
	// b. Three times Up leads back to a1, and Left closes it.
	for (const FKey& Key : { EKeys::Down, EKeys::Right, EKeys::Down, EKeys::Right, EKeys::Down, EKeys::Down, EKeys::Down, EKeys::Up, EKeys::Up, EKeys::Up,
			 EKeys::Left, EKeys::Down })
	{
		Press(Key);
	}
	// Twelve keys give nine events, because opening and closing select nothing. The last Down goes
	// from a1 straight to a2, since a11 is no longer shown.
	EXPECT_EQ(Take(), TEXT("a by arrow. a1 by arrow. a11 by arrow. a2 by arrow. b by arrow. a2 by arrow. a11 by arrow. a1 by arrow. a2 by arrow. "));
}

TEST_F(SlateWidgets, ATextBoxReportsChangesAndWhatEndsThem)
{
	TSharedPtr<SEditableTextBox> Box;
	TSharedPtr<SButton> Button;
	// The number is the ETextCommit value: 1 for Enter, 2 for moving the focus away.
	const auto Note = [this](const FText& Text, ETextCommit::Type Type) { Events += FString::Printf(TEXT("%s!%d "), *Text.ToString(), int32(Type)); };
	Show(SNew(SVerticalBox)
		+ SVerticalBox::Slot().AutoHeight()[SAssignNew(Box, SEditableTextBox)
				.Text(FText::FromString(TEXT("old")))
				.SelectAllTextWhenFocused(true)
				.ClearKeyboardFocusOnCommit(false)
				.OnTextChanged_Lambda([this](const FText& Text) { Events += Text.ToString() + TEXT(" "); })
				.OnTextCommitted_Lambda(Note)]
		+ SVerticalBox::Slot().FillHeight(1.f)[SAssignNew(Button, SButton)
				.Text(FText::FromString(TEXT("OK")))
				.OnClicked_Lambda(
					[this]
					{
						Events += TEXT("click ");
						return FReply::Handled();
					})]);
	// Focusing selects the whole "old", so the first typed character replaces it.
	Slate().SetKeyboardFocus(Box);
	TypeCharacters(TEXT("ab"));
	Press(EKeys::BackSpace);
	Press(EKeys::Enter);
	// Works only because the box keeps the focus after Enter. Tab then moves on to the button,
	// which commits the text a second time, and the next Enter presses the button.
	Press(EKeys::Tab);
	Press(EKeys::Enter);
	Click(Button.ToSharedRef());
	// The box already holds "a", so this reports nothing.
	Box->SetText(FText::FromString(TEXT("a")));
	Box->SetText(FText::GetEmpty());
	// The two spaces at the end belong to the second click and to the change to an empty text.
	EXPECT_EQ(Take(), TEXT("a ab a a!1 a!2 click click  "));
}
