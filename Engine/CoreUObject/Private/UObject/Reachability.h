#pragma once

#include "Containers/Array.h"
#include "Templates/Function.h"
#include "UObject/ObjectMacros.h"

class FReferenceCollector;
class UObject;

/**
 * Follows all references from the roots, on all cores, and flags the objects that were not reached. References to garbage are set to null on the way.
 * The AddReferencedObjects functions of classes and structures are called on worker threads, each for different objects.
 *
 * @param KeepFlags objects with one of these flags are roots too.
 * @param bForgetKeptGarbage whether garbage is dropped even where its references normally cannot be cleared.
 * @param ReportExternalRoots reports the references from outside of all objects. It is called on this thread.
 * @return the unreachable objects, in the order of their indices.
 */
TArray<UObject*> FindUnreachableObjects(EObjectFlags KeepFlags, bool bForgetKeptGarbage, TFunctionRef<void(FReferenceCollector&)> ReportExternalRoots);

/** Begins to load the members of an object into the cache. Its first cache line, which names the class, should be there already. */
void PrefetchMembers(const UObject* Object);
