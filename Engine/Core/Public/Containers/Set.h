/*
 * Keeps elements in one array of slots and finds them by hash. A slot joins a value to a link with
 * its hash and the index of the next slot in the same bucket, so a lookup starts at FirstInBucket
 * and FindFrom follows the links. Slots looks after untyped memory, buckets and free slots, while
 * TSet constructs and destroys the values. An insertion therefore calls Allocate, constructs the
 * value and then calls Link; a removal destroys the value and then calls Free. Ids and iterators
 * are slot indexes, whereas pointers to elements do not survive growth.
 */
#pragma once

#include "Containers/Array.h"
#include "Containers/HashedSlots.h"
#include "Containers/SetUtilities.h"

/** A hash set. Iteration follows the order of insertion, as long as nothing was removed. */
template<typename InElementType, typename KeyFuncs, typename Allocator> class TSet
{
	// FHashedSlots handles the same bytes without knowing the type, so the size of a slot and the
	// offset of Link must agree with Layout. GetSlots checks both at compile time.
	struct FSlot
	{
		InElementType Value;
		FHashedSlots::FSlotLink Link;
	};

public:
	using ElementType = InElementType;
	using KeyInitType = typename KeyFuncs::KeyInitType;

private:
	template<bool bConst> class TBaseIterator
	{
		using SetType = std::conditional_t<bConst, const TSet, TSet>;
		using ItElementType = std::conditional_t<bConst, const ElementType, ElementType>;

	public:
		explicit TBaseIterator(SetType& InSet, int32 StartIndex = 0)
			: Set(&InSet)
			, Index(StartIndex)
		{
			SkipFree();
		}

		TBaseIterator& operator++()
		{
			++Index;
			SkipFree();
			return *this;
		}
		ItElementType& operator*() const { return Set->GetSlots()[Index].Value; }
		ItElementType* operator->() const { return &Set->GetSlots()[Index].Value; }
		explicit operator bool() const { return Index < Set->Slots.NumSlots; }
		FSetElementId GetId() const { return FSetElementId::FromInteger(Index); }
		/** Removes the current element. The iteration goes on with the next one. */
		void RemoveCurrent()
			requires(!bConst)
		{
			Set->Remove(GetId());
		}

		// This ends a range-based loop: with 3 slots the iterator stops at 3 while end() holds
		// 0x7fffffff, and the two are equal because neither has an element left.
		bool operator==(const TBaseIterator& Other) const { return Index == Other.Index || (!*this && !Other); }

	private:
		// Reads only the links and not the values, so DestructAll can iterate over the elements
		// while it destroys them.
		void SkipFree()
		{
			while (Index < Set->Slots.NumSlots && Set->GetSlots()[Index].Link.IsFree())
				++Index;
		}
		SetType* Set;
		int32 Index;
	};

public:
	using TIterator = TBaseIterator<false>;
	using TConstIterator = TBaseIterator<true>;

	/** Iterates over the elements with one key. */
	template<bool bConst> class TBaseKeyIterator
	{
		using SetType = std::conditional_t<bConst, const TSet, TSet>;
		using ItElementType = std::conditional_t<bConst, const ElementType, ElementType>;

	public:
		TBaseKeyIterator(SetType& InSet, KeyInitType InKey)
			: Set(InSet)
			, Key(InKey)
			, Hash(KeyFuncs::GetKeyHash(InKey))
		{
			Find(Set.Slots.FirstInBucket(Hash));
		}
		TBaseKeyIterator& operator++()
		{
			Find(Next);
			return *this;
		}
		ItElementType& operator*() const { return Set.GetSlots()[Index].Value; }
		ItElementType* operator->() const { return &Set.GetSlots()[Index].Value; }
		explicit operator bool() const { return Index != INDEX_NONE; }
		void RemoveCurrent()
			requires(!bConst)
		{
			// The iterator tests false until operator++ goes on from Next. A for loop increments
			// before it tests, so it still reaches the other elements with the key.
			Set.Remove(FSetElementId::FromInteger(Index));
			Index = INDEX_NONE;
		}

	private:
		void Find(int32 From)
		{
			Index = Set.FindFrom(From, Hash, Key);
			// Read ahead while the element still exists, because RemoveCurrent gives the slot and
			// its link back.
			Next = Index == INDEX_NONE ? INDEX_NONE : Set.GetSlots()[Index].Link.Next;
		}
		SetType& Set;
		// A copy, because the caller's key may be a part of an element that RemoveCurrent
		// destroys.
		std::remove_cv_t<std::remove_reference_t<KeyInitType>> Key;
		uint32 Hash;
		int32 Index;
		int32 Next;
	};
	using TKeyIterator = TBaseKeyIterator<false>;
	using TConstKeyIterator = TBaseKeyIterator<true>;

	TSet() = default;
	TSet(const TSet& Other) { CopyFrom(Other); }
	TSet(TSet&& Other) noexcept { Slots.MoveFrom(Other.Slots); }
	TSet(std::initializer_list<ElementType> InitList) { Append(InitList); }
	template<typename OtherAllocator> explicit TSet(const TArray<ElementType, OtherAllocator>& InArray) { Append(InArray); }
	template<typename OtherAllocator> explicit TSet(TArray<ElementType, OtherAllocator>&& InArray) { Append(MoveTemp(InArray)); }
	~TSet()
	{
		// DestructAll finds the values through the links, so it must run before the memory is
		// released.
		DestructAll();
		Slots.ReleaseMemory();
	}

	TSet& operator=(const TSet& Other)
	{
		// Without this test, assigning a set to itself would destroy the elements before they are
		// copied.
		if (this != &Other)
		{
			DestructAll();
			Slots.Empty(0, Layout);
			CopyFrom(Other);
		}
		return *this;
	}
	TSet& operator=(TSet&& Other) noexcept
	{
		if (this != &Other)
		{
			// MoveFrom is told nothing about the element type, so the old values have to be
			// destroyed here.
			DestructAll();
			Slots.MoveFrom(Other.Slots);
		}
		return *this;
	}
	TSet& operator=(std::initializer_list<ElementType> InitList)
	{
		Reset();
		Append(InitList);
		return *this;
	}

	FORCEINLINE int32 Num() const { return Slots.Num(); }
	FORCEINLINE bool IsEmpty() const { return Slots.Num() == 0; }
	// An upper bound for ids that also counts free slots, so a loop up to it must test each id
	// with IsValidId.
	int32 GetMaxIndex() const { return Slots.NumSlots; }
	SIZE_T GetAllocatedSize() const { return Slots.GetAllocatedSize(Layout); }

	void Empty(int32 ExpectedNumElements = 0)
	{
		DestructAll();
		Slots.Empty(ExpectedNumElements, Layout);
	}
	void Reset()
	{
		DestructAll();
		Slots.Reset();
	}
	void Shrink() { Slots.Shrink(Layout); }
	void Compact() { Slots.Compact(Layout); }
	void Reserve(int32 Number) { Slots.Reserve(Number, Layout); }

	// Tests the slot, not the element that once had this id. If the slot was freed and used again,
	// the old id is valid and leads to the new element.
	bool IsValidId(FSetElementId Id) const { return Slots.IsAllocated(Id.AsInteger(), Layout); }
	ElementType& operator[](FSetElementId Id)
	{
		CheckId(Id);
		return GetSlots()[Id.AsInteger()].Value;
	}
	const ElementType& operator[](FSetElementId Id) const
	{
		CheckId(Id);
		return GetSlots()[Id.AsInteger()].Value;
	}
	ElementType& Get(FSetElementId Id) { return (*this)[Id]; }
	const ElementType& Get(FSetElementId Id) const { return (*this)[Id]; }

	/** Adds an element, or replaces the one with the same key. */
	FSetElementId Add(const ElementType& Element, bool* bIsAlreadyInSetPtr = nullptr)
	{
		return AddByHash(KeyFuncs::GetKeyHash(KeyFuncs::GetSetKey(Element)), Element, bIsAlreadyInSetPtr);
	}
	FSetElementId Add(ElementType&& Element, bool* bIsAlreadyInSetPtr = nullptr)
	{
		const uint32 Hash = KeyFuncs::GetKeyHash(KeyFuncs::GetSetKey(Element));
		return AddByHash(Hash, MoveTempIfPossible(Element), bIsAlreadyInSetPtr);
	}
	// KeyHash must be what KeyFuncs::GetKeyHash gives for the key of the element. It selects the
	// bucket and is stored in the link, so Find would miss an element that was filed under another
	// hash.
	template<typename ArgType> FSetElementId AddByHash(uint32 KeyHash, ArgType&& Element, bool* bIsAlreadyInSetPtr = nullptr)
	{
		// If duplicate keys are allowed, nothing is searched: the element is added beside its
		// equals and the flag becomes false.
		int32 Index = KeyFuncs::bAllowDuplicateKeys ? INDEX_NONE : FindFrom(Slots.FirstInBucket(KeyHash), KeyHash, KeyFuncs::GetSetKey(Element));
		if (bIsAlreadyInSetPtr)
		{
			*bIsAlreadyInSetPtr = Index != INDEX_NONE;
		}
		if (Index == INDEX_NONE)
		{
			Index = InsertNew(KeyHash, Forward<ArgType>(Element));
		}
		else if (ElementType* Existing = &GetSlots()[Index].Value; static_cast<const void*>(Existing) != static_cast<const void*>(&Element))
		{
			// The key is equal, so the slot keeps its link and its id, and only the value is
			// rebuilt. The address test above spares an element that is added to itself, which
			// would otherwise be destroyed before it is read.
			Existing->~ElementType();
			new (static_cast<void*>(Existing)) ElementType(Forward<ArgType>(Element));
		}
		return FSetElementId::FromInteger(Index);
	}
	// Builds the whole element first, because its key is needed for the hash and the search.
	template<typename... ArgsType> FSetElementId Emplace(ArgsType&&... Args) { return Add(ElementType(Forward<ArgsType>(Args)...)); }
	template<typename ArgsType> FSetElementId Emplace(ArgsType&& Args, bool* bIsAlreadyInSetPtr)
	{
		return Add(ElementType(Forward<ArgsType>(Args)), bIsAlreadyInSetPtr);
	}
	// Unlike Add, this leaves an existing element as it is. It also searches when duplicate keys
	// are allowed.
	ElementType& FindOrAdd(const ElementType& Element, bool* bIsAlreadyInSetPtr = nullptr) { return FindOrAddImpl(Element, bIsAlreadyInSetPtr); }
	ElementType& FindOrAdd(ElementType&& Element, bool* bIsAlreadyInSetPtr = nullptr) { return FindOrAddImpl(MoveTempIfPossible(Element), bIsAlreadyInSetPtr); }

	/** Adds an element without checking whether its key exists, and constructs it in place. Maps use it. */
	template<typename... ArgsType> int32 InsertNew(uint32 KeyHash, ArgsType&&... Args)
	{
		// With 4 of 4 slots in use and none free, the next insertion must grow and takes this
		// branch. If one of them has been freed, it takes the direct way below.
		if (UNLIKELY(Slots.NumFree == 0 && Slots.NumSlots == Slots.MaxSlots))
		{
			// The arguments may refer to an element of this set, which moves when the set grows.
			TTypeCompatibleBytes<ElementType> Element;
			new (static_cast<void*>(&Element)) ElementType(Forward<ArgsType>(Args)...);
			const int32 Index = Slots.Allocate(Layout);
			// Moves the element by its bytes. The local storage has no destructor for the element,
			// so it is not destroyed twice.
			FMemory::Memcpy(static_cast<void*>(&GetSlots()[Index].Value), &Element, sizeof(ElementType));
			Slots.Link(Index, KeyHash, Layout);
			return Index;
		}
		const int32 Index = Slots.Allocate(Layout);
		new (static_cast<void*>(&GetSlots()[Index].Value)) ElementType(Forward<ArgsType>(Args)...);
		// Until this call no bucket leads to the slot, so a lookup cannot find the element.
		Slots.Link(Index, KeyHash, Layout);
		return Index;
	}

	void Append(std::initializer_list<ElementType> InitList)
	{
		// Assumes that all elements are new: a set of 2 and a list of 3 reserve 5, even if some of
		// the keys turn out to be equal.
		Reserve(Num() + int32(InitList.size()));
		for (const ElementType& Element : InitList)
			Add(Element);
	}
	template<typename OtherAllocator> void Append(const TArray<ElementType, OtherAllocator>& InElements)
	{
		Reserve(Num() + int32(InElements.Num()));
		for (const ElementType& Element : InElements)
			Add(Element);
	}
	template<typename OtherAllocator> void Append(TArray<ElementType, OtherAllocator>&& InElements)
	{
		Reserve(Num() + int32(InElements.Num()));
		for (ElementType& Element : InElements)
			Add(MoveTemp(Element));
		InElements.Reset();
	}
	template<typename OtherKeyFuncs, typename OtherAllocator> void Append(const TSet<ElementType, OtherKeyFuncs, OtherAllocator>& OtherSet)
	{
		Reserve(Num() + OtherSet.Num());
		for (const ElementType& Element : OtherSet)
			Add(Element);
	}

	FSetElementId FindId(KeyInitType Key) const { return FindIdByHash(KeyFuncs::GetKeyHash(Key), Key); }
	template<typename ComparableKey> FSetElementId FindIdByHash(uint32 KeyHash, const ComparableKey& Key) const
	{
		return FSetElementId::FromInteger(FindFrom(Slots.FirstInBucket(KeyHash), KeyHash, Key));
	}
	ElementType* Find(KeyInitType Key) { return FindByHash(KeyFuncs::GetKeyHash(Key), Key); }
	const ElementType* Find(KeyInitType Key) const { return FindByHash(KeyFuncs::GetKeyHash(Key), Key); }
	template<typename ComparableKey> ElementType* FindByHash(uint32 KeyHash, const ComparableKey& Key)
	{
		return const_cast<ElementType*>(AsConst(*this).FindByHash(KeyHash, Key));
	}
	template<typename ComparableKey> const ElementType* FindByHash(uint32 KeyHash, const ComparableKey& Key) const
	{
		const int32 Index = FindFrom(Slots.FirstInBucket(KeyHash), KeyHash, Key);
		return Index == INDEX_NONE ? nullptr : &GetSlots()[Index].Value;
	}
	bool Contains(KeyInitType Key) const { return Find(Key) != nullptr; }

	void Remove(FSetElementId Id)
	{
		CheckId(Id);
		// Free knows only the layout, so the value must be destroyed before its slot is given
		// back.
		GetSlots()[Id.AsInteger()].Value.~ElementType();
		Slots.Free(Id.AsInteger(), Layout);
	}
	/** Removes all elements with the key, and returns how many there were. */
	int32 Remove(KeyInitType Key) { return RemoveByHash(KeyFuncs::GetKeyHash(Key), Key); }
	template<typename ComparableKey> int32 RemoveByHash(uint32 KeyHash, const ComparableKey& Key)
	{
		int32 NumRemoved = 0;
		for (int32 Index = FindFrom(Slots.FirstInBucket(KeyHash), KeyHash, Key); Index != INDEX_NONE;)
		{
			// The key may be a part of the element, so the next element is found before this one is destroyed.
			const int32 Next = KeyFuncs::bAllowDuplicateKeys ? FindFrom(GetSlots()[Index].Link.Next, KeyHash, Key) : INDEX_NONE;
			// True if Key lies inside the slot that is about to be destroyed and is still needed
			// for further matches. For the last match Key is not read again, so no copy is made.
			const bool bHoldsKey = Next != INDEX_NONE && static_cast<const void*>(&Key) >= &GetSlots()[Index]
				&& static_cast<const void*>(&Key) < &GetSlots()[Index + 1];
			if (bHoldsKey)
			{
				// The element at Index still exists, so the new search finds it again, now with a
				// key outside the set. With three matches and Key in the second, 1 was removed
				// before, the inner call removes 2, and the result is 3.
				std::remove_cv_t<std::remove_reference_t<ComparableKey>> Copy(Key);
				return NumRemoved + RemoveByHash(KeyHash, Copy);
			}
			Remove(FSetElementId::FromInteger(Index));
			++NumRemoved;
			Index = Next;
		}
		return NumRemoved;
	}

	TSet Intersect(const TSet& OtherSet) const
	{
		// Walking the smaller set saves lookups: sets of 3 and 1000 elements need 3. The result
		// holds copies from the smaller set, or from this one if the sizes are equal.
		const bool bOtherSmaller = Num() > OtherSet.Num();
		const TSet& Smaller = bOtherSmaller ? OtherSet : *this;
		const TSet& Larger = bOtherSmaller ? *this : OtherSet;
		TSet Result;
		for (const ElementType& Element : Smaller)
		{
			if (Larger.Contains(KeyFuncs::GetSetKey(Element)))
				Result.Add(Element);
		}
		return Result;
	}
	TSet Union(const TSet& OtherSet) const
	{
		TSet Result(*this);
		// For a key in both sets, Add replaces the copied element with that of OtherSet, unless
		// duplicate keys are allowed; then both stay.
		for (const ElementType& Element : OtherSet)
			Result.Add(Element);
		return Result;
	}
	TSet Difference(const TSet& OtherSet) const
	{
		TSet Result;
		for (const ElementType& Element : *this)
		{
			if (!OtherSet.Contains(KeyFuncs::GetSetKey(Element)))
				Result.Add(Element);
		}
		return Result;
	}
	bool Includes(const TSet& OtherSet) const
	{
		// An empty OtherSet gives true.
		for (const ElementType& Element : OtherSet)
		{
			if (!Contains(KeyFuncs::GetSetKey(Element)))
				return false;
		}
		return true;
	}

	TArray<ElementType> Array() const
	{
		TArray<ElementType> Result;
		Result.Reserve(Num());
		for (const ElementType& Element : *this)
			Result.Add(Element);
		return Result;
	}

	/** Sorts the elements for iteration. Elements that are added later do not keep the order. */
	template<typename Predicate> void Sort(const Predicate& Pred)
	{
		// The sort compares the values of all NumSlots slots, so no free slot may lie among them.
		// Ids from before the sort may lead to other elements afterwards.
		Compact();
		UE::Core::Private::UnstableSort(GetSlots(), Slots.NumSlots, TSlotPredicate<Predicate>{ { Pred } });
		// The sort moves whole slots, so the hashes stay with their values, but the links between
		// slots are stale and the buckets must be rebuilt.
		Slots.Rehash(Layout);
	}
	template<typename Predicate> void StableSort(const Predicate& Pred)
	{
		Compact();
		UE::Core::Private::StableSort(GetSlots(), Slots.NumSlots, TSlotPredicate<Predicate>{ { Pred } });
		Slots.Rehash(Layout);
	}

	/** Returns whether both sets have equal elements in the same order. */
	friend bool LegacyCompareEqual(const TSet& A, const TSet& B)
	{
		if (A.Num() != B.Num())
		{
			return false;
		}
		// The counts are equal, so testing ItA is enough. Order matters: a set filled with 1, 2
		// differs from one filled with 2, 1.
		for (TConstIterator ItA(A), ItB(B); ItA; ++ItA, ++ItB)
		{
			if (!(*ItA == *ItB))
				return false;
		}
		return true;
	}

	TIterator CreateIterator() { return TIterator(*this); }
	TConstIterator CreateConstIterator() const { return TConstIterator(*this); }
	TIterator begin() { return TIterator(*this); }
	TConstIterator begin() const { return TConstIterator(*this); }
	TIterator end() { return TIterator(*this, MAX_int32_Index); }
	TConstIterator end() const { return TConstIterator(*this, MAX_int32_Index); }

private:
	static constexpr int32 MAX_int32_Index = 0x7fffffff;
	static constexpr FHashedSlots::FLayout Layout = FHashedSlots::FLayout::Of(sizeof(ElementType), alignof(ElementType));

	template<typename Predicate> struct TSlotPredicate
	{
		UE::Core::Private::TSortPredicate<ElementType, Predicate> IsLess;
		bool operator()(const FSlot& A, const FSlot& B) const { return IsLess(A.Value, B.Value); }
	};

	FORCEINLINE FSlot* GetSlots() const
	{
		static_assert(sizeof(FSlot) == Layout.Size && offsetof(FSlot, Link) == Layout.LinkOffset);
		return reinterpret_cast<FSlot*>(Slots.Slots);
	}
	// Index may be INDEX_NONE or lie in the middle of a chain. The stored hash is compared first,
	// so of two keys in one bucket with the hashes 17 and 33, the wrong one is passed over without
	// a call of Matches.
	template<typename ComparableKey> FORCEINLINE int32 FindFrom(int32 Index, uint32 KeyHash, const ComparableKey& Key) const
	{
		const FSlot* Data = GetSlots();
		while (Index != INDEX_NONE && !(Data[Index].Link.Hash == KeyHash && KeyFuncs::Matches(KeyFuncs::GetSetKey(Data[Index].Value), Key)))
		{
			Index = Data[Index].Link.Next;
		}
		return Index;
	}
	template<typename ArgType> ElementType& FindOrAddImpl(ArgType&& Element, bool* bIsAlreadyInSetPtr)
	{
		const uint32 Hash = KeyFuncs::GetKeyHash(KeyFuncs::GetSetKey(Element));
		int32 Index = FindFrom(Slots.FirstInBucket(Hash), Hash, KeyFuncs::GetSetKey(Element));
		if (bIsAlreadyInSetPtr)
		{
			*bIsAlreadyInSetPtr = Index != INDEX_NONE;
		}
		if (Index == INDEX_NONE)
		{
			// Element is forwarded only after its key has been hashed and compared, since the
			// construction may move its contents out.
			Index = InsertNew(Hash, Forward<ArgType>(Element));
		}
		return GetSlots()[Index].Value;
	}
	void CheckId(FSetElementId Id) const
	{
		if (UNLIKELY(!IsValidId(Id)))
		{
			UE::Core::Private::OnInvalidIndex(Id.AsInteger(), Slots.NumSlots);
		}
	}
	// The links stay as they are, so the slots still look occupied. The caller must discard them
	// next, or the values would be destroyed a second time.
	void DestructAll()
	{
		if constexpr (!std::is_trivially_destructible_v<ElementType>)
		{
			for (ElementType& Element : *this)
				Element.~ElementType();
		}
	}
	/** Copies the elements with their ids and their order. */
	void CopyFrom(const TSet& Other)
	{
		// The callers make sure that this set is empty. Existing elements would be overwritten
		// without being destroyed.
		if (Other.IsEmpty())
		{
			return;
		}
		// Free slots are copied too, to keep the ids: 5 slots of which 2 are free need room for 5,
		// not 3.
		Slots.Reserve(Other.Slots.NumSlots, Layout);
		Slots.NumSlots = Other.Slots.NumSlots;
		Slots.NumFree = Other.Slots.NumFree;
		Slots.FirstFree = Other.Slots.FirstFree;
		FSlot* Data = GetSlots();
		const FSlot* Source = Other.GetSlots();
		for (int32 Index = 0; Index < Slots.NumSlots; ++Index)
		{
			Data[Index].Link = Source[Index].Link;
			if (!Source[Index].Link.IsFree())
			{
				new (static_cast<void*>(&Data[Index].Value)) ElementType(Source[Index].Value);
				// The copied link belongs to a chain of Other. Link enters the slot into a bucket
				// of this set and takes the stored hash, so no key is hashed again.
				Slots.Link(Index, Source[Index].Link.Hash, Layout);
			}
		}
	}

	FHashedSlots Slots;

	template<typename, typename, typename, typename> friend class TMapBase;
};

