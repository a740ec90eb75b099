// From the request for a save to the file.

#include "Save/KRSaveSession.h"

#include "Async/Async.h"
#include "Async/TaskGraphInterfaces.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "Containers/StringConv.h"
#include "Engine/Engine.h"
#include "Engine/NetDriver.h"
#include "Engine/World.h"
#include "HAL/PlatformTime.h"
#include "KRGameMode.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "KRWorldSettings.h"
#include "Misc/EngineVersion.h"
#include "Misc/Paths.h"
#include "Modules/ModuleManager.h"
#include "Save/FWPSaveDataMigrationContext.h"
#include "Save/KRCompressedArchive64.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSavePlatform.h"
#include "Save/KRSaveSystem.h"
#include "Save/SaveBodyHash.h"
#include "Save/SaveBodyPieces.h"
#include "Serialization/MemoryWriter.h"

#include <atomic>

namespace
{
	/** The write under way. Two at once could meet in one file. Game thread only. */
	FGraphEventRef BackgroundSave;
	/** Counts the saves that have reached the disk. */
	std::atomic<uint32> NumSavesWritten = 0;

	// The name completes a fixed key: "InvalidFileName" looks up
	// "Games/Savegames/Warnings/Save/InvalidFileName" in the table Menus_UI.
	FText GetWarning( const TCHAR* name ) { return FText::FromStringTable( TEXT( "Menus_UI" ), FString( TEXT( "Games/Savegames/Warnings/Save/" ) ) + name ); }

	constexpr int32 EditorObjectVersionOfSaves = 40;

	/** Bytes of a save's name: a file name may have 255, and backups and new files add to it. */
	constexpr int32 MaxSaveNameSize = 200;

	/** The name includes the save folder, because servers on copies of a folder cannot overwrite each other's saves. */
	FString GetLockName( const FString& saveIdentifier )
	{
		// ClaimSaveIdentifier takes the lock under this name and IsPlayed asks for it, so both
		// must build it here. If the texts differed, a session that is being played would look
		// free.
		return TEXT( "Tessellaris session " ) + saveIdentifier + TEXT( " in " ) + FKRSavePlatform::ResolveLinks( UKRSaveSystem::GetSaveDirectoryPath() );
	}
}

/** What the worker needs to write a save. The session leaves the body alone until the task is complete. */
class FKRSaveSystemBackgroundSaveGameAsyncTask
{
public:
	// Weak, because the session may go while the file is being written. The write is still
	// finished then, and only the report to the session is dropped.
	TWeakObjectPtr<UKRSaveSession> Session;
	FString SavePath;
	// Shared with the session's mBody, not copied. Holding it here keeps the pieces alive until
	// the write is over.
	TSharedRef<FSaveBodyPieces, ESPMode::ThreadSafe> Body;
	FSaveHeader Header;
	bool IsAutosave;
	bool CreateBackup;
	UKRSaveSession::ESaveOrigin Origin;
	/** The world's time when it was copied. */
	double WorldTime;

	static ENamedThreads::Type GetDesiredThread() { return ENamedThreads::AnyThread; }
	static TStatId GetStatId() { return TStatId(); }

	void DoTask( ENamedThreads::Type, const FGraphEventRef& )
	{
		UKRSaveSession::SaveToDiskWithCompressionInBackground( Session, SavePath, Body->Join(), Header, IsAutosave, CreateBackup, Origin, WorldTime );
	}
};

/** Provides the memory that a save needs while the game stands still. */
class FReserveSaveTask
{
public:
	// The body that the next save fills. ReserveNextSave puts this task in the place of a write,
	// so SaveWorld waits for it before it touches the body.
	TSharedRef<FSaveBodyPieces, ESPMode::ThreadSafe> Body;
	FSavedObjects Saved;
	int32 ChunkSize;

	static ENamedThreads::Type GetDesiredThread() { return ENamedThreads::AnyThread; }
	static TStatId GetStatId() { return TStatId(); }

