/*
 * Saves and loads the objects of a blueprint in two streams. The table of contents says which
 * objects exist, and loading it spawns the copies and redirects each saved path to the new one.
 * The data stream then fills these copies, so it has to be read afterwards and with the objects in
 * the same order, as it does not name them. FBlueprintObjectReaderFName follows the redirects,
 * which makes references between the originals point to their copies. An actor has to precede its
 * parts, because they are found through the redirect of their outer.
 */
#include "Save/KRBlueprintArchiveProxies.h"

#include "Blueprints/KRBlueprintSubsystem.h"
#include "Buildables/KRBuildable.h"
#include "Engine/Level.h"
#include "Engine/World.h"
#include "GameFramework/Info.h"
#include "GameFramework/PlayerState.h"
#include "KRLogCategories.h"
#include "Misc/EngineVersion.h"
#include "Misc/ScopeExit.h"
#include "Save/KRCustomVersions.h"
#include "Save/KRSaveInterface.h"
#include "Save/KRSavedObjects.h"
#include "UObject/Package.h"

// ---------------------------------------------------------------------------------------------------------------------
// Table of contents

FBlueprintArchiveObjectTOCProxy::FBlueprintArchiveObjectTOCProxy( FArchive& innerArchive, UWorld* world, FTransform transformOffset )
	: FArchiveProxy( innerArchive )
	, mWorld( world )
	, mTransformOffset( transformOffset )
{
	KRSavedObjects::InitProxy( *this, innerArchive );
}

bool FBlueprintArchiveObjectTOCProxy::IsActorClassAllowed( const UClass* actorClass )
{
	if( !actorClass->IsChildOf<AInfo>() )
	{
		return actorClass->IsChildOf<AKRBuildable>();
	}
	// Of the AInfo actors, singletons and player states are left out, while other actors have to
	// be buildables.
	return !KRSavedObjects::IsSingleton( actorClass ) && !actorClass->IsChildOf<APlayerState>();
}

FArchive& FBlueprintArchiveObjectTOCProxy::operator<<( FObjectPtr& object )
{
	UObject* Object = object.Get();
	*this << Object;
	object = FObjectPtr( Object );
	return *this;
}

FArchive& FBlueprintArchiveObjectTOCProxy::operator<<( UObject*& object )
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

void FBlueprintArchiveObjectTOCProxy::Save( const UObject* object )
{
	check( object );
	// The entry is a member used for one object after another, so it must be cleared of the
	// previous one.
	mEntry.Reset();
	const AActor* const Actor = Cast<AActor>( object );
	mEntry.IsActor = Actor != nullptr;
	FObjectBaseSaveHeader& Header = mEntry.GetBaseHeader();
	Header.Reference.Set( object );
	object->GetClass()->GetPathName( nullptr, Header.ClassName );
	if( Actor )
	{
		const FTransform& Transform = Actor->GetActorTransform();
		// The transform is stored relative to the offset. With an unrotated, unscaled offset at
		// (100, 0, 0), a building at (110, 0, 0) is stored at (10, 0, 0). The scale of the actor
		// is not kept.
		const FQuat Rotation = mTransformOffset.GetRotation().Inverse() * Transform.GetRotation();
		const FVector Translation = mTransformOffset.InverseTransformPosition( Transform.GetTranslation() );
		mEntry.Actor.Transform = FTransform3f( FTransform( Rotation, Translation ) );
		mEntry.Actor.NeedTransform = IKRSaveInterface::Execute_NeedTransform( const_cast<AActor*>( Actor ) );
		// LoadActor creates no copy of an actor with this mark.
		mEntry.Actor.WasPlacedInLevel = object->HasAnyFlags( RF_WasLoaded );
	}
	else
	{
		FObjectReferenceDisc::GetRelativePath( object->GetOuter(), mEntry.Object.OuterPathName );
	}
	*this << mEntry;
}

UClass* FBlueprintArchiveObjectTOCProxy::FindClass( const FObjectBaseSaveHeader& header )
{
	// A missing or ignored class is remembered as null, so it is searched for only once. The outer
	// pointer tells such a null from a name that is not known yet.
	if( UClass* const* const Known = mClassesByName.Find( header.ClassName ) )
	{
		return *Known;
	}
	UClass* Class = KRSavedObjects::FindSavedClass( header );
	// The result is cached, so a class that is ignored later has no effect on names already looked
	// up.
	if( mIgnoredClasses.Contains( Class ) )
	{
		Class = nullptr;
	}
	return mClassesByName.Add( header.ClassName, Class );
}

