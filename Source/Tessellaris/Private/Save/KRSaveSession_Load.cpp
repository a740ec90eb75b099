// From the file to the records of the session.

#include "Save/KRSaveSession.h"

#include "Engine/Engine.h"
#include "Engine/World.h"
#include "HAL/PlatformTime.h"
#include "KRLogCategories.h"
#include "KRWorldSettings.h"
#include "Misc/CoreDelegates.h"
#include "Modules/ModuleManager.h"
#include "Save/FWPSaveDataMigrationContext.h"
#include "Save/KRArchiveCount.h"
#include "Save/KRCompressedArchive64.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRLoadScope.h"
#include "Save/KRSavePlatform.h"
#include "Save/KRSaveSystem.h"
#include "Save/LevelNames.h"
#include "Save/ObjectReaderFName.h"
#include "Save/SaveBodyHash.h"
#include "Serialization/MemoryWriter.h"

namespace
{
	// Reads a save file into records and hands them to the session, which then restores the world
	// from them. LoadGame picks the reader for compressed or deprecated files; both take off the
	// header and meet in SerializeLoadedObjects, which validates, reads and migrates the body. The
	// records are collected in a local FLoadedSaveRecords, and UseLoadedRecords moves them into
	// the session only after all of that has succeeded. Data of old saves is brought into the
	// present form on the way, because RestoreObjects reads with the latest version.
	void ShowMessage( const TCHAR* text ) { GEngine->AddOnScreenDebugMessage( INDEX_NONE, 5.f, FColor::Green, text ); }

	/** Which version of the engine's own objects the save stems from. */
	void LogEditorObjectVersion( const FSaveHeader& header )
	{
		// This only writes to the log; no version is set here. A version above 0 is logged as it
		// is. Otherwise the build decides: 140822 logs 40, 140821 logs 30, and a header with 0 for
		// both logs nothing.
		if( header.EditorObjectVersion > 0 )
		{
			UE_LOG( LogGame, Log, TEXT( "Setting EditorObjectVersionOverride to match mSaveHeader Version: %i " ), header.EditorObjectVersion );
		}
		else if( header.BuildVersion > 140821 )
		{
			UE_LOG( LogGame, Log, TEXT( "Setting EditorObjectVersionOverride to Latest Version: %i " ), 40 );
		}
		else if( header.BuildVersion != 0 || header.EditorObjectVersion != 0 )
		{
			UE_LOG( LogGame, Log, TEXT( "Setting EditorObjectVersionOverride explicitly to MeshDescriptionRemovedHoles Version: %i " ), 30 );
		}
	}

	/** Data of old saves is framed anew, or nobody could read it after the next save. */
	bool MakeReadable( FSavedObjects& saved, int32 saveVersion )
	{
		// A record with an empty table has nothing to convert and counts as readable, whatever its
		// version.
		if( saveVersion >= FSaveCustomVersion::DataWithVersion || saved.TOCBlob64.IsEmpty() )
		{
			return true;
		}
		FKRMemoryReader64 TOCReader( saved.TOCBlob64 );
		FKRMemoryReader64 DataReader( saved.DataBlob64 );
		DataReader.SetCustomVersion( FSaveCustomVersion::GUID, saveVersion, TEXT( "SaveVersion" ) );
		return saved.ReadOldForm( TOCReader, DataReader );
	}
}

static bool ReadLevelRecord( FArchive& ar, int32 saveVersion, FLoadedSaveRecords& out_records )
{
	FString Name;
	TUniquePtr<FPerLevelSaveData> Data = MakeUnique<FPerLevelSaveData>();
	ar << Name << *Data;
	if( ar.IsError() || !MakeReadable( *Data, saveVersion ) )
	{
		return false;
	}
	if( saveVersion < FSaveCustomVersion::DataWithVersion )
	{
		// The last argument puts the writer at the end of the blob. Without it the list would
		// overwrite the start of the table that MakeReadable has just framed.
		// SplitOffStreamedLevels appends the list in the same way.
		FMemoryWriter64 Rest( Data->TOCBlob64, false, true );
		Rest << Data->DestroyedActors;
	}
	// The level does not show this state yet. Until it is restored, SaveStreamedLevels passes the
	// record on as it is.
	Data->HasUnappliedState = true;
	UE_LOG( LogSave, Log, TEXT( "Loaded PerLevelData for %s with a IsRuntimeData state of %d" ), *Name, Data->IsRuntimeData );
	// Name is moved away here, so the log line has to come before. A record that failed above
	// never gets into the list.
	out_records.Levels.Emplace( MoveTemp( Name ), MoveTemp( Data ) );
	return true;
}

