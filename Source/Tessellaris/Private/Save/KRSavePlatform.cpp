/*
 * Handles save files on disk: it chooses the folder, builds file names, checks and reads single
 * files, and lists the saves of several folders. The folder depends on the last account logged in,
 * with the server folder as the fallback. Folder paths carry a closing slash, because file names
 * are appended to them directly and the kind of folder is recognized by its ending. FindSaveGames
 * does the listing on a worker thread and delivers it on the game thread.
 */
#include "Save/KRSavePlatform.h"

#include "Async/Async.h"
#include "Containers/StringConv.h"
#include "Engine/Engine.h"
#include "Engine/GameInstance.h"
#include "Engine/World.h"
#include "HAL/FileManager.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "Misc/FileHelper.h"
#include "Misc/Paths.h"
#include "Online/KROnlineAccounts.h"
#include "Player/KRLocalPlayer.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"

#include <filesystem>

const FString FKRSavePlatform::REL_COMMON_USER( TEXT( "common/" ) );
const FString FKRSavePlatform::REL_COMMON_SERVER( TEXT( "server/" ) );

bool FKRSavePlatform::ReadSaveGame( const FString& fileName, TArray64<uint8>& out_data )
{
	constexpr int64 MaxSize = 1024 * 1024 * 1024; // No world comes near it. A damaged file may have any size, and reading it would take all memory.
	// A missing file has size -1 and passes the limit; the load then fails and the function
	// returns false.
	const int64 Size = IFileManager::Get().FileSize( *fileName );
	UE_CLOG( Size > MaxSize, LogSave, Error, TEXT( "%s is too large for a save: %lld bytes" ), *fileName, Size );
	return Size <= MaxSize && FFileHelper::LoadFileToArray( out_data, *fileName );
}

// The flags make a missing file count as a failure, keep read-only files and suppress log
// messages.
bool FKRSavePlatform::DeleteSaveGame( const FString& fileName ) { return IFileManager::Get().Delete( *fileName, true, false, true ); }

bool FKRSavePlatform::SaveExists( const FString& fileName ) { return IFileManager::Get().FileExists( *fileName ); }

bool FKRSavePlatform::IsSaveReadOnly( const FString& fileName ) { return IFileManager::Get().IsReadOnly( *fileName ); }

bool FKRSavePlatform::IsDeprecatedSave( const FString& fileName )
{
	FSaveHeader Header;
	// A header that cannot be read, or whose version is no longer supported, also gives false. The
	// answer true thus means a readable save from before CompressedBody.
	return UKRSaveSession::PeekAtFileHeader( fileName, Header ) && Header.SaveVersion < FSaveCustomVersion::CompressedBody;
}

// ---------------------------------------------------------------------------------------------------------------------
// Folders

bool FKRSavePlatform::GetUserSaveDirectoryPath( UWorld* world, FString& out_path )
{
	FString AccountId;
	bool HasAccount = KRGetLastLoginAccountId( AccountId );
	if( !HasAccount )
	{
		const UGameInstance* const GameInstance = world ? world->GetGameInstance() : nullptr; // none while maps change
		if( UKRLocalPlayer* const Player = GameInstance ? Cast<UKRLocalPlayer>( GameInstance->GetFirstGamePlayer() ) : nullptr )
		{
			// The player may know an account that has not been recorded yet, so the query is
			// repeated after the refresh.
			Player->RefreshRecentRegisteredSocialAccountID();
			HasAccount = KRGetLastLoginAccountId( AccountId );
		}
	}
	out_path = HasAccount ? FPaths::Combine( UKRSaveSystem::GetSaveDirectoryPath(), AccountId + TEXT( "/" ) ) : GetCommonSaveDirectoryPath( world );
	// False tells the caller that out_path is the shared server folder and not one of the user's
	// own. The path is filled in either way.
	return !out_path.EndsWith( REL_COMMON_SERVER );
}

FString FKRSavePlatform::GetCommonSaveDirectoryPath( UWorld* world ) { return FPaths::Combine( UKRSaveSystem::GetSaveDirectoryPath(), REL_COMMON_SERVER ); }

// For the folder saves/123/ and the name Base the result starts with saves/123/Base. Without the
// closing slash it would be saves/123Base, a file in the parent folder.
FString FKRSavePlatform::SaveNameToFileName( const FString& directory, const FString& saveName ) { return directory + saveName + KRFileName::SaveExtension; }

ESaveLocationInfo FKRSavePlatform::ResolveSaveLocationForSaveDirectory( const FString& directory )
{
	return directory.EndsWith( REL_COMMON_USER )  ? ESaveLocationInfo::SLI_Common
		: directory.EndsWith( REL_COMMON_SERVER ) ? ESaveLocationInfo::SLI_Server
												  : ESaveLocationInfo::SLI_Default;
}

