/*
 * Turns each crosshair broadcast into one comparable line of text and supplies a prompt class that
 * the HUD tests can put into the settings.
 */
#pragma once

#include "Engine/Texture2D.h"
#include "Online/KRCreateOfflineSessionPrompt.h"
#include "UObject/Object.h"
#include "HUDTypes.generated.h"

/** Writes down what the HUD tells its content. */
UCLASS()
class UHUDListener : public UObject
{
	GENERATED_BODY()

public:
	/* Has to be a UFUNCTION, since AddDynamic binds it by name. */
	UFUNCTION()
	void OnCrosshairUpdated(bool visible, UTexture2D* texture, FLinearColor color)
	{
		Crosshair = FString::Printf(
			TEXT("%s%s%s"), visible ? TEXT("") : TEXT("hidden "), *GetNameSafe(texture), color == FLinearColor::White ? TEXT("") : TEXT(" in colour"));
	}

	/** "hidden FirstPersonCrosshair in colour" */
	FString Crosshair;
};

UCLASS()
class UTestOfflinePrompt : public UKRCreateOfflineSessionPrompt
{
	GENERATED_BODY()
};
