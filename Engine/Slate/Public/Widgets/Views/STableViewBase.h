#pragma once

#include "Framework/SlateDelegates.h"
#include "Widgets/Layout/SScrollBar.h"
#include "Widgets/SCompoundWidget.h"
#include "Widgets/Views/ITableRow.h"

/**
 * The part of the list views that does not depend on the type of their items.
 *
 * A view makes rows only for the items in view. There is no layout, so this is a fixed number of rows that are not collapsed.
 */
class SLATE_API STableViewBase : public SCompoundWidget
{
public:
	/** Updates the rows at the next tick. */
	virtual void RequestListRefresh() { bItemsNeedRefresh = true; }
	bool IsPendingRefresh() const { return bItemsNeedRefresh; }
	virtual int32 GetNumItemsBeingObserved() const = 0;
	TSharedPtr<SScrollBar> GetScrollBar() const { return ScrollBar; }

	virtual void Tick(const FGeometry& AllottedGeometry, const double InCurrentTime, const float InDeltaTime) override { RefreshIfPending(); }
	virtual bool SupportsKeyboardFocus() const override { return bIsFocusable; }

	/** Sets how many rows there is room for, because there is no layout that could compute it. */
	void SetNumRowsInView(int32 Num)
	{
		NumRowsInView = Num;
		RequestListRefresh();
	}

protected:
	void ConstructChildren(const TSharedPtr<SScrollBar>& InScrollBar, const FScrollBarStyle* InScrollBarStyle, bool bInIsFocusable)
	{
		ScrollBar = InScrollBar;
		if (!ScrollBar)
		{
			SAssignNew(ScrollBar, SScrollBar).Style(InScrollBarStyle);
		}
		bIsFocusable = bInIsFocusable;
	}
	void RefreshIfPending()
	{
		if (bItemsNeedRefresh)
		{
			bItemsNeedRefresh = false;
			RefreshRows();
		}
	}
	virtual void RefreshRows() = 0;

	TSharedPtr<SScrollBar> ScrollBar;
	int32 FirstItemInView = 0;
	int32 NumRowsInView = 20;
	bool bItemsNeedRefresh = false;
	bool bIsFocusable = true;
};
