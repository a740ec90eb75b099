#pragma once

#include "CoreTypes.h"

// Measuring points of the engine's profiler. They compile to nothing: measure with perf, or with the benchmarks.

struct TStatId
{};

#define RETURN_QUICK_DECLARE_CYCLE_STAT(StatId, GroupId) return TStatId()
