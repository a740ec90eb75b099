/*
 * Keeps the ordered list of slots that joins a panel to its children, and keeps the panel's Slate
 * widget in step with it. AddChild and RemoveChildAt change the list first and then call
 * OnSlotAdded or OnSlotRemoved, which subclasses override for their own Slate type. Children added
 * before the panel has a Slate widget wait in Slots until OnWidgetRebuilt inserts them.
 */
#include "Components/PanelWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(PanelSlot)
#include UE_INLINE_GENERATED_CPP_BY_NAME(PanelWidget)

TArray<UWidget*> UPanelWidget::GetAllChildren() const
{
	TArray<UWidget*> Children;
	for (const UPanelSlot* ChildSlot : Slots)
	{
		Children.Add(ChildSlot->Content);
	}
	return Children;
}

int32 UPanelWidget::GetChildIndex(const UWidget* Content) const
{
	// Null gives INDEX_NONE, even when a slot has no content.
	return Slots.IndexOfByPredicate([Content](const UPanelSlot* ChildSlot) { return Content && ChildSlot->Content == Content; });
}

UPanelSlot* UPanelWidget::AddChild(UWidget* Content)
{
	if (!Content || !CanAddMoreChildren())
	{
		return nullptr;
	}
	// A widget sits in one panel at a time. The test for room comes first, so a refused widget
	// stays where it was.
	Content->RemoveFromParent();

	UPanelSlot* const NewSlot = NewObject<UPanelSlot>(this, GetSlotClass(), NAME_None, RF_Transient);
	NewSlot->Parent = this;
	NewSlot->Content = Content;
	Content->Slot = NewSlot;
	Slots.Add(NewSlot);
	if (GetCachedWidget())
	{
		// Building the child may already change this panel again.
		const TSharedRef<SWidget> ChildWidget = Content->TakeWidget();
		if (Content->GetParent() == this)
		{
			OnSlotAdded(NewSlot);
		}
	}
	return NewSlot;
}

bool UPanelWidget::RemoveChildAt(int32 Index)
{
	if (!Slots.IsValidIndex(Index))
	{
		return false;
	}
	UPanelSlot* const OldSlot = Slots[Index];
	Slots.RemoveAt(Index);
	UWidget* const Content = OldSlot->Content;
	if (Content)
	{
		Content->Slot = nullptr;
		// OnSlotRemoved reads InSlot->Content to find the Slate widget, so the slot's content may
		// be cleared only after this call.
		OnSlotRemoved(OldSlot);
	}
	OldSlot->Parent = nullptr;
	OldSlot->Content = nullptr;
	return true;
}

void UPanelWidget::ClearChildren()
{
	while (!Slots.IsEmpty())
	{
		// Removing from the end shifts no other slot: three children go as 2, 1, 0.
		RemoveChildAt(Slots.Num() - 1);
	}
}

void UPanelWidget::ReleaseSlateResources(bool bReleaseChildren)
{
	Super::ReleaseSlateResources(bReleaseChildren);
	for (UPanelSlot* const ChildSlot : TArray<TObjectPtr<UPanelSlot>>(Slots))
	{
		ChildSlot->ReleaseSlateResources(bReleaseChildren);
		if (bReleaseChildren && ChildSlot->Content)
		{
			ChildSlot->Content->ReleaseSlateResources(true);
		}
	}
}

void UPanelWidget::OnSlotAdded(UPanelSlot* InSlot)
{
	if (const TSharedPtr<SWidget> Panel = GetCachedWidget())
	{
		Panel->AddChildWidget(InSlot->Content->TakeWidget());
	}
}

void UPanelWidget::OnSlotRemoved(UPanelSlot* InSlot)
{
	const TSharedPtr<SWidget> Panel = GetCachedWidget();
	const TSharedPtr<SWidget> ChildWidget = InSlot->Content->GetCachedWidget();
	if (Panel && ChildWidget)
	{
		Panel->RemoveChildWidget(ChildWidget.ToSharedRef());
	}
}

void UPanelWidget::OnWidgetRebuilt()
{
	// Building a child may add others, which AddChild puts into their place, and remove some.
	for (UPanelSlot* const InitialSlot : TArray<TObjectPtr<UPanelSlot>>(Slots))
	{
		const TSharedPtr<SWidget> ChildWidget = InitialSlot->Content ? InitialSlot->Content->TakeWidget().ToSharedPtr() : nullptr;
		// The loop runs over a copy, so a slot that was removed while a child was being built
		// still turns up here and must be skipped.
		if (ChildWidget && Slots.Contains(InitialSlot))
		{
			OnSlotAdded(InitialSlot);
		}
	}
}
