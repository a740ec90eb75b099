#pragma once

// For functions with the markup CustomThunk. Each has a second function, named after it with "exec", that reads the arguments itself.

#include "UObject/Stack.h"

#define RESULT_PARAM Z_Param__Result
#define RESULT_DECL void* const RESULT_PARAM

#define DECLARE_FUNCTION(Func) static void Func(UObject* Context, FFrame& Stack, RESULT_DECL)
#define DEFINE_FUNCTION(Func) void Func(UObject* Context, FFrame& Stack, RESULT_DECL)

#define P_THIS Context

/** Reads the next argument into a new variable. */
#define P_GET_STRUCT(StructType, ParamName) \
	StructType ParamName; \
	Stack.StepCompiledIn<FStructProperty>(&ParamName);

/** Stands behind the last argument. */
#define P_FINISH
#define P_NATIVE_BEGIN {
#define P_NATIVE_END }
