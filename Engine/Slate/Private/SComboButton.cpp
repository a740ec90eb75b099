#include "Widgets/Input/SComboButton.h"

void SComboButton::Construct(const FArguments& InArgs)
{
	SAssignNew(Button, SButton)
		.ButtonStyle(InArgs._ButtonStyle ? InArgs._ButtonStyle : &InArgs._ComboButtonStyle->ButtonStyle)
		.ContentPadding(InArgs._ContentPadding.Get())
		.ForegroundColor(InArgs._ForegroundColor)
		.IsFocusable(InArgs._IsFocusable)
		.OnClicked(this, &SComboButton::OnButtonClicked)
		.Content(InArgs._ButtonContent ? InArgs._ButtonContent.ToSharedRef() : SNullWidget::NullWidget);
	OnComboBoxOpened = InArgs._OnComboBoxOpened;

	SMenuAnchor::Construct(SMenuAnchor::FArguments()
							   .Content(Button.ToSharedRef())
							   .MenuContent(InArgs._MenuContent)
							   .OnGetMenuContent(InArgs._OnGetMenuContent)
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
		OnComboBoxOpened.ExecuteIfBound();
		if (const TSharedPtr<SWidget> Focused = WidgetToFocus.Pin())
		{
			Reply.SetUserFocus(Focused.ToSharedRef(), EFocusCause::SetDirectly);
		}
	}
	return Reply;
}