namespace UE::Core::Private
{
	/** Reads or writes a container that has Num and Reset. AddElement reads one element and adds it. */
	template<typename ElementType, typename ArchiveType, typename ContainerType, typename AddType>
	void SerializeHashed(ArchiveType& Ar, ContainerType& Container, AddType&& AddElement)
	{
		int32 Num = Container.Num();
		Ar << Num;
		if (!Ar.IsLoading())
		{
			for (auto& Element : Container)
				Ar << Element;
			return;
		}
		Container.Reset();
		// The container is already empty here, so a bad count leaves it empty.
		if (Ar.IsError() || !Ar.CheckCount(Num))
		{
			return;
		}
		for (int32 Index = 0; Index < Num; ++Index)
		{
			ElementType Element{};
			Ar << Element;
			// Keeps an incomplete element out. If the third of 5 elements fails, those read before
			// it stay in the container.
			if (Ar.IsError())
			{
				return;
			}
			AddElement(MoveTemp(Element));
		}
	}
}

template<typename ElementType, typename KeyFuncs, typename Allocator> FArchive& operator<<(FArchive& Ar, TSet<ElementType, KeyFuncs, Allocator>& Set)
{
	// Add hashes the elements anew, since the archive holds neither hashes nor slot indexes.
	UE::Core::Private::SerializeHashed<ElementType>(Ar, Set, [&Set](ElementType&& Element) { Set.Add(MoveTemp(Element)); });
	return Ar;
}

template<typename T, typename KeyFuncs, typename Allocator> struct TIsZeroConstructType<TSet<T, KeyFuncs, Allocator>>
{
	// Lets containers create sets by zeroing memory, so a default value other than zero in a
	// member of TSet would break this.
	static constexpr bool Value = true;
};

#include "Containers/ScriptSet.h"
