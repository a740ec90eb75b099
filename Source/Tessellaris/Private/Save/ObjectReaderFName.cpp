#include "Save/ObjectReaderFName.h"

#include "Buildables/KRBuildable.h"
#include "Engine/World.h"
#include "GameFramework/Info.h"
#include "KRLogCategories.h"
#include "KRSubsystem.h"
#include "KRWorldSettings.h"
#include "Misc/ScopeExit.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveSession.h"
#include "UObject/SoftObjectPath.h"
#include "UObject/UObjectGlobals.h"
#include "WheeledVehicles/KRVehicle.h"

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

static const AActor* FindOwningActor( const UObject* object )
{
	const AActor* const Actor = Cast<AActor>( object );
	return Actor ? Actor : object->GetTypedOuter<AActor>();
}

bool IsDismantled( const UObject* object )
{
	const AActor* const Actor = object ? FindOwningActor( object ) : nullptr;
	const AKRBuildable* const Building = Cast<AKRBuildable>( Actor );
	const AKRVehicle* const Vehicle = Cast<AKRVehicle>( Actor );
	return ( Building && Building->GetIsDismantled() ) || ( Vehicle && Vehicle->GetIsDismantled() );
}

/**
 * Returns whether a load starts this object from the values of its archetype, so that values equal to them need not be saved.
 * That is not so for what came with a level or is made while the world starts, nor for a subobject that its owner may set up without a template.
 */
static bool IsLoadedFromArchetype( const UObject* object )
{
	const AActor* const Actor = FindOwningActor( object );
	if( !Actor || Actor->HasAnyFlags( RF_WasLoaded ) || Actor->IsA<AInfo>() || Actor->IsA<AKRSubsystem>() )
	{
		return false;
	}
	return Actor == object || !object->GetArchetype()->HasAnyFlags( RF_ClassDefaultObject );
}

namespace
{
	/** Writes the saved values in which an archetype differs from its instance. References to the archetype's subobjects lead to those of the instance. */
	class FArchetypeValueWriter : public FObjectWriter
	{
	public:
		FArchetypeValueWriter( UObject* archetype, UObject* instance, TArray<uint8>& bytes )
			: FObjectWriter( bytes )
			, mActor( const_cast<AActor*>( FindOwningActor( instance ) ) )
		{
			ArIsSaveGame = true;
			ArNoIntraPropertyDelta = true;
			UClass* const Class = archetype->GetClass();
			Class->SerializeTaggedProperties( *this, reinterpret_cast<uint8*>( archetype ), Class, reinterpret_cast<uint8*>( instance ) );
		}

		using FObjectWriter::operator<<;
		FArchive& operator<<( UObject*& value ) override
		{
			UObject* Counterpart = FindCounterpart( value );
			return FObjectWriter::operator<<( Counterpart );
		}

	private:
		/** Returns what the instance's actor has in the place of a part of its archetype. Any other object stands for itself. */
		UObject* FindCounterpart( UObject* object ) const
		{
			if( !object || !object->IsTemplate() )
			{
				return object;
			}
			if( object->IsA<AActor>() )
			{
				return mActor->IsBasedOnArchetype( object ) ? mActor : object;
			}
			UObject* const Outer = FindCounterpart( object->GetOuter() );
			if( Outer == object->GetOuter() )
			{
				return object;
			}
			return Outer ? FindObjectFast<UObject>( Outer, object->GetFName() ) : nullptr;
		}

		AActor* mActor;
	};

	/** Applies what an FArchetypeValueWriter wrote to the instance. */
	class FArchetypeValueReader : public FObjectReader
	{
	public:
		FArchetypeValueReader( UObject* instance, const TArray<uint8>& bytes )
			: FObjectReader( bytes )
		{
			ArIsSaveGame = true;
			instance->GetClass()->SerializeTaggedProperties( *this, reinterpret_cast<uint8*>( instance ), nullptr, nullptr );
		}
	};
}

void ResetSavedValuesToArchetype( UObject* object, int32 saveVersion )
{
	// Since this version, a save leaves out the values that equal the archetype's. An older one may lack a property because the class did not have it yet.
	// The value from the spawn is then the best there is.
	constexpr int32 FirstVersionWithoutArchetypeValues = 46;
	if( saveVersion < FirstVersionWithoutArchetypeValues || !IsLoadedFromArchetype( object ) )
	{
		return;
	}
	// The values pass through an archive because a copy would also overwrite the members of a structure that are not saved.
	TArray<uint8> Bytes;
	FArchetypeValueWriter( object->GetArchetype(), object, Bytes );
	FArchetypeValueReader( object, Bytes );
}

