#include "Widgets/SWidget.h"

#include "Framework/Application/SlateApplication.h"

SWidget::~SWidget()
{
	for (const TSharedRef<SWidget>& Child : ChildWidgets)
	{
		Child->ParentWidget.Reset();
	}
}

void SWidget::AddChildWidget(const TSharedRef<SWidget>& Child, int32 Index)
{
	if (const TSharedPtr<SWidget> OldParent = Child->GetParentWidget())
	{
		OldParent->RemoveChildWidget(Child);
	}
	ChildWidgets.Insert(Child, Index >= 0 && Index <= ChildWidgets.Num() ? Index : ChildWidgets.Num());
	Child->ParentWidget = AsShared();
}

void SWidget::RemoveChildWidget(const TSharedRef<SWidget>& Child)
{
	// The argument may be a reference to the last pointer that keeps the child alive, so it is copied.
	const TSharedRef<SWidget> Removed = Child;
	if (ChildWidgets.Remove(Removed) > 0)
	{
		Removed->ParentWidget.Reset();
		if (FSlateApplication::IsInitialized())
		{
			FSlateApplication::Get().NotifyWidgetRemoved(*Removed);
		}
	}
}

FReply SWidget::OnKeyDown(const FGeometry& MyGeometry, const FKeyEvent& InKeyEvent)
{
	const EUINavigation Direction = SupportsKeyboardFocus() ? FSlateApplication::Get().GetNavigationDirectionFromKey(InKeyEvent) : EUINavigation::Invalid;
	return Direction == EUINavigation::Invalid ? FReply::Unhandled() : FReply::Handled().SetNavigation(Direction);
}

FNavigationReply SWidget::OnNavigation(const FGeometry& MyGeometry, const FNavigationEvent& InNavigationEvent)
{
	const FNavigationReply* const Rule = NavigationRules.Find(InNavigationEvent.GetNavigationType());
	return Rule ? *Rule : FNavigationReply::Escape();
}

void SWidget::TickTree(double InCurrentTime, float InDeltaTime)
{
	if (!GetVisibility().IsVisible())
	{
		return;
	}
	Tick(Geometry, InCurrentTime, InDeltaTime);

	// Iterates over a copy, because a tick may add and remove widgets. Removed ones are not ticked any more.
	const TArray<TSharedRef<SWidget>> Children = ChildWidgets;
	for (const TSharedRef<SWidget>& Child : Children)
	{
		if (Child->GetParentWidget().Get() == this)
		{
			Child->TickTree(InCurrentTime, InDeltaTime);
		}
	}
}

bool SWidget::HasKeyboardFocus() const { return FSlateApplication::IsInitialized() && FSlateApplication::Get().GetKeyboardFocusedWidget().Get() == this; }

bool SWidget::HasFocusedDescendants() const
{
	return FSlateApplication::IsInitialized() && FSlateApplication::Get().HasFocusedDescendants(StaticCastSharedRef<const SWidget>(AsShared()));
}
