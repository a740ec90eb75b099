#pragma once

#include "Containers/ContainerAllocationPolicies.h"
#include "Templates/UnrealTemplate.h"

/** Identifies an element of a set until it is removed. */
class FSetElementId
{
public:
	FSetElementId() = default;
	bool IsValidId() const { return Index != INDEX_NONE; }
	int32 AsInteger() const { return Index; }
	static FSetElementId FromInteger(int32 Integer)
	{
		FSetElementId Id;
		Id.Index = Integer;
		return Id;
	}
	bool operator==(const FSetElementId& Other) const = default;

private:
	int32 Index = INDEX_NONE;
};

/**
 * The memory of a hash set with elements of any type: slots in order of insertion, which are linked into one chain for each
 * bucket. Both the typed sets and the untyped ones of the property system use it.
 *
 * A slot is the element followed by a FSlotLink. Free slots form a chain too, and the one that was freed last is used first.
 */
struct FHashedSlots
{
	struct FSlotLink
	{
		int32 Next; // the next slot of the same bucket, or INDEX_NONE at its end; a number below that marks a free slot, see FreeLink
		uint32 Hash;
		bool IsFree() const { return Next < INDEX_NONE; }
	};

	/** The offsets within a slot, which follow from the size and the alignment of the element. */
	struct FLayout
	{
		int32 LinkOffset;
		int32 Size;
		int32 Alignment;

		static constexpr FLayout Of(int32 ElementSize, int32 ElementAlignment)
		{
			const int32 Alignment = ElementAlignment < 4 ? 4 : ElementAlignment;
			const int32 LinkOffset = Align(ElementSize, 4);
			return { LinkOffset, Align(LinkOffset + int32(sizeof(FSlotLink)), Alignment), Alignment };
		}
	};

	// An empty set consists of zeros, so it can be made by clearing its memory.
	uint8* Slots = nullptr;
	int32* Buckets = nullptr;
	int32 NumSlots = 0; // counts used and free slots
	int32 MaxSlots = 0;
	int32 NumFree = 0;
	int32 FirstFree = 0; // only valid if there is a free slot
	int32 BucketShift = 0; // 32 minus the binary logarithm of the number of buckets
	int32 SlotSize = 0; // the size of a slot, for code that does not know the type of the elements
	int32 LinkOffset = 0;

	static constexpr int32 FreeLink(int32 NextFree) { return -2 - NextFree; }

	FORCEINLINE uint8* GetSlot(int32 Index, const FLayout& Layout) const { return Slots + SIZE_T(Index) * Layout.Size; }
	FORCEINLINE FSlotLink& GetLink(int32 Index, const FLayout& Layout) const
	{
		return *reinterpret_cast<FSlotLink*>(GetSlot(Index, Layout) + Layout.LinkOffset);
	}
	FORCEINLINE bool IsAllocated(int32 Index, const FLayout& Layout) const { return uint32(Index) < uint32(NumSlots) && !GetLink(Index, Layout).IsFree(); }
	FORCEINLINE bool IsAllocated(int32 Index) const { return IsAllocated(Index, { LinkOffset, SlotSize, 0 }); }
	FORCEINLINE int32 Num() const { return NumSlots - NumFree; }
	FORCEINLINE int32& GetBucket(uint32 Hash) const { return Buckets[(Hash * 0x9E3779B9u) >> BucketShift]; }
	FORCEINLINE int32 FirstInBucket(uint32 Hash) const { return Buckets ? GetBucket(Hash) : INDEX_NONE; }
	SIZE_T GetAllocatedSize(const FLayout& Layout) const { return SIZE_T(MaxSlots) * Layout.Size + (Buckets ? sizeof(int32) << (32 - BucketShift) : 0); }

	/** Returns a slot that is in no bucket yet, and whose element is not constructed. */
	FORCEINLINE int32 Allocate(const FLayout& Layout)
	{
		if (NumFree > 0)
		{
			const int32 Index = FirstFree;
			FirstFree = -2 - GetLink(Index, Layout).Next;
			--NumFree;
			return Index;
		}
		if (NumSlots == MaxSlots)
		{
			Reserve(UE::Core::Private::SlackForGrow(NumSlots + 1, MaxSlots), Layout);
		}
		return NumSlots++;
	}
	FORCEINLINE void Link(int32 Index, uint32 Hash, const FLayout& Layout)
	{
		int32& Bucket = GetBucket(Hash);
		GetLink(Index, Layout) = { Bucket, Hash };
		Bucket = Index;
	}

	/** Takes the slot out of its bucket and frees it. The caller has already destroyed the element. */
	CORE_API void Free(int32 Index, const FLayout& Layout);
	/** Makes room for Max slots in total, and for the matching number of buckets. */
	CORE_API void Reserve(int32 Max, const FLayout& Layout);
	/** Forgets all slots, and changes the memory to hold Max slots. */
	CORE_API void Empty(int32 Max, const FLayout& Layout);
	/** Forgets all slots, and keeps the memory. */
	CORE_API void Reset();
	CORE_API void ReleaseMemory();
	/** Sorts all slots into the buckets again, by the hashes that they store. */
	CORE_API void Rehash(const FLayout& Layout);
	/** Moves the used slots together and keeps their order. */
	CORE_API void Compact(const FLayout& Layout);
	CORE_API void Shrink(const FLayout& Layout);
	void MoveFrom(FHashedSlots& Other)
	{
		ReleaseMemory();
		*this = Other;
		Other = FHashedSlots();
	}

private:
	void SetMax(int32 Max, const FLayout& Layout);
};
