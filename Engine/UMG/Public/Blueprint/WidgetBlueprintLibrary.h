#pragma once

#include "Blueprint/UserWidget.h"
#include "Kismet/BlueprintFunctionLibrary.h"
#include "WidgetBlueprintLibrary.generated.h"

/** Functions on widgets for scripts. */
UCLASS()
class UMG_API UWidgetBlueprintLibrary : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	/** These set the input mode of a local player. The widget to focus may be null. */
	UFUNCTION(BlueprintCallable, Category=Input)
	static void SetInputMode_GameAndUIEx(APlayerController* PlayerController, UWidget* InWidgetToFocus = nullptr,
		EMouseLockMode InMouseLockMode = EMouseLockMode::DoNotLock, bool bHideCursorDuringCapture = true, const bool bFlushInput = false);
	UFUNCTION(BlueprintCallable, Category=Input)
	static void SetInputMode_GameOnly(APlayerController* PlayerController, const bool bFlushInput = false);

	UFUNCTION(BlueprintPure, Category="Widget|Event Reply")
	static FEventReply Handled() { return FEventReply(true); }
	UFUNCTION(BlueprintPure, Category="Widget|Event Reply")
	static FEventReply Unhandled() { return FEventReply(false); }

	/** Replaces the list with the user widgets of the class in the context's world, or with those of them that are directly on the screen. */
	UFUNCTION(BlueprintCallable, Category=Widget)
	static void GetAllWidgetsOfClass(
		UObject* WorldContextObject, TArray<UUserWidget*>& FoundWidgets, TSubclassOf<UUserWidget> WidgetClass, bool TopLevelOnly = true);
};
