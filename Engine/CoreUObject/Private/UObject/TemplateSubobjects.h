#pragma once

#include "UObject/NameTypes.h"

class UObject;
class UObjectBase;

/**
 * Finds the subobjects of templates by name, without the lock of the object array.
 *
 * Every object that is saved looks up its archetype, so the workers of a save would queue on that lock. Templates rarely change: each thread
 * keeps its own copy of their subobject lists, and drops all of them when one has changed.
 */
namespace TemplateSubobjects
{
	/** Does what StaticFindObjectFast does for any class. */
	UObject* Find(UObject* Template, FName Name);

	/** Must be called whenever an object gets or loses its name in its outer. */
	void NotifyNameChanged(const UObjectBase* Object);
}
