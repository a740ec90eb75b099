#pragma once

#include "Widgets/Input/SButton.h"
#include "Widgets/Input/SMenuAnchor.h"

/** A button that opens a menu. */
class SLATE_API SComboButton : public SMenuAnchor
{
	SLATE_BEGIN_ARGS(SComboButton)
		: _HasDownArrow(true)
		, _IsFocusable(true)
	{}
	/** The styles must live as long as the widget. */
	SLATE_STYLE_ARGUMENT(FComboButtonStyle, ComboButtonStyle)
	/** Replaces the button style inside the combo button style. */
	SLATE_STYLE_ARGUMENT(FButtonStyle, ButtonStyle)
	SLATE_NAMED_SLOT(FArguments, ButtonContent)
	SLATE_NAMED_SLOT(FArguments, MenuContent)
	SLATE_EVENT(FOnIsOpenChanged, OnMenuOpenChanged)
	SLATE_ATTRIBUTE(FMargin, ContentPadding)
	SLATE_ATTRIBUTE(FSlateColor, ForegroundColor)
	SLATE_ARGUMENT(TOptional<EPopupMethod>, Method)
	SLATE_ARGUMENT(bool, HasDownArrow)
	SLATE_ARGUMENT(bool, IsFocusable)
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs);

	/** Sets the widget that gets the focus when the menu opens. */
	void SetMenuContentWidgetToFocus(TWeakPtr<SWidget> InWidgetToFocus) { WidgetToFocus = InWidgetToFocus; }

	/** Focusing the combo button focuses the button inside it. */
	virtual bool SupportsKeyboardFocus() const override { return Button && Button->SupportsKeyboardFocus(); }
	virtual FReply OnFocusReceived(const FGeometry& MyGeometry, const FFocusEvent& InFocusEvent) override;

protected:
	/** Opens or closes the menu. */
	virtual FReply OnButtonClicked();

private:
	TSharedPtr<SButton> Button;
	TWeakPtr<SWidget> WidgetToFocus;
};
