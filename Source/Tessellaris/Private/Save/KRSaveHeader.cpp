/*
 * Reads and writes the header of a save, which can be listed without loading the world behind it.
 * SerializeHeader handles the version number first and registers it with the archive, and
 * operator<< then uses it to decide which fields the file holds. The same code serves both
 * directions, so the order of its statements is the file format. NetSerialize is a separate form
 * without versions.
 */
#include "Save/KRSaveHeader.h"

#include "HAL/FileManager.h"
#include "KRLogCategories.h"
#include "Save/KRSaveSession.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRSaveHeader )

const FGuid FSaveHeader::VersionGuid( 0xC8C4A4F3, 0x3E26BC10, 0x53F8040C, 0x724A7A38 );

// Fields that an older file lacks keep these values. A header read from a file without an
// identifier therefore gets a new one each time.
FSaveHeader::FSaveHeader()
	: MapName( TEXT( "INVALID_MAP" ) )
	, MapOptions( TEXT( "INVALID_OPTIONS" ) )
	, SessionName( TEXT( "INVALID_SESSIONNAME" ) )
	, SaveDateTime( 0 )
	, ModMetadata( TEXT( "INVALID_METADATA" ) )
	, SaveIdentifier( FGuid::NewGuid().ToString( EGuidFormats::Short ) )
{}

FArchive& operator<<( FArchive& ar, FSaveHeader& header )
{
	using EVersion = FSaveHeader::EVersion;
	const int32 Version = ar.CustomVer( FSaveHeader::VersionGuid );

	ar << header.SaveVersion << header.BuildVersion << header.MapName << header.MapOptions;
	if( Version >= EVersion::SessionNameAndDate )
	{
		ar << header.SessionName;
	}
	else if( Version >= EVersion::SessionIdAsNumber )
	{
		// Files of this age identify the session by a number, so 42 becomes the name "42".
		int32 SessionId = 0;
		ar << SessionId;
		header.SessionName = FString::FromInt( SessionId );
	}
	if( Version >= EVersion::PlayDuration )
	{
		ar << header.PlayDurationSeconds;
	}
	if( Version >= EVersion::SessionNameAndDate )
	{
		ar << header.SaveDateTime;
	}
	if( Version >= EVersion::ReservedByte )
	{
		// The byte has no meaning but takes up room in the file; skipping it would shift all later
		// fields.
		uint8 Reserved = 0;
		ar << Reserved;
	}
	if( Version >= EVersion::EditorObjectVersion )
	{
		ar << header.EditorObjectVersion;
	}
	if( Version >= EVersion::Mods )
	{
		ar << header.ModMetadata << header.IsModdedSave;
	}
	if( Version >= EVersion::SaveIdentifier )
	{
		ar << header.SaveIdentifier;
	}
	if( Version >= EVersion::PartitionedWorld )
	{
		ar << header.IsPartitionedWorld;
	}
	if( Version >= EVersion::DataHash )
	{
		ar << header.SaveDataHash;
		// Checked only after a successful read, since a file that ends early would also leave the
		// hash invalid.
		if( ar.IsLoading() && !ar.IsError() && !header.SaveDataHash.IsValid() )
		{
			UE_LOG( LogSave, Warning,
				TEXT( "Stored hash for save game data was null, save has been edited by a thrid party application, or it has been corrupted." ) );
			header.IsEditedSave = true;
		}
	}
	if( Version >= EVersion::CreativeMode )
	{
		ar << header.IsCreativeModeEnabled;
	}
	return ar;
}

bool FSaveHeader::NetSerialize( FArchive& Ar, UPackageMap* map, bool& out_success )
{
	// Sender and receiver must agree on this order. SaveName is sent here although operator<<
	// leaves it out.
	Ar << SaveVersion << BuildVersion << MapName << MapOptions << SessionName << PlayDurationSeconds << SaveDateTime << SaveName << SaveIdentifier
	   << IsPartitionedWorld << IsCreativeModeEnabled;
	return true;
}

bool UKRSaveSession::SerializeHeader( FArchive& ar, FSaveHeader& header )
{
	// Saving writes this value; loading replaces it with the one in the file.
	int32 Version = FSaveHeader::EVersion::Latest;
	ar << Version;
	if( ar.IsError() || Version < FSaveHeader::EVersion::Oldest || Version > FSaveHeader::EVersion::Latest )
	{
		return false;
	}
	// Must come before the header, because operator<< asks the archive for this version.
	ar.SetCustomVersion( FSaveHeader::VersionGuid, Version, TEXT( "SaveHeaderVersion" ) );
	ar << header;
	return !ar.IsError() && header.SaveVersion >= FSaveHeader::OldestSupportedSaveVersion;
}

bool UKRSaveSession::PeekAtFileHeader( const FString& filePath, FSaveHeader& out_header )
{
	UE_LOG( LogSave, Log, TEXT( "PeekAtFileHeader" ) );
	const TUniquePtr<FArchive> Reader( IFileManager::Get().CreateFileReader( *filePath, FILEREAD_Silent ) );
	return Reader && SerializeHeader( *Reader, out_header );
}
