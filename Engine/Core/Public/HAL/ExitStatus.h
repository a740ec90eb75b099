#pragma once

#include "CoreTypes.h"

/** Returns the first status other than 0 that was given to FPlatformMisc::RequestExitWithStatus, or 0. A host program ends with it. */
CORE_API uint8 GetRequestedExitStatus();
