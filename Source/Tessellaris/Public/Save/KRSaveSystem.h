#pragma once

#include "CoreMinimal.h"
#include "Save/KRSaveHeader.h"
#include "Save/KRSaveManagerInterface.h"
#include "Save/KRSavePlatform.h"
#include "UObject/Object.h"
#include "KRSaveSystem.generated.h"

/** Maps the old name of a renamed level, as older saves use it, to its new name. */
USTRUCT()
struct TESSELLARIS_API FMapRedirector
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Save" )
	FString OldMapName;

	UPROPERTY( EditAnywhere, Category = "Save" )
	FString NewMapName;
};

/** Whether a save of a given name exists, and whether it belongs to the current session. */
UENUM( BlueprintType )
enum class ESaveExists : uint8
{
	SE_DoesntExist,
	SE_ExistsInSameSession,
	SE_ExistsInOtherSession,
};

/** Whether this build can play a save. */
UENUM( BlueprintType )
enum class ESaveState : uint8
{
	SS_Unsupported,
	SS_Volatile, // So old that some data may be lost.
	SS_Supported,
	SS_Newer, // written by a newer build
};

/** Whether a modded save is compatible with the active mods. */
UENUM( BlueprintType )
enum class ESaveModCheckResult : uint8
{
	MCR_Unknown,
	MCR_Supported,
	MCR_Volatile,
	MCR_Incompatible,
};

UENUM( BlueprintType )
enum class ESaveSortMode : uint8
{
	SSM_Name,
	SSM_Time,
};

UENUM( BlueprintType )
enum class ESaveSortDirection : uint8
{
	SSD_Ascending,
	SSD_Descending,
};

DECLARE_DELEGATE_ThreeParams( FOnEnumerateSessionsComplete, bool /*success*/, const TArray<FSessionSaveStruct>& /*sessions*/, int32 /*currentSession*/ );
DECLARE_DELEGATE_TwoParams( FOnDeleteSaveGameComplete, bool /*success*/, void* /*userData*/ );
DECLARE_DELEGATE_RetVal_TwoParams( ESaveModCheckResult, FCheckModdedSaveCompatibility, const FSaveHeader&, FText& /*out_message*/ );

/** Manages the save files: finds, sorts, backs up and deletes them, and validates their names. */
UCLASS( config=Engine )
class TESSELLARIS_API UKRSaveSystem : public UObject, public IKRSaveManagerInterface
{
	GENERATED_BODY()

public:
	/** Returns the save system of the world's game instance, or null. */
	static UKRSaveSystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Save", meta=(WorldContext="worldContext") )
	static UKRSaveSystem* Get( const UObject* worldContext );

	/** Initialises the save system. Called once, right after it is created. */
	virtual void Init();
	void BeginDestroy() override;
	UWorld* GetWorld() const override;

	/** Broadcast on the game thread after a save was written or saves were deleted. */
	static FSimpleMulticastDelegate OnSaveCollectionChanged;

	// --- The save manager for the saves on the local disk, in KRSaveSystem_Manager.cpp ---

	void EnumerateSessions( const FOnSaveManagerEnumerateSessionsComplete& completeDelegate ) override;
	bool IsEnumeratingLocalSaves() const override { return true; }
	void DeleteSaveSession( const FSessionSaveStruct& session, FOnSaveMgrInterfaceDeleteSaveGameComplete completeDelegate ) override;
	void DeleteSaveFile( const FSaveHeader& saveGame, FOnSaveMgrInterfaceDeleteSaveGameComplete completeDelegate ) override;
	USessionMigrationSequence* CreateNewGame( const FString& sessionName, const FSoftObjectPath& mapAssetName,
		const FCreateNewGameParameters& createNewGameParameters, APlayerController* player ) override;
	USessionMigrationSequence* LoadSaveFile(
		const FSaveHeader& saveGame, const FLoadSaveFileParameters& loadSaveFileParameters, APlayerController* player ) override;
	bool SupportsOnlineSettings() const override;
	void SaveGame( const FString& saveName, FOnSaveMgrInterfaceSaveGameComplete completeDelegate ) override;
	bool IsSaveManagerAvailable() const override { return true; }

	/** Creates a session and starts the travel to its map. Returns the started sequence, or null. Only a dedicated server needs no player. */
	USessionMigrationSequence* CreateSessionAndTravelToMap(
		const FString& sessionName, const FSoftObjectPath& mapAssetName, const FCreateNewGameParameters& parameters, APlayerController* player ) const;

