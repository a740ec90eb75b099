#pragma once

#include "Framework/Application/SlateApplication.h"
#include "Widgets/Views/STableViewBase.h"

/** The delegates of the views. Items are pointers, and null stands for none. */
template<typename ItemType> struct TSlateDelegates
{
	using FOnGenerateRow = TDelegate<TSharedRef<ITableRow>(ItemType, const TSharedRef<STableViewBase>&)>;
	using FOnSelectionChanged = TDelegate<void(ItemType, ESelectInfo::Type)>;
	using FOnMouseButtonClick = TDelegate<void(ItemType)>;
	using FOnEntryInitialized = TDelegate<void(ItemType, const TSharedRef<ITableRow>&)>;
	using FOnRowReleased = TDelegate<void(const TSharedRef<ITableRow>&)>;
	using FOnGetChildren = TDelegate<void(ItemType, TArray<ItemType>&)>;
};

/**
 * A list of items, which belong to somebody else. Each item occurs once.
 *
 * Arrow keys move the selection with the reason OnNavigation, and a key that accepts selects with OnKeyPress.
 */
template<typename ItemType> class SListView : public STableViewBase
{
public:
	using FOnGenerateRow = typename TSlateDelegates<ItemType>::FOnGenerateRow;
	using FOnSelectionChanged = typename TSlateDelegates<ItemType>::FOnSelectionChanged;
	using FOnMouseButtonClick = typename TSlateDelegates<ItemType>::FOnMouseButtonClick;
	using FOnEntryInitialized = typename TSlateDelegates<ItemType>::FOnEntryInitialized;
	using FOnRowReleased = typename TSlateDelegates<ItemType>::FOnRowReleased;

	SLATE_BEGIN_ARGS(SListView)
		: _ListItemsSource(nullptr)
		, _SelectionMode(ESelectionMode::Multi)
		, _IsFocusable(true)
		, _ScrollBarStyle(&FCoreStyle::Get().GetWidgetStyle<FScrollBarStyle>(TEXT("ScrollBar")))
	{}
	/** The array must live as long as the widget. */
	SLATE_ARGUMENT(const TArray<ItemType>*, ListItemsSource)
	SLATE_EVENT(FOnGenerateRow, OnGenerateRow)
	SLATE_EVENT(FOnEntryInitialized, OnEntryInitialized)
	SLATE_EVENT(FOnRowReleased, OnRowReleased)
	SLATE_EVENT(FOnSelectionChanged, OnSelectionChanged)
	SLATE_EVENT(FOnMouseButtonClick, OnMouseButtonClick)
	SLATE_ARGUMENT(ESelectionMode::Type, SelectionMode)
	SLATE_ARGUMENT(bool, IsFocusable)
	/** Replaces the view's own scroll bar. */
	SLATE_ARGUMENT(TSharedPtr<SScrollBar>, ExternalScrollbar)
	SLATE_STYLE_ARGUMENT(FScrollBarStyle, ScrollBarStyle)
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs)
	{
		ItemsSource = InArgs._ListItemsSource;
		OnGenerateRow = InArgs._OnGenerateRow;
		OnEntryInitialized = InArgs._OnEntryInitialized;
		OnRowReleased = InArgs._OnRowReleased;
		OnSelectionChanged = InArgs._OnSelectionChanged;
		OnMouseButtonClick = InArgs._OnMouseButtonClick;
		SelectionMode = InArgs._SelectionMode;
		ConstructChildren(InArgs._ExternalScrollbar, InArgs._ScrollBarStyle, InArgs._IsFocusable);
		RequestListRefresh();
	}

	// --- Rows ---

	/** Returns null unless the item is in view. */
	TSharedPtr<ITableRow> WidgetFromItem(const ItemType& InItem) const
	{
		const FRow* const Row = FindRow(InItem);
		return Row ? Row->Widget.ToSharedPtr() : nullptr;
	}
	/** Scrolls at the next tick. */
	void RequestScrollIntoView(ItemType Item, const uint32 UserIndex = 0)
	{
		ItemToScrollTo = Item;
		RequestListRefresh();
	}
	virtual int32 GetNumItemsBeingObserved() const override { return ItemsSource ? ItemsSource->Num() : 0; }

	// --- Selection ---

	/** These two always call OnSelectionChanged, even if the selection stays the same. */
	void SetSelection(const ItemType& SoleSelectedItem, ESelectInfo::Type SelectInfo = ESelectInfo::Direct)
	{
		const ItemType Item = SoleSelectedItem;
		SelectedItems.Reset();
		SetItemSelection(Item, true, SelectInfo);
	}
	void SetItemSelection(const ItemType& InItem, bool bSelected, ESelectInfo::Type SelectInfo = ESelectInfo::Direct)
	{
		if (SelectionMode != ESelectionMode::None)
		{
			Private_SetItemSelection(InItem, bSelected, SelectInfo != ESelectInfo::Direct);
			SignalSelectionChanged(SelectInfo);
		}
	}
	/** Clears the selection. Does not call OnSelectionChanged if nothing was selected. */
	void ClearSelection()
	{
		if (!SelectedItems.IsEmpty())
		{
			SelectedItems.Reset();
			SignalSelectionChanged(ESelectInfo::Direct);
		}
	}
	/** Returns the items in the order in which they were selected. */
	TArray<ItemType> GetSelectedItems() const { return SelectedItems; }
	int32 GetNumItemsSelected() const { return SelectedItems.Num(); }
	bool IsItemSelected(const ItemType& InItem) const { return SelectedItems.Contains(InItem); }

	/** Changes the selection without calling OnSelectionChanged. */
	void Private_SetItemSelection(const ItemType& TheItem, bool bShouldBeSelected, bool bWasUserDirected = false)
	{
		if (bShouldBeSelected && SelectionMode != ESelectionMode::Multi)
		{
			SelectedItems.RemoveAll([&TheItem](const ItemType& Each) { return Each != TheItem; });
		}
		if (bShouldBeSelected)
		{
			SelectedItems.AddUnique(TheItem);
		}
		else
		{
			SelectedItems.Remove(TheItem);
		}
		if (bWasUserDirected || bShouldBeSelected)
		{
			SelectorItem = TheItem;
		}
	}

	// --- Keys ---

	virtual FReply OnKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) override
	{
		RefreshIfPending();
		if (SelectionMode != ESelectionMode::None && GetNumItemsBeingObserved() > 0 && !InKeyEvent.IsAltDown())
		{
			const int32 Current = FindItemIndex(SelectorItem);
			const EUINavigation Direction = FSlateApplication::Get().GetNavigationDirectionFromKey(InKeyEvent);
			const FKey Key = InKeyEvent.GetKey();
			const int32 Target = Direction == EUINavigation::Up ? FindShownItem(Current - 1, -1)
				: Direction == EUINavigation::Down              ? FindShownItem(Current + 1, 1)
				: Key == EKeys::Home                            ? FindShownItem(0, 1)
				: Key == EKeys::End                             ? FindShownItem(GetNumItemsBeingObserved() - 1, -1)
																: INDEX_NONE;
			if (Target != INDEX_NONE)
			{
				const ItemType Item = (*ItemsSource)[Target];
				SetSelection(Item, ESelectInfo::OnNavigation);
				RequestScrollIntoView(Item, InKeyEvent.GetUserIndex());
				return FReply::Handled();
			}
			if (Current != INDEX_NONE && FSlateApplication::Get().GetNavigationActionFromKey(InKeyEvent) == EUINavigationAction::Accept)
			{
				SetSelection(ItemType(SelectorItem), ESelectInfo::OnKeyPress);
				return FReply::Handled();
			}
		}
		return STableViewBase::OnKeyDown(MyGeometry, InKeyEvent);
	}

