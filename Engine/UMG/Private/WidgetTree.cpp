/*
 * Makes, finds and visits the widgets of one user widget. The tree is the outer of its widgets, so
 * FindWidget can look them up by name without a list of its own.
 */
#include "Blueprint/WidgetTree.h"

#include "Blueprint/UserWidget.h"
#include "Components/PanelWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(WidgetTree)

UWidget* UWidgetTree::ConstructWidgetOfClass(UClass* WidgetClass, FName WidgetName, const UObject* Template)
{
	UWidget* const Widget = NewObject<UWidget>(this, WidgetClass, WidgetName, RF_Transient, const_cast<UObject*>(Template));
	if (UUserWidget* const UserWidget = Cast<UUserWidget>(Widget))
	{
		// This also gives a nested user widget the player of the one around it.
		UserWidget->Initialize();
	}
	return Widget;
}

UWidget* UWidgetTree::FindWidget(const FName& Name) const
{
	return Cast<UWidget>(StaticFindObjectFast(UWidget::StaticClass(), const_cast<UWidgetTree*>(this), Name));
}

void UWidgetTree::ForWidgetAndChildren(UWidget* Widget, TFunctionRef<void(UWidget*)> Visitor)
{
	if (!Widget)
	{
		return;
	}
	Visitor(Widget);
	if (const UPanelWidget* const Panel = Cast<UPanelWidget>(Widget))
	{
		// GetAllChildren returns a copy, so the visitor may add or remove children of this panel.
		for (UWidget* const Child : Panel->GetAllChildren())
		{
			ForWidgetAndChildren(Child, Visitor);
		}
	}
}

void UWidgetTree::ForEachWidgetAndDescendants(TFunctionRef<void(UWidget*)> Visitor) const
{
	ForEachWidget(
		[&Visitor](UWidget* Widget)
		{
			Visitor(Widget);
			// A nested user widget keeps its widgets in its own tree, which is visited right after
			// the widget itself.
			if (const UUserWidget* const Nested = Cast<UUserWidget>(Widget); Nested && Nested->WidgetTree)
			{
				Nested->WidgetTree->ForEachWidgetAndDescendants(Visitor);
			}
		});
}