	void DoTask( ENamedThreads::Type, const FGraphEventRef& ) { Body->PersistentObjects.Reserve( Saved, ChunkSize ); }
};

/** Builds what is missing of the blueprints that players have placed and paid, so that none is saved half built. */
static void FinishPlacedBlueprints( UWorld* world )
{
	if( AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( world ) )
	{
		Blueprints->FinishPlacements();
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Requests

void UKRSaveSession::SaveGame( const FString& saveName, FOnSaveWorldComplete onComplete, void* userData )
{
	const bool IsValidName = UKRSaveSystem::IsValidSaveName( saveName );
	// Refused at once and through the caller's own delegate. The members belong to the request
	// under way, which would lose its answer if they were overwritten.
	if( mIsSaving || mIsWorldEnding || !IsValidName )
	{
		const FText Error = IsValidName
			? NSLOCTEXT( "SaveSystem", "SaveUnderWay", "Failed to save game, another save is under way or the world is ending. Try again in a moment." )
			: NSLOCTEXT( "SaveSystem", "InvalidSaveName", "Failed to save game, game has a invalid filename" );
		onComplete.ExecuteIfBound( false, Error, userData );
		return;
	}
	mIsSaving = true;
	FinishPlacedBlueprints( GetWorld() ); // If the world ends with this frame, nothing can be built any more when it is saved.
	mSaveCompleteDelegate = MoveTemp( onComplete );
	mSaveCompleteUserData = userData;
	mPendingSaveName = saveName;
	// Saving waits until the actors have ticked, so that it does not catch them in the middle of a
	// frame. The valid handle tells FinishPendingSave and OnWorldBeginTearDown that a request is
	// still waiting.
	mPendingSaveWorldHandle = FWorldDelegates::OnWorldPostActorTick.AddUObject( this, &UKRSaveSession::SaveWorldEndOfFrame );
}

void UKRSaveSession::SaveWorldEndOfFrame( UWorld* world, ELevelTick tickType, float deltaSeconds )
{
	// The delegate is shared by all worlds of the process, and there can be several in the editor.
	if( world != GetWorld() )
	{
		return;
	}
	check( mPendingSaveWorldHandle.IsValid() );
	check( !mPendingSaveName.IsEmpty() );
	// Taken off before saving, so that one request gives one save. SaveWorld works off other
	// tasks, and a call of FinishPendingSave among them would otherwise start the same save again.
	FWorldDelegates::OnWorldPostActorTick.Remove( mPendingSaveWorldHandle );
	mPendingSaveWorldHandle.Reset();
	// SaveWorld gets a reference to mPendingSaveName, which the completion of a request empties.
	// It must not use the name after it has reported a refusal.
	SaveWorld( mPendingSaveName, ESaveOrigin::Request );
}

void UKRSaveSession::FinishPendingSave()
{
	// A request that still waits for the end of its frame is saved now. The wait below covers the
	// file; the answer to the requester is a task of its own and may come later.
	if( mPendingSaveWorldHandle.IsValid() )
	{
		SaveWorldEndOfFrame( GetWorld(), LEVELTICK_All, 0.f );
	}
	WaitForBackgroundSave();
}

void UKRSaveSession::OnWorldBeginTearDown( UWorld* world )
{
	if( world != GetWorld() )
	{
		return;
	}
	// Has to come before the flag is set, because SaveWorld refuses a world that is ending.
	if( mPendingSaveWorldHandle.IsValid() )
	{
		SaveWorldEndOfFrame( world, LEVELTICK_All, 0.f );
	}
	mIsWorldEnding = true;
}

// A direct save leaves the delegate, the name and mIsSaving of a waiting request alone, so that
// request is still answered for its own save.
void UKRSaveSession::SaveWorldImplementation( const FString& saveName ) { SaveWorld( saveName, ESaveOrigin::Direct ); }

void UKRSaveSession::FinishRequestsOfPlayers()
{
	if( UNetDriver* const Driver = GetWorld()->GetNetDriver() )
	{
		Driver->PostTickDispatch();
	}
}

bool UKRSaveSession::SaveAndWait( const FString& saveName )
{
	FinishRequestsOfPlayers();
	// Waits before the count is taken, so that an earlier write is not mistaken for this one. If 7
	// saves were written before, a success makes it 8, while a refused or failed save leaves it at
	// 7 and gives false.
	WaitForBackgroundSave();
	const uint32 NumBefore = NumSavesWritten;
	SaveWorld( saveName, ESaveOrigin::Direct );
	WaitForBackgroundSave();
	if( NumSavesWritten == NumBefore )
	{
		return false;
	}
	mLastSaveTime = GetWorld()->GetTimeSeconds(); // The completion of the save is only told in the next frame.
	return true;
}

bool UKRSaveSession::MayLeaveUnsaved( const FString& command )
{
	FString WayOut;
	if( !command.IsEmpty() )
	{
		constexpr int32 MaxMinutes = 5; // Whoever repeats the command later would lose much more than he was told.
		const FString TypedCommand = mAdministrator.IsValid() ? TEXT( "Admin " ) + command : command;
		const double Now = GetWorld()->GetTimeSeconds();
		// A new entry starts at -1, before any world time, so it does not count as a refusal.
		// Refusals are kept for each administrator and command.
		double& RefusalTime = mRefusalTimes.FindOrAdd( { mAdministrator, TypedCommand }, -1.0 );
		// The refusal must be at most 5 minutes old, with no save since. Refused at 1000 s, last
		// saved at 400 s: at 1200 s the limit is max(400, 900) = 900 and the command may pass; at
		// 1301 s it is 1001 and the command is refused anew.
		if( RefusalTime >= FMath::Max( mLastSaveTime, Now - MaxMinutes * 60.0 ) )
		{
			return true;
		}
		RefusalTime = Now;
		WayOut = FString::Printf(
			TEXT( ". Then type '%s' again: within the next %d minutes, that ends this world even if it still cannot be saved" ), *TypedCommand, MaxMinutes );
	}
	UE_LOG( LogSave, Error, TEXT( "The game goes on, because its last %.0f seconds could not be saved. Make room at %s, or let the server write there%s" ),
		GetUnsavedSeconds(), *FPaths::GetPath( UKRSaveSystem::CreateAbsolutePath( GetWorld(), TEXT( "Any" ), false ) ), *WayOut );
	return false;
}

// World time stands still while the game is paused, so a pause does not count as unsaved play.
double UKRSaveSession::GetUnsavedSeconds() const { return GetWorld()->GetTimeSeconds() - mLastSaveTime; }

void UKRSaveSession::BundledSaveWorldImplementation( const FString& saveName )
{
	// The flag is static, so it applies to all sessions and is put back on the way out. The worker
	// may still be writing then, but SaveWorld has already worked out the path.
	const TGuardValue<bool> Folder( UKRSaveSystem::mIsUsingBundledSaves, true );
	SaveWorldImplementation( saveName );
}

// ---------------------------------------------------------------------------------------------------------------------
// The world

void UKRSaveSession::SaveWorld( const FString& saveName, ESaveOrigin origin )
{
	const double StartTime = FPlatformTime::Seconds();
	UE_LOG( LogSave, Log, TEXT( "SaveWorld" ) );
	UWorld* const World = GetWorld();
	// Checked again, since direct saves do not pass through SaveGame.
	if( !UKRSaveSystem::IsValidSaveName( saveName ) )
	{
		GEngine->AddOnScreenDebugMessage( INDEX_NONE, 5.f, FColor::Red, TEXT( "Failed to save game, invalid filename" ) );
		UE_LOG( LogSave, Warning, TEXT( "Failed to save game, invalid filename '%s': a name has at least one character, and none of %s" ), *saveName,
			*FPaths::GetInvalidFileSystemChars() );
		// Each way out has to report its result. A request that ended without it would leave
		// mIsSaving set, and later requests would be refused.
		CompleteBackgroundSaveOnGameThread( false, GetWarning( TEXT( "InvalidFileName" ) ), origin );
		return;
	}
	if( const FText Reason = GetReasonToRefuseName( saveName ); !Reason.IsEmpty() )
	{
		UE_LOG( LogSave, Error, TEXT( "The world is not saved as '%s'. %s" ), *saveName, *Reason.ToString() );
		CompleteBackgroundSaveOnGameThread( false, Reason, origin );
		return;
	}
	const bool IsOfGame = Cast<AKRWorldSettings>( World->GetWorldSettings() ) != nullptr;
	if( mIsWorldEnding || !IsOfGame )
	{
		UE_CLOG( mIsWorldEnding, LogSave, Error, TEXT( "%s is ending, and is not saved as '%s'" ), *World->GetMapName(), *saveName );
		UE_CLOG( !IsOfGame, LogSave, Error, TEXT( "%s cannot be saved: its world settings are not of this game" ), *World->GetMapName() );
		CompleteBackgroundSaveOnGameThread( false, GetWarning( TEXT( "CantWriteFileToDisk" ) ), origin );
		return;
	}

	// What the factory has posted in this frame belongs to its state, such as the reward for an item that the sink has taken.
	if( FTaskGraphInterface& Tasks = FTaskGraphInterface::Get(); !World->bIsTearingDown && !Tasks.IsThreadProcessingTasks( ENamedThreads::GameThread ) )
	{
		// Left out if this save itself runs within a game thread task, because a thread's queue
		// cannot be worked off from inside itself.
		Tasks.ProcessThreadUntilIdle( ENamedThreads::GameThread );
	}

	// Done again, although SaveGame did it: direct saves come without it, and the rest of the
	// frame or the tasks just run may have placed more.
	FinishPlacedBlueprints( World );

	const FSaveHeader Header = MakeHeader();
	// MakeHeader dates the next save at least one tick after this one. If this save says 12:00 and
	// the clock is put back to 11:00, the next says 12:00 plus one tick. Its cap just below the
	// largest date keeps that step from overflowing.
	mSaveHeader.SaveDateTime = Header.SaveDateTime;
	// An earlier write may still read mBody, or a task may still reserve its memory. Filling the
	// body before that is over could mix two saves.
	WaitForBackgroundSave();
	{
		FMemoryWriter64 Writer( mBody->ValidationData );
		Writer.SetCustomVersion( FSaveCustomVersion::GUID, FSaveCustomVersion::LatestVersion, TEXT( "SaveVersion" ) );
		Writer.ArIsSaveGame = true;
		FWPSaveDataMigrationContext::SaveValidationData( Writer, this );
	}
	SaveStreamedLevels( *mBody );
	SavePersistentAndRuntimeState( *mBody );

	const bool UseCommonFolder = FKRSavePlatform::CheckSaveInCommon( World, saveName );
	const FString SavePath = UKRSaveSystem::CreateAbsolutePath( World, saveName, UseCommonFolder );
	UE_LOG( LogGame, Log, TEXT( "World Serialization (save): %.03f seconds (game thread)" ), FPlatformTime::Seconds() - StartTime );
	StartBackgroundSave( SavePath, Header, origin );
}

// Empty means that the name may be used. It asks in each folder that saves are read from, not just
// the one to be written to, and then whether another server holds the session found under this
// name.
FText UKRSaveSession::GetReasonToRefuseName( const FString& saveName ) const
{
	TArray<FString> Directories;
	UKRSaveSystem::GetSourceSaveDirectoriesPaths( GetWorld(), Directories );
	for( const FString& Directory : Directories )
	{
		if( const FText Reason = FKRSavePlatform::GetReasonToKeep( FKRSavePlatform::SaveNameToFileName( Directory, saveName ) ); !Reason.IsEmpty() )
		{
			return Reason;
		}
	}
	return IsSaveOfOtherServer( saveName )
		? NSLOCTEXT( "SaveSystem", "SaveOfOtherServer", "Another server plays the session of the save of this name. Save under another name." )
		: FText();
}

// Without a header that can be loaded, the name counts as free. Identifiers are compared before
// the lock is asked for, so this session's own saves do not reach IsPlayed.
bool UKRSaveSession::IsSaveOfOtherServer( const FString& saveName ) const
{
	const UKRSaveSystem* const SaveSystem = UKRSaveSystem::Get( GetWorld() );
	FSaveHeader Header;
	return SaveSystem && SaveSystem->LoadSaveGameHeaderSync( saveName, Header ) && Header.SaveIdentifier != mSaveHeader.SaveIdentifier
		&& IsPlayed( Header.SaveIdentifier );
}

FSaveHeader UKRSaveSession::MakeHeader() const
{
	const AKRGameMode* const GameMode = GetWorld()->GetAuthGameMode<AKRGameMode>();
	const AKRGameState* const GameState = GetWorld()->GetGameState<AKRGameState>();
	check( GameMode );
	check( GameState );

	FSaveHeader Header;
	Header.SaveVersion = FSaveCustomVersion::LatestVersion;
	Header.BuildVersion = FEngineVersion::Current().GetChangelist();
	Header.MapName = UKRSaveSystem::SanitizeMapName( GetFullMapName() );
	Header.MapOptions = GameMode->GetMapOptions();
	Header.SessionName = GameMode->GetSaveSessionName();
	Header.PlayDurationSeconds = GameState->GetTotalPlayDuration();
	// Also after the clock was set back: a restart goes on with the newest save.
	Header.SaveDateTime = FMath::Max( FDateTime::UtcNow(), FMath::Min( mSaveHeader.SaveDateTime, FDateTime::MaxValue() - FTimespan( 1 ) ) + FTimespan( 1 ) );
	Header.EditorObjectVersion = EditorObjectVersionOfSaves;
	Header.ModMetadata = mModMetadata;
	// The mark is inherited: a session loaded from a modded save stays modded even when the module
	// is not loaded.
	Header.IsModdedSave = mSaveHeader.IsModdedSave || FModuleManager::Get().IsModuleLoaded( TEXT( "ZML" ) );
	Header.SaveIdentifier = mSaveHeader.SaveIdentifier;
	Header.IsPartitionedWorld = GetWorld()->IsPartitionedWorld();
	Header.IsCreativeModeEnabled = GameState->IsCreativeModeEnabled();
	return Header;
}

void UKRSaveSession::ClaimSaveIdentifier()
{
	mSaveIdentifierLock.Reset();
	mSaveIdentifierLock.Emplace( GetLockName( mSaveHeader.SaveIdentifier ) );
	mIsCopyOfPlayedSession = !mSaveIdentifierLock->IsValid();
	if( mIsCopyOfPlayedSession )
	{
		UE_LOG( LogSave, Warning, TEXT( "Another server plays this session. Here it goes on as one of its own, which writes over none of the other's saves" ) );
		// The session takes the identifier of a new header and then the lock for it. With a
		// different identifier, GetReasonToRefuseName can keep it off the other server's save
		// names.
		mSaveHeader.SaveIdentifier = FSaveHeader().SaveIdentifier;
		mSaveIdentifierLock.Emplace( GetLockName( mSaveHeader.SaveIdentifier ) );
	}
}

// Tries to take the lock without waiting; failure means that it is held. If it was free, the
// temporary object gives it back at the end of the expression.
bool UKRSaveSession::IsPlayed( const FString& saveIdentifier ) { return !FSystemWideCriticalSection( GetLockName( saveIdentifier ) ).IsValid(); }

FString UKRSaveSession::MakeOwnSaveName( const FString& wantedName ) const
{
	// What tells the saves of a session apart stands at the end.
	FString BaseName = UKRSaveSystem::SanitizeSaveName( wantedName ).Right( MaxSaveNameSize );
	// The cut above counts characters, but the limit is in bytes. 200 characters of two bytes each
	// make 400 bytes, so the loop drops 100 of them from the front.
	while( FTCHARToUTF8( *BaseName ).Length() > MaxSaveNameSize )
	{
		BaseName.RightChopInline( 1 );
	}
	const UKRSaveSystem* const SaveSystem = UKRSaveSystem::Get( GetWorld() );
	// Stricter than GetReasonToRefuseName: the save of another session counts as taken even if
	// nobody plays it. Saves of this session may be written over.
	const auto IsOfOtherSession = [ this, SaveSystem ]( const FString& name )
	{
		FSaveHeader Header;
		return SaveSystem && SaveSystem->LoadSaveGameHeaderSync( name, Header ) && Header.SaveIdentifier != mSaveHeader.SaveIdentifier;
	};
	FString Name = BaseName;
	// Tries the plain name first. If "Base" and "Base-2" belong to another session, the result is
	// "Base-3".
	for( int32 Number = 2; !GetReasonToRefuseName( Name ).IsEmpty() || IsOfOtherSession( Name ); ++Number )
	{
		Name = FString::Printf( TEXT( "%s-%d" ), *BaseName, Number );
	}
	return Name;
}

// ---------------------------------------------------------------------------------------------------------------------
// The file

void UKRSaveSession::StartBackgroundSave( const FString& savePath, const FSaveHeader& header, ESaveOrigin origin )
{
	check( IsInGameThread() );
	// Holds only after WaitForBackgroundSave, because even a finished task stays in BackgroundSave
	// until then.
	check( !BackgroundSave );
	const UKRSaveSystem* const SaveSystem = UKRSaveSystem::Get( GetWorld() );
	// A direct save made while an autosave request waits is not treated as an autosave. The
	// world's time is taken here, because the game goes on while the worker writes.
	BackgroundSave = TGraphTask<FKRSaveSystemBackgroundSaveGameAsyncTask>::CreateTask().ConstructAndDispatchWhenReady(
		FKRSaveSystemBackgroundSaveGameAsyncTask{ this, savePath, mBody, header, mIsAutosaving && origin == ESaveOrigin::Request,
			SaveSystem && SaveSystem->GetMaxNumBackupSaves() > 0, origin, GetWorld()->GetTimeSeconds() } );
}

void UKRSaveSession::ReserveNextSave( FSavedObjects&& saved )
{
	WaitForBackgroundSave();
	BackgroundSave = TGraphTask<FReserveSaveTask>::CreateTask().ConstructAndDispatchWhenReady(
		FReserveSaveTask{ mBody, MoveTemp( saved ), GetSaveChunkSize() } );
}

void UKRSaveSession::WaitForBackgroundSave()
{
	check( IsInGameThread() );
	if( BackgroundSave )
	{
		FTaskGraphInterface::Get().WaitUntilTaskCompletes( BackgroundSave, ENamedThreads::GameThread );
		BackgroundSave = nullptr;
	}
}

void UKRSaveSession::SaveToDiskWithCompressionInBackground( const TWeakObjectPtr<UKRSaveSession>& session, const FString& savePath, const TArray64<uint8>& body,
	FSaveHeader& header, bool isAutosave, bool createBackup, ESaveOrigin origin, double worldTime )
{
	if( FKRSavePlatform::IsSaveReadOnly( savePath ) )
	{
		UE_LOG( LogSave, Warning, TEXT( "Failed to save game, file %s was read only" ), *savePath );
		CompleteBackgroundSave( session, false, FText::Format( GetWarning( TEXT( "FileReadOnly" ) ), FText::FromString( savePath ) ), origin );
		return;
	}
	const double StartTime = FPlatformTime::Seconds();
	TArray64<uint8> Compressed;
	CompressSaveBody( body, Compressed );
	const double CompressedTime = FPlatformTime::Seconds();

	// Taken over the compressed bytes, and before the header is serialized, so that the header can
	// carry it.
	header.SaveDataHash = HashSaveBody( Compressed.GetData(), Compressed.Num() );
	TArray64<uint8> File;
	FMemoryWriter64 Writer( File );
	Writer.SetCustomVersion( FSaveCustomVersion::GUID, FSaveCustomVersion::LatestVersion, TEXT( "SaveVersion" ) );
	Writer.ArIsSaveGame = true;
	SerializeHeader( Writer, header );
	// The compressed body follows right behind the header. The writer must not be used after this,
	// since its position is still where the body begins.
	File.Append( Compressed );
	Compressed.Empty();

	const double WriteTime = FPlatformTime::Seconds();
	FString Reason;
	if( !FKRSavePlatform::WriteSaveGame( File, savePath, isAutosave, createBackup, &Reason ) )
	{
		const FText Error = GetWarning( TEXT( "CantWriteFileToDisk" ) );
		const FString Details = FString::Printf( TEXT( "%s %s: %s." ), *Error.ToString(), *savePath, *Reason );
		CompleteBackgroundSave( session, false, Reason.IsEmpty() ? Error : FText::FromString( Details ), origin );
		return;
	}
	UE_LOG( LogGame, Log, TEXT( "Compression: %.03f seconds (background)" ), CompressedTime - StartTime );
	UE_LOG( LogGame, Log, TEXT( "Write To Disk: %.03f seconds (background)" ), FPlatformTime::Seconds() - WriteTime );
	UE_LOG( LogSave, Display, TEXT( "The world is saved in %s" ), *savePath );
	// Counted before the report is posted, because SaveAndWait compares the count as soon as the
	// task is over.
	++NumSavesWritten;
	CompleteBackgroundSave( session, true, FText(), origin, worldTime );
}

void UKRSaveSession::CompleteBackgroundSave(
	const TWeakObjectPtr<UKRSaveSession>& session, bool success, const FText& error, ESaveOrigin origin, double worldTime )
{
	// The lambda copies its arguments, because the worker's own may be gone when it runs. The
	// session is looked up on the game thread, so it cannot be destroyed there between the test
	// and the call.
	AsyncTask( ENamedThreads::GameThread,
		[ session, success, error, origin, worldTime ]()
		{
			if( UKRSaveSession* const Session = session.Get() )
			{
				Session->CompleteBackgroundSaveOnGameThread( success, error, origin, worldTime );
			}
		} );
}

void UKRSaveSession::CompleteBackgroundSaveOnGameThread( bool success, const FText& error, ESaveOrigin origin, double worldTime )
{
	check( IsInGameThread() );
	if( origin == ESaveOrigin::Request )
	{
		// Taken out first: nobody is answered twice, nor after he has gone. He may ask again only when this save is over.
		const FOnSaveWorldComplete OnComplete = MoveTemp( mSaveCompleteDelegate );
		mSaveCompleteDelegate.Unbind();
		OnComplete.ExecuteIfBound( success, error, std::exchange( mSaveCompleteUserData, nullptr ) );
		mIsAutosaving = false;
		mPendingSaveName.Empty();
		mIsSaving = false;
	}
	if( success )
	{
		// The time when the world was copied, not when the file was done: if copied at 600 s and
		// written by 604 s, play since 600 s counts as unsaved. A failure keeps the older time.
		mLastSaveTime = worldTime;
		UKRSaveSystem::OnSaveCollectionChanged.Broadcast();
	}
}
