/*
 * Saves and loads objects through two archives: a table of contents, which says what objects there
 * are, and the data, which holds their values. On loading, the first proxy finds each object in
 * the world or makes it, and the second then fills it. The data names no objects, so both archives
 * must be processed in the same order, with null in the place of an object that was lost. Both
 * proxies take their versions from the inner archive through InitProxy and use the records of
 * FScratch. SerializeObjectChunk writes one range of a list to its own pair of buffers.
 */
#include "Save/KRSaveArchiveProxies.h"

#include "Buildables/KRConnectionComponent.h"
#include "Engine/Level.h"
#include "Engine/World.h"
#include "EngineUtils.h"
#include "GameFramework/GameModeBase.h"
#include "GameFramework/GameState.h"
#include "GameFramework/WorldSettings.h"
#include "KRLogCategories.h"
#include "KRSubsystem.h"
#include "Misc/EngineVersion.h"
#include "Misc/ScopeExit.h"
#include "Power/KRCircuitConnectionComponent.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveErrors.h"
#include "Save/KRSaveInterface.h"
#include "Save/KRSaveSession.h"
#include "Save/KRSaveSystem.h"
#include "Save/KRSavedObjects.h"
#include "Save/ObjectReaderFName.h"
#include "Serialization/MemoryWriter.h"
#include "UObject/CoreRedirects.h"
#include "UObject/UObjectHash.h"
#include "World/KRFoliageRemovalSubsystem.h"

namespace
{
	/** Records that a thread uses again and again: writing an object takes no memory of its own. */
	struct FScratch
	{
		FActorSaveHeader Actor;
		FObjectSaveHeader Object;
		FObjectSaveData Data;

		static FScratch& Get()
		{
			// One set for each thread, so chunks written on different threads do not share
			// records. The values of the last object remain in them until Reset.
			thread_local FScratch Scratch;
			return Scratch;
		}
	};

}

void KRSavedObjects::InitProxy( FArchive& proxy, FArchive& inner )
{
	// The operators below ask the archive they are given for the save version, so the proxy has to
	// answer with that of its inner archive.
	const int32 SaveVersion = inner.CustomVer( FSaveCustomVersion::GUID );
	proxy.SetCustomVersion( FSaveCustomVersion::GUID, SaveVersion, TEXT( "SaveVersion" ) );
	if( !SetPackageVersionOfOldSave( inner, SaveVersion ) )
	{
		proxy.SetUEVer( inner.UEVer() );
	}
}

// ---------------------------------------------------------------------------------------------------------------------
// Records

UClass* FObjectBaseSaveHeader::ResolveClass() const
{
	const auto Load = []( const FString& path ) -> UClass*
	{
		// A bare name would be looked for among all classes: saves hold full paths.
		return path.StartsWith( TEXT( "/" ) ) ? StaticLoadClass( UObject::StaticClass(), nullptr, *path ) : nullptr;
	};
	FString NewName;
	UClass* const Class = Load( ClassName );
	return Class || !UKRSaveSystem::FindNewClassName( ClassName, NewName ) ? Class : Load( NewName );
}

void FObjectBaseSaveHeader::Reset()
{
	ClassName.Reset();
	Reference.Reset();
}

FArchive& operator<<( FArchive& ar, FObjectBaseSaveHeader& header ) { return ar << header.ClassName << header.Reference; }

void FObjectSaveHeader::Reset()
{
	BaseHeader.Reset();
	OuterPathName.Reset();
}

FArchive& operator<<( FArchive& ar, FObjectSaveHeader& header ) { return ar << header.BaseHeader << header.OuterPathName; }

void FActorSaveHeader::Reset()
{
	ObjectHeader.Reset();
	Transform = FTransform3f::Identity;
	NeedTransform = false;
	WasPlacedInLevel = false;
}

