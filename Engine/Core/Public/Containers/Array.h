/*
 * Stores elements in one contiguous block that an allocator policy owns, while the array itself
 * tracks the number of elements and the capacity. Adding goes through a quick path while there is
 * room and otherwise through a growth path. Removing destroys elements, closes the gap by copying
 * bytes and may then give memory back. Because elements are relocated without move constructors,
 * an element type must not hold pointers into itself, and a pointer or reference to an element is
 * stale after a call that resizes or shifts the array. Searching, sorting, heap operations,
 * hashing and serialization are built on the same block and count.
 */
#pragma once

#include "Algo/Sorting.h"
#include "Containers/ContainerAllocationPolicies.h"
#include "Templates/TypeHash.h"
#include "Templates/UnrealTemplate.h"

// A forward declaration is enough, because the serialization code here is templated and uses the
// archive's members only when it is instantiated.
class FArchive;

enum class EAllowShrinking : uint8
{
	No,
	Yes
};

namespace UE::Core::Private
{
	/** Whether a container may give back memory. Converts from bool and from EAllowShrinking. */
	struct FAllowShrinking
	{
		// Both constructors are implicit on purpose, so a call can pass false or
		// EAllowShrinking::No to the same parameter.
		constexpr FAllowShrinking(bool bInAllow)
			: bAllow(bInAllow)
		{}
		constexpr FAllowShrinking(EAllowShrinking InAllow)
			: bAllow(InAllow == EAllowShrinking::Yes)
		{}
		bool bAllow;
	};

	// Expects raw memory. Types marked as zero-constructible are cleared in one go; the others are
	// value-initialized by T(), which also zeroes plain members of simple structs.
	template<typename T> FORCEINLINE void ConstructDefault(T* Data, int64 Num)
	{
		if constexpr (TIsZeroConstructType<T>::Value)
		{
			FMemory::Memzero(static_cast<void*>(Data), SIZE_T(Num) * sizeof(T));
		}
		else
		{
			for (; Num > 0; --Num, ++Data)
				new (static_cast<void*>(Data)) T();
		}
	}

	// Leaves raw memory behind and does not change any count, so the caller must adjust the number
	// or refill the slots. Compiles to nothing for trivially destructible types.
	template<typename T> FORCEINLINE void Destruct(T* Data, int64 Num)
	{
		if constexpr (!std::is_trivially_destructible_v<T>)
		{
			for (; Num > 0; --Num, ++Data)
				Data->~T();
		}
	}

	// The target must be raw memory that doesn't overlap the source. The byte copy needs identical
	// types; with different types each element is converted through T's constructor, explicit ones
	// included.
	template<typename T, typename U> FORCEINLINE void ConstructCopies(T* Data, const U* Source, int64 Num)
	{
		if constexpr (std::is_same_v<T, std::remove_cv_t<U>> && std::is_trivially_copy_constructible_v<T>)
		{
			FMemory::Memcpy(static_cast<void*>(Data), Source, SIZE_T(Num) * sizeof(T));
		}
		else
		{
			for (; Num > 0; --Num, ++Data, ++Source)
				new (static_cast<void*>(Data)) T(*Source);
		}
	}

	// Bytes are compared only for integers, pointers and enums. Floats must go through operator==,
	// since 0.0 equals -0.0 with different bytes and a NaN is unequal to itself; structs may
	// contain padding.
	template<typename T, typename U> bool ElementsEqual(const T* A, const U* B, int64 Num)
	{
		if constexpr (std::is_same_v<T, U> && (std::is_integral_v<T> || std::is_pointer_v<T> || std::is_enum_v<T>))
		{
			return FMemory::Memcmp(A, B, SIZE_T(Num) * sizeof(T)) == 0;
		}
		else
		{
			for (; Num > 0; --Num, ++A, ++B)
			{
				if (!(*A == *B))
					return false;
			}
			return true;
		}
	}

	// Declared ahead of TArray and defined after it. The archive is a template parameter so that
	// FArchive can stay incomplete here.
	template<typename ArchiveType, typename ArrayType> void SerializeArray(ArchiveType& Ar, ArrayType& Array);
}

/** Walks an array by index, so that elements may be removed and added on the way. */
template<typename ContainerType, typename ElementType, typename SizeType> class TIndexedContainerIterator
{
public:
	TIndexedContainerIterator(ContainerType& InContainer, SizeType StartIndex = 0)
		: Container(InContainer)
		, Index(StartIndex)
	{}

	TIndexedContainerIterator& operator++()
	{
		++Index;
		return *this;
	}
	TIndexedContainerIterator operator++(int)
	{
		TIndexedContainerIterator Tmp(*this);
		++Index;
		return Tmp;
	}
	TIndexedContainerIterator& operator--()
	{
		--Index;
		return *this;
	}
	TIndexedContainerIterator& operator+=(SizeType Offset)
	{
		Index += Offset;
		return *this;
	}
	TIndexedContainerIterator& operator-=(SizeType Offset)
	{
		Index -= Offset;
		return *this;
	}
	TIndexedContainerIterator operator+(SizeType Offset) const
	{
		TIndexedContainerIterator Tmp(*this);
		return Tmp += Offset;
	}

	ElementType& operator*() const { return Container[Index]; }
	ElementType* operator->() const { return &Container[Index]; }
	// Asks the container each time, so a loop ends correctly even if elements were added or
	// removed on the way.
	explicit operator bool() const { return Container.IsValidIndex(Index); }
	SizeType GetIndex() const { return Index; }
	void Reset() { Index = 0; }
	// Steps back after removing, so that the loop's ++ lands on the element that moved into the
	// gap. Removing at index 2 leaves 1, and ++ gives 2 again. After removing index 0 the iterator
	// is at -1 and must not be dereferenced before it is advanced.
	void RemoveCurrent()
	{
		Container.RemoveAt(Index);
		--Index;
	}

	bool operator==(const TIndexedContainerIterator& Other) const { return &Container == &Other.Container && Index == Other.Index; }

private:
	ContainerType& Container;
	SizeType Index;
};

