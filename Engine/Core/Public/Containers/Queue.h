#pragma once

#include "Templates/UnrealTemplate.h"

enum class EQueueMode : uint8
{
	Mpsc, // any thread may add items, one thread takes them
	Spsc, // one thread adds items, one thread takes them
	SingleThreaded
};

/** A queue without locks. The items of one thread come out in the order in which it has added them. */
template<typename InElementType, EQueueMode Mode = EQueueMode::Spsc> class TQueue : private FNoncopyable
{
public:
	using FElementType = InElementType;

	TQueue()
		: Head(new FNode)
		, Tail(Head)
	{}
	~TQueue()
	{
		Empty();
		delete Tail;
	}

	bool Enqueue(const FElementType& Item) { return Link(new FNode(Item)); }
	bool Enqueue(FElementType&& Item) { return Link(new FNode(MoveTempIfPossible(Item))); }
	template<typename... ArgTypes>
	bool Enqueue(ArgTypes&&... Args)
		requires(sizeof...(ArgTypes) > 1)
	{
		return Link(new FNode(FElementType(Forward<ArgTypes>(Args)...)));
	}

	// Only the thread that takes items may call these functions.

	bool Dequeue(FElementType& OutItem)
	{
		FNode* Next = GetNext();
		if (!Next)
		{
			return false;
		}
		OutItem = MoveTemp(*Next->Item.GetTypedPtr());
		DropFirst(Next);
		return true;
	}
	bool Pop()
	{
		FNode* Next = GetNext();
		if (Next)
			DropFirst(Next);
		return Next != nullptr;
	}
	void Empty()
	{
		while (Pop())
		{
		}
	}
	bool IsEmpty() const { return GetNext() == nullptr; }
	FElementType* Peek()
	{
		FNode* Next = GetNext();
		return Next ? Next->Item.GetTypedPtr() : nullptr;
	}
	const FElementType* Peek() const { return const_cast<TQueue*>(this)->Peek(); }
	bool Peek(FElementType& OutItem) const
	{
		const FElementType* Item = Peek();
		if (Item)
			OutItem = *Item;
		return Item != nullptr;
	}

private:
	/** The item of the first node has already been taken. */
	struct FNode
	{
		FNode() = default;
		template<typename ArgType> explicit FNode(ArgType&& InItem) { new (static_cast<void*>(&Item)) FElementType(Forward<ArgType>(InItem)); }
		FNode* Next = nullptr;
		TTypeCompatibleBytes<FElementType> Item;
	};

	bool Link(FNode* Node)
	{
		FNode* Previous;
		if constexpr (Mode == EQueueMode::Mpsc)
		{
			Previous = __atomic_exchange_n(&Head, Node, __ATOMIC_ACQ_REL);
		}
		else
		{
			Previous = Head;
			Head = Node;
		}
		__atomic_store_n(&Previous->Next, Node, __ATOMIC_RELEASE);
		return true;
	}
	FNode* GetNext() const { return __atomic_load_n(&Tail->Next, __ATOMIC_ACQUIRE); }
	void DropFirst(FNode* Next)
	{
		FNode* Old = Tail;
		Tail = Next;
		Next->Item.GetTypedPtr()->~FElementType();
		delete Old;
	}

	alignas(PLATFORM_CACHE_LINE_SIZE) FNode* Head; // where items are added
	alignas(PLATFORM_CACHE_LINE_SIZE) FNode* Tail; // where items are taken
};