FArchive& operator<<( FArchive& ar, FActorSaveHeader& header )
{
	// The transform is stored as ten floats in this fixed order: rotation, translation, scale. The
	// locals serve both directions; when loading, they are filled by the archive and only then put
	// together into the header.
	FQuat4f Rotation = header.Transform.GetRotation();
	FVector3f Translation = header.Transform.GetTranslation();
	FVector3f Scale = header.Transform.GetScale3D();
	ar << header.ObjectHeader << header.NeedTransform;
	ar << Rotation.X << Rotation.Y << Rotation.Z << Rotation.W;
	ar << Translation.X << Translation.Y << Translation.Z;
	ar << Scale.X << Scale.Y << Scale.Z;
	ar << header.WasPlacedInLevel;
	if( ar.IsLoading() )
	{
		header.Transform = FTransform3f( Rotation, Translation, Scale );
	}
	return ar;
}

void FTableOfContentsEntry::Reset()
{
	IsActor = false;
	Actor.Reset();
	Object.Reset();
}

FArchive& operator<<( FArchive& ar, FTableOfContentsEntry& entry )
{
	// The flag comes first because it decides which record follows. FArchiveObjectTOCProxy writes
	// and reads the same layout in Save and Load, so a change here must be made there.
	ar << entry.IsActor;
	return entry.IsActor ? ar << entry.Actor : ar << entry.Object;
}

FObjectSaveData::FObjectSaveData()
	: SaveVersion( FSaveCustomVersion::LatestVersion )
{}

void FObjectSaveData::Reset()
{
	SaveVersion = FSaveCustomVersion::LatestVersion;
	NeedsPartitionedWorldFixup = false;
	Bytes.Reset();
}

FArchive& operator<<( FArchive& ar, FObjectSaveData& data )
{
	const int32 SaveVersionOfAll = ar.CustomVer( FSaveCustomVersion::GUID );
	// Before DataWithVersion a save had one version for all of its objects, so that is given to
	// each object read from it.
	if( SaveVersionOfAll >= FSaveCustomVersion::DataWithVersion )
	{
		ar << data.SaveVersion << data.NeedsPartitionedWorldFixup;
	}
	else if( ar.IsLoading() )
	{
		data.SaveVersion = SaveVersionOfAll;
		data.NeedsPartitionedWorldFixup = false;
	}
	return ar << data.Bytes;
}

// ---------------------------------------------------------------------------------------------------------------------
// Table of contents

FArchiveObjectTOCProxy::FArchiveObjectTOCProxy( FArchive& innerArchive, UWorld* world )
	: FArchiveProxy( innerArchive )
	, mWorld( world )
{
	KRSavedObjects::InitProxy( *this, innerArchive );
}

FArchive& FArchiveObjectTOCProxy::operator<<( FObjectPtr& object )
{
	UObject* Object = object.Get();
	*this << Object;
	object = FObjectPtr( Object );
	return *this;
}

FArchive& FArchiveObjectTOCProxy::operator<<( UObject*& object )
{
	if( IsLoading() )
	{
		object = Load();
	}
	else
	{
		Save( object );
	}
	return *this;
}

void FArchiveObjectTOCProxy::Save( const UObject* object )
{
	check( object );
	FScratch& Scratch = FScratch::Get();
	const AActor* const Actor = Cast<AActor>( object );
	bool IsActor = Actor != nullptr;
	*this << IsActor;
	if( Actor )
	{
		FActorSaveHeader& Header = Scratch.Actor;
		Header.Reset();
		Header.ObjectHeader.Reference.Set( object );
		object->GetClass()->GetPathName( nullptr, Header.ObjectHeader.ClassName );
		Header.Transform = FTransform3f( Actor->GetActorTransform() );
		Header.NeedTransform = IKRSaveInterface::Execute_NeedTransform( const_cast<AActor*>( Actor ) );
		// RF_WasLoaded marks an actor that came with its map and was not spawned. Load does not
		// spawn such an actor again if it is missing.
		Header.WasPlacedInLevel = object->HasAnyFlags( RF_WasLoaded );
		*this << Header;
	}
	else
	{
		FObjectSaveHeader& Header = Scratch.Object;
		Header.Reset();
		Header.BaseHeader.Reference.Set( object );
		object->GetClass()->GetPathName( nullptr, Header.BaseHeader.ClassName );
		// Load needs the outer to make the object again. An actor's record has no such path, since
		// its level is in the reference.
		FObjectReferenceDisc::GetRelativePath( object->GetOuter(), Header.OuterPathName );
		*this << Header;
	}
}

