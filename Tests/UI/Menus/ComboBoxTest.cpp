// The searchable combo box.

#include "MenuFixture.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"
#include "Serialization/ObjectAndNameAsStringProxyArchive.h"
#include "SetValue.h"
#include "UI/KRComboBoxSearch.h"
#include "UObject/EditorObjectVersion.h"
#include "Widgets/Text/STextBlock.h"
#include "SeedOf.h"

namespace
{
	/** What the combo box should do, in plain steps. Options are numbered in the order of their addition. */
	struct FComboModel
	{
		// The id tells options with equal texts apart and stays valid when others are removed. Ids
		// start at 1, so 0 stands for no option.
		struct FOption
		{
			int32 Id;
			FString Text;
		};

		// Returns the first match ignoring case, so "Tin" may find "tin", or INDEX_NONE if there
		// is none.
		int32 Find(const FString& Text) const
		{
			return Options.IndexOfByPredicate([&Text](const FOption& Each) { return Each.Text.Equals(Text, ESearchCase::IgnoreCase); });
		}
		FString TextOf(int32 Id) const
		{
			const FOption* const Option = Options.FindByPredicate([Id](const FOption& Each) { return Each.Id == Id; });
			return Option ? Option->Text : FString();
		}
		/** The list tells that this option is selected now. */
		void ListChanged(int32 Id)
		{
			InList = Id;
			// Only a change of the committed option is an event. Changes made from code are logged
			// with /3.
			if (Id != Committed)
			{
				Committed = Current = Id;
				SelectedText = TextOf(Id);
				Events += FString::Printf(TEXT("%s/3 "), *SelectedText);
			}
		}
		void Select(int32 Index)
		{
			if (!Options.IsValidIndex(Index))
			{
				return;
			}
			// The choice moves even if the text does not. After option 1 "tin", selecting option 2
			// "Tin" sets Current to 2, but Committed stays 1, the text stays "tin" and no event is
			// written.
			Current = Options[Index].Id;
			if (!SelectedText.Equals(Options[Index].Text, ESearchCase::IgnoreCase))
			{
				SelectedText = Options[Index].Text;
				ListChanged(Current);
			}
		}
		void Clear()
		{
			Current = 0;
			if (InList)
			{
				ListChanged(0);
			}
		}
		bool Remove(const FString& Text)
		{
			// Removing the current option clears the selection. Removing the committed one while
			// another is current moves the list to the current one, which is an event. Other
			// removals are silent. With ids 1 and 2 both "tin", 1 committed and 2 current,
			// removing "tin" writes "tin/3 " once more.
			const int32 Index = Find(Text);
			if (Index != INDEX_NONE)
			{
				if (Options[Index].Id == Current)
				{
					Clear();
				}
				else if (Options[Index].Id == Committed)
				{
					ListChanged(Current);
				}
				Options.RemoveAt(Index);
			}
			return Index != INDEX_NONE;
		}
		void Rebuild()
		{
			// A rebuilt widget looks its selection up by text, so it may land on an earlier option
			// with the same text. No event is written, and without a match Current stays.
			const int32 Index = Find(SelectedText);
			Current = Index != INDEX_NONE ? Options[Index].Id : Current;
			InList = Committed = Current;
		}

		TArray<FOption> Options;
		FString SelectedText, Events;
		// Current is the option that the box reports, Committed the last one announced, and InList
		// the one selected in the list.
		int32 Current = 0, Committed = 0, InList = 0, LastId = 0;
	};
}

class ComboBox : public FMenuFixture
{
public:
	ComboBox()
	{
		Box->OnSelectionChanged.AddDynamic(Log.Get(), &UMenuLog::OnSelectionChanged);
		Box->OnOpening.AddDynamic(Log.Get(), &UMenuLog::OnOpening);
	}

	/** Returns the first widget of a type inside another one, or the text block with a text. */
	static TSharedPtr<SWidget> Find(const TSharedPtr<SWidget>& Root, const TCHAR* Type, const TCHAR* Text = nullptr)
	{
		// Searches depth first. A child is compared before its visibility matters, but nothing
		// inside an invisible one is looked at. Text may be given for STextBlock only, since the
		// cast is unchecked, and it is compared with case.
		for (const TSharedRef<SWidget>& Child : Root->GetChildWidgets())
		{
			if (Child->GetType() == Type && (!Text || StaticCastSharedRef<STextBlock>(Child)->GetText().ToString().Equals(Text)))
			{
				return Child;
			}
			if (const TSharedPtr<SWidget> Found = Child->GetVisibility().IsVisible() ? Find(Child, Type, Text) : nullptr)
			{
				return Found;
			}
		}
		return nullptr;
	}
	/** Returns the texts of the rows that the player sees. */
	FString GetRows() const
	{
		FString Texts;
		const TSharedPtr<SWidget> List = Find(Box->GetCachedWidget(), TEXT("SComboListType"));
		for (const TSharedRef<SWidget>& Row : List ? List->GetChildWidgets() : TArray<TSharedRef<SWidget>>())
		{
			// Rows that are hidden or have no text block add nothing, and without a list the
			// result is empty.
			const TSharedPtr<SWidget> Block = Row->GetVisibility().IsVisible() ? Find(Row, TEXT("STextBlock")) : nullptr;
			Texts += Block ? StaticCastSharedPtr<STextBlock>(Block)->GetText().ToString() + TEXT(";") : FString();
		}
		return Texts;
	}
	void ClickButton() { Click(Find(Box->GetCachedWidget(), TEXT("SButton")).ToSharedRef()); }
	void ClickRow(const TCHAR* Text) { Click(Find(Find(Box->GetCachedWidget(), TEXT("SComboListType")), TEXT("STextBlock"), Text).ToSharedRef()); }
	void Search(const TCHAR* Text)
	{
		Slate().SetKeyboardFocus(Find(Box->GetCachedWidget(), TEXT("SEditableTextBox")));
		TypeText(Text);
	}

