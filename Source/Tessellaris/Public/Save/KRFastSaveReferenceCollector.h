#pragma once

#include "CoreMinimal.h"
#include "UObject/UObjectGlobals.h"

class ULevel;
class UWorld;

/**
 * Collects the objects that belong in a save. It follows all references from the roots, breadth first, but only through objects that are saved
 * themselves and are in the allowed levels. Game thread only.
 */
class TESSELLARIS_API FFastSaveReferenceCollector : public FReferenceCollector
{
public:
	/** @param level the only allowed level; null allows all levels that are always loaded. */
	FFastSaveReferenceCollector( UWorld* world, ULevel* level, TArray<UObject*>& out_objects );

	void CollectReferences( const TArray<UObject*>& roots );

	bool IsIgnoringArchetypeRef() const override { return true; }
	bool IsIgnoringTransient() const override { return true; }

	/** Objects of these classes are left out, and so are objects that can only be reached through them. */
	TArray<UClass*> mExcludedClasses;

protected:
	void HandleObjectReference( UObject*& Object, const UObject* ReferencingObject, const FProperty* ReferencingProperty ) override;

private:
	bool IsInAllowedLevel( const UObject* object ) const;
	/** Returns whether objects of the class may be collected. */
	bool IsClassCollected( UClass* objectClass );

	TArray<UObject*>& mObjects;
	TSet<UObject*> mVisitedObjects;
	TArray<const UObject*> mAllowedLevels; // Only a handful, so a linear search is enough.
	TMap<UClass*, bool> mClasses;
};
