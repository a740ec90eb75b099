#include "Save/KRFastSaveReferenceCollector.h"

#include "Engine/Level.h"
#include "Engine/LevelStreaming.h"
#include "Engine/World.h"
#include "Save/KRSaveInterface.h"

FFastSaveReferenceCollector::FFastSaveReferenceCollector( UWorld* world, ULevel* level, TArray<UObject*>& out_objects )
	: mObjects( out_objects )
{
	AllowEliminatingReferences( false );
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
	mVisitedObjects.Reserve( 2 * roots.Num() );
	mVisitedObjects.Append( roots );
	for( int32 Index = 0; Index < mObjects.Num(); ++Index )
	{
		UObject* const Object = mObjects[ Index ];
		AddPropertyReferences( Object->GetClass(), Object, Object );
		Object->CallAddReferencedObjects( *this );
	}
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

bool FFastSaveReferenceCollector::IsClassCollected( UClass* objectClass )
{
	if( const bool* const Known = mClasses.Find( objectClass ) )
	{
		return *Known;
	}
	const bool IsExcluded = mExcludedClasses.ContainsByPredicate( [ objectClass ]( const UClass* excluded ) { return objectClass->IsChildOf( excluded ); } );
	return mClasses.Add( objectClass, !IsExcluded && objectClass->ImplementsInterface( UKRSaveInterface::StaticClass() ) );
}

void FFastSaveReferenceCollector::HandleObjectReference( UObject*& Object, const UObject* ReferencingObject, const FProperty* ReferencingProperty )
{
	if( !IsValid( Object ) || !IsClassCollected( Object->GetClass() ) )
	{
		return;
	}
	bool IsVisited = false;
	mVisitedObjects.Add( Object, &IsVisited );
	if( !IsVisited && IsInAllowedLevel( Object ) && IKRSaveInterface::Execute_ShouldSave( Object ) )
	{
		mObjects.Add( Object );
	}
}
