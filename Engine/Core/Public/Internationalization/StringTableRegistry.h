#pragma once

#include "Internationalization/StringTableCore.h"
#include "Internationalization/Text.h"

/** Finds the string tables of the process by their id. Any thread may use it. */
class CORE_API FStringTableRegistry
{
public:
	static FStringTableRegistry& Get();

	/** Registers a table. It replaces a table with the same id. */
	void RegisterStringTable(FName TableId, FStringTableRef Table);
	void UnregisterStringTable(FName TableId);
	FStringTablePtr FindMutableStringTable(FName TableId) const;
	FStringTableConstPtr FindStringTable(FName TableId) const { return FindMutableStringTable(TableId); }
	bool FindSourceString(FName TableId, const FString& Key, FString& OutSourceString) const;

	/** Registers a table and fills it from a CSV file. A file that cannot be read is logged and leaves the table empty. */
	void Internal_LocTableFromFile(FName TableId, const FString& Namespace, const FString& FilePath, const FString& RootPath);
	void Internal_SetLocTableEntry(FName TableId, const FString& Key, const FString& SourceString);

private:
	FStringTableRegistry() = default;

	mutable std::shared_mutex Mutex;
	TMap<FName, FStringTableRef> Tables;
};
