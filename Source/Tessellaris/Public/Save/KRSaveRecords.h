#pragma once

#include "Save/KRObjectReference.h"
#include "Save/KRSaveHeader.h"

/** A set of saved objects: a table of contents and, in the same order, the data of each object. */
struct TESSELLARIS_API FSavedObjects
{
	TArray64<uint8> TOCBlob64;
	TArray64<uint8> DataBlob64;

	/** Returns whether both blobs can be read to their ends and hold the same number of objects. Check this before creating objects from them. */
	bool IsWhole( int32 saveVersion ) const;

	/**
	 * Reads objects in the old format, whose data carries no version of its own, and stores them in the current format.
	 * 
	 * @return false when they cannot be read.
	 */
	bool ReadOldForm( FArchive& toc, FArchive& data );

	/**
	 * Moves the objects whose references have this level name into out_moved, keeping their order. Both records must be whole and in the current format.
	 * Whatever follows the entries of the tables of contents is dropped.
	 */
	void MoveObjectsOfLevel( const FString& levelName, FSavedObjects& out_moved );

protected:
	/** Reads or writes both blobs. Saves below version 41 store their sizes in 32 bits. */
	void SerializeBlobs( FArchive& ar );
};

/** The saved state of one streamed level or cell. */
struct TESSELLARIS_API FPerLevelSaveData : public FSavedObjects
{
	/** The actors that were placed in the level and have been destroyed. */
	TArray<FObjectReferenceDisc> DestroyedActors;

	/** The save version in which the blobs are written. */
	int32 SaveVersion;

	/** Whether the record holds state, from a file or from when the level streamed out, that has not been applied to the level yet. */
	bool HasUnappliedState = false;
	/** Whether the level is always loaded, so that its objects are saved with the persistent level. */
	bool IsSavedWithPersistent = false;
	/** Whether this is the record of the objects outside of all levels. */
	bool IsRuntimeData = false;

	explicit FPerLevelSaveData( bool isSavedWithPersistent = false );

	/** Takes over the blobs of the level's objects, and appends the destroyed actors to the table of contents. */
	void SetObjects( FSavedObjects&& objects );

	friend TESSELLARIS_API FArchive& operator<<( FArchive& ar, FPerLevelSaveData& data );
};

/** The saved state of everything that never streams out: the persistent level, the always loaded levels and all spawned actors. */
struct TESSELLARIS_API FPersistentAndRuntimeSaveData : public FSavedObjects
{
	/** The destroyed actors of each level, keyed by the level's full name. */
	TMap<FString, TArray<FObjectReferenceDisc>> LevelToDestroyedActorsMap;

	friend TESSELLARIS_API FArchive& operator<<( FArchive& ar, FPersistentAndRuntimeSaveData& data );
};

/** The records of a save file, with their blobs in the current format. A session takes them over as a whole, or not at all. */
struct FLoadedSaveRecords
{
	FSaveHeader Header;
	/** The records of the streamed levels under their keys, in the order of the file. */
	TArray<TPair<FString, TUniquePtr<FPerLevelSaveData>>> Levels;
	FPersistentAndRuntimeSaveData PersistentAndRuntime;
	TArray<FObjectReferenceDisc> UnresolvedDestroyedActors;
};
