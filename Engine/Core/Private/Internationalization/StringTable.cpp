/*
 * Stores source strings by key in tables and finds the tables by id in a process-wide registry. A
 * lookup first gets the table from the registry, then copies the string under the table's shared
 * lock, so reads can run side by side. Changes to entries or to the registered tables take the
 * unique lock and then raise FTextData::Revision, which makes texts that refer to a table look it
 * up again.
 */
#include "Internationalization/StringTableCore.h"
#include "Internationalization/StringTableRegistry.h"
#include "Logging/LogMacros.h"
#include "Misc/FileHelper.h"
#include "Serialization/Csv/CsvParser.h"
#include "TextData.h"

#include <mutex>

DEFINE_LOG_CATEGORY_STATIC(LogStringTable, Log, All);

FStringTableRef FStringTable::NewStringTable() { return MakeShared<FStringTable, ESPMode::ThreadSafe>(); }

FString FStringTable::GetNamespace() const
{
	const std::shared_lock Lock(Mutex);
	return Namespace;
}

void FStringTable::SetNamespace(const FString& InNamespace)
{
	const std::unique_lock Lock(Mutex);
	Namespace = InNamespace;
}

bool FStringTable::GetSourceString(const FString& Key, FString& OutSourceString) const
{
	const std::shared_lock Lock(Mutex);
	const FString* Found = Entries.Find(FExactKey{ Key });
	if (Found)
	{
		// Copied under the lock, because the entry may be replaced once it is released. A missing
		// key leaves OutSourceString as it was.
		OutSourceString = *Found;
	}
	return Found != nullptr;
}

void FStringTable::SetSourceString(const FString& Key, const FString& SourceString)
{
	{
		const std::unique_lock Lock(Mutex);
		Entries.Add(FExactKey{ Key }, SourceString);
	}
	// Raised after the entry is in place, so a text that sees the new revision also finds the new
	// string. In the other order it could cache the old string under the new number.
	FTextData::Revision.fetch_add(1);
}

bool FStringTable::ImportStrings(const FString& Filename)
{
	FString Text;
	if (!FFileHelper::LoadFileToString(Text, *Filename))
	{
		UE_LOG(LogStringTable, Warning, TEXT("Failed to read the string table '%s'"), *Filename);
		return false;
	}
	const FCsvParser Parser(MoveTemp(Text));
	const FCsvParser::FRows& Rows = Parser.GetRows();
	const auto FindColumn = [&Rows](const TCHAR* Name)
	{ return Rows.IsEmpty() ? INDEX_NONE : Rows[0].IndexOfByPredicate([Name](const TCHAR* Cell) { return FCString::Stricmp(Cell, Name) == 0; }); };
	const int32 KeyColumn = FindColumn(TEXT("Key"));
	const int32 SourceColumn = FindColumn(TEXT("SourceString"));
	if (KeyColumn == INDEX_NONE || SourceColumn == INDEX_NONE)
	{
		UE_LOG(LogStringTable, Warning, TEXT("The string table '%s' lacks the column 'Key' or 'SourceString' in its first line"), *Filename);
		return false;
	}

	// Rows are collected without the lock and moved in at once, so readers see either the old or
	// the new entries, and a file refused above changes nothing. If a key is repeated, the last
	// row wins.
	TMap<FExactKey, FString> NewEntries;
	for (int32 Index = 1; Index < Rows.Num(); ++Index)
	{
		const TArray<const TCHAR*>& Row = Rows[Index];
		if (Row.IsValidIndex(KeyColumn) && Row.IsValidIndex(SourceColumn) && *Row[KeyColumn])
		{
			NewEntries.Add(FExactKey{ FString(Row[KeyColumn]).ReplaceEscapedCharWithChar() }, FString(Row[SourceColumn]).ReplaceEscapedCharWithChar());
		}
		else if (Row.Num() > 1 || *Row[0])
		{
			// Index 0 is the header, so Index 1 is reported as row 2. A row with a single empty
			// cell gives no warning.
			UE_LOG(LogStringTable, Warning, TEXT("%s: row %d has no key or no text"), *Filename, Index + 1);
		}
	}
	{
		const std::unique_lock Lock(Mutex);
		Entries = MoveTemp(NewEntries);
	}
	FTextData::Revision.fetch_add(1);
	return true;
}

FStringTableRegistry& FStringTableRegistry::Get()
{
	static FStringTableRegistry& Registry = *new FStringTableRegistry();
	return Registry;
}

void FStringTableRegistry::RegisterStringTable(FName TableId, FStringTableRef Table)
{
	{
		const std::unique_lock Lock(Mutex);
		Tables.Add(TableId, Table);
	}
	FTextData::Revision.fetch_add(1);
}

void FStringTableRegistry::UnregisterStringTable(FName TableId)
{
	{
		const std::unique_lock Lock(Mutex);
		Tables.Remove(TableId);
	}
	FTextData::Revision.fetch_add(1);
}

FStringTablePtr FStringTableRegistry::FindMutableStringTable(FName TableId) const
{
	const std::shared_lock Lock(Mutex);
	const FStringTableRef* Found = Tables.Find(TableId);
	// The shared pointer is made under the lock and keeps the table alive even if it is
	// unregistered right after.
	return Found ? FStringTablePtr(*Found) : FStringTablePtr();
}

bool FStringTableRegistry::FindSourceString(FName TableId, const FString& Key, FString& OutSourceString) const
{
	const FStringTableConstPtr Table = FindStringTable(TableId);
	return Table.IsValid() && Table->GetSourceString(Key, OutSourceString);
}

void FStringTableRegistry::Internal_LocTableFromFile(FName TableId, const FString& Namespace, const FString& FilePath, const FString& RootPath)
{
	const FStringTableRef Table = FStringTable::NewStringTable();
	Table->SetNamespace(Namespace);
	// If the import fails, the table is still registered, but empty. Registering it last keeps
	// other threads from finding it half filled.
	Table->ImportStrings(RootPath / FilePath);
	RegisterStringTable(TableId, Table);
}

void FStringTableRegistry::Internal_SetLocTableEntry(FName TableId, const FString& Key, const FString& SourceString)
{
	if (const FStringTablePtr Table = FindMutableStringTable(TableId))
	{
		Table->SetSourceString(Key, SourceString);
	}
	else
	{
		UE_LOG(LogStringTable, Warning, TEXT("No string table '%s' for the entry '%s'"), *TableId.ToString(), *Key);
	}
}
