#pragma once

#include "Containers/Array.h"
#include "Containers/UnrealString.h"

/** The words that the process was started with. Set once by the host, before other threads run; tests may set it anew. */
struct CORE_API FCommandLine
{
	static const TCHAR* Get();
	/** As it may be written to a log: without the values of passwords, tokens and keys. */
	static const TCHAR* GetForLogging();

	static bool IsInitialized();
	static bool Set(const TCHAR* NewCommandLine);
	static void Append(const TCHAR* AppendString);
	static void Reset();

	/** Joins the arguments of main, putting quotes around values with blanks. The program's own name is left out. */
	static FString BuildFromArgV(const TCHAR* Prefix, int32 ArgC, char* ArgV[], const TCHAR* Suffix);

	/** Splits words into tokens and, of those, the switches without their dash. */
	static void Parse(const TCHAR* CommandLine, TArray<FString>& Tokens, TArray<FString>& Switches);
};
