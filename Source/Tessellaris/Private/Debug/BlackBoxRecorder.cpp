/*
 * Records blocks of log lines and skips one whose hash equals that of the block before it. With a
 * limit of 0, blocks are logged at once; otherwise the newest ones are kept in memory for a dump
 * to write out.
 */
#include "Debug/BlackBoxRecorder.h"

#include "KRLogCategories.h"

static void LogBlackBoxLines( const TArray<FString>& lines )
{
	for( const FString& Line : lines )
	{
		UE_LOG( LogBlackBox, Log, TEXT( "%s" ), *Line );
	}
}

void FBlackBoxRecorder::Start( int32 numRecordsToKeep )
{
	MaxRecords = FMath::Max( numRecordsToKeep, 0 );
	Records.Empty();
	CommitCount = 0;
	LastHash = 0;
}

void FBlackBoxRecorder::Commit( TArray<FString> lines )
{
	uint32 Hash = 0;
	for( const FString& Line : lines )
	{
		Hash = HashCombine( Hash, GetTypeHash( Line ) );
	}
	// After a start the last hash is 0, which is also the hash of no lines, so an empty first
	// commit is dropped.
	if( Hash == LastHash )
	{
		return;
	}
	LastHash = Hash;
	++CommitCount;
	lines.Insert( FString::Printf( TEXT( "=========== Black Box Commit Start [%i] ===============" ), CommitCount ), 0 );
	lines.Add( FString::Printf( TEXT( "=========== Black Box Commit End [%i] ===============" ), CommitCount ) );

	if( MaxRecords == 0 )
	{
		LogBlackBoxLines( lines );
	}
	else
	{
		UE_LOG( LogBlackBox, Log, TEXT( "Black Box Commit [%i]" ), CommitCount );
		Records.Add( MoveTemp( lines ) );
		if( Records.Num() > MaxRecords )
		{
			Records.RemoveAt( 0, Records.Num() - MaxRecords );
		}
	}
}

void FBlackBoxRecorder::Dump() const
{
	for( const TArray<FString>& Record : Records )
	{
		LogBlackBoxLines( Record );
	}
}
