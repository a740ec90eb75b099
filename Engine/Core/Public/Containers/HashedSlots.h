#pragma once

#include "Containers/ContainerAllocationPolicies.h"
#include "Templates/UnrealTemplate.h"

/** Names an element of a set until it is removed. */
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
 * What a set is made of, whatever its elements are: slots in order of insertion, chained by hash. Typed sets and the
 * untyped ones of the property system work on the same memory through it.
 *
 * A slot is the element followed by a FSlotLink. Free slots are chained too, and the latest is used first.
 */
struct FHashedSlots
{
	struct FSlotLink
	{
		int32 Next; // in the chain of its hash, INDEX_NONE at the end; below that the slot is free, see FreeLink
		uint32 Hash;
		bool IsFree() const { return Next < INDEX_NONE; }
	};

	/** Where things lie in a slot, known from size and alignment of the element. */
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

	// All zero is an empty set: it may be made by clearing memory.
	uint8* Slots = nullptr;
	int32* Buckets = nullptr;
	int32 NumSlots = 0; // used or free
	int32 MaxSlots = 0;
	int32 NumFree = 0;
	int32 FirstFree = 0; // only if there is one
	int32 BucketShift = 0; // 32 - log2 of the number of buckets
	int32 SlotSize = 0; // the layout in use, for those who do not know it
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

	/** A slot in no chain yet; the element's bytes are not written. */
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

	/** Takes the slot out of its chain and frees it; the element has ended already. */
	CORE_API void Free(int32 Index, const FLayout& Layout);
	/** Room for Max slots in all, and buckets to match. */
	CORE_API void Reserve(int32 Max, const FLayout& Layout);
	/** Forgets all slots; the memory is then for Max. */
	CORE_API void Empty(int32 Max, const FLayout& Layout);
	/** Forgets all slots and keeps the memory. */
	CORE_API void Reset();
	CORE_API void ReleaseMemory();
	/** Chains all elements anew, by the hashes that they keep. */
	CORE_API void Rehash(const FLayout& Layout);
	/** Closes the gaps. Keeps the order. */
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
