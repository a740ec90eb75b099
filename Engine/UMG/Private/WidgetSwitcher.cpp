/*
 * Shows one child of a panel at a time through an SWidgetSwitcher. The index is stored here and
 * passed to Slate when it changes and after each build, while the slot events add and remove the
 * pages.
 */
#include "Components/WidgetSwitcher.h"

#include "Widgets/Layout/SWidgetSwitcher.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(WidgetSwitcher)

void UWidgetSwitcher::SetActiveWidgetIndex(int32 Index)
{
	// With three slots, 5 becomes 2 and -1 becomes 0. The inner Max gives 0 for an empty panel,
	// where the upper limit would be -1.
	ActiveWidgetIndex = FMath::Clamp(Index, 0, FMath::Max(0, Slots.Num() - 1));
	if (MyWidgetSwitcher)
	{
		MyWidgetSwitcher->SetActiveWidgetIndex(ActiveWidgetIndex);
	}
}

void UWidgetSwitcher::SetActiveWidget(UWidget* Widget)
{
	const int32 Index = GetChildIndex(Widget);
	// A widget that is not a child leaves the active page as it is.
	if (Index != INDEX_NONE)
	{
		SetActiveWidgetIndex(Index);
	}
}

void UWidgetSwitcher::SynchronizeProperties()
{
	Super::SynchronizeProperties();
	UWidgetSwitcher::SetActiveWidgetIndex(ActiveWidgetIndex);
}

void UWidgetSwitcher::ReleaseSlateResources(bool bReleaseChildren)
{
	Super::ReleaseSlateResources(bReleaseChildren);
	MyWidgetSwitcher.Reset();
}

TSharedRef<SWidget> UWidgetSwitcher::RebuildWidget()
{
	SAssignNew(MyWidgetSwitcher, SWidgetSwitcher);
	return MyWidgetSwitcher.ToSharedRef();
}

void UWidgetSwitcher::OnSlotAdded(UPanelSlot* InSlot)
{
	if (MyWidgetSwitcher)
	{
		MyWidgetSwitcher->AddPage(InSlot->Content->TakeWidget());
	}
}

void UWidgetSwitcher::OnSlotRemoved(UPanelSlot* InSlot)
{
	const TSharedPtr<SWidget> Page = InSlot->Content->GetCachedWidget();
	if (MyWidgetSwitcher && Page)
	{
		MyWidgetSwitcher->RemovePage(Page.ToSharedRef());
	}
}
