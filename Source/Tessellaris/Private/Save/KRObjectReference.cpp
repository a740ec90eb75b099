/*
 * Turns an object into two texts, the name of its level and its path below that level's package,
 * and finds the object again from them. Set builds the pair; Resolve and ResolveWithRedirect look
 * up the level in a world, search its package for the path, and then fall back on lists of new
 * names or on the static redirects. An object outside of a level has an empty LevelName and a full
 * path, and may be loaded from disk. Redirects have to be added before the references that need
 * them are resolved.
 */
#include "Save/KRObjectReference.h"

#include "Engine/Level.h"
#include "Engine/World.h"
#include "GameFramework/Actor.h"
#include "KRLogCategories.h"
#include "Misc/PackageName.h"
#include "Save/KRSaveErrors.h"
#include "Save/KRSaveSystem.h"
#include "UObject/CoreRedirects.h"
#include "UObject/Package.h"
#include "World/KRWorldPartitionRuntimeSpatialHash.h"
#include "WorldPartition/WorldPartition.h"
#include "WorldPartition/WorldPartitionRuntimeCell.h"

#include UE_INLINE_GENERATED_CPP_BY_NAME( KRObjectReference )

// Old path to present path, shared by all references. The first entry for an old path stays:
// AddRedirector does not replace it.
TMap<FString, FString> FObjectReferenceDisc::Redirects;
// While set, ResolveWithRedirect does not look for the outer under its saved name and accepts only
// a redirected one.
bool FObjectReferenceDisc::ForceUseRedirects = false;
bool FObjectReferenceDisc::IsModdingModuleLoaded = false;
bool FObjectReferenceDisc::SuppressResolveErrors = false;

namespace
{
	const TCHAR* const ClassSuffix = TEXT( "_C" );
	const TCHAR* const PersistentLevelName = TEXT( "PersistentLevel" );

	// Paths that stop at this package begin with the name of the world, as in
	// "Map:PersistentLevel.Actor_1", and leave out the package's own path.
	UPackage* GetPackageOfLevel( const ULevel* level )
	{
		const UObject* const World = level ? level->GetOuter() : nullptr;
		return World ? Cast<UPackage>( World->GetOuter() ) : nullptr;
	}

	FString GetNameOrNull( const UObject* object ) { return object ? object->GetName() : FString( TEXT( "Null" ) ); }
}

/** Where the objects of one reference are looked for. */
struct FObjectReferenceDisc::FSearch
{
	/** Null: anywhere. */
	UObject* Outer = nullptr;
	// Set for a path outside of a level that ends in "_C", the suffix of classes made from
	// Blueprints.
	bool IsClass = false;
	/** The present name of a map that has been renamed since the reference was saved. All paths in its level begin with it. */
	FString NewMapName;

	/** @return false, with the level noted as unknown, when the world has none of its name. */
	bool Init( const FObjectReferenceDisc& reference, UWorld* world )
	{
		IsClass = reference.LevelName.IsEmpty() && reference.PathName.EndsWith( ClassSuffix );
		if( reference.LevelName.IsEmpty() )
		{
			return true;
		}
		const ULevel* const Level = reference.FindLevel( world );
		Outer = GetPackageOfLevel( Level );
		if( IsValid( Outer ) )
		{
			if( UKRSaveSystem::FindNewMapName( reference.LevelName, NewMapName ) && Level->GetOuter()->GetName() != NewMapName )
			{
				NewMapName.Empty(); // The world still has a map of the old name.
			}
			return true;
		}
		FSaveErrors::AddUnknownLevel( reference.LevelName );
		return false;
	}

	UObject* Find( const FString& path, UClass* objectClass = nullptr ) const
	{
		int32 Colon;
		const bool IsRenamed = !NewMapName.IsEmpty() && path.FindChar( TEXT( ':' ), Colon );
		// With NewMapName "New", "Old:PersistentLevel.A" has its colon at 3 and becomes
		// "New:PersistentLevel.A". A path without a colon is searched as it is.
		return StaticFindOrLoad( objectClass, Outer, IsRenamed ? NewMapName + path.Mid( Colon ) : path, IsClass );
	}
};

// ---------------------------------------------------------------------------------------------------------------------
// From an object to its reference

void FObjectReferenceDisc::Reset()
{
	LevelName.Reset();
	PathName.Reset();
}

