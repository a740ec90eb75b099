/*
 * Lets code that knows its element types only at run time work with sets and maps, through a
 * layout and functions that hash, compare, construct and destroy. The set stores its elements in
 * hashed slots, and the map is a set of pairs that is searched by key. Adding looks for an equal
 * key first and takes a new slot only if there is none.
 */
#include "Containers/Map.h"
#include "Templates/Function.h"

static_assert(sizeof(FScriptSet) == sizeof(TSet<int32>) && alignof(FScriptSet) == alignof(TSet<int32>));
static_assert(sizeof(FScriptMap) == sizeof(TMap<int32, int32>) && alignof(FScriptMap) == alignof(TMap<int32, int32>));

void FScriptSet::RemoveAt(int32 Index, const FScriptSetLayout& Layout)
{
	if (!Slots.IsAllocated(Index, Layout))
	{
		UE::Core::Private::OnInvalidIndex(Index, Slots.NumSlots);
	}
	Slots.Free(Index, Layout);
}

// The new slot is in no chain yet, so lookups miss it. The caller constructs the element and then
// calls Rehash, which computes the real hash in place of the 0.
int32 FScriptSet::AddUninitialized(const FScriptSetLayout& Layout)
{
	const int32 Index = Slots.Allocate(Layout);
	Slots.GetLink(Index, Layout) = { INDEX_NONE, 0 };
	return Index;
}

void FScriptSet::Rehash(const FScriptSetLayout& Layout, TFunctionRef<uint32(const void*)> GetKeyHash)
{
	// The stored hashes are renewed first, because the slots build their chains from them without
	// looking at the keys.
	for (int32 Index = 0; Index < Slots.NumSlots; ++Index)
	{
		if (Slots.IsAllocated(Index, Layout))
		{
			Slots.GetLink(Index, Layout).Hash = GetKeyHash(Slots.GetSlot(Index, Layout));
		}
	}
	Slots.Rehash(Layout);
}

int32 FScriptSet::FindIndex(const void* Element, const FScriptSetLayout& Layout, TFunctionRef<uint32(const void*)> GetKeyHash,
	TFunctionRef<bool(const void*, const void*)> EqualityFn) const
{
	// An empty set answers without calling the hash function.
	return Slots.Num() > 0 ? FindIndexByHash(Element, Layout, GetKeyHash(Element), EqualityFn) : INDEX_NONE;
}

int32 FScriptSet::FindIndexByHash(
	const void* Element, const FScriptSetLayout& Layout, uint32 KeyHash, TFunctionRef<bool(const void*, const void*)> EqualityFn) const
{
	int32 Index = Slots.FirstInBucket(KeyHash);
	while (Index != INDEX_NONE)
	{
		const FHashedSlots::FSlotLink& Link = Slots.GetLink(Index, Layout);
		// Different hashes can share a bucket. Comparing them first saves most calls of
		// EqualityFn, which then decides between keys with the same hash.
		if (Link.Hash == KeyHash && EqualityFn(Element, Slots.GetSlot(Index, Layout)))
		{
			break;
		}
		Index = Link.Next;
	}
	return Index;
}

int32 FScriptSet::FindOrAdd(const void* Element, const FScriptSetLayout& Layout, TFunctionRef<uint32(const void*)> GetKeyHash,
	TFunctionRef<bool(const void*, const void*)> EqualityFn, TFunctionRef<void(void*)> ConstructFn)
{
	const uint32 KeyHash = GetKeyHash(Element);
	int32 Index = FindIndexByHash(Element, Layout, KeyHash, EqualityFn);
	if (Index == INDEX_NONE)
	{
		Index = Slots.Allocate(Layout);
		// The element is constructed before it is linked, so that no chain leads to an unfinished
		// one.
		ConstructFn(Slots.GetSlot(Index, Layout));
		Slots.Link(Index, KeyHash, Layout);
	}
	return Index;
}

