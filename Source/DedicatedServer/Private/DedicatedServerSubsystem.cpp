#include "DedicatedServerSubsystem.h"

#include "CoreGlobals.h"
#include "DedicatedServerGameModeComponent.h"
#include "DedicatedServerSettings.h"
#include "Engine/Engine.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "HAL/FileManager.h"
#include "HAL/PlatformMisc.h"
#include "KRConstants.h"
#include "KRGameMode.h"
#include "Misc/CommandLine.h"
#include "Misc/ConfigCacheIni.h"
#include "Misc/CoreDelegates.h"
#include "Misc/FileHelper.h"
#include "Misc/PackageName.h"
#include "Misc/Parse.h"
#include "Misc/Paths.h"
#include "Online/KRSessionSettings.h"
#include "OnlineIntegrationSubsystem.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSavePlatform.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"
#include "Settings/KRGameUserSettings.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( DedicatedServerSubsystem )

DEFINE_LOG_CATEGORY_STATIC( LogDedicatedServer, Log, All );

namespace
{
	/** Returns the URL on the command line; empty if there is none. */
	FString GetCommandLineURL()
	{
		TArray<FString> Words, Switches;
		FCommandLine::Parse( FCommandLine::Get(), Words, Switches );
		const FString* const URL = Words.FindByPredicate( []( const FString& Word ) { return !Word.StartsWith( TEXT( "-" ) ); } );
		return URL ? *URL : FString();
	}

	/** Returns whether the URL asks for a save, and says nothing of a session to begin instead. */
	bool NeedsSave( const FURL& URL ) { return URL.HasOption( *AKRGameMode::LoadGameOption ) && !URL.HasOption( *AKRGameMode::SessionNameOption ); }

	/** Returns whether the save that the URL needs can be read, if it needs one. Logs the reason if not. */
	bool CanReadSaveOf( const FURL& URL, const UGameInstance& GameInstance )
	{
		const UKRSaveSystem* const SaveSystem = UKRSaveSystem::Get( &GameInstance );
		FString Error;
		const bool CanRead = !SaveSystem || !NeedsSave( URL ) || SaveSystem->CanReadSave( URL.GetOption( *AKRGameMode::LoadGameOption, TEXT( "" ) ), Error );
		UE_CLOG( !CanRead, LogDedicatedServer, Error, TEXT( "%s. To begin a new session instead, add ?%s=NAME" ), *Error, *AKRGameMode::SessionNameOption );
		return CanRead;
	}

	constexpr const TCHAR* ContinueSuffix = TEXT( "_continue" );

	constexpr uint8 ExitStartFailed = 1;
	constexpr uint8 ExitLastSaveFailed = 4;

	/** What a starting server finds in its save folders. */
	struct FFoundSaves
	{
		/** The saves of the session to go on with, newest first. If a newer version of the game has written a header, only the name and the date are known. */
		TArray<FSaveHeader> Saves;
		/** Whether a folder or the header of a save could not be read, so that the session may have more saves. */
		bool IsIncomplete = false;
		/** Whether some were left out, because another server plays their session. */
		bool IsPlayed = false;
	};

	/** Adds the saves of one folder, and names each file whose header cannot be read. */
	void FindSavesInFolder( const FString& Folder, FFoundSaves& Found )
	{
		if( const FString Error = FKRSavePlatform::GetDirectoryError( Folder ); !Error.IsEmpty() )
		{
			UE_LOG( LogDedicatedServer, Error, TEXT( "The save folder %s cannot be read: %s" ), *Folder, *Error );
			Found.IsIncomplete = true;
			return;
		}
		FKRSavePlatform::DeleteLeftoversOfWholeSaves( Folder );
		const TArray<FSaveHeader> Saves = FKRSavePlatform::FindSaveGamesSync( { Folder } );
		Found.Saves.Append( Saves );

		TArray<FString> FileNames;
		IFileManager::Get().FindFiles( FileNames, *Folder, KRFileName::SaveExtension );
		for( const FString& FileName : FileNames )
		{
			const FString SaveName = FPaths::GetBaseFilename( FileName );
			if( Saves.ContainsByPredicate( [ &SaveName ]( const FSaveHeader& Save ) { return Save.SaveName == SaveName; } ) )
			{
				continue;
			}
			const bool IsOfNewerGame = FKRSavePlatform::IsOfNewerGame( Folder + FileName );
			UE_LOG( LogDedicatedServer, Error, TEXT( "The header of the save %s cannot be read%s" ), *( Folder + FileName ),
				IsOfNewerGame ? TEXT( ": it comes from a newer version of the game" ) : TEXT( "" ) );
			FKRSavePlatform::NoteLoad( Folder + FileName, false );
			Found.IsIncomplete = true;
			if( IsOfNewerGame )
			{
				FSaveHeader& Save = Found.Saves.AddDefaulted_GetRef();
				Save.SaveName = SaveName;
				Save.SaveVersion = MAX_int32;
				Save.SaveDateTime = IFileManager::Get().GetTimeStamp( *( Folder + FileName ) );
			}
		}
	}

