#pragma once

#include "Containers/Array.h"
#include "Containers/Set.h"
#include "UObject/Class.h"

#include <atomic>

/** Finds out which objects are still needed, and ends the others. */
class FGarbageCollector
{
public:
	static FGarbageCollector& Get();

	void Collect(EObjectFlags KeepFlags);

	void NotifyMarkedAsGarbage() { NumMarkedAsGarbage.fetch_add(1, std::memory_order_relaxed); }
	bool IsWorthwhile() const;
	uint32 GetNumCollections() const { return NumCollections; }

	/** Ends all objects of these classes, whoever refers to them: their code is about to go. */
	void DestroyObjectsOfClasses(const TSet<UClass*>& Classes);

	/** Ends types whose library goes, after clearing what refers to them. */
	void DestroyTypes(TArray<UObject*>& Types);

	/** Runs the ends of these objects, in three steps for all of them together, and frees them. */
	void DestroyNow(TArray<UObject*>& Objects);

private:
	bool bCollecting = false;
	bool bForgetKeptGarbage = false; // also references that cannot be cleared do not keep garbage
	uint32 NumCollections = 0;
	int32 NumSurvivors = 0; // of the last collection
	std::atomic<int32> NumMarkedAsGarbage{ 0 }; // since the last collection

	void CollectAndForget();
};
