#pragma once

#include "Containers/Array.h"
#include "Containers/Set.h"
#include "UObject/Class.h"

/** Finds out which objects are still needed, and ends the others. */
class FGarbageCollector
{
public:
	static FGarbageCollector& Get();

	void Collect(EObjectFlags KeepFlags);
	bool IsCollecting() const { return bCollecting; }

	/** Ends all objects of these classes, whoever refers to them: their code is about to go. */
	void DestroyObjectsOfClasses(const TSet<UClass*>& Classes);

	/** Ends types whose library goes, after clearing what refers to them. */
	void DestroyTypes(TArray<UObject*>& Types);

	/** Runs the ends of these objects, in three steps for all of them together, and frees them. */
	void DestroyNow(TArray<UObject*>& Objects);

private:
	bool bCollecting = false;
	bool bForgetKeptGarbage = false; // also references that cannot be cleared do not keep garbage

	void Collect(EObjectFlags KeepFlags, TArray<UObject*>& OutUnreachable);
	void CollectAndForget();
	friend class FReferenceMarker;
};
