/*
 * Answers which map and which game mode a game starts with, from the default object of the
 * settings, so callers need no instance.
 */
#include "GameMapsSettings.h"

#include "CoreGlobals.h"

FString UGameMapsSettings::GetGameDefaultMap()
{
	const UGameMapsSettings* Settings = GetDefault<UGameMapsSettings>();
	// The server map counts only on a dedicated server that has one set.
	return (IsRunningDedicatedServer() && Settings->ServerDefaultMap.IsValid() ? Settings->ServerDefaultMap : Settings->GameDefaultMap).GetLongPackageName();
}

FString UGameMapsSettings::GetGlobalDefaultGameMode() { return GetDefault<UGameMapsSettings>()->GlobalDefaultGameMode.ToString(); }

FString UGameMapsSettings::GetGameModeForName(const FString& GameModeName)
{
	for (const FGameModeName& Alias : GetDefault<UGameMapsSettings>()->GameModeClassAliases)
	{
		if (Alias.Name == GameModeName)
		{
			return Alias.GameMode.ToString();
		}
	}
	return GameModeName;
}

FString UGameMapsSettings::GetGameModeForMapName(const FString& MapName)
{
	for (const FGameModeName& Prefix : GetDefault<UGameMapsSettings>()->GameModeMapPrefixes)
	{
		// The first match wins, so DM-Big must be listed before DM. An empty prefix would match
		// every map.
		if (!Prefix.Name.IsEmpty() && MapName.StartsWith(Prefix.Name))
		{
			return Prefix.GameMode.ToString();
		}
	}
	return FString();
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(GameMapsSettings)