void FObjectReferenceDisc::Set( const UObject* object )
{
	Reset();
	if( !IsValid( object ) )
	{
		return;
	}
	const ULevel* const Level = FindOuterLevel( object );
	if( !IsValid( Level ) )
	{
		// LevelName stays empty here, and that is what later tells the finders to take PathName as
		// a full path, not one below a level's package.
		object->GetPathName( nullptr, PathName );
		return;
	}
	const UWorld* const World = Level->GetWorld();
	if( !World || !World->IsPartitionedWorld() )
	{
		Level->GetOuter()->GetFName().AppendString( LevelName );
	}
	else if( const UWorldPartitionRuntimeCell* const Cell = Level->GetWorldPartitionRuntimeCell() )
	{
		Cell->GetFName().AppendString( LevelName );
	}
	else if( !Level->IsPersistentLevel() )
	{
		LevelName = FPackageName::GetShortName( Level->GetOutermost()->GetName() );
	}
	else
	{
		World->GetFName().AppendString( LevelName );
	}
	object->GetPathName( GetPackageOfLevel( Level ), PathName );
}

void FObjectReferenceDisc::GetRelativePath( const UObject* object, FString& out_path )
{
	out_path.Reset();
	if( object )
	{
		object->GetPathName( GetPackageOfLevel( FindOuterLevel( object ) ), out_path );
	}
}

ULevel* FObjectReferenceDisc::FindOuterLevel( const UObject* object )
{
	for( ; object; object = object->GetOuter() )
	{
		if( const ULevel* const Level = Cast<ULevel>( object ) )
		{
			return const_cast<ULevel*>( Level );
		}
	}
	return nullptr;
}

// ---------------------------------------------------------------------------------------------------------------------
// From a reference to its object

bool FObjectReferenceDisc::IsNullptr() const
{
	// A class path that the engine knows to be missing counts as null too, so Resolve stops before
	// it tries to load the class.
	return LevelName.IsEmpty()
		&& ( PathName.IsEmpty()
			|| ( PathName.EndsWith( ClassSuffix ) && FCoreRedirects::IsKnownMissing( ECoreRedirectFlags::Type_Class, FCoreRedirectObjectName( PathName ) ) ) );
}

const UWorldPartitionRuntimeCell* FObjectReferenceDisc::FindWorldPartitionCell( const UWorld* world, FName cellName )
{
	// The world must be partitioned: its world partition is used without a test for null.
	const UWorldPartitionRuntimeHash* const Hash = world->GetWorldPartition()->GetRuntimeHash();
	if( const UKRWorldPartitionRuntimeSpatialHash* const NamedCells = Cast<UKRWorldPartitionRuntimeSpatialHash>( Hash ) )
	{
		return NamedCells->FindCellByName( cellName );
	}
	const UWorldPartitionRuntimeCell* Found = nullptr;
	if( Hash )
	{
		Hash->ForEachStreamingCells(
			[ & ]( const UWorldPartitionRuntimeCell* cell )
			{
				// Returning false ends the walk, so Found can't be overwritten by a later cell
				// once it is set.
				Found = cell->GetFName() == cellName ? cell : nullptr;
				return !Found;
			} );
	}
	return Found;
}

ULevel* FObjectReferenceDisc::InternalFindLevel( UWorld* world, const FString& levelName ) const
{
	// FNAME_Find keeps unknown names out of the name table. They give None, and the last loop,
	// which compares texts, still works.
	const FName Name( *levelName, FNAME_Find );
	if( world->GetFName() == Name )
	{
		return world->PersistentLevel;
	}
	if( world->IsPartitionedWorld() )
	{
		if( const UWorldPartitionRuntimeCell* const Cell = FindWorldPartitionCell( world, Name ) )
		{
			// A cell that exists but is not active, or has no level, ends the search with null;
			// the package names below are not tried.
			if( Cell->GetCurrentState() >= EWorldPartitionRuntimeCellState::Activated && Cell->GetLevel() )
			{
				return Cell->GetLevel();
			}
			UE_LOG( LogSave, Error,
				TEXT(
					"Object Reference '%s' is contained inside of the World Partition Cell '%s', that is currently Unloaded. References to it from the current level will not be resolved!" ),
				*ToString(), *Cell->GetFullName() );
			return nullptr;
		}
	}
	else
	{
		// The quick way, and the only one where several worlds have a copy of the level: the packages then have other names.
		for( ULevel* const Level : world->GetLevels() )
		{
			if( Level->GetOuter()->GetFName() == Name )
			{
				return Level;
			}
		}
	}
	for( ULevel* const Level : world->GetLevels() )
	{
		if( FPackageName::GetShortName( Level->GetOutermost()->GetName() ) == levelName )
		{
			return Level;
		}
	}
	return nullptr;
}

