#pragma once

// Measuring points of the engine's tracer. They compile to nothing.

#define TRACE_CPUPROFILER_EVENT_SCOPE(Name)
#define TRACE_CPUPROFILER_EVENT_SCOPE_STR(NameStr)
#define TRACE_CPUPROFILER_EVENT_SCOPE_TEXT(Name)
#define TRACE_CPUPROFILER_EVENT_SCOPE_CONDITIONAL(Name, Condition)
#define TRACE_CPUPROFILER_EVENT_MANUAL_START(Name)
#define TRACE_CPUPROFILER_EVENT_MANUAL_END()