// ---------------------------------------------------------------------------------------------------------------------

void SetUpForSavedState( FArchive& ar, const UObject* object )
{
	ar.ArIgnoreClassRef = false;
	ar.ArIgnoreArchetypeRef = false;
	ar.ArIsSaveGame = true;
	// Sets and maps are always written as changes to the archetype's, because that is what the reader builds them from.
	ar.ArNoDelta = !IsLoadedFromArchetype( object );
	ar.SetIsPersistent( false );
}

FObjectWriterFName::FObjectWriterFName( UObject* object, TArray<uint8>& bytes, int32 saveVersion )
	: FObjectWriter( bytes )
{
	SetUpForSavedState( *this, object );
	SetSaveVersion( *this, saveVersion );
	SetPackageVersionOfOldSave( *this, saveVersion );
	object->Serialize( *this );
}

FArchive& FObjectWriterFName::operator<<( UObject*& value )
{
	thread_local FObjectReferenceDisc Reference;
	Reference.Set( IsDismantled( value ) ? nullptr : value );
	return *this << Reference;
}

// ---------------------------------------------------------------------------------------------------------------------

FObjectReaderFName::FObjectReaderFName(
	UObject* object, const TArray<uint8>& bytes, int32 saveVersion, UWorld* world, FPackageFileVersion packageVersion, bool needsPartitionedWorldFixup )
	: FObjectReaderFName( object, bytes, saveVersion, world, packageVersion )
{
	mNeedsPartitionedWorldFixup = needsPartitionedWorldFixup;
	object->Serialize( *this );
}

FObjectReaderFName::FObjectReaderFName(
	const UObject* object, const TArray<uint8>& bytes, int32 saveVersion, UWorld* world, FPackageFileVersion packageVersion )
	: FObjectReader( bytes )
	, mWorld( world )
	, mObject( object )
{
	ArIgnoreClassRef = false;
	ArIgnoreArchetypeRef = false;
	ArIsSaveGame = true;
	SetIsLoading( true );
	SetIsPersistent( false );
	SetUEVer( packageVersion );
	SetSaveVersion( *this, saveVersion );
	SetPackageVersionOfOldSave( *this, saveVersion );
}

FArchive& FObjectReaderFName::operator<<( UObject*& value )
{
	UObject* const Before = value;
	ON_SCOPE_EXIT { value = KeepOwnPart( Before, value ); };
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
	const bool IsContent = Reference.LevelName.IsEmpty();
	if( IsContent && mLastContent && Reference.PathName == mLastContentPath )
	{
		value = mLastContent;
	}
	else if( !IsContent || !Reference.PathName.IsEmpty() )
	{
		value = Reference.Resolve( mWorld );
		if( !value )
		{
			value = ResolveObjectInNewCell( Reference );
		}
		if( !value )
		{
			value = ResolveObjectWithRedirect( Reference );
		}
		if( IsContent )
		{
			mLastContent = value;
			mLastContentPath = MoveTemp( Reference.PathName );
		}
	}
	return *this;
}

UObject* FObjectReaderFName::KeepOwnPart( UObject* before, UObject* read ) const
{
	const bool IsOwnPart = before && ( before->IsDefaultSubobject() ? before->IsIn( mObject ) : before->IsA<AKRSubsystem>() );
	const bool IsReplaced = IsOwnPart && read && read->IsA( before->GetClass() ) && read->IsIn( mObject ) && !read->IsDefaultSubobject();
	return IsOwnPart && !IsReplaced ? before : read;
}

UObject* FObjectReaderFName::ResolveObjectInNewCell( const FObjectReferenceDisc& reference ) const
{
	const AKRWorldSettings* const WorldSettings = mWorld && mWorld->IsPartitionedWorld() ? AKRWorldSettings::Get( mWorld ) : nullptr;
	if( !WorldSettings )
	{
		return nullptr;
	}
	const FObjectReferenceDisc Moved = UKRSaveSession::FixupObjectReferenceForPartitionedWorld( reference, WorldSettings );
	return Moved == reference ? nullptr : Moved.Resolve( mWorld );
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
