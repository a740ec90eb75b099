#include "Widgets/Input/SEditableText.h"

#include "Framework/Application/SlateApplication.h"

void SEditableText::SetText(const FText& InText)
{
	bIsAllSelected = false;
	const bool bHasChanged = !InText.ToString().Equals(GetText().ToString());
	Arguments._Text = InText;
	if (bHasChanged)
	{
		Arguments._OnTextChanged.ExecuteIfBound(FText(InText));
	}
}

FReply SEditableText::OnFocusReceived(const FGeometry& MyGeometry, const FFocusEvent& InFocusEvent)
{
	bIsAllSelected |= Arguments._SelectAllTextWhenFocused;
	return FReply::Handled();
}

void SEditableText::OnFocusLost(const FFocusEvent& InFocusEvent)
{
	const EFocusCause Cause = InFocusEvent.GetCause();
	const bool bMoved = Cause == EFocusCause::Mouse || Cause == EFocusCause::Navigation;
	Arguments._OnTextCommitted.ExecuteIfBound(FText(GetText()),
		bMoved                              ? ETextCommit::OnUserMovedFocus
			: Cause == EFocusCause::Cleared ? ETextCommit::OnCleared
											: ETextCommit::Default);
}

FReply SEditableText::OnKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent)
{
	const FReply Reply = Arguments._OnKeyDownHandler.IsBound() ? Arguments._OnKeyDownHandler.Execute(MyGeometry, InKeyEvent) : FReply::Unhandled();
	if (Reply.IsEventHandled())
	{
		return Reply;
	}
	const FKey Key = InKeyEvent.GetKey();
	const FString Text = GetText().ToString();
	if (Key == EKeys::Enter)
	{
		Arguments._OnTextCommitted.ExecuteIfBound(FText(GetText()), ETextCommit::OnEnter);
		if (Arguments._ClearKeyboardFocusOnCommit && HasKeyboardFocus())
		{
			FSlateApplication::Get().ClearUserFocus(InKeyEvent.GetUserIndex(), EFocusCause::Cleared);
		}
		return FReply::Handled();
	}
	if (Key == EKeys::BackSpace)
	{
		SetText(FText::FromString(bIsAllSelected ? FString() : Text.LeftChop(1)));
		return FReply::Handled();
	}
	if (Key == EKeys::Left || Key == EKeys::Right || Key == EKeys::SpaceBar)
	{
		return FReply::Handled(); // these keys move the caret or type a character, which needs no action here
	}
	return SWidget::OnKeyDown(MyGeometry, InKeyEvent);
}

FReply SEditableText::OnKeyChar(const FGeometry& MyGeometry, const FCharacterEvent& InCharacterEvent)
{
	const TCHAR Character = InCharacterEvent.GetCharacter();
	if (Character < TEXT(' '))
	{
		return FReply::Unhandled();
	}
	SetText(FText::FromString((bIsAllSelected ? FString() : GetText().ToString()) + FString::Chr(Character)));
	return FReply::Handled();
}
