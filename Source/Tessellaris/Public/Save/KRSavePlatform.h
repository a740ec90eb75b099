#pragma once

#include "CoreMinimal.h"
#include "Save/KRSaveHeader.h"
#include "Templates/SharedPointer.h"

class UWorld;

DECLARE_MULTICAST_DELEGATE_TwoParams( FOnFindSaveGamesComplete, bool /*success*/, const TArray<FSaveHeader>& /*saves*/ );

/** Writes, reads and finds save files on disk. Files are given by their full path; folder paths end with a slash. */
struct TESSELLARIS_API FKRSavePlatform
{
	// Folder names relative to the root folder of all saves.
	static const FString REL_COMMON_USER;
	static const FString REL_COMMON_SERVER;

	/**
	 * Writes a complete save atomically: even after a failure or a crash, the file holds either the old save or the new one.
	 * 
	 * May be called on any thread, for one file at a time.
	 * 
	 * @param createBackup keeps a dated backup copy when an older save is replaced; ignored for autosaves.
	 * @param out_reason gets what the system says if it cannot write the file.
	 */
	static bool WriteSaveGame( const TArray64<uint8>& data, const FString& fileName, bool isAutosave, bool createBackup, FString* out_reason = nullptr );
	static bool ReadSaveGame( const FString& fileName, TArray64<uint8>& out_data );
	static bool DeleteSaveGame( const FString& fileName );

	/** Deletes the files that interrupted writes of this save have left behind. Call it when the save is known to be whole. */
	static void DeleteLeftovers( const FString& fileName );
	/** Deletes the leftovers of every save in the folder whose body matches the checksum in its header. */
	static void DeleteLeftoversOfWholeSaves( const FString& directory );

	/**
	 * Notes how the load of a save has ended. A save that was not loaded whole gets a file NAME.sav.damaged beside it, unless a newer version of the game
	 * has written it. A save that was loaded whole loses that file and what interrupted writes have left.
	 */
	static void NoteLoad( const FString& fileName, bool isWhole );
	/** Returns whether the last load of the save has failed or lost objects. */
	static bool IsMarkedAsDamaged( const FString& fileName );
	/** Returns whether the save has a version that only newer versions of the game can read. */
	static bool IsOfNewerGame( const FString& fileName );
	/** Returns why no session may overwrite the file, and what a player can do about it. Empty if it may be overwritten. */
	static FText GetReasonToKeep( const FString& fileName );

	/** Returns why the directory cannot be listed; empty if it can, or if it does not exist. */
	static FString GetDirectoryError( const FString& directory );
	/** Returns the one spelling of a path that has no symbolic links and no relative parts. The path need not exist. */
	static FString ResolveLinks( const FString& path );

	static bool SaveExists( const FString& fileName );
	static bool IsSaveReadOnly( const FString& fileName );
	/** Returns whether the save was written before bodies were compressed. */
	static bool IsDeprecatedSave( const FString& fileName );

	/**
	 * Moves a save from the common folder to the user's folder, if the user has one. Returns whether the next save of this name belongs into the common
	 * folder.
	 */
	static bool CheckSaveInCommon( UWorld* world, const FString& saveName );

	/** Gets the user's save folder. Returns true if it belongs to an account, false if it is the common folder. */
	static bool GetUserSaveDirectoryPath( UWorld* world, FString& out_path );
	static FString GetCommonSaveDirectoryPath( UWorld* world );
	static FString SaveNameToFileName( const FString& directory, const FString& saveName );
	static ESaveLocationInfo ResolveSaveLocationForSaveDirectory( const FString& directory );

	/** Reads the headers of all saves in the folders, skipping files that are not saves. Safe on any thread. */
	static TArray<FSaveHeader> FindSaveGamesSync( const TArray<FString>& directories );
	/** Runs FindSaveGamesSync in the background. The delegates that are bound when it finishes are called once, on the game thread. */
	static void FindSaveGames( const TArray<FString>& directories, TWeakPtr<FOnFindSaveGamesComplete> onComplete );
};