protected:
	struct FRow
	{
		ItemType Item;
		TSharedRef<ITableRow> Widget;
	};
	template<typename RowItemType> friend class STableRow;

	/** Calls OnSelectionChanged with the first selected item, even if it is the same as before. */
	void SignalSelectionChanged(ESelectInfo::Type SelectInfo)
	{
		OnSelectionChanged.ExecuteIfBound(SelectedItems.IsEmpty() ? ItemType() : ItemType(SelectedItems[0]), SelectInfo);
	}
	/** Selects the item of a row that was clicked. With bAlwaysSignals, calls OnSelectionChanged even if the item was already selected. */
	void OnRowClicked(const ITableRow& Row, bool bAlwaysSignals)
	{
		const FRow* const Clicked = Rows.FindByPredicate([&Row](const FRow& Each) { return &Each.Widget.Get() == &Row; });
		if (!Clicked)
		{
			return;
		}
		const ItemType Item = Clicked->Item; // copied, because the delegate may change the list
		const bool bWasSelected = IsItemSelected(Item);
		const bool bToggles = SelectionMode == ESelectionMode::SingleToggle;
		if (SelectionMode != ESelectionMode::None && (!bWasSelected || bAlwaysSignals || bToggles))
		{
			SelectedItems.Reset();
			Private_SetItemSelection(Item, !bWasSelected || !bToggles, true);
			SignalSelectionChanged(ESelectInfo::OnMouseClick);
		}
		OnMouseButtonClick.ExecuteIfBound(ItemType(Item));
	}

	int32 FindItemIndex(const ItemType& Item) const { return ItemsSource ? ItemsSource->Find(Item) : INDEX_NONE; }
	const FRow* FindRow(const ItemType& Item) const
	{
		return Rows.FindByPredicate([&Item](const FRow& Each) { return Each.Item == Item; });
	}
	/** Returns the first item from the index on whose row is not collapsed; -1 if there is none. */
	int32 FindShownItem(int32 Index, int32 Step) const
	{
		while (ItemsSource && ItemsSource->IsValidIndex(Index))
		{
			const FRow* const Row = FindRow((*ItemsSource)[Index]);
			if (!Row || Row->Widget->AsWidget()->GetVisibility() != EVisibility::Collapsed)
			{
				return Index;
			}
			Index += Step;
		}
		return INDEX_NONE;
	}
	void ReleaseRow(const FRow& Row)
	{
		RemoveChildWidget(Row.Widget->AsWidget());
		OnRowReleased.ExecuteIfBound(Row.Widget);
	}

	virtual void RefreshRows() override
	{
		const int32 NumItems = GetNumItemsBeingObserved();
		const int32 ScrollTarget = ItemToScrollTo ? FindItemIndex(ItemToScrollTo) : INDEX_NONE;
		if (ScrollTarget != INDEX_NONE && (ScrollTarget < FirstItemInView || !FindRow(ItemToScrollTo)))
		{
			FirstItemInView = FMath::Min(ScrollTarget, FMath::Max(0, NumItems - NumRowsInView));
		}
		FirstItemInView = FMath::Clamp(FirstItemInView, 0, FMath::Max(0, NumItems - 1));

		// A row is kept as long as its item is in view.
		TArray<FRow> OldRows = MoveTemp(Rows);
		TArray<FRow> NewRows;
		Rows.Reset();
		int32 NumShown = 0;
		for (int32 Index = FirstItemInView; ItemsSource && ItemsSource->IsValidIndex(Index) && NumShown < NumRowsInView; ++Index)
		{
			const ItemType Item = (*ItemsSource)[Index];
			const int32 Old = OldRows.IndexOfByPredicate([&Item](const FRow& Each) { return Each.Item == Item; });
			Rows.Add({ Item, Old != INDEX_NONE ? OldRows[Old].Widget : GenerateRow(Item) });
			if (Old != INDEX_NONE)
			{
				OldRows.RemoveAt(Old);
			}
			else
			{
				NewRows.Add(Rows.Last());
			}
			NumShown += Rows.Last().Widget->AsWidget()->GetVisibility() != EVisibility::Collapsed;
		}
		for (const FRow& Row : OldRows)
		{
			ReleaseRow(Row);
		}
		for (int32 Index = 0; Index < Rows.Num(); ++Index)
		{
			const TSharedRef<SWidget> Row = Rows[Index].Widget->AsWidget();
			if (!GetChildWidgets().IsValidIndex(Index) || GetChildWidgets()[Index] != Row)
			{
				AddChildWidget(Row, Index);
			}
		}
		for (const FRow& Row : NewRows)
		{
			OnEntryInitialized.ExecuteIfBound(ItemType(Row.Item), Row.Widget);
		}
		ForgetMissingItems();
		if (ScrollTarget != INDEX_NONE)
		{
			ItemToScrollTo = ItemType();
		}
	}
	TSharedRef<ITableRow> GenerateRow(const ItemType& Item)
	{
		check(OnGenerateRow.IsBound());
		return OnGenerateRow.Execute(ItemType(Item), StaticCastSharedRef<STableViewBase>(AsShared()));
	}
	/** Deselects the items that have left the list. */
	virtual void ForgetMissingItems()
	{
		if (SelectedItems.RemoveAll([this](const ItemType& Item) { return FindItemIndex(Item) == INDEX_NONE; }) > 0)
		{
			SignalSelectionChanged(ESelectInfo::Direct);
		}
	}

	const TArray<ItemType>* ItemsSource = nullptr;
	/** The rows in view, in the order of the items. */
	TArray<FRow> Rows;
	TArray<ItemType> SelectedItems;
	/** The item from which arrow keys move on; null at first. */
	ItemType SelectorItem = ItemType();
	ItemType ItemToScrollTo = ItemType();
	ESelectionMode::Type SelectionMode = ESelectionMode::Multi;
	FOnGenerateRow OnGenerateRow;
	FOnEntryInitialized OnEntryInitialized;
	FOnRowReleased OnRowReleased;
	FOnSelectionChanged OnSelectionChanged;
	FOnMouseButtonClick OnMouseButtonClick;
};
