#pragma once

#include "Containers/BitArray.h"
#include "CoreMinimal.h"
#include "Save/KRObjectReference.h"

class UObject;
struct FSavedObjects;

/**
 * The saved state of some objects, as it was at one moment.
 *
 * Taking it is quick, because references stay numbers. WriteBlobs writes them as text, which is most of the work of a save. It needs none of the objects,
 * so it can run on another thread while they change, get other names or are collected.
 */
class FSavedObjectCopies
{
public:
	FSavedObjectCopies();
	~FSavedObjectCopies();
	UE_NONCOPYABLE( FSavedObjectCopies );

	/** Provides the memory for copies of objects that take as much room as these. Any thread may call it. */
	void Reserve( const FSavedObjects& saved, int32 chunkSize );

	/** Copies the state of the objects, on all cores. All of them must lie in levels. Call it on the game thread. */
	void Take( const TArray<UObject*>& objects, int32 chunkSize );

	/** Writes the bytes that SerializeObjectChunk would have written at the moment of Take, with the number of objects before them. */
	void WriteBlobs( FSavedObjects& out_saved );

	int32 GetNumChunks() const { return mNumChunks; }

private:
	struct FCopy;
	struct FSize;
	struct FPart;
	class FChunk;
	class FWriter;

	void Prepare( int32 numObjects, int32 chunkSize );

	const FCopy& GetCopy( int32 id ) const;
	/** Returns the chunk that holds the copy of the object with this ID. */
	const FChunk& GetChunk( int32 id ) const;
	void GetOuterPath( const FCopy& copy, const FChunk& chunk, FObjectReferenceDisc& out_outer ) const;
	void WriteTableOfContents( FArchive& ar );
	void WriteData( FArchive& ar ) const;
	/** Returns the data of one object as it stands in a save. @param others the texts of references to objects that are not copied. */
	void InsertReferences( const FPart& part, const TArray<TArray<uint8>>& others, TArray<uint8>& out_bytes ) const;

	/** Only the first mNumChunks are in use. The others keep their memory, since each save needs about as much as the last. */
	TArray<TUniquePtr<FChunk>> mChunks;
	int32 mNumChunks = 0;
	int32 mChunkSize = 1;
	int32 mNumObjects = 0;
	/** Tells for each unique ID whether its object is among the copied ones. */
	TBitArray<> mIsCopied;

	// What WriteBlobs knows of the objects.
	/** The place of each copied object in the order of the save, by its unique ID. */
	TArray<int32> mOrder;
	/** The references to all copied objects, as they stand in a save. */
	TArray64<uint8> mReferences;
};
