/*
 * Reuses user widgets: AddActiveWidget takes an inactive one of exactly the requested class or
 * creates one, and Release makes it available again.
 */
#include "Blueprint/UserWidgetPool.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(UserWidgetPool)

UUserWidget* FUserWidgetPool::AddActiveWidget(UClass* WidgetClass)
{
	const int32 Index = InactiveWidgets.IndexOfByPredicate([WidgetClass](const UUserWidget* Widget) { return Widget && Widget->GetClass() == WidgetClass; });
	UUserWidget* const Widget = Index != INDEX_NONE ? InactiveWidgets[Index].Get() : CreateWidget<UUserWidget>(OwningWidget.Get(), WidgetClass);
	if (Index != INDEX_NONE)
	{
		InactiveWidgets.RemoveAt(Index);
	}
	if (Widget)
	{
		ActiveWidgets.Add(Widget);
	}
	return Widget;
}

void FUserWidgetPool::Release(UUserWidget* Widget, bool bReleaseSlate)
{
	// A widget that is not active is ignored, so a second Release cannot put it into the inactive
	// list twice.
	if (!Widget || ActiveWidgets.Remove(Widget) == 0)
	{
		return;
	}
	InactiveWidgets.Add(Widget);
	if (bReleaseSlate)
	{
		CachedSlateByWidgetObject.Remove(Widget);
	}
	else if (const TSharedPtr<SWidget> SlateWidget = Widget->GetCachedWidget())
	{
		// Stored so that the next use can find the same Slate widget.
		CachedSlateByWidgetObject.Add(Widget, SlateWidget);
	}
}

void FUserWidgetPool::ResetPool()
{
	ActiveWidgets.Reset();
	InactiveWidgets.Reset();
	CachedSlateByWidgetObject.Reset();
}
