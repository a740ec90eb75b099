/*
 * Packs, checks and reshapes the saved objects of a level or of the persistent world. Two blobs
 * belong together, a table of contents and the object data: each begins with an int32 count, and
 * the entries pair up by position alone. One reading loop serves both the check for wholeness and
 * the conversion of old forms; for the latter it also gets writers, which put down each entry in
 * the latest version. Splitting a record by level copies the raw bytes of its entries instead.
 */
#include "Save/KRSaveRecords.h"

#include "Save/KRArchiveCount.h"
#include "Save/KRCompressedArchive64.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveArchiveProxies.h"
#include "Serialization/MemoryWriter.h"

namespace
{
	void SerializeBlob( FArchive& ar, TArray64<uint8>& blob )
	{
		if( ar.CustomVer( FSaveCustomVersion::GUID ) >= FSaveCustomVersion::LongCounts )
		{
			ar << blob;
			return;
		}
		// Before LongCounts a blob was an int32 count and its raw bytes, which are read by hand
		// here.
		check( ar.IsLoading() ); // old forms are only read
		int32 Num = 0;
		ar << Num;
		blob.Reset();
		// The count is tested before memory is taken for it; if it is refused, the blob stays
		// empty.
		if( CheckArchiveCount( ar, Num ) )
		{
			blob.SetNumUninitialized( Num );
			ar.Serialize( blob.GetData(), Num );
		}
	}

	/** Reads one kind of records to its end; a writer gets them again. */
	template<class ReadType> bool ReadAll( FArchive& ar, FArchive* out_copy, int64 smallestSize, int32& out_num, ReadType&& read )
	{
		ar << out_num;
		if( !CheckArchiveCount( ar, out_num, smallestSize ) )
		{
			return false;
		}
		if( out_copy )
		{
			*out_copy << out_num;
		}
		for( int32 Index = 0; Index < out_num && !ar.IsError(); ++Index )
		{
			read();
		}
		return !ar.IsError();
	}

	template<class T> void Copy( FArchive& ar, FArchive* out_copy, T& value )
	{
		// The caller reuses one value for all entries, so what the entry before has left must go
		// first.
		value.Reset();
		ar << value;
		if( out_copy )
		{
			*out_copy << value;
		}
	}

	bool ReadObjects( FArchive& toc, FArchive& data, FArchive* out_toc, FArchive* out_data )
	{
		constexpr int64 SmallestEntry = 5 * sizeof( int32 );
		FTableOfContentsEntry Entry;
		FObjectSaveData Data;
		int32 NumEntries = 0;
		int32 NumData = 0;
		const bool IsTOCWhole = ReadAll( toc, out_toc, SmallestEntry, NumEntries, [ & ]() { Copy( toc, out_toc, Entry ); } );
		// The data is read only if the table is whole. Three entries with two pieces of data would
		// leave one without a partner, so the counts must agree.
		return IsTOCWhole && ReadAll( data, out_data, sizeof( int32 ), NumData, [ & ]() { Copy( data, out_data, Data ); } ) && NumEntries == NumData;
	}

	/** Builds one blob of a record from the entries of another. */
	class FBlobBuilder
	{
	public:
		// Holds the place of the count, which is known only in Finish.
		FBlobBuilder() { mBytes.AddZeroed( sizeof( mNum ) ); }

		void Add( const TArray64<uint8>& source, int64 begin, int64 end )
		{
			mBytes.Append( source.GetData() + begin, end - begin );
			++mNum;
		}

		TArray64<uint8> Finish()
		{
			// This writer starts at offset 0 and so overwrites the four zero bytes, not the
			// entries behind them.
			FMemoryWriter64 Writer( mBytes );
			Writer << mNum;
			return MoveTemp( mBytes );
		}

	private:
		TArray64<uint8> mBytes;
		int32 mNum = 0;
	};
}

bool FSavedObjects::IsWhole( int32 saveVersion ) const
{
	if( TOCBlob64.IsEmpty() && DataBlob64.IsEmpty() )
	{
		return true; // nothing was ever taken from the level
	}
	FKRMemoryReader64 TOCReader( TOCBlob64 );
	FKRMemoryReader64 DataReader( DataBlob64 );
	DataReader.SetCustomVersion( FSaveCustomVersion::GUID, saveVersion, TEXT( "SaveVersion" ) );
	return ReadObjects( TOCReader, DataReader, nullptr, nullptr );
}

