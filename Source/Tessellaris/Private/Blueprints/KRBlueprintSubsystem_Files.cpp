// The blueprint files of a session: where they lie, and how they are read, written and listed.

#include "Blueprints/KRBlueprintDescriptor.h"
#include "Blueprints/KRBlueprintSubsystem.h"
#include "CoreGlobals.h"
#include "Engine/World.h"
#include "HAL/FileManager.h"
#include "HAL/PlatformFileManager.h"
#include "HAL/PlatformMisc.h"
#include "KRConstants.h"
#include "KRGameInstance.h"
#include "KRGameState.h"
#include "KRLogCategories.h"
#include "Misc/CommandLine.h"
#include "Misc/FileHelper.h"
#include "Misc/Parse.h"
#include "Misc/Paths.h"
#include "Misc/SecureHash.h"
#include "Save/KRArchiveCount.h"
#include "Save/KRCompressedArchive64.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveArchiveProxies.h"
#include "Save/KRSaveSystem.h"
#include "Serialization/ArchiveSaveCompressedProxy.h"
#include "Serialization/MemoryReader.h"
#include "Serialization/MemoryWriter.h"

namespace
{
	/** Puts a new file in the place of the old one when all of its bytes have reached the disk. If that fails, the old file is left as it is. */
	bool ReplaceFile( const FString& path, const TArray<uint8>& bytes )
	{
		IPlatformFile& Disk = FPlatformFileManager::Get().GetPlatformFile();
		IFileManager& Files = IFileManager::Get();
		const FString NewPath = path + TEXT( ".new" ); // No listing finds this name.
		// The folder of a session need not exist before its first file is written.
		Disk.CreateDirectoryTree( *FPaths::GetPath( path ) );
		TUniquePtr<IFileHandle> NewFile( Disk.OpenWrite( *NewPath ) );
		// The full flush makes the system put the bytes on the disk before the rename. Without it,
		// a power failure could leave the new name pointing to an incomplete file.
		const bool IsWritten = NewFile && NewFile->Write( bytes.GetData(), bytes.Num() ) && NewFile->Flush( true );
		// The handle has to be closed before the move, since Windows does not rename a file that
		// is open in this way.
		NewFile.Reset();
		// Move replaces an existing target by default. The read-only test comes before it, so a
		// file that the player has protected is kept.
		if( IsWritten && !Files.IsReadOnly( *path ) && Files.Move( *path, *NewPath ) )
		{
			return true;
		}
		// Clears away the unfinished file. It may not exist if it could not be opened, so its
		// absence is no error and nothing is logged.
		Files.Delete( *NewPath, false, false, true );
		return false;
	}

	/** Returns the names of the files with this extension, without it. */
	TArray<FString> ListNames( const FString& folder, const TCHAR* extension )
	{
		TArray<FString> Names;
		IFileManager::Get().FindFiles( Names, *folder, extension );
		for( FString& Name : Names )
		{
			// The extension includes its dot, as the callers append it directly to a name. With
			// ".abc", "Tower.abc" loses four characters and becomes "Tower".
			Name.LeftChopInline( FCString::Strlen( extension ) );
		}
		// The order in which a file system lists its files is not defined, so sorting gives the
		// same order each time.
		Names.Sort();
		return Names;
	}

	/** The most bytes that the buildings of a blueprint may take. It is far more than a designer holds, and keeps a small forged file from filling the memory. */
	constexpr int64 MaxContentSize = 256 * 1024 * 1024;

	/** Compresses the content into the form that follows the header in the file. */
	TArray<uint8> CompressContent( const FBlueprintSaveData& data )
	{
		TArray<uint8> Content;
		FMemoryWriter ContentWriter( Content );
		// The casts are needed because the archive operator takes a non-const reference for
		// reading and writing alike. A writer only reads the arrays. Each array is stored as a
		// 32-bit count followed by its bytes.
		ContentWriter << const_cast<TArray<uint8>&>( data.TOCBytes ) << const_cast<TArray<uint8>&>( data.DataBytes );

		TArray<uint8> Compressed;
		FArchiveSaveCompressedProxy Compressor( Compressed, NAME_Zlib );
		Compressor << Content;
		// Writes out what the proxy still holds in its buffer. Without it the end of the content
		// would be missing from the result.
		Compressor.Flush();
		return Compressed;
	}

