#include "Widgets/Input/SEditableTextBox.h"

void SEditableTextBox::Construct(const FArguments& InArgs)
{
	SAssignNew(EditableText, SEditableText)
		.Text(InArgs._Text)
		.HintText(InArgs._HintText)
		.SelectAllTextWhenFocused(InArgs._SelectAllTextWhenFocused)
		.ClearKeyboardFocusOnCommit(InArgs._ClearKeyboardFocusOnCommit)
		.OnTextChanged(InArgs._OnTextChanged)
		.OnTextCommitted(InArgs._OnTextCommitted)
		.OnKeyDownHandler(InArgs._OnKeyDownHandler);
	SBorder::Construct(SBorder::FArguments().Content(EditableText.ToSharedRef()));
}
