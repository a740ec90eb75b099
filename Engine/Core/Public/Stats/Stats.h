#pragma once

#include "CoreTypes.h"

// Measuring points of the engine's profiler. They compile to nothing: measure with perf, or with the benchmarks.

#define STATS 0

struct TStatId
{
	bool IsValidStat() const { return false; }
};

#define DECLARE_STATS_GROUP(GroupDesc, GroupId, GroupCat)
#define DECLARE_STATS_GROUP_VERBOSE(GroupDesc, GroupId, GroupCat)
#define DECLARE_STATS_GROUP_SORTBYNAME(GroupDesc, GroupId, GroupCat)
#define DECLARE_CYCLE_STAT(CounterName, StatId, GroupId)
#define DECLARE_CYCLE_STAT_EXTERN(CounterName, StatId, GroupId, API)
#define DECLARE_FLOAT_COUNTER_STAT(CounterName, StatId, GroupId)
#define DECLARE_FLOAT_COUNTER_STAT_EXTERN(CounterName, StatId, GroupId, API)
#define DECLARE_DWORD_COUNTER_STAT(CounterName, StatId, GroupId)
#define DECLARE_DWORD_COUNTER_STAT_EXTERN(CounterName, StatId, GroupId, API)
#define DECLARE_FLOAT_ACCUMULATOR_STAT(CounterName, StatId, GroupId)
#define DECLARE_DWORD_ACCUMULATOR_STAT(CounterName, StatId, GroupId)
#define DECLARE_DWORD_ACCUMULATOR_STAT_EXTERN(CounterName, StatId, GroupId, API)
#define DECLARE_MEMORY_STAT(CounterName, StatId, GroupId)
#define DECLARE_MEMORY_STAT_EXTERN(CounterName, StatId, GroupId, API)
#define DEFINE_STAT(StatId)

#define SCOPE_CYCLE_COUNTER(StatId)
#define CONDITIONAL_SCOPE_CYCLE_COUNTER(StatId, Condition)
#define QUICK_SCOPE_CYCLE_COUNTER(StatId)
#define RETURN_QUICK_DECLARE_CYCLE_STAT(StatId, GroupId) return TStatId()
#define GET_STATID(StatId) (TStatId())
#define GET_STATFNAME(StatId) (FName())
#define INC_DWORD_STAT(StatId)
#define INC_FLOAT_STAT_BY(StatId, Amount)
#define INC_DWORD_STAT_BY(StatId, Amount)
#define INC_MEMORY_STAT_BY(StatId, Amount)
#define DEC_DWORD_STAT(StatId)
#define DEC_FLOAT_STAT_BY(StatId, Amount)
#define DEC_DWORD_STAT_BY(StatId, Amount)
#define DEC_MEMORY_STAT_BY(StatId, Amount)
#define SET_CYCLE_COUNTER(StatId, Cycles)
#define SET_DWORD_STAT(StatId, Value)
#define SET_FLOAT_STAT(StatId, Value)
#define SET_MEMORY_STAT(StatId, Value)
