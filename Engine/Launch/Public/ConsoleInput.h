#pragma once

#include "CoreMinimal.h"

#include <string>

/** Reads what is typed, line by line, and never waits for it. */
class ENGINE_API FConsoleInput
{
public:
	/** The whole lines that have come since the last call. */
	TArray<FString> ReadLines();

private:
	/** A line longer than this is nobody's command. */
	static constexpr size_t MaxLineLength = 64 * 1024;

	std::string Pending;
	bool bIsOpen = true;
	bool bIsSkipping = false; // until the end of a line that was too long
};
