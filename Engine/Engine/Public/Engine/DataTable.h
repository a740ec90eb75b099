#pragma once

#include "Containers/Map.h"
#include "Templates/Function.h"
#include "UObject/Object.h"
#include "DataTable.generated.h"

class UDataTable;
class UScriptStruct;

/** The base of every structure that is a row of a table. */
USTRUCT()
struct ENGINE_API FTableRowBase
{
	GENERATED_BODY()

	virtual ~FTableRowBase() {}
	/** Called after the row was imported. */
	virtual void OnPostDataImport(const UDataTable* InDataTable, const FName InRowName, TArray<FString>& OutCollectedImportProblems) {}
};

/**
 * Rows of one structure, found by name and kept in order. In a content file: "RowStruct=…", then a line for each row,
 * "+Rows=(Name,(Member=Value,…))".
 */
UCLASS(BlueprintType)
class ENGINE_API UDataTable : public UObject
{
	GENERATED_BODY()

public:
	UPROPERTY()
	TObjectPtr<UScriptStruct> RowStruct;

	~UDataTable() override;

	const UScriptStruct* GetRowStruct() const { return RowStruct; }
	TArray<FName> GetRowNames() const;
	int32 NumRows() const { return RowMap.Num(); }

	/** Finds a row. Logs and returns null if there is no such row or if it is not a T. */
	template<class T> T* FindRow(FName RowName, const TCHAR* ContextString, bool bWarnIfRowMissing = true) const
	{
		return reinterpret_cast<T*>(FindRowOfType(RowName, T::StaticStruct(), ContextString, bWarnIfRowMissing));
	}
	template<class T> T* FindRow(FName RowName, const FString& ContextString, bool bWarnIfRowMissing = true) const
	{
		return FindRow<T>(RowName, *ContextString, bWarnIfRowMissing);
	}
	template<class T> void GetAllRows(const TCHAR* ContextString, TArray<T*>& OutRowArray) const
	{
		if (CheckType(T::StaticStruct(), ContextString))
		{
			for (const auto& Row : RowMap)
			{
				OutRowArray.Add(reinterpret_cast<T*>(Row.Value));
			}
		}
	}
	template<class T> void GetAllRows(const FString& ContextString, TArray<T*>& OutRowArray) const { GetAllRows<T>(*ContextString, OutRowArray); }

	/** Adds a copy of a row, replacing any row of the same name. */
	void AddRow(FName RowName, const FTableRowBase& RowData) { AddRowInternal(RowName, reinterpret_cast<const uint8*>(&RowData)); }
	void RemoveRow(FName RowName);
	void EmptyTable();

	void PostLoad() override;
	static void AddReferencedObjects(UObject* InThis, FReferenceCollector& Collector);

private:
	TMap<FName, uint8*> RowMap;

	bool CheckType(const UScriptStruct* Wanted, const TCHAR* ContextString) const;
	uint8* FindRowOfType(FName RowName, const UScriptStruct* Wanted, const TCHAR* ContextString, bool bWarnIfRowMissing) const;
	uint8* AddRowInternal(FName RowName, const uint8* RowData);
	bool ReadRow(TCHAR Sign, const TCHAR* Value, FOutputDevice& Errors);
	friend struct FDataTableLines;
};
