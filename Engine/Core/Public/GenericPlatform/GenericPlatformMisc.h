#pragma once

#include "Containers/UnrealString.h"

/** Keeps small values for the user of this machine, in the file "<store id>/KeyValueStore.ini" of the saved folder. */
struct CORE_API FGenericPlatformMisc
{
	/** Returns false if the file cannot be written. */
	static bool SetStoredValue(const FString& InStoreId, const FString& InSectionName, const FString& InKeyName, const FString& InValue);
	/** Returns false, and leaves OutValue unchanged, if no such value is stored. */
	static bool GetStoredValue(const FString& InStoreId, const FString& InSectionName, const FString& InKeyName, FString& OutValue);
};