FString FKRSavePlatform::GetDirectoryError( const FString& directory )
{
	std::error_code Error;
	// The folder is opened only to learn whether that works. Passing an error code keeps the
	// constructor from throwing.
	const std::filesystem::directory_iterator Listing( std::string( TCHAR_TO_UTF8( *directory ) ), Error );
	// A missing folder is no error and gives an empty text, just like one that opens. A folder
	// without read permission gives the message of the system.
	return Error && Error != std::errc::no_such_file_or_directory ? FString( UTF8_TO_TCHAR( Error.message().c_str() ) ) : FString();
}

FString FKRSavePlatform::ResolveLinks( const FString& path )
{
	std::error_code Error;
	// Resolves the part of the path that exists and keeps the rest, so the folder need not have
	// been created yet.
	const std::filesystem::path Resolved = std::filesystem::weakly_canonical( std::string( TCHAR_TO_UTF8( *path ) ), Error );
	FString Result = Error ? path : FString( UTF8_TO_TCHAR( Resolved.c_str() ) );
	// Makes /a/b/ and /a/b come out alike. Add the slash again before passing the result to
	// SaveNameToFileName.
	Result.RemoveFromEnd( TEXT( "/" ) );
	return Result;
}

// Returns true only if the save is in the common folder, the user has none of that name, and
// moving it failed. The call is more than a test: if the first two hold, it tries to move the
// file.
bool FKRSavePlatform::CheckSaveInCommon( UWorld* world, const FString& saveName )
{
	FString UserPath;
	const bool HasUserSave = GetUserSaveDirectoryPath( world, UserPath ) && SaveExists( SaveNameToFileName( UserPath, saveName ) );
	// The user's folder is searched first. A save in the common folder would stay hidden behind an older one of the same name there.
	return !HasUserSave && UKRSaveSystem::SaveFileExistsInCommonSaveDirectory( world, saveName )
		&& !UKRSaveSystem::MoveSaveFileFromCommonToEpicLocation( world, saveName );
}

// ---------------------------------------------------------------------------------------------------------------------
// Lists

TArray<FSaveHeader> FKRSavePlatform::FindSaveGamesSync( const TArray<FString>& directories )
{
	IFileManager& Files = IFileManager::Get();
	TArray<FSaveHeader> Saves;
	for( const FString& Directory : directories )
	{
		TArray<FString> FileNames;
		if( Files.DirectoryExists( *Directory ) )
		{
			Files.FindFiles( FileNames, *Directory, KRFileName::SaveExtension );
		}
		for( const FString& FileName : FileNames )
		{
			// Plain joining, so each directory passed in must end in a slash.
			const FString Path = Directory + FileName;
			const TUniquePtr<FArchive> Reader( Files.CreateFileReader( *Path, FILEREAD_Silent ) );
			if( !Reader )
			{
				// A save that has been deleted since is no fault.
				UE_CLOG( Files.FileExists( *Path ), LogSave, Warning, TEXT( "Failed to open save game file for read when listing save games: %s" ), *Path );
				continue;
			}
			FSaveHeader Header;
			if( UKRSaveSession::SerializeHeader( *Reader, Header ) )
			{
				// The file does not store its own name, so a renamed file appears under the new
				// name. The location likewise follows from the folder.
				Header.SaveName = FPaths::GetBaseFilename( FileName );
				Header.SaveLocationInfo = ResolveSaveLocationForSaveDirectory( Directory );
				Saves.Add( MoveTemp( Header ) );
			}
		}
	}
	return Saves;
}

void FKRSavePlatform::FindSaveGames( const TArray<FString>& directories, TWeakPtr<FOnFindSaveGamesComplete> onComplete )
{
	AsyncTask( ENamedThreads::AnyThread,
		[ directories, onComplete ]()
		{
			// The capture is evaluated here on the worker thread, so the files are read before the
			// task for the game thread is queued.
			AsyncTask( ENamedThreads::GameThread,
				[ onComplete, Saves = FindSaveGamesSync( directories ) ]()
				{
					// Only a weak pointer is held, so if the owner has gone meanwhile, the list is
					// dropped.
					if( const TSharedPtr<FOnFindSaveGamesComplete> Delegate = onComplete.Pin() )
					{
						// Whoever binds himself while he is called waits for the next list.
						const FOnFindSaveGamesComplete Listeners = *Delegate;
						// Each binding receives one list. Clearing after the broadcast would also
						// remove whoever was bound during it.
						Delegate->Clear();
						Listeners.Broadcast( true, Saves );
					}
				} );
		} );
}