bool FSavedObjects::ReadOldForm( FArchive& toc, FArchive& data )
{
	// Converts into a temporary record, so that a failed read leaves the present blobs as they
	// were.
	FSavedObjects Present;
	FMemoryWriter64 TOCWriter( Present.TOCBlob64 );
	FMemoryWriter64 DataWriter( Present.DataBlob64 );
	TOCWriter.SetCustomVersion( FSaveCustomVersion::GUID, FSaveCustomVersion::LatestVersion, TEXT( "SaveVersion" ) );
	DataWriter.SetCustomVersion( FSaveCustomVersion::GUID, FSaveCustomVersion::LatestVersion, TEXT( "SaveVersion" ) );
	if( !ReadObjects( toc, data, &TOCWriter, &DataWriter ) )
	{
		return false;
	}
	TOCBlob64 = MoveTemp( Present.TOCBlob64 );
	DataBlob64 = MoveTemp( Present.DataBlob64 );
	return true;
}

void FSavedObjects::MoveObjectsOfLevel( const FString& levelName, FSavedObjects& out_moved )
{
	FKRMemoryReader64 TOCReader( TOCBlob64 );
	FKRMemoryReader64 DataReader( DataBlob64 );
	DataReader.SetCustomVersion( FSaveCustomVersion::GUID, FSaveCustomVersion::LatestVersion, TEXT( "SaveVersion" ) );
	int32 Num = 0;
	TOCReader << Num;
	// The second count replaces the first: the record must be whole, with equal counts, before it
	// is split.
	DataReader << Num;

	FBlobBuilder KeptTOC, KeptData, MovedTOC, MovedData;
	FTableOfContentsEntry Entry;
	FObjectSaveData Data;
	for( int32 Index = 0; Index < Num; ++Index )
	{
		const int64 TOCBegin = TOCReader.Tell();
		const int64 DataBegin = DataReader.Tell();
		TOCReader << Entry;
		DataReader << Data;
		// Both halves of an entry go to the same side, which keeps the pairs. Of five entries with
		// two from the level, three are kept and two are moved.
		const bool IsMoved = Entry.GetBaseHeader().Reference.LevelName == levelName;
		( IsMoved ? MovedTOC : KeptTOC ).Add( TOCBlob64, TOCBegin, TOCReader.Tell() );
		( IsMoved ? MovedData : KeptData ).Add( DataBlob64, DataBegin, DataReader.Tell() );
	}
	// The readers work on these blobs, so they are replaced only after the loop. A side without
	// entries becomes a blob with a count of 0, not an empty one.
	TOCBlob64 = KeptTOC.Finish();
	DataBlob64 = KeptData.Finish();
	out_moved.TOCBlob64 = MovedTOC.Finish();
	out_moved.DataBlob64 = MovedData.Finish();
}

void FSavedObjects::SerializeBlobs( FArchive& ar )
{
	SerializeBlob( ar, TOCBlob64 );
	SerializeBlob( ar, DataBlob64 );
}

FPerLevelSaveData::FPerLevelSaveData( bool isSavedWithPersistent )
	: SaveVersion( FSaveCustomVersion::LatestVersion )
	, IsSavedWithPersistent( isSavedWithPersistent )
{}

void FPerLevelSaveData::SetObjects( FSavedObjects&& objects )
{
	SaveVersion = FSaveCustomVersion::LatestVersion;
	TOCBlob64 = MoveTemp( objects.TOCBlob64 );
	DataBlob64 = MoveTemp( objects.DataBlob64 );
	// The last argument makes the writer append. The destroyed actors stand behind the entries,
	// where a reader that goes by the count does not reach them.
	FMemoryWriter64 TOCWriter( TOCBlob64, false, true );
	TOCWriter << DestroyedActors;
}

FArchive& operator<<( FArchive& ar, FPerLevelSaveData& data )
{
	data.SerializeBlobs( ar );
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
