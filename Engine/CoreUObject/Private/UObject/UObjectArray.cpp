/*
 * Gives each added object a numbered place and links it in two ways: into a hash chain by outer
 * and name, and into its outer's list of children. Add reuses a free place or appends one before
 * it links the object; Remove unlinks the object and frees the place. Serial numbers are given out
 * on demand and tell successive objects in one place apart.
 */
#include "UObject/UObjectArray.h"

#include "HAL/UnrealMemory.h"
#include "Misc/AssertionMacros.h"
#include "TemplateSubobjects.h"
#include "UObject/Object.h"

constinit FUObjectArray GUObjectArray;

// An outer counts as its index plus one, so that index 0 differs from having no outer.
uint32 FUObjectArray::HashName(const UObjectBase* Outer, FName Name)
{
	// Objects that are named one after the other get neighbouring places. So creating or destroying many of them touches little memory.
	const uint64 Place = Name.GetComparisonIndex().ToUnstableInt() + (Outer ? uint64(Outer->GetUniqueID() + 1) << 32 : 0);
	return uint32((Place * 0x9e3779b97f4a7c15ull) >> 32) + uint32(Name.GetNumber());
}

bool FUObjectArray::IsValid(const UObjectBase* Object) const
{
	if (!Object)
	{
		return false;
	}
	const int32 Index = Object->InternalIndex;
	return uint32(Index) < uint32(GetObjectArrayNum()) && Item(Index).Object == Object;
}

int32 FUObjectArray::AllocateSerialNumber(int32 Index)
{
	std::atomic<int32>& Number = Item(Index).SerialNumber;
	int32 Known = Number.load(std::memory_order_acquire);
	if (Known == 0)
	{
		const int32 New = NextSerialNumber.fetch_add(1, std::memory_order_relaxed);
		// Another thread may have stored its number first. The exchange then fails and puts that
		// number into Known, so both threads return the same one and New stays unused.
		if (Number.compare_exchange_strong(Known, New))
		{
			Known = New;
		}
	}
	return Known;
}

void FUObjectArray::Add(UObjectBase* Object)
{
	std::lock_guard Guard(Lock);

	const int32 Num = NumObjects.load(std::memory_order_relaxed) + 1;
	NumObjects.store(Num, std::memory_order_relaxed);
	if (uint32(Num) > NumBuckets)
	{
		// This comes before the new object has a place, because Grow links every object that it
		// finds and LinkName would then link this one twice.
		Grow();
	}

	int32 Index = FirstFree;
	if (Index >= 0)
	{
		FirstFree = Links(Index).HashNext;
	}
	else
	{
		Index = NumIndices.load(std::memory_order_relaxed);
		FChunk*& Chunk = Chunks[Index / ChunkSize];
		if (!Chunk)
		{
			checkf(Index / ChunkSize < MaxChunks - 1, TEXT("There are more than %d objects"), Index);
			Chunk = new FChunk;
		}
		NumIndices.store(Index + 1, std::memory_order_release);
	}

	Object->InternalIndex = Index;
	Item(Index).Flags.store(0, std::memory_order_relaxed);
	Item(Index).Object = Object;
	Links(Index).FirstChild = Links(Index).LastChild = -1;
	LinkName(Index);
	LinkOuter(Index);
}

void FUObjectArray::Remove(UObjectBase* Object)
{
	const int32 Index = Object->InternalIndex;
	// Both calls read the object through its place, so they must run before the place is cleared.
	UnlinkName(Index);
	UnlinkOuter(Index);

	FUObjectItem& Gone = Item(Index);
	Gone.Object = nullptr;
	// Weak pointers keep the old number. One that holds 42 fails against 0 now, and against 43
	// once another object here has got that number.
	Gone.SerialNumber.store(0, std::memory_order_release);
	Gone.Flags.store(0, std::memory_order_relaxed);
	Links(Index).HashNext = FirstFree;
	FirstFree = Index;
	NumObjects.store(NumObjects.load(std::memory_order_relaxed) - 1, std::memory_order_relaxed);
}

void FUObjectArray::LinkName(int32 Index)
{
	const UObjectBase* Object = Item(Index).Object;
	TemplateSubobjects::NotifyNameChanged(Object);
	FLinks& New = Links(Index);
	New.Hash = HashName(Object->OuterPrivate, Object->NamePrivate);
	int32& First = Buckets[New.Hash & (NumBuckets - 1)];
	New.HashNext = First;
	First = Index;
}

void FUObjectArray::UnlinkName(int32 Index)
{
	TemplateSubobjects::NotifyNameChanged(Item(Index).Object);
	int32* Next = &Buckets[Links(Index).Hash & (NumBuckets - 1)];
	while (*Next != Index)
	{
		Next = &Links(*Next).HashNext;
	}
	*Next = Links(Index).HashNext;
}

void FUObjectArray::LinkOuter(int32 Index)
{
	FLinks& New = Links(Index);
	New.NextSibling = New.PreviousSibling = -1;
	if (const UObjectBase* Outer = Item(Index).Object->OuterPrivate)
	{
		FLinks& Parent = Links(Outer->InternalIndex);
		New.PreviousSibling = Parent.LastChild;
		(Parent.LastChild >= 0 ? Links(Parent.LastChild).NextSibling : Parent.FirstChild) = Index;
		Parent.LastChild = Index;
	}
}

// The outer is read from the object, so this has to run before OuterPrivate changes. With children
// 4, 7 and 9, removing 7 joins 4 and 9, while removing 9 makes 7 the last child.
void FUObjectArray::UnlinkOuter(int32 Index)
{
	const FLinks Old = Links(Index);
	if (const UObjectBase* Outer = Item(Index).Object->OuterPrivate)
	{
		FLinks& Parent = Links(Outer->InternalIndex);
		(Old.PreviousSibling >= 0 ? Links(Old.PreviousSibling).NextSibling : Parent.FirstChild) = Old.NextSibling;
		(Old.NextSibling >= 0 ? Links(Old.NextSibling).PreviousSibling : Parent.LastChild) = Old.PreviousSibling;
	}
}

void FUObjectArray::Grow()
{
	// The count must stay a power of two, because hashes are masked with NumBuckets - 1. Object
	// 16385 raises it to 32768.
	NumBuckets = NumBuckets ? NumBuckets * 2 : 16 * 1024;
	FMemory::Free(Buckets);
	Buckets = static_cast<int32*>(FMemory::Malloc(NumBuckets * sizeof(int32)));
	FMemory::Memset(Buckets, 0xff, NumBuckets * sizeof(int32));

	for (int32 Index = 0, Num = NumIndices.load(std::memory_order_relaxed); Index < Num; ++Index)
	{
		FLinks& Known = Links(Index);
		// A free place uses HashNext for the free list, so its link must be left alone.
		if (Item(Index).Object)
		{
			int32& First = Buckets[Known.Hash & (NumBuckets - 1)];
			Known.HashNext = First;
			First = Index;
		}
	}
}
