#pragma once

#include "Save/KRObjectReference.h"
#include "Serialization/ArchiveProxy.h"

class UWorld;

/** The fields that every entry of a table of contents begins with. */
struct TESSELLARIS_API FObjectBaseSaveHeader
{
	FString ClassName;
	FObjectReferenceDisc Reference;

	/** Loads the class, trying its redirected name if the saved one is not found. Returns null if the class no longer exists. */
	UClass* ResolveClass() const;
	FString ToString() const { return Reference.ToString(); }
	void Reset();

	friend TESSELLARIS_API FArchive& operator<<( FArchive& ar, FObjectBaseSaveHeader& header );
};

/** The table of contents entry of an object that is not an actor. */
struct TESSELLARIS_API FObjectSaveHeader
{
	FObjectBaseSaveHeader BaseHeader;
	FString OuterPathName;

	FString ToString() const { return OuterPathName; }
	void Reset();

	friend TESSELLARIS_API FArchive& operator<<( FArchive& ar, FObjectSaveHeader& header );
};

/** The table of contents entry of an actor. The transform is always stored, in single precision. */
struct TESSELLARIS_API FActorSaveHeader
{
	FObjectBaseSaveHeader ObjectHeader;
	FTransform3f Transform;
	bool NeedTransform = false;
	/** Whether the actor was placed in its level. Such an actor is never spawned from a save. */
	bool WasPlacedInLevel = false;

	void Reset();

	friend TESSELLARIS_API FArchive& operator<<( FArchive& ar, FActorSaveHeader& header );
};

/** An entry of a table of contents, of either kind. */
struct TESSELLARIS_API FTableOfContentsEntry
{
	/** Tells which of the two headers is in use. */
	bool IsActor = false;
	FActorSaveHeader Actor;
	FObjectSaveHeader Object;

	FObjectBaseSaveHeader& GetBaseHeader() { return IsActor ? Actor.ObjectHeader : Object.BaseHeader; }
	void Reset();

	friend TESSELLARIS_API FArchive& operator<<( FArchive& ar, FTableOfContentsEntry& entry );
};

/** The saved properties of one object, with the version that they were written in. */
struct TESSELLARIS_API FObjectSaveData
{
	int32 SaveVersion;
	bool NeedsPartitionedWorldFixup = false;
	TArray<uint8> Bytes;

	FObjectSaveData();
	void Reset();

	friend TESSELLARIS_API FArchive& operator<<( FArchive& ar, FObjectSaveData& data );
};

/**
 * Writes objects as entries of a table of contents. Reading an entry finds the object in the world, or creates it.
 * 
 * The whole table is read before any object data, so that every referenced object exists by then. An entry that cannot be restored gives null. Saving
 * works on any thread, loading only on the game thread.
 */
class TESSELLARIS_API FArchiveObjectTOCProxy : public FArchiveProxy
{
public:
	/** @param world the world to load into; not needed for saving. */
	FArchiveObjectTOCProxy( FArchive& innerArchive, UWorld* world );

	using FArchiveProxy::operator<<;
	FArchive& operator<<( UObject*& object ) override;
	FArchive& operator<<( FObjectPtr& object ) override;

private:
	void Save( const UObject* object );
	UObject* Load();

	UWorld* mWorld;
};

/** Writes the properties of objects. Reading applies them to the objects that the table of contents has produced. */
class TESSELLARIS_API FArchiveObjectDataProxy : public FArchiveProxy
{
public:
	FArchiveObjectDataProxy( FArchive& innerArchive, UWorld* world );

	using FArchiveProxy::operator<<;
	FArchive& operator<<( UObject*& object ) override;
	FArchive& operator<<( FObjectPtr& object ) override;

private:
	void Save( UObject* object );
	void Load( UObject* object );

	UWorld* mWorld;
};

/** Serializes one chunk of the objects into that chunk's own pair of buffers. Different chunks may run in parallel. */
TESSELLARIS_API void SerializeObjectChunk( int32 chunkIndex, int32 chunkSize, int32 numObjects, const TArray<UObject*>& objects,
	TArray<TUniquePtr<TArray64<uint8>>>& tocChunks, TArray<TUniquePtr<TArray64<uint8>>>& dataChunks );
