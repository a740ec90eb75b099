/*
 * Defines the log categories, the config cache, the names of the config files and the frame
 * counters that the engine shares, and keeps the flag by which the engine is asked to stop.
 */
#include "CoreGlobals.h"

#include "Misc/ConfigCacheIni.h"

#include <atomic>

DEFINE_LOG_CATEGORY(LogTemp);
DEFINE_LOG_CATEGORY(LogCore);
DEFINE_LOG_CATEGORY(LogInit);
DEFINE_LOG_CATEGORY(LogExit);
DEFINE_LOG_CATEGORY(LogSerialization);
DEFINE_LOG_CATEGORY(LogConfig);
DEFINE_LOG_CATEGORY(LogConsoleResponse);
DEFINE_LOG_CATEGORY(LogFileManager);

FConfigCacheIni* GConfig = new FConfigCacheIni();

FString GEngineIni = TEXT("Engine");
FString GGameIni = TEXT("Game");
FString GInputIni = TEXT("Input");
FString GScalabilityIni = TEXT("Scalability");
FString GGameUserSettingsIni = TEXT("GameUserSettings");

bool GIsRunning = false;
bool GIsServer = true;
bool GIsClient = false;

uint64 GFrameCounter = 0;
uint32 GFrameNumber = 1;

namespace
{
	std::atomic<bool> bExitRequested = false;
}

void RequestEngineExit(const FString& Reason)
{
	// exchange returns the old value, so only the first request logs its reason until the flag is
	// reset.
	if (!bExitRequested.exchange(true))
	{
		UE_LOG(LogExit, Log, TEXT("The engine is asked to stop: %s"), *Reason);
	}
}

bool IsEngineExitRequested() { return bExitRequested; }

void ResetEngineExitRequest() { bExitRequested = false; }
