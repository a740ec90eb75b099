/*
 * Manages the slots and buckets of a hash table as raw memory, with sizes and offsets taken from
 * the layout, so no element is constructed or destroyed here. Each bucket starts a chain of slot
 * indices that ends with INDEX_NONE, and free slots form a list through the same Next field.
 * Chains hold indices, so they survive a reallocation, but Rehash must follow when slots move or
 * the number of buckets changes.
 */
#include "Containers/HashedSlots.h"

void FHashedSlots::Free(int32 Index, const FLayout& Layout)
{
	FSlotLink& Link = GetLink(Index, Layout);
	// Previous points at the bucket or at the Next field that leads to the slot, so the first and
	// later links are removed alike.
	for (int32* Previous = &GetBucket(Link.Hash); *Previous != INDEX_NONE; Previous = &GetLink(*Previous, Layout).Next)
	{
		if (*Previous == Index)
		{
			*Previous = Link.Next;
			break;
		}
	}

	if (Index == NumSlots - 1)
	{
		--NumSlots;
	}
	else
	{
		Link.Next = FreeLink(FirstFree);
		FirstFree = Index;
		++NumFree;
	}
	if (NumFree == NumSlots)
	{
		// The set is empty, so the next elements can be stored in order again.
		NumSlots = NumFree = 0;
	}
}

void FHashedSlots::SetMax(int32 Max, const FLayout& Layout)
{
	if (Max != MaxSlots)
	{
		Slots = static_cast<uint8*>(FMemory::Realloc(Slots, SIZE_T(Max) * Layout.Size, Layout.Alignment));
		MaxSlots = Max;
		SlotSize = Layout.Size;
		LinkOffset = Layout.LinkOffset;
	}
}

void FHashedSlots::Reserve(int32 Max, const FLayout& Layout)
{
	if (Max < 0)
	{
		UE::Core::Private::OnInvalidNum(Max);
	}
	if (Max <= MaxSlots)
	{
		return;
	}
	SetMax(Max, Layout);
	if (!Buckets || (uint64(1) << (32 - BucketShift)) < uint64(Max))
	{
		Rehash(Layout);
	}
}

void FHashedSlots::Rehash(const FLayout& Layout)
{
	// Finds the smallest power of two that holds all slots, but at least 4: for 100 slots Bits
	// becomes 7, which gives 128 buckets and a shift of 25.
	int32 Bits = 2;
	while ((uint64(1) << Bits) < uint64(MaxSlots) && Bits < 31)
	{
		++Bits;
	}
	if (!Buckets || BucketShift != 32 - Bits)
	{
		FMemory::Free(Buckets);
		Buckets = static_cast<int32*>(FMemory::Malloc(sizeof(int32) << Bits));
		BucketShift = 32 - Bits;
	}
	FMemory::Memset(Buckets, 0xff, sizeof(int32) << Bits);
	for (int32 Index = 0; Index < NumSlots; ++Index)
	{
		const FSlotLink& Existing = GetLink(Index, Layout);
		if (!Existing.IsFree())
		{
			Link(Index, Existing.Hash, Layout);
		}
	}
}

void FHashedSlots::Reset()
{
	// Without slots the chains are already empty, and there may be no buckets yet.
	if (NumSlots > 0)
	{
		FMemory::Memset(Buckets, 0xff, sizeof(int32) << (32 - BucketShift));
	}
	NumSlots = NumFree = 0;
}

void FHashedSlots::Empty(int32 Max, const FLayout& Layout)
{
	if (Max <= 0)
	{
		ReleaseMemory();
		return;
	}
	NumSlots = NumFree = 0;
	SetMax(Max, Layout);
	Rehash(Layout);
}

void FHashedSlots::ReleaseMemory()
{
	FMemory::Free(Slots);
	FMemory::Free(Buckets);
	*this = FHashedSlots();
}

void FHashedSlots::Compact(const FLayout& Layout)
{
	if (NumFree == 0)
	{
		return;
	}
	int32 Write = 0;
	for (int32 Read = 0; Read < NumSlots; ++Read)
	{
		if (!GetLink(Read, Layout).IsFree())
		{
			if (Write != Read)
			{
				// Elements move bytewise and keep their order, but their indices change: with slot
				// 1 free, slot 2 becomes slot 1.
				FMemory::Memcpy(GetSlot(Write, Layout), GetSlot(Read, Layout), Layout.Size);
			}
			++Write;
		}
	}
	NumSlots = Write;
	NumFree = 0;
	Rehash(Layout);
}

void FHashedSlots::Shrink(const FLayout& Layout)
{
	// Only the free slots at the end are given back. Those between used slots stay, so that no element moves.
	int32 NumAtEnd = 0;
	while (NumAtEnd < NumSlots && GetLink(NumSlots - 1 - NumAtEnd, Layout).IsFree())
	{
		++NumAtEnd;
	}
	if (NumAtEnd > 0)
	{
		NumSlots -= NumAtEnd;
		NumFree = 0;
		// The old list may lead to slots that were cut off. Going backwards puts the lowest free
		// slot first.
		for (int32 Index = NumSlots - 1; Index >= 0; --Index)
		{
			FSlotLink& Link = GetLink(Index, Layout);
			if (Link.IsFree())
			{
				Link.Next = FreeLink(FirstFree);
				FirstFree = Index;
				++NumFree;
			}
		}
	}
	if (NumSlots == 0)
	{
		ReleaseMemory();
	}
	else
	{
		SetMax(NumSlots, Layout);
		Rehash(Layout);
	}
}
