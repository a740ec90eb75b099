/*
 * Wraps the content of one list item in a border and turns clicks on it into selection. A press
 * captures the mouse and gives the focus to the view. The release goes to the view's OnRowClicked,
 * which finds the item by the address of the row and then changes the selection.
 */
#pragma once

#include "Widgets/Layout/SBorder.h"
#include "Widgets/Views/SListView.h"

/** A row with any content. A click selects its item. */
template<typename ItemType> class STableRow : public ITableRow, public SBorder
{
public:
	SLATE_BEGIN_ARGS(STableRow) {}
	/** The style must live as long as the widget. */
	SLATE_STYLE_ARGUMENT(FTableRowStyle, Style)
	SLATE_DEFAULT_SLOT(FArguments, Content)
	SLATE_ARGUMENT(FMargin, Padding)
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs, const TSharedRef<STableViewBase>& InOwnerTableView)
	{
		/* The cast is not checked, so the owner must be an SListView of the same ItemType or a
		   class derived from it, such as STreeView. */
		OwnerTable = StaticCastSharedRef<SListView<ItemType>>(InOwnerTableView);
		SBorder::Construct(SBorder::FArguments().Padding(InArgs._Padding).Content(InArgs._Content ? InArgs._Content.ToSharedRef() : SNullWidget::NullWidget));
	}

	virtual TSharedRef<SWidget> AsWidget() override { return SWidget::AsShared(); }
	virtual TSharedPtr<SWidget> GetContent() override { return SBorder::GetContent(); }

	virtual FReply OnMouseButtonDown(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent) override
	{
		const TSharedPtr<SListView<ItemType>> View = OwnerTable.Pin();
		if (!View || MouseEvent.GetEffectingButton() != EKeys::LeftMouseButton)
		{
			return FReply::Unhandled();
		}
		/* The capture brings the release to this row even if the cursor has left it by then. */
		return FReply::Handled().CaptureMouse(SWidget::AsShared()).SetUserFocus(View.ToSharedRef(), EFocusCause::Mouse);
	}
	virtual FReply OnMouseButtonUp(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent) override
	{
		const TSharedPtr<SListView<ItemType>> View = OwnerTable.Pin();
		if (!View || MouseEvent.GetEffectingButton() != EKeys::LeftMouseButton)
		{
			return FReply::Unhandled();
		}
		/* Leaving the row before the release cancels the click, but the capture is still given
		   back. */
		if (FSlateApplication::Get().GetCursorUser()->IsWidgetUnderCursor(SWidget::AsShared()))
		{
			View->OnRowClicked(*this, AlwaysSignalsSelection());
		}
		return FReply::Handled().ReleaseMouseCapture();
	}

protected:
	/** Returns whether a click on the selected row counts as a selection. */
	virtual bool AlwaysSignalsSelection() const { return false; }

private:
	/* Weak, because the view holds its rows by shared references and a strong pointer back would
	   form a cycle. */
	TWeakPtr<SListView<ItemType>> OwnerTable;
};
