#pragma once

#include <atomic>
#include <mutex>

#include "UObject/UObjectBase.h"

/** The entry of one object in the global object array. */
struct FUObjectItem
{
	UObjectBase* Object = nullptr;
	std::atomic<int32> SerialNumber{ 0 }; // Assigned when a weak pointer first needs it; reset to 0 when the object is destroyed.
	std::atomic<int32> Flags{ 0 }; // EInternalObjectFlags

	bool HasAnyFlags(EInternalObjectFlags Wanted) const { return (Flags.load(std::memory_order_relaxed) & int32(Wanted)) != 0; }
	void SetFlags(EInternalObjectFlags Added) { Flags.fetch_or(int32(Added), std::memory_order_relaxed); }
	void ClearFlags(EInternalObjectFlags Removed) { Flags.fetch_and(~int32(Removed), std::memory_order_relaxed); }
	bool IsUnreachable() const { return HasAnyFlags(EInternalObjectFlags::Unreachable); }
	bool IsGarbage() const { return HasAnyFlags(EInternalObjectFlags::Garbage); }
};

/**
 * All objects of the process, indexed by number, by outer and name, and by outer.
 *
 * Items never move, so a weak pointer can be read on any thread without a lock. Creating, finding and renaming objects take the lock.
 */
class COREUOBJECT_API FUObjectArray
{
public:
	static constexpr int32 ChunkSize = 64 * 1024;
	static constexpr int32 MaxChunks = 1024; // 67 million objects

	/** The links of an object's hash and outer chains. They are kept outside the object, so that following a chain touches little memory. */
	struct FLinks
	{
		uint32 Hash;
		int32 HashNext;
		int32 FirstChild;
		int32 LastChild;
		int32 NextSibling;
		int32 PreviousSibling;
	};

	/** Returns the upper bound of all object indices. Some indices below it are free. */
	int32 GetObjectArrayNum() const { return NumIndices.load(std::memory_order_acquire); }
	int32 GetObjectArrayNumMinusAvailable() const { return NumObjects.load(std::memory_order_relaxed); }

	FORCEINLINE FUObjectItem* IndexToObject(int32 Index) const { return uint32(Index) < uint32(GetObjectArrayNum()) ? &Item(Index) : nullptr; }
	FORCEINLINE FUObjectItem* ObjectToObjectItem(const UObjectBase* Object) const { return &Item(Object->InternalIndex); }
	FORCEINLINE int32 ObjectToIndex(const UObjectBase* Object) const { return Object->InternalIndex; }
	bool IsValid(const UObjectBase* Object) const;

	/** Returns the serial number that distinguishes this object from later ones with the same index, assigning it if necessary. */
	int32 AllocateSerialNumber(int32 Index);

	FORCEINLINE FUObjectItem& Item(int32 Index) const { return Chunks[Index / ChunkSize]->Items[Index % ChunkSize]; }
	FORCEINLINE FLinks& Links(int32 Index) const { return Chunks[Index / ChunkSize]->Links[Index % ChunkSize]; }

private:
	struct FChunk
	{
		FUObjectItem Items[ChunkSize];
		FLinks Links[ChunkSize];
	};

	FChunk* Chunks[MaxChunks] = {};
	std::atomic<int32> NumIndices{ 0 };
	std::atomic<int32> NumObjects{ 0 };
	std::atomic<int32> NextSerialNumber{ 1000 };
	int32 FirstFree = -1; // free indices are chained through HashNext

	int32* Buckets = nullptr; // first object of each hash
	uint32 NumBuckets = 0;
	mutable std::mutex Lock;

	static uint32 HashName(const UObjectBase* Outer, FName Name);
	void Add(UObjectBase* Object); // Assigns the object's index and registers it by name and outer.
	void Remove(UObjectBase* Object);
	void LinkName(int32 Index);
	void UnlinkName(int32 Index);
	void LinkOuter(int32 Index);
	void UnlinkOuter(int32 Index);
	void Grow();

	friend class FObjectFactory;
	friend class FGarbageCollector;
	friend class FObjectLookup;
	friend class UObject;
};

/** The global object array. It needs no constructor, so static objects may create objects before main and release them after it. */
extern COREUOBJECT_API FUObjectArray GUObjectArray;
