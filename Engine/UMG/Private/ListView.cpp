/*
 * Shows an array of objects as a list whose rows hold user widgets. The Slate list reads ListItems
 * through a pointer, so a change to the array is followed by RequestRefresh, and the rows catch up
 * at the next tick. During that refresh the Slate list calls back: HandleGenerateRow takes an
 * entry from the pool for an item that comes into view, and HandleRowReleased returns the entry of
 * one that has left. The selection is kept in the Slate list, so there is none while MyListView is
 * null.
 */
#include "Components/ListView.h"

#include "Blueprint/IUserObjectListEntry.h"
#include "Slate/SObjectWidget.h"
#include "Widgets/Views/SListView.h"
#include "Widgets/Views/STableRow.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(IUserObjectListEntry)
#include UE_INLINE_GENERATED_CPP_BY_NAME(ListView)

// ---------------------------------------------------------------------------------------------------------------------
// Items

int32 UListView::GetIndexForItem(const UObject* Item) const
{
	return ListItems.IndexOfByPredicate([Item](const UObject* Each) { return Each == Item; });
}

void UListView::AddItem(UObject* Item)
{
	// Null and duplicates are refused, because the Slate list finds rows by their item and takes
	// null for no item.
	if (Item && GetIndexForItem(Item) == INDEX_NONE)
	{
		ListItems.Add(Item);
		RequestRefresh();
	}
}

void UListView::RemoveItem(UObject* Item)
{
	if (ListItems.Remove(Item) > 0)
	{
		// Deselects at once instead of waiting for the refresh. Listeners are told the first item
		// that is still selected, or null, and the removed item is no longer in ListItems by then.
		if (MyListView && MyListView->IsItemSelected(Item))
		{
			MyListView->SetItemSelection(Item, false);
		}
		RequestRefresh();
	}
}

void UListView::SetListItems(const TArray<UObject*>& InListItems)
{
	ListItems.Reset();
	for (UObject* const Item : InListItems)
	{
		if (Item)
		{
			// Keeps the first of equal items: A, null, B, A becomes A, B.
			ListItems.AddUnique(Item);
		}
	}
	// Only the first selected item decides here. If it is gone, the whole selection is cleared;
	// other selected items that are gone are dropped at the next refresh. With nothing selected,
	// ClearSelection tells nobody.
	if (GetIndexForItem(GetSelectedItem()) == INDEX_NONE)
	{
		SetSelectedItem(nullptr);
	}
	RequestRefresh();
}

// ---------------------------------------------------------------------------------------------------------------------
// Selection

UObject* UListView::GetSelectedItem() const { return MyListView && MyListView->GetNumItemsSelected() > 0 ? MyListView->GetSelectedItems()[0].Get() : nullptr; }

void UListView::SetSelectedItem(const UObject* Item)
{
	const int32 Index = GetIndexForItem(Item);
	// Only null clears the selection. An item that is not in the list leaves it as it was.
	if (MyListView && Index != INDEX_NONE)
	{
		MyListView->SetSelection(ListItems[Index]);
	}
	else if (MyListView && !Item)
	{
		MyListView->ClearSelection();
	}
}

void UListView::BP_ScrollItemIntoView(UObject* Item)
{
	if (MyListView)
	{
		MyListView->RequestScrollIntoView(Item);
	}
}

// With several items selected, Item is the first of them. Null means that nothing is selected, and
// is broadcast with false.
void UListView::HandleSelectionChanged(TObjectPtr<UObject> Item, ESelectInfo::Type SelectInfo) { BP_OnItemSelectionChanged.Broadcast(Item, Item != nullptr); }

// ---------------------------------------------------------------------------------------------------------------------
// Entries

/** Returns the entry inside a row. */
static UUserWidget* GetEntryWidgetOfRow(ITableRow& Row)
{
	const TSharedPtr<SWidget> Content = Row.GetContent();
	// HandleGenerateRow gives a row without an entry the null widget. That is no SObjectWidget, so
	// it must be sorted out before the unchecked cast.
	return Content && Content != SNullWidget::NullWidget ? StaticCastSharedPtr<SObjectWidget>(Content)->GetWidgetObject() : nullptr;
}