	/** Returns whether all entries of the table of contents and their data records are complete, without creating any object. */
	bool AreRecordsWhole( const FBlueprintSaveData& data )
	{
		// The two streams are walked side by side, as each entry in the table of contents belongs
		// to one data record.
		FMemoryReader TOC( data.TOCBytes );
		FMemoryReader Data( data.DataBytes );
		int32 NumEntries = 0, NumRecords = 0;
		TOC << NumEntries;
		Data << NumRecords;
		// A blueprint without entries counts as damaged, and so do differing counts. The counts
		// are checked before the loop relies on them.
		if( NumEntries <= 0 || NumEntries != NumRecords || !CheckArchiveCount( TOC, NumEntries ) || !CheckArchiveCount( Data, NumRecords ) )
		{
			return false;
		}
		FTableOfContentsEntry Entry;
		for( int32 Index = 0; Index < NumEntries && !TOC.IsError() && !Data.IsError(); ++Index )
		{
			TOC << Entry;
			int32 NumBytes = 0;
			Data << NumBytes;
			if( CheckArchiveCount( Data, NumBytes ) )
			{
				// The record's bytes are stepped over and not interpreted. If the length was read
				// up to offset 8 and is 10, the next record starts at 18.
				Data.Seek( Data.Tell() + NumBytes );
			}
		}
		// Both streams must end exactly here, so surplus bytes count as damage just as missing
		// ones do.
		return !TOC.IsError() && !Data.IsError() && TOC.AtEnd() && Data.AtEnd();
	}

	/** Reads a whole blueprint file. Returns false if any part of it is damaged. */
	bool ReadBlueprint( const TArray<uint8>& bytes, FBlueprintSaveData& out_data )
	{
		FMemoryReader Reader( bytes );
		if( !AKRBlueprintSubsystem::SerializeBlueprintHeader( Reader, out_data.Header ) )
		{
			return false;
		}
		// The header is not compressed and its length varies, so the reader's position tells where
		// the compressed part begins. In a file of 1000 bytes with a header of 120, it is the last
		// 880.
		const int32 HeaderSize = static_cast<int32>( Reader.Tell() );
		const TArray64<uint8> Compressed( bytes.GetData() + HeaderSize, bytes.Num() - HeaderSize );

		// The content has the form of the bodies of older saves, whose length takes 32 bits.
		TArray64<uint8> Content;
		if( !UncompressSaveBody( Compressed, FSaveCustomVersion::LongCounts - 1, Content, MaxContentSize ) )
		{
			return false;
		}
		FMemoryReader64 ContentReader( Content );
		ContentReader << out_data.TOCBytes << out_data.DataBytes;
		// On failure out_data may be partly filled, so callers should read into a temporary and
		// take it over only on success.
		return !ContentReader.IsError() && ContentReader.AtEnd() && AreRecordsWhole( out_data );
	}
}

// --- Names ---

