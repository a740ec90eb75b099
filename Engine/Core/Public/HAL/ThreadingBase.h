#pragma once

#include "CoreTypes.h"

/** The id of the thread that owns the worlds. It is the thread that started the process, until the host program sets another. */
extern CORE_API uint32 GGameThreadId;

CORE_API bool IsInGameThread();

/** Returns true inside the body of a ParallelFor, on every thread that takes part in it, the game thread included. */
CORE_API bool IsInParallelGameThread();
