#pragma once

#include "CoreTypes.h"

/**
 * Returns whether enough objects were created or marked as garbage since the last collection to make another one worth its pause.
 * The pause grows with the number of objects, so the threshold is a share of them.
 */
COREUOBJECT_API bool IsGarbageCollectionWorthwhile();

/** Returns how many collections this process has run. */
COREUOBJECT_API uint32 GetNumGarbageCollections();
