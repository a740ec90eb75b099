#pragma once

#include "Save/KRObjectReference.h"

/** The saved objects of a place: a table of contents and, in the same order, the data of each object. */
struct TESSELLARIS_API FSavedObjects
{
	TArray64<uint8> TOCBlob64;
	TArray64<uint8> DataBlob64;

	/** Keeps the memory: the next capture needs as much. */
	void ResetBlobs();

	/** Whether both parts can be read to their ends and speak of the same number of objects. Ask before anything is made from them. */
	bool IsWhole( int32 saveVersion ) const;

	/**
	 * Takes over objects whose data does not tell its own version, and lets it do so from now on.
	 *
	 * @return false when they cannot be read.
	 */
	bool ReadOldForm( FArchive& toc, FArchive& data );

protected:
	/** Saves below version 41 count their bytes in 32 bits. */
	void SerializeBlobs( FArchive& ar );
};

/** The saved state of one streamed level or cell. */
struct TESSELLARIS_API FPerLevelSaveData : public FSavedObjects
{
	/** Actors that came with the level and are gone. */
	TArray<FObjectReferenceDisc> DestroyedActors;

	/** In which the blobs are written. */
	int32 SaveVersion;

	/** It comes from a file or from a level that has streamed out, and the level has not got it back yet. */
	bool HasUnappliedState = false;
	/** The level is always there: its objects are saved with the persistent level. */
	bool IsSavedWithPersistent = false;
	/** Stands for objects outside of all levels. */
	bool IsRuntimeData = false;

	explicit FPerLevelSaveData( bool isSavedWithPersistent = false );

	friend TESSELLARIS_API FArchive& operator<<( FArchive& ar, FPerLevelSaveData& data );
};

/** The saved state of what is always there: the persistent level, always loaded ones, and all that was spawned. */
struct TESSELLARIS_API FPersistentAndRuntimeSaveData : public FSavedObjects
{
	/** By the full name of the level. */
	TMap<FString, TArray<FObjectReferenceDisc>> LevelToDestroyedActorsMap;

	friend TESSELLARIS_API FArchive& operator<<( FArchive& ar, FPersistentAndRuntimeSaveData& data );
};
