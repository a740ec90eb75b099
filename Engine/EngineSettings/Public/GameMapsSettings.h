#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "UObject/SoftObjectPath.h"
#include "GameMapsSettings.generated.h"

/** A short name for a game mode, which the URL option "game" can use. */
USTRUCT()
struct FGameModeName
{
	GENERATED_USTRUCT_BODY()

	UPROPERTY(EditAnywhere, Category=DefaultModes, meta=(MetaClass="/Script/Engine.GameModeBase"))
	FSoftClassPath GameMode;

	/** The value of the option. In the list for maps, it is the beginning of a map's name. */
	UPROPERTY(EditAnywhere, Category=DefaultModes)
	FString Name;
};

/** The maps and classes with which a game starts. */
UCLASS(config=Engine, defaultconfig)
class ENGINESETTINGS_API UGameMapsSettings : public UObject
{
	GENERATED_BODY()

public:
	/** Returns the map that a process without a URL opens. */
	static FString GetGameDefaultMap();
	static FString GetGlobalDefaultGameMode();
	/** Returns the class path that a short name stands for, or the name itself if there is none. */
	static FString GetGameModeForName(const FString& GameModeName);
	/** Returns the class path for the maps whose names begin like this one, or an empty text. */
	static FString GetGameModeForMapName(const FString& MapName);

	/** The URL options that are added to each map that is opened locally. */
	UPROPERTY(config, EditAnywhere, Category=DefaultMaps, AdvancedDisplay)
	FString LocalMapOptions;

	UPROPERTY(config, noclear, EditAnywhere, Category=GameInstance, meta=(MetaClass="/Script/Engine.GameInstance"))
	FSoftClassPath GameInstanceClass;

	UPROPERTY(config, EditAnywhere, Category=DefaultMaps, meta=(AllowedClasses="/Script/Engine.World"))
	FSoftObjectPath GameDefaultMap;

	UPROPERTY(config, EditAnywhere, Category=DefaultMaps, AdvancedDisplay, meta=(AllowedClasses="/Script/Engine.World"))
	FSoftObjectPath ServerDefaultMap;

	UPROPERTY(config, noclear, EditAnywhere, Category=DefaultModes, meta=(MetaClass="/Script/Engine.GameModeBase", DisplayName="Default GameMode"))
	FSoftClassPath GlobalDefaultGameMode;

	UPROPERTY(config, EditAnywhere, Category=DefaultModes, AdvancedDisplay)
	TArray<FGameModeName> GameModeMapPrefixes;

	UPROPERTY(config, EditAnywhere, Category=DefaultModes, AdvancedDisplay)
	TArray<FGameModeName> GameModeClassAliases;
};