	/** Returns whether a newer version of the game has written the save. */
	bool IsOfNewerGame( const FSaveHeader& Save ) { return Save.SaveVersion > FSaveCustomVersion::LatestVersion; }

	/** Returns the name of the lock that a server holds while it plays a session of this name. One session may have several worlds. */
	FString GetNameLock( const FString& SessionName )
	{
		return TEXT( "Tessellaris session named " ) + SessionName + TEXT( " in " ) + FKRSavePlatform::ResolveLinks( UKRSaveSystem::GetSaveDirectoryPath() );
	}

	/** Finds the saves of the named session or, without a name, of all sessions, newest first. Leaves out the sessions that other servers play. */
	FFoundSaves FindSaves( UWorld* World, const FString& SessionName )
	{
		TArray<FString> Folders;
		UKRSaveSystem::GetSourceSaveDirectoriesPaths( World, Folders );
		FFoundSaves Found;
		for( const FString& Folder : Folders )
		{
			FindSavesInFolder( Folder, Found );
		}
		TArray<FSaveHeader>& Saves = Found.Saves;
		Saves.RemoveAll(
			[ &SessionName ]( const FSaveHeader& Save ) { return !SessionName.IsEmpty() && !Save.SessionName.IsEmpty() && Save.SessionName != SessionName; } );
		const auto IsPlayed = []( const FSaveHeader& Save )
		{ return UKRSaveSession::IsPlayed( Save.SaveIdentifier ) || !FSystemWideCriticalSection( GetNameLock( Save.SessionName ) ).IsValid(); };
		Found.IsPlayed = Saves.RemoveAll( IsPlayed ) > 0;

		// Of two saves with one date, the shorter name is the save itself and the longer one is what an interrupted write left.
		Saves.StableSort( []( const FSaveHeader& A, const FSaveHeader& B )
			{ return A.SaveDateTime != B.SaveDateTime ? A.SaveDateTime > B.SaveDateTime : A.SaveName.Len() < B.SaveName.Len(); } );
		return Found;
	}

	/** Finds the saves of the named session or, without a name, of the session that was saved last. */
	FFoundSaves FindSavesToContinue( UWorld* World, const FString& SessionName )
	{
		FFoundSaves Found = FindSaves( World, SessionName );
		if( !Found.Saves.IsEmpty() )
		{
			Found.Saves.RemoveAll( [ Newest = Found.Saves[ 0 ].SessionName ]( const FSaveHeader& Save ) { return Save.SessionName != Newest; } );
		}
		return Found;
	}

	/** Returns where the part of the name begins that marks a save which the server will write over by itself; INDEX_NONE if it has none. */
	int32 FindReplacedSuffix( const FString& SaveName )
	{
		return FMath::Max( SaveName.Find( ContinueSuffix, ESearchCase::CaseSensitive, ESearchDir::FromEnd ),
			SaveName.Find( TEXT( "_autosave_" ), ESearchCase::CaseSensitive, ESearchDir::FromEnd ) );
	}

