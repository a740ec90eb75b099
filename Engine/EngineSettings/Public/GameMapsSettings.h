#pragma once

#include "CoreMinimal.h"
#include "UObject/Object.h"
#include "UObject/SoftObjectPath.h"
#include "GameMapsSettings.generated.h"

/** A short name for a game mode, for the URL option "game". */
USTRUCT()
struct FGameModeName
{
	GENERATED_USTRUCT_BODY()

	UPROPERTY(EditAnywhere, Category=DefaultModes, meta=(MetaClass="/Script/Engine.GameModeBase"))
	FSoftClassPath GameMode;

	/** The option's value; for maps the beginning of their name. */
	UPROPERTY(EditAnywhere, Category=DefaultModes)
	FString Name;
};

/** Which maps and classes a game starts with. */
UCLASS(config=Engine, defaultconfig)
class ENGINESETTINGS_API UGameMapsSettings : public UObject
{
	GENERATED_BODY()

public:
	/** The map for a process without a URL. */
	static FString GetGameDefaultMap();
	static FString GetGlobalDefaultGameMode();
	/** The class path behind a short name, or the name itself. */
	static FString GetGameModeForName(const FString& GameModeName);
	/** The class path that fits the beginning of a map's name, or nothing. */
	static FString GetGameModeForMapName(const FString& MapName);

	/** Options for every map that is opened locally. */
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