static bool ReadRecords( FArchive& ar, int32 saveVersion, FLoadedSaveRecords& out_records )
{
	// The least that one level takes, 16 bytes. The check below gets it along with the count, and
	// a refused count ends the reading before any record is made.
	constexpr int64 SmallestLevel = 4 * sizeof( int32 );
	int32 NumLevels = 0;
	ar << NumLevels;
	UE_LOG( LogSave, Log, TEXT( "Serialize Loaded Object | PerLevelData count == %i" ), NumLevels );
	if( !CheckArchiveCount( ar, NumLevels, SmallestLevel ) )
	{
		return false;
	}
	for( int32 Index = 0; Index < NumLevels; ++Index )
	{
		if( !ReadLevelRecord( ar, saveVersion, out_records ) )
		{
			return false;
		}
	}
	FPersistentAndRuntimeSaveData& Persistent = out_records.PersistentAndRuntime;
	ar << Persistent << out_records.UnresolvedDestroyedActors;
	// MakeReadable comes before IsWhole, which tests for the latest form. A persistent record that
	// is not whole fails the entire load. Level records are not tested here but in
	// DeserializeStreamingLevelState, so damage there costs just that level.
	return !ar.IsError() && MakeReadable( Persistent, saveVersion ) && Persistent.IsWhole( FSaveCustomVersion::LatestVersion );
}

/** Reads a body from before levels had records. All of its objects count as persistent, and none of its destroyed actors has a level yet. */
static bool ReadLegacyRecords( FArchive& ar, FLoadedSaveRecords& out_records )
{
	// The same archive serves as table and as data, since both come from one stream here. The
	// destroyed actors follow them.
	const bool IsRead = out_records.PersistentAndRuntime.ReadOldForm( ar, ar );
	ar << out_records.UnresolvedDestroyedActors;
	return IsRead && !ar.IsError();
}

// ---------------------------------------------------------------------------------------------------------------------

bool UKRSaveSession::LoadGame( const FString& saveName )
{
	UE_LOG( LogSave, Log, TEXT( "LoadGame %s" ), *saveName );
	WaitForBackgroundSave(); // it may be the one
	FString Path;
	if( !UKRSaveSystem::GetAbsolutePathForSaveGame( GetWorld(), saveName, Path ) )
	{
		return false;
	}
	UE_LOG( LogSave, Log, TEXT( "LoadGame saveFile: %s" ), *Path );
	// Set before the load, because DeserializeStreamingLevelState can run within it and notes lost
	// objects under this path. A failed load empties it again.
	mLoadedSavePath = Path;
	// Has to be open while objects are restored, as RestoreObjects reports losses to the load
	// scope, and is asked for them after the load.
	const FKRLoadScope Load( *this );
	const bool IsLoaded = FKRSavePlatform::IsDeprecatedSave( Path ) ? LoadDeprecatedFileFromDisk( saveName ) : LoadCompressedFileFromDisk( saveName );
	// A damaged level record does not count: it goes unchanged into each later save, so none of them lacks anything that this one has.
	FKRSavePlatform::NoteLoad( Path, IsLoaded && !Load.HasLostObjects() );
	if( !IsLoaded )
	{
		mLoadedSavePath.Empty();
		UE_LOG( LogSave, Error, TEXT( "The save cannot be loaded, and stays as it is: %s" ), *Path );
	}
	return IsLoaded;
}

bool UKRSaveSession::ReadRawSaveGameData( const FString& saveName, TArray64<uint8>& out_data ) const
{
	FString Path;
	if( !UKRSaveSystem::GetAbsolutePathForSaveGame( GetWorld(), saveName, Path ) )
	{
		return false;
	}
	const bool IsRead = FKRSavePlatform::ReadSaveGame( Path, out_data );
	if( !IsRead )
	{
		ShowMessage( TEXT( "load failed" ) );
	}
	return IsRead;
}

/** Takes the header off the file: what is left is the body. */
static bool ReadHeader( TArray64<uint8>& data, FSaveHeader& out_header )
{
	FKRMemoryReader64 Reader( data );
	if( !UKRSaveSession::SerializeHeader( Reader, out_header ) )
	{
		ShowMessage( TEXT( "load failed, see log for more information" ) );
		UE_LOG( LogSave, Warning, TEXT( "Couldnt load world as we can't save the header with version %i" ), FSaveCustomVersion::LatestVersion );
		return false;
	}
	if( out_header.SaveVersion > FSaveCustomVersion::LatestVersion )
	{
		UE_LOG( LogSave, Error, TEXT( "The save has version %i and comes from a newer game: this one reads up to version %i" ), out_header.SaveVersion,
			FSaveCustomVersion::LatestVersion );
		return false;
	}
	// The reader stands right behind the header, so its position is the header's size: at 120,
	// bytes 0 to 119 go and the body starts at index 0. The reader must not be used after this.
	data.RemoveAt( 0, Reader.Tell() );
	return true;
}

