/*
 * Stores the rows of a table as raw memory blocks by name, with RowStruct describing their layout.
 * Rows come from the lines of a content file through ReadRow, or from callers through
 * AddRowInternal, and PostLoad then lets them report problems. The table owns the blocks and
 * destroys them through RowStruct, so the struct must stay the same while there are rows. Lookups
 * check the row type before they return a pointer into the table.
 */
#include "Engine/DataTable.h"

#include "HAL/UnrealMemory.h"
#include "Logging/LogMacros.h"
#include "Misc/OutputDevice.h"
#include "Modules/ModuleManager.h"
#include "UObject/Class.h"
#include "UObject/ContentFiles.h"
#include "UObject/Package.h"
#include "UObject/PropertyText.h"
#include "UObject/UObjectGlobals.h"
#include "UObject/UObjectIterator.h"

DEFINE_LOG_CATEGORY_STATIC(LogDataTable, Log, All);

/** Reads the rows of a table from its content file. They are not a property, so the table reads these lines itself. */
struct FDataTableLines
{
	FDataTableLines()
	{
		FContentFiles::Get().AddMemberReader(TEXT("/Script/Engine.DataTable"),
			[](UObject* Object, const FString& Key, TCHAR Sign, const TCHAR* Value, FOutputDevice& Errors)
			{ return Key == TEXT("Rows") && static_cast<UDataTable*>(Object)->ReadRow(Sign, Value, Errors); });

		// Removes the rows of all tables before their library is unloaded, because their destructors are part of it.
		FModuleManager::Get().OnModulesChanged().AddLambda(
			[](FName Module, EModuleChangeReason Reason)
			{
				// For a module named Foo, this matches row structs in the package /Script/Foo.
				const FString Package = TEXT("/Script/") + Module.ToString();
				for (TObjectIterator<UDataTable> Table; Table && Reason == EModuleChangeReason::ModuleUnloaded; ++Table)
				{
					if (Table->RowStruct && Table->RowStruct->GetOutermost()->GetName() == Package)
					{
						// This must come before RowStruct is cleared, because the rows are
						// destroyed through it.
						Table->EmptyTable();
						Table->RowStruct = nullptr;
						Table->RemoveFromRoot();
						Table->MarkAsGarbage();
					}
				}
			});
	}
};
static const FDataTableLines DataTableLines;

bool UDataTable::ReadRow(TCHAR Sign, const TCHAR* Value, FOutputDevice& Errors)
{
	// The struct must be known first, because it gives the size and layout of a row. Returning
	// true means that the line was handled, not that it was valid; mistakes go to Errors.
	if (Sign != '+' || !RowStruct)
	{
		Errors.Log(RowStruct ? TEXT("Rows: expected +Rows=(Name,(Member=Value,…))") : TEXT("Rows: expected RowStruct= before the first row"));
		return true;
	}
	const TCHAR* At = FPropertyTextReader::SkipSpace(Value);
	FString Name;
	// With (Sword,(Damage=5)), the name is Sword, a comma must follow it, and the struct then
	// reads (Damage=5).
	At = *At == '(' ? FPropertyTextReader::ReadText(At + 1, Name) : nullptr;
	At = At ? FPropertyTextReader::SkipSpace(At) : nullptr;
	if (!At || *At != ',' || Name.IsEmpty() || Name.Len() >= NAME_SIZE)
	{
		Errors.Log(TEXT("Rows: expected (Name,(Member=Value,…))"));
		return true;
	}
	// If a member has an error, the other members are still read.
	const FString Context = TEXT("Rows.") + Name;
	// The row is in the table before its members are read, so one with errors stays there, and
	// members that were not read keep their initial values.
	At = RowStruct->ImportText(At + 1, AddRowInternal(FName(*Name), nullptr), this, 0, &Errors, Context);
	if (At && *FPropertyTextReader::SkipSpace(At) != ')')
	{
		Errors.Log(Context + TEXT(": expected ) behind the row"));
	}
	return true;
}