	/** Renames the newest save of a session if the server starts with an older one, because the saves to come would replace it. */
	void KeepNewerSave( UWorld* World, const FString& LoadedName )
	{
		TArray<FString> Folders;
		UKRSaveSystem::GetSourceSaveDirectoriesPaths( World, Folders );
		const TArray<FSaveHeader> Saves = FKRSavePlatform::FindSaveGamesSync( Folders );
		const FSaveHeader* const Loaded = Saves.FindByPredicate( [ &LoadedName ]( const FSaveHeader& Save ) { return Save.SaveName == LoadedName; } );
		const FSaveHeader* Newest = Loaded;
		for( const FSaveHeader& Save : Saves )
		{
			if( Loaded && Save.SaveIdentifier == Loaded->SaveIdentifier && Save.SaveDateTime > Newest->SaveDateTime )
			{
				Newest = &Save;
			}
		}
		FString Path;
		const int32 Suffix = Newest == Loaded ? INDEX_NONE : FindReplacedSuffix( Newest->SaveName );
		if( Suffix == INDEX_NONE || UKRSaveSession::IsPlayed( Newest->SaveIdentifier )
			|| !UKRSaveSystem::GetAbsolutePathForSaveGame( World, Newest->SaveName, Path ) || FKRSavePlatform::IsMarkedAsDamaged( Path ) )
		{
			return;
		}
		const FString BaseName = Newest->SaveName.Left( Suffix ) + TEXT( "_left" );
		FString Name = BaseName, Taken;
		for( int32 Number = 2; UKRSaveSystem::GetAbsolutePathForSaveGame( World, Name, Taken ); ++Number )
		{
			Name = FString::Printf( TEXT( "%s-%d" ), *BaseName, Number );
		}
		const bool IsKept = IFileManager::Get().Move( *FKRSavePlatform::SaveNameToFileName( FPaths::GetPath( Path ) + TEXT( "/" ), Name ), *Path, false );
		UE_CLOG( IsKept, LogDedicatedServer, Display, TEXT( "The save '%s' is newer than '%s', and is kept as '%s'" ), *Newest->SaveName, *LoadedName, *Name );
		UE_CLOG( !IsKept, LogDedicatedServer, Warning, TEXT( "The save '%s' is newer than '%s', and will be written over" ), *Newest->SaveName, *LoadedName );
	}

	FString MakeSaveURL( const FSaveHeader& Save, const UDedicatedServerSettings& Settings )
	{
		FCommonSessionCreationSettings Session;
		FString Map = UKRSaveSystem::GetPresentMapName( Save );
		Session.MapAssetPath = GEngine->MakeSureMapNameIsValid( Map ) ? FTopLevelAssetPath( FName( *Map ), FPackageName::GetShortFName( Map ) )
																	  : Settings.mMap.GetAssetPath();
		Session.URLOptions = UKRSaveSystem::MakeTravelOptions( Save );
		return Session.MakeTravelURL();
	}

	FString MakeNewSessionURL( const UDedicatedServerSettings& Settings )
	{
		FCommonSessionCreationSettings Session;
		Session.MapAssetPath = Settings.mMap.GetAssetPath();
		return Session.MakeTravelURL() + Settings.mMapOptions;
	}

	/** Warns of each section of a configuration file whose class does not exist, and of each key that is no property of its class. */
	void ReportUnknownKeys( const FString& IniName )
	{
		const FConfigFile& File = *GConfig->Find( IniName );
		TArray<FString> Sections;
		File.GetKeys( Sections );
		for( const FString& Section : Sections )
		{
			const UClass* const Class = FindObject<UClass>( nullptr, *Section );
			UE_CLOG( !Class && Section.StartsWith( TEXT( "/Script/" ) ), LogDedicatedServer, Warning, TEXT( "There are no settings [%s]" ), *Section );
			for( const auto& [ Key, Value ] : *File.FindSection( Section ) )
			{
				UE_CLOG(
					Class && !Class->FindPropertyByName( Key ), LogDedicatedServer, Warning, TEXT( "[%s] has no setting '%s'" ), *Section, *Key.ToString() );
			}
		}
	}

	bool OpenSession( UGameInstance& GameInstance, const FString& URL )
	{
		FString Error;
		const bool IsOpen = GEngine->Browse( *GameInstance.GetWorldContext(), FURL( *URL ), Error ) != EBrowseReturnVal::Failure;
		UE_CLOG( !IsOpen, LogDedicatedServer, Error, TEXT( "The configured session cannot be opened: %s" ), *Error );
		return IsOpen;
	}

