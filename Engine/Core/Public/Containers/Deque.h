/*
 * Keeps the elements in a ring buffer: Head is the slot of the first element, Count says how many
 * follow, and positions past the end of the buffer go on at slot 0. The push methods go through
 * the emplace methods, which call Grow before they place the element, while the pop methods
 * destroy an element and lower Count. Reserve unrolls the ring into a larger buffer, so references
 * and pointers to elements end there. Index 0 is the first element wherever it lies in memory.
 */
#pragma once

#include "Containers/Array.h"

/** A queue with two ends. Adding and removing elements is cheap at both. */
template<typename InElementType, typename InAllocator = FDefaultAllocator> class TDeque
{
public:
	using ElementType = InElementType;

	template<bool bConst> class TBaseIterator
	{
		using DequeType = std::conditional_t<bConst, const TDeque, TDeque>;

	public:
		TBaseIterator(DequeType& InDeque, int32 InIndex)
			: Deque(&InDeque)
			, Index(InIndex)
		{}
		auto& operator*() const { return (*Deque)[Index]; }
		auto* operator->() const { return &(*Deque)[Index]; }
		TBaseIterator& operator++()
		{
			++Index;
			return *this;
		}
		// Compares positions only, so both iterators must come from the same deque.
		bool operator==(const TBaseIterator& Other) const { return Index == Other.Index; }
		explicit operator bool() const { return Index < Deque->Num(); }

	private:
		DequeType* Deque;
		int32 Index;
	};

	TDeque() = default;
	TDeque(std::initializer_list<ElementType> List)
	{
		for (const ElementType& Element : List)
			PushLast(Element);
	}
	TDeque(const TDeque& Other)
	{
		for (const ElementType& Element : Other)
			PushLast(Element);
	}
	TDeque(TDeque&& Other) { Swap(Other); }
	// Takes its argument by value, so one operator serves copies and moves; the old elements leave
	// with Other when it is destroyed.
	TDeque& operator=(TDeque Other)
	{
		Swap(Other);
		return *this;
	}
	~TDeque()
	{
		Reset();
		FMemory::Free(Data);
	}

	int32 Num() const { return Count; }
	int32 Max() const { return Capacity; }
	bool IsEmpty() const { return Count == 0; }
	bool IsValidIndex(int32 Index) const { return Index >= 0 && Index < Count; }
	ElementType& operator[](int32 Index)
	{
		if (UNLIKELY(!IsValidIndex(Index)))
			UE::Core::Private::OnInvalidIndex(Index, Count);
		// With Capacity 8 and Head 6, index 3 gives 9, which wraps to slot 1.
		return Data[Wrap(int64(Head) + Index)];
	}
	const ElementType& operator[](int32 Index) const { return const_cast<TDeque&>(*this)[Index]; }
	ElementType& First() { return (*this)[0]; }
	const ElementType& First() const { return (*this)[0]; }
	ElementType& Last() { return (*this)[Count - 1]; }
	const ElementType& Last() const { return (*this)[Count - 1]; }

	// The element is made before the deque grows, because the arguments may refer to an element of this deque.
	template<typename... ArgsType> ElementType& EmplaceLast(ArgsType&&... Args)
	{
		ElementType Element(Forward<ArgsType>(Args)...);
		Grow();
		return *new (static_cast<void*>(Data + Wrap(int64(Head) + Count++))) ElementType(MoveTemp(Element));
	}
	template<typename... ArgsType> ElementType& EmplaceFirst(ArgsType&&... Args)
	{
		ElementType Element(Forward<ArgsType>(Args)...);
		Grow();
		// Adding Capacity - 1 is a step back by one without a negative number: with Capacity 8,
		// Head 0 becomes 7, and Head 3 gives 10, which wraps to 2.
		Head = Wrap(int64(Head) + Capacity - 1);
		++Count;
		return *new (static_cast<void*>(Data + Head)) ElementType(MoveTemp(Element));
	}
	void PushLast(const ElementType& Element) { EmplaceLast(Element); }
	void PushLast(ElementType&& Element) { EmplaceLast(MoveTempIfPossible(Element)); }
	void PushFirst(const ElementType& Element) { EmplaceFirst(Element); }
	void PushFirst(ElementType&& Element) { EmplaceFirst(MoveTempIfPossible(Element)); }

	void PopFirst()
	{
		First().~ElementType();
		Head = Wrap(int64(Head) + 1);
		--Count;
	}
	void PopLast()
	{
		Last().~ElementType();
		--Count;
	}
	void Reset()
	{
		while (Count > 0)
			PopLast();
		Head = 0;
	}
	void Empty(int32 InCapacity = 0)
	{
		Reset();
		FMemory::Free(Data);
		Data = nullptr;
		Capacity = 0;
		Reserve(InCapacity);
	}
	void Reserve(int32 InCapacity)
	{
		if (InCapacity <= Capacity)
			return;
		ElementType* NewData = static_cast<ElementType*>(FMemory::Malloc(SIZE_T(InCapacity) * sizeof(ElementType), alignof(ElementType)));
		// The ring is copied in two runs: with Capacity 8, Head 6 and Count 5, slots 6 and 7 come
		// first, then slots 0 to 2. The bytes are moved without calling constructors or
		// destructors, so elements must not hold pointers into themselves.
		const int32 NumToEnd = Capacity - Head < Count ? Capacity - Head : Count;
		FMemory::Memcpy(static_cast<void*>(NewData), Data + Head, SIZE_T(NumToEnd) * sizeof(ElementType));
		FMemory::Memcpy(static_cast<void*>(NewData + NumToEnd), Data, SIZE_T(Count - NumToEnd) * sizeof(ElementType));
		FMemory::Free(Data);
		Data = NewData;
		Capacity = InCapacity;
		Head = 0;
	}

	bool operator==(const TDeque& Other) const
	{
		if (Count != Other.Count)
			return false;
		for (int32 Index = 0; Index < Count; ++Index)
		{
			if (!((*this)[Index] == Other[Index]))
				return false;
		}
		return true;
	}

	TBaseIterator<false> begin() { return { *this, 0 }; }
	TBaseIterator<true> begin() const { return { *this, 0 }; }
	TBaseIterator<false> end() { return { *this, Count }; }
	TBaseIterator<true> end() const { return { *this, Count }; }

private:
	// Subtracts Capacity at most once, so Index must be below twice Capacity. The parameter has 64
	// bits so that the sums of the callers cannot overflow int32.
	int32 Wrap(int64 Index) const { return int32(Index >= Capacity ? Index - Capacity : Index); }
	void Grow()
	{
		if (Count == Capacity)
			Reserve(UE::Core::Private::SlackForGrow(Count + 1, Capacity));
	}
	void Swap(TDeque& Other) { FMemory::Memswap(this, &Other, sizeof(TDeque)); }

	ElementType* Data = nullptr;
	int32 Head = 0;
	int32 Count = 0;
	int32 Capacity = 0;
};
