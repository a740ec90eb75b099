#pragma once

#include "Widgets/Views/SListView.h"

/** A list whose items have children, which are shown while their parent is expanded. Right expands an item, and Left collapses it. */
template<typename ItemType> class STreeView : public SListView<ItemType>
{
	using Super = SListView<ItemType>;

public:
	using typename Super::FOnGenerateRow;
	using typename Super::FOnMouseButtonClick;
	using typename Super::FOnSelectionChanged;
	using FOnGetChildren = typename TSlateDelegates<ItemType>::FOnGetChildren;

	SLATE_BEGIN_ARGS(STreeView)
		: _TreeItemsSource(nullptr)
		, _SelectionMode(ESelectionMode::Multi)
	{}
	/** The items without a parent. The array must live as long as the widget. */
	SLATE_ARGUMENT(const TArray<ItemType>*, TreeItemsSource)
	SLATE_EVENT(FOnGenerateRow, OnGenerateRow)
	SLATE_EVENT(FOnGetChildren, OnGetChildren)
	SLATE_EVENT(FOnSelectionChanged, OnSelectionChanged)
	SLATE_EVENT(FOnMouseButtonClick, OnMouseButtonClick)
	SLATE_ARGUMENT(ESelectionMode::Type, SelectionMode)
	SLATE_ARGUMENT(TSharedPtr<SScrollBar>, ExternalScrollbar)
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs)
	{
		TreeItemsSource = InArgs._TreeItemsSource;
		OnGetChildren = InArgs._OnGetChildren;
		Super::Construct(typename Super::FArguments()
				.ListItemsSource(&LinearizedItems)
				.OnGenerateRow(InArgs._OnGenerateRow)
				.OnSelectionChanged(InArgs._OnSelectionChanged)
				.OnMouseButtonClick(InArgs._OnMouseButtonClick)
				.SelectionMode(InArgs._SelectionMode)
				.ExternalScrollbar(InArgs._ExternalScrollbar));
	}

	void RequestTreeRefresh() { this->RequestListRefresh(); }

	/** Expands or collapses an item. The rows are updated at the next tick. */
	void SetItemExpansion(const ItemType& InItem, bool InShouldExpandItem)
	{
		if (InShouldExpandItem)
		{
			ExpandedItems.Add(InItem);
		}
		else
		{
			ExpandedItems.Remove(InItem);
		}
		RequestTreeRefresh();
	}
	bool IsItemExpanded(const ItemType& InItem) const { return ExpandedItems.Contains(InItem); }
	void ClearExpandedItems()
	{
		ExpandedItems.Empty();
		RequestTreeRefresh();
	}

	virtual FReply OnKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) override
	{
		this->RefreshIfPending();
		const EUINavigation Direction = FSlateApplication::Get().GetNavigationDirectionFromKey(InKeyEvent);
		const bool bExpands = Direction == EUINavigation::Right;
		if ((bExpands || Direction == EUINavigation::Left) && LinearizedItems.Contains(this->SelectorItem))
		{
			const ItemType Item = this->SelectorItem;
			if (bExpands != IsItemExpanded(Item) && (!bExpands || !GetChildrenOf(Item).IsEmpty()))
			{
				SetItemExpansion(Item, bExpands);
				return FReply::Handled();
			}
		}
		return Super::OnKeyDown(MyGeometry, InKeyEvent);
	}

protected:
	virtual void RefreshRows() override
	{
		LinearizedItems.Reset();
		if (TreeItemsSource)
		{
			AppendShownItems(*TreeItemsSource);
		}
		Super::RefreshRows();
	}
	/** An item stays selected while a collapsed parent hides it. */
	virtual void ForgetMissingItems() override {}

private:
	TArray<ItemType> GetChildrenOf(const ItemType& Item) const
	{
		TArray<ItemType> Children;
		OnGetChildren.ExecuteIfBound(ItemType(Item), Children);
		return Children;
	}
	void AppendShownItems(const TArray<ItemType>& Items)
	{
		for (const ItemType& Item : Items)
		{
			LinearizedItems.Add(Item);
			if (IsItemExpanded(Item))
			{
				AppendShownItems(GetChildrenOf(Item));
			}
		}
	}

	const TArray<ItemType>* TreeItemsSource = nullptr;
	/** The items whose parents are all expanded, in the order of their rows. */
	TArray<ItemType> LinearizedItems;
	TSet<ItemType> ExpandedItems;
	FOnGetChildren OnGetChildren;
};
