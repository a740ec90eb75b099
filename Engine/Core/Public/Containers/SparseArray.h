/*
 * Stores elements in an array with holes, so that an index stays good while other elements come
 * and go. Allocated has one bit for each slot and tells elements from holes. A free slot holds the
 * index of the next free one, which makes a list that starts at FirstFree and is NumFree long.
 * Adding takes the head of this list before the array grows, and removing puts the slot back at
 * the head. Slots, Allocated and the list must change together.
 */
#pragma once

#include "Containers/BitArray.h"

// The slot already counts as allocated, so the caller must construct an element at Pointer before
// the array is iterated, copied or destroyed. Pointer goes stale when the array grows.
struct FSparseArrayAllocationInfo
{
	int32 Index;
	void* Pointer;
};

/** An array whose elements keep their index until they are removed. The index that was freed last is used first. */
template<typename InElementType, typename Allocator> class TSparseArray
{
public:
	using ElementType = InElementType;

	template<bool bConst> class TBaseIterator
	{
		using ArrayType = std::conditional_t<bConst, const TSparseArray, TSparseArray>;

	public:
		TBaseIterator(ArrayType& InArray, int32 StartIndex)
			: Array(&InArray)
			, Index(StartIndex)
		{
			Skip();
		}
		TBaseIterator& operator++()
		{
			++Index;
			Skip();
			return *this;
		}
		auto& operator*() const { return (*Array)[Index]; }
		auto* operator->() const { return &(*Array)[Index]; }
		explicit operator bool() const { return Index < Array->GetMaxIndex(); }
		int32 GetIndex() const { return Index; }
		void RemoveCurrent()
			requires(!bConst)
		{
			Array->RemoveAt(Index);
		}
		bool operator==(const TBaseIterator& Other) const { return Index == Other.Index || (!*this && !Other); }

	private:
		void Skip()
		{
			while (Index < Array->GetMaxIndex() && !Array->IsAllocated(Index))
				++Index;
		}
		ArrayType* Array;
		int32 Index;
	};
	using TIterator = TBaseIterator<false>;
	using TConstIterator = TBaseIterator<true>;

	TSparseArray() = default;
	TSparseArray(const TSparseArray& Other) { CopyFrom(Other); }
	TSparseArray(TSparseArray&& Other) { Take(Other); }
	~TSparseArray() { Empty(); }
	TSparseArray& operator=(const TSparseArray& Other)
	{
		if (this != &Other)
		{
			Empty();
			CopyFrom(Other);
		}
		return *this;
	}
	TSparseArray& operator=(TSparseArray&& Other)
	{
		if (this != &Other)
		{
			Empty();
			Take(Other);
		}
		return *this;
	}

	// Slots includes the holes: after three additions and one removal this gives 3 - 1 = 2, while
	// GetMaxIndex still gives 3.
	int32 Num() const { return Slots.Num() - NumFree; }
	bool IsEmpty() const { return Num() == 0; }
	int32 GetMaxIndex() const { return Slots.Num(); }
	// Index must be below GetMaxIndex. IsValidIndex tests the range as well.
	bool IsAllocated(int32 Index) const { return Allocated[Index]; }
	bool IsValidIndex(int32 Index) const { return Allocated.IsValidIndex(Index) && Allocated[Index]; }
	SIZE_T GetAllocatedSize() const { return Slots.GetAllocatedSize() + Allocated.GetAllocatedSize(); }
	ElementType& operator[](int32 Index)
	{
		Check(Index);
		return *Slots[Index].GetTypedPtr();
	}
	const ElementType& operator[](int32 Index) const
	{
		Check(Index);
		return *Slots[Index].GetTypedPtr();
	}

	FSparseArrayAllocationInfo AddUninitialized()
	{
		int32 Index;
		if (NumFree > 0)
		{
			Index = FirstFree;
			// The link must be read before the caller constructs an element over it. After the
			// last free slot this value is meaningless, and NumFree is 0.
			FirstFree = reinterpret_cast<int32&>(Slots[Index]);
			--NumFree;
			Allocated[Index] = true;
		}
		else
		{
			Index = Slots.AddUninitialized();
			Allocated.Add(true);
		}
		return { Index, &Slots[Index] };
	}
	int32 Add(const ElementType& Element) { return Emplace(Element); }
	int32 Add(ElementType&& Element) { return Emplace(MoveTempIfPossible(Element)); }
	template<typename... ArgsType> int32 Emplace(ArgsType&&... Args)
	{
		// The arguments may refer to an element of this array, which can move when
		// AddUninitialized grows it. So the element is built outside and then moved by its bytes.
		TTypeCompatibleBytes<ElementType> Element;
		new (static_cast<void*>(&Element)) ElementType(Forward<ArgsType>(Args)...);
		const FSparseArrayAllocationInfo Place = AddUninitialized();
		FMemory::Memcpy(Place.Pointer, &Element, sizeof(ElementType));
		return Place.Index;
	}
	/** Constructs an element at an index that is free. */
	void Insert(int32 Index, const ElementType& Element) { new (InsertUninitialized(Index).Pointer) ElementType(Element); }
	FSparseArrayAllocationInfo InsertUninitialized(int32 Index)
	{
		// Fills the gap with free slots. With 3 slots, inserting at 5 adds 3, 4 and 5 to the free
		// list; 5 is then taken out, and the next Add gets 4.
		while (Index >= Slots.Num())
		{
			Slots.AddUninitialized();
			Allocated.Add(false);
			PushFree(Slots.Num() - 1);
		}
		if (Allocated[Index])
			UE::Core::Private::OnInvalidIndex(Index, Slots.Num());
		// Link points at the place that holds the index, either FirstFree or a slot, so the head
		// needs no special case. The loop has no other end, so Index must be in the free list. The
		// time grows with the length of the list.
		for (int32* Link = &FirstFree;; Link = &reinterpret_cast<int32&>(Slots[*Link]))
		{
			if (*Link == Index)
			{
				*Link = reinterpret_cast<int32&>(Slots[Index]);
				break;
			}
		}
		--NumFree;
		Allocated[Index] = true;
		return { Index, &Slots[Index] };
	}

	void RemoveAt(int32 Index, int32 Count = 1)
	{
		// Each index in the range must hold an element. RemoveAt(2, 3) frees 2, 3 and 4, and the
		// next Add gets 4.
		for (; Count > 0; --Count, ++Index)
		{
			(*this)[Index].~ElementType();
			Allocated[Index] = false;
			PushFree(Index);
		}
	}
	void Empty(int32 ExpectedNumElements = 0)
	{
		DestructAll();
		Slots.Empty(ExpectedNumElements);
		Allocated.Empty(ExpectedNumElements);
		// This alone ends the free list, since FirstFree is not read as a slot while NumFree is 0.
		NumFree = 0;
	}
	void Reset()
	{
		DestructAll();
		Slots.Reset();
		Allocated.Reset();
		NumFree = 0;
	}
	void Reserve(int32 Number)
	{
		Slots.Reserve(Number);
		Allocated.Reserve(Number);
	}

	TIterator CreateIterator() { return TIterator(*this, 0); }
	TConstIterator CreateConstIterator() const { return TConstIterator(*this, 0); }
	TIterator begin() { return TIterator(*this, 0); }
	TConstIterator begin() const { return TConstIterator(*this, 0); }
	TIterator end() { return TIterator(*this, 0x7fffffff); }
	TConstIterator end() const { return TConstIterator(*this, 0x7fffffff); }

	bool operator==(const TSparseArray& Other) const
	{
		// Elements must also lie at the same indexes. Once the bits are equal, Other has an
		// element wherever this array has one.
		if (!(Allocated == Other.Allocated))
			return false;
		for (TConstIterator It(*this, 0); It; ++It)
		{
			if (!(*It == Other[It.GetIndex()]))
				return false;
		}
		return true;
	}

private:
	/** Holds an element, or the index of the next free slot. */
	using FSlot = TTypeCompatibleBytes<std::conditional_t<(sizeof(ElementType) < sizeof(int32) || alignof(ElementType) < alignof(int32)),
		TAlignedBytes<((int32(sizeof(ElementType)) + 3) & ~3), 4>, ElementType>>;
	// Small elements are padded to make room for the link: 1 byte takes 4, and 6 bytes with an
	// alignment of 2 take (6 + 3) & ~3 = 8.
	struct FTypedSlot : FSlot
	{
		ElementType* GetTypedPtr() { return reinterpret_cast<ElementType*>(this); }
		const ElementType* GetTypedPtr() const { return reinterpret_cast<const ElementType*>(this); }
	};

	void Check(int32 Index) const
	{
		if (UNLIKELY(!IsValidIndex(Index)))
			UE::Core::Private::OnInvalidIndex(Index, Slots.Num());
	}
	void PushFree(int32 Index)
	{
		reinterpret_cast<int32&>(Slots[Index]) = FirstFree;
		FirstFree = Index;
		++NumFree;
	}
	// The bits in Allocated stay set, so the caller must clear them afterwards.
	void DestructAll()
	{
		if constexpr (!std::is_trivially_destructible_v<ElementType>)
		{
			for (ElementType& Element : *this)
				Element.~ElementType();
		}
	}
	void CopyFrom(const TSparseArray& Other)
	{
		// Copies plain bytes, which brings the links in the free slots along. The elements are
		// then constructed properly over their bytes.
		Slots = Other.Slots;
		Allocated = Other.Allocated;
		FirstFree = Other.FirstFree;
		NumFree = Other.NumFree;
		for (TConstIterator It(Other, 0); It; ++It)
			new (static_cast<void*>(&Slots[It.GetIndex()])) ElementType(*It);
	}
	void Take(TSparseArray& Other)
	{
		Slots = MoveTemp(Other.Slots);
		Allocated = MoveTemp(Other.Allocated);
		FirstFree = Other.FirstFree;
		NumFree = Other.NumFree;
		// Other no longer owns the elements, so its destructor must not find a bit that is set.
		Other.Allocated.Reset();
		Other.NumFree = 0;
	}

	TArray<FTypedSlot> Slots;
	TBitArray<> Allocated;
	int32 FirstFree = 0; // only valid if there is a free slot
	int32 NumFree = 0;
};
