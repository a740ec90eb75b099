/*
 * Holds the launcher's id and artifact name for the whole process.
 */
#include "LauncherInfo.h"

FString GLauncherId;
FString GLauncherArtifact;
