#pragma once

#include "CoreMinimal.h"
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

/** Looks after the save files of the process: finds, sorts, backs up and removes them, and knows which names they may have. */
UCLASS( config=Engine )
class TESSELLARIS_API UKRSaveSystem : public UObject
{
	GENERATED_BODY()

public:
	/** That of the world's game instance, or null. */
	static UKRSaveSystem* Get( UWorld* world );
	static UKRSaveSystem* Get( const UObject* worldContext );

	/** Once, right after it was made. */
	void Init();

	/** Reads the disk. */
	bool SaveGameExistsSync( const FString& saveName ) const;

	/** A name that no session has had yet. */
	FString GenerateNewSessionName( const UWorld* world );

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
	TSet<FString> mUsedSessionNames;

	UPROPERTY( config )
	TArray<FMapRedirector> mMapRedirectors;

	/** Copies of replaced saves that are kept; 0 for none. */
	UPROPERTY( config )
	int32 mMaxNumBackupSaves = 0;

	static TArray<FMapRedirector> mBlueprintMapRedirectors;
};
