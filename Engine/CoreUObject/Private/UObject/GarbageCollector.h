#pragma once

#include "Containers/Array.h"
#include "Containers/Set.h"
#include "UObject/Class.h"

#include <atomic>

/** Destroys the objects that nothing refers to any more. Only NotifyMarkedAsGarbage may be called outside the game thread. */
class FGarbageCollector
{
public:
	static FGarbageCollector& Get();

	/** Destroys all objects that no chain of references leads to from a root. Objects with one of these flags are roots too. */
	void Collect(EObjectFlags KeepFlags);

	/** Counts an object that was marked as garbage, for IsWorthwhile. */
	void NotifyMarkedAsGarbage() { NumMarkedAsGarbage.fetch_add(1, std::memory_order_relaxed); }
	/** See IsGarbageCollectionWorthwhile. */
	bool IsWorthwhile() const;
	uint32 GetNumCollections() const { return NumCollections; }

	/** Destroys all objects of these classes, even if something refers to them. Called before the library with their code is unloaded. */
	void DestroyObjectsOfClasses(const TSet<UClass*>& Classes);

	/** Sets all references to these types to null, and destroys the types. Called before their library is unloaded. */
	void DestroyTypes(TArray<UObject*>& Types);

	/** Calls BeginDestroy for all of these objects, then FinishDestroy for all of them, and then destroys and frees them. */
	void DestroyNow(TArray<UObject*>& Objects);

private:
	bool bCollecting = false;
	bool bForgetKeptGarbage = false; // Whether collections also destroy garbage that a set, a key of a map or a strong pointer refers to.
	uint32 NumCollections = 0;
	int32 NumSurvivors = 0; // How many objects the last collection has left.
	std::atomic<int32> NumMarkedAsGarbage{ 0 }; // How many objects were marked as garbage since the last collection.

	/** Runs a collection with bForgetKeptGarbage. */
	void CollectAndForget();
};
