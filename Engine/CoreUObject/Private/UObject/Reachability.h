#pragma once

#include "Containers/Array.h"
#include "Templates/Function.h"
#include "UObject/ObjectMacros.h"

class FReferenceCollector;
class UObject;

/**
 * Follows all references from the roots, on all cores, and returns the objects that it did not reach, with their flags for unreachable objects set.
 * Sets references to garbage to null.
 * The AddReferencedObjects functions of classes and structures are called on worker threads, each for different objects.
 *
 * @param KeepFlags objects with one of these flags are roots too.
 * @param bForgetKeptGarbage whether garbage is also unreachable if a set, a key of a map or a strong pointer refers to it. Normally these keep it.
 * @param ReportExternalRoots passes the references that no object holds to the collector. It is called on this thread.
 * @return the unreachable objects, in the order of their indices.
 */
TArray<UObject*> FindUnreachableObjects(EObjectFlags KeepFlags, bool bForgetKeptGarbage, TFunctionRef<void(FReferenceCollector&)> ReportExternalRoots);

/** Prefetches the members of an object. Reads its class, so the first cache line of the object should have been prefetched earlier. */
void PrefetchMembers(const UObject* Object);