FString AKRBlueprintSubsystem::GetSessionBlueprintPath() const
{
	FString Folder;
	// A folder given on the command line comes before all others and is used as it is, without a
	// subfolder for the session. A relative one starts from the project folder.
	if( FParse::Value( FCommandLine::Get(), TEXT( "KRBlueprintDir=" ), Folder ) )
	{
		Folder = FPaths::ConvertRelativePathToFull( FPaths::ProjectDir(), Folder );
		IFileManager& Files = IFileManager::Get();
		// Without its folder the process is asked to stop with exit code 1. The last condition
		// keeps the error from being repeated while the shutdown is already under way, since this
		// method runs for every path that is built.
		if( !Files.DirectoryExists( *Folder ) && !Files.MakeDirectory( *Folder, true ) && !IsEngineExitRequested() )
		{
			UE_LOG( LogFactoryBlueprint, Error, TEXT( "Failed to create Blueprint Directory: %s" ), *Folder );
			FPlatformMisc::RequestExitWithStatus( false, 1 );
		}
		return Folder;
	}

	const UWorld* const World = GetWorld();
	const UKRGameInstance* const Game = World->GetGameInstance<UKRGameInstance>();
	FString Root = Game ? Game->GetBlueprintDirectory() : FString();
	if( Root.IsEmpty() )
	{
		Root = UKRSaveSystem::GetSaveDirectoryPath() / KRFileName::BlueprintFolder;
	}
	FString SessionName;
	if( World->IsPlayInEditor() )
	{
		// In the editor the server and a client can run on the same machine, so each gets its own
		// folder and a client's files do not mix with the server's.
		SessionName = HasAuthority() ? KRFileName::EditorSessionFolder : KRFileName::EditorClientSessionFolder;
	}
	else if( const AKRGameState* const GameState = AKRGameState::Get( World ) )
	{
		SessionName = GameState->GetSessionName();
	}
	return Root / SanitizeBlueprintFolderName( SessionName );
}

FString AKRBlueprintSubsystem::SanitizeBlueprintFileName( const FString& name )
{
	// No separator may remain, or a name could lead into another folder. Different names can
	// become the same file name this way: "a/b" and "ab" both give "ab".
	return FPaths::MakeValidFileName( name ).Replace( TEXT( "/" ), TEXT( "" ) ).Replace( TEXT( "\\" ), TEXT( "" ) );
}

FString AKRBlueprintSubsystem::SanitizeBlueprintFolderName( const FString& name )
{
	FString Folder = SanitizeBlueprintFileName( name );
	// Windows ignores dots at the end of a folder name, and a name of dots alone would mean the
	// current or the parent folder. "Base.." becomes "Base". File names need no such step because
	// an extension follows.
	while( Folder.RemoveFromEnd( TEXT( "." ) ) )
	{
	}
	return Folder;
}

// Finds the spelling under which a blueprint already lies on the disk, so that saving "tower"
// reuses "Tower" and does not create a second file. The blueprint file is looked for before the
// config. If neither exists, the cleaned name is returned, which a new file then gets.
FString AKRBlueprintSubsystem::FindStoredName( const FString& blueprintName ) const
{
	const FString Folder = GetSessionBlueprintPath();
	const FString Name = SanitizeBlueprintFileName( blueprintName );
	for( const TCHAR* const Extension : { KRFileName::BlueprintExtension, KRFileName::BlueprintConfigExtension } )
	{
		if( IFileManager::Get().FileExists( *( Folder / Name + Extension ) ) )
		{
			return Name;
		}
		const TArray<FString> Names = ListNames( Folder, Extension );
		// This comparison ignores case, which finds files that an exact lookup misses on a
		// case-sensitive file system.
		if( const FString* const InAnotherCase = Names.FindByKey( Name ) )
		{
			return *InAnotherCase;
		}
	}
	return Name;
}

FString AKRBlueprintSubsystem::GetBlueprintFilePath( const FString& blueprintName, const TCHAR* extension ) const
{
	// The slash operator binds more tightly than the plus, so the extension is appended to the
	// name without a separator.
	return GetSessionBlueprintPath() / FindStoredName( blueprintName ) + extension;
}

FString AKRBlueprintSubsystem::ComputeBlueprintFileHash( const TArray<uint8>& bytes ) { return FMD5::HashBytes( bytes.GetData(), bytes.Num() ); }

