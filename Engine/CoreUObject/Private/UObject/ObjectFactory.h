#pragma once

#include "UObject/Class.h"
#include "UObject/UObjectArray.h"

/** Puts objects into the world: memory, place, constructor, values. */
class FObjectFactory
{
public:
	/** Zeroed memory with the class, name and place of an object in it, ready for its constructor. */
	static UObject* Allocate(UClass* Class, SIZE_T Size, uint32 Alignment, UObject* Outer, FName Name, EObjectFlags Flags, EInternalObjectFlags InternalFlags);

	/** Allocates and constructs, up to PostInitProperties. */
	static UObject* Construct(UClass* Class, UObject* Outer, FName Name, EObjectFlags Flags, EInternalObjectFlags InternalFlags, UObject* Archetype,
		bool bCopyTransients, FObjectInstancingGraph* Graph);

	/** Values of Source, and of its parts, for an object of the same make. References into the source's tree lead to the matching parts. */
	static void CopyValues(UObject* Dest, UObject* Source, UObject* TransientSource, FObjectInstancingGraph& Graph);

	/** Lets a class look again which values of its default object it has to copy. */
	static void ForgetCopiedProperties(UClass& Class) { Class.bCopiedPropertiesKnown = false; }

	/** Takes over the name of an object that is in the way of a new one. */
	static void MakeRoom(UClass* Class, UObject* Outer, FName Name);

	/** Keeps generated names above a number that was used. */
	static void NoteName(FName Name);
	static FName MakeName(UObject* Outer, const UClass* Class, FName Base);
};
