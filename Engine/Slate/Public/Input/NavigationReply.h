#pragma once

#include "Delegates/Delegate.h"
#include "Templates/SharedPointer.h"
#include "Types/SlateEnums.h"

class SWidget;

/** Returns the widget that the focus moves to, or null to leave it where it is. */
DECLARE_DELEGATE_RetVal_OneParam(TSharedPtr<SWidget>, FNavigationDelegate, EUINavigation);

/** A widget's answer to a key that would move the focus. */
class FNavigationReply
{
public:
	static FNavigationReply Escape() { return FNavigationReply(EUINavigationRule::Escape); }
	static FNavigationReply Stop() { return FNavigationReply(EUINavigationRule::Stop); }
	static FNavigationReply Wrap() { return FNavigationReply(EUINavigationRule::Wrap); }
	/** With null, the focus stays where it is. */
	static FNavigationReply Explicit(TSharedPtr<SWidget> InFocusRecipient)
	{
		FNavigationReply Reply(EUINavigationRule::Explicit);
		Reply.FocusRecipient = InFocusRecipient;
		return Reply;
	}
	static FNavigationReply Custom(const FNavigationDelegate& InFocusDelegate)
	{
		FNavigationReply Reply(EUINavigationRule::Custom);
		Reply.FocusDelegate = InFocusDelegate;
		return Reply;
	}
	static FNavigationReply CustomBoundary(const FNavigationDelegate& InFocusDelegate)
	{
		FNavigationReply Reply(EUINavigationRule::CustomBoundary);
		Reply.FocusDelegate = InFocusDelegate;
		return Reply;
	}

	EUINavigationRule GetBoundaryRule() const { return BoundaryRule; }
	TSharedPtr<SWidget> GetFocusRecipient() const { return FocusRecipient; }
	const FNavigationDelegate& GetFocusDelegate() const { return FocusDelegate; }

private:
	explicit FNavigationReply(EUINavigationRule InRule)
		: BoundaryRule(InRule)
	{}

	TSharedPtr<SWidget> FocusRecipient;
	FNavigationDelegate FocusDelegate;
	EUINavigationRule BoundaryRule;
};
