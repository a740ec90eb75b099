#pragma once

#include "CoreMinimal.h"
#include "Save/KRSaveHeader.h"
#include "Save/KRSaveManagerInterface.h"
#include "Save/KRSavePlatform.h"
#include "UObject/Object.h"
#include "KRSaveSystem.generated.h"

/** A level that has another name since some saves were written. */
USTRUCT()
struct TESSELLARIS_API FMapRedirector
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, Category = "Save" )
	FString OldMapName;

	UPROPERTY( EditAnywhere, Category = "Save" )
	FString NewMapName;
};

/** Where a save of the name is, seen from the session that is played. */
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
	SS_Volatile, // so old that something may be lost
	SS_Supported,
	SS_Newer, // written by a newer build
};

/** Whether a save with modifications fits those that are active. */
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

/** Looks after the save files of the process: finds, sorts, backs up and removes them, and knows which names they may have. */
UCLASS( config=Engine )
class TESSELLARIS_API UKRSaveSystem : public UObject, public IKRSaveManagerInterface
{
	GENERATED_BODY()

public:
	/** That of the world's game instance, or null. */
	static UKRSaveSystem* Get( UWorld* world );
	UFUNCTION( BlueprintPure, Category = "Save", meta=(WorldContext="worldContext") )
	static UKRSaveSystem* Get( const UObject* worldContext );

	/** Once, right after it was made. */
	virtual void Init();
	void BeginDestroy() override;
	UWorld* GetWorld() const override;

	/** A save was written, or saves were deleted. Game thread. */
	static FSimpleMulticastDelegate OnSaveCollectionChanged;

	// --- Session names. Case does not matter ---

	/** A name that no session has had yet. */
	FString GenerateNewSessionName( const UWorld* world );
	void AddSessionNameToUsed( const FString& sessionName );
	UFUNCTION( BlueprintPure, Category = "Save" )
	bool IsSessionNameUsed( const FString& sessionName ) const;
	/** Lists the saves in the background and learns from them. */
	void GatherUsedSaveIdsAsync();
	/** The highest version among all saves; 0 while it is not known. */
	UFUNCTION( BlueprintPure, Category = "Save" )
	int32 GetLatestSaveGameVersion() const { return mLatestSaveGameVersion; }

	// --- Lists. Whoever asks while another list is on its way gets that one ---

	void NativeEnumerateSaveGamesAsync() const;
	TArray<FSaveHeader> NativeEnumerateSaveGamesSync() const;
	/** The saves by session, newest first, and which of the sessions is being played: -1 for none. */
	void NativeEnumerateSessionsAsync( FOnEnumerateSessionsComplete onComplete );

	/** Adds to the sessions that are there. */
	UFUNCTION( BlueprintCallable, Category = "Save" )
	static void GroupSavesPerSession( const TArray<FSaveHeader>& saves, TArray<FSessionSaveStruct>& out_sessions );
	/** Descending is newest first, and from Z to A. */
	UFUNCTION( BlueprintCallable, Category = "Save" )
	static void SortSaves( UPARAM( ref ) TArray<FSaveHeader>& saves, ESaveSortMode sortMode, ESaveSortDirection sortDirection );
	/** By their first saves, once those are sorted. No session may be empty. */
	UFUNCTION( BlueprintCallable, Category = "Save" )
	static void SortSessions( UPARAM( ref ) TArray<FSessionSaveStruct>& sessions, ESaveSortMode sortMode, ESaveSortDirection sortDirection );

	// --- Single saves ---

	/** Reads the disk. */
	bool SaveGameExistsSync( const FString& saveName ) const;
	/** @return whether there is a file of the name. If it is no save, the header stays as it is. */
	bool LoadSaveGameHeaderSync( const FString& saveName, FSaveHeader& out_header ) const;
	static bool ParseSaveGameHeader( const FString& saveName, const TArray<uint8>& data, FSaveHeader& out_header );

	UFUNCTION( BlueprintPure, Category = "Save" )
	static ESaveState GetSaveState( const FSaveHeader& save );
	UFUNCTION( BlueprintCallable, Category = "Save" )
	static ESaveModCheckResult CheckModdedSaveCompatibility( const FSaveHeader& save, FText& out_message );
	/** For the module that knows modifications. */
	static FCheckModdedSaveCompatibility CheckModdedSaveCompatibilityDelegate;

