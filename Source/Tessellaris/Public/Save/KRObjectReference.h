#pragma once

#include "CoreMinimal.h"
#include "Templates/SubclassOf.h"
#include "UObject/Object.h"
#include "KRObjectReference.generated.h"

class AActor;
class ULevel;
class UWorld;
class UWorldPartitionRuntimeCell;

/** A path that saved references use, and the one that leads to the object today. */
struct FObjectRedirect
{
	FString OldPathName;
	FString NewPathName;
};

/**
 * An object as saves and factory blueprints name it: by its level and its path within the level. Both texts compare without
 * regard to case.
 *
 * Finding objects happens on the game thread, naming them on any.
 */
struct TESSELLARIS_API FObjectReferenceDisc
{
	/** The world or the cell that holds the object; empty for classes and assets. */
	FString LevelName;
	/** From the name of the level's world on, as in "Map:PersistentLevel.Crate_3"; the full path where there is no level. */
	FString PathName;

	FObjectReferenceDisc() = default;
	explicit FObjectReferenceDisc( const UObject* object ) { Set( object ); }

	/** Both texts keep their memory. */
	void Set( const UObject* object );
	void Reset();

	/** Leads to a class or asset that is known to be gone, or nowhere. */
	bool IsNullptr() const;
	bool Valid() const { return !PathName.IsEmpty(); }

	/** Finds the object; classes and assets are loaded, levels never. May return an object that is marked as garbage. */
	UObject* Resolve( UWorld* world ) const;
	/**
	 * Finds the object and what it lay in, both also under new names.
	 *
	 * @return whether the reference makes sense in this world, not whether the object is there.
	 */
	bool ResolveWithRedirect( UWorld* world, const FString& outerName, UObject*& out_object, UObject*& out_outer ) const;

	ULevel* FindLevel( UWorld* world ) const;
	ULevel* InternalFindLevel( UWorld* world, const FString& levelName ) const;

	/** Looks for the actor in another level; if it is there, the reference leads to it from now on. */
	AActor* TryResolveActorWithNewLevel( UWorld* world, const ULevel* level );
	FObjectReferenceDisc MigrateToNewLevel( const FString& newLevelName ) const;

	/** Cut at the last '.'; without one the whole is the name. */
	void ParseObjectNameAndPath( FString& out_path, FString& out_name ) const;
	void ParseObjectName( FString& out_name ) const;
	/** What follows the name of the world. */
	FString GetSubPathString() const;
	/** The actor that is or holds the object. */
	FString GetTopLevelActorName() const;
	FString ToString() const;

	/** Rewrites the path by the redirects. @return whether there was one. */
	bool BlueprintAttemptAutomaticRedirect();

	static void GetRelativePath( const UObject* object, FString& out_path );
	static ULevel* FindOuterLevel( const UObject* object );
	static const UWorldPartitionRuntimeCell* FindWorldPartitionCell( const UWorld* world, FName cellName );
	static UObject* StaticFindOrLoad( UClass* objectClass, UObject* outer, const FString& name, bool isClass );

	static void AddRedirector( const FString& oldPathName, const FString& newPathName );
	/** The oldest one of the path. */
	static bool FindRedirect( const FString& pathName, FString& out_newPathName );
	static void ClearRedirects();

	// What holds while a save or a blueprint is read; game thread only.
	static TArray<FObjectRedirect> Redirects;
	/** The outer of an object is looked for under its new name first. */
	static bool ForceUseRedirects;
	/** Modifications keep their content where only loading finds it. */
	static bool IsModdingModuleLoaded;
	/** Objects that are not found are no errors: set it through FScopedSuppressResolveErrors. */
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

/** While it lives, objects that are not found are expected to be missing. */
class FScopedSuppressResolveErrors
{
public:
	FScopedSuppressResolveErrors() { FObjectReferenceDisc::SuppressResolveErrors = true; }
	~FScopedSuppressResolveErrors() { FObjectReferenceDisc::SuppressResolveErrors = false; }
	FScopedSuppressResolveErrors( const FScopedSuppressResolveErrors& ) = delete;
	FScopedSuppressResolveErrors& operator=( const FScopedSuppressResolveErrors& ) = delete;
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
	/** Into the list of the class. An actor is listed once. */
	UFUNCTION( BlueprintCallable, Category = "Save" )
	static bool AddMigratedActor( TSubclassOf<UKRMigratedActorsList> listClass, FString fromLevel, FString toLevel, FString actorName );

	UPROPERTY( EditAnywhere, Category = "Save" )
	TArray<FMigratedActorFromTo> mMigratedActorData;
};
