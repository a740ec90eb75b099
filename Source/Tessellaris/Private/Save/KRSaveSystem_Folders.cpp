// Where saves lie, and how they come from older places.

#include "Save/KRSaveSystem.h"

#include "HAL/FileManager.h"
#include "HAL/PlatformProcess.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "Misc/App.h"
#include "Misc/CommandLine.h"
#include "Misc/Parse.h"
#include "Misc/Paths.h"
#include "Save/KRSavePlatform.h"

namespace
{
	/** Returns whether the command line gives this process a folder of its own for all that it saves. */
	bool HasOwnSavedDirectory()
	{
		// Just the presence of a value counts here; the folder itself is not used.
		FString OwnPlace;
		const TCHAR* const CommandLine = FCommandLine::Get();
		return FParse::Value( CommandLine, TEXT( "userdir=" ), OwnPlace ) || FParse::Value( CommandLine, TEXT( "saveddir=" ), OwnPlace );
	}

	/** Saves belong to the user of the machine. They lie beside the log if the process has a folder of its own, or if the user has no home folder. */
	FString GetSavedDirectory( const TCHAR* name )
	{
		// The name has to end with a slash, because callers put file names directly behind the
		// result. With a home folder, "SaveGames/" becomes the user's settings folder, then the
		// project's name, "Saved" and "SaveGames/".
		const FString UserSettingsDir = FPlatformProcess::UserSettingsDir();
		return HasOwnSavedDirectory() || UserSettingsDir.IsEmpty() ? FPaths::ConvertRelativePathToFull( FPaths::ProjectSavedDir() ) + name
																   : FPaths::Combine( UserSettingsDir, FApp::GetProjectName(), TEXT( "Saved" ), name );
	}

	// Picks the folder and warns about places where saves could get lost. GetSaveDirectoryPath
	// keeps the result, so the warnings come once per process.
	FString FindSaveDirectory()
	{
		const FString Directory = GetSavedDirectory( TEXT( "SaveGames/" ) );
		// With a folder of its own, the process does not look for saves in the temporary folder of
		// the user.
		if( HasOwnSavedDirectory() )
		{
			return Directory;
		}
		UE_CLOG( !*FPlatformProcess::UserSettingsDir(), LogSave, Warning, TEXT( "The user %s has no home folder that can be written, so saves lie in %s" ),
			FPlatformProcess::UserName( false ), *Directory );

		// Without the variable HOME, older versions wrote to the folder for temporary files, which the system empties.
		const FString OldDirectory = FPaths::Combine(
			FPlatformProcess::UserTempDir(), FApp::GetProjectName(), TEXT( "Saved/SaveGames" ), FKRSavePlatform::REL_COMMON_SERVER );
		TArray<FString> OldSaves;
		// The old saves are listed for the warning but not moved; that is left to the user.
		IFileManager::Get().FindFiles( OldSaves, *OldDirectory, KRFileName::SaveExtension );
		UE_CLOG( !OldSaves.IsEmpty(), LogSave, Warning,
			TEXT( "Older saves lie in %s, where the system may delete them. Move those that you want to keep to %s" ), *OldDirectory,
			*( Directory + FKRSavePlatform::REL_COMMON_SERVER ) );
		return Directory;
	}
}

FString UKRSaveSystem::GetSaveDirectoryPath()
{
	// Worked out at the first call and then kept, so the folder stays the same for the life of the
	// process.
	static const FString Path = FindSaveDirectory();
	return Path;
}

FString UKRSaveSystem::GetBackupSaveDirectoryPath()
{
	static const FString Path = GetSavedDirectory( TEXT( "SaveGames_backup/" ) );
	return Path;
}

FString UKRSaveSystem::GetBundledSaveDirectoryPath()
{
	static const FString Path = FPaths::ConvertRelativePathToFull( FPaths::ProjectDir() + TEXT( "BundledSaves/" ) );
	return Path;
}

