/*
 * Reads and writes the saved object blobs of levels, in both the present 64-bit form and the older
 * 32-bit one.
 */
#include "KRSaveRecords.h"

#include "KRCustomVersions.h"

namespace
{
	// Archives from this version on store blobs with 64-bit lengths.
	constexpr int32 LongBlobs = 41;

	void SerializeBlob( FArchive& ar, TArray64<uint8>& blob )
	{
		if( ar.CustomVer( FSaveCustomVersion::GUID ) >= LongBlobs )
		{
			ar << blob;
			return;
		}
		check( ar.IsLoading() );		// old forms are only read
		int32 Num = 0;
		ar << Num;
		blob.Reset();
		// Checks the count against the archive before memory is reserved; on failure the blob
		// stays empty.
		if( ar.CheckCount( Num ) )
		{
			blob.SetNumUninitialized( Num );
			ar.Serialize( blob.GetData(), Num );
		}
	}

	int32 ReadCount( const TArray64<uint8>& blob )
	{
		// Stays INDEX_NONE if the blob is too short to hold a count, so two empty blobs match.
		int32 Count = INDEX_NONE;
		if( blob.Num() >= int64( sizeof( Count ) ) )
		{
			FMemory::Memcpy( &Count, blob.GetData(), sizeof( Count ) );
		}
		return Count;
	}
}

void FSavedObjects::ResetBlobs()
{
	TOCBlob64.Reset();
	DataBlob64.Reset();
}

bool FSavedObjects::HasMatchingCounts() const
{
	return ReadCount( TOCBlob64 ) == ReadCount( DataBlob64 );
}

void FSavedObjects::SerializeBlobs( FArchive& ar )
{
	SerializeBlob( ar, TOCBlob64 );
	SerializeBlob( ar, DataBlob64 );
}

FPerLevelSaveData::FPerLevelSaveData( bool isSavedWithPersistent )
	: SaveVersion( FSaveCustomVersion::LatestVersion )
	, IsSavedWithPersistent( isSavedWithPersistent )
{
}

FArchive& operator<<( FArchive& ar, FPerLevelSaveData& data )
{
	data.SerializeBlobs( ar );
	// Must mirror the saved layout: runtime data has no destroyed actors list in the archive.
	if( !data.IsRuntimeData )
	{
		ar << data.DestroyedActors;
	}
	return ar;
}

FArchive& operator<<( FArchive& ar, FPersistentAndRuntimeSaveData& data )
{
	data.SerializeBlobs( ar );
	return ar << data.LevelToDestroyedActorsMap;
}
