#include "Widgets/Input/SComboButton.h"

void SComboButton::Construct(const FArguments& InArgs)
{
	SAssignNew(Button, SButton)
		.ContentPadding(InArgs._ContentPadding.Get())
		.ForegroundColor(InArgs._ForegroundColor)
		.IsFocusable(InArgs._IsFocusable)
		.OnClicked(this, &SComboButton::OnButtonClicked)
		.Content(InArgs._ButtonContent ? InArgs._ButtonContent.ToSharedRef() : SNullWidget::NullWidget);

	SMenuAnchor::Construct(SMenuAnchor::FArguments()
			.Content(Button.ToSharedRef())
			.MenuContent(InArgs._MenuContent)
			.OnMenuOpenChanged(InArgs._OnMenuOpenChanged)
			.Method(InArgs._Method)
			.Placement(MenuPlacement_ComboBox));
}

FReply SComboButton::OnFocusReceived(const FGeometry& MyGeometry, const FFocusEvent& InFocusEvent)
{
	return FReply::Handled().SetUserFocus(Button.ToSharedRef(), InFocusEvent.GetCause());
}

FReply SComboButton::OnButtonClicked()
{
	SetIsOpen(ShouldOpenDueToClick(), false);
	FReply Reply = FReply::Handled();
	if (IsOpen())
	{
		if (const TSharedPtr<SWidget> Focused = WidgetToFocus.Pin())
		{
			Reply.SetUserFocus(Focused.ToSharedRef(), EFocusCause::SetDirectly);
		}
	}
	return Reply;
}
