// Moves the objects of a save into the cells that hold their actors now.

#include "Save/FWPSaveDataMigrationContext.h"

#include "Engine/Level.h"
#include "Engine/World.h"
#include "KRLogCategories.h"
#include "KRWorldSettings.h"
#include "Save/KRCompressedArchive64.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveRecords.h"
#include "Save/KRSaveSession.h"
#include "Save/LevelNames.h"
#include "Serialization/MemoryWriter.h"

/** Replaces both blobs of a record with the unpacked objects. */
static void PackObjects( FUnpackedSaveData& unpacked, FSavedObjects& out_saved )
{
	// The record is cleared first, so that both writers start with empty blobs.
	out_saved = FSavedObjects();
	FMemoryWriter64 TOCWriter( out_saved.TOCBlob64 );
	FMemoryWriter64 DataWriter( out_saved.DataBlob64 );
	// MigrateBlobs sets the same version on its reader, so both sides agree on the format of the
	// data.
	DataWriter.SetCustomVersion( FSaveCustomVersion::GUID, FSaveCustomVersion::LatestVersion, TEXT( "SaveVersion" ) );
	TOCWriter << unpacked.Headers;
	DataWriter << unpacked.SaveData;
}

const FWPCellIdentifier* FWPSaveDataMigrationContext::FindCell( const FObjectReferenceDisc& reference, const AKRWorldSettings* worldSettings )
{
	// An actor named Foo_1 is looked up as PersistentLevel.Foo_1. Null means that the map lists no
	// cell for it.
	return worldSettings->WPActorCellMapping.Find( TEXT( "PersistentLevel." ) + reference.GetTopLevelActorName() );
}

// Takes the selected records apart, gathers their objects by cell in MigratedCellData, and builds
// new records only at the end. After a failure some records may already be gone, so the caller
// must not go on with them.
bool FWPSaveDataMigrationContext::PerformSaveDataMigration( FLoadedSaveRecords& records )
{
	if( !NeedsMigration() )
	{
		return true;
	}
	// These come before the passes, because each cell that receives one becomes selected as well.
	MigrateDestroyedActors( records.UnresolvedDestroyedActors );
	records.UnresolvedDestroyedActors.Empty();

	// A record can select a cell that has been passed over, so the passes go on until one selects no further cell.
	bool IsPersistentMigrated = false;
	// If only A is selected and one of its objects now belongs to B, the count rises from 1 to 2
	// and another pass takes B apart. Otherwise B would end up with an old and a new record.
	// INDEX_NONE lets the first pass run even if the set is empty.
	for( int32 NumSelected = INDEX_NONE; NumSelected != CellsToRepack.Num(); )
	{
		NumSelected = CellsToRepack.Num();
		if( !MigrateSelectedLevels( records ) )
		{
			return false;
		}
		// NAME_None stands for the persistent level. Its record is taken apart once, since it is
		// empty afterwards.
		if( !IsPersistentMigrated && ( bMigrateAll || CellsToRepack.Contains( NAME_None ) ) )
		{
			IsPersistentMigrated = true;
			if( !MigratePersistentRecord( records ) )
			{
				return false;
			}
		}
	}
	RepackSaveData( records );
	return true;
}

bool FWPSaveDataMigrationContext::IsSelected( const FString& levelName ) const
{
	// FNAME_Find creates no name and returns none for an unknown one. That none must not be looked
	// up, because in CellsToRepack it means the persistent level, and unknown levels would be
	// selected along with it.
	const FName CellName( *levelName, FNAME_Find );
	return bMigrateAll || ( !CellName.IsNone() && CellsToRepack.Contains( CellName ) );
}

bool FWPSaveDataMigrationContext::MigrateSelectedLevels( FLoadedSaveRecords& records )
{
	for( auto& [ LevelName, Record ] : records.Levels )
	{
		if( !IsSelected( LevelName ) )
		{
			continue;
		}
		if( !MigrateBlobs( *Record, false ) )
		{
			UE_LOG( LogSave, Error, TEXT( "The saved state of %s is damaged, so its objects cannot be moved to their new cells" ), *LevelName );
			return false;
		}
		MigrateDestroyedActors( Record->DestroyedActors );
		// The null pointer marks the entry for removal after the loop, because the array must not
		// shrink while it is iterated.
		Record.Reset();
	}
	records.Levels.RemoveAll( []( const auto& level ) { return !level.Value; } );
	return true;
}

bool FWPSaveDataMigrationContext::MigratePersistentRecord( FLoadedSaveRecords& records )
{
	if( !MigrateBlobs( records.PersistentAndRuntime, true ) )
	{
		return false;
	}
	for( const auto& [ LevelName, DestroyedActors ] : records.PersistentAndRuntime.LevelToDestroyedActorsMap )
	{
		MigrateDestroyedActors( DestroyedActors );
	}
	// RepackSaveData fills this record again, but only if something was received for the
	// persistent level.
	records.PersistentAndRuntime = FPersistentAndRuntimeSaveData();
	return true;
}

bool FWPSaveDataMigrationContext::MigrateBlobs( const FSavedObjects& saved, bool isPersistent )
{
	if( !saved.IsWhole( FSaveCustomVersion::LatestVersion ) )
	{
		return false;
	}
	// A record without a table of contents holds no objects, and that counts as success.
	if( !saved.TOCBlob64.IsEmpty() )
	{
		FKRMemoryReader64 TOCReader( saved.TOCBlob64 );
		FKRMemoryReader64 DataReader( saved.DataBlob64 );
		DataReader.SetCustomVersion( FSaveCustomVersion::GUID, FSaveCustomVersion::LatestVersion, TEXT( "SaveVersion" ) );
		FUnpackedSaveData Unpacked;
		TOCReader << Unpacked.Headers;
		DataReader << Unpacked.SaveData;
		MigrateUnpackedData( Unpacked, isPersistent );
	}
	return true;
}

