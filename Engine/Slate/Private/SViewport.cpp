#include "Widgets/SViewport.h"

#include "Input/Events.h"

FReply SViewport::OnKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent)
{
	const TSharedPtr<ISlateViewport> Viewport = ViewportInterface.Pin();
	return Viewport ? Viewport->OnKeyDown(MyGeometry, InKeyEvent) : FReply::Unhandled();
}

FReply SViewport::OnKeyUp(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent)
{
	const TSharedPtr<ISlateViewport> Viewport = ViewportInterface.Pin();
	return Viewport ? Viewport->OnKeyUp(MyGeometry, InKeyEvent) : FReply::Unhandled();
}

FReply SViewport::OnMouseButtonDown(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent)
{
	const TSharedPtr<ISlateViewport> Viewport = ViewportInterface.Pin();
	return Viewport ? Viewport->OnMouseButtonDown(MyGeometry, MouseEvent) : FReply::Unhandled();
}

FReply SViewport::OnMouseButtonUp(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent)
{
	const TSharedPtr<ISlateViewport> Viewport = ViewportInterface.Pin();
	return Viewport ? Viewport->OnMouseButtonUp(MyGeometry, MouseEvent) : FReply::Unhandled();
}

FReply SViewport::OnFocusReceived(const FGeometry& MyGeometry, const FFocusEvent& InFocusEvent)
{
	if (const TSharedPtr<ISlateViewport> Viewport = ViewportInterface.Pin())
	{
		Viewport->OnFocusReceived(InFocusEvent);
	}
	return FReply::Unhandled();
}

void SViewport::OnFocusLost(const FFocusEvent& InFocusEvent)
{
	if (const TSharedPtr<ISlateViewport> Viewport = ViewportInterface.Pin())
	{
		Viewport->OnFocusLost(InFocusEvent);
	}
}
