#pragma once

#include "Components/Widget.h"
#include "Templates/SubclassOf.h"
#include "WidgetTree.generated.h"

/** The widgets of which a user widget consists. */
UCLASS()
class UMG_API UWidgetTree : public UObject
{
	GENERATED_BODY()

public:
	/** Creates a widget for this tree. The caller must add it to a panel, or make it the root. */
	template<typename WidgetT> WidgetT* ConstructWidget(TSubclassOf<UWidget> WidgetClass = WidgetT::StaticClass(), FName WidgetName = NAME_None)
	{
		return CastChecked<WidgetT>(ConstructWidgetOfClass(WidgetClass, WidgetName, nullptr));
	}

	/** Returns null if there is no such widget. */
	UWidget* FindWidget(const FName& Name) const;
	template<class T> T* FindWidget(const FName& Name) const { return Cast<T>(FindWidget(Name)); }

	/** Visits the root and what is inside it, parents first. */
	void ForEachWidget(TFunctionRef<void(UWidget*)> Visitor) const { ForWidgetAndChildren(RootWidget, Visitor); }
	/** Also visits the widgets in the trees of nested user widgets. */
	void ForEachWidgetAndDescendants(TFunctionRef<void(UWidget*)> Visitor) const;
	/** Visits a widget, which may be null, and the widgets in its panels. */
	static void ForWidgetAndChildren(UWidget* Widget, TFunctionRef<void(UWidget*)> Visitor);

	UPROPERTY()
	TObjectPtr<UWidget> RootWidget;

private:
	friend class UUserWidget;

	UWidget* ConstructWidgetOfClass(UClass* WidgetClass, FName WidgetName, const UObject* Template);
};