	/** Opens the first of the saves that loads. Returns false if none does. */
	bool ContinueSession( UGameInstance& GameInstance, const TArray<FSaveHeader>& Saves, const UDedicatedServerSettings& Settings )
	{
		for( const FSaveHeader& Save : Saves )
		{
			if( IsOfNewerGame( Save ) )
			{
				// If this server went on from an older save, its own saves would be the newest, and the newer game would continue with those.
				UE_LOG( LogDedicatedServer, Error,
					TEXT( "The save '%s' comes from a newer version of the game: start that version. To go on from an older save on purpose, name it on the "
						  "command line: %s?%s=NAME" ),
					*Save.SaveName, *Settings.mMap.GetLongPackageName(), *AKRGameMode::LoadGameOption );
				return false;
			}
			UE_LOG( LogDedicatedServer, Display, TEXT( "Going on with the save '%s' of the session '%s'" ), *Save.SaveName, *Save.SessionName );
			UE_CLOG( Save.SaveDateTime > FDateTime::UtcNow() + FTimespan::FromDays( 1 ), LogDedicatedServer, Warning,
				TEXT( "This save is dated %s, so each start goes on with its session until then. To go on with another one, move the saves of '%s' to another "
					  "folder" ),
				*Save.SaveDateTime.ToString( TEXT( "%Y-%m-%d" ) ), *Save.SessionName );
			if( !OpenSession( GameInstance, MakeSaveURL( Save, Settings ) ) )
			{
				return false;
			}
			const AKRGameMode* const GameMode = GameInstance.GetWorld()->GetAuthGameMode<AKRGameMode>();
			if( GameMode && GameMode->ShouldLoadSave() )
			{
				return true;
			}
		}
		UE_LOG( LogDedicatedServer, Error, TEXT( "No save can be loaded. To begin a new session on purpose, name its map on the command line: %s" ),
			*Settings.mMap.GetLongPackageName() );
		return false;
	}
}

bool UDedicatedServerSubsystem::ShouldCreateSubsystem( UObject* Outer ) const { return CastChecked<UGameInstance>( Outer )->IsDedicatedServerInstance(); }

void UDedicatedServerSubsystem::Initialize( FSubsystemCollectionBase& Collection )
{
	Super::Initialize( Collection );
	mStartFrame = GFrameCounter;
	FCoreDelegates::OnPreExit.AddUObject( this, &UDedicatedServerSubsystem::OnPreExit );
	FCoreUObjectDelegates::PostLoadMapWithWorld.AddUObject( this, &UDedicatedServerSubsystem::OnMapLoaded );

	TArray<FString> Paths;
	IFileManager::Get().FindFilesRecursive( Paths, *FPaths::ProjectContentDir(), *( TEXT( "*" ) + FPackageName::GetAssetPackageExtension() ), true, false );
	for( const FString& Path : Paths )
	{
		mContentFiles.Add( Path, IFileManager::Get().GetStatData( *Path ) );
	}
}

void UDedicatedServerSubsystem::Deinitialize()
{
	FCoreDelegates::OnPreExit.RemoveAll( this );
	FCoreUObjectDelegates::PostLoadMapWithWorld.RemoveAll( this );
	Super::Deinitialize();
}

