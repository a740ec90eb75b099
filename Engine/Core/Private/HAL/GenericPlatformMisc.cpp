/*
 * Keeps text values in one ini file per store under the saved folder of the project; setting a
 * value loads the file, changes one key and writes everything back.
 */
#include "GenericPlatform/GenericPlatformMisc.h"

#include "Misc/ConfigCacheIni.h"
#include "Misc/Paths.h"

static FString GetValueStorePath(const FString& StoreId) { return FPaths::ProjectSavedDir() / StoreId / TEXT("KeyValueStore.ini"); }

bool FGenericPlatformMisc::SetStoredValue(const FString& InStoreId, const FString& InSectionName, const FString& InKeyName, const FString& InValue)
{
	FConfigFile Store;
	// The first value of a store has no file to read yet, so a failed read does not stop the
	// write.
	Store.Read(GetValueStorePath(InStoreId));
	Store.SetString(*InSectionName, *InKeyName, *InValue);
	return Store.Write(GetValueStorePath(InStoreId));
}

bool FGenericPlatformMisc::GetStoredValue(const FString& InStoreId, const FString& InSectionName, const FString& InKeyName, FString& OutValue)
{
	FConfigFile Store;
	return Store.Read(GetValueStorePath(InStoreId)) && Store.GetString(*InSectionName, *InKeyName, OutValue);
}
