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
class ULevel;

DECLARE_DELEGATE_OneParam( FOnLevelPlacedActorDestroyed, AActor* );
DECLARE_DELEGATE_ThreeParams( FOnSaveWorldComplete, bool /*success*/, const FText& /*error*/, void* /*userData*/ );

/**
 * Saves and restores one running world. The game mode owns it.
 *
 * It follows the levels: it knows which actors were destroyed, gives a level that arrives its saved state, and keeps the state of
 * one that leaves. Game thread only; a finished save is compressed and written in the background.
 */
UCLASS( config=Engine )
class TESSELLARIS_API UKRSaveSession : public UObject
{
	GENERATED_BODY()

public:
	/** That of the world's game mode; null on a client. */
	static UKRSaveSession* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Save", meta=(WorldContext="worldContext") )
	static UKRSaveSession* Get( const UObject* worldContext );

	void Init( bool shouldLoadSave, AKRGameMode* gameMode );
	/** When the world ends: it is followed no longer. */
	void Cleanup();
	/** Forgets the saved state of all levels. */
	void CleanupPerLevelData();
	void BeginDestroy() override;
	FString GetFullMapName() const;

	/** Tells the worlds of different sessions apart. */
	const FString& GetSaveGameIdentifier() const { return mSaveHeader.SaveIdentifier; }
	int32 GetNumRotatingAutosaves() const { return mNumRotatingAutosaves; }

	/** After the destruction of an actor that came with its level was noted. */
	FOnLevelPlacedActorDestroyed mOnLevelPlacedActorDestroyedDelegate;

	// --- Saving ---

	/** Saves at the end of the frame. Refused while another save is under way; the delegate hears of the outcome in any case. */
	void SaveGame( const FString& saveName, FOnSaveWorldComplete onComplete, void* userData );
	/** Saves now, without an answer. */
	void SaveWorldImplementation( const FString& saveName );
	/** Saves into the folder of the bundled saves. */
	void BundledSaveWorldImplementation( const FString& saveName );
	/** Until the file that is being written, by whichever session, is whole. */
	static void WaitForBackgroundSave();
	/**
	 * For saves that nobody gave a name: the wanted one, made fit for a file. Where a save of another session has it, a number is
	 * added, so that nothing of somebody else is ever written over unasked.
	 */
	FString MakeOwnSaveName( const FString& wantedName ) const;
	/** Whether some server of this machine plays the session whose saves have the identifier. */
	static bool IsPlayed( const FString& saveIdentifier );

	// --- Loading ---

	/**
	 * Before the world's actors are initialised.
	 *
	 * @return whether the world is that of the save now. A save that cannot be read changes nothing, and is never written over.
	 */
	bool LoadGame( const FString& saveName );
	/** When all actors are initialised: tells those of an old save that they are restored. */
	void RoutePostLoadGame();
	/** Reads only the header of a file. */
	static bool PeekAtFileHeader( const FString& filePath, FSaveHeader& out_header );

	// --- Autosave ---

	void SetupAutosave();
	UFUNCTION()
	void Autosave();
	/** Waits for the next time at which the players are warned. */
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

	/** Never null; the session keeps it. Without a living level the record of what lies outside of all. */
	FPerLevelSaveData* GetLevelSaveData( ULevel* level );
	FPerLevelSaveData* GetLevelSaveData( const FString& levelName, bool isSavedWithPersistent );

	/** The name of the level's record: that of its cell, or its full name in a world without cells. */
	FString GetLevelKey( const ULevel* level ) const;
	/** Whether the level is always there, so that its objects are saved with the persistent one. */
	bool IsSavedWithPersistent( const ULevel* level ) const;

	/** The actors of the level that want to be saved. */
	void GenerateRootSet( ULevel* level, TArray<UObject*>& out_roots );
	/** The roots and all that they lead to within the level; without one, within the levels that are always there. */
	static void CollectObjects( UWorld* world, ULevel* level, const TArray<UObject*>& roots, TArray<UObject*>& out_objects );

	// --- Destroyed actors that no level has had since ---

	void DumpUnresolvedDestroyedActors() const;
	void PurgeUnresolvedDestroyedActors();

	// --- The form of a save ---

	/** Reads or writes a header: the only way in. @return false when it cannot be read, or belongs to a save that is too old. */
	static bool SerializeHeader( FArchive& ar, FSaveHeader& header );

	/**
	 * Reads a table of contents through its proxy: a count, then the objects. Ends at the first mistake; what the table names and
	 * the world lacks is null.
	 */
	static bool SerializeTableOfContents( FArchive& tocProxy, TArray<UObject*>& out_objects );
	/** Reads or writes the data of objects that are already there. Another number of objects is a mistake. */
	static void SerializeObjectArrayInPlace( FArchive& ar, TArray<UObject*>& objects );

	/** The same object in a world that has been divided into cells since. */
	static FObjectReferenceDisc FixupObjectReferenceForPartitionedWorld( const FObjectReferenceDisc& reference, const AKRWorldSettings* worldSettings );