void UDedicatedServerSubsystem::OnMapLoaded( UWorld* World )
{
	AKRGameMode* const GameMode = World->GetAuthGameMode<AKRGameMode>();
	if( World->GetGameInstance() != GetGameInstance() || !GameMode )
	{
		return;
	}
	mNameLock.Reset(); // The world that held it is gone.
	const bool IsLoaded = GameMode->ShouldLoadSave();
	if( mIsTryingSaves && !IsLoaded )
	{
		return; // Nobody will play in this world: the server goes on with an older save, or ends.
	}
	if( !IsLoaded && LeaveWorldWithoutItsSave( *World ) )
	{
		return;
	}
	mSavesToTry.Reset();
	if( !World->GetNetDriver() )
	{
		return; // Nobody can join, so the server ends.
	}
	const FString& NamedSession = GetDefault<UDedicatedServerSettings>()->mSessionName;
	const bool IsBegunAnew = !World->URL.HasOption( *AKRGameMode::LoadGameOption ) && !World->URL.HasOption( *AKRGameMode::SessionNameOption );
	if( mPlaysNamedSession && IsBegunAnew && !NamedSession.IsEmpty() )
	{
		GameMode->SetSaveSessionName( NamedSession ); // Under another name, the next start would go back to the world before it.
	}
	if( const UKRSaveSession* const Session = GameMode->GetSaveSession() ) // The main menu has none.
	{
		// The lock misses a session that was renamed while it is played, or that an older version of the server plays. So a copy of one gets another name, too,
		// unless the owner of the named session returns to an old world of it, at which the other server only looks.
		const bool IsReturn = mHasPlayedNamedSession && GameMode->GetSaveSessionName() == NamedSession;
		mNameLock.Emplace( GetNameLock( GameMode->GetSaveSessionName() ) );
		if( !mNameLock->IsValid() || ( Session->IsCopyOfPlayedSession() && !IsReturn ) )
		{
			// If two servers played sessions of one name, the next start would go on with the one that was saved last. The blueprints come along.
			GameMode->SetSaveSessionName( UKRSaveSystem::Get( World )->GenerateNewSessionName( World ) );
			mNameLock.Emplace( GetNameLock( GameMode->GetSaveSessionName() ) );
		}
	}
	mPlaysNamedSession = GameMode->GetSaveSessionName() == NamedSession;
	mHasPlayedNamedSession |= mPlaysNamedSession;
	UE_LOG( LogDedicatedServer, Display, TEXT( "The session '%s' is opened %s" ), *GameMode->GetSaveSessionName(),
		IsLoaded ? TEXT( "from its save" ) : TEXT( "as a new world" ) );
	if( mStartFrame == GFrameCounter )
	{
		AKRGameMode::WarnOfIgnoredRules( World->URL ); // It comes from the command line.
	}
	const FString SaveFolder = FPaths::GetPath( UKRSaveSystem::CreateAbsolutePath( World, TEXT( "Any" ), false ) );
	const FString Probe = SaveFolder / TEXT( "Probe.tmp" );
	const bool CanSave = FFileHelper::SaveStringToFile( TEXT( "A save fits here" ), *Probe );
	IFileManager::Get().Delete( *Probe );
	UE_CLOG( CanSave, LogDedicatedServer, Display, TEXT( "Saves are written to %s" ), *SaveFolder );
	UE_CLOG( !CanSave, LogDedicatedServer, Error, TEXT( "What is played will be lost: no file can be written to %s" ), *SaveFolder );
}

bool UDedicatedServerSubsystem::LeaveWorldWithoutItsSave( UWorld& World )
{
	const FString SaveName = World.URL.GetOption( *AKRGameMode::LoadGameOption, TEXT( "" ) );
	if( mStartFrame == GFrameCounter )
	{
		if( !NeedsSave( World.URL ) )
		{
			return false;
		}
		UE_LOG( LogDedicatedServer, Error, TEXT( "The save '%s' cannot be loaded into %s. To begin a new session instead, add ?%s=NAME" ), *SaveName,
			*World.URL.Map, *AKRGameMode::SessionNameOption );
		FPlatformMisc::RequestExitWithStatus( false, ExitStartFailed );
		return true;
	}
	// A travel to a save that does not exist gets here only if it has named a session to begin instead.
	FString Error;
	if( SaveName.IsEmpty() || ( !mSavesToTry && !UKRSaveSystem::Get( &World )->CanReadSave( SaveName, Error ) ) )
	{
		return false;
	}
	if( !mSavesToTry )
	{
		mSavesToTry = FindSaves( &World, FString() ).Saves;
		mSavesToTry->RemoveAll( [ &SaveName ]( const FSaveHeader& Save ) { return IsOfNewerGame( Save ) || Save.SaveName == SaveName; } );
	}
	while( !mSavesToTry->IsEmpty() )
	{
		const FSaveHeader Save = ( *mSavesToTry )[ 0 ];
		mSavesToTry->RemoveAt( 0 );
		if( World.ServerTravel( MakeSaveURL( Save, *GetDefault<UDedicatedServerSettings>() ), true ) )
		{
			UE_LOG( LogDedicatedServer, Error, TEXT( "The save '%s' cannot be loaded into %s: the server goes back to the save '%s'" ), *SaveName,
				*World.URL.Map, *Save.SaveName );
			return true;
		}
	}
	UE_LOG( LogDedicatedServer, Error, TEXT( "No save can be loaded: the server stays in a new world" ) );
	return false;
}