UObject* FBlueprintArchiveObjectTOCProxy::Load()
{
	mEntry.Reset();
	*this << mEntry;
	UClass* const Class = IsError() ? nullptr : FindClass( mEntry.GetBaseHeader() );
	// An entry holds different data for actors and other objects, so the class has to match its
	// kind.
	if( !Class || Class->IsChildOf<AActor>() != mEntry.IsActor )
	{
		return nullptr;
	}
	UObject* const Object = mEntry.IsActor ? LoadActor( Class ) : LoadObject( Class );
	if( IsValid( Object ) )
	{
		IKRSaveInterface::Execute_PreLoadGame( Object, CustomVer( FSaveCustomVersion::GUID ), FEngineVersion::Current().GetChangelist() );
	}
	UE_LOG( LogFactoryBlueprint, Verbose, TEXT( "Res = %s" ), IsValid( Object ) ? *Object->GetName() : TEXT( "NULLPTR" ) );
	return Object;
}

UObject* FBlueprintArchiveObjectTOCProxy::LoadActor( UClass* actorClass )
{
	// References to what came with a level need no entry, because it is found by its path.
	if( mEntry.Actor.WasPlacedInLevel || !IsActorClassAllowed( actorClass ) )
	{
		return nullptr;
	}
	AActor* const Actor = SpawnActor( actorClass );
	if( Actor )
	{
		mSpawnedActors.Add( Actor );
		FString NewPath;
		FObjectReferenceDisc::GetRelativePath( Actor, NewPath );
		// The copy has a path of its own. Its parts and the references to it are found through
		// this redirect.
		FObjectReferenceDisc::AddRedirector( mEntry.Actor.ObjectHeader.Reference.PathName, NewPath );
	}
	return Actor;
}

AActor* FBlueprintArchiveObjectTOCProxy::SpawnActor( UClass* actorClass )
{
	const FTransform Stored = KRSavedObjects::RepairTransform( actorClass, mEntry.Actor.ObjectHeader.ToString(), FTransform( mEntry.Actor.Transform ) );
	// This reverses what Save did, with the offset of the new place: stored at (10, 0, 0), an
	// actor lands at (510, 0, 0) if the offset is at (500, 0, 0). The rotation is normalized,
	// because it was stored in single precision.
	const FTransform Transform(
		mTransformOffset.GetRotation() * Stored.GetRotation().GetNormalized(), mTransformOffset.TransformPosition( Stored.GetTranslation() ) );
	AActor* const Actor = mWorld->SpawnActorDeferred<AActor>( actorClass, Transform, nullptr, nullptr, ESpawnActorCollisionHandlingMethod::AlwaysSpawn );
	if( !Actor )
	{
		return nullptr;
	}
	// The construction of the actor is not finished yet, so what is set from here on is in place
	// before FinishSpawning runs it.
	Actor->bDeferBeginPlay = true;
	if( mWithholdsActors )
	{
		Actor->SetReplicates( false );
		Actor->SetActorEnableCollision( false );
		Actor->SetActorHiddenInGame( true );
	}
	if( AKRBuildable* const Buildable = mDesigner ? Cast<AKRBuildable>( Actor ) : nullptr )
	{
		const AKRBlueprintSubsystem* const Blueprints = AKRBlueprintSubsystem::Get( mWorld );
		// The designer is set only if the building stands in that very designer.
		if( Blueprints && Blueprints->IsLocationInsideABlueprintDesigner( Buildable->GetActorLocation() ) == mDesigner )
		{
			Buildable->SetInsideBlueprintDesigner( mDesigner );
		}
	}
	Actor->FinishSpawning( Transform );
	return Actor;
}

UObject* FBlueprintArchiveObjectTOCProxy::LoadObject( UClass* objectClass )
{
	// The outer is in the copy, so its redirect leads there. This level is the only one that the copy is built in.
	FObjectReferenceDisc& Reference = mEntry.Object.BaseHeader.Reference;
	Reference.LevelName = mWorld->GetName();
	FString Name, NewOuterPath;
	Reference.ParseObjectName( Name );
	// Without a redirect the outer was not created in a copy, so its part is left out as well.
	if( !FObjectReferenceDisc::FindRedirect( mEntry.Object.OuterPathName, NewOuterPath ) )
	{
		return nullptr;
	}
	UObject* const Outer = StaticFindObject( nullptr, mWorld->GetOutermost(), *NewOuterPath );
	// The outer is either an actor or a part of one. The actor must be one that this proxy
	// spawned, or the part would be attached to something foreign.
	const AActor* const Actor = Cast<AActor>( Outer ) ? Cast<AActor>( Outer ) : Outer ? Outer->GetTypedOuter<AActor>() : nullptr;
	if( !mSpawnedActors.Contains( Actor ) )
	{
		return nullptr;
	}

	// A part that the actor created while it was spawned already has this name, and is reused
	// instead of created twice.
	UObject* Object = StaticFindObjectFast( nullptr, Outer, FName( *Name ) );
	if( !IsValid( Object ) )
	{
		Object = KRSavedObjects::CreateObject( objectClass, mEntry.Object, Name, nullptr, Outer );
	}
	else if( !Object->GetClass()->ImplementsInterface( UKRSaveInterface::StaticClass() ) )
	{
		return nullptr;
	}
	if( Object )
	{
		// The part may be the outer of further parts. If A_1 became A_7, its part Inv is
		// redirected from A_1.Inv to A_7.Inv.
		FObjectReferenceDisc::AddRedirector( mEntry.Object.OuterPathName + TEXT( "." ) + Name, NewOuterPath + TEXT( "." ) + Name );
	}
	return Object;
}