// Tries the saved name, then the new name of a renamed map, then the new name from the list of
// Blueprint worlds; the first level found wins. Null means that the world has none of them at
// present.
ULevel* FObjectReferenceDisc::FindLevel( UWorld* world ) const
{
	FString NewName;
	ULevel* Level = InternalFindLevel( world, LevelName );
	if( !Level && UKRSaveSystem::FindNewMapName( LevelName, NewName ) )
	{
		Level = InternalFindLevel( world, NewName );
	}
	if( !Level )
	{
		if( UKRSaveSystem::FindNewBlueprintWorldMapName( LevelName, NewName ) )
		{
			Level = InternalFindLevel( world, NewName );
		}
		else if( !SuppressResolveErrors )
		{
			UE_LOG( LogSave, Warning, TEXT( "Failed to find level %s" ), *LevelName );
		}
	}
	return Level;
}

UObject* FObjectReferenceDisc::StaticFindOrLoad( UClass* objectClass, UObject* outer, const FString& name, bool isClass )
{
	UClass* const AnyClass = UObject::StaticClass();
	if( IsModdingModuleLoaded )
	{
		UE_CLOG( name.IsEmpty(), LogSave, Verbose, TEXT( "NULL OrigInName! ObjectClass: %s  InObjectPackage: %s" ),
			*( objectClass ? objectClass->GetName() : FString( TEXT( "NullClass" ) ) ), *GetPathNameSafe( outer ) );
	}
	// A path from outside must be a full one where nothing limits the search: a bare name would be looked for among all objects.
	if( name.IsEmpty() || ( !outer && name[ 0 ] != TEXT( '/' ) ) )
	{
		return nullptr;
	}
	if( IsModdingModuleLoaded && isClass )
	{
		UObject* const Found = StaticLoadObject( AnyClass, nullptr, *name );
		UE_CLOG( !Found, LogSave, Verbose, TEXT( "Failed Additional Load object For Modded Content! %s" ), *name );
		return Found;
	}
	if( IsModdingModuleLoaded && objectClass )
	{
		return StaticLoadObject( objectClass, outer, *name );
	}
	// Within an outer only objects in memory are found, so null can also mean not loaded yet.
	// Without one, the object is loaded if necessary.
	return outer ? StaticFindObject( objectClass, outer, *name ) : StaticLoadObject( objectClass ? objectClass : AnyClass, nullptr, *name );
}

// The list of new class names goes before that of objects. If neither has the path, the caller's
// earlier result is handed back, null or invalid.
UObject* FObjectReferenceDisc::FindByNewName( const FSearch& search, UObject* found ) const
{
	FString NewName;
	return UKRSaveSystem::FindNewClassName( PathName, NewName ) || UKRSaveSystem::FindNewObjectName( PathName, NewName ) ? search.Find( NewName ) : found;
}

UObject* FObjectReferenceDisc::FindByRedirect( const FSearch& search, UObject* found ) const
{
	UE_LOG( LogSave, Verbose, TEXT( "---- NOT IsValid(Outer)" ) );
	FString NewPath;
	if( !FindRedirect( PathName, NewPath ) )
	{
		UE_LOG( LogSave, Verbose, TEXT( "Could not find Redirector for origPathName: %s -> %s" ), *PathName, *NewPath );
		return found;
	}
	UE_LOG( LogSave, Verbose, TEXT( "Found Redirector for origPathName: %s -> %s" ), *PathName, *NewPath );
	return search.Find( NewPath );
}

// A reference outside of a level falls back on new names, one in a level on redirects. The result
// can be an object that is not null and yet no longer valid, so callers must test it with IsValid.
UObject* FObjectReferenceDisc::Resolve( UWorld* world ) const
{
	FSearch Search;
	if( PathName.IsEmpty() || !Search.Init( *this, world ) )
	{
		UE_LOG( LogSave, Log, TEXT( "Failed To find Search Outer!" ) );
		return nullptr;
	}
	if( IsNullptr() )
	{
		UE_LOG( LogSave, Log, TEXT( "ReferenceDisc is NULL!" ) );
		if( !SuppressResolveErrors )
		{
			FSaveErrors::AddUnknownClass( PathName ); // The reference names a class of which the engine knows that it is missing.
		}
		return nullptr;
	}
	UE_LOG( LogSave, Verbose, TEXT( "Internal Resolve: SearchOuter: %s  PathName: %s" ), *GetNameOrNull( Search.Outer ), *PathName );
	UE_LOG( LogSave, Verbose, TEXT( "Internal Resolve: Outer: %s" ), TEXT( "Null" ) );

	UObject* Found = Search.Find( PathName );
	if( !IsValid( Found ) )
	{
		Found = LevelName.IsEmpty() ? FindByNewName( Search, Found ) : FindByRedirect( Search, Found );
	}
	if( !IsValid( Found ) && !SuppressResolveErrors )
	{
		FSaveErrors::AddUnknownObject( *this );
	}
	return Found;
}