UDataTable::~UDataTable()
{
	// When the process ends, the struct of the rows may have been destroyed before the table.
	if (UObjectInitialized())
	{
		EmptyTable();
	}
}

uint8* UDataTable::AddRowInternal(FName RowName, const uint8* RowData)
{
	// A row with the same name is replaced and its memory freed. Pointers to the old row become
	// invalid, so RowData must not point into it.
	RemoveRow(RowName);
	uint8* const Row = static_cast<uint8*>(FMemory::Malloc(RowStruct->GetStructureSize(), RowStruct->GetMinAlignment()));
	// Copying assigns to existing members, so they have to be constructed in the raw memory first.
	RowStruct->InitializeStruct(Row);
	if (RowData)
	{
		RowStruct->CopyScriptStruct(Row, RowData);
	}
	RowMap.Add(RowName, Row);
	return Row;
}

void UDataTable::RemoveRow(FName RowName)
{
	uint8* Row = nullptr;
	if (RowMap.RemoveAndCopyValue(RowName, Row))
	{
		RowStruct->DestroyStruct(Row);
		FMemory::Free(Row);
	}
}

void UDataTable::EmptyTable()
{
	for (const auto& Row : RowMap)
	{
		RowStruct->DestroyStruct(Row.Value);
		FMemory::Free(Row.Value);
	}
	RowMap.Empty();
}

TArray<FName> UDataTable::GetRowNames() const
{
	TArray<FName> Names;
	RowMap.GetKeys(Names);
	return Names;
}

bool UDataTable::CheckType(const UScriptStruct* Wanted, const TCHAR* ContextString) const
{
	// Rows of a derived struct fit too, because they begin with the members of the base.
	const bool bFits = RowStruct && RowStruct->IsChildOf(Wanted);
	if (!bFits)
	{
		UE_LOG(LogDataTable, Error, TEXT("%s: the rows of %s have the type %s instead of %s"), ContextString, *GetPathName(),
			RowStruct ? *RowStruct->GetName() : TEXT("(none)"), *Wanted->GetName());
	}
	return bFits;
}

// Null means a wrong type or a missing row. A wrong type is logged as an error even if
// bWarnIfRowMissing is false.
uint8* UDataTable::FindRowOfType(FName RowName, const UScriptStruct* Wanted, const TCHAR* ContextString, bool bWarnIfRowMissing) const
{
	if (!CheckType(Wanted, ContextString))
	{
		return nullptr;
	}
	uint8* const Row = RowMap.FindRef(RowName);
	if (!Row && bWarnIfRowMissing)
	{
		UE_LOG(LogDataTable, Warning, TEXT("%s: %s has no row '%s'"), ContextString, *GetPathName(), *RowName.ToString());
	}
	return Row;
}

void UDataTable::PostLoad()
{
	Super::PostLoad();
	if (RowStruct && RowStruct->IsChildOf(FTableRowBase::StaticStruct()))
	{
		TArray<FString> Problems;
		for (const auto& Row : RowMap)
		{
			// The cast relies on the check of RowStruct above. The loop runs over the map itself,
			// so a row must not add or remove rows here.
			reinterpret_cast<FTableRowBase*>(Row.Value)->OnPostDataImport(this, Row.Key, Problems);
		}
		for (const FString& Problem : Problems)
		{
			UE_LOG(LogDataTable, Warning, TEXT("%s: %s"), *GetPathName(), *Problem);
		}
	}
}

void UDataTable::AddReferencedObjects(UObject* InThis, FReferenceCollector& Collector)
{
	UDataTable* const Table = static_cast<UDataTable*>(InThis);
	for (const auto& Row : Table->RowMap)
	{
		// The garbage collector cannot look into raw row memory by itself. Without this, an object
		// that only a row refers to would be collected.
		Collector.AddPropertyReferencesWithStructARO(Table->RowStruct, Row.Value, Table);
	}
	Super::AddReferencedObjects(InThis, Collector);
}

#include UE_INLINE_GENERATED_CPP_BY_NAME(DataTable)
