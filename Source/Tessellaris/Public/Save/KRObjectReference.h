#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRObjectReference.generated.h"

class AActor;
class ULevel;
class UWorld;
class UWorldPartitionRuntimeCell;

/**
 * A reference to an object as saves and factory blueprints store it: the name of its level and its path within that level. Both strings are compared
 * case-insensitively.
 * 
 * A reference may be set on any thread, but resolved only on the game thread.
 */
struct TESSELLARIS_API FObjectReferenceDisc
{
	/** The world or the cell that holds the object; empty for classes and assets. */
	FString LevelName;
	/** The path starting at the name of the level's world, as in "Map:PersistentLevel.Crate_3"; the full path for an object outside of levels. */
	FString PathName;

	FObjectReferenceDisc() = default;
	explicit FObjectReferenceDisc( const UObject* object ) { Set( object ); }

	/** Points the reference at the object, reusing the memory of both strings. */
	void Set( const UObject* object );
	void Reset();

	/** Returns whether the reference is empty, or names a class or asset that is known to be gone. */
	bool IsNullptr() const;
	bool Valid() const { return !PathName.IsEmpty(); }

	/** Finds the object; classes and assets are loaded, levels never. May return an object that is marked as garbage. */
	UObject* Resolve( UWorld* world ) const;
	/**
	 * Finds the object and its outer, following redirects for both.
	 * 
	 * @return whether the reference can be looked up in this world, not whether the object was found.
	 */
	bool ResolveWithRedirect( UWorld* world, const FString& outerName, UObject*& out_object, UObject*& out_outer ) const;

	ULevel* FindLevel( UWorld* world ) const;
	ULevel* InternalFindLevel( UWorld* world, const FString& levelName ) const;

	/** Looks for the actor in another level. If it is found there, the reference is changed to point to it. */
	AActor* TryResolveActorWithNewLevel( UWorld* world, const ULevel* level );
	FObjectReferenceDisc MigrateToNewLevel( const FString& newLevelName ) const;

	/** Splits the path at the last '.'. Without a '.', the whole path is the name. */
	void ParseObjectNameAndPath( FString& out_path, FString& out_name ) const;
	void ParseObjectName( FString& out_name ) const;
	/** Returns the part of the path after the world's name and its ':'. */
	FString GetSubPathString() const;
	/** Returns the name of the actor that is, or contains, the object. */
	FString GetTopLevelActorName() const;
	FString ToString() const;

	/** Applies the redirects to the path. Returns whether one matched. */
	bool BlueprintAttemptAutomaticRedirect();

	static void GetRelativePath( const UObject* object, FString& out_path );
	static ULevel* FindOuterLevel( const UObject* object );
	static const UWorldPartitionRuntimeCell* FindWorldPartitionCell( const UWorld* world, FName cellName );
	static UObject* StaticFindOrLoad( UClass* objectClass, UObject* outer, const FString& name, bool isClass );

	/** Adds a redirect, unless the path has one already. */
	static void AddRedirector( const FString& oldPathName, const FString& newPathName );
	static bool FindRedirect( const FString& pathName, FString& out_newPathName );
	static void ClearRedirects();

	// State of the load under way, which an FKRLoadScope owns; game thread only.
	/** Maps the paths that saved references use to the paths that the objects have now. */
	static TMap<FString, FString> Redirects;
	/** If set, the outer of an object is looked up under its redirected name first. */
	static bool ForceUseRedirects;
	/** Whether the modding module is loaded. If so, lookups also try to load objects, because mod content can only be found that way. */
	static bool IsModdingModuleLoaded;
	/** If set, objects that are not found are not reported as errors. Set it through FScopedSuppressResolveErrors. */
	static bool SuppressResolveErrors;

	bool operator==( const FObjectReferenceDisc& other ) const { return LevelName == other.LevelName && PathName == other.PathName; }
	friend uint32 GetTypeHash( const FObjectReferenceDisc& reference )
	{
		return HashCombine( GetTypeHash( reference.LevelName ), GetTypeHash( reference.PathName ) );
	}
	friend FArchive& operator<<( FArchive& ar, FObjectReferenceDisc& reference ) { return ar << reference.LevelName << reference.PathName; }

private:
	struct FSearch;

	UObject* FindByRedirect( const FSearch& search, UObject* found ) const;
	UObject* FindByNewName( const FSearch& search, UObject* found ) const;
};

/** Suppresses the errors for objects that are not found, until the end of the scope. */
class FScopedSuppressResolveErrors
{
public:
	FScopedSuppressResolveErrors()
		: mGuard( FObjectReferenceDisc::SuppressResolveErrors, true )
	{}

private:
	TGuardValue<bool> mGuard;
};

/** An actor that the designers moved to another level. */
USTRUCT( BlueprintType )
struct TESSELLARIS_API FMigratedActorFromTo
{
	GENERATED_BODY()

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Save" )
	FString FromLevel;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Save" )
	FString ToLevel;

	UPROPERTY( EditAnywhere, BlueprintReadWrite, Category = "Save" )
	FString ActorName;
};

/** The designers' list of moved actors. */
UCLASS( Blueprintable )
class TESSELLARIS_API UKRMigratedActorsList : public UObject
{
	GENERATED_BODY()

public:
	/** Adds an actor to the list in listClass, unless it is already listed. */
	UFUNCTION( BlueprintCallable, Category = "Save" )
	static bool AddMigratedActor( TSubclassOf<UKRMigratedActorsList> listClass, FString fromLevel, FString toLevel, FString actorName );

	UPROPERTY( EditAnywhere, Category = "Save" )
	TArray<FMigratedActorFromTo> mMigratedActorData;
};