void AKRBlueprintSubsystem::CopyMissingFiles( const FString& fromFolder, const FString& toFolder )
{
	for( const TCHAR* const Extension : { KRFileName::BlueprintExtension, KRFileName::BlueprintConfigExtension } )
	{
		// Listed once, before anything is copied. Names that the target already has, in any case,
		// are skipped, so its own files are not overwritten.
		const TArray<FString> ExistingNames = ListNames( toFolder, Extension );
		for( const FString& Name : ListNames( fromFolder, Extension ) )
		{
			TArray<uint8> Bytes;
			const bool IsMissing = !ExistingNames.Contains( Name );
			// The order of the conditions matters: only a missing file is loaded, and only a
			// loaded one is written. The warning therefore concerns failed writes, while a file
			// that cannot be loaded is passed over.
			if( IsMissing && FFileHelper::LoadFileToArray( Bytes, *( fromFolder / Name + Extension ) ) && !ReplaceFile( toFolder / Name + Extension, Bytes ) )
			{
				UE_LOG( LogFactoryBlueprint, Warning, TEXT( "The blueprint file '%s' cannot be copied to %s" ), *Name, *toFolder );
			}
		}
	}
}

// --- Whole files ---

bool AKRBlueprintSubsystem::LoadFileFromDisk( const FString& fileName, const TCHAR* extension, TArray<uint8>& out_bytes ) const
{
	const FString Path = GetBlueprintFilePath( fileName, extension );
	if( !IFileManager::Get().FileExists( *Path ) )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "Failed to Read Blueprint from Disc, Does not exist. %s" ), *Path );
		return false;
	}
	// The read is silent because the warning below reports the failure with its path.
	if( !FFileHelper::LoadFileToArray( out_bytes, *Path, FILEREAD_Silent ) )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "Failed to Read Blueprint from Disc, LoadFileToArray Failure. %s" ), *Path );
		return false;
	}
	return true;
}

bool AKRBlueprintSubsystem::WriteFileToDisk( const FString& fileName, const TCHAR* extension, const TArray<uint8>& bytes ) const
{
	const bool IsWritten = ReplaceFile( GetBlueprintFilePath( fileName, extension ), bytes );
	if( IsWritten )
	{
		UE_LOG( LogFactoryBlueprint, Log, TEXT( "Wrote File: %s to disk with data size: %i" ), *fileName, bytes.Num() );
	}
	else
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "Failed Write File: %s with file Size: %i" ), *fileName, bytes.Num() );
	}
	return IsWritten;
}

// --- Blueprints ---

bool AKRBlueprintSubsystem::WriteBlueprintToDisk( const FBlueprintRecord& record )
{
	const FString Name = FindStoredName( record.BlueprintName );
	const FString Path = GetSessionBlueprintPath() / Name + KRFileName::BlueprintExtension;
	UE_LOG( LogFactoryBlueprint, Log, TEXT( "Beginning Write of Blueprint with path: %s" ), *Path );
	// ReplaceFile refuses such a file as well. Testing here gives the player's log the real reason
	// and saves the compression.
	if( IFileManager::Get().IsReadOnly( *Path ) )
	{
		UE_LOG( LogFactoryBlueprint, Error, TEXT( "Failed To Write %s Blueprint to Disk. File is READ ONLY" ), *Path );
		return false;
	}
	// Counts what CompressContent will store: two 32-bit counts and both arrays. With 100 and 400
	// bytes that is 508. The sum is made in 64 bits, since two large arrays could overflow an
	// int32. The limit is the one that ReadBlueprint unpacks under.
	const int64 ContentSize = int64( 2 * sizeof( int32 ) ) + mStoredBlueprintData.TOCBytes.Num() + mStoredBlueprintData.DataBytes.Num();
	if( Name.IsEmpty() || mStoredBlueprintData.Header.BlueprintName.IsEmpty() || mStoredBlueprintData.TOCBytes.IsEmpty()
		|| mStoredBlueprintData.DataBytes.IsEmpty() || ContentSize > MaxContentSize )
	{
		UE_LOG( LogFactoryBlueprint, Error, TEXT( "Failed To Write %s Blueprint to Disk. Invalid Data!" ), *Path );
		return false;
	}

	TArray<uint8> File;
	FMemoryWriter Writer( File );
	// The header goes in front and stays uncompressed, so that listings can read it without
	// unpacking the content.
	SerializeBlueprintHeader( Writer, mStoredBlueprintData.Header );
	File.Append( CompressContent( mStoredBlueprintData ) );
	if( !ReplaceFile( Path, File ) )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "Failed To Write %s Blueprint to Disk!" ), *Path );
		return false;
	}
	// Taken from the bytes just written, so the manifest describes exactly the file on the disk.
	// The manifest is changed only after the file has been replaced, and a failed write leaves the
	// old entry in force.
	const FString Hash = ComputeBlueprintFileHash( File );
	UE_LOG( LogFactoryBlueprint, Log, TEXT( "File Data Num: %i, SERVER HASH: %s" ), File.Num(), *Hash );

	// The blueprint is stored, whatever happens to its description.
	WriteBlueprintConfigToDisk( record );
	RemoveRawDataForFile( Name );
	AddOrModifyEntryToServerManifest( Name, Hash );
	return true;
}

