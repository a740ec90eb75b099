#pragma once

#include "CoreMinimal.h"
#include "UObject/UObjectGlobals.h"

class ULevel;
class UWorld;

/**
 * Finds what belongs in a save: from the roots along all references, but only through objects that are saved themselves and lie
 * in the allowed levels. Nearer ones come first. Game thread only.
 */
class TESSELLARIS_API FFastSaveReferenceCollector : public FReferenceCollector
{
public:
	/** @param level the only one allowed; null for all that are always there. */
	FFastSaveReferenceCollector( UWorld* world, ULevel* level, TArray<UObject*>& out_objects );

	void CollectReferences( const TArray<UObject*>& roots );

	bool IsIgnoringArchetypeRef() const override { return true; }
	bool IsIgnoringTransient() const override { return true; }

	/** Objects of these are left out, and so is what only they lead to. */
	TArray<UClass*> mExcludedClasses;

protected:
	void HandleObjectReference( UObject*& Object, const UObject* ReferencingObject, const FProperty* ReferencingProperty ) override;

private:
	bool IsInAllowedLevel( const UObject* object ) const;
	/** Whether any object of the class may be collected. */
	bool IsClassCollected( UClass* objectClass );

	TArray<UObject*>& mObjects;
	TSet<UObject*> mVisitedObjects;
	TArray<const UObject*> mAllowedLevels; // a handful
	TMap<UClass*, bool> mClasses;
};
