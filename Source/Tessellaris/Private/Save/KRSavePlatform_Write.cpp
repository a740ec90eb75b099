// Writing a save so that a good one is there at any moment: the new file is complete on the disk before it takes the old one's place.

#include "Save/KRSavePlatform.h"

#include "Async/Async.h"
#include "Containers/StringConv.h"
#include "Engine/Engine.h"
#include "HAL/FileManager.h"
#include "HAL/PlatformCriticalSection.h"
#include "HAL/PlatformFileManager.h"
#include "HAL/PlatformTime.h"
#include "KRConstants.h"
#include "KRLogCategories.h"
#include "Misc/Crc.h"
#include "Misc/FileHelper.h"
#include "Misc/Paths.h"
#include "Misc/ScopeExit.h"
#include "Save/KRCompressedArchive64.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"
#include "Save/SaveBodyHash.h"

#include <cerrno>
#include <system_error>
#include <unistd.h>

namespace
{
	constexpr int32 ExtensionLength = 4; // of ".sav"
	constexpr int32 NumMoveAsideNames = 1000;

	IPlatformFile& Disk() { return FPlatformFileManager::Get().GetPlatformFile(); }

	FString InsertBeforeExtension( const FString& fileName, const FString& text )
	{
		return fileName.LeftChop( ExtensionLength ) + text + fileName.Right( ExtensionLength );
	}

	/**
	 * Returns the name of another file of the same save: the text stands before the extension, or after it if the text begins with a dot. If that is too
	 * long for a file name, a hash takes the place of the end of the save's name.
	 */
	FString GetCompanionName( const FString& fileName, const FString& text )
	{
		constexpr int32 MaxFileNameSize = 220; // The system allows 255 bytes, and FFileHelper adds to the name while it writes.
		const auto AddText = [ &text ]( const FString& name ) { return text.StartsWith( TEXT( "." ) ) ? name + text : InsertBeforeExtension( name, text ); };
		const FString Name = FPaths::GetCleanFilename( fileName );
		const FString Hash = FString::Printf( TEXT( "~%08x" ), FCrc::StrCrc32( *Name ) );
		FString Companion = AddText( Name );
		for( int32 Length = Name.Len() - ExtensionLength - Hash.Len(); Length > 0 && FTCHARToUTF8( *Companion ).Length() > MaxFileNameSize; --Length )
		{
			Companion = AddText( Name.Left( Length ) + Hash + Name.Right( ExtensionLength ) );
		}
		return fileName.LeftChop( Name.Len() ) + Companion;
	}

	FString GetNewFileName( const FString& fileName ) { return GetCompanionName( fileName, TEXT( ".new" ) ); }

	FString GetDamageMarkName( const FString& fileName ) { return GetCompanionName( fileName, TEXT( ".damaged" ) ); }

	/** Returns the second name that a save has while it is replaced. The number tells it from what interrupted writes have left. */
	FString GetOldFileName( const FString& fileName, const FString& digits ) { return GetCompanionName( fileName, KRFileName::BackupSuffix + digits ); }

	/** Returns why the system call that has just been made failed. */
	FString GetSystemReason() { return UTF8_TO_TCHAR( std::generic_category().message( errno ).c_str() ); }

	void LogSystemReason( const FString& fileName ) { UE_LOG( LogSave, Error, TEXT( "%s cannot be written: %s" ), *fileName, *GetSystemReason() ); }

	/** Returns whether an interrupted write of the save has left the file of this name behind. */
	bool IsLeftoverOf( const FString& name, const FString& saveFileName )
	{
		constexpr int32 NumDigits = 3;
		const FString Digits = name.LeftChop( ExtensionLength ).Right( NumDigits );
		return name.Equals( GetNewFileName( saveFileName ), ESearchCase::CaseSensitive )
			|| ( Digits.IsNumeric() && name.Equals( GetOldFileName( saveFileName, Digits ), ESearchCase::CaseSensitive ) );
	}