namespace
{
	/**
	 * The game mode and the game state are spawned before the save is read, and get new names. Gives them their saved names back, because levels that stream in
	 * later refer to them by those names, too. If another object has the name, only the references of this load are redirected.
	 */
	void RedirectSingleton( UWorld* world, const UClass* objectClass, const FObjectReferenceDisc& reference )
	{
		const bool IsGameMode = objectClass->IsChildOf( AGameModeBase::StaticClass() );
		// At most two records are handled, which is enough for one game mode and one game state.
		// FKRLoadScope swaps the count, so each load has its own.
		if( UKRSaveSession::mRedirectedSingletonCount >= 2 || ( !IsGameMode && !objectClass->IsChildOf( AGameState::StaticClass() ) ) )
		{
			return;
		}
		if( const TActorIterator<AActor> Present( world, IsGameMode ? AGameModeBase::StaticClass() : AGameState::StaticClass() ); Present )
		{
			const FString SavedName = reference.GetTopLevelActorName();
			// Rename can't put an object on a name that is taken. If the present one already has
			// the saved name, the search finds that object itself, and no rename follows.
			if( !SavedName.IsEmpty() && !StaticFindObjectFast( nullptr, Present->GetOuter(), FName( *SavedName ) ) )
			{
				Present->Rename( *SavedName );
			}
			FString PresentPath;
			FObjectReferenceDisc::GetRelativePath( *Present, PresentPath );
			if( PresentPath != reference.PathName )
			{
				UE_LOG( LogSave, Log, TEXT( "Adding Redirect: OLDPathName %s. NewPathName %s." ), *reference.PathName, *PresentPath );
				FObjectReferenceDisc::AddRedirector( reference.PathName, PresentPath );
			}
		}
		++UKRSaveSession::mRedirectedSingletonCount;
	}

	bool IsTransformValid( const FTransform& transform )
	{
		// A rotation has to have length 1. A squared length of 1.005 passes, 1.02 fails, and so
		// does a quaternion of zeros, whose difference is 1.
		return !transform.ContainsNaN() && FMath::Abs( 1.0 - transform.GetRotation().SizeSquared() ) <= 0.01;
	}

	/** Returns whether the scale is beyond that of anything that a session spawns. A belt or track gets longer with its scale. */
	bool IsScaleHuge( const FTransform& transform )
	{
		constexpr double MaxScale = 100.0;
		return transform.GetScale3D().GetAbsMax() > MaxScale;
	}

	/** Takes an actor that is there to where it was saved. */
	void MoveActor( AActor* actor, const UClass* objectClass, const FTransform& transform )
	{
		// A map can have larger things than players build.
		const bool IsOwnScale = FVector3f( transform.GetScale3D() ).Equals( FVector3f( actor->GetActorScale3D() ) );
		// A scale of 150 is accepted if the actor already has it. An actor of scale 1 would not be
		// moved at all.
		if( IsTransformValid( transform ) && ( IsOwnScale || !IsScaleHuge( transform ) ) )
		{
			actor->SetActorTransform( transform, false, nullptr, ETeleportType::TeleportPhysics );
		}
		else
		{
			UE_LOG(
				LogSave, Error, TEXT( "Found object [%s] with invalid transform: %s. It stays where it is." ), *objectClass->GetName(), *transform.ToString() );
		}
	}

