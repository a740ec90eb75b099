#pragma once

#include "Framework/Application/SlateApplication.h"
#include "Widgets/Views/ITableRow.h"

/** What the rows of a view ask of it. */
template<typename ItemType> class ITypedTableView
{
public:
	virtual ~ITypedTableView() = default;

	virtual TSharedRef<SWidget> AsWidget() = 0;
	/** Returns null if the row is no longer in the view. */
	virtual const ItemType* Private_ItemFromWidget(const ITableRow* TheWidget) const = 0;
	virtual bool Private_IsItemSelected(const ItemType& TheItem) const = 0;
	/** These two change the selection without telling anybody. */
	virtual void Private_SetItemSelection(const ItemType& TheItem, bool bShouldBeSelected, bool bWasUserDirected = false) = 0;
	virtual void Private_ClearSelection() = 0;
	/** Tells the first selected item, also if it has not changed. */
	virtual void Private_SignalSelectionChanged(ESelectInfo::Type SelectInfo) = 0;
	virtual void Private_OnItemClicked(const ItemType& TheItem) = 0;
	virtual ESelectionMode::Type Private_GetSelectionMode() const = 0;
	virtual bool Private_IsItemExpanded(const ItemType& TheItem) const = 0;
	virtual void Private_SetItemExpansion(const ItemType& TheItem, bool bShouldBeExpanded) = 0;
	virtual int32 Private_GetItemIndex(const ItemType& TheItem) const = 0;
};

/** What the rows have in common: how they answer the mouse. */
template<typename ItemType> class TTableRowMouse
{
public:
	/** A row that always signals tells the view of a click on the selected item, too. */
	static FReply Press(ITypedTableView<ItemType>& View, const TSharedRef<SWidget>& Row, const FPointerEvent& MouseEvent)
	{
		if (MouseEvent.GetEffectingButton() != EKeys::LeftMouseButton)
		{
			return FReply::Unhandled();
		}
		return FReply::Handled().CaptureMouse(Row).SetUserFocus(View.AsWidget(), EFocusCause::Mouse);
	}
	static FReply Release(
		ITypedTableView<ItemType>& View, const TSharedRef<SWidget>& Row, const ITableRow* RowInterface, const FPointerEvent& MouseEvent, bool bAlwaysSignals)
	{
		if (MouseEvent.GetEffectingButton() != EKeys::LeftMouseButton)
		{
			return FReply::Unhandled();
		}
		const ItemType* const Found = IsUnderCursor(Row) ? View.Private_ItemFromWidget(RowInterface) : nullptr;
		if (Found)
		{
			const ItemType Item = *Found; // A listener may change the list.
			const bool bWasSelected = View.Private_IsItemSelected(Item);
			const ESelectionMode::Type Mode = View.Private_GetSelectionMode();
			if (Mode != ESelectionMode::None && (!bWasSelected || bAlwaysSignals || Mode == ESelectionMode::SingleToggle))
			{
				View.Private_ClearSelection();
				View.Private_SetItemSelection(Item, !bWasSelected || Mode != ESelectionMode::SingleToggle, true);
				View.Private_SignalSelectionChanged(ESelectInfo::OnMouseClick);
			}
			View.Private_OnItemClicked(Item);
		}
		return FReply::Handled().ReleaseMouseCapture();
	}

private:
	static bool IsUnderCursor(const TSharedRef<SWidget>& Row) { return FSlateApplication::Get().GetCursorUser()->IsWidgetUnderCursor(Row); }
};
