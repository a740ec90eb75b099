#pragma once

#include "CoreMinimal.h"

/** The position of a stack frame in the source code. */
struct FProgramCounterSymbolInfo
{
	static constexpr int32 MAX_NAME_LENGTH = 1024;

	char FunctionName[MAX_NAME_LENGTH] = {};
	char Filename[MAX_NAME_LENGTH] = {};
	int32 LineNumber = 0;
};

/** Reads the native call stack. A shell: this platform returns no frames. */
struct FPlatformStackWalk
{
	/** Returns up to MaxDepth frames, without the innermost IgnoreCount. */
	static TArray<FProgramCounterSymbolInfo> GetStack(int32 IgnoreCount, int32 MaxDepth = 100, void* Context = nullptr) { return {}; }
};