void UDedicatedServerSubsystem::TakePlaceInSaveFolder()
{
	constexpr int32 NumPlaces = 16;
	const FString Folder = FKRSavePlatform::ResolveLinks( UKRSaveSystem::GetSaveDirectoryPath() );
	bool IsShared = false;
	for( int32 Number = 0; Number < NumPlaces; ++Number )
	{
		const FString Name = FString::Printf( TEXT( "Tessellaris server %d in %s" ), Number, *Folder );
		if( mPlaceInSaveFolder && mPlaceInSaveFolder->IsValid() )
		{
			IsShared |= !FSystemWideCriticalSection( Name ).IsValid();
		}
		else
		{
			mPlaceInSaveFolder.Emplace( Name );
			IsShared |= !mPlaceInSaveFolder->IsValid();
		}
	}
	UE_CLOG( IsShared, LogDedicatedServer, Warning,
		TEXT( "Another server plays in the save folder %s, and its session is left to it: -saveddir gives each server a folder of its own. If they share one, "
			  "mSessionName in Game.ini says with which session a start goes on" ),
		*Folder );
}

// ---------------------------------------------------------------------------------------------------------------------
// The end

UKRSaveSession* UDedicatedServerSubsystem::GetPlayedSession() const
{
	const UWorld* const World = GetGameInstance()->GetWorld();
	const AKRGameMode* const GameMode = World && World->GetNetDriver() ? World->GetAuthGameMode<AKRGameMode>() : nullptr;
	const bool IsPassedThrough = mSavesToTry && World && !World->NextURL.IsEmpty();
	return GameMode && mStartFrame != GFrameCounter && !IsPassedThrough ? GameMode->GetSaveSession() : nullptr;
}

static bool SavesOnStop() { return GetDefault<UDedicatedServerSettings>()->mSaveOnStop || FParse::Param( FCommandLine::Get(), TEXT( "SaveOnStop" ) ); }

bool UDedicatedServerSubsystem::SaveForNextStart( UKRSaveSession& Session )
{
	if( mSaveFrame != GFrameCounter )
	{
		mSaveFrame = GFrameCounter;
		const AKRGameMode* const GameMode = Session.GetTypedOuter<AKRGameMode>();
		mIsSaveWritten = Session.SaveAndWait( Session.MakeOwnSaveName( GameMode->GetSaveSessionName() + ContinueSuffix ) );
	}
	return mIsSaveWritten;
}

bool UDedicatedServerSubsystem::SaveBeforeQuitting()
{
	UKRSaveSession* const Session = GetPlayedSession();
	return !Session || !SavesOnStop() || SaveForNextStart( *Session ) || Session->MayLeaveUnsaved( TEXT( "quit" ) );
}