bool AKRBlueprintSubsystem::WriteBlueprintConfigToDisk( const FBlueprintRecord& record )
{
	const FString Path = GetBlueprintFilePath( record.BlueprintName, KRFileName::BlueprintConfigExtension );
	if( IFileManager::Get().IsReadOnly( *Path ) )
	{
		UE_LOG( LogFactoryBlueprint, Error, TEXT( "Failed To Write %s BPConfig to Disk. File is READ ONLY" ), *Path );
		return false;
	}
	TArray<uint8> Bytes;
	FMemoryWriter Writer( Bytes );
	// The same function reads and writes configs, so it needs a record it may modify, and the
	// caller's is const.
	FBlueprintRecord Written = record;
	SerializeBlueprintConfig( Writer, Written );
	return WriteFileToDisk( record.BlueprintName, KRFileName::BlueprintConfigExtension, Bytes );
}

bool AKRBlueprintSubsystem::ReadBlueprintFromDisc( const FString& blueprintName )
{
	TArray<uint8> File;
	if( !LoadFileFromDisk( blueprintName, KRFileName::BlueprintExtension, File ) )
	{
		return false;
	}
	// A blueprint is read for its preview, and again whenever it is built.
	FString Hash = ComputeBlueprintFileHash( File );
	// Equal hashes mean that the stored data came from the same bytes, so unpacking is skipped.
	// The name is still set anew, because a file with the same content may lie under another name.
	if( Hash == mStoredBlueprintHash )
	{
		mStoredBlueprintData.Header.BlueprintName = FindStoredName( blueprintName );
		return true;
	}
	// Read into a local, so that a damaged file leaves the blueprint stored before and its hash
	// intact.
	FBlueprintSaveData Data;
	if( !ReadBlueprint( File, Data ) )
	{
		UE_LOG( LogFactoryBlueprint, Warning, TEXT( "The blueprint file '%s' is damaged" ), *blueprintName );
		return false;
	}
	Data.Header.BlueprintName = FindStoredName( blueprintName );
	// The data and the hash are replaced together, because the shortcut above trusts the hash to
	// describe the data.
	mStoredBlueprintData = MoveTemp( Data );
	mStoredBlueprintHash = MoveTemp( Hash );
	return true;
}

// --- Listings ---

void AKRBlueprintSubsystem::FindBlueprintHeaders( const FString& folder, TArray<FBlueprintHeader>& out_headers ) const
{
	for( const FString& Name : ListNames( folder, KRFileName::BlueprintExtension ) )
	{
		FBlueprintHeader Header;
		const TUniquePtr<FArchive> File( IFileManager::Get().CreateFileReader( *( folder / Name + KRFileName::BlueprintExtension ), FILEREAD_Silent ) );
		// Headers already in the output win over files of the same name, so a caller can search
		// several folders in order of precedence into one array.
		const bool IsListed = out_headers.ContainsByPredicate( [ &Name ]( const FBlueprintHeader& header ) { return header.BlueprintName == Name; } );
		// Only the header is read here. Damage in the compressed part shows up later, in
		// ReadBlueprintFromDisc.
		if( !IsListed && File && SerializeBlueprintHeader( *File, Header ) )
		{
			// The file name counts, not the name stored inside, so a file renamed on the disk is
			// listed under its new name.
			Header.BlueprintName = Name;
			out_headers.Add( MoveTemp( Header ) );
		}
	}
}

