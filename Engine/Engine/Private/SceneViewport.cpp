/*
 * Passes Slate's input and focus events on to the viewport client. The key and mouse button
 * handlers meet in SendKey, whose reply tells Slate whether the client used the event. Focus
 * changes reach the client in two ways: from the widget's own focus events, and from the window
 * when it enters or leaves the foreground while the widget has the keyboard focus.
 */
#include "Slate/SceneViewport.h"

#include "Framework/Application/SlateApplication.h"

FViewport::FOnViewportResized FViewport::ViewportResizedEvent;

FSceneViewport::FSceneViewport(FViewportClient* InViewportClient, const TSharedRef<SViewport>& InViewportWidget)
	: FViewport(InViewportClient)
	, ViewportWidget(InViewportWidget)
{}

bool FSceneViewport::KeyState(FKey Key) const { return FSlateApplication::IsInitialized() && FSlateApplication::Get().IsKeyHeld(Key); }

bool FSceneViewport::HasFocus() const
{
	// The viewport holds the widget weakly. Once the widget is gone, there is no focus.
	const TSharedPtr<SViewport> Widget = ViewportWidget.Pin();
	return Widget && Widget->HasKeyboardFocus();
}

void FSceneViewport::SetForegroundWindow(bool bInIsForegroundWindow)
{
	// Repeated reports of the same state must not notify the client twice.
	if (bIsForegroundWindow == bInIsForegroundWindow)
	{
		return;
	}
	// Stored before the client is called, so that the viewport already has its new state during
	// the callback.
	bIsForegroundWindow = bInIsForegroundWindow;
	if (HasFocus() && ViewportClient)
	{
		bIsForegroundWindow ? ViewportClient->ReceivedFocus(this) : ViewportClient->LostFocus(this);
	}
}

FReply FSceneViewport::SendKey(const FKey& Key, EInputEvent Event, uint32 UserIndex)
{
	// Without a client the event stays unhandled, and Slate offers it to the parent widgets.
	return ViewportClient && ViewportClient->InputKey({ this, int32(UserIndex), Key, Event }) ? FReply::Handled() : FReply::Unhandled();
}

FReply FSceneViewport::OnKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent)
{
	// A key that is held down arrives once as pressed and then as repeats.
	return SendKey(InKeyEvent.GetKey(), InKeyEvent.IsRepeat() ? IE_Repeat : IE_Pressed, InKeyEvent.GetUserIndex());
}

FReply FSceneViewport::OnKeyUp(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent)
{
	return SendKey(InKeyEvent.GetKey(), IE_Released, InKeyEvent.GetUserIndex());
}

FReply FSceneViewport::OnMouseButtonDown(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent)
{
	return SendKey(MouseEvent.GetEffectingButton(), IE_Pressed, MouseEvent.GetUserIndex());
}

FReply FSceneViewport::OnMouseButtonUp(const FGeometry& MyGeometry, const FPointerEvent& MouseEvent)
{
	return SendKey(MouseEvent.GetEffectingButton(), IE_Released, MouseEvent.GetUserIndex());
}

void FSceneViewport::OnFocusReceived(const FFocusEvent& InFocusEvent)
{
	if (ViewportClient)
	{
		ViewportClient->ReceivedFocus(this);
	}
}

void FSceneViewport::OnFocusLost(const FFocusEvent& InFocusEvent)
{
	if (ViewportClient)
	{
		ViewportClient->LostFocus(this);
	}
}
