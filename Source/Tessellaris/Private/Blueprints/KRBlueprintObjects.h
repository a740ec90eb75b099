#pragma once

#include "Blueprints/KRBlueprintTypes.h"
#include "Save/KRBlueprintArchiveProxies.h"
#include "Serialization/MemoryReader.h"
#include "UObject/GCObject.h"

class AKRBlueprintSubsystem;

/**
 * Creates the objects of a stored blueprint, either all at once or some in each frame. None of the actors begins play.
 *
 * Actors that are created over several frames are withheld: no trace hits them and nobody sees them until Reveal is called, and clients receive them only
 * after that. So nobody can change an object whose saved values have not been read yet.
 */
class FKRBlueprintObjects : public FGCObject
{
public:
	/**
	 * @param subsystem the subsystem that reads the blueprint.
	 * @param blueprint must outlive this object.
	 * @param world the world in which the objects are created.
	 * @param designer the designer that the blueprint is loaded into, or null.
	 * @param ignoredClasses objects of exactly these classes are not created.
	 */
	FKRBlueprintObjects( const AKRBlueprintSubsystem& subsystem, const FBlueprintSaveData& blueprint, UWorld& world, const FTransform& transform,
		AKRBuildableBlueprintDesigner* designer, TArray<UClass*> ignoredClasses );

	/** Creates all objects that are missing. */
	void CreateAll() { Continue( MAX_int32, MAX_int32 ); }
	/** Creates as many objects as a frame has time for. */
	void CreateSome();
	/** Returns whether all objects exist and have their saved values, or the data has turned out to be damaged. */
	bool IsComplete() const { return mNumRead == mNumObjects || IsDamaged(); }
	/** Returns whether the data is damaged. The objects have been destroyed then. */
	bool IsDamaged() const { return mTOC.IsError() || mData.IsError(); }

	/** Lets the actors be hit and seen. Call it when all objects are complete, before the actors begin play. */
	void Reveal() const;
	/** Lets clients receive as many actors as a frame has time for. Call it after the actors have begun play, until it returns false. */
	bool ReplicateSome();
	/** Returns the objects in the order of the blueprint, without those that could not be created. */
	TArray<UObject*> GetObjects() const;

	void AddReferencedObjects( FReferenceCollector& collector ) override { collector.AddReferencedObjects( mObjects ); }
	FString GetReferencerName() const override { return TEXT( "FKRBlueprintObjects" ); }

private:
	/** Creates a number of buildings, and takes a number of other steps: each creates another object, or reads the values of one. */
	void Continue( int32 maxBuildings, int32 maxSteps );

	const AKRBlueprintSubsystem& mSubsystem;
	const UWorld& mWorld;
	FMemoryReader mTOCReader;
	FMemoryReader mDataReader;
	FBlueprintArchiveObjectTOCProxy mTOC;
	FBlueprintArchiveObjectDataProxy mData;

	/** Null for an object that cannot be created. */
	TArray<TObjectPtr<UObject>> mObjects;
	int32 mNumObjects = 0;
	/** How many of the objects have their saved values. */
	int32 mNumRead = 0;
	/** How many of the objects are replicated, if they are of a class that is. */
	int32 mNumReplicated = 0;

	/** Leads from the originals to the objects here. The readers find it in a static variable, where it lies only while they work. */
	TMap<FString, FString> mRedirects;
};
