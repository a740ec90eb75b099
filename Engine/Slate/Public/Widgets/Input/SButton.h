#pragma once

#include "Framework/SlateDelegates.h"
#include "Widgets/Layout/SBorder.h"

/** A button. It is clicked with the left mouse button or, if it has the focus, with a key that accepts, such as Enter. */
class SLATE_API SButton : public SBorder
{
	SLATE_BEGIN_ARGS(SButton)
		: _IsFocusable(true)
	{}
	SLATE_DEFAULT_SLOT(FArguments, Content)
	/** The style must live as long as the widget. */
	SLATE_STYLE_ARGUMENT(FButtonStyle, ButtonStyle)
	SLATE_STYLE_ARGUMENT(FTextBlockStyle, TextStyle)
	SLATE_ARGUMENT(FMargin, ContentPadding)
	SLATE_ARGUMENT(EHorizontalAlignment, HAlign)
	SLATE_ARGUMENT(EVerticalAlignment, VAlign)
	/** Shown if there is no content. */
	SLATE_ATTRIBUTE(FText, Text)
	SLATE_ATTRIBUTE(FSlateColor, ForegroundColor)
	SLATE_ATTRIBUTE(FSlateColor, ButtonColorAndOpacity)
	SLATE_ARGUMENT(bool, IsFocusable)
	SLATE_EVENT(FOnClicked, OnClicked)
	SLATE_EVENT(FSimpleDelegate, OnPressed)
	/** Also called if the mouse button is released outside of the widget. */
	SLATE_EVENT(FSimpleDelegate, OnReleased)
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs);

	bool IsPressed() const { return bIsPressed; }

	virtual bool SupportsKeyboardFocus() const override { return bIsFocusable; }
	virtual void OnFocusLost(const FFocusEvent& InFocusEvent) override;
	virtual FReply OnKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) override;
	virtual FReply OnKeyUp(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) override;
	virtual FReply OnMouseButtonDown(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent) override;
	virtual FReply OnMouseButtonUp(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent) override;

protected:
	FReply ExecuteOnClick();

private:
	void Press();
	/** Returns whether the button was pressed. */
	bool Release();

	FOnClicked OnClicked;
	FSimpleDelegate OnPressed;
	FSimpleDelegate OnReleased;
	bool bIsFocusable = true;
	bool bIsPressed = false;
};
