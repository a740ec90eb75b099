#pragma once

#include "CoreTypes.h"

/** Tells threads apart. */
struct CORE_API FPlatformTLS
{
	static uint32 GetCurrentThreadId();
};