	UKRComboBoxSearch* const Box = ShowPlain<UKRComboBoxSearch>();
};

TEST_F(ComboBox, FollowsItsModelThroughRandomEdits)
{
	FComboModel Model;
	UUserWidget* const Frame = Box->GetTypedOuter<UUserWidget>();
	FRandomStream Random(SeedOf(11));
	static const TCHAR* const Texts[] = { TEXT("tin"), TEXT("Tin"), TEXT("clay"), TEXT("CLAY"), TEXT("reed"), TEXT("") };
	for (int32 Step = 0; Step < 3000; ++Step)
	{
		const FString Text = Texts[Random.RandHelper(UE_ARRAY_COUNT(Texts))];
		// Includes -1 and indices past the end, which must leave the selection alone.
		const int32 Index = Random.RandRange(-1, 8);
		switch (Random.RandHelper(12))
		{
		case 0:
		case 1:
		case 2:
			Box->AddOption(Text);
			Model.Options.Add({ ++Model.LastId, Text });
			break;
		case 3:
		case 4: ASSERT_EQ(Box->RemoveOption(Text), Model.Remove(Text)); break;
		case 5:
			Box->ClearSelection();
			Model.Clear();
			break;
		case 6:
			Box->SetSelectedOption(Text);
			Model.Select(Model.Find(Text));
			break;
		// The model has no step for passing time, so time may change nothing.
		case 7: Advance(0.1); break;
		case 8:
			if (Random.RandHelper(5) == 0)
			{
				Box->ClearOptions();
				Model.Clear();
				Model.Options.Reset();
			}
			break;
		case 9:
			Frame->RemoveFromParent();
			ASSERT_FALSE(Box->IsConstructed() || Box->IsOpen());
			Frame->AddToViewport();
			Model.Rebuild();
			break;
		default: Box->SetSelectedIndex(Index); Model.Select(Index);
		}
		const int32 Selected = Model.Options.IndexOfByPredicate([&Model](const FComboModel::FOption& Each) { return Each.Id == Model.Current; });
		// Both logs are emptied here, so a step is compared with its own events.
		ASSERT_EQ(UMenuLog::Take(), std::exchange(Model.Events, FString())) << Step;
		ASSERT_EQ(Box->GetOptionCount(), Model.Options.Num()) << Step;
		ASSERT_EQ(Box->GetSelectedIndex(), Selected) << Step;
		ASSERT_TRUE(Box->GetOptionAtIndex(Index) == (Model.Options.IsValidIndex(Index) ? Model.Options[Index].Text : FString())) << Step;
		ASSERT_EQ(Box->FindOptionIndex(Text), Model.Find(Text)) << Step;
	}
}

