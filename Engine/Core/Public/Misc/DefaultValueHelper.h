#pragma once

#include "Containers/UnrealString.h"

/** Reads whole numbers as they are written in code. */
class CORE_API FDefaultValueHelper
{
public:
	/** Reads a decimal number, or a hexadecimal one with "0x". Returns false and leaves the output unchanged if the text is anything else. */
	static bool ParseInt(const FString& Source, int32& OutValue);
	static bool ParseInt64(const FString& Source, int64& OutValue);
	static bool IsStringValidInteger(const FString& Source);
};
