#pragma once

#include "CoreMinimal.h"

#include <string>

/** Reads what is typed on standard input, line by line. It never blocks. */
class ENGINE_API FConsoleInput
{
public:
	/** Returns the complete lines that have arrived since the last call. */
	TArray<FString> ReadLines();

private:
	/** A longer line cannot be a command, and is ignored. */
	static constexpr size_t MaxLineLength = 64 * 1024;

	std::string Pending;
	bool bIsOpen = true;
	bool bIsSkipping = false; // set until the end of a line that is too long
};
