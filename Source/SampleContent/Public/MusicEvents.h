#pragma once

#include "Kismet/BlueprintFunctionLibrary.h"
#include "MusicEvents.generated.h"

class AWorldSettings;
class UKRMusicManager;

/** The bodies of the events that the sample music answers. */
UCLASS()
class SAMPLECONTENT_API UMusicEvents : public UBlueprintFunctionLibrary
{
	GENERATED_BODY()

public:
	UFUNCTION()
	static void Begin( UKRMusicManager* music, UWorld* world, AWorldSettings* worldSettings );
	UFUNCTION()
	static void Play( UKRMusicManager* music );
	UFUNCTION()
	static void Pause( UKRMusicManager* music );
	UFUNCTION()
	static void Stop( UKRMusicManager* music );

	// The mood is chosen by the switches "Place" (Wilds or Base) and "Danger" (Safe or Fight).

	UFUNCTION()
	static void ChangePlace( UKRMusicManager* music, bool isNearBase );
	UFUNCTION()
	static void ChangeDanger( UKRMusicManager* music, bool inCombat );
};
