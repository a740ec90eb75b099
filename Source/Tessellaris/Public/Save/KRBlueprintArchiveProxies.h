#pragma once

#include "Save/KRSaveArchiveProxies.h"
#include "Save/ObjectReaderFName.h"

class AKRBuildableBlueprintDesigner;

/**
 * Writes the objects of a factory blueprint as entries of a table of contents, with the actors' transforms relative to the blueprint's.
 *
 * Reading creates the buildings anew at the blueprint's transform, also if the originals still stand, and records redirects from the old objects to the
 * new ones. It never changes an object that was there before. Game thread only.
 */
class TESSELLARIS_API FBlueprintArchiveObjectTOCProxy : public FArchiveProxy
{
public:
	FBlueprintArchiveObjectTOCProxy( FArchive& innerArchive, UWorld* world, FTransform transformOffset );

	using FArchiveProxy::operator<<;
	FArchive& operator<<( UObject*& object ) override;
	FArchive& operator<<( FObjectPtr& object ) override;

	/** Returns whether a blueprint may contain objects of this actor class: buildings and their info actors, but no subsystem, vehicle or player. */
	static bool IsActorClassAllowed( const UClass* actorClass );

	/** The designer that the blueprint is loaded into, or null. Only the buildings within its volume are placed in it. */
	AKRBuildableBlueprintDesigner* mDesigner = nullptr;
	/** Objects of exactly these classes are read as null. */
	TArray<UClass*> mIgnoredClasses;
	/** Whether the actors that are read can be neither hit nor seen, and do not replicate. */
	bool mWithholdsActors = false;

private:
	void Save( const UObject* object );
	UObject* Load();
	UObject* LoadActor( UClass* actorClass );
	UObject* LoadObject( UClass* objectClass );
	AActor* SpawnActor( UClass* actorClass );
	/** Does the same as KRSavedObjects::FindSavedClass, once for each class. */
	UClass* FindClass( const FObjectBaseSaveHeader& header );

	UWorld* mWorld;
	FTransform mTransformOffset;
	FTableOfContentsEntry mEntry; // A member, so that the next entry can use its memory.
	TMap<FString, UClass*> mClassesByName;
	TSet<const AActor*> mSpawnedActors;
};

/** Writes the properties of a blueprint's objects. Reading applies them to the objects that the table of contents has produced. */
class TESSELLARIS_API FBlueprintArchiveObjectDataProxy : public FArchiveProxy
{
public:
	FBlueprintArchiveObjectDataProxy( FArchive& innerArchive, UWorld* world );

	using FArchiveProxy::operator<<;
	FArchive& operator<<( UObject*& object ) override;
	FArchive& operator<<( FObjectPtr& object ) override;

private:
	void Load( UObject* object );

	UWorld* mWorld;
	TArray<uint8> mBytes;
};

/** Reads properties from a blueprint. References to the original objects lead to their copies. */
class TESSELLARIS_API FBlueprintObjectReaderFName : public FObjectReaderFName
{
public:
	FBlueprintObjectReaderFName( UObject* object, const TArray<uint8>& bytes, int32 saveVersion, UWorld* world, FPackageFileVersion packageVersion );

	using FObjectReaderFName::operator<<;
	FArchive& operator<<( UObject*& value ) override;
	FArchive& operator<<( FObjectPtr& value ) override;
	FString GetArchiveName() const override { return TEXT( "FBlueprintObjectReaderFName" ); }
};