TEST_F(ComboBox, SearchesAndCommitsWhatThePlayerChooses)
{
	for (const TCHAR* const Option : { TEXT("Tin Ore"), TEXT("Tin Plate"), TEXT("Clay"), TEXT("tin ore") })
	{
		Box->AddOption(Option);
	}
	ClickButton();
	EXPECT_TRUE(Box->IsOpen());
	EXPECT_EQ(GetRows(), TEXT("Tin Ore;Tin Plate;Clay;tin ore;"));

	// Arrow keys commit nothing until the player confirms.
	Type(TEXT("+Down -Down +Down -Down"));
	EXPECT_EQ(UMenuLog::Take(), TEXT("opening "));
	// Two presses of Down led from nothing over Tin Ore to Tin Plate, which Enter now commits.
	Type(TEXT("+Enter -Enter 0.1"));
	EXPECT_EQ(UMenuLog::Take(), TEXT("Tin Plate/0 "));
	EXPECT_FALSE(Box->IsOpen());
	EXPECT_TRUE(Box->HasFocusedDescendants());

	// Closing the menu restores the highlight. A click on the open button commits it.
	ClickButton();
	Type(TEXT("+Down -Down +Escape -Escape 0.1"));
	EXPECT_FALSE(Box->IsOpen());
	ClickButton();
	// Down starts from the committed Tin Plate again and reaches Clay. Had Escape kept the
	// highlight on Clay, this press would end on "tin ore".
	Type(TEXT("+Down -Down"));
	ClickButton();
	EXPECT_EQ(UMenuLog::Take(), TEXT("opening opening Clay/3 "));
	EXPECT_FALSE(Box->IsOpen());

	// Searching drops the committed option, so choosing it again counts as a change.
	ClickButton();
	Search(TEXT("tin o"));
	EXPECT_EQ(GetRows(), TEXT("Tin Ore;tin ore;"));
	// Typed after the text already there, the x makes "tin ox", which matches nothing. Backspace
	// returns to "tin o".
	Search(TEXT("x"));
	EXPECT_EQ(GetRows(), TEXT(""));
	Type(TEXT("+BackSpace -BackSpace 0.1"));
	EXPECT_EQ(GetRows(), TEXT("Tin Ore;tin ore;"));
	ClickRow(TEXT("tin ore"));
	// Index 3 and not 0: "Tin Ore" differs just by case, and the clicked row decides.
	EXPECT_EQ(Box->GetSelectedIndex(), 3);
	ClickButton();
	EXPECT_EQ(GetRows(), TEXT("Tin Ore;Tin Plate;Clay;tin ore;"));
	ClickRow(TEXT("tin ore"));
	EXPECT_EQ(UMenuLog::Take(), TEXT("opening tin ore/2 opening tin ore/2 "));

	// The menu closes when the focus goes elsewhere, and does not take it back.
	UButton* const Other = ShowPlain<UButton>();
	ClickButton();
	Other->SetKeyboardFocus();
	EXPECT_FALSE(Box->IsOpen());
	EXPECT_TRUE(Other->HasKeyboardFocus());
}

TEST_F(ComboBox, KeepsTheSelectionWhenOtherOptionsAreRemoved)
{
	for (const TCHAR* const Option : { TEXT("tin"), TEXT("tin"), TEXT("clay") })
	{
		Box->AddOption(Option);
	}
	Box->SetSelectedIndex(0);
	// Same text, so no event yet. Removing "tin" takes the first one, which is still the committed
	// one, and the list moves to the second: this gives the second "tin/3".
	Box->SetSelectedIndex(1);
	Box->RemoveOption(TEXT("tin"));
	EXPECT_EQ(UMenuLog::Take(), TEXT("tin/3 tin/3 "));
	ClickButton();
	Type(TEXT("+Down -Down 0.1"));
	Box->RemoveOption(TEXT("clay"));
	Advance(0.1);
	EXPECT_TRUE(Box->IsOpen());
	EXPECT_EQ(Box->GetSelectedOption(), TEXT("tin"));
	EXPECT_EQ(UMenuLog::Take(), TEXT("opening ")) << "The arrow keys had only highlighted the option.";

	// Whoever hears of the selection may remove the rest.
	Box->AddOption(TEXT("clay"));
	Box->SetSelectedIndex(1);
	Log->ComboBox = Box;
	Box->OnSelectionChanged.AddDynamic(Log.Get(), &UMenuLog::EmptyComboBox);
	// Losing the selection is announced from inside RemoveOption, which therefore cannot count on
	// its index or on any option still being there afterwards.
	EXPECT_TRUE(Box->RemoveOption(TEXT("clay")));
	EXPECT_EQ(Box->GetOptionCount(), 0);
}

TEST_F(ComboBox, ShowsTheWidgetsOfContentAndLoadsItsDefaultsOnce)
{
	Box->OnGenerateWidgetEvent.BindUFunction(Log.Get(), TEXT("MakeOption"));
	Box->AddOption(TEXT("own"));
	Box->AddOption(TEXT("plain"));
	ClickButton();
	EXPECT_EQ(GetRows(), TEXT("plain;")) << "Only an option without a widget of its own is a plain text.";

	UKRComboBoxSearch* const Loaded = NewObject<UKRComboBoxSearch>();
	SetValue<TArray<FString>>(Loaded, TEXT("DefaultOptions"), { TEXT("a"), TEXT("b") });
	// Both loading steps run here, and the count below must be 2, not 4.
	Loaded->PostInitProperties();
	Loaded->PostLoad();
	EXPECT_EQ(Loaded->GetOptionCount(), 2);
	EXPECT_TRUE(Loaded->EnableGamepadNavigationMode);

	TArray<uint8> Bytes;
	FMemoryWriter Writer(Bytes);
	FObjectAndNameAsStringProxyArchive Saved(Writer, false);
	Loaded->Serialize(Saved);
	FMemoryReader Reader(Bytes);
	FObjectAndNameAsStringProxyArchive Old(Reader, false);
	// Set before Serialize, so that the data is read as one version older than the navigation
	// mode.
	Old.SetCustomVersion(FEditorObjectVersion::GUID, FEditorObjectVersion::ComboBoxControllerSupportUpdate - 1, TEXT("Dev-Editor"));
	Loaded->Serialize(Old);
	Loaded->PostLoad();
	EXPECT_FALSE(Loaded->EnableGamepadNavigationMode) << "Older objects did not have the mode.";
}