void UKRSaveSystem::GetSourceSaveDirectoriesPaths( UWorld* world, TArray<FString>& out_paths )
{
	// Bundled saves replace the other folders instead of joining them, so a search does not mix
	// the two kinds.
	if( mIsUsingBundledSaves )
	{
		out_paths.Add( GetBundledSaveDirectoryPath() );
		return;
	}
	FString UserPath;
	// The user's folder comes first, and the order matters: GetAbsolutePathForSaveGame takes the
	// first match, so a save there hides one of the same name in the common folder.
	if( FKRSavePlatform::GetUserSaveDirectoryPath( world, UserPath ) )
	{
		out_paths.Add( UserPath );
	}
	out_paths.Add( FKRSavePlatform::GetCommonSaveDirectoryPath( world ) );
}

FString UKRSaveSystem::CreateAbsolutePath( UWorld* world, const FString& saveName, bool useCommonFolder )
{
	FString Path;
	// The flag for bundled saves goes before useCommonFolder.
	if( mIsUsingBundledSaves )
	{
		Path = GetBundledSaveDirectoryPath();
	}
	else if( useCommonFolder )
	{
		Path = FKRSavePlatform::GetCommonSaveDirectoryPath( world );
	}
	else
	{
		FKRSavePlatform::GetUserSaveDirectoryPath( world, Path );
	}
	return FKRSavePlatform::SaveNameToFileName( Path, saveName );
}

bool UKRSaveSystem::GetAbsolutePathForSaveGame( UWorld* world, const FString& saveName, FString& out_path )
{
	// On failure out_path keeps what the caller had in it, so the result has to be tested first.
	if( !IsValidSaveName( saveName ) )
	{
		return false;
	}
	TArray<FString> Directories;
	GetSourceSaveDirectoriesPaths( world, Directories );
	for( const FString& Directory : Directories )
	{
		const FString FileName = FKRSavePlatform::SaveNameToFileName( Directory, saveName );
		if( FKRSavePlatform::SaveExists( FileName ) )
		{
			out_path = FileName;
			return true;
		}
	}
	return false;
}

bool UKRSaveSystem::SaveFileExistsInCommonSaveDirectory( UWorld* world, const FString& saveName )
{
	return FKRSavePlatform::SaveExists( FKRSavePlatform::SaveNameToFileName( FKRSavePlatform::GetCommonSaveDirectoryPath( world ), saveName ) );
}

bool UKRSaveSystem::MoveSaveFileFromCommonToEpicLocation( UWorld* world, const FString& saveName )
{
	FString UserPath;
	if( !SaveFileExistsInCommonSaveDirectory( world, saveName ) || !FKRSavePlatform::GetUserSaveDirectoryPath( world, UserPath ) )
	{
		return false;
	}
	const FString OldName = FKRSavePlatform::SaveNameToFileName( FKRSavePlatform::GetCommonSaveDirectoryPath( world ), saveName );
	// Move takes the destination before the source. The flags ask it not to replace a file there,
	// and to move the save even if it is read-only.
	return IFileManager::Get().Move( *FKRSavePlatform::SaveNameToFileName( UserPath, saveName ), *OldName, false, true );
}

