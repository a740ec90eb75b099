#pragma once

#include "Containers/UnrealString.h"

/** Reads numbers the way they stand in code: the whole text must be one, with an optional 'f' behind a float. */
class CORE_API FDefaultValueHelper
{
public:
	/** What is no number leaves the output alone and gives false. Decimal, or hexadecimal with "0x". */
	static bool ParseInt(const FString& Source, int32& OutValue);
	static bool ParseInt64(const FString& Source, int64& OutValue);
	static bool ParseFloat(const FString& Source, float& OutValue);
	static bool ParseDouble(const FString& Source, double& OutValue);
	static bool IsStringValidInteger(const FString& Source);
	static bool IsStringValidFloat(const FString& Source);
};
