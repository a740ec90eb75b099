/*
 * Rounds the requested capacity up to a power of two, so that any uint32 index wraps with a single
 * mask instead of a division.
 */
#pragma once

#include "Containers/Array.h"

/** Storage of a fixed power of two, whose indices wrap. */
template<typename ElementType> class TCircularBuffer
{
public:
	explicit TCircularBuffer(uint32 InCapacity)
		: TCircularBuffer(InCapacity, ElementType())
	{}
	TCircularBuffer(uint32 InCapacity, const ElementType& InitialValue)
	{
		/* A request for 5 gives 8 elements and the mask 7; a request for 0 still gives one. */
		uint32 Size = 1;
		while (Size < InCapacity)
			Size *= 2;
		Elements.Init(InitialValue, int32(Size));
		IndexMask = Size - 1;
	}

	ElementType& operator[](uint32 Index) { return Elements[int32(Index & IndexMask)]; }
	const ElementType& operator[](uint32 Index) const { return Elements[int32(Index & IndexMask)]; }
	uint32 Capacity() const { return IndexMask + 1; }
	uint32 GetNextIndex(uint32 CurrentIndex) const { return (CurrentIndex + 1) & IndexMask; }
	/* From index 0 the unsigned subtraction wraps, and the mask turns it into the last index. */
	uint32 GetPreviousIndex(uint32 CurrentIndex) const { return (CurrentIndex - 1) & IndexMask; }

private:
	uint32 IndexMask;
	TArray<ElementType> Elements;
};
