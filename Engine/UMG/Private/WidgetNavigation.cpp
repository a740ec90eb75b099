/*
 * Stores a navigation rule for each direction of a widget and translates the rules for Slate. The
 * SetNavigationRule functions fill a data record, store it in the Navigation object and call
 * BuildNavigation. TakeWidget calls that too, through SynchronizeProperties, so rules set before
 * the Slate widget exists reach it later.
 */
#include "Blueprint/WidgetNavigation.h"

#include "Components/Widget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(WidgetNavigation)

FWidgetNavigationData* UWidgetNavigation::GetNavigationData(EUINavigation Nav)
{
	switch (Nav)
	{
	case EUINavigation::Up: return &Up;
	case EUINavigation::Down: return &Down;
	case EUINavigation::Left: return &Left;
	case EUINavigation::Right: return &Right;
	case EUINavigation::Next: return &Next;
	case EUINavigation::Previous: return &Previous;
	// Any other direction has no rule, and SetNavigationRule ignores it.
	default: return nullptr;
	}
}

static TSharedPtr<SWidget> GetSlateWidgetOf(const UWidget* Widget) { return Widget ? Widget->GetCachedWidget() : nullptr; }

/** Turns a rule into what the Slate widget answers. The delegate is called at each navigation. */
static FNavigationReply MakeNavigationReply(const FWidgetNavigationData& Data)
{
	const auto AskDelegate = FNavigationDelegate::CreateLambda(
		[Custom = Data.CustomDelegate](EUINavigation Direction) { return Custom.IsBound() ? GetSlateWidgetOf(Custom.Execute(Direction)) : nullptr; });
	switch (Data.Rule)
	{
	case EUINavigationRule::Stop: return FNavigationReply::Stop();
	case EUINavigationRule::Wrap: return FNavigationReply::Wrap();
	case EUINavigationRule::Explicit:
		// The Slate widget is looked up when the user navigates and not when the rule is set, so
		// the target may be built or rebuilt in between.
		return FNavigationReply::Custom(FNavigationDelegate::CreateLambda([Widget = Data.Widget](EUINavigation) { return GetSlateWidgetOf(Widget.Get()); }));
	case EUINavigationRule::Custom: return FNavigationReply::Custom(AskDelegate);
	case EUINavigationRule::CustomBoundary: return FNavigationReply::CustomBoundary(AskDelegate);
	default: return FNavigationReply::Escape();
	}
}

void UWidget::SetNavigationRule(EUINavigation Direction, const FWidgetNavigationData& Data)
{
	if (!Navigation)
	{
		Navigation = NewObject<UWidgetNavigation>(this, NAME_None, RF_Transient);
	}
	if (FWidgetNavigationData* const Rule = Navigation->GetNavigationData(Direction))
	{
		*Rule = Data;
		BuildNavigation();
	}
}

void UWidget::SetNavigationRuleBase(EUINavigation Direction, EUINavigationRule Rule)
{
	// A fresh record replaces the whole old rule, so a change from Explicit to Stop also drops the
	// old target widget.
	FWidgetNavigationData Data;
	Data.Rule = Rule;
	SetNavigationRule(Direction, Data);
}

void UWidget::SetNavigationRuleExplicit(EUINavigation Direction, UWidget* InWidget)
{
	FWidgetNavigationData Data;
	Data.Rule = EUINavigationRule::Explicit;
	Data.Widget = InWidget;
	SetNavigationRule(Direction, Data);
}

void UWidget::SetNavigationRuleCustomBoundary(EUINavigation Direction, FCustomWidgetNavigationDelegate InCustomDelegate)
{
	FWidgetNavigationData Data;
	Data.Rule = EUINavigationRule::CustomBoundary;
	Data.CustomDelegate = InCustomDelegate;
	SetNavigationRule(Direction, Data);
}

void UWidget::BuildNavigation()
{
	const TSharedPtr<SWidget> Widget = GetCachedWidget();
	// With no Slate widget the rules stay stored. With no Navigation object no rule was ever set,
	// and Slate keeps its defaults.
	if (!Widget || !Navigation)
	{
		return;
	}
	for (const EUINavigation Direction :
		{ EUINavigation::Up, EUINavigation::Down, EUINavigation::Left, EUINavigation::Right, EUINavigation::Next, EUINavigation::Previous })
	{
		// The pointer can be used without a test because GetNavigationData has a case for each of
		// the six directions listed above. A new direction has to be added in both places.
		Widget->SetNavigationRule(Direction, MakeNavigationReply(*Navigation->GetNavigationData(Direction)));
	}
}
