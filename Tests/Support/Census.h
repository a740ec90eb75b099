#pragma once

#include "GameFramework/Actor.h"
#include "UObject/GarbageCollection.h"
#include "UObject/UObjectIterator.h"

#include <malloc.h>
#include <map>

using FCountsByClass = std::map<FString, int32>;

/** What lives in the process after a garbage collection. */
struct FCensus
{
	FCensus()
	{
		CollectGarbage(GARBAGE_COLLECTION_KEEPFLAGS);
		for (TObjectIterator<UObject> It; It; ++It)
		{
			const AActor* const Actor = It->GetTypedOuter<AActor>();
			const FString Name = It->GetClass()->GetName();
			++(Actor ? Subobjects[Actor->GetClass()->GetName()] : Objects[Name]);
		}
		const struct mallinfo2 Heap = mallinfo2();
		HeapBytes = int64(Heap.uordblks + Heap.hblkhd);
	}

	/** Actors, and the objects that belong to no actor. */
	FCountsByClass Objects;
	/** The objects inside actors, by the class of the actor. */
	FCountsByClass Subobjects;
	int64 HeapBytes = 0;
};

/** Returns the counts that have changed, and by how much. */
inline FCountsByClass GetGrowth(const FCountsByClass& Before, FCountsByClass After)
{
	for (const auto& [Name, Num] : Before)
	{
		After[Name] -= Num;
	}
	std::erase_if(After, [](const auto& Entry) { return Entry.second == 0; });
	return After;
}