void FWPSaveDataMigrationContext::MigrateUnpackedData( FUnpackedSaveData& unpacked, bool isPersistent )
{
	for( int32 Index = 0; Index < unpacked.Headers.Num(); ++Index )
	{
		FTableOfContentsEntry& Entry = unpacked.Headers[ Index ];
		const UClass* const Class = Entry.GetBaseHeader().ResolveClass();
		if( !Class )
		{
			UE_LOG( LogSave, Log, TEXT( "Cannot resolve class name '%s'" ), *Entry.GetBaseHeader().ClassName );
			// Such an object gets no place in the new records.
			continue;
		}
		// This comes before the search for the cell, so that the search uses the retargeted
		// reference.
		RetargetEntry( Entry );
		const FWPCellIdentifier* const Cell = FindCell( Entry.GetBaseHeader().Reference, WorldSettings );

		// The persistent level always has its world settings, and only those are kept. Any other placed actor is gone if the map does not list it.
		const bool IsDropped = Class->IsChildOf( AKRWorldSettings::StaticClass() ) ? !isPersistent : !Cell && Entry.IsActor && Entry.Actor.WasPlacedInLevel;
		if( IsDropped )
		{
			continue;
		}
		// The bytes stay as they are, in their own save version. The references in them are retargeted when the object reads them.
		unpacked.SaveData[ Index ].NeedsPartitionedWorldFixup = true;
		// An object without a cell that was not dropped, such as a spawned actor, goes to the
		// persistent level.
		FUnpackedSaveData& Target = ReceiveInCell( Cell ? Cell->CellName : FName() );
		// Headers and SaveData are matched by index, so an entry has to be added to both or to
		// neither.
		Target.Headers.Add( MoveTemp( Entry ) );
		Target.SaveData.Add( MoveTemp( unpacked.SaveData[ Index ] ) );
	}
}

void FWPSaveDataMigrationContext::RetargetEntry( FTableOfContentsEntry& entry ) const
{
	FObjectReferenceDisc& Reference = entry.GetBaseHeader().Reference;
	if( !entry.IsActor )
	{
		FObjectReferenceDisc Outer;
		// The outer is stored as a bare path, so it borrows the level name to form a full
		// reference. This must happen before the reference below is replaced, because its level
		// name may change.
		Outer.LevelName = Reference.LevelName;
		Outer.PathName = entry.Object.OuterPathName;
		entry.Object.OuterPathName = UKRSaveSession::FixupObjectReferenceForPartitionedWorld( Outer, WorldSettings ).PathName;
	}
	Reference = UKRSaveSession::FixupObjectReferenceForPartitionedWorld( Reference, WorldSettings );
}

void FWPSaveDataMigrationContext::MigrateDestroyedActors( const TArray<FObjectReferenceDisc>& destroyedActors )
{
	for( const FObjectReferenceDisc& Reference : destroyedActors )
	{
		if( const FWPCellIdentifier* const Cell = FindCell( Reference, WorldSettings ) )
		{
			ReceiveInCell( Cell->CellName ).DestroyedActors.Add( UKRSaveSession::FixupObjectReferenceForPartitionedWorld( Reference, WorldSettings ) );
		}
		else
		{
			UE_LOG( LogSave, Log, TEXT( "Actor %s was removed from world in save file but does not exist in the world currently" ), *Reference.ToString() );
		}
	}
}

FUnpackedSaveData& FWPSaveDataMigrationContext::ReceiveInCell( FName cellName )
{
	// Selecting the receiving cell makes the passes take its old record apart too, so that old and
	// new objects meet in one record. The returned reference holds only until the next call,
	// because the map may move its values when it grows.
	CellsToRepack.Add( cellName );
	return MigratedCellData.FindOrAdd( cellName );
}

void FWPSaveDataMigrationContext::RepackSaveData( FLoadedSaveRecords& records )
{
	// PackObjects writes the blobs in the latest version, so the header has to say the same.
	records.Header.SaveVersion = FSaveCustomVersion::LatestVersion;
	for( auto& [ CellName, Unpacked ] : MigratedCellData )
	{
		if( CellName.IsNone() )
		{
			// The old persistent record has been taken apart by now, because ReceiveInCell
			// selected NAME_None, so nothing is overwritten that is still needed.
			PackObjects( Unpacked, records.PersistentAndRuntime );
			const FString LevelName = GetSavedLevelName( WorldSettings->GetWorld()->PersistentLevel );
			records.PersistentAndRuntime.LevelToDestroyedActorsMap.Add( LevelName, MoveTemp( Unpacked.DestroyedActors ) );
			continue;
		}
		TUniquePtr<FPerLevelSaveData> Record = MakeUnique<FPerLevelSaveData>();
		PackObjects( Unpacked, *Record );
		Record->DestroyedActors = MoveTemp( Unpacked.DestroyedActors );
		Record->HasUnappliedState = true;
		// The last argument starts the writer at the end of the blob, so the headers written by
		// PackObjects stay in front.
		FMemoryWriter64 TOCWriter( Record->TOCBlob64, false, true ); // The table of contents of a level ends with its destroyed actors.
		TOCWriter << Record->DestroyedActors;
		records.Levels.Emplace( CellName.ToString(), MoveTemp( Record ) );
	}
	MigratedCellData.Empty();
}