UUserWidget* UListView::FindEntryWidget(const UObject* Item) const
{
	const int32 Index = MyListView ? GetIndexForItem(Item) : INDEX_NONE;
	const TSharedPtr<ITableRow> Row = Index != INDEX_NONE ? MyListView->WidgetFromItem(ListItems[Index]) : nullptr;
	// An item out of view has no row, so the result is null for it even though it is in the list.
	return Row ? GetEntryWidgetOfRow(*Row) : nullptr;
}

TArray<UUserWidget*> UListView::GetDisplayedEntryWidgets() const
{
	TArray<UUserWidget*> Widgets;
	// Going through the items rather than the rows gives the entries in list order; items without
	// an entry are skipped.
	for (const UObject* const Item : ListItems)
	{
		if (UUserWidget* const Widget = FindEntryWidget(Item))
		{
			Widgets.Add(Widget);
		}
	}
	return Widgets;
}

void UListView::RequestRefresh()
{
	// Nothing is lost without a Slate list, because its Construct requests a refresh itself.
	if (MyListView)
	{
		MyListView->RequestListRefresh();
	}
}

TSharedRef<ITableRow> UListView::HandleGenerateRow(TObjectPtr<UObject> Item, const TSharedRef<STableViewBase>& OwnerTable)
{
	// The pool may return an entry that served another item before, so an entry must not rely on
	// being new.
	UUserWidget* const Entry = EntryWidgetPool.GetOrCreateInstance<UUserWidget>(GetDesiredEntryClassForItem(Item));
	return SNew(STableRow<TObjectPtr<UObject>>, OwnerTable).Content(Entry ? Entry->TakeWidget() : SNullWidget::NullWidget);
}

void UListView::HandleOnEntryInitializedInternal(UObject* Item, const TSharedRef<ITableRow>& TableRow)
{
	UUserWidget* const Entry = GetEntryWidgetOfRow(*TableRow);
	if (!Entry)
	{
		return;
	}
	// The interface is optional. Testing the class and calling through Execute_ also reaches
	// entries that implement it in a Blueprint, which a C++ cast would miss.
	if (Entry->GetClass()->ImplementsInterface(UUserObjectListEntry::StaticClass()))
	{
		IUserObjectListEntry::Execute_OnListItemObjectSet(Entry, Item);
	}
	// Comes last, so listeners find an entry that already knows its item.
	BP_OnEntryInitialized.Broadcast(Item, Entry);
}

// The Slate list has already removed the row from its children, so the entry is free for another
// item.
void UListView::HandleRowReleased(const TSharedRef<ITableRow>& Row) { EntryWidgetPool.Release(GetEntryWidgetOfRow(*Row), true); }

// ---------------------------------------------------------------------------------------------------------------------
// The Slate widget

TSharedRef<SWidget> UListView::RebuildWidget()
{
	EntryWidgetPool = FUserWidgetPool(*this);
	return RebuildListWidget();
}

TSharedRef<STableViewBase> UListView::RebuildListWidget()
{
	FListViewConstructArgs Args;
	Args.bAllowFocus = bIsFocusable;
	Args.SelectionMode = SelectionMode;
	return ConstructListView(Args);
}

TSharedRef<STableViewBase> UListView::ConstructListView(const FListViewConstructArgs& Args)
{
	// A null ScrollBarStyle in Args selects the core style.
	SAssignNew(MyListView, SListView<TObjectPtr<UObject>>)
		.ListItemsSource(&ListItems)
		.IsFocusable(Args.bAllowFocus)
		.SelectionMode(Args.SelectionMode)
		.ScrollBarStyle(Args.ScrollBarStyle ? Args.ScrollBarStyle : &FCoreStyle::Get().GetWidgetStyle<FScrollBarStyle>(TEXT("ScrollBar")))
		.OnGenerateRow_UObject(this, &UListView::HandleGenerateRow)
		.OnRowReleased_UObject(this, &UListView::HandleRowReleased)
		.OnEntryInitialized_UObject(this, &UListView::HandleEntryInitialized)
		.OnSelectionChanged_UObject(this, &UListView::HandleSelectionChanged)
		.OnMouseButtonClick_UObject(this, &UListView::HandleItemClicked);
	return MyListView.ToSharedRef();
}

void UListView::ReleaseSlateResources(bool bReleaseChildren)
{
	Super::ReleaseSlateResources(bReleaseChildren);
	// From here on, refreshes and selection calls do nothing until a new list is built. ListItems
	// stays, so that list shows the same items.
	MyListView.Reset();
	EntryWidgetPool.ResetPool();
}
