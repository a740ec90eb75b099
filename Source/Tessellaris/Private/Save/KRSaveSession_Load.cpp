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
#include "Save/KRSaveErrors.h"
#include "Save/KRSavePlatform.h"
#include "Save/KRSaveSystem.h"
#include "Save/ObjectReaderFName.h"
#include "Save/SaveBodyHash.h"
#include "Serialization/MemoryWriter.h"

namespace
{
	void ShowMessage( const TCHAR* text ) { GEngine->AddOnScreenDebugMessage( INDEX_NONE, 5.f, FColor::Green, text ); }

	/** Which version of the engine's own objects the save stems from. */
	void LogEditorObjectVersion( const FSaveHeader& header )
	{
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

/** What a file holds. The session takes it over as a whole, or not at all. */
struct UKRSaveSession::FLoadedState
{
	TArray<TPair<FString, TUniquePtr<FPerLevelSaveData>>> Levels;
	FPersistentAndRuntimeSaveData PersistentAndRuntime;
	TArray<FObjectReferenceDisc> UnresolvedDestroyedActors;

	bool Read( FArchive& ar, int32 saveVersion );
	bool ReadLevel( FArchive& ar, int32 saveVersion );
};

bool UKRSaveSession::FLoadedState::ReadLevel( FArchive& ar, int32 saveVersion )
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
		FMemoryWriter64 Rest( Data->TOCBlob64, false, true );
		Rest << Data->DestroyedActors;
	}
	Data->HasUnappliedState = true;
	UE_LOG( LogSave, Log, TEXT( "Loaded PerLevelData for %s with a IsRuntimeData state of %d" ), *Name, Data->IsRuntimeData );
	Levels.Emplace( MoveTemp( Name ), MoveTemp( Data ) );
	return true;
}

bool UKRSaveSession::FLoadedState::Read( FArchive& ar, int32 saveVersion )
{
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
		if( !ReadLevel( ar, saveVersion ) )
		{
			return false;
		}
	}
	ar << PersistentAndRuntime << UnresolvedDestroyedActors;
	return !ar.IsError() && MakeReadable( PersistentAndRuntime, saveVersion ) && PersistentAndRuntime.IsWhole( FSaveCustomVersion::LatestVersion );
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
	mLoadedSavePath = Path;
	if( FKRSavePlatform::IsDeprecatedSave( Path ) ? LoadDeprecatedFileFromDisk( saveName ) : LoadCompressedFileFromDisk( saveName ) )
	{
		FKRSavePlatform::DeleteLeftovers( Path );
		return true;
	}
	mLoadedSavePath.Empty();
	UE_LOG( LogSave, Error, TEXT( "The save cannot be loaded, and stays as it is: %s" ), *Path );
	mUnreadableSaveName = saveName;
	return false;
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
	data.RemoveAt( 0, Reader.Tell() );
	return true;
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
	FObjectReferenceDisc::ClearRedirects();
	FObjectReferenceDisc::IsModdingModuleLoaded = FModuleManager::Get().IsModuleLoaded( TEXT( "ZML" ) );
	UE_CLOG(
		FObjectReferenceDisc::IsModdingModuleLoaded, LogGame, Log, TEXT( "--SerializeLoadedObjects using additional ZML StaticLoadObject() execution--" ) );
	mRedirectedSingletonCount = 0;
	LogEditorObjectVersion( header );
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
	if( Migration.NeedsMigration() )
	{
		UE_LOG( LogSave, Error, TEXT( "The cells of %s have changed since the save was written, and its objects cannot be divided anew" ),
			*GetWorld()->GetMapName() );
		return false;
	}
	if( header.SaveVersion < FSaveCustomVersion::LevelRecords )
	{
		return SerializeLoadedObjectsLegacy( ar, header );
	}

	FLoadedState State;
	if( !State.Read( ar, header.SaveVersion ) )
	{
		UE_LOG( LogSave, Error, TEXT( "The body of the save is damaged" ) );
		return false;
	}
	UE_LOG( LogGame, Log, TEXT( "Serialize Loaded (up to persistent and runtime) time: %.03f " ), FPlatformTime::Seconds() - StartTime );
	UseLoadedState( State, header );
	return true;
}

void UKRSaveSession::UseLoadedState( FLoadedState& state, const FSaveHeader& header )
{
	mSaveHeader = header;
	if( UKRSaveSystem::mIsUsingBundledSaves )
	{
		mSaveHeader.SaveIdentifier = FSaveHeader().SaveIdentifier; // many sessions begin with the save of a map
	}
	ClaimSaveIdentifier();
	mModMetadata = header.ModMetadata;
	FCoreDelegates::LoadedSaveGameChanged.Broadcast( header.IsEditedSave );
	for( auto& [ Name, Data ] : state.Levels )
	{
		mPerLevelDataMap.Add( Name, MoveTemp( Data ) );
	}
	mPersistentAndRuntimeData = MoveTemp( state.PersistentAndRuntime );
	mUnresolvedDestroyedActors = MoveTemp( state.UnresolvedDestroyedActors );
	DeserializePersistentAndRuntimeState();
	FObjectReferenceDisc::ClearRedirects();
}

bool UKRSaveSession::SerializeLoadedObjectsLegacy( FArchive& ar, const FSaveHeader& header )
{
	UE_LOG( LogSave, Log, TEXT( "--- Loading a Legacy (PreSublevel Migration) Save File ---" ) );
	FSavedObjects World;
	TArray<FObjectReferenceDisc> DestroyedActors;
	const bool IsRead = World.ReadOldForm( ar, ar );
	ar << DestroyedActors;
	if( !IsRead || ar.IsError() )
	{
		UE_LOG( LogSave, Error, TEXT( "The body of the save is damaged" ) );
		return false;
	}
	TArray<UObject*> Objects;
	RestoreObjects( World, Objects );
	mLegacyLoadedObjects.Append( Objects );
	mLegacyDestroyedActors = MoveTemp( DestroyedActors );
	LoadLegacyDestroyedActors();
	FLoadedState Nothing;
	Nothing.UnresolvedDestroyedActors = MoveTemp( mUnresolvedDestroyedActors );
	UseLoadedState( Nothing, header );
	return true;
}
