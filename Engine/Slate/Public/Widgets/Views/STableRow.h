#pragma once

#include "Widgets/Layout/SBorder.h"
#include "Widgets/Views/SListView.h"

/** A row with any content. A click selects its item. */
template<typename ItemType> class STableRow : public ITableRow, public SBorder
{
public:
	SLATE_BEGIN_ARGS(STableRow)
		: _Style(&FCoreStyle::Get().GetWidgetStyle<FTableRowStyle>(TEXT("TableView.Row")))
		, _ShowSelection(true)
	{}
	/** Must live as long as the widget. */
	SLATE_STYLE_ARGUMENT(FTableRowStyle, Style)
	SLATE_DEFAULT_SLOT(FArguments, Content)
	SLATE_ARGUMENT(FMargin, Padding)
	SLATE_ARGUMENT(bool, ShowSelection)
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs, const TSharedRef<STableViewBase>& InOwnerTableView)
	{
		OwnerTable = StaticCastSharedRef<SListView<ItemType>>(InOwnerTableView);
		Style = InArgs._Style;
		SBorder::Construct(SBorder::FArguments().Padding(InArgs._Padding).Content(InArgs._Content ? InArgs._Content.ToSharedRef() : SNullWidget::NullWidget));
	}

	virtual TSharedRef<SWidget> AsWidget() override { return SWidget::AsShared(); }
	virtual TSharedPtr<SWidget> GetContent() override { return SBorder::GetContent(); }
	virtual int32 GetIndexInList() override
	{
		const ItemType* const Item = FindItem();
		return Item ? OwnerTable.Pin()->Private_GetItemIndex(*Item) : INDEX_NONE;
	}
	bool IsSelected() const
	{
		const ItemType* const Item = FindItem();
		return Item && OwnerTable.Pin()->Private_IsItemSelected(*Item);
	}
	virtual bool IsItemExpanded() const override
	{
		const ItemType* const Item = FindItem();
		return Item && OwnerTable.Pin()->Private_IsItemExpanded(*Item);
	}
	virtual void ToggleExpansion() override
	{
		if (const ItemType* const Item = FindItem())
		{
			const ItemType Copy = *Item;
			OwnerTable.Pin()->Private_SetItemExpansion(Copy, !IsItemExpanded());
		}
	}

	virtual FReply OnMouseButtonDown(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent) override
	{
		const TSharedPtr<SListView<ItemType>> View = OwnerTable.Pin();
		return View ? TTableRowMouse<ItemType>::Press(*View, SWidget::AsShared(), MouseEvent) : FReply::Unhandled();
	}
	virtual FReply OnMouseButtonUp(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent) override
	{
		const TSharedPtr<SListView<ItemType>> View = OwnerTable.Pin();
		return View ? TTableRowMouse<ItemType>::Release(*View, SWidget::AsShared(), this, MouseEvent, AlwaysSignalsSelection()) : FReply::Unhandled();
	}

protected:
	/** Returns whether a click on the selected row counts as a selection. */
	virtual bool AlwaysSignalsSelection() const { return false; }

private:
	const ItemType* FindItem() const
	{
		const TSharedPtr<SListView<ItemType>> View = OwnerTable.Pin();
		return View ? View->Private_ItemFromWidget(this) : nullptr;
	}

	TWeakPtr<SListView<ItemType>> OwnerTable;
	const FTableRowStyle* Style = nullptr;
};
