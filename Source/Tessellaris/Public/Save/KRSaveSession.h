#pragma once

#include "CoreMinimal.h"
#include "Engine/EngineBaseTypes.h"
#include "Engine/TimerHandle.h"
#include "HAL/PlatformCriticalSection.h"
#include "Save/KRSaveHeader.h"
#include "Save/KRSaveRecords.h"
#include "UObject/Object.h"
#include "KRSaveSession.generated.h"

class AKRGameMode;
class AKRWorldSettings;
class APlayerController;
class FCapturedObjects;
class FKRLoadScope;
class ULevel;
struct FSaveBodyPieces;

DECLARE_DELEGATE_OneParam( FOnLevelPlacedActorDestroyed, AActor* );
DECLARE_DELEGATE_ThreeParams( FOnSaveWorldComplete, bool /*success*/, const FText& /*error*/, void* /*userData*/ );

/**
 * Saves and restores one running world. The game mode owns it.
 * 
 * It tracks level streaming: it records which placed actors were destroyed, restores the state of a level that streams in, and keeps the state of one
 * that streams out. Game thread only; a serialized save is compressed and written in the background.
 */
UCLASS( config=Engine )
class TESSELLARIS_API UKRSaveSession : public UObject
{
	GENERATED_BODY()

public:
	UKRSaveSession();

	/** Returns the save session of the world's game mode; null on a client. */
	static UKRSaveSession* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Save", meta=(WorldContext="worldContext") )
	static UKRSaveSession* Get( const UObject* worldContext );

	void Init( bool shouldLoadSave, AKRGameMode* gameMode );
	/** Stops tracking the world. Called when the world ends. */
	void Cleanup();
	/** Forgets the saved state of all levels. */
	void CleanupPerLevelData();
	void BeginDestroy() override;
	FString GetFullMapName() const;

	/** Returns the identifier that distinguishes this session's world from those of other sessions. */
	const FString& GetSaveGameIdentifier() const { return mSaveHeader.SaveIdentifier; }
	int32 GetNumRotatingAutosaves() const { return mNumRotatingAutosaves; }

	/** Fires after the destruction of a level-placed actor has been recorded. */
	FOnLevelPlacedActorDestroyed mOnLevelPlacedActorDestroyedDelegate;

	// --- Saving, in KRSaveSession_Save.cpp ---

	/** Saves at the end of the frame. Fails while another save is in progress. onComplete is called with the result in either case. */
	void SaveGame( const FString& saveName, FOnSaveWorldComplete onComplete, void* userData );
	/** Returns whether a save that SaveGame has started is still in progress. */
	bool IsSaving() const { return mIsSaving; }
	/** Saves immediately, without reporting the result. */
	void SaveWorldImplementation( const FString& saveName );
	/** Carries out what players have asked for and what still waits for its turn. The last save of a world would lack it. */
	void FinishRequestsOfPlayers();
	/** Saves a world that is about to end: immediately, with all that players have asked for. Waits for the file and returns whether it was written. */
	bool SaveAndWait( const FString& saveName );
	/** Returns the name of the save that SaveGame has been asked for and that is not complete; empty if there is none. */
	const FString& GetPendingSaveName() const { return mPendingSaveName; }
	/** Carries out at once what SaveGame has been asked for in this frame, and waits until its file is complete or has failed. */
	void FinishPendingSave();
	/**
	 * Returns whether a command may end this world although it could not be saved. The first time, tells whoever has typed the command and returns false.
	 * Returns true when the same person types it again within a few minutes and no save has succeeded in between.
	 *
	 * @param command what to type again; empty for a request that nobody has typed, which is never allowed
	 */
	bool MayLeaveUnsaved( const FString& command );
	/** Tells MayLeaveUnsaved which administrator has typed the command that runs next; null for the operator, who types at the server. */
	void SetAdministrator( const APlayerController* administrator ) { mAdministrator = administrator; }
	/** Returns the seconds of play since the world was opened or last saved. */
	double GetUnsavedSeconds() const;
	/** Saves into the folder of the bundled saves. */
	void BundledSaveWorldImplementation( const FString& saveName );
	/** Blocks until the save file that any session is writing in the background is complete. */
	static void WaitForBackgroundSave();
	/**
	 * Turns wantedName into a valid file name, for saves that the user did not name. If a save that must be kept or one of another session has that name,
	 * appends a number, so that it is never overwritten unasked.
	 */
	FString MakeOwnSaveName( const FString& wantedName ) const;
	/** Returns whether any server process on this machine is playing the session with this save identifier. */
	static bool IsPlayed( const FString& saveIdentifier );
	/** Returns whether this world goes on as a session of its own, because another server plays the session of the loaded save. */
	bool IsCopyOfPlayedSession() const { return mIsCopyOfPlayedSession; }

