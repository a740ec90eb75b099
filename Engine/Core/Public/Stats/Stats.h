#pragma once

#include "CoreTypes.h"

// The macros of the engine's profiler. They do nothing here; measure with perf or with the benchmarks.

struct TStatId
{};

#define RETURN_QUICK_DECLARE_CYCLE_STAT(StatId, GroupId) return TStatId()