	UFUNCTION( BlueprintPure, Category = "Save" )
	static ESaveExists GetCachedSaveExists(
		const TArray<FSaveHeader>& cachedSaves, const FString& saveName, const FString& currentSessionName, FString& out_sessionName );
	UFUNCTION( BlueprintPure, Category = "Save" )
	static ESaveExists GetCachedSaveExistsInSessions( const TArray<FSessionSaveStruct>& sessions, const FString& saveName, int32 currentSessionIndex );

	/** Up to the first that cannot be deleted. A name without a file is no failure. */
	void DeleteSaveFiles( const TArray<FString>& saveNames, FOnDeleteSaveGameComplete onComplete, void* userData );

	// --- Folders, all with a slash at their end ---

	static FString GetSaveDirectoryPath();
	static FString GetBackupSaveDirectoryPath();
	/** The saves that belong to the maps. */
	static FString GetBundledSaveDirectoryPath();
	/** Where saves are looked for, in this order. */
	static void GetSourceSaveDirectoriesPaths( UWorld* world, TArray<FString>& out_paths );
	/** Where a save is written. */
	static FString CreateAbsolutePath( UWorld* world, const FString& saveName, bool useCommonFolder );
	/** @return false, and the path unchanged, where there is no save of the name. */
	static bool GetAbsolutePathForSaveGame( UWorld* world, const FString& saveName, FString& out_path );
	static bool SaveFileExistsInCommonSaveDirectory( UWorld* world, const FString& saveName );
	/** From the common folder to the account's own. */
	static bool MoveSaveFileFromCommonToEpicLocation( UWorld* world, const FString& saveName );

	/** Deletes all but the newest mMaxNumBackupSaves copies. */
	void BackupSaveCleanup() const;
	/** Copies the saves of an older place into the present one and keeps them beside their old folder. */
	void MigrateSavesToNewLocation( UWorld* world, const FString& oldDirectory );

	int32 GetMaxNumBackupSaves() const { return mMaxNumBackupSaves; }

	// --- Names ---

	/** Whether a save may have the name: it must not lead out of its folder. */
	UFUNCTION( BlueprintPure, Category = "Save" )
	static bool IsValidSaveName( FString saveName );
	static FString SanitizeSaveName( const FString& saveName );
	/** The short name of a map, without what running in the editor adds. */
	static FString SanitizeMapName( const FString& mapName );
	static FString RemoveStandalonePrefix( const FString& mapName );

	// Names that changed since a save was written. Each returns false, and leaves the new name alone, if there is none.
	static bool FindNewMapName( const FString& oldMapName, FString& out_newMapName );
	static bool FindNewBlueprintWorldMapName( const FString& oldMapName, FString& out_newMapName );
	static bool FindNewClassName( const FString& oldClassName, FString& out_newClassName );
	static bool FindNewObjectName( const FString& oldObjectName, FString& out_newObjectName );

	/** While a factory blueprint is read: its level is the one that it is built in. */
	static bool AddBlueprintMapRedirector( FString oldMapName, FString newMapName );
	static void RemoveBlueprintMapRedirector( FString oldMapName );

	/** Saves are read from and written to the folder of the bundled ones only. */
	static bool mIsUsingBundledSaves;

private:
	void GatherUsedSaveIdsCallback( bool success, const TArray<FSaveHeader>& saves );
	void NativeEnumerateSessionsCallback( bool success, const TArray<FSaveHeader>& saves, FOnEnumerateSessionsComplete onComplete );
	void OnSavesChanged();

	/** Those of the last list. */
	TSet<FString> mUsedSessionNames;
	/** Those of this process, which may have no save yet. */
	TSet<FString> mOwnSessionNames;
	int32 mLatestSaveGameVersion = 0;
	FDelegateHandle mOnSaveCollectionChangedHandle;
	/** Everybody who waits for a list. */
	TSharedPtr<FOnFindSaveGamesComplete> mOnEnumerateSaveGamesComplete;

	UPROPERTY( config )
	TArray<FMapRedirector> mMapRedirectors;

	/** Copies of replaced saves that are kept; 0 for none. */
	UPROPERTY( config )
	int32 mMaxNumBackupSaves = 0;

	static TArray<FMapRedirector> mBlueprintMapRedirectors;
};
