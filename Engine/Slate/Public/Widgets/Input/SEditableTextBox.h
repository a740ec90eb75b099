#pragma once

#include "Widgets/Input/SEditableText.h"
#include "Widgets/Layout/SBorder.h"

/** A line of text with a border. When the box gets the focus, it passes it on to the text inside. */
class SLATE_API SEditableTextBox : public SBorder
{
	SLATE_BEGIN_ARGS(SEditableTextBox)
		: _ClearKeyboardFocusOnCommit(true)
	{}
	/** The style must live as long as the widget. */
	SLATE_STYLE_ARGUMENT(FEditableTextBoxStyle, Style)
	SLATE_ARGUMENT(FText, Text)
	SLATE_ARGUMENT(FText, HintText)
	SLATE_ARGUMENT(bool, SelectAllTextWhenFocused)
	SLATE_ARGUMENT(bool, ClearKeyboardFocusOnCommit)
	SLATE_EVENT(FOnTextChanged, OnTextChanged)
	SLATE_EVENT(FOnTextCommitted, OnTextCommitted)
	SLATE_EVENT(FOnKeyDown, OnKeyDownHandler)
	SLATE_END_ARGS()

	void Construct(const FArguments& InArgs);

	FText GetText() const { return EditableText->GetText(); }
	void SetText(const FText& InNewText) { EditableText->SetText(InNewText); }
	FText GetHintText() const { return EditableText->GetHintText(); }
	void SelectAllText() { EditableText->SelectAllText(); }
	void ClearSelection() { EditableText->ClearSelection(); }
	FText GetSelectedText() const { return EditableText->GetSelectedText(); }
	void SetOnKeyDownHandler(FOnKeyDown InOnKeyDownHandler) { EditableText->SetOnKeyDownHandler(InOnKeyDownHandler); }
	void SetMinimumDesiredWidth(float InMinDesiredWidth) {}

	virtual bool SupportsKeyboardFocus() const override { return true; }
	virtual FReply OnFocusReceived(const FGeometry& MyGeometry, const FFocusEvent& InFocusEvent) override
	{
		return FReply::Handled().SetUserFocus(EditableText.ToSharedRef(), InFocusEvent.GetCause());
	}

private:
	TSharedPtr<SEditableText> EditableText;
};