void UDedicatedServerSubsystem::OnPreExit()
{
	UKRSaveSession* const Session = GetPlayedSession();
	if( !Session )
	{
		return;
	}
	if( !SavesOnStop() )
	{
		UE_LOG( LogDedicatedServer, Display, TEXT( "Saving on stop is off: the last %.0f seconds of play are not saved" ), Session->GetUnsavedSeconds() );
	}
	else if( !SaveForNextStart( *Session ) )
	{
		UE_LOG( LogDedicatedServer, Error, TEXT( "The last save has failed: %.0f seconds of play are lost" ), Session->GetUnsavedSeconds() );
		FPlatformMisc::RequestExitWithStatus( false, ExitLastSaveFailed );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Sessions

bool UDedicatedServerSubsystem::HandleStartGameInstance()
{
	const UDedicatedServerSettings* Settings = GetDefault<UDedicatedServerSettings>();
	ReportUnknownKeys( GGameIni );
	ReportUnknownKeys( GGameUserSettingsIni );
	TakePlaceInSaveFolder();
	UGameInstance& GameInstance = *GetGameInstance();
	const FString URL = GetCommandLineURL();
	if( !URL.IsEmpty() && !CanReadSaveOf( FURL( nullptr, *URL, TRAVEL_Absolute ), GameInstance ) )
	{
		FPlatformMisc::RequestExitWithStatus( false, ExitStartFailed );
		return true;
	}
	if( const FString SaveName = FURL( nullptr, *URL, TRAVEL_Absolute ).GetOption( *AKRGameMode::LoadGameOption, TEXT( "" ) ); !SaveName.IsEmpty() )
	{
		KeepNewerSave( GameInstance.GetWorld(), SaveName );
	}
	if( !URL.IsEmpty() || Settings->mMap.IsNull() )
	{
		return false;
	}

	const FFoundSaves Found = Settings->mContinueSession ? FindSavesToContinue( GameInstance.GetWorld(), Settings->mSessionName ) : FFoundSaves();
	const bool IsNewSession = Found.Saves.IsEmpty() && !Found.IsIncomplete;
	const TGuardValue<bool> TryingSaves( mIsTryingSaves, !IsNewSession );
	// If two servers played sessions of one name, the next start would go on with the one that was saved last.
	mPlaysNamedSession = !Found.IsPlayed;
	const bool IsOpen = IsNewSession ? OpenSession( GameInstance, MakeNewSessionURL( *Settings ) ) : ContinueSession( GameInstance, Found.Saves, *Settings );
	if( !IsOpen )
	{
		FPlatformMisc::RequestExitWithStatus( false, ExitStartFailed );
	}
	return true;
}

bool UDedicatedServerSubsystem::WarnOfChangedContent() const
{
	for( const auto& [ Path, Before ] : mContentFiles )
	{
		const FFileStatData Now = IFileManager::Get().GetStatData( *Path );
		if( Now.FileSize != Before.FileSize || Now.ModificationTime != Before.ModificationTime )
		{
			UE_LOG( LogDedicatedServer, Warning, TEXT( "%s has changed or gone since the server read it: stop the server, and start it again" ), *Path );
			return true;
		}
	}
	return false;
}

UKRDedicatedServerGameModeComponentInterface* UDedicatedServerSubsystem::GetGameModeComponent( AKRGameMode* GameMode )
{
	const TCHAR* const Name = TEXT( "DedicatedServer" );
	if( UDedicatedServerGameModeComponent* const Component = FindObject<UDedicatedServerGameModeComponent>( GameMode, Name ) )
	{
		return Component;
	}
	// The first map and a restart are opened without a session creation sequence. They need an online session before the game session looks for its model.
	if( !GetGameInstance()->GetSubsystem<UOnlineIntegrationSubsystem>()->GetOnlineIntegrationState()->GetPendingSessionMigration() )
	{
		USessionCreationSequence* const Sequence = MakeSessionSequence( FCommonSessionCreationSettings() );
		Sequence->bTravelsToMap = false;
		Sequence->Start();
	}
	return NewObject<UDedicatedServerGameModeComponent>( GameMode, Name );
}

USessionCreationSequence* UDedicatedServerSubsystem::MakeSessionSequence( const FCommonSessionCreationSettings& Settings ) const
{
	USessionCreationSequence* const Sequence = NewObject<USessionCreationSequence>( GetGameInstance() );
	Sequence->Settings = Settings;
	if( !Settings.SessionDefinition )
	{
		// The server has no host player, whose choice would have been filled in.
		const UKRSessionSettings* const Choice = GetGameInstance()->GetSubsystem<UKRSessionSettings>();
		Sequence->Settings.SessionDefinition = Choice->GetCurrentSessionDefinition();
		Sequence->Settings.ProfileName = Choice->GetCurrentProfileForSessionDefinition( Choice->GetCurrentSessionDefinition() );
	}
	return Sequence;
}

USessionMigrationSequence* UDedicatedServerSubsystem::CreateOnlineSession( const FCommonSessionCreationSettings& Settings )
{
	if( mSessionSequence && !mSessionSequence->IsFinished() )
	{
		UE_LOG( LogDedicatedServer, Warning, TEXT( "Another session is being opened: %s has to wait" ), *Settings.MakeTravelURL() );
		return nullptr;
	}
	mSessionSequence = MakeSessionSequence( Settings );
	return mSessionSequence;
}

FEncryptionKeyResponse UDedicatedServerSubsystem::ProcessEncryptionToken( const FString& EncryptionToken )
{
	return FEncryptionKeyResponse( EEncryptionResponse::InvalidToken, TEXT( "This server has given out no such token" ) );
}
