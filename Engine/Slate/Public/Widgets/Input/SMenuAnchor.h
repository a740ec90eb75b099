#pragma once

#include "Framework/SlateDelegates.h"
#include "Widgets/SCompoundWidget.h"

/** Opens a menu beside itself. The menu is a child of the anchor while it is open. It closes with Escape, and when the focus leaves the anchor. */
class SLATE_API SMenuAnchor : public SCompoundWidget
{
	SLATE_BEGIN_ARGS(SMenuAnchor) {}
	SLATE_DEFAULT_SLOT(FArguments, Content)
	SLATE_ARGUMENT(TSharedPtr<SWidget>, MenuContent)
	/** Called after the menu has opened, and before it is removed when it closes. */
	SLATE_EVENT(FOnIsOpenChanged, OnMenuOpenChanged)
	SLATE_ARGUMENT(EMenuPlacement, Placement)
	SLATE_ARGUMENT(TOptional<EPopupMethod>, Method)
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs);

	bool IsOpen() const { return MenuInWindow.IsValid(); }
	/** Returns whether a click should open the menu. It does not if the menu has closed in this frame, because the click has closed it. */
	bool ShouldOpenDueToClick() const { return !IsOpen() && !bDismissedThisTick; }
	virtual void SetIsOpen(bool InIsOpen, const bool bFocusMenu = true, const int32 FocusUserIndex = 0);

	virtual void Tick(const FGeometry& AllottedGeometry, const double InCurrentTime, const float InDeltaTime) override { bDismissedThisTick = false; }
	virtual void OnFocusChanging(const FWeakWidgetPath& PreviousFocusPath, const FWidgetPath& NewWidgetPath, const FFocusEvent& InFocusEvent) override;
	virtual FReply OnKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) override;

private:
	TSharedPtr<SWidget> MenuContent;
	/** The content of the open menu; null while it is closed. */
	TSharedPtr<SWidget> MenuInWindow;
	FOnIsOpenChanged OnMenuOpenChanged;
	bool bDismissedThisTick = false;
};
