/*
 * Passes elements between two threads without a lock: only the producer's Enqueue stores Tail, and
 * only the consumer's Dequeue stores Head. One slot stays free, since equal indices mean an empty
 * queue.
 */
#pragma once

#include "Containers/CircularBuffer.h"

/** A queue of limited size for one producer and one consumer. */
template<typename ElementType> class TCircularQueue
{
public:
	explicit TCircularQueue(uint32 CapacityPlusOne)
		: Buffer(CapacityPlusOne)
	{}

	bool Enqueue(const ElementType& Element)
	{
		const uint32 Current = __atomic_load_n(&Tail, __ATOMIC_RELAXED);
		const uint32 Next = Buffer.GetNextIndex(Current);
		if (Next == __atomic_load_n(&Head, __ATOMIC_ACQUIRE))
		{
			return false;
		}
		Buffer[Current] = Element;
		/* The release store comes after the element is written, so a consumer that sees the new
		   Tail also sees the element. */
		__atomic_store_n(&Tail, Next, __ATOMIC_RELEASE);
		return true;
	}
	bool Dequeue(ElementType& OutElement)
	{
		const uint32 Current = __atomic_load_n(&Head, __ATOMIC_RELAXED);
		if (Current == __atomic_load_n(&Tail, __ATOMIC_ACQUIRE))
		{
			return false;
		}
		OutElement = MoveTemp(Buffer[Current]);
		__atomic_store_n(&Head, Buffer.GetNextIndex(Current), __ATOMIC_RELEASE);
		return true;
	}
	bool Dequeue()
	{
		ElementType Dropped;
		return Dequeue(Dropped);
	}
	bool Peek(ElementType& OutItem) const
	{
		const uint32 Current = __atomic_load_n(&Head, __ATOMIC_RELAXED);
		const bool bHasItem = Current != __atomic_load_n(&Tail, __ATOMIC_ACQUIRE);
		if (bHasItem)
			OutItem = Buffer[Current];
		return bHasItem;
	}
	/* Dequeues until nothing is left, so it belongs to the consumer. */
	void Empty()
	{
		while (Dequeue())
		{
		}
	}
	bool IsEmpty() const { return __atomic_load_n(&Head, __ATOMIC_ACQUIRE) == __atomic_load_n(&Tail, __ATOMIC_ACQUIRE); }
	bool IsFull() const { return Buffer.GetNextIndex(__atomic_load_n(&Tail, __ATOMIC_ACQUIRE)) == __atomic_load_n(&Head, __ATOMIC_ACQUIRE); }
	/* The mask handles wrapping: with capacity 8, Tail 1 and Head 6, -5 & 7 gives 3. */
	uint32 Count() const { return (__atomic_load_n(&Tail, __ATOMIC_ACQUIRE) - __atomic_load_n(&Head, __ATOMIC_ACQUIRE)) & (Buffer.Capacity() - 1); }

private:
	TCircularBuffer<ElementType> Buffer;
	alignas(PLATFORM_CACHE_LINE_SIZE) uint32 Head = 0;
	alignas(PLATFORM_CACHE_LINE_SIZE) uint32 Tail = 0;
};
