/*
 * Puts widgets into a slot and takes them out, keeping the owner's children in step. An empty slot
 * holds the shared NullWidget, never a null pointer.
 */
#include "SlotBase.h"

const TSharedRef<SWidget> SNullWidget::NullWidget = MakeShared<SWidget>();

void FSlotBase::AttachWidget(const TSharedRef<SWidget>& InWidget)
{
	if (InWidget == Widget && (!Owner || InWidget->GetParentWidget().Get() == Owner))
	{
		return;
	}
	const TSharedRef<SWidget> Attached = InWidget; // copied, because the argument may refer to the widget in this slot
	DetachWidget();
	Widget = Attached;
	if (Owner && Attached != SNullWidget::NullWidget)
	{
		Owner->AddChildWidget(Attached, Owner->GetChildIndexOfSlot(*this));
	}
}

const TSharedPtr<SWidget> FSlotBase::DetachWidget()
{
	if (Widget == SNullWidget::NullWidget)
	{
		return nullptr;
	}
	// Keeps the widget alive while the slot is emptied, before the owner is told.
	const TSharedRef<SWidget> Detached = Widget;
	Widget = SNullWidget::NullWidget;
	if (Owner)
	{
		Owner->RemoveChildWidget(Detached);
	}
	return Detached;
}