	TArray<FString> ListFileNames( const FString& directory )
	{
		TArray<FString> Names;
		IFileManager::Get().FindFiles( Names, *( directory / TEXT( "*" ) ), true, false );
		return Names;
	}

	/** Deletes the files that interrupted writes of this save have left behind. The caller holds the save's lock. */
	void DeleteLeftoversLocked( const FString& fileName )
	{
		// The folder is listed because the numbers may have gaps, for instance after a kill during this very loop.
		const FString Directory = FPaths::GetPath( fileName );
		for( const FString& Name : ListFileNames( Directory ) )
		{
			if( IsLeftoverOf( Name, FPaths::GetCleanFilename( fileName ) ) )
			{
				Disk().DeleteFile( *( Directory / Name ) );
			}
		}
	}

	bool MatchesItsChecksum( const FString& fileName )
	{
		TArray64<uint8> File;
		if( !FKRSavePlatform::ReadSaveGame( fileName, File ) )
		{
			return false;
		}
		FKRMemoryReader64 Reader( File );
		FSaveHeader Header;
		return UKRSaveSession::SerializeHeader( Reader, Header )
			&& Header.SaveDataHash == HashSaveBody( File.GetData() + Reader.Tell(), File.Num() - Reader.Tell() );
	}

	void ShowOutcome( bool success )
	{
		AsyncTask( ENamedThreads::GameThread,
			[ success ]()
			{
				if( GEngine )
				{
					GEngine->AddOnScreenDebugMessage(
						-1, 5.f, success ? FColor::Green : FColor::Red, success ? TEXT( "save succeded" ) : TEXT( "save failed" ) );
				}
			} );
	}

	/** Returns nothing once all bytes have reached the disk, or why they cannot. */
	FString WriteThrough( const FString& fileName, const TArray64<uint8>& data )
	{
		Disk().CreateDirectoryTree( *FPaths::GetPath( fileName ) );
		const TUniquePtr<IFileHandle> File( Disk().OpenWrite( *fileName ) );
		const bool IsWritten = File && File->Write( data.GetData(), data.Num() ) && File->Flush( true );
		return IsWritten ? FString() : GetSystemReason();
	}

	bool HasSize( const FString& fileName, int64 size )
	{
		const FFileStatData Stat = IFileManager::Get().GetStatData( *fileName );
		if( !Stat.bIsValid )
		{
			UE_LOG( LogSave, Warning, TEXT( "FileStat is not valid, cannot verify integrity of save file! Will restore to Backup if Created" ) );
			return false;
		}
		if( Stat.FileSize < 1 || Stat.FileSize != size )
		{
			UE_LOG( LogSave, Warning, TEXT( "Save File Reported invalid Size. Will restore to Backup if Created!" ) );
			return false;
		}
		return true;
	}

	/** Makes newName a hard link to the file, or a copy of it on a file system without links. */
	bool HardLinkOrCopy( const FString& newName, const FString& fileName )
	{
		const FString From = FPaths::ConvertRelativePathToFull( fileName );
		const FString To = FPaths::ConvertRelativePathToFull( newName );
		if( link( TCHAR_TO_UTF8( *From ), TCHAR_TO_UTF8( *To ) ) == 0 )
		{
			return true;
		}
		if( errno != EEXIST && Disk().CopyFile( *newName, *fileName ) )
		{
			return true;
		}
		LogSystemReason( newName );
		return false;
	}

	/** @return the second name that the old file got, or nothing. */
	FString KeepOldFile( const FString& fileName )
	{
		for( int32 Number = 0; Number < NumMoveAsideNames; ++Number )
		{
			const FString Candidate = GetOldFileName( fileName, FString::Printf( TEXT( "%.3d" ), Number ) );
			if( Disk().FileExists( *Candidate ) )
			{
				UE_LOG( LogSave, Warning, TEXT( "Existing Save File Failed to Move! A file already exists with the name %s." ), *Candidate );
			}
			else if( HardLinkOrCopy( Candidate, fileName ) )
			{
				UE_LOG( LogSave, Log, TEXT( "Existing Save File Moved Successfully." ) );
				return Candidate;
			}
			else if( !Disk().FileExists( *Candidate ) )
			{
				break; // no other name would do better
			}
			else
			{
				Disk().DeleteFile( *Candidate ); // half a copy
				break;
			}
		}
		UE_LOG( LogSave, Warning, TEXT( "Exhausted all attempts and failed to create a transactional backup! Save file will not be written!" ) );
		return FString();
	}