// Returns false only if the path is empty or its level is not in the world; true does not mean
// that the object was found. Some returns leave the out parameters untouched, so the caller must
// initialise both to null.
bool FObjectReferenceDisc::ResolveWithRedirect( UWorld* world, const FString& outerName, UObject*& out_object, UObject*& out_outer ) const
{
	FSearch Search;
	if( PathName.IsEmpty() || !Search.Init( *this, world ) )
	{
		return false;
	}
	if( IsNullptr() )
	{
		return true;
	}
	UE_LOG( LogSave, Verbose, TEXT( "(ResolveWithRedirect):: SearchOuter: %s  OuterName: %s" ), *GetPathNameSafe( Search.Outer ), *outerName );

	UClass* const AnyClass = UObject::StaticClass();
	FString NewOuterName;
	bool IsOuterRedirected = false;
	// StaticFindOrLoad refuses an empty name, so an actor, whose record holds no outer path, gets
	// no outer from this search.
	out_outer = ForceUseRedirects ? nullptr : Search.Find( outerName, AnyClass );
	if( !out_outer && FindRedirect( outerName, NewOuterName ) )
	{
		out_outer = Search.Find( NewOuterName, AnyClass );
		IsOuterRedirected = out_outer != nullptr;
	}
	UE_LOG( LogSave, Verbose, TEXT( "Internal Resolve: SearchOuter: %s  PathName: %s" ), *GetNameOrNull( Search.Outer ), *PathName );
	UE_LOG( LogSave, Verbose, TEXT( "Internal Resolve: Outer: %s" ), *GetNameOrNull( out_outer ) );

	out_object = Search.Find( PathName );
	if( IsValid( out_object ) )
	{
		return true;
	}
	if( LevelName.IsEmpty() )
	{
		out_object = FindByNewName( Search, out_object );
	}
	else if( IsValid( out_outer ) )
	{
		UE_LOG( LogSave, Verbose, TEXT( "Checking Outer Subobject Redirect on outer: %s" ), *out_outer->GetName() );
	}
	else
	{
		out_object = FindByRedirect( Search, out_object );
	}
	// If "M:PersistentLevel.A" is redirected to "M:PersistentLevel.B", the part
	// "M:PersistentLevel.A.Tank" is looked for as "M:PersistentLevel.B.Tank".
	if( IsOuterRedirected && !out_object )
	{
		FString Name;
		ParseObjectName( Name );
		out_object = Search.Find( NewOuterName + TEXT( "." ) + Name );
	}
	if( !IsValid( out_object ) && !SuppressResolveErrors )
	{
		FSaveErrors::AddUnknownObject( *this );
	}
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------
// Other levels

FObjectReferenceDisc FObjectReferenceDisc::MigrateToNewLevel( const FString& newLevelName ) const
{
	FObjectReferenceDisc Migrated = *this;
	if( !LevelName.IsEmpty() )
	{
		Migrated.LevelName = newLevelName;
		// This relies on PathName beginning with LevelName, as Set writes it in a world without
		// partition. For the new level "New", "Old:PersistentLevel.A" loses "Old" and becomes
		// "New:PersistentLevel.A".
		Migrated.PathName.RemoveFromStart( LevelName );
		Migrated.PathName = newLevelName + Migrated.PathName;
	}
	return Migrated;
}

// Looks for the same actor in another level. The reference is overwritten only after a valid actor
// has been found, so a failed attempt leaves it as it was.
AActor* FObjectReferenceDisc::TryResolveActorWithNewLevel( UWorld* world, const ULevel* level )
{
	FObjectReferenceDisc Migrated;
	if( world->IsPartitionedWorld() )
	{
		// The levels of all cells carry the name of the world, whatever the cell is called.
		const UWorldPartitionRuntimeCell* const Cell = level->GetWorldPartitionRuntimeCell();
		Migrated.LevelName = Cell ? Cell->GetName() : world->GetName();
		Migrated.PathName = world->GetName() + TEXT( ":" ) + GetSubPathString();
	}
	else
	{
		Migrated = MigrateToNewLevel( level->GetOuter()->GetName() );
	}
	AActor* const Actor = Cast<AActor>( Migrated.Resolve( world ) );
	if( !IsValid( Actor ) )
	{
		return nullptr;
	}
	*this = Migrated;
	return Actor;
}

// ---------------------------------------------------------------------------------------------------------------------
// Texts

void FObjectReferenceDisc::ParseObjectNameAndPath( FString& out_path, FString& out_name ) const
{
	int32 Dot;
	// "M:PersistentLevel.A.B" gives the path "M:PersistentLevel.A" and the name "B". A colon does
	// not split, so "M:PersistentLevel" is all name and its path is empty.
	if( PathName.FindLastChar( TEXT( '.' ), Dot ) )
	{
		out_path = PathName.Left( Dot );
		out_name = PathName.Mid( Dot + 1 );
	}
	else
	{
		out_path.Reset();
		out_name = PathName;
	}
}

void FObjectReferenceDisc::ParseObjectName( FString& out_name ) const
{
	int32 Dot;
	out_name = PathName.FindLastChar( TEXT( '.' ), Dot ) ? PathName.Mid( Dot + 1 ) : PathName;
}

FString FObjectReferenceDisc::GetSubPathString() const
{
	int32 Colon;
	return PathName.FindChar( TEXT( ':' ), Colon ) ? PathName.Mid( Colon + 1 ) : FString();
}

FString FObjectReferenceDisc::GetTopLevelActorName() const
{
	FString Level, Rest;
	// "M:PersistentLevel.State.Part" is split at the first dot after the colon into
	// "PersistentLevel" and "State.Part", and the result is "State". A path that does not lead
	// below "PersistentLevel" gives an empty text.
	if( !GetSubPathString().Split( TEXT( "." ), &Level, &Rest ) || Level != PersistentLevelName )
	{
		return FString();
	}
	int32 Dot;
	return Rest.FindChar( TEXT( '.' ), Dot ) ? Rest.Left( Dot ) : Rest;
}

FString FObjectReferenceDisc::ToString() const { return FString::Printf( TEXT( "%s::%s" ), *LevelName, *PathName ); }

// ---------------------------------------------------------------------------------------------------------------------
// Redirects

void FObjectReferenceDisc::AddRedirector( const FString& oldPathName, const FString& newPathName ) { Redirects.FindOrAdd( oldPathName, newPathName ); }

bool FObjectReferenceDisc::FindRedirect( const FString& pathName, FString& out_newPathName )
{
	const FString* const NewPathName = Redirects.Find( pathName );
	if( NewPathName )
	{
		out_newPathName = *NewPathName;
	}
	return NewPathName != nullptr;
}

void FObjectReferenceDisc::ClearRedirects() { Redirects.Empty(); }

// Changes only the text of the reference and does not check that the new path leads to an object.
bool FObjectReferenceDisc::BlueprintAttemptAutomaticRedirect()
{
	if( PathName.IsEmpty() )
	{
		return false;
	}
	UE_LOG( LogFactoryBlueprint, Verbose, TEXT( "Attemp redirect for: %s " ), *PathName );
	const FString OldPath = PathName;
	FString OuterPath, Name, NewPath;
	ParseObjectNameAndPath( OuterPath, Name );

	// What lies in another object moves with it.
	const bool IsPart = OuterPath.Contains( TEXT( "." ) );
	// The outer path of "M:PersistentLevel.A.Tank" has a dot, so the redirect of
	// "M:PersistentLevel.A" is used and ".Tank" put back. That of "M:PersistentLevel.A" has none,
	// so the whole path is looked up. Only the direct outer is tried.
	if( !FindRedirect( IsPart ? OuterPath : PathName, NewPath ) )
	{
		UE_LOG( LogFactoryBlueprint, Verbose, TEXT( "No Redirects for Redirected: %s -> %s" ), *OldPath, *PathName );
		return false;
	}
	PathName = IsPart ? NewPath + TEXT( "." ) + Name : NewPath;
	UE_LOG( LogFactoryBlueprint, Verbose, TEXT( "ObjectRef Redirected: %s -> %s" ), *OldPath, *PathName );
	return true;
}

// ---------------------------------------------------------------------------------------------------------------------

bool UKRMigratedActorsList::AddMigratedActor( TSubclassOf<UKRMigratedActorsList> listClass, FString fromLevel, FString toLevel, FString actorName )
{
	if( !listClass || fromLevel.IsEmpty() || toLevel.IsEmpty() || actorName.IsEmpty() )
	{
		return false;
	}
	// The entries live in the default object of the list's class, so they are shared by all who
	// read that object and last as long as it does.
	TArray<FMigratedActorFromTo>& List = GetMutableDefault<UKRMigratedActorsList>( listClass )->mMigratedActorData;
	if( List.ContainsByPredicate( [ & ]( const FMigratedActorFromTo& entry ) { return entry.ActorName == actorName; } ) )
	{
		return false;
	}
	List.Add( { fromLevel, toLevel, actorName } );
	return true;
}