void AKRBlueprintSubsystem::EnumerateBlueprints()
{
	mCachedHeaders.Reset();
	FindBlueprintHeaders( GetSessionBlueprintPath(), mCachedHeaders );
}

void AKRBlueprintSubsystem::EnumerateBlueprintConfigs()
{
	mBlueprintRecords.Reset();
	for( const FString& Name : ListNames( GetSessionBlueprintPath(), KRFileName::BlueprintConfigExtension ) )
	{
		ReadBlueprintConfigFromDisk( Name );
	}
}

void AKRBlueprintSubsystem::ReadBlueprintConfigFromDisk( const FString& name )
{
	// The old record goes first. If the config has been deleted or cannot be read, the blueprint
	// is then left without a record and not with an outdated one.
	mBlueprintRecords.RemoveAll( [ &name ]( const FBlueprintRecord& record ) { return record.BlueprintName == name; } );
	FBlueprintRecord Record;
	const TUniquePtr<FArchive> File(
		IFileManager::Get().CreateFileReader( *( GetSessionBlueprintPath() / name + KRFileName::BlueprintConfigExtension ), FILEREAD_Silent ) );
	if( File && SerializeBlueprintConfig( *File, Record ) )
	{
		Record.BlueprintName = name;
		mBlueprintRecords.Add( MoveTemp( Record ) );
	}
}

void AKRBlueprintSubsystem::RefreshDescriptor( const FBlueprintHeader& header )
{
	if( UKRBlueprintDescriptor* const Descriptor = FindBlueprintDescriptor( header.BlueprintName ) )
	{
		// An existing descriptor takes over only the header. Its record and its place in the menu
		// stay as they are.
		Descriptor->InitializeHeaderInfo( header );
	}
	// A client shows only what the server has. Its folder may hold more, for instance what was deleted while it was away.
	else if( HasAuthority() || FindManifestEntry( mServerManifest, header.BlueprintName ) )
	{
		FBlueprintRecord Record;
		FindOrAddBlueprintRecordFromHeader( header, Record );
		// Has to come after the record is fetched, because it overwrites the category pointers in
		// it, and before the descriptor is created, which is placed according to them.
		AssignCategoryAndSubcategoryToBlueprintRecord( Record );
		CreateBlueprintDescriptor( Record, header, false );
	}
}

// Brings one blueprint up to date after its file has changed. If the file is gone or its header
// unreadable, nothing is touched.
void AKRBlueprintSubsystem::RefreshBlueprint( const FString& name )
{
	const FString StoredName = FindStoredName( name );
	const TUniquePtr<FArchive> File(
		IFileManager::Get().CreateFileReader( *( GetSessionBlueprintPath() / StoredName + KRFileName::BlueprintExtension ), FILEREAD_Silent ) );
	FBlueprintHeader Header;
	if( File && SerializeBlueprintHeader( *File, Header ) )
	{
		Header.BlueprintName = StoredName;
		UpdateCachedHeader( Header );
		// Must precede RefreshDescriptor, which takes the record for a new descriptor from
		// mBlueprintRecords.
		ReadBlueprintConfigFromDisk( StoredName );
		RefreshDescriptor( Header );
	}
}

// Headers and configs are both read before the loop, since creating a descriptor needs its record.
// Descriptors whose files have disappeared are not removed here.
void AKRBlueprintSubsystem::RefreshBlueprintsAndDescriptors()
{
	EnumerateBlueprints();
	EnumerateBlueprintConfigs();
	for( const FBlueprintHeader& Header : mCachedHeaders )
	{
		RefreshDescriptor( Header );
	}
	// Runs last, so that it also covers the descriptors created in the loop.
	RefreshBlueprintRecipeRequirements();
}
