#pragma once

#include "UObject/Object.h"
#include "SaveEventsListener.generated.h"

/** The functions with which content answers the events of a save. */
UCLASS()
class USaveEventsListener : public UObject
{
	GENERATED_BODY()

public:
	/** Each event, with the path of the object that answered it. */
	static inline TArray<FString> Heard;

	UFUNCTION()
	static void HearPreSaveGame(UObject* Self, int32 saveVersion, int32 gameVersion) { Heard.Add(TEXT("PreSaveGame ") + Self->GetPathName()); }

	UFUNCTION()
	static void HearPostSaveGame(UObject* Self, int32 saveVersion, int32 gameVersion) { Heard.Add(TEXT("PostSaveGame ") + Self->GetPathName()); }
};
