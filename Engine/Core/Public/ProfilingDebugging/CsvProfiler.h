#pragma once

// Measuring points of the engine's table of frames. They compile to nothing.

#define CSV_PROFILER 0

#define CSV_DEFINE_CATEGORY(CategoryName, bIsEnabledByDefault)
#define CSV_DEFINE_CATEGORY_MODULE(ModuleAPI, CategoryName, bIsEnabledByDefault)
#define CSV_DECLARE_CATEGORY_EXTERN(CategoryName)
#define CSV_DECLARE_CATEGORY_MODULE_EXTERN(ModuleAPI, CategoryName)
#define CSV_SCOPED_TIMING_STAT(Category, StatName)
#define CSV_SCOPED_TIMING_STAT_EXCLUSIVE(StatName)
#define CSV_CUSTOM_STAT(Category, StatName, Value, Op)
#define CSV_CUSTOM_STAT_GLOBAL(StatName, Value, Op)
#define CSV_EVENT(Category, Format, ...)
#define CSV_EVENT_GLOBAL(Format, ...)
