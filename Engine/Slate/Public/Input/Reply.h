#pragma once

#include "Templates/SharedPointer.h"
#include "Types/SlateEnums.h"

class SWidget;

/** A widget's answer to an input event, with what the application is to do about it. */
class FReply
{
public:
	static FReply Handled() { return FReply(true); }
	static FReply Unhandled() { return FReply(false); }

	bool IsEventHandled() const { return bIsHandled; }

	/** Moves the focus of the user who caused the event. */
	FReply& SetUserFocus(TSharedRef<SWidget> GiveMeFocus, EFocusCause ReasonFocusIsChanging = EFocusCause::SetDirectly)
	{
		FocusRecipient = GiveMeFocus;
		FocusChangeReason = ReasonFocusIsChanging;
		return *this;
	}
	/** Moves the focus in a direction, as the navigation rules of the widgets around it allow. */
	FReply& SetNavigation(EUINavigation InNavigationType)
	{
		NavigationType = InNavigationType;
		return *this;
	}
	/** Sends the next events of the mouse to this widget, wherever the pointer is. */
	FReply& CaptureMouse(TSharedRef<SWidget> InMouseCaptor)
	{
		MouseCaptor = InMouseCaptor;
		return *this;
	}
	FReply& ReleaseMouseCapture()
	{
		bReleaseMouseCapture = true;
		return *this;
	}

	TSharedPtr<SWidget> GetUserFocusRecepient() const { return FocusRecipient; }
	EUINavigation GetNavigationType() const { return NavigationType; }
	TSharedPtr<SWidget> GetMouseCaptor() const { return MouseCaptor; }
	bool ShouldReleaseMouse() const { return bReleaseMouseCapture; }
	EFocusCause GetFocusCause() const { return FocusChangeReason; }

private:
	explicit FReply(bool bInIsHandled)
		: bIsHandled(bInIsHandled)
	{}

	TSharedPtr<SWidget> FocusRecipient;
	TSharedPtr<SWidget> MouseCaptor;
	EUINavigation NavigationType = EUINavigation::Invalid;
	bool bReleaseMouseCapture = false;
	EFocusCause FocusChangeReason = EFocusCause::SetDirectly;
	bool bIsHandled;
};
