#pragma once

#include "Containers/BitArray.h"
#include "CoreMinimal.h"

class UClass;
class ULevel;
class UObject;
class UWorld;

/**
 * Collects the objects that belong in a save. It follows all references from the roots, breadth first, but only through objects that are saved
 * themselves and are in the allowed levels.
 *
 * Call it on the game thread. Workers search the objects for references, as they do in a garbage collection, and call ShouldSave unless content answers it.
 * The order of the result does not depend on the number of threads.
 */
class TESSELLARIS_API FFastSaveReferenceCollector
{
public:
	/** @param level the only allowed level; null allows all levels that are always loaded. */
	FFastSaveReferenceCollector( UWorld* world, ULevel* level, TArray<UObject*>& out_objects );

	void CollectReferences( const TArray<UObject*>& roots );

	/** Objects of these classes are left out, and so are objects that can only be reached through them. */
	TArray<UClass*> mExcludedClasses;

private:
	struct FCandidate;
	class FCandidateFinder;

	/** Searches the objects from begin to the present end of the list, and appends those that they refer to. */
	void CollectNextLayer( int32 begin );
	bool IsVisited( const UObject* object ) const;
	/** Returns whether the object with this unique ID is visited for the first time. */
	bool SetVisited( int32 id );
	bool IsInAllowedLevel( const UObject* object ) const;
	/** Returns whether objects of the class may be collected. */
	bool IsClassCollected( const UClass* objectClass ) const;

	TArray<UObject*>& mObjects;
	TBitArray<> mVisitedObjects; // By the objects' unique IDs.
	TArray<const UObject*> mAllowedLevels; // Only a handful, so a linear search is enough.
};
