#pragma once

#include "Blueprint/UserWidget.h"
#include "UserWidgetPool.generated.h"

/** Creates user widgets, and keeps those that are released for the next request of the same class. */
USTRUCT()
struct UMG_API FUserWidgetPool
{
	GENERATED_BODY()

	FUserWidgetPool() = default;
	explicit FUserWidgetPool(UWidget& InOwningWidget)
		: OwningWidget(&InOwningWidget)
	{}

	/** Returns a widget of the class. Returns null if the pool has no owner, or if the class cannot have widgets. */
	template<typename UserWidgetT = UUserWidget> UserWidgetT* GetOrCreateInstance(TSubclassOf<UserWidgetT> WidgetClass)
	{
		return Cast<UserWidgetT>(AddActiveWidget(WidgetClass));
	}
	/** Takes a widget back. Ignores one that the pool has not lent. */
	void Release(UUserWidget* Widget, bool bReleaseSlate = false);
	/** Forgets all widgets. */
	void ResetPool();

private:
	UUserWidget* AddActiveWidget(UClass* WidgetClass);

	UPROPERTY(Transient)
	TArray<TObjectPtr<UUserWidget>> ActiveWidgets;

	UPROPERTY(Transient)
	TArray<TObjectPtr<UUserWidget>> InactiveWidgets;

	TWeakObjectPtr<UWidget> OwningWidget;
	/** The Slate widgets of the inactive widgets, which keep those constructed. */
	TMap<TWeakObjectPtr<UUserWidget>, TSharedPtr<SWidget>> CachedSlateByWidgetObject;
};