// Tests the file without touching the session's records. A body from before CompressedBody passes
// once its header is read; a later one must also decompress. What the body contains is not
// examined.
bool UKRSaveSession::CanReadFile( const FString& filePath )
{
	TArray64<uint8> File, Body;
	FSaveHeader Header;
	return FKRSavePlatform::ReadSaveGame( filePath, File ) && ReadHeader( File, Header )
		&& ( Header.SaveVersion < FSaveCustomVersion::CompressedBody || UncompressSaveBody( File, Header.SaveVersion, Body ) );
}

bool UKRSaveSession::LoadDeprecatedFileFromDisk( const FString& saveName )
{
	UE_LOG( LogSave, Log, TEXT( "LoadGame (deprecated)" ) );
	TArray64<uint8> Body;
	FSaveHeader Header;
	if( !ReadRawSaveGameData( saveName, Body ) )
	{
		UE_LOG( LogSave, Error, TEXT( "Failed to load a deprecated SaveGame because file '%s' could not be open for read" ), *saveName );
		return false;
	}
	if( !ReadHeader( Body, Header ) )
	{
		return false;
	}
	FKRMemoryReader64 Reader( Body );
	// Makes the engine read only properties marked as SaveGame. The reader has to agree with the
	// writer on this.
	Reader.ArIsSaveGame = true;
	return SerializeLoadedObjects( Reader, Header );
}

bool UKRSaveSession::LoadCompressedFileFromDisk( const FString& saveName )
{
	const double StartTime = FPlatformTime::Seconds();
	TArray64<uint8> Compressed;
	FSaveHeader Header;
	if( !ReadRawSaveGameData( saveName, Compressed ) )
	{
		return false;
	}
	UE_LOG( LogSave, Log, TEXT( "Read Raw Data: %.03f seconds" ), FPlatformTime::Seconds() - StartTime );
	if( !ReadHeader( Compressed, Header ) )
	{
		return false;
	}
	// The hash covers the compressed bytes without the header, so this belongs between ReadHeader
	// and UncompressSaveBody. A mismatch only marks the save as edited and the load goes on; a
	// header without a valid hash is not checked.
	if( Header.SaveDataHash.IsValid() && Header.SaveDataHash != HashSaveBody( Compressed.GetData(), Compressed.Num() ) )
	{
		UE_LOG( LogSave, Warning, TEXT( "Hash for save game data mismatched, save has been edited by a thrid party application, or it has been corrupted." ) );
		Header.IsEditedSave = true;
	}

	const double UncompressTime = FPlatformTime::Seconds();
	TArray64<uint8> Body;
	if( !UncompressSaveBody( Compressed, Header.SaveVersion, Body ) )
	{
		UE_LOG( LogSave, Warning, TEXT( "Failed to decompress file, file %s was not compressed correctly" ), *saveName );
		return false;
	}
	// Frees the compressed bytes, so that they do not take up memory next to the body while the
	// world is restored.
	Compressed.Empty();
	const double SerializeTime = FPlatformTime::Seconds();
	UE_LOG( LogGame, Log, TEXT( "Decompression: %.03f seconds" ), SerializeTime - UncompressTime );
	FKRMemoryReader64 Reader( Body );
	Reader.ArIsSaveGame = true;
	const bool IsLoaded = SerializeLoadedObjects( Reader, Header );
	UE_LOG( LogGame, Log, TEXT( "World Serialization (load): %.03f seconds" ), FPlatformTime::Seconds() - SerializeTime );
	return IsLoaded;
}

bool UKRSaveSession::SerializeLoadedObjects( FArchive& ar, const FSaveHeader& header )
{
	const double StartTime = FPlatformTime::Seconds();
	FObjectReferenceDisc::IsModdingModuleLoaded = FModuleManager::Get().IsModuleLoaded( TEXT( "ZML" ) );
	UE_CLOG(
		FObjectReferenceDisc::IsModdingModuleLoaded, LogGame, Log, TEXT( "--SerializeLoadedObjects using additional ZML StaticLoadObject() execution--" ) );
	LogEditorObjectVersion( header );
	// Has to be set before anything is read from the body, because serialization code looks up the
	// version in the archive.
	ar.SetCustomVersion( FSaveCustomVersion::GUID, header.SaveVersion, TEXT( "SaveVersion" ) );
	SetPackageVersionOfOldSave( ar, header.SaveVersion );

	AKRWorldSettings* const WorldSettings = Cast<AKRWorldSettings>( GetWorld()->GetWorldSettings() );
	if( !WorldSettings )
	{
		UE_LOG( LogSave, Error, TEXT( "%s takes no saves: its world settings are not of this game" ), *GetWorld()->GetMapName() );
		return false;
	}
	FWPSaveDataMigrationContext Migration( WorldSettings, header );
	if( !Migration.ValidateSaveData( ar ) )
	{
		return false;
	}

	FLoadedSaveRecords Records;
	Records.Header = header;
	const bool IsLegacy = header.SaveVersion < FSaveCustomVersion::LevelRecords;
	const bool IsRead = IsLegacy ? ReadLegacyRecords( ar, Records ) : ReadRecords( ar, header.SaveVersion, Records );
	// Migration runs only on records that were read completely. If either step fails, the session
	// still has its earlier records.
	if( !IsRead || !Migration.PerformSaveDataMigration( Records ) )
	{
		UE_LOG( LogSave, Error, TEXT( "The body of the save is damaged" ) );
		return false;
	}
	UE_LOG( LogGame, Log, TEXT( "Serialize Loaded (up to persistent and runtime) time: %.03f " ), FPlatformTime::Seconds() - StartTime );
	// A legacy save that needs no migration has its objects restored right here, ahead of
	// UseLoadedRecords. One that needs it goes on with the records as PerformSaveDataMigration
	// left them.
	if( IsLegacy && !Migration.NeedsMigration() )
	{
		SerializeLoadedObjectsLegacy( Records );
	}
	UseLoadedRecords( Records );
	return true;
}

