#pragma once

#include "Containers/Map.h"
#include "Containers/UnrealString.h"
#include "Templates/Function.h"
#include "Templates/SharedPointer.h"

#include <shared_mutex>

class FStringTable;
using FStringTableRef = TSharedRef<FStringTable, ESPMode::ThreadSafe>;
using FStringTablePtr = TSharedPtr<FStringTable, ESPMode::ThreadSafe>;
using FStringTableConstPtr = TSharedPtr<const FStringTable, ESPMode::ThreadSafe>;

/** A table of texts, which are found by key. Keys are case-sensitive. Any thread may read and change it, and texts that refer to an entry change with it. */
class CORE_API FStringTable
{
public:
	static FStringTableRef NewStringTable();

	FString GetNamespace() const;
	void SetNamespace(const FString& InNamespace);

	bool GetSourceString(const FString& Key, FString& OutSourceString) const;
	void SetSourceString(const FString& Key, const FString& SourceString);

	/** Replaces all entries by those of a CSV file with the columns "Key" and "SourceString". Returns false and changes nothing if the file cannot be read. */
	bool ImportStrings(const FString& Filename);

private:
	struct FExactKey
	{
		FString Text;
		friend bool operator==(const FExactKey& A, const FExactKey& B) { return A.Text.Equals(B.Text); }
		friend uint32 GetTypeHash(const FExactKey& Key) { return GetTypeHash(Key.Text); }
	};

	mutable std::shared_mutex Mutex;
	FString Namespace;
	TMap<FExactKey, FString> Entries;
};
