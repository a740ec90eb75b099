#pragma once

#include "CoreTypes.h"

/** The thread that owns the worlds: the one that started the process, until the host names another. */
extern CORE_API uint32 GGameThreadId;

CORE_API bool IsInGameThread();