	// --- Loading, in KRSaveSession_Load.cpp and KRSaveSession_Restore.cpp ---

	/**
	 * Loads a save into the world. Call it before the world's actors are initialised.
	 * 
	 * @return whether the save was loaded. A save that cannot be read changes nothing.
	 */
	bool LoadGame( const FString& saveName );
	/** Calls PostLoadGame on the objects of a legacy save. Call it when all actors are initialised. */
	void RoutePostLoadGame();
	/** Returns whether the header and the compressed body of a file can be read. The world decides whether it can use them. */
	static bool CanReadFile( const FString& filePath );
	/** Reads only the header of a file. */
	static bool PeekAtFileHeader( const FString& filePath, FSaveHeader& out_header );

	// --- Autosave, in KRSaveSession_Autosave.cpp ---

	void SetupAutosave();
	UFUNCTION()
	void Autosave();
	/** Sets the timer for the next warning to the players about the coming autosave. */
	void CheckAutoSaveNotificationTimer();
	void SetAutosaveInterval( int32 newInterval );
	UFUNCTION()
	void OnAutosaveIntervalUpdated( FString cvar );
	UFUNCTION( BlueprintCallable, Category = "Save" )
	void SetAutoSaveEnabled( bool enabled );
	FString GenerateAutosaveName( int32& out_id, const FString& sessionName ) const;

	// --- Levels and their actors ---

	UFUNCTION()
	void OnLevelAddedToWorld( ULevel* level, UWorld* world );
	UFUNCTION()
	void OnLevelRemovedFromWorld( ULevel* level, UWorld* world );
	UFUNCTION()
	void OnLevelPlacedActorDestroyed( AActor* destroyedActor );
	UFUNCTION()
	void PrepareLevelActors( ULevel* level, bool unused );
	UFUNCTION()
	TArray<AActor*> GatherSaveActors( ULevel* level );

	/** Returns the level's record, creating it if necessary; the session owns it. For an invalid level, returns the record of the runtime objects. */
	FPerLevelSaveData* GetLevelSaveData( ULevel* level );
	FPerLevelSaveData* GetLevelSaveData( const FString& levelName, bool isSavedWithPersistent );

	/** Returns the key of the level's record: the name of its cell, or its full name in a world without cells. */
	FString GetLevelKey( const ULevel* level ) const;
	/** Returns whether the level is always loaded, so that its objects are saved with the persistent level. */
	bool IsSavedWithPersistent( const ULevel* level ) const;

	/** Collects the actors of the level that want to be saved. */
	void GenerateRootSet( ULevel* level, TArray<UObject*>& out_roots );
	/** Collects the roots and the saved objects reachable from them within the level or, for a null level, within the always loaded levels. */
	static void CollectObjects( UWorld* world, ULevel* level, const TArray<UObject*>& roots, TArray<UObject*>& out_objects );

	// --- Destroyed actors that have not been found in any level yet, in KRSaveSession_Restore.cpp ---

	void DumpUnresolvedDestroyedActors() const;
	void PurgeUnresolvedDestroyedActors();

	// --- The save format, in KRSaveSession_Objects.cpp ---

	/** Reads or writes a header; all code must go through it. Returns false if the header cannot be read or the save is too old. */
	static bool SerializeHeader( FArchive& ar, FSaveHeader& header );

	/**
	 * Reads a table of contents through its proxy: a count, then the objects. Stops at the first error. Entries that cannot be restored in this world
	 * are null.
	 */
	static bool SerializeTableOfContents( FArchive& tocProxy, TArray<UObject*>& out_objects );
	/** Reads or writes the data of objects that already exist. It is an error if the archive holds a different number of objects. */
	static void SerializeObjectArrayInPlace( FArchive& ar, TArray<UObject*>& objects );

	/** Converts a reference from before the world was partitioned into a reference to the same object in its cell. */
	static FObjectReferenceDisc FixupObjectReferenceForPartitionedWorld( const FObjectReferenceDisc& reference, const AKRWorldSettings* worldSettings );

	/** The save version in which each object of the current load was written. */
	static TMap<UObject*, int32> mObjectToSerailizedVersion;
	/** How many saved game modes and game states the current load has tried to match with those of the world. */
	static int32 mRedirectedSingletonCount;

	// --- For scripts ---

