#include "Blueprint/WidgetTree.h"

#include "Blueprint/UserWidget.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(WidgetTree)

void UWidgetTree::ForEachWidgetAndDescendants(TFunctionRef<void(UWidget*)> Visitor) const
{
	for (UWidget* Widget : Widgets)
	{
		Visitor(Widget);
		if (const UUserWidget* Nested = Cast<UUserWidget>(Widget); Nested && Nested->WidgetTree)
		{
			Nested->WidgetTree->ForEachWidgetAndDescendants(Visitor);
		}
	}
}
