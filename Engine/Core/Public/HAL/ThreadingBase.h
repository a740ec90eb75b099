#pragma once

#include "CoreTypes.h"

/** The thread that owns the worlds: the one that started the process, until the host names another. */
extern CORE_API uint32 GGameThreadId;

CORE_API bool IsInGameThread();

/** Returns true inside the body of a ParallelFor, on every thread that takes part in it, the game thread included. */
CORE_API bool IsInParallelGameThread();
