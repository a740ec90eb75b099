#pragma once

#include "CoreMinimal.h"

class UWorld;

/** Whether this process was started as a dedicated server. A world says by GetNetMode what it is itself. */
ENGINE_API bool IsRunningDedicatedServer();
ENGINE_API void SetRunningDedicatedServer(bool bDedicated);