void FScriptSet::Add(const void* Element, const FScriptSetLayout& Layout, TFunctionRef<uint32(const void*)> GetKeyHash,
	TFunctionRef<bool(const void*, const void*)> EqualityFn, TFunctionRef<void(void*)> ConstructFn, TFunctionRef<void(void*)> DestructFn)
{
	const int32 OldNum = Slots.Num();
	const int32 Index = FindOrAdd(Element, Layout, GetKeyHash, EqualityFn, ConstructFn);
	// An unchanged number means that an equal element was found. It is destroyed and built anew in
	// the same slot, so its index and its place in the chain stay valid.
	if (Slots.Num() == OldNum)
	{
		DestructFn(Slots.GetSlot(Index, Layout));
		ConstructFn(Slots.GetSlot(Index, Layout));
	}
}

void FScriptMap::Rehash(const FScriptMapLayout& Layout, TFunctionRef<uint32(const void*)> GetKeyHash) { Pairs.Rehash(Layout.SetLayout, GetKeyHash); }

int32 FScriptMap::FindPairIndex(const void* Key, const FScriptMapLayout& Layout, TFunctionRef<uint32(const void*)> GetKeyHash,
	TFunctionRef<bool(const void*, const void*)> KeyEqualityFn) const
{
	return Pairs.FindIndex(Key, Layout.SetLayout, GetKeyHash, KeyEqualityFn);
}

// Returns null if the key is missing. The pointer leads into the slots, so it does not outlast a
// change that moves them.
uint8* FScriptMap::FindValue(
	const void* Key, const FScriptMapLayout& Layout, TFunctionRef<uint32(const void*)> GetKeyHash, TFunctionRef<bool(const void*, const void*)> KeyEqualityFn)
{
	const int32 Index = FindPairIndex(Key, Layout, GetKeyHash, KeyEqualityFn);
	return Index != INDEX_NONE ? static_cast<uint8*>(GetData(Index, Layout)) + Layout.ValueOffset : nullptr;
}

void FScriptMap::Add(const void* Key, const void* Value, const FScriptMapLayout& Layout, TFunctionRef<uint32(const void*)> GetKeyHash,
	TFunctionRef<bool(const void*, const void*)> KeyEqualityFn, TFunctionRef<void(void*)> KeyConstructAndAssignFn,
	TFunctionRef<void(void*)> ValueConstructAndAssignFn, TFunctionRef<void(void*)> ValueAssignFn, TFunctionRef<void(void*)> DestructKeyFn,
	TFunctionRef<void(void*)> DestructValueFn)
{
	const int32 OldNum = Pairs.Num();
	void* ValuePtr = FindOrAdd(Key, Layout, GetKeyHash, KeyEqualityFn,
		[&](void* NewKey, void* NewValue)
		{
			KeyConstructAndAssignFn(NewKey);
			ValueConstructAndAssignFn(NewValue);
		});
	// For a key that was already there, only the value is assigned and the stored key stays as it
	// is. A new pair has received its value during construction.
	if (Pairs.Num() == OldNum)
	{
		ValueAssignFn(ValuePtr);
	}
}

void* FScriptMap::FindOrAdd(const void* Key, const FScriptMapLayout& Layout, TFunctionRef<uint32(const void*)> GetKeyHash,
	TFunctionRef<bool(const void*, const void*)> KeyEqualityFn, TFunctionRef<void(void*, void*)> ConstructPairFn)
{
	// The key lies at the start of the pair, so the pair's address also serves as the key's for
	// hashing and comparing. With a ValueOffset of 8, the value begins 8 bytes later.
	const int32 Index = Pairs.FindOrAdd(
		Key, Layout.SetLayout, GetKeyHash, KeyEqualityFn, [&](void* Pair) { ConstructPairFn(Pair, static_cast<uint8*>(Pair) + Layout.ValueOffset); });
	return static_cast<uint8*>(GetData(Index, Layout)) + Layout.ValueOffset;
}
