/*
 * Helpers for input modes and for finding widgets. The input mode functions fill in a mode and
 * hand it to ApplyInputMode, which ignores a null controller. The search goes through all user
 * widget objects in memory and not through the screen, so it has to filter them.
 */
#include "Blueprint/WidgetBlueprintLibrary.h"

#include "Engine/World.h"
#include "GameFramework/PlayerController.h"
#include "UObject/UObjectIterator.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME(WidgetBlueprintLibrary)

static void ApplyInputMode(APlayerController* Controller, const FInputModeDataBase& InputMode, bool bFlushInput)
{
	if (!Controller)
	{
		return;
	}
	Controller->SetInputMode(InputMode);
	if (bFlushInput)
	{
		// Keys held during the change count as released, so the game does not go on acting on a
		// key whose release it may not see.
		Controller->FlushPressedKeys();
	}
}

static TSharedPtr<SWidget> FindSlateWidget(const UWidget* Widget) { return Widget ? Widget->GetCachedWidget() : nullptr; }

void UWidgetBlueprintLibrary::SetInputMode_GameAndUIEx(
	APlayerController* PlayerController, UWidget* InWidgetToFocus, EMouseLockMode InMouseLockMode, bool bHideCursorDuringCapture, const bool bFlushInput)
{
	FInputModeGameAndUI InputMode;
	// A widget without a Slate widget gives null here, so it should be built, for example by
	// AddToViewport, before it can be named for the focus.
	InputMode.SetWidgetToFocus(FindSlateWidget(InWidgetToFocus))
		.SetLockMouseToViewportBehavior(InMouseLockMode)
		.SetHideCursorDuringCapture(bHideCursorDuringCapture);
	ApplyInputMode(PlayerController, InputMode, bFlushInput);
}

void UWidgetBlueprintLibrary::SetInputMode_GameOnly(APlayerController* PlayerController, const bool bFlushInput)
{
	ApplyInputMode(PlayerController, FInputModeGameOnly(), bFlushInput);
}

void UWidgetBlueprintLibrary::GetAllWidgetsOfClass(
	UObject* WorldContextObject, TArray<UUserWidget*>& FoundWidgets, TSubclassOf<UUserWidget> WidgetClass, bool TopLevelOnly)
{
	// Emptied before the checks, so a failed search leaves no old results.
	FoundWidgets.Reset();
	const UWorld* const World = WorldContextObject ? WorldContextObject->GetWorld() : nullptr;
	if (!World || !WidgetClass)
	{
		return;
	}
	for (TObjectIterator<UUserWidget> It; It; ++It)
	{
		// Templates and garbage are still in memory and must be left out, as must widgets of other
		// worlds.
		if (!It->IsTemplate() && IsValid(*It) && It->IsA(WidgetClass) && It->GetWorld() == World && (!TopLevelOnly || It->IsInViewport()))
		{
			FoundWidgets.Add(*It);
		}
	}
}
