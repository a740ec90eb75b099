#pragma once

#include "Save/KRObjectReference.h"
#include "Serialization/ArchiveProxy.h"

class UWorld;

/** What every entry of a table of contents begins with. */
struct TESSELLARIS_API FObjectBaseSaveHeader
{
	FString ClassName;
	FObjectReferenceDisc Reference;

	/** Also by its new name. Null for a class that is gone. */
	UClass* ResolveClass() const;
	FString ToString() const { return Reference.ToString(); }
	void Reset();

	friend TESSELLARIS_API FArchive& operator<<( FArchive& ar, FObjectBaseSaveHeader& header );
};

/** The entry of an object that is no actor. */
struct TESSELLARIS_API FObjectSaveHeader
{
	FObjectBaseSaveHeader BaseHeader;
	FString OuterPathName;

	FString ToString() const { return OuterPathName; }
	void Reset();

	friend TESSELLARIS_API FArchive& operator<<( FArchive& ar, FObjectSaveHeader& header );
};

/** The entry of an actor. The place is stored in single precision, and always. */
struct TESSELLARIS_API FActorSaveHeader
{
	FObjectBaseSaveHeader ObjectHeader;
	FTransform3f Transform;
	bool NeedTransform = false;
	/** It came with its level: it is never spawned from a save. */
	bool WasPlacedInLevel = false;

	void Reset();

	friend TESSELLARIS_API FArchive& operator<<( FArchive& ar, FActorSaveHeader& header );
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
 * Saves objects as entries of a table of contents; reading an entry finds the object in the world, or makes it.
 *
 * The whole table is read before any data: only then all objects are there that others refer to. An entry that cannot be
 * restored gives null. Saving works on any thread, loading on the game thread.
 */
class TESSELLARIS_API FArchiveObjectTOCProxy : public FArchiveProxy
{
public:
	/** @param world not needed for saving. */
	FArchiveObjectTOCProxy( FArchive& innerArchive, UWorld* world );

	using FArchiveProxy::operator<<;
	FArchive& operator<<( UObject*& object ) override;
	FArchive& operator<<( FObjectPtr& object ) override;

private:
	void Save( const UObject* object );
	UObject* Load();

	UWorld* mWorld;
};

/** Saves the properties of objects; reading applies them to the objects that the table of contents gave. */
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

/** Writes the chunk's share of the objects into the chunk's own pair of buffers. Chunks may run side by side. */
TESSELLARIS_API void SerializeObjectChunk( int32 chunkIndex, int32 chunkSize, int32 numObjects, const TArray<UObject*>& objects,
	TArray<TUniquePtr<TArray64<uint8>>>& tocChunks, TArray<TUniquePtr<TArray64<uint8>>>& dataChunks );
