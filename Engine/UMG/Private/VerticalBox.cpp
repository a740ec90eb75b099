/*
 * Shows the children of a panel in an SVerticalBox. RebuildWidget makes an empty box, and the base
 * panel then calls OnSlotAdded for each child, where the slot copies its layout into the box.
 */
#include "Components/VerticalBox.h"

#include "Components/VerticalBoxSlot.h"
#include "Components/Widget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(VerticalBox)
#include UE_INLINE_GENERATED_CPP_BY_NAME(VerticalBoxSlot)

void UVerticalBoxSlot::BuildSlot(TSharedRef<SVerticalBox> InVerticalBox)
{
	auto&& Arguments = InVerticalBox->AddSlot();
	Arguments.Padding(Padding)[Content ? Content->TakeWidget() : SNullWidget::NullWidget];
	// Without Fill no stretch is set, and the row keeps the box's default sizing.
	if (Size.SizeRule == ESlateSizeRule::Fill)
	{
		Arguments.FillHeight(Size.Value);
	}
}

UClass* UVerticalBox::GetSlotClass() const { return UVerticalBoxSlot::StaticClass(); }

void UVerticalBox::ReleaseSlateResources(bool bReleaseChildren)
{
	Super::ReleaseSlateResources(bReleaseChildren);
	MyVerticalBox.Reset();
}

TSharedRef<SWidget> UVerticalBox::RebuildWidget()
{
	SAssignNew(MyVerticalBox, SVerticalBox);
	return MyVerticalBox.ToSharedRef();
}

void UVerticalBox::OnSlotAdded(UPanelSlot* InSlot)
{
	if (MyVerticalBox)
	{
		CastChecked<UVerticalBoxSlot>(InSlot)->BuildSlot(MyVerticalBox.ToSharedRef());
	}
}

void UVerticalBox::OnSlotRemoved(UPanelSlot* InSlot)
{
	// The box finds a row by its Slate widget, so a child that has none needs no removal.
	const TSharedPtr<SWidget> Widget = InSlot->Content->GetCachedWidget();
	if (MyVerticalBox && Widget)
	{
		MyVerticalBox->RemoveSlot(Widget.ToSharedRef());
	}
}