/** An array that grows. It moves its elements as bytes, like all containers here. */
template<typename InElementType, typename InAllocator> class TArray
{
public:
	using ElementType = InElementType;
	using Allocator = InAllocator;
	using AllocatorType = InAllocator;
	using SizeType = typename InAllocator::SizeType;
	using ElementAllocatorType = typename InAllocator::template ForElementType<ElementType>;
	using TIterator = TIndexedContainerIterator<TArray, ElementType, SizeType>;
	using TConstIterator = TIndexedContainerIterator<const TArray, const ElementType, SizeType>;
	using AllowShrinking = UE::Core::Private::FAllowShrinking;

	TArray() = default;
	// Copies Count elements; the array doesn't take ownership of Ptr.
	TArray(const ElementType* Ptr, SizeType Count) { CopyFrom(Ptr, Count); }
	TArray(std::initializer_list<ElementType> InitList) { CopyFrom(InitList.begin(), SizeType(InitList.size())); }
	TArray(const TArray& Other) { CopyFrom(Other.GetData(), Other.Num()); }
	TArray(TArray&& Other) noexcept { MoveFrom(Other); }

	/** Copies the elements of arrays with other allocators, of views, and of arrays whose elements can be converted. */
	template<typename RangeType> requires (!std::is_same_v<std::remove_cvref_t<RangeType>, TArray> && requires(const RangeType& Range) { ElementType(*Range.GetData()); Range.Num(); })
	explicit TArray(const RangeType& Other)
	{
		CopyFrom(Other.GetData(), SizeType(Other.Num()));
	}
	template<typename OtherElement, typename OtherAllocator>
		requires(!std::is_same_v<TArray<OtherElement, OtherAllocator>, TArray> && std::is_constructible_v<ElementType, const OtherElement&>)
	TArray(const TArray<OtherElement, OtherAllocator>& Other)
	{
		CopyFrom(Other.GetData(), SizeType(Other.Num()));
	}

	// Destroys the elements only. The block itself belongs to AllocatorInstance, which is
	// destroyed afterwards as a member.
	~TArray() { UE::Core::Private::Destruct(GetData(), ArrayNum); }

	TArray& operator=(std::initializer_list<ElementType> InitList)
	{
		Assign(InitList.begin(), SizeType(InitList.size()));
		return *this;
	}
	TArray& operator=(const TArray& Other)
	{
		// Assign destroys the old elements before it copies, so assigning an array to itself would
		// read destroyed elements without this test.
		if (this != &Other)
		{
			Assign(Other.GetData(), Other.Num());
		}
		return *this;
	}
	template<typename OtherAllocator> TArray& operator=(const TArray<ElementType, OtherAllocator>& Other)
	{
		Assign(Other.GetData(), SizeType(Other.Num()));
		return *this;
	}
	TArray& operator=(TArray&& Other) noexcept
	{
		if (this != &Other)
		{
			// MoveFrom overwrites the count without destroying anything, so the old elements must
			// go first.
			UE::Core::Private::Destruct(GetData(), ArrayNum);
			MoveFrom(Other);
		}
		return *this;
	}

	FORCEINLINE ElementType* GetData() { return AllocatorInstance.GetAllocation(); }
	FORCEINLINE const ElementType* GetData() const { return AllocatorInstance.GetAllocation(); }
	SIZE_T GetAllocatedSize() const { return AllocatorInstance.AllocatedSize(ArrayMax); }
	SizeType GetSlack() const { return ArrayMax - ArrayNum; }
	FORCEINLINE SizeType Num() const { return ArrayNum; }
	FORCEINLINE SIZE_T NumBytes() const { return SIZE_T(ArrayNum) * sizeof(ElementType); }
	FORCEINLINE SizeType Max() const { return ArrayMax; }
	FORCEINLINE bool IsEmpty() const { return ArrayNum == 0; }
	FORCEINLINE bool IsValidIndex(SizeType Index) const { return Index >= 0 && Index < ArrayNum; }

	// The cast to unsigned turns a negative index into a huge value, so one comparison covers both
	// ends. With 5 elements, index -1 becomes 4294967295 for a 32-bit size and is rejected, as is
	// 5.
	FORCEINLINE void RangeCheck(SizeType Index) const
	{
		if (UNLIKELY(std::make_unsigned_t<SizeType>(Index) >= std::make_unsigned_t<SizeType>(ArrayNum)))
		{
			UE::Core::Private::OnInvalidIndex(Index, ArrayNum);
		}
	}
	FORCEINLINE ElementType& operator[](SizeType Index)
	{
		RangeCheck(Index);
		return GetData()[Index];
	}
	FORCEINLINE const ElementType& operator[](SizeType Index) const
	{
		RangeCheck(Index);
		return GetData()[Index];
	}
	// Counts back from the end: 0 is the last element, 1 the one before it. On an empty array the
	// index becomes -1, which the range check reports.
	FORCEINLINE ElementType& Last(SizeType IndexFromTheEnd = 0) { return (*this)[ArrayNum - IndexFromTheEnd - 1]; }
	FORCEINLINE const ElementType& Last(SizeType IndexFromTheEnd = 0) const { return (*this)[ArrayNum - IndexFromTheEnd - 1]; }
	FORCEINLINE ElementType& Top() { return Last(); }
	FORCEINLINE const ElementType& Top() const { return Last(); }

	void Push(ElementType&& Item) { Emplace(MoveTemp(Item)); }
	void Push(const ElementType& Item) { Emplace(Item); }
	ElementType Pop(AllowShrinking Shrinking = true)
	{
		// Index 0 is invalid exactly when the array is empty, so this catches popping from
		// nothing.
		RangeCheck(0);
		// The element is moved out first, and RemoveAt then destroys the moved-from remainder.
		ElementType Result = MoveTemp(GetData()[ArrayNum - 1]);
		RemoveAt(ArrayNum - 1, 1, Shrinking);
		return Result;
	}

	// Finding

	SizeType Find(const ElementType& Item) const { return IndexOfByKey(Item); }
	bool Find(const ElementType& Item, SizeType& Index) const { return (Index = Find(Item)) != INDEX_NONE; }
	SizeType FindLast(const ElementType& Item) const
	{
		return FindLastByPredicate([&Item](const ElementType& Other) { return Other == Item; });
	}
	bool FindLast(const ElementType& Item, SizeType& Index) const { return (Index = FindLast(Item)) != INDEX_NONE; }
	// Searches only the first Count elements, from the back; Count must not exceed Num(). A Count
	// of 4 tests index 3 first, and a Count of 0 drops to -1 at once and gives INDEX_NONE.
	template<typename Predicate> SizeType FindLastByPredicate(Predicate Pred, SizeType Count) const
	{
		const ElementType* Data = GetData();
		while (--Count >= 0 && !Pred(Data[Count]))
		{
		}
		return Count < 0 ? INDEX_NONE : Count;
	}
	template<typename Predicate> SizeType FindLastByPredicate(Predicate Pred) const { return FindLastByPredicate(Pred, ArrayNum); }
	// Linear search from the front, so the first of several equal elements wins. The key may be of
	// another type if the element type can be compared with it.
	template<typename KeyType> SizeType IndexOfByKey(const KeyType& Key) const
	{
		const ElementType* Data = GetData();
		for (SizeType Index = 0; Index < ArrayNum; ++Index)
		{
			if (Data[Index] == Key)
				return Index;
		}
		return INDEX_NONE;
	}
	template<typename Predicate> SizeType IndexOfByPredicate(Predicate Pred) const
	{
		const ElementType* Data = GetData();
		for (SizeType Index = 0; Index < ArrayNum; ++Index)
		{
			if (Pred(Data[Index]))
				return Index;
		}
		return INDEX_NONE;
	}
	template<typename KeyType> const ElementType* FindByKey(const KeyType& Key) const
	{
		const SizeType Index = IndexOfByKey(Key);
		return Index == INDEX_NONE ? nullptr : GetData() + Index;
	}
	template<typename KeyType> ElementType* FindByKey(const KeyType& Key) { return const_cast<ElementType*>(AsConst(*this).FindByKey(Key)); }
	template<typename Predicate> const ElementType* FindByPredicate(Predicate Pred) const
	{
		const SizeType Index = IndexOfByPredicate(Pred);
		return Index == INDEX_NONE ? nullptr : GetData() + Index;
	}
	template<typename Predicate> ElementType* FindByPredicate(Predicate Pred) { return const_cast<ElementType*>(AsConst(*this).FindByPredicate(Pred)); }
	template<typename Predicate> TArray FilterByPredicate(Predicate Pred) const
	{
		TArray Result;
		for (const ElementType& Element : *this)
		{
			if (Pred(Element))
				Result.Add(Element);
		}
		return Result;
	}
	template<typename ComparisonType> bool Contains(const ComparisonType& Item) const { return IndexOfByKey(Item) != INDEX_NONE; }
	template<typename Predicate> bool ContainsByPredicate(Predicate Pred) const { return IndexOfByPredicate(Pred) != INDEX_NONE; }

	// Capacity and allocator type play no part: arrays are equal if their counts match and their
	// elements are equal in the same order.
	template<typename OtherAllocator> bool operator==(const TArray<ElementType, OtherAllocator>& Other) const
	{
		return ArrayNum == Other.Num() && UE::Core::Private::ElementsEqual(GetData(), Other.GetData(), ArrayNum);
	}

	// Adding

	SizeType AddUninitialized(SizeType Count = 1)
	{
		// Returns the index of the first new slot. The slots already count as elements but hold
		// raw memory, so the caller must construct them before anything can read or destroy them.
		const SizeType OldNum = ArrayNum;
		// Compares with MaxNum - Count because OldNum + Count could overflow. With a 32-bit size,
		// OldNum 2147483600 and Count 100, the limit is 2147483547, so the request is rejected
		// before the sum is formed.
		if (UNLIKELY(Count < 0 || OldNum > MaxNum - Count))
		{
			UE::Core::Private::OnInvalidNum(int64(OldNum) + Count);
		}
		if (UNLIKELY(OldNum + Count > ArrayMax))
		{
			Grow(OldNum + Count);
		}
		ArrayNum = OldNum + Count;
		return OldNum;
	}
	// Constructs directly in the free slot when there is room. Nothing moves in that case, so the
	// arguments may refer to elements of this array; the growth path handles the same situation
	// separately.
	template<typename... ArgsType> FORCEINLINE ElementType& Emplace_GetRef(ArgsType&&... Args)
	{
		if (LIKELY(ArrayNum < ArrayMax))
		{
			ElementType* Element = new (static_cast<void*>(GetData() + ArrayNum)) ElementType(Forward<ArgsType>(Args)...);
			++ArrayNum;
			return *Element;
		}
		return EmplaceGrowing(Forward<ArgsType>(Args)...);
	}
	template<typename... ArgsType> FORCEINLINE SizeType Emplace(ArgsType&&... Args)
	{
		Emplace_GetRef(Forward<ArgsType>(Args)...);
		return ArrayNum - 1;
	}
	SizeType Add(ElementType&& Item) { return Emplace(MoveTempIfPossible(Item)); }
	SizeType Add(const ElementType& Item) { return Emplace(Item); }
	ElementType& Add_GetRef(ElementType&& Item) { return Emplace_GetRef(MoveTempIfPossible(Item)); }
	ElementType& Add_GetRef(const ElementType& Item) { return Emplace_GetRef(Item); }
	// Writes zero bytes and runs no constructor, so it suits only types for which all zero bytes
	// are a valid object.
	SizeType AddZeroed(SizeType Count = 1)
	{
		const SizeType Index = AddUninitialized(Count);
		FMemory::Memzero(static_cast<void*>(GetData() + Index), SIZE_T(Count) * sizeof(ElementType));
		return Index;
	}
	ElementType& AddZeroed_GetRef()
	{
		AddZeroed();
		return Last();
	}
	SizeType AddDefaulted(SizeType Count = 1)
	{
		const SizeType Index = AddUninitialized(Count);
		UE::Core::Private::ConstructDefault(GetData() + Index, Count);
		return Index;
	}
	ElementType& AddDefaulted_GetRef()
	{
		AddDefaulted();
		return Last();
	}
	// Compares with each element in turn, so filling a large array this way takes quadratic time.
	// Returns the index of the existing element if there is one, and then leaves Item untouched.
	SizeType AddUnique(ElementType&& Item)
	{
		const SizeType Index = Find(Item);
		return Index != INDEX_NONE ? Index : Emplace(MoveTempIfPossible(Item));
	}
	SizeType AddUnique(const ElementType& Item)
	{
		const SizeType Index = Find(Item);
		return Index != INDEX_NONE ? Index : Emplace(Item);
	}

	// Ptr may point into this array. Growing can move the block, so the position is remembered as
	// an offset and turned into a pointer again after AddUninitialized.
	void Append(const ElementType* Ptr, SizeType Count)
	{
		if (Count <= 0)
		{
			return;
		}
		const bool bFromSelf = Ptr >= GetData() && Ptr < GetData() + ArrayNum;
		const SizeType Offset = bFromSelf ? SizeType(Ptr - GetData()) : 0;
		const SizeType Index = AddUninitialized(Count);
		UE::Core::Private::ConstructCopies(GetData() + Index, bFromSelf ? GetData() + Offset : Ptr, Count);
	}
	void Append(std::initializer_list<ElementType> InitList) { Append(InitList.begin(), SizeType(InitList.size())); }
	// Takes the elements over as bytes, without copy or move constructors, and leaves Source
	// empty.
	template<typename OtherAllocator> void Append(TArray<ElementType, OtherAllocator>&& Source)
	{
		// Appending an array to itself by move does nothing; otherwise it would end up emptying
		// itself.
		if (static_cast<void*>(&Source) == this)
		{
			return;
		}
		const SizeType Count = SizeType(Source.Num());
		const SizeType Index = AddUninitialized(Count);
		FMemory::Memcpy(static_cast<void*>(GetData() + Index), Source.GetData(), SIZE_T(Count) * sizeof(ElementType));
		// The elements now belong to this array. Setting the count to 0 first keeps Empty from
		// destroying them and lets it only release the memory.
		Source.SetNumUnsafeInternal(0);
		Source.Empty();
	}
	template<typename RangeType>
		requires requires(const RangeType& Range) {
			ElementType(*Range.GetData());
			Range.Num();
		}
	void Append(const RangeType& Source)
	{
		// Elements of the same type take the pointer overload, which copes with a source inside
		// this array. Others are converted one by one into the new slots.
		if constexpr (std::is_same_v<std::remove_cvref_t<decltype(*Source.GetData())>, ElementType>)
		{
			Append(Source.GetData(), SizeType(Source.Num()));
		}
		else
		{
			const SizeType Index = AddUninitialized(SizeType(Source.Num()));
			UE::Core::Private::ConstructCopies(GetData() + Index, Source.GetData(), Source.Num());
		}
	}
	template<typename OtherAllocator> TArray& operator+=(TArray<ElementType, OtherAllocator>&& Other)
	{
		Append(MoveTemp(Other));
		return *this;
	}
	template<typename OtherAllocator> TArray& operator+=(const TArray<ElementType, OtherAllocator>& Other)
	{
		Append(Other);
		return *this;
	}
	TArray& operator+=(std::initializer_list<ElementType> InitList)
	{
		Append(InitList);
		return *this;
	}

	// Inserting

	ElementType* InsertUninitialized_GetData(SizeType Index, SizeType Count)
	{
		// Index may equal ArrayNum, which inserts at the end. The check comes before growing, so a
		// bad index is reported while the array is still unchanged.
		if (UNLIKELY(Index < 0 || Index > ArrayNum))
		{
			UE::Core::Private::OnInvalidIndex(Index, ArrayNum);
		}
		const SizeType OldNum = AddUninitialized(Count);
		ElementType* Data = GetData() + Index;
		// Shifts the tail to open a gap. With 5 elements, Index 2 and Count 3, the 3 elements from
		// slot 2 go to slot 5. Memmove is needed because the ranges overlap when the tail is
		// longer than the gap.
		FMemory::Memmove(static_cast<void*>(Data + Count), Data, SIZE_T(OldNum - Index) * sizeof(ElementType));
		return Data;
	}
	// The new slots hold leftover bytes of the shifted elements, not live objects. Construct over
	// them, and don't assign to them.
	void InsertUninitialized(SizeType Index, SizeType Count = 1) { InsertUninitialized_GetData(Index, Count); }
	void InsertZeroed(SizeType Index, SizeType Count = 1)
	{
		FMemory::Memzero(static_cast<void*>(InsertUninitialized_GetData(Index, Count)), SIZE_T(Count) * sizeof(ElementType));
	}
	template<typename... ArgsType> ElementType& EmplaceAt_GetRef(SizeType Index, ArgsType&&... Args)
	{
		// The element is made before the array grows, because the arguments may refer to an element of this array.
		TTypeCompatibleBytes<ElementType> Element;
		new (static_cast<void*>(&Element)) ElementType(Forward<ArgsType>(Args)...);
		ElementType* Data = InsertUninitialized_GetData(Index, 1);
		// Copying the bytes hands the element over. The temporary is raw storage whose element
		// destructor never runs, so the element is not destroyed twice.
		FMemory::Memcpy(static_cast<void*>(Data), &Element, sizeof(ElementType));
		return *Data;
	}
	template<typename... ArgsType> void EmplaceAt(SizeType Index, ArgsType&&... Args) { EmplaceAt_GetRef(Index, Forward<ArgsType>(Args)...); }
	SizeType Insert(ElementType&& Item, SizeType Index)
	{
		EmplaceAt(Index, MoveTempIfPossible(Item));
		return Index;
	}
	SizeType Insert(const ElementType& Item, SizeType Index)
	{
		EmplaceAt(Index, Item);
		return Index;
	}
	SizeType Insert(const ElementType* Ptr, SizeType Count, SizeType Index)
	{
		// Both growing and shifting the tail could move or overwrite a source inside this array,
		// so such a source is copied out first. An offset as in Append would not be enough, since
		// the gap may split the range.
		const bool bFromSelf = Ptr >= GetData() && Ptr < GetData() + ArrayNum;
		if (bFromSelf)
		{
			TArray Copy(Ptr, Count);
			UE::Core::Private::ConstructCopies(InsertUninitialized_GetData(Index, Count), Copy.GetData(), Count);
		}
		else
		{
			UE::Core::Private::ConstructCopies(InsertUninitialized_GetData(Index, Count), Ptr, Count);
		}
		return Index;
	}
	SizeType Insert(std::initializer_list<ElementType> InitList, SizeType Index) { return Insert(InitList.begin(), SizeType(InitList.size()), Index); }
	template<typename OtherAllocator> SizeType Insert(const TArray<ElementType, OtherAllocator>& Items, SizeType Index)
	{
		return Insert(Items.GetData(), SizeType(Items.Num()), Index);
	}

	// Removing

	void RemoveAt(SizeType Index) { RemoveAt(Index, 1); }
	/** Removes elements, and keeps the order of the others. */
	template<typename CountType>
		requires std::is_integral_v<CountType>
	void RemoveAt(SizeType Index, CountType InCount, AllowShrinking Shrinking = true)
	{
		const SizeType Count = SizeType(InCount);
		// A zero or negative count is ignored before the index is checked, so an invalid index
		// goes unreported in that case.
		if (Count <= 0)
		{
			return;
		}
		CheckRemoval(Index, Count);
		ElementType* Data = GetData() + Index;
		// Order matters: the gap is destroyed first, then overwritten by the tail. With 6
		// elements, Index 1 and Count 2, the 3 elements from slot 3 move to slot 1. The moved
		// originals need no destructor, because their bytes live on at the new place.
		UE::Core::Private::Destruct(Data, Count);
		FMemory::Memmove(static_cast<void*>(Data), Data + Count, SIZE_T(ArrayNum - Index - Count) * sizeof(ElementType));
		ArrayNum -= Count;
		ShrinkAfterRemoval(Shrinking);
	}
	// Lets the second argument be an EAllowShrinking. As a scoped enum it is not integral, so it
	// can't be mistaken for a count.
	void RemoveAt(SizeType Index, EAllowShrinking Shrinking) { RemoveAt(Index, 1, Shrinking); }

	void RemoveAtSwap(SizeType Index) { RemoveAtSwap(Index, 1); }
	/** Removes elements, and fills the gap with the last elements of the array. */
	template<typename CountType>
		requires std::is_integral_v<CountType>
	void RemoveAtSwap(SizeType Index, CountType InCount, AllowShrinking Shrinking = true)
	{
		const SizeType Count = SizeType(InCount);
		if (Count <= 0)
		{
			return;
		}
		CheckRemoval(Index, Count);
		ElementType* Data = GetData() + Index;
		UE::Core::Private::Destruct(Data, Count);
		// Moves no more elements than the gap holds or than follow it. With 10 elements, Index 2
		// and Count 3, slots 7 to 9 fill slots 2 to 4; with Index 6 only slot 9 moves, to slot 6.
		// The source starts at or behind the end of the gap, so Memcpy is sufficient.
		const SizeType NumAfterHole = ArrayNum - Index - Count;
		const SizeType NumToMove = NumAfterHole < Count ? NumAfterHole : Count;
		FMemory::Memcpy(static_cast<void*>(Data), GetData() + ArrayNum - NumToMove, SIZE_T(NumToMove) * sizeof(ElementType));
		ArrayNum -= Count;
		ShrinkAfterRemoval(Shrinking);
	}
	void RemoveAtSwap(SizeType Index, EAllowShrinking Shrinking) { RemoveAtSwap(Index, 1, Shrinking); }

	// Compacts in one pass, keeps the order and never gives back memory. Removing even numbers
	// from 1, 2, 3, 4 keeps 1, copies 3 to slot 1, sets the count to 2 and returns 2. The
	// predicate must not change the array, because the data pointer and the old count are read
	// once.
	template<typename Predicate> SizeType RemoveAll(const Predicate& Pred)
	{
		ElementType* const Data = GetData();
		const SizeType OldNum = ArrayNum;
		SizeType Write = 0;
		for (SizeType Read = 0; Read < OldNum; ++Read)
		{
			if (const_cast<Predicate&>(Pred)(Data[Read]))
			{
				UE::Core::Private::Destruct(Data + Read, 1);
			}
			else
			{
				if (Write != Read)
				{
					FMemory::Memcpy(static_cast<void*>(Data + Write), Data + Read, sizeof(ElementType));
				}
				++Write;
			}
		}
		ArrayNum = Write;
		return OldNum - Write;
	}
	// Doesn't keep the order. Shrinking is put off until the end, so the block is resized at most
	// once.
	template<typename Predicate> SizeType RemoveAllSwap(const Predicate& Pred, AllowShrinking Shrinking = true)
	{
		const SizeType OldNum = ArrayNum;
		for (SizeType Index = 0; Index < ArrayNum;)
		{
			// The index stays where it is after a removal, because the element swapped into the
			// slot hasn't been tested yet. Removing even numbers from 2, 4, 5 gives 5, 4 and then
			// 5.
			if (const_cast<Predicate&>(Pred)(GetData()[Index]))
				RemoveAtSwap(Index, 1, false);
			else
				++Index;
		}
		if (OldNum != ArrayNum)
		{
			ShrinkAfterRemoval(Shrinking);
		}
		return OldNum - ArrayNum;
	}
	// Removes only the first match, keeps the order and the capacity, and returns 0 or 1. Item may
	// lie in this array, since it isn't used after the search.
	SizeType RemoveSingle(const ElementType& Item)
	{
		const SizeType Index = Find(Item);
		if (Index == INDEX_NONE)
		{
			return 0;
		}
		RemoveAt(Index, 1, false);
		return 1;
	}
	SizeType Remove(const ElementType& Item)
	{
		// RemoveAll destroys and overwrites elements while it still compares, so an Item that lies
		// in this array is copied first.
		if (&Item >= GetData() && &Item < GetData() + ArrayNum)
		{
			const ElementType Copy(Item);
			return RemoveAll([&Copy](const ElementType& Element) { return Element == Copy; });
		}
		return RemoveAll([&Item](const ElementType& Element) { return Element == Item; });
	}
	SizeType RemoveSingleSwap(const ElementType& Item, AllowShrinking Shrinking = true)
	{
		const SizeType Index = Find(Item);
		if (Index == INDEX_NONE)
		{
			return 0;
		}
		RemoveAtSwap(Index, 1, Shrinking);
		return 1;
	}
	SizeType RemoveSwap(const ElementType& Item, AllowShrinking Shrinking = true)
	{
		// An element of this array could be destroyed or replaced in the middle of the pass, so
		// the comparison uses a copy.
		if (&Item >= GetData() && &Item < GetData() + ArrayNum)
		{
			const ElementType Copy(Item);
			return RemoveAllSwap([&Copy](const ElementType& Element) { return Element == Copy; }, Shrinking);
		}
		return RemoveAllSwap([&Item](const ElementType& Element) { return Element == Item; }, Shrinking);
	}

	/** Removes all elements. Keeps the memory, or makes room for NewSize elements if that is more. */
	void Reset(SizeType NewSize = 0)
	{
		UE::Core::Private::Destruct(GetData(), ArrayNum);
		// The count is cleared before a possible resize, so that no destroyed elements are carried
		// over to the new block.
		ArrayNum = 0;
		if (NewSize > ArrayMax)
		{
			ResizeTo(NewSize);
		}
	}
	/** Removes all elements, and changes the memory to hold ExpectedNumElements. */
	void Empty(SizeType ExpectedNumElements = 0)
	{
		UE::Core::Private::Destruct(GetData(), ArrayNum);
		ArrayNum = 0;
		if (ArrayMax != ExpectedNumElements)
		{
			ResizeTo(ExpectedNumElements);
		}
	}
	void Shrink()
	{
		if (ArrayMax != ArrayNum)
		{
			ResizeTo(ArrayNum);
		}
	}
	// Asks for exactly this capacity without extra slack and never reduces it. Calling it with a
	// slowly rising number may therefore reallocate each time.
	void Reserve(SizeType Number)
	{
		if (UNLIKELY(Number < 0))
		{
			UE::Core::Private::OnInvalidNum(Number);
		}
		if (Number > ArrayMax)
		{
			ResizeTo(Number);
		}
	}

	// New elements are default-constructed, surplus ones are destroyed. If the number stays the
	// same, nothing happens, not even shrinking.
	void SetNum(SizeType NewNum, AllowShrinking Shrinking = true)
	{
		if (NewNum > ArrayNum)
			AddDefaulted(NewNum - ArrayNum);
		else
			TrimTo(NewNum, Shrinking);
	}
	void SetNumZeroed(SizeType NewNum, AllowShrinking Shrinking = true)
	{
		if (NewNum > ArrayNum)
			AddZeroed(NewNum - ArrayNum);
		else
			TrimTo(NewNum, Shrinking);
	}
	// When the array grows, the caller has to fill the new slots. This is meant for data that is
	// overwritten at once, as in the bulk read of SerializeArray.
	void SetNumUninitialized(SizeType NewNum, AllowShrinking Shrinking = true)
	{
		if (NewNum > ArrayNum)
			AddUninitialized(NewNum - ArrayNum);
		else
			TrimTo(NewNum, Shrinking);
	}
	/** Changes only the number. The caller has constructed or destroyed the elements himself. */
	void SetNumUnsafeInternal(SizeType NewNum) { ArrayNum = NewNum; }
	void Init(const ElementType& Element, SizeType Number)
	{
		// Element may lie in this array, and Empty would destroy it, so it is copied first.
		const ElementType Copy(Element);
		Empty(Number);
		for (SizeType Index = 0; Index < Number; ++Index)
			Emplace(Copy);
	}

	// Exchanges the raw bytes, so neither constructors nor assignment run. Both indices are
	// range-checked.
	void SwapMemory(SizeType A, SizeType B) { FMemory::Memswap(&(*this)[A], &(*this)[B], sizeof(ElementType)); }
	void Swap(SizeType A, SizeType B)
	{
		if (A != B)
			SwapMemory(A, B);
	}

	// Order

	void Sort() { Sort(TLess<>()); }
	// Equal elements may end up in any order; use StableSort if they must keep theirs.
	template<typename Predicate> void Sort(const Predicate& Pred)
	{
		UE::Core::Private::UnstableSort(GetData(), ArrayNum, UE::Core::Private::TSortPredicate<ElementType, Predicate>{ Pred });
	}
	void StableSort() { StableSort(TLess<>()); }
	template<typename Predicate> void StableSort(const Predicate& Pred)
	{
		UE::Core::Private::StableSort(GetData(), ArrayNum, UE::Core::Private::TSortPredicate<ElementType, Predicate>{ Pred });
	}

	// Heap with the least element first

	template<typename Predicate> SizeType HeapPush(ElementType&& Item, const Predicate& Pred)
	{
		// The array must already be a heap under the same predicate. The new element goes to the
		// end and rises to its place, and the returned index is where it came to rest.
		Emplace(MoveTempIfPossible(Item));
		return SiftLastUp(Pred);
	}
	template<typename Predicate> SizeType HeapPush(const ElementType& Item, const Predicate& Pred)
	{
		Emplace(Item);
		return SiftLastUp(Pred);
	}
	SizeType HeapPush(ElementType&& Item) { return HeapPush(MoveTempIfPossible(Item), TLess<>()); }
	SizeType HeapPush(const ElementType& Item) { return HeapPush(Item, TLess<>()); }
	// The constraint sends a bool or EAllowShrinking in second place to the overload without a
	// predicate.
	template<typename Predicate>
		requires(!std::is_convertible_v<Predicate, AllowShrinking>)
	void HeapPop(ElementType& OutItem, const Predicate& Pred, AllowShrinking Shrinking = true)
	{
		RangeCheck(0);
		OutItem = MoveTemp(GetData()[0]);
		HeapPopDiscard(Pred, Shrinking);
	}
	void HeapPop(ElementType& OutItem, AllowShrinking Shrinking = true) { HeapPop(OutItem, TLess<>(), Shrinking); }
	template<typename Predicate>
		requires(!std::is_convertible_v<Predicate, AllowShrinking>)
	void HeapPopDiscard(const Predicate& Pred, AllowShrinking Shrinking = true)
	{
		// The last element takes the place of the top and then sinks until the heap order holds
		// again. From 1, 3, 2, 7 this makes 7, 3, 2 and then 2, 3, 7.
		RemoveAtSwap(0, 1, Shrinking);
		UE::Core::Private::TSortPredicate<ElementType, Predicate> IsLess{ Pred };
		UE::Core::Private::HeapSiftDown(GetData(), 0, ArrayNum, IsLess);
	}
	void HeapPopDiscard(AllowShrinking Shrinking = true) { HeapPopDiscard(TLess<>(), Shrinking); }
	const ElementType& HeapTop() const { return (*this)[0]; }
	ElementType& HeapTop() { return (*this)[0]; }

	// Iteration

	TIterator CreateIterator() { return TIterator(*this); }
	TConstIterator CreateConstIterator() const { return TConstIterator(*this); }
	// Range-based loops use these plain pointers, so the array must not grow, shrink or shift
	// during such a loop. Use CreateIterator for that.
	FORCEINLINE ElementType* begin() { return GetData(); }
	FORCEINLINE const ElementType* begin() const { return GetData(); }
	FORCEINLINE ElementType* end() { return GetData() + ArrayNum; }
	FORCEINLINE const ElementType* end() const { return GetData() + ArrayNum; }

private:
	static constexpr SizeType MaxNum = sizeof(SizeType) == 4 ? SizeType(0x7fffffff) : SizeType(0x7fffffffffffffffll);

	// Expects an array without live elements, since it constructs over the block and replaces the
	// count. Existing capacity is reused if it suffices; otherwise the request is for Count
	// elements without slack.
	template<typename OtherElement> void CopyFrom(const OtherElement* Source, SizeType Count)
	{
		if (Count > 0)
		{
			if (Count > ArrayMax)
			{
				ResizeTo(Count);
			}
			UE::Core::Private::ConstructCopies(GetData(), Source, Count);
		}
		ArrayNum = Count;
	}
	// Source must not lie in this array, as its elements are destroyed before the copy. The block
	// is kept if it is large enough.
	void Assign(const ElementType* Source, SizeType Count)
	{
		UE::Core::Private::Destruct(GetData(), ArrayNum);
		ArrayNum = 0;
		CopyFrom(Source, Count);
	}
	// The elements of this array must already be destroyed. Other is left empty but usable, with
	// the capacity its allocator starts with.
	void MoveFrom(TArray& Other)
	{
		AllocatorInstance.MoveToEmpty(Other.AllocatorInstance);
		ArrayNum = Other.ArrayNum;
		ArrayMax = Other.ArrayMax;
		Other.ArrayNum = 0;
		Other.ArrayMax = ElementAllocatorType::GetInitialCapacity();
	}

	// Kept out of line so that the code inlined at each call stays small. Asks for slack beyond
	// Needed, so that repeated adding doesn't resize every time.
	FORCENOINLINE void Grow(SizeType Needed) { ResizeTo(UE::Core::Private::SlackForGrow<SizeType>(Needed, ArrayMax)); }
	// Changes the capacity and keeps the first ArrayNum elements; callers must not ask for less
	// than that.
	void ResizeTo(SizeType NewMax)
	{
		// The allocator may adjust the wanted capacity, so the comparison and ArrayMax both use
		// the adjusted value.
		NewMax = ElementAllocatorType::FitMax(NewMax);
		if (NewMax != ArrayMax)
		{
			AllocatorInstance.Resize(ArrayNum, NewMax);
			ArrayMax = NewMax;
		}
	}
	/** The arguments may refer to an element of this array, which moves when the array grows. */
	template<typename... ArgsType> FORCENOINLINE ElementType& EmplaceGrowing(ArgsType&&... Args)
	{
		// The element is built outside the block while the old one is still intact, and its bytes
		// are copied in after growing. The temporary is raw storage, so it isn't destroyed.
		TTypeCompatibleBytes<ElementType> Element;
		new (static_cast<void*>(&Element)) ElementType(Forward<ArgsType>(Args)...);
		const SizeType Index = AddUninitialized(1);
		ElementType* Data = GetData() + Index;
		FMemory::Memcpy(static_cast<void*>(Data), &Element, sizeof(ElementType));
		return *Data;
	}

	void CheckRemoval(SizeType Index, SizeType Count) const
	{
		// Written as a subtraction so that a large Index plus Count can't overflow. With 5
		// elements, Index 3 and Count 3, 3 exceeds 2, and the last index wanted, 5, is reported.
		if (UNLIKELY(Index < 0 || Count > ArrayNum - Index))
		{
			UE::Core::Private::OnInvalidIndex(int64(Index) + Count - 1, ArrayNum);
		}
	}
	// SlackForShrink decides whether the unused room is worth giving back; if it returns the
	// current capacity, the block stays.
	void ShrinkAfterRemoval(AllowShrinking Shrinking)
	{
		if (Shrinking.bAllow)
		{
			const SizeType NewMax = UE::Core::Private::SlackForShrink<SizeType>(ArrayNum, ArrayMax, sizeof(ElementType));
			if (NewMax != ArrayMax)
			{
				ResizeTo(NewMax);
			}
		}
	}
	// Shared by the SetNum functions for a number that isn't larger than the current one. A
	// negative number also ends up here, because it is never greater than ArrayNum.
	void TrimTo(SizeType NewNum, AllowShrinking Shrinking)
	{
		if (NewNum < 0)
		{
			UE::Core::Private::OnInvalidNum(NewNum);
		}
		if (NewNum < ArrayNum)
		{
			RemoveAt(NewNum, ArrayNum - NewNum, Shrinking);
		}
	}
	template<typename Predicate> SizeType SiftLastUp(const Predicate& Pred)
	{
		UE::Core::Private::TSortPredicate<ElementType, Predicate> IsLess{ Pred };
		return SizeType(UE::Core::Private::HeapSiftUp(GetData(), 0, ArrayNum - 1, IsLess));
	}

	ElementAllocatorType AllocatorInstance;
	// Slots from 0 to ArrayNum - 1 hold live elements, and those up to ArrayMax are raw memory.
	SizeType ArrayNum = 0;
	SizeType ArrayMax = ElementAllocatorType::GetInitialCapacity();
};