	/** Returns the URL options that load the save. Options that are never saved are left out, even if the file names them. */
	static TMap<FString, FString> MakeTravelOptions( const FSaveHeader& save );

	// --- Session names, which are case-insensitive ---

	/** Generates a session name that has not been used yet. */
	FString GenerateNewSessionName( const UWorld* world );
	void AddSessionNameToUsed( const FString& sessionName );
	UFUNCTION( BlueprintPure, Category = "Save" )
	bool IsSessionNameUsed( const FString& sessionName ) const;
	/** Lists the saves in the background to learn the used session names and the latest save version. */
	void GatherUsedSaveIdsAsync();
	/** Returns the highest version among all saves; 0 while it is not known. */
	UFUNCTION( BlueprintPure, Category = "Save" )
	int32 GetLatestSaveGameVersion() const { return mLatestSaveGameVersion; }

	// --- Listing saves, in KRSaveSystem_Saves.cpp. A request made while a listing is in progress shares its result ---

	void NativeEnumerateSaveGamesAsync() const;
	/** Returns the event that reports the next listing. Each listener is called once and then forgotten. */
	FOnFindSaveGamesComplete& OnEnumerateSaveGamesComplete() const { return *mOnEnumerateSaveGamesComplete; }
	TArray<FSaveHeader> NativeEnumerateSaveGamesSync() const;
	/** Lists the saves grouped by session, newest first, with the index of the session being played, or -1 if there is none. */
	void NativeEnumerateSessionsAsync( FOnEnumerateSessionsComplete onComplete );

	/** Groups the saves by session, adding to the sessions already in out_sessions. */
	UFUNCTION( BlueprintCallable, Category = "Save" )
	static void GroupSavesPerSession( const TArray<FSaveHeader>& saves, TArray<FSessionSaveStruct>& out_sessions );
	/** Sorts saves by date or by name. Descending means newest first, or from Z to A. */
	UFUNCTION( BlueprintCallable, Category = "Save" )
	static void SortSaves( UPARAM( ref ) TArray<FSaveHeader>& saves, ESaveSortMode sortMode, ESaveSortDirection sortDirection );
	/** Sorts the saves of each session, then the sessions by their first saves. No session may be empty. */
	UFUNCTION( BlueprintCallable, Category = "Save" )
	static void SortSessions( UPARAM( ref ) TArray<FSessionSaveStruct>& sessions, ESaveSortMode sortMode, ESaveSortDirection sortDirection );

	// --- Single saves, in KRSaveSystem_Saves.cpp ---

	/** Checks on disk whether a save of this name exists. */
	bool SaveGameExistsSync( const FString& saveName ) const;
	/** Reads the header of a save and returns whether the file exists. If the file is not a save, out_header is left unchanged. */
	bool LoadSaveGameHeaderSync( const FString& saveName, FSaveHeader& out_header ) const;
	/**
	 * Returns whether a save of this name exists and can be read, which takes as long as reading it. If not, out_error tells why, and which saves have a
	 * similar name. Marks a save that cannot be read as damaged.
	 */
	bool CanReadSave( const FString& saveName, FString& out_error ) const;
	static bool ParseSaveGameHeader( const FString& saveName, const TArray<uint8>& data, FSaveHeader& out_header );

	UFUNCTION( BlueprintPure, Category = "Save" )
	static ESaveState GetSaveState( const FSaveHeader& save );
	UFUNCTION( BlueprintCallable, Category = "Save" )
	static ESaveModCheckResult CheckModdedSaveCompatibility( const FSaveHeader& save, FText& out_message );
	/** Bound by the modding module to check whether a modded save fits the active mods. */
	static FCheckModdedSaveCompatibility CheckModdedSaveCompatibilityDelegate;

	UFUNCTION( BlueprintPure, Category = "Save" )
	static ESaveExists GetCachedSaveExists(
		const TArray<FSaveHeader>& cachedSaves, const FString& saveName, const FString& currentSessionName, FString& out_sessionName );
	UFUNCTION( BlueprintPure, Category = "Save" )
	static ESaveExists GetCachedSaveExistsInSessions( const TArray<FSessionSaveStruct>& sessions, const FString& saveName, int32 currentSessionIndex );

