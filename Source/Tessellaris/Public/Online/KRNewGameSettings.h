#pragma once

#include "Engine/DeveloperSettings.h"
#include "UObject/SoftObjectPtr.h"
#include "KRNewGameSettings.generated.h"

class UWorld;

/** Names the maps on which a new game can begin. */
UCLASS( config=Game, defaultconfig, meta=(DisplayName="New Game Settings") )
class TESSELLARIS_API UKRNewGameSettings : public UDeveloperSettings
{
	GENERATED_BODY()

public:
	static const UKRNewGameSettings* Get() { return GetDefault<UKRNewGameSettings>(); }

	/** The map of a new game that names none, and of a save whose map no longer exists. */
	UPROPERTY( EditAnywhere, config, Category = "Maps" )
	TSoftObjectPtr<UWorld> mDefaultMap;

	/** The map of a new game whose starting location is "TestMap". */
	UPROPERTY( EditAnywhere, config, Category = "Maps" )
	TSoftObjectPtr<UWorld> mTestMap;
};
