#pragma once

#include "Containers/Array.h"
#include "Containers/UnrealString.h"

/** The command line of the process. The host program sets it once, before it starts other threads. Tests may change it. */
struct CORE_API FCommandLine
{
	static const TCHAR* Get();
	/** Returns the command line for logs, without the values of passwords, tokens and keys. */
	static const TCHAR* GetForLogging();

	static bool IsInitialized();
	static bool Set(const TCHAR* NewCommandLine);
	static void Append(const TCHAR* AppendString);
	static void Reset();

	/** Joins the arguments of main, but leaves out the name of the program. Puts quotes around values with spaces. */
	static FString BuildFromArgV(const TCHAR* Prefix, int32 ArgC, char* ArgV[], const TCHAR* Suffix);

	/** Splits a command line into tokens. Those with a leading dash are also returned as switches, without the dash. */
	static void Parse(const TCHAR* CommandLine, TArray<FString>& Tokens, TArray<FString>& Switches);
};
