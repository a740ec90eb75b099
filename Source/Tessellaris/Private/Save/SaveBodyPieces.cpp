/*
 * Captures objects for a save and later joins them, with the other pieces, into one uncompressed
 * body. Copy and Serialize both mark the blobs as stale, and GetBlobs builds them on demand from
 * whichever ran last. Join writes the levels first, then the persistent objects, and moves or
 * clears the blobs it uses, so a capture serves one body.
 */
#include "Save/SaveBodyPieces.h"

#include "Async/ParallelFor.h"
#include "HAL/PlatformTime.h"
#include "KRLogCategories.h"
#include "Save/KRSaveArchiveProxies.h"
#include "Serialization/MemoryWriter.h"

void FCapturedObjects::Copy( const TArray<UObject*>& objects, int32 chunkSize )
{
	mCopies.Take( objects, chunkSize );
	mHasCopies = true;
	mAreBlobsWritten = false;
}

void FCapturedObjects::Serialize( const TArray<UObject*>& objects, int32 chunkSize, bool isParallel )
{
	mNumSerialized = objects.Num();
	const int32 NumChunks = FMath::DivideAndRoundUp( mNumSerialized, chunkSize );
	mTOCChunks.Empty( NumChunks );
	mDataChunks.Empty( NumChunks );
	// All buffers exist before the workers start, so the lists need not grow meanwhile. 10 objects
	// in chunks of 4 need 3 pairs.
	for( int32 Index = 0; Index < NumChunks; ++Index )
	{
		mTOCChunks.Add( MakeUnique<TArray64<uint8>>() );
		mDataChunks.Add( MakeUnique<TArray64<uint8>>() );
	}
	ParallelFor(
		TEXT( "SerializeObjects" ), NumChunks, 1,
		[ & ]( int32 index ) { SerializeObjectChunk( index, chunkSize, mNumSerialized, objects, mTOCChunks, mDataChunks ); },
		isParallel ? EParallelForFlags::Unbalanced : EParallelForFlags::ForceSingleThread );
	mHasCopies = false;
	mAreBlobsWritten = false;
}

void FCapturedObjects::JoinChunks( const FChunks& chunks, TArray64<uint8>& out_blob ) const
{
	out_blob.Reset();
	FMemoryWriter64 Writer( out_blob );
	// The writer needs a reference it could change, which a const method cannot take from the
	// member.
	int32 NumObjects = mNumSerialized;
	Writer << NumObjects;
	for( const TUniquePtr<TArray64<uint8>>& Chunk : chunks )
	{
		Writer.Serialize( Chunk->GetData(), Chunk->Num() );
	}
}

FSavedObjects& FCapturedObjects::GetBlobs()
{
	// True from the start, so without a capture the blobs are simply empty.
	if( !mAreBlobsWritten )
	{
		const double StartTime = FPlatformTime::Seconds();
		const int32 NumChunks = mHasCopies ? mCopies.GetNumChunks() : mTOCChunks.Num();
		if( mHasCopies )
		{
			mCopies.WriteBlobs( mBlobs );
		}
		else
		{
			JoinChunks( mTOCChunks, mBlobs.TOCBlob64 );
			JoinChunks( mDataChunks, mBlobs.DataBlob64 );
			mTOCChunks.Empty();
			mDataChunks.Empty();
		}
		mAreBlobsWritten = true;
		UE_LOG( LogSave, Log, TEXT( "ConcatChunkData Complete: Took %.2f seconds (Chunks: %d)" ), FPlatformTime::Seconds() - StartTime, NumChunks );
	}
	return mBlobs;
}

TArray64<uint8> FSaveBodyPieces::Join()
{
	TArray64<uint8> Body = MoveTemp( ValidationData );
	// The last argument starts the writer behind the validation data; otherwise it would overwrite
	// it.
	FMemoryWriter64 Writer( Body, false, true );
	int32 NumLevels = Levels.Num();
	Writer << NumLevels;
	for( FLevel& Level : Levels )
	{
		if( Level.Objects )
		{
			Level.Record.SetObjects( MoveTemp( Level.Objects->GetBlobs() ) );
		}
		Writer << Level.Key << Level.Record;
	}
	Levels.Empty();

	// These are the bytes of an FPersistentAndRuntimeSaveData, whose table of contents also ends with the destroyed actors.
	TArray64<uint8> DestroyedActors;
	FMemoryWriter64 DestroyedActorsWriter( DestroyedActors );
	DestroyedActorsWriter << LevelToDestroyedActorsMap;
	FSavedObjects& Objects = PersistentObjects.GetBlobs();
	int64 TOCSize = Objects.TOCBlob64.Num() + DestroyedActors.Num();
	// If the map takes 50 bytes, TOCSize includes 50 and this adds 100: 50 for the map's second
	// copy after the data, and 50 to spare for the unresolved actors and sizes. The array grows if
	// that is too little.
	Body.Reserve( Body.Num() + TOCSize + Objects.DataBlob64.Num() + 2 * DestroyedActors.Num() );
	Writer << TOCSize;
	Writer.Serialize( Objects.TOCBlob64.GetData(), Objects.TOCBlob64.Num() );
	Writer.Serialize( DestroyedActors.GetData(), DestroyedActors.Num() );
	Writer << Objects.DataBlob64 << LevelToDestroyedActorsMap << UnresolvedDestroyedActors;
	Objects = FSavedObjects(); // Only the copies need their memory again while the game stands still.
	return Body;
}