	/** The versions in which the objects of the present load were written. */
	static TMap<UObject*, int32> mObjectToSerailizedVersion;
	/** How many game modes and game states of the present load were compared with those of the world. */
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
	friend class FWPSaveDataMigrationContext;
	friend class FKRSaveSystemBackgroundSaveGameAsyncTask;
	struct FLoadedState;

	// --- Saving ---

	/** Saves that were asked for end with an answer. */
	enum class ESaveOrigin
	{
		Request,
		Direct
	};

	void SaveWorldEndOfFrame( UWorld* world, ELevelTick tickType, float deltaSeconds );
	/** A request that the world's last frame has left is still carried out. */
	void OnWorldBeginTearDown( UWorld* world );
	void SaveWorld( const FString& saveName, ESaveOrigin origin );
	FSaveHeader MakeHeader() const;
	/** From now on the saves of this session are told apart from those of all others. */
	void ClaimSaveIdentifier();
	void WriteBody( TArray64<uint8>& out_body );
	/** Takes the level's state into its record. A level that leaves has to get it back: it is then marked as not applied. */
	void SaveLevelState( ULevel* level, bool hasUnappliedState );
	/** The same for all that is always there. */
	void SavePersistentAndRuntimeState();
	void StartBackgroundSave( const FString& savePath, TArray64<uint8>&& body, const FSaveHeader& header, ESaveOrigin origin );
	static void SaveToDiskWithCompressionInBackground( const TWeakObjectPtr<UKRSaveSession>& session, const FString& savePath, const TArray64<uint8>& body,
		FSaveHeader& header, bool isAutosave, bool createBackup, ESaveOrigin origin );
	static void CompleteBackgroundSave( const TWeakObjectPtr<UKRSaveSession>& session, bool success, const FText& error, ESaveOrigin origin );
	void CompleteBackgroundSaveOnGameThread( bool success, const FText& error, ESaveOrigin origin );

	// --- Loading ---

	bool ReadRawSaveGameData( const FString& saveName, TArray64<uint8>& out_data ) const;
	bool LoadDeprecatedFileFromDisk( const FString& saveName );
	bool LoadCompressedFileFromDisk( const FString& saveName );
	bool SerializeLoadedObjects( FArchive& ar, const FSaveHeader& header );
	bool SerializeLoadedObjectsLegacy( FArchive& ar, const FSaveHeader& header );
	void UseLoadedState( FLoadedState& state, const FSaveHeader& header );
	void DeserializePersistentAndRuntimeState();
	void DeserializeStreamingLevelState( ULevel* level );
	/** Finds or makes the objects of a record and gives them their values. */
	void RestoreObjects( const FSavedObjects& saved, TArray<UObject*>& out_objects ) const;
	void PostLoadObjects( const TArray<UObject*>& objects ) const;

	// --- Destroyed actors ---

	void LoadDestroyActors( ULevel* level );
	int32 TryResolveLegacyDestroyedActors( ULevel* level );
	void LoadLegacyDestroyedActors();

	// --- Autosave ---

	void OnAutosaveNotificationDue();

	// --- Saved state ---

	/** By GetLevelKey, without regard to case. Written in this order. */
	TMap<FString, TUniquePtr<FPerLevelSaveData>> mPerLevelDataMap;
	FPerLevelSaveData mRuntimeLevelSaveData;
	FPersistentAndRuntimeSaveData mPersistentAndRuntimeData;
	/** No actor was found for them yet: they are saved again and again. */
	TArray<FObjectReferenceDisc> mUnresolvedDestroyedActors;
	/** That of the save that was loaded, with the date of the newest save since. */
	FSaveHeader mSaveHeader;
	/** Held while the world is played. */
	TOptional<FSystemWideCriticalSection> mSaveIdentifierLock;
	/** Levels that have got their saved state. A level keeps the mark as long as it lives. */
	TSet<TWeakObjectPtr<ULevel>> mUpToDateLevels;
	/** What is always there is being restored: levels that come now wait for it. */
	bool mIsRestoring = false;
	/** The save that could not be loaded: it may yet be repaired. */
	FString mUnreadableSaveName;

	/** Of an old save: they wait for RoutePostLoadGame. */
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
	/** The world is no longer whole: a save would write over a good one. */
	bool mIsWorldEnding = false;

	// --- Autosave ---

	FTimerHandle mAutosaveTimerHandle;
	FTimerHandle mAutosaveNotificationTimerHandle;
	/** Seconds before the autosave that the next warning tells of. */
	float mNextAutosaveNotificationTime = 0.f;

	/** Seconds; 0 or less for never. */
	UPROPERTY( Transient )
	float mAutosaveInterval = 0.f;

	UPROPERTY( Transient )
	bool mAutosaveEnabled = true;

	UPROPERTY( config )
	int32 mNumRotatingAutosaves = 3;
};

/** Whether the level only holds stand-ins for what is far away: it is never saved. */
TESSELLARIS_API bool IsLODLevel( const ULevel* level );