	/** Deletes the saves, stopping at the first that cannot be deleted. A name without a file is not a failure. */
	void DeleteSaveFiles( const TArray<FString>& saveNames, FOnDeleteSaveGameComplete onComplete, void* userData );

	// --- Folders, in KRSaveSystem_Folders.cpp. All folder paths end with a slash ---

	static FString GetSaveDirectoryPath();
	static FString GetBackupSaveDirectoryPath();
	/** Returns the folder of the saves that are bundled with the maps. */
	static FString GetBundledSaveDirectoryPath();
	/** Gives the folders that are searched for saves, in search order. */
	static void GetSourceSaveDirectoriesPaths( UWorld* world, TArray<FString>& out_paths );
	/** Returns the path to which a save of this name is written. */
	static FString CreateAbsolutePath( UWorld* world, const FString& saveName, bool useCommonFolder );
	/** Finds the path of an existing save. Returns false and leaves out_path unchanged if there is no save of this name. */
	static bool GetAbsolutePathForSaveGame( UWorld* world, const FString& saveName, FString& out_path );
	static bool SaveFileExistsInCommonSaveDirectory( UWorld* world, const FString& saveName );
	/** Moves a save from the common folder to the account's folder. */
	static bool MoveSaveFileFromCommonToEpicLocation( UWorld* world, const FString& saveName );

	/** Deletes all but the newest mMaxNumBackupSaves backups. */
	void BackupSaveCleanup() const;
	/** Copies the saves from an old folder into the current one, and keeps backups in a "_bak" folder beside the old one. */
	void MigrateSavesToNewLocation( UWorld* world, const FString& oldDirectory );

	int32 GetMaxNumBackupSaves() const { return mMaxNumBackupSaves; }

	// --- Names, in KRSaveSystem_Names.cpp ---

	/** Returns whether the name is allowed for a save. In particular, it must not lead out of the save folder. */
	UFUNCTION( BlueprintPure, Category = "Save" )
	static bool IsValidSaveName( FString saveName );
	static FString SanitizeSaveName( const FString& saveName );
	/** Returns the short name of a map, without the prefix that playing in the editor adds. */
	static FString SanitizeMapName( const FString& mapName );
	static FString RemoveStandalonePrefix( const FString& mapName );

	// These look up names that changed since a save was written. Each returns false and leaves its output unchanged if there is no new name.
	static bool FindNewMapName( const FString& oldMapName, FString& out_newMapName );
	/** Returns the short name of the map to load the save into: the one in its header, or its new name if there is no such map any more. */
	static FString GetPresentMapName( const FSaveHeader& save );
	static bool FindNewBlueprintWorldMapName( const FString& oldMapName, FString& out_newMapName );
	static bool FindNewClassName( const FString& oldClassName, FString& out_newClassName );
	static bool FindNewObjectName( const FString& oldObjectName, FString& out_newObjectName );

	/** Redirects a factory blueprint's level to the level that it is built in, while the blueprint is read. */
	static bool AddBlueprintMapRedirector( FString oldMapName, FString newMapName );
	static void RemoveBlueprintMapRedirector( FString oldMapName );

	/** If set, saves are read from and written to the folder of the bundled saves only. */
	static bool mIsUsingBundledSaves;

private:
	void GatherUsedSaveIdsCallback( bool success, const TArray<FSaveHeader>& saves );
	void NativeEnumerateSessionsCallback( bool success, const TArray<FSaveHeader>& saves, FOnEnumerateSessionsComplete onComplete );
	void OnSavesChanged();

	/** The session names found by the last listing of saves. */
	TSet<FString> mUsedSessionNames;
	/** The session names used by this process, which may have no save yet. */
	TSet<FString> mOwnSessionNames;
	int32 mLatestSaveGameVersion = 0;
	FDelegateHandle mOnSaveCollectionChangedHandle;
	/** The callbacks that wait for the current listing of saves. */
	TSharedPtr<FOnFindSaveGamesComplete> mOnEnumerateSaveGamesComplete;

	UPROPERTY( config )
	TArray<FMapRedirector> mMapRedirectors;

	/** How many backups of replaced saves are kept; 0 for none. */
	UPROPERTY( config )
	int32 mMaxNumBackupSaves = 0;

	static TArray<FMapRedirector> mBlueprintMapRedirectors;
};
