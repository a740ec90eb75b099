#pragma once

#include "HAL/ThreadingBase.h"
#include "Logging/LogMacros.h"
#include "Misc/AssertionMacros.h"
#include "Misc/OutputDeviceRedirector.h"

class FConfigCacheIni;

#define GLog FOutputDeviceRedirector::Get()

/** The configuration of the process. It is never null, and reads each file when it is first needed. */
extern CORE_API FConfigCacheIni* GConfig;

// The names of the configuration files, which the functions of GConfig take.
extern CORE_API FString GEngineIni;
extern CORE_API FString GGameIni;
extern CORE_API FString GInputIni;
extern CORE_API FString GScalabilityIni;
extern CORE_API FString GGameUserSettingsIni;

extern CORE_API bool GIsRunning;
extern CORE_API bool GIsServer;
extern CORE_API bool GIsClient;

/** The number of frames since the process began. Only the game thread changes it. */
extern CORE_API uint64 GFrameCounter;
extern CORE_API uint32 GFrameNumber;

/** Ends the process after this frame. */
CORE_API void RequestEngineExit(const FString& Reason);
CORE_API bool IsEngineExitRequested();
/** Forgets a request to end the process. Tests use it, because they run several engines one after the other. */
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
