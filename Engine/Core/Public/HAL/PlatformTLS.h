#pragma once

#include "CoreTypes.h"

/** Gives each thread an id. */
struct CORE_API FPlatformTLS
{
	static uint32 GetCurrentThreadId();
};