	void WriteBackupCopy( const TArray64<uint8>& data, const FString& fileName )
	{
		const FDateTime Now = FDateTime::Now();
		const FString TimeStamp = FString::Printf(
			TEXT( "-%02d.%02d.%02d-%02d.%02d.%02d" ), Now.GetMonth(), Now.GetDay(), Now.GetYear() % 100, Now.GetHour(), Now.GetMinute(), Now.GetSecond() );
		UE_LOG( LogGame, Log, TEXT( "%s" ), *TimeStamp );
		const FString BackupName = GetCompanionName( FPaths::GetCleanFilename( fileName ), TimeStamp );
		if( FFileHelper::SaveArrayToFile( data, *( UKRSaveSystem::GetBackupSaveDirectoryPath() + BackupName ) ) )
		{
			UE_LOG( LogGame, Log, TEXT( "Succesfully saved a local backup with name: %s" ), *BackupName );
		}
		else
		{
			UE_LOG( LogGame, Warning, TEXT( "Failed to save a local backup with name: %s, %s" ), *BackupName, *GetSystemReason() );
		}
	}
}

bool FKRSavePlatform::WriteSaveGame( const TArray64<uint8>& data, const FString& fileName, bool isAutosave, bool createBackup, FString* out_reason )
{
	const auto TellFailure = [ & ]( const FString& reason )
	{
		UE_LOG( LogSave, Warning, TEXT( "Failed to save game, couldn't write file to location '%s', %s" ), *fileName, *reason );
		if( out_reason )
		{
			*out_reason = reason;
		}
	};
	const double StartTime = FPlatformTime::Seconds();
	bool IsInPlace = false;
	ON_SCOPE_EXIT { ShowOutcome( IsInPlace ); };
	const FString NewFileName = GetNewFileName( fileName ); // No list of saves finds this name.
	const FSystemWideCriticalSection Lock( FPaths::ConvertRelativePathToFull( fileName ), FTimespan::FromMinutes( 1 ) );
	if( !Lock.IsValid() )
	{
		UE_LOG( LogSave, Warning, TEXT( "Failed to save game, another server writes to location '%s'" ), *fileName );
		return false;
	}

	const FString WriteError = WriteThrough( NewFileName, data );
	if( !WriteError.IsEmpty() )
	{
		TellFailure( WriteError );
	}
	FString OldFileName;
	const bool ReplacesSave = SaveExists( fileName );
	if( !WriteError.IsEmpty() || !HasSize( NewFileName, data.Num() ) || ( ReplacesSave && ( OldFileName = KeepOldFile( fileName ) ).IsEmpty() ) )
	{
		Disk().DeleteFile( *NewFileName );
		return false;
	}
	UE_LOG( LogSave, Log, TEXT( "Save File Written with Size: %lld" ), data.Num() );

	const FString MoveError = Disk().MoveFile( *fileName, *NewFileName ) ? FString() : GetSystemReason();
	if( !MoveError.IsEmpty() || !HasSize( fileName, data.Num() ) )
	{
		TellFailure( MoveError );
		Disk().DeleteFile( *NewFileName );
		if( ReplacesSave && Disk().MoveFile( *fileName, *OldFileName ) )
		{
			// Two names of one file are left as they are by the move.
			Disk().DeleteFile( *OldFileName );
			UE_LOG( LogSave, Log, TEXT( "Save File Successfully restored to backup." ) );
		}
		return false;
	}
	IsInPlace = true;
	DeleteLeftoversLocked( fileName );
	Disk().DeleteFile( *GetDamageMarkName( fileName ) ); // A mark can outlive a save that was deleted by hand.
	if( ReplacesSave )
	{
		if( !isAutosave && createBackup )
		{
			WriteBackupCopy( data, fileName );
		}
		UE_LOG( LogGame, Log, TEXT( "Write Backup to Disk and Cleanup time: %.03f seconds" ), FPlatformTime::Seconds() - StartTime );
	}
	return true;
}