	/** Returns whether the class is one of a singleton, and the world has an actor of this class or of one that it is derived from. */
	bool HasSingleton( const UWorld* world, const UClass* actorClass )
	{
		bool IsFound = false;
		// The class itself is searched together with those derived from it, but each parent alone.
		// Otherwise two different subsystems would count as the same one, only because they share
		// AKRSubsystem. The walk ends at the first parent that IsSingleton does not accept.
		for( const UClass* Class = actorClass; KRSavedObjects::IsSingleton( Class ) && !IsFound; Class = Class->GetSuperClass() )
		{
			const auto Look = [ &IsFound, world ]( const UObject* object ) { IsFound |= IsValid( object ) && object->GetWorld() == world; };
			ForEachObjectOfClass( Class, Look, Class == actorClass );
		}
		return IsFound;
	}

	UObject* SpawnActor(
		UWorld* world, UClass* objectClass, const FActorSaveHeader& header, const FString& name, const UObject* found, UObject* outer, int32 saveVersion )
	{
		FActorSpawnParameters Parameters;
		Parameters.Name = FName( *name );
		Parameters.SpawnCollisionHandlingOverride = ESpawnActorCollisionHandlingMethod::AlwaysSpawn;
		// The file comes from outside: a name that is taken must not end the process.
		Parameters.NameMode = FActorSpawnParameters::ESpawnActorNameMode::Required_ErrorAndReturnNull;
		if( found )
		{
			UE_LOG( LogSave, Warning,
				TEXT( "TOC: Spawn Actor %s: Actor Pending Kill or GC was found. Spawning a new actor. SaveVersion: %i :: SaveVersion: %i" ), *name, saveVersion,
				FSaveCustomVersion::LatestVersion );
			// The invalid object still holds the name, so the engine may choose another one.
			Parameters.NameMode = FActorSpawnParameters::ESpawnActorNameMode::Requested;
		}
		// Back into its own level: others refer to it there.
		Parameters.OverrideLevel = Cast<ULevel>( outer );
		if( !Parameters.OverrideLevel && !header.ObjectHeader.Reference.LevelName.IsEmpty() )
		{
			Parameters.OverrideLevel = header.ObjectHeader.Reference.FindLevel( world );
		}
		// Unlike in MoveActor, there is no present place to keep, so a bad transform is repaired
		// instead of refused.
		const FTransform Transform = KRSavedObjects::RepairTransform( objectClass, header.ObjectHeader.ToString(), FTransform( header.Transform ) );
		return world->SpawnActor( objectClass, &Transform, Parameters );
	}

}

FTransform KRSavedObjects::RepairTransform( const UClass* objectClass, const FString& objectName, FTransform transform )
{
	// A NaN or a rotation that is not of length 1 costs the whole transform; an odd scale costs
	// only the scale.
	if( !IsTransformValid( transform ) )
	{
		UE_LOG( LogSave, Error, TEXT( "Found object [%s] with invalid transform: %s. Object will have it's transform reset." ), *objectClass->GetName(),
			*transform.ToString() );
		transform = FTransform::Identity;
	}
	else if( transform.GetScale3D().Size() < 1.e-8 || IsScaleHuge( transform ) )
	{
		UE_LOG( LogSave, Warning, TEXT( "Found Object [%s] with a strange transform, %s, trying to repair it by resetting scale to 1." ), *objectName,
			*transform.ToString() );
		// A scale of (0, 0, 0) has size 0 and becomes 1, as does one of 250. (0, 1, 1) has size
		// 1.41 and stays.
		transform.SetScale3D( FVector::OneVector );
	}
	return transform;
}

bool KRSavedObjects::IsSingleton( const UClass* actorClass )
{
	return actorClass->IsChildOf<AKRSubsystem>() || actorClass->IsChildOf<AKRFoliageRemovalSubsystem>() || actorClass->IsChildOf<AWorldSettings>()
		|| actorClass->IsChildOf<AGameModeBase>() || actorClass->IsChildOf<AGameStateBase>();
}

