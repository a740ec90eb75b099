#include "Widgets/Input/SMenuAnchor.h"

#include "Framework/Application/SlateApplication.h"

void SMenuAnchor::Construct(const FArguments& InArgs)
{
	MenuContent = InArgs._MenuContent;
	OnMenuOpenChanged = InArgs._OnMenuOpenChanged;
	ChildSlot.AttachWidget(InArgs._Content ? InArgs._Content.ToSharedRef() : SNullWidget::NullWidget);
}

void SMenuAnchor::SetIsOpen(bool InIsOpen, const bool bFocusMenu, const int32 FocusUserIndex)
{
	if (InIsOpen == IsOpen())
	{
		return;
	}
	if (!InIsOpen)
	{
		// The menu is marked as closed before the event, in case a listener closes it again.
		const TSharedRef<SWidget> Closed = MenuInWindow.ToSharedRef();
		MenuInWindow.Reset();
		bDismissedThisTick = true;
		OnMenuOpenChanged.ExecuteIfBound(false);
		if (MenuInWindow != Closed)
		{
			RemoveChildWidget(Closed);
		}
		return;
	}
	MenuInWindow = MenuContent;
	if (!MenuInWindow)
	{
		return;
	}
	const TSharedRef<SWidget> Opened = MenuInWindow.ToSharedRef();
	AddChildWidget(Opened);
	if (bFocusMenu && FSlateApplication::IsInitialized())
	{
		FSlateApplication::Get().SetUserFocus(uint32(FocusUserIndex), Opened);
	}
	OnMenuOpenChanged.ExecuteIfBound(true);
}

void SMenuAnchor::OnFocusChanging(const FWeakWidgetPath& PreviousFocusPath, const FWidgetPath& NewWidgetPath, const FFocusEvent& InFocusEvent)
{
	if (!NewWidgetPath.ContainsWidget(this))
	{
		SetIsOpen(false);
	}
}

FReply SMenuAnchor::OnKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent)
{
	if (IsOpen() && InKeyEvent.GetKey() == EKeys::Escape)
	{
		SetIsOpen(false);
		return FReply::Handled();
	}
	return SCompoundWidget::OnKeyDown(MyGeometry, InKeyEvent);
}