	UFUNCTION( BlueprintPure, Category = "Save" )
	static int32 GetVersion( FSaveHeader header ) { return header.SaveVersion; }
	UFUNCTION( BlueprintPure, Category = "Save" )
	static int32 GetBuildVersion( FSaveHeader header ) { return header.BuildVersion; }
	UFUNCTION( BlueprintPure, Category = "Save" )
	static FString GetName( FSaveHeader header ) { return header.SaveName; }
	UFUNCTION( BlueprintPure, Category = "Save" )
	static FString GetMapName( FSaveHeader header ) { return header.MapName; }
	UFUNCTION( BlueprintPure, Category = "Save" )
	static FString GetMapOptions( FSaveHeader header ) { return header.MapOptions; }
	UFUNCTION( BlueprintPure, Category = "Save" )
	static FString GetSessionName( FSaveHeader header ) { return header.SessionName; }
	UFUNCTION( BlueprintPure, Category = "Save" )
	static FString GetSessionID( FSaveHeader header ) { return header.SessionName; }
	UFUNCTION( BlueprintPure, Category = "Save" )
	static int32 GetPlayDurationSeconds( FSaveHeader header ) { return header.PlayDurationSeconds; }
	UFUNCTION( BlueprintPure, Category = "Save" )
	static FDateTime GetSaveDateTime( FSaveHeader header ) { return header.SaveDateTime; }
	UFUNCTION( BlueprintPure, Category = "Save" )
	static bool GetIsModded( FSaveHeader header ) { return header.IsModdedSave; }
	UFUNCTION( BlueprintPure, Category = "Save" )
	static bool GetIsCreativeModeEnabled( FSaveHeader header ) { return header.IsCreativeModeEnabled; }
	UFUNCTION( BlueprintPure, Category = "Save" )
	static FString GetLoadedHeaderMetadata( FSaveHeader header ) { return header.ModMetadata; }
	UFUNCTION( BlueprintPure, Category = "Save" )
	static FString GetSaveSessionName( FSessionSaveStruct session ) { return session.SessionName; }
	UFUNCTION( BlueprintPure, Category = "Save" )
	static FString GetSaveSessionID( FSessionSaveStruct session ) { return session.SessionName; }
	UFUNCTION( BlueprintPure, Category = "Save" )
	FString GetModMetadata() const { return mModMetadata; }
	UFUNCTION( BlueprintCallable, Category = "Save" )
	void SetModMetadata( FString metadata ) { mModMetadata = metadata; }

private:
	friend class FKRSaveSystemBackgroundSaveGameAsyncTask;

	// --- Saving, in KRSaveSession_Capture.cpp and KRSaveSession_Save.cpp ---

	/** What started a save. A save that was requested reports its result to the caller. */
	enum class ESaveOrigin
	{
		Request,
		Direct
	};

	void SaveWorldEndOfFrame( UWorld* world, ELevelTick tickType, float deltaSeconds );
	/** Carries out a save request that is still pending from the world's last frame. */
	void OnWorldBeginTearDown( UWorld* world );
	void SaveWorld( const FString& saveName, ESaveOrigin origin );
	/** Returns why no save of this name may be written, and what a player can do about it. Empty if it may be written. */
	FText GetReasonToRefuseName( const FString& saveName ) const;
	/** Returns whether a save of this name exists that belongs to a session which another server plays. */
	bool IsSaveOfOtherServer( const FString& saveName ) const;
	FSaveHeader MakeHeader() const;
	/** Claims the save identifier, which distinguishes this session's saves from those of all other sessions. */
	void ClaimSaveIdentifier();
	/** Captures the objects of the level. @param canWait whether their blobs may be written later, from copies. */
	void CaptureLevel( ULevel* level, bool canWait, FCapturedObjects& out_captured );
	/** Serializes the state of a level that streams out into its record, from which it gets that state back later. */
	void SaveLevelState( ULevel* level );
	/** Captures the streamed levels into the body, and adds the records of those that are not in the world. */
	void SaveStreamedLevels( FSaveBodyPieces& out_body );
	/** Captures the persistent level, the always loaded levels and the spawned actors into the body. The background task writes their blobs. */
	void SavePersistentAndRuntimeState( FSaveBodyPieces& out_body );
	/** Provides memory in the background, so that the first save after a load of these objects stops the game no longer than those after it. */
	void ReserveNextSave( FSavedObjects&& saved );
	void StartBackgroundSave( const FString& savePath, const FSaveHeader& header, ESaveOrigin origin );
	static void SaveToDiskWithCompressionInBackground( const TWeakObjectPtr<UKRSaveSession>& session, const FString& savePath, const TArray64<uint8>& body,
		FSaveHeader& header, bool isAutosave, bool createBackup, ESaveOrigin origin, double worldTime );
	/** @param worldTime the world's time when it was copied for this save. It only matters if the save has succeeded. */
	static void CompleteBackgroundSave(
		const TWeakObjectPtr<UKRSaveSession>& session, bool success, const FText& error, ESaveOrigin origin, double worldTime = 0.0 );
	void CompleteBackgroundSaveOnGameThread( bool success, const FText& error, ESaveOrigin origin, double worldTime = 0.0 );

	// --- Loading, in KRSaveSession_Load.cpp and KRSaveSession_Restore.cpp ---

