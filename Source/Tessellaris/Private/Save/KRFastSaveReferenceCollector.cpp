#include "Save/KRFastSaveReferenceCollector.h"

#include "Async/ParallelFor.h"
#include "Engine/Level.h"
#include "Engine/LevelStreaming.h"
#include "Engine/World.h"
#include "Save/ForEachPrefetched.h"
#include "Save/KRSaveInterface.h"

/** Lists the references of some objects that lead to objects that may be saved and have not been visited. It only reads, so several can run at once. */
class FFastSaveReferenceCollector::FCandidateFinder final : public FReferenceCollector
{
public:
	explicit FCandidateFinder( const FFastSaveReferenceCollector& collector )
		: mCollector( collector )
	{
		AllowEliminatingReferences( false );
	}

	TArray<UObject*> Search( TConstArrayView<UObject*> objects )
	{
		ForEachPrefetched( objects,
			[ this ]( UObject* object )
			{
				AddPropertyReferences( object->GetClass(), object, object );
				object->CallAddReferencedObjects( *this );
			} );
		return MoveTemp( mCandidates );
	}

protected:
	void HandleObjectReference( UObject*& Object, const UObject* ReferencingObject, const FProperty* ReferencingProperty ) override
	{
		if( IsValid( Object ) && !mCollector.IsVisited( Object ) && IsClassCollected( Object->GetClass() ) && mCollector.IsInAllowedLevel( Object ) )
		{
			mCandidates.Add( Object );
		}
	}

private:
	bool IsClassCollected( const UClass* objectClass )
	{
		const bool* const Known = mClasses.Find( objectClass );
		return Known ? *Known : mClasses.Add( objectClass, mCollector.IsClassCollected( objectClass ) );
	}

	const FFastSaveReferenceCollector& mCollector;
	TArray<UObject*> mCandidates;
	TMap<const UClass*, bool> mClasses;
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
	mObjects = roots;
	for( const UObject* Root : roots )
	{
		SetVisited( Root );
	}
	for( int32 Begin = 0; Begin < mObjects.Num(); )
	{
		CollectNextLayer( std::exchange( Begin, mObjects.Num() ) );
	}
}

void FFastSaveReferenceCollector::CollectNextLayer( int32 begin )
{
	constexpr int32 ObjectsPerBatch = 1024;
	const TConstArrayView<UObject*> Layer = MakeArrayView( mObjects.GetData() + begin, mObjects.Num() - begin );
	TArray<TArray<UObject*>> CandidatesByBatch;
	CandidatesByBatch.SetNum( FMath::DivideAndRoundUp( Layer.Num(), ObjectsPerBatch ) );
	ParallelFor( CandidatesByBatch.Num(),
		[ & ]( int32 batch )
		{
			const int32 First = batch * ObjectsPerBatch;
			CandidatesByBatch[ batch ] = FCandidateFinder( *this ).Search( Layer.Slice( First, FMath::Min( ObjectsPerBatch, Layer.Num() - First ) ) );
		} );

	for( const TArray<UObject*>& Candidates : CandidatesByBatch )
	{
		ForEachPrefetched( Candidates,
			[ this ]( UObject* candidate )
			{
				if( !IsVisited( candidate ) )
				{
					SetVisited( candidate );
					if( IKRSaveInterface::Execute_ShouldSave( candidate ) )
					{
						mObjects.Add( candidate );
					}
				}
			} );
	}
}

bool FFastSaveReferenceCollector::IsVisited( const UObject* object ) const
{
	const int32 Index = int32( object->GetUniqueID() );
	return Index < mVisitedObjects.Num() && mVisitedObjects[ Index ];
}

void FFastSaveReferenceCollector::SetVisited( const UObject* object )
{
	const int32 Index = int32( object->GetUniqueID() );
	if( Index >= mVisitedObjects.Num() )
	{
		mVisitedObjects.Add( false, 2 * Index + 1 - mVisitedObjects.Num() );
	}
	mVisitedObjects[ Index ] = true;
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
