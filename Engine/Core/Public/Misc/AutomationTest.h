#pragma once

#include "CoreMinimal.h"

// The real engine declares these two in CoreGlobals.h, which its AutomationTest.h includes.

/** Whether the process runs automation tests. Nothing sets it but tests. */
extern CORE_API bool GIsAutomationTesting;
/** Whether the process runs on a build machine, where nobody watches. Nothing sets it but tests. */
extern CORE_API bool GIsBuildMachine;
