#pragma once

#include "Containers/UnrealString.h"

/** Reads whole numbers the way they stand in code. The whole text must be one. */
class CORE_API FDefaultValueHelper
{
public:
	/** What is no number leaves the output alone and gives false. Decimal, or hexadecimal with "0x". */
	static bool ParseInt(const FString& Source, int32& OutValue);
	static bool ParseInt64(const FString& Source, int64& OutValue);
	static bool IsStringValidInteger(const FString& Source);
};