// ---------------------------------------------------------------------------------------------------------------------
// Data

FBlueprintArchiveObjectDataProxy::FBlueprintArchiveObjectDataProxy( FArchive& innerArchive, UWorld* world )
	: FArchiveProxy( innerArchive )
	, mWorld( world )
{
	KRSavedObjects::InitProxy( *this, innerArchive );
}

FArchive& FBlueprintArchiveObjectDataProxy::operator<<( FObjectPtr& object )
{
	UObject* Object = object.Get();
	*this << Object;
	object = FObjectPtr( Object );
	return *this;
}

FArchive& FBlueprintArchiveObjectDataProxy::operator<<( UObject*& object )
{
	mBytes.Reset();
	if( IsLoading() )
	{
		Load( object );
	}
	else
	{
		// The object goes into a byte array first, so that its length precedes it in the stream.
		FObjectWriterFName( object, mBytes, CustomVer( FSaveCustomVersion::GUID ) );
		*this << mBytes;
	}
	return *this;
}

void FBlueprintArchiveObjectDataProxy::Load( UObject* object )
{
	*this << mBytes;
	// The bytes are read even if there is no object to fill, because otherwise the next object
	// would begin in the middle of them.
	if( !object || IsError() )
	{
		return;
	}
	// Where the building stands is decided by its spawn, and not by the file.
	AKRBuildable* const Buildable = Cast<AKRBuildable>( object );
	AKRBuildableBlueprintDesigner* const Designer = Buildable ? Buildable->GetBlueprintDesigner() : nullptr;

	const int32 SaveVersion = CustomVer( FSaveCustomVersion::GUID );
	// The reset has to come before the reader, whose constructor already reads the whole object.
	ResetSavedValuesToArchetype( object, SaveVersion );
	const FBlueprintObjectReaderFName Reader( object, mBytes, SaveVersion, mWorld, InnerArchive.UEVer() );
	if( Reader.IsError() )
	{
		SetError();
	}
	if( Buildable )
	{
		// Reading may have changed the designer, so the one from the spawn is put back.
		Buildable->SetInsideBlueprintDesigner( Designer );
	}
}

FBlueprintObjectReaderFName::FBlueprintObjectReaderFName(
	UObject* object, const TArray<uint8>& bytes, int32 saveVersion, UWorld* world, FPackageFileVersion packageVersion )
	: FObjectReaderFName( object, bytes, saveVersion, world, packageVersion )
{
	// This call belongs in this constructor, because in the one of the base class the operators
	// below would not be used yet.
	object->Serialize( *this );
}

FArchive& FBlueprintObjectReaderFName::operator<<( FObjectPtr& value )
{
	// This starts with null, so a reference that leads out of the blueprint arrives as null, and
	// KeepOwnPart gets it together with the old value.
	UObject* Object = nullptr;
	*this << Object;
	value = FObjectPtr( KeepOwnPart( value.Get(), Object ) );
	return *this;
}

FArchive& FBlueprintObjectReaderFName::operator<<( UObject*& value )
{
	UObject* const Before = value;
	// This runs at every return below, so KeepOwnPart also sees the old value after an error or an
	// empty reference.
	ON_SCOPE_EXIT { value = KeepOwnPart( Before, value ); };
	FObjectReferenceDisc Reference;
	*this << Reference;
	if( IsError() )
	{
		return *this;
	}
	if( Reference.PathName.IsEmpty() )
	{
		value = nullptr; // The original refers to nothing, even if its class has a default.
		return *this;
	}
	const bool IsInCopy = Reference.BlueprintAttemptAutomaticRedirect();
	if( IsInCopy )
	{
		// The redirected path belongs to the world that the copy stands in, so the level name of
		// the original no longer applies.
		Reference.LevelName = mWorld->GetName();
	}
	UObject* const Object = Reference.Resolve( mWorld );

	// The original may still stand. A copy must neither refer to it nor to what it was linked with, but may refer to a part of the level.
	const AActor* const Actor = Cast<AActor>( Object ) ? Cast<AActor>( Object ) : Object ? Object->GetTypedOuter<AActor>() : nullptr;
	// An asset such as a mesh belongs to no actor and is accepted. In the remaining cases the
	// value stays as it was.
	if( Object && ( IsInCopy || !Actor || Actor->HasAnyFlags( RF_WasLoaded ) ) )
	{
		value = Object;
	}
	else
	{
		UE_LOG( LogFactoryBlueprint, Verbose, TEXT( "A reference to '%s' leads out of the blueprint" ), *Reference.PathName );
	}
	return *this;
}