// Null means that the object can't be loaded. Only classes that can't be found are noted in
// FSaveErrors; one without the save interface is just logged.
UClass* KRSavedObjects::FindSavedClass( const FObjectBaseSaveHeader& header )
{
	if( FCoreRedirects::IsKnownMissing( ECoreRedirectFlags::Type_Class, FCoreRedirectObjectName( header.ClassName ) ) )
	{
		FSaveErrors::AddUnknownClass( header.ClassName ); // The engine remembers from an earlier object, load or asset that there is no such class.
		return nullptr;
	}
	UE_LOG( LogTemp, Log, TEXT( "Attempting to Load Class Name --> %s" ), *header.ClassName );
	UClass* const Class = header.ResolveClass();
	if( !Class )
	{
		FSaveErrors::AddUnknownClass( header.ClassName );
		UE_LOG( LogSave, Warning, TEXT( "Got object [%s] of deleted class [%s]" ), *header.ToString(), *header.ClassName );
		return nullptr;
	}
	if( !Class->ImplementsInterface( UKRSaveInterface::StaticClass() ) )
	{
		UE_LOG( LogSave, Warning,
			TEXT( "Got object [%s] of class [%s] that doesn't implement the save interface, must have been removed after save, discarding" ),
			*header.ToString(), *header.ClassName );
		return nullptr;
	}
	return Class;
}

UObject* KRSavedObjects::CreateObject( UClass* objectClass, const FObjectSaveHeader& header, const FString& name, UObject* found, UObject* outer )
{
	if( !IsValid( outer ) )
	{
		UE_LOG( LogSave, Log, TEXT( "Found Object [%s] whose outer (%s) was probably deleted by Level Designer" ), *header.BaseHeader.ToString(),
			*header.OuterPathName );
		return found;
	}
	const FName Name( *name );
	// With None as name, NewObject would choose one itself, and references to the saved name would
	// not find the object.
	const bool IsNameFree = !Name.IsNone() && !IsValid( StaticFindObjectFast( nullptr, outer, Name ) ); // A new object would take the place of the present one.
	// Only the class of a building can give it a port. A third rail is made while the game goes on.
	const bool IsPort = objectClass->IsChildOf<UKRConnectionComponent>() && !objectClass->IsChildOf<UKRCircuitConnectionComponent>();
	// The class comes from the save and need not fit the record: an actor class can stand in a
	// record that is not an actor's. NewObject ends the process for an abstract class or for an
	// outer that ClassWithin does not allow, and actors have to be spawned by the world.
	const bool CanBeMade = !IsPort && !objectClass->HasAnyClassFlags( CLASS_Abstract ) && !objectClass->IsChildOf( AActor::StaticClass() )
		&& !outer->IsTemplate() && ( !objectClass->ClassWithin || outer->IsA( objectClass->ClassWithin ) );
	if( !CanBeMade || !IsNameFree )
	{
		UE_LOG( LogSave, Warning, TEXT( "No object [%s] of class [%s] can be made in [%s]" ), *header.BaseHeader.ToString(), *objectClass->GetPathName(),
			*outer->GetPathName() );
		return found;
	}
	return NewObject<UObject>( outer, objectClass, Name );
}

