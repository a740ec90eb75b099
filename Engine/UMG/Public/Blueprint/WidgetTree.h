#pragma once

#include "Components/Widget.h"
#include "Templates/SubclassOf.h"
#include "WidgetTree.generated.h"

/** The widgets of which a user widget consists. The shell keeps them in the order of their construction, without a layout. */
UCLASS()
class UMG_API UWidgetTree : public UObject
{
	GENERATED_BODY()

public:
	template<typename WidgetT> WidgetT* ConstructWidget(TSubclassOf<UWidget> WidgetClass = WidgetT::StaticClass())
	{
		return CastChecked<WidgetT>(Widgets.Add_GetRef(NewObject<UWidget>(this, WidgetClass)).Get());
	}

	/** Visits every widget, and the widgets in the trees of nested user widgets. */
	void ForEachWidgetAndDescendants(TFunctionRef<void(UWidget*)> Visitor) const;

private:
	UPROPERTY(Transient)
	TArray<TObjectPtr<UWidget>> Widgets;
};
