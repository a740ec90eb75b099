#pragma once

#include "CoreMinimal.h"

/** Keeps the last states of something in memory, and logs them when it has gone wrong. */
class TESSELLARIS_API FBlackBoxRecorder
{
public:
	/** Forgets all records. With 0 records to keep, each commit is logged at once. */
	void Start( int32 numRecordsToKeep );

	/** Makes a record of the lines, unless they equal those of the last one. */
	void Commit( TArray<FString> lines );

	/** Logs all records, the oldest first, and keeps them. */
	void Dump() const;

private:
	int32 MaxRecords = 100;
	uint32 LastHash = 0;
	TArray<TArray<FString>> Records;
	int32 CommitCount = 0;
};