UObject* FArchiveObjectTOCProxy::Load()
{
	FScratch& Scratch = FScratch::Get();
	FActorSaveHeader& ActorHeader = Scratch.Actor;
	FObjectSaveHeader& ObjectHeader = Scratch.Object;
	// Both are cleared, though only one is read, because the code below uses both. For an actor
	// the outer path is then empty, and for other objects NeedTransform and WasPlacedInLevel are
	// false.
	ActorHeader.Reset();
	ObjectHeader.Reset();
	bool IsActor = false;
	*this << IsActor;
	if( IsActor )
	{
		*this << ActorHeader;
	}
	else
	{
		*this << ObjectHeader;
	}
	if( IsError() )
	{
		return nullptr; // nothing is made from half an entry
	}
	const FObjectBaseSaveHeader& Header = IsActor ? ActorHeader.ObjectHeader : ObjectHeader.BaseHeader;
	const FObjectReferenceDisc& Reference = Header.Reference;

	UClass* const Class = KRSavedObjects::FindSavedClass( Header );
	if( !Class )
	{
		return nullptr;
	}
	if( IsActor )
	{
		// This has to come before the reference is resolved. Only then can the saved path lead to
		// the present game mode or state.
		RedirectSingleton( mWorld, Class, Reference );
	}

	UObject* Found = nullptr;
	UObject* Outer = nullptr;
	{
		const FScopedSuppressResolveErrors IsExpected; // most objects are made below
		if( !Reference.ResolveWithRedirect( mWorld, ObjectHeader.OuterPathName, Found, Outer ) )
		{
			UE_LOG( LogSave, Warning, TEXT( "Resolve With Redirect Failed. objectHeader.OuterPathName == %s" ), *ObjectHeader.OuterPathName );
			return nullptr;
		}
	}
	// The path can lead to any object. Values written into a template would pass on to what is
	// made from it, and the calls made while loading need the interface.
	if( Found && ( Found->IsTemplate() || !Found->GetClass()->ImplementsInterface( UKRSaveInterface::StaticClass() ) ) )
	{
		UE_LOG( LogSave, Warning, TEXT( "Got object [%s] of class [%s], but [%s] is there, which is never saved" ), *Header.ToString(), *Header.ClassName,
			*Found->GetFullName() );
		return nullptr;
	}
	if( IsValid( Found ) )
	{
		UE_LOG( LogSave, Verbose, TEXT( "(%s) already created %s" ), *Found->GetFullName(), *Reference.PathName );
		AActor* const Actor = Cast<AActor>( Found );
		if( Actor && ActorHeader.NeedTransform )
		{
			MoveActor( Actor, Class, FTransform( ActorHeader.Transform ) );
		}
		return Found;
	}
	// The map no longer has this actor, so it is not spawned again. Found is null or invalid here.
	if( IsActor && ActorHeader.WasPlacedInLevel )
	{
		UE_LOG( LogSave, Log, TEXT( "Missing Actor. Deleted or Moved to a new level by Designer [%s]" ), *Header.ToString() );
		return Found;
	}
	// Nothing valid was found under the saved path, but a singleton may be there under another
	// name, and a second one must not be spawned next to it.
	if( HasSingleton( mWorld, Class ) )
	{
		UE_LOG( LogSave, Warning, TEXT( "Got object [%s] of class [%s], but the world can have only one and has it" ), *Header.ToString(), *Header.ClassName );
		return nullptr;
	}
	FString Name;
	Reference.ParseObjectName( Name );
	UObject* const Made = IsActor ? SpawnActor( mWorld, Class, ActorHeader, Name, Found, Outer, CustomVer( FSaveCustomVersion::GUID ) )
								  : KRSavedObjects::CreateObject( Class, ObjectHeader, Name, Found, Outer );
	UE_CLOG( IsValid( Made ), LogSave, Verbose, TEXT( "Spawned new object (%s) with outer/owner (%s)" ), *Made->GetFullName(),
		*( Outer ? Outer->GetPathName() : FString( TEXT( "nullptr" ) ) ) );
	return Made;
}

// ---------------------------------------------------------------------------------------------------------------------
// Data

FArchiveObjectDataProxy::FArchiveObjectDataProxy( FArchive& innerArchive, UWorld* world )
	: FArchiveProxy( innerArchive )
	, mWorld( world )
{
	KRSavedObjects::InitProxy( *this, innerArchive );
}

FArchive& FArchiveObjectDataProxy::operator<<( FObjectPtr& object )
{
	UObject* Object = object.Get();
	*this << Object;
	object = FObjectPtr( Object );
	return *this;
}

FArchive& FArchiveObjectDataProxy::operator<<( UObject*& object )
{
	// When loading, object is an input: the caller passes what the table of contents gave, and the
	// pointer is not changed.
	if( IsLoading() )
	{
		Load( object );
	}
	else
	{
		Save( object );
	}
	return *this;
}