void FKRSavePlatform::DeleteLeftoversOfWholeSaves( const FString& directory )
{
	const TArray<FString> Names = ListFileNames( directory );
	for( const FString& Name : Names )
	{
		const bool CanBeLeftover = Name.EndsWith( TEXT( ".new" ) ) || Name.Contains( KRFileName::BackupSuffix );
		const FString* const SaveName = CanBeLeftover ? Names.FindByPredicate( [ & ]( const FString& other ) { return IsLeftoverOf( Name, other ); } )
													  : nullptr;
		// The leftover may have gone with another one of the same save.
		if( SaveName && Disk().FileExists( *( directory / Name ) ) && !IsMarkedAsDamaged( directory / *SaveName )
			&& MatchesItsChecksum( directory / *SaveName ) )
		{
			DeleteLeftovers( directory / *SaveName );
		}
	}
}

void FKRSavePlatform::DeleteLeftovers( const FString& fileName )
{
	const FSystemWideCriticalSection Lock( FPaths::ConvertRelativePathToFull( fileName ) );
	if( Lock.IsValid() )
	{
		DeleteLeftoversLocked( fileName );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Which saves must not be overwritten

void FKRSavePlatform::NoteLoad( const FString& fileName, bool isWhole )
{
	const FString MarkName = GetDamageMarkName( fileName );
	if( isWhole )
	{
		UE_CLOG( Disk().FileExists( *MarkName ) && Disk().DeleteFile( *MarkName ), LogSave, Display,
			TEXT( "%s has loaded whole: it was marked as damaged, and is not any more" ), *fileName );
		DeleteLeftovers( fileName );
	}
	else if( !IsOfNewerGame( fileName )
		&& !FFileHelper::SaveStringToFile( TEXT( "This save could not be loaded whole, and is not overwritten while this file exists.\n"
												 "The next load that succeeds deletes this file. Delete it yourself to give up the save.\n" ),
			*MarkName ) )
	{
		LogSystemReason( MarkName );
	}
}

bool FKRSavePlatform::IsMarkedAsDamaged( const FString& fileName ) { return SaveExists( fileName ) && Disk().FileExists( *GetDamageMarkName( fileName ) ); }

bool FKRSavePlatform::IsOfNewerGame( const FString& fileName )
{
	const TUniquePtr<FArchive> Reader( IFileManager::Get().CreateFileReader( *fileName, FILEREAD_Silent ) );
	int32 HeaderVersion = 0;
	if( Reader )
	{
		*Reader << HeaderVersion;
	}
	if( HeaderVersion > FSaveHeader::EVersion::Latest )
	{
		return HeaderVersion <= MAX_uint8; // Versions count up by one, so this is no header at all if the number is large.
	}
	FSaveHeader Header;
	return UKRSaveSession::PeekAtFileHeader( fileName, Header ) && Header.SaveVersion > FSaveCustomVersion::LatestVersion;
}

FText FKRSavePlatform::GetReasonToKeep( const FString& fileName )
{
	if( !SaveExists( fileName ) )
	{
		return FText();
	}
	if( IsOfNewerGame( fileName ) )
	{
		return NSLOCTEXT( "SaveSystem", "SaveOfNewerGame", "A newer version of the game has written the save of this name. Save under another name." );
	}
	if( IsMarkedAsDamaged( fileName ) )
	{
		return FText::Format( NSLOCTEXT( "SaveSystem", "DamagedSave",
								  "The save of this name could not be loaded whole, and may still be repaired. Save under another name, or delete {0} first." ),
			FText::FromString( GetDamageMarkName( fileName ) ) );
	}
	return FText();
}
