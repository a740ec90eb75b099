#pragma once

#include "Save/KRSaveRecords.h"
#include "Save/SavedObjectCopies.h"

/** Returns how many objects a worker captures at a time. Game thread only. */
int32 GetSaveChunkSize();

/** Objects that a save has captured, with their blobs once these are written. */
class FCapturedObjects
{
public:
	/** Provides the memory to copy objects that take as much room as these. */
	void Reserve( const FSavedObjects& saved, int32 chunkSize ) { mCopies.Reserve( saved, chunkSize ); }
	/** Copies the objects. Their blobs are written when somebody asks for them. */
	void Copy( const TArray<UObject*>& objects, int32 chunkSize );
	/** Serializes the objects at once. @param isParallel whether the workers take part. The bytes are the same. */
	void Serialize( const TArray<UObject*>& objects, int32 chunkSize, bool isParallel );

	/** Returns the blobs, without what follows the entries of the table of contents. Any thread may call it, but only one at a time. */
	FSavedObjects& GetBlobs();

private:
	using FChunks = TArray<TUniquePtr<TArray64<uint8>>>;

	void JoinChunks( const FChunks& chunks, TArray64<uint8>& out_blob ) const;

	FSavedObjectCopies mCopies;
	/** The objects that Serialize has written, until the blobs are made of them. */
	FChunks mTOCChunks, mDataChunks;
	int32 mNumSerialized = 0;
	bool mHasCopies = false;

	FSavedObjects mBlobs;
	bool mAreBlobsWritten = true;
};

/** What a save takes from the world while the game stands still. A background task makes the uncompressed body of the file from it. */
struct FSaveBodyPieces
{
	struct FLevel
	{
		FString Key;
		/** The record of a level that is not in the world, or the part of it that is no object. */
		FPerLevelSaveData Record;
		/** The objects of a level that is in the world; null for all others. */
		TUniquePtr<FCapturedObjects> Objects;
	};

	/** The bytes before the records of the streamed levels. */
	TArray64<uint8> ValidationData;
	TArray<FLevel> Levels;
	FCapturedObjects PersistentObjects;
	TMap<FString, TArray<FObjectReferenceDisc>> LevelToDestroyedActorsMap;
	TArray<FObjectReferenceDisc> UnresolvedDestroyedActors;

	/** Returns the whole body. Call it once for each save. */
	TArray64<uint8> Join();
};
