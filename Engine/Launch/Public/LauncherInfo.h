#pragma once

#include "CoreMinimal.h"

/** The store whose launcher has started the process ("-LauncherId="), and its name for the release channel ("-LauncherArtifact="). */
extern LAUNCH_API FString GLauncherId;
extern LAUNCH_API FString GLauncherArtifact;

inline constexpr const TCHAR* LAUNCHER_ID_EPIC = TEXT("epic");
inline constexpr const TCHAR* LAUNCHER_ID_STEAM = TEXT("steam");

/** The ids by which the launchers of the two stores are known. */
inline constexpr const TCHAR* GEpicLauncherId = TEXT("Epic");
inline constexpr const TCHAR* GSteamLauncherId = TEXT("Steam");