	bool ReadRawSaveGameData( const FString& saveName, TArray64<uint8>& out_data ) const;
	bool LoadDeprecatedFileFromDisk( const FString& saveName );
	bool LoadCompressedFileFromDisk( const FString& saveName );
	bool SerializeLoadedObjects( FArchive& ar, const FSaveHeader& header );
	/** Restores the objects of a legacy save. Leaves in the records only the destroyed actors that it has not found. */
	void SerializeLoadedObjectsLegacy( FLoadedSaveRecords& records );
	void UseLoadedRecords( FLoadedSaveRecords& records );
	/** Gives each level that was always loaded when the save was written, and is streamed now, a record with its part of the persistent record. */
	void SplitOffStreamedLevels();
	/** Hands the lists of destroyed actors that were saved with the persistent level to the records of their levels. */
	void DistributeDestroyedActors();
	void DeserializePersistentAndRuntimeState();
	void DeserializeStreamingLevelState( ULevel* level );
	/** Finds or creates the objects of a record and restores their properties. */
	void RestoreObjects( const FSavedObjects& saved, TArray<UObject*>& out_objects ) const;
	void PostLoadObjects( const TArray<UObject*>& objects ) const;

	// --- Destroyed actors, in KRSaveSession_Restore.cpp ---

	void LoadDestroyActors( ULevel* level );
	int32 TryResolveLegacyDestroyedActors( ULevel* level );
	void LoadLegacyDestroyedActors();

	// --- Autosave, in KRSaveSession_Autosave.cpp ---

	void OnAutosaveNotificationDue();

	// --- Saved state ---

	/** The record of each level, keyed case-insensitively by GetLevelKey. Records are written in the order of this map. */
	TMap<FString, TUniquePtr<FPerLevelSaveData>> mPerLevelDataMap;
	FPerLevelSaveData mRuntimeLevelSaveData;
	FPersistentAndRuntimeSaveData mPersistentAndRuntimeData;

	/** Belongs to the background task while a save is written. Afterwards the next save reuses its memory. */
	TSharedRef<FSaveBodyPieces, ESPMode::ThreadSafe> mBody;
	/** Destroyed actors that no level has matched yet. They are carried over into every new save. */
	TArray<FObjectReferenceDisc> mUnresolvedDestroyedActors;
	/** The header of the loaded save, with the date of the newest save written since. */
	FSaveHeader mSaveHeader;
	/** A system-wide lock on the save identifier, held while the world is played. */
	TOptional<FSystemWideCriticalSection> mSaveIdentifierLock;
	bool mIsCopyOfPlayedSession = false;
	/** The levels whose saved state has been applied. A level stays in the set as long as it exists. */
	TSet<TWeakObjectPtr<ULevel>> mUpToDateLevels;
	/** True while the persistent state is being restored; levels that stream in meanwhile wait for it. */
	bool mIsRestoring = false;
	/** The file that this world was loaded from; empty in a new session. */
	FString mLoadedSavePath;
	/** The world's time when it was copied for its last successful save, in seconds. */
	double mLastSaveTime = 0.0;
	/** The administrator whose command is running; null for the operator. */
	TWeakObjectPtr<const APlayerController> mAdministrator;
	/** The world's time when MayLeaveUnsaved last refused a command, by the administrator who had typed it, in seconds. */
	TMap<TPair<TWeakObjectPtr<const APlayerController>, FString>, double> mRefusalTimes;

	/** The objects of a legacy save that wait for RoutePostLoadGame. */
	UPROPERTY( Transient )
	TArray<TObjectPtr<UObject>> mLegacyLoadedObjects;
	TArray<FObjectReferenceDisc> mLegacyDestroyedActors;

	FString mModMetadata;

	// --- The save under way ---

	FString mPendingSaveName;
	FDelegateHandle mPendingSaveWorldHandle;
	FOnSaveWorldComplete mSaveCompleteDelegate;
	void* mSaveCompleteUserData = nullptr;
	bool mIsSaving = false;
	bool mIsAutosaving = false;
	/** True once the world is being torn down, when saving would overwrite a good save with an incomplete one. */
	bool mIsWorldEnding = false;

	// --- Autosave ---

	FTimerHandle mAutosaveTimerHandle;
	FTimerHandle mAutosaveNotificationTimerHandle;
	/** How many seconds before the autosave the next warning is given. */
	float mNextAutosaveNotificationTime = 0.f;

	/** The seconds between autosaves; 0 or less turns them off. */
	UPROPERTY( Transient )
	float mAutosaveInterval = 0.f;

	UPROPERTY( Transient )
	bool mAutosaveEnabled = true;

	UPROPERTY( config )
	int32 mNumRotatingAutosaves = 3;
};

/** Returns whether the level only holds low-detail proxies of distant objects. Such a level is never saved. */
TESSELLARIS_API bool IsLODLevel( const ULevel* level );
