#pragma once

#include "Internationalization/StringTableCore.h"
#include "Internationalization/Text.h"

/** All string tables of the process by their id. Safe on every thread. */
class CORE_API FStringTableRegistry
{
public:
	static FStringTableRegistry& Get();

	/** Takes the place of a table with the same id. */
	void RegisterStringTable(FName TableId, FStringTableRef Table);
	void UnregisterStringTable(FName TableId);
	FStringTablePtr FindMutableStringTable(FName TableId) const;
	FStringTableConstPtr FindStringTable(FName TableId) const { return FindMutableStringTable(TableId); }
	void EnumerateStringTables(const TFunctionRef<bool(const FName& TableId, const FStringTableConstRef& Table)>& Enumerator) const;
	bool FindSourceString(FName TableId, const FString& Key, FString& OutSourceString) const;

	void Internal_NewLocTable(FName TableId, const FString& Namespace);
	/** Registers a table and fills it from a CSV file. A file that cannot be read is logged and leaves the table empty. */
	void Internal_LocTableFromFile(FName TableId, const FString& Namespace, const FString& FilePath, const FString& RootPath);
	void Internal_SetLocTableEntry(FName TableId, const FString& Key, const FString& SourceString);
	FText Internal_FindLocTableEntry(FName TableId, const FString& Key, EStringTableLoadingPolicy Policy) const
	{
		return FText::FromStringTable(TableId, Key, Policy);
	}

private:
	FStringTableRegistry() = default;

	mutable std::shared_mutex Mutex;
	TMap<FName, FStringTableRef> Tables;
};

#define LOCTABLE_NEW(InTableId, InNamespace) FStringTableRegistry::Get().Internal_NewLocTable(TEXT(InTableId), TEXT(InNamespace))
#define LOCTABLE_SETSTRING(InTableId, InKey, InSourceString) \
	FStringTableRegistry::Get().Internal_SetLocTableEntry(TEXT(InTableId), TEXT(InKey), TEXT(InSourceString))
#define LOCTABLE_FROMFILE_GAME(InTableId, InNamespace, InFilePath) \
	FStringTableRegistry::Get().Internal_LocTableFromFile(TEXT(InTableId), TEXT(InNamespace), TEXT(InFilePath), FPaths::ProjectContentDir())
