#pragma once

#include "Inventory/KRInventoryComponent.h"
#include "SaveEventsListener.generated.h"

/** The functions with which content answers the events of a save. */
UCLASS()
class USaveEventsListener : public UObject
{
	GENERATED_BODY()

public:
	static inline TArray<FString> Heard;

	UFUNCTION()
	static void HearPreSaveGame(UKRInventoryComponent* Self, int32 saveVersion, int32 gameVersion) { Heard.Add(TEXT("PreSaveGame")); }

	UFUNCTION()
	static void HearPostSaveGame(UKRInventoryComponent* Self, int32 saveVersion, int32 gameVersion) { Heard.Add(TEXT("PostSaveGame")); }
};
