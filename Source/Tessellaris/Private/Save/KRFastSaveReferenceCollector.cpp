/*
 * Walks the references between objects, layer by layer from the given roots, and gathers the
 * objects to be saved. Each layer is split into batches; a finder for each batch lists candidates
 * without changing the collector. CollectNextLayer then merges the lists, drops duplicates through
 * the bits in mVisitedObjects, and appends what SelectSavedObjects returns as the next layer. The
 * constructor fixes the levels in which objects may lie.
 */
#include "Save/KRFastSaveReferenceCollector.h"

#include "Engine/Level.h"
#include "Engine/LevelStreaming.h"
#include "Engine/World.h"
#include "Save/ForEachBatch.h"
#include "Save/ForEachPrefetched.h"
#include "Save/ForEachUniqueID.h"
#include "Save/KRSaveEvents.h"
#include "Save/KRSaveInterface.h"
#include "Save/ObjectReaderFName.h"
#include "Save/PerClass.h"

/** An object that has been found, with its unique ID, so that the game thread need not fetch it from memory. */
struct FFastSaveReferenceCollector::FCandidate
{
	UObject* Object;
	int32 ID;
};

/** Lists the references of some objects that lead to objects that may be saved and have not been visited. It only reads, so several can run at once. */
class FFastSaveReferenceCollector::FCandidateFinder final : public FReferenceCollector
{
public:
	explicit FCandidateFinder( const FFastSaveReferenceCollector& collector )
		: mCollector( collector )
	{
		// The search must leave the objects as they are, so their references are not to be cleared
		// through this collector.
		AllowEliminatingReferences( false );
	}

	TArray<FCandidate> Search( TConstArrayView<UObject*> objects )
	{
		ForEachWhollyPrefetched( objects,
			[ this ]( UObject* object )
			{
				AddPropertyReferences( object->GetClass(), object, object );
				object->CallAddReferencedObjects( *this );
			} );
		TPerClass IsClassCollected( [ this ]( const UClass* objectClass ) { return mCollector.IsClassCollected( objectClass ); } );
		TArray<FCandidate> Candidates;
		ForEachPrefetched( mReferences,
			[ & ]( UObject* object )
			{
				// An object can still be listed twice, here or by another finder, because it is
				// not marked as visited until the lists are merged.
				if( IsValid( object ) && !mCollector.IsVisited( object ) && IsClassCollected( object->GetClass() ) && mCollector.IsInAllowedLevel( object )
					&& !IsDismantled( object ) )
				{
					Candidates.Add( { object, int32( object->GetUniqueID() ) } );
				}
			} );
		return Candidates;
	}

protected:
	void HandleObjectReference( UObject*& Object, const UObject* ReferencingObject, const FProperty* ReferencingProperty ) override
	{
		if( Object )
		{
			mReferences.Add( Object );
		}
	}

private:
	const FFastSaveReferenceCollector& mCollector;
	TArray<UObject*> mReferences;
};

FFastSaveReferenceCollector::FFastSaveReferenceCollector( UWorld* world, ULevel* level, TArray<UObject*>& out_objects )
	: mObjects( out_objects )
{
	if( level )
	{
		mAllowedLevels.Add( level );
		return;
	}
	mAllowedLevels.Add( world->PersistentLevel );
	for( const ULevelStreaming* Streaming : world->GetStreamingLevels() )
	{
		if( Streaming && Streaming->ShouldBeAlwaysLoaded() && Streaming->GetLoadedLevel() )
		{
			mAllowedLevels.Add( Streaming->GetLoadedLevel() );
		}
	}
}

void FFastSaveReferenceCollector::CollectReferences( const TArray<UObject*>& roots )
{
	// Roots are taken as they are: the tests of class and level apply only to what is found from
	// them.
	mObjects = roots;
	ForEachUniqueID( roots, [ this ]( int32 id ) { SetVisited( id ); } );
	for( int32 Begin = 0; Begin < mObjects.Num(); )
	{
		// Begin moves to the present end before the layer is searched. With three roots the call
		// gets 0 and Begin becomes 3; the walk ends when a layer adds nothing.
		CollectNextLayer( std::exchange( Begin, mObjects.Num() ) );
	}
}

void FFastSaveReferenceCollector::CollectNextLayer( int32 begin )
{
	// Layer points into the memory of mObjects, so nothing may be appended before all batches are
	// done.
	const TConstArrayView<UObject*> Layer = MakeArrayView( mObjects.GetData() + begin, mObjects.Num() - begin );
	TArray<UObject*> Found;
	for( const TArray<FCandidate>& Candidates :
		ForEachBatch( Layer, [ this ]( TConstArrayView<UObject*> batch ) { return FCandidateFinder( *this ).Search( batch ); } ) )
	{
		for( const FCandidate& Candidate : Candidates )
		{
			if( SetVisited( Candidate.ID ) )
			{
				Found.Add( Candidate.Object );
			}
		}
	}
	mObjects.Append( SelectSavedObjects( Found ) );
}

bool FFastSaveReferenceCollector::IsVisited( const UObject* object ) const
{
	const int32 Index = int32( object->GetUniqueID() );
	return Index < mVisitedObjects.Num() && mVisitedObjects[ Index ];
}

bool FFastSaveReferenceCollector::SetVisited( int32 id )
{
	if( id >= mVisitedObjects.Num() )
	{
		// The array grows to 2 * id + 1 bits: ID 10 makes an empty array 21 bits long.
		mVisitedObjects.Add( false, 2 * id + 1 - mVisitedObjects.Num() );
	}
	const bool WasVisited = mVisitedObjects[ id ];
	mVisitedObjects[ id ] = true;
	return !WasVisited;
}

bool FFastSaveReferenceCollector::IsInAllowedLevel( const UObject* object ) const
{
	for( ; object; object = object->GetOuter() )
	{
		if( mAllowedLevels.Contains( object ) )
		{
			return true;
		}
	}
	return false;
}

bool FFastSaveReferenceCollector::IsClassCollected( const UClass* objectClass ) const
{
	const bool IsExcluded = mExcludedClasses.ContainsByPredicate( [ objectClass ]( const UClass* excluded ) { return objectClass->IsChildOf( excluded ); } );
	return !IsExcluded && objectClass->ImplementsInterface( UKRSaveInterface::StaticClass() );
}
