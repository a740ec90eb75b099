#include "Widgets/Input/SButton.h"

#include "Framework/Application/SlateApplication.h"
#include "Widgets/Text/STextBlock.h"

void SButton::Construct(const FArguments& InArgs)
{
	TSharedPtr<SWidget> Content = InArgs._Content;
	if (!Content && InArgs._Text.IsSet())
	{
		const TSharedRef<STextBlock> Label = SNew(STextBlock).Text(InArgs._Text);
		Content = Label;
	}
	SBorder::Construct(SBorder::FArguments()
			.Content(Content ? Content.ToSharedRef() : SNullWidget::NullWidget)
			.BorderBackgroundColor(InArgs._ButtonColorAndOpacity)
			.Padding(InArgs._ContentPadding)
			.HAlign(InArgs._HAlign)
			.VAlign(InArgs._VAlign));
	OnClicked = InArgs._OnClicked;
	OnPressed = InArgs._OnPressed;
	OnReleased = InArgs._OnReleased;
	bIsFocusable = InArgs._IsFocusable;
}

void SButton::Press()
{
	if (!bIsPressed)
	{
		bIsPressed = true;
		OnPressed.ExecuteIfBound();
	}
}

bool SButton::Release()
{
	if (!bIsPressed)
	{
		return false;
	}
	bIsPressed = false;
	OnReleased.ExecuteIfBound();
	return true;
}

FReply SButton::ExecuteOnClick()
{
	const FReply Reply = OnClicked.IsBound() ? OnClicked.Execute() : FReply::Handled();
	return Reply.IsEventHandled() ? Reply : FReply::Handled();
}

void SButton::OnFocusLost(const FFocusEvent& InFocusEvent)
{
	SBorder::OnFocusLost(InFocusEvent);
	Release();
}

static bool IsAcceptKey(const FKeyEvent& Event) { return FSlateApplication::Get().GetNavigationActionFromKey(Event) == EUINavigationAction::Accept; }

FReply SButton::OnKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent)
{
	if (!IsAcceptKey(InKeyEvent))
	{
		return SBorder::OnKeyDown(MyGeometry, InKeyEvent);
	}
	Press();
	return FReply::Handled();
}

FReply SButton::OnKeyUp(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent)
{
	if (!IsAcceptKey(InKeyEvent))
	{
		return SBorder::OnKeyUp(MyGeometry, InKeyEvent);
	}
	return Release() ? ExecuteOnClick() : FReply::Handled();
}

FReply SButton::OnMouseButtonDown(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent)
{
	if (MouseEvent.GetEffectingButton() != EKeys::LeftMouseButton)
	{
		return FReply::Unhandled();
	}
	Press();
	return FReply::Handled().CaptureMouse(AsShared());
}

FReply SButton::OnMouseButtonUp(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent)
{
	if (MouseEvent.GetEffectingButton() != EKeys::LeftMouseButton)
	{
		return FReply::Unhandled();
	}
	const bool bIsUnderCursor = FSlateApplication::Get().GetCursorUser()->IsWidgetUnderCursor(AsShared());
	FReply Reply = Release() && bIsUnderCursor ? ExecuteOnClick() : FReply::Handled();
	return Reply.ReleaseMouseCapture();
}