void UKRSaveSystem::BackupSaveCleanup() const
{
	IFileManager& Files = IFileManager::Get();
	const FString Directory = GetBackupSaveDirectoryPath();
	TArray<FString> FileNames;
	if( mMaxNumBackupSaves > 0 && Files.DirectoryExists( *Directory ) )
	{
		Files.FindFiles( FileNames, *Directory, KRFileName::SaveExtension );
	}
	// With a limit of 0 or less no files were listed, so it ends here and existing backups are
	// kept, not deleted.
	if( FileNames.Num() <= FMath::Max( mMaxNumBackupSaves, 0 ) )
	{
		return;
	}
	// The time is read once for each file, so that sorting does not ask the disk at each
	// comparison.
	struct FBackup
	{
		FDateTime TimeStamp;
		FString FileName;
	};
	TArray<FBackup> Backups;
	for( const FString& FileName : FileNames )
	{
		Backups.Add( { Files.GetTimeStamp( *( Directory + FileName ) ), FileName } );
	}
	Backups.Sort( []( const FBackup& a, const FBackup& b ) { return a.TimeStamp < b.TimeStamp; } );
	// Sorted from old to new, the list is cut down to what has to go. With 12 backups and a limit
	// of 10, the 2 oldest remain in it and are deleted.
	Backups.SetNum( Backups.Num() - mMaxNumBackupSaves );
	for( const FBackup& Oldest : Backups )
	{
		UE_LOG( LogSave, Verbose, TEXT( "Culling Save: %s" ), *Oldest.FileName );
		// A file that has vanished since it was listed is not treated as an error.
		Files.Delete( *( Directory + Oldest.FileName ), false, false, false );
	}
}

void UKRSaveSystem::MigrateSavesToNewLocation( UWorld* world, const FString& oldDirectory )
{
	IFileManager& Files = IFileManager::Get();
	if( !Files.DirectoryExists( *oldDirectory ) )
	{
		return;
	}
	FString UserPath;
	const bool HasAccount = FKRSavePlatform::GetUserSaveDirectoryPath( world, UserPath );
	const FString CommonPath = FKRSavePlatform::GetCommonSaveDirectoryPath( world );
	// The old directory has to end with a slash, which is cut off here: "Old/" gives "Old_bak/".
	// File names are also put directly behind it below.
	const FString BackupPath = oldDirectory.LeftChop( 1 ) + TEXT( "_bak/" );
	// Without an account the common folder stands in the list twice, which does no harm, because
	// it exists by the second turn.
	for( const FString& Path : { CommonPath, BackupPath, HasAccount ? UserPath : CommonPath } )
	{
		if( !Files.DirectoryExists( *Path ) )
		{
			Files.MakeDirectory( *Path, true );
		}
	}

	int32 NumMigrated = 0;
	int32 NumBackups = 0;
	TArray<FString> FileNames;
	Files.FindFiles( FileNames, *oldDirectory, KRFileName::SaveExtension );
	for( const FString& FileName : FileNames )
	{
		const FString OldPath = oldDirectory + FileName;
		const FString NewPath = CommonPath + FileName;
		// A save that already lies in the new place is not overwritten. The old one then goes to
		// the backup folder alone.
		if( !Files.FileExists( *NewPath ) )
		{
			++NumMigrated;
			// Copied first and moved to the backup afterwards, so the old file does not leave its
			// place before the new one is there.
			if( Files.Copy( *NewPath, *OldPath, true, false ) != COPY_OK )
			{
				UE_LOG( LogSave, Warning, TEXT( "Failed to copy save file [%s] from old directory [%s] to backup folder [%s]" ), *FileName, *oldDirectory,
					*NewPath );
				continue; // it stays where it can still be found
			}
		}
		const FString KeptPath = BackupPath + FileName;
		// If a backup of this name exists, the old file stays where it is. Another run then finds
		// both the new file and the backup, and changes nothing.
		if( !Files.FileExists( *KeptPath ) )
		{
			++NumBackups;
			UE_CLOG( !Files.Move( *KeptPath, *OldPath, true, false ), LogSave, Warning,
				TEXT( "Failed to backup save file [%s] from old directory [%s] to backup folder [%s]" ), *FileName, *oldDirectory, *KeptPath );
		}
	}
	UE_LOG( LogSave, Display, TEXT( "Migrated %d save files from old save directory [%s] to new save directory [%s]" ), NumMigrated, *oldDirectory, *UserPath );
	UE_LOG( LogSave, Display, TEXT( "Created %d backups old save directory [%s] to new save directory [%s]" ), NumBackups, *oldDirectory, *UserPath );
}
