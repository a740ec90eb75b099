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
	TSharedPtr<SWidget> GetUserFocusRecepient() const { return FocusRecipient; }
	EFocusCause GetFocusCause() const { return FocusChangeReason; }

private:
	explicit FReply(bool bInIsHandled)
		: bIsHandled(bInIsHandled)
	{}

	TSharedPtr<SWidget> FocusRecipient;
	EFocusCause FocusChangeReason = EFocusCause::SetDirectly;
	bool bIsHandled;
};
