#pragma once

#include "UObject/Class.h"
#include "UObject/UObjectArray.h"

/** Creates objects: allocates their memory, names them, and gives them their values. */
class FObjectFactory
{
public:
	/** Allocates zeroed memory for an object, and sets its class, name and outer. The constructor must run next. */
	static UObject* Allocate(UClass* Class, SIZE_T Size, uint32 Alignment, UObject* Outer, FName Name, EObjectFlags Flags, EInternalObjectFlags InternalFlags);

	/** Allocates and constructs an object. Returns it after PostInitProperties. */
	static UObject* Construct(UClass* Class, UObject* Outer, FName Name, EObjectFlags Flags, EInternalObjectFlags InternalFlags, UObject* Archetype,
		bool bCopyTransients, FObjectInstancingGraph* Graph);

	/**
	 * Copies the values of Source and of its subobjects to an object of the same structure. References to subobjects of the source
	 * become references to those of the new object.
	 */
	static void CopyValues(UObject* Dest, UObject* Source, UObject* TransientSource, FObjectInstancingGraph& Graph);

	/** Makes a class determine again which values its new objects copy from the default object. */
	static void ForgetCopiedProperties(UClass& Class) { Class.bCopiedPropertiesKnown = false; }

	/** Renames an existing object that has the name of a new one. */
	static void MakeRoom(UClass* Class, UObject* Outer, FName Name);

	/** Makes sure that generated names have higher numbers than this one. */
	static void NoteName(FName Name);
	static FName MakeName(UObject* Outer, const UClass* Class, FName Base);
};