void FArchiveObjectDataProxy::Save( UObject* object )
{
	FObjectSaveData& Data = FScratch::Get().Data;
	Data.Reset();
	FObjectWriterFName( object, Data.Bytes, CustomVer( FSaveCustomVersion::GUID ) );
	UE_LOG( LogSave, Verbose, TEXT( "DataProxy write %s" ), *GetFullNameSafe( object ) );
	*this << Data;
}

void FArchiveObjectDataProxy::Load( UObject* object )
{
	// The buffer is taken out while it is used, because the functions that are called here may read or write objects themselves.
	FObjectSaveData Data = MoveTemp( FScratch::Get().Data );
	ON_SCOPE_EXIT { FScratch::Get().Data = MoveTemp( Data ); };
	Data.Reset();
	*this << Data;
	if( IsError() )
	{
		return; // nobody gets half of his values
	}
	// Tested only now because the record had to be read in any case: the archive must stand at the
	// next object's data.
	if( !object )
	{
		UE_LOG( LogSave, Verbose, TEXT( "ObjectDataProxy could not transplant Res (nullptr)" ) );
		return;
	}
	// The reset goes first so that it can't undo what PreLoadGame and the reader set.
	ResetSavedValuesToArchetype( object, Data.SaveVersion );
	IKRSaveInterface::Execute_PreLoadGame( object, Data.SaveVersion, FEngineVersion::Current().GetChangelist() );
	UKRSaveSession::mObjectToSerailizedVersion.Add( object, Data.SaveVersion );
	const FObjectReaderFName Reader( object, Data.Bytes, Data.SaveVersion, mWorld, InnerArchive.UEVer(), Data.NeedsPartitionedWorldFixup );
	if( Reader.IsError() )
	{
		UE_LOG( LogSave, Error, TEXT( "The saved data of %s is damaged, so some of its values are lost" ), *object->GetFullName() );
		FSaveErrors::AddDamagedObject( object->GetPathName() );
		return;
	}
	UE_LOG( LogSave, Verbose, TEXT( "ObjectDataProxy transplanted(applied) to %s" ), *GetFullNameSafe( object ) );
}

// ---------------------------------------------------------------------------------------------------------------------

void SerializeObjectChunk( int32 chunkIndex, int32 chunkSize, int32 numObjects, const TArray<UObject*>& objects, TArray<TUniquePtr<TArray64<uint8>>>& tocChunks,
	TArray<TUniquePtr<TArray64<uint8>>>& dataChunks )
{
	// The caller must have made both buffers. Each call writes only to those of its own index, so
	// calls for different chunks share no output.
	FMemoryWriter64 TOCWriter( *tocChunks[ chunkIndex ] );
	FMemoryWriter64 DataWriter( *dataChunks[ chunkIndex ] );
	// The versions have to be set before the proxies are made, whose constructors copy them.
	TOCWriter.SetCustomVersion( FSaveCustomVersion::GUID, FSaveCustomVersion::LatestVersion, TEXT( "SaveVersion" ) );
	DataWriter.SetCustomVersion( FSaveCustomVersion::GUID, FSaveCustomVersion::LatestVersion, TEXT( "SaveVersion" ) );
	DataWriter.ArIsSaveGame = true;
	FArchiveObjectTOCProxy TOC( TOCWriter, nullptr );
	FArchiveObjectDataProxy Data( DataWriter, nullptr );

	// With a chunk size of 1000 and 2500 objects, chunk 2 covers 2000 to 2499. A chunk past the
	// end has First at or beyond Last and writes nothing. The product is taken in 64 bits because
	// it can exceed an int32.
	const int64 First = int64( chunkIndex ) * chunkSize;
	const int64 Last = FMath::Min<int64>( First + chunkSize, numObjects );
	for( int64 Index = First; Index < Last; ++Index )
	{
		UObject* Object = objects[ Index ];
		// Both archives get the objects in the same order, which is the only link between them.
		// The local is needed because the operators take a reference that is not const.
		TOC << Object;
		Data << Object;
	}
}