void UKRSaveSession::UseLoadedRecords( FLoadedSaveRecords& records )
{
	mSaveHeader = records.Header;
	// Many sessions begin with the bundled save of a map. And what another map makes of a save must not overwrite the other saves of its session.
	const FString MapOfSave = UKRSaveSystem::SanitizeMapName( UKRSaveSystem::GetPresentMapName( mSaveHeader ) );
	const bool IsOfThisMap = MapOfSave == UKRSaveSystem::SanitizeMapName( GetFullMapName() );
	if( UKRSaveSystem::mIsUsingBundledSaves || !IsOfThisMap )
	{
		// Takes the identifier of a default header in place of the saved one. This must happen
		// before ClaimSaveIdentifier.
		mSaveHeader.SaveIdentifier = FSaveHeader().SaveIdentifier;
	}
	ClaimSaveIdentifier();
	mModMetadata = mSaveHeader.ModMetadata;
	if( mSaveHeader.SaveVersion >= FSaveCustomVersion::LongCounts ) // Older saves have no checksum, so nobody knows whether they were edited.
	{
		FCoreDelegates::LoadedSaveGameChanged.Broadcast( mSaveHeader.IsEditedSave );
	}
	for( auto& [ Name, Data ] : records.Levels )
	{
		// Saved names are translated to present ones. If two lead to the same level, the later
		// record replaces the earlier.
		mPerLevelDataMap.Add( FindPresentLevelName( GetWorld(), Name ), MoveTemp( Data ) );
	}
	mPersistentAndRuntimeData = MoveTemp( records.PersistentAndRuntime );
	// Moved out first, because the loop below fills the same map again under present names.
	const auto DestroyedActorsByLevel = MoveTemp( mPersistentAndRuntimeData.LevelToDestroyedActorsMap );
	mPersistentAndRuntimeData.LevelToDestroyedActorsMap.Empty();
	for( const auto& [ Name, DestroyedActors ] : DestroyedActorsByLevel )
	{
		// Lists are joined here, not replaced: two saved names that lead to one present level,
		// with 2 and 3 destroyed actors, give one entry with 5.
		mPersistentAndRuntimeData.LevelToDestroyedActorsMap.FindOrAdd( FindPresentLevelName( GetWorld(), Name ) ).Append( DestroyedActors );
	}
	mUnresolvedDestroyedActors = MoveTemp( records.UnresolvedDestroyedActors );
	// Comes last, since it restores the world from the members filled above.
	DeserializePersistentAndRuntimeState();
}

void UKRSaveSession::SerializeLoadedObjectsLegacy( FLoadedSaveRecords& records )
{
	UE_LOG( LogSave, Log, TEXT( "--- Loading a Legacy (PreSublevel Migration) Save File ---" ) );
	TArray<UObject*> Objects;
	RestoreObjects( records.PersistentAndRuntime, Objects );
	// Emptied, so that DeserializePersistentAndRuntimeState finds no table later and does not
	// restore the same objects twice.
	records.PersistentAndRuntime = FPersistentAndRuntimeSaveData();
	// Kept for RoutePostLoadGame, which sends these objects their PostLoadGame.
	mLegacyLoadedObjects.Append( Objects );
	mLegacyDestroyedActors = MoveTemp( records.UnresolvedDestroyedActors );
	LoadLegacyDestroyedActors();
	// LoadLegacyDestroyedActors leaves what it could not find in the member. It goes back into the
	// records because UseLoadedRecords assigns that member from them: of 5 references with 3
	// found, 2 travel on this way.
	records.UnresolvedDestroyedActors = MoveTemp( mUnresolvedDestroyedActors );
}
