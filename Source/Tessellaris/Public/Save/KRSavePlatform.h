#pragma once

#include "CoreMinimal.h"
#include "Save/KRSaveHeader.h"
#include "Templates/SharedPointer.h"

class UWorld;

DECLARE_MULTICAST_DELEGATE_TwoParams( FOnFindSaveGamesComplete, bool /*success*/, const TArray<FSaveHeader>& /*saves*/ );

/** Puts save files on the disk, and finds them again. A file is named by its full path, a folder ends with a slash. */
struct TESSELLARIS_API FKRSavePlatform
{
	// Folders below that of all saves.
	static const FString REL_COMMON_USER;
	static const FString REL_COMMON_SERVER;

	/**
	 * Writes a whole save. Whatever fails, and whenever the process ends: under the file's name lies the old save or the new one.
	 *
	 * Works on any thread, on one file at a time.
	 *
	 * @param createBackup keeps a dated copy where an older save was replaced; never of an autosave.
	 */
	static bool WriteSaveGame( const TArray64<uint8>& data, const FString& fileName, bool isAutosave, bool createBackup );
	static bool ReadSaveGame( const FString& fileName, TArray64<uint8>& out_data );
	static bool DeleteSaveGame( const FString& fileName );

	static bool SaveExists( const FString& fileName );
	static bool IsSaveReadOnly( const FString& fileName );
	/** Written before bodies were compressed. */
	static bool IsDeprecatedSave( const FString& fileName );

	/** Moves a save of the common folder to the user's own, if there is one. @return whether it is still in the common folder. */
	static bool CheckSaveInCommon( UWorld* world, const FString& saveName );

	/** @return whether the folder belongs to an account; otherwise it is the common one. */
	static bool GetUserSaveDirectoryPath( UWorld* world, FString& out_path );
	static FString GetCommonSaveDirectoryPath( UWorld* world );
	static FString SaveNameToFileName( const FString& directory, const FString& saveName );
	static ESaveLocationInfo ResolveSaveLocationForSaveDirectory( const FString& directory );

	/** Reads the headers of all saves in the folders. Files that are no saves are left out. Any thread. */
	static TArray<FSaveHeader> FindSaveGamesSync( const TArray<FString>& directories );
	/** The same in the background. Whoever is bound when it is done hears of it on the game thread, once. */
	static void FindSaveGames( const TArray<FString>& directories, TWeakPtr<FOnFindSaveGamesComplete> onComplete );
};