// Lets arrays of arrays be default-constructed by clearing memory. This requires that an empty
// inner array consists of zero bytes, which is taken to hold for heap allocators only.
template<typename T, typename Allocator> struct TIsZeroConstructType<TArray<T, Allocator>>
{
	static constexpr bool Value = Allocator::IsHeap;
};

// Capacity and allocator don't enter the hash, so arrays with equal elements in the same order
// agree. An empty array gives 0.
template<typename T, typename Allocator> uint32 GetTypeHash(const TArray<T, Allocator>& Array)
{
	uint32 Hash = 0;
	for (const T& Element : Array)
	{
		Hash = HashCombineFast(Hash, GetTypeHashHelper(Element));
	}
	return Hash;
}

namespace UE::Core::Private
{
	// Handles both directions. The count comes first, followed by the elements as one block or one
	// by one.
	template<typename ArchiveType, typename ArrayType> void SerializeArray(ArchiveType& Ar, ArrayType& Array)
	{
		using ElementType = typename ArrayType::ElementType;
		using SizeType = typename ArrayType::SizeType;
		constexpr bool bCanBulk = TCanBulkSerialize<ElementType>::Value;
		// With byte swapping, each element must go through its own operator, since a raw block
		// would keep the wrong byte order.
		const bool bBulk = bCanBulk && !Ar.IsByteSwapping();

		SizeType Num = Ar.IsLoading() ? 0 : Array.Num();
		Ar << Num;
		if (!Ar.IsLoading())
		{
			if (bBulk)
			{
				if (Num > 0)
					Ar.Serialize(Array.GetData(), int64(Num) * int64(sizeof(ElementType)));
			}
			else
			{
				for (SizeType Index = 0; Index < Num; ++Index)
					Ar << Array[Index];
			}
			return;
		}

		Array.Reset();
		// The count comes from the data and is checked before any memory is reserved for it. The
		// second argument is the size assumed for one element, 1 byte where the element has no
		// fixed bulk layout. On failure the array stays empty.
		if (Ar.IsError() || !Ar.CheckCount(Num, bCanBulk ? sizeof(ElementType) : 1))
		{
			return;
		}
		if (bBulk)
		{
			// Passing false keeps the existing block, so loading repeatedly into the same array
			// can reuse it.
			Array.SetNumUninitialized(Num, false);
			if (Num > 0)
				Ar.Serialize(Array.GetData(), int64(Num) * int64(sizeof(ElementType)));
			// After a failed read the slots may hold uninitialized bytes, so they are dropped.
			if (Ar.IsError())
				Array.Reset();
		}
		else
		{
			// The memory grows with what was really read, so that a false count cannot make it allocate too much.
			constexpr SizeType FirstBlock = SizeType(65536 / sizeof(ElementType) + 1);
			// Reserves about 64 KB at most: for 16-byte elements FirstBlock is 4097, so a count of
			// 1000000 reserves 4097 and the rest grows as elements arrive. The added 1 keeps the
			// block from being 0 for very large elements.
			Array.Reserve(Num < FirstBlock ? Num : FirstBlock);
			for (SizeType Index = 0; Index < Num && !Ar.IsError(); ++Index)
			{
				Ar << Array.AddDefaulted_GetRef();
			}
		}
	}
}

template<typename T, typename Allocator> FArchive& operator<<(FArchive& Ar, TArray<T, Allocator>& Array)
{
	UE::Core::Private::SerializeArray(Ar, Array);
	return Ar;
}

template<typename T, typename Allocator> void* operator new(std::size_t Size, TArray<T, Allocator>& Array)
{
	return Array.GetData() + Array.AddUninitialized(1);
}
// Supports new (Array, Index) T(...), which constructs into a gap opened at Index. The slot
// already counts as an element before the constructor has run. Size isn't used, so T must be the
// element type.
template<typename T, typename Allocator> void* operator new(std::size_t Size, TArray<T, Allocator>& Array, typename Allocator::SizeType Index)
{
	Array.InsertUninitialized(Index);
	return Array.GetData() + Index;
}

#include "Containers/ScriptArray.h"
