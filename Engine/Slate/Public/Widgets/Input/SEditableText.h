#pragma once

#include "Framework/SlateDelegates.h"
#include "Widgets/DeclarativeSyntaxSupport.h"
#include "Widgets/SWidget.h"

/** A line of text that the player edits. What he types goes to its end, or takes the place of the selected text. */
class SLATE_API SEditableText : public SWidget
{
	SLATE_BEGIN_ARGS(SEditableText)
		: _ClearKeyboardFocusOnCommit(true)
	{}
	SLATE_ARGUMENT(FText, Text)
	SLATE_ARGUMENT(FText, HintText)
	SLATE_ARGUMENT(bool, SelectAllTextWhenFocused)
	/** Whether Enter takes the focus away. */
	SLATE_ARGUMENT(bool, ClearKeyboardFocusOnCommit)
	/** Called at each change, even if code has made it. */
	SLATE_EVENT(FOnTextChanged, OnTextChanged)
	/** Called when the player presses Enter, and when the widget loses the focus. */
	SLATE_EVENT(FOnTextCommitted, OnTextCommitted)
	/** Receives each key first. The widget only handles those for which the delegate returns Unhandled. */
	SLATE_EVENT(FOnKeyDown, OnKeyDownHandler)
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs) { Arguments = InArgs; }

	const FText& GetText() const { return Arguments._Text; }
	/** Replaces the text, and selects nothing. */
	void SetText(const FText& InText);
	const FText& GetHintText() const { return Arguments._HintText; }
	void SelectAllText() { bIsAllSelected = true; }
	void ClearSelection() { bIsAllSelected = false; }
	FText GetSelectedText() const { return bIsAllSelected ? GetText() : FText::GetEmpty(); }
	void SetOnKeyDownHandler(FOnKeyDown InOnKeyDownHandler) { Arguments._OnKeyDownHandler = InOnKeyDownHandler; }

	virtual bool SupportsKeyboardFocus() const override { return true; }
	virtual FReply OnFocusReceived(const FGeometry& MyGeometry, const FFocusEvent& InFocusEvent) override;
	virtual void OnFocusLost(const FFocusEvent& InFocusEvent) override;
	virtual FReply OnKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent) override;
	virtual FReply OnKeyChar(const FGeometry& MyGeometry, const FCharacterEvent& InCharacterEvent) override;

private:
	FArguments Arguments{};
	bool bIsAllSelected = false;
};
