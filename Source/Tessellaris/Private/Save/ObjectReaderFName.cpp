#include "Save/ObjectReaderFName.h"

#include "Engine/World.h"
#include "GameFramework/Info.h"
#include "KRLogCategories.h"
#include "KRSubsystem.h"
#include "KRWorldSettings.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveSession.h"
#include "UObject/SoftObjectPath.h"

bool SetPackageVersionOfOldSave( FArchive& ar, int32 saveVersion )
{
	if( saveVersion >= FSaveCustomVersion::PresentEngine )
	{
		return false;
	}
	ar.SetUEVer( FPackageFileVersion( 522, EUnrealEngineObjectUE5Version( 1000 ) ) );
	return true;
}

static void SetSaveVersion( FArchive& ar, int32 saveVersion )
{
	// An archive assumes the latest version. Every object gets an archive of its own, so not setting that version saves an allocation for each.
	if( saveVersion != FSaveCustomVersion::LatestVersion )
	{
		ar.SetCustomVersion( FSaveCustomVersion::GUID, saveVersion, TEXT( "SaveVersion" ) );
	}
}

/**
 * Returns whether a load is sure to start this object from the values of its archetype, so that values equal to them need not be saved.
 * That is not so for what came with a level or is made while the world starts, nor for a subobject that its owner may set up without a template.
 */
static bool IsLoadedFromArchetype( const UObject* object )
{
	const AActor* const Actor = object->IsA<AActor>() ? CastChecked<AActor>( object ) : object->GetTypedOuter<AActor>();
	if( !Actor || Actor->HasAnyFlags( RF_WasLoaded ) || Actor->IsA<AInfo>() || Actor->IsA<AKRSubsystem>() )
	{
		return false;
	}
	return Actor == object || !object->GetArchetype()->HasAnyFlags( RF_ClassDefaultObject );
}

// ---------------------------------------------------------------------------------------------------------------------

FObjectWriterFName::FObjectWriterFName( UObject* object, TArray<uint8>& bytes, int32 saveVersion )
	: FObjectWriter( bytes )
{
	ArIgnoreClassRef = false;
	ArIgnoreArchetypeRef = false;
	ArIsSaveGame = true;
	ArNoDelta = ArNoIntraPropertyDelta = !IsLoadedFromArchetype( object );
	SetIsPersistent( false );
	SetSaveVersion( *this, saveVersion );
	object->Serialize( *this );
}

FArchive& FObjectWriterFName::operator<<( UObject*& value )
{
	thread_local FObjectReferenceDisc Reference;
	Reference.Set( value );
	return *this << Reference;
}

// ---------------------------------------------------------------------------------------------------------------------

FObjectReaderFName::FObjectReaderFName(
	UObject* object, const TArray<uint8>& bytes, int32 saveVersion, UWorld* world, FPackageFileVersion packageVersion, bool needsPartitionedWorldFixup )
	: FObjectReader( bytes )
	, mWorld( world )
	, mNeedsPartitionedWorldFixup( needsPartitionedWorldFixup )
{
	ArIgnoreClassRef = false;
	ArIgnoreArchetypeRef = false;
	ArIsSaveGame = true;
	SetIsLoading( true );
	SetIsPersistent( false );
	SetUEVer( packageVersion );
	SetSaveVersion( *this, saveVersion );
	SetPackageVersionOfOldSave( *this, saveVersion );
	object->Serialize( *this );
}

FArchive& FObjectReaderFName::operator<<( UObject*& value )
{
	value = nullptr;
	FObjectReferenceDisc Reference;
	*this << Reference;
	if( IsError() )
	{
		return *this;
	}
	const AKRWorldSettings* const WorldSettings = mNeedsPartitionedWorldFixup ? Cast<AKRWorldSettings>( mWorld->GetWorldSettings() ) : nullptr;
	if( WorldSettings )
	{
		Reference = UKRSaveSession::FixupObjectReferenceForPartitionedWorld( Reference, WorldSettings );
	}
	if( !Reference.LevelName.IsEmpty() || !Reference.PathName.IsEmpty() )
	{
		value = Reference.Resolve( mWorld );
		if( !value )
		{
			value = ResolveObjectWithRedirect( Reference );
		}
	}
	return *this;
}

UObject* FObjectReaderFName::ResolveObjectWithRedirect( FObjectReferenceDisc& reference ) const
{
	UE_LOG( LogSave, Verbose, TEXT( "Failed to Resolve Object Ref in ObjectReader with name %s" ), *reference.PathName );
	FString OuterPath, Name, NewOuterPath;
	reference.ParseObjectNameAndPath( OuterPath, Name );
	if( !FObjectReferenceDisc::FindRedirect( OuterPath, NewOuterPath ) )
	{
		return nullptr;
	}
	const FString OldPath = reference.PathName;
	UE_LOG( LogSave, VeryVerbose, TEXT( "Found Redirect for Outer %s with new outer %s" ), *OldPath, *NewOuterPath );
	reference.PathName = NewOuterPath + TEXT( "." ) + Name;
	UObject* const Object = reference.Resolve( mWorld );
	UE_CLOG( Object, LogSave, Verbose, TEXT( "Object Ref in ObjectReader was resolved using Redirect with name %s" ), *OldPath );
	return Object;
}

void FObjectReaderFName::SerializeObjectWithoutLoading( FArchive& ar, FSoftObjectPath& out_path )
{
	FObjectReferenceDisc Reference;
	ar << Reference;
	if( Reference.LevelName.IsEmpty() && !Reference.IsNullptr() )
	{
		out_path.SetPath( Reference.PathName );
	}
	else
	{
		out_path.Reset();
	}
}
