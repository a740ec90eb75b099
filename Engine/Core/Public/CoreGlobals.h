#pragma once

#include "HAL/ThreadingBase.h"
#include "Logging/LogMacros.h"
#include "Misc/AssertionMacros.h"
#include "Misc/OutputDeviceRedirector.h"

class FConfigCacheIni;

#define GLog FOutputDeviceRedirector::Get()

/** The process's configuration. Never null; files are read when they are first asked for. */
extern CORE_API FConfigCacheIni* GConfig;

// Names of the known configuration files, to be given to GConfig.
extern CORE_API FString GEngineIni;
extern CORE_API FString GGameIni;
extern CORE_API FString GInputIni;
extern CORE_API FString GScalabilityIni;
extern CORE_API FString GGameUserSettingsIni;

extern CORE_API bool GIsRunning;
extern CORE_API bool GIsServer;
extern CORE_API bool GIsClient;

/** Number of frames since the process began; the game thread moves it on. */
extern CORE_API uint64 GFrameCounter;
extern CORE_API uint32 GFrameNumber;

/** The process ends after this frame. */
CORE_API void RequestEngineExit(const FString& Reason);
CORE_API bool IsEngineExitRequested();
/** For hosts that run several engines one after another, as tests do. */
CORE_API void ResetEngineExitRequest();

inline bool IsRunningDedicatedServer() { return GIsServer && !GIsClient; }
inline bool IsRunningCommandlet() { return false; }

DECLARE_LOG_CATEGORY_EXTERN(LogCore, Log, All);
DECLARE_LOG_CATEGORY_EXTERN(LogInit, Log, All);
DECLARE_LOG_CATEGORY_EXTERN(LogExit, Log, All);
DECLARE_LOG_CATEGORY_EXTERN(LogSerialization, Log, All);
DECLARE_LOG_CATEGORY_EXTERN(LogConfig, Log, All);
DECLARE_LOG_CATEGORY_EXTERN(LogConsoleResponse, Display, All);
DECLARE_LOG_CATEGORY_EXTERN(LogFileManager, Log, All);
