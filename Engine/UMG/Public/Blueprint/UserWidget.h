#pragma once

#include "Components/Widget.h"
#include "Templates/SubclassOf.h"
#include "UObject/Class.h"
#include "UserWidget.generated.h"

class UWidgetTree;
struct FFocusEvent;
struct FGeometry;
struct FWeakWidgetPath;
struct FWidgetPath;

/** A piece of user interface that content designs. */
UCLASS(Abstract, BlueprintType, Blueprintable)
class UMG_API UUserWidget : public UWidget
{
	GENERATED_BODY()

public:
	void AddToViewport(int32 ZOrder = 0) { bIsInViewport = true; }
	/** Returns the widget of this name in the widget tree, or null. */
	UWidget* GetWidgetFromName(const FName& Name) const;

	bool IsInViewport() const { return bIsInViewport; }
	virtual void RemoveFromParent() override { bIsInViewport = false; }

	/** Called in every frame in which the widget is drawn. The shell draws nothing, so only tests call it. */
	virtual void NativeTick(const FGeometry& MyGeometry, float InDeltaTime) {}

	/** Called when the focus enters, leaves or moves inside the widget. */
	virtual void NativeOnFocusChanging(const FWeakWidgetPath& PreviousFocusPath, const FWidgetPath& NewWidgetPath, const FFocusEvent& InFocusEvent) {}

	/** The widgets inside this one; null if it has none. */
	UPROPERTY(Transient)
	TObjectPtr<UWidgetTree> WidgetTree;

private:
	bool bIsInViewport = false;
};

/** Makes a widget that belongs to the owner: a game instance, a world, a player controller or another widget. Null for an abstract class. */
template<typename WidgetT = UUserWidget, typename OwnerType = UObject>
WidgetT* CreateWidget(OwnerType OwningObject, TSubclassOf<UUserWidget> UserWidgetClass = WidgetT::StaticClass(), FName WidgetName = NAME_None)
{
	if (!OwningObject || !UserWidgetClass || UserWidgetClass->HasAnyClassFlags(CLASS_Abstract))
	{
		return nullptr;
	}
	return Cast<WidgetT>(NewObject<UUserWidget>(OwningObject, UserWidgetClass, WidgetName, RF_Transient));
}
